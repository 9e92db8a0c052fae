using System.Numerics;
using Kestrava.Baker.Places.Landmarks;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World;
using Kestrava.Baker.World.Meshes;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.Places;

/// <summary>What lies on the concrete of the docks: the rails of the cranes, and bays for trailers.</summary>
sealed class DockGround(Island island, Streets streets, Chunks chunks)
{
    public void Build(float level)
    {
        LayCraneRails(1998, 478, level);
        LayCraneRails(1588, 418, level);
        PaintBays();
    }

    /// <summary>A quay crane runs on two rails, each in its groove; a line warns of it.</summary>
    void LayCraneRails(float x, float end, float level)
    {
        const float stretch = 20;
        foreach (float rail in (ReadOnlySpan<float>)[Harbour.LandLeg, Harbour.SeaLeg])
            for (float z = 236; z < end; z += stretch)
            {
                Vector2 from = V(x + rail, z), to = V(x + rail, Math.Min(z + stretch, end));
                if (island.Land.At(from) < 3 || island.Land.At(to) < 3) continue;
                Lay(from, to, 0.44f, level + 0.005f, Surface.Gap);
                Lay(from, to, 0.13f, level + 0.02f, Surface.Steel);
                if (rail < 0) Lay(from - V(2, 0), to - V(2, 0), 0.2f, level + 0.01f, Surface.Line);
            }
    }

    /// <summary>Painted bays for trailers with the numbers of their rows, where the ground is free.</summary>
    void PaintBays()
    {
        const int bays = 7;
        const float wide = 4, deep = 13; // metres
        List<Vector2> rows = [];
        for (float z = 330; z < 780; z += 5)
            for (float x = 1430; x < 2230; x += 5)
            {
                bool isTaken = rows.Any(row => MathF.Abs(row.X - x) < bays * wide + 5 && z - row.Y < deep + 9);
                if (isTaken || !IsOpen(V(x - 1, z - 6), V(x + bays * wide + 1, z + deep + 1))) continue;
                float height = island.Land.At(V(x, z)) + 0.035f;
                for (int i = 0; i <= bays; i++) Lay(V(x + i * wide, z), V(x + i * wide, z + deep), 0.15f, height, Surface.Line);
                Lay(V(x, z + deep), V(x + bays * wide, z + deep), 0.15f, height, Surface.Line);
                rows.Add(V(x, z));
                PaintNumber(rows.Count / 10 % 10, V(x + bays * wide / 2 - 2.3f, z - 5), height);
                PaintNumber(rows.Count % 10, V(x + bays * wide / 2 + 0.3f, z - 5), height);
            }
    }

    /// <summary>Flat concrete far from roads and water, on which no containers stand.</summary>
    bool IsOpen(Vector2 low, Vector2 high)
    {
        for (float z = low.Y; z <= high.Y; z += 4)
            for (float x = low.X; x <= high.X; x += 4)
                if (!IsOpen(V(x, z))) return false;
        return true;
    }

    bool IsOpen(Vector2 p) => Contains(Plan.LevelGround[1].Corners, p) && island.Ground.IsFree(p, 3) && island.Land.At(p) is >= 3.3f and <= 3.5f
        && !(streets.At(p)?.Beyond < 13) && !Plan.Basins.Any(basin => SignedDistance(basin, p) > -26) && Ripple.At(p.X / 60, p.Y / 60, 72) <= 0.45f;

    /// <summary>A digit as a stencil has it: up to seven strokes, 4 m tall.</summary>
    void PaintNumber(int digit, Vector2 corner, float height)
    {
        ReadOnlySpan<(Vector2 From, Vector2 To, string Digits)> strokes =
        [
            (V(0, 4), V(2, 4), "02356789"), (V(0, 2), V(2, 2), "2345689"), (V(0, 0), V(2, 0), "0235689"),
            (V(0, 2.2f), V(0, 3.8f), "045689"), (V(2, 2.2f), V(2, 3.8f), "01234789"),
            (V(0, 0.2f), V(0, 1.8f), "0268"), (V(2, 0.2f), V(2, 1.8f), "013456789"),
        ];
        foreach (var (from, to, digits) in strokes)
            if (digits.Contains((char)('0' + digit))) Lay(corner + from, corner + to, 0.34f, height, Surface.Line);
    }

    /// <summary>A flat strip on the ground, worn where it lies.</summary>
    void Lay(Vector2 from, Vector2 to, float width, float height, Surface surface)
    {
        var side = Right(Unit(to - from)) * (width / 2);
        var mesh = chunks.At((from + to) / 2)[Detail.Near];
        uint first = (uint)mesh.Vertices.Count, worn = surface == Surface.Line ? Tint.Of(0.4f, 0.25f, 0.8f) : Tint.White;
        foreach (var p in (ReadOnlySpan<Vector2>)[from - side, to - side, to + side, from + side])
            mesh.Add(new(p.X, height, p.Y), Vector3.UnitY, p, surface, worn);
        mesh.Fan(first);
    }
}
