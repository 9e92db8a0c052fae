using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Hud;

/// <summary>
/// Something that comes up over the road for a while. It asks for its zone of the screen with <see cref="RequestShow"/>, and the
/// <see cref="TopHudController"/> decides who gets it. What is seen stands in its <see cref="contentPanel"/>.
/// </summary>
public abstract class HudEntity : Component
{
    /// <summary>The part of the screen that it takes, see <see cref="HudZone"/>.</summary>
    public int zoneId;

    /// <summary>Higher ones win.</summary>
    public int priority;

    /// <summary>Switched on while the element shows.</summary>
    public SceneObject? contentPanel;

    public int ZoneId => zoneId;
    public int Priority => priority;
    public bool IsVisible { get; protected set; }

    /// <summary>It is said once. While a screen lies over the road it waits, and comes up after that.</summary>
    public virtual bool IsSaidOnce => false;

    /// <summary>It has its place, and nothing else stands there.</summary>
    protected bool IsSeen => IsVisible && (contentPanel == null || contentPanel.IsActive);

    protected virtual void OnCreated() { }
    protected virtual void OnStarted() { }

    protected virtual void OnShow()
    {
        if (contentPanel != null) contentPanel.SetActive(true);
    }

    protected virtual void OnHide()
    {
        if (contentPanel != null) contentPanel.SetActive(false);
    }

    protected override void Created() => OnCreated();
    protected override void Started() => OnStarted();

    /// <summary>
    /// Builds an element in its place over the road. The element itself always stands there, or it could not ask; only its panel comes and goes.
    /// </summary>
    protected static T New<T>(Area screen, HudZone zone, int priority, Action<T, Area> build) where T : HudEntity, new()
    {
        T element = null!;
        Templates.Build(() =>
        {
            var panel = HudPlaces.Of(screen)[zone].Column(8, typeof(T).Name);
            element = new SceneObject(typeof(T).Name, screen.Object).Add<T>(element =>
            {
                (element.zoneId, element.priority, element.contentPanel) = ((int)zone, priority, panel.Object);
                build(element, panel);
            });
            panel.Object.SetActive(false);
        });
        return element;
    }

    /// <summary>Seconds of real time in which it is seen.</summary>
    protected Wait Seen(float seconds) => Wait.Until(() => IsSeen && (seconds -= Clock.UnscaledFrameTime) <= 0);

    /// <summary>Shows it whoever else is there. <see cref="RequestShow"/> is the polite way.</summary>
    public void Show()
    {
        if (IsVisible) return;
        IsVisible = true;
        OnShow();
        if (contentPanel != null) contentPanel.ShieldUnread();
    }

    public void Hide()
    {
        if (!IsVisible) return;
        IsVisible = false;
        OnHide();
    }

    public virtual void RequestShow()
    {
        if (TopHudController.Instance != null) TopHudController.Instance.RegisterShowRequest(this);
        else Log.Warn($"[HudEntity] Cannot show {Object.Name}: TopHudController.Instance is null!");
    }

    public virtual void RequestHide()
    {
        TopHudController.Instance?.RegisterHideRequest(this);
    }
}
