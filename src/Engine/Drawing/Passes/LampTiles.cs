using System.Numerics;
using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>
/// Sorts lamps and cars into tiles of the picture, so that a pixel asks only the few that may reach it, however many stand in the street.
/// </summary>
sealed class LampTiles(TexelBuffer numbers, TexelBuffer tiles)
{
    const int TileSize = 48; // pixels
    const int MostLamps = 400, MostInTile = 48;
    const float DuskBegins = 0.3f; // of the night: street lamps go on

    struct Area { public int Left, Right, Low, High; }

    readonly Vector4[] lampData = new Vector4[MostLamps * 3];
    readonly Area[] areas = new Area[MostLamps];
    readonly float[] nearness = new float[MostLamps * 4];
    readonly Lamp[] candidates = new Lamp[MostLamps * 4];
    uint[] table = [];

    public int LampCount { get; private set; }
    public int CarCount { get; private set; }

    /// <summary>Fills in what the shaders need to find the lamps of this view.</summary>
    public void Sort(View view, int width, int height, float night, ref FrameBlock frame)
    {
        int columns = (width + TileSize - 1) / TileSize, rows = (height + TileSize - 1) / TileSize, count = columns * rows;
        int head = count * 3, room = head + count * MostInTile;
        if (table.Length < room) table = new uint[room];
        Array.Clear(table, 0, head);

        ChooseLamps(view, night);
        for (int i = 0; i < LampCount; i++) areas[i] = Project(view, Sphere(lampData.AsSpan(i * 3, 3)), columns, rows, width, height);
        CarCount = 0;
        foreach (var car in ContactShadow.All)
        {
            var at = car.Transform.Position;
            if (CarCount == FrameBlock.MostCars || !view.Sees(at, 4) || Vector3.DistanceSquared(at, view.Eye) > 80 * 80) continue;
            var ahead = car.Transform.Forward;
            frame.CarAt[CarCount] = new(at, MathF.Atan2(ahead.X, ahead.Z));
            frame.CarSize[CarCount] = new(car.HalfWidth, car.HalfLength, 0, 0);
            var area = Project(view, new(at, car.HalfLength + 1.2f), columns, rows, width, height);
            for (int y = area.Low; y <= area.High; y++)
                for (int x = area.Left; x <= area.Right; x++) table[(y * columns + x) * 3 + 2] |= 1u << CarCount;
            CarCount++;
        }

        int first = tiles.Next, next = head;
        for (int y = 0; y < rows; y++)
            for (int x = 0; x < columns; x++)
            {
                int tile = (y * columns + x) * 3, begin = next;
                for (int i = 0; i < LampCount && next - begin < MostInTile; i++)
                    if (x >= areas[i].Left && x <= areas[i].Right && y >= areas[i].Low && y <= areas[i].High) table[next++] = (uint)i;
                table[tile] = (uint)(first + begin);
                table[tile + 1] = (uint)(next - begin);
            }
        tiles.Write<uint>(table.AsSpan(0, next));
        frame.Tiling = frame.Tiling with { X = TileSize, Y = columns, W = first };
        frame.Picture.Z = numbers.Write<Vector4>(lampData.AsSpan(0, LampCount * 3));
    }

    /// <summary>Of those that shine and may be seen, the nearest ones.</summary>
    void ChooseLamps(View view, float night)
    {
        int found = 0;
        foreach (var lamp in Lamp.Shining)
        {
            if (found == candidates.Length) break;
            if (lamp.OnlyAtNight && night <= DuskBegins || lamp.Strength <= 0) continue;
            var at = lamp.Transform.Position;
            if (!view.Sees(at, lamp.Range)) continue;
            candidates[found] = lamp;
            nearness[found++] = Vector3.DistanceSquared(at, view.Eye);
        }
        nearness.AsSpan(0, found).Sort(candidates.AsSpan(0, found));
        LampCount = Math.Min(found, MostLamps);
        for (int i = 0; i < LampCount; i++)
        {
            var lamp = candidates[i];
            lampData[i * 3] = new(lamp.Transform.Position, lamp.Range);
            lampData[i * 3 + 1] = new(lamp.Transform.Forward, lamp.Angle >= 360 ? -1.5f : MathF.Cos(lamp.Angle * Maths.Radians / 2));
            lampData[i * 3 + 2] = new(lamp.Color * lamp.Strength, lamp.Falloff);
        }
        Array.Clear(candidates, 0, found);
    }

    /// <summary>The ball that holds all light of a lamp: for a narrow beam it is much smaller than its range.</summary>
    static Vector4 Sphere(ReadOnlySpan<Vector4> lamp)
    {
        Vector4 place = lamp[0], beam = lamp[1];
        float cosine = beam.W;
        if (cosine < 0.71f) return place;
        float radius = place.W / (2 * cosine);
        return new(place.AsVector3() + beam.AsVector3() * radius, radius);
    }

    /// <summary>Tiles that a ball may touch. An empty area has its left beyond its right.</summary>
    static Area Project(View view, Vector4 ball, int columns, int rows, int width, int height)
    {
        var center = Vector4.Transform(new Vector4(ball.AsVector3(), 1), view.ViewProjection);
        if (view.IsFlat) return new() { Right = columns - 1, High = rows - 1 };
        float distance = center.W, radius = ball.W, nearest = distance - radius;
        if (distance + radius <= 0) return new() { Left = 1, Right = 0 };
        if (nearest < 0.3f) return new() { Right = columns - 1, High = rows - 1 };
        float reachX = radius * view.Zoom.X, reachY = radius * view.Zoom.Y, farthest = distance + radius;
        return new()
        {
            Left = Tile(Edge(center.X - reachX, -1), columns, width), Right = Tile(Edge(center.X + reachX, 1), columns, width),
            Low = Tile(Edge(center.Y - reachY, -1), rows, height), High = Tile(Edge(center.Y + reachY, 1), rows, height),
        };

        // the outermost place of an edge on the screen, -1 to 1
        float Edge(float value, int side) => value / (value * side > 0 ? nearest : farthest);
        static int Tile(float place, int count, int pixels) => Math.Clamp((int)((place * 0.5f + 0.5f) * pixels / TileSize), 0, count - 1);
    }
}
