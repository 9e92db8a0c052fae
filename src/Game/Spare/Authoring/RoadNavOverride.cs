using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare.Authoring;

public enum RoadNavSplineDirection { Forward, Reverse }

/// <summary>The values of a range that override the road's own.</summary>
[Flags]
public enum RoadNavOverrideMask
{
    None = 0,
    Profile = 1,
    ForwardBand = 2,
    ReverseBand = 4,
    SurfaceOffset = 8,
    Speed = 16,
    Exclusion = 32,
    SplineDirection = 64,
}

/// <summary>Stretches of a road on which traffic differs from its profile.</summary>
public sealed class RoadNavOverride : Component
{
    public RoadNavOverrideRange[] ranges = [];
}

/// <param name="start">metres along the road, as <paramref name="end"/></param>
/// <param name="forwardSplineBand">the drivable limits along the spline; <paramref name="reverseSplineBand"/> against it</param>
public record struct RoadNavOverrideRange(float start, float end, RoadNavOverrideMask mask, RoadNavProfile? profile, Vector2 forwardSplineBand,
    Vector2 reverseSplineBand, float surfaceOffset, float speedMetersPerSecond, RoadNavSplineDirection splineDirection);
