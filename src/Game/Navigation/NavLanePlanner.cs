using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation;

/// <summary>
/// Chooses the lane for every step of a route: cars keep their lane along a road, change before an intersection into the lane that leads to their next road,
/// and leave the intersection in the lane where their path ends.
/// </summary>
public static class NavLanePlanner
{
    const float LaneChangePerMetre = 10;  // metres of road for each metre sideways
    const float ShortestLaneChange = 15;  // metres

    const NavEdgeFlags WithLanes = NavEdgeFlags.Road | NavEdgeFlags.Entry | NavEdgeFlags.Exit;

    /// <summary>Plans the whole route. If the lanes do not continue, the rest stays unplanned.</summary>
    public static void Build(NavNetwork network, NavRoute route, EdgeLocation start)
    {
        if (route.stepCount == 0) return;
        if (start.IsValid && start.edgeId != route.steps[0].edgeId)
        {
            if (Passes(route, start.edgeId)) return;
            start = EdgeLocation.Invalid;
        }
        int firstEdge = route.steps[0].edgeId;
        int lane = Has(network, firstEdge, WithLanes) ? NavQuery.NearestLaneIndex(network, firstEdge, network.edges[firstEdge].laneCount, start.t) : 0;
        if (TryPlanSteps(network, route, lane) && start.IsValid) BeginWhereTheCarIs(network, ref route.steps[0], start);
    }

    static bool Passes(NavRoute route, int edgeId)
    {
        foreach (ref readonly var step in route.steps.AsSpan(0, route.stepCount))
            if (step.edgeId == edgeId) return true;
        return false;
    }

    static bool TryPlanSteps(NavNetwork network, NavRoute route, int lane)
    {
        for (int i = 0; i < route.stepCount;)
        {
            if (Has(network, route.steps[i].edgeId, NavEdgeFlags.Road))
            {
                if (!TryPlanRoad(network, route, i, ref lane)) return false;
                i++;
            }
            else if (TryFindConnector(network, route, i, lane, out var ingress, out var connector, out int ingressLane, out int egressLane, out int matched))
            {
                ApplyConnectorLaneOffsets(network, route, i, connector, ingress, ingressLane, egressLane, matched);
                lane = egressLane;
                i += matched;
            }
            else KeepOffset(ref route.steps[i++], 0);
        }
        return true;
    }

    static bool TryPlanRoad(NavNetwork network, NavRoute route, int index, ref int lane)
    {
        ref var step = ref route.steps[index];
        int before = index == 0 ? -1 : route.steps[index - 1].edgeId;
        if (index > 1 && Has(network, before, NavEdgeFlags.Stitch)) before = route.steps[index - 2].edgeId;
        if (before >= 0 && Has(network, before, NavEdgeFlags.Road) && !TryResolveLaneSuccessor(network, before, lane, step.edgeId, out lane)) return false;

        int laneCount = Math.Max(network.edges[step.edgeId].laneCount, 1);
        if (lane >= laneCount) return false;
        int exitLane = TryFindConnector(network, route, index + 1, lane, out _, out _, out int ingressLane, out _, out _) ? ingressLane : lane;
        if (exitLane >= laneCount) return false;

        step.enterT = NavQuery.LaneCenterT(network, step.edgeId, laneCount, lane);
        step.exitT = NavQuery.LaneCenterT(network, step.edgeId, laneCount, exitLane);
        float laneChange = MathF.Max(LaneChangePerMetre * MathF.Abs(step.exitT - step.enterT), ShortestLaneChange);
        step.lateralTransitionStartS = MathF.Max(step.enterS, step.exitS - laneChange);
        lane = exitLane;
        return true;
    }

    /// <summary>A car inside an intersection starts from its own position, not from the centre of a lane.</summary>
    static void BeginWhereTheCarIs(NavNetwork network, ref NavRouteStep step, EdgeLocation start)
    {
        if (!Has(network, step.edgeId, NavEdgeFlags.Entry | NavEdgeFlags.Exit) || start.s < step.enterS || start.s > step.exitS) return;
        var corridor = NavQuery.SampleCorridor(network, start);
        if (start.t < corridor.X || start.t > corridor.Y) return;
        step.enterT = start.t;
        step.lateralTransitionStartS = step.enterS;
    }

    static void KeepOffset(ref NavRouteStep step, float t) => (step.enterT, step.exitT, step.lateralTransitionStartS) = (t, t, step.enterS);

    static bool Has(NavNetwork network, int edgeId, NavEdgeFlags anyOf) => (network.edges[edgeId].flags & anyOf) != 0;

    // ---- from road to road

    /// <summary>The lane of the next edge that a lane leads into: from the network's table, or else the same lane where the roads simply join.</summary>
    public static bool TryResolveLaneSuccessor(NavNetwork network, int fromEdgeId, int fromLane, int toEdgeId, out int toLane)
    {
        toLane = -1;
        var edges = network.edges;
        if (fromEdgeId < 0 || fromEdgeId >= edges.Length || toEdgeId < 0 || toEdgeId >= edges.Length) return false;
        ref readonly var from = ref edges[fromEdgeId];
        ref readonly var to = ref edges[toEdgeId];
        if (fromLane < 0 || fromLane >= from.laneCount) return false;

        foreach (ref readonly var successor in network.laneSuccessors.AsSpan())
        {
            if (successor.fromEdgeId != fromEdgeId || successor.fromLaneIndex != fromLane || successor.toEdgeId != toEdgeId) continue;
            if (successor.toLaneIndex < 0 || successor.toLaneIndex >= to.laneCount) continue;
            toLane = successor.toLaneIndex;
            return true;
        }
        if (from.laneCount != to.laneCount || !IsDirectedAdjacentSuccessor(network, from, to, toEdgeId)) return false;
        toLane = fromLane;
        return true;
    }

    /// <summary>The edges meet in a node, or a stitch joins them.</summary>
    public static bool IsDirectedAdjacentSuccessor(NavNetwork network, in NavEdge fromEdge, in NavEdge toEdge, int toEdgeId)
    {
        if (fromEdge.toNode == toEdge.fromNode) return true;
        if (fromEdge.toNode < 0 || fromEdge.toNode >= network.nodes.Length) return false;
        var (_, first, count) = network.nodes[fromEdge.toNode];
        foreach (int edgeId in network.outgoingEdges.AsSpan(first, count))
            if (edgeId != toEdgeId && edgeId >= 0 && edgeId < network.edges.Length
                && Has(network, edgeId, NavEdgeFlags.Stitch) && network.edges[edgeId].toNode == toEdge.fromNode) return true;
        return false;
    }

    // ---- across intersections

    /// <summary>Plans the lanes across one intersection again. The road before it stays as it was.</summary>
    public static void ApplyRouteConnectorAt(NavNetwork network, NavRoute route, int stepIndex)
    {
        int lane = 0;
        if (stepIndex > 0 && Has(network, route.steps[stepIndex - 1].edgeId, NavEdgeFlags.Road))
        {
            ref readonly var before = ref route.steps[stepIndex - 1];
            lane = NavQuery.NearestLaneIndex(network, before.edgeId, Math.Max(network.edges[before.edgeId].laneCount, 1), before.exitT);
        }
        if (TryFindConnector(network, route, stepIndex, lane, out var ingress, out var connector, out int ingressLane, out int egressLane, out int matched))
            ApplyConnectorLaneOffsets(network, route, stepIndex, connector, ingress, ingressLane, egressLane, matched);
    }

    /// <summary>
    /// Finds the lane path that the route takes across an intersection from this step on. Prefers the path that covers most steps, then the one without a lane
    /// change, then the one with the least movement to the side.
    /// </summary>
    public static bool TryFindConnector(NavNetwork network, NavRoute route, int routeStepIndex, int preferredLane, out NavIntersectionIngress ingress,
        out NavIntersectionConnector connector, out int ingressLane, out int egressLane, out int matchedCount)
    {
        (ingress, connector, ingressLane, egressLane, matchedCount) = (default, default, 0, 0, 0);
        if (routeStepIndex < 0 || routeStepIndex >= route.stepCount) return false;
        int intersection = network.edges[route.steps[routeStepIndex].edgeId].intersectionId;
        if (intersection < 0 || intersection >= network.intersections.Length) return false;

        var (firstIngress, ingressCount) = network.intersections[intersection];
        int leastChanges = 0, leastWork = 0;
        foreach (ref readonly var approach in network.intersectionIngresses.AsSpan(firstIngress, ingressCount))
            foreach (ref readonly var maneuver in network.intersectionManeuvers.AsSpan(approach.firstManeuver, approach.maneuverCount))
                foreach (ref readonly var path in network.intersectionConnectors.AsSpan(maneuver.firstConnector, maneuver.connectorCount))
                {
                    if (!TryMatchConnector(network, route, routeStepIndex, path, out int matched)) continue;
                    if (!TrySelectLanePair(preferredLane, path.ingressLaneMask, Math.Max(approach.laneCount, 1), path.egressLaneMask,
                            Math.Max(path.egressLaneCount, 1), out int laneIn, out int laneOut, out int changes, out int work)) continue;
                    bool isBetter = matched != matchedCount ? matched > matchedCount
                        : changes != leastChanges ? changes < leastChanges
                        : work < leastWork;
                    if (!isBetter) continue;
                    (ingress, connector, ingressLane, egressLane, matchedCount) = (approach, path, laneIn, laneOut, matched);
                    (leastChanges, leastWork) = (changes, work);
                }
        return matchedCount > 0;
    }

    /// <summary>How many steps of the route run along a path. A route that starts or ends in the intersection covers only a part of it.</summary>
    public static bool TryMatchConnector(NavNetwork network, NavRoute route, int routeStepIndex, in NavIntersectionConnector connector, out int matchCount)
    {
        matchCount = 0;
        int remaining = route.stepCount - routeStepIndex, length = connector.edgeCount;
        if (remaining <= 0 || length <= 0) return false;

        int whole = Math.Min(remaining, length);
        if (RunEqualsConnector(network, route, routeStepIndex, connector, 0, whole)
            || RunEqualsConnector(network, route, routeStepIndex, connector, length - whole, whole)) matchCount = whole;
        else if (LeftoverStartsInternalOrExit(network, route, routeStepIndex))
            for (int count = whole - 1; count > 0 && matchCount == 0; count--)
                if (RunEqualsConnector(network, route, routeStepIndex, connector, 0, count)
                    || RunEqualsConnector(network, route, routeStepIndex, connector, length - count, count)) matchCount = count;
        return matchCount > 0;
    }

    public static bool RunEqualsConnector(NavNetwork network, NavRoute route, int routeStepIndex, in NavIntersectionConnector connector, int connectorOffset,
        int count)
    {
        for (int i = 0; i < count; i++)
            if (route.steps[routeStepIndex + i].edgeId != network.intersectionConnectorEdges[connector.firstEdge + connectorOffset + i]) return false;
        return true;
    }

    /// <summary>The route begins inside the intersection.</summary>
    public static bool LeftoverStartsInternalOrExit(NavNetwork network, NavRoute route, int routeStepIndex) =>
        Has(network, route.steps[routeStepIndex].edgeId, NavEdgeFlags.Exit | NavEdgeFlags.Internal)
        && !Has(network, route.steps[routeStepIndex].edgeId, NavEdgeFlags.Entry);

    /// <summary>The lanes that a path joins. It must name exactly one on each side.</summary>
    /// <param name="lateralWork">how many lanes the car moves over, before the intersection and in it</param>
    public static bool TrySelectLanePair(int preferredLane, uint ingressMask, int ingressLaneCount, uint egressMask, int egressLaneCount,
        out int ingressLane, out int egressLane, out int laneChanges, out int lateralWork)
    {
        (ingressLane, egressLane, laneChanges, lateralWork) = (0, 0, int.MaxValue, int.MaxValue);
        if (CountLanes(ingressMask, ingressLaneCount) != 1 || CountLanes(egressMask, egressLaneCount) != 1) return false;
        ingressLane = LaneAtRank(ingressMask, ingressLaneCount, 0);
        egressLane = LaneAtRank(egressMask, egressLaneCount, 0);
        laneChanges = ingressLane == preferredLane ? 0 : 1;
        lateralWork = Math.Abs(ingressLane - preferredLane) + Math.Abs(egressLane - ingressLane);
        return true;
    }

    public static void ApplyConnectorLaneOffsets(NavNetwork network, NavRoute route, int firstStep, in NavIntersectionConnector connector,
        in NavIntersectionIngress ingress, int ingressLane, int egressLane, int applyCount)
    {
        foreach (ref var step in route.steps.AsSpan(firstStep, applyCount))
        {
            float t = 0;
            if (Has(network, step.edgeId, NavEdgeFlags.Entry)) t = NavQuery.LaneCenterT(network, step.edgeId, ingress.laneCount, ingressLane);
            else if (Has(network, step.edgeId, NavEdgeFlags.Exit)) t = NavQuery.LaneCenterT(network, step.edgeId, connector.egressLaneCount, egressLane);
            KeepOffset(ref step, t);
        }
    }

    // ---- lanes as the bits of a mask

    public static int CountLanes(uint mask, int laneCount) => BitOperations.PopCount(KeepLanes(mask, laneCount));

    /// <summary>The lane with this rank among those of the mask, counted from the right; 0 if there are not enough.</summary>
    public static int LaneAtRank(uint mask, int laneCount, int rank)
    {
        mask = KeepLanes(mask, laneCount);
        for (; rank > 0 && mask != 0; rank--) mask &= mask - 1; // drops the lowest
        return mask == 0 ? 0 : BitOperations.TrailingZeroCount(mask);
    }

    static uint KeepLanes(uint mask, int laneCount) => laneCount < 1 ? 0 : laneCount >= 32 ? mask : mask & (1u << laneCount) - 1;

    public static int LanePairCount(uint ingressMask, int ingressLaneCount, uint egressMask, int egressLaneCount) =>
        Math.Max(CountLanes(ingressMask, ingressLaneCount), CountLanes(egressMask, egressLaneCount));

    /// <summary>Pairs the lanes of two sides, with those of the narrower one spread evenly.</summary>
    public static bool TryGetLanePair(uint ingressMask, int ingressLaneCount, uint egressMask, int egressLaneCount, int pairIndex,
        out int ingressLane, out int egressLane)
    {
        (ingressLane, egressLane) = (0, 0);
        int lanesIn = CountLanes(ingressMask, ingressLaneCount), lanesOut = CountLanes(egressMask, egressLaneCount), pairs = Math.Max(lanesIn, lanesOut);
        if (lanesIn == 0 || lanesOut == 0 || pairIndex < 0 || pairIndex >= pairs) return false;
        ingressLane = LaneAtRank(ingressMask, ingressLaneCount, ScaledRank(pairIndex, pairs, lanesIn));
        egressLane = LaneAtRank(egressMask, egressLaneCount, ScaledRank(pairIndex, pairs, lanesOut));
        return true;
    }

    public static int ScaledRank(int pairIndex, int pairCount, int laneCount) =>
        pairCount < 2 || laneCount < 2 ? 0 : Maths.RoundToInt((float)(laneCount - 1) * pairIndex / (pairCount - 1));
}
