/*
 * Answers questions about the road graph and about the lane paths through intersections. The node
 * queries give the edges that leave or enter a node, and the Unique ones return −1 when several
 * edges match, so that a caller does not go on by guesswork. The path queries work on the chain of
 * edges of a connector, and IsConnectorReachable joins both by following the road from node to
 * node up to an intersection. The last methods use the car's projections to tell whether it has
 * left the planned path for another maneuver. Nothing in the network is changed.
 */
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.RoadFollowing;

// queries to the network: which edges continue from a node, and which lane path uses an edge
public static partial class NavRoadFollow
{
    const int LongestWalk = 32; // nodes

    /// <summary>
    /// The ids of a node's edges lie side by side in outgoingEdges: firstOutgoing 8 and
    /// outgoingCount 3 give entries 8 to 10. A node of −1 or out of range gives an empty span,
    /// which lets callers pass on the result of a failed search.
    /// </summary>
    static ReadOnlySpan<int> Outgoing(NavNetwork network, int node) => node < 0 || node >= network.nodes.Length ? []
        : network.outgoingEdges.AsSpan(network.nodes[node].firstOutgoing, network.nodes[node].outgoingCount);

    /// <summary>The only edge that leaves a node with a flag; −1 when there is none, or several.</summary>
    static int UniqueOutgoing(NavNetwork network, int node, NavEdgeFlags flag)
    {
        int found = -1;
        foreach (int edge in Outgoing(network, node))
        {
            if ((network.edges[edge].flags & flag) == 0) continue;
            if (found >= 0) return -1;
            found = edge;
        }
        return found;
    }

    static bool HasOutgoingEntry(NavNetwork network, int node)
    {
        foreach (int edge in Outgoing(network, node))
            if ((network.edges[edge].flags & NavEdgeFlags.Entry) != 0) return true;
        return false;
    }

    /// <summary>
    /// Serves a car that travels against the edge direction. The range check stands here because
    /// this lookup does not go through Outgoing.
    /// </summary>
    static int UniqueIncomingFlowContinuation(NavNetwork network, int node)
    {
        int found = -1;
        if (node < 0 || node >= network.nodes.Length) return -1;
        foreach (int edge in network.Connections.EdgesInto(node))
        {
            if ((network.edges[edge].flags & NavEdgeFlags.FlowContinuation) == 0) continue;
            if (found >= 0) return -1;
            found = edge;
        }
        return found;
    }

    /// <summary>
    /// A turn that has an intersection id is passed over, so the turns counted here lie outside
    /// intersections.
    /// </summary>
    static int UniqueDeadEndTurn(NavNetwork network, int node)
    {
        int found = -1;
        foreach (int edge in Outgoing(network, node))
        {
            if ((network.edges[edge].flags & NavEdgeFlags.DeadEndTurn) == 0 || network.edges[edge].intersectionId >= 0) continue;
            if (found >= 0) return -1;
            found = edge;
        }
        return found;
    }

    /// <summary>The node to which the car's direction of travel leads.</summary>
    static int TravelNode(NavNetwork network, EdgeLocation place, sbyte travelSign) =>
        !place.IsValid ? -1 : travelSign < 0 ? network.edges[place.edgeId].fromNode : network.edges[place.edgeId].toNode;

    // ---- lane paths

    static bool IsConnector(NavNetwork network, int connector) => connector >= 0 && connector < network.intersectionConnectors.Length;

    /// <summary>
    /// The index goes straight into the array and must be valid. An index from a hint or from the
    /// state is tested with IsConnector first.
    /// </summary>
    static ReadOnlySpan<int> Chain(NavNetwork network, int connector) => RouteTracker.EdgesOf(network, network.intersectionConnectors[connector]);

    static bool Contains(NavNetwork network, int connector, int edge) => Chain(network, connector).Contains(edge);

    public static int ConnectorEntryEdge(NavNetwork network, int connectorIndex)
    {
        foreach (int edge in Chain(network, connectorIndex))
            if ((network.edges[edge].flags & NavEdgeFlags.Entry) != 0) return edge;
        return -1;
    }

    static bool ChainHasUTurn(NavNetwork network, int connector)
    {
        foreach (int edge in Chain(network, connector))
            if ((network.edges[edge].flags & NavEdgeFlags.UTurn) != 0) return true;
        return false;
    }

    /// <summary>
    /// An edge with no path on it gives false, although the loop finds nothing against it, so such
    /// an entry is not taken for a U-turn.
    /// </summary>
    static bool EntryHasOnlyUTurnOwners(NavNetwork network, int edge)
    {
        var owners = network.Connections.ConnectorsOn(edge);
        foreach (int connector in owners)
            if (!ChainHasUTurn(network, connector)) return false;
        return owners.Length > 0;
    }

    /// <summary>
    /// Gives −1 as soon as one path lacks an entry or two paths disagree: entries 4 and 4 give 4,
    /// entries 4 and 7 give −1.
    /// </summary>
    static int SharedConnectorEntry(NavNetwork network, int edge)
    {
        int shared = -1;
        foreach (int connector in network.Connections.ConnectorsOn(edge))
        {
            int entry = ConnectorEntryEdge(network, connector);
            if (entry < 0 || shared >= 0 && shared != entry) return -1;
            shared = entry;
        }
        return shared;
    }

    static bool IsOnManeuver(NavNetwork network, int edge, int maneuver)
    {
        foreach (int connector in network.Connections.ConnectorsOn(edge))
            if (network.intersectionConnectors[connector].maneuverId == maneuver) return true;
        return false;
    }

    /// <summary>
    /// Not the opposite of IsOnManeuver: an edge that two maneuvers share satisfies both, and an
    /// edge without lane paths satisfies neither.
    /// </summary>
    static bool IsOnOtherManeuver(NavNetwork network, int edge, int maneuver)
    {
        foreach (int connector in network.Connections.ConnectorsOn(edge))
            if (network.intersectionConnectors[connector].maneuverId != maneuver) return true;
        return false;
    }

    /// <summary>The edge after this one on a lane path, or the path's first one from the road before it.</summary>
    static int ChosenNextEdge(NavNetwork network, int edge, int connector)
    {
        var chain = Chain(network, connector);
        // On the chain 5, 6, 7 edge 6 gives 7, and edge 7 gives −1 because the path ends there. An
        // edge off the chain gives 5 if it is the road that runs into it.
        int at = chain.IndexOf(edge);
        if (at >= 0) return at + 1 < chain.Length ? chain[at + 1] : -1;
        return LeadsIntoChain(network, edge, chain) ? chain[0] : -1;
    }

    /// <summary>
    /// Ending at the chain's first node is not enough: the edge must be road and carry no lane
    /// path. The length is tested first because chain[0] is read last.
    /// </summary>
    static bool LeadsIntoChain(NavNetwork network, int edge, ReadOnlySpan<int> chain) =>
        chain.Length > 0 && network.Connections.ConnectorsOn(edge).Length == 0 && (network.edges[edge].flags & NavEdgeFlags.Road) != 0
        && network.edges[edge].toNode == network.edges[chain[0]].fromNode;

    /// <summary>
    /// With several paths on the edge the way on is in doubt, hence −1. isUTurn describes the whole
    /// path and is set even on its last edge, where −1 is returned, so the caller has to look at
    /// both results.
    /// </summary>
    static int UniqueContainingConnectorNext(NavNetwork network, int edge, out bool isUTurn)
    {
        isUTurn = false;
        var owners = network.Connections.ConnectorsOn(edge);
        if (owners.Length != 1) return -1;
        isUTurn = ChainHasUTurn(network, owners[0]);
        var chain = Chain(network, owners[0]);
        int next = chain.IndexOf(edge) + 1;
        return next < chain.Length ? chain[next] : -1;
    }

    /// <summary>
    /// True if the car is on the path, if the path starts at the node ahead, or if it starts at the
    /// first node with an entry farther along the road. That first such node decides, so a path
    /// beyond another intersection is out of reach.
    /// </summary>
    static bool IsConnectorReachable(NavNetwork network, EdgeLocation place, sbyte travelSign, int connector)
    {
        var chain = Chain(network, connector);
        if (chain.Contains(place.edgeId)) return true;
        int node = TravelNode(network, place, travelSign);
        if (chain.Length == 0 || node < 0) return false;
        if (Outgoing(network, node).Contains(chain[0])) return true;
        // Without the limit, a road that closes into a ring with no entry would keep this loop
        // going for ever.
        for (int i = 0; i < LongestWalk && node >= 0; i++)
        {
            if (HasOutgoingEntry(network, node)) return Outgoing(network, node).Contains(chain[0]);
            node = NextNode(network, node, travelSign);
        }
        return false;
    }

    /// <summary>The next node along the only road that continues; −1 if there is none.</summary>
    static int NextNode(NavNetwork network, int node, sbyte travelSign)
    {
        // In reverse the car leaves a node by the edge that flows into it, so the next node is
        // that edge's start.
        int flow = travelSign < 0 ? UniqueIncomingFlowContinuation(network, node) : UniqueOutgoing(network, node, NavEdgeFlags.FlowContinuation);
        return flow < 0 ? -1 : travelSign < 0 ? network.edges[flow].fromNode : network.edges[flow].toNode;
    }

    /// <summary>
    /// Adds the lengths before the occupied edge to the position on it: with edges of length 10 and
    /// 8, s = 3 on the second gives 13. If the edge is not on this path, the length of the whole
    /// path is added.
    /// </summary>
    static float ArcLengthOnConnector(NavNetwork network, int connector, EdgeLocation place)
    {
        float length = place.s;
        foreach (int edge in Chain(network, connector))
        {
            if (edge == place.edgeId) break;
            length += network.edges[edge].length;
        }
        return length;
    }

    // ---- the car has taken another path than the route's

    static bool IsDestinationCorridorAbandoned(in Traveller car, EdgeLocation place, int connector)
    {
        if (!IsConnector(car.Network, connector) || !place.IsValid) return false;
        int maneuver = car.Network.intersectionConnectors[connector].maneuverId;
        // An edge without other maneuvers cannot show that the car has left the plan, while an
        // edge with nothing but others proves it. On a shared edge the car must be past the point
        // of divergence and nearer to another maneuver's next edge.
        if (!IsOnOtherManeuver(car.Network, place.edgeId, maneuver)) return false;
        if (!IsOnManeuver(car.Network, place.edgeId, maneuver)) return true;
        return ArcLengthOnConnector(car.Network, connector, place) >= car.Network.intersectionManeuvers[maneuver].divergenceS
            && CompetingPrivateBeatsDestination(car, place, connector, maneuver);
    }

    /// <summary>True if, on an edge that several maneuvers share, the next edge of another maneuver is nearer.</summary>
    static bool CompetingPrivateBeatsDestination(in Traveller car, EdgeLocation place, int connector, int maneuver)
    {
        int own = ChosenNextEdge(car.Network, place.edgeId, connector);
        if (own < 0) return false;
        float? ownDistance = DistanceFromMiddle(car, own), best = null;
        foreach (int other in car.Network.Connections.ConnectorsOn(place.edgeId))
        {
            if (other == connector || car.Network.intersectionConnectors[other].maneuverId == maneuver) continue;
            int next = ChosenNextEdge(car.Network, place.edgeId, other);
            // A path that continues over our own next edge proves nothing and is left out. best
            // starts as null, and since a comparison with null is false, the negated test accepts
            // the first distance.
            if (next >= 0 && next != own && DistanceFromMiddle(car, next) is { } distance && !(distance >= best)) best = distance;
        }
        // The rival must be nearer by more than 0.01: against 1.20 of our own, 1.10 wins and 1.195
        // does not. If our own edge gives no distance, a measured rival wins outright.
        return best is { } nearest && (ownDistance is not { } mine || nearest + 0.01f < mine);
    }

    /// <summary>
    /// Null means no answer, not a great distance: the projection failed, was clamped or lies
    /// outside. The side does not matter, as the size of t is taken.
    /// </summary>
    static float? DistanceFromMiddle(in Traveller car, int edge) =>
        car.TryProject(edge, out var snap) && car.IsInside(snap) && !snap.wasClamped ? MathF.Abs(snap.location.t) : null;
}
