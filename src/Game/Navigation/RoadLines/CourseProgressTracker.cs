/*
 * Finds how far along an event's course the car is and passes this to the renderer with a smoothed
 * speed. Each call of Track moves the car into the course's own space, finds the closest segment
 * near the last one, and turns the place on it into metres. The segment hint, the speed and the
 * last distance carry over from call to call, so it should run once a frame. On a closed course
 * the metres keep growing lap after lap while the car stays near.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Navigation.RoadLines;

/// <summary>Tracks the car on the course of an event, for the course's line. Positions and speeds are in scene space.</summary>
public sealed class CourseProgressTracker(CourseRoadLineRenderer renderer, Transform courseTransform)
{
    const int SearchReach = 8;      // segments on either side of the last one
    const float Smoothing = 0.2f;   // of the speed, each frame
    const float Beside = 20;        // m from the course
    const float LeastSegmentSquared = 1e-6f;

    readonly RoadLineCourseAsset _course = renderer.CourseAsset;
    int _segmentHint;
    float _smoothedSpeed;
    float? _lastVisualDistance;

    /// <summary>True in the frame in which the car leaves the course.</summary>
    public bool Track(Vector3 worldPosition, Vector3 worldVelocity)
    {
        var points = _course.Points;
        if (points.Length < 2) return false;
        var local = courseTransform.InverseTransformPoint(worldPosition);
        int segment = FindClosestSegment(local, points), next = (segment + 1) % points.Length;
        RoadLinePoint a = points[segment], b = points[next];
        // The closing segment of a closed course leads back to point 0, whose own distance would
        // make the metres run backwards, so the course's full length is its end.
        float share = ShareOnSegment(local, a.position, b.position), end = next == 0 ? _course.Length : b.distance;
        float distance = a.distance + share * (end - a.distance);
        if (_course.IsClosed) distance = Maths.Repeat(distance, _course.Length);

        var closest = courseTransform.TransformPoint(Vector3.Lerp(a.position, b.position, share));
        var direction = courseTransform.TransformDirection(Maths.SafeNormalize(b.position - a.position));
        // Only the speed along the course counts, negative when driving against it. From rest at a
        // steady 20 m/s, this gives 4, then 7.2.
        _smoothedSpeed += (Vector3.Dot(worldVelocity, direction) - _smoothedSpeed) * Smoothing;

        bool isNear = Vector3.DistanceSquared(worldPosition, closest) <= renderer.MaximumCourseDistance * renderer.MaximumCourseDistance;
        // With a length of 1000, going from 990 to 5 gives 1005. After the car has strayed there
        // is no last distance, so counting starts again within a single lap.
        if (isNear && _course.IsClosed && _lastVisualDistance is { } last) distance = UnwrapClosedDistance(distance, last, _course.Length);
        bool strays = !isNear && _lastVisualDistance is not null;
        _lastVisualDistance = isNear ? distance : null;
        renderer.OnCourseProgress(distance, _smoothedSpeed, isNear);
        return strays;
    }

    int FindClosestSegment(Vector3 position, RoadLinePoint[] points)
    {
        int last = points.Length - (_course.IsClosed ? 1 : 2), from = Math.Max(_segmentHint - SearchReach, 0), to = Math.Min(last, _segmentHint + SearchReach);
        int best = FindClosestSegment(position, points, from, to);
        // many grids lie behind the course's first hairpin, far from its first segments
        bool isElsewhere = _lastVisualDistance is null && Vector3.DistanceSquared(position, points[best].position) > Beside * Beside;
        // A best segment at the rim of the window may have a closer one just outside, so the whole
        // course is searched. This also carries a closed course from its last segment to its
        // first, as the window does not wrap.
        if (best == from || best == to || isElsewhere) best = FindClosestSegment(position, points, 0, last);
        return _segmentHint = best;
    }

    static int FindClosestSegment(Vector3 position, RoadLinePoint[] points, int first, int last)
    {
        int best = first;
        float nearest = float.PositiveInfinity;
        for (int i = first; i <= last; i++)
        {
            Vector3 a = points[i].position, b = points[(i + 1) % points.Length].position;
            float distance = Vector3.DistanceSquared(position, Vector3.Lerp(a, b, ShareOnSegment(position, a, b)));
            if (distance < nearest) (best, nearest) = (i, distance);
        }
        return best;
    }

    static float ShareOnSegment(Vector3 position, Vector3 a, Vector3 b)
    {
        float squared = Vector3.DistanceSquared(a, b);
        // The car's projection as a share from a to b, clamped to the segment; points that almost
        // coincide give 0 instead of a division by zero.
        return squared > LeastSegmentSquared ? Math.Clamp(Vector3.Dot(position - a, b - a) / squared, 0, 1) : 0;
    }

    /// <summary>Continues the distance across the start line, lap after lap.</summary>
    public static float UnwrapClosedDistance(float candidate, float previous, float length) =>
        candidate - MathF.Round((candidate - previous) / length) * length;
}
