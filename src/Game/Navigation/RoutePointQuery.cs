using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation;

/// <summary>Where a route should start or end. A point on the map has no height, and only something that moves has a heading.</summary>
/// <param name="headingYaw">degrees; 0 is north, 90 east</param>
public readonly record struct RoutePointQuery(float x, float z, float? y = null, float? headingYaw = null)
{
    const float LeastForwardSquared = 1e-4f;

    public static RoutePointQuery FromWorldPosition(Vector3 position) => new(position.X, position.Z, position.Y);

    public static RoutePointQuery FromWorldPose(Vector3 position, Vector3 forward) => new(position.X, position.Z, position.Y,
        forward.LengthSquared() > LeastForwardSquared ? MathF.Atan2(forward.X, forward.Z) * Maths.Degrees : null);

    /// <summary>Zero without a heading.</summary>
    public Vector3 Heading => headingYaw is { } yaw ? new(MathF.Sin(yaw * Maths.Radians), 0, MathF.Cos(yaw * Maths.Radians)) : default;
}
