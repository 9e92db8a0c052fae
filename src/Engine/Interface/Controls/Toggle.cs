/*
 * Flips its state on a click or Act and sets it by direction on Change, all through IsOn, so
 * Changed fires only when the state differs.
 */
namespace Kestrava.Engine.Interface;

/// <summary>On or off.</summary>
public sealed class Toggle : Control, IPointerClick
{
    bool isOn;

    public event Action<bool>? Changed;

    public bool IsOn
    {
        get => isOn;
        set
        {
            if (isOn == value) return;
            isOn = value;
            Changed?.Invoke(value);
        }
    }

    public void SetWithoutNotifying(bool value) => isOn = value;

    public void PointerClicked(PointerEvent e)
    {
        if (!e.IsDragging) Act();
    }

    protected internal override void Act()
    {
        if (IsUsable) IsOn = !IsOn;
    }

    protected internal override bool Change(int direction)
    {
        bool before = isOn;
        // Sets instead of flipping: direction 1 while already on changes nothing, and the false
        // returned lets Focus move on to another control.
        if (IsUsable) IsOn = direction > 0;
        return isOn != before;
    }
}
