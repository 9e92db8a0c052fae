/*
 * Keeps two sets of view values: input changes the targets, and GetDesiredState eases the current
 * values after them and builds the pose. SetupCustomView supplies the camera and the parents, and
 * has to run before GetDesiredState can return a real view. Each such call reads stick, mouse and
 * touch through HandleInput, so input acts only while something asks for the pose. Position and
 * rotation may follow different parents.
 */
using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Cameras;

/// <summary>A view from a fixed place on a car or a character, in which the player can look around within limits and zoom.</summary>
public sealed class StaticCameraMode : Component, ICameraMode
{
    const float WheelZoom = 2, PinchZoom = 0.1f; // degrees per notch and per pixel

    public float defaultFOV = 60, minFOV = 30, maxFOV = 90;
    public float fovSmoothSpeed = 5, smoothSpeed = 10;              // per second
    public float lookSensitivity = 0.5f, touchSensitivity = 0.3f;   // degrees per pixel
    /// <summary>
    /// Yaw and pitch limits, in either order. They are copied when the component is created or a
    /// shorter SetupCustomView overload runs, so a change in between does not reach the current
    /// view.
    /// </summary>
    public Vector2 horizontalLookLimits = new(-80, 80), verticalLookLimits = new(-30, 30);
    public bool enableTouchControls = true, enableMouseControls = true;

    Transform? cameraTransform, parentTransform, rotationParentTransform;
    Vector3 localPosition;
    Quaternion localRotation = Quaternion.Identity;
    Vector2 activeHorizontalLookLimits, activeVerticalLookLimits;
    float targetFOV, currentFOV, resetFOV;
    Vector2 currentRotation, targetRotation; // x is the pitch, y the yaw
    ViewGesture gesture = new();
    bool isDragging, isMouseDragging, isStickHeld;
    long activeFingerId = -1;
    Vector2 lastTouchPosition, lastMousePosition;

    public CameraUpdatePhase UpdatePhase => CameraUpdatePhase.LateUpdate;

    protected override void Created()
    {
        (activeHorizontalLookLimits, activeVerticalLookLimits) = (SortLimits(horizontalLookLimits), SortLimits(verticalLookLimits));
        resetFOV = Math.Clamp(defaultFOV, minFOV, maxFOV);
    }

    public void SetupCustomView(Transform parent, Vector3 localPos, Quaternion localRot, float fov, Transform camTransform) =>
        SetupCustomView(parent, parent, localPos, localRot, fov, camTransform);

    public void SetupCustomView(Transform positionParent, Transform rotationParent, Vector3 localPos, Quaternion localRot, float fov, Transform camTransform) =>
        SetupCustomView(positionParent, rotationParent, camTransform, localPos, localRot, fov, minFOV, maxFOV, horizontalLookLimits, verticalLookLimits);

    /// <summary>
    /// The sorted range overwrites minFOV and maxFOV, so later calls of the shorter overloads start
    /// from the range given here.
    /// </summary>
    public void SetupCustomView(
        Transform positionParent, Transform rotationParent, Transform camTransform, Vector3 localPos, Quaternion localRot, float fov,
        float minViewFOV, float maxViewFOV, Vector2 horizontalLimits, Vector2 verticalLimits)
    {
        (parentTransform, rotationParentTransform, cameraTransform) = (positionParent, rotationParent, camTransform);
        (localPosition, localRotation) = (localPos, localRot);
        (minFOV, maxFOV) = (MathF.Min(minViewFOV, maxViewFOV), MathF.Max(minViewFOV, maxViewFOV));
        (activeHorizontalLookLimits, activeVerticalLookLimits) = (SortLimits(horizontalLimits), SortLimits(verticalLimits));
        // Current and target are set together so that the new view starts in place instead of
        // easing over from the last one. A fov of 100 in a range of 30 to 90 becomes 90.
        currentFOV = targetFOV = resetFOV = Math.Clamp(fov, minFOV, maxFOV);
        currentRotation = targetRotation = Vector2.Zero;
    }

    public void OnEnter()
    {
        if (currentFOV <= 0) currentFOV = targetFOV = defaultFOV;
    }

    public void OnExit() { }

    public void ResetCamera()
    {
        // cameraTransform is kept, so GetDesiredState goes on from the camera's own position, with
        // the look no longer relative to a parent.
        parentTransform = rotationParentTransform = null;
        currentFOV = targetFOV = Math.Clamp(defaultFOV, minFOV, maxFOV);
        currentRotation = targetRotation = Vector2.Zero;
    }

    public void ResetLookAndZoom()
    {
        targetRotation = Vector2.Zero;
        targetFOV = Math.Clamp(resetFOV, minFOV, maxFOV);
    }

    /// <summary>
    /// Upward movement lowers the pitch: from straight ahead, a delta of (10, 4) gives pitch −4 and
    /// yaw 10.
    /// </summary>
    public void ApplyLookDelta(Vector2 delta) => targetRotation = new(
        ViewGesture.Clamp(targetRotation.X - delta.Y, activeVerticalLookLimits), ViewGesture.Clamp(targetRotation.Y + delta.X, activeHorizontalLookLimits));

    public static Vector2 SortLimits(Vector2 limits) => new(MathF.Min(limits.X, limits.Y), MathF.Max(limits.X, limits.Y));

    public CameraState GetDesiredState(float deltaTime)
    {
        if (cameraTransform is null) return new(Vector3.Zero, Quaternion.Identity, defaultFOV);
        HandleInput();
        // The clamp stops a long frame from overshooting: at speed 10, 0.02 s covers a fifth of
        // the remaining turn, and 0.1 s or more lands on the target. A time of 0 leaves the
        // rotation as it is.
        currentRotation = Vector2.Lerp(currentRotation, targetRotation, Maths.Clamp01(smoothSpeed * deltaTime));
        currentFOV = ViewGesture.Follow(currentFOV, targetFOV, fovSmoothSpeed, deltaTime);
        var look = Maths.Euler(currentRotation.X, currentRotation.Y, 0);
        if (parentTransform is null) return new(cameraTransform.Position, look, currentFOV);
        var frame = rotationParentTransform ?? parentTransform;
        // The right-hand rotation applies first, so the look turns about the axes of the mounted
        // view, and that view then turns with its parent.
        return new(parentTransform.TransformPoint(localPosition), frame.Rotation * localRotation * look, currentFOV);
    }

    void HandleInput()
    {
        var detector = TouchIgnoreDetector.Instance;
        bool isTouchDevice = detector != null && detector.UseTouchDeviceInput;
        HandleStick();
        if (!isTouchDevice && enableMouseControls) HandleMouse(detector);
        if (enableTouchControls && Devices.Touches.Count > 0 && detector != null) HandleTouch(detector);
        else if (isTouchDevice) EndTouch();
    }

    /// <summary>When the stick is released, the view returns to straight ahead.</summary>
    void HandleStick()
    {
        var turn = ViewGesture.StickTurn;
        if (turn != Vector2.Zero) ApplyLookDelta(turn);
        else if (isStickHeld) targetRotation = Vector2.Zero;
        isStickHeld = turn != Vector2.Zero;
    }

    void HandleTouch(TouchIgnoreDetector detector)
    {
        if (detector.TryGetTwoNonUiTouches(out var a, out var b) && !ViewGesture.IsOver(a) && !ViewGesture.IsOver(b))
        {
            // After a pinch, the finger that stays down must not go on turning the view, so a new
            // touch is needed to look around again.
            isDragging = false;
            targetFOV = Math.Clamp(targetFOV - PinchZoom * gesture.Pinch(a, b), minFOV, maxFOV);
            return;
        }
        gesture.EndPinch();
        if (!detector.TryGetActiveTouch(ref activeFingerId, out var touch) || ViewGesture.IsOver(touch))
        {
            EndTouch();
            return;
        }
        // lastTouchPosition does not belong to this touch yet, so the first frame only records the
        // position and turns nothing.
        if (touch.Phase == TouchPhase.Began)
        {
            StartLook(touch.Position);
            isDragging = true;
        }
        else if (isDragging) ApplyLookDelta(Upwards(touch.Position - lastTouchPosition) * touchSensitivity);
        lastTouchPosition = touch.Position;
    }

    void EndTouch()
    {
        gesture.EndPinch();
        (isDragging, activeFingerId) = (false, -1);
    }

    void HandleMouse(TouchIgnoreDetector? detector)
    {
        bool isOverUI = detector != null && detector.IsMouseOverUI;
        if (Devices.Wheel != 0 && !isOverUI) targetFOV = Math.Clamp(targetFOV - WheelZoom * Devices.Wheel, minFOV, maxFOV);

        var pointer = Devices.MousePosition;
        // A press on the interface starts no drag, but if the button stays held, the drag begins
        // once the pointer has left it. The position is stored on every call, so such a late start
        // does not make the view jump.
        if (WasAnyPressed())
        {
            isMouseDragging = !isOverUI;
            if (isMouseDragging) StartLook(pointer);
        }
        else if (!IsAnyHeld()) isMouseDragging = false;
        else if (isMouseDragging) ApplyLookDelta(Upwards(pointer - lastMousePosition) * lookSensitivity);
        else isMouseDragging = !isOverUI;
        lastMousePosition = pointer;

        static bool WasAnyPressed() =>
            Devices.WasPressed(MouseButton.Left) || Devices.WasPressed(MouseButton.Right) || Devices.WasPressed(MouseButton.Middle);
        static bool IsAnyHeld() => Devices.IsHeld(MouseButton.Left) || Devices.IsHeld(MouseButton.Right) || Devices.IsHeld(MouseButton.Middle);
    }

    void StartLook(Vector2 position)
    {
        if (gesture.IsDoubleTap(position)) ResetLookAndZoom();
    }

    static Vector2 Upwards(Vector2 pixels) => pixels with { Y = -pixels.Y }; // screens count downwards, looks upwards
}
