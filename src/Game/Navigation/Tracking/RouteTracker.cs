/*
 * Follows a car along its route, one Update per frame, after Initialize has set the starting
 * place. Update sizes a search window, scans the route's steps in it, and accepts the hit unless
 * another road fits better or the car is merely beside a connector. It then publishes the frame
 * and chooses a branch: still approaching, following the route, holding a latch, turned back,
 * arrived, or collecting evidence that the car has left. The place, the window's centre, the latch
 * and lastWorldPosition are shared by all of this, so the order of the steps matters. The returned
 * status tells the caller to go on, to find a new route or to finish.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation.Tracking;

/// <summary>
/// An accepted place gives OnRoute. Frames without one give Suspect while the metres add up, and
/// OffRoute once the limit is reached; MarkOffRoute goes there directly.
/// </summary>
public enum RouteAssociationState { OnRoute, Suspect, OffRoute }

/// <summary>
/// Locates the car on its route in every frame, and reports when it has left it. On open road it compares roads; inside an intersection it latches
/// on to that and compares the paths through it. This is a mutable struct, which its owner must keep in a field: a copy would be updated separately.
/// </summary>
[StructLayout(LayoutKind.Auto)]
public partial struct RouteTracker
{
    /// <summary>
    /// Used at both ends of an edge to tell a clamp at its end from one in the middle.
    /// </summary>
    public const float EndpointClampArclengthEpsilon = 0.5f;   // metres
    public const float OffRouteEvidenceMeters = 30;            // driven without being found on the route
    public const float WorldAssociationHeadingGateDegrees = 60;
    /// <summary>
    /// Straight back is 180, so the car may be up to 30 degrees off that and still counts as
    /// reversing.
    /// </summary>
    public const float UnlatchedReverseHeadingDegrees = 150;

    const float LeastSpeedSquared = 0.25f;  // below half a metre a second the direction of travel means nothing
    /// <summary>
    /// Squared, so it means a length of 0.01. A shorter tangent gives no direction and is treated
    /// as missing.
    /// </summary>
    const float LeastTangentSquared = 1e-4f;
    const float NearestEnd = 10;            // metres; a car beside the road's end this close has arrived

    // ---- the place
    public int routeStepIndex;
    /// <summary>
    /// May be invalid while routeStepIndex still holds the last known step.
    /// </summary>
    public RouteLocation location;
    /// <summary>
    /// The position at the previous frame until late in Update. The window and the off-route metres
    /// are both measured from it, so it must not be overwritten earlier.
    /// </summary>
    public Vector3 lastWorldPosition;
    public bool isApproachingRoute;        // not on the route yet, but on the way to it
    public Vector3 approachWorldPosition;  // where it begins
    public float initialSnapDistance;      // metres to there when the route was installed
    public bool routeChanged;              // this frame rewrote the route
    /// <summary>
    /// Update clears it, and AcceptPlace sets it again only for a place inside the corridor.
    /// </summary>
    public bool hasGuidanceProjection;

    // ---- whether the car still follows the route
    public RouteAssociationState associationState;
    public float suspectTravelDistance;    // metres without being found on the route

    /// <summary>
    /// Starts empty in each Update that has a route. Without a route, Update returns early and the
    /// previous frame stays.
    /// </summary>
    public LocalizationFrame frame;

    /// <summary>
    /// Route metres at the last published frame, from which the next difference is taken.
    /// </summary>
    float _lastSignedRouteProgress;
    int _lastPublishedRoadEdgeId;          // the last open road that the car was found on
    float _lastPublishedRoadS;
    bool _hasLastPublishedRoad;

    public readonly bool IsLatched => intersectionId >= 0;

    /// <summary>
    /// Use this and not default: a default tracker has intersectionId 0, which IsLatched takes for
    /// a latch.
    /// </summary>
    public static RouteTracker CreateUnlatched()
    {
        var tracker = new RouteTracker { location = RouteLocation.Invalid, _windowCentreEdgeId = -1 };
        tracker.ClearIntersection();
        return tracker;
    }

    /// <summary>Begins to follow a route.</summary>
    public void Initialize(NavNetwork network, NavRoute route, in NavSnapResult start, Vector3 worldPosition, float corridorExitMargin, bool clearPmeEpisode)
    {
        TryGetRouteStepIndex(route, start.location.edgeId, out int step);
        // A start edge that is not on the route gives -1, and tracking then begins at step 0.
        routeStepIndex = Math.Max(step, 0);
        location = RouteLocation.FromSnap(start);
        PlantWindowCentreFromPlace();
        (_hasLastPublishedRoad, _lastPublishedRoadEdgeId, _lastPublishedRoadS) = (false, -1, 0);
        // The old road is forgotten just before, so a reversal is never judged against a road from
        // before this route.
        RememberPublishedRoad(network, start.location);
        lastWorldPosition = worldPosition;

        // Inside the corridor of a road band edge the car is on the route however far it lies
        // beyond the measured place. On other edges that overhang may not exceed the margin: with
        // a margin of 0.5 an overhang of 2 m makes it an approach.
        bool isInside = IsInsideCorridor(start, corridorExitMargin);
        bool isOnRoute = isInside && IsOnRoadBand(network, start.location)
            || start.location.t >= start.corridor.X - corridorExitMargin && start.location.t <= start.corridor.Y + corridorExitMargin
                && LongitudinalOverhang(start, worldPosition) <= corridorExitMargin;
        (isApproachingRoute, hasGuidanceProjection) = (!isOnRoute, isOnRoute);
        (associationState, suspectTravelDistance) = (RouteAssociationState.OnRoute, 0);
        (approachWorldPosition, initialSnapDistance) = (start.worldPosition, Vector3.Distance(worldPosition, start.worldPosition));

        ClearIntersection();
        // An episode outlives a new route unless the caller asks otherwise or it is in one of
        // these two states, which go with the latch just cleared.
        if (clearPmeEpisode || episodeState is PmeEpisodeState.Latched or PmeEpisodeState.PmeActive) ClearPmeEpisode();
        (_lastLatchPresenceWorldPosition, _unconfirmedLatchTravelDistance) = (worldPosition, 0);
        (_pendingEgressCommit, _pendingEgressLocation) = (false, RouteLocation.Invalid);
        (_lastSignedRouteProgress, routeChanged, frame) = (0, false, default);
        // Fills the frame already now, so that it can be read before the first Update.
        if (start.location.IsValid)
        {
            (frame.location, frame.tRaw) = (location, start.location.t);
            (frame.routeStepIndex, frame.laterallyInsideCorridor) = (routeStepIndex, start.laterallyInsideCorridor);
        }
        // A car that starts inside an intersection gets its latch here. One that is still
        // approaching doesn't.
        if (isOnRoute && isInside) TryReconstructIntersectionLatch(network, route);
        SnapshotFrameLeftover();
    }

    static bool IsOnRoadBand(NavNetwork network, EdgeLocation place) =>
        place.IsValid && place.edgeId < network.edges.Length && NavQuery.IsPhysicalRoadBandEdge(network.edges[place.edgeId]);

    // ---- one frame

    public NavStatus Update(NavNetwork network, NavRoute? route, Vector3 worldPosition, Vector3 velocity, float maximumHeightDifference,
        float completionTolerance, float corridorExitMargin, float offRouteEvidenceMeters)
    {
        // Nothing has been changed yet, so a missing or empty route leaves place and evidence as
        // they were.
        if (route is not { stepCount: > 0 }) return NavStatus.Repath(RepathReason.MissingRoute);
        frame = default;
        routeChanged = hasGuidanceProjection = _pendingEgressCommit = false;
        int previousStep = routeStepIndex;

        // Comes before any change of place or lastWorldPosition, as it needs the old values of
        // both.
        var window = SizeMetricWindow(route, network, worldPosition, offRouteEvidenceMeters);
        bool isFound = TryScanMetricWindow(network, route, worldPosition, maximumHeightDifference, completionTolerance, window, out int step, out var best);
        bool isInside = isFound && IsInsideCorridor(best, corridorExitMargin), hasRival = false;
        NavSnapResult rival = default;
        // Only a miss widens the window. A hit that loses to a rival road doesn't, though it still
        // counts as off-route travel below.
        if (!isFound) WidenNextWindow(window, offRouteEvidenceMeters);
        else if (!isApproachingRoute && !IsLatched)
            hasRival = WorldSnapBeatsRouteExplanation(network, route, worldPosition, velocity, best, maximumHeightDifference, out rival);
        // A hit on a connector from outside its corridor says little while no latch exists, so it
        // is not accepted as the car's place.
        bool isBesideConnector = isFound && !IsLatched && !isInside && Has(network, best.location, NavEdgeFlags.Internal);
        bool isExplained = isFound && !hasRival && !isBesideConnector;

        // Must precede PublishFrame, which reads the place and step set here. Without acceptance
        // the frame repeats the old place, and its kind tells the reader so.
        if (isExplained) AcceptPlace(network, route, step, best, window, isInside);
        if (IsLatched && (isExplained || isApproachingRoute)) RefreshLatchedLeftover(network, worldPosition, maximumHeightDifference, corridorExitMargin);
        PublishFrame(network, route, isExplained ? LocalizationKind.RouteStep : isApproachingRoute ? LocalizationKind.Approach : LocalizationKind.None,
            best, corridorExitMargin);

        // An approach ends only with an accepted place inside the corridor. Until then an
        // unlatched car collects no off-route metres, because it isn't expected on the route yet.
        if (isApproachingRoute && !(isExplained && isInside))
        {
            if (IsLatched)
                return UpdateLatchedApproach(network, route, worldPosition, velocity, best, isExplained, maximumHeightDifference, corridorExitMargin,
                    offRouteEvidenceMeters);
            lastWorldPosition = worldPosition;
            return NavStatus.Following;
        }
        isApproachingRoute = false;

        if (isExplained)
        {
            // The index is checked because a latch can exist without a usable ingress. The test
            // comes before FollowPlace, so that a car which has left the connectors is not
            // followed along them.
            if (IsLatched && ingressIndex >= 0 && ingressIndex < network.intersectionIngresses.Length
                && HasLeftConnectors(network, route, worldPosition, velocity, best, maximumHeightDifference, corridorExitMargin, out var left)) return left;
            return FollowPlace(network, route, worldPosition, velocity, previousStep, isInside,
                maximumHeightDifference, completionTolerance, corridorExitMargin);
        }
        if (IsLatched)
            return HoldLatch(network, route, worldPosition, velocity, best, maximumHeightDifference, completionTolerance, corridorExitMargin,
                offRouteEvidenceMeters);
        // Asked before the metres are counted, so a car that has turned round gets a new route at
        // once and not after the whole evidence distance.
        if (hasRival && IsUnlatchedOpposingBandReverse(network, best, rival, velocity, out _))
        {
            lastWorldPosition = worldPosition;
            MarkOffRoute();
            return NavStatus.Repath(RepathReason.ReverseReset);
        }
        // Past the end of the last road the car no longer matches the route, yet it has arrived.
        // This is tested first, or it would be counted as a deviation.
        return TryCompleteOffCorridorPastExit(network, route, worldPosition, maximumHeightDifference, completionTolerance, corridorExitMargin)
            ? new(RouteTrackerStatus.RouteCompleted)
            : AccumulateOffRouteEvidence(worldPosition, offRouteEvidenceMeters);
    }

    void AcceptPlace(NavNetwork network, NavRoute route, int step, in NavSnapResult best, in MetricWindow window, bool isInside)
    {
        (routeStepIndex, location) = (step, RouteLocation.FromSnap(best));
        RememberPublishedRoad(network, best.location);
        PlantWindowCentreFromPlace();
        // The window still holds the old centre here. If that was at 100 m and the car is now at
        // 97, the 3 m are stored and the next window looks at least that far back. Planting clears
        // the value, so this must come after it.
        float behind = window.center - RouteMetres(route, routeStepIndex, location.s);
        if (behind > 0) _reverseTravelObserved = MathF.Min(MetricWindowBaseRadius(network), behind);
        hasGuidanceProjection = isInside;
        (associationState, suspectTravelDistance) = (RouteAssociationState.OnRoute, 0);
    }

    /// <summary>The car's place on the route is known: checks whether it turns back, enters or leaves an intersection, or has arrived.</summary>
    NavStatus FollowPlace(NavNetwork network, NavRoute route, Vector3 worldPosition, Vector3 velocity, int previousStep, bool isInside,
        float maximumHeightDifference, float completionTolerance, float corridorExitMargin)
    {
        lastWorldPosition = worldPosition;
        // Both signs are needed: an earlier step alone may be a small correction, and a backward
        // velocity alone may not have changed the step. A standing car gives 0 and doesn't count.
        if (IsLatched && routeStepIndex < previousStep && Vector3.Dot(velocity, NavQuery.SampleTangent(network, location.ToEdgeLocation())) < 0)
            return ApplyReverseReset(network, route, worldPosition, maximumHeightDifference, corridorExitMargin);

        // Covers a car that is found on a connector without having been latched on the way in.
        if (!IsLatched && Has(network, location.ToEdgeLocation(), NavEdgeFlags.Internal)) TryReconstructIntersectionLatch(network, route);
        UpdateIntersectionLatch(network, route);
        // With an exit pending, the paths through the intersection no longer need comparing; the
        // commit below takes over.
        if (IsLatched && !_pendingEgressCommit)
        {
            bool isInsideLatched = IntersectionOf(network, location) == intersectionId;
            // Assigning the struct copies it, so the log can compare the state before and after.
            // The copy is made only when logs are on.
            var before = NavLog.LogsEnabled ? this : default;
            var intent = UpdateIntersectionIntent(network, worldPosition, maximumHeightDifference, corridorExitMargin, isInside && isInsideLatched);
            if (NavLog.LogsEnabled) before.LogIntent(network, this, velocity, maximumHeightDifference, corridorExitMargin);
            if (intent.NeedsRepath)
            {
                MarkOffRoute();
                return intent;
            }
            // PublishFrame ran before the intent was updated, so the occupied connector is copied
            // into the frame again.
            SnapshotFrameLeftover();
            if (isInsideLatched) CaptureLastLatchedEgressOcc(network, route, worldPosition, maximumHeightDifference, corridorExitMargin);
        }
        if (_pendingEgressCommit)
        {
            var left = ApplyPendingEgressCommit(network, route, worldPosition, maximumHeightDifference, corridorExitMargin);
            if (left.NeedsRepath)
            {
                MarkOffRoute();
                return left;
            }
        }
        // Read only now, after the steps above that may replace the place. The edge is compared
        // too, since s means nothing on another one. With exitS 60 and a tolerance of 2, arrival
        // begins at 58.
        ref readonly var last = ref route.steps[route.stepCount - 1];
        bool hasArrived = routeStepIndex == route.stepCount - 1 && location.edgeId == last.edgeId && location.s >= last.exitS - completionTolerance;
        return hasArrived ? new(RouteTrackerStatus.RouteCompleted) : NavStatus.Following;
    }

    /// <summary>Each metre without a match on the route makes it more likely that the car has left it.</summary>
    NavStatus AccumulateOffRouteEvidence(Vector3 worldPosition, float offRouteEvidenceMeters)
    {
        associationState = RouteAssociationState.Suspect;
        // Straight distance between frames, so a standing car adds nothing. With a limit of 30 and
        // half a metre per frame, the 60th frame in a row reports the deviation.
        suspectTravelDistance += Vector3.Distance(lastWorldPosition, worldPosition);
        lastWorldPosition = worldPosition;
        // The total is not reset on reaching the limit, so further frames ask for a new route
        // again until a place is accepted or the state is reset.
        if (suspectTravelDistance < offRouteEvidenceMeters) return NavStatus.Following;
        associationState = RouteAssociationState.OffRoute;
        return NavStatus.Repath(RepathReason.Deviation);
    }

    /// <summary>
    /// Clears the metres as well, so counting starts afresh if the car is still not found in the
    /// next frame.
    /// </summary>
    public void MarkOffRoute() => (associationState, suspectTravelDistance) = (RouteAssociationState.OffRoute, 0);

    // ---- turned back

    /// <summary>True if the car drives against the direction of the road on which it was found last.</summary>
    readonly bool IsUnlatchedOpposingBandReverse(NavNetwork network, in NavSnapResult routeExplanation, in NavSnapResult worldSnap, Vector3 velocity,
        out float headingDelta)
    {
        headingDelta = 0;
        if (!routeExplanation.location.IsValid || !worldSnap.location.IsValid
            || velocity.LengthSquared() <= LeastSpeedSquared || !_hasLastPublishedRoad) return false;
        // Measured against the remembered open road, not the current hit, which may lie on a
        // connector that bends.
        var tangent = NavQuery.SampleTangent(network, new(_lastPublishedRoadEdgeId, _lastPublishedRoadS, 0, 0));
        if (tangent.LengthSquared() <= LeastTangentSquared) return false;
        headingDelta = Maths.Angle(velocity, tangent);
        // A heading 170 degrees from the road is a reversal, while a turn of 90 into a side road
        // is left to the off-route metres.
        bool isReverse = headingDelta >= UnlatchedReverseHeadingDegrees;
        if (isReverse || associationState == RouteAssociationState.OnRoute) // not for every metre of a car that drives elsewhere
            NavLog.UnlatchedReverseCheck(_lastPublishedRoadEdgeId, headingDelta, isReverse, routeExplanation.location.edgeId);
        return isReverse;
    }

    /// <summary>If the car reverses inside an intersection, all maneuvers are possible again.</summary>
    NavStatus ApplyReverseReset(NavNetwork network, NavRoute route, Vector3 worldPosition, float maximumHeightDifference, float corridorExitMargin)
    {
        // Needs a valid ingressIndex, so call it only while latched. Paths that were ruled out on
        // the way in become candidates again, and the plan is looked up anew.
        survivorMask = FullMask(network.intersectionIngresses[ingressIndex]);
        plannedManeuverIndex = FindPlannedManeuver(network, route);
        TryOccupyLatchedLeftover(network, worldPosition, maximumHeightDifference, corridorExitMargin);
        MarkOffRoute();
        return NavStatus.Repath(RepathReason.ReverseReset);
    }

    // ---- arrived

    readonly bool TryCompleteOffCorridorPastExit(NavNetwork network, NavRoute route, Vector3 worldPosition, float maximumHeightDifference,
        float completionTolerance, float corridorExitMargin)
    {
        // Being near the end is not enough: the car must have been followed to the last step, or a
        // route that passes its own end early would finish too soon.
        if (routeStepIndex != route.stepCount - 1) return false;
        ref readonly var last = ref route.steps[routeStepIndex];
        if (!HasReachedRouteEnd(network, last, worldPosition, maximumHeightDifference, completionTolerance)) return false;
        var end = NavQuery.SampleFrame(network, new(last.edgeId, last.exitS, 0, 0));
        // The corridor may be lopsided, so the wider side counts. Limits of -2 and 5 with a margin
        // of 0.5 allow 10.5 m; limits of -1.5 and 1.5 would give 3.5, so the minimum of 10
        // applies.
        float halfWidth = MathF.Max(MathF.Abs(end.corridor.X), MathF.Abs(end.corridor.Y));
        return HorizontalDistance(worldPosition, end.worldPosition) <= MathF.Max(2 * halfWidth + corridorExitMargin, NearestEnd);
    }

    /// <summary>
    /// Tests whether the car has passed a plane across the road's end, with no limit to the side or
    /// beyond; the caller above adds one. With a tolerance of 2, a car 1.5 m short of the end
    /// passes.
    /// </summary>
    public static bool HasReachedRouteEnd(NavNetwork network, in NavRouteStep finalStep, Vector3 worldPosition, float maximumHeightDifference,
        float completionTolerance)
    {
        var end = NavQuery.SampleFrame(network, new(finalStep.edgeId, finalStep.exitS, 0, 0));
        var offset = worldPosition - end.worldPosition;
        // Height is measured along the surface's own up direction, so a road above or below the
        // end doesn't count as arrival, even on a slope.
        return Vector3.Dot(offset, end.tangent) >= -completionTolerance && MathF.Abs(Vector3.Dot(offset, end.surfaceUp)) <= maximumHeightDifference;
    }
}
