/*
 * Paints the picture behind the loading bar from back to front: sky, sun, hills, trees, ground and
 * road. Hills and trees depend only on the size, so Paint makes their paths once and Draw reuses
 * them until the size changes. The road is built anew in each Draw, because Way shifts its dashes.
 * All its pieces go through Quad, which makes them meet at one point on the horizon, below the
 * sun.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Menus.Loading;

/// <summary>A road into the evening, drawn from simple shapes, so that it is there before any content has loaded. Progress moves the view along it.</summary>
public sealed class EveningRoad : Graphic
{
    const float Horizon = 0.5f, SunAt = 0.62f; // parts of the height and the width
    const int Dashes = 9;

    static readonly SKColor high = new(0xFF1B1D45), low = new(0xFFF2A36B), sun = new(0xFFFFE2A8), ground = new(0xFF2A2140), tarmac = new(0xFF1A1830);
    /// <summary>
    /// From the farthest range to the nearest, which is also the order of drawing. Width multiplies
    /// the position before the noise is read, so a larger value gives narrower hills, not wider
    /// ones.
    /// </summary>
    static readonly (float Height, float Width, SKColor Color)[] ranges =
    [
        (0.17f, 2.2f, new(0xFFB9785F)), (0.11f, 3.7f, new(0xFF7D5060)), (0.06f, 6.5f, new(0xFF4A3355)),
    ];

    readonly SKPath?[] hills = new SKPath?[ranges.Length];
    SKPath? trees;
    (float, float) paintedFor;

    /// <summary>The distance driven, in dashes.</summary>
    public float Way;

    protected override void Draw(Pen pen)
    {
        float width = pen.Width, height = pen.Height, horizon = height * Horizon, sunX = width * SunAt;
        if (paintedFor != (width, height)) Paint(width, height);
        pen.Box(new(0, 0, width, horizon + 1), high, low);
        pen.Glow(sunX, horizon - height * 0.05f, height, sun.WithAlpha(130));
        pen.Disc(sunX, horizon - height * 0.05f, height * 0.05f, sun);
        for (int i = 0; i < ranges.Length; i++) pen.Path(hills[i]!, ranges[i].Color);
        pen.Path(trees!, ground);
        // Comes after hills and trees, and so covers the lower edge of the trees, which reaches
        // one unit below the horizon.
        pen.Box(new(0, horizon, width, height), ground, Ink.Night);
        DrawRoad(pen, sunX, horizon, height);
    }

    void DrawRoad(Pen pen, float x, float horizon, float height)
    {
        Quad(pen, x, horizon, height, 0, 1, -1, 1, tarmac);
        Quad(pen, x, horizon, height, 0, 1, -0.94f, -0.91f, Ink.Light.WithAlpha(110));
        Quad(pen, x, horizon, height, 0, 1, 0.91f, 0.94f, Ink.Light.WithAlpha(110));
        // Only the fraction counts, because the dashes repeat after each whole one: 3.25 and 7.25
        // look alike. When the shift nears 1, each dash has reached the place of the one before
        // it, so the jump back to 0 is not seen.
        float shift = Way - MathF.Floor(Way);
        for (int i = 0; i < Dashes; i++)
        {
            // distance shrinks everything: a dash n lengths away lies at 1/n of the way down from the horizon
            float near = 1 / (i + 1.02f - shift), far = 1 / (i + 1.45f - shift);
            // The limit of 1 cuts dashes off at the lower edge. With a shift of 0.25, the first
            // has near 1 / 0.77 = 1.30, cut to 1, and far 1 / 1.20 = 0.83. Once both are cut to 1,
            // it has no area left.
            Quad(pen, x, horizon, height, MathF.Min(far, 1), MathF.Min(near, 1), -0.018f, 0.018f, Ink.Light.WithAlpha(190));
        }
    }

    /// <summary>Draws a piece of the road between two distances; its sides are at −1 and 1.</summary>
    static void Quad(Pen pen, float x, float horizon, float height, float far, float near, float left, float right, SKColor color)
    {
        // Distances run from 0 at the horizon to 1 at the lower edge. For a height of 1000 the
        // depth is 500, half is 750 and drift −250: the road spans x − 1000 to x + 500 at the
        // bottom and shrinks to the point x at distance 0.
        float depth = height - horizon, half = depth * 1.5f, drift = -depth * 0.5f; // the road approaches slightly from one side
        using var shape = new SKPathBuilder();
        shape.MoveTo(x + (drift + left * half) * far, horizon + depth * far);
        shape.LineTo(x + (drift + right * half) * far, horizon + depth * far);
        shape.LineTo(x + (drift + right * half) * near, horizon + depth * near);
        shape.LineTo(x + (drift + left * half) * near, horizon + depth * near);
        shape.Close();
        using var path = shape.Detach();
        pen.Path(path, color);
    }

    void Paint(float width, float height)
    {
        paintedFor = (width, height);
        float horizon = height * Horizon;
        for (int i = 0; i < ranges.Length; i++)
        {
            using var range = new SKPathBuilder();
            range.MoveTo(0, horizon);
            // Goes one step past the width, so that the ridge does not end before the right edge.
            // Dividing by the height keeps the hills' proportions; a wider screen shows more of
            // them.
            for (float x = 0; x <= width + 8; x += 8) range.LineTo(x, horizon - HillAt(i, x / height) * height);
            range.LineTo(width + 8, horizon);
            hills[i] = range.Detach();
        }
        using var wood = new SKPathBuilder();
        for (float x = 4; x < width; x += 9)
        {
            float density = Maths.Noise(x / height * 5, 40), size = height * (0.012f + 0.05f * Maths.Noise(x * 0.7f, 50));
            // Leaves gaps, so that the trees stand in groups.
            if (density < 0.5f) continue;
            wood.MoveTo(x - size * 0.28f, horizon + 1);
            wood.LineTo(x, horizon - size);
            wood.LineTo(x + size * 0.28f, horizon + 1);
            wood.Close();
        }
        trees = wood.Detach();
    }

    static float HillAt(int range, float x)
    {
        // The second arguments of the noise differ for each range and from those of the trees, so
        // that no outline repeats another. If both noises give 0.5, the farthest range rises 0.17
        // × (0.2 + 0.5 + 0.15) = 0.14 of the height.
        x *= ranges[range].Width;
        return ranges[range].Height * (0.2f + Maths.Noise(x, 10 + range * 7) + 0.3f * Maths.Noise(x * 3, 20 + range * 7));
    }
}
