/*
 * Wraps an AdvertService: loads both formats once the service is initialized, retries failed loads
 * with growing delays, and turns the service's events into the callbacks of whoever asked for the
 * advert. A show stores its callbacks first and then calls the service. Hidden or DisplayFailed
 * leads to End, which clears that state, answers the caller and loads the next advert. The service
 * can raise its events inside the very call that causes them, so state has to be set before each
 * call.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Analytics;
using Kestrava.Game.Foundation.LiveConfig;

namespace Kestrava.Game.Adverts;

/// <summary>Keeps one advert of each kind loaded, shows it when the <see cref="AdsManager"/> asks for it, and reports how it ended.</summary>
[OnlyOne(Second.GoesAlone)]
public sealed partial class MediationAdsManager : Component
{
    const string UserIdKey = "ads.user_id", LastEvent = "last_event";
    const int MaxRetryExponent = 6;

    /// <summary>
    /// Indexed by AdvertFormat, as are the two arrays below, so their order and length must follow
    /// that enum.
    /// </summary>
    static readonly string[] unitIds = ["island_interstitial", "island_rewarded"];

    readonly AdvertService service = new();
    readonly int[] retryAttempts = new int[2];
    readonly Routine?[] reloads = new Routine?[2];

    Action? _interstitialOnClosed, _interstitialOnFailed, _rewardedOnGranted, _rewardedOnFailed;
    string _rewardedPlacementId = "";
    bool _rewardedEarned, _sdkStartCalled;

    public static MediationAdsManager? Instance => Only<MediationAdsManager>.Living;

    public bool IsInitialized { get; private set; }
    public bool IsRewardedShowing { get; private set; }
    public string LoadedInterstitialNetwork { get; private set; } = "";
    public string LoadedRewardedNetwork { get; private set; } = "";

    public bool IsInterstitialReady => IsInitialized && service.IsReady(AdvertFormat.Interstitial);
    public bool IsRewardedReady => IsInitialized && service.IsReady(AdvertFormat.Rewarded);

    public void Initialize()
    {
        if (_sdkStartCalled) return;
        // Set at once, so that a second call cannot attach the handlers again and answer or log
        // everything twice.
        _sdkStartCalled = true;
        service.Loaded += HandleLoaded;
        service.LoadFailed += ScheduleReload;
        service.RewardReceived += _ => _rewardedEarned = true;
        service.Hidden += HandleHidden;
        service.DisplayFailed += HandleDisplayFailed;
        service.RevenuePaid += static (format, revenue) =>
            GameAnalytics.LogAdImpression(AdvertService.Name, revenue, "USD", AdvertService.Name, unitIds[(int)format], format.ToString());
        service.Initialized += () =>
        {
            IsInitialized = true;
            LoadInterstitial();
            LoadRewarded();
        };
        // Comes last because the service raises Initialized within this call, and the first loads
        // and their results follow before it returns.
        service.Initialize(GetUserId());
    }

    /// <summary>An anonymous id that stays the same for as long as the game is installed.</summary>
    public static string GetUserId()
    {
        string id = Preferences.GetText(UserIdKey);
        if (id.Length > 0) return id;
        Preferences.SetText(UserIdKey, id = Guid.NewGuid().ToString());
        Preferences.Flush();
        return id;
    }

    // ---- loading

    public void LoadInterstitial()
    {
        // While the configuration turns these adverts off, nothing is requested, so no failure is
        // raised and no retry is scheduled.
        if (IsInitialized && LiveConfigService.HasCompletedStartupLoad && LiveConfigService.GetOrDefault(GameConfigs.AdInterstitialEnabled))
            service.Load(AdvertFormat.Interstitial);
    }

    public void LoadRewarded()
    {
        if (IsInitialized) service.Load(AdvertFormat.Rewarded);
    }

    void Load(AdvertFormat format)
    {
        if (format == AdvertFormat.Interstitial) LoadInterstitial();
        else LoadRewarded();
    }

    void HandleLoaded(AdvertFormat format)
    {
        retryAttempts[(int)format] = 0;
        if (format == AdvertFormat.Interstitial) LoadedInterstitialNetwork = AdvertService.Name;
        else LoadedRewardedNetwork = AdvertService.Name;
    }

    void ScheduleReload(AdvertFormat format)
    {
        StopRoutine(reloads[(int)format]);
        // The count is raised first: the first failure in a row waits 2 seconds, the second 4, the
        // fifth 32, and the sixth and later ones 64. A successful load sets it back to zero.
        reloads[(int)format] = StartRoutine(Reload(format, GetRetryDelay(++retryAttempts[(int)format])));
    }

    /// <summary>Seconds: twice as long after each failure, up to a minute.</summary>
    public static float GetRetryDelay(int attempt) => 1 << Math.Min(attempt, MaxRetryExponent);

    IEnumerator<Wait> Reload(AdvertFormat format, float delay)
    {
        yield return Wait.RealSeconds(delay);
        yield return Wait.Until(static () => AdsManager.Instance == null || !AdsManager.Instance.IsApplicationPaused);
        // Must come before the load. If that fails at once, ScheduleReload stores a new routine
        // here, and it would otherwise first stop the one that is still running.
        reloads[(int)format] = null;
        Load(format);
    }

    // ---- showing

    public bool ShowInterstitial(Action onClosed, Action onFailed)
    {
        if (!IsInterstitialReady)
        {
            onFailed();
            return false;
        }
        (_interstitialOnClosed, _interstitialOnFailed) = (onClosed, onFailed);
        service.Show(AdvertFormat.Interstitial);
        // True means only that the service was asked to show the advert. It may still have failed,
        // which onFailed reports.
        return true;
    }

    public void ShowRewardedAd(string placementId, Action onRewardGranted, Action? onFailed)
    {
        if (IsRewardedShowing || !IsRewardedReady)
        {
            onFailed?.Invoke();
            return;
        }
        (_rewardedPlacementId, _rewardedOnGranted, _rewardedOnFailed) = (placementId, onRewardGranted, onFailed);
        (_rewardedEarned, IsRewardedShowing) = (false, true);
        // Counted before logging, so the first advert of the session is logged as number 1.
        AdsManager.NotifyRewardedShown();
        GameAnalytics.LogRewardedShown(placementId, LoadedRewardedNetwork, AdsManager.SessionRewardedCount);
        CrashReportingService.SetCustomKey(LastEvent, "ad.show.rewarded");
        // The callbacks and IsRewardedShowing are already set, because a display failure can end
        // the advert inside this call. Setting them afterwards would leave it marked as showing.
        service.Show(AdvertFormat.Rewarded);
    }

    void HandleHidden(AdvertFormat format) => End(format, isFailed: false);
    void HandleDisplayFailed(AdvertFormat format) => End(format, isFailed: true);

    void End(AdvertFormat format, bool isFailed)
    {
        CrashReportingService.SetCustomKey(LastEvent, isFailed ? "ad.display_failed" : "ad.hidden");
        if (format == AdvertFormat.Interstitial) EndInterstitial(isFailed);
        else EndRewarded(isFailed);
        // Showing used up the loaded advert, so another is requested. This follows the callback,
        // so a caller that asks for a further rewarded advert from there finds none ready and has
        // to wait.
        Load(format);
    }

    void EndInterstitial(bool isFailed)
    {
        var answer = isFailed ? _interstitialOnFailed : _interstitialOnClosed;
        _interstitialOnClosed = _interstitialOnFailed = null;
        answer?.Invoke();
    }

    /// <summary>Calls back with success or failure. If the player closed the advert too early, neither callback is called.</summary>
    void EndRewarded(bool isFailed)
    {
        bool isEarned = _rewardedEarned && !isFailed;
        // RewardReceived must arrive before Hidden for the reward to count. Placement and callback
        // are copied because the next line clears them, which lets the callback run with no advert
        // marked as showing.
        var (placement, answer) = (_rewardedPlacementId, isFailed ? _rewardedOnFailed : isEarned ? _rewardedOnGranted : null);
        (_rewardedPlacementId, _rewardedOnGranted, _rewardedOnFailed, _rewardedEarned, IsRewardedShowing) = ("", null, null, false, false);
        answer?.Invoke();
        GameAnalytics.LogRewardedAfter(placement, LoadedRewardedNetwork, AdsManager.SessionRewardedCount, isEarned, isFailed);
    }
}
