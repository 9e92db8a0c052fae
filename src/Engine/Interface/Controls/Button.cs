namespace Kestrava.Engine.Interface;

/// <summary>Does something when it is clicked.</summary>
public sealed class Button : Control, IPointerClick
{
    /// <summary>
    /// The button that confirms its panel. Enter presses it too while the focus is on something that does not need Enter: a slider, a choice that is changed
    /// with arrows, or a button with <see cref="IsHere"/>.
    /// </summary>
    public bool Confirms;

    /// <summary>Pressing the button would change nothing, because the player is already there. So Enter confirms the panel instead.</summary>
    public bool IsHere;

    public event Action? Clicked;

    public void PointerClicked(PointerEvent e)
    {
        if (!e.IsDragging) Act();
    }

    protected internal override void Act()
    {
        if (IsUsable) Clicked?.Invoke();
    }

    /// <summary>The same as a click, for keys that stand for this button.</summary>
    public void Press() => Act();

    /// <summary>Removes all handlers of <see cref="Clicked"/>.</summary>
    public void RemoveListeners() => Clicked = null;
}
