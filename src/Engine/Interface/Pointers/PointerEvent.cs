using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Interface;

/// <summary>What one mouse or finger does. The same object accompanies it from press to release.</summary>
public sealed class PointerEvent
{
    public const long Mouse = -1, Keys = -2;

    /// <summary><see cref="Mouse"/>, <see cref="Keys"/> for keys and pad, or the number of a finger.</summary>
    public long Pointer { get; internal init; }

    /// <summary>In pixels from the upper left corner.</summary>
    public Vector2 Position { get; internal set; }
    public Vector2 PressedAt { get; internal set; }
    public Vector2 Move { get; internal set; }

    /// <summary>Notches of the wheel, positive away from the player.</summary>
    public float Wheel { get; internal set; }

    /// <summary>It has moved far enough to be a drag. A click that ends a drag on the same element still arrives, with this set.</summary>
    public bool IsDragging { get; internal set; }

    /// <summary>The topmost element under the pointer, or none.</summary>
    public SceneObject? Over { get; internal set; }

    internal SceneObject? Pressed, Clickable, Dragged;
    internal bool IsDown;
}

// An event goes to the element under the pointer, or to the first one above it in the hierarchy that has a handler for it.

public interface IPointerDown { void PointerDown(PointerEvent e); }

/// <summary>Goes to the element that was pressed, wherever the pointer is.</summary>
public interface IPointerUp { void PointerUp(PointerEvent e); }

/// <summary>Pressed and released on the same element.</summary>
public interface IPointerClick { void PointerClicked(PointerEvent e); }

/// <summary>Entering a child does not leave its parent.</summary>
public interface IPointerHover
{
    void PointerEntered(PointerEvent e);
    void PointerLeft(PointerEvent e);
}

/// <summary>The element that was pressed keeps the drag until the pointer is released.</summary>
public interface IPointerDrag
{
    void DragBegan(PointerEvent e);
    void Dragged(PointerEvent e);
    void DragEnded(PointerEvent e);
}

public interface IPointerScroll { void Scrolled(PointerEvent e); }
