/*
 * Matches the car's position against the edge chains of an intersection's maneuvers and keeps the
 * result in occupiedConnectorIndex and occupiedConnectorLocation, which are written as a pair.
 * TryInsideConnector measures a single connector; IsInsideManeuver and TryFindOccupiedConnector
 * compare its results over a maneuver or an ingress. RefreshLatchedLeftover asks
 * CanWriteTrackedLeftover before it replaces the stored pair, whereas TryOccupyLatchedLeftover
 * replaces it at once. The methods that look up the latched ingress need HasIngress to hold first.
 * The last group finds the connector that the route itself takes, by comparing its steps with the
 * chains.
 */
using System.Numerics;

namespace Kestrava.Game.Navigation.Tracking;

// Finds the lane path on which the car drives through an intersection. The last result is kept until there is a better one.
public partial struct RouteTracker
{
    // ---- a connector and its edges

    public static int FindConnectorContainingEdge(NavNetwork network, in NavIntersectionManeuver maneuver, int maneuverId, int edgeId, int preferConnector)
    {
        // The preferred connector wins only if it belongs to the maneuver and contains the edge;
        // otherwise the lowest index does. Where several connectors share an edge, this keeps the
        // answer from jumping between them. Pass -1 for no preference.
        int first = -1;
        for (int c = maneuver.firstConnector; c < maneuver.firstConnector + maneuver.connectorCount; c++)
        {
            ref readonly var connector = ref network.intersectionConnectors[c];
            if (connector.maneuverId != maneuverId || !EdgesOf(network, connector).Contains(edgeId)) continue;
            if (c == preferConnector) return c;
            if (first < 0) first = c;
        }
        return first;
    }

    /// <summary>
    /// A view into the network's shared array, not a copy. The order of the edges matters, because
    /// lengths are added up and routes are compared in that order.
    /// </summary>
    internal static ReadOnlySpan<int> EdgesOf(NavNetwork network, in NavIntersectionConnector connector) =>
        network.intersectionConnectorEdges.AsSpan(connector.firstEdge, connector.edgeCount);

    static bool IsConnector(NavNetwork network, int connectorIndex) => connectorIndex >= 0 && connectorIndex < network.intersectionConnectors.Length;

    /// <summary>Metres from the connector's start.</summary>
    public static bool TryConnectorChainArclength(NavNetwork network, int connectorIndex, RouteLocation place, out float arclength)
    {
        // Adds the lengths of the edges before the place, then the place's own s. For edges of 12,
        // 20 and 8 metres, a place 5 metres into the second gives 12 + 5 = 17. If the edge is not
        // in the chain, the result is false and arclength holds the whole 40, so use it only on
        // true.
        arclength = 0;
        if (!IsConnector(network, connectorIndex) || !place.IsValid) return false;
        foreach (int edge in EdgesOf(network, network.intersectionConnectors[connectorIndex]))
        {
            if (edge == place.edgeId)
            {
                arclength += place.s;
                return true;
            }
            arclength += network.edges[edge].length;
        }
        return false;
    }

    public static int FindConnectorEntryEdgeId(NavNetwork network, in NavIntersectionConnector connector)
    {
        // Without an edge flagged Entry, the first edge of the chain stands in for it. Only an
        // empty chain gives -1.
        var edges = EdgesOf(network, connector);
        foreach (int edge in edges)
            if ((network.edges[edge].flags & NavEdgeFlags.Entry) != 0) return edge;
        return edges.Length > 0 ? edges[0] : -1;
    }

    public static int ResolveLatchedIngressBandId(NavNetwork network, int connectorIndex)
    {
        // 0 means that there is no band. It is returned for an index out of range, for an empty
        // chain and for a negative band id, and callers can test for it with band > 0.
        if (!IsConnector(network, connectorIndex)) return 0;
        int entry = FindConnectorEntryEdgeId(network, network.intersectionConnectors[connectorIndex]);
        return entry < 0 ? 0 : Math.Max(network.edges[entry].directedRoadBandId, 0);
    }

    /// <summary>How many lanes the road has that leads into a maneuver.</summary>
    public static int GetManeuverIngressLaneCount(NavNetwork network, int maneuverId)
    {
        // Each ingress owns a half-open range of maneuver ids: a first maneuver of 6 and a count
        // of 3 cover 6, 7 and 8. An id outside all of them is treated as having one lane.
        foreach (ref readonly var ingress in network.intersectionIngresses.AsSpan())
            if (maneuverId >= ingress.firstManeuver && maneuverId < ingress.firstManeuver + ingress.maneuverCount) return ingress.laneCount;
        return 1;
    }

    /// <summary>The offset of the connector's lane on its road.</summary>
    public static float GetConnectorLaneCenterOffset(NavNetwork network, int connectorIndex)
    {
        // The index is not checked here, so it must be valid. If several lanes lead into the
        // connector, the lowest bit of its mask decides which one is used.
        var connector = network.intersectionConnectors[connectorIndex];
        return NavQuery.LaneCenterT(network, FindConnectorEntryEdgeId(network, connector), GetManeuverIngressLaneCount(network, connector.maneuverId),
            LowestSetBit(connector.ingressLaneMask));
    }

    // ---- the car on a connector

    public static bool IsInsideMembershipInterval(in NavIntersectionManeuver maneuver, float bandT, float margin) =>
        maneuver.HasMembershipInterval0 && IsWithin(maneuver.membershipInterval0, bandT, margin)
        || maneuver.HasSecondInterval && IsWithin(maneuver.membershipInterval1, bandT, margin);

    /// <summary>
    /// The margin widens both ends, and the limits themselves count as inside: -1 to 2 with a
    /// margin of 0.5 accepts -1.5 to 2.5.
    /// </summary>
    static bool IsWithin(Vector2 interval, float t, float margin) => t >= interval.X - margin && t <= interval.Y + margin;

    /// <summary>The nearest values are also set by connectors that the car is not on.</summary>
    public static bool TryInsideConnector(NavNetwork network, int connectorIndex, in NavIntersectionManeuver maneuver, bool useMembershipIntervals,
        Vector3 worldPosition, float maximumHeightDifference, float margin, ref float nearestDistance, ref float nearestLateral,
        ref int nearestOutsideConnector, out RouteLocation occupiedLocation)
    {
        // Projects the car on each edge of the chain and keeps the nearest one that contains it.
        // The lane offset is looked up once, and only for the interval test, which is the only one
        // that needs it.
        occupiedLocation = RouteLocation.Invalid;
        float best = float.PositiveInfinity, laneOffset = useMembershipIntervals ? GetConnectorLaneCenterOffset(network, connectorIndex) : 0;
        foreach (int edge in EdgesOf(network, network.intersectionConnectors[connectorIndex]))
        {
            if (!ProjectOn(network, edge, worldPosition, maximumHeightDifference, out var snap)) continue;
            // This comes before the tests below, so that a miss still tells the caller how far
            // away the connector was. The values carry over between calls; start them with an
            // infinite distance, and after a loop they describe the nearest edge of all.
            if (snap.distance < nearestDistance)
                (nearestDistance, nearestLateral, nearestOutsideConnector) = (snap.distance, snap.location.t, connectorIndex);
            // A snap held at the end of an edge does not count as being on it, however near it is.
            // At equal distances the earlier edge stays.
            if (IsEndpointClampSnap(network, snap) || snap.distance >= best) continue;
            bool isInternal = (network.edges[edge].flags & NavEdgeFlags.Internal) != 0;
            // The intervals are measured across the road, but t on an internal edge is measured
            // from that edge, so the lane's offset is added first. With a lane at 5.25, t = 0.4 is
            // tested as 5.65. Other edges are tested with their own t.
            bool isInside = useMembershipIntervals ? IsInsideMembershipInterval(maneuver, snap.location.t + (isInternal ? laneOffset : 0), margin)
                : IsInsideCorridor(snap, margin);
            if (isInside) (occupiedLocation, best) = (snap.location, snap.distance);
        }
        return occupiedLocation.IsValid;
    }

    public static bool IsInsideManeuver(NavNetwork network, in NavIntersectionManeuver maneuver, Vector3 worldPosition, float maximumHeightDifference,
        float margin, out float nearestLateral, out int occupiedConnector, out RouteLocation occupiedLocation, out int nearestOutsideConnector)
    {
        (nearestLateral, occupiedConnector, occupiedLocation, nearestOutsideConnector) = (float.NaN, -1, RouteLocation.Invalid, -1);
        // The first distance covers every edge that could be measured, the second only connectors
        // that contain the car. So nearestOutsideConnector can be set, and can even be the
        // occupied one, when the result is true. If no edge could be measured, nearestLateral
        // stays NaN.
        float nearest = float.PositiveInfinity, best = float.PositiveInfinity;
        for (int c = maneuver.firstConnector; c < maneuver.firstConnector + maneuver.connectorCount; c++)
        {
            // A maneuver without a first membership interval is tested by the corridors of its
            // edges instead.
            if (!TryInsideConnector(network, c, maneuver, maneuver.HasMembershipInterval0, worldPosition, maximumHeightDifference, margin, ref nearest,
                    ref nearestLateral, ref nearestOutsideConnector, out var place)) continue;
            float distance = DistanceSquared(network, place, worldPosition);
            if (distance < best) (best, occupiedConnector, occupiedLocation) = (distance, c, place);
        }
        return occupiedConnector >= 0;
    }

    /// <summary>
    /// Squared metres are enough to compare places. Take the root where a distance in metres is
    /// needed.
    /// </summary>
    static float DistanceSquared(NavNetwork network, RouteLocation place, Vector3 worldPosition) =>
        Vector3.DistanceSquared(worldPosition, NavQuery.SamplePosition(network, place.ToEdgeLocation()));

    /// <summary>
    /// Looks through all maneuvers of the ingress, or through a single one if restrictLocalManeuver
    /// is not negative. That index counts from the ingress's first maneuver. Unlike
    /// IsInsideManeuver, this always tests the corridors and never the membership intervals.
    /// </summary>
    public static bool TryFindOccupiedConnector(NavNetwork network, in NavIntersectionIngress ingress, Vector3 worldPosition, float maximumHeightDifference,
        float margin, out int selectedConnector, out RouteLocation selectedLocation, int preferConnector = -1, int restrictLocalManeuver = -1)
    {
        (selectedConnector, selectedLocation) = (-1, RouteLocation.Invalid);
        // The nearest distance, lateral and outside are there only because TryInsideConnector
        // needs them; the caller does not get them.
        float best = float.PositiveInfinity, nearest = float.PositiveInfinity, lateral = 0;
        int outside = -1;
        for (int m = 0; m < ingress.maneuverCount; m++)
        {
            if (restrictLocalManeuver >= 0 && m != restrictLocalManeuver) continue;
            ref readonly var maneuver = ref network.intersectionManeuvers[ingress.firstManeuver + m];
            for (int c = maneuver.firstConnector; c < maneuver.firstConnector + maneuver.connectorCount; c++)
            {
                if (!TryInsideConnector(network, c, maneuver, false, worldPosition, maximumHeightDifference, margin, ref nearest, ref lateral, ref outside,
                        out var place)) continue;
                float distance = DistanceSquared(network, place, worldPosition);
                // Connectors that share an edge give exactly the same distance. The preferred one
                // then wins, so the choice does not change from frame to frame; without a
                // preference the first one found stays.
                if (distance < best || distance == best && preferConnector >= 0 && c == preferConnector)
                    (best, selectedConnector, selectedLocation) = (distance, c, place);
            }
        }
        return selectedConnector >= 0;
    }

    // ---- the last connector that the car was found on: the leftover

    /// <summary>The connector at the car's place, preferably the planned maneuver's, and all maneuvers that share it.</summary>
    public readonly bool TryGetTrackedConnector(NavNetwork network, in NavIntersectionIngress ingress, out int connectorIndex, out uint maneuverMask)
    {
        (connectorIndex, maneuverMask) = (-1, 0);
        // Goes by the published place alone and does not measure the car's position.
        if (!location.IsValid) return false;
        for (int m = 0; m < ingress.maneuverCount; m++)
        {
            int id = ingress.firstManeuver + m;
            int found = FindConnectorContainingEdge(network, network.intersectionManeuvers[id], id, location.edgeId, occupiedConnectorIndex);
            if (found < 0) continue;
            // Bit m stands for the ingress's maneuver m: an edge shared by maneuvers 0 and 2 gives
            // binary 101. The mask has room for 32 maneuvers.
            maneuverMask |= 1u << m;
            // The first match is only provisional, and the planned maneuver's connector replaces
            // it when its turn comes.
            if (connectorIndex < 0 || m == plannedManeuverIndex) connectorIndex = found;
        }
        return connectorIndex >= 0;
    }

    /// <summary>
    /// True as well when there is no stored connector or no ingress, because then nothing
    /// contradicts the plan. Maneuver ids count over the whole network, so the first id is
    /// subtracted: id 14 in an ingress that starts at 12 is local maneuver 2.
    /// </summary>
    public readonly bool LeftoverManeuverIsPlanned(NavNetwork network) =>
        !IsConnector(network, occupiedConnectorIndex) || !HasIngress(network)
        || network.intersectionConnectors[occupiedConnectorIndex].maneuverId
            - network.intersectionIngresses[ingressIndex].firstManeuver == plannedManeuverIndex;

    /// <summary>
    /// If the car took another path than planned, that one is kept until the car is back at the entry of the intersection. The entry can also be the nearest
    /// edge of the route to a car that is long past it.
    /// </summary>
    public readonly bool CanWriteTrackedLeftover(NavNetwork network)
    {
        if (occupiedConnectorIndex < 0 || LeftoverManeuverIsPlanned(network)) return true;
        // Comparing the masked flags with Entry demands that the edge is an entry and none of the
        // other three kinds.
        const NavEdgeFlags kinds = NavEdgeFlags.Entry | NavEdgeFlags.Internal | NavEdgeFlags.Exit | NavEdgeFlags.Road;
        // The published place alone is not enough, since it may be only the nearest point of the
        // route. The car itself is therefore projected on that edge, with no height limit, and
        // must not be held at one of its ends.
        return location.IsValid && (network.edges[location.edgeId].flags & kinds) == NavEdgeFlags.Entry
            && ProjectOn(network, location.edgeId, lastWorldPosition, float.PositiveInfinity, out var car) && !IsEndpointClampSnap(network, car);
    }

    public void TryAssignTrackedLeftover(NavNetwork network, int trackedConnector)
    {
        // Does nothing if the connector is the same, so the stored place is not moved along while
        // the car drives on it.
        if (trackedConnector != occupiedConnectorIndex && CanWriteTrackedLeftover(network))
            (occupiedConnectorIndex, occupiedConnectorLocation) = (trackedConnector, location);
    }

    public void RefreshLatchedLeftover(NavNetwork network, Vector3 worldPosition, float maximumHeightDifference, float corridorExitMargin)
    {
        if (!HasIngress(network)) return;
        // The published place comes first, if it lies in the latched intersection and on one of
        // its connectors. The search by position runs only when that fails, not when the stored
        // pair merely may not be replaced.
        if (IntersectionOf(network, location) == intersectionId
            && TryGetTrackedConnector(network, network.intersectionIngresses[ingressIndex], out int tracked, out _)) TryAssignTrackedLeftover(network, tracked);
        else if (CanWriteTrackedLeftover(network)
            && TryAssociateLatchedManeuverOccupancy(network, worldPosition, maximumHeightDifference, corridorExitMargin, out int found, out var place, out _))
            (occupiedConnectorIndex, occupiedConnectorLocation) = (found, place);
    }

    public readonly bool TryAssociateLatchedManeuverOccupancy(NavNetwork network, Vector3 worldPosition, float maximumHeightDifference, float margin,
        out int connectorIndex, out RouteLocation connectorLocation, out float distance)
    {
        (connectorIndex, connectorLocation, distance) = (-1, RouteLocation.Invalid, float.PositiveInfinity);
        if (!HasIngress(network)) return false;
        var ingress = network.intersectionIngresses[ingressIndex];
        // The search covers all maneuvers and only then demands the planned one, so a nearer
        // connector of another maneuver makes the answer no. The connector and its place may
        // already be filled in by then; use them only on true.
        if (!TryFindOccupiedConnector(network, ingress, worldPosition, maximumHeightDifference, margin,
                out connectorIndex, out connectorLocation, occupiedConnectorIndex)
            || network.intersectionConnectors[connectorIndex].maneuverId - ingress.firstManeuver != plannedManeuverIndex) return false;
        if (ProjectOn(network, connectorLocation.edgeId, worldPosition, maximumHeightDifference, out var snap)
            && IsEndpointClampSnap(network, snap)) return false;
        distance = MathF.Sqrt(DistanceSquared(network, connectorLocation, worldPosition));
        return true;
    }

    public bool TryOccupyLatchedLeftover(NavNetwork network, Vector3 worldPosition, float maximumHeightDifference, float margin)
    {
        if (!HasIngress(network)) return false;
        var ingress = network.intersectionIngresses[ingressIndex];
        // The planned maneuver is tried alone first, so it wins wherever it contains the car, even
        // if another path is nearer. Only after that are all maneuvers compared by distance.
        bool isFound = plannedManeuverIndex >= 0 && TryFindOccupiedConnector(network, ingress, worldPosition, maximumHeightDifference, margin, out int found,
            out var place, occupiedConnectorIndex, plannedManeuverIndex)
            || TryFindOccupiedConnector(network, ingress, worldPosition, maximumHeightDifference, margin, out found, out place, occupiedConnectorIndex);
        if (isFound) (occupiedConnectorIndex, occupiedConnectorLocation) = (found, place);
        return isFound;
    }

    /// <summary>A car that is on its route again cannot be on another path through the intersection.</summary>
    public void TryRestoreCompetingInternalLeftoverOnMiss(NavNetwork network, NavRoute route, bool hasRouteProjection)
    {
        const NavEdgeFlags outer = NavEdgeFlags.Road | NavEdgeFlags.Entry | NavEdgeFlags.Exit;
        // Goes on only if the stored place is on a purely internal edge of a maneuver that is not
        // planned. LeftoverManeuverIsPlanned is also true without an ingress, so passing this test
        // means that ingressIndex can be used below.
        if (!IsConnector(network, occupiedConnectorIndex) || LeftoverManeuverIsPlanned(network) || !location.IsValid || !occupiedConnectorLocation.IsValid
            || (network.edges[occupiedConnectorLocation.edgeId].flags & (outer | NavEdgeFlags.Internal)) != NavEdgeFlags.Internal) return;

        if (IntersectionOf(network, location) != intersectionId)
        {
            // The published place is outside the latched intersection, so the stored pair moves to
            // the planned connector, at the start of its first internal edge. If it has no such
            // edge, the published place is stored. If no planned connector is found, the old pair
            // stays.
            if (!TryGetPlannedRouteConnectorIndex(network, route, out int planned)) return;
            occupiedConnectorLocation = TryConnectorInternalLocation(network, planned, out var start) ? start : location;
            occupiedConnectorIndex = planned;
            return;
        }
        var flags = network.edges[location.edgeId].flags;
        // Inside the intersection, only an exit or internal edge shows that the car is on its
        // route again. Edges that are also entry or road do not, as they can lie before the point
        // where the paths separate.
        if (!hasRouteProjection || (flags & (NavEdgeFlags.Exit | NavEdgeFlags.Internal)) == 0
            || (flags & (NavEdgeFlags.Entry | NavEdgeFlags.Road)) != 0) return;
        // The connector at the published place is preferred; the one derived from the route is
        // used only if none contains that place.
        if (TryGetTrackedConnector(network, network.intersectionIngresses[ingressIndex], out int connector, out _)
            || TryGetPlannedRouteConnectorIndex(network, route, out connector))
            (occupiedConnectorIndex, occupiedConnectorLocation) = (connector, location);
    }

    public static bool TryConnectorInternalLocation(NavNetwork network, int connectorIndex, out RouteLocation location)
    {
        foreach (int edge in EdgesOf(network, network.intersectionConnectors[connectorIndex]))
        {
            if ((network.edges[edge].flags & NavEdgeFlags.Internal) == 0) continue;
            // This place is not measured: it is the very start of the edge, with t = 0.
            location = new(edge, 0, 0, -1);
            return true;
        }
        location = RouteLocation.Invalid;
        return false;
    }

    // ---- the connector that the route takes

    public readonly bool TryGetPlannedRouteConnectorIndex(NavNetwork network, NavRoute route, out int connectorIndex)
    {
        connectorIndex = -1;
        if (plannedManeuverIndex < 0 || !HasIngress(network)) return false;
        int id = network.intersectionIngresses[ingressIndex].firstManeuver + plannedManeuverIndex;
        var maneuver = network.intersectionManeuvers[id];
        if (!TryFindRouteConnector(network, route, maneuver, id, out var connector, out _)) return false;
        for (int c = maneuver.firstConnector; c < maneuver.firstConnector + maneuver.connectorCount && connectorIndex < 0; c++)
        {
            var other = network.intersectionConnectors[c];
            // TryFindRouteConnector returns a copy of the connector without its index, so the
            // index is found again by comparing the edge range and the maneuver.
            if ((other.firstEdge, other.edgeCount, other.maneuverId) == (connector.firstEdge, connector.edgeCount, connector.maneuverId)) connectorIndex = c;
        }
        return connectorIndex >= 0;
    }

    /// <summary>The connector that has the longest run in common with the route, and the step at which that begins.</summary>
    public readonly bool TryFindRouteConnector(NavNetwork network, NavRoute route, in NavIntersectionManeuver maneuver, int maneuverId,
        out NavIntersectionConnector connector, out int routeStart)
    {
        (connector, routeStart) = (default, -1);
        int longest = 0;
        for (int c = maneuver.firstConnector; c < maneuver.firstConnector + maneuver.connectorCount; c++)
        {
            var candidate = network.intersectionConnectors[c];
            if (candidate.maneuverId != maneuverId) continue;
            bool wasInside = false;
            for (int step = Math.Max(routeEntryStep, 0); step < route.stepCount; step++)
            {
                bool isInside = network.edges[route.steps[step].edgeId].intersectionId == intersectionId;
                // Only the first stay in the intersection counts. Without this stop, a route that
                // comes through again later could be matched by its second pass.
                if (wasInside && !isInside) break;
                wasInside = isInside;
                int common = isInside ? CommonRun(route, step, EdgesOf(network, candidate)) : 0;
                // Only a longer run replaces the best, so in a tie the earlier connector and the
                // earlier step stay.
                if (common > longest) (longest, connector, routeStart) = (common, candidate, step);
            }
        }
        return longest > 0;
    }

    internal static int CommonRun(NavRoute route, int firstStep, ReadOnlySpan<int> edges)
    {
        // The run must begin with the first edge of the chain. For edges 4, 7, 9, a route that
        // goes on with 4, 7, 12 gives 2, but one that goes on with 7, 9 gives 0.
        int common = 0;
        while (common < edges.Length && firstStep + common < route.stepCount && route.steps[firstStep + common].edgeId == edges[common]) common++;
        return common;
    }
}
