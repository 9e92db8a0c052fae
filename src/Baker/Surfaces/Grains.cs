/*
 * Calculates surface textures from repeating noise and simple arithmetic. Most methods pass a
 * function of u and v, both from 0 to just below 1, to Layer.Grey for a plain brightness or to
 * Layer.Relief for a height with slopes and one extra value; Wear fills its four channels itself.
 * Rows are computed in parallel, so these functions must not change anything they share. Patterns
 * meet at the texture's edges only where whole numbers of cells fit and the noise gets that same
 * number as its period.
 */
using System.Numerics;
using static Kestrava.Baker.Surfaces.RepeatingNoise;

namespace Kestrava.Baker.Surfaces;

/// <summary>Surfaces that are calculated: stone, earth, water, walls, cloth.</summary>
static class Grains
{
    /// <summary>Stones of two sizes in dark binder; only some stand out.</summary>
    public static byte[] Asphalt() => Layer.Relief(0.8f, (u, v) =>
    {
        var (edge, id) = Cells(u, v, 118, 118, Vector2.One, 71);
        var (fineEdge, fineId) = Cells(u, v, 190, 190, Vector2.One, 75);
        // Only cells with an id above 0.62 become large stones, about 38% of them. Their flanks
        // reach full height 0.2 from the edge: with id 0.8 and edge 0.1, large is 0.5 * 0.45 =
        // 0.225.
        float large = id > 0.62f ? MathF.Min(1, edge * 5) * (id - 0.35f) : 0, small = MathF.Min(1, fineEdge * 4) * fineId;
        return (Math.Clamp(0.24f + 0.62f * large + 0.34f * small + 0.16f * Smooth(u * 40, v * 40, 40, 77), 0, 1), 0.5f);
    });

    /// <summary>
    /// Red: nearness of a crack (1 on it, 0 half a metre away); green: stains; blue: where the cracks are; alpha: oil and wear.
    /// </summary>
    public static byte[] Wear()
    {
        byte[] pixels = new byte[Layer.Size * Layer.Size * 4];
        Parallel.For(0, Layer.Size, y =>
        {
            for (int x = 0; x < Layer.Size; x++)
            {
                float u = x / (float)Layer.Size, v = y / (float)Layer.Size;
                // Bending the place before the cell lookup makes the cracks crooked. The bend
                // itself repeats, and Cells wraps places outside 0 to 1, so cracks still meet at
                // the edges.
                float bentU = u + (Rough(u, v, 9, 4, 81) - 0.5f) * 0.13f, bentV = v + (Rough(u, v, 9, 4, 82) - 0.5f) * 0.10f;
                int i = (y * Layer.Size + x) * 4;
                // The stretch gives the size of a cell, so Edge comes in the same unit: 0.25 gives
                // 0.5, stored as 127. Beyond 0.5 the value is negative and ToByte makes it 0.
                pixels[i] = Layer.ToByte(1 - Cells(bentU, bentV, 4, 5, new(3.5f, 5.4f), 83).Edge / 0.5f);
                pixels[i + 1] = Layer.ToByte(0.5f + (Rough(u, v, 5, 6, 84) - 0.5f) * 1.7f);
                pixels[i + 2] = Layer.ToByte(Rough(u, v, 3, 3, 85));
                pixels[i + 3] = Layer.ToByte(0.5f + (Rough(u, v, 7, 4, 86) - 0.5f) * 2);
            }
        });
        return pixels;
    }

    /// <summary>
    /// The weights add up to 1, and doubling the distance from one half sharpens the contrast: a
    /// mix of 0.6 becomes 0.7, while below 0.25 or above 0.75 it is cut off.
    /// </summary>
    public static byte[] Meadow() => Layer.Relief(1, (u, v) =>
        (Math.Clamp(0.5f + 2 * (0.22f * Rough(u, v, 6, 4, 11) + 0.78f * Rough(u, v, 48, 3, 12) - 0.5f), 0, 1), Rough(u, v, 4, 5, 13)));

    /// <summary>Broken rock: blocks of two sizes, each with a face that leans its own way, in soft layers.</summary>
    public static byte[] Rock() => Layer.Relief(1.6f, (u, v) =>
    {
        float bentU = u + (Rough(u, v, 6, 4, 90) - 0.5f) * 0.10f, bentV = v + (Rough(u, v, 4, 5, 91) - 0.5f) * 0.14f;
        float layers = Smooth(u * 3, bentV * 26, 26, 95);
        float height = 0.47f + 0.30f * Blocks(5, 9, 1.9f, 93, 0.5f) + 0.20f * Blocks(13, 22, 1.7f, 96, 0.7f);
        height += 0.26f * (layers - 0.5f) + (Rough(u, v, 8, 6, 94) - 0.5f) * 0.62f;
        return (Math.Clamp(height, 0, 1), Rough(u, v, 3, 3, 98));

        float Blocks(int across, int down, float wide, int seed, float lean)
        {
            var (edge, id) = Cells(bentU, bentV, across, down, new(wide, 1), seed);
            // Multiplying id by 40 radians winds it round the circle several times, so blocks with
            // similar ids still lean in different directions.
            float turn = id * 40, inU = bentU * across % 1 - 0.5f, inV = bentV * down % 1 - 0.5f;
            // Three parts: a step of up to 0.35 up or down per block, the leaning face, and a
            // crevice 0.34 deep at the edge that is gone at a distance of 0.05.
            return (id - 0.5f) * 0.7f + lean * (inU * MathF.Cos(turn) + inV * MathF.Sin(turn)) - 0.34f * MathF.Max(0, 1 - edge * 20);
        }
    });

    /// <summary>Sharp crests, broad hollows.</summary>
    public static byte[] Waves() => Layer.Relief(2.4f, (u, v) =>
    {
        float sum = 0, weight = 0.5f;
        int cells = 5;
        for (int octave = 0; octave < 5; octave++)
        {
            // Folding the noise round one half puts the crest where it is 0.5. Squaring narrows
            // it: noise of 0.75 gives 0.5, then 0.25.
            float crest = 1 - MathF.Abs(2 * Smooth(u * cells + octave * 0.3f, v * cells, cells, 101 + octave) - 1);
            sum += weight * crest * crest;
            weight *= 0.5f;
            cells *= 2;
        }
        // The weights sum to 0.96875, so the factor can lift the sum slightly above 1; hence the
        // clamp.
        return (Math.Clamp(sum * 1.05f, 0, 1), 0.5f);
    });

    public static byte[] Brick() => Layer.Grey((u, v) =>
    {
        int row = (int)(v * 24);
        // Odd rows shift by half a brick, so x can reach 8.5. The remainder by 8 below gives the
        // two halves of a brick cut by the texture's edge the same tone. The number of rows must
        // stay even for the bond to continue from bottom to top.
        float x = u * 8 + (row & 1) * 0.5f;
        if (x - MathF.Floor(x) < 0.05f || v * 24 - row < 0.14f) return 0.62f; // mortar
        return 0.34f + 0.30f * Hash((int)x % 8, row, 6) + 0.1f * (Rough(u, v, 32, 2, 7) - 0.5f);
    });

    /// <summary>Corrugated sheet with a trace of rust.</summary>
    public static byte[] Ribs() => Layer.Grey((u, v) =>
    {
        float rib = u * 8 % 1, side = rib < 0.42f ? 0.56f : rib < 0.5f ? 0.30f : rib < 0.92f ? 0.46f : 0.62f;
        return side * (0.86f + 0.28f * Rough(u, v, 4, 5, 8));
    });

    public static byte[] Slabs() => Layer.Grey((u, v) =>
    {
        int row = (int)(v * 8);
        float x = u * 8 + (row & 1) * 0.5f, inX = x - MathF.Floor(x), inY = v * 8 - row;
        // Distance to the nearest of the four sides; the joint is darkened on both slabs, so it is
        // 0.052 of a slab wide in total.
        float edge = MathF.Min(MathF.Min(inX, 1 - inX), MathF.Min(inY, 1 - inY));
        return (0.40f + 0.18f * Hash((int)x % 8, row, 4)) * (0.9f + 0.2f * Rough(u, v, 32, 3, 2)) * (edge < 0.026f ? 0.52f : 1);
    });

    public static byte[] Plaster() => Layer.Grey((u, v) => 0.43f + 0.14f * Rough(u, v, 6, 5, 21));

    /// <summary>Honeycomb.</summary>
    public static byte[] Mesh() => Layer.Grey((u, v) =>
    {
        float x = u * 6, y = v * 6, best = 9, second = 9;
        for (int j = -1; j <= 1; j++)
            for (int i = -1; i <= 1; i++)
            {
                int row = (int)MathF.Floor(y) + j;
                // Centres in alternate rows are half a cell apart, which makes the cells
                // six-sided. An even number of rows keeps this pattern whole across the edge.
                var center = new Vector2(MathF.Floor(x) + i + 0.5f + ((row & 1) == 0 ? 0.25f : -0.25f), row + 0.5f);
                float away = Vector2.DistanceSquared(center, new(x, y));
                if (away < best) (best, second) = (away, best);
                else if (away < second) second = away;
            }
        // On the border between two cells both centres are equally far away, so a small difference
        // means wire. Roots are needed because differences of squares would vary the wire's width.
        return MathF.Sqrt(second) - MathF.Sqrt(best) < 0.20f ? 0.95f : 0.06f;
    });

    public static byte[] Tiles() => Layer.Grey((u, v) =>
    {
        int row = (int)(v * 12);
        // Brightness grows down a row and drops back at the next, so the rows look as if they
        // overlap.
        float down = v * 12 % 1, across = u * 16 + (row & 1) * 0.5f;
        return (0.32f + 0.25f * down) * (0.85f + 0.3f * Hash((int)across % 16, row, 3)) * (across % 1 < 0.08f ? 0.7f : 1);
    });

    /// <summary>
    /// Folding u three times gives 36 cells across against 6 down, so the grain is drawn out along
    /// v.
    /// </summary>
    public static byte[] Bark() => Layer.Grey((u, v) => 0.25f + 0.5f * Rough(u * 3 % 1, v * 0.5f, 12, 4, 31));
    public static byte[] Weave() => Layer.Grey((u, v) => 0.46f + 0.08f * Smooth(u * 128, v * 128, 128, 41));
}
