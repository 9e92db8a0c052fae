using Kestrava.Engine;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Hud;

/// <summary>
/// Something that comes up over the road for a while. It asks for its zone of the screen with <see cref="RequestShow"/>, and the
/// <see cref="TopHudController"/> decides who gets it. What is seen is switched on in <see cref="OnShow"/> and off in <see cref="OnHide"/>.
/// </summary>
public abstract class HudEntity : Component
{
    /// <summary>The part of the screen that it takes, see <see cref="HudZone"/>.</summary>
    public int zoneId;

    /// <summary>Higher ones win.</summary>
    public int priority;

    public int ZoneId => zoneId;
    public int Priority => priority;
    public bool IsVisible { get; protected set; }

    protected virtual void OnCreated() { }
    protected virtual void OnStarted() { }
    protected virtual void OnShow() { }
    protected virtual void OnHide() { }

    protected override void Created() => OnCreated();
    protected override void Started() => OnStarted();

    /// <summary>Shows it whoever else is there. <see cref="RequestShow"/> is the polite way.</summary>
    public void Show()
    {
        if (IsVisible) return;
        IsVisible = true;
        OnShow();
    }

    public void Hide()
    {
        if (!IsVisible) return;
        IsVisible = false;
        OnHide();
    }

    public void RequestShow()
    {
        if (TopHudController.Instance != null) TopHudController.Instance.RegisterShowRequest(this);
        else Log.Warn($"[HudEntity] Cannot show {Object.Name}: TopHudController.Instance is null!");
    }

    public void RequestHide()
    {
        if (TopHudController.Instance != null) TopHudController.Instance.RegisterHideRequest(this);
    }
}
