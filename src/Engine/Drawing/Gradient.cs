/*
 * Blends colour and opacity separately, each between two neighbouring keys of its own array, and
 * returns them as one vector with the opacity in W.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Drawing;

/// <summary>Colours over a time from 0 to 1, with separate keys for their opacity. Keys must be sorted by time.</summary>
public sealed class Gradient
{
    public record struct ColorKey(Vector3 Color, float Time);
    public record struct AlphaKey(float Alpha, float Time);

    public ColorKey[] Colors = [new(Vector3.One, 0), new(Vector3.One, 1)];
    public AlphaKey[] Alphas = [new(1, 0), new(1, 1)];

    public Vector4 At(float time)
    {
        // The search stops at the last pair: with keys at 0, 0.5 and 1, a time of 0.7 gives index
        // 1 and blends keys 1 and 2.
        int c = 0, a = 0;
        while (c < Colors.Length - 2 && Colors[c + 1].Time < time) c++;
        while (a < Alphas.Length - 2 && Alphas[a + 1].Time < time) a++;
        // A single key is paired with itself; an empty array throws.
        var (color, nextColor) = (Colors[c], Colors[Math.Min(c + 1, Colors.Length - 1)]);
        var (alpha, nextAlpha) = (Alphas[a], Alphas[Math.Min(a + 1, Alphas.Length - 1)]);
        return new(
            Vector3.Lerp(color.Color, nextColor.Color, Maths.InverseLerp(color.Time, nextColor.Time, time)),
            Maths.Lerp(alpha.Alpha, nextAlpha.Alpha, Maths.InverseLerp(alpha.Time, nextAlpha.Time, time)));
    }
}
