using static Kestrava.Baker.Surfaces.RepeatingNoise;

namespace Kestrava.Baker.Surfaces;

/// <summary>
/// Textures of the ground, four metres to a side: height, slopes, and a number that differs between neighbouring stones, leaves or blades. No detail is
/// larger than half a metre, otherwise the repetition would be visible.
/// </summary>
static class GroundGrains
{
    /// <summary>The height of a thing at a place from -1 to 1 both ways; below 0 there is nothing. Each thing has a random number of its own.</summary>
    delegate float Shape(float x, float y, float chance);

    /// <summary>Rises from its root, bends, and ends in a point.</summary>
    static float Blade(float x, float y, float chance)
    {
        float side = MathF.Abs(y + (chance - 0.5f) * 3 * (x + 1) * (x + 1) * 0.5f);
        return MathF.Abs(x) > 1 || side > 1.1f - 0.35f * (x + 1) ? -1 : 0.5f + 0.5f * x;
    }

    static float Stone(float x, float y, float chance)
    {
        float dents = 1 + 0.12f * MathF.Sin(MathF.Atan2(y, x) * 3 + chance * 50);
        float far = MathF.Pow(MathF.Pow(MathF.Abs(x), 2.4f) + MathF.Pow(MathF.Abs(y), 2.4f), 1 / 2.4f) * dents;
        return far > 1 ? -1 : MathF.Sqrt(1 - far * far);
    }

    /// <summary>Flat faces, corners, and a top that leans.</summary>
    static float Splinter(float x, float y, float chance)
    {
        float edge = 9;
        for (int i = 0; i < 5; i++)
        {
            float turn = i * 1.2566f + 0.7f * MathF.Sin(chance * 70 + i * 9);
            edge = MathF.Min(edge, 0.82f - x * MathF.Cos(turn) - y * MathF.Sin(turn));
        }
        return edge < 0 ? -1 : MathF.Min(edge * 4, 0.62f + 0.38f * (x * MathF.Cos(chance * 90) + y * MathF.Sin(chance * 90)));
    }

    /// <summary>Pointed at both ends, curled, with a rib.</summary>
    static float Leaf(float x, float y, float chance)
    {
        float half = 1 - x * x - MathF.Abs(y);
        return half < 0 ? -1 : 0.45f + 0.5f * MathF.Abs(y) + 0.15f * x - (MathF.Abs(y) < 0.07f ? 0.15f : 0);
    }

    /// <summary>Things that are strewn over a repeating square; the higher one hides the lower.</summary>
    sealed class Heap(Func<float, float, (float Height, float Kind)> ground)
    {
        const int Size = Layer.Size;
        readonly (float Height, float Kind)[] places =
            [.. Enumerable.Range(0, Size * Size).Select(i => ground(i % Size / (float)Size, i / Size / (float)Size))];

        /// <param name="length">half of it, in texels, of the largest</param>
        /// <param name="foot">the height on which the lowest stand, and how much higher the highest</param>
        /// <param name="rows">in which they stand; 0 for anywhere</param>
        public Heap Strew(int count, int seed, Shape shape, float length, float width, (float Low, float Spread) foot, float tall,
            float smallest = 0.5f, int rows = 0)
        {
            for (int i = 0; i < count; i++)
            {
                float chance = Hash(i, 1, seed), size = float.Lerp(smallest, 1, Hash(i, 2, seed) * Hash(i, 3, seed)), reach = length * size;
                var (sin, cos) = MathF.SinCos(Hash(i, 4, seed) * MathF.Tau);
                float across = Hash(i, 5, seed);
                if (rows > 0) across = (MathF.Round(across * rows) + 0.34f * (Hash(i, 8, seed) - 0.5f)) / rows;
                int middleX = (int)(across * Size) & Size - 1, middleY = (int)(Hash(i, 6, seed) * Size), far = (int)reach + 2;
                float stands = foot.Low + foot.Spread * Hash(i, 7, seed);
                for (int y = -far; y <= far; y++)
                    for (int x = -far; x <= far; x++)
                    {
                        float over = shape((x * cos + y * sin) / reach, (y * cos - x * sin) / (reach * width), chance);
                        if (over < 0) continue;
                        ref var place = ref places[(middleY + y & Size - 1) * Size + (middleX + x & Size - 1)];
                        float height = stands + over * tall * size;
                        if (height > place.Height) place = (height, rows > 0 ? 0.7f + 0.3f * chance : chance);
                    }
            }
            return this;
        }

        public byte[] ToLayer(float bump) => Layer.Relief(bump, (u, v) =>
        {
            var (height, kind) = places[(int)(v * Size + 0.5f) * Size + (int)(u * Size + 0.5f)];
            return (Math.Clamp(height, 0, 1), kind);
        });
    }

    public static byte[] Turf() => new Heap((u, v) => (0.30f * Rough(u, v, 24, 4, 201), 0))
        .Strew(9000, 202, Blade, 10, 0.15f, (0, 0.2f), 0.42f).Strew(9000, 203, Blade, 11, 0.14f, (0.08f, 0.34f), 0.50f).ToLayer(0.7f);

    /// <summary>Clods and crumbs, here and there a stone.</summary>
    public static byte[] Soil() => new Heap((u, v) => (0.12f + 0.62f * Rough(u, v, 22, 5, 211), 0.4f * Rough(u, v, 10, 3, 212)))
        .Strew(900, 213, Stone, 7, 0.8f, (0.18f, 0.22f), 0.28f, 0.2f).ToLayer(1.5f);

    /// <summary>Broken stones of a road's edge.</summary>
    public static byte[] Pebbles() => new Heap((u, v) => (0.22f * Rough(u, v, 60, 3, 221), 0.3f))
        .Strew(16000, 222, Stone, 3.2f, 0.75f, (0, 0.25f), 0.35f).Strew(4200, 223, Splinter, 5.5f, 0.8f, (0.12f, 0.3f), 0.5f, 0.4f).ToLayer(1.1f);

    /// <summary>Stones that the sea has rounded.</summary>
    public static byte[] Shingle() => new Heap((u, v) => (0.2f * Rough(u, v, 60, 3, 231), 0.3f))
        .Strew(7000, 232, Stone, 5, 0.72f, (0, 0.2f), 0.35f).Strew(1500, 233, Stone, 12, 0.75f, (0.1f, 0.22f), 0.62f, 0.4f).ToLayer(1.5f);

    /// <summary>Ripples that the wind has drawn, and a shell or two.</summary>
    public static byte[] Sand() => new Heap((u, v) =>
    {
        float bend = (Rough(u, v, 5, 3, 241) - 0.5f) * 3.2f, ripple = 0.5f + 0.5f * MathF.Sin((v * 17 + bend) * MathF.Tau);
        return (0.24f + 0.30f * ripple * Rough(u, v, 6, 2, 243) + 0.26f * Rough(u, v, 90, 2, 244), 0.4f * Rough(u, v, 8, 3, 245));
    }).Strew(70, 246, Stone, 4, 0.6f, (0.3f, 0.1f), 0.4f, 0.4f).ToLayer(1.1f);

    public const int FieldRows = 4;

    /// <summary>Soil that a plough has thrown up in ridges; on them stand stalks. Only those have a high number.</summary>
    public static byte[] Furrows() => new Heap((u, v) =>
    {
        float wave = (Rough(u, v, 6, 2, 263) - 0.5f) * 0.10f, ridge = 0.5f + 0.5f * MathF.Cos((u * FieldRows + wave) * MathF.Tau);
        return (0.08f + 0.34f * ridge * (0.6f + 0.4f * Rough(u, v, 14, 2, 264)) + 0.34f * Rough(u, v, 30, 4, 261), 0.35f * Rough(u, v, 12, 3, 262));
    })
        .Strew(2200, 265, Blade, 11, 0.16f, (0.34f, 0.2f), 0.45f, rows: FieldRows)
        .Strew(1500, 266, Leaf, 12, 0.4f, (0.36f, 0.2f), 0.42f, rows: FieldRows).ToLayer(1.2f);

    public static byte[] Litter() => new Heap((u, v) => (0.4f * Rough(u, v, 30, 4, 251), 0.1f))
        .Strew(3000, 252, Leaf, 9, 0.5f, (0, 0.3f), 0.3f).Strew(3400, 253, Leaf, 10, 0.55f, (0.15f, 0.4f), 0.36f).ToLayer(1.3f);

    public static byte[] Scree() => new Heap((u, v) => (0.3f * Rough(u, v, 40, 4, 271), 0.4f))
        .Strew(9000, 272, Splinter, 6, 0.8f, (0, 0.25f), 0.3f).Strew(1500, 273, Splinter, 17, 0.7f, (0.1f, 0.25f), 0.55f, 0.35f).ToLayer(1.5f);
}
