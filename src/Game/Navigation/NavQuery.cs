/*
 * Looks things up in the flat arrays of a NavNetwork. Heights pass through PackVerticalBounds and
 * UnpackVerticalBounds, which must work with the same world bounds. Grid cells are found by the
 * key that CellKey builds. For a place on an edge, GetSegmentSamples tries the segment hint, falls
 * back on FindSegment, and reads both samples through EdgeSample.
 */
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation;

/// <summary>Reads the road network. Nothing here allocates.</summary>
public static partial class NavQuery
{
    const int SampleEdgeLookupStride = 4;
    const float LeastHeightRange = 1e-4f; // metres; a flat world

    const NavEdgeFlags OnRoadBand = NavEdgeFlags.Road | NavEdgeFlags.Entry | NavEdgeFlags.Exit;

    // ---- heights of a segment: two shares of the world's height, rounded outwards

    public static uint PackVerticalBounds(NavBounds worldBounds, float minimumY, float maximumY)
    {
        // Rounding the low share down and the high share up keeps the segment inside its packed
        // range. In a world from 0 to 100 m, heights of 10 and 30 m give 6553.5 and 19660.5,
        // stored as 6553 and 19661. Heights outside the world are clamped to its limits.
        float low = worldBounds.center.Y - worldBounds.extents.Y, scale = 65535 / MathF.Max(2 * worldBounds.extents.Y, LeastHeightRange);
        return (uint)Math.Clamp(MathF.Floor((minimumY - low) * scale), 0, 65535) | (uint)Math.Clamp(MathF.Ceiling((maximumY - low) * scale), 0, 65535) << 16;
    }

    public static void UnpackVerticalBounds(NavNetwork network, uint packed, out float minimumY, out float maximumY)
    {
        var bounds = network.worldBounds;
        float low = bounds.center.Y - bounds.extents.Y, range = MathF.Max(2 * bounds.extents.Y, LeastHeightRange);
        minimumY = low + (packed & 0xFFFF) * range / 65535;
        maximumY = low + (packed >> 16) * range / 65535;
    }

    // ---- grids

    public static int CellCoordinate(float value, float cellSize) => Maths.FloorToInt(value / cellSize);

    /// <summary>
    /// The cast to uint stops a negative z from spreading its sign over x: (1, −1) gives
    /// 0x1FFFFFFFF.
    /// </summary>
    public static long CellKey(int x, int z) => (long)x << 32 | (uint)z;

    public static bool TryGetCell(NavGridCell[] cells, long key, out NavGridCell cell)
    {
        // Needs the cells in ascending order of their signed keys. An empty array skips the loop.
        int low = 0, high = cells.Length - 1;
        while (low <= high)
        {
            int middle = (low + high) / 2;
            long found = cells[middle].key;
            if (found == key)
            {
                cell = cells[middle];
                return true;
            }
            if (found < key) low = middle + 1;
            else high = middle - 1;
        }
        cell = default;
        return false;
    }

    // ---- edges and their samples

    public static int FindEdgeForSample(NavNetwork network, int sampleIndex)
    {
        int[] blocks = network.sampleBlockFirstEdges;
        // The walk only goes forward, so the table's entry must not lie past the wanted edge.
        // Sample 10 starts from entry 2. The sample must belong to an edge, or the walk runs off
        // the array.
        int edge = blocks[Math.Clamp(sampleIndex / SampleEdgeLookupStride, 0, blocks.Length - 1)];
        while (sampleIndex >= network.edges[edge].firstSample + network.edges[edge].sampleCount) edge++;
        return edge;
    }

    /// <summary>Inside an intersection the whole edge has one corridor.</summary>
    public static NavSample EdgeSample(NavNetwork network, int edgeId, int localSampleIndex)
    {
        ref readonly var edge = ref network.edges[edgeId];
        // The clamp gives callers the last sample when they ask for one past it. The local is a
        // copy, so the corridor set below does not reach the network.
        var sample = network.samples[edge.firstSample + Math.Clamp(localSampleIndex, 0, edge.sampleCount - 1)];
        if ((edge.flags & NavEdgeFlags.Intersection) != 0) sample.corridor = edge.constantCorridor;
        return sample;
    }

    /// <summary>The segment that holds a distance from the edge's start; −1 when the edge has only one sample.</summary>
    public static int FindSegment(NavNetwork network, in NavEdge edge, float s)
    {
        int last = edge.sampleCount - 2;
        if (last < 0) return last;
        int low = 0, high = last;
        while (low <= high)
        {
            int middle = (low + high) / 2;
            if (s < network.samples[edge.firstSample + middle].s) high = middle - 1;
            else if (s <= network.samples[edge.firstSample + middle + 1].s) return middle;
            else low = middle + 1;
        }
        // With samples at 0, 5 and 10 m, s = 12 leaves low at 2, which becomes segment 1.
        return Math.Clamp(low, 0, last);
    }

    /// <summary>The samples on both sides of a location.</summary>
    public static void GetSegmentSamples(NavNetwork network, EdgeLocation location, out NavSample a, out NavSample b)
    {
        ref readonly var edge = ref network.edges[location.edgeId];
        int segment = Math.Clamp(location.segmentHint, 0, Math.Max(edge.sampleCount - 2, 0));
        (a, b) = (EdgeSample(network, location.edgeId, segment), EdgeSample(network, location.edgeId, segment + 1));
        if (location.s >= a.s && location.s <= b.s) return;
        // A wrong hint costs only this search. With a single sample the search gives −1, and a and
        // b both become that sample.
        segment = FindSegment(network, edge, location.s);
        (a, b) = (EdgeSample(network, location.edgeId, segment), EdgeSample(network, location.edgeId, segment + 1));
    }

    /// <summary>True for edges along a real road, not across an intersection.</summary>
    public static bool IsPhysicalRoadBandEdge(in NavEdge edge) =>
        edge.directedRoadBandId >= 1 && (edge.flags & OnRoadBand) != 0 && (edge.flags & NavEdgeFlags.Internal) == 0;
}
