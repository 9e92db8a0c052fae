/*
 * Handles a latched intersection once the planned maneuver is ruled out. EnterPmeActive starts an
 * episode, which ends with an open release, a blocked release or a new route through
 * OnRouteReplaced. While it lasts, ReleasePmeLatchWithoutConfirmedOccupancy adds up the distance
 * between its calls, so it must be called regularly. A blocked release keeps episodeKey, by which
 * IsReleasedBlockedFor recognises the same maneuver later. Bit m of survivorMask says whether
 * local maneuver m is still possible, and decides which paths and routes are accepted. The static
 * methods at the end collect what only the eliminated maneuver uses and test an edge against it.
 */
using System.Numerics;

namespace Kestrava.Game.Navigation.Tracking;

// PME means "planned maneuver eliminated": the car can no longer take it. The tracker stays latched while a route through one of the other maneuvers is
// planned. If that fails, it does not latch on to the same maneuver again.
public partial struct RouteTracker
{
    public PmeEpisodeState episodeState;
    public PmeEpisodeKey episodeKey;
    Vector3 _lastLatchPresenceWorldPosition;    // where the car was surely inside the intersection
    float _unconfirmedLatchTravelDistance;      // metres since then

    public readonly bool IsPmeActive => episodeState == PmeEpisodeState.PmeActive;
    public readonly bool IsReleasedBlocked => episodeState == PmeEpisodeState.ReleasedBlocked;

    /// <summary>
    /// All three parts must match, so another maneuver from the same road is not blocked.
    /// </summary>
    public readonly bool IsReleasedBlockedFor(int candidateIntersectionId, int candidateIngressIndex, int candidatePlannedManeuver) =>
        IsReleasedBlocked && episodeKey.Equals(new(candidateIntersectionId, candidateIngressIndex, candidatePlannedManeuver));

    public void ClearPmeEpisode() => (episodeState, episodeKey, _unconfirmedLatchTravelDistance) = (PmeEpisodeState.Unlatched, default, 0);

    /// <summary>
    /// The key is copied from the latch, so call this while the intersection, ingress and maneuver
    /// are still set. Distance is counted from the car's last stored position.
    /// </summary>
    public void EnterPmeActive()
    {
        (episodeState, episodeKey) = (PmeEpisodeState.PmeActive, new(intersectionId, ingressIndex, plannedManeuverIndex));
        (_lastLatchPresenceWorldPosition, _unconfirmedLatchTravelDistance) = (lastWorldPosition, 0);
    }

    // ---- releasing the intersection

    /// <summary>Releases the intersection if the car is on a road again, or has not been found on any path through it for a while.</summary>
    public bool ReleasePmeLatchWithoutConfirmedOccupancy(NavNetwork network, Vector3 worldPosition, Vector3 heading, float maximumHeightDifference,
        float corridorExitMargin, float maximumUnconfirmedTravel)
    {
        // Also goes on without an active episode, if the latched maneuver is no longer viable.
        if (!IsPmeActive && (!IsLatched || IsPlannedManeuverViable)) return false;
        if (!IsOnRoadAgain(network, worldPosition, heading, maximumHeightDifference))
        {
            bool isPresent = TryConfirmPmeLatchPresence(network, worldPosition, maximumHeightDifference, corridorExitMargin);
            // Adds the way since the last call, and one confirmed call sets the sum back to 0.
            // With a limit of 10 metres, unconfirmed steps of 3, 4 and 5 metres make 12 and
            // release at the third.
            _unconfirmedLatchTravelDistance = isPresent ? 0
                : _unconfirmedLatchTravelDistance + Vector3.Distance(_lastLatchPresenceWorldPosition, worldPosition);
            // Moved on every such call, confirmed or not. If it stayed at the last confirmed
            // place, the same metres would be added again and again.
            _lastLatchPresenceWorldPosition = worldPosition;
            if (isPresent || _unconfirmedLatchTravelDistance < maximumUnconfirmedTravel) return false;
        }
        ReleasePmeOpen();
        return true;
    }

    readonly bool IsOnRoadAgain(NavNetwork network, Vector3 worldPosition, Vector3 heading, float maximumHeightDifference)
    {
        if (!NavQuery.TrySnapNearby(network, worldPosition, heading, network.endpointPreferenceRadius, maximumHeightDifference, 180, out var road,
                NavEdgeFlags.Road, NavEdgeFlags.Entry | NavEdgeFlags.Exit, NavEdgeFlags.Internal)) return false;
        ref readonly var edge = ref network.edges[road.location.edgeId];
        // An edge of the latched intersection counts only if it is an exit. Otherwise the road
        // that leads in would release the latch before the car has driven through.
        return NavQuery.IsPhysicalRoadBandEdge(edge) && (edge.intersectionId != intersectionId || (edge.flags & NavEdgeFlags.Exit) != 0);
    }

    public bool TryConfirmPmeLatchPresence(NavNetwork network, Vector3 worldPosition, float maximumHeightDifference, float corridorExitMargin)
    {
        if (!IsLatched || !IsPmeActive || !HasIngress(network)) return false;
        var ingress = network.intersectionIngresses[ingressIndex];
        float earliest = EarliestDivergence(network, ingress);
        // This must succeed before the car's position is searched for at all; without an arclength
        // the presence is not confirmed.
        if (!TryGetOccupiedConnectorArclength(network, out float driven)) return false;
        if (driven < earliest) return true; // before the paths separate

        if (!TryFindOccupiedConnector(network, ingress, worldPosition, maximumHeightDifference, corridorExitMargin, out int connector, out var place,
                occupiedConnectorIndex)) return false;
        (occupiedConnectorIndex, occupiedConnectorLocation) = (connector, place);
        // A path that is still possible confirms the car anywhere along it, any other path only
        // before the earliest separation. If that is at 15 metres, 12 metres along an eliminated
        // path still confirms and 18 does not. In that case the pair just stored is cleared again.
        if (IsSurvivor(network, ingress, connector) || TryConnectorChainArclength(network, connector, place, out driven) && driven < earliest) return true;
        (occupiedConnectorIndex, occupiedConnectorLocation) = (-1, RouteLocation.Invalid);
        return false;
    }

    readonly bool IsSurvivor(NavNetwork network, in NavIntersectionIngress ingress, int connectorIndex)
    {
        // The range test keeps out connectors of other ingresses before the mask is read. With a
        // first maneuver of 12 and the mask binary 101, ids 12 and 14 survive and 13 does not.
        int maneuver = network.intersectionConnectors[connectorIndex].maneuverId - ingress.firstManeuver;
        return maneuver >= 0 && maneuver < ingress.maneuverCount && (survivorMask >> maneuver & 1) != 0;
    }

    /// <summary>
    /// Forgets the key as well, so the same maneuver is not blocked afterwards, unlike with
    /// ReleasePmeBlocked.
    /// </summary>
    public void ReleasePmeOpen()
    {
        ClearIntersection();
        ClearPmeEpisode();
        MarkOffRoute();
    }

    /// <summary>Releases the maneuver and blocks it until the car has left the intersection.</summary>
    public void ReleasePmeBlocked()
    {
        if (!IsLatched && !IsPmeActive) return;
        // The key must be built before ClearIntersection is called. Without a latch, the key that
        // the episode already has is kept.
        if (IsLatched) episodeKey = new(intersectionId, ingressIndex, plannedManeuverIndex);
        episodeState = PmeEpisodeState.ReleasedBlocked;
        ClearIntersection();
        MarkOffRoute();
    }

    public void ClearBlockedIfDeparted(int currentIntersectionId)
    {
        // Any id other than the blocked one counts as having left.
        if (IsReleasedBlocked && currentIntersectionId != episodeKey.IntersectionId) ClearPmeEpisode();
    }

    /// <summary>
    /// A maneuver is blocked with regard to the old destination, so a new one lifts the block even
    /// if the car is still in the intersection.
    /// </summary>
    public void ClearBlockedForDestinationIdentityChange()
    {
        if (IsReleasedBlocked) ClearPmeEpisode();
    }

    // ---- another path through the same intersection

    public readonly bool TryGetSurvivingOccupiedConnectorLocation(NavNetwork network, out RouteLocation connectorLocation)
    {
        connectorLocation = RouteLocation.Invalid;
        // Returns the stored place without measuring again, and only if its maneuver is still
        // possible.
        if (!IsLatched || !HasIngress(network) || !IsConnector(network, occupiedConnectorIndex) || !occupiedConnectorLocation.IsValid
            || !IsSurvivor(network, network.intersectionIngresses[ingressIndex], occupiedConnectorIndex)) return false;
        connectorLocation = occupiedConnectorLocation;
        return true;
    }

    public readonly bool CanInstallPlannedRoute(NavNetwork network, NavRoute route)
    {
        // Without a latch any route will do. With one, the route must go through the latched
        // ingress by a maneuver that is still possible, or the car could not follow it.
        if (!IsLatched) return true;
        if (!HasIngress(network)) return false;
        TryGetRouteStepIndex(route, location.edgeId, out int entry);
        int maneuver = FindPlannedManeuverForIngress(network, route, intersectionId, ingressIndex, Math.Max(entry, 0));
        return maneuver >= 0 && (survivorMask >> maneuver & 1) != 0;
    }

    /// <summary>Maneuvers that are no longer possible stay impossible, whatever the new route says.</summary>
    public void OnRouteReplaced(NavNetwork network, NavRoute route, int seedEdgeId)
    {
        if (!IsLatched) return;
        TryGetRouteStepIndex(route, seedEdgeId, out int step);
        // A negative step becomes 0, so the new route is then read from its beginning.
        routeStepIndex = routeEntryStep = Math.Max(step, 0);
        plannedManeuverIndex = FindPlannedManeuver(network, route);
        (episodeState, episodeKey, _unconfirmedLatchTravelDistance) = (PmeEpisodeState.Latched, default, 0);
        _hasLastLatchedEgressOcc = false;
    }

    public void ApplyPmeSurvivorInstall(
        NavNetwork network, NavRoute route, in NavSnapResult start, Vector3 worldPosition, float corridorExitMargin, bool asApproach)
    {
        location = RouteLocation.FromSnap(start);
        RememberPublishedRoad(network, start.location);
        PlantWindowCentreFromPlace();
        (lastWorldPosition, isApproachingRoute) = (worldPosition, asApproach);
        // An approach gives no projection for guidance, even if the start lies inside the
        // corridor.
        hasGuidanceProjection = !asApproach && IsInsideCorridor(start, corridorExitMargin);
        associationState = RouteAssociationState.OnRoute;
        (approachWorldPosition, initialSnapDistance) = (start.worldPosition, Vector3.Distance(worldPosition, start.worldPosition));
        // Published last, when the place, the approach flag and the association are already those
        // of the new route.
        PublishFrame(network, route, asApproach ? LocalizationKind.Approach : LocalizationKind.RouteStep, start, corridorExitMargin);
    }

    // ---- was the maneuver eliminated too early? These edges and roads belong only to it

    public static int CollectPrivateElimWatchEdges(
        NavNetwork network, in NavIntersectionIngress ingress, int elimLocalManeuver, int[]? destination, int destinationCapacity)
    {
        // Returns how many entries were written. destinationCapacity must not be larger than the
        // array; when it is reached, the rest is left out without notice. An edge in two
        // connectors of this maneuver is listed twice, as only sharing with other maneuvers is
        // tested.
        int count = 0;
        if (destination is null || elimLocalManeuver < 0 || elimLocalManeuver >= ingress.maneuverCount) return 0;
        var maneuver = network.intersectionManeuvers[ingress.firstManeuver + elimLocalManeuver];
        for (int c = maneuver.firstConnector; c < maneuver.firstConnector + maneuver.connectorCount; c++)
        {
            foreach (int edge in EdgesOf(network, network.intersectionConnectors[c]))
            {
                if (count >= destinationCapacity) return count;
                if ((network.edges[edge].flags & (NavEdgeFlags.Exit | NavEdgeFlags.Internal)) != 0
                    && !ConnectorEdgeSharedWithOtherIngressManeuver(network, ingress, elimLocalManeuver, edge)) destination[count++] = edge;
            }
        }
        return count;
    }

    public static int CollectPrivateElimWatchBands(
        NavNetwork network, in NavIntersectionIngress ingress, int elimLocalManeuver, int[]? destination, int destinationCapacity)
    {
        int count = 0;
        if (destination is null || elimLocalManeuver < 0 || elimLocalManeuver >= ingress.maneuverCount) return 0;
        var maneuver = network.intersectionManeuvers[ingress.firstManeuver + elimLocalManeuver];
        for (int c = maneuver.firstConnector; c < maneuver.firstConnector + maneuver.connectorCount; c++)
        {
            foreach (int edge in EdgesOf(network, network.intersectionConnectors[c]))
            {
                if (count >= destinationCapacity) return count;
                int band = network.edges[edge].directedRoadBandId;
                // A band must be on an exit, not listed yet, and used by no other maneuver, not
                // even through a different edge. The walks over the other maneuvers come last, so
                // they run only for bands that pass the quick tests.
                if ((network.edges[edge].flags & NavEdgeFlags.Exit) != 0 && band > 0 && !ContainsInt(destination, count, band)
                    && !ConnectorEdgeSharedWithOtherIngressManeuver(network, ingress, elimLocalManeuver, edge)
                    && !BandUsedByOtherIngressManeuver(network, ingress, elimLocalManeuver, band)) destination[count++] = band;
            }
        }
        return count;
    }

    public static bool HitsPrivateElimFalsePositive(NavNetwork network, int edgeId, int[] armedEdges, int armedEdgeCount, int[] armedBands, int armedBandCount)
    {
        if (edgeId < 0 || edgeId >= network.edges.Length) return false;
        ref readonly var edge = ref network.edges[edgeId];
        // A listed edge is enough by itself. A listed band counts only on road, entry or exit
        // edges, and so also catches the car on another edge of the same road.
        return ContainsInt(armedEdges, armedEdgeCount, edgeId) || edge.directedRoadBandId > 0
            && (edge.flags & (NavEdgeFlags.Road | NavEdgeFlags.Entry | NavEdgeFlags.Exit)) != 0
            && ContainsInt(armedBands, armedBandCount, edge.directedRoadBandId);
    }

    public static bool ConnectorEdgeSharedWithOtherIngressManeuver(NavNetwork network, in NavIntersectionIngress ingress, int elimLocalManeuver, int edgeId)
    {
        for (int m = 0; m < ingress.maneuverCount; m++)
        {
            int id = ingress.firstManeuver + m;
            // The -1 means no preferred connector, since only the existence of one matters here.
            if (m != elimLocalManeuver && FindConnectorContainingEdge(network, network.intersectionManeuvers[id], id, edgeId, -1) >= 0) return true;
        }
        return false;
    }

    public static bool BandUsedByOtherIngressManeuver(NavNetwork network, in NavIntersectionIngress ingress, int elimLocalManeuver, int bandId)
    {
        // A missing band counts as used, so it can never pass as private to a maneuver.
        if (bandId < 1) return true;
        for (int m = 0; m < ingress.maneuverCount; m++)
        {
            if (m == elimLocalManeuver) continue;
            var maneuver = network.intersectionManeuvers[ingress.firstManeuver + m];
            for (int c = maneuver.firstConnector; c < maneuver.firstConnector + maneuver.connectorCount; c++)
                foreach (int edge in EdgesOf(network, network.intersectionConnectors[c]))
                    if (network.edges[edge].directedRoadBandId == bandId
                        && (network.edges[edge].flags & (NavEdgeFlags.Road | NavEdgeFlags.Entry | NavEdgeFlags.Exit)) != 0) return true;
        }
        return false;
    }

    /// <summary>
    /// Only the first count entries are valid; what lies behind them is ignored. A count beyond the
    /// array's length throws.
    /// </summary>
    public static bool ContainsInt(int[] values, int count, int value) => values.AsSpan(0, count).Contains(value);
}
