using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Cameras.Drone;

/// <summary>
/// A camera that the player flies. Free, it goes where the stick says; locked onto a point, or looking at the car, it circles there.
/// </summary>
public sealed class DroneCameraMode : Component, ICameraMode, IWorldShiftListener
{
    public enum DroneViewMode { Free, LookAt }

    const float StickAtRest = 0.02f, TooClose = 0.001f;

    public float dragSensitivity = 0.18f, dragRateMultiplier = 1;        // degrees a second for each pixel between finger and first touch
    public float dragDeadzonePixels = 6, dragMaxPixels = 280;
    public string joystickHorizontalAxis = "DroneHorizontal", joystickVerticalAxis = "DroneVertical";
    public float freeMoveSpeed = 8;                                      // metres a second
    public float orbitYawSpeed = 120, orbitZoomSpeed = 20;               // degrees and metres a second
    public float maxRollDegrees = 25, rollSpeedDegPerSec = 90, fovSpeedDegPerSec = 40, heightSpeedMPerSec = 6;
    public Vector2 pitchLimits = new(-80, 80), fovLimits = new(25, 80);  // degrees
    public Vector2 heightOffsetLimits = new(-10, 20);                    // metres
    public float minOrbitDistance = 1, maxOrbitDistance = 60;
    public Vector3 lookAtOffset = new(0, 1, 0);                          // from the car, in its axes
    public int lockRaycastMask = Layers.All;
    public float lockRaycastMaxDistance = 500, lockFallbackDistance = 50;

    Transform? cameraTransform, carTarget;
    Camera? camera;
    Vector3 freePosition, lockedWorldPoint;
    float freeYaw, freePitch, orbitYaw, orbitPitch, orbitDistance;
    float tiltInput, zoomInput, heightInput;                             // −1 to 1, until they are set again
    float rollDegrees, currentFov, heightOffset;
    Vector2 dragStartPointerPos;
    bool isDragging;
    long lastFingerId = -1;

    public DroneViewMode CurrentViewMode { get; private set; }
    public bool IsLockEnabled { get; private set; }
    public CameraUpdatePhase UpdatePhase => CameraUpdatePhase.LateUpdate;

    bool HasCar => carTarget is { IsThere: true };
    bool IsOrbiting => CurrentViewMode == DroneViewMode.LookAt || IsLockEnabled;
    Vector3 CarPoint => carTarget!.Position + Vector3.Transform(lookAtOffset, carTarget.Rotation);
    Vector3 Lift => new(0, heightOffset, 0);
    Quaternion Roll => Maths.Euler(0, 0, rollDegrees);

    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    public void OnWorldShifted(Vector3 delta)
    {
        freePosition -= delta;
        lockedWorldPoint -= delta;
    }

    // ---- entering

    /// <summary>Takes off from where the camera is.</summary>
    public void Setup(Transform? car, Transform? cameraPlace, Camera? lens)
    {
        (carTarget, cameraTransform, camera) = (car, cameraPlace, lens);
        if (camera != null) currentFov = ViewGesture.Clamp(camera.FieldOfView, fovLimits);
        TakeFreePose();
        if (HasCar && cameraTransform is not null) InitializeOrbitFromCameraPose(CarPoint);
        else orbitDistance = Math.Clamp(orbitDistance > 0 ? orbitDistance : lockFallbackDistance, minOrbitDistance, maxOrbitDistance);
        ClearLock();
    }

    public void OnEnter()
    {
        TakeFreePose();
        if (CurrentViewMode == DroneViewMode.LookAt && HasCar) InitializeOrbitFromCameraPose(CarPoint);
    }

    public void OnExit() => EndDrag();

    void TakeFreePose()
    {
        if (cameraTransform is null) return;
        var angles = Maths.ToEuler(cameraTransform.Rotation);
        (freePosition, freeYaw, freePitch) = (cameraTransform.Position, angles.Y, NormalizePitch(angles.X));
    }

    static float NormalizePitch(float pitch) => pitch > 180 ? pitch - 360 : pitch;

    /// <summary>Begins to circle a point without moving the picture; only the horizon becomes level.</summary>
    void InitializeOrbitFromCameraPose(Vector3 around)
    {
        if (cameraTransform is null) return;
        var offset = cameraTransform.Position - around - Lift;
        float length = offset.Length();
        if (length < TooClose)
        {
            length = Math.Clamp(lockFallbackDistance, minOrbitDistance, maxOrbitDistance);
            offset = new(0, 0, -length);
        }
        orbitDistance = Math.Clamp(length, minOrbitDistance, maxOrbitDistance);
        var angles = Maths.ToEuler(Maths.LookRotation(-offset));
        (orbitYaw, orbitPitch) = (angles.Y, ViewGesture.Clamp(NormalizePitch(angles.X), pitchLimits));
        rollDegrees = 0;
    }

    // ---- what the player chooses

    public void SetViewMode(DroneViewMode mode)
    {
        if (CurrentViewMode == mode) return;
        CurrentViewMode = mode;
        if (mode == DroneViewMode.LookAt) ClearLock();
        if (mode == DroneViewMode.LookAt && HasCar) InitializeOrbitFromCameraPose(CarPoint);
        else TakeFreePose();
    }

    public void ToggleLockToViewPoint()
    {
        if (CurrentViewMode != DroneViewMode.Free) return;
        if (IsLockEnabled) FlyOnFromOrbit();
        else LockToViewPoint();
    }

    /// <summary>Onto what stands in the middle of the picture. False while the drone looks at the car.</summary>
    public bool LockToViewPoint()
    {
        if (CurrentViewMode == DroneViewMode.LookAt) return false;
        if (IsLockEnabled) return true;
        if (!TryLockToCenterRay(out var point)) return false;
        (lockedWorldPoint, IsLockEnabled) = (point, true);
        InitializeOrbitFromCameraPose(point);
        return true;
    }

    public void ClearLock() => IsLockEnabled = false;

    bool TryLockToCenterRay(out Vector3 point)
    {
        point = default;
        var lens = camera != null ? camera : References.camera;
        if (lens == null) return false;
        var (origin, direction) = lens.ViewportToRay(new(0.5f));
        point = PhysicsWorld.Raycast(origin, direction, lockRaycastMaxDistance, out var hit, lockRaycastMask) ? hit.Point
            : origin + direction * MathF.Max(0.1f, lockFallbackDistance);
        return true;
    }

    void FlyOnFromOrbit()
    {
        if (cameraTransform is { } place)
        {
            var angles = Maths.ToEuler(place.Rotation * Quaternion.Conjugate(Roll));
            freePosition = place.Position - Lift;
            (freeYaw, freePitch) = (angles.Y, ViewGesture.Clamp(NormalizePitch(angles.X), pitchLimits));
        }
        ClearLock();
    }

    public void SetTiltInput(float value) => tiltInput = Math.Clamp(value, -1, 1);
    public void SetZoomInput(float value) => zoomInput = Math.Clamp(value, -1, 1);
    public void SetHeightInput(float value) => heightInput = Math.Clamp(value, -1, 1);

    public void ResetAdjustments()
    {
        heightOffset = rollDegrees = tiltInput = zoomInput = heightInput = 0;
        currentFov = (fovLimits.X + fovLimits.Y) / 2;
    }

    // ---- one frame

    public CameraState GetDesiredState(float deltaTime)
    {
        if (cameraTransform is null) return new(Vector3.Zero, Quaternion.Identity, 60);
        ApplySliderRates(deltaTime);
        ApplyJoystick(deltaTime);
        HandleDragLook(deltaTime);
        if (CurrentViewMode == DroneViewMode.LookAt)
            return ComputeOrbitState(HasCar ? CarPoint : cameraTransform.Position + cameraTransform.Forward * lockFallbackDistance);
        return IsLockEnabled ? ComputeOrbitState(lockedWorldPoint)
            : new(freePosition + Lift, Maths.Euler(freePitch, freeYaw, 0) * Roll, currentFov);
    }

    CameraState ComputeOrbitState(Vector3 around)
    {
        orbitPitch = ViewGesture.Clamp(orbitPitch, pitchLimits);
        orbitDistance = Math.Clamp(orbitDistance, minOrbitDistance, maxOrbitDistance);
        var place = around + Vector3.Transform(new(0, 0, -orbitDistance), Maths.Euler(orbitPitch, orbitYaw, 0)) + Lift;
        return new(place, Maths.LookRotation(around - place) * Roll, currentFov);
    }

    void ApplySliderRates(float deltaTime)
    {
        rollDegrees = Math.Clamp(rollDegrees - tiltInput * rollSpeedDegPerSec * deltaTime, -maxRollDegrees, maxRollDegrees);
        currentFov = ViewGesture.Clamp(currentFov - zoomInput * fovSpeedDegPerSec * deltaTime, fovLimits);
        heightOffset = ViewGesture.Clamp(heightOffset + heightInput * heightSpeedMPerSec * deltaTime, heightOffsetLimits);
    }

    void ApplyJoystick(float deltaTime)
    {
        float side = Stick(joystickHorizontalAxis), ahead = Stick(joystickVerticalAxis);
        if (IsOrbiting)
        {
            orbitYaw -= side * orbitYawSpeed * deltaTime;
            orbitDistance = Math.Clamp(orbitDistance - ahead * orbitZoomSpeed * deltaTime, minOrbitDistance, maxOrbitDistance);
        }
        else freePosition += Vector3.Transform(new(side, 0, ahead), Maths.Euler(0, freeYaw, 0)) * (freeMoveSpeed * deltaTime); // always level
    }

    static float Stick(string axis) => VirtualControls.Axis(axis) is var value && MathF.Abs(value) < StickAtRest ? 0 : value;

    /// <summary>A drag works like a stick: the view turns the faster, the further the finger is from where it came down.</summary>
    void HandleDragLook(float deltaTime)
    {
        var detector = TouchIgnoreDetector.Instance;
        if (Devices.Touches.Count > 0)
        {
            if (detector == null || !detector.TryGetActiveTouch(ref lastFingerId, out var touch) || ViewGesture.IsOver(touch)) EndDrag();
            else if (touch.Phase == TouchPhase.Began) (isDragging, dragStartPointerPos) = (true, touch.Position);
            else if (isDragging) Turn(touch.Position - dragStartPointerPos, deltaTime);
        }
        else if (detector != null && detector.UseTouchDeviceInput) EndDrag();
        else if (Devices.WasPressed(MouseButton.Left) && (detector == null || !detector.IsMouseOverUI))
            (isDragging, dragStartPointerPos) = (true, Devices.MousePosition);
        else if (!Devices.IsHeld(MouseButton.Left)) EndDrag();
        else if (isDragging) Turn(Devices.MousePosition - dragStartPointerPos, deltaTime);
    }

    void EndDrag() => (isDragging, lastFingerId) = (false, -1);

    void Turn(Vector2 pixels, float deltaTime)
    {
        var turn = new Vector2(Counted(pixels.X), Counted(pixels.Y)) * (dragSensitivity * dragRateMultiplier * deltaTime); // pixels count downwards
        if (IsOrbiting) (orbitYaw, orbitPitch) = (orbitYaw + turn.X, ViewGesture.Clamp(orbitPitch + turn.Y, pitchLimits));
        else (freeYaw, freePitch) = (freeYaw + turn.X, ViewGesture.Clamp(freePitch + turn.Y, pitchLimits));
    }

    float Counted(float pixels)
    {
        float most = MathF.Max(1, dragMaxPixels);
        return MathF.Abs(pixels) < dragDeadzonePixels ? 0 : Math.Clamp(pixels, -most, most);
    }
}
