using System.Numerics;

namespace Kestrava.Baker.World.Land;

/// <summary>The streams that the erosion left behind, from spring to sea.</summary>
public sealed class Rivers
{
    const float SpringArea = 110_000; // m² of land that a stream worth drawing drains

    const float BedDepth = 0.9f;     // metres below the land around
    const float SeaBed = -1;         // metres; where a stream ends
    const float Bank = 6;            // metres over which the land rises to its old height
    public const float WaterDepth = 0.45f, Waterline = 4.5f; // metres above the bed, and beside it to where the bank is higher than the water

    public readonly List<(Vector2[] Points, float[] Widths, float[] Heights)> Beds = [];

    readonly List<(int Bed, int Point)?> mouths = []; // where each bed flows into another; none for the sea

    public Rivers(HeightField land)
    {
        var coarse = new HeightField(16);
        coarse.Fill(land.At);
        var water = new Erosion(coarse);
        water.Run(0);
        var courses = new Dictionary<int, (int Bed, int Point)>(); // by square of the coarse land
        foreach (int spring in Enumerable.Range(0, coarse.Heights.Length)
                     .Where(i => coarse.Heights[i] > 0 && water.Catchment[i] > SpringArea).OrderBy(i => water.Catchment[i]).ToList())
        {
            if (courses.ContainsKey(spring)) continue;
            var squares = new List<int>();
            for (int i = spring; i >= 0; i = water.ReceiverOf(i))
            {
                squares.Add(i);
                if (courses.ContainsKey(i) || coarse.Heights[i] <= 0) break;
            }
            if (squares.Count < 8) continue;
            var points = squares.Select(i => coarse.Position(i % coarse.Columns, i / coarse.Columns)).ToArray();
            (int Bed, int Point)? mouth = courses.TryGetValue(squares[^1], out var joined) ? joined : null;
            if (mouth is not null) points[^1] = Beds[joined.Bed].Points[joined.Point];
            for (int pass = 0; pass < 4; pass++)
                for (int i = 1; i + 1 < points.Length; i++) points[i] = (points[i - 1] + 2 * points[i] + points[i + 1]) / 4;
            for (int i = 0; i < points.Length; i++) courses.TryAdd(squares[i], (Beds.Count, i));
            Beds.Add((points, [.. squares.Select(i => Math.Min(9, 1.5f + MathF.Sqrt(water.Catchment[i]) / 250))], [.. points.Select(land.At)]));
            mouths.Add(mouth);
        }
    }

    /// <summary>Digs the beds into the land, ever downhill, and remembers their floor.</summary>
    public void Dig(HeightField land)
    {
        for (int bed = 0; bed < Beds.Count; bed++)
        {
            var (points, widths, heights) = Beds[bed];
            float lowest = mouths[bed] is var (other, at) ? Beds[other].Heights[at] : SeaBed;
            for (int i = 0; i < points.Length; i++)
                heights[i] = Math.Min(i > 0 ? heights[i - 1] - 0.002f : float.MaxValue, Math.Max(land.At(points[i]) - BedDepth, lowest));
            for (int i = 0; i + 1 < points.Length; i++) Dig(land, points[i], points[i + 1], widths[i], heights[i], heights[i + 1]);
        }
    }

    static void Dig(HeightField land, Vector2 a, Vector2 b, float width, float from, float to)
    {
        Vector2 low = Vector2.Min(a, b) - new Vector2(width + Bank), high = Vector2.Max(a, b) + new Vector2(width + Bank);
        for (int row = Math.Max(0, (int)(low.Y / land.Cell)); row <= Math.Min(land.Rows - 1, high.Y / land.Cell); row++)
            for (int column = Math.Max(0, (int)(low.X / land.Cell)); column <= Math.Min(land.Columns - 1, high.X / land.Cell); column++)
            {
                var (away, t) = Geometry.ToSegment(land.Position(column, row), a, b);
                float floor = Geometry.Mix(from, to, t);
                ref float height = ref land[column, row];
                height = Math.Min(height,
                    Geometry.Mix(floor, Math.Max(height, floor), Geometry.SmoothStep(width / 2 + 1, width / 2 + Bank, away)));
            }
    }
}
