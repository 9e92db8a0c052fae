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
    public float pinchZoomSpeed = 0.25f;

    bool _multiTouchGesture;
    float _lastPinchDistance; // pixels; 0 without a pinch
    float wheelTo; // field of view that the wheel is zooming to; 0 when idle
    Vector2 wheelAt; // pointer position as a part of the map

    /// <summary>Raised when the map is tapped, with the position in the world.</summary>
    public event Action<Vector2>? MapClicked;

    IslandMap Map => runtime.expandedRenderer;

    public void PointerDown(PointerEvent e) => (_lastPinchDistance, _multiTouchGesture) = (0, Devices.Touches.Count > 1);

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
        if (Devices.Touches.Count > 1 || !runtime.IsOpen) return;
        var moved = Map.PlaceAt(Map.Area.PartAt(e.Position - e.Move)) - Map.PlaceAt(Map.Area.PartAt(e.Position));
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
        var moved = place - Map.PlaceAt(wheelAt);
        runtime.PanByWorldDelta(moved.X, moved.Y);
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

    void Pinch()
    {
        var touches = Devices.Touches;
        bool isPinching = touches.Count == 2 && Map.Area.Contains(touches[0].Position) && Map.Area.Contains(touches[1].Position);
        float distance = isPinching ? Vector2.Distance(touches[0].Position, touches[1].Position) : 0;
        if (isPinching && _lastPinchDistance > 0) runtime.SetFieldOfView(runtime.FieldOfView - (distance - _lastPinchDistance) * pinchZoomSpeed);
        _lastPinchDistance = distance;
    }
}
