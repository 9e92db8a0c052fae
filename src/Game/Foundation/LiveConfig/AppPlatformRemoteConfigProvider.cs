/*
 * Hands out remote values converted to the type of a default supplied by the caller.
 * InitializeAsync must finish before anything can be read or fetched, since IsReady guards both. A
 * missing, unreadable or unsupported value comes back as null, which leaves the choice of a
 * fallback to the caller.
 */
using System.Text.Json.Nodes;
using Kestrava.Engine;

namespace Kestrava.Game.Foundation.LiveConfig;

/// <summary>Reads remote values as the types that the game expects.</summary>
public sealed class AppPlatformRemoteConfigProvider
{
    /// <summary>
    /// Taken once at construction, so a platform assigned to Current later does not reach this
    /// instance.
    /// </summary>
    readonly AppPlatform _remoteConfig = AppPlatform.Current;

    public bool IsReady { get; private set; }

    public async Task InitializeAsync()
    {
        await _remoteConfig.InitializeRemoteConfigAsync();
        _remoteConfig.ActivateFetchedValues(); // fetched in an earlier run
        IsReady = true;
    }

    public async Task FetchAndActivateAsync(bool forceRefresh)
    {
        if (!IsReady) return;
        await _remoteConfig.FetchRemoteConfigAsync(forceRefresh);
        _remoteConfig.ActivateFetchedValues();
    }

    public bool HasRemoteValue(string? key) => IsReady && !string.IsNullOrEmpty(key) && _remoteConfig.GetRemoteValue(key) is not null;

    /// <summary>Returns null if there is no remote value, or none of the type of <paramref name="usual"/>.</summary>
    public object? TryGetValue(string? key, object? usual)
    {
        if (!HasRemoteValue(key)) return null;
        try
        {
            return Convert(_remoteConfig.GetRemoteValue(key!)!, usual);
        }
        catch (Exception fault) when (fault is InvalidOperationException or FormatException)
        {
            Log.Warn($"[AppPlatformRemoteConfigProvider] Failed to read remote value for '{key}': {fault.Message}");
            return null;
        }
    }

    /// <summary>
    /// The type of the default picks the conversion, not the JSON itself. Whole numbers are read as
    /// 64 bits and cut to 32, so 4294967297 becomes 1.
    /// </summary>
    static object? Convert(JsonValue value, object? usual) => usual switch
    {
        bool => value.GetValue<bool>(),
        int => unchecked((int)value.GetValue<long>()),
        float => (float)value.GetValue<double>(),
        string => value.ToString(),
        _ => null,
    };
}
