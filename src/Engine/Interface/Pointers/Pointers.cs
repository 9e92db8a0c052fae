using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Interface;

/// <summary>Turns mouse and touch input into events for the elements under the pointer, according to the layout that the player last saw.</summary>
public static class Pointers
{
    const float DragDistance = 6; // units; below it a press is still a click
    const float UnsteadyClick = 16; // units that the mouse may move during a click on a button in a list
    const float Fingertip = 40; // units between two taps that seem to be in the same place

    static readonly PointerEvent mouse = new() { Pointer = PointerEvent.Mouse };
    static readonly List<PointerEvent> fingers = [];
    static readonly List<SceneObject> hovered = [], nowHovered = [];
    static (SceneObject? On, Vector2 At, double When) clicked = Nothing;

    static (SceneObject? On, Vector2 At, double When) Nothing => (null, default, double.NegativeInfinity);

    /// <summary>Where the player points or drags, in pixels, be it with keys, a gamepad, a finger or the mouse.</summary>
    public static Vector2 Position => FingerGrip.Finger ?? (Devices.Touches.Count > 0 ? Devices.Touches[0].Position : Devices.MousePosition);

    internal static void Update()
    {
        if (!Devices.IsPointerLocked) UpdateMouse();
        foreach (var touch in Devices.Touches) UpdateFinger(touch);
    }

    static void UpdateMouse()
    {
        mouse.Move = Devices.MousePosition - mouse.Position;
        mouse.Position = Devices.MousePosition;
        mouse.Wheel = Devices.Wheel;
        mouse.Over = Find(mouse.Position);
        if (Devices.LastUsed != DeviceKind.Touch) Hover(mouse);
        if (mouse.Wheel != 0) Tell<IPointerScroll>(mouse.Over, mouse, static (handler, e) => handler.Scrolled(e));

        if (Devices.WasPressed(MouseButton.Left)) Press(mouse);
        if (mouse.IsDown && mouse.Move != Vector2.Zero) Drag(mouse);
        bool isClick = Devices.WasReleased(MouseButton.Left); // false when the window has lost the focus
        if (mouse.IsDown && !Devices.IsHeld(MouseButton.Left)) Release(mouse, isClick);
    }

    static void UpdateFinger(in Touch touch)
    {
        PointerEvent? finger = null;
        foreach (var known in fingers)
            if (known.Pointer == touch.Finger) finger = known;
        if (finger is null)
        {
            if (touch.Phase != TouchPhase.Began) return;
            fingers.Add(finger = new() { Pointer = touch.Finger });
        }
        finger.Move = touch.Move;
        finger.Position = touch.Position;
        finger.Over = Find(touch.Position);
        if (touch.Phase == TouchPhase.Began) Press(finger);
        if (finger.IsDown && finger.Move != Vector2.Zero) Drag(finger);
        if (touch.Phase is not (TouchPhase.Ended or TouchPhase.Cancelled)) return;
        Release(finger, isClick: touch.Phase == TouchPhase.Ended);
        fingers.Remove(finger);
    }

    static void Press(PointerEvent e)
    {
        if (IsSecondClick(e)) return;
        bool wasOver = e.Over != null;
        Focus.PointerPressed(e.Over);
        if (wasOver && e.Over == null) // leaving a text field has rebuilt what depends on it
        {
            Canvases.Layout();
            e.Over = Find(e.Position);
            if (e.Over != null && e.Over.FindInParents<Button>() is Button same) same.Recognise();
        }
        Touch(e);
    }

    /// <summary>Whether this is an accidental second click: the first one changed what is there, so the second was not meant for it.</summary>
    static bool IsSecondClick(PointerEvent e) => Clock.UnscaledTime < clicked.When + Button.SecondPress
        && Vector2.Distance(e.Position, clicked.At) < (e.Pointer == PointerEvent.Mouse ? DragDistance : Fingertip) * MathF.Max(1, Display.Scale)
        && HandlerAbove<IPointerClick>(e.Over) != clicked.On;

    static void Touch(PointerEvent e)
    {
        e.IsDown = true;
        e.IsDragging = false;
        e.PressedAt = e.Position;
        e.Clickable = HandlerAbove<IPointerClick>(e.Over);
        e.Dragged = HandlerAbove<IPointerDrag>(e.Over);
        if (e.Dragged != null && e.Dragged.Get<ScrollView>() is ScrollView list && list.IsFast)
        {
            list.Stop(); // the touch was meant to stop the list, not for the item that came under the finger
            e.Clickable = e.Pressed = null;
            return;
        }
        e.Pressed = Tell<IPointerDown>(e.Over, e, static (handler, e) => handler.PointerDown(e));
        if (e.Pressed == null) e.Pressed = HandlerAbove<IPointerUp>(e.Over);
    }

    static void Drag(PointerEvent e)
    {
        if (e.Dragged == null) return;
        if (!e.IsDragging)
        {
            float slack = e.Pointer == PointerEvent.Mouse && e.Clickable != null && e.Clickable != e.Dragged ? UnsteadyClick : DragDistance;
            if (Vector2.Distance(e.Position, e.PressedAt) < slack * MathF.Max(1, Display.Scale)) return;
            e.IsDragging = true;
            if (e.Dragged != e.Clickable)
            {
                // a list is dragged, so the button under the finger is released without a click; a slider's knob is held until the finger leaves
                if (e.Pressed != e.Dragged) LetGo(e);
                e.Clickable = null;
            }
            Tell<IPointerDrag>(e.Dragged, e, static (handler, e) => handler.DragBegan(e));
        }
        Tell<IPointerDrag>(e.Dragged, e, static (handler, e) => handler.Dragged(e));
    }

    static void Release(PointerEvent e, bool isClick)
    {
        LetGo(e);
        if (isClick && e.Clickable != null && HandlerAbove<IPointerClick>(e.Over) == e.Clickable)
        {
            clicked = (e.Clickable, e.Position, Clock.UnscaledTime);
            Tell<IPointerClick>(e.Clickable, e, static (handler, e) => handler.PointerClicked(e));
        }
        if (e.IsDragging) Tell<IPointerDrag>(e.Dragged, e, static (handler, e) => handler.DragEnded(e));
        e.IsDown = e.IsDragging = false;
        e.Clickable = e.Dragged = null;
    }

    static void LetGo(PointerEvent e)
    {
        Tell<IPointerUp>(e.Pressed, e, static (handler, e) => handler.PointerUp(e));
        e.Pressed = null;
    }

    static void Hover(PointerEvent e)
    {
        nowHovered.Clear();
        for (var at = e.Over; at != null; at = at.Parent) nowHovered.Add(at);
        for (int i = 0; i < hovered.Count; i++)
            if (hovered[i] != null && !nowHovered.Contains(hovered[i])) TellOne<IPointerHover>(hovered[i], e, static (handler, e) => handler.PointerLeft(e));
        foreach (var element in nowHovered)
            if (!hovered.Contains(element)) TellOne<IPointerHover>(element, e, static (handler, e) => handler.PointerEntered(e));
        hovered.Clear();
        hovered.AddRange(nowHovered);
    }

    // ---- the virtual finger that keys and gamepad move

    internal static void PutDown(PointerEvent e, SceneObject on)
    {
        (e.Over, e.Move) = (on, Vector2.Zero);
        Touch(e);
    }

    internal static void MoveTo(PointerEvent e, Vector2 position)
    {
        e.Move = position - e.Position;
        e.Position = position;
        if (e.Move != Vector2.Zero) Drag(e);
    }

    internal static void LiftUp(PointerEvent e) => Release(e, isClick: false);

    // ---- handlers

    /// <summary>Notifies the first element from here upwards that has a handler, and returns it.</summary>
    static SceneObject? Tell<T>(SceneObject? from, PointerEvent e, Action<T, PointerEvent> tell) where T : class
    {
        var listener = HandlerAbove<T>(from);
        if (listener != null) TellOne(listener, e, tell);
        return listener;
    }

    static SceneObject? HandlerAbove<T>(SceneObject? from) where T : class
    {
        for (var at = from; at != null; at = at.Parent)
            foreach (var component in at.AllComponents)
                if (component is T && component.IsActiveAndEnabled) return at;
        return null;
    }

    static void TellOne<T>(SceneObject element, PointerEvent e, Action<T, PointerEvent> tell) where T : class
    {
        var components = element.AllComponents;
        for (int i = 0; i < components.Count; i++)
        {
            if (components[i] is not T handler || !components[i].IsActiveAndEnabled) continue;
            try
            {
                tell(handler, e);
            }
            catch (Exception fault)
            {
                Log.Fault(components[i], fault);
            }
        }
    }

    // ---- what lies under a pixel

    /// <summary>The topmost element there that catches touches.</summary>
    public static SceneObject? Find(Vector2 pixels)
    {
        for (int i = Canvases.All.Count - 1; i >= 0; i--)
            if (Find(Canvases.All[i].Area, pixels) is SceneObject found) return found;
        // signs in the world may overlap, such as a seller's name and the price on the car: the one whose middle is nearest counts
        SceneObject? meant = null;
        float least = float.MaxValue;
        foreach (var canvas in WorldCanvas.All)
        {
            if (Find(canvas.Area, pixels) is not SceneObject found) continue;
            float away = Vector2.Distance(canvas.Area.ScreenPoint(new(0.5f)), pixels);
            if (away < least) (meant, least) = (found, away);
        }
        return meant;
    }

    static SceneObject? Find(Area area, Vector2 pixels)
    {
        bool catches = false, stops = false, isInside = area.Contains(pixels);
        foreach (var component in area.Object.Components)
        {
            if (!component.IsEnabled) continue;
            if (component is Group { CatchesTouches: false } or Group { Alpha: <= 0 } || component is Clip && !isInside) return null;
            catches |= component is Graphic { CatchesTouches: true };
            stops |= component is Group { StopsTouches: true };
        }
        if (stops && isInside) return area.Object.Parent;
        var children = area.Object.ChildList;
        for (int i = children.Count - 1; i >= 0; i--)
        {
            if (!children[i].IsActiveSelf || children[i].Get<Area>() is not Area child || child.IsFarAside) continue;
            if (Find(child, pixels) is SceneObject found) return found;
        }
        return catches && isInside ? area.Object : null;
    }

    internal static void Reset()
    {
        fingers.Clear();
        hovered.Clear();
        mouse.Over = mouse.Pressed = mouse.Clickable = mouse.Dragged = null;
        mouse.IsDown = mouse.IsDragging = false;
        mouse.Position = default;
        clicked = Nothing;
    }
}
