using System.Text.Json;
using System.Text.Json.Nodes;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Game.Analytics;

namespace Kestrava.Game.Foundation.LiveConfig;

public enum AppPlatformStatus { Available, Unavailable }

/// <summary>
/// The services that an app platform offers to a game. On a desktop computer reports stay in files of the data folder, and another file there
/// plays the remote configuration: <c>remote-config.json</c>, an object with keys of <see cref="GameConfigs"/>.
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
        string text = await File.ReadAllTextAsync(Path.Combine(Storage.DataFolder, RemoteConfigFile));
        try
        {
            fetched = Read(text);
        }
        catch (JsonException fault)
        {
            Log.Warn($"{RemoteConfigFile} is left out: {fault.Message}");
            throw;
        }
    }

    /// <summary>People write this file: a key that stands there twice must not cost them all the others.</summary>
    static JsonObject Read(string text)
    {
        using var file = JsonDocument.Parse(text, new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true });
        if (file.RootElement.ValueKind != JsonValueKind.Object) throw new JsonException("it must hold an object");
        var values = new JsonObject();
        foreach (var entry in file.RootElement.EnumerateObject())
        {
            if (values.ContainsKey(entry.Name)) Log.Warn($"{RemoteConfigFile} has \"{entry.Name}\" twice; the last one counts");
            values[entry.Name] = JsonSerializer.SerializeToNode(entry.Value);
        }
        return values;
    }

    public void ActivateFetchedValues() => active = fetched ?? active;

    /// <summary>Null when the remote side says nothing about it.</summary>
    public JsonValue? GetRemoteValue(string key) => active?[key] as JsonValue;
}
