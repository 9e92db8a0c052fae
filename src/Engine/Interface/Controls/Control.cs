using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Interface;

public enum ControlState { Rest, Hovered, Pressed, Off }

/// <summary>Something to press, by pointer, key or pad. How it looks in each state is up to the graphics that stand on it.</summary>
public abstract class Control : Component, IPointerDown, IPointerUp, IPointerHover
{
    bool isHovered, isPressed;

    public bool IsInteractable = true;

    /// <summary>The one that a new screen gives the focus to.</summary>
    public bool IsFirst;

    /// <summary>The one among its neighbours: arrows enter their list there.</summary>
    public bool IsChosen;

    /// <summary>It leads back or away: a new screen begins there only if it has nothing else.</summary>
    public bool LeadsAway;

    /// <summary>It stands in a corner of this one: an arrow up leads there from it, and all others pass it by.</summary>
    public Control? Card;

    public Area Area => Area.Of(this);

    /// <summary>Its own switch and those of all groups above.</summary>
    public bool IsUsable
    {
        get
        {
            if (!IsInteractable || !IsActiveAndEnabled) return false;
            for (var at = Object; at != null; at = at.Parent)
            {
                if (at.Get<Group>() is not Group group || !group.IsEnabled) continue;
                if (!group.IsInteractable) return false;
                if (group.IgnoresGroupsAbove) return true;
            }
            return true;
        }
    }

    public ControlState State => !IsUsable ? ControlState.Off : isPressed ? ControlState.Pressed : isHovered ? ControlState.Hovered : ControlState.Rest;

    /// <summary>Keys and pad stand here, and the player should see it.</summary>
    public bool ShowsFocus => Focus.IsShown && Focus.Current == this;

    public virtual void PointerDown(PointerEvent e) => isPressed = IsUsable;
    public virtual void PointerUp(PointerEvent e) => isPressed = false;
    public void PointerEntered(PointerEvent e) => isHovered = true;
    public void PointerLeft(PointerEvent e) => isHovered = false;

    protected internal override void Disabled() => isHovered = isPressed = false;

    /// <summary>Enter, or the lower button of a pad, while it has the focus.</summary>
    protected internal virtual void Act() { }

    /// <summary>Left (−1) or right (1) while it has the focus; true when that changed a value, so that the focus stays.</summary>
    protected internal virtual bool Change(int direction) => false;

    protected internal virtual void FocusGained() { }
    protected internal virtual void FocusLost() { }
}
