using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Cameras;

/// <summary>Touch and mouse input that the camera modes share: double taps, pinches, and pixels that mean the same on every screen.</summary>
struct ViewGesture()
{
    const float TouchReferenceScreenSize = 1080;
    const float CustomDoubleTapTime = 0.3f; // s, unscaled
    const float CustomDoubleTapMaxDistance = 50; // reference pixels
    const float MouseAxisPerPixel = 0.05f;
    const float StickTurnSpeed = 150; // degrees a second

    double lastTapTime = -999;
    Vector2 lastTapPosition;
    long pinchFingerId0 = -1, pinchFingerId1 = -1;
    float lastPinchDistance;

    /// <summary>Reference pixels for each real pixel.</summary>
    public static float PixelScale => TouchReferenceScreenSize / MathF.Max(MathF.Min(Renderer.Width, Renderer.Height), 1);

    /// <summary>The mouse's movement in this frame, in the units that sensitivities are made for; up is positive.</summary>
    public static Vector2 MouseAxes => new Vector2(Devices.MouseMove.X, -Devices.MouseMove.Y) * MouseAxisPerPixel;

    /// <summary>The mouse's movement while the left button is held, without the movement before the press.</summary>
    public static Vector2 MousePull => Devices.IsHeld(MouseButton.Left) && !Devices.WasPressed(MouseButton.Left) ? MouseAxes : Vector2.Zero;

    /// <summary>The stick, but only while no panel is open, since a panel may need it.</summary>
    public static Vector2 StickTurn => Focus.HasPanel ? Vector2.Zero : Stick;

    /// <summary>Degrees by which the pad's right stick turns the view in this frame; up is positive.</summary>
    public static Vector2 Stick =>
        new Vector2(Devices.Axis(PadAxis.RightX), Devices.Axis(PadAxis.RightY)) * (StickTurnSpeed * Clock.UnscaledFrameTime);

    /// <summary>The same with the arrow keys, for players who walk with the keyboard alone.</summary>
    public static Vector2 ArrowTurn => Focus.HasPanel ? Vector2.Zero : Turned(Key.Left, Key.Right, Key.None, Key.None);

    /// <summary>The same with the driving keys W, A, S and D, for views in which nobody drives.</summary>
    public static Vector2 LetterTurn => Devices.IsModifierHeld(Key.LeftCtrl) ? Vector2.Zero : Turned(Key.A, Key.D, Key.S, Key.W);

    static Vector2 Turned(Key left, Key right, Key down, Key up)
    {
        return new Vector2(Way(left, right), Way(down, up)) * (StickTurnSpeed * Clock.UnscaledFrameTime);
        static int Way(Key back, Key on) => (Devices.IsHeld(on) ? 1 : 0) - (Devices.IsHeld(back) ? 1 : 0);
    }

    public readonly bool IsPinching => pinchFingerId0 >= 0;

    /// <summary>True when this press follows the last one closely enough, in time and place.</summary>
    public bool IsDoubleTap(Vector2 position)
    {
        bool isDouble = Clock.UnscaledTime - lastTapTime <= CustomDoubleTapTime
            && Vector2.Distance(position, lastTapPosition) <= CustomDoubleTapMaxDistance / PixelScale;
        (lastTapTime, lastTapPosition) = (Clock.UnscaledTime, position);
        return isDouble;
    }

    /// <summary>By how many pixels the distance between two fingers has changed since the last step; 0 when the pinch begins.</summary>
    public float Pinch(in Touch a, in Touch b)
    {
        float distance = Vector2.Distance(a.Position, b.Position);
        bool isSame = IsPinching && a.Phase != TouchPhase.Began && b.Phase != TouchPhase.Began
            && (a.Finger == pinchFingerId0 && b.Finger == pinchFingerId1 || a.Finger == pinchFingerId1 && b.Finger == pinchFingerId0);
        float change = isSame ? distance - lastPinchDistance : 0;
        (pinchFingerId0, pinchFingerId1, lastPinchDistance) = (a.Finger, b.Finger, distance);
        return change;
    }

    public void EndPinch() => (pinchFingerId0, pinchFingerId1, lastPinchDistance) = (-1, -1, 0);

    public static bool IsOver(in Touch touch) => touch.Phase is TouchPhase.Ended or TouchPhase.Cancelled;
    public static float Clamp(float value, Vector2 limits) => Math.Clamp(value, limits.X, limits.Y);
    public static float Follow(float value, float target, float rate, float seconds) => float.Lerp(value, target, Maths.Clamp01(rate * seconds));
}
