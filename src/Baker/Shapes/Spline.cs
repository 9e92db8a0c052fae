namespace Kestrava.Baker.Shapes;

/// <summary>
/// A smooth line through pairs of position and value: the designer's tool for heights and widths. Beyond its ends it is level.
/// </summary>
public sealed class Spline
{
    readonly (float At, float Value)[] keys;

    public Spline(params (float At, float Value)[] keys) => this.keys = [.. keys.OrderBy(key => key.At)];

    public float this[float at]
    {
        get
        {
            if (at <= keys[0].At) return keys[0].Value;
            if (at >= keys[^1].At) return keys[^1].Value;
            int i = 1;
            while (keys[i].At < at) i++;
            float length = keys[i].At - keys[i - 1].At, t = (at - keys[i - 1].At) / length, t2 = t * t, t3 = t2 * t;
            return (2 * t3 - 3 * t2 + 1) * keys[i - 1].Value + (t3 - 2 * t2 + t) * length * Slope(i - 1)
                + (3 * t2 - 2 * t3) * keys[i].Value + (t3 - t2) * length * Slope(i);
        }
    }

    float Slope(int i)
    {
        var (before, after) = (keys[Math.Max(i - 1, 0)], keys[Math.Min(i + 1, keys.Length - 1)]);
        return (after.Value - before.Value) / (after.At - before.At);
    }
}
