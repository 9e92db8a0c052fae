using System.Numerics;
using Kestrava.Baker.World.Planning;

namespace Kestrava.Baker.World.Land;

/// <summary>Heights in metres on a square grid over the map rectangle.</summary>
public sealed class HeightField(float cell)
{
    public readonly float Cell = cell;
    public readonly int Columns = (int)(Plan.Width / cell) + 1;
    public readonly int Rows = (int)(Plan.Depth / cell) + 1;
    public readonly float[] Heights = new float[((int)(Plan.Width / cell) + 1) * ((int)(Plan.Depth / cell) + 1)];

    public ref float this[int column, int row] => ref Heights[row * Columns + column];

    public Vector2 Position(int column, int row) => new(column * Cell, row * Cell);

    public float At(Vector2 p)
    {
        float x = Math.Clamp(p.X / Cell, 0, Columns - 1.001f);
        float z = Math.Clamp(p.Y / Cell, 0, Rows - 1.001f);
        int column = (int)x, row = (int)z, i = row * Columns + column;
        float u = x - column, v = z - row;
        return Geometry.Mix(
            Geometry.Mix(Heights[i], Heights[i + 1], u),
            Geometry.Mix(Heights[i + Columns], Heights[i + Columns + 1], u), v);
    }

    /// <summary>The grid points within an outline's bounds, and a margin of more points on each side.</summary>
    public IEnumerable<(int Column, int Row)> Around(Vector2[] outline, int more)
    {
        for (int row = (int)(outline.Min(c => c.Y) / Cell) - more; row <= outline.Max(c => c.Y) / Cell + more; row++)
            for (int column = (int)(outline.Min(c => c.X) / Cell) - more; column <= outline.Max(c => c.X) / Cell + more; column++)
                yield return (column, row);
    }

    /// <summary>Rise per metre towards east and north.</summary>
    public Vector2 Slope(Vector2 p, float reach = 0)
    {
        if (reach <= 0) reach = Cell;
        return new(
            (At(p + new Vector2(reach, 0)) - At(p - new Vector2(reach, 0))) / (2 * reach),
            (At(p + new Vector2(0, reach)) - At(p - new Vector2(0, reach))) / (2 * reach));
    }

    /// <summary>Sets all heights in parallel; the function sees the old ones until all new ones are known.</summary>
    public void Fill(Func<Vector2, float> height)
    {
        float[] heights = new float[Heights.Length];
        Parallel.For(0, Rows, row =>
        {
            for (int column = 0; column < Columns; column++) heights[row * Columns + column] = height(Position(column, row));
        });
        heights.CopyTo(Heights, 0);
    }

    /// <summary>The same land on a finer grid, curved between the old points.</summary>
    public HeightField Refine(float cell)
    {
        var fine = new HeightField(cell);
        fine.Fill(p =>
        {
            float x = p.X / Cell, z = p.Y / Cell;
            int column = (int)x, row = (int)z;
            Span<float> line = stackalloc float[4];
            for (int j = 0; j < 4; j++)
            {
                int r = Math.Clamp(row + j - 1, 0, Rows - 1);
                line[j] = Curve(
                    this[Math.Clamp(column - 1, 0, Columns - 1), r], this[Math.Min(column, Columns - 1), r],
                    this[Math.Min(column + 1, Columns - 1), r], this[Math.Min(column + 2, Columns - 1), r], x - column);
            }
            return Curve(line[0], line[1], line[2], line[3], z - row);
        });
        return fine;

        static float Curve(float a, float b, float c, float d, float t) =>
            b + 0.5f * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
    }
}
