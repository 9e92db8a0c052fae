/*
 * Decides when a latched tracker lets go of its intersection and what then happens to the route.
 * HasLeftConnectors, UpdateLatchedApproach and HoldLatch first look for a connector under the car;
 * without one, TryApplyLatchedLeaveOrContinuation looks for a road nearby and either reports a
 * deviation or moves the tracker further along the route. If that decides nothing and the car is
 * not on the route either, HoldWithoutConnector counts metres up to a limit. A planned exit runs
 * through ApplyPendingEgressCommit, which may rewrite the route. These paths share
 * lastWorldPosition and _latchedNoneHoldTravel and read the latch fields before EndLatch clears
 * them.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation.Tracking;

// How the tracker releases an intersection: the car leaves as planned, on another lane, by another road, or drives off the roads for a while.
public partial struct RouteTracker
{
    /// <summary>
    /// Set by UpdateIntersectionLatch when the location has left the intersection, and consumed by
    /// ApplyPendingEgressCommit.
    /// </summary>
    bool _pendingEgressCommit;
    /// <summary>
    /// Where the car was when the exit was noticed. A rewrite of the route places the tracker here
    /// again.
    /// </summary>
    RouteLocation _pendingEgressLocation;

    // the last refusal to release, and the last state of the connectors; both only for the log
    int _lastLatchedWorldLeaveEdge, _lastLatchedWorldLeaveBand;
    string? _lastLatchedWorldLeaveRefuse;
    LatchedEgressOccSnapshot _lastLatchedEgressOcc;
    /// <summary>
    /// Needed because a default snapshot is full of zeros, which would read as valid indexes.
    /// </summary>
    bool _hasLastLatchedEgressOcc;

    /// <summary>For the log: the state just before the car left. Connectors, maneuvers and edges by index, −1 for none.</summary>
    public readonly record struct LatchedEgressOccSnapshot(int leftover, int leftoverMan, int leftoverRoad, int plannedMan, int plannedIndex,
        bool insideLeftover, int foundWithoutPrefer, int locationEdge, int nextRouteEdge);

    /// <summary>
    /// Runs when a latch begins and when it ends, so the first refusal at an intersection is not
    /// taken for a repeat of one at the last.
    /// </summary>
    void ForgetLeaving()
    {
        (_lastLatchedWorldLeaveEdge, _lastLatchedWorldLeaveBand, _lastLatchedWorldLeaveRefuse) = (-1, 0, null);
        (_lastLatchedEgressOcc, _hasLastLatchedEgressOcc) = (default, false);
    }

    /// <summary>The last route step that is looked at while latched: the road after the intersection.</summary>
    public readonly int GetLatchedSpanLastStep(NavRoute route, NavNetwork network)
    {
        // Without steps the upper bound below would be −1, and Math.Clamp throws when the maximum
        // is less than the minimum.
        if (route.stepCount == 0) return 0;
        for (int i = Math.Clamp(routeEntryStep, 0, route.stepCount - 1); i < route.stepCount; i++)
        {
            ref readonly var edge = ref network.edges[route.steps[i].edgeId];
            // With steps 3 and 4 inside the intersection, the result is 5 if step 5 is a road and
            // 4 if it is not. A route that ends inside gives its last step.
            if (edge.intersectionId != intersectionId) return (edge.flags & NavEdgeFlags.Road) != 0 ? i : Math.Max(i - 1, 0);
        }
        return route.stepCount - 1;
    }

    // ---- latched, and found on the route or on its way there

    /// <summary>If there is no connector under the car, it may have left the intersection. True if the status is decided.</summary>
    bool HasLeftConnectors(NavNetwork network, NavRoute route, Vector3 worldPosition, Vector3 velocity, in NavSnapResult routeExplanation,
        float maximumHeightDifference, float corridorExitMargin, out NavStatus status)
    {
        // Needs a valid ingressIndex, which is not checked here. A true result does not imply a
        // deviation: the status is Following if the car was moved further along the route.
        status = default;
        bool isOnConnector = TryFindOccupiedConnector(network, network.intersectionIngresses[ingressIndex], worldPosition, maximumHeightDifference,
            corridorExitMargin, out _, out _, occupiedConnectorIndex);
        if (!isOnConnector && TryApplyLatchedLeaveOrContinuation(network, route, worldPosition, velocity, routeExplanation, maximumHeightDifference,
                corridorExitMargin, clearApproachOnContinuation: false, out status)) return true;
        if (!isOnConnector || IntersectionOf(network, location) != intersectionId)
            TryRestoreCompetingInternalLeftoverOnMiss(network, route, hasRouteProjection: true);
        // The car was found on the route, so metres without a connector do not count against it.
        _latchedNoneHoldTravel = 0;
        SnapshotFrameLeftover();
        return false;
    }

    public NavStatus UpdateLatchedApproach(NavNetwork network, NavRoute route, Vector3 worldPosition, Vector3 velocity, in NavSnapResult routeExplanation,
        bool hasRouteProjection, float maximumHeightDifference, float corridorExitMargin, float offRouteEvidenceMeters)
    {
        // Tries the connectors first, then another road or a later part of the route, and only
        // then the distance limit. A car that still projects onto the route skips the limit, and
        // its count goes back to 0.
        if (!HasIngress(network) || !TryOccupyLatchedLeftover(network, worldPosition, maximumHeightDifference, corridorExitMargin))
        {
            if (TryApplyLatchedLeaveOrContinuation(network, route, worldPosition, velocity, routeExplanation, maximumHeightDifference, corridorExitMargin,
                    clearApproachOnContinuation: true, out var left)) return left;
            if (!hasRouteProjection) return HoldWithoutConnector(worldPosition, offRouteEvidenceMeters);
            TryRestoreCompetingInternalLeftoverOnMiss(network, route, hasRouteProjection: true);
        }
        (_latchedNoneHoldTravel, lastWorldPosition) = (0, worldPosition);
        SnapshotFrameLeftover();
        return NavStatus.Following;
    }

    /// <summary>A frame in which the tracker is latched but the car was not found on the route.</summary>
    NavStatus HoldLatch(NavNetwork network, NavRoute route, Vector3 worldPosition, Vector3 velocity, in NavSnapResult routeExplanation,
        float maximumHeightDifference, float completionTolerance, float corridorExitMargin, float offRouteEvidenceMeters)
    {
        // With mask clears switched off this eliminates nothing and returns Following, so the
        // status can be ignored. It is called to keep the occupied connector up to date.
        if (HasIngress(network)) UpdateIntersectionIntent(network, worldPosition, maximumHeightDifference, corridorExitMargin, allowTrackedMaskClears: false);
        SnapshotFrameLeftover();
        // Comes before the tests for leaving, so that a car which has reached its goal beyond the
        // exit completes the route instead of being reported as a deviation.
        if (TryCompleteOffCorridorPastExit(network, route, worldPosition, maximumHeightDifference, completionTolerance, corridorExitMargin))
        {
            lastWorldPosition = worldPosition;
            return new(RouteTrackerStatus.RouteCompleted);
        }
        // Any connector of this ingress under the car is enough to keep the latch and restart the
        // count of metres.
        if (HasIngress(network) && TryFindOccupiedConnector(network, network.intersectionIngresses[ingressIndex], worldPosition, maximumHeightDifference,
                corridorExitMargin, out _, out _, occupiedConnectorIndex))
        {
            (_latchedNoneHoldTravel, lastWorldPosition) = (0, worldPosition);
            return NavStatus.Following;
        }
        return TryApplyLatchedLeaveOrContinuation(network, route, worldPosition, velocity, routeExplanation, maximumHeightDifference, corridorExitMargin,
            clearApproachOnContinuation: false, out var left) ? left : HoldWithoutConnector(worldPosition, offRouteEvidenceMeters);
    }

    NavStatus HoldWithoutConnector(Vector3 worldPosition, float offRouteEvidenceMeters)
    {
        // Adds the straight distance since the last frame, so lastWorldPosition may only be
        // overwritten afterwards. With a limit of 10 m and 4 m per frame, the sums 4 and 8 still
        // hold and 12 gives up. A car that stands still adds nothing and keeps its latch.
        _latchedNoneHoldTravel += Vector3.Distance(lastWorldPosition, worldPosition);
        lastWorldPosition = worldPosition;
        return _latchedNoneHoldTravel < offRouteEvidenceMeters ? NavStatus.Following : LeaveLatchedAsDeviation();
    }

    /// <summary>
    /// Gives up the route and the intersection together. EndLatch wipes the intersection fields, so
    /// a caller that needs them must read them first.
    /// </summary>
    public NavStatus LeaveLatchedAsDeviation()
    {
        isApproachingRoute = false;
        MarkOffRoute();
        EndLatch();
        return NavStatus.Repath(RepathReason.Deviation);
    }

    // ---- onto another road, or onto the route further on

    public bool TryApplyLatchedLeaveOrContinuation(NavNetwork network, NavRoute route, Vector3 worldPosition, Vector3 velocity,
        in NavSnapResult routeExplanation, float maximumHeightDifference, float corridorExitMargin, bool clearApproachOnContinuation, out NavStatus status)
    {
        status = default;
        // True means another road has been reached. If goesOn is set instead, the call has already
        // moved the tracker and ended the latch, and only the status remains to be set.
        if (TryLatchedWorldLeave(network, route, worldPosition, velocity, routeExplanation,
            maximumHeightDifference, corridorExitMargin, out _, out bool goesOn))
        {
            lastWorldPosition = worldPosition;
            status = LeaveLatchedAsDeviation();
            return true;
        }
        if (!goesOn) return false;
        // Back on the route, the approach is over. UpdateLatchedApproach asks for this; the other
        // callers leave the flag as it is.
        if (clearApproachOnContinuation) isApproachingRoute = false;
        lastWorldPosition = worldPosition;
        status = NavStatus.Following;
        return true;
    }

    /// <summary>
    /// True only for a road that is neither on the route nor part of the expected way through the
    /// intersection. This is more than a query: if the road lies on the route, it can move the
    /// tracker, which onRouteContinuation then reports.
    /// </summary>
    public bool TryLatchedWorldLeave(NavNetwork network, NavRoute route, Vector3 worldPosition, Vector3 velocity, in NavSnapResult routeExplanation,
        float maximumHeightDifference, float corridorExitMargin, out NavSnapResult worldSnap, out bool onRouteContinuation)
    {
        (worldSnap, onRouteContinuation) = (default, false);
        // Without the band of the entry road, that road could not be told from a foreign one.
        if (_latchedIngressBandId <= 0) return false;
        bool drives = velocity.LengthSquared() > LeastSpeedSquared;
        // A car at rest has no direction of its own. The tangent of the route stands in for it,
        // but only if that projection is reliable and the tangent is long enough.
        if (!drives && (!routeExplanation.isReliable || routeExplanation.tangent.LengthSquared() <= LeastTangentSquared)) return false;
        var heading = drives ? Maths.SafeNormalize(velocity) : routeExplanation.tangent;
        if (!NavQuery.TrySnapNearby(network, worldPosition, heading, MetricWindowBaseRadius(network), maximumHeightDifference,
                WorldAssociationHeadingGateDegrees, out worldSnap)) return false;
        // A snap clamped to the end of an edge may mean the car is beside or beyond that road. It
        // counts only for a plain road with the car within its width.
        if (IsEndpointClampSnap(network, worldSnap) && !IsMouthRoadEndpointClampLeaveSnap(network, worldSnap)) return false;

        var edge = network.edges[worldSnap.location.edgeId];
        int band = edge.directedRoadBandId;
        // The first test that applies names the refusal, and null releases the intersection. The
        // route is tested before the bands, so a continuation is tried whatever band the road has.
        // The last test returns without a log entry: if RivalGain were 1, a road 2.5 m away would
        // not beat a route 3 m away, since 2.5 + 1 >= 3.
        string? refusal = null;
        if (edge.intersectionId == intersectionId) refusal = "intersection";
        else if (IsEdgeOnRoute(route, worldSnap.location.edgeId))
        {
            onRouteContinuation = TryApplyLatchedOnRouteContinuation(network, route, worldSnap, routeExplanation, corridorExitMargin);
            refusal = onRouteContinuation ? "continuation" : "on-route";
        }
        else if (band < 1) refusal = "no-band";
        else if (band == _latchedIngressBandId) refusal = "ingress";
        else if (!IsPastExitStub(network) && IsLatchedEgressBand(network, band)) refusal = "egress";
        else if (routeExplanation.isReliable && worldSnap.distance + RivalGain >= routeExplanation.distance) return false;

        // A continuation is logged as accepted, yet the method returns false for it, because the
        // car has not left the route.
        MaybeLogLatchedWorldLeave(network, worldSnap, routeExplanation, refusal is null or "continuation", refusal ?? "-");
        return refusal is null;
    }

    /// <summary>Logs whether the intersection is released, and every new reason why not.</summary>
    void MaybeLogLatchedWorldLeave(NavNetwork network, in NavSnapResult worldSnap, in NavSnapResult routeExplanation, bool accepted, string refuse)
    {
        int edge = worldSnap.location.edgeId, band = network.edges[edge].directedRoadBandId;
        // Acceptances are logged each time. A refusal is dropped if the route is about as near as
        // the road, or if edge, band and reason equal the last ones logged; otherwise a waiting
        // car would fill the log.
        if (!accepted && (routeExplanation.isReliable && routeExplanation.distance <= worldSnap.distance + RivalGain
            || (edge, band, refuse) == (_lastLatchedWorldLeaveEdge, _lastLatchedWorldLeaveBand, _lastLatchedWorldLeaveRefuse))) return;
        (_lastLatchedWorldLeaveEdge, _lastLatchedWorldLeaveBand, _lastLatchedWorldLeaveRefuse) = (edge, band, refuse);
        NavLog.LatchedWorldLeave(network, accepted, worldSnap, routeExplanation, refuse, _latchedNoneHoldTravel);
    }

    /// <summary>
    /// The mask picks four flags and demands that Road alone is set among them. Flags outside the
    /// mask do not matter.
    /// </summary>
    public static bool IsMouthRoadEndpointClampLeaveSnap(NavNetwork network, in NavSnapResult worldSnap) =>
        worldSnap.laterallyInsideCorridor && (network.edges[worldSnap.location.edgeId].flags
            & (NavEdgeFlags.Road | NavEdgeFlags.Entry | NavEdgeFlags.Exit | NavEdgeFlags.Internal)) == NavEdgeFlags.Road;

    /// <summary>
    /// On an exit edge of 20 m this turns true at 10 m. From then on TryLatchedWorldLeave no longer
    /// refuses a road for being an exit of this intersection.
    /// </summary>
    public readonly bool IsPastExitStub(NavNetwork network) =>
        Has(network, location.ToEdgeLocation(), NavEdgeFlags.Exit) && location.s >= network.edges[location.edgeId].length / 2;

    /// <summary>True for a road by which the car can still leave.</summary>
    public readonly bool IsLatchedEgressBand(NavNetwork network, int worldBand)
    {
        if (!HasIngress(network) || worldBand <= 0) return false;
        var ingress = network.intersectionIngresses[ingressIndex];
        bool isOthers = false;
        for (int m = 0; m < ingress.maneuverCount; m++)
        {
            bool isPlanned = m == plannedManeuverIndex;
            // The planned maneuver is considered even if its bit has fallen; others need theirs. A
            // match on another maneuver does not end the loop, because the planned one may still
            // follow and settles the answer.
            if (!isPlanned && (survivorMask >> m & 1) == 0
                || !EndsOnBand(network, network.intersectionManeuvers[ingress.firstManeuver + m], worldBand)) continue;
            if (isPlanned) return true;
            isOthers = true;
        }
        // The exit of another surviving maneuver counts only while the occupied connector belongs
        // to the plan.
        return isOthers && LeftoverManeuverIsPlanned(network);
    }

    /// <summary>
    /// Looks through all connectors of the maneuver, since its lane paths can end on different
    /// edges. Only edges flagged as exits are compared.
    /// </summary>
    static bool EndsOnBand(NavNetwork network, in NavIntersectionManeuver maneuver, int band)
    {
        for (int c = maneuver.firstConnector; c < maneuver.firstConnector + maneuver.connectorCount; c++)
            foreach (int edge in EdgesOf(network, network.intersectionConnectors[c]))
                if ((network.edges[edge].flags & NavEdgeFlags.Exit) != 0 && network.edges[edge].directedRoadBandId == band) return true;
        return false;
    }

    /// <summary>
    /// All tests come before the first assignment, so a refusal leaves the tracker as it was. On
    /// success it is placed on the new step, the latch ends and the frame is published.
    /// </summary>
    public bool TryApplyLatchedOnRouteContinuation(NavNetwork network, NavRoute route, in NavSnapResult worldSnap, in NavSnapResult routeExplanation,
        float corridorExitMargin)
    {
        int edgeId = worldSnap.location.edgeId;
        ref readonly var edge = ref network.edges[edgeId];
        // A reliable projection onto another edge of the route wins unless this road is nearer by
        // more than RivalGain.
        if (routeExplanation.isReliable && routeExplanation.location.edgeId != edgeId
            && worldSnap.distance + RivalGain >= routeExplanation.distance) return false;
        // Bands below 1 are not compared, so two roads without a band are not taken for the same
        // road.
        if (edge.intersectionId == intersectionId || edge.directedRoadBandId > 0 && edge.directedRoadBandId == _latchedIngressBandId) return false;
        if (!TryGetRouteStepIndex(route, edgeId, out int step)) return false;
        // If the span ends at step 5, the road after the intersection, a snap on step 5 is refused
        // and one on step 6 accepted. Internal edges are exempt; those of this intersection were
        // already refused above.
        if (step <= GetLatchedSpanLastStep(route, network) && (edge.flags & NavEdgeFlags.Internal) == 0) return false;

        (routeStepIndex, location) = (step, RouteLocation.FromSnap(worldSnap));
        RememberPublishedRoad(network, worldSnap.location);
        PlantWindowCentreFromPlace();
        associationState = RouteAssociationState.OnRoute;
        hasGuidanceProjection = IsInsideCorridor(worldSnap, corridorExitMargin);
        // Must follow GetLatchedSpanLastStep, which needs intersectionId, and precede
        // PublishFrame, because ending the latch also clears the connector in the frame.
        EndLatch();
        PublishFrame(network, route, LocalizationKind.RouteStep, worldSnap, corridorExitMargin);
        return true;
    }

    // ---- out by a road of the intersection

    public NavStatus ApplyPendingEgressCommit(
        NavNetwork network, NavRoute route, Vector3 worldPosition, float maximumHeightDifference, float corridorExitMargin)
    {
        _pendingEgressCommit = false;
        bool isRewritten = CommitOccupiedConnectorAtEgress(network, route, _pendingEgressLocation, out string result);
        // A new route is requested only if both the connector and the plan are known and disagree.
        // If either is unknown, the car is taken to have followed the plan.
        bool isAsPlanned = isRewritten || occupiedConnectorIndex < 0 || plannedManeuverIndex < 0 || LeftoverManeuverIsPlanned(network);
        if (NavLog.LogsEnabled)
        {
            // Measured before EndLatch, which would clear the connector, the plan and the last
            // snapshot.
            MeasureEgressOcc(network, route, worldPosition, maximumHeightDifference, corridorExitMargin, out var now);
            NavLog.EgressCommitOcc(intersectionId, now, _hasLastLatchedEgressOcc ? _lastLatchedEgressOcc : null, _pendingEgressLocation.edgeId, result);
        }
        EndLatch();
        return isAsPlanned ? NavStatus.Following : NavStatus.Repath(RepathReason.TailEditFailed);
    }

    /// <summary>If the car took another lane path of the planned maneuver, the route is changed to that path.</summary>
    public bool CommitOccupiedConnectorAtEgress(NavNetwork network, NavRoute route, RouteLocation egressLocation, out string result)
    {
        result = "following";
        if (!IsConnector(network, occupiedConnectorIndex) || plannedManeuverIndex < 0 || !HasIngress(network)) return false;
        // Turns the local index into a network index: with firstManeuver 12 and planned maneuver
        // 1, maneuverId must be 13.
        int planned = network.intersectionIngresses[ingressIndex].firstManeuver + plannedManeuverIndex;
        var driven = network.intersectionConnectors[occupiedConnectorIndex];
        if (driven.maneuverId != planned)
        {
            result = "mismatch";
            return false;
        }
        if (!TryFindRouteConnector(network, route, network.intersectionManeuvers[planned], planned, out var routed, out int routeStart)) return false;
        // Equal length and a shared prefix of that length mean the same edges in the same order,
        // so there is nothing to rewrite.
        if (driven.edgeCount == routed.edgeCount && GetSharedConnectorPrefix(network, driven, routed) == driven.edgeCount)
        {
            result = "already-matching";
            return false;
        }
        // Skips the steps of the old path through the intersection, so that tailStart is the first
        // step to keep.
        int tailStart = routeStart;
        while (tailStart < route.stepCount && network.edges[route.steps[tailStart].edgeId].intersectionId == intersectionId) tailStart++;
        var edges = EdgesOf(network, driven);
        // The driven path must end at the node where the rest of the route begins, or the
        // rewritten route would have a gap. This is tested before the steps are touched.
        if (tailStart < route.stepCount && network.edges[edges[^1]].toNode != network.edges[route.steps[tailStart].edgeId].fromNode) return false;

        // With routeStart 4, tailStart 6, 10 steps and 3 driven edges, newTail is 7 and tail is 4.
        // Steps 6 to 9 move to 7 to 10, the driven edges fill 4 to 6, and the route has 11 steps.
        int tail = route.stepCount - tailStart, newTail = routeStart + edges.Length;
        route.EnsureCapacity(newTail + tail);
        // The tail moves before the new edges are written, as a longer path would overwrite its
        // first steps. Array.Copy copes with the overlap.
        Array.Copy(route.steps, tailStart, route.steps, newTail, tail);
        for (int i = 0; i < edges.Length; i++)
            route.steps[routeStart + i] = new(edges[i], 0, network.edges[edges[i]].length, 0, 0, 0, 0, 0);
        route.stepCount = newTail + tail;
        // Needs the final stepCount, and the steps just written hold only zeros apart from edge
        // and length.
        route.RebuildCumulative(network);

        // Old step numbers no longer fit after the move. The search finds the step of the egress
        // edge; if there is none, the index stays at newTail.
        routeStepIndex = newTail;
        for (int i = newTail; i < route.stepCount; i++)
        {
            if (route.steps[i].edgeId != egressLocation.edgeId) continue;
            routeStepIndex = i;
            break;
        }
        location = RouteLocation.FromLocation(network, egressLocation.ToEdgeLocation());
        RememberPublishedRoad(network, location.ToEdgeLocation());
        PlantWindowCentreFromPlace();
        NavLanePlanner.ApplyRouteConnectorAt(network, route, routeStart);
        (routeChanged, result) = (true, "rewrite");
        NavLog.ConnectorCommitted(intersectionId, occupiedConnectorIndex);
        return true;
    }

    /// <summary>
    /// Counts equal edges from the start up to the first difference: 7, 8, 9 and 7, 8, 5 give 2.
    /// </summary>
    public static int GetSharedConnectorPrefix(NavNetwork network, in NavIntersectionConnector a, in NavIntersectionConnector b) =>
        EdgesOf(network, a).CommonPrefixLength(EdgesOf(network, b));

    // ---- for the log

    void CaptureLastLatchedEgressOcc(NavNetwork network, NavRoute route, Vector3 worldPosition, float maximumHeightDifference, float margin)
    {
        // Measuring searches the connectors again, which is wasted work when nothing is logged.
        if (!NavLog.LogsEnabled) return;
        MeasureEgressOcc(network, route, worldPosition, maximumHeightDifference, margin, out var snapshot);
        // Only a change of connector, of being inside it or of the planned maneuver is logged. The
        // snapshot is stored in any case, so that the log entry at the exit can show the latest
        // state.
        bool isNews = !_hasLastLatchedEgressOcc || (snapshot.leftover, snapshot.insideLeftover, snapshot.plannedMan)
            != (_lastLatchedEgressOcc.leftover, _lastLatchedEgressOcc.insideLeftover, _lastLatchedEgressOcc.plannedMan);
        (_lastLatchedEgressOcc, _hasLastLatchedEgressOcc) = (snapshot, true);
        if (isNews) NavLog.LatchedEgressOcc(intersectionId, snapshot);
    }

    readonly void MeasureEgressOcc(NavNetwork network, NavRoute route, Vector3 worldPosition, float maximumHeightDifference, float margin,
        out LatchedEgressOccSnapshot snapshot)
    {
        var ingress = HasIngress(network) ? network.intersectionIngresses[ingressIndex] : default;
        bool isInside = false;
        int maneuver = -1, road = -1, found = -1;
        if (IsConnector(network, occupiedConnectorIndex))
        {
            var connector = network.intersectionConnectors[occupiedConnectorIndex];
            (maneuver, road) = (connector.maneuverId, RoadAfterConnector(network, connector));
            // Passed by reference as the best match so far. Infinity lets any distance win, as
            // there is only one connector to test.
            float distance = float.PositiveInfinity, lateral = 0;
            int outside = -1;
            isInside = maneuver >= 0 && maneuver < network.intersectionManeuvers.Length && TryInsideConnector(network, occupiedConnectorIndex,
                network.intersectionManeuvers[maneuver], false, worldPosition, maximumHeightDifference, margin, ref distance, ref lateral, ref outside, out _);
        }
        // Unlike the searches that steer the tracker, this one passes no preferred connector. A
        // difference between found and the occupied connector therefore shows in the log.
        if (HasIngress(network)) TryFindOccupiedConnector(network, ingress, worldPosition, maximumHeightDifference, margin, out found, out _);
        int planned = HasIngress(network) && plannedManeuverIndex >= 0 ? ingress.firstManeuver + plannedManeuverIndex : -1;
        snapshot = new(occupiedConnectorIndex, maneuver, road, planned, plannedManeuverIndex, isInside, found, location.edgeId,
            FindPostIntersectionRouteEdge(network, route));
    }

    /// <summary>
    /// Returns an edge, where GetLatchedSpanLastStep returns a step, and takes the first edge
    /// outside the intersection whether or not it is a road. Gives −1 if the route ends inside.
    /// </summary>
    public readonly int FindPostIntersectionRouteEdge(NavNetwork network, NavRoute route)
    {
        if (!IsLatched) return -1;
        for (int i = Math.Max(routeEntryStep, 0); i < route.stepCount; i++)
            if (network.edges[route.steps[i].edgeId].intersectionId != intersectionId) return route.steps[i].edgeId;
        return -1;
    }

    /// <summary>
    /// The last edge of the connector may itself be a road. Otherwise the first road in the list of
    /// edges that leave its end node is taken, which need not be the road of the route.
    /// </summary>
    public static int RoadAfterConnector(NavNetwork network, in NavIntersectionConnector connector)
    {
        if (connector.edgeCount == 0) return -1;
        int last = EdgesOf(network, connector)[^1];
        if ((network.edges[last].flags & NavEdgeFlags.Road) != 0) return last;
        var node = network.nodes[network.edges[last].toNode];
        foreach (int edge in network.outgoingEdges.AsSpan(node.firstOutgoing, node.outgoingCount))
            if ((network.edges[edge].flags & NavEdgeFlags.Road) != 0) return edge;
        return -1;
    }
}
