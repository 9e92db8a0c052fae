/*
 * Measures how far the road ahead turns away from the car's present direction, on the occupied
 * edge and, in forward travel, along the chosen lane path after it. MeasurePreviewYaw gives two
 * answers: the direction at the preview distance, from PreviewTangent, and the first noticeable
 * bend, from FirstChordYawDegrees. Both take the edges to come from ChainAfter, which gives none
 * while the path is in doubt. Tangents come in along the edge's own direction and are turned by
 * the travel factor here. Input that cannot be used gives zero.
 */
using System.Numerics;

namespace Kestrava.Game.Navigation.RoadFollowing;

// how much the road bends ahead, in degrees; to the right is positive
public static partial class NavRoadFollow
{
    const float PreviewSeconds = 2, LeastPreview = 20; // metres
    const float SameSample = 0.01f;

    static Vector3 DirectionAt(NavNetwork network, int edge, float s, int factor) => Flatten(NavQuery.SampleTangent(network, new(edge, s, 0, 0)) * factor);

    static bool IsNowhere(Vector3 direction) => direction.LengthSquared() <= LeastFlatSquared;

    static bool IsOnNetwork(NavNetwork? network, EdgeLocation place) =>
        network is { IsUsable: true } && place.IsValid && place.edgeId < network.edges.Length;

    /// <summary>The bend within this many metres, or up to the end of the edge if that is nearer.</summary>
    public static float OccupiedEdgePathYawDegrees(NavNetwork? network, EdgeLocation occupied, sbyte travelSign, float lookAheadMeters, Vector3 occupiedTangent)
    {
        if (!IsOnNetwork(network, occupied) || lookAheadMeters <= 0) return 0;
        int factor = Factor(travelSign);
        float remaining = RemainingAlongTravel(network!, occupied, travelSign);
        if (remaining < OccupiedPathYawMinRemainingMeters) return 0;
        // With 10 metres remaining, a look-ahead of 25 and a factor of 1, a car at s = 40 compares
        // its direction with that at s = 50. The clamp keeps the sample on the edge.
        float s = Math.Clamp(occupied.s + MathF.Min(lookAheadMeters, remaining) * factor, 0, network!.edges[occupied.edgeId].length);
        Vector3 here = Flatten(occupiedTangent * factor), there = DirectionAt(network, occupied.edgeId, s, factor);
        if (IsNowhere(here) || IsNowhere(there)) return 0;
        float yaw = SignedYaw(here, there);
        return MathF.Abs(yaw) < FirstChordDegrees ? 0 : yaw;
    }

    /// <summary>
    /// At 15 metres a second this gives 30 metres; at 5, or at a standstill, the lower limit of 20
    /// holds.
    /// </summary>
    static float PreviewDistance(float speed) => MathF.Max(PreviewSeconds * MathF.Abs(speed), LeastPreview);

    /// <summary>The direction of the road in two seconds, also across the intersection; zero if it is unknown.</summary>
    public static Vector3 PreviewTangent(NavNetwork? network, EdgeLocation occupied, sbyte travelSign, float speed, int chosen)
    {
        if (!IsOnNetwork(network, occupied)) return default;
        // left is the part of the distance beyond the end of the edge in forward travel. With a
        // distance of 30 and s = 40 on an edge of 50 it is 20; if edges of 12 and 30 follow, the
        // sample lies at 8 on the second.
        float distance = PreviewDistance(speed), length = network!.edges[occupied.edgeId].length, left = distance - (length - occupied.s);
        if (travelSign >= 0 && left > 0)
        {
            var end = Vector3.Zero;
            foreach (int edge in ChainAfter(network, occupied, chosen))
            {
                float edgeLength = network.edges[edge].length;
                if (left <= edgeLength) return NavQuery.SampleTangent(network, new(edge, left, 0, 0));
                end = NavQuery.SampleTangent(network, new(edge, edgeLength, 0, 0));
                left -= edgeLength;
            }
            // If the path ends before the distance does, the direction at its end stands. With no
            // edge to follow, end is still zero and the occupied edge has to answer.
            if (end != Vector3.Zero) return end;
        }
        // Reverse travel comes straight here and does not leave the edge. The result keeps the
        // edge's direction, so the caller has to turn it.
        float target = Math.Clamp(occupied.s + MathF.Min(distance, length) * Factor(travelSign), 0, length);
        return NavQuery.SampleTangent(network, new(occupied.edgeId, target, 0, 0));
    }

    /// <summary>What comes after the occupied edge on the chosen lane path.</summary>
    static ReadOnlySpan<int> ChainAfter(NavNetwork network, EdgeLocation occupied, int chosen)
    {
        if (!IsConnector(network, chosen) || ChainHasUTurn(network, chosen)) return [];
        // An edge that carries another path as well gives no chain, even when a path has been
        // chosen.
        foreach (int owner in network.Connections.ConnectorsOn(occupied.edgeId))
            if (owner != chosen) return [];
        if (!IsConnectorReachable(network, occupied, 1, chosen)) return [];
        var chain = Chain(network, chosen);
        int at = chain.IndexOf(occupied.edgeId);
        // Being reachable is not enough: road edges between the car and the path are not in the
        // chain, so a path that does not start at the end of this edge gives nothing.
        return at >= 0 ? chain[(at + 1)..] : LeadsIntoChain(network, occupied.edgeId, chain) ? chain : [];
    }

    /// <summary>
    /// The two yaws differ where the road bends back: a clear bend to the right and an equal one to
    /// the left give 0 at the end, but a positive first chord. Both start at zero, so an early
    /// return leaves them defined.
    /// </summary>
    public static void MeasurePreviewYaw(NavNetwork? network, EdgeLocation occupied, sbyte travelSign, float speed, int chosen, Vector3 occupiedTangent,
        out float budgetEndYawDegrees, out float firstChordYawDegrees)
    {
        (budgetEndYawDegrees, firstChordYawDegrees) = (0, 0);
        if (IsNowhere(occupiedTangent)) return;
        int factor = Factor(travelSign);
        var end = PreviewTangent(network, occupied, travelSign, speed, chosen);
        if (!IsNowhere(end)) budgetEndYawDegrees = SignedYaw(Flatten(occupiedTangent * factor), Flatten(end * factor));
        firstChordYawDegrees = FirstChordYawDegrees(network, occupied, travelSign, speed, chosen, occupiedTangent);
    }

    /// <summary>The bend at the first place where there is one.</summary>
    public static float FirstChordYawDegrees(NavNetwork? network, EdgeLocation occupied, sbyte travelSign, float speed, int chosen, Vector3 occupiedTangent)
    {
        if (!IsOnNetwork(network, occupied) || IsNowhere(occupiedTangent)) return 0;
        // Bends on later edges are measured against this same direction, so slight ones add up
        // until they reach the threshold.
        var travel = Flatten(occupiedTangent * Factor(travelSign));
        float left = PreviewDistance(speed);
        if (TryFindChord(network!, occupied.edgeId, occupied.s, travelSign, left, travel, out float yaw, out float consumed)) return yaw;
        // consumed is set on failure too, so the search can go on with the rest of the distance.
        left -= consumed;
        if (travelSign < 0) return 0;
        foreach (int edge in ChainAfter(network!, occupied, chosen))
        {
            if (left <= 0) break;
            if (TryFindChord(network!, edge, 0, 1, MathF.Min(left, network!.edges[edge].length), travel, out yaw, out consumed)) return yaw;
            left -= consumed;
        }
        return 0;
    }

    /// <summary>
    /// Takes the samples in the order of travel and stops at the first whose direction differs
    /// enough, which needs them sorted by s. The sample at the start itself is skipped.
    /// </summary>
    static bool TryFindChord(NavNetwork network, int edgeId, float start, sbyte travelSign, float lookAhead, Vector3 travel, out float yaw, out float consumed)
    {
        ref readonly var edge = ref network.edges[edgeId];
        bool isForward = travelSign >= 0;
        // From s = 40 on an edge of 50, a look-ahead of 30 ends at 50 and consumes 10; in reverse
        // it ends at 10 and consumes 30.
        float end = isForward ? MathF.Min(edge.length, start + lookAhead) : MathF.Max(0, start - lookAhead);
        consumed = MathF.Abs(end - start);
        for (int i = 0; i < edge.sampleCount; i++)
        {
            float s = network.samples[edge.firstSample + (isForward ? i : edge.sampleCount - 1 - i)].s;
            bool isAhead = isForward ? s > start + SameSample && s <= end + SameSample : s < start - SameSample && s >= end - SameSample;
            if (isAhead && Bends(s, out yaw)) return true;
        }
        // The end of the range need not fall on a sample, so it is tested by itself.
        return Bends(end, out yaw);

        bool Bends(float s, out float yaw)
        {
            yaw = SignedYaw(travel, DirectionAt(network, edgeId, s, Factor(travelSign)));
            return MathF.Abs(yaw) >= FirstChordDegrees;
        }
    }
}
