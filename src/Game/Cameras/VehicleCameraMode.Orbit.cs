/*
 * Turns touch, mouse and stick input into the orbit angles and distance from which GetDesiredState
 * places the camera. Once a frame, Frame reads the input, which changes only the target angles and
 * the distance, and then UpdateOrbitRestore may pull the targets back to 0. SmoothOrbit runs with
 * the camera's own steps instead and moves the current angles after the targets. Three shared
 * flags decide whether the view is held or returns, so the input must set them before
 * UpdateOrbitRestore reads them.
 */
using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Cameras;

// The player can turn the view around the car and zoom; the view returns by itself.
public sealed partial class VehicleCameraMode
{
    const float MouseWheelZoomScale = 0.1f, PinchZoomScale = 0.0012f;
    const float PinchZoomDeadZone = 2;              // pixels in a step
    const float TouchDragSensitivity = 1f / 600;    // degrees per reference pixel and unit of orbit speed
    /// <summary>
    /// With an orbit speed of 120 this is 4 degrees per axis unit; a mouse pixel is 0.05 units, so
    /// 0.2 degrees, as much as a reference pixel of touch (120 / 600).
    /// </summary>
    const float MouseDragSensitivity = 1f / 30;
    const float AlmostBack = 0.1f;                  // degrees

    public float desktopOrbitSpeed = 120;
    public float orbitReturnSpeed = 4;              // per second
    public float orbitSmoothTime = 0.1f;
    public float autoRestoreThresholdSqr = 1;       // (m/s)²; when the car is faster, the view returns by itself
    public Vector2 pitchLimits = new(-15, 60);
    public float minDistance = 4, maxDistance = 10, zoomSpeed = 5;

    float currentOrbitYaw, currentOrbitPitch, orbitYawVel, orbitPitchVel, targetOrbitYaw, targetOrbitPitch;
    bool isOrbiting, manipulatedWhileMoving, forceOrbitReset;
    long activeFingerId = -1;
    ViewGesture gesture = new();

    protected override void Frame()
    {
        var detector = TouchIgnoreDetector.Instance;
        if (!tracking || vehicleTransform is null || detector == null) return;
        // A driver's car without a body counts as standing, so only a forced reset can then bring
        // the view back.
        float speedSquared = (isDriver ? vehicleRb != null ? vehicleRb.Velocity : Vector3.Zero : smoothRemoteVelocity).LengthSquared();
        if (Devices.Touches.Count > 0) HandleTouch(detector, speedSquared);
        else if (detector.UseTouchDeviceInput) EndTouch();
        else HandleMouse(detector, speedSquared);
        UpdateOrbitRestore(Clock.FrameTime, speedSquared);
    }

    void HandleTouch(TouchIgnoreDetector detector, float speedSquared)
    {
        if (detector.TryGetTwoNonUiTouches(out var a, out var b) && !ViewGesture.IsOver(a) && !ViewGesture.IsOver(b))
        {
            // The finger left over after a pinch turns nothing until a new touch begins, so the
            // view does not jump.
            isOrbiting = false;
            float change = gesture.Pinch(a, b);
            if (MathF.Abs(change) >= PinchZoomDeadZone) ApplyZoom(zoomSpeed * change * ViewGesture.PixelScale * PinchZoomScale);
            return;
        }
        gesture.EndPinch();
        if (!detector.TryGetActiveTouch(ref activeFingerId, out var touch) || ViewGesture.IsOver(touch)) EndTouch();
        else if (touch.Phase == TouchPhase.Began) StartOrbitInput(speedSquared, touch.Position);
        else if (isOrbiting)
        {
            var drag = touch.Move * (ViewGesture.PixelScale * desktopOrbitSpeed * TouchDragSensitivity);
            ApplyOrbitInput(drag.X, -drag.Y);
        }
    }

    void EndTouch()
    {
        gesture.EndPinch();
        (isOrbiting, activeFingerId) = (false, -1);
    }

    void HandleMouse(TouchIgnoreDetector detector, float speedSquared)
    {
        bool isOverUI = detector.IsMouseOverUI;
        // Only the press is checked against the UI, so a drag begun beside a panel goes on across
        // it.
        if (Devices.WasPressed(MouseButton.Left) && !isOverUI) StartOrbitInput(speedSquared, Devices.MousePosition);
        else if (!Devices.IsHeld(MouseButton.Left)) isOrbiting = false;
        if (isOrbiting)
        {
            var drag = ViewGesture.MousePull * (desktopOrbitSpeed * MouseDragSensitivity);
            ApplyOrbitInput(drag.X, drag.Y);
        }
        // The next frame clears isOrbiting again unless the left button is held, so the return is
        // paused only while the stick is pushed.
        if (ViewGesture.StickTurn is var turn && turn != Vector2.Zero)
        {
            (isOrbiting, manipulatedWhileMoving, forceOrbitReset) = (true, false, false); // returns when the stick is released
            ApplyOrbitInput(turn.X, turn.Y);
        }
        if (Devices.Wheel != 0 && !isOverUI) ApplyZoom(Devices.Wheel * zoomSpeed * MouseWheelZoomScale);
    }

    void StartOrbitInput(float speedSquared, Vector2 position)
    {
        forceOrbitReset = false;
        // Must follow the line that clears forceOrbitReset, since a double tap sets it again. The
        // distance changes at once, but the angles wait until isOrbiting ends.
        if (gesture.IsDoubleTap(position)) ResetOrbitAndDistance();
        isOrbiting = true;
        manipulatedWhileMoving = speedSquared > autoRestoreThresholdSqr;
    }

    public void ApplyOrbitInput(float inputX, float inputY)
    {
        targetOrbitYaw += inputX;
        // Positive input lowers the pitch. At 55 degrees, an input of -10 gives 65, which the
        // limits cut to 60.
        targetOrbitPitch = ViewGesture.Clamp(targetOrbitPitch - inputY, pitchLimits);
    }

    public void ApplyZoom(float zoomAmount) => distance = Math.Clamp(distance - zoomAmount, minDistance, maxDistance);

    public void ResetOrbit() => StartSwingBack();

    public void ResetOrbitAndDistance()
    {
        distance = resetDistance;
        StartSwingBack();
    }

    void StartSwingBack() => (manipulatedWhileMoving, forceOrbitReset) = (false, true);

    void ResetOrbitTo(float yaw)
    {
        // Target and current are set together, so SmoothOrbit has nothing to catch up. After a
        // start at 180 the view stays in front until the car exceeds the restore threshold.
        currentOrbitYaw = targetOrbitYaw = yaw;
        currentOrbitPitch = targetOrbitPitch = orbitYawVel = orbitPitchVel = 0;
        manipulatedWhileMoving = forceOrbitReset = false;
    }

    void SmoothOrbit(float deltaTime)
    {
        if (deltaTime <= 0) return;
        currentOrbitYaw = Maths.SmoothDampAngle(currentOrbitYaw, targetOrbitYaw, ref orbitYawVel, orbitSmoothTime, float.PositiveInfinity, deltaTime);
        currentOrbitPitch = Maths.SmoothDampAngle(currentOrbitPitch, targetOrbitPitch, ref orbitPitchVel, orbitSmoothTime, float.PositiveInfinity, deltaTime);
    }

    /// <summary>A view turned at rest returns as soon as the car moves. One turned while driving stays until a sharp turn, reversing or a double tap.</summary>
    void UpdateOrbitRestore(float deltaTime, float speedSquared)
    {
        // A forced reset works even at rest, but never during an orbit.
        if (isOrbiting || !forceOrbitReset && (speedSquared <= autoRestoreThresholdSqr || manipulatedWhileMoving)) return;
        // At 60 frames a second t is about 0.067, so 90 degrees shrink to 0.1 in roughly 1.6
        // seconds. The clamp stops a long frame from overshooting.
        float t = Maths.Clamp01(orbitReturnSpeed * deltaTime);
        targetOrbitYaw = Maths.LerpAngle(targetOrbitYaw, 0, t);
        targetOrbitPitch = float.Lerp(targetOrbitPitch, 0, t);
        // The lerp only creeps towards 0, so the rest is cut off here, which also ends a forced
        // reset. DeltaAngle lets a yaw of 360 count as 0.
        if (MathF.Abs(Maths.DeltaAngle(targetOrbitYaw, 0)) >= AlmostBack || MathF.Abs(targetOrbitPitch) >= AlmostBack) return;
        targetOrbitYaw = targetOrbitPitch = 0;
        forceOrbitReset = false;
    }
}
