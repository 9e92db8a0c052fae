/*
 * Turns mouse and touch input into a view direction and a field of view for one camera. Input
 * changes only targetRotation and targetFOV; Frame then moves the shown values towards them and
 * writes them to the camera. Code that sets the pose directly must therefore set the current and
 * target values too, as SetupCustomView and ResetCamera do, or the next frame would turn the
 * camera back.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;

namespace Kestrava.Game.Spare;

/// <summary>A separate camera at a fixed place that can look around: freely sideways, within limits up and down.</summary>
[Obsolete("Use StaticCameraMode with UnifiedCameraSystem instead. See UNIFIED_CAMERA_SETUP.md")]
public sealed class StaticCamera : Component
{
    const float WheelZoom = 2, PinchZoom = 0.1f; // degrees per notch and per pixel

    public float defaultFOV = 60, minFOV = 30, maxFOV = 90;
    public float fovSmoothSpeed = 5, smoothSpeed = 10;            // per second
    public float lookSensitivity = 0.5f, touchSensitivity = 0.3f; // degrees per pixel
    public Vector2 verticalLookLimits = new(-60, 60);
    public bool enableTouchControls = true, enableMouseControls = true;

    [Needed] public Camera cam = null!;

    float targetFOV, lastPinchDistance;
    Vector2 currentRotation, targetRotation; // x is the pitch, y the yaw
    Vector2 lastTouchPosition, lastMousePosition;
    bool isDragging, isMouseDragging;

    protected override void Created() => targetFOV = cam.FieldOfView = defaultFOV;
    protected override void Enabled() => LookWhereItLooks();

    void LookWhereItLooks()
    {
        var angles = Maths.ToEuler(Transform.LocalRotation);
        // The pitch is made signed, so 350 degrees becomes -10 and can be compared with limits
        // such as -60 and 60.
        currentRotation = targetRotation = new(Maths.DeltaAngle(0, angles.X), angles.Y);
    }

    public void SetupCustomView(SceneObject parent, Vector3 localPosition, Quaternion localRotation, float fov)
    {
        // The parent comes first, because the pose that follows is relative to it.
        Object.SetParent(parent, keepWorldPose: false);
        Transform.SetLocalPose(localPosition, localRotation);
        targetFOV = cam.FieldOfView = Math.Clamp(fov, minFOV, maxFOV);
        // This reads the pose just set. Enabled would not do so for an object that is already
        // active.
        LookWhereItLooks();
        SetActive(true);
    }

    public void ResetCamera()
    {
        Object.SetParent(null);
        targetFOV = cam.FieldOfView = defaultFOV;
        currentRotation = targetRotation = Vector2.Zero;
        Transform.Rotation = Quaternion.Identity;
    }

    public void SetActive(bool active) => Object.SetActive(active);

    protected override void Frame()
    {
        bool isTouched = enableTouchControls && Devices.Touches.Count > 0;
        // This flag only turns the mouse off; touches are handled whenever touch controls are on.
        // Without a detector the mouse stays in use.
        bool isTouchDevice = TouchIgnoreDetector.Instance?.UseTouchDeviceInput == true;
        if (!isTouchDevice && enableMouseControls) HandleMouse();
        if (isTouched) HandleTouch();
        else isDragging = false;
        // At 60 frames per second about 0.16 of the remaining angle is covered. The clamp makes a
        // very long frame end at the target instead of beyond it.
        currentRotation = Vector2.Lerp(currentRotation, targetRotation, Maths.Clamp01(smoothSpeed * Clock.FrameTime));
        Transform.LocalRotation = Maths.Euler(currentRotation.X, currentRotation.Y, 0);
        cam.FieldOfView = ViewGesture.Follow(cam.FieldOfView, targetFOV, fovSmoothSpeed, Clock.FrameTime);
    }

    void HandleTouch()
    {
        var touch = Devices.Touches[0];
        if (Devices.Touches.Count == 1)
        {
            if (isDragging && touch.Phase == TouchPhase.Moved) Look((touch.Position - lastTouchPosition) * touchSensitivity);
            if (touch.Phase is TouchPhase.Began or TouchPhase.Moved) lastTouchPosition = touch.Position;
            // A drag can start only with a new touch that is not over something ViewGesture
            // excludes. A finger left over from a pinch therefore does not turn the view until it
            // is lifted and put down again.
            isDragging = !ViewGesture.IsOver(touch) && (isDragging || touch.Phase == TouchPhase.Began);
            return;
        }
        isDragging = false;
        var second = Devices.Touches[1];
        float distance = Vector2.Distance(touch.Position, second.Position);
        // When a finger has just come down, the stored distance belongs to an earlier pinch and is
        // not used. Later, spreading from 200 to 250 pixels narrows the view by 5 degrees.
        if (touch.Phase != TouchPhase.Began && second.Phase != TouchPhase.Began) Zoom(PinchZoom * (distance - lastPinchDistance));
        lastPinchDistance = distance;
    }

    void HandleMouse()
    {
        Zoom(WheelZoom * Devices.Wheel);
        bool isHeld = Devices.IsHeld(MouseButton.Right) || Devices.IsHeld(MouseButton.Middle);
        // The button must also have been held at the previous call, so the first frame of a press
        // only records the position.
        if (isHeld && isMouseDragging) Look((Devices.MousePosition - lastMousePosition) * lookSensitivity);
        (isMouseDragging, lastMousePosition) = (isHeld, Devices.MousePosition);
    }

    /// <summary>Screen positions and pitch both increase downwards.</summary>
    void Look(Vector2 degrees) => targetRotation = new(ViewGesture.Clamp(targetRotation.X + degrees.Y, verticalLookLimits), targetRotation.Y + degrees.X);

    /// <summary>
    /// Positive degrees zoom in: 5 takes a target of 60 to 55, and the result stays within minFOV
    /// and maxFOV.
    /// </summary>
    void Zoom(float degrees) => targetFOV = Math.Clamp(targetFOV - degrees, minFOV, maxFOV);
}
