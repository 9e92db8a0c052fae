using System.Numerics;

namespace Kestrava.Baker.Surfaces;

/// <summary>Noise that is the same on every machine and repeats seamlessly at the edges of a texture.</summary>
static class RepeatingNoise
{
    public static float Hash(int x, int y, int seed)
    {
        uint h = (uint)(x * 374761393 + y * 668265263 + seed * 974634777);
        h = (h ^ h >> 13) * 1274126177;
        return ((h ^ h >> 16) & 0xffffff) / 16777215f;
    }

    /// <summary>Soft values that repeat after <paramref name="period"/> cells.</summary>
    public static float Smooth(float x, float y, int period, int seed)
    {
        int cellX = (int)MathF.Floor(x), cellY = (int)MathF.Floor(y);
        float fx = Ease(x - cellX), fy = Ease(y - cellY);
        float low = float.Lerp(At(cellX, cellY), At(cellX + 1, cellY), fx),
            high = float.Lerp(At(cellX, cellY + 1), At(cellX + 1, cellY + 1), fx);
        return float.Lerp(low, high, fy);

        float At(int a, int b) => Hash(Wrap(a, period), Wrap(b, period), seed);
        static float Ease(float t) => t * t * (3 - 2 * t);
    }

    /// <summary>Several sizes of noise on top of each other.</summary>
    public static float Rough(float u, float v, int cells, int octaves, int seed)
    {
        float sum = 0, weight = 0.5f, weights = 0;
        for (int octave = 0; octave < octaves; octave++)
        {
            sum += weight * Smooth(u * cells, v * cells, cells, seed + octave);
            weights += weight;
            weight *= 0.5f;
            cells *= 2;
        }
        return sum / weights;
    }

    /// <summary>
    /// Stones, or the cracks between plates: the distance to the edge of the cell that a place lies in, and that cell's own number.
    /// The stretch tells how long a cell is along u and v.
    /// </summary>
    public static (float Edge, float Id) Cells(float u, float v, int across, int down, Vector2 stretch, int seed)
    {
        float x = u * across, y = v * down;
        int cellX = (int)MathF.Floor(x), cellY = (int)MathF.Floor(y);
        Vector2 nearest = default;
        float least = float.MaxValue, id = 0;
        for (int j = -1; j <= 1; j++)
            for (int i = -1; i <= 1; i++)
            {
                var to = Stone(cellX + i, cellY + j);
                if (to.LengthSquared() >= least) continue;
                (least, nearest) = (to.LengthSquared(), to);
                id = Hash(Wrap(cellX + i, across), Wrap(cellY + j, down), seed + 2);
            }
        float edge = float.MaxValue;
        for (int j = -2; j <= 2; j++)
            for (int i = -2; i <= 2; i++)
            {
                var to = Stone(cellX + i, cellY + j);
                if ((to - nearest).LengthSquared() > 1e-6f)
                    edge = MathF.Min(edge, Vector2.Dot((to + nearest) / 2, Vector2.Normalize(to - nearest)));
            }
        return (edge, id);

        Vector2 Stone(int i, int j)
        {
            int a = Wrap(i, across), b = Wrap(j, down);
            return new Vector2(i + 0.12f + 0.76f * Hash(a, b, seed) - x, j + 0.12f + 0.76f * Hash(a, b, seed + 1) - y) * stretch;
        }
    }

    static int Wrap(int value, int period) => (value % period + period) % period;
}
