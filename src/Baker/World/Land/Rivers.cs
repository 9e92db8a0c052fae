using System.Numerics;

namespace Kestrava.Baker.World.Land;

/// <summary>The streams that the erosion left behind, from spring to sea.</summary>
public sealed class Rivers
{
    const float SpringArea = 110_000; // m² of land that a stream worth drawing drains

    const float BedDepth = 0.9f;     // metres below the land around
    public const float WaterDepth = 0.45f;

    public readonly List<(Vector2[] Points, float[] Widths, float[] Heights)> Beds = [];

    public Rivers(HeightField land)
    {
        var coarse = new HeightField(16);
        coarse.Fill(land.At);
        var water = new Erosion(coarse);
        water.Run(0);
        var done = new HashSet<int>();
        foreach (int spring in Enumerable.Range(0, coarse.Heights.Length)
                     .Where(i => coarse.Heights[i] > 0 && water.Catchment[i] > SpringArea).OrderBy(i => water.Catchment[i]).ToList())
        {
            if (done.Contains(spring)) continue;
            var points = new List<Vector2>();
            var widths = new List<float>();
            for (int i = spring; i >= 0; i = water.ReceiverOf(i))
            {
                points.Add(coarse.Position(i % coarse.Columns, i / coarse.Columns));
                widths.Add(Math.Min(9, 1.5f + MathF.Sqrt(water.Catchment[i]) / 250));
                if (!done.Add(i) || coarse.Heights[i] <= 0) break;
            }
            if (points.Count < 8) continue;
            for (int pass = 0; pass < 4; pass++)
                for (int i = 1; i + 1 < points.Count; i++) points[i] = (points[i - 1] + 2 * points[i] + points[i + 1]) / 4;
            Beds.Add(([.. points], [.. widths], [.. points.Select(land.At)]));
        }
    }

    /// <summary>Digs the beds into the land, ever downhill, and remembers their floor.</summary>
    public void Dig(HeightField land)
    {
        foreach (var (points, widths, heights) in Beds)
        {
            for (int i = 0; i < points.Length; i++)
                heights[i] = Math.Min(i > 0 ? heights[i - 1] - 0.002f : float.MaxValue, Math.Max(land.At(points[i]) - BedDepth, -1));
            for (int i = 0; i + 1 < points.Length; i++) Dig(land, points[i], points[i + 1], widths[i], heights[i], heights[i + 1]);
        }
    }

    static void Dig(HeightField land, Vector2 a, Vector2 b, float width, float from, float to)
    {
        const float bank = 6; // metres over which the land rises to its old height
        Vector2 low = Vector2.Min(a, b) - new Vector2(width + bank), high = Vector2.Max(a, b) + new Vector2(width + bank);
        for (int row = Math.Max(0, (int)(low.Y / land.Cell)); row <= Math.Min(land.Rows - 1, high.Y / land.Cell); row++)
            for (int column = Math.Max(0, (int)(low.X / land.Cell)); column <= Math.Min(land.Columns - 1, high.X / land.Cell); column++)
            {
                var (away, t) = Geometry.ToSegment(land.Position(column, row), a, b);
                float floor = Geometry.Mix(from, to, t);
                ref float height = ref land[column, row];
                height = Math.Min(height,
                    Geometry.Mix(floor, Math.Max(height, floor), Geometry.SmoothStep(width / 2 + 1, width / 2 + bank, away)));
            }
    }
}
