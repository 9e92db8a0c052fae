/*
 * Chooses the lane path that the route line takes through an intersection, and tells the line's
 * renderer and the steering assist about it. While the tracker is latched, UpdateRibbonStickiness
 * holds on to one connector and changes it under narrow conditions; sampling and RibbonPathKey
 * both use that connector, so the drawn path and its key agree. The key and the follow hint are
 * cached by route version, so a route change has to raise _version or, for the key, set its stale
 * flag.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Navigation.RoadFollowing;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.Following;

// Which lane path the drawn line takes through an intersection. It changes only when the car really drives elsewhere.
public sealed partial class RouteFollower
{
    /// <summary>
    /// Multiplying by this before each addition makes the key depend on the order of the values,
    /// not just on their sum.
    /// </summary>
    const long KeyFactor = 897689;

    long _ribbonPathKey;
    /// <summary>
    /// The connector is -1 outside an intersection, so int.MinValue is used to match neither that
    /// nor a real index, and the first read computes the key.
    /// </summary>
    int _ribbonPathKeyVersion = -1, _ribbonPathKeyOccupiedConnector = int.MinValue;
    int _ribbonStickyConnectorIndex = -1, _ribbonStickyIntersectionId = -1;

    /// <summary>
    /// Without a held connector the answer is worked out on the spot and not stored; storing is
    /// left to UpdateRibbonStickiness.
    /// </summary>
    public int RibbonStickyConnectorIndex =>
        _ribbonStickyConnectorIndex >= 0 ? _ribbonStickyConnectorIndex : ResolveRibbonStickyOnLatchEnter();

    /// <summary>
    /// The planned path wins over the one the car is on, so the line first shows where the route
    /// leads.
    /// </summary>
    int ResolveRibbonStickyOnLatchEnter() => TryResolvePlannedRouteConnector(out int planned) ? planned : _tracker.occupiedConnectorIndex;

    bool TryResolvePlannedRouteConnector(out int connectorIndex) => _tracker.TryGetPlannedRouteConnectorIndex(_network, _route, out connectorIndex);

    void ClearRibbonSticky() => _ribbonStickyConnectorIndex = _ribbonStickyIntersectionId = -1;

    void UpdateRibbonStickiness()
    {
        // Leaving the latch forgets the choice. A different intersection, or a choice that is
        // still missing, makes a new one.
        if (!_tracker.IsLatched) ClearRibbonSticky();
        else if (_tracker.intersectionId != _ribbonStickyIntersectionId || _ribbonStickyConnectorIndex < 0)
            (_ribbonStickyIntersectionId, _ribbonStickyConnectorIndex) = (_tracker.intersectionId, ResolveRibbonStickyOnLatchEnter());
        else
        {
            int occupied = _tracker.occupiedConnectorIndex;
            // The line stays as it is if the car is on no connector, on the held one, on a
            // neighbouring one, or if the planned maneuver has no second interval. The geometric
            // comparison stands last because it is the costly one.
            if (occupied < 0 || occupied == _ribbonStickyConnectorIndex || TryGetPlannedManeuver(out var planned) && !planned.HasSecondInterval
                || AreRibbonConnectorsLaterallyAdjacent(_ribbonStickyConnectorIndex, occupied)) return;
            _ribbonStickyConnectorIndex = occupied;
            _metrics.ribbonCorridorChanges++;
        }
    }

    bool TryGetPlannedManeuver(out NavIntersectionManeuver maneuver)
    {
        maneuver = default;
        if (_tracker.plannedManeuverIndex < 0 || _tracker.ingressIndex < 0 || _tracker.ingressIndex >= _network.intersectionIngresses.Length) return false;
        // The planned index counts from the ingress's first maneuver: with firstManeuver 12 and
        // index 2, the maneuver is number 14 in the network's array.
        int id = _network.intersectionIngresses[_tracker.ingressIndex].firstManeuver + _tracker.plannedManeuverIndex;
        if (id < 0 || id >= _network.intersectionManeuvers.Length) return false;
        maneuver = _network.intersectionManeuvers[id];
        return true;
    }

    /// <summary>True for lane paths that lie side by side: the line can then stay on its current one.</summary>
    bool AreRibbonConnectorsLaterallyAdjacent(int connectorA, int connectorB)
    {
        const float slack = 0.01f; // metres
        int connectors = _network.intersectionConnectors.Length;
        if (connectorA < 0 || connectorB < 0 || connectorA >= connectors || connectorB >= connectors) return false;
        // Both connectors are compared at the same distance from their starts: where the car is,
        // or halfway along the first connector if that is unknown.
        if (!_tracker.TryGetOccupiedConnectorArclength(_network, out float along)) along = ConnectorChainLength(connectorA) / 2;
        if (!TrySampleConnectorCorridorFrame(connectorA, along, out var a) || !TrySampleConnectorCorridorFrame(connectorB, along, out var b)) return false;
        Vector3 axisA = Lateral(a), axisB = Lateral(b);
        // Projects the two borders of b's corridor onto a's sideways axis, measured from a's
        // centre. They may come out in reverse order if the axes point apart, hence the Min and
        // Max below.
        float t0 = Vector3.Dot(b.worldPosition + axisB * b.corridor.X - a.worldPosition, axisA);
        float t1 = Vector3.Dot(b.worldPosition + axisB * b.corridor.Y - a.worldPosition, axisA);
        // True if the corridors overlap or touch. With a from -1.75 to 1.75 and an equally wide b
        // centred at 3.5, b begins at 1.75 and counts as adjacent; centred at 7 it begins at 5.25
        // and does not.
        return a.corridor.Y + slack >= MathF.Min(t0, t1) && MathF.Max(t0, t1) + slack >= a.corridor.X;

        static Vector3 Lateral(in NavSampleFrame frame) => Maths.SafeNormalize(Vector3.Cross(frame.surfaceUp, frame.tangent));
    }

    float ConnectorChainLength(int connector)
    {
        float length = 0;
        foreach (int edge in RouteTracker.EdgesOf(_network, _network.intersectionConnectors[connector])) length += _network.edges[edge].length;
        return length;
    }

    /// <summary>The place on a connector at this distance from its start.</summary>
    bool TryFindOnConnector(int connector, float along, out EdgeLocation place)
    {
        place = EdgeLocation.Invalid;
        // Distances are clamped at both ends. On edges of 10 and 8, a distance of 12 gives s 2 on
        // the second edge, and 25 gives its end, s 8. A connector without edges leaves the place
        // invalid.
        float left = MathF.Max(along, 0);
        foreach (int edge in RouteTracker.EdgesOf(_network, _network.intersectionConnectors[connector]))
        {
            float length = _network.edges[edge].length;
            place = new(edge, MathF.Min(left, length), 0, 0);
            if (left <= length) break;
            left -= length;
        }
        return place.IsValid;
    }

    bool TrySampleConnectorCorridorFrame(int connector, float along, out NavSampleFrame frame)
    {
        bool isThere = TryFindOnConnector(connector, along, out var place);
        frame = isThere ? NavQuery.SampleFrame(_network, place) : default;
        return isThere;
    }

    /// <summary>Inside an intersection the line follows the path that the car is on.</summary>
    bool TrySampleOccupiedIntersectionDistance(float routeDistance, out NavSnapResult sample)
    {
        sample = default;
        int entry = _tracker.routeEntryStep;
        // Sampling along the connector needs the step at which the route enters the intersection,
        // to relate route distance to connector distance.
        if (!_tracker.IsLatched || entry < 0 || entry >= _route.stepCount) return false;
        int connector = RibbonStickyConnectorIndex;
        if (connector < 0 || connector >= _network.intersectionConnectors.Length) return false;
        ref readonly var first = ref _route.steps[entry]; // a route that was planned inside the intersection begins in the middle of the path
        RouteTracker.TryConnectorChainArclength(_network, connector, new(first.edgeId, first.enterS, 0, 0), out float start);
        // If the first step begins 4 m into the connector at route distance 100, route distance
        // 106 lies 10 m along the connector.
        float along = start + routeDistance - first.cumulativeDistance;
        // Distances before the entry or past the connector's end are refused here, since
        // TryFindOnConnector would clamp them to an end instead.
        if (along < start - NoLength || along > ConnectorChainLength(connector) + NoLength) return false;
        if (!TryFindOnConnector(connector, along, out var place)) return false;
        // The lane offset comes from the route's step on this edge. If the line follows a
        // connector that the route does not use, there is no such step and the offset is 0.
        float t = RouteTracker.TryGetRouteStepIndex(_route, place.edgeId, out int step) ? SampleLaneT(_route.steps[step], place.s) : 0;
        sample = SampleSnap(place with { t = t });
        return true;
    }

    // ---- a key that changes exactly when the line does

    public long RibbonPathKey
    {
        get
        {
            if (!HasRoute) return 0;
            int connector = _tracker.IsLatched ? RibbonStickyConnectorIndex : -1;
            // Three things make the key outdated: a new version, another connector, or a step
            // edited in place, which the flag reports.
            if (_ribbonPathKeyVersion == _version && _ribbonPathKeyOccupiedConnector == connector && !_ribbonPathKeyIsStale) return _ribbonPathKey;
            (_ribbonPathKeyVersion, _ribbonPathKeyOccupiedConnector, _ribbonPathKeyIsStale) = (_version, connector, false);
            return _ribbonPathKey = ComputeRibbonPathKey(connector);
        }
    }

    bool _ribbonPathKeyIsStale; // a step was edited without a new version

    /// <summary>
    /// Combines the step count with each step's edge, range and lane offsets, so a change to one of
    /// them, wherever it is on the route, is meant to give another key.
    /// </summary>
    long ComputeRibbonPathKey(int connector)
    {
        long key = _route.stepCount * 397L;
        for (int i = 0; i < _route.stepCount; i++)
        {
            ref readonly var step = ref _route.steps[i];
            Add(step.edgeId);
            Add(QuantizeRibbonPathMetres(step.enterS));
            Add(QuantizeRibbonPathMetres(step.exitS));
            Add(QuantizeRibbonPathMetres(step.enterT));
            Add(QuantizeRibbonPathMetres(step.exitT));
            Add(QuantizeRibbonPathMetres(step.lateralTransitionStartS));
        }
        // Added only inside an intersection, where the held connector can change the line while
        // the steps stay the same.
        if (_tracker.IsLatched) Add(connector);
        return key;

        // Long routes exceed the range of a long; the key simply wraps around, as it is compared
        // and not used as a quantity.
        void Add(int value) => key = unchecked(key * KeyFactor + value);
    }

    /// <summary>
    /// Rounds to millimetres, so 12.3456 becomes 12346, and smaller differences that round to the
    /// same number leave the key alone.
    /// </summary>
    static int QuantizeRibbonPathMetres(float metres) => Maths.RoundToInt(metres * 1000);

    // ---- reported by the renderer of the line

    public void ReportRibbonBuildFailure(uint _) => _metrics.ribbonBuildFailures++;
    public void ReportRibbonMapMiss() => _metrics.ribbonMapMisses++;
    public void ReportRibbonLatticeClamp() => _metrics.ribbonLatticeClamped++;

    // ---- for the steering assist

    /// <summary>The next intersection of the route, and the lane path that the route takes there if it is unambiguous.</summary>
    public FollowDestHint BuildFollowDestHint()
    {
        var hint = new FollowDestHint(_hasDestination, -1, -1, -1);
        if (!_hasDestination || !HasRoute) return hint;
        // A negative step index, with no place on the route, starts the search at the first step.
        int start = Math.Max(_tracker.routeStepIndex, 0);
        while (start < _route.stepCount && _network.edges[_route.steps[start].edgeId].intersectionId < 0) start++;
        if (start >= _route.stepCount) return hint;
        // Counts the consecutive steps in the same intersection: for steps with intersections -1,
        // -1, 7, 7, -1, start is 2 and count is 2.
        int id = _network.edges[_route.steps[start].edgeId].intersectionId, count = 1;
        while (start + count < _route.stepCount && _network.edges[_route.steps[start + count].edgeId].intersectionId == id) count++;
        if (_followHintKey == (id, start, count, _version)) return _followHint;

        int connector = -1, maneuver = -1, entry = -1;
        // Several connectors can fit the route's steps. The connector is reported if all fitting
        // ones share a maneuver, and the entry if they share an entry edge; otherwise that value
        // is -1.
        bool isConnectorClear = true, isEntryClear = true;
        for (int c = 0; c < _network.intersectionConnectors.Length; c++)
        {
            ref readonly var candidate = ref _network.intersectionConnectors[c];
            // The edge count is tested first, because a connector without edges has no first edge
            // to look up.
            if (candidate.edgeCount < 1 || _network.edges[_network.intersectionConnectorEdges[candidate.firstEdge]].intersectionId != id
                || !ConnectorMatchesIxRun(c, start, count)) continue;
            int entryEdge = NavRoadFollow.ConnectorEntryEdge(_network, c);
            if (entry < 0) entry = entryEdge;
            else isEntryClear &= entryEdge == entry;
            if (connector < 0) (connector, maneuver) = (c, candidate.maneuverId);
            else isConnectorClear &= candidate.maneuverId == maneuver;
        }
        // An answer without any fitting connector is stored as well, so the loop is not repeated
        // for it.
        _followHintKey = (id, start, count, _version);
        return _followHint = new(true, id, isConnectorClear ? connector : -1, isEntryClear ? entry : -1);
    }

    // searching all connectors of the island is too much for every physics step
    FollowDestHint _followHint;
    (int Intersection, int Start, int Count, int Version) _followHintKey = (-1, -1, -1, -1);

    bool ConnectorMatchesIxRun(int connector, int runStart, int runCount)
    {
        int edges = _network.intersectionConnectors[connector].edgeCount;
        if (runCount < 1 || edges < 1) return false;
        // A shorter run may be the connector's beginning or its end, as when the route starts
        // halfway through. For edges A, B, C, the runs A, B and B, C fit, but B alone does not. A
        // longer run has to begin with the whole connector.
        return runCount <= edges
            ? IxRunEqualsConnector(runStart, runCount, connector, 0) || IxRunEqualsConnector(runStart, runCount, connector, edges - runCount)
            : IxRunEqualsConnector(runStart, edges, connector, 0);
    }

    bool IxRunEqualsConnector(int runStart, int count, int connector, int connectorOffset)
    {
        var edges = RouteTracker.EdgesOf(_network, _network.intersectionConnectors[connector]).Slice(connectorOffset, count);
        // The edges must agree over the full count; a partial match is no match.
        return RouteTracker.CommonRun(_route, runStart, edges) == count;
    }
}
