using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.World;

namespace Kestrava.Game.Cameras;

/// <summary>
/// Follows a car from behind. For the driver all movement is smoothed: the view looks ahead, swings out in bends, lags, leans, and widens with
/// speed. A passenger's view follows rigidly, along the direction of travel.
/// </summary>
public sealed partial class VehicleCameraMode : Component, ICameraMode, IWorldShiftListener
{
    // ---- position and angle, in metres and degrees
    public float distance = 6;              // behind the car
    public float height = 1.69f;            // above it
    public float lookHeight = 1.14f;        // of the point that it looks at
    public bool autoCalculateOffsets = true; // from the size of the car's body
    public float framePitch = 14;           // by which it looks down
    public float screenFill = 0.35f;        // share of half the picture that the car fills
    public float heightScale = 0.85f;
    public float lookAtHeightFraction = 1;

    // ---- how it follows: seconds, or rates per second
    public float forwardSmooth = 0.07f, lateralSmooth = 0.25f;
    public float directionChangeSpeed = 3;
    public float reverseTransitionSpeed = 7;
    public float maxLateralOffset = 0.4f, lateralOffsetSmooth = 0.15f;
    public float lookAheadTime = 0.09f;
    public float rotationSmooth = 8;
    public float remoteVelocitySmoothTime = 0.1f;

    // ---- how wide it sees
    public bool useSpeedFov = true;
    public float minFov = 55, maxFov = 75;
    public float sqrSpeedForMaxFov = 1600;  // (m/s)²

    // ---- how it leans
    public bool enableCornerLean = true;
    public float leanMaxRoll = 1.2f, leanFullSpeed = 12, leanSmooth = 0.15f; // degrees, m/s sideways, s

    const float FixedFov = 60;
    const float SharpTurn = -0.5f;          // cosine of 120 degrees
    const float TravelSpeedSquared = 25, TravelFlatSpeedSquared = 16; // below, a passenger's view keeps its direction
    const float ReverseSpeedSquared = 1;
    const float OverRoof = 0.3f;            // metres above the car's top to the point from which walls are searched
    const float RisePerMetre = 0.25f, MostRise = 1.2f; // metres that the camera rises for each metre that a wall brings it closer, and at most

    static readonly int walls = Layers.Mask("Default");

    Transform? vehicleTransform;
    UnifiedCameraSystem? host;
    CarManager? carManager;
    Rigidbody? vehicleRb;
    bool isDriver, tracking, offsetsApplied, hasSeededCameraState, reverseView;

    Vector3 currentCameraPosition, localVel, lastValidDirection = Vector3.UnitZ, previousMoveDir;
    Quaternion currentCameraRotation = Quaternion.Identity, smoothedCarFrame = Quaternion.Identity;
    float currentFov = FixedFov, currentTravelYaw, currentLateralOffset, lateralOffsetVel, currentLeanRoll, leanRollVel;
    float resetDistance;                    // what a double tap returns to
    OpenWay openWay = new() { Room = 0.3f, Closest = 1, Comes = 18, Returns = 3 };

    Vector3 lastRemotePosition, smoothRemoteVelocity;
    bool hasInitializedRemoteVelocity;

    public CameraUpdatePhase UpdatePhase => isDriver ? CameraUpdatePhase.FixedUpdate : CameraUpdatePhase.LateUpdate;

    protected override void Created() => resetDistance = distance = Math.Clamp(distance, minDistance, maxDistance);
    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);
    protected override void Destroyed() => BindCarManager(null);

    // ---- binding

    /// <summary>Binds the view to a car and places it behind, or in front with a first yaw of 180.</summary>
    public void SetVehicleTransform(Transform target, bool isDriver, UnifiedCameraSystem host, CarManager? car, float initialOrbitYaw = 0)
    {
        (vehicleTransform, this.isDriver, this.host) = (target, isDriver, host);
        vehicleRb = target.Object.FindInParents<Rigidbody>();
        BindCarManager(car);

        reverseView = IsReversing(Vector3.Zero);
        currentTravelYaw = reverseView ? -180 : 0;
        offsetsApplied = false;
        if (autoCalculateOffsets) CalculateOffsetsFromBounds();
        ResetOrbitTo(initialOrbitYaw);
        currentLateralOffset = lateralOffsetVel = 0;
        hasInitializedRemoteVelocity = false;

        var direction = FlatHeading(target);
        if (isDriver) direction = Vector3.Transform(direction, Maths.Euler(0, currentTravelYaw, 0));
        lastValidDirection = previousMoveDir = direction;
        smoothedCarFrame = Maths.LookRotation(direction);

        var offset = Vector3.Transform(new Vector3(0, height, -distance), Maths.Euler(0, initialOrbitYaw, 0));
        currentCameraPosition = target.Position + Vector3.Transform(offset, smoothedCarFrame);
        currentCameraRotation = Maths.LookRotation(target.Position + new Vector3(0, lookHeight, 0) - currentCameraPosition);
        hasSeededCameraState = true;
        openWay.Forget();
        currentFov = useSpeedFov ? minFov : FixedFov;
        localVel = Vector3.Zero;
        ClearEffects();
    }

    /// <summary>Called when the car was moved to another place: the view starts behind it again instead of flying there.</summary>
    void StartAnew()
    {
        if (vehicleTransform is { IsThere: true } && host != null) SetVehicleTransform(vehicleTransform, isDriver, host, carManager);
    }

    static Vector3 FlatHeading(Transform car)
    {
        foreach (var axis in (ReadOnlySpan<Vector3>)[car.Forward, car.Right])
            if ((axis with { Y = 0 }).LengthSquared() >= 0.01f) return Vector3.Normalize(axis with { Y = 0 });
        return Vector3.UnitZ;
    }

    public void DisableTracking()
    {
        tracking = hasSeededCameraState = false;
        (vehicleTransform, vehicleRb) = (null, null);
        BindCarManager(null);
    }

    public void OnEnter()
    {
        tracking = true;
        if (host != null) host.cam.Subject = vehicleTransform;
        if (!hasSeededCameraState && host != null)
            (currentCameraPosition, currentCameraRotation, hasSeededCameraState) = (host.Transform.Position, host.Transform.Rotation, true);
        previousMoveDir = lastValidDirection;
        ClearEffects();
    }

    public void OnExit() // keeps listening to the car, because its crashes must also shake the next view
    {
        tracking = false;
        if (host != null) host.cam.Subject = null;
    }

    /// <summary>Distance and height from the size of the body, so that every car fills the same part of the picture.</summary>
    void CalculateOffsetsFromBounds()
    {
        if (vehicleRb == null || !TryMeasureBody(vehicleRb, out var size)) return;
        lookHeight = lookAtHeightFraction * size.Y;
        float pitch = framePitch * Maths.Radians, half = (useSpeedFov ? minFov / 2 : FixedFov / 2) * Maths.Radians;
        distance = MathF.Cos(pitch) * (size.Y * MathF.Cos(pitch) + size.Z * MathF.Sin(pitch)) * 0.5f / MathF.Tan(half * screenFill);
        resetDistance = distance = Math.Clamp(distance, minDistance, maxDistance);
        height = heightScale * (lookHeight + distance * MathF.Tan(pitch));
        offsetsApplied = true;
    }

    static bool TryMeasureBody(Rigidbody body, out Vector3 size)
    {
        size = default;
        foreach (var collider in body.Colliders)
            if (!collider.IsTrigger) size = Vector3.Max(size, collider.LocalSize);
        return size.Z > 0;
    }

    // ---- one step

    public CameraState GetDesiredState(float deltaTime)
    {
        if (!tracking || vehicleTransform is null || host == null)
            return host == null ? new(Vector3.Zero, Quaternion.Identity, currentFov) : new(host.Transform.Position, host.Transform.Rotation, currentFov);

        if (autoCalculateOffsets && !offsetsApplied) CalculateOffsetsFromBounds();
        var velocity = GetVehicleVelocity(deltaTime);
        distance = Math.Clamp(distance, minDistance, maxDistance);
        var car = vehicleTransform.Position;
        var pivot = isDriver ? car + velocity * lookAheadTime : car;

        TurnFrame(GetMoveDir(velocity, deltaTime), deltaTime);
        float swing = -SteeringFor(velocity) * maxLateralOffset;
        currentLateralOffset = Damp(currentLateralOffset, swing, ref lateralOffsetVel, isDriver ? lateralOffsetSmooth : 0, deltaTime);
        SmoothOrbit(deltaTime);

        var wanted = Vector3.Transform(new Vector3(currentLateralOffset, height, -distance), Maths.Euler(currentOrbitPitch, currentOrbitYaw, 0));
        var present = Vector3.Transform(currentCameraPosition - pivot, Quaternion.Conjugate(smoothedCarFrame));
        float along = isDriver ? forwardSmooth : 0, across = isDriver ? lateralSmooth : 0;
        present.Z = Damp(present.Z, wanted.Z, ref localVel.Z, along, deltaTime);
        present.X = Damp(present.X, wanted.X, ref localVel.X, across, deltaTime);
        present.Y = Damp(present.Y, wanted.Y, ref localVel.Y, across, deltaTime);
        currentCameraPosition = pivot + Vector3.Transform(present, smoothedCarFrame);

        var subject = pivot + new Vector3(0, lookHeight, 0);
        var place = StayInTheOpen(car + new Vector3(0, lookHeight, 0), deltaTime); // not from the pivot, which at speed is behind a wall before the car hits it
        var ahead = (place - currentCameraPosition) with { Y = 0 }; // close to the car, look further ahead, otherwise only the roof is visible
        var look = Maths.LookRotation(subject + ahead - place);
        currentCameraRotation = isDriver ? Maths.Slerp(currentCameraRotation, look, rotationSmooth * deltaTime) : look;
        UpdateCornerLean(velocity, deltaTime);
        UpdateNitroFovBoost(deltaTime);
        WidenWithSpeed(velocity, deltaTime);
        // the lean is only added to the result: stored in the rotation, it would add up with every step
        var lean = isDriver && enableCornerLean ? Maths.Euler(0, 0, currentLeanRoll) : Quaternion.Identity;
        return new(place, currentCameraRotation * lean, currentFov);
    }

    /// <summary>Moves the camera closer if a wall is in the way, and higher, so that the roof does not fill the picture.</summary>
    Vector3 StayInTheOpen(Vector3 subject, float deltaTime)
    {
        subject.Y += OverRoof;
        var place = openWay.Shorten(subject, currentCameraPosition, walls, deltaTime);
        float missing = Vector3.Distance(place, currentCameraPosition);
        if (missing < 0.01f) return place;
        float rise = MathF.Min(missing * RisePerMetre, MostRise);
        bool isCovered = PhysicsWorld.SphereCast(place, openWay.Room / 2, Vector3.UnitY, rise, out var ceiling, walls);
        return place with { Y = place.Y + (isCovered ? ceiling.Distance : rise) };
    }

    /// <summary>A smoothing time of 0 follows at once.</summary>
    static float Damp(float current, float target, ref float velocity, float time, float deltaTime) =>
        deltaTime <= 0 ? current : Maths.SmoothDamp(current, target, ref velocity, time, float.PositiveInfinity, deltaTime);

    Vector3 GetVehicleVelocity(float deltaTime)
    {
        if (isDriver) return vehicleRb != null ? vehicleRb.Velocity : Vector3.Zero;
        var position = vehicleTransform!.Position;
        if (!hasInitializedRemoteVelocity)
            (lastRemotePosition, smoothRemoteVelocity, hasInitializedRemoteVelocity) = (position, Vector3.Zero, true);
        else if (deltaTime > 0)
        {
            var now = (position - lastRemotePosition) / deltaTime;
            smoothRemoteVelocity = Vector3.Lerp(smoothRemoteVelocity, now, Maths.Clamp01(deltaTime / remoteVelocitySmoothTime));
            lastRemotePosition = position;
        }
        return smoothRemoteVelocity;
    }

    bool IsReversing(Vector3 velocity)
    {
        if (carManager != null) return carManager.gear < 0;
        var flat = velocity with { Y = 0 };
        return flat.LengthSquared() > ReverseSpeedSquared && Vector3.Dot(flat, vehicleTransform!.Forward with { Y = 0 }) < 0;
    }

    Vector3 GetMoveDir(Vector3 velocity, float deltaTime) =>
        lastValidDirection = isDriver ? HeadingOfDriver(velocity, deltaTime) : DirectionOfTravel(velocity);

    /// <summary>Along the car; in reverse the view swings round and looks at it from the front.</summary>
    Vector3 HeadingOfDriver(Vector3 velocity, float deltaTime)
    {
        bool reversing = IsReversing(velocity);
        if (reversing != reverseView)
        {
            reverseView = reversing;
            StartSwingBack();
        }
        currentTravelYaw = Maths.LerpAngle(currentTravelYaw, reversing ? -180 : 0, reverseTransitionSpeed * deltaTime);
        var heading = vehicleTransform!.Forward with { Y = 0 };
        return heading.LengthSquared() < 0.01f ? lastValidDirection : Vector3.Transform(Vector3.Normalize(heading), Maths.Euler(0, currentTravelYaw, 0));
    }

    Vector3 DirectionOfTravel(Vector3 velocity)
    {
        var flat = velocity with { Y = 0 };
        if (velocity.LengthSquared() > TravelSpeedSquared && flat.LengthSquared() > TravelFlatSpeedSquared)
        {
            var direction = Vector3.Normalize(flat);
            return isOrbiting && Vector3.Dot(direction, lastValidDirection) < SharpTurn ? lastValidDirection : direction;
        }
        return lastValidDirection.LengthSquared() >= 0.01f ? lastValidDirection : FlatHeading(vehicleTransform!);
    }

    void TurnFrame(Vector3 direction, float deltaTime)
    {
        if (!isOrbiting && previousMoveDir != Vector3.Zero && Vector3.Dot(direction, previousMoveDir) < SharpTurn) StartSwingBack();
        previousMoveDir = direction;
        var frame = Maths.LookRotation(direction);
        smoothedCarFrame = isDriver ? Maths.Slerp(smoothedCarFrame, frame, directionChangeSpeed * deltaTime) : frame;
    }

    float SteeringFor(Vector3 velocity) =>
        isDriver ? InputManager.HorizontalInput : Math.Clamp(vehicleTransform!.InverseTransformDirection(velocity).X / 15, -1, 1);

    void UpdateCornerLean(Vector3 velocity, float deltaTime)
    {
        float target = 0;
        if (isDriver && enableCornerLean && vehicleRb != null)
            target = -Math.Clamp(vehicleTransform!.InverseTransformDirection(velocity).X / MathF.Max(leanFullSpeed, 0.001f), -1, 1) * leanMaxRoll;
        else if (MathF.Abs(currentLeanRoll) < 0.001f)
        {
            currentLeanRoll = 0;
            return;
        }
        currentLeanRoll = deltaTime <= 0 ? target : Damp(currentLeanRoll, target, ref leanRollVel, leanSmooth, deltaTime);
    }

    void WidenWithSpeed(Vector3 velocity, float deltaTime)
    {
        if (!useSpeedFov) return;
        float target = minFov + (maxFov - minFov) * Maths.Clamp01(velocity.LengthSquared() / sqrSpeedForMaxFov) + currentNitroFovBoost;
        currentFov = target + Maths.Clamp01(deltaTime) * (currentFov - target);
    }

    public void OnWorldShifted(Vector3 delta)
    {
        currentCameraPosition -= delta;
        lastRemotePosition -= delta;
    }
}
