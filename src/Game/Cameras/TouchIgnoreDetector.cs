using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Cameras;

/// <summary>
/// Decides which touches belong to the camera. A finger that first touched a button never turns the view, wherever it slides; one that first touched the
/// world keeps turning it, even across buttons.
/// </summary>
[OnlyOne(Second.Rests)]
public sealed class TouchIgnoreDetector : Component
{
    readonly HashSet<long> touchesOverUI = [];

    public static TouchIgnoreDetector? Instance => Only<TouchIgnoreDetector>.Living;

    /// <summary>Phones and tablets; a desktop has its mouse.</summary>
    public bool UseTouchDeviceInput => OperatingSystem.IsAndroid() || OperatingSystem.IsIOS();

    protected override void Frame()
    {
        foreach (var touch in Devices.Touches)
        {
            if (touch.Phase == TouchPhase.Began && Canvases.IsOver(touch.Position)) touchesOverUI.Add(touch.Finger);
            else if (touch.Phase is TouchPhase.Ended or TouchPhase.Cancelled) touchesOverUI.Remove(touch.Finger);
        }
    }

    public bool IsMouseOverUI => Canvases.IsOver(Devices.MousePosition);

    /// <summary>Also correct when it is called before this component's own update.</summary>
    public bool ShouldIgnoreTouch(Touch touch) =>
        touchesOverUI.Contains(touch.Finger) || touch.Phase == TouchPhase.Began && Canvases.IsOver(touch.Position) && touchesOverUI.Add(touch.Finger);

    /// <summary>Finds the finger that controls the camera: the same one until it is lifted, then one that touches in this frame. −1 means none.</summary>
    public bool TryGetActiveTouch(ref long activeFingerId, out Touch touch)
    {
        touch = default;
        bool hadFinger = activeFingerId >= 0;
        foreach (var candidate in Devices.Touches)
        {
            if (!hadFinger || candidate.Finger != activeFingerId) continue;
            touch = candidate;
            if (!ShouldIgnoreTouch(candidate)) return true;
            activeFingerId = -1;
            return false;
        }
        activeFingerId = -1;
        foreach (var candidate in Devices.Touches)
        {
            if (candidate.Phase != TouchPhase.Began || ShouldIgnoreTouch(candidate)) continue;
            touch = candidate;
            activeFingerId = candidate.Finger;
            return true;
        }
        return false;
    }

    public bool TryGetTwoNonUiTouches(out Touch first, out Touch second)
    {
        first = second = default;
        int found = 0;
        foreach (var touch in Devices.Touches)
        {
            if (ShouldIgnoreTouch(touch)) continue;
            if (found++ == 0) first = touch;
            else
            {
                second = touch;
                return true;
            }
        }
        return false;
    }
}
