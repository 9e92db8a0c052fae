/*
 * Computes the pose of a camera that the player flies, from sticks, keys, drags and sliders. Setup
 * must supply the camera before OnEnter, because both read the starting pose from it;
 * GetDesiredState then applies the input once a frame and returns a pose without moving the
 * camera. Free flight keeps a position and two angles, while an orbit keeps a point, two angles
 * and a distance. Each change between them converts the current camera pose into the other form,
 * so that the picture does not jump. Height, roll and field of view are shared by both.
 */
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
/// A camera that the player flies. It moves freely, or orbits a locked point or the car.
/// </summary>
public sealed class DroneCameraMode : Component, ICameraMode, IWorldShiftListener
{
    public enum DroneViewMode { Free, LookAt }

    const float StickAtRest = 0.02f, TooClose = 0.001f;
    const float OverGround = 0.3f; // metres to the ground at least, low enough for photos of a car
    const float InsideCar = 1.7f;  // metres from its centre; only the view from a seat is this close
    const float BehindCar = 6, DownOnCar = 12; // metres and degrees

    public float dragSensitivity = 0.18f, dragRateMultiplier = 1;        // degrees a second for each pixel between finger and first touch
    public float dragDeadzonePixels = 6, dragMaxPixels = 280;
    public string joystickHorizontalAxis = "DroneHorizontal", joystickVerticalAxis = "DroneVertical";
    public float keyTurnSpeed = 50;                                      // degrees a second
    public float freeMoveSpeed = 8;                                      // metres a second
    public float orbitYawSpeed = 120, orbitZoomSpeed = 20;               // degrees and metres a second
    public float maxRollDegrees = 25, rollSpeedDegPerSec = 90, fovSpeedDegPerSec = 40, heightSpeedMPerSec = 6;
    public Vector2 pitchLimits = new(-80, 80), fovLimits = new(25, 80);  // degrees
    public Vector2 heightOffsetLimits = new(-10, 20);                    // metres
    public float minOrbitDistance = 1, maxOrbitDistance = 60;
    public Vector3 lookAtOffset = new(0, 1, 0);                          // from the car, in its axes
    public int lockRaycastMask = Layers.All;
    public float lockRaycastMaxDistance = 500, lockFallbackDistance = 50;

    Transform? _cameraTransform, _carTarget;
    Camera? _camera;
    /// <summary>
    /// Both are scene positions. The free position leaves out the height offset, which is added
    /// only when the pose is built.
    /// </summary>
    Vector3 _freePosition, _lockedWorldPoint;
    float _freeYaw, _freePitch, _orbitYaw, _orbitPitch, _orbitDistance;
    float _tiltInput, _zoomInput, _heightInput;                             // −1 to 1, until they are set again
    float _rollDegrees, _currentFov, _heightOffset;
    float _lifted; // metres of the height that slopes have added, removed before the next flight
    Vector2 _dragStartPointerPos;
    bool _isDragging;
    long _lastFingerId = -1;

    public DroneViewMode CurrentViewMode { get; private set; }
    /// <summary>
    /// True only in Free mode, since changing to LookAt clears the lock. A locked drone orbits like
    /// one that looks at the car, but its point stays where it is.
    /// </summary>
    public bool IsLockEnabled { get; private set; }
    public CameraUpdatePhase UpdatePhase => CameraUpdatePhase.LateUpdate;

    bool HasCar => _carTarget is { IsThere: true };
    bool IsOrbiting => CurrentViewMode == DroneViewMode.LookAt || IsLockEnabled;
    Vector3 CarPoint => _carTarget!.Position + Vector3.Transform(lookAtOffset, _carTarget.Rotation);
    /// <summary>
    /// Measured from the camera's present place, so the answer changes as soon as the camera has
    /// left the car.
    /// </summary>
    bool IsInSeat => HasCar && _cameraTransform is { } place && Vector3.Distance(place.Position, CarPoint) <= InsideCar;
    Vector3 Lift => new(0, _heightOffset, 0);
    Quaternion Roll => Maths.Euler(0, 0, _rollDegrees);

    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    /// <summary>
    /// When the scene's origin moves, stored positions must move with it, or the drone would jump
    /// by delta. Angles, distances and the height are relative and stay as they are.
    /// </summary>
    public void OnWorldShifted(Vector3 delta)
    {
        _freePosition -= delta;
        _lockedWorldPoint -= delta;
    }

    // ---- entering

    /// <summary>Starts a flight from where the camera is.</summary>
    public void Setup(Transform? car, Transform? cameraPlace, Camera? lens)
    {
        (_carTarget, _cameraTransform, _camera) = (car, cameraPlace, lens);
        if (_camera != null) _currentFov = ViewGesture.Clamp(_camera.FieldOfView, fovLimits);
        TakeFreePose();
        // Of a height of 5 m to which slopes added 2 m, the next flight keeps the 3 m that the
        // player chose.
        _heightOffset = IsInSeat ? 0 : _heightOffset - _lifted; // with the last flight's height, a flight from a seat could begin under the car
        _lifted = 0;
        if (HasCar && _cameraTransform is not null) InitializeOrbitFromCameraPose(CarPoint);
        else _orbitDistance = Math.Clamp(_orbitDistance > 0 ? _orbitDistance : lockFallbackDistance, minOrbitDistance, maxOrbitDistance);
        ClearLock();
    }

    public void OnEnter()
    {
        // Clears only the bit of the marker layer, so that markers vanish from the picture; OnExit
        // sets the bit again.
        if (_camera != null) _camera.SeesLayers &= ~(1u << Layers.Marker);
        LoadWorldAround(_cameraTransform);
        // Reads the pose again, as the camera may have moved since Setup.
        TakeFreePose();
        if (CurrentViewMode == DroneViewMode.LookAt) BeginToLook();
    }

    public void OnExit()
    {
        // Otherwise a finger or button still held now would go on turning the view in the next
        // flight.
        EndDrag();
        LoadWorldAround(null);
        if (_camera != null) _camera.SeesLayers |= 1u << Layers.Marker;
    }

    static void LoadWorldAround(Transform? eye)
    {
        // While the drone flies, the world streaming gets its camera; null on leaving takes it
        // away again.
        if (References.WorldChunkStreamingManager is var world && world != null) world.farCamera = eye;
    }

    void TakeFreePose()
    {
        if (_cameraTransform is null) return;
        var angles = Maths.ToEuler(_cameraTransform.Rotation);
        (_freePosition, _freeYaw, _freePitch) = (_cameraTransform.Position, angles.Y, NormalizePitch(angles.X));
    }

    /// <summary>Orbits the car, or if there is none, a point ahead of the camera.</summary>
    void BeginToLook()
    {
        if (_cameraTransform is not { } place) return;
        _lockedWorldPoint = HasCar ? CarPoint : place.Position + place.Forward * lockFallbackDistance;
        InitializeOrbitFromCameraPose(_lockedWorldPoint);
        // From a seat the measured orbit would lie inside the car, so the values below replace it.
        if (!IsInSeat) return;
        (_orbitYaw, _orbitPitch, _orbitDistance) = (Maths.ToEuler(place.Rotation).Y, DownOnCar, BehindCar); // the direction of view stays the same
    }

    /// <summary>
    /// Brings an angle given as 0 to 360 into the range of the pitch limits: 350 becomes -10.
    /// Without this, a slight look upwards would be clamped to the lower limit.
    /// </summary>
    static float NormalizePitch(float pitch) => pitch > 180 ? pitch - 360 : pitch;

    /// <summary>Starts to orbit a point without moving the picture; only the horizon becomes level.</summary>
    void InitializeOrbitFromCameraPose(Vector3 around)
    {
        if (_cameraTransform is null) return;
        // The reverse of ComputeOrbitState, which adds Lift last. With the camera 5 m above the
        // point and a height offset of 2 m, the orbit itself accounts for only 3 m.
        var offset = _cameraTransform.Position - around - Lift;
        float length = offset.Length();
        // At the point itself there is no direction to derive angles from, so the orbit starts at
        // the fallback distance behind it on the Z axis.
        if (length < TooClose)
        {
            length = Math.Clamp(lockFallbackDistance, minOrbitDistance, maxOrbitDistance);
            offset = new(0, 0, -length);
        }
        _orbitDistance = Math.Clamp(length, minOrbitDistance, maxOrbitDistance);
        var angles = Maths.ToEuler(Maths.LookRotation(-offset));
        (_orbitYaw, _orbitPitch) = (angles.Y, ViewGesture.Clamp(NormalizePitch(angles.X), pitchLimits));
        _rollDegrees = 0;
    }

    // ---- what the player chooses

    public void SetViewMode(DroneViewMode mode)
    {
        // Choosing the current mode again must not restart the orbit or drop a lock.
        if (CurrentViewMode == mode) return;
        CurrentViewMode = mode;
        if (mode == DroneViewMode.Free)
        {
            FlyOnFromOrbit();
            return;
        }
        // The lock belongs to free flight; from here on the mode itself makes the drone orbit.
        ClearLock();
        BeginToLook();
    }

    public void ToggleLockToViewPoint()
    {
        if (CurrentViewMode != DroneViewMode.Free) return;
        if (IsLockEnabled) FlyOnFromOrbit();
        else LockToViewPoint();
    }

    /// <summary>Locks onto what is in the centre of the picture. False while the drone looks at the car.</summary>
    public bool LockToViewPoint()
    {
        if (CurrentViewMode == DroneViewMode.LookAt) return false;
        if (IsLockEnabled) return true;
        // Fails only if there is no camera. A ray into the open sky still gives a point, 50 m
        // ahead by default.
        if (!TryLockToCenterRay(out var point)) return false;
        (_lockedWorldPoint, IsLockEnabled) = (point, true);
        InitializeOrbitFromCameraPose(point);
        return true;
    }

    public void ClearLock() => IsLockEnabled = false;

    bool TryLockToCenterRay(out Vector3 point)
    {
        point = default;
        var lens = _camera != null ? _camera : References.camera;
        if (lens == null) return false;
        var (origin, direction) = lens.ViewportToRay(new(0.5f));
        point = PhysicsWorld.Raycast(origin, direction, lockRaycastMaxDistance, out var hit, lockRaycastMask) ? hit.Point
            : origin + direction * MathF.Max(0.1f, lockFallbackDistance);
        return true;
    }

    /// <summary>
    /// Turns the orbit's last pose into a free one. Roll was multiplied on the right, so its
    /// conjugate on the right removes it, and Lift is subtracted because free flight adds it again.
    /// Otherwise both would count twice.
    /// </summary>
    void FlyOnFromOrbit()
    {
        if (_cameraTransform is { } place)
        {
            var angles = Maths.ToEuler(place.Rotation * Quaternion.Conjugate(Roll));
            _freePosition = place.Position - Lift;
            (_freeYaw, _freePitch) = (angles.Y, ViewGesture.Clamp(NormalizePitch(angles.X), pitchLimits));
        }
        ClearLock();
    }

    public void SetTiltInput(float value) => _tiltInput = Math.Clamp(value, -1, 1);
    public void SetZoomInput(float value) => _zoomInput = Math.Clamp(value, -1, 1);
    public void SetHeightInput(float value) => _heightInput = Math.Clamp(value, -1, 1);

    public void ResetAdjustments()
    {
        // The part lifted by slopes goes together with the height that contains it; left over, it
        // would be subtracted from the next flight's height.
        _lifted = _heightOffset = _rollDegrees = _tiltInput = _zoomInput = _heightInput = 0;
        // The middle of the limits, 52.5 degrees by default.
        _currentFov = (fovLimits.X + fovLimits.Y) / 2;
    }

    // ---- one frame

    public CameraState GetDesiredState(float deltaTime)
    {
        if (_cameraTransform is null) return new(Vector3.Zero, Quaternion.Identity, 60);
        // All input comes before the pose is built, so that it shows in this same frame.
        ApplySliderRates(deltaTime);
        ApplyJoystick(deltaTime);
        HandleDragLook(deltaTime);
        LookWithKeys(deltaTime);
        // Follows the moving car. If the car disappears, the drone goes on orbiting the last known
        // point.
        if (CurrentViewMode == DroneViewMode.LookAt && HasCar) _lockedWorldPoint = CarPoint;
        var view = IsOrbiting ? ComputeOrbitState(_lockedWorldPoint)
            : new(_freePosition + Lift, Maths.Euler(_freePitch, _freeYaw, 0) * Roll, _currentFov);
        float rise = RiseOverGround(view.position);
        // An orbit's place is computed anew from its point, so only the height offset can hold the
        // rise. In free flight the position takes it, except while the player lowers the drone:
        // then the offset must stop at the ground instead of sinking further below it.
        if (IsOrbiting || _heightInput < 0) _heightOffset += rise;
        else _freePosition.Y += rise;
        // While the player lowers the drone, the rise merely cancels that descent, so it does not
        // count as lifted by a slope.
        if (IsOrbiting && _heightInput >= 0) _lifted += rise;
        return view with { position = view.position + new Vector3(0, rise, 0) };
    }

    /// <summary>
    /// Metres by which the drone must rise above the ground. The search starts higher up only if the drone has just flown into a slope: otherwise a low roof
    /// would lift the drone through itself.
    /// </summary>
    float RiseOverGround(Vector3 place)
    {
        const int ground = 1 << Layers.Default;
        var before = _cameraTransform!.Position;
        // With the ground at 10 m and the drone at 10.1 m, bottom is 9.8 m and the rise is 0.2 m,
        // which puts the drone at 10.3 m.
        float way = Vector3.Distance(before, place), top = place.Y, bottom = place.Y - OverGround;
        // A hit between the camera's present place and the wanted one means that the path enters
        // the ground. The minimum length also keeps the division from a zero distance.
        if (way > TooClose && PhysicsWorld.Raycast(before, (place - before) / way, way, out _, ground)) top = MathF.Max(place.Y, before.Y) + OverGround;
        return PhysicsWorld.Raycast(place with { Y = top }, -Vector3.UnitY, top - bottom, out var hit, ground) ? hit.Point.Y - bottom : 0;
    }

    CameraState ComputeOrbitState(Vector3 around)
    {
        _orbitPitch = ViewGesture.Clamp(_orbitPitch, pitchLimits);
        _orbitDistance = Math.Clamp(_orbitDistance, minOrbitDistance, maxOrbitDistance);
        var place = around + Vector3.Transform(new(0, 0, -_orbitDistance), Maths.Euler(_orbitPitch, _orbitYaw, 0)) + Lift;
        // Looks from the lifted place, so a greater height tilts the view down and keeps the point
        // in the centre. Roll on the right turns the picture about the line of sight.
        return new(place, Maths.LookRotation(around - place) * Roll, _currentFov);
    }

    /// <summary>
    /// The inputs are rates, not positions: a full tilt for 0.1 s rolls the drone by 9 degrees.
    /// Positive zoom narrows the field of view.
    /// </summary>
    void ApplySliderRates(float deltaTime)
    {
        _rollDegrees = Math.Clamp(_rollDegrees - _tiltInput * rollSpeedDegPerSec * deltaTime, -maxRollDegrees, maxRollDegrees);
        _currentFov = ViewGesture.Clamp(_currentFov - _zoomInput * fovSpeedDegPerSec * deltaTime, fovLimits);
        _heightOffset = ViewGesture.Clamp(_heightOffset + _heightInput * heightSpeedMPerSec * deltaTime, heightOffsetLimits);
    }

    /// <summary>
    /// In an orbit, pushing ahead shortens the distance and pushing sideways circles the point; in
    /// free flight the same axes move the drone.
    /// </summary>
    void ApplyJoystick(float deltaTime)
    {
        float side = Stick(joystickHorizontalAxis), ahead = Stick(joystickVerticalAxis);
        if (IsOrbiting)
        {
            _orbitYaw -= side * orbitYawSpeed * deltaTime;
            _orbitDistance = Math.Clamp(_orbitDistance - ahead * orbitZoomSpeed * deltaTime, minOrbitDistance, maxOrbitDistance);
        }
        else _freePosition += Vector3.Transform(new(side, 0, ahead), Maths.Euler(0, _freeYaw, 0)) * (freeMoveSpeed * deltaTime); // always level
    }

    static float Stick(string axis) => VirtualControls.Axis(axis) is var value && MathF.Abs(value) < StickAtRest ? 0 : value;

    /// <summary>A drag works like a stick: the further the finger is from where it touched first, the faster the view turns.</summary>
    void HandleDragLook(float deltaTime)
    {
        // Touch comes before the mouse. A lost finger, or one over the interface, ends the drag,
        // and it takes a new touch to begin another. On a touch device without fingers on the
        // screen the mouse is not read.
        var detector = TouchIgnoreDetector.Instance;
        if (Devices.Touches.Count > 0)
        {
            if (detector == null || !detector.TryGetActiveTouch(ref _lastFingerId, out var touch) || ViewGesture.IsOver(touch)) EndDrag();
            else if (touch.Phase == TouchPhase.Began) (_isDragging, _dragStartPointerPos) = (true, touch.Position);
            else if (_isDragging) ApplyLookRateFromDragStart(touch.Position - _dragStartPointerPos, deltaTime);
        }
        else if (detector != null && detector.UseTouchDeviceInput) EndDrag();
        else if (Devices.WasPressed(MouseButton.Left) && (detector == null || !detector.IsMouseOverUI))
            (_isDragging, _dragStartPointerPos) = (true, Devices.MousePosition);
        else if (!Devices.IsHeld(MouseButton.Left)) EndDrag();
        else if (_isDragging) ApplyLookRateFromDragStart(Devices.MousePosition - _dragStartPointerPos, deltaTime);
    }

    void EndDrag() => (_isDragging, _lastFingerId) = (false, -1);

    void ApplyLookRateFromDragStart(Vector2 pixels, float deltaTime)
    {
        var turn = new Vector2(ApplyDeadzoneAndClamp(pixels.X), ApplyDeadzoneAndClamp(pixels.Y)); // pixels count downwards
        // At the default sensitivity, a finger 100 pixels from its start turns the view by 18
        // degrees a second.
        Turn(turn * (dragSensitivity * dragRateMultiplier * deltaTime));
    }

    /// <summary>The pad's right stick, and the arrows.</summary>
    void LookWithKeys(float deltaTime)
    {
        float right = (Devices.IsHeld(Key.Right) ? 1 : 0) - (Devices.IsHeld(Key.Left) ? 1 : 0);
        float up = (Devices.IsHeld(Key.Up) ? 1 : 0) - (Devices.IsHeld(Key.Down) ? 1 : 0);
        // Up counts as positive here, but Turn expects degrees downwards, hence the -1. Only the
        // keys are scaled by the time; the stick's turn is added as it is.
        Turn((new Vector2(right, up) * (keyTurnSpeed * deltaTime) + ViewGesture.StickTurn) * new Vector2(1, -1));
    }

    /// <param name="turn">degrees to the right and down</param>
    void Turn(Vector2 turn)
    {
        // Yaw may grow without limit, while pitch is clamped so that the view cannot tip over.
        if (IsOrbiting) (_orbitYaw, _orbitPitch) = (_orbitYaw + turn.X, ViewGesture.Clamp(_orbitPitch + turn.Y, pitchLimits));
        else (_freeYaw, _freePitch) = (_freeYaw + turn.X, ViewGesture.Clamp(_freePitch + turn.Y, pitchLimits));
    }

    /// <summary>
    /// Works on one axis at a time, so a nearly level drag does not tilt the view. By default 5
    /// pixels give 0, 6 give 6 and 400 give 280.
    /// </summary>
    float ApplyDeadzoneAndClamp(float pixels)
    {
        // At least 1, because Math.Clamp throws if its lower bound exceeds the upper one.
        float most = MathF.Max(1, dragMaxPixels);
        return MathF.Abs(pixels) < dragDeadzonePixels ? 0 : Math.Clamp(pixels, -most, most);
    }
}
