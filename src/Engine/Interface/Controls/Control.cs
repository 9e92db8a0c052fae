using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Interface;

public enum ControlState { Rest, Hovered, Pressed, Off }

/// <summary>Something to press with a pointer, a key or a gamepad. Graphics on the same element decide how it looks in each state.</summary>
public abstract class Control : Component, IPointerDown, IPointerUp, IPointerHover
{
    bool isHovered, isPressed;

    public bool IsInteractable = true;

    /// <summary>Gets the focus when its screen opens.</summary>
    public bool IsFirst;

    /// <summary>The selected one among its neighbours: arrows that enter their list start there.</summary>
    public bool IsChosen;

    /// <summary>Goes back or leaves the screen: it gets the focus on a new screen only if there is nothing else.</summary>
    public bool LeadsAway;

    /// <summary>The larger control in whose corner this one lies. Only the up arrow leads from there to here; all other arrows skip this control.</summary>
    public Control? Card;

    public Area Area => Area.Of(this);

    /// <summary>Depends on its own switch and those of all groups above.</summary>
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

    /// <summary>Whether the control has the focus and should show it.</summary>
    public bool ShowsFocus => Focus.IsShown && Focus.Current == this;

    public virtual void PointerDown(PointerEvent e) => isPressed = IsUsable;
    public virtual void PointerUp(PointerEvent e) => isPressed = false;
    public void PointerEntered(PointerEvent e) => isHovered = true;
    public void PointerLeft(PointerEvent e) => isHovered = false;

    protected internal override void Disabled() => isHovered = isPressed = false;

    /// <summary>Called for Enter, or the lower button of a gamepad, while it has the focus.</summary>
    protected internal virtual void Act() { }

    /// <summary>Called for left (−1) or right (1) while it has the focus. True when that changed a value, so that the focus stays.</summary>
    protected internal virtual bool Change(int direction) => false;

    protected internal virtual void FocusGained() { }
    protected internal virtual void FocusLost() { }
}
