using Kestrava.Engine.Objects;

namespace Kestrava.Game.Analytics.Ads;

/// <summary>Decides when an advert may be shown.</summary>
public sealed class AdsManager : Component
{
    public static AdsManager? Instance { get; private set; }

    protected override void Created()
    {
        if (Instance == null) Instance = this;
    }

    /// <summary>Who shows adverts that pay the player: gets the place, and whether the advert was seen to its end. Without one there are none.</summary>
    public static Action<string, Action<bool>>? RewardedAdverts { get; set; }

    public static bool IsRewardedAdAvailable => RewardedAdverts is not null;

    public static void ShowRewardedAd(string placement, Action onRewarded, Action onFailed)
    {
        if (RewardedAdverts is { } adverts) adverts(placement, wasSeen => (wasSeen ? onRewarded : onFailed)());
        else onFailed();
    }

    /// <summary>The place that asked for an advert is gone.</summary>
    public static void CancelRewardedWaitIfAny(string placement) { }

    /// <summary>The player left a screen on which something was changed.</summary>
    public void RequestExitInterstitialAfterMenuUpdate(string trigger) { }
}
