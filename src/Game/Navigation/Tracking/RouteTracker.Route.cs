/*
 * Turns measured places into answers about the route: whether a place lies in the corridor, which
 * step it belongs to and how many metres along it is. PublishFrame uses these to fill the frame
 * that callers read after an update, and keeps the last progress so that it can publish the
 * difference. Two recovery calls work as a pair: one searches the retained route, the other writes
 * the hit into the tracker. The last two recovery methods drop the place or the intersection
 * instead.
 */
using System.Numerics;

namespace Kestrava.Game.Navigation.Tracking;

// places on the route, and the result that each frame publishes
public partial struct RouteTracker
{
    // ---- questions about one measured place

    public static bool IsInsideCorridor(in NavSnapResult projection, float margin) =>
        projection.location.t >= projection.corridor.X - margin && projection.location.t <= projection.corridor.Y + margin;

    /// <summary>True if the car is beyond an end of the edge, not beside it.</summary>
    public static bool IsEndpointClampSnap(NavNetwork network, in NavSnapResult snap)
    {
        // An end counts from 0.5 m away: on an 80 m edge a clamped place at s = 79.6 is an
        // endpoint clamp, one at s = 40 is not.
        var place = snap.location;
        return snap.wasClamped && place.IsValid && place.edgeId < network.edges.Length
            && (place.s <= EndpointClampArclengthEpsilon || place.s >= network.edges[place.edgeId].length - EndpointClampArclengthEpsilon);
    }

    /// <summary>
    /// Sideways offset drops out: with tangent (0, 0, 1) and an offset of (3, 0, -2) the result is
    /// 2.
    /// </summary>
    public static float LongitudinalOverhang(in NavSnapResult start, Vector3 worldPosition) =>
        MathF.Abs(Vector3.Dot(worldPosition - start.worldPosition, start.tangent));

    public static string ClampKindLabel(NavNetwork network, in NavSnapResult snap) =>
        !snap.wasClamped ? "none" : IsEndpointClampSnap(network, snap) ? "endpoint" : "knot";

    // ---- the route

    public static float RouteMetres(NavRoute route, int stepIndex, float s) => route.steps[stepIndex].cumulativeDistance + s - route.steps[stepIndex].enterS;

    public static bool IsEdgeOnRoute(NavRoute route, int edgeId) => TryGetRouteStepIndex(route, edgeId, out _);

    /// <summary>
    /// The first match wins, so an edge that the route uses twice gives its earlier step. On
    /// failure, also for an empty route, stepIndex is -1.
    /// </summary>
    public static bool TryGetRouteStepIndex(NavRoute route, int edgeId, out int stepIndex)
    {
        for (stepIndex = 0; stepIndex < route.stepCount; stepIndex++)
            if (route.steps[stepIndex].edgeId == edgeId) return true;
        stepIndex = -1;
        return false;
    }

    /// <summary>
    /// Without a valid place the last progress is repeated, so the published difference becomes 0
    /// and not a jump back to the start.
    /// </summary>
    public readonly float ComputeSignedRouteProgress(NavRoute route)
    {
        if (!location.IsValid || route.stepCount == 0) return _lastSignedRouteProgress;
        int index = Math.Clamp(routeStepIndex, 0, route.stepCount - 1);
        ref readonly var step = ref route.steps[index];
        // If place and step name different edges, s can't be measured in this step, so the step's
        // beginning stands in.
        return location.edgeId == step.edgeId ? RouteMetres(route, index, location.s) : step.cumulativeDistance;
    }

    // ---- the result of a frame

    void PublishFrame(NavNetwork network, NavRoute route, LocalizationKind kind, in NavSnapResult snap, float corridorExitMargin)
    {
        // The frame gets a difference, not a total: 120 m followed by 118.5 m publishes -1.5.
        // Place and step must be up to date before this call.
        float progress = ComputeSignedRouteProgress(route);
        frame.signedRouteProgress = progress - _lastSignedRouteProgress;
        _lastSignedRouteProgress = progress;
        if (snap.isReliable)
        {
            var probe = RouteProbe.FromSnap(network, snap, corridorExitMargin);
            (frame.tRaw, frame.laterallyInsideCorridor, frame.wasClamped, frame.isEndpointClamp) =
                (probe.tRaw, probe.laterallyInside, probe.wasClamped, probe.isEndpointClamp);
            (frame.longitudinalOverhang, frame.horizontalDistance) = (snap.longitudinalOverhang, snap.horizontalDistance);
        }
        (frame.location, frame.kind, frame.routeStepIndex, frame.plannedManeuverIndex) = (location, kind, routeStepIndex, plannedManeuverIndex);
        SnapshotFrameLeftover();
    }

    public void SnapshotFrameLeftover() => frame.occupiedConnectorIndex = occupiedConnectorIndex;

    public void RememberPublishedRoad(NavNetwork network, EdgeLocation place)
    {
        // Any other place leaves the memory alone, so the last open road is still known while the
        // car crosses an intersection.
        if (!Has(network, place, NavEdgeFlags.Road)) return;
        (_lastPublishedRoadEdgeId, _hasLastPublishedRoad) = (place.edgeId, true);
        _lastPublishedRoadS = Math.Clamp(place.s, 0, network.edges[place.edgeId].length);
    }

    // ---- back onto the existing route

    public bool TryProjectOntoRetainedRoute(NavNetwork network, NavRoute? route, Vector3 worldPosition, float maximumHeightDifference,
        float completionTolerance, float offRouteEvidenceMeters, out int stepIndex, out NavSnapResult projection)
    {
        (stepIndex, projection) = (-1, default);
        if (route is not { stepCount: > 0 }) return false;
        // Sizing may replant the window's centre, so even a search that fails can change the
        // tracker.
        var window = SizeMetricWindow(route, network, worldPosition, offRouteEvidenceMeters);
        return TryScanMetricWindow(network, route, worldPosition, maximumHeightDifference, completionTolerance, window, out stepIndex, out projection);
    }

    public bool TryApplyRetainedRouteProjection(NavNetwork network, int stepIndex, in NavSnapResult projection, Vector3 worldPosition, float corridorExitMargin)
    {
        // A refused projection changes nothing. The step is not compared with a route here, so it
        // must come from the route still in use.
        if (stepIndex < 0 || !projection.location.IsValid) return false;
        (routeStepIndex, location) = (stepIndex, RouteLocation.FromSnap(projection));
        RememberPublishedRoad(network, projection.location);
        // Reads routeStepIndex and location, so both must be set first.
        PlantWindowCentreFromPlace();
        (lastWorldPosition, isApproachingRoute) = (worldPosition, false);
        (associationState, suspectTravelDistance) = (RouteAssociationState.OnRoute, 0);
        hasGuidanceProjection = IsInsideCorridor(projection, corridorExitMargin);
        // A latch belongs to one intersection, so a place with another intersectionId ends it.
        if (IntersectionOf(network, location) != intersectionId) EndLatch();
        return true;
    }

    /// <summary>
    /// routeStepIndex and the window's centre stay as they are, so the next search still begins
    /// near the last known step.
    /// </summary>
    public void InvalidateRouteLocationForOrdinaryRecovery(Vector3 worldPosition)
    {
        hasGuidanceProjection = isApproachingRoute = false;
        (lastWorldPosition, location) = (worldPosition, RouteLocation.Invalid);
        MarkOffRoute();
    }

    public void ClearIntersectionForOrdinaryRecovery()
    {
        ClearIntersection();
        if (!IsReleasedBlocked) ClearPmeEpisode();
        MarkOffRoute();
    }

    // ---- helpers

    public static int LowestSetBit(uint mask) => mask == 0 ? 0 : BitOperations.TrailingZeroCount(mask);

    static bool Has(NavNetwork network, EdgeLocation place, NavEdgeFlags flag) =>
        place.IsValid && place.edgeId < network.edges.Length && (network.edges[place.edgeId].flags & flag) != 0;

    static int IntersectionOf(NavNetwork network, RouteLocation place) => place.IsValid ? network.edges[place.edgeId].intersectionId : -1;

    internal static float HorizontalDistance(Vector3 a, Vector3 b) => new Vector2(a.X - b.X, a.Z - b.Z).Length();
}
