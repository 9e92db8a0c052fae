/*
 * Finds the quickest drive between two sets of candidate places and writes it as route steps.
 * TryFindRoute tries the pairs of start and end, drives straight along a shared edge where it can,
 * and otherwise runs an A* search over the nodes. The best total so far limits later searches, and
 * after the last pair the lanes are planned for the winner. The search state lives in a scratch
 * object that is reused: generation numbers mark which entries are current, so BeginSearch must
 * come before SetNode, and a path must be written out before the next search overwrites it.
 */
using System.Numerics;

namespace Kestrava.Game.Navigation;

// the quickest route
public static partial class NavQuery
{
    /// <summary>
    /// Times closer than this count as equal, so rounding does not decide between routes.
    /// </summary>
    const float SameTime = 1e-4f;     // seconds
    /// <summary>
    /// Stretches no longer than this are left out of a graph route.
    /// </summary>
    const float LeastStep = 1e-4f;    // metres
    /// <summary>
    /// Keeps the access time finite if the network's top speed is zero.
    /// </summary>
    const float LeastTopSpeed = 0.1f; // metres per second

    /// <summary>
    /// Finds the quickest way from any start to any end, nearest candidates first, and plans its lanes. The time that it takes to reach the road counts.
    /// </summary>
    /// <param name="constrainedIngressIndex">an approach whose maneuvers are limited to the permitted ones, bit by bit; −1 for none</param>
    public static bool TryFindRoute(NavNetwork? network, NavSnapResult[] startCandidates, int startCount, NavSnapResult[] endCandidates, int endCount,
        RouteSearchScratch scratch, NavRoute route, int constrainedIngressIndex = -1, uint permittedManeuvers = uint.MaxValue)
    {
        // Cleared before anything can fail, so a false result does not leave an earlier route
        // behind.
        route.Clear();
        if (network is not { IsUsable: true }) return false;
        // Must precede the constraint, which already writes marks into the scratch by edge index.
        scratch.EnsureCapacity(network.nodes.Length, network.edges.Length);
        int exclusion = BeginManeuverConstraint(network, scratch, constrainedIngressIndex, permittedManeuvers);

        float bestSeconds = float.PositiveInfinity, bestAccess = float.PositiveInfinity;
        var bestStart = EdgeLocation.Invalid;
        foreach (ref readonly var startCandidate in startCandidates.AsSpan(0, Math.Clamp(startCount, 0, startCandidates.Length)))
        {
            var start = startCandidate.location;
            if (!IsValidLocation(network, start) || IsExcludedEdge(scratch, start.edgeId, exclusion)) continue;
            foreach (ref readonly var endCandidate in endCandidates.AsSpan(0, Math.Clamp(endCount, 0, endCandidates.Length)))
            {
                var end = endCandidate.location;
                if (!IsValidLocation(network, end)) continue;
                // The way to the road is charged at the network's top speed: 5 m at the start and
                // 10 m at the end cost 1 s at 15 m/s.
                float access = (startCandidate.horizontalDistance + endCandidate.horizontalDistance)
                    / MathF.Max(network.maximumSpeedMetersPerSecond, LeastTopSpeed);

                // If the end lies behind the start on the same edge, the route has to leave the
                // edge and come round again, which only the graph search can find.
                bool isDirect = start.edgeId == end.edgeId && start.s <= end.s;
                int pathCount = 0;
                // What the drive may cost after access is paid. With a best of 60 s and 2 s of
                // access, the limit is 58.0001 s; the margin lets a route of equal time through,
                // as it may still win by its shorter access. Before the first success the limit is
                // infinite.
                float limit = MathF.Max(bestSeconds - access + SameTime, 0);
                bool isFound = isDirect ? TryDriveAlong(network, start, end, out float seconds)
                    : TryFindGraphRoute(network, start, end, scratch, limit, exclusion, out seconds, out pathCount)
                        && !GraphRouteWouldBeEmpty(network, start, end, scratch.reversePathEdges, pathCount);
                // The empty-route test comes before this and before writing, because
                // WriteGraphRoute clears the route and would destroy a better one already found.
                if (!isFound || !IsBetterCandidate(access + seconds, access, bestSeconds, bestAccess)) continue;

                // Written at once, since the next search reuses the array that holds the path.
                if (isDirect) WriteDirectRoute(network, route, start, end);
                else WriteGraphRoute(network, route, start, end, scratch.reversePathEdges, pathCount);
                (bestSeconds, bestAccess, bestStart) = (access + seconds, access, start);
            }
        }
        if (!bestStart.IsValid) return false;
        // Done once for the final route, not for each improvement on the way.
        NavLanePlanner.Build(network, route, bestStart);
        return true;
    }

    /// <summary>
    /// Both ends of the edge are valid. An s that is not a number fails the comparisons and is
    /// refused.
    /// </summary>
    public static bool IsValidLocation(NavNetwork network, EdgeLocation location) =>
        location.edgeId >= 0 && location.edgeId < network.edges.Length && location.s >= 0 && location.s <= network.edges[location.edgeId].length;

    /// <summary>From one place of an edge to a later one.</summary>
    static bool TryDriveAlong(NavNetwork network, EdgeLocation start, EdgeLocation end, out float seconds)
    {
        // From s = 100 to s = 160 at 20 m/s takes 3 s. An edge without speed cannot be driven, and
        // the check also avoids dividing by zero.
        float speed = network.edges[start.edgeId].speedMetersPerSecond;
        seconds = speed > 0 ? (end.s - start.s) / speed : 0;
        return speed > 0;
    }

    /// <summary>Prefers the faster route, and if both take the same time, the one with the shorter way to the road.</summary>
    public static bool IsBetterCandidate(float objectiveSeconds, float accessSeconds, float bestObjectiveSeconds, float bestAccessSeconds) =>
        objectiveSeconds < bestObjectiveSeconds - SameTime
        || MathF.Abs(objectiveSeconds - bestObjectiveSeconds) <= SameTime && accessSeconds < bestAccessSeconds - SameTime;

    // ---- the search from node to node

    /// <summary>Leaves the edges between those of the two locations in the scratch, last one first.</summary>
    /// <param name="costLimit">seconds; slower routes are not needed</param>
    public static bool TryFindGraphRoute(NavNetwork network, EdgeLocation start, EdgeLocation end, RouteSearchScratch scratch, float costLimit,
        int excludedEdgeGeneration, out float travelSeconds, out int reversePathCount)
    {
        (travelSeconds, reversePathCount) = (0, 0);
        ref readonly var startEdge = ref network.edges[start.edgeId];
        ref readonly var endEdge = ref network.edges[end.edgeId];
        // Both speeds are divisors below.
        if (startEdge.speedMetersPerSecond <= 0 || endEdge.speedMetersPerSecond <= 0) return false;
        // A non-routable edge can be left but not entered, so it is accepted as the end only if
        // the route also starts on it.
        if ((endEdge.flags & NavEdgeFlags.NonRoutable) != 0 && start.edgeId != end.edgeId) return false;

        // The search covers only what lies between the two edges: from the node where the start
        // edge ends to the node where the end edge begins. If they are the same node, the path is
        // empty and the search still succeeds.
        int origin = startEdge.toNode, goal = endEdge.fromNode;
        float toOrigin = (startEdge.length - Math.Clamp(start.s, 0, startEdge.length)) / startEdge.speedMetersPerSecond;
        // A fixed penalty is charged on entering an edge. The end edge therefore pays it here,
        // while the start edge, where the vehicle already is, does not.
        float fromGoal = endEdge.fixedPenaltySeconds + Math.Clamp(end.s, 0, endEdge.length) / endEdge.speedMetersPerSecond;
        BeginSearch(scratch);
        // The parent edge of −1 marks the origin, which is where TraceBack stops.
        SetNode(scratch, origin, toOrigin, -1, -1, toOrigin + Heuristic(network, origin, goal));
        while (scratch.heapCount > 0)
        {
            int node = PopHeap(scratch);
            // A node whose cost improved is in the heap more than once, and its outdated entries
            // turn up after it was closed. Nodes from which even the end edge alone would reach
            // the limit are dropped too.
            if (IsClosed(scratch, node) || scratch.nodeCosts[node] + fromGoal >= costLimit) continue;
            scratch.closedGenerations[node] = scratch.generation;
            if (node == goal)
            {
                // The goal's cost is final when it leaves the heap, not when it is first seen,
                // provided that the heuristic does not overestimate.
                travelSeconds = fromGoal + scratch.nodeCosts[goal];
                reversePathCount = TraceBack(scratch, goal);
                return true;
            }
            Expand(network, scratch, node, goal, excludedEdgeGeneration);
        }
        return false;
    }

    static void Expand(NavNetwork network, RouteSearchScratch scratch, int node, int goal, int excludedEdgeGeneration)
    {
        // The node holds the start and length of its run in the shared list of outgoing edges.
        var (_, first, count) = network.nodes[node];
        foreach (int edgeId in network.outgoingEdges.AsSpan(first, count))
        {
            ref readonly var edge = ref network.edges[edgeId];
            if (edge.speedMetersPerSecond <= 0 || (edge.flags & NavEdgeFlags.NonRoutable) != 0) continue;
            if (IsExcludedEdge(scratch, edgeId, excludedEdgeGeneration) || IsClosed(scratch, edge.toNode)) continue;
            // A node reached after 10 s, followed by 100 m at 20 m/s with a penalty of 2 s, gives
            // 17 s for the next node.
            float cost = edge.fixedPenaltySeconds + (scratch.nodeCosts[node] + edge.length / edge.speedMetersPerSecond);
            // Without a current mark, the stored cost is left over from an earlier search and must
            // not be compared.
            bool isSeen = scratch.seenGenerations[edge.toNode] == scratch.generation;
            if (!isSeen || cost < scratch.nodeCosts[edge.toNode])
                SetNode(scratch, edge.toNode, cost, node, edgeId, cost + Heuristic(network, edge.toNode, goal));
        }
    }

    static bool IsClosed(RouteSearchScratch scratch, int node) => scratch.closedGenerations[node] == scratch.generation;

    static int TraceBack(RouteSearchScratch scratch, int goal)
    {
        int count = 0;
        // Walks from the goal back to the origin, so the edges come out last one first and
        // WriteGraphRoute reads them backwards.
        for (int node = goal; scratch.parentEdges[node] >= 0; node = scratch.nodeParents[node]) scratch.reversePathEdges[count++] = scratch.parentEdges[node];
        return count;
    }

    public static void BeginSearch(RouteSearchScratch scratch)
    {
        // Raising the generation makes all old marks outdated without clearing the arrays. Only
        // when the number runs out are they cleared, as a restarted count would otherwise meet old
        // marks of the same value.
        if (scratch.generation == int.MaxValue)
        {
            Array.Clear(scratch.seenGenerations);
            Array.Clear(scratch.closedGenerations);
            scratch.generation = 0;
        }
        scratch.generation++;
        scratch.heapCount = 0;
    }

    public static void SetNode(RouteSearchScratch scratch, int node, float cost, int parentNode, int parentEdge, float priority)
    {
        // Marking the node as seen is what makes the cost and parents below valid for this search.
        // A better cost adds another heap entry instead of moving the old one.
        scratch.seenGenerations[node] = scratch.generation;
        scratch.nodeCosts[node] = cost;
        scratch.nodeParents[node] = parentNode;
        scratch.parentEdges[node] = parentEdge;
        PushHeap(scratch, node, priority);
    }

    /// <summary>The least number of seconds for the rest: the straight distance at the highest speed in the network.</summary>
    public static float Heuristic(NavNetwork network, int node, int goalNode) => network.maximumSpeedMetersPerSecond <= 0 ? 0
        : Vector3.Distance(network.nodes[node].worldPosition, network.nodes[goalNode].worldPosition) / network.maximumSpeedMetersPerSecond;

    /// <summary>
    /// A binary heap with the least priority at index 0. Larger parents move down until the place
    /// for the new entry is found; an entry at index 5 is compared with its parent at index 2.
    /// </summary>
    public static void PushHeap(RouteSearchScratch scratch, int node, float priority)
    {
        int place = scratch.heapCount++;
        while (place > 0)
        {
            int parent = (place - 1) / 2;
            if (priority >= scratch.heapPriorities[parent]) break;
            MoveInHeap(scratch, parent, place);
            place = parent;
        }
        (scratch.heapNodes[place], scratch.heapPriorities[place]) = (node, priority);
    }

    public static int PopHeap(RouteSearchScratch scratch)
    {
        // The heap must not be empty. The last entry is taken out to fill the gap at the top, and
        // sinks while a child has a smaller priority.
        int first = scratch.heapNodes[0], count = --scratch.heapCount, place = 0;
        var (node, priority) = (scratch.heapNodes[count], scratch.heapPriorities[count]);
        while (2 * place + 1 < count)
        {
            int child = 2 * place + 1;
            // The smaller child has to move up, or it would end up below its larger sibling. The
            // children of index 1 are 3 and 4, and the second may not exist.
            if (child + 1 < count && scratch.heapPriorities[child + 1] < scratch.heapPriorities[child]) child++;
            if (priority <= scratch.heapPriorities[child]) break;
            MoveInHeap(scratch, child, place);
            place = child;
        }
        (scratch.heapNodes[place], scratch.heapPriorities[place]) = (node, priority);
        return first;
    }

    static void MoveInHeap(RouteSearchScratch scratch, int from, int to) =>
        (scratch.heapNodes[to], scratch.heapPriorities[to]) = (scratch.heapNodes[from], scratch.heapPriorities[from]);

    // ---- maneuvers that a route must not take

    /// <summary>Excludes edges that only the forbidden maneuvers of an approach use. Returns the number of this exclusion, or 0 if there is none.</summary>
    public static int BeginManeuverConstraint(NavNetwork network, RouteSearchScratch scratch, int ingressIndex, uint permittedManeuvers)
    {
        // An index outside the array means no constraint, and 0 is reserved to say so.
        if (ingressIndex < 0 || ingressIndex >= network.intersectionIngresses.Length) return 0;
        // A new number lifts the exclusions of earlier calls. After clearing it restarts at 1,
        // because 0 stands for no exclusion.
        if (++scratch.exclusionGeneration == int.MaxValue)
        {
            Array.Clear(scratch.excludedEdgeGenerations);
            scratch.exclusionGeneration = 1;
        }
        ref readonly var ingress = ref network.intersectionIngresses[ingressIndex];
        for (int i = 0; i < ingress.maneuverCount; i++)
            if (!IsPermitted(permittedManeuvers, i)) ExcludeManeuver(network, scratch, ingress, ingress.firstManeuver + i, permittedManeuvers);
        return scratch.exclusionGeneration;
    }

    static void ExcludeManeuver(NavNetwork network, RouteSearchScratch scratch, in NavIntersectionIngress ingress, int maneuverId, uint permittedManeuvers)
    {
        ref readonly var maneuver = ref network.intersectionManeuvers[maneuverId];
        foreach (ref readonly var connector in Connectors(network, maneuver))
        {
            // Measured anew along each connector to the end of the current edge. With a divergence
            // at 12 m and edges of 10 m and 8 m, the ends lie at 10 and 18, so only the second can
            // be excluded; the first belongs to the stretch before the paths part.
            float s = 0;
            foreach (int edgeId in EdgesOf(network, connector))
            {
                s += network.edges[edgeId].length;
                if (s > maneuver.divergenceS && !IsReferencedByPermittedManeuver(network, ingress, permittedManeuvers, edgeId))
                    scratch.excludedEdgeGenerations[edgeId] = scratch.exclusionGeneration;
            }
        }
    }

    /// <summary>
    /// Protects edges that a forbidden maneuver shares with a permitted one, since excluding them
    /// would block the permitted one as well.
    /// </summary>
    public static bool IsReferencedByPermittedManeuver(NavNetwork network, in NavIntersectionIngress ingress, uint permittedManeuvers, int edgeId)
    {
        for (int i = 0; i < ingress.maneuverCount; i++)
        {
            if (!IsPermitted(permittedManeuvers, i)) continue;
            foreach (ref readonly var connector in Connectors(network, network.intersectionManeuvers[ingress.firstManeuver + i]))
                if (EdgesOf(network, connector).Contains(edgeId)) return true;
        }
        return false;
    }

    /// <summary>
    /// Bit i stands for the approach's maneuver i: a mask of binary 101 permits 0 and 2 and forbids
    /// 1.
    /// </summary>
    static bool IsPermitted(uint permittedManeuvers, int maneuver) => (permittedManeuvers >> maneuver % 32 & 1) != 0;

    static ReadOnlySpan<NavIntersectionConnector> Connectors(NavNetwork network, in NavIntersectionManeuver maneuver) =>
        network.intersectionConnectors.AsSpan(maneuver.firstConnector, maneuver.connectorCount);

    /// <summary>The edges of a path through an intersection, in driving order.</summary>
    static ReadOnlySpan<int> EdgesOf(NavNetwork network, in NavIntersectionConnector connector) =>
        network.intersectionConnectorEdges.AsSpan(connector.firstEdge, connector.edgeCount);

    /// <summary>
    /// The test for 0 is needed because entries that were never marked also hold 0, and without a
    /// constraint they would all seem excluded.
    /// </summary>
    public static bool IsExcludedEdge(RouteSearchScratch scratch, int edgeId, int excludedEdgeGeneration) =>
        excludedEdgeGeneration != 0 && scratch.excludedEdgeGenerations[edgeId] == excludedEdgeGeneration;

    // ---- writing the route

    public static void WriteDirectRoute(NavNetwork network, NavRoute route, EdgeLocation start, EdgeLocation end)
    {
        route.EnsureCapacity(1);
        route.steps[0] = new() { edgeId = start.edgeId, enterS = start.s, exitS = end.s };
        // Set directly, so a drive of no length still gets its single step, unlike in a graph
        // route.
        route.stepCount = 1;
        route.RebuildCumulative(network);
    }

    public static void WriteGraphRoute(NavNetwork network, NavRoute route, EdgeLocation start, EdgeLocation end, int[] reversePathEdges, int count)
    {
        // An earlier pair may have left its steps here, and AddRouteStep only appends.
        route.Clear();
        // Room for the edges between, plus the start edge and the end edge.
        route.EnsureCapacity(count + 2);
        AddRouteStep(route, start.edgeId, start.s, network.edges[start.edgeId].length);
        // A stored path of 7, 4 is driven as 4, then 7, each from end to end.
        for (int i = count - 1; i >= 0; i--) AddRouteStep(route, reversePathEdges[i], 0, network.edges[reversePathEdges[i]].length);
        AddRouteStep(route, end.edgeId, 0, end.s);
        route.RebuildCumulative(network);
    }

    public static void AddRouteStep(NavRoute route, int edgeId, float enterS, float exitS)
    {
        // Happens when the start is at the end of its edge or the destination at the beginning of
        // its own. Such a step would add an edge to the route on which nothing is driven.
        if (exitS - enterS <= LeastStep) return;
        route.steps[route.stepCount++] = new() { edgeId = edgeId, enterS = enterS, exitS = exitS };
        route.totalDistance += exitS - enterS;
    }

    /// <summary>
    /// Applies the same threshold as AddRouteStep to the start, the end and the edges between, and
    /// so predicts whether all steps would be left out. Change the two together.
    /// </summary>
    public static bool GraphRouteWouldBeEmpty(NavNetwork network, EdgeLocation start, EdgeLocation end, int[] reversePathEdges, int count)
    {
        if (network.edges[start.edgeId].length - start.s > LeastStep || end.s > LeastStep) return false;
        foreach (int edgeId in reversePathEdges.AsSpan(0, count))
            if (network.edges[edgeId].length > LeastStep) return false;
        return true;
    }
}
