/*
 * Brings up crash reporting, live configuration and analytics, in this order, while the game
 * already runs. Bootstrap creates the object, Created puts empty backends and fallback values in
 * place, and Started runs StartPlatform as a routine that polls its tasks once a frame. A failed
 * platform check ends in Fail, while trouble with the remote configuration only leaves a warning
 * and the start goes on to EnterReady. Both ways close the live-config gate, on which
 * DebugUserService waits. The static flags and events tell other code how far the start has come.
 */
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Analytics;

/// <summary>
/// Starts the services of the app platform in parallel to the game: crash reports, remote configuration, analytics. However slow or broken they are, the start
/// is not held up: the wait for the live configuration has a timeout.
/// </summary>
[OnlyOne]
public sealed class AppPlatformRuntimeRoot : Component
{
    public const float DependencyTimeoutSeconds = 10, RemoteConfigBudgetSeconds = 5;
    const float MaxTimeoutStepSeconds = 0.25f; // a longer frame was a hitch, which must not count as waiting

    public static AppPlatformRuntimeRoot? Instance => Only<AppPlatformRuntimeRoot>.Living;
    public static bool IsInitializing { get; private set; }
    public static bool IsReady { get; private set; }
    public static bool HasFailed { get; private set; }
    public static bool HasCompletedDependencyCheck { get; private set; }
    public static string FailureReason { get; private set; } = "";

    public static event Action? OnReady;
    public static event Action<string>? OnFailed;

    bool _isApplicationPaused;

    /// <summary>Called before the first scene is loaded.</summary>
    public static void Bootstrap()
    {
        // A second call finds the living instance and adds nothing.
        if (Instance == null) new SceneObject("AppPlatformRuntimeRoot").Add<AppPlatformRuntimeRoot>();
    }

    protected override void Created()
    {
        SceneLoader.KeepAlive(Object);
        SetState(initializing: false, ready: false, failure: null);
        HasCompletedDependencyCheck = false;
        LiveConfigService.BeginStartupLoad();
        AnalyticsService.InstallBackend(null);
        CrashReportingService.InstallBackend(null);
        LiveConfigService.UseFallbackValues();
        // Comes after BeginStartupLoad because it starts to wait for that load at once.
        DebugUserService.Initialize();
        AnalyticsContext.BeginAppSession();
        APIManager.OnProfileReady += HandleProfileReady;
        SceneLoader.ActiveChanged += HandleSceneChanged;
        // Faults logged before FindFault installs the real backend reach the null backend and are
        // dropped.
        Log.Faulted += CrashReportingService.RecordException;
    }

    protected override void Started() => StartRoutine(StartPlatform());

    /// <summary>
    /// The events are static and outlive this component. Without the removal, a later root would
    /// subscribe a second time and each event would be handled twice.
    /// </summary>
    protected override void Destroyed()
    {
        APIManager.OnProfileReady -= HandleProfileReady;
        SceneLoader.ActiveChanged -= HandleSceneChanged;
        Log.Faulted -= CrashReportingService.RecordException;
    }

    IEnumerator<Wait> StartPlatform()
    {
        yield return Wait.NextFrame;
        SetState(initializing: true, ready: false, failure: null);

        var check = AppPlatform.Current.CheckDependenciesAsync();
        var time = new Countdown(DependencyTimeoutSeconds);
        // Polling keeps frames running while the check is under way. After the timeout the task is
        // left to itself and its later result is ignored.
        while (!check.IsCompleted && time.IsLeft)
        {
            yield return Wait.NextFrame;
            time.Spend();
        }
        // Ending here means that neither the remote configuration nor the analytics backend is set
        // up, and IsReady stays false.
        if (FindFault(check) is { } fault)
        {
            Fail(fault);
            yield break;
        }
        HasCompletedDependencyCheck = true;
        yield return Wait.NextFrame;

        // The waits are passed on one by one, so analytics starts only after the configuration has
        // arrived or its time is used up.
        foreach (var wait in UpgradeLiveConfig()) yield return wait;

        AnalyticsService.InstallBackend(AppPlatform.Current.CreateAnalytics());
        // Must come before the properties are set, since AppPlatformAnalyticsBackend drops them
        // while collection is off.
        AnalyticsService.SetCollectionEnabled(true);
        AnalyticsContext.ApplyUserProperties();
        EnterReady();
    }

    /// <summary>Null when the platform can be used; crash reporting is then installed.</summary>
    string? FindFault(Task<AppPlatformStatus> check)
    {
        // The tests go from unfinished to failed to unavailable because Result would block on a
        // running task and throw on a failed one. A canceled task has no exception, hence the
        // fixed text.
        if (!check.IsCompleted) return $"AppPlatform dependency check timed out after {DependencyTimeoutSeconds:0}s.";
        if (!check.IsCompletedSuccessfully) return check.Exception?.GetBaseException().Message ?? "AppPlatform dependency check was canceled.";
        if (check.Result != AppPlatformStatus.Available) return $"AppPlatform dependencies unavailable: {check.Result}.";
        try
        {
            CrashReportingService.InstallBackend(AppPlatform.Current.CreateCrashReporting());
        }
        catch (Exception fault)
        {
            return $"Failed to create AppPlatform app: {fault.Message}";
        }
        // AppPlatformCrashReportingBackend starts with collection off. The scene and lifecycle
        // keys are set again here because earlier values went to the null backend.
        CrashReportingService.SetCollectionEnabled(true);
        CrashReportingService.SetCustomKey("scene", SceneLoader.Active.Name);
        TellLifecycle();
        return null;
    }

    /// <summary>Fetches remote values, as far as they arrive in time.</summary>
    static IEnumerable<Wait> UpgradeLiveConfig()
    {
        // The finally closes the gate on each way out, including the early breaks. A catch is not
        // possible here, as C# forbids yield return in a try block that has one.
        try
        {
            var provider = new AppPlatformRemoteConfigProvider();
            // One budget covers both steps: if initialization takes 3 of the 5 seconds, 2 are left
            // for the fetch.
            var time = new Countdown(RemoteConfigBudgetSeconds);
            var initialization = provider.InitializeAsync();
            while (!initialization.IsCompleted && time.IsLeft)
            {
                yield return Wait.NextFrame;
                time.Spend();
            }
            if (!initialization.IsCompletedSuccessfully)
            {
                var (what, why) = initialization.IsCompleted ? ("failed", "canceled") : ($"timed out after {RemoteConfigBudgetSeconds:0}s", "");
                Warn($"Remote Config upgrade {what}. Keeping start-up live-config values.", initialization, orElse: why);
                yield break;
            }
            // The provider is installed even when no time is left, so its initialized values are
            // used without a fetch.
            LiveConfigService.InstallProvider(provider);
            if (!time.IsLeft) yield break;

            var fetch = LiveConfigService.FetchAndActivateAsync(forceRefresh: true);
            // Running out of time ends only the waiting; the fetch itself is not canceled.
            while (!fetch.IsCompleted && time.IsLeft)
            {
                yield return Wait.NextFrame;
                time.Spend();
            }
            if (!fetch.IsCompletedSuccessfully)
                Warn("Remote Config fetch did not complete. Keeping initialized live-config values.", fetch, orElse: "timed out or canceled");
        }
        finally
        {
            CloseLiveConfigGate();
        }
    }

    /// <summary>
    /// The task's own error wins over orElse. A timeout has neither, and TrimEnd then removes the
    /// space left at the end.
    /// </summary>
    static void Warn(string what, Task task, string orElse) =>
        GameLog.Warn($"[AppPlatformRuntimeRoot] {what} {task.Exception?.GetBaseException().Message ?? orElse}".TrimEnd());

    static void CloseLiveConfigGate()
    {
        // Makes a second call harmless. The update is announced before the load is completed, and
        // DebugUserService, which skips updates until completion, evaluates when its wait ends.
        if (LiveConfigService.HasCompletedStartupLoad) return;
        LiveConfigService.NotifyValuesUpdated();
        LiveConfigService.CompleteStartupLoad();
    }

    static void Fail(string reason)
    {
        // True means that the check is over, not that it passed; HasFailed tells the difference.
        // The gate and the state are settled before OnFailed, so its handlers see the final
        // values.
        HasCompletedDependencyCheck = true;
        CloseLiveConfigGate();
        SetState(initializing: false, ready: false, failure: string.IsNullOrWhiteSpace(reason) ? "AppPlatform bootstrap failed." : reason);
        GameLog.Warn($"[AppPlatformRuntimeRoot] {FailureReason}");
        OnFailed?.Invoke(FailureReason);
    }

    static void EnterReady()
    {
        SetState(initializing: false, ready: true, failure: null);
        // The profile may have become ready before the analytics backend was installed, so its
        // values are sent again, and likewise the debug flag.
        HandleProfileReady();
        DebugUserService.RefreshAnalyticsState();
        OnReady?.Invoke();
    }

    /// <summary>
    /// Any text other than null counts as a failure, even an empty one.
    /// </summary>
    static void SetState(bool initializing, bool ready, string? failure) =>
        (IsInitializing, IsReady, HasFailed, FailureReason) = (initializing, ready, failure is not null, failure ?? "");

    // ---- context for the reports: the player, the scene, the app's state

    static void HandleProfileReady()
    {
        var details = UserDetails.Instance;
        string? userId = APIManager.CurrentUserProfile?.UserId;
        // The saved account stands in for a missing profile id. An id that is not a real one is
        // sent as null, which clears the user rather than keeping an earlier one.
        if (string.IsNullOrWhiteSpace(userId)) userId = details?.Account.UserId;
        AnalyticsService.SetUserId(AccountInfo.IsRealUserId(userId) ? userId : null);
        if (details is null) return;
        AnalyticsService.SetUserProperty("is_guest", details.Account.IsGuest ? "true" : "false");
        AnalyticsService.SetUserProperty("language", details.LanguageCode);
        AnalyticsService.SetUserProperty("player_level", $"{ItemLocks.GetPlayerLevel()}");
        if (!string.IsNullOrEmpty(details.LastConnectedRegionCode)) AnalyticsService.SetUserProperty("region", details.LastConnectedRegionCode);
    }

    static void HandleSceneChanged(Scene old, Scene active) => CrashReportingService.SetCustomKey("scene", active.Name);

    protected override void Paused(bool paused)
    {
        // Kept in a field so that FindFault can repeat it: a pause during the dependency check is
        // told to the null backend only.
        _isApplicationPaused = paused;
        TellLifecycle();
    }

    void TellLifecycle() => CrashReportingService.SetCustomKey("lifecycle", _isApplicationPaused ? "paused" : "foreground");

    /// <summary>A timeout that counts the time of frames.</summary>
    struct Countdown(float seconds)
    {
        float spent;

        public readonly bool IsLeft => spent < seconds;
        /// <summary>
        /// A frame of 3 seconds counts as 0.25, so the 10-second timeout lasts at least 40 frames.
        /// This changes the struct itself, so keep it in a local variable that is not readonly.
        /// </summary>
        public void Spend() => spent += MathF.Min(Clock.UnscaledFrameTime, MaxTimeoutStepSeconds);
    }

    static AppPlatformRuntimeRoot() => Statics.ResetWith(ResetStatics);

    /// <summary>
    /// Subscribers are dropped as well and must subscribe again after a reset.
    /// </summary>
    static void ResetStatics()
    {
        SetState(initializing: false, ready: false, failure: null);
        HasCompletedDependencyCheck = false;
        OnReady = null;
        OnFailed = null;
    }
}
