using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Foundation.LiveConfig;

/// <summary>
/// The values of <see cref="GameConfigs"/> as they stand now: from the remote side when it has one, else as it was remembered on this
/// device, else the game's own. At the start a gate stays closed until the remote side has answered or been given up.
/// </summary>
public static class LiveConfigService
{
    const string CacheKeyPrefix = "LiveConfig.Cache.";

    static AppPlatformRemoteConfigProvider? provider;
    static readonly Dictionary<string, object> resolvedValues = new(StringComparer.Ordinal); // without those that have their default
    static LiveConfigListenerSet<bool> boolListeners = new(GetResolvedValue<bool>);
    static LiveConfigListenerSet<int> intListeners = new(GetResolvedValue<int>);
    static LiveConfigListenerSet<float> floatListeners = new(GetResolvedValue<float>);
    static LiveConfigListenerSet<string> stringListeners = new(GetResolvedValue<string>);
    static Signal startupLoad = new();

    public static event Action? OnValuesUpdated;

    public static bool IsAppPlatformProviderInstalled => provider is not null;
    public static bool IsReady => provider is { IsReady: true };

    /// <summary>False while the remote side may still change everything. A run in which nobody begins the load never waits.</summary>
    public static bool HasCompletedStartupLoad { get; private set; } = true;

    // ---- the gate

    public static void BeginStartupLoad()
    {
        if (!HasCompletedStartupLoad) return;
        HasCompletedStartupLoad = false;
        startupLoad = new();
    }

    public static void CompleteStartupLoad()
    {
        if (HasCompletedStartupLoad) return;
        HasCompletedStartupLoad = true;
        startupLoad.SetResult();
    }

    public static Task WaitForStartupLoadAsync() => HasCompletedStartupLoad ? Task.CompletedTask : startupLoad.Task;

    // ---- reading

    public static bool GetBool(string key) => Get<bool>(key);
    public static int GetInt(string key) => Get<int>(key);
    public static float GetFloat(string key) => Get<float>(key);
    public static string GetString(string key) => Get<string>(key);

    /// <summary>For code that may run before the gate opens, and then goes by the game's own value.</summary>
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
        if (resolvedValues.TryGetValue(key, out object? resolved))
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

    // ---- listening; handlers run on the main thread, once the gate is open

    public static IDisposable ListenBoolAsync(
        string key, LiveConfigHandler<bool> handler, bool invokeImmediately = true, Action<Exception>? onError = null) =>
        boolListeners.ListenAsync(key, handler, invokeImmediately, onError);

    public static IDisposable ListenIntAsync(
        string key, LiveConfigHandler<int> handler, bool invokeImmediately = true, Action<Exception>? onError = null) =>
        intListeners.ListenAsync(key, handler, invokeImmediately, onError);

    public static IDisposable ListenFloatAsync(
        string key, LiveConfigHandler<float> handler, bool invokeImmediately = true, Action<Exception>? onError = null) =>
        floatListeners.ListenAsync(key, handler, invokeImmediately, onError);

    public static IDisposable ListenStringAsync(
        string key, LiveConfigHandler<string> handler, bool invokeImmediately = true, Action<Exception>? onError = null) =>
        stringListeners.ListenAsync(key, handler, invokeImmediately, onError);

    static void RefreshListeners()
    {
        boolListeners.RefreshAll();
        intListeners.RefreshAll();
        floatListeners.RefreshAll();
        stringListeners.RefreshAll();
    }

    // ---- where values come from

    /// <summary>Goes by what is remembered and by the game's own values.</summary>
    public static void UseFallbackValues()
    {
        provider = null;
        ResolveRegisteredValues();
        RefreshListeners();
    }

    /// <summary>Takes effect with the next <see cref="NotifyValuesUpdated"/>.</summary>
    public static void InstallProvider(AppPlatformRemoteConfigProvider remote) => provider = remote;

    public static void NotifyValuesUpdated()
    {
        ResolveRegisteredValues();
        RefreshListeners();
        OnValuesUpdated?.Invoke();
    }

    /// <summary>Fetches remote values and forgets the remembered ones that the remote side no longer has.</summary>
    public static async Task FetchAndActivateAsync(bool forceRefresh)
    {
        if (provider is not { IsReady: true } remote) return;
        await remote.FetchAndActivateAsync(forceRefresh);
        bool changed = false;
        foreach (string key in GameConfigs.DefaultValues.Keys)
        {
            if (remote.HasRemoteValue(key) || !Preferences.Has(CacheKeyPrefix + key)) continue;
            Preferences.Delete(CacheKeyPrefix + key);
            changed = true;
        }
        if (changed) Preferences.Flush();
    }

    static void ResolveRegisteredValues()
    {
        bool cacheChanged = false;
        foreach (var (key, usual) in GameConfigs.DefaultValues)
        {
            object? value = provider?.TryGetValue(key, usual);
            if (value is not null) cacheChanged |= WriteCachedValue(key, value);
            else value = ReadCachedValue(key, usual);
            if (value is null) resolvedValues.Remove(key);
            else resolvedValues[key] = value;
        }
        if (cacheChanged) Preferences.Flush();
    }

    static object? ReadCachedValue(string key, object usual) =>
        Preferences.Has(CacheKeyPrefix + key) ? LiveConfigText.Read(Preferences.GetText(CacheKeyPrefix + key), usual) : null;

    /// <summary>True when it differs from what was remembered.</summary>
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
        provider = null;
        resolvedValues.Clear();
        OnValuesUpdated = null;
        HasCompletedStartupLoad = true;
        boolListeners = new(GetResolvedValue<bool>);
        intListeners = new(GetResolvedValue<int>);
        floatListeners = new(GetResolvedValue<float>);
        stringListeners = new(GetResolvedValue<string>);
    }
}
