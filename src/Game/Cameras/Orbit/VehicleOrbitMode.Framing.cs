/*
 * Moves the camera between framings of the car. ApplyStateConfig clears what an earlier view left
 * behind, looks for an unblocked side when outside, and hands the result to ApplyView. That stores
 * the live values as start and the wanted ones as end, which UpdateTransition blends step by step
 * and writes back through Show. The focus and workshop code calls ApplyView too, the focus code
 * reads end during a transition, and drags shift both start and end.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Cameras.Orbit;

// Screens ask for a framing, and the camera moves there smoothly.
public sealed partial class VehicleOrbitMode
{
    /// <summary>
    /// Show deconstructs this by position, so the order must match the tuple there; a swap of two
    /// floats would still compile.
    /// </summary>
    record struct Framing(float Yaw, float Pitch, float Distance, Vector3 TargetOffset, Vector3 LookAtOffset, float ViewportX);

    public bool enableRadialTransition = true;
    public float radialTransitionDuration = 0.35f; // seconds
    public List<CameraStateConfig> cameraStates = [];

    static readonly int obstacles = Layers.Mask("Default", "Prop", "Car");

    readonly IdleSway idle = new();
    Framing start, end;
    float transitionElapsed;
    bool isTransitioning;

    Vector3 defaultTargetOffset, defaultLookAtOffset;
    float defaultRotationX, defaultRotationY, defaultViewportX;

    bool useDistanceLimitsOverride;
    float distanceLimitsMinOverride;

    // ---- what screens ask for

    public void SetTarget(Transform? newTarget) => target = newTarget;
    public void SetTargetOffsetDeltaY(float deltaY) => targetOffsetDeltaY = deltaY;

    public CameraStateConfig? GetConfigForState(MenuState state)
    {
        foreach (var config in cameraStates)
            if (config.menuState == state) return config;
        return null;
    }

    /// <param name="isOutside">on the road, where a wall or a parked car may hide the configured side</param>
    public void ApplyStateConfig(CameraStateConfig? config, bool isOutside = false)
    {
        if (config is null) return;
        // Comes before ApplyView because it clears the distance override, so the configured
        // distance is clamped to minDistance and not to a closer limit left by a focus.
        ResetPresentationModes();
        ShowVehicle(isInterior: false);
        var (yaw, pitch) = isOutside ? FindOpenSide(config) : (config.rotationX, config.rotationY);
        ApplyView(config.targetOffset, config.lookAtOffset, config.overrideRotation ? yaw : null,
            config.overrideRotation ? pitch : null, config.distance >= 0 ? config.distance : null,
            config.viewportX);
    }

    /// <summary>The configured side, or the opposite one, or one of them from higher up: the first that is not blocked.</summary>
    (float yaw, float pitch) FindOpenSide(CameraStateConfig config)
    {
        const float OverCars = 30; // degrees
        // Negating the yaw mirrors the camera to the other flank at the same angle to the tail.
        // The Garage framing is tried as (146, 6), (-146, 6), (146, 30) and (-146, 30).
        ReadOnlySpan<(float yaw, float pitch)> sides =
            [(config.rotationX, config.rotationY), (-config.rotationX, config.rotationY), (config.rotationX, OverCars), (-config.rotationX, OverCars)];
        foreach (var side in sides)
            if (IsOpen(config, side.yaw, side.pitch)) return side;
        return sides[0];
    }

    bool IsOpen(CameraStateConfig config, float yaw, float pitch)
    {
        const float Room = 0.3f; // metres round the camera
        if (target is not { IsThere: true } car) return true;
        var aside = AsideAt(yaw, pitch);
        var way = Vector3.Transform(aside, car.Rotation);
        var place = PivotOf(config.targetOffset) + way * config.distance;
        // First the camera needs room at its place, then a clear way to the car. The sweep ends
        // short of the car by DistanceOutsideCar and its own radius, because the mask includes the
        // Car layer and a full sweep could hit the car being shown.
        return PhysicsWorld.OverlapSphere(place, Room, new Collider[1], obstacles) == 0
            && !PhysicsWorld.SphereCast(place, Room, -way, config.distance - DistanceOutsideCar(aside) - Room, out _, obstacles);
    }

    /// <summary>Returns to the default framing at once, but keeps the current distance.</summary>
    public void ResetToDefault()
    {
        ResetPresentationModes();
        ShowVehicle(isInterior: false);
        (targetOffset, lookAtOffset) = (defaultTargetOffset, defaultLookAtOffset);
        (rotationX, rotationY, viewportX) = (defaultRotationX, defaultRotationY, defaultViewportX);
    }

    /// <summary>Looks straight at a small object from close by; null returns to the car.</summary>
    public void SetCustomTarget(Transform? customTarget) => (useCustomTargetView, customTargetTransform) = (customTarget is not null, customTarget);

    public void SetDistanceLimitsOverride(float minValue) => (useDistanceLimitsOverride, distanceLimitsMinOverride) = (true, minValue);
    public void ClearDistanceLimitsOverride() => useDistanceLimitsOverride = false;
    public void CancelRadialTransition() => isTransitioning = false;

    // ---- transitions

    float GetCurrentMinDistance() => useDistanceLimitsOverride ? distanceLimitsMinOverride : minDistance;

    /// <summary>
    /// The first camera state becomes the default, so the order of cameraStates matters:
    /// OrbitFramings puts Main first, with yaw 142 and pitch 5. With an empty list the live values
    /// are taken.
    /// </summary>
    void StoreDefaultState()
    {
        (defaultTargetOffset, defaultLookAtOffset, defaultRotationX, defaultRotationY, defaultViewportX) = cameraStates is [var first, ..]
            ? (first.targetOffset, first.lookAtOffset, first.rotationX, first.rotationY, first.viewportX)
            : (targetOffset, lookAtOffset, rotationX, rotationY, viewportX);
    }

    void ResetPresentationModes()
    {
        LeaveInterior();
        orbitVelocity = Vector2.Zero;
        targetFieldOfView = ExteriorFov;
        gesture.EndPinch();
        SetCustomTarget(null);
        ClearDistanceLimitsOverride();
    }

    static void ShowVehicle(bool isInterior)
    {
        var vehicle = References.CurrentVehicle.VehicleManager;
        if (vehicle != null && vehicle.vehicleVisualChanger != null) vehicle.vehicleVisualChanger.ChangeVisual(isInterior);
    }

    /// <summary>Moves the camera to a framing; omitted values stay as they are.</summary>
    void ApplyView(Vector3 newTargetOffset, Vector3 newLookAtOffset, float? yaw = null, float? pitch = null, float? newDistance = null,
        float? newViewportX = null)
    {
        // Leftover spin would go through Turn, which also shifts end, and the camera would arrive
        // beside the framing asked for.
        orbitVelocity = Vector2.Zero;
        start = new(rotationX, rotationY, distance, targetOffset, lookAtOffset, viewportX);
        // A limit override has to be set before this call: 1.8 m for a wheel would become 3.4 with
        // the minimum from OrbitFramings, but stays 1.8 with an override of 1. Math.Clamp throws
        // if the minimum exceeds maxDistance.
        end = new(yaw ?? rotationX, pitch ?? rotationY,
            newDistance is { } wanted ? Math.Clamp(wanted, GetCurrentMinDistance(), maxDistance) : distance, newTargetOffset, newLookAtOffset,
            newViewportX ?? viewportX);
        transitionElapsed = 0;
        isTransitioning = enableRadialTransition && radialTransitionDuration > 0.0001f;
        if (!isTransitioning) Show(end);
    }

    void UpdateTransition(float deltaTime)
    {
        if (!isTransitioning || deltaTime <= 0) return;
        transitionElapsed += deltaTime;
        // The lower bound guards the division if the duration is set to 0 during a transition.
        // With 0.35 s, t is 0.5 after 0.175 s, and a late frame stops at 1.
        float t = Maths.Clamp01(transitionElapsed / MathF.Max(0.0001f, radialTransitionDuration)), eased = EaseInOut01(t);
        Show(new(Maths.LerpAngle(start.Yaw, end.Yaw, eased), Maths.LerpAngle(start.Pitch, end.Pitch, eased),
            float.Lerp(start.Distance, end.Distance, eased), Vector3.Lerp(start.TargetOffset, end.TargetOffset, eased),
            Vector3.Lerp(start.LookAtOffset, end.LookAtOffset, eased), float.Lerp(start.ViewportX, end.ViewportX, eased)));
        isTransitioning = t < 1;
    }

    void Show(in Framing framing) => (rotationX, rotationY, distance, targetOffset, lookAtOffset, viewportX) = framing;

    internal static float EaseInOut01(float t) => Maths.SmoothStep(t);
}
