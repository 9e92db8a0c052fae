using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Meshes;

/// <summary>Water in the beds of the streams. Under a road it runs through a pipe.</summary>
public sealed class StreamMesher(Island island, Chunks chunks)
{
    const float ShownDepth = 6;    // metres, for the colour; the real water is shallow

    public void Fill()
    {
        uint tint = Tint.Of(ShownDepth / 25, 0, 0);
        foreach (var (points, widths, heights) in island.Rivers.Beds)
        {
            if (Contains(Plan.LevelGround[1].Corners, points[0])) continue; // rain runs off below the concrete of the docks
            for (int i = 0; i + 1 < points.Length; i++)
            {
                if (heights[i] < 0.1f || IsBuried(points[i]) && IsBuried((points[i] + points[i + 1]) / 2) && IsBuried(points[i + 1])) continue;
                Slice a = At(i), b = At(i + 1);
                foreach (var detail in (ReadOnlySpan<Detail>)[Detail.Near, Detail.Middle])
                    new Piece(a, b, chunks.At((points[i] + points[i + 1]) / 2), detail).Strip(Surface.Water, new(-1, 0), new(1, 0), tint);

                bool IsBuried(Vector2 p) => island.Land.At(p) > heights[i] + 1.6f; // the bank itself covers the water that runs into it

                Slice At(int k)
                {
                    var right = Right(Unit(points[Math.Min(k + 1, points.Length - 1)] - points[Math.Max(k - 1, 0)]))
                        * (widths[k] / 2 + Rivers.Waterline);
                    return new(new(points[k].X, heights[k] + Rivers.WaterDepth, points[k].Y), new(right.X, 0, right.Y), 0);
                }
            }
        }
    }
}
