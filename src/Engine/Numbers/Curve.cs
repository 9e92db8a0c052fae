/*
 * Turns a sorted list of keys into a value for a given time. Evaluate first brings a time outside
 * the keys back into their range through Wrap, then finds the two neighbouring keys by bisection
 * and blends them with a cubic that also follows their tangents. The factories build two-key
 * curves whose tangents alone decide the shape.
 */
namespace Kestrava.Engine.Numbers;

public record struct CurveKey(float Time, float Value, float InTangent = 0, float OutTangent = 0);

/// <summary>What a curve does outside its keys.</summary>
public enum CurveWrap { Hold, Repeat, PingPong }

/// <summary>Keys with tangents, joined by cubic Hermite segments and held at both ends unless a wrap says otherwise.</summary>
public sealed class Curve
{
    CurveKey[] keys;

    public CurveWrap Before, After;

    /// <summary>Keys in any order; they are kept sorted by time.</summary>
    public Curve(params ReadOnlySpan<CurveKey> keys)
    {
        this.keys = keys.ToArray();
        Array.Sort(this.keys, static (a, b) => a.Time.CompareTo(b.Time));
    }

    public ReadOnlySpan<CurveKey> Keys => keys;
    public int Length => keys.Length;
    public CurveKey this[int index] { get => keys[index]; set => keys[index] = value; }

    public float Evaluate(float time)
    {
        if (keys.Length == 0) return 0;
        if (keys.Length == 1) return keys[0].Value;
        ref readonly var first = ref keys[0];
        ref readonly var last = ref keys[^1];
        if (time < first.Time) time = Wrap(time, first.Time, last.Time, Before);
        else if (time > last.Time) time = Wrap(time, first.Time, last.Time, After);
        // Held times are still outside here and get the end value; past these checks, time lies
        // strictly between the first and last key.
        if (time <= first.Time) return first.Value;
        if (time >= last.Time) return last.Value;

        int low = 0, high = keys.Length - 1;
        // Keeps keys[low].Time <= time < keys[high].Time, so length below is above zero even when
        // keys share a time.
        while (high - low > 1)
        {
            int middle = (low + high) / 2;
            if (keys[middle].Time <= time) low = middle;
            else high = middle;
        }
        ref readonly var a = ref keys[low];
        ref readonly var b = ref keys[high];
        float length = b.Time - a.Time;
        if (float.IsInfinity(a.OutTangent) || float.IsInfinity(b.InTangent)) return a.Value; // a step
        float t = (time - a.Time) / length, t2 = t * t, t3 = t2 * t;
        // Tangents are slopes per unit of time, but t runs from 0 to 1, hence the factor length.
        // Flat keys (0, 0) and (2, 10) give 1.5625 at time 0.5, where t is 0.25.
        return (2 * t3 - 3 * t2 + 1) * a.Value + (t3 - 2 * t2 + t) * length * a.OutTangent
            + (3 * t2 - 2 * t3) * b.Value + (t3 - t2) * length * b.InTangent;
    }

    static float Wrap(float time, float first, float last, CurveWrap wrap)
    {
        float length = last - first;
        if (wrap == CurveWrap.Hold || length <= 0) return time;
        float at = Maths.Repeat(time - first, wrap == CurveWrap.Repeat ? length : length * 2);
        // PingPong runs back in the second half: with keys from 0 to 2, time 3 gives 4 - 3 = 1.
        return first + (at > length ? length * 2 - at : at);
    }

    /// <summary>Slow at both ends, from (0, a) to (1, b).</summary>
    public static Curve EaseInOut(float startTime, float startValue, float endTime, float endValue) =>
        new(new(startTime, startValue), new(endTime, endValue));

    public static Curve Line(float startTime, float startValue, float endTime, float endValue)
    {
        // Equal times would divide by zero.
        float slope = endTime == startTime ? 0 : (endValue - startValue) / (endTime - startTime);
        return new(new(startTime, startValue, slope, slope), new(endTime, endValue, slope, slope));
    }
}
