/*
 * Tests a finished NavNetwork and gathers broken rules instead of stopping at the first. The
 * constructor runs all checks, so Faults and Census are complete once the object exists. The
 * checks go from samples and grids, through edges and junctions, to the network as a whole:
 * whether roads can be reached, whether crossing roads are far enough apart in height, and whether
 * the special cases occur. Each check reports through Require, which groups failures by the text
 * of the rule. CheckVariety has to come last, because it reads counts that CheckLevels puts into
 * Census.
 */
using System.Numerics;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Game.Navigation;

namespace Kestrava.Baker.World.Driving;

/// <summary>Checks the baked network against every rule that the navigation relies on. An empty list means that it is sound.</summary>
public sealed class NavCheck
{
    readonly NavNetwork net;
    /// <summary>
    /// For each broken rule, how often it failed and where it did first.
    /// </summary>
    readonly SortedDictionary<string, (int Count, string First)> faults = [];
    /// <summary>
    /// How often each special case was met; filled by CheckLevels and CheckVariety.
    /// </summary>
    public readonly SortedDictionary<string, int> Census = [];

    public NavCheck(NavNetwork net, RoadNetwork roads)
    {
        this.net = net;
        CheckSamples();
        CheckGrid(net.fineGridCells, net.fineGridSampleIndices, net.fineGridCellSize, "fine");
        CheckGrid(net.coarseGridCells, net.coarseGridSampleIndices, net.coarseGridCellSize, "coarse");
        CheckEdges();
        CheckIntersections();
        CheckReach();
        CheckLevels();
        CheckVariety(roads);
    }

    public IEnumerable<string> Faults => faults.Select(f => $"{f.Key}: {f.Value.Count}, first {f.Value.First}");

    /// <summary>
    /// The rule text is the key, so two checks with the same text share one count. The place is
    /// passed as a function because most calls succeed and then need no text.
    /// </summary>
    void Require(bool holds, string rule, Func<string> where)
    {
        if (holds) return;
        var known = faults.GetValueOrDefault(rule, (0, where()));
        // The stored place is kept when the rule is already known, so the report names the first
        // failure.
        faults[rule] = (known.Item1 + 1, known.Item2);
    }

    /// <summary>
    /// Gives the place in plan coordinates, which are world coordinates less Plan.Origin, so that
    /// it can be looked up in the plan.
    /// </summary>
    string Where(int edge)
    {
        var p = net.samples[net.edges[edge].firstSample].worldPosition;
        return $"edge {edge} ({net.edges[edge].flags}) at plan {p.X - Plan.Origin.X:F0}, {p.Z - Plan.Origin.Y:F0}";
    }

    void CheckSamples()
    {
        // The sample index at which the coming edge must begin. After the addition below it is the
        // end of the present edge, so next - 1 is its last sample.
        int next = 0;
        for (int e = 0; e < net.edges.Length; e++)
        {
            var edge = net.edges[e];
            Require(edge.firstSample == next, "sample ranges follow one another in edge order", () => Where(e));
            next += edge.sampleCount;
            Require(edge.sampleCount >= 2, "an edge has at least two samples", () => Where(e));
            Require(net.samples[edge.firstSample].s == 0 && net.samples[next - 1].s == edge.length, "s runs from 0 to the length",
                () => Where(e));
            for (int i = edge.firstSample; i < next; i++)
            {
                Require(NavQuery.FindEdgeForSample(net, i) == e, "the block table finds the edge of every sample", () => Where(e));
                // The last sample of an edge begins no segment; the one after it belongs to the
                // next edge.
                if (i + 1 == next) continue;
                var (a, b) = (net.samples[i], net.samples[i + 1]);
                // Samples closer than 5 cm would leave a segment with hardly any direction or
                // length.
                Require(b.s - a.s > 0.05f, "s grows from sample to sample", () => Where(e));
                NavQuery.UnpackVerticalBounds(net, net.segmentVerticalBounds[i], out float low, out float high);
                // A millimetre of tolerance, since the bounds are stored packed and come back as
                // floats.
                Require(low <= Math.Min(a.worldPosition.Y, b.worldPosition.Y) + 1e-3f
                    && high >= Math.Max(a.worldPosition.Y, b.worldPosition.Y) - 1e-3f,
                    "vertical bounds contain their segment", () => Where(e));
            }
        }
        // Together with the check of each range this proves that the edges cover the samples
        // without gaps or overlaps.
        Require(next == net.samples.Length, "no sample belongs to no edge", () => "end");
    }

    /// <summary>
    /// Checks the order of the cells, then that the segments can be found from points on them. A
    /// segment is named by the index of its first sample.
    /// </summary>
    void CheckGrid(NavGridCell[] cells, int[] indices, float size, string name)
    {
        for (int i = 1; i < cells.Length; i++)
            Require(cells[i].key > cells[i - 1].key, $"{name} cells are sorted and unique", () => $"cell {i}");
        // Pairs of cell key and segment, so that the test below is one lookup and not a search
        // through a cell.
        var listed = new HashSet<(long, int)>();
        foreach (var cell in cells)
            for (int i = cell.firstSegment; i < cell.firstSegment + cell.segmentCount; i++) listed.Add((cell.key, indices[i]));
        for (int e = 0; e < net.edges.Length; e++)
            for (int i = net.edges[e].firstSample; i < net.edges[e].firstSample + net.edges[e].sampleCount - 1; i++)
                for (float t = 0f; t <= 1; t += 0.125f)
                {
                    var p = Vector3.Lerp(net.samples[i].worldPosition, net.samples[i + 1].worldPosition, t);
                    Require(listed.Contains((NavQuery.CellKey(NavQuery.CellCoordinate(p.X, size), NavQuery.CellCoordinate(p.Z, size)), i)),
                        $"every segment is in every {name} cell that it touches", () => Where(e));
                }
    }

    void CheckEdges()
    {
        for (int e = 0; e < net.edges.Length; e++)
        {
            var edge = net.edges[e];
            var (first, last) = (net.samples[edge.firstSample].worldPosition,
                net.samples[edge.firstSample + edge.sampleCount - 1].worldPosition);
            bool crossing = edge.flags.HasFlag(NavEdgeFlags.Intersection);
            // Measured between the nodes, which can lie beside the samples: a path across a
            // junction starts at a lane centre, its node in the middle of the band.
            float straight = Vector3.Distance(net.nodes[edge.fromNode].worldPosition, net.nodes[edge.toNode].worldPosition);
            // In X and Y are the left and right limits of the corridor, so the signs say that the
            // line runs between them.
            Require(edge.constantCorridor is { X: < 0, Y: > 0 and < 12 },
                "the centre line is the middle of its own lanes, half-width under 12 m", () => Where(e));
            // The comparison with 0 binds first: having an id and being flagged as part of an
            // intersection must be true or false together.
            Require(edge.intersectionId >= 0 == crossing, "intersection id is -1 exactly on ordinary roads", () => Where(e));
            Require(edge.speedMetersPerSecond > 0 && edge.speedMetersPerSecond <= net.maximumSpeedMetersPerSecond,
                "speed lies between 0 and the highest", () => Where(e));
            Require(straight <= edge.length + 8, "no edge is much shorter than its nodes are apart", () => Where(e));
            // The tolerance is for the lane offset: with three lanes of 3.5 m, the outer lane
            // centres lie 3.5 m from the node.
            Require(Vector3.Distance(first, net.nodes[edge.fromNode].worldPosition) < 8
                && Vector3.Distance(last, net.nodes[edge.toNode].worldPosition) < 8,
                "edges begin and end at their nodes", () => Where(e));
            // U-turns and the inner edges of junctions fall under others, and the baker gives them
            // band 0.
            Require(edge.directedRoadBandId > 0 == ((edge.flags & (NavEdgeFlags.Road | NavEdgeFlags.Entry | NavEdgeFlags.Exit)) != 0),
                "road, entry and exit edges carry a band id, others none", () => Where(e));
            CheckSmoothness(e);

            var outgoing = Outgoing(edge.toNode).ToList();
            Require(outgoing.Count > 0, "every edge leads on", () => Where(e));
            // With two, it would be undecided which edge is the same road going on.
            Require(outgoing.Count(o => net.edges[o].flags.HasFlag(NavEdgeFlags.FlowContinuation)) <= 1,
                "at most one flow continuation leaves a node", () => Where(e));
            Require(outgoing.Count(o => net.edges[o].flags.HasFlag(NavEdgeFlags.Entry)) <= 1, "one shared entry edge for each approach",
                () => Where(e));
            // From a road or an exit stub onto a road or entry stub, the band must stay the same
            // unless the next edge is marked as a continuation. Turns and inner edges are left
            // out, as they change the band.
            foreach (int o in outgoing)
                if ((edge.flags & (NavEdgeFlags.Road | NavEdgeFlags.Exit)) != 0
                    && (net.edges[o].flags & (NavEdgeFlags.Road | NavEdgeFlags.Entry)) != 0)
                    Require(net.edges[o].directedRoadBandId == edge.directedRoadBandId
                        || net.edges[o].flags.HasFlag(NavEdgeFlags.FlowContinuation),
                        "stubs share the band id of their road; a new road goes on as flow continuation", () => Where(e));
        }
    }

    // A car at the speed limit of a bend feels kinks; 35 degrees between two samples is a fault of the plan.
    void CheckSmoothness(int e)
    {
        var edge = net.edges[e];
        // Compares the two segments that meet at each inner sample. An edge with two samples has
        // none and passes; kinks between one edge and the next are not looked at here.
        for (int i = edge.firstSample + 1; i < edge.firstSample + edge.sampleCount - 1; i++)
        {
            var before = Vector3.Normalize(net.samples[i].worldPosition - net.samples[i - 1].worldPosition);
            var after = Vector3.Normalize(net.samples[i + 1].worldPosition - net.samples[i].worldPosition);
            // The cosine of 35 degrees is about 0.82, and a sharper kink gives a smaller product.
            Require(Vector3.Dot(before, after) > 0.82f, "no kink above 35 degrees", () => Where(e));
            // The direction has length 1, so its Y is the rise for each metre travelled.
            Require(MathF.Abs(after.Y) < 0.15f, "no road climbs more than 15 in 100", () => Where(e));
        }
    }

    /// <summary>
    /// A node's outgoing edges lie together in one shared array, as a first index and a count.
    /// </summary>
    IEnumerable<int> Outgoing(int node) => net.outgoingEdges.Skip(net.nodes[node].firstOutgoing).Take(net.nodes[node].outgoingCount);

    void CheckIntersections()
    {
        for (int i = 0; i < net.intersections.Length; i++)
            for (int g = net.intersections[i].firstIngress; g < net.intersections[i].firstIngress + net.intersections[i].ingressCount; g++)
            {
                var ingress = net.intersectionIngresses[g];
                Require(ingress.maneuverCount is > 0 and <= 32, "an approach has 1 to 32 maneuvers", () => $"intersection {i}");
                // The index counts from the first maneuver of this approach, not from the start of
                // the shared array.
                Require(ingress.throughManeuverIndex >= -1 && ingress.throughManeuverIndex < ingress.maneuverCount,
                    "the way through exists or is -1", () => $"intersection {i}");
                for (int m = ingress.firstManeuver; m < ingress.firstManeuver + ingress.maneuverCount; m++)
                {
                    // Interval 0 must be a real range and interval 1 an absent one, which the
                    // baker writes as (1, 0).
                    var maneuver = net.intersectionManeuvers[m];
                    Require(maneuver.membershipInterval0.X < maneuver.membershipInterval0.Y
                        && maneuver.membershipInterval1.X > maneuver.membershipInterval1.Y,
                        "a missing interval has x above y", () => $"intersection {i}");
                    Require(maneuver.egressPortId >= 0, "a maneuver leaves by a port", () => $"intersection {i}");
                    Require(maneuver.connectorCount > 0, "a maneuver has a path", () => $"intersection {i}");
                    for (int c = maneuver.firstConnector; c < maneuver.firstConnector + maneuver.connectorCount; c++)
                        CheckConnector(i, m, ingress, net.intersectionConnectors[c]);
                }
            }
    }

    /// <summary>
    /// For two lanes the mask 0b10 passes, since its only bit is at 1. 0b100 fails because there is
    /// no lane 2, and 0 fails because it names none.
    /// </summary>
    static bool IsOneLaneOf(uint mask, int lanes) => BitOperations.PopCount(mask) == 1 && BitOperations.TrailingZeroCount(mask) < lanes;

    /// <summary>
    /// Checks one lane's path through a junction against the maneuver and approach that own it. The
    /// path is a run of edge indices in the order of travel.
    /// </summary>
    void CheckConnector(int intersection, int maneuver, NavIntersectionIngress ingress, NavIntersectionConnector connector)
    {
        var run = net.intersectionConnectorEdges.Skip(connector.firstEdge).Take(connector.edgeCount).ToList();
        Require(connector.maneuverId == maneuver, "a path names its maneuver", () => Where(run[0]));
        // U-turn edges leave from nodes on the open road and so have no place within a path.
        Require(!run.Any(e => net.edges[e].flags.HasFlag(NavEdgeFlags.UTurn)), "one turns round on the road, and is simply led round a corner",
            () => Where(run[0]));
        Require(IsOneLaneOf(connector.ingressLaneMask, ingress.laneCount)
            && IsOneLaneOf(connector.egressLaneMask, connector.egressLaneCount),
            "each lane mask names exactly one lane that exists", () => Where(run[0]));
        // What lies between the first and the last must be inner edges only; the baker writes
        // exactly one.
        Require(net.edges[run[0]].flags.HasFlag(NavEdgeFlags.Entry) && net.edges[run[^1]].flags.HasFlag(NavEdgeFlags.Exit)
            && run[1..^1].All(e => net.edges[e].flags.HasFlag(NavEdgeFlags.Internal)),
            "a path is entry, inner edges, exit", () => Where(run[0]));
        Require(run.All(e => net.edges[e].intersectionId == intersection), "a path stays in its intersection", () => Where(run[0]));
        // Starts at 1 because each edge is compared with the one before it.
        for (int k = 1; k < run.Count; k++)
            Require(net.edges[run[k - 1]].toNode == net.edges[run[k]].fromNode, "a path is connected", () => Where(run[k]));
    }

    // Checks that every road can be reached from every other.
    void CheckReach()
    {
        // One flood follows the edges from the fallback edge, the other goes against them. A road
        // in both can be reached from that edge and can lead back to it, so any two such roads can
        // reach each other by way of it. This needs two floods instead of one for each road.
        var forward = Flood(e => net.edges[e].toNode, Enumerable.Range(0, net.edges.Length).ToLookup(e => net.edges[e].fromNode));
        var backward = Flood(e => net.edges[e].fromNode, Enumerable.Range(0, net.edges.Length).ToLookup(e => net.edges[e].toNode));
        for (int e = 0; e < net.edges.Length; e++)
            if (net.edges[e].flags.HasFlag(NavEdgeFlags.Road))
                Require(forward.Contains(net.edges[e].fromNode) && backward.Contains(net.edges[e].toNode),
                    "every road can be reached and left", () => Where(e));
    }

    /// <summary>
    /// Collects the nodes that can be reached from the fallback edge. The two functions set the
    /// direction: next gives the node on the far side of an edge, edgesAt the edges to follow from
    /// a node.
    /// </summary>
    HashSet<int> Flood(Func<int, int> next, ILookup<int, int> edgesAt)
    {
        int start = next(NavQuery.FindEdgeForSample(net, net.fallbackSampleIndex));
        var seen = new HashSet<int> { start };
        var open = new Stack<int>([start]);
        while (open.TryPop(out int node))
            foreach (int edge in edgesAt[node])
                if (seen.Add(next(edge))) open.Push(next(edge));
        return seen;
    }

    // Checks that roads that cross without meeting lie on two levels that a height can tell apart.
    void CheckLevels()
    {
        // Segments that cross share the cell of the crossing point, so only pairs within a cell
        // are compared instead of all pairs in the network.
        foreach (var cell in net.fineGridCells)
            for (int i = cell.firstSegment; i < cell.firstSegment + cell.segmentCount; i++)
                for (int k = i + 1; k < cell.firstSegment + cell.segmentCount; k++)
                {
                    int s = net.fineGridSampleIndices[i], t = net.fineGridSampleIndices[k];
                    int e = NavQuery.FindEdgeForSample(net, s), f = NavQuery.FindEdgeForSample(net, t);
                    // Edges that share a node are meant to touch, and paths within a junction
                    // cross on the level; neither says anything about bridges.
                    if (e == f || Meet(net.edges[e], net.edges[f]) || net.edges[e].intersectionId >= 0 || net.edges[f].intersectionId >= 0)
                        continue;
                    var (a, b, c, d) = (net.samples[s].worldPosition, net.samples[s + 1].worldPosition, net.samples[t].worldPosition,
                        net.samples[t + 1].worldPosition);
                    // Looks from above, on X and Z only; height comes in afterwards.
                    if (Geometry.Crossing(new(a.X, a.Z), new(b.X, b.Z), new(c.X, c.Z), new(d.X, d.Z)) == null) continue;
                    // The loop at a dead end is exempt from the height rule, and comes before
                    // Count so that it does not pass for a bridge.
                    if (((net.edges[e].flags | net.edges[f].flags) & NavEdgeFlags.DeadEndTurn) != 0) continue;
                    // Counts pairs of segments for each cell, not bridges; CheckVariety only asks
                    // for more than none.
                    Count("crossings on two levels");
                    // The limit follows verticalLayerSeparation, with 1 m added, while the 5 m in
                    // the text is fixed.
                    Require(MathF.Abs(a.Y - c.Y) > net.verticalLayerSeparation + 1, "stacked roads are more than 5 m apart",
                        () => Where(e) + $" gap {a.Y - c.Y:F1}");
                }
    }

    /// <summary>
    /// True if the edges share a node at either end, so the order of the two does not matter.
    /// </summary>
    static bool Meet(NavEdge a, NavEdge b) => a.toNode == b.fromNode || b.toNode == a.fromNode || a.toNode == b.toNode
        || a.fromNode == b.fromNode;

    void Count(string what) => Census[what] = Census.GetValueOrDefault(what) + 1;

    // Checks that every special case of the navigation occurs in the world.
    void CheckVariety(RoadNetwork roads)
    {
        foreach (var edge in net.edges)
        {
            if (edge.flags.HasFlag(NavEdgeFlags.DeadEndTurn)) Count("dead ends");
            // Stubs and inner edges of a roundabout carry RoundaboutLoop as well; asking for Road
            // too counts only the open stretch between them.
            if (edge.flags.HasFlag(NavEdgeFlags.RoundaboutLoop) && edge.flags.HasFlag(NavEdgeFlags.Road)) Count("roundabout quarters");
        }
        foreach (var link in roads.Links.Where(l => l.Road.Backward == 0))
            Count(link.Road.Class == RoadClass.Motorway ? "motorway links (divided road)" : "other one-way links");
        // Lanes that keep their number are not counted. From three lanes to two only lane 2
        // changes, to 1, which gives one drop; where lanes are added there is none.
        foreach (var successor in net.laneSuccessors.Where(s => s.fromLaneIndex != s.toLaneIndex)) Count("lane drops");
        Census["car parks"] = net.destinationAreas.Length;
        // All kinds share one rule, so its count is the number of kinds missing and its place
        // names the first of them. These names must match the keys used with Count.
        foreach (string? needed in new[] { "crossings on two levels", "dead ends", "roundabout quarters", "motorway links (divided road)",
            "other one-way links", "lane drops", "car parks" })
            Require(Census.GetValueOrDefault(needed) > 0, "every kind of road occurs", () => needed);
    }
}
