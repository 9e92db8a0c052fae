using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Cameras.Orbit;

/// <summary>
/// Orbits a car that is looked at rather than driven. The player turns the view, which keeps turning for a moment after a drag; screens ask for the
/// framing that suits them. Yaw and pitch are degrees in the car's own frame: yaw 0 is behind it, 90 its left side, 180 its front.
/// </summary>
[OnlyOne(Second.TakesOver)]
public sealed partial class VehicleOrbitMode : Component, ICameraMode, IWorldShiftListener
{
    // ---- what is looked at
    public Transform? target;
    public Vector3 targetOffset, lookAtOffset; // in the car's space: the pivot, and from there what the camera looks at
    public float targetOffsetDeltaY;           // metres upwards in the world, where a building lifts the car
    public float viewportX = 0.5f;             // where the car stands, from the left edge of the picture to the right: beside open panels

    // ---- how far, and how high
    public float distance = 5, minDistance = 3, maxDistance = 6; // metres
    public float minVerticalAngle = -20, maxVerticalAngle = 80;
    public float smoothSpeed = 0.125f;         // seconds by which the camera's position is smoothed
    public float exteriorDefaultFov = 60;

    // ---- close view of something small, such as a licence plate
    public float customTargetViewDistance = 0.6f, customTargetViewHeight; // metres

    float rotationX, rotationY; // yaw and pitch
    Vector3 positionVelocity;

    bool useCustomTargetView;
    Transform? customTargetTransform;

    Transform? activeCameraTransform;
    Camera? activeCamera;
    Vector3 currentPosition;
    Quaternion currentRotation = Quaternion.Identity;
    float currentFieldOfView = 60, targetFieldOfView = 60, seenAspect;
    bool hasSeededState;

    public static VehicleOrbitMode? Instance => Only<VehicleOrbitMode>.Living;
    public CameraUpdatePhase UpdatePhase => CameraUpdatePhase.LateUpdate;

    // ---- life

    protected override void Created()
    {
        References.vehicleOrbitMode = this;
        var angles = Maths.ToEuler(Transform.Rotation);
        (rotationX, rotationY) = (angles.Y, angles.X);
        StoreDefaultState();
        SeedFrom(Transform, Object.Get<Camera>());
    }

    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    protected override void Destroyed()
    {
        if (ReferenceEquals(References.vehicleOrbitMode, this)) References.vehicleOrbitMode = null;
    }

    public void OnWorldShifted(Vector3 delta) => currentPosition -= delta;

    /// <summary>Starts at the camera's current pose and moves smoothly from there.</summary>
    public void OnEnter()
    {
        FindCamera();
        if (target is not { IsThere: true }) target = References.CurrentVehicle.VehicleManager is var vehicle && vehicle != null ? vehicle.Transform : null;
        if (activeCameraTransform is not null) SeedFrom(activeCameraTransform, activeCamera);
        else if (!hasSeededState) SeedFrom(Transform, null);
        if (!UseInteriorView) targetFieldOfView = ExteriorFov;
        hasOldLetters = true;
    }

    /// <summary>Completes a running transition, so that the new framing is there when the camera returns.</summary>
    public void OnExit()
    {
        if (isTransitioning) Show(end);
        isDragging = isTransitioning = false;
        orbitVelocity = Vector2.Zero;
        idle.Stop();
    }

    void SeedFrom(Transform place, Camera? camera)
    {
        (currentPosition, currentRotation, hasSeededState) = (place.Position, place.Rotation, true);
        if (camera != null) currentFieldOfView = camera.FieldOfView;
    }

    void FindCamera()
    {
        var wanted = References.cameraTransform is { IsThere: true } shared ? shared : Transform;
        if (activeCamera != null && wanted == activeCameraTransform) return;
        activeCameraTransform = wanted;
        activeCamera = References.camera != null ? References.camera : wanted.Object.Get<Camera>();
    }

    // ---- one frame

    public CameraState GetDesiredState(float deltaTime)
    {
        FindCamera();
        FitWindow();
        currentFieldOfView = ViewGesture.Follow(currentFieldOfView, targetFieldOfView, interiorFovSmoothSpeed, deltaTime);
        if (target is not { IsThere: true }) return Rest();
        HandleInput(deltaTime);
        if (UseInteriorView && interiorCameraTarget is { IsThere: true }) LookFromInside();
        else if (useCustomTargetView && customTargetTransform is { IsThere: true }) LookAtCustomTarget(deltaTime);
        else Orbit(deltaTime);
        return new(currentPosition, currentRotation, currentFieldOfView);
    }

    /// <summary>The window may change its aspect ratio while a screen is open.</summary>
    void FitWindow()
    {
        float aspect = activeCamera != null ? activeCamera.Aspect : 0;
        if (aspect == seenAspect) return;
        seenAspect = aspect;
        if (!UseInteriorView) targetFieldOfView = ExteriorFov;
    }

    /// <summary>A narrow screen shows more above and below, never less at the sides: the car stays beside the panels.</summary>
    float ExteriorFov
    {
        get
        {
            const float UsualAspect = 16 / 9f;
            float aspect = activeCamera != null ? activeCamera.Aspect : UsualAspect;
            if (!(aspect is > 0 and < UsualAspect)) return exteriorDefaultFov;
            return 2 * MathF.Atan(MathF.Tan(exteriorDefaultFov / 2 * Maths.Radians) * UsualAspect / aspect) * Maths.Degrees;
        }
    }

    CameraState Rest() => activeCameraTransform is { } place ? new(place.Position, place.Rotation, currentFieldOfView)
        : new(currentPosition, currentRotation, currentFieldOfView);

    void LookAtCustomTarget(float deltaTime)
    {
        var at = customTargetTransform!;
        SmoothDampPosition(at.Position + at.Forward * customTargetViewDistance + Vector3.UnitY * customTargetViewHeight, deltaTime);
        currentRotation = Maths.LookRotation(at.Position - currentPosition);
    }

    /// <summary>Only the position is smoothed. The camera always looks exactly at the car, which therefore keeps its place in the picture.</summary>
    void Orbit(float deltaTime)
    {
        UpdateTransition(deltaTime);
        if (!isFocused) rotationY = Math.Clamp(rotationY, minVerticalAngle, maxVerticalAngle);
        distance = Math.Clamp(distance, GetCurrentMinDistance(), maxDistance);
        bool isBusy = isDragging || isTransitioning || orbitVelocity != Vector2.Zero;
        var sway = idle.UpdateIdleMotion(deltaTime, isBusy, Maths.InverseLerp(GetCurrentMinDistance(), maxDistance, distance));
        if (!isFocused) sway.Y = Math.Clamp(rotationY + sway.Y, minVerticalAngle, maxVerticalAngle) - rotationY;

        var car = target!;
        var aside = AsideAt(rotationX + sway.X, rotationY + sway.Y);
        float away = MathF.Max(distance + sway.Z, DistanceOutsideCar(aside));
        SmoothDampPosition(PivotOf(targetOffset) + Vector3.Transform(aside, car.Rotation) * away, deltaTime);
        currentRotation = Maths.LookRotation(PivotOf(targetOffset + lookAtOffset) - currentPosition, car.Up) * Aside();
    }

    static Vector3 AsideAt(float yaw, float pitch) => -Vector3.Transform(Vector3.UnitZ, Maths.Euler(pitch, yaw, 0));

    /// <summary>The least distance in this direction at which the camera is outside the car's body.</summary>
    float DistanceOutsideCar(Vector3 direction)
    {
        const float Clearance = 0.3f; // metres
        var car = References.CurrentVehicle.CarManager;
        if (car == null || car.carLightsManager == null || car.carLightsManager.model is not { } body) return 0;
        var room = Vector3.Max((body.Low - new Vector3(Clearance) - targetOffset) / direction, (body.High + new Vector3(Clearance) - targetOffset) / direction);
        return MathF.Min(room.X, MathF.Min(room.Y, room.Z));
    }

    Quaternion Aside()
    {
        float width = MathF.Tan(currentFieldOfView / 2 * Maths.Radians) * (activeCamera != null ? activeCamera.Aspect : 1);
        return Maths.Euler(0, -MathF.Atan((viewportX * 2 - 1) * width) * Maths.Degrees, 0);
    }

    Vector3 PivotOf(Vector3 offset) => target!.TransformPoint(offset) + new Vector3(0, targetOffsetDeltaY, 0);

    void SmoothDampPosition(Vector3 wanted, float deltaTime)
    {
        if (deltaTime > 0 && smoothSpeed > 0)
        {
            currentPosition = Maths.SmoothDamp(currentPosition, wanted, ref positionVelocity, smoothSpeed, float.PositiveInfinity, deltaTime);
            return;
        }
        (currentPosition, positionVelocity) = (wanted, Vector3.Zero);
    }
}
