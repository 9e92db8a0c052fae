/*
 * Turns points into places on the road network and finds the place that belongs to either end of a
 * finished route. ResolveStartCandidates and ResolveDestinationCandidates fill lists before a
 * search; ResolveInstalledStart and FindDestinationEndpoint then match the route's first and last
 * step against such lists. The start list is a shared field, so it must still be the one the route
 * was searched with when the start is matched. The frozen destination is kept apart from these
 * lists.
 */
using System.Numerics;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.Following;

// from points to places on the network
public sealed partial class RouteFollower
{
    /// <summary>
    /// A candidate no further along than this counts as lying on the node where its edge begins.
    /// </summary>
    const float StartOfEdge = 1e-4f;   // metres
    /// <summary>
    /// Cosine of the largest angle allowed; for unit vectors, 0.5 is 60 degrees.
    /// </summary>
    const float LeastHeadingMatch = 0.5f;

    /// <summary>Fills the start candidates: the road below the car, the car park's exits, or roads nearby. True if one leads in the car's direction.</summary>
    bool ResolveStartCandidates(RoutePointQuery query)
    {
        // A missing height becomes 0 only for this lookup; the query passed on below still has
        // none.
        var position = new Vector3(query.x, query.y ?? 0, query.z);
        bool hasNearby = NavQuery.TryGetOrdinaryNearbyStart(
            _network, position, query.Heading, maximumHeightDifference, HeadingDifferenceGateDegrees, out var nearby);
        if (!hasNearby || !NavQuery.IsOrdinaryOnRouteStart(_network, nearby))
        {
            // Car park exits are tried only if no nearby road is good enough as a start. If there
            // are none, a weaker nearby road is still used, and the wider search runs only without
            // one.
            int exits = NavQuery.ResolveAreaPortals(_network, query, useExits: true, _startCandidates, out bool isInArea);
            if (isInArea && exits > 0) return HasHeadingCompatibleCandidate(query);
            if (!hasNearby)
            {
                NavQuery.ResolveEndpoint(_network, query, maximumEndpointRings, _startCandidates, preferRoad: true);
                return HasHeadingCompatibleCandidate(query);
            }
        }
        (_startCandidates.items[0], _startCandidates.count) = (nearby, 1);
        if (query.headingYaw is null) AddOtherDirection(_startCandidates, nearby, query); // players on foot can go either way
        // Needs no heading check, because the nearby road was already looked up with the heading
        // gate.
        return true;
    }

    /// <summary>
    /// A false result leaves the candidates in the list, so the caller can still use them. Without
    /// a heading, any list passes.
    /// </summary>
    bool HasHeadingCompatibleCandidate(RoutePointQuery query)
    {
        if (query.headingYaw is null) return true;
        foreach (ref readonly var candidate in _startCandidates.items.AsSpan(0, _startCandidates.count))
            if (Vector3.Dot(candidate.tangent, query.Heading) >= LeastHeadingMatch) return true;
        return false;
    }

    /// <summary>The places where the route may end. For a car park these are its entrances.</summary>
    int ResolveDestinationCandidates(RoutePointQuery query, EndpointCandidates candidates)
    {
        int count = NavQuery.ResolveAreaPortals(_network, query, useExits: false, candidates, out _);
        if (count > 0) return count;
        count = NavQuery.ResolveEndpoint(_network, query, maximumEndpointRings, candidates, preferRoad: true);
        // The bound is the count from before the loop, so the opposite lanes appended here are not
        // processed in turn. The list's own count, returned below, includes them.
        for (int i = 0; i < count; i++) AddOtherDirection(candidates, candidates.items[i], query);
        return candidates.count;
    }

    /// <summary>Adds the opposite lanes, so that a car from the other side can end its route there without turning round twice.</summary>
    void AddOtherDirection(EndpointCandidates candidates, in NavSnapResult near, RoutePointQuery query)
    {
        // The search reaches across the whole road: a corridor from -4 to 4 with a margin of 1
        // gives 9 m. The negated tangent makes it look for lanes that run the other way.
        float width = near.corridor.Y - near.corridor.X;
        if (candidates.count == candidates.items.Length || !NavQuery.TrySnapNearby(_network, near.worldPosition, -near.tangent,
                width + _network.corridorExitMargin, maximumHeightDifference, HeadingDifferenceGateDegrees, out var other, NavEdgeFlags.Road)) return;
        // Compares directions, not edges, so a second edge of a direction already listed takes up
        // no place.
        int direction = NavQuery.GetEndpointDirectionKey(_network, other.location.edgeId);
        foreach (ref readonly var known in candidates.items.AsSpan(0, candidates.count))
            if (NavQuery.GetEndpointDirectionKey(_network, known.location.edgeId) == direction) return;
        // Measured again from the requested point, since the snap above was made from the first
        // candidate's position.
        candidates.items[candidates.count++] = NavQuery.MeasurePoseOnLocation(
            _network, other.location, new(query.x, query.y ?? near.worldPosition.Y, query.z), _network.endpointPreferenceRadius);
    }

    /// <summary>
    /// Entries after the count stay as they were, so readers must stop at the count.
    /// </summary>
    void CopyDestinationCandidates()
    {
        _destinationCandidates.count = _destinationResolutionScratch.count;
        Array.Copy(_destinationResolutionScratch.items, _destinationCandidates.items, _destinationCandidates.count);
    }

    /// <summary>The start candidate at which the route begins.</summary>
    NavSnapResult ResolveInstalledStart(NavRoute route)
    {
        if (route.stepCount == 0) return default;
        var first = route.steps[0];
        foreach (var candidate in _startCandidates.items.AsSpan(0, _startCandidates.count))
            if (candidate.location.edgeId == first.edgeId && MathF.Abs(candidate.location.s - first.enterS) <= SamePlace) return candidate;
        // No candidate lies there, so the pose is measured at the route's own first place.
        return MeasurePose(new(first.edgeId, first.enterS, 0, 0));
    }

    /// <summary>
    /// Depends on the last known car position, so _worldPosition must be current.
    /// </summary>
    NavSnapResult MeasurePose(EdgeLocation place) =>
        NavQuery.MeasurePoseOnLocation(_network, place, _worldPosition, _network.endpointPreferenceRadius);

    // ---- the route's end, which stays fixed while the route to it changes

    void SetFrozenDestination(in NavSnapResult snap)
    {
        // The snap is stored even if its location is invalid; check the flag before reading it.
        _frozenDestinationCandidate[0] = snap;
        _hasFrozenDestination = snap.location.IsValid;
    }

    NavSnapResult FindDestinationEndpoint(NavRoute route, NavSnapResult[] candidates, int count)
    {
        if (route.stepCount == 0) return default;
        if (TryMatchDestinationEndpoint(route, candidates, count, out var matched)) return matched;
        var last = route.steps[route.stepCount - 1];
        // Without a match, the end of the last step itself serves as the endpoint.
        return SampleSnap(new(last.edgeId, last.exitS, 0, 0));
    }

    /// <summary>The candidate at the route's end, or one at the very start of the edge after it.</summary>
    bool TryMatchDestinationEndpoint(NavRoute route, NavSnapResult[] candidates, int count, out NavSnapResult matched)
    {
        matched = new() { location = EdgeLocation.Invalid };
        if (route.stepCount == 0) return false;
        var last = route.steps[route.stepCount - 1];
        var some = candidates.AsSpan(0, Math.Clamp(count, 0, candidates.Length));
        // A candidate on the last edge wins over one on the next edge, wherever they stand in the
        // list; hence two passes.
        foreach (ref readonly var candidate in some)
        {
            if (candidate.location.edgeId != last.edgeId || MathF.Abs(candidate.location.s - last.exitS) >= SamePlace) continue;
            matched = candidate;
            return true;
        }
        foreach (ref readonly var candidate in some)
        {
            // A route may stop at a node while the candidate sits at s = 0 of an edge leaving that
            // node: the same point under another edge id. Validity is tested first because the id
            // is used as an index.
            if (!candidate.location.IsValid || candidate.location.s > StartOfEdge
                || _network.edges[candidate.location.edgeId].fromNode != _network.edges[last.edgeId].toNode) continue;
            matched = candidate;
            return true;
        }
        return false;
    }

    bool IsInsideCorridor(in NavSnapResult projection) => RouteTracker.IsInsideCorridor(projection, _network.corridorExitMargin);

    /// <summary>
    /// An id outside the array gives 0 instead of an exception.
    /// </summary>
    int GetDirectedRoadBandId(int edgeId) => edgeId >= 0 && edgeId < _network.edges.Length ? _network.edges[edgeId].directedRoadBandId : 0;
}
