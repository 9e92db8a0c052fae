/*
 * Keeps state.chosen, the lane path that the car is expected to take through the intersection
 * ahead. ResolveMouthChoice finds the intersection with FindMouth, drops a choice that no longer
 * fits, and takes a path of the planned maneuver or, without a usable plan, lets
 * ScoreWithoutDestination choose. This happens while the pavement is still shared; after that the
 * choice stands unless the plan has been abandoned. Candidates have to pass IsOpen, which rules
 * out U-turns and paths out of reach. The occupied edge, the travel sign and heldT are read from
 * the state and must be set beforehand.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.RoadFollowing;

// before an intersection: which lane path through it will the car take?
public static partial class NavRoadFollow
{
    const float SameAngle = 1e-4f, SameWork = 1e-4f;

    static void ResolveMouthChoice(in Traveller car, ref NavRoadFollowState state)
    {
        bool hadDestination = state.lastHasDestination;
        // Stored before the first return, while the old value is kept for the comparison near the
        // end, so a change of the hint counts for one call.
        state.lastHasDestination = car.Hint.hasDestination;
        int mouth = FindMouth(car, ref state);
        if (mouth < 0) return;
        // A choice survives if its path contains the occupied edge or starts in the intersection
        // ahead. One left over from an intersection already passed fails both tests.
        if (state.chosen >= 0 && !(IsConnector(car.Network, state.chosen)
                && (Contains(car.Network, state.chosen, state.occupied.edgeId) || BelongsTo(car.Network, state.chosen, mouth)))) state.chosen = -1;

        int planned = car.Hint.plannedConnectorIndex;
        bool isPlannedMouth = car.Hint.hasDestination && car.Hint.nextIntersectionId == mouth;
        // IsDestinationCorridorAbandoned is false for an invalid connector, so isAbandoned also
        // vouches for planned where it is used as an index in the last statement.
        bool isAbandoned = isPlannedMouth && planned >= 0 && IsDestinationCorridorAbandoned(car, state.occupied, planned);
        if (isAbandoned) state.chosen = -1;
        // From here on the maneuver is settled and the choice is left alone. The abandoned path is
        // cleared before this return because it must go even then.
        if (!IsOnSharedPavement(car.Network, state.occupied, mouth)) return;

        int ingress = IngressAtMouth(car.Network, mouth, state);
        // With automatic turns off, a fork gets no path, not even the planned one. An ingress with
        // a single maneuver is no fork and goes on.
        if (!EnableAutoIntersectionTurns && ingress >= 0 && car.Network.intersectionIngresses[ingress].maneuverCount >= 2)
        {
            state.chosen = -1;
            return;
        }
        if (isPlannedMouth && !isAbandoned)
        {
            // The plan fixes the maneuver, not the lane: the path nearest to heldT is taken, which
            // may be another than the planned one.
            int pick = IsConnector(car.Network, planned) && IsConnectorReachable(car.Network, state.occupied, state.lastAcceptedTravelSign, planned)
                ? BestConnectorOf(car.Network, car.Network.intersectionConnectors[planned].maneuverId, state) : -1;
            // A hint without a valid connector clears the choice and ends here, so no way is
            // guessed. A valid connector that yields no open path goes on to the scoring.
            if (pick >= 0 || !IsConnector(car.Network, planned))
            {
                state.chosen = pick;
                return;
            }
        }
        // Without a plan for this intersection an existing choice is kept, so a small change of
        // heldT does not make it jump between paths. Gaining or losing a destination lets it be
        // made anew.
        if (!isPlannedMouth && car.Hint.hasDestination == hadDestination && state.chosen >= 0) return;
        state.chosen = ScoreWithoutDestination(car.Network, mouth, ingress, state, isAbandoned ? car.Network.intersectionConnectors[planned].maneuverId : -1);
    }

    /// <summary>True if the chosen path is one of several maneuvers while automatic turns are switched off.</summary>
    static bool IsForbiddenTurn(NavNetwork network, int chosen)
    {
        if (EnableAutoIntersectionTurns || !IsConnector(network, chosen)) return false;
        int ingress = IngressOf(network, network.intersectionConnectors[chosen].maneuverId);
        return ingress >= 0 && network.intersectionIngresses[ingress].maneuverCount >= 2;
    }

    /// <summary>
    /// The maneuvers of an ingress are one block of ids: firstManeuver 4 and maneuverCount 3 cover
    /// 4, 5 and 6.
    /// </summary>
    static int IngressOf(NavNetwork network, int maneuver)
    {
        for (int i = 0; i < network.intersectionIngresses.Length; i++)
        {
            ref readonly var ingress = ref network.intersectionIngresses[i];
            if (maneuver >= ingress.firstManeuver && maneuver < ingress.firstManeuver + ingress.maneuverCount) return i;
        }
        return -1;
    }

    /// <summary>
    /// The first edge of the path decides; a path without edges belongs to no intersection.
    /// </summary>
    static bool BelongsTo(NavNetwork network, int connector, int intersection)
    {
        var chain = Chain(network, connector);
        return chain.Length > 0 && network.edges[chain[0]].intersectionId == intersection;
    }

    /// <summary>The intersection that the road leads to.</summary>
    static int FindMouth(in Traveller car, ref NavRoadFollowState state)
    {
        var network = car.Network;
        ref readonly var edge = ref network.edges[state.occupied.edgeId];
        // On an entry or an internal edge the car is already at its intersection, so no walk is
        // needed.
        if (edge.intersectionId >= 0 && (edge.flags & (NavEdgeFlags.Entry | NavEdgeFlags.Internal)) != 0) return edge.intersectionId;

        int node = TravelNode(network, state.occupied, state.lastAcceptedTravelSign), visited = 0;
        while (node >= 0 && !HasOutgoingEntry(network, node))
        {
            // gatherEdgeIds serves here as scratch space for the nodes visited, which overwrites
            // what it held; it needs room for LongestWalk entries. A node met twice means a ring
            // and gives −1, as does a walk that is too long.
            if (visited == LongestWalk || state.gatherEdgeIds.AsSpan(0, visited).Contains(node)) return -1;
            state.gatherEdgeIds[visited++] = node;
            node = NextNode(network, node, state.lastAcceptedTravelSign);
        }
        int found = -1;
        bool disagree = false, isPlannedThere = false;
        foreach (int entry in Outgoing(network, node))
        {
            if ((network.edges[entry].flags & NavEdgeFlags.Entry) == 0) continue;
            int id = network.edges[entry].intersectionId;
            disagree |= found >= 0 && id != found;
            isPlannedThere |= id >= 0 && id == car.Hint.nextIntersectionId;
            if (found < 0) found = id;
        }
        // Where entries of several intersections leave one node, the hint decides: with ids 3 and
        // 5 a hint of 5 gives 5, and a hint of 9 gives −1. If the walk ended without a node, found
        // is still −1.
        return !disagree ? found : isPlannedThere ? car.Hint.nextIntersectionId : -1;
    }

    /// <summary>True while more than one maneuver is still possible.</summary>
    static bool IsOnSharedPavement(NavNetwork network, EdgeLocation place, int mouth)
    {
        var owners = network.Connections.ConnectorsOn(place.edgeId);
        // No lane path uses this edge, so nothing is settled yet, provided that the intersection
        // has a maneuver at all.
        if (owners.Length == 0) return HasManeuvers(network, mouth);
        int maneuver = network.intersectionConnectors[owners[0]].maneuverId;
        if (IsOnOtherManeuver(network, place.edgeId, maneuver)) return true;
        int ingress = IngressOf(network, maneuver);
        // Even an edge with one maneuver counts as shared up to the point of divergence: with
        // divergenceS 12, a car at 9 can still choose and a car at 12 cannot.
        return ingress >= 0 && network.intersectionIngresses[ingress].maneuverCount >= 2
            && ArcLengthOnConnector(network, owners[0], place) < network.intersectionManeuvers[maneuver].divergenceS;
    }

    /// <summary>
    /// End is exclusive. An intersection index out of range gives the ingresses of the whole
    /// network.
    /// </summary>
    static (int First, int End) IngressesAt(NavNetwork network, int mouth) => mouth >= 0 && mouth < network.intersections.Length
        ? (network.intersections[mouth].firstIngress, network.intersections[mouth].firstIngress + network.intersections[mouth].ingressCount)
        : (0, network.intersectionIngresses.Length);

    static bool HasManeuvers(NavNetwork network, int mouth)
    {
        var (first, end) = IngressesAt(network, mouth);
        for (int i = first; i < end; i++)
            if (network.intersectionIngresses[i].maneuverCount > 0) return true;
        return false;
    }

    /// <summary>
    /// Prefers an ingress from which the car can reach a path. Failing that, it gives the first one
    /// that has maneuvers, or −1.
    /// </summary>
    static int IngressAtMouth(NavNetwork network, int mouth, in NavRoadFollowState state)
    {
        var (first, end) = IngressesAt(network, mouth);
        int any = -1;
        for (int i = first; i < end; i++)
        {
            var ingress = network.intersectionIngresses[i];
            if (ingress.maneuverCount == 0) continue;
            if (any < 0) any = i;
            for (int m = 0; m < ingress.maneuverCount; m++)
                if (HasReachableConnector(network, ingress.firstManeuver + m, state)) return i;
        }
        return any;
    }

    static bool HasReachableConnector(NavNetwork network, int maneuver, in NavRoadFollowState state)
    {
        var some = network.intersectionManeuvers[maneuver];
        for (int c = some.firstConnector; c < some.firstConnector + some.connectorCount; c++)
            if (IsOpen(network, c, state)) return true;
        return false;
    }

    /// <summary>
    /// True also means that the path has an edge, as an empty chain is not reachable. LateralWork
    /// and NetHeading depend on this when they read the first edge.
    /// </summary>
    static bool IsOpen(NavNetwork network, int connector, in NavRoadFollowState state) =>
        !ChainHasUTurn(network, connector) && IsConnectorReachable(network, state.occupied, state.lastAcceptedTravelSign, connector);

    /// <summary>The lane path of a maneuver that begins nearest to the line the car holds.</summary>
    static int BestConnectorOf(NavNetwork network, int maneuver, in NavRoadFollowState state)
    {
        var some = network.intersectionManeuvers[maneuver];
        int best = -1;
        float least = 0;
        for (int c = some.firstConnector; c < some.firstConnector + some.connectorCount; c++)
        {
            if (!IsOpen(network, c, state)) continue;
            float work = LateralWork(network, c, state.heldT);
            // A later path must be better by more than SameWork, so near ties keep the lower
            // index.
            if (best < 0 || work < least - SameWork) (best, least) = (c, work);
        }
        return best;
    }

    /// <summary>
    /// The sideways distance from heldT to the centre of the lane in which the path begins: heldT
    /// 1.5 and a centre at 3.5 give 2. The lane count comes from the ingress, or from the edge if
    /// there is none.
    /// </summary>
    static float LateralWork(NavNetwork network, int connector, float heldT)
    {
        ref readonly var path = ref network.intersectionConnectors[connector];
        int first = network.intersectionConnectorEdges[path.firstEdge], ingress = IngressOf(network, path.maneuverId);
        int lanes = ingress >= 0 ? network.intersectionIngresses[ingress].laneCount : network.edges[first].laneCount;
        return MathF.Abs(heldT - NavQuery.LaneCenterT(network, first, Math.Max(lanes, 1), RouteTracker.LowestSetBit(path.ingressLaneMask)));
    }

    /// <summary>Degrees between the directions in which a path begins and ends.</summary>
    static float NetHeading(NavNetwork network, int connector)
    {
        var chain = Chain(network, connector);
        // The two ends alone count, so an S-shaped path that ends parallel to its start scores
        // like a straight one.
        int last = chain[^1];
        return Maths.Angle(NavQuery.SampleTangent(network, new(chain[0], 0, 0, 0)),
            NavQuery.SampleTangent(network, new(last, network.edges[last].length, 0, 0)));
    }

    /// <summary>Chooses the maneuver that leads straight on, or else the straightest path.</summary>
    static int ScoreWithoutDestination(NavNetwork network, int mouth, int ingressIndex, in NavRoadFollowState state, int excludedManeuver)
    {
        if (ingressIndex >= 0 && network.intersectionIngresses[ingressIndex] is { throughManeuverIndex: >= 0 } ingress)
        {
            // throughManeuverIndex counts within the ingress: with firstManeuver 10, an index of 2
            // means maneuver 12. The reachability test ensures that BestConnectorOf has a path to
            // return.
            int through = ingress.firstManeuver + ingress.throughManeuverIndex;
            if (through != excludedManeuver && through < network.intersectionManeuvers.Length && HasReachableConnector(network, through, state))
                return BestConnectorOf(network, through, state);
        }
        int best = -1;
        float leastAngle = 0, leastWork = 0;
        var (first, end) = IngressesAt(network, mouth);
        for (int i = first; i < end; i++)
        {
            for (int m = 0; m < network.intersectionIngresses[i].maneuverCount; m++)
            {
                int id = network.intersectionIngresses[i].firstManeuver + m;
                var maneuver = network.intersectionManeuvers[id];
                // The loop condition passes over the excluded maneuver as a whole, which keeps an
                // abandoned plan from being chosen again.
                for (int c = maneuver.firstConnector; id != excludedManeuver && c < maneuver.firstConnector + maneuver.connectorCount; c++)
                {
                    if (!BelongsTo(network, c, mouth) || !IsOpen(network, c, state)) continue;
                    float angle = NetHeading(network, c), work = LateralWork(network, c, state.heldT);
                    bool isSameAngle = MathF.Abs(angle - leastAngle) <= SameAngle, isSameWork = MathF.Abs(work - leastWork) <= SameWork;
                    // The angle decides, then the lateral work, then the lower index. Angles of 5
                    // and 5 with work 1.2 and 0.4 pick the second path.
                    if (best < 0 || (isSameAngle ? isSameWork ? c < best : work < leastWork : angle < leastAngle))
                        (best, leastAngle, leastWork) = (c, angle, work);
                }
            }
        }
        return best;
    }
}
