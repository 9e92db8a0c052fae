namespace Kestrava.Engine.Content;

/// <summary>The two folders of the game: what it ships with, and what it remembers.</summary>
public static class Storage
{
    static string? dataFolder;

    /// <summary>Saves, settings and pictures of this player. Two games on one machine get two folders.</summary>
    public static string DataFolder
    {
        get => dataFolder ??= Path.Combine(Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.Create), "Kestrava");
        set
        {
            dataFolder = Path.GetFullPath(value);
            Directory.CreateDirectory(dataFolder);
            Preferences.Reopen();
        }
    }

    /// <summary>Baked meshes, sounds and the world.</summary>
    public static string ContentFolder { get; set; } = Path.Combine(AppContext.BaseDirectory, "content");

    /// <summary>Replaces a file in one step: after a crash it is the old one or the new one, whole.</summary>
    public static void WriteAtomically(string path, ReadOnlySpan<byte> bytes)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        string temporary = path + ".tmp";
        using (var file = new FileStream(temporary, FileMode.Create, FileAccess.Write, FileShare.None))
        {
            file.Write(bytes);
            file.Flush(flushToDisk: true);
        }
        File.Move(temporary, path, overwrite: true);
    }
}
