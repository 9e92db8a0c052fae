using System.Globalization;
using System.Net;

namespace Kestrava.Server;

/// <summary>The options of <c>./serve</c>. All of them are optional; the server does not start with an unknown one.</summary>
sealed class Settings
{
    /// <summary>The script reads the same file, so that it rejects unknown options before it builds.</summary>
    public static string Help
    {
        get
        {
            using var file = new StreamReader(typeof(Settings).Assembly.GetManifestResourceStream("Settings.txt")!);
            return file.ReadToEnd().TrimEnd();
        }
    }

    static readonly string[] allRegions = ["eu", "asia", "au", "cae", "hk", "in", "jp", "za", "sa", "kr", "tr", "uae", "us", "usw", "ussc"];

    static string OwnFile => Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.Create),
        "Kestrava", "server.db");

    public Settings(string[] words)
    {
        var told = Read(words);
        Port = Number("port", usual: 7400, most: IPEndPoint.MaxPort);
        Address = told["address"] is { } address && !address.Contains(':') ? $"{address}:{Port}" : told["address"];
        if (Address is not null && !IPEndPoint.TryParse(Address, out _))
            throw new FormatException($"--address must be like 192.0.2.5 or 192.0.2.5:7400, not \"{told["address"]}\"");
        KnownAs = told["known-as"];
        if (told["balancer"] is { } balancer)
            Balancer = IPAddress.TryParse(balancer, out var own) ? own : throw new FormatException($"--balancer must be like 192.0.2.7, not \"{balancer}\"");
        Database = told["database"] ?? OwnFile;
        Words = told["words"] ?? "artifacts/content/rooms/words.json";
        string region = told["region"] ?? allRegions[0];
        if (!allRegions.Contains(region)) throw new FormatException($"--region must be one of {string.Join(", ", allRegions)}, not \"{region}\"");
        Regions = [region, .. allRegions.Where(other => other != region)];
        LoginsPerMinute = Number("logins-per-minute", usual: 120);
        RequestsPerSecond = Number("requests-per-second", usual: 50);

        int Number(string name, int usual, int most = 1_000_000) => told[name] is not { } word ? usual
            : int.TryParse(word, NumberStyles.None, CultureInfo.InvariantCulture, out int number) && number > 0 && number <= most ? number
            : throw new FormatException($"--{name} must be a number from 1 to {most}, not \"{word}\"");
    }

    /// <summary>An unknown option would be ignored otherwise, and the server would start on the default port with an empty database.</summary>
    static IConfiguration Read(string[] words)
    {
        string[] names = [.. Help.Split('\n').Select(static line => line.Split(' ')[0])];
        for (int i = 0; i < words.Length; i++)
        {
            string name = words[i].Split('=')[0];
            if (!names.Contains(name)) throw new FormatException($"\"{words[i]}\" was not understood; --help tells what is");
            if (name == words[i] && ++i == words.Length) throw new FormatException($"something must stand behind {name}");
        }
        return new ConfigurationBuilder().AddCommandLine(words).Build();
    }

    public int Port { get; }
    public string? Address { get; }
    public string? KnownAs { get; }
    public IPAddress? Balancer { get; }
    public string Database { get; }
    public string Words { get; }
    public string[] Regions { get; } // preferred region first
    public int LoginsPerMinute { get; } // per address
    public int RequestsPerSecond { get; } // per player

    /// <summary>Identifies this server among those with the same database.</summary>
    public string Machine => Address ?? $"{Environment.MachineName}:{Port}";
}
