/*
 * Splits one steer angle into a left and a right one in two stages. First the wheelbase and track
 * width are measured from the wheel positions in the vehicle's local space, then the last
 * CalculateFrontWheelSteerAngles overload does the trigonometry. Nothing is stored between calls.
 * Wherever the geometry is unusable, both wheels simply get the plain steer angle.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving.Wheels;

namespace Kestrava.Game.Driving.Steering;

/// <summary>
/// In a bend the inner wheel runs on a smaller circle and must turn further. Works out both angles from where the wheels stand. Degrees, positive to
/// the right; 100 per cent turns both about one point.
/// </summary>
public static class AckermannSteeringUtility
{
    const float LeastLength = 0.01f; // m

    /// <summary>Of the first steerable axle.</summary>
    public readonly record struct Geometry(int steerableAxleIndex, float wheelbase, float trackWidth, bool isValid)
    {
        /// <summary>
        /// The index of -1 matches no axle, and isValid is false, so the angle calculation leaves
        /// both wheels parallel.
        /// </summary>
        public static readonly Geometry None = new(-1, 0, 0, false);
    }

    public static Geometry BuildGeometry(Transform vehicle, IReadOnlyList<Axle> axles)
    {
        for (int i = 0; i < axles.Count; i++)
        {
            if (!axles[i].isSteerable) continue;
            // The search ends at the first steerable axle even if its geometry is unusable; later
            // ones are not tried.
            return TryGetGeometryForAxle(vehicle, axles, axles[i], i, out float wheelbase, out float trackWidth)
                ? new(i, wheelbase, trackWidth, true)
                : Geometry.None;
        }
        return Geometry.None;
    }

    /// <summary>The wheelbase is the distance to the furthest other axle.</summary>
    public static bool TryGetGeometryForAxle(
        Transform vehicle, IReadOnlyList<Axle> axles, Axle axle, int axleIndex, out float wheelbase, out float trackWidth)
    {
        wheelbase = trackWidth = 0;
        // Also guards the next line, which reads both wheels and needs them to be present.
        if (!TryGetAxleCenterLocalZ(vehicle, axle, out float own)) return false;
        trackWidth = MathF.Abs(Place(vehicle, axle.rightWheel).X - Place(vehicle, axle.leftWheel).X);
        if (trackWidth <= LeastLength) return false;
        // Axles with a missing wheel are skipped. If no other axle is left, the wheelbase stays 0
        // and the result is false, though trackWidth is already set.
        for (int i = 0; i < axles.Count; i++)
            if (i != axleIndex && TryGetAxleCenterLocalZ(vehicle, axles[i], out float other)) wheelbase = MathF.Max(wheelbase, MathF.Abs(own - other));
        return wheelbase > LeastLength;
    }

    /// <summary>False if a wheel is missing.</summary>
    public static bool TryGetAxleCenterLocalZ(Transform vehicle, Axle axle, out float localZ)
    {
        localZ = 0;
        if (axle.leftWheel == null || axle.rightWheel == null) return false;
        localZ = (Place(vehicle, axle.leftWheel).Z + Place(vehicle, axle.rightWheel).Z) / 2;
        return true;
    }

    static System.Numerics.Vector3 Place(Transform vehicle, Wheel wheel) => vehicle.InverseTransformPoint(wheel.Transform.Position);

    // ---- angles

    public static void CalculateFrontWheelSteerAngles(
        Transform vehicle, IReadOnlyList<Axle> axles, float steerAngle, float ackermannPercent, out float left, out float right) =>
        CalculateFrontWheelSteerAngles(BuildGeometry(vehicle, axles), steerAngle, ackermannPercent, out left, out right);

    /// <summary>
    /// Takes geometry that was built earlier, so a caller can measure once and reuse it for as long
    /// as the wheels keep their places on the vehicle.
    /// </summary>
    public static void CalculateFrontWheelSteerAngles(in Geometry geometry, float steerAngle, float ackermannPercent, out float left, out float right)
    {
        left = right = steerAngle;
        if (geometry.isValid && !Maths.Approximately(steerAngle, 0))
            CalculateFrontWheelSteerAngles(geometry.wheelbase, geometry.trackWidth, steerAngle, ackermannPercent, out left, out right);
    }

    /// <summary>
    /// For a given axle, whether or not it is marked steerable; measures its geometry anew on each
    /// call that has an angle to split.
    /// </summary>
    public static void CalculateSteerAnglesForAxle(
        Transform vehicle, IReadOnlyList<Axle> axles, Axle axle, int axleIndex, float steerAngle, float ackermannPercent, out float left, out float right)
    {
        left = right = steerAngle;
        if (!Maths.Approximately(steerAngle, 0) && TryGetGeometryForAxle(vehicle, axles, axle, axleIndex, out float wheelbase, out float trackWidth))
            CalculateFrontWheelSteerAngles(wheelbase, trackWidth, steerAngle, ackermannPercent, out left, out right);
    }

    public static void CalculateFrontWheelSteerAngles(
        float wheelbase, float trackWidth, float steerAngle, float ackermannPercent, out float left, out float right)
    {
        left = right = steerAngle;
        float share = Maths.Clamp01(ackermannPercent * 0.01f);
        if (trackWidth <= LeastLength || wheelbase <= LeastLength || share == 0) return;
        // Distance from the turning point to the middle of the axle, worked out without the sign.
        // An angle of 0 makes it infinite, and both results are then 0.
        float radius = wheelbase / MathF.Tan(MathF.Abs(steerAngle) * Maths.Radians);
        // With a wheelbase of 2.6 m, a track of 1.6 m and 30 degrees, the radius is 4.50 m and the
        // circles 3.70 m and 5.30 m. At 100 per cent that gives about 35.1 degrees inside and 26.1
        // outside. The lower limit keeps the inner circle positive when the turning point falls
        // between the wheels.
        float inner = AngleOn(MathF.Max(LeastLength, radius - trackWidth / 2)), outer = AngleOn(radius + trackWidth / 2);
        (left, right) = steerAngle >= 0 ? (outer, inner) : (inner, outer);

        // Blends from the plain angle to the exact one and restores the sign that the radius lost.
        // At 50 per cent the 35.1 degrees above become about 32.5.
        float AngleOn(float circle) =>
            float.Lerp(steerAngle, MathF.Atan(wheelbase / circle) * Maths.Degrees * (steerAngle < 0 ? -1 : 1), share);
    }
}
