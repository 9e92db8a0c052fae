using Kestrava.Engine.Content;

namespace Kestrava.Game.Foundation.Startup;

/// <summary>
/// Texts that belong to a build, such as the version that players must share to meet: <c>content/editor_config.txt</c>, a "key=value" on
/// each line.
/// </summary>
public static class EnvReader
{
    const string ResourceName = "editor_config";

    static Dictionary<string, string>? values;

    public static string Get(string key, string defaultValue) => (values ??= Load()).GetValueOrDefault(key, defaultValue);
    public static void Reload() => values = Load();

    static Dictionary<string, string> Load()
    {
        string path = Path.Combine(Storage.TablesFolder, $"{ResourceName}.txt");
        if (File.Exists(path)) return Parse(File.ReadAllText(path));
        GameLog.Warn($"[EnvReader] Resources/{ResourceName}.txt not found.");
        return [];
    }

    /// <summary>If a key appears twice, the later line counts. Lines that begin with "#" are comments.</summary>
    internal static Dictionary<string, string> Parse(string text)
    {
        var read = new Dictionary<string, string>(StringComparer.Ordinal);
        foreach (string line in text.Split('\n', StringSplitOptions.TrimEntries))
        {
            int equals = line.IndexOf('=');
            if (equals < 1 || line[0] == '#') continue;
            read[line[..equals].Trim()] = WithoutQuotes(line[(equals + 1)..].Trim());
        }
        return read;
    }

    static string WithoutQuotes(string value) => value.Length >= 2 && value[0] is '"' or '\'' && value[^1] == value[0] ? value[1..^1] : value;
}
