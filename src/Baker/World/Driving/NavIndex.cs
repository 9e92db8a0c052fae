/*
 * Fills in what follows from a network's edges, samples and node positions: top speed, bounds, the
 * edges that leave each node, and two grids that list segments by cell. A segment is known by the
 * index of its first sample, so the samples of an edge must lie in a row. Nodes and cells hold a
 * start and a count into a shared flat array. The bounds must be set before the segments are
 * indexed, because segment heights are packed against them.
 */
using System.Numerics;
using Kestrava.Game.Navigation;

namespace Kestrava.Baker.World.Driving;

/// <summary>Computes the lookup data of the network, which follows from its edges and their samples.</summary>
public static class NavIndex
{
    public static void Add(NavNetwork net, IReadOnlyList<Vector3> nodes)
    {
        net.maximumSpeedMetersPerSecond = net.edges.Max(e => e.speedMetersPerSecond);
        var low = net.samples.Aggregate(new Vector3(float.MaxValue), (m, s) => Vector3.Min(m, s.worldPosition));
        var high = net.samples.Aggregate(new Vector3(float.MinValue), (m, s) => Vector3.Max(m, s.worldPosition));
        // Centre and half size: an axis from -10 to 30 gives 10 and 20.
        net.worldBounds = new((low + high) / 2, (high - low) / 2);
        AddNodes(net, nodes);
        AddSegments(net);
    }

    static void AddNodes(NavNetwork net, IReadOnlyList<Vector3> nodes)
    {
        var outgoing = new List<int>();
        // A node that no edge leaves finds an empty group here, and so gets a count of 0.
        var byNode = Enumerable.Range(0, net.edges.Length).ToLookup(e => net.edges[e].fromNode);
        net.nodes = new NavNode[nodes.Count];
        for (int n = 0; n < nodes.Count; n++)
        {
            net.nodes[n] = new(nodes[n], outgoing.Count, byNode[n].Count());
            outgoing.AddRange(byNode[n]);
        }
        net.outgoingEdges = [.. outgoing];
    }

    static void AddSegments(NavNetwork net)
    {
        net.segmentVerticalBounds = new uint[net.samples.Length];
        net.sampleBlockFirstEdges = new int[(net.samples.Length + 3) / 4];
        var fine = new SortedDictionary<long, List<int>>();
        var coarse = new SortedDictionary<long, List<int>>();
        for (int e = 0; e < net.edges.Length; e++)
        {
            int last = net.edges[e].firstSample + net.edges[e].sampleCount - 1;
            for (int i = net.edges[e].firstSample; i <= last; i++)
            {
                // Each block of four samples keeps the edge that owns its first sample: if edge 1
                // has samples 6 to 12, blocks 2 and 3 get 1.
                if (i % 4 == 0) net.sampleBlockFirstEdges[i / 4] = e;
                if (i == last) continue; // no segment starts there
                Vector3 a = net.samples[i].worldPosition, b = net.samples[i + 1].worldPosition;
                net.segmentVerticalBounds[i] = NavQuery.PackVerticalBounds(net.worldBounds, Math.Min(a.Y, b.Y), Math.Max(a.Y, b.Y));
                List(fine, net.fineGridCellSize, i, a, b);
                List(coarse, net.coarseGridCellSize, i, a, b);
            }
        }
        (net.fineGridCells, net.fineGridSampleIndices) = Pack(fine);
        (net.coarseGridCells, net.coarseGridSampleIndices) = Pack(coarse);
    }

    static void List(SortedDictionary<long, List<int>> grid, float cell, int segment, Vector3 a, Vector3 b)
    {
        // Takes the cells of the segment's bounding rectangle, so a diagonal segment is also
        // listed in corner cells that it misses.
        for (int x = NavQuery.CellCoordinate(Math.Min(a.X, b.X), cell); x <= NavQuery.CellCoordinate(Math.Max(a.X, b.X), cell); x++)
            for (int z = NavQuery.CellCoordinate(Math.Min(a.Z, b.Z), cell); z <= NavQuery.CellCoordinate(Math.Max(a.Z, b.Z), cell); z++)
            {
                long key = NavQuery.CellKey(x, z);
                if (!grid.TryGetValue(key, out var here)) grid[key] = here = [];
                here.Add(segment);
            }
    }

    static (NavGridCell[], int[]) Pack(SortedDictionary<long, List<int>> grid)
    {
        var cells = new List<NavGridCell>();
        var indices = new List<int>();
        // Keys come in rising order, which leaves the cells sorted; lists of 3 and 2 segments
        // start at 0 and 3.
        foreach (var (key, segments) in grid)
        {
            cells.Add(new(key, indices.Count, segments.Count));
            indices.AddRange(segments);
        }
        return ([.. cells], [.. indices]);
    }
}
