/*
 * Compares the device id with a list from the live configuration. The answer needs both a ready
 * profile and a completed start-up load, which can come in either order, so each of these events
 * and each later change of values leads to TryEvaluate. The result is kept and sent to analytics
 * as a user property.
 */
using Kestrava.Engine;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation.LiveConfig;

namespace Kestrava.Game.Analytics;

/// <summary>Whether this device is on the list of those that get debugging tools.</summary>
public static class DebugUserService
{
    static readonly char[] Separators = [',', ';', '\n', '\r', '\t', ' '];

    static bool _initialized, _hasProfileReady;

    public static bool IsEvaluated { get; private set; }
    public static bool IsDebugUser { get; private set; }

    public static void Initialize()
    {
        if (_initialized) return;
        _initialized = true;
        LiveConfigService.OnValuesUpdated += TryEvaluate;
        APIManager.OnProfileReady += HandleProfileReady;
        // Read after subscribing, so a profile that became ready earlier is not missed.
        _hasProfileReady = APIManager.IsProfileReady;
        _ = EvaluateAfterStartup();
    }

    static async Task EvaluateAfterStartup()
    {
        await LiveConfigService.WaitForStartupLoadAsync();
        TryEvaluate();
    }

    static void HandleProfileReady()
    {
        _hasProfileReady = true;
        TryEvaluate();
    }

    static void TryEvaluate()
    {
        if (!_hasProfileReady || !LiveConfigService.HasCompletedStartupLoad) return;
        string device = APIManager.Instance?.DeviceId ?? "";
        // Mixed separators are fine: "a1, b2;c3" gives a1, b2 and c3, without empty entries.
        string[] listed = LiveConfigService.GetString(GameConfigs.DebugUserAllowlist.Key).Split(Separators, StringSplitOptions.RemoveEmptyEntries);
        bool isDebugUser = device != "" && listed.Contains(device);
        // The first evaluation is news even when the answer is false, so the property gets set;
        // later ones send only changes.
        bool isNews = !IsEvaluated || isDebugUser != IsDebugUser;
        (IsEvaluated, IsDebugUser) = (true, isDebugUser);
        if (isNews) RefreshAnalyticsState();
    }

    /// <summary>Sets the user property again for a backend that was installed after the evaluation.</summary>
    public static void RefreshAnalyticsState()
    {
        if (IsEvaluated) AnalyticsService.SetUserProperty("debug_user", IsDebugUser ? "true" : "false");
    }

    static DebugUserService() => Statics.ResetWith(ResetStatics);

    static void ResetStatics() => _initialized = _hasProfileReady = IsEvaluated = IsDebugUser = false;
}
