using System.Text.Json;
using System.Text.Json.Nodes;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Game.Analytics;

namespace Kestrava.Game.Foundation.LiveConfig;

public enum AppPlatformStatus { Available, Unavailable }

/// <summary>
/// The services of an app platform. On desktop computers, reports are kept as files in the data folder, and two files replace the
/// remote configuration: <c>remote-config.json</c> among the game's tables, and a file of the same name in the data folder, whose values
/// take precedence. Both contain an object with keys of <see cref="GameConfigs"/>.
/// </summary>
public class AppPlatform
{
    public const string RemoteConfigFile = "remote-config.json";

    JsonObject? fetched, active;

    /// <summary>Tests replace it with a slow or faulty one.</summary>
    public static AppPlatform Current { get; set; } = new();

    public virtual Task<AppPlatformStatus> CheckDependenciesAsync() => Task.FromResult(AppPlatformStatus.Available);
    public virtual ICrashReportingBackend CreateCrashReporting() => new AppPlatformCrashReportingBackend();
    public virtual IAnalyticsBackend CreateAnalytics() => new AppPlatformAnalyticsBackend();
    public virtual Task InitializeRemoteConfigAsync() => Task.CompletedTask;

    public virtual async Task FetchRemoteConfigAsync(bool forceRefresh)
    {
        var values = new JsonObject();
        await ReadInto(values, Path.Combine(Storage.TablesFolder, RemoteConfigFile));
        string own = Path.Combine(Storage.DataFolder, RemoteConfigFile);
        if (File.Exists(own)) await ReadInto(values, own);
        fetched = values;
    }

    /// <summary>These files are written by hand: a duplicate key must not discard the other values, nor a broken file the game's own.</summary>
    static async Task ReadInto(JsonObject values, string path)
    {
        string text = await File.ReadAllTextAsync(path);
        try
        {
            using var file = JsonDocument.Parse(text, new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true });
            if (file.RootElement.ValueKind != JsonValueKind.Object) throw new JsonException("it must hold an object");
            var seen = new HashSet<string>();
            foreach (var entry in file.RootElement.EnumerateObject())
            {
                if (!seen.Add(entry.Name)) Log.Warn($"{RemoteConfigFile} has \"{entry.Name}\" twice; the last one counts");
                if (!GameConfigs.TryGetDefaultValue(entry.Name, out _)) Log.Warn($"{RemoteConfigFile} has \"{entry.Name}\", which the game does not know");
                values[entry.Name] = JsonSerializer.SerializeToNode(entry.Value);
            }
        }
        catch (JsonException fault)
        {
            Log.Warn($"{RemoteConfigFile} is left out: {fault.Message}");
        }
    }

    public void ActivateFetchedValues() => active = fetched ?? active;

    /// <summary>Returns null if there is no remote value.</summary>
    public JsonValue? GetRemoteValue(string key) => active?[key] as JsonValue;
}
