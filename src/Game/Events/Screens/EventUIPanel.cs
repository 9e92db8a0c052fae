using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Events.Screens;

/// <summary>A panel of an event. It is rebuilt each time it opens, since every run has different content.</summary>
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

    /// <summary>Clears the panel and fills it again. It is shown only afterwards, so that the focus finds its buttons.</summary>
    /// <param name="goesOn">the same screen with new content: the focus stays where it is, and its buttons do not count as new</param>
    protected void Draw(Action<Area> draw, bool goesOn = false)
    {
        if (!goesOn) SetVisible(false);
        var screen = Area.Of(ToggleRoot);
        var before = goesOn ? Buttons.FindAll(static button => button.IsUsable).ConvertAll(static button => (button.Name, button.Since)) : [];
        screen.Clear();
        draw(screen);
        Show();
        foreach (var button in Buttons)
            foreach (var (name, since) in before)
                if (name == button.Name) button.Since = since;
    }

    /// <summary>Call this when the panel has replaced something that the driver may have been about to answer.</summary>
    public void LeaveTimeToRead()
    {
        foreach (var button in Buttons) button.IsFinal = true; // to answer later
    }

    List<Button> Buttons
    {
        get
        {
            var buttons = new List<Button>();
            ToggleRoot.FindInChildren(buttons);
            return buttons;
        }
    }
}
