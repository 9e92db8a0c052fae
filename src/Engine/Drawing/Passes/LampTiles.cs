using System.Numerics;
using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>Sorts lamps and cars into tiles of the picture, so that each pixel only has to look at the few that may reach it.</summary>
sealed class LampTiles(TexelBuffer numbers, TexelBuffer tiles)
{
    const int TileSize = 48; // pixels
    const int MostLamps = 400, MostInTile = 48;
    const int Rows = 4; // vectors of four numbers per lamp
    const float CarSight = 80; // metres
    const float SkyReach = 1.2f, LampReach = 5; // metres around a car that its contact shadow reaches, by day and near lamps
    const float WakeReach = 12; // metres around a car in the sea that may have foam

    struct Area { public int Left, Right, Low, High; }

    readonly Vector4[] lampData = new Vector4[MostLamps * Rows];
    readonly Area[] areas = new Area[MostLamps];
    readonly float[] nearness = new float[MostLamps * 4];
    readonly Lamp[] candidates = new Lamp[MostLamps * 4];
    readonly ContactShadow[] cars = new ContactShadow[MostLamps];
    uint[] table = [];

    public int LampCount { get; private set; }
    public int CarCount { get; private set; }

    /// <summary>Writes the tables in which shaders find the lamps and cars of this view.</summary>
    public void Sort(View view, int width, int height, ref FrameBlock frame)
    {
        int columns = (width + TileSize - 1) / TileSize, rows = (height + TileSize - 1) / TileSize, count = columns * rows;
        int head = count * 3, room = head + count * MostInTile;
        if (table.Length < room) table = new uint[room];
        Array.Clear(table, 0, head);

        ChooseLamps(view, frame.Origin);
        for (int i = 0; i < LampCount; i++) areas[i] = Project(view, Sphere(lampData.AsSpan(i * Rows, Rows)), columns, rows, width, height);
        float reach = LampCount > 0 ? LampReach : SkyReach;
        CarCount = 0;
        foreach (var car in NearestCars(view))
        {
            var at = car.Transform.Position;
            var ahead = car.Transform.Forward;
            var (sin, cos) = MathF.SinCos(MathF.Atan2(ahead.X, ahead.Z)); // computed once here, not for every pixel
            frame.CarAt[CarCount] = new(at, sin);
            frame.CarSize[CarCount] = new(car.HalfWidth, car.HalfLength, car.Speed, cos);
            float touches = at.Y < frame.ZenithAndSea.W ? WakeReach : reach;
            var area = Project(view, new(at, car.HalfLength + touches), columns, rows, width, height);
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
        frame.Picture.Z = numbers.Write<Vector4>(lampData.AsSpan(0, LampCount * Rows));
    }

    ReadOnlySpan<ContactShadow> NearestCars(View view)
    {
        int found = 0;
        foreach (var car in ContactShadow.All)
        {
            var at = car.Transform.Position;
            float far = Vector3.DistanceSquared(at, view.Eye);
            if (far > CarSight * CarSight || found == cars.Length || !view.Sees(at, car.HalfLength + WakeReach)) continue;
            cars[found] = car;
            nearness[found++] = far;
        }
        nearness.AsSpan(0, found).Sort(cars.AsSpan(0, found));
        return cars.AsSpan(0, Math.Min(found, FrameBlock.MostCars));
    }

    /// <summary>Chooses the nearest lamps that are on and may be visible.</summary>
    void ChooseLamps(View view, Vector4 origin)
    {
        int found = 0;
        foreach (var lamp in Lamp.Shining)
        {
            if (found == candidates.Length) break;
            if (lamp.OnlyAtNight && origin.W <= 0 || lamp.Strength <= 0) continue;
            var at = lamp.Transform.Position;
            if (!view.Sees(at, lamp.Range) || lamp.OnlyAtNight && SharesOn(at, origin) <= 0) continue;
            candidates[found] = lamp;
            nearness[found++] = Vector3.DistanceSquared(at, view.Eye);
        }
        nearness.AsSpan(0, found).Sort(candidates.AsSpan(0, found));
        LampCount = Math.Min(found, MostLamps);
        int unmeasured = LampWalls.MeasuredAtOnce;
        for (int i = 0; i < LampCount; i++)
        {
            var lamp = candidates[i];
            float strength = lamp.Strength * (lamp.OnlyAtNight ? SharesOn(lamp.Transform.Position, origin) : Maths.Lerp(lamp.ByDay, 1, origin.W));
            lampData[i * Rows] = new(lamp.Transform.Position, lamp.IsDiffuse ? -lamp.Range : lamp.Range);
            lampData[i * Rows + 1] = new(lamp.Transform.Forward, lamp.Angle >= 360 ? -1.5f : MathF.Cos(lamp.Angle * Maths.Radians / 2));
            lampData[i * Rows + 2] = new(lamp.Color * strength, lamp.IsHeadlight ? -lamp.Falloff : lamp.Falloff);
            lampData[i * Rows + 3] = LampWalls.Of(lamp, ref unmeasured);
        }
        Array.Clear(candidates, 0, found);
    }

    /// <summary>How bright the street lamps are at a place. Must match lampsOn in frame.glsl.</summary>
    static float SharesOn(Vector3 at, Vector4 origin)
    {
        if (origin.W is 0 or 1) return origin.W;
        const float turn = MathF.Tau / 256; // radians per metre; repeats every 256 m, so that it does not matter where the origin wraps around
        float x = (at.X + origin.X) * turn, z = (at.Z + origin.Z) * turn;
        float late = 0.5f + 0.25f * MathF.Sin(9 * x + 4 * z) + 0.25f * MathF.Sin(7 * z - 5 * x + 2);
        return Math.Clamp((origin.W - 0.88f * late) / 0.12f, 0, 1);
    }

    /// <summary>The sphere around all light of a lamp. For a narrow beam it is much smaller than the lamp's range.</summary>
    static Vector4 Sphere(ReadOnlySpan<Vector4> lamp)
    {
        Vector4 place = lamp[0] with { W = MathF.Abs(lamp[0].W) }, beam = lamp[1];
        float cosine = beam.W;
        if (cosine < 0.71f) return place;
        float radius = place.W / (2 * cosine);
        return new(place.AsVector3() + beam.AsVector3() * radius, radius);
    }

    /// <summary>The tiles that a sphere may touch. In an empty area, Left is greater than Right.</summary>
    static Area Project(View view, Vector4 ball, int columns, int rows, int width, int height)
    {
        if (Outline(view, ball) is not var (low, high)) return new() { Left = 1, Right = 0 };
        return new()
        {
            Left = Tile(low.X, columns, width), Right = Tile(high.X, columns, width),
            Low = Tile(low.Y, rows, height), High = Tile(high.Y, rows, height),
        };

        static int Tile(float place, int count, int pixels) => Math.Clamp((int)(place * pixels / TileSize), 0, count - 1);
    }

    /// <summary>The pixels that a sphere may touch; the width is 0 if it is outside the picture.</summary>
    public static (int Left, int Low, int Width, int Height) PixelsOf(View view, Vector4 ball, int width, int height)
    {
        if (Outline(view, ball) is not var (low, high)) return default;
        int left = Pixel(low.X, width), bottom = Pixel(low.Y, height);
        return (left, bottom, Pixel(high.X, width) - left, Pixel(high.Y, height) - bottom);

        static int Pixel(float place, int pixels) => Math.Clamp((int)MathF.Round(place * pixels), 0, pixels);
    }

    /// <summary>The bounds of a sphere as fractions of the picture's width and height, or null if it is behind the camera.</summary>
    static (Vector2 Low, Vector2 High)? Outline(View view, Vector4 ball)
    {
        if (view.IsFlat) return (Vector2.Zero, Vector2.One);
        var center = Vector4.Transform(new Vector4(ball.AsVector3(), 1), view.ViewProjection);
        float distance = center.W, radius = ball.W, nearest = distance - radius, farthest = distance + radius;
        if (farthest <= 0) return null;
        if (nearest < 0.3f) return (Vector2.Zero, Vector2.One);
        var reach = radius * view.Zoom;
        return (new(Edge(center.X - reach.X, -1), Edge(center.Y - reach.Y, -1)), new(Edge(center.X + reach.X, 1), Edge(center.Y + reach.Y, 1)));

        float Edge(float value, int side) => value / (value * side > 0 ? nearest : farthest) * 0.5f + 0.5f;
    }
}
