/*
 * Chooses the one place from which a recovery search starts, and judges whether a start is
 * plausible. TryResolveRepathStarts goes from the most specific source to the most general and
 * leaves its choice in _startCandidates, which the gate and the search then read. The checks below
 * it build on one another and are used again on the start of a found route before it is installed.
 */
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.Following;

// where a new search may start, and which starts are plausible
public sealed partial class RouteFollower
{
    bool TryResolveRepathStarts(RepathReason reason, out RecoveryStartSource source)
    {
        source = RecoveryStartSource.EndpointFallback;
        NavSnapResult start;
        // The order is a ranking: surviving connector, plain road, entry or exit stub, endpoint
        // query. A stub snap that was clamped to an edge's end is passed over, and the endpoint
        // query gets its turn.
        if (reason == RepathReason.PlannedManeuverEliminated && _tracker.TryGetSurvivingOccupiedConnectorLocation(_network, out var connector))
            (source, start) = (RecoveryStartSource.PlannedManeuver, MeasurePose(connector.ToEdgeLocation()));
        else if (TryResolvePhysicalNearbyStart(NavEdgeFlags.Road, NavEdgeFlags.None, out start)) source = RecoveryStartSource.RoadOccupancy;
        else if (TryResolvePhysicalNearbyStart(NavEdgeFlags.Road, NavEdgeFlags.Entry | NavEdgeFlags.Exit, out start)
            && !RouteTracker.IsEndpointClampSnap(_network, start)) source = RecoveryStartSource.StubOccupancy;
        else if (!TryResolveEndpointStart(out start))
        {
            // Emptied so that no start from an earlier search is taken for a current one.
            _startCandidates.count = 0;
            _status = NavStatus.Repath(reason);
            return false;
        }
        (_startCandidates.items[0], _startCandidates.count) = (start, 1);
        return true;
    }

    bool TryResolvePhysicalNearbyStart(NavEdgeFlags required, NavEdgeFlags alternate, out NavSnapResult biased)
    {
        biased = default;
        if (!NavQuery.TrySnapNearby(_network, _worldPosition, _heading, _network.endpointPreferenceRadius, maximumHeightDifference,
                HeadingDifferenceGateDegrees, out var snap, required, alternate, NavEdgeFlags.Internal)
            || !IsPhysicalRecoveryStart(snap)) return false;
        // The check comes after the move, because the moved place is measured anew and may lie
        // differently to the car.
        biased = BiasRecoveryStartBeforeEdgeEnd(snap);
        return IsUsableRecoverySeed(biased);
    }

    bool TryResolveEndpointStart(out NavSnapResult start)
    {
        start = default;
        ResolveStartCandidates(RoutePointQuery.FromWorldPose(_worldPosition, _heading));
        int first = 0;
        while (first < _startCandidates.count && !IsPhysicalRecoveryStart(_startCandidates.items[first])) first++;
        // Covers an empty candidate list as well, as both numbers are then zero.
        if (first == _startCandidates.count) return false;
        start = BiasRecoveryStartBeforeEdgeEnd(_startCandidates.items[first]);
        const NavEdgeFlags kinds = NavEdgeFlags.Road | NavEdgeFlags.Entry | NavEdgeFlags.Exit;
        bool isPlainRoad = (_network.edges[start.location.edgeId].flags & kinds) == NavEdgeFlags.Road;
        // A start clamped to an edge's end is accepted only on a road that is neither entry nor
        // exit, with the car inside the corridor sideways but beyond it lengthwise.
        return IsUsableRecoverySeed(start)
            && (!RouteTracker.IsEndpointClampSnap(_network, start) || isPlainRoad && IsInCorridorLongitudinalOverhangRecoveryStart(start));
    }

    /// <summary>Moves a start away from an edge's end, from where no route could continue.</summary>
    NavSnapResult BiasRecoveryStartBeforeEdgeEnd(in NavSnapResult start)
    {
        float length = _network.edges[start.location.edgeId].length;
        // If the bias were 2, s 39 on an edge of 40 would become 38, and on an edge of 1.5 it
        // would become 0.
        return length - start.location.s > RecoveryStartEndBiasMeters ? start
            : MeasurePose(start.location with { s = MathF.Max(length - RecoveryStartEndBiasMeters, 0) });
    }

    // ---- plausible starts

    bool IsPhysicalRecoveryStart(in NavSnapResult snap)
    {
        if (!snap.location.IsValid) return false;
        ref readonly var edge = ref _network.edges[snap.location.edgeId];
        return NavQuery.IsPhysicalRoadBandEdge(edge) || (edge.flags & NavEdgeFlags.Stitch) != 0;
    }

    /// <summary>The car is on the road there.</summary>
    bool IsSafeOnRouteRecoveryStart(in NavSnapResult snap) =>
        snap.laterallyInsideCorridor && RouteTracker.LongitudinalOverhang(snap, _worldPosition) <= _network.corridorExitMargin;

    /// <summary>The car is beside the road and has to get there first.</summary>
    static bool IsTruthfulApproachRecoveryStart(in NavSnapResult snap) => !snap.laterallyInsideCorridor && snap.horizontalDistance > 0.001f;

    bool IsInCorridorLongitudinalOverhangRecoveryStart(in NavSnapResult snap) => snap.laterallyInsideCorridor && !IsSafeOnRouteRecoveryStart(snap);

    /// <summary>
    /// Outside the corridor a measurable distance is required, so a snap that claims zero distance
    /// there is refused.
    /// </summary>
    bool IsUsableRecoverySeed(in NavSnapResult snap) => snap.location.IsValid && (snap.laterallyInsideCorridor || IsTruthfulApproachRecoveryStart(snap));

    bool IsAcceptableOrdinaryRecoveryStart(in NavSnapResult snap) =>
        IsPhysicalRecoveryStart(snap) && IsUsableRecoverySeed(snap)
        && (!RouteTracker.IsEndpointClampSnap(_network, snap) || IsInCorridorLongitudinalOverhangRecoveryStart(snap));

    /// <summary>
    /// Both ends of the decision must hold: the start on the found route and the seed that it was
    /// searched from. A missing or invalid seed is not held against the route.
    /// </summary>
    bool IsAcceptableOrdinaryRecoveryInstall(in NavSnapResult snap) =>
        IsAcceptableOrdinaryRecoveryStart(snap)
        && (_startCandidates.count == 0 || !_startCandidates.items[0].location.IsValid || IsAcceptableOrdinaryRecoveryStart(_startCandidates.items[0]));
}
