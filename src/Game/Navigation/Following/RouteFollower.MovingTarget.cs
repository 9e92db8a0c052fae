/*
 * Keeps the end of the route on a moving target by editing the last steps. Setting the target runs
 * one ordinary destination search and remembers the edge location where the route ends. Each
 * update with a route first projects the target on that remembered edge, and turns to newly
 * resolved candidates if it is no longer there. TryApplyMovingTarget then shifts the end, adds a
 * step or removes one; if no candidate fits, the status asks for a repath.
 */
using System.Numerics;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.Following;

// a moving target, such as another player: the route's end moves along with it, without a new search
public sealed partial class RouteFollower
{
    /// <summary>
    /// A projection this close to either end of an edge counts as lying at that end.
    /// </summary>
    const float EdgeEnd = 0.001f; // metres

    public bool SetMovingDestination(RoutePointQuery destination)
    {
        if (!SetDestination(destination)) return false;
        (_isMovingDestination, _movingDestinationLocation) = (true, FindDestinationLocation(_route.steps[_route.stepCount - 1]));
        return true;
    }

    public bool UpdateMovingDestination(RoutePointQuery destination)
    {
        (_destination, _isMovingDestination) = (destination, true);
        ClearRecoveryAttempt();
        // Without steps there is no end to move, so the full search has to run.
        if (_route.stepCount == 0) return SetMovingDestination(destination);

        var previous = _movingDestinationLocation;
        if (previous.IsValid)
        {
            // A destination without a height takes that of the road at the target's previous
            // place.
            var position = new Vector3(destination.x, destination.y ?? NavQuery.SamplePosition(_network, previous).Y, destination.z);
            if (NavQuery.TryProjectOnEdge(_network, previous.edgeId, 0, int.MaxValue, position, default, maximumHeightDifference, 180, out var along)
                && IsTrackedMovingTarget(along, position)) return TryApplyMovingTarget(along, previous.edgeId);
        }
        ResolveDestinationCandidates(destination, _destinationCandidates);
        // The first candidate that can be joined to the route wins; one that cannot leaves the
        // route unchanged, so the next can be tried.
        for (int i = 0; i < _destinationCandidates.count; i++)
            if (TryApplyMovingTarget(_destinationCandidates.items[i], previous.edgeId)) return true;
        _tracker.ClearBlockedForDestinationIdentityChange();
        _status = NavStatus.Repath(RepathReason.MovingDestinationLost);
        return false;
    }

    /// <summary>
    /// Prefers the candidate that matches the route's end. Otherwise the location is built from the
    /// last step, with the edge's last segment as hint: 5 samples form segments 0 to 3, so the hint
    /// is 3. Max keeps it at 0 for very short sample lists.
    /// </summary>
    EdgeLocation FindDestinationLocation(in NavRouteStep lastStep) =>
        TryMatchDestinationEndpoint(_route, _destinationCandidates.items, _destinationCandidates.count, out var matched) ? matched.location
            : new(lastStep.edgeId, lastStep.exitS, 0, Math.Max(_network.edges[lastStep.edgeId].sampleCount - 2, 0));

    /// <summary>True while the target is still on the same edge.</summary>
    bool IsTrackedMovingTarget(in NavSnapResult projection, Vector3 worldPosition)
    {
        if (!IsInsideCorridor(projection)) return false;
        // Signed distance from the projection to the target in the direction of the edge. It grows
        // large where the projection stops at an end: with a margin of 3, a target 5 m past the
        // end has left the edge, one 2 m past it has not.
        float along = Vector3.Dot(worldPosition - projection.worldPosition, projection.tangent), margin = _network.corridorExitMargin;
        if (projection.location.s <= EdgeEnd && along < -margin) return false;
        return along <= margin || projection.location.s < _network.edges[projection.location.edgeId].length - EdgeEnd;
    }

    bool TryApplyMovingTarget(in NavSnapResult target, int previousDestinationEdgeId)
    {
        int last = _route.stepCount - 1;
        var place = target.location;
        bool isSameEdge = _route.steps[last].edgeId == place.edgeId;
        // The route cannot lead backwards, so it counts as completed. With a tolerance of 5 and
        // the car at 80, a target at 70 completes it, while one at 78 just moves the end.
        if (isSameEdge && _tracker.routeStepIndex == last && place.s < _tracker.location.s - completionTolerance)
        {
            _status = new(RouteTrackerStatus.RouteCompleted); // the target is behind the car
            WriteMovingFrozenPayload(target);
            return true;
        }
        if (isSameEdge) _route.steps[last].exitS = place.s;
        else if (_network.edges[_route.steps[last].edgeId].toNode == _network.edges[place.edgeId].fromNode)
        {
            // The target has moved on to an edge that begins where the last one ends, so one step
            // is added, entered at 0.
            _route.EnsureCapacity(_route.stepCount + 1);
            _route.steps[_route.stepCount++] = new(place.edgeId, 0, place.s, 0, 0, 0, 0, 0);
        }
        else if (last > 0 && _route.steps[last - 1].edgeId == place.edgeId)
        {
            // The target has gone back to the edge before, so the last step is dropped and the one
            // before it becomes the end.
            _route.stepCount--;
            _route.steps[last - 1].exitS = place.s;
        }
        else return false;

        // Each of the three edits changes the length, so the cumulative values must be rebuilt
        // before they are used.
        _route.RebuildCumulative(_network);
        _version++;
        WriteMovingFrozenPayload(target);
        // isSameEdge was determined before the edit and refers to the old last step. A block is
        // kept while the target stays on that edge or on its previous one.
        if (!isSameEdge && place.edgeId != previousDestinationEdgeId) _tracker.ClearBlockedForDestinationIdentityChange();
        return true;
    }

    void WriteMovingFrozenPayload(in NavSnapResult target)
    {
        _movingDestinationLocation = target.location;
        // Read before SetFrozenDestination replaces it, otherwise there would be nothing to
        // compare.
        var previous = _hasFrozenDestination ? _frozenDestinationCandidate[0].location : EdgeLocation.Invalid;
        SetFrozenDestination(target);
        // No usable band has the id 0, so every band may be tried again for the new place.
        if (FrozenPayloadChanged(previous, target.location)) _lastDestMigrateBandId = 0;
    }

    /// <summary>
    /// A first destination has no valid predecessor and does not count as a change.
    /// </summary>
    static bool FrozenPayloadChanged(EdgeLocation previous, EdgeLocation next) =>
        previous.IsValid && next.IsValid && (previous.edgeId != next.edgeId || MathF.Abs(previous.s - next.s) > SamePlace);
}
