/*
 * Decides whether an advert may appear between two screens, shows it and logs the outcome. A
 * caller either shows one at once or leaves a trigger, which Frame takes up when the game is not
 * paused. Both ways end in ShowInterstitial, which first asks GetInterstitialBlockReason; an
 * advert shown sets the time that the cooldown rule there reads.
 */
using Kestrava.Engine.Time;
using Kestrava.Game.Analytics;
using Kestrava.Game.Foundation.LiveConfig;

namespace Kestrava.Game.Adverts;

// adverts between two screens; off unless the live configuration turns them on
public sealed partial class AdsManager
{
    const float SecondsOfAMinute = 60;

    static readonly Random luck = new();

    /// <summary>
    /// Minus infinity makes the time since the last advert infinite, so the first one passes the
    /// cooldown.
    /// </summary>
    double _lastInterstitialShownTime = double.NegativeInfinity; // in real time
    /// <summary>
    /// Holds a single trigger: a later request replaces it, and it outlasts a pause.
    /// </summary>
    string? _pendingExitInterstitialTrigger;

    /// <summary>Shows an advert after the player has left a screen on which something was changed, as soon as the menu has finished its transition.</summary>
    public void RequestExitInterstitialAfterMenuUpdate(string trigger)
    {
        if (!IsApplicationPaused) _pendingExitInterstitialTrigger = trigger;
    }

    protected override void Frame()
    {
        if (_pendingExitInterstitialTrigger is not { } trigger || IsApplicationPaused) return;
        // Cleared before the attempt, so a blocked trigger is dropped and not tried again every
        // frame.
        _pendingExitInterstitialTrigger = null;
        ShowInterstitial(trigger);
    }

    public bool ShowInterstitial(string trigger)
    {
        if (GetInterstitialBlockReason(trigger) is { } reason)
        {
            GameAnalytics.LogInterstitialBlocked(trigger, reason);
            return false;
        }
        if (!MediationAds!.ShowInterstitial(() => Tell(isFailed: false), () => Tell(isFailed: true))) return false;
        // Reached only when the advert was accepted, so a refused one starts no cooldown.
        _lastInterstitialShownTime = Clock.SinceStart;
        SessionInterstitialCount++;
        GameAnalytics.LogInterstitialShown(trigger, MediationAds.LoadedInterstitialNetwork, SessionInterstitialCount);
        CrashReportingService.SetCustomKey("last_event", "ad.show.interstitial");
        return true;

        void Tell(bool isFailed) => GameAnalytics.LogInterstitialAfter(trigger, MediationAds.LoadedInterstitialNetwork, SessionInterstitialCount, isFailed);
    }

    public bool IsInterstitialReady(string trigger) => GetInterstitialBlockReason(trigger) is null;

    /// <summary>The first rule that blocks an advert between screens, or null.</summary>
    public string? GetInterstitialBlockReason(string trigger)
    {
        if (IsApplicationPaused) return "app_paused";
        if (!LiveConfigService.HasCompletedStartupLoad) return "config_pending";
        if (!AreAdsEnabled) return "ads_disabled";
        if (!LiveConfigService.GetOrDefault(GameConfigs.AdInterstitialEnabled)) return "interstitial_disabled";
        if (MediationAds == null || !MediationAds.IsInterstitialReady) return "ad_not_ready";
        if (Clock.SinceStart - _lastInterstitialShownTime < LiveConfigService.GetOrDefault(GameConfigs.AdInterstitialMinIntervalSec)) return "cooldown_active";
        float firstMinutes = LiveConfigService.GetOrDefault(GameConfigs.AdNoAdsFirstLaunchMin);
        // With 5 minutes, the first session blocks until 300 seconds after the start.
        if (AnalyticsContext.SessionNumber <= 1 && Clock.SinceStart < firstMinutes * SecondsOfAMinute) return "first_launch_cooldown";
        if (IsTriggerBlocked(trigger)) return "blocked_trigger";
        // Drawn last and anew on each call, from 0 up to but not including 1: a probability of 1
        // never blocks, 0 always does, and 0.25 blocks about three calls in four.
        return luck.NextSingle() >= LiveConfigService.GetOrDefault(GameConfigs.AdInterstitialProbability) ? "probability_check_failed" : null;
    }

    /// <summary>
    /// The list is split at commas and trimmed, and upper and lower case differ: "a, b" blocks b
    /// but not B.
    /// </summary>
    public static bool IsTriggerBlocked(string? trigger) => !string.IsNullOrEmpty(trigger)
        && LiveConfigService.GetOrDefault(GameConfigs.AdInterstitialBlockedTriggers).Split(',', StringSplitOptions.TrimEntries).Contains(trigger);
}
