using System.Text.Json;
using System.Text.Json.Nodes;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Game.Analytics;

namespace Kestrava.Game.Foundation.LiveConfig;

public enum AppPlatformStatus { Available, Unavailable }

/// <summary>
/// The services that an app platform offers to a game. On a desktop computer reports stay in files of the data folder, and two files play the
/// remote configuration: <c>remote-config.json</c> among the game's tables, and another of that name in the data folder, whose values win.
/// Both hold an object with keys of <see cref="GameConfigs"/>.
/// </summary>
public class AppPlatform
{
    public const string RemoteConfigFile = "remote-config.json";

    JsonObject? fetched, active;

    /// <summary>Tests put a slow or broken one here.</summary>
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

    /// <summary>People write these files: a key that stands there twice must not cost them all the others, nor a broken file the game's own values.</summary>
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

    /// <summary>Null when the remote side says nothing about it.</summary>
    public JsonValue? GetRemoteValue(string key) => active?[key] as JsonValue;
}
