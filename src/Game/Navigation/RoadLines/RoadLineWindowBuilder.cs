/*
 * Cuts a piece out of a line and resamples it at multiples of SampleSpacing. Build sets the range,
 * and Sample interpolates each point between two neighbours found by FindFirstAfter, a binary
 * search that needs rising distances in the source. The destination should be sized with
 * GetRequiredCapacity, since a full one makes Build throw.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation.RoadLines;

/// <summary>Samples the part of a long line around the car, in even steps that do not move with the car.</summary>
public static class RoadLineWindowBuilder
{
    public const float SampleSpacing = 2; // metres

    /// <summary>How many points a window needs at most.</summary>
    public static int GetRequiredCapacity(Vector4 window, float farBufferMeters) =>
        Maths.CeilToInt((window.Z + farBufferMeters - window.X) / SampleSpacing) + 3;

    public static int Build(RoadLinePoint[] source, bool isClosed, float length, float start, float end, RoadLinePoint[] destination)
    {
        int count = 0;
        if (source.Length < 2) return 0;
        // A range from 99.5 to 170 becomes 98 to 172. The two roundings, the extra step and the
        // first point are covered by the 3 in GetRequiredCapacity.
        float last = MathF.Ceiling(end / SampleSpacing) * SampleSpacing + SampleSpacing, first = MathF.Floor(start / SampleSpacing) * SampleSpacing;
        // An open line stops at its ends, so its last step may be shorter. A closed one may run
        // below 0 or past its length, as Sample wraps it.
        if (!isClosed) (first, last) = (MathF.Max(first, 0), MathF.Min(last, length));
        // The margin prevents a double point where a step falls on the last distance, which is
        // written separately.
        for (float distance = first; distance < last - 1e-4f; distance += SampleSpacing)
            WriteSample(source, isClosed, length, distance, destination, ref count);
        WriteSample(source, isClosed, length, last, destination, ref count);
        return count;
    }

    public static void WriteSample(RoadLinePoint[] source, bool isClosed, float length, float distance, RoadLinePoint[] destination, ref int count)
    {
        if (count >= destination.Length) throw new ArgumentException("Road line window buffer is too small.", nameof(destination));
        destination[count++] = Sample(source, isClosed, length, distance);
    }

    /// <summary>On a closed line the distance may be longer than one lap, and is returned unchanged.</summary>
    public static RoadLinePoint Sample(RoadLinePoint[] source, bool isClosed, float length, float absoluteDistance)
    {
        float distance = isClosed ? Maths.Repeat(absoluteDistance, length) : absoluteDistance;
        int after = FindFirstAfter(source, distance);
        bool isSeam = isClosed && after == source.Length;
        // On an open line with points at 0, 10, 20 and 30, distance 30 finds nothing after it and
        // is clamped to the last pair, with a share of 1.
        int index = isSeam ? source.Length - 1 : Math.Clamp(after - 1, 0, source.Length - 2);
        RoadLinePoint a = source[index], b = source[isSeam ? 0 : index + 1];
        // Across the seam the first point's own distance is too low, so the length stands in: with
        // the last point at 30 and a length of 40, distance 35 has a share of 0.5.
        float span = (isSeam ? length : b.distance) - a.distance, share = span > 1e-4f ? Math.Clamp((distance - a.distance) / span, 0, 1) : 0;
        return new(Vector3.Lerp(a.position, b.position, share), Maths.SafeNormalize(Maths.Slerp(a.surfaceUp, b.surfaceUp, share)), absoluteDistance,
            a.turnWarning + (b.turnWarning - a.turnWarning) * share);
    }

    public static int FindFirstAfter(RoadLinePoint[] points, float distance)
    {
        int low = 0, high = points.Length;
        while (low < high)
        {
            int middle = (low + high) / 2;
            // Equal distances are passed over, so the result is the first point truly beyond, or
            // the array's length if there is none.
            if (points[middle].distance > distance) high = middle;
            else low = middle + 1;
        }
        return low;
    }
}
