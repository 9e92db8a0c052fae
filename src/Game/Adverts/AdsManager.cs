/*
 * Starts the advert services once the live configuration has arrived, and turns a request for a
 * rewarded advert into an immediate show or a wait of limited length. The static entry points
 * forward to the living instance, where AskForRewarded either hands over to MediationAds or starts
 * WaitForRewarded. One request can wait at a time, and its placement and callback are kept in
 * fields that StopRewardedWait clears. A pause ends the wait as a failure, while a change of
 * scene, a cancellation or destruction ends it silently.
 */
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation.LiveConfig;

namespace Kestrava.Game.Adverts;

/// <summary>Decides when an advert may be shown: a rewarded one at the player's request, and one between two screens when all rules allow it.</summary>
[OnlyOne]
public sealed partial class AdsManager : Component
{
    const float RewardedWaitForLoadTimeoutSeconds = 15;

    Routine? rewardedWait;
    Action? _rewardedWaitOnFailed;
    string? _rewardedWaitPlacementId;

    public static AdsManager? Instance => Only<AdsManager>.Living;

    /// <summary>Loads and shows the adverts. Null until the live configuration is known, and always null when that turns adverts off.</summary>
    public MediationAdsManager? MediationAds { get; private set; }
    public BillboardInGameAdsController? InGameAds { get; private set; }

    public static int SessionInterstitialCount { get; private set; }
    public static int SessionRewardedCount { get; private set; }

    public bool IsApplicationPaused { get; private set; }

    static bool AreAdsEnabled => LiveConfigService.GetOrDefault(GameConfigs.AdsEnabled);
    public static bool IsRewardedAdReady => LiveConfigService.HasCompletedStartupLoad && AreAdsEnabled && Instance != null
        && Instance.MediationAds is MediationAdsManager adverts && adverts != null && adverts.IsRewardedReady;

    public static bool IsRewardedAdShowing => MediationAdsManager.Instance is { } adverts && adverts.IsRewardedShowing;

    /// <summary>Whether buttons may offer a rewarded advert at all.</summary>
    public static bool IsRewardedAdAvailable => Instance != null && AreAdsEnabled;

    protected override void Created()
    {
        SceneLoader.ActiveChanged += ForgetWait;
    }

    protected override void Started() => StartRoutine(BeginServices());

    IEnumerator<Wait> BeginServices()
    {
        yield return Wait.Until(static () => LiveConfigService.HasCompletedStartupLoad);
        if (!AreAdsEnabled) yield break;
        yield return Wait.Until(() => !IsApplicationPaused);
        MediationAds = Object.Add<MediationAdsManager>();
        MediationAds.Initialize();
        yield return Wait.NextFrame;
        // The player may have left during the frame in between, so the pause is checked again
        // before the billboards start.
        yield return Wait.Until(() => !IsApplicationPaused);
        InGameAds = Object.Add<BillboardInGameAdsController>();
        InGameAds.Initialize(Object.Add<BillboardService>());
    }

    protected override void Destroyed()
    {
        SceneLoader.ActiveChanged -= ForgetWait;
        StopRewardedWait(invokeFailed: false);
    }

    protected override void Paused(bool paused)
    {
        IsApplicationPaused = paused;
        if (!paused) return;
        _pendingExitInterstitialTrigger = null;
        StopRewardedWait(invokeFailed: true);
    }

    // ---- rewarded adverts

    /// <summary>Shows a rewarded advert, after a short wait if none is ready. If the player closes it early, neither callback is called.</summary>
    public static void ShowRewardedAd(string placement, Action onRewardGranted, Action? onFailed)
    {
        if (Instance != null) Instance.AskForRewarded(placement, onRewardGranted, onFailed);
        else onFailed?.Invoke();
    }

    void AskForRewarded(string placement, Action onRewardGranted, Action? onFailed)
    {
        if (IsApplicationPaused || MediationAds != null && MediationAds.IsRewardedShowing)
        {
            onFailed?.Invoke();
            return;
        }
        // A new request replaces the one that is waiting, whose onFailed is dropped without a
        // call.
        StopRewardedWait(invokeFailed: false);
        if (IsRewardedAdReady)
        {
            MediationAds!.ShowRewardedAd(placement, onRewardGranted, onFailed);
            return;
        }
        (_rewardedWaitPlacementId, _rewardedWaitOnFailed) = (placement, onFailed);
        rewardedWait = StartRoutine(WaitForRewarded(placement, onRewardGranted, onFailed));
    }

    IEnumerator<Wait> WaitForRewarded(string placement, Action onRewardGranted, Action? onFailed)
    {
        yield return Wait.Until(static () => LiveConfigService.HasCompletedStartupLoad);
        // The limit counts from the end of the startup load, so a slow configuration does not use
        // it up. It runs on unscaled time, so slowing or stopping the game's clock does not
        // lengthen it.
        double end = Clock.UnscaledTime + RewardedWaitForLoadTimeoutSeconds;
        while (!IsRewardedAdReady)
        {
            if (Clock.UnscaledTime >= end || !AreAdsEnabled)
            {
                // This also stops the routine that is running here, and the break then leaves the
                // method at once.
                StopRewardedWait(invokeFailed: true);
                yield break;
            }
            yield return Wait.NextFrame;
        }
        // Cleared before the show because MediationAdsManager now holds the callback. Otherwise a
        // pause during the advert would call onFailed for a request that is already being served.
        _rewardedWaitPlacementId = null;
        _rewardedWaitOnFailed = null;
        MediationAds!.ShowRewardedAd(placement, onRewardGranted, onFailed);
    }

    public static void NotifyRewardedShown() => SessionRewardedCount++;

    /// <summary>Called when the requester is gone: cancels its wait without calling back.</summary>
    public static void CancelRewardedWaitIfAny(string? placement = null)
    {
        // Without a placement, whatever wait there is gets cancelled. With one, the wait must be
        // for the same placement: cancelling "garage" leaves a wait for "shop" running.
        if (Instance != null && (placement is null || placement == Instance._rewardedWaitPlacementId)) Instance.StopRewardedWait(invokeFailed: false);
    }

    void StopRewardedWait(bool invokeFailed)
    {
        // Copied before the fields are cleared and called last, so that the callback can ask for
        // another advert without its new wait being wiped here.
        var onFailed = _rewardedWaitOnFailed;
        (_rewardedWaitPlacementId, _rewardedWaitOnFailed) = (null, null);
        StopRoutine(rewardedWait);
        if (invokeFailed) onFailed?.Invoke();
    }

    void ForgetWait(Scene old, Scene now) => StopRewardedWait(invokeFailed: false);

    static AdsManager() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        SessionInterstitialCount = SessionRewardedCount = 0;
        // Until AdvertScreen.Build sets this again, every load by the service fails.
        AdvertService.Screen = null;
    }
}
