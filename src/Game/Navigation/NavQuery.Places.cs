/*
 * Turns a pose into a place on the navigation network, given as edge, distance s along it and
 * sideways offset t, and turns such a place back into a position, tangent, surface normal and
 * corridor. TryEvaluateSegment does the geometry for one segment. The searches along one edge,
 * nearby, and for containing edges feed it segments and pass along the best squared distance, so
 * each hit narrows the search for the next. Lane lookups build on the nearby search. Apart from
 * the projection counter, the methods here keep no state and work on the network they are given.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation;

// from a pose to its place on the network, and back
public static partial class NavQuery
{
    /// <summary>
    /// Samples no further apart than this count as one point, so GetShare does not divide by a
    /// spacing near zero.
    /// </summary>
    const float LeastSampleSpacing = 1e-4f;  // metres
    /// <summary>
    /// Amounts to a length of 1 mm. Shorter or vertical segments have no usable direction from
    /// above and would make the projection divide by almost zero.
    /// </summary>
    const float LeastSegmentSquared = 1e-6f; // square metres, seen from above
    /// <summary>
    /// A heading vector no longer than 0.01 counts as no heading, because its angle would mean
    /// nothing.
    /// </summary>
    const float LeastHeadingSquared = 1e-4f;
    /// <summary>
    /// Two directions cannot differ by more than this, so a limit of 180 or above turns the heading
    /// test off.
    /// </summary>
    const float AnyHeading = 180;            // degrees

    /// <summary>How often a pose was projected onto a segment; for measurements.</summary>
    public static int PoseProjectionCount { get; private set; }

    public static void ResetPoseProjectionCount() => PoseProjectionCount = 0;

    // ---- what lies at a location

    public static NavSampleFrame SampleFrame(NavNetwork network, EdgeLocation location)
    {
        // The point on the centre line is moved sideways by t without limiting it to the corridor,
        // so a t beyond the border gives a point beside the road.
        float share = GetShare(network, location, out var a, out var b);
        Vector3 tangent = Tangent(a, b), up = SurfaceUp(a, b, share);
        return new(Between(a, b, share) + Right(up, tangent) * location.t, tangent, up, Corridor(a, b, share));
    }

    public static Vector3 SamplePosition(NavNetwork network, EdgeLocation location) => SampleFrame(network, location).worldPosition;

    public static Vector3 SampleTangent(NavNetwork network, EdgeLocation location)
    {
        GetSegmentSamples(network, location, out var a, out var b);
        return Tangent(a, b);
    }

    public static Vector3 SampleSurfaceUp(NavNetwork network, EdgeLocation location)
    {
        float share = GetShare(network, location, out var a, out var b);
        return SurfaceUp(a, b, share);
    }

    public static Vector2 SampleCorridor(NavNetwork network, EdgeLocation location)
    {
        float share = GetShare(network, location, out var a, out var b);
        return Corridor(a, b, share);
    }

    /// <summary>How far a location lies on the way from one sample to the next, 0 to 1.</summary>
    static float GetShare(NavNetwork network, EdgeLocation location, out NavSample a, out NavSample b)
    {
        GetSegmentSamples(network, location, out a, out b);
        // With samples at s = 10 and s = 14, a location at s = 11 gives 0.25. An s outside the
        // segment gives its nearer end, and samples that almost coincide give 0, which means
        // sample a.
        return b.s - a.s > LeastSampleSpacing ? Maths.Clamp01((location.s - a.s) / (b.s - a.s)) : 0;
    }

    static Vector3 Between(in NavSample a, in NavSample b, float share) => a.worldPosition + (b.worldPosition - a.worldPosition) * share;

    static Vector3 Tangent(in NavSample a, in NavSample b) => Maths.SafeNormalize(b.worldPosition - a.worldPosition);

    /// <summary>
    /// Equal packed normals need no blending, so the first is returned as it is. Only differing
    /// ones are interpolated, and then normalized again.
    /// </summary>
    static Vector3 SurfaceUp(in NavSample a, in NavSample b, float share) =>
        a.packedSurfaceUp == b.packedSurfaceUp ? a.surfaceUp : Maths.SafeNormalize(Maths.Slerp(a.surfaceUp, b.surfaceUp, share));

    /// <summary>
    /// The order of the cross product fixes the sign of t: with up = +Y and tangent = +Z, right is
    /// +X, so positive t lies there. Swapping the operands would mirror the offsets against the
    /// corridor.
    /// </summary>
    static Vector3 Right(Vector3 up, Vector3 tangent) => Maths.SafeNormalize(Vector3.Cross(up, tangent));

    static Vector2 Corridor(in NavSample a, in NavSample b, float share) => a.corridor + (b.corridor - a.corridor) * share;

    /// <summary>
    /// X is the least permitted t and Y the greatest; a pose exactly on either border is inside.
    /// </summary>
    static bool IsInside(Vector2 corridor, float t) => t >= corridor.X && t <= corridor.Y;

    /// <summary>
    /// With a corridor from −2 to 2, a t of 3 becomes 2. Should X exceed Y, this yields Y, where
    /// Math.Clamp would throw.
    /// </summary>
    static float KeepInside(Vector2 corridor, float t) => MathF.Min(MathF.Max(t, corridor.X), corridor.Y);

    // ---- the nearest place to a pose

    /// <summary>Projects a pose onto one segment. Succeeds only if the result is nearer than the best so far, and then updates the best.</summary>
    /// <param name="heading">segments whose direction differs from it by more than the limit are skipped; zero for no heading</param>
    /// <param name="usePlanarScore">compares distances as seen from above</param>
    public static bool TryEvaluateSegment(NavNetwork network, int edgeId, int edgeSampleIndex, Vector3 worldPosition, Vector3 heading,
        float maximumHeightDifference, float maximumHeadingDifferenceDegrees, bool usePlanarScore, ref float bestDistanceSquared, out NavSnapResult result)
    {
        // Counted before any test, so segments that are rejected at once are included in the
        // measurement.
        PoseProjectionCount++;
        result = default;
        NavSample a = EdgeSample(network, edgeId, edgeSampleIndex), b = EdgeSample(network, edgeId, edgeSampleIndex + 1);
        Vector2 start = Plan(a.worldPosition), along = Plan(b.worldPosition) - start;
        float lengthSquared = along.LengthSquared();
        if (lengthSquared < LeastSegmentSquared) return false;

        // The foot of the pose is found from above, so its height does not shift it along the
        // segment. On a segment 10 m long, a pose 12 m from the start gives unclamped 1.2 and
        // share 1; the difference later becomes an overhang of 2 m.
        float unclamped = Vector2.Dot(Plan(worldPosition) - start, along) / lengthSquared, share = Maths.Clamp01(unclamped);
        var centre = Between(a, b, share);
        // Positive when the pose is above the centre line. The height limit applies to the centre
        // line here, not to the snapped point.
        float verticalDelta = worldPosition.Y - centre.Y;
        if (MathF.Abs(verticalDelta) > maximumHeightDifference) return false;

        // most segments are too far away, no matter where in their corridor the nearest point is
        var corridor = Corridor(a, b, share);
        // Snapping sideways can shorten the distance by no more than the larger corridor border. A
        // pose 10 m from the centre with a corridor from −2 to 3 stays at least 7 m away, so a
        // best of 36 square metres already rules it out.
        float atLeast = Vector2.Distance(Plan(worldPosition), Plan(centre)) - MathF.Max(MathF.Abs(corridor.X), MathF.Abs(corridor.Y));
        // A negative bound must not be squared, as −5 would turn into 25 and reject a segment that
        // may be the nearest. The bound holds for both scores, because the distance in space is
        // never less than the one from above.
        if (atLeast > 0 && atLeast * atLeast >= bestDistanceSquared) return false;

        var tangent = Tangent(a, b);
        if (maximumHeadingDifferenceDegrees < AnyHeading && heading.LengthSquared() > LeastHeadingSquared
            && Maths.Angle(heading, tangent) > maximumHeadingDifferenceDegrees) return false;

        var up = SurfaceUp(a, b, share);
        var right = Right(up, tangent);
        // This t stays unlimited and goes into the location, while the snapped position uses the
        // limited one. A pose beside the road therefore keeps its true offset, and
        // laterallyInsideCorridor can tell the two cases apart.
        float t = Vector3.Dot(worldPosition - centre, right);
        var snapped = centre + right * KeepInside(corridor, t);
        float planarSquared = Vector2.DistanceSquared(Plan(worldPosition), Plan(snapped)), squared = Vector3.DistanceSquared(worldPosition, snapped);
        float score = usePlanarScore ? planarSquared : squared;
        // An equal score is refused, so the first of two equally near segments wins. For the same
        // reason a caller that starts with a squared maximum distance gets only places strictly
        // nearer than that.
        if (bestDistanceSquared <= score) return false;

        bestDistanceSquared = score;
        result = new()
        {
            location = new(edgeId, a.s + (b.s - a.s) * share, t, edgeSampleIndex),
            worldPosition = snapped,
            tangent = tangent,
            surfaceUp = up,
            corridor = corridor,
            distance = MathF.Sqrt(squared),
            horizontalDistance = MathF.Sqrt(planarSquared),
            verticalDelta = verticalDelta,
            laterallyInsideCorridor = IsInside(corridor, t),
            isReliable = true,
            wasClamped = unclamped is < 0 or > 1,
            longitudinalOverhang = MathF.Sqrt(lengthSquared) * MathF.Abs(unclamped - share),
        };
        return true;
    }

    /// <summary>The nearest place on one edge, between two of its segments.</summary>
    public static bool TryProjectOnEdge(NavNetwork? network, int edgeId, int firstSegment, int lastSegment, Vector3 worldPosition, Vector3 heading,
        float maximumHeightDifference, float maximumHeadingDifferenceDegrees, out NavSnapResult result)
    {
        result = default;
        if (network == null || edgeId < 0 || edgeId >= network.edges.Length) return false;
        // An edge with n samples has n − 1 segments, the last of which has index n − 2. Fewer than
        // two samples leave nothing to project onto.
        int last = network.edges[edgeId].sampleCount - 2;
        if (last < 0) return false;

        firstSegment = Math.Clamp(firstSegment, 0, last);
        // Limited by the first segment from below, so at least one segment is tried even if the
        // range is reversed or off the edge. Callers can pass 0 and int.MaxValue for the whole
        // edge.
        lastSegment = Math.Clamp(lastSegment, firstSegment, last);
        bool found = false;
        // There is no distance limit here; a caller that needs one has to check the result, as
        // GatherContaining does.
        float best = float.PositiveInfinity;
        for (int segment = firstSegment; segment <= lastSegment; segment++)
        {
            // A refused segment sets its out value to default, so it goes into a separate variable
            // and result keeps the best hit so far.
            if (!TryEvaluateSegment(network, edgeId, segment, worldPosition, heading, maximumHeightDifference, maximumHeadingDifferenceDegrees, false,
                    ref best, out var closer)) continue;
            result = closer;
            found = true;
        }
        return found;
    }

    /// <summary>The nearest place on any edge that has all required flags, or one of the alternate ones, and none of the excluded ones.</summary>
    public static bool TrySnapNearby(NavNetwork? network, Vector3 worldPosition, Vector3 heading, float maximumDistance, float maximumHeightDifference,
        float maximumHeadingDifferenceDegrees, out NavSnapResult result, NavEdgeFlags requiredFlags = NavEdgeFlags.None,
        NavEdgeFlags alternateFlags = NavEdgeFlags.None, NavEdgeFlags excludedFlags = NavEdgeFlags.None)
    {
        result = default;
        if (network is not { IsUsable: true } || maximumDistance < 0) return false;

        bool found = false;
        // The starting best doubles as the search radius, measured in space and not from above.
        float best = maximumDistance * maximumDistance;
        foreach (int sample in new SegmentsNear(network, worldPosition, maximumDistance))
        {
            // The height bounds are checked first because they need only the sample, before the
            // edge is looked up and the segment projected.
            if (!IsAtHeight(network, sample, worldPosition.Y, maximumHeightDifference)) continue;
            int edgeId = FindEdgeForSample(network, sample);
            ref readonly var edge = ref network.edges[edgeId];
            // With no required flags the second test holds for any edge, so alternate flags matter
            // only together with required ones. The excluded flags are tested afterwards and
            // override both.
            bool isWanted = (edge.flags & alternateFlags) != 0 || (edge.flags & requiredFlags) == requiredFlags;
            if (!isWanted || (edge.flags & excludedFlags) != 0) continue;
            // The search yields sample indices that count across the network, whereas the
            // projection expects them counted from the edge's first sample.
            if (!TryEvaluateSegment(network, edgeId, sample - edge.firstSample, worldPosition, heading, maximumHeightDifference,
                    maximumHeadingDifferenceDegrees, false, ref best, out var closer)) continue;
            result = closer;
            found = true;
        }
        return found;
    }

    /// <summary>Finds every edge whose corridor contains the pose, as many as fit into the arrays. Returns their number.</summary>
    public static int GatherContaining(NavNetwork? network, Vector3 worldPosition, Vector3 heading, float maximumDistance, float maximumHeightDifference,
        NavSnapResult[] results, int[] edgeIds)
    {
        int capacity = Math.Min(results.Length, edgeIds.Length), count = 0, refused = -1;
        if (network is not { IsUsable: true } || maximumDistance < 0 || capacity == 0) return 0;

        foreach (int sample in new SegmentsNear(network, worldPosition, maximumDistance))
        {
            if (!IsAtHeight(network, sample, worldPosition.Y, maximumHeightDifference)) continue;
            int edgeId = FindEdgeForSample(network, sample);
            // Several segments of one edge can be near, but the whole edge is projected at once,
            // so an edge that was already accepted or just refused is skipped. Only the last
            // refusal is remembered; meeting an older one again costs time but does not change the
            // outcome.
            if (edgeId == refused || edgeIds.AsSpan(0, count).Contains(edgeId)) continue;
            bool holdsIt = TryProjectOnEdge(network, edgeId, 0, int.MaxValue, worldPosition, heading, maximumHeightDifference, AnyHeading, out var place)
                && place.laterallyInsideCorridor && place.horizontalDistance <= maximumDistance;
            if (!holdsIt)
            {
                refused = edgeId; // its other segments usually come next
                continue;
            }
            // Reached only when one more edge qualifies than the arrays can hold. The results are
            // in the order of the search, not sorted by distance.
            if (count == capacity) return count;
            results[count] = place;
            edgeIds[count++] = edgeId;
        }
        return count;
    }

    static bool IsAtHeight(NavNetwork network, int sample, float y, float maximumHeightDifference)
    {
        // Bounds from 4 to 6 with a permitted difference of 2 let heights from 2 to 8 pass.
        UnpackVerticalBounds(network, network.segmentVerticalBounds[sample], out float low, out float high);
        return y >= low - maximumHeightDifference && y <= high + maximumHeightDifference;
    }

    /// <summary>A position as seen from above.</summary>
    static Vector2 Plan(Vector3 position) => new(position.X, position.Z);

    // ---- a pose beside a known place

    /// <summary>Measures where a pose is relative to a location. The location keeps its s.</summary>
    public static NavSnapResult MeasurePoseOnLocation(NavNetwork network, EdgeLocation location, Vector3 worldPosition, float reliabilityRadius)
    {
        // Sampled at t = 0 so that the offset is measured from the centre line; with the
        // location's own t, the result would be relative to that instead.
        var frame = SampleFrame(network, location with { t = 0 });
        var (fromCentre, right) = (worldPosition - frame.worldPosition, Right(frame.surfaceUp, frame.tangent));
        float t = Vector3.Dot(fromCentre, right);
        var snapped = frame.worldPosition + right * KeepInside(frame.corridor, t);
        float horizontalDistance = Vector2.Distance(Plan(worldPosition), Plan(snapped));
        var snap = new NavSnapResult
        {
            location = location with { t = t },
            worldPosition = snapped,
            tangent = frame.tangent,
            surfaceUp = frame.surfaceUp,
            corridor = frame.corridor,
            distance = Vector3.Distance(worldPosition, snapped),
            horizontalDistance = horizontalDistance,
            verticalDelta = worldPosition.Y - snapped.Y,
            laterallyInsideCorridor = IsInside(frame.corridor, t),
            isReliable = horizontalDistance <= reliabilityRadius,
        };
        // Needs the vector from the centre point before snapping, since its part along the tangent
        // shows how far the pose is ahead of or behind the location.
        ApplyEndpointClampMeasurement(network, location, fromCentre, frame.tangent, ref snap);
        return snap;
    }

    /// <summary>Whether the pose lies before the start of the location's edge or beyond its end.</summary>
    public static void ApplyEndpointClampMeasurement(NavNetwork network, EdgeLocation location, Vector3 poseMinusSample, Vector3 tangent,
        ref NavSnapResult snap)
    {
        (snap.wasClamped, snap.longitudinalOverhang) = (false, 0);
        // An invalid location has no edge to look up, so the snap keeps the cleared values set
        // above.
        if (!location.IsValid) return;
        // Extends the edge in a straight line from the location. On an edge of 50 m, a pose 3 m
        // ahead of s = 49 reaches 52 and overhangs by 2 m; one at −1.5 overhangs by 1.5 m. Between
        // the ends both terms are at most 0.
        float s = location.s + Vector3.Dot(poseMinusSample, tangent), overhang = MathF.Max(-s, s - network.edges[location.edgeId].length);
        if (overhang > 0) (snap.wasClamped, snap.longitudinalOverhang) = (true, overhang);
    }

    // ---- lanes

    /// <summary>The t of a lane's middle.</summary>
    public static float LaneCenterT(NavNetwork network, int edgeId, int laneCount, int laneIndex)
    {
        var corridor = CorridorHalfway(network, edgeId);
        float laneWidth = (corridor.Y - corridor.X) / Math.Max(laneCount, 1);
        // Lanes count from the greatest t downwards. A corridor from −4 to 4 with two lanes has
        // lane 0 at t = 2 and lane 1 at t = −2.
        return corridor.Y - (ClampLane(laneIndex, laneCount) + 0.5f) * laneWidth;
    }

    public static int NearestLaneIndex(NavNetwork network, int edgeId, int laneCount, float lateral)
    {
        var corridor = CorridorHalfway(network, edgeId);
        float width = corridor.Y - corridor.X;
        // The inverse of LaneCenterT: in the same corridor, t = 1 gives 0.75 and so lane 0, and t
        // = −1 gives 1.25 and so lane 1. Offsets beyond a border fall to the outermost lane, and a
        // corridor without width has only lane 0.
        return width <= 0 ? 0 : ClampLane(Maths.FloorToInt((corridor.Y - lateral) / width * Math.Max(laneCount, 1)), laneCount);
    }

    /// <summary>Finds the centre of the nearest lane, on any road, that leads in the direction of the heading.</summary>
    public static bool TryFindLane(NavNetwork? network, Vector3 worldPosition, Vector3 heading, float within, out Vector3 middle, out Vector3 way,
        float? maximumHeightDifference = null)
    {
        const float SameWay = 90; // degrees
        const NavEdgeFlags Across = NavEdgeFlags.UTurn | NavEdgeFlags.Internal; // U-turns and paths across an intersection may point at a wall
        (middle, way) = (worldPosition, heading);
        // If nothing is found, middle and way remain the pose's own position and heading. Without
        // a height limit, the search distance serves as one.
        if (!TrySnapNearby(network, worldPosition, heading, within, maximumHeightDifference ?? within, SameWay, out var nearest,
            excludedFlags: Across)) return false;
        int edge = nearest.location.edgeId, lanes = network!.edges[edge].laneCount, lane = NearestLaneIndex(network, edge, lanes, nearest.location.t);
        middle = SamplePosition(network, nearest.location with { t = LaneCenterT(network, edge, lanes, lane) });
        way = nearest.tangent;
        return true;
    }

    /// <summary>
    /// A lane count of 0 is treated as one lane, which keeps the upper limit from falling below the
    /// lower one.
    /// </summary>
    static int ClampLane(int lane, int laneCount) => Math.Clamp(lane, 0, Math.Max(laneCount - 1, 0));

    /// <summary>
    /// Both lane methods measure the corridor at half the edge's length, so they agree on the lanes
    /// wherever along the edge the caller is.
    /// </summary>
    static Vector2 CorridorHalfway(NavNetwork network, int edgeId) => SampleCorridor(network, new(edgeId, network.edges[edgeId].length / 2, 0, 0));
}
