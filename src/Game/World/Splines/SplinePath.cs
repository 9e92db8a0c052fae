/*
 * Samples the curve once, in the constructor, into points with running distances, so later changes
 * to the spline have no effect. Queries work on the straight segments between these points. A
 * share is turned into a distance, so equal shares cover equal lengths however unevenly the knots
 * lie; FindNearest goes the other way, from a place to a share.
 */
using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.World.Splines;

/// <summary>A smooth curve through the knots of a spline, in the container's local space. Positions along it run from 0 to 1.</summary>
public sealed class SplinePath
{
    const int StepsPerKnot = 24;

    readonly Vector3[] points;
    readonly float[] distances; // from the start to each point

    public SplinePath(SplineContainer spline)
    {
        var knots = spline.Knots;
        int spans = spline.IsClosed ? knots.Count : knots.Count - 1;
        points = new Vector3[spans * StepsPerKnot + 1];
        distances = new float[points.Length];
        for (int i = 0; i < points.Length; i++)
        {
            // Three open knots give 2 spans and 49 points. Point 48 would fall in span 2, so it is
            // held in span 1 with t = 1, the last knot.
            int span = Math.Min(i / StepsPerKnot, spans - 1);
            points[i] = Between(Knot(span - 1), Knot(span), Knot(span + 1), Knot(span + 2), i / (float)StepsPerKnot - span);
            if (i > 0) distances[i] = distances[i - 1] + Vector3.Distance(points[i - 1], points[i]);
        }

        // Neighbours beyond the ends wrap round on a closed spline and repeat the end knot on an
        // open one.
        Vector3 Knot(int i) => knots[spline.IsClosed ? (i + knots.Count) % knots.Count : Math.Clamp(i, 0, knots.Count - 1)];
    }

    public float Length => distances[^1];

    static Vector3 Between(Vector3 before, Vector3 a, Vector3 b, Vector3 after, float t)
    {
        // Adjoining spans compute the same slope at their shared knot, so the curve has no kink
        // there.
        Vector3 leaving = (b - before) / 2, arriving = (after - a) / 2;
        float t2 = t * t, t3 = t2 * t;
        return a * (2 * t3 - 3 * t2 + 1) + leaving * (t3 - 2 * t2 + t) + b * (3 * t2 - 2 * t3) + arriving * (t3 - t2);
    }

    public Vector3 PositionAt(float share)
    {
        int next = NextPoint(share * Length);
        float part = distances[next] - distances[next - 1];
        // Shares outside 0 to 1 stay at the ends.
        return Vector3.Lerp(points[next - 1], points[next], part > 0 ? Math.Clamp((share * Length - distances[next - 1]) / part, 0, 1) : 0);
    }

    public Vector3 TangentAt(float share)
    {
        int next = NextPoint(share * Length);
        return Vector3.Normalize(points[next] - points[next - 1]);
    }

    int NextPoint(float distance)
    {
        // A miss returns the complement of the next larger index: 3 in 0, 2, 5 gives 2. The lower
        // limit 1 keeps next - 1 valid.
        int next = Array.BinarySearch(distances, distance);
        return Math.Clamp(next < 0 ? ~next : next, 1, points.Length - 1);
    }

    public float FindNearest(Vector3 place)
    {
        float nearest = float.MaxValue, found = 0;
        for (int i = 1; i < points.Length; i++)
        {
            var along = points[i] - points[i - 1];
            float share = along == Vector3.Zero ? 0 : Math.Clamp(Vector3.Dot(place - points[i - 1], along) / along.LengthSquared(), 0, 1);
            float away = Vector3.DistanceSquared(place, points[i - 1] + along * share);
            // On a tie the earlier segment wins.
            if (away < nearest) (nearest, found) = (away, float.Lerp(distances[i - 1], distances[i], share));
        }
        return found / Length;
    }
}
