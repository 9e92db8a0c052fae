/*
 * Derives tangents from the slopes between neighbouring keys, which are expected in order of time.
 * CreateLinearCurve also changes the array it is given, while ApplyMonotoneSmoothTangents rewrites
 * the keys of an existing curve and ignores one with fewer than two.
 */
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Foundation.Utilities;

/// <summary>Computes tangents for curves that are given as points.</summary>
public static class CurveUtility
{
    /// <summary>Connects the keys with straight lines.</summary>
    public static Curve CreateLinearCurve(CurveKey[] keys)
    {
        for (int i = 0; i < keys.Length - 1; i++)
        {
            float slope = Slope(keys[i], keys[i + 1]);
            keys[i] = keys[i] with { OutTangent = slope };
            keys[i + 1] = keys[i + 1] with { InTangent = slope };
        }
        if (keys.Length >= 2)
        {
            // The outermost tangents border on no segment, so they take the slope of the only one
            // beside them.
            keys[0] = keys[0] with { InTangent = keys[0].OutTangent };
            keys[^1] = keys[^1] with { OutTangent = keys[^1].InTangent };
        }
        return new(keys);
    }

    /// <summary>Smooth, and never beyond the keys on either side (the Fritsch-Carlson method).</summary>
    public static void ApplyMonotoneSmoothTangents(Curve? curve)
    {
        if (curve is not { Length: >= 2 }) return;
        int count = curve.Length;
        var slopes = new float[count - 1];
        for (int i = 0; i < slopes.Length; i++) slopes[i] = Slope(curve[i], curve[i + 1]);

        var tangents = new float[count];
        (tangents[0], tangents[^1]) = (slopes[0], slopes[^1]);
        // Slopes of 2 and 4 give 3, but 2 and -1 give 0, which keeps a peak at its key.
        for (int i = 1; i < count - 1; i++) tangents[i] = slopes[i - 1] * slopes[i] <= 0 ? 0 : (slopes[i - 1] + slopes[i]) / 2;
        // Neighbouring segments share a tangent; the later one can only shrink it further, so the
        // earlier limit still holds.
        for (int i = 0; i < slopes.Length; i++) LimitToSlope(ref tangents[i], ref tangents[i + 1], slopes[i]);

        for (int i = 0; i < count; i++) curve[i] = curve[i] with { InTangent = tangents[i], OutTangent = tangents[i] };
    }

    static void LimitToSlope(ref float start, ref float end, float slope)
    {
        if (Maths.Approximately(slope, 0))
        {
            start = end = 0;
            return;
        }
        float a = MathF.Max(start / slope, 0), b = MathF.Max(end / slope, 0);
        // With slope 1 and tangents 4 and 3, squares is 25 and scale 0.6, which leaves 2.4 and
        // 1.8.
        float squares = a * a + b * b, scale = squares > 9 ? 3 / MathF.Sqrt(squares) : 1;
        (start, end) = (scale * a * slope, scale * b * slope);
    }

    /// <summary>
    /// Keys at the same time count as level, which avoids a division by zero.
    /// </summary>
    static float Slope(CurveKey from, CurveKey to) => to.Time > from.Time ? (to.Value - from.Value) / (to.Time - from.Time) : 0;
}
