namespace Kestrava.Engine.Interface;

/// <summary>Does something when it is clicked.</summary>
public sealed class Button : Control, IPointerClick
{
    /// <summary>
    /// What to press next on its panel: Enter means it too where there is nothing to press, on a slider, on choices that arrows change, or on
    /// <see cref="IsHere"/>.
    /// </summary>
    public bool Confirms;

    /// <summary>It leads to where the player is already.</summary>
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

    /// <summary>Forgets everybody who listened.</summary>
    public void RemoveListeners() => Clicked = null;
}
