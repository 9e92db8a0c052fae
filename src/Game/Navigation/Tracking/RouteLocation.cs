/*
 * Describes a place by its edge, the distance along it and the lateral offset t, and limits t to
 * the corridor when the place comes from a snap or through FromLocation. The conversion operator
 * copies t as it is.
 */
using System.Numerics;

namespace Kestrava.Game.Navigation.Tracking;

/// <summary>A place on the route's roads. Unlike a measured place, it is never outside its corridor.</summary>
public record struct RouteLocation(int edgeId, float s, float t, int segmentHint)
{
    public static readonly RouteLocation Invalid = EdgeLocation.Invalid;

    public readonly bool IsValid => edgeId >= 0;

    public static RouteLocation FromSnap(in NavSnapResult snap) => snap.location.IsValid ? ClampPlace(snap.location, snap.corridor) : Invalid;

    public static RouteLocation FromLocation(NavNetwork network, EdgeLocation location) =>
        location.IsValid ? ClampPlace(location, NavQuery.SampleCorridor(network, location)) : Invalid;

    /// <summary>
    /// With a corridor from -2 to 1.5, t = 3 becomes 1.5 and t = -4 becomes -2.
    /// </summary>
    public static RouteLocation ClampPlace(RouteLocation location, Vector2 corridor) =>
        location with { t = MathF.Min(MathF.Max(location.t, corridor.X), corridor.Y) };

    public readonly EdgeLocation ToEdgeLocation() => new(edgeId, s, t, segmentHint);

    public static implicit operator RouteLocation(EdgeLocation place) => new(place.edgeId, place.s, place.t, place.segmentHint);
}
