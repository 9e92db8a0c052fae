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

    /// <summary>The player left a screen on which something was changed.</summary>
    public void RequestExitInterstitialAfterMenuUpdate(string trigger) { }
}
