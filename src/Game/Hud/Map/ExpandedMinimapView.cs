using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Hud.Map;

/// <summary>Touch, mouse and pad input on the large map: dragging, pinching, the wheel, and taps that pick a place.</summary>
public sealed class ExpandedMinimapView : Component, IPointerDown, IPointerClick, IPointerDrag, IPointerScroll
{
    const float StickSpeed = 1.4f; // share of the visible area, per second
    const float Glide = 14, Arrived = 0.5f; // share of the remaining way, per second; metres

    [Needed] public MinimapRuntime runtime = null!;
    public float mouseWheelZoomSpeed = 90; // metres a notch

    bool _multiTouchGesture;
    (Vector2 Middle, float Distance) lastPinch; // pixels; distance 0 without a pinch
    float wheelTo; // field of view that the wheel is zooming to; 0 when idle
    Vector2 wheelAt; // pointer position as a part of the map

    /// <summary>Raised when the map is tapped, with the position in the world.</summary>
    public event Action<Vector2>? MapClicked;

    IslandMap Map => runtime.expandedRenderer;

    public void PointerDown(PointerEvent e) => (lastPinch, _multiTouchGesture) = (default, Devices.Touches.Count > 1);

    public void PointerClicked(PointerEvent e)
    {
        if (IsQualifiedMapClick(runtime.IsOpen, e.IsDragging, Devices.Touches.Count, _multiTouchGesture))
            MapClicked?.Invoke(Map.PlaceAt(Map.Area.PartAt(e.Position)));
    }

    public static bool IsQualifiedMapClick(bool isOpen, bool isDragging, int touchCount, bool multiTouchGesture) =>
        isOpen && !isDragging && touchCount < 2 && !multiTouchGesture;

    public void DragBegan(PointerEvent e) { }
    public void DragEnded(PointerEvent e) { }

    /// <summary>Moves the map with the finger.</summary>
    public void Dragged(PointerEvent e)
    {
        if (Devices.Touches.Count < 2 && runtime.IsOpen) Pull(Map.PlaceAt(Map.Area.PartAt(e.Position - e.Move)), Map.Area.PartAt(e.Position));
    }

    /// <summary>Moves the map so that a place lies at this part of it.</summary>
    void Pull(Vector2 place, Vector2 to)
    {
        var moved = place - Map.PlaceAt(to);
        runtime.PanByWorldDelta(moved.X, moved.Y);
    }

    public void Scrolled(PointerEvent e)
    {
        if (!runtime.IsOpen) return;
        float from = wheelTo > 0 ? wheelTo : runtime.FieldOfView;
        (wheelTo, wheelAt) = (Math.Clamp(from - e.Wheel * mouseWheelZoomSpeed, runtime.minFieldOfView, runtime.maxFieldOfView), Map.Area.PartAt(e.Position));
    }

    /// <summary>Zooms smoothly, and keeps the place under the pointer where it is.</summary>
    void GlideWithWheel()
    {
        if (wheelTo <= 0) return;
        var (place, before) = (Map.PlaceAt(wheelAt), runtime.FieldOfView);
        runtime.SetFieldOfView(before + (wheelTo - before) * MathF.Min(1, Clock.UnscaledFrameTime * Glide));
        Pull(place, wheelAt);
        if (MathF.Abs(runtime.FieldOfView - before) < Arrived) wheelTo = 0;
    }

    protected override void Disabled() => wheelTo = 0;

    protected override void Frame()
    {
        if (!runtime.IsOpen) return;
        GlideWithWheel();
        Pinch();
        float reach = runtime.FieldOfView * StickSpeed * Clock.UnscaledFrameTime;
        var (x, y) = (Devices.Axis(PadAxis.RightX), Devices.Axis(PadAxis.RightY));
        if (MathF.Abs(x) + MathF.Abs(y) > 0.2f) runtime.PanByWorldDelta(x * reach, y * reach);
        float zoom = Devices.Axis(PadAxis.LeftTrigger) - Devices.Axis(PadAxis.RightTrigger);
        if (MathF.Abs(zoom) > 0.1f) runtime.SetFieldOfView(runtime.FieldOfView + zoom * reach);
    }

    /// <summary>Zooms and moves the map so that the land stays under both fingers.</summary>
    void Pinch()
    {
        var touches = Devices.Touches;
        bool isPinching = touches.Count == 2 && Map.Area.Contains(touches[0].Position) && Map.Area.Contains(touches[1].Position);
        (Vector2 Middle, float Distance) pinch = isPinching
            ? ((touches[0].Position + touches[1].Position) / 2, MathF.Max(1, Vector2.Distance(touches[0].Position, touches[1].Position))) : default;
        if (isPinching && lastPinch.Distance > 0)
        {
            var place = Map.PlaceAt(Map.Area.PartAt(lastPinch.Middle));
            runtime.SetFieldOfView(runtime.FieldOfView * lastPinch.Distance / pinch.Distance);
            Pull(place, Map.Area.PartAt(pinch.Middle));
        }
        lastPinch = pinch;
    }
}
