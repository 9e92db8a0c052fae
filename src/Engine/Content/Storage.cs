namespace Kestrava.Engine.Content;

/// <summary>The two folders of the game: what it ships with, and what it remembers.</summary>
public static class Storage
{
    static string? dataFolder;

    /// <summary>Saves, settings and pictures of this player. Two games on one machine get two folders.</summary>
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

    static FileStream? claim; // open, and closed to everybody else, for as long as this game may write
    internal static bool IsOfAnotherGame { get; private set; }

    /// <summary>Two games that save in one folder would undo each other's purchases: the second one hears here that it comes too late.</summary>
    public static void Claim()
    {
        if (claim is not null) return;
        EnsureWritable();
        try
        {
            var file = new FileInfo(Path.Combine(DataFolder, "running.lock"));
            bool isReadOnly = file is { Exists: true, IsReadOnly: true }; // as all that was copied from a disc; every other file is replaced whole
            claim = file.Open(FileMode.OpenOrCreate, isReadOnly ? FileAccess.Read : FileAccess.ReadWrite, FileShare.None);
        }
        catch (IOException)
        {
            IsOfAnotherGame = true;
            throw new IOException("The game is running already. Go on in its window, or close that one first.");
        }
        catch (UnauthorizedAccessException fault) // somebody else has played here, such as the administrator
        {
            throw Unwritable(fault);
        }
    }

    /// <summary>Nothing is written any more.</summary>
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
            File.WriteAllBytes(trial, [1]); // a full disk takes empty files
            File.Delete(trial);
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            throw Unwritable(fault);
        }
    }

    static IOException Unwritable(Exception fault) => new($"Nothing can be saved in {DataFolder}: {fault.Message}");

    /// <summary>Replaces a file in one step: after a crash it is the old one or the new one, whole. Only this user may read it.</summary>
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

    /// <summary>Windows moves and replaces no file that a virus scanner or somebody else reads at that moment.</summary>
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
