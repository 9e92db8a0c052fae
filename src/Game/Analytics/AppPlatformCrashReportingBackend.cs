using System.Text.Json.Nodes;

namespace Kestrava.Game.Analytics;

/// <summary>Notes what the game did before a fault, and the fault itself, in a file of the player's own.</summary>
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

    /// <summary>What fails in every frame is noted once.</summary>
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
