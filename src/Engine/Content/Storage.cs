namespace Kestrava.Engine.Content;

/// <summary>The folders of the game: the content that it ships with, and the player's data.</summary>
public static class Storage
{
    static string? dataFolder;

    /// <summary>The player's saves, settings and pictures. Two games that run on one machine need two folders.</summary>
    public static string DataFolder
    {
        get => dataFolder ??= Path.Combine(
            Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify), "Kestrava");
        set
        {
            Release();
            IsOfAnotherGame = false;
            dataFolder = Path.GetFullPath(value);
            Directory.CreateDirectory(dataFolder);
            Preferences.Reopen();
        }
    }

    /// <summary>The tables that people edit, copied beside the program.</summary>
    public static string TablesFolder { get; set; } = Path.Combine(AppContext.BaseDirectory, "content");

    /// <summary>Baked meshes, sounds and the world: beside the program, or where the build of this checkout puts them.</summary>
    public static string BakedFolder { get; set; } = FindBaked();

    static string FindBaked()
    {
        string beside = Path.Combine(AppContext.BaseDirectory, "baked");
        if (Directory.Exists(beside)) return beside;
        for (var folder = new DirectoryInfo(AppContext.BaseDirectory); folder != null; folder = folder.Parent)
            if (File.Exists(Path.Combine(folder.FullName, "Kestrava.slnx"))) return Path.Combine(folder.FullName, "artifacts", "content");
        return beside;
    }

    static FileStream? claim; // kept open, and locked for all others, as long as this game may write
    internal static bool IsOfAnotherGame { get; private set; }

    /// <summary>Locks the data folder. Throws when another game uses it: two games that save there would undo each other's purchases.</summary>
    public static void Claim()
    {
        if (claim is not null) return;
        EnsureWritable();
        try
        {
            var file = new FileInfo(Path.Combine(DataFolder, "running.lock"));
            bool isReadOnly = file is { Exists: true, IsReadOnly: true }; // such as after copying from a disc; all other files are replaced, not overwritten
            claim = file.Open(FileMode.OpenOrCreate, isReadOnly ? FileAccess.Read : FileAccess.ReadWrite, FileShare.None);
        }
        catch (IOException)
        {
            IsOfAnotherGame = true;
            throw new IOException("The game is already running. Continue in its window, or close it first.");
        }
        catch (UnauthorizedAccessException fault) // another user has played here, such as the administrator
        {
            throw Unwritable(fault);
        }
    }

    /// <summary>Unlocks the data folder. Nothing may be written afterwards.</summary>
    internal static void Release()
    {
        claim?.Dispose();
        claim = null;
    }

    /// <summary>Throws when nothing can be saved in the data folder.</summary>
    static void EnsureWritable()
    {
        string trial = Path.Combine(DataFolder, "trial.tmp");
        try
        {
            Directory.CreateDirectory(DataFolder);
            File.WriteAllBytes(trial, [1]); // a full disk still accepts empty files
            File.Delete(trial);
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            throw Unwritable(fault);
        }
    }

    static IOException Unwritable(Exception fault) => new($"Nothing can be saved in {DataFolder}: {fault.Message}");

    /// <summary>Replaces a file in one step: after a crash, either the old or the new one is there, complete. Only this user can read it.</summary>
    public static void WriteAtomically(string path, ReadOnlySpan<byte> bytes, bool flush = true)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        string temporary = path + ".tmp";
        try
        {
            using (var file = new FileStream(temporary, OwnersFile))
            {
                file.Write(bytes);
                file.Flush(flushToDisk: flush);
            }
            if (Directory.Exists(path)) Directory.Move(path, $"{path}.{Guid.NewGuid():N}"); // else nothing could ever be saved there
            Replace(temporary, path);
        }
        catch
        {
            File.Delete(temporary);
            throw;
        }
    }

    /// <summary>Windows cannot replace a file while a virus scanner or another program reads it, so this tries again.</summary>
    internal static void Replace(string temporary, string path)
    {
        const int MostTries = 20, Pause = 15; // ms
        if (OperatingSystem.IsWindows() && new FileInfo(path) is { Exists: true, IsReadOnly: true } old) old.IsReadOnly = false; // copied from a disc
        for (int tries = 1; ; tries++)
        {
            try
            {
                File.Move(temporary, path, overwrite: true);
                return;
            }
            catch (Exception fault) when (OperatingSystem.IsWindows() && tries < MostTries && fault is IOException or UnauthorizedAccessException)
            {
                Thread.Sleep(Pause);
            }
        }
    }

    static FileStreamOptions OwnersFile
    {
        get
        {
            var options = new FileStreamOptions { Mode = FileMode.Create, Access = FileAccess.Write, Share = FileShare.None };
            if (!OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
            return options;
        }
    }
}
