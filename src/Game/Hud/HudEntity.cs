using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Hud;

/// <summary>
/// An element that appears over the road for a while. It requests its zone of the screen with <see cref="RequestShow"/>, and the
/// <see cref="TopHudController"/> decides which element gets it. Its visible part is the <see cref="contentPanel"/>.
/// </summary>
public abstract class HudEntity : Component
{
    /// <summary>The zone that it occupies, see <see cref="HudZone"/>.</summary>
    public int zoneId;

    /// <summary>The element with the higher priority gets the zone.</summary>
    public int priority;

    /// <summary>Active while the element is shown.</summary>
    public SceneObject? contentPanel;

    public int ZoneId => zoneId;
    public int Priority => priority;
    public bool IsVisible { get; protected set; }

    /// <summary>True for one-time messages. They wait while a screen covers the road, and appear afterwards.</summary>
    public virtual bool IsSaidOnce => false;

    /// <summary>True while the element is shown and its side of the screen is not hidden.</summary>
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
    /// Builds an element with a panel in a zone over the road. The element itself stays active, because otherwise it could not request the zone; only its
    /// panel is shown and hidden.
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

    /// <summary>Waits until the element has been visible for this long, in seconds of real time.</summary>
    protected Wait Seen(float seconds) => Wait.Until(() => IsSeen && (seconds -= Clock.UnscaledFrameTime) <= 0);

    /// <summary>Shows the element even if its zone is taken. <see cref="RequestShow"/> waits its turn.</summary>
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
