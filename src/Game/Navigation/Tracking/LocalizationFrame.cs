namespace Kestrava.Game.Navigation.Tracking;

public enum LocalizationKind { None, RouteStep, Approach }

/// <summary>Where the tracker found the car in this frame, and how sure that is.</summary>
public record struct LocalizationFrame
{
    public RouteLocation location;
    public float tRaw;                   // also outside the corridor
    public bool laterallyInsideCorridor;
    public float horizontalDistance;     // metres from the car to the place
    public bool wasClamped, isEndpointClamp;
    public float longitudinalOverhang;   // metres before the start or beyond the end of the edge
    public LocalizationKind kind;
    public int routeStepIndex, occupiedConnectorIndex, plannedManeuverIndex;
    public float signedRouteProgress;    // metres since the frame before; negative when the car went back along the route

    public readonly bool HasAnswer => kind != LocalizationKind.None && location.edgeId >= 0;
    public readonly bool IsEndpointClamp => isEndpointClamp;
}

/// <summary>Where one measured place is relative to its corridor.</summary>
public readonly record struct RouteProbe(int edgeId, float s, int segmentHint, float tRaw, float distance, float pastBand, bool insideCorridor,
    bool laterallyInside, bool wasClamped, bool isEndpointClamp)
{
    public bool IsValid => edgeId >= 0;

    public static RouteProbe FromSnap(NavNetwork network, in NavSnapResult snap, float corridorExitMargin)
    {
        var place = snap.location;
        return new(place.edgeId, place.s, place.segmentHint, place.t, snap.distance, PastBand(snap), RouteTracker.IsInsideCorridor(snap, corridorExitMargin),
            snap.laterallyInsideCorridor, snap.wasClamped, RouteTracker.IsEndpointClampSnap(network, snap));
    }

    /// <summary>Metres beside the corridor.</summary>
    public static float PastBand(in NavSnapResult snap) =>
        MathF.Max(0, MathF.Max(snap.corridor.X - snap.location.t, snap.location.t - snap.corridor.Y));

    public EdgeLocation ToEdgeLocation() => new(edgeId, s, tRaw, segmentHint);
}
