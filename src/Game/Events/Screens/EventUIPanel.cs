using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Events.Screens;

/// <summary>A panel of an event. It is drawn anew each time it opens, for every run has something else to say.</summary>
public abstract class EventUIPanel : Component
{
    bool _visibilityRequested;

    /// <summary>What is shown and hidden; null for the panel's own object.</summary>
    public SceneObject? root;

    public event Action? ExitClicked;

    public SceneObject ToggleRoot => root != null ? root : Object;
    public bool IsVisible => ToggleRoot.IsActiveSelf;

    protected override void Created()
    {
        if (!_visibilityRequested) Hide();
    }

    public void Show() => SetVisible(true);
    public virtual void Hide() => SetVisible(false);

    public void SetVisible(bool visible)
    {
        _visibilityRequested = true;
        ToggleRoot.SetActive(visible);
    }

    protected void PressExit()
    {
        OnExitButtonPressed();
        ExitClicked?.Invoke();
    }

    protected virtual void OnExitButtonPressed() => Hide();

    /// <summary>An empty screen to draw on; the panel shows once it is filled, so that the keys find its buttons.</summary>
    /// <param name="goesOn">it is the same screen with news: keys and pad stay where they stand</param>
    protected void Draw(Action<Area> draw, bool goesOn = false)
    {
        bool isNew = !IsVisible;
        if (!goesOn) SetVisible(false);
        var screen = Area.Of(ToggleRoot);
        screen.Clear();
        draw(screen);
        Show();
        if (isNew) ToggleRoot.Shield();
    }
}
