/*
 * Moves a camera behind a car, within a frame that follows the direction of travel.
 * SetVehicleTransform must come first: it places the camera at once and starts the tracking. For
 * the driver PhysicsStep then runs ManualUpdate; for others it has to be called from elsewhere,
 * and the place and view follow without damping. Each update goes from velocity to direction to a
 * place in the car's frame, and then to the pose and field of view, with the smoothing state kept
 * in fields.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Spare;

/// <summary>A separate camera that follows a car: closer in turns, wider with speed, without shakes.</summary>
[Obsolete("Use VehicleCameraMode with UnifiedCameraSystem instead. See UNIFIED_CAMERA_SETUP.md")]
public sealed class VehicleCameraFollow : Component, IWorldShiftListener
{
    /// <summary>
    /// The limits are squares of 5 and 4 m/s, which saves taking roots.
    /// </summary>
    const float TravelSpeedSquared = 25, TravelFlatSpeedSquared = 16; // (m/s)²; at lower speeds the last direction is kept

    public float distance = 6, height = 2.4f, lookHeight = 1;          // metres
    public float forwardSmooth = 0.1f, lateralSmooth = 0.25f, lateralOffsetSmooth = 0.15f, remoteVelocitySmoothTime = 0.1f; // seconds
    public float directionChangeSpeed = 3, rotationSmooth = 8;         // per second
    public float arcTightness = 0.5f;                                  // 0 a wide arc, 1 the tightest
    public float maxLateralOffset = 0.4f, lookAheadTime = 0.1f;
    public bool useSpeedFov = true;
    public float minFov = 55, maxFov = 75, speedForMaxFov = 40;        // degrees, metres a second

    [Needed] public Camera cam = null!;

    Transform? vehicleTransform;
    Rigidbody? vehicleRb;
    /// <summary>
    /// localVel holds the damping speeds along the axes of the car's frame, not of the world.
    /// </summary>
    Vector3 localVel, lastValidDirection = Vector3.UnitZ, lastRemotePosition, smoothRemoteVelocity;
    float currentLateralOffset, lateralOffsetVel;
    Quaternion smoothedCarFrame = Quaternion.Identity;
    bool tracking, isDriver, hasInitializedRemoteVelocity;

    protected override void Created() => cam.IsEnabled = false;
    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    public void SetVehicleTransform(Transform target, bool isDriver)
    {
        (vehicleTransform, vehicleRb, this.isDriver, tracking) = (target, target.Object.FindInParents<Rigidbody>(), isDriver, true);
        (localVel, currentLateralOffset, lateralOffsetVel, hasInitializedRemoteVelocity) = (Vector3.Zero, 0, 0, false);
        // The heading gives the frame and the frame gives the place, so the camera starts where it
        // belongs instead of flying over from its last position.
        lastValidDirection = HeadingOf(target);
        smoothedCarFrame = Maths.LookRotation(lastValidDirection);
        var place = target.Position - lastValidDirection * distance + new Vector3(0, height, 0);
        Transform.SetPose(place, Maths.LookRotation(target.Position + new Vector3(0, lookHeight, 0) - place));
        cam.IsEnabled = true;
        References.SetCameraTransform(Transform);
    }

    static Vector3 HeadingOf(Transform car)
    {
        var ahead = car.Forward with { Y = 0 };
        // A car that points almost straight up has hardly any level forward part, so its right
        // side supplies the direction.
        return Vector3.Normalize(ahead.Length() < 0.1f ? car.Right with { Y = 0 } : ahead);
    }

    public void DisableTracking()
    {
        (tracking, vehicleTransform, vehicleRb) = (false, null, null);
        cam.IsEnabled = false;
    }

    protected override void PhysicsStep()
    {
        if (isDriver) ManualUpdate(Clock.FixedStep);
    }

    public void ManualUpdate(float deltaTime)
    {
        // The vehicle may have been destroyed since it was set, and a time of 0 would be a divisor
        // in VelocityOf.
        if (!tracking || vehicleTransform is not { IsThere: true } car || deltaTime <= 0) return;
        var velocity = VelocityOf(car, deltaTime);
        var direction = DirectionOf(car, velocity);
        var frame = Maths.LookRotation(direction);
        // For the driver the frame lags behind the travel direction, by 0.06 of the remaining turn
        // per step of 0.02 seconds.
        smoothedCarFrame = isDriver ? Maths.Slerp(smoothedCarFrame, frame, directionChangeSpeed * deltaTime) : frame;

        // Without the driver's input, sideways speed stands in for steering: 7.5 m/s counts as
        // 0.5, and 15 or more as 1.
        float steering = isDriver ? InputManager.HorizontalInput : Math.Clamp(car.InverseTransformDirection(velocity).X / 15, -1, 1);
        currentLateralOffset = Damp(currentLateralOffset, -steering * maxLateralOffset, ref lateralOffsetVel, lateralOffsetSmooth, deltaTime);
        // This is the cosine between the travel direction and the lagging frame. At 60 degrees it
        // is 0.5, and with a tightness of 0.5 the distance shrinks to 0.75 of 6 m, which is 4.5 m.
        // For passengers both directions agree and the distance stays full.
        float straight = MathF.Min(1, MathF.Abs(Vector3.Dot(direction, Vector3.Transform(Vector3.UnitZ, smoothedCarFrame))));
        var wanted = new Vector3(currentLateralOffset, height, -distance * float.Lerp(1, straight, arcTightness));

        var pivot = isDriver ? car.Position + velocity * lookAheadTime : car.Position;
        // The conjugate brings the camera's present offset into the car's frame, where depth, side
        // and height can be damped with separate times. The result is turned back below.
        var place = Vector3.Transform(Transform.Position - pivot, Quaternion.Conjugate(smoothedCarFrame));
        place.Z = Damp(place.Z, wanted.Z, ref localVel.Z, forwardSmooth, deltaTime);
        place.X = Damp(place.X, wanted.X, ref localVel.X, lateralSmooth, deltaTime);
        place.Y = Damp(place.Y, wanted.Y, ref localVel.Y, lateralSmooth, deltaTime);
        var position = pivot + Vector3.Transform(place, smoothedCarFrame);
        var look = Maths.LookRotation(pivot + new Vector3(0, lookHeight, 0) - position);
        Transform.SetPose(position, isDriver ? Maths.Slerp(Transform.Rotation, look, rotationSmooth * deltaTime) : look);
        if (!useSpeedFov) return;
        // With the default values, 20 m/s is half of the speed for the widest view and gives 65
        // degrees.
        float target = minFov + (maxFov - minFov) * Maths.Clamp01(velocity.Length() / speedForMaxFov);
        cam.FieldOfView = target + Maths.Clamp01(deltaTime) * (cam.FieldOfView - target);
    }

    /// <summary>Smooths a value for the driver; for passengers it follows at once.</summary>
    float Damp(float current, float target, ref float velocity, float time, float deltaTime) =>
        isDriver ? Maths.SmoothDamp(current, target, ref velocity, time, float.PositiveInfinity, deltaTime) : target;

    Vector3 VelocityOf(Transform car, float deltaTime)
    {
        if (isDriver) return vehicleRb != null ? vehicleRb.Velocity : Vector3.Zero;
        // Other cars' velocity comes from their change of position, blended in over time to even
        // out jumps. The first call has no earlier position and therefore yields zero.
        if (hasInitializedRemoteVelocity)
            smoothRemoteVelocity = Vector3.Lerp(
                smoothRemoteVelocity, (car.Position - lastRemotePosition) / deltaTime, Maths.Clamp01(deltaTime / remoteVelocitySmoothTime));
        else (smoothRemoteVelocity, hasInitializedRemoteVelocity) = (Vector3.Zero, true);
        lastRemotePosition = car.Position;
        return smoothRemoteVelocity;
    }

    Vector3 DirectionOf(Transform car, Vector3 velocity)
    {
        var flat = velocity with { Y = 0 };
        // Both limits must be passed, so a car that falls at 10 m/s but moves only 2 m/s along the
        // ground keeps its last direction.
        if (velocity.LengthSquared() > TravelSpeedSquared && flat.LengthSquared() > TravelFlatSpeedSquared) lastValidDirection = Vector3.Normalize(flat);
        else if (lastValidDirection.LengthSquared() < 0.01f) lastValidDirection = HeadingOf(car);
        return lastValidDirection;
    }

    public void OnWorldShifted(Vector3 delta)
    {
        if (!tracking) return;
        Transform.Position -= delta;
        // The stored position moves along too, or the next velocity would count the shift as
        // travel.
        lastRemotePosition -= delta;
    }
}
