namespace Kestrava.Game.Driving.Wheels;

/// <summary>
/// A tyre's grip at a given slip: D sin(C atan(Bx − E(Bx − atan Bx))). Kept as a table, because it is read thousands of times a second. Call
/// <see cref="Rebuild"/> after a change.
/// </summary>
public sealed class FrictionCurve
{
    const int Cells = 256;
    const float End = 6.4f; // beyond, the curve is flat enough

    readonly float[] table = new float[Cells + 2];

    public float B = 1.6f, C = 1.8f, D = 2.575f, E = 0.65f;

    /// <summary>The slip with the strongest hold.</summary>
    public float Peak { get; private set; }

    public FrictionCurve() => Rebuild();

    public void Rebuild()
    {
        float best = float.MinValue;
        for (int i = 0; i < table.Length; i++)
        {
            float x = i * (End / Cells), bx = B * x;
            table[i] = D * MathF.Sin(C * MathF.Atan(bx - E * (bx - MathF.Atan(bx))));
            if (table[i] <= best + 1e-5f) continue;
            best = table[i];
            Peak = x;
        }
    }

    /// <summary>For slip times stiffness, 0 or more.</summary>
    public float At(float x)
    {
        float cell = MathF.Min(x, End) * (Cells / End);
        int low = (int)cell;
        return table[low] + (table[low + 1] - table[low]) * (cell - low);
    }
}
