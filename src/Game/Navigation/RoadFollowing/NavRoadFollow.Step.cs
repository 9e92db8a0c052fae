/*
 * Moves the car from its edge to the following one when a candidate passes the tests. TryStep asks
 * the finder for the direction of travel, which tries the kinds of successor in a fixed order;
 * Evaluate projects the car onto a candidate and applies the gates. The outcome, or the first
 * refusal, is recorded in state.debugStepDecision. On success the occupied place and heldT are
 * converted to the new edge, and on failure both stay as they were. state.chosen is read but not
 * changed.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation.RoadFollowing;

// moves on to the next edge if there is no doubt which one that is
public static partial class NavRoadFollow
{
    static bool TryStep(in Traveller car, ref NavRoadFollowState state, in NavSnapResult current, bool allowChosenStep)
    {
        int from = current.location.edgeId;
        state.debugStepDecision = new()
        {
            evaluated = true, allowChosenStep = allowChosenStep, currentEdgeId = from, currentFlags = car.Edge(from).flags, chosen = state.chosen,
            candidateEdgeId = -1, heldT = state.heldT,
        };
        // A reference into the state: what the finders write to step lands in the record directly,
        // although they get the state itself as read-only.
        ref var step = ref state.debugStepDecision;
        int next = state.lastAcceptedTravelSign < 0 ? FindBackwardSuccessor(car, state, ref step, from)
            : FindForwardSuccessor(car, state, ref step, current.location, allowChosenStep);
        if (next < 0)
        {
            // A gate still empty at this point means that there was no candidate to refuse.
            if (step.gate == FollowStepGate.None) step.gate = FollowStepGate.NoSuccessor;
            return false;
        }
        if (!car.TryProject(next, out var there))
        {
            step.gate = FollowStepGate.NoProject;
            return false;
        }
        // If the held line lies on the other side of the middle from the car, the car's own offset
        // replaces it: heldT 1.5 with t −0.4 becomes −0.4. This comes before the conversion
        // because both values refer to the old edge.
        if (state.heldTCaptured && state.heldT * current.location.t < 0) state.heldT = current.location.t;
        state.heldT = CarryOver(car.Network, state.heldT, from, next, state.lastAcceptedTravelSign);
        (step.gate, step.succeeded, step.heldT, state.occupied) = (FollowStepGate.None, true, state.heldT, there.location);
        return true;
    }

    /// <summary>
    /// In reverse the road continues over the edge that flows into this edge's start. An entry at
    /// that node is tried if this fails.
    /// </summary>
    static int FindBackwardSuccessor(in Traveller car, in NavRoadFollowState state, ref FollowStepDecision step, int from)
    {
        int flow = UniqueIncomingFlowContinuation(car.Network, car.Edge(from).fromNode);
        if (flow >= 0 && Evaluate(car, ref step, flow, FollowStepBranch.FlowContinuation)) return flow;
        return TryUniqueEntry(car, ref step, from, TravelNode(car.Network, state.occupied, state.lastAcceptedTravelSign));
    }

    static int FindForwardSuccessor(in Traveller car, in NavRoadFollowState state, ref FollowStepDecision step, EdgeLocation place, bool allowChosenStep)
    {
        int from = place.edgeId, node = car.Edge(from).toNode;
        bool hasEntry = HasOutgoingEntry(car.Network, node);
        // Where an entry leaves the node, neither the plain continuation nor a dead-end turn is
        // considered, so the step does not lead past the intersection.
        int flow = hasEntry ? -1 : UniqueOutgoing(car.Network, node, NavEdgeFlags.FlowContinuation);
        if (flow >= 0 && Evaluate(car, ref step, flow, FollowStepBranch.FlowContinuation)) return flow;

        int entry = TryUniqueEntry(car, ref step, from, node);
        if (entry >= 0) return entry;
        if (state.chosen >= 0 && allowChosenStep && TryChosen(car, ref step, place, state.chosen, out int chosen)) return chosen;

        int only = UniqueContainingConnectorNext(car.Network, from, out bool isUTurn);
        // only may be −1 here, when the edge is the last of the U-turn path; Refuse accepts that
        // and records no flags.
        if (isUTurn) Refuse(ref step, FollowStepBranch.UniqueContainingConnector, FollowStepGate.ConnectorUTurn, only, car);
        else if (only >= 0 && Evaluate(car, ref step, only, FollowStepBranch.UniqueContainingConnector)) return only;

        int turn = hasEntry ? -1 : UniqueDeadEndTurn(car.Network, node);
        return turn >= 0 && Evaluate(car, ref step, turn, FollowStepBranch.DeadEndTurn) ? turn : -1;
    }

    static int TryUniqueEntry(in Traveller car, ref FollowStepDecision step, int from, int node)
    {
        // From an edge that is not road the answer is −1, and no refusal is recorded.
        int entry = Is(car, from, NavEdgeFlags.Road) ? UniqueOutgoing(car.Network, node, NavEdgeFlags.Entry) : -1;
        if (entry < 0 || !Evaluate(car, ref step, entry, FollowStepBranch.UniqueEntry, requireUnclamped: true)) return -1;
        if (!EntryHasOnlyUTurnOwners(car.Network, entry)) return entry;
        // Evaluate has just emptied the gate, so this refusal is recorded even if an earlier
        // candidate had failed.
        Refuse(ref step, FollowStepBranch.UniqueEntry, FollowStepGate.UTurnOnlyEntry, entry, car);
        return -1;
    }

    static bool TryChosen(in Traveller car, ref FollowStepDecision step, EdgeLocation place, int chosen, out int next)
    {
        next = IsConnector(car.Network, chosen) ? ChosenNextEdge(car.Network, place.edgeId, chosen) : -1;
        // The order matters: a next edge proves that chosen is a valid index, which the later
        // tests need.
        var gate = next < 0 ? FollowStepGate.ChosenUnavailable
            : ChainHasUTurn(car.Network, chosen) ? FollowStepGate.ChosenUTurn
            : !IsConnectorReachable(car.Network, place, 1, chosen) ? FollowStepGate.ChosenUnreachable
            : IsDestinationCorridorAbandoned(car, place, chosen) ? FollowStepGate.ChosenAbandoned : FollowStepGate.None;
        // The distance limit applies to an entry; later edges of the path are taken without it.
        if (gate == FollowStepGate.None) return Evaluate(car, ref step, next, FollowStepBranch.Chosen, requireEntryRange: Is(car, next, NavEdgeFlags.Entry));
        Refuse(ref step, FollowStepBranch.Chosen, gate, next, car);
        return false;
    }

    static bool Evaluate(in Traveller car, ref FollowStepDecision step, int edge, FollowStepBranch branch,
        bool requireUnclamped = false, bool requireEntryRange = false)
    {
        // One bit for each branch tried, in a byte, which has room for branch values 0 to 7.
        step.attemptedBranchMask |= (byte)(1 << (int)branch);
        bool isProjected = car.TryProject(edge, out var snap);
        // snap is used by the later tests, so a failed projection has to be ruled out first. For
        // an entry the limit is the smaller of radius and length: with a radius of 6 and an edge
        // of 4, a car 5 away is refused.
        var gate = !isProjected ? FollowStepGate.NoProject
            : requireUnclamped && snap.wasClamped ? FollowStepGate.EndpointClamp
            : !car.IsInside(snap) ? FollowStepGate.OutsideCorridor
            : requireEntryRange && snap.horizontalDistance > MathF.Min(car.Network.endpointPreferenceRadius, car.Edge(edge).length) ? FollowStepGate.EntryRange
            : FollowStepGate.None;
        if (gate != FollowStepGate.None)
        {
            Refuse(ref step, branch, gate, edge, car, isProjected ? snap : null);
            return false;
        }
        (step.branch, step.gate, step.candidateEdgeId, step.candidateFlags) = (branch, FollowStepGate.None, edge, car.Edge(edge).flags);
        (step.candidate, step.hasCandidateProjection) = (snap, true);
        return true;
    }

    /// <summary>Only the first refusal is remembered.</summary>
    static void Refuse(ref FollowStepDecision step, FollowStepBranch branch, FollowStepGate gate, int edge, in Traveller car, NavSnapResult? snap = null)
    {
        if (step.gate != FollowStepGate.None) return;
        (step.branch, step.gate, step.candidateEdgeId, step.candidateFlags) = (branch, gate, edge, edge >= 0 ? car.Edge(edge).flags : NavEdgeFlags.None);
        (step.candidate, step.hasCandidateProjection) = (snap ?? default, snap != null);
    }

    /// <summary>The offset from the next edge that continues the same line in the world.</summary>
    static float CarryOver(NavNetwork network, float heldT, int from, int next, sbyte travelSign)
    {
        // Forward travel joins the end of the old edge to the start of the next, and reverse
        // travel joins the start to the end.
        bool isForward = travelSign >= 0;
        var line = NavQuery.SamplePosition(network, new(from, isForward ? network.edges[from].length : 0, heldT, 0));
        var start = NavQuery.SampleFrame(network, new(next, isForward ? 0 : network.edges[next].length, 0, 0));
        // Projects the held point onto the sideways axis of the next edge. With up along +Y and
        // the tangent along +Z that axis is +X, so a point at X = 1.5 and a middle at X = 0.5 give
        // 1. The tangent is not turned in reverse, so the sign still follows the edge's direction.
        return Vector3.Dot(line - start.worldPosition, Maths.SafeNormalize(Vector3.Cross(start.surfaceUp, start.tangent)));
    }
}
