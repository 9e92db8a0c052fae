using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation;

// from a point on the map, or a car's pose, to the few places on the network where its route may begin or end
public static partial class NavQuery
{
    const float LeastHeadingMatch = 0.5f; // the cosine of 60 degrees

    /// <summary>Fills the output with one place for each direction of travel near the point, the nearest road first. Returns their number.</summary>
    /// <param name="maximumCoarseRings">how many coarse cells away to look when no road is near</param>
    /// <param name="preferRoad">prefers open roads to parts of an intersection</param>
    public static int ResolveEndpoint(NavNetwork? network, RoutePointQuery query, int maximumCoarseRings, EndpointCandidates output, bool preferRoad)
    {
        output.count = 0;
        if (network is not { IsUsable: true } || output.items.Length == 0) return 0;
        GatherEndpointCandidates(network, new(query.x, query.y ?? 0, query.z), query.Heading, maximumCoarseRings, output.items, ref output.count);
        if (output.count == 0) return 0;
        NavLog.EndpointCandidates(network, query, output.items.AsSpan(0, output.count));

        SelectEndpointLayer(network, query, output);
        SelectEndpointDirections(network, query, output, preferRoad);
        foreach (ref var candidate in output.items.AsSpan(0, output.count))
        {
            if (query.y == null) candidate.distance = candidate.horizontalDistance;
            candidate.isReliable = candidate.horizontalDistance <= network.endpointPreferenceRadius;
        }
        return output.count;
    }

    // ---- what lies around

    /// <summary>Collects the edges close by; if there are none, those of the coarse cells around; if there are still none, the network's fallback.</summary>
    public static void GatherEndpointCandidates(NavNetwork network, Vector3 worldPosition, Vector3 heading, int maximumCoarseRings, NavSnapResult[] results,
        ref int count)
    {
        GatherFineEndpointCandidates(network, worldPosition, heading, results, ref count);
        if (count > 0) return;

        int middleX = CellCoordinate(worldPosition.X, network.coarseGridCellSize), middleZ = CellCoordinate(worldPosition.Z, network.coarseGridCellSize);
        EvaluateCoarseCell(network, middleX, middleZ, worldPosition, heading, results, ref count);
        for (int ring = 1; ring <= maximumCoarseRings; ring++)
        {
            for (int x = middleX - ring; x <= middleX + ring; x++)
            {
                EvaluateCoarseCell(network, x, middleZ - ring, worldPosition, heading, results, ref count);
                EvaluateCoarseCell(network, x, middleZ + ring, worldPosition, heading, results, ref count);
            }
            for (int z = middleZ - ring + 1; z < middleZ + ring; z++)
            {
                EvaluateCoarseCell(network, middleX - ring, z, worldPosition, heading, results, ref count);
                EvaluateCoarseCell(network, middleX + ring, z, worldPosition, heading, results, ref count);
            }
        }
        if (count == 0 && network.fallbackSampleIndex >= 0 && network.fallbackSampleIndex < network.samples.Length)
            InsertEndpointCandidate(network, network.fallbackSampleIndex, worldPosition, heading, results, ref count);
    }

    public static void GatherFineEndpointCandidates(NavNetwork network, Vector3 worldPosition, Vector3 heading, NavSnapResult[] results, ref int count)
    {
        foreach (int sample in new SegmentsNear(network, worldPosition, network.endpointPreferenceRadius))
            InsertEndpointCandidate(network, sample, worldPosition, heading, results, ref count);
        while (count > 0 && results[count - 1].horizontalDistance > network.endpointPreferenceRadius) count--;
    }

    public static void EvaluateCoarseCell(NavNetwork network, int x, int z, Vector3 worldPosition, Vector3 heading, NavSnapResult[] results, ref int count)
    {
        if (!TryGetCell(network.coarseGridCells, CellKey(x, z), out var cell)) return;
        foreach (int sample in network.coarseGridSampleIndices.AsSpan(cell.firstSegment, cell.segmentCount))
            InsertEndpointCandidate(network, sample, worldPosition, heading, results, ref count);
    }

    public static void InsertEndpointCandidate(NavNetwork network, int sampleIndex, Vector3 worldPosition, Vector3 heading, NavSnapResult[] results,
        ref int count)
    {
        int edgeId = FindEdgeForSample(network, sampleIndex);
        if ((network.edges[edgeId].flags & NavEdgeFlags.UTurn) != 0) return; // no route should end in the middle of a U-turn
        InsertEndpointCandidateForEdge(network, edgeId, sampleIndex - network.edges[edgeId].firstSample, worldPosition, heading, results, ref count);
    }

    /// <summary>Keeps the list sorted by distance, with the nearest place of each edge. If the list is full, the last one is dropped.</summary>
    public static void InsertEndpointCandidateForEdge(NavNetwork network, int edgeId, int edgeSampleIndex, Vector3 worldPosition, Vector3 heading,
        NavSnapResult[] results, ref int count)
    {
        float reach = count < results.Length ? float.PositiveInfinity : results[count - 1].horizontalDistance, best = reach * reach;
        if (!TryEvaluateSegment(network, edgeId, edgeSampleIndex, worldPosition, heading, float.PositiveInfinity, AnyHeading, true,
                ref best, out var candidate)) return;

        int rival = count - 1; // the one to replace: the same edge's, or else the last one of a full list
        while (rival >= 0 && results[rival].location.edgeId != edgeId) rival--;
        if (rival < 0 && count == results.Length) rival = count - 1;
        if (rival >= 0)
        {
            if (candidate.horizontalDistance >= results[rival].horizontalDistance) return;
            RemoveCandidateAt(results, ref count, rival);
        }
        int place = count++;
        for (; place > 0 && results[place - 1].horizontalDistance > candidate.horizontalDistance; place--) results[place] = results[place - 1];
        results[place] = candidate;
    }

    public static void RemoveCandidateAt(NavSnapResult[] results, ref int count, int index)
    {
        count--;
        Array.Copy(results, index + 1, results, index, count - index);
    }

    // ---- roads above one another

    /// <summary>Keeps the candidates at one height: that of the query, or else that of the highest road close by.</summary>
    public static EndpointLayerTier SelectEndpointLayer(NavNetwork network, RoutePointQuery query, EndpointCandidates output)
    {
        var candidates = output.items.AsSpan(0, output.count);
        ref readonly var selected = ref candidates[0];
        var tier = query.y == null ? EndpointLayerTier.RemoteFallback : EndpointLayerTier.SuppliedY;
        foreach (ref readonly var candidate in candidates)
        {
            if (query.y is { } y)
            {
                float away = MathF.Abs(candidate.worldPosition.Y - y), leastAway = MathF.Abs(selected.worldPosition.Y - y);
                bool isNearer = candidate.horizontalDistance < selected.horizontalDistance;
                if (away < leastAway || Maths.Approximately(away, leastAway) && isNearer) selected = ref candidate;
            }
            else if (candidate.horizontalDistance <= EndpointNearMissReach(network, candidate))
            {
                if (tier != EndpointLayerTier.NearMiss || candidate.worldPosition.Y > selected.worldPosition.Y) selected = ref candidate;
                tier = EndpointLayerTier.NearMiss;
            }
        }
        NavLog.EndpointLayerSelection(network, query, tier, candidates);
        FilterEndpointLayer(network, query, selected.worldPosition.Y, output);
        return tier;
    }

    public static void FilterEndpointLayer(NavNetwork network, RoutePointQuery query, float selectedHeight, EndpointCandidates output)
    {
        int kept = 0;
        foreach (var candidate in output.items.AsSpan(0, output.count))
        {
            float y = candidate.worldPosition.Y;
            if (MathF.Abs(y - selectedHeight) < network.verticalLayerSeparation)
                output.items[kept++] = candidate with { verticalDelta = (query.y ?? y) - y };
        }
        output.count = kept;
    }

    /// <summary>Within this many metres a candidate counts as close.</summary>
    public static float EndpointNearMissReach(NavNetwork network, in NavSnapResult candidate) =>
        network.corridorExitMargin + MathF.Max(MathF.Abs(candidate.corridor.X), MathF.Abs(candidate.corridor.Y));

    // ---- directions of travel

    /// <summary>Keeps one candidate for each direction that the heading allows.</summary>
    public static void SelectEndpointDirections(NavNetwork network, RoutePointQuery query, EndpointCandidates output, bool preferRoad)
    {
        KeepPreferredRoads(network, output, preferRoad);
        int kept = output.count, chosen = 0;
        var heading = query.Heading;
        for (int i = 0; i < kept; i++)
        {
            var candidate = output.items[i];
            if (query.headingYaw != null && Vector3.Dot(candidate.tangent, heading) < LeastHeadingMatch) continue;
            int same = FindDirection(network, output.items.AsSpan(0, chosen), GetEndpointDirectionKey(network, candidate.location.edgeId));
            if (same < 0) output.items[chosen++] = candidate;
            else if (IsBetterEndpointRepresentative(network, candidate, output.items[same])) output.items[same] = candidate;
        }
        if (chosen == 0 && kept > 0) chosen = 1; // a car that stands across the road still gets the nearest one
        output.count = Math.Min(chosen, network.maximumEndpointCandidates);
    }

    static void KeepPreferredRoads(NavNetwork network, EndpointCandidates output, bool preferRoad)
    {
        var candidates = output.items.AsSpan(0, output.count);
        float reach = network.endpointPreferenceRadius + (preferRoad && output.count > 0 ? candidates[0].horizontalDistance : 0);
        bool isAnyNear = false;
        foreach (ref readonly var candidate in candidates) isAnyNear |= IsPreferred(candidate) && candidate.horizontalDistance <= reach;
        if (!isAnyNear) return;

        output.count = 0;
        foreach (var candidate in candidates)
            if (IsPreferred(candidate) && (!preferRoad || candidate.horizontalDistance <= reach)) output.items[output.count++] = candidate;

        bool IsPreferred(in NavSnapResult candidate)
        {
            ref readonly var edge = ref network.edges[candidate.location.edgeId];
            return preferRoad ? (edge.flags & NavEdgeFlags.Road) != 0 : IsPhysicalRoadBandEdge(edge);
        }
    }

    static int FindDirection(NavNetwork network, ReadOnlySpan<NavSnapResult> candidates, int directionKey)
    {
        for (int i = 0; i < candidates.Length; i++)
            if (GetEndpointDirectionKey(network, candidates[i].location.edgeId) == directionKey) return i;
        return -1;
    }

    /// <summary>The same for all edges that lead the same way: those of one road band, and those of one path through an intersection.</summary>
    public static int GetEndpointDirectionKey(NavNetwork network, int edgeId)
    {
        ref readonly var edge = ref network.edges[edgeId];
        if (edge.directedRoadBandId > 0) return edge.directedRoadBandId;
        if ((edge.flags & NavEdgeFlags.Internal) != 0)
            for (int i = 0; i < network.intersectionConnectors.Length; i++)
                if (EdgesOf(network, network.intersectionConnectors[i]).Contains(edgeId)) return ~i;
        return edgeId + int.MinValue;
    }

    /// <summary>Prefers the candidate nearer to the centre of its lane, then the nearer one.</summary>
    public static bool IsBetterEndpointRepresentative(NavNetwork network, in NavSnapResult candidate, in NavSnapResult current)
    {
        float offset = GetLaneCenterOffset(network, candidate), currentOffset = GetLaneCenterOffset(network, current);
        if (!Maths.Approximately(offset, currentOffset)) return offset < currentOffset;
        float distance = candidate.horizontalDistance, currentDistance = current.horizontalDistance;
        if (!Maths.Approximately(distance, currentDistance)) return distance < currentDistance;
        return candidate.location.edgeId < current.location.edgeId;
    }

    /// <summary>Metres to the middle of the nearest lane; 0 where there is no choice of lanes.</summary>
    public static float GetLaneCenterOffset(NavNetwork network, in NavSnapResult candidate)
    {
        var (edgeId, _, t, _) = candidate.location;
        ref readonly var edge = ref network.edges[edgeId];
        if ((edge.flags & NavEdgeFlags.Road) == 0 || edge.laneCount <= 1) return 0;
        return MathF.Abs(t - LaneCenterT(network, edgeId, edge.laneCount, NearestLaneIndex(network, edgeId, edge.laneCount, t)));
    }
}
