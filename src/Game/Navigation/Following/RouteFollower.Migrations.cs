/*
 * Replaces or edits the installed route while the car follows it. The migrations fill the shared
 * start candidates, search into _candidateRoute, test the result and only then hand it to
 * InstallCandidate, which exchanges the two route buffers. A refused attempt therefore leaves
 * _route as it was, though the candidate lists and _candidateRoute have been overwritten. Rolling
 * back behind the start is handled without a search, by editing the first step in place.
 */
using System.Numerics;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.Following;

// improves the route while it is followed: it starts where the car really reaches the road, and ends on the side from which the car comes
public sealed partial class RouteFollower
{
    /// <summary>
    /// Distance between car and approach point when a refusal was last logged. Negative infinity
    /// lets the first refusal through; after that the distance must grow by
    /// endpointPreferenceRadius before the next entry. With a radius of 10 and an entry at 20 m,
    /// the next comes at 30 m or more. A successful migration resets it.
    /// </summary>
    float _lastApproachRefuseLoggedAccess = float.NegativeInfinity;

    /// <summary>Installs the route that the last search found. The displayed distance does not jump.</summary>
    void InstallCandidate(in NavSnapResult installed, bool clearPmeEpisode)
    {
        // Must be read before the swap, while it still belongs to the old route;
        // SetVisualRouteOrigin then ties the new route to the same value.
        float visualDistance = VisualRouteDistance;
        (_route, _candidateRoute) = (_candidateRoute, _route);
        // After the swap the old route sits in _candidateRoute, where the next search overwrites
        // it, so whatever is needed from it must be read before this method is called.
        _tracker.Initialize(_network, _route, installed, _worldPosition, _network.corridorExitMargin, clearPmeEpisode);
        ClearRibbonSticky();
        SetVisualRouteOrigin(visualDistance);
        _justRepathed = true;
        _version++;
    }

    /// <summary>
    /// Offers the search several starts but one fixed end. The caller must fill _startCandidates
    /// first; the result goes to _candidateRoute, so a failure does not touch the route being
    /// followed.
    /// </summary>
    bool TryFindRouteToFrozenDestination() =>
        NavQuery.TryFindRoute(_network, _startCandidates.items, _startCandidates.count, _frozenDestinationCandidate, 1, _scratch, _candidateRoute);

    // ---- on the way to the road

    bool TryMigrateApproachStart(bool accessDiverged)
    {
        // Reset before the checks, so that a refused attempt also starts the travel count again.
        _approachTravelSinceResolve = 0;
        if (!_tracker.isApproachingRoute || _tracker.IsLatched || !HasRoute || !_hasFrozenDestination) return false;
        int firstEdge = _route.steps[0].edgeId;
        bool beginsOnRoad = (_network.edges[firstEdge].flags & NavEdgeFlags.Road) != 0;

        ResolveStartCandidates(RoutePointQuery.FromWorldPose(_worldPosition, _heading));
        // Added before counting and filtering, so the tracker's place must pass the same tests as
        // the other candidates.
        InjectTrackerApproachMigrateSeed();
        // Kept for the log, because the filter shrinks the list and leaves it empty when it
        // refuses.
        int gathered = _startCandidates.count;
        CountApproachMigrateGatherClasses(out int clamps, out int roads, out int stubs, out int internals);
        if (!FilterApproachMigrateCandidates(allowPhysicalBandFallback: accessDiverged))
        {
            float away = Vector3.Distance(_worldPosition, _tracker.approachWorldPosition);
            if (!accessDiverged || away < _lastApproachRefuseLoggedAccess + _network.endpointPreferenceRadius) return false;
            _lastApproachRefuseLoggedAccess = away;
            NavLog.ApproachStartReresolveRefused(StartOfRoute, away, _startCandidates.count, gathered, clamps, roads, stubs, internals);
            return false;
        }
        if (!TryFindRouteToFrozenDestination()) return false;

        var installed = ResolveInstalledStart(_candidateRoute);
        // Metres of access saved: with the old approach point 30 m away and the new start 12 m
        // away, the gain is 18. A negative gain means that the new start is farther off, and is
        // refused below beyond a tolerance of 1 mm.
        float access = Vector3.Distance(_worldPosition, _tracker.approachWorldPosition), gain = access - installed.horizontalDistance;
        // The filter has already dropped clamped candidates, but this start was resolved again
        // from the found route, so it is tested once more.
        if (RouteTracker.IsEndpointClampSnap(_network, installed))
        {
            NavLog.ApproachMigrateRejectedClamp(installed.location);
            return false;
        }
        if (gain < -0.001f) return false;
        ref readonly var edge = ref _network.edges[installed.location.edgeId];
        bool isRoad = (edge.flags & NavEdgeFlags.Road) != 0, isLittleGain = gain <= _network.endpointPreferenceRadius;
        // When access has diverged, a stub on the physical road band is good enough, and a little
        // gain is refused only on the edge where the route already begins. Otherwise the new start
        // must be on a road, and a little gain is refused if the route already begins on one. With
        // a radius of 10, a gain of 4 on another road edge passes in the first case but fails in
        // the second when beginsOnRoad is true.
        if (accessDiverged ? !isRoad && !NavQuery.IsPhysicalRoadBandEdge(edge) || installed.location.edgeId == firstEdge && isLittleGain
            : !isRoad || isLittleGain && beginsOnRoad) return false;
        NavLog.ApproachStartMigrated(StartOfRoute, installed.location);
        InstallCandidate(installed, clearPmeEpisode: false);
        _lastApproachRefuseLoggedAccess = float.NegativeInfinity;
        return true;
    }

    /// <summary>
    /// Needs a route with at least one step. It reads _route at the moment of the call, so the log
    /// calls that report the old start must come before InstallCandidate.
    /// </summary>
    EdgeLocation StartOfRoute => new(_route.steps[0].edgeId, _route.steps[0].enterS, 0, 0);

    /// <summary>Adds the tracker's current place as a start candidate.</summary>
    void InjectTrackerApproachMigrateSeed()
    {
        const NavEdgeFlags onBand = NavEdgeFlags.Road | NavEdgeFlags.Entry | NavEdgeFlags.Exit;
        var place = _tracker.location;
        // Validity is tested first because the edge id is used as an index. A full array drops the
        // seed instead of growing.
        if (!place.IsValid || _startCandidates.count >= _startCandidates.items.Length || (_network.edges[place.edgeId].flags & onBand) == 0) return;
        // A place on the same edge within SamePlace is already in the list, so adding it would
        // offer the search the same start twice.
        foreach (ref readonly var candidate in _startCandidates.items.AsSpan(0, _startCandidates.count))
            if (candidate.location.edgeId == place.edgeId && MathF.Abs(candidate.location.s - place.s) <= SamePlace) return;
        _startCandidates.items[_startCandidates.count++] = MeasurePose(new(place.edgeId, place.s, 0, place.segmentHint));
    }

    /// <summary>Counts the kinds of candidates, for the log to show why none of them is suitable.</summary>
    void CountApproachMigrateGatherClasses(out int endpointClampCount, out int roadCount, out int stubCount, out int internalCount)
    {
        // The classes overlap: a clamped candidate on a road raises two counters, so their sum can
        // exceed the number of candidates.
        endpointClampCount = roadCount = stubCount = internalCount = 0;
        foreach (ref readonly var candidate in _startCandidates.items.AsSpan(0, _startCandidates.count))
        {
            var flags = candidate.location.IsValid ? _network.edges[candidate.location.edgeId].flags : NavEdgeFlags.None;
            if (RouteTracker.IsEndpointClampSnap(_network, candidate)) endpointClampCount++;
            if ((flags & NavEdgeFlags.Road) != 0) roadCount++;
            if ((flags & (NavEdgeFlags.Entry | NavEdgeFlags.Exit)) != 0) stubCount++;
            if ((flags & NavEdgeFlags.Internal) != 0) internalCount++;
        }
    }

    /// <summary>Keeps candidates on open roads. If there are none and it is allowed, keeps stubs at intersections. False if nothing is left.</summary>
    bool FilterApproachMigrateCandidates(bool allowPhysicalBandFallback)
    {
        // Two passes are needed, since stubs are allowed only if the whole list holds no good
        // road. One road and two stubs leave the road alone; two stubs without a road both stay,
        // if the fallback is allowed.
        int roads = 0;
        for (int i = 0; i < _startCandidates.count; i++)
            if (IsGoodStart(_startCandidates.items[i], allowStubs: false)) roads++;
        bool allowStubs = roads == 0 && allowPhysicalBandFallback;
        int kept = 0;
        // Compacts the list in place and keeps its order; kept never passes i, so no unread
        // candidate is overwritten.
        for (int i = 0; i < _startCandidates.count; i++)
            if (IsGoodStart(_startCandidates.items[i], allowStubs)) _startCandidates.items[kept++] = _startCandidates.items[i];
        _startCandidates.count = kept;
        return kept > 0;
    }

    /// <summary>
    /// A road edge that is also marked as part of an intersection passes only if it is on the
    /// physical band. An edge without the road flag needs both allowStubs and the physical band.
    /// </summary>
    bool IsGoodStart(in NavSnapResult candidate, bool allowStubs)
    {
        const NavEdgeFlags atIntersection = NavEdgeFlags.Entry | NavEdgeFlags.Exit | NavEdgeFlags.Internal;
        if (!candidate.location.IsValid || RouteTracker.IsEndpointClampSnap(_network, candidate)) return false;
        ref readonly var edge = ref _network.edges[candidate.location.edgeId];
        bool isPhysical = NavQuery.IsPhysicalRoadBandEdge(edge);
        return (edge.flags & NavEdgeFlags.Road) != 0 ? isPhysical || (edge.flags & atIntersection) == 0 : allowStubs && isPhysical;
    }

    /// <summary>The car has left a car park: the route now begins where it has reached the road.</summary>
    bool TryReresolveInstalledStart()
    {
        // Unlike the approach migration, this applies neither the candidate filter nor a test of
        // the gain: if a route is found, it is installed.
        if (!HasRoute || !_hasFrozenDestination) return false;
        ResolveStartCandidates(RoutePointQuery.FromWorldPose(_worldPosition, _heading));
        if (_startCandidates.count == 0 || !TryFindRouteToFrozenDestination()) return false;
        var installed = ResolveInstalledStart(_candidateRoute);
        NavLog.ApproachStartReresolved(StartOfRoute, installed.location,
            Vector3.Distance(_worldPosition, _tracker.approachWorldPosition), installed.horizontalDistance);
        InstallCandidate(installed, clearPmeEpisode: true);
        (_approachTravelSinceResolve, _status) = (0, NavStatus.Following);
        return true;
    }

    /// <summary>Extends the route backwards if the car has rolled back behind its first point.</summary>
    void TryExtendRouteStartEnterS()
    {
        if (!HasRoute || _tracker.routeStepIndex != 0 || _tracker.isApproachingRoute || _tracker.location.edgeId != _route.steps[0].edgeId) return;
        float s = _tracker.location.s;
        // Only a place more than 1 mm before the first point counts. With enterS at 12 and the car
        // at 9.5, the route grows by 2.5 m at its start.
        if (s < 0 || s >= _route.steps[0].enterS - 0.001f) return;
        float visualDistance = VisualRouteDistance;
        _route.steps[0].enterS = s;
        // The cumulative values depend on enterS, so they are rebuilt before any distance is read
        // again.
        _route.RebuildCumulative(_network);
        _ribbonPathKeyIsStale = true;
        SetVisualRouteOrigin(visualDistance);
        _previousRemainingDistance = RemainingDistance;
    }

    // ---- on the other side of a divided road

    bool TryMigrateFrozenDestinationOnDirectedBand(bool force)
    {
        if (!HasRoute || !_hasFrozenDestination || _destinationCandidates.count == 0 || !_tracker.frame.HasAnswer || _tracker.IsLatched) return false;
        // Zero or less means that the edge has no band, which ends the attempt.
        int band = GetDirectedRoadBandId(_tracker.frame.location.edgeId);
        if (band <= 0 || band == GetDirectedRoadBandId(_frozenDestinationCandidate[0].location.edgeId)
            || !force && band == _lastDestMigrateBandId) return false;

        var ends = _destinationResolutionScratch;
        ends.count = 0;
        foreach (ref readonly var candidate in _destinationCandidates.items.AsSpan(0, _destinationCandidates.count))
            if (candidate.location.IsValid && GetDirectedRoadBandId(candidate.location.edgeId) == band) ends.items[ends.count++] = candidate;
        if (ends.count == 0) return false;

        (_startCandidates.items[0], _startCandidates.count) = (MeasurePose(_tracker.frame.location.ToEdgeLocation()), 1);
        // The tracker's frame is the single start, so the travel time found here can be compared
        // with the time remaining from the car.
        if (!NavQuery.TryFindRoute(_network, _startCandidates.items, 1, ends.items, ends.count, _scratch, _candidateRoute)
            || !TryMatchDestinationEndpoint(_candidateRoute, ends.items, ends.count, out var endpoint)) return false;
        // Stored before the time test, so a band refused as too slow is not searched again unless
        // forced. A failed search returns earlier and leaves the band open for another try.
        _lastDestMigrateBandId = band;
        // A candidate of 300 s against 240 s remaining is refused; equal times pass, and force
        // skips the comparison.
        if (!force && _candidateRoute.totalTravelSeconds > CalculateRemainingTime()) return false; // turning round is faster
        NavLog.DestinationEndpointMigrated("band", "", _frozenDestinationCandidate[0].location, endpoint.location);
        InstallCandidate(ResolveInstalledStart(_candidateRoute), clearPmeEpisode: false);
        SetFrozenDestination(endpoint);
        // Must follow the installation, because the last step has to be that of the new route.
        if (_isMovingDestination) _movingDestinationLocation = FindDestinationLocation(_route.steps[_route.stepCount - 1]);
        _status = NavStatus.Following;
        return true;
    }
}
