using System.Text.Json.Nodes;

namespace Kestrava.Game.Analytics;

/// <summary>Writes exceptions, and what the game did before them, to a local file.</summary>
public sealed class AppPlatformCrashReportingBackend : ICrashReportingBackend
{
    public const string FileName = "crashes.jsonl";

    readonly LocalRecord record = new(FileName);
    readonly SortedDictionary<string, string> keys = new(StringComparer.Ordinal);
    string lastFault = "";
    bool isCollecting;

    public bool IsReady => true;

    public void SetCollectionEnabled(bool enabled) => isCollecting = enabled;
    public void Log(string message) => Add("note", new() { ["text"] = message });

    public void SetCustomKey(string key, string? value)
    {
        if (!string.IsNullOrWhiteSpace(key)) keys[key] = value ?? "";
    }

    /// <summary>Skips an exception that is the same as the last one, since some are thrown every frame.</summary>
    public void RecordException(Exception exception)
    {
        string fault = exception.ToString();
        if (fault == lastFault) return;
        lastFault = fault;
        var line = new JsonObject { ["fault"] = fault };
        foreach (var (key, value) in keys) line[key] = value;
        Add("fault", line);
    }

    void Add(string kind, JsonObject line)
    {
        if (isCollecting) record.Add(kind, line);
    }
}
