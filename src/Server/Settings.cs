namespace Kestrava.Server;

/// <summary>All that can be said behind <c>./serve</c>. Without any of it the server runs.</summary>
sealed class Settings(IConfiguration from)
{
    /// <summary>The script reads the same file, so it answers a wrong word before it builds.</summary>
    public static string Help
    {
        get
        {
            using var file = new StreamReader(typeof(Settings).Assembly.GetManifestResourceStream("Settings.txt")!);
            return file.ReadToEnd().TrimEnd();
        }
    }

    static readonly string[] allRegions = ["eu", "asia", "au", "cae", "hk", "in", "jp", "za", "sa", "kr", "tr", "uae", "us", "usw", "ussc"];

    static string OwnFile => Path.Combine(Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.Create), "Kestrava", "server.db");

    public int Port { get; } = PortOf(from);
    public string? Address { get; } = from["address"] is { } told && !told.Contains(':') ? $"{told}:{PortOf(from)}" : from["address"];
    public string? KnownAs { get; } = from["known-as"];
    public string Database { get; } = from["database"] ?? OwnFile;
    public string Words { get; } = from["words"] ?? "artifacts/content/rooms/words.json";
    public string[] Regions { get; } = [.. new[] { from["region"] ?? "eu" }.Concat(allRegions).Distinct()]; // the best first
    public int LoginsPerMinute { get; } = int.Parse(from["logins-per-minute"] ?? "120"); // from one address
    public int RequestsPerSecond { get; } = int.Parse(from["requests-per-second"] ?? "50"); // of one player

    /// <summary>Tells machines with the same database apart.</summary>
    public string Machine => Address ?? $"{Environment.MachineName}:{Port}";

    static int PortOf(IConfiguration from) => int.Parse(from["port"] ?? "7400");
}
