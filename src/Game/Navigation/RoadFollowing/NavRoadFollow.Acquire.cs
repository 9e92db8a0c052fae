/*
 * Finds the car's place on the network anew when given a pose, a heading and the last known place.
 * TryAcquireAndApply gathers the edges around the car into state.gatherScratch, lets a row of
 * filters strike out implausible ones, and has Rank choose from the rest. The filters share that
 * array and a count passed by reference; only the first count entries are valid. They also read
 * state.occupied as the last place, so it is overwritten only after a winner is known. If there is
 * none, the place and the held t stay as they were.
 */
using System.Numerics;

namespace Kestrava.Game.Navigation.RoadFollowing;

// chooses the road on which the car drives from those below it
public static partial class NavRoadFollow
{
    /// <summary>
    /// Masking with these tells a plain road from one that also carries an intersection flag.
    /// </summary>
    const NavEdgeFlags Kinds = NavEdgeFlags.Road | NavEdgeFlags.Entry | NavEdgeFlags.Exit | NavEdgeFlags.Internal;

    static bool TryAcquireAndApply(in Traveller car, ref NavRoadFollowState state, bool pastTravelEnd)
    {
        int count = NavQuery.GatherContaining(car.Network, car.Pose, car.Heading, car.Network.endpointPreferenceRadius, car.MaximumHeightDifference,
            state.gatherScratch, state.gatherEdgeIds);
        // This filter keeps paths because an entry or exit of their intersection is among the
        // candidates. It must run before DropIntersectionsWithoutEntry, which may remove those
        // entries and exits.
        DropForeignInternals(car, ref state, ref count);
        DropLeftoverStubs(car, ref state, ref count);
        DropInternalsOfOtherEntries(car, ref state, ref count);
        DropIntersectionsWithoutEntry(car, ref state, ref count);
        DropOtherManeuvers(car, ref state, ref count);
        int winner = Rank(car, ref state, ref count, pastTravelEnd);
        if (winner < 0) return false;

        state.occupied = state.gatherScratch[winner].location;
        // The held t survives a change of edge unless it lies on the other side of the new centre
        // line. Held at 2 m, a car found at 3 m keeps 2; found at −1.5 m, it takes −1.5.
        if (!state.heldTCaptured || state.heldT * state.occupied.t < 0) (state.heldT, state.heldTCaptured) = (state.occupied.t, true);
        (state.debugTickPath, state.debugAcquireEdgeId) = (NavRoadFollowTickPath.Acquire, state.occupied.edgeId);
        state.debugHeadingDeltaDegrees = SignedYaw(Flatten(car.Heading), Flatten(NavQuery.SampleTangent(car.Network, state.occupied)));
        return true;
    }

    /// <summary>
    /// Closes the gap and keeps the order of the rest. With five entries and index 1, count becomes
    /// 4 and three entries move down. Callers loop from the end, so that only entries already
    /// judged change their index.
    /// </summary>
    static void Remove(ref NavRoadFollowState state, ref int count, int index)
    {
        count--;
        Array.Copy(state.gatherScratch, index + 1, state.gatherScratch, index, count - index);
    }

    /// <summary>Paths across an intersection only count if the car is at that intersection.</summary>
    static void DropForeignInternals(in Traveller car, ref NavRoadFollowState state, ref int count)
    {
        bool wasInternal = state.occupied.IsValid && Is(car, state.occupied.edgeId, NavEdgeFlags.Internal);
        int lastIntersection = wasInternal ? car.Edge(state.occupied.edgeId).intersectionId : -1;
        // isSingle remains true if the candidates are all inner paths of one intersection, with no
        // entry or exit among them. There is then nothing better to choose, and they all stay.
        bool isLastThere = false, isSingle = true;
        // One bit for each candidate, which leaves room for 32. Marking first and removing
        // afterwards keeps the indices of both loops valid.
        uint keep = 0;
        for (int i = 0; i < count; i++)
        {
            int edge = state.gatherScratch[i].location.edgeId;
            isLastThere |= wasInternal && edge == state.occupied.edgeId;
            isSingle &= Is(car, edge, NavEdgeFlags.Internal) && !Is(car, edge, NavEdgeFlags.Entry | NavEdgeFlags.Exit)
                && car.Edge(edge).intersectionId == car.Edge(state.gatherScratch[0].location.edgeId).intersectionId;
        }
        for (int i = 0; i < count; i++)
        {
            int edge = state.gatherScratch[i].location.edgeId, intersection = car.Edge(edge).intersectionId;
            // A path also stays if the car was on it, or on another inner path of the same
            // intersection. Otherwise the loop below looks for an entry or exit of that
            // intersection.
            bool stays = isSingle || !Is(car, edge, NavEdgeFlags.Internal) || isLastThere && edge == state.occupied.edgeId
                || lastIntersection >= 0 && lastIntersection == intersection;
            for (int j = 0; j < count && !stays; j++)
            {
                int other = state.gatherScratch[j].location.edgeId;
                stays = Is(car, other, NavEdgeFlags.Entry | NavEdgeFlags.Exit) && car.Edge(other).intersectionId == intersection;
            }
            if (stays) keep |= 1u << i;
        }
        for (int i = count - 1; i >= 0; i--)
            if ((keep >> i & 1) == 0) Remove(ref state, ref count, i);
    }

    static void DropLeftoverStubs(in Traveller car, ref NavRoadFollowState state, ref int count)
    {
        for (int i = count - 1; i >= 0; i--)
            if (IsEndpointClampLeftoverStub(car.Network, state.gatherScratch[i])) Remove(ref state, ref count, i);
    }

    static void DropInternalsOfOtherEntries(in Traveller car, ref NavRoadFollowState state, ref int count)
    {
        int entry = TravelEntry(car, state);
        // The entry may come straight from the route's hint, so its range is checked before it is
        // used as an index. Without a usable entry, nothing is dropped.
        if (entry < 0 || entry >= car.Network.edges.Length || !Is(car, entry, NavEdgeFlags.Entry) || car.Edge(entry).intersectionId < 0) return;
        for (int i = count - 1; i >= 0; i--)
        {
            int edge = state.gatherScratch[i].location.edgeId;
            if (!Is(car, edge, NavEdgeFlags.Internal) || car.Edge(edge).intersectionId != car.Edge(entry).intersectionId) continue;
            // Several connectors can share an inner edge; it stays if at least one of them begins
            // at the car's entry.
            bool isReached = false;
            foreach (int connector in car.Network.Connections.ConnectorsOn(edge)) isReached |= ConnectorEntryEdge(car.Network, connector) == entry;
            if (!isReached) Remove(ref state, ref count, i);
        }
    }

    /// <summary>If the car's road does not end at an intersection, the car cannot be inside one.</summary>
    static void DropIntersectionsWithoutEntry(in Traveller car, ref NavRoadFollowState state, ref int count)
    {
        if (!state.occupied.IsValid || !Is(car, state.occupied.edgeId, NavEdgeFlags.Road)) return;
        int node = TravelNode(car.Network, state.occupied, state.lastAcceptedTravelSign);
        // Where an entry leaves the node ahead, the car may already be in the intersection, so the
        // candidates stay.
        if (node < 0 || HasOutgoingEntry(car.Network, node)) return;
        for (int i = count - 1; i >= 0; i--)
        {
            int edge = state.gatherScratch[i].location.edgeId;
            // Edges that begin at the node ahead are spared, since the car can drive straight onto
            // them.
            if (Is(car, edge, NavEdgeFlags.Entry | NavEdgeFlags.Exit | NavEdgeFlags.Internal) && car.Edge(edge).fromNode != node)
                Remove(ref state, ref count, i);
        }
    }

    static void DropOtherManeuvers(in Traveller car, ref NavRoadFollowState state, ref int count)
    {
        if (!IsConnector(car.Network, state.chosen) || !state.occupied.IsValid) return;
        int entry = ConnectorEntryEdge(car.Network, state.chosen);
        bool isOnChosen = Contains(car.Network, state.chosen, state.occupied.edgeId);
        // The choice counts only while the car is on the chosen connector or on the road that
        // leads to its entry. Elsewhere it says nothing about the edges nearby.
        if (entry < 0 || !isOnChosen && !(Is(car, state.occupied.edgeId, NavEdgeFlags.Road)
                && TravelNode(car.Network, state.occupied, state.lastAcceptedTravelSign) == car.Edge(entry).fromNode)) return;
        // Comparing maneuvers instead of connectors keeps the neighbouring lanes of the same way
        // through the intersection.
        int maneuver = car.Network.intersectionConnectors[state.chosen].maneuverId;
        for (int i = count - 1; i >= 0; i--)
        {
            int edge = state.gatherScratch[i].location.edgeId;
            if (Is(car, edge, NavEdgeFlags.Internal) && car.Edge(edge).intersectionId == car.Edge(entry).intersectionId
                && !IsOnManeuver(car.Network, edge, maneuver)) Remove(ref state, ref count, i);
        }
    }

    /// <summary>
    /// Returns an index into gatherScratch, or −1. The last edge comes first, then its road band,
    /// then inner paths if the car was on one. Without a last place, the chosen connector is
    /// preferred. What is left is decided by the smallest distance from the centre line.
    /// </summary>
    static int Rank(in Traveller car, ref NavRoadFollowState state, ref int count, bool pastTravelEnd)
    {
        var last = state.occupied;
        for (int i = count - 1; i >= 0; i--)
        {
            int edge = state.gatherScratch[i].location.edgeId;
            // Only a car without a last place loses oncoming roads here. One that is known to be
            // on a road may point against it and still keep that edge or band.
            bool isOncoming = !last.IsValid && (car.Edge(edge).flags & Kinds) == NavEdgeFlags.Road && !IsHeadingCompatible(car, state.gatherScratch[i]);
            // a car that drives along is not turning round, nor off
            bool isTurn = edge != last.edgeId && (Is(car, edge, NavEdgeFlags.UTurn) || state.chosen < 0 && TurnsOff(car.Network, edge, car.Heading));
            if (isOncoming || isTurn) Remove(ref state, ref count, i);
        }
        state.debugGatherCount = count;
        if (count == 0) return -1;
        var candidates = state.gatherScratch.AsSpan(0, count);
        if (last.IsValid)
        {
            for (int i = 0; i < count; i++)
                if (candidates[i].location.edgeId == last.edgeId) return i;
            var edge = car.Edge(last.edgeId);
            // Band 0 means none; without this test, all edges without a band would pass for one
            // road.
            if (edge.directedRoadBandId != 0)
            {
                // The band is passed as an argument so that the static lambda captures nothing and
                // needs no closure.
                int sameRoad = Middlemost(car.Network, candidates,
                    static (network, id, band) => network.edges[id].directedRoadBandId == band, edge.directedRoadBandId);
                if (sameRoad >= 0) return sameRoad;
            }
            if ((edge.flags & NavEdgeFlags.Internal) != 0 && edge.intersectionId >= 0)
            {
                int here = Middlemost(car.Network, candidates, IsInternalOf, edge.intersectionId);
                // From an inner path the search ends here: if only roads are left, the result is
                // −1 and the acquisition fails.
                return here >= 0 ? here : Middlemost(car.Network, candidates, IsInternalOf, -1);
            }
        }
        else if (IsConnector(car.Network, state.chosen))
        {
            int onChosen = Middlemost(car.Network, candidates, static (network, id, connector) => Contains(network, connector, id), state.chosen);
            if (onChosen >= 0) return onChosen;
        }
        int best = -1;
        for (int i = 0; i < count; i++)
        {
            // Past the end of its travel, the car may also take a road that points against its
            // heading.
            if (last.IsValid && !pastTravelEnd && Is(car, candidates[i].location.edgeId, NavEdgeFlags.Road)
                && !IsHeadingCompatible(car, candidates[i])) continue;
            if (best < 0 || MathF.Abs(candidates[i].location.t) < MathF.Abs(candidates[best].location.t)) best = i;
        }
        return best;
    }

    /// <summary>Whether a lane path through an intersection ends in another direction than the car's.</summary>
    internal static bool TurnsOff(NavNetwork network, int edge, Vector3 heading)
    {
        // About 37 degrees, for vectors of unit length. A path that ends 30 degrees off gives 0.87
        // and is no turn; one at 45 degrees gives 0.71 and is.
        const float sameWay = 0.8f; // cosine of the widest angle
        // The direction is taken at the end of the edge, because ways from the same road can share
        // their first metres.
        return (network.edges[edge].flags & NavEdgeFlags.Internal) != 0
            && Vector3.Dot(Flatten(heading), Flatten(NavQuery.SampleTangent(network, new(edge, network.edges[edge].length, 0, 0)))) < sameWay;
    }

    /// <summary>
    /// A negative intersection accepts the inner paths of any intersection.
    /// </summary>
    static bool IsInternalOf(NavNetwork network, int edge, int intersection) =>
        (network.edges[edge].flags & NavEdgeFlags.Internal) != 0 && (intersection < 0 || network.edges[edge].intersectionId == intersection);

    /// <summary>The candidate closest to the middle of its road.</summary>
    static int Middlemost(NavNetwork network, ReadOnlySpan<NavSnapResult> candidates, Func<NavNetwork, int, int, bool> isWanted, int wanted)
    {
        // On a tie the earlier candidate wins. The span starts at the array's first entry, so the
        // index fits gatherScratch too.
        int best = -1;
        for (int i = 0; i < candidates.Length; i++)
            if (isWanted(network, candidates[i].location.edgeId, wanted)
                && (best < 0 || MathF.Abs(candidates[i].location.t) < MathF.Abs(candidates[best].location.t))) best = i;
        return best;
    }

    /// <summary>
    /// A heading or tangent shorter than 0.01 has no usable direction and passes. Otherwise up to
    /// 90 degrees are accepted.
    /// </summary>
    static bool IsHeadingCompatible(in Traveller car, in NavSnapResult candidate) =>
        car.Heading.LengthSquared() < 1e-4f || candidate.tangent.LengthSquared() < 1e-4f || Vector3.Dot(Flatten(car.Heading), Flatten(candidate.tangent)) >= 0;

    static bool Is(in Traveller car, int edge, NavEdgeFlags any) => (car.Network.edges[edge].flags & any) != 0;

    /// <summary>The edge through which the car entered its intersection, or will enter the next one; −1 if that is not certain.</summary>
    static int TravelEntry(in Traveller car, in NavRoadFollowState state)
    {
        var place = state.occupied;
        if (place.IsValid)
        {
            if (Is(car, place.edgeId, NavEdgeFlags.Entry)) return place.edgeId;
            int entry = -1;
            // Inner edges can belong to connectors from different entries, so this may find none;
            // the route's hint then decides.
            if (Is(car, place.edgeId, NavEdgeFlags.Exit | NavEdgeFlags.Internal)) entry = SharedConnectorEntry(car.Network, place.edgeId);
            else if (Is(car, place.edgeId, NavEdgeFlags.Road))
                entry = UniqueOutgoing(car.Network, TravelNode(car.Network, place, state.lastAcceptedTravelSign), NavEdgeFlags.Entry);
            if (entry >= 0) return entry;
        }
        // The planned connector takes precedence over the planned entry edge. Either may yield a
        // negative index, which the caller must check.
        return IsConnector(car.Network, car.Hint.plannedConnectorIndex)
            ? ConnectorEntryEdge(car.Network, car.Hint.plannedConnectorIndex) : car.Hint.plannedEntryEdgeId;
    }
}
