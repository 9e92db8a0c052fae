using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Foundation.LiveConfig;

/// <summary>
/// The current values of <see cref="GameConfigs"/>: the remote value if there is one, otherwise the one cached on this device, otherwise
/// the default. At startup, values cannot be read until the remote side has answered, or the game has stopped waiting for it.
/// </summary>
public static class LiveConfigService
{
    const string CacheKeyPrefix = "LiveConfig.Cache.";

    static AppPlatformRemoteConfigProvider? _provider;
    static readonly Dictionary<string, object> ResolvedValues = new(StringComparer.Ordinal); // only remote and cached values, no defaults
    static LiveConfigListenerSet<bool> BoolListeners = new(GetResolvedValue<bool>);
    static LiveConfigListenerSet<int> IntListeners = new(GetResolvedValue<int>);
    static LiveConfigListenerSet<float> FloatListeners = new(GetResolvedValue<float>);
    static LiveConfigListenerSet<string> StringListeners = new(GetResolvedValue<string>);
    static Signal _startupLoadTcs = new();

    public static event Action? OnValuesUpdated;

    public static bool IsAppPlatformProviderInstalled => _provider is not null;
    public static bool IsReady => _provider is { IsReady: true };

    /// <summary>False while remote values may still arrive. It stays true in runs that do not begin a startup load.</summary>
    public static bool HasCompletedStartupLoad { get; private set; } = true;

    // ---- the startup load

    public static void BeginStartupLoad()
    {
        if (!HasCompletedStartupLoad) return;
        HasCompletedStartupLoad = false;
        _startupLoadTcs = new();
    }

    public static void CompleteStartupLoad()
    {
        if (HasCompletedStartupLoad) return;
        HasCompletedStartupLoad = true;
        _startupLoadTcs.SetResult();
    }

    public static Task WaitForStartupLoadAsync() => HasCompletedStartupLoad ? Task.CompletedTask : _startupLoadTcs.Task;

    // ---- reading

    public static bool GetBool(string key) => Get<bool>(key);
    public static int GetInt(string key) => Get<int>(key);
    public static float GetFloat(string key) => Get<float>(key);
    public static string GetString(string key) => Get<string>(key);

    /// <summary>For code that may run before the startup load is complete, and then uses the default.</summary>
    public static T GetOrDefault<T>(GameConfigEntry<T> entry) where T : notnull =>
        HasCompletedStartupLoad ? GetResolvedValue<T>(entry.Key) : entry.DefaultValue;

    static T Get<T>(string key)
    {
        if (!HasCompletedStartupLoad)
            throw new InvalidOperationException($"Live config key '{key}' was read before startup config load completed. "
                + "Wait for WaitForStartupLoadAsync() or use the async listener API during startup.");
        return GetResolvedValue<T>(key);
    }

    static T GetResolvedValue<T>(string key)
    {
        if (ResolvedValues.TryGetValue(key, out object? resolved))
        {
            if (resolved is T value) return value;
            GameLog.Error($"[LiveConfigService] Key '{key}' expected '{typeof(T).Name}' but resolved value was '{resolved.GetType().Name}'.");
        }
        if (GameConfigs.TryGetDefaultValue(key, out object? usual))
        {
            if (usual is T value) return value;
            GameLog.Error($"[LiveConfigService] Key '{key}' expected '{typeof(T).Name}' but default value was '{usual!.GetType().Name}'.");
        }
        throw new InvalidOperationException($"Live config key '{key}' is not registered in GameConfigs.DefaultValues.");
    }

    // ---- listening; handlers run on the main thread, after the startup load

    public static IDisposable ListenBoolAsync(
        string key, LiveConfigHandler<bool> handler, bool invokeImmediately = true, Action<Exception>? onError = null) =>
        BoolListeners.ListenAsync(key, handler, invokeImmediately, onError);

    public static IDisposable ListenIntAsync(
        string key, LiveConfigHandler<int> handler, bool invokeImmediately = true, Action<Exception>? onError = null) =>
        IntListeners.ListenAsync(key, handler, invokeImmediately, onError);

    public static IDisposable ListenFloatAsync(
        string key, LiveConfigHandler<float> handler, bool invokeImmediately = true, Action<Exception>? onError = null) =>
        FloatListeners.ListenAsync(key, handler, invokeImmediately, onError);

    public static IDisposable ListenStringAsync(
        string key, LiveConfigHandler<string> handler, bool invokeImmediately = true, Action<Exception>? onError = null) =>
        StringListeners.ListenAsync(key, handler, invokeImmediately, onError);

    static void RefreshListeners()
    {
        BoolListeners.RefreshAll();
        IntListeners.RefreshAll();
        FloatListeners.RefreshAll();
        StringListeners.RefreshAll();
    }

    // ---- sources of the values

    /// <summary>Uses only cached values and defaults.</summary>
    public static void UseFallbackValues()
    {
        _provider = null;
        ResolveRegisteredValues();
        RefreshListeners();
    }

    /// <summary>Takes effect with the next <see cref="NotifyValuesUpdated"/>.</summary>
    public static void InstallProvider(AppPlatformRemoteConfigProvider remote) => _provider = remote;

    public static void NotifyValuesUpdated()
    {
        ResolveRegisteredValues();
        RefreshListeners();
        OnValuesUpdated?.Invoke();
    }

    /// <summary>Fetches remote values, and deletes cached ones that no longer exist on the remote side.</summary>
    public static async Task FetchAndActivateAsync(bool forceRefresh)
    {
        if (_provider is not { IsReady: true } remote) return;
        await remote.FetchAndActivateAsync(forceRefresh);
        if (ClearStaleCacheEntries(remote)) Preferences.Flush();
    }

    static bool ClearStaleCacheEntries(AppPlatformRemoteConfigProvider remote)
    {
        bool changed = false;
        foreach (string key in GameConfigs.DefaultValues.Keys)
        {
            if (remote.HasRemoteValue(key) || !Preferences.Has(CacheKeyPrefix + key)) continue;
            Preferences.Delete(CacheKeyPrefix + key);
            changed = true;
        }
        return changed;
    }

    static void ResolveRegisteredValues()
    {
        bool cacheChanged = false;
        foreach (var (key, usual) in GameConfigs.DefaultValues)
        {
            object? value = _provider?.TryGetValue(key, usual);
            if (value is not null) cacheChanged |= WriteCachedValue(key, value);
            else value = TryReadCachedValue(key, usual);
            if (value is null) ResolvedValues.Remove(key);
            else ResolvedValues[key] = value;
        }
        if (cacheChanged) Preferences.Flush();
    }

    static object? TryReadCachedValue(string key, object usual) =>
        Preferences.Has(CacheKeyPrefix + key) ? LiveConfigText.Read(Preferences.GetText(CacheKeyPrefix + key), usual) : null;

    /// <summary>Returns true if the value differs from the cached one.</summary>
    static bool WriteCachedValue(string key, object value)
    {
        string? text = LiveConfigText.Write(value);
        if (text is null || Preferences.Has(CacheKeyPrefix + key) && Preferences.GetText(CacheKeyPrefix + key) == text) return false;
        Preferences.SetText(CacheKeyPrefix + key, text);
        return true;
    }

    static LiveConfigService() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        _provider = null;
        ResolvedValues.Clear();
        OnValuesUpdated = null;
        HasCompletedStartupLoad = true;
        BoolListeners = new(GetResolvedValue<bool>);
        IntListeners = new(GetResolvedValue<int>);
        FloatListeners = new(GetResolvedValue<float>);
        StringListeners = new(GetResolvedValue<string>);
    }
}
