using System.Numerics;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Shapes;

/// <summary>The cross-section of a strip: half its width, its lower and upper level above the surface, and what it is made of.</summary>
public readonly record struct Bar(float Half, float Low, float High, Surface Surface, uint Tint = Tint.White);

/// <summary>Drawing with a pen that leaves solid material: strips, lamps, letters.</summary>
public static class Pen
{
    /// <summary>
    /// Lays a bar with rounded edges along a line of a drawing; <paramref name="on"/> finds the surface under it. Corners are mitred; the
    /// ends of high bars need caps.
    /// </summary>
    public static void Strip(this MeshBuilder mesh, Func<Vector2, Spot> on, Vector2[] line, Bar bar, float step = 0.06f,
        bool closed = false, bool caps = false)
    {
        const float bevel = 0.28f; // share of the width
        var points = Divide(line, step, closed);
        int count = points.Count;
        Vector2 Leg(int i)
        {
            i = closed ? (i + count - 1) % (count - 1) : Math.Clamp(i, 0, count - 2);
            return Vector2.Normalize(points[i + 1] - points[i] + new Vector2(1e-9f, 0));
        }

        // low strips are nearly flat, because reflections on a round one, three pixels high, look like a dotted line; letters may be round
        float round = bar.High - bar.Low > 0.016f || bar.Half < 0.003f ? 1 : 0.4f;
        uint start = (uint)mesh.Vertices.Count;
        for (int i = 0; i < count; i++)
        {
            Vector2 next = Leg(i), way = Vector2.Normalize(Leg(i - 1) + next + new Vector2(1e-6f, 0));
            var side = new Vector2(-way.Y, way.X) * bar.Half / MathF.Max(0.45f, Vector2.Dot(way, next));
            Spot left = on(points[i] - side), right = on(points[i] + side);
            var across = Vector3.Normalize(right.Position - left.Position + new Vector3(1e-7f, 0, 0));
            void Put(Vector3 position, Vector3 normal) => mesh.Add(position, Vector3.Normalize(normal), default, bar.Surface, bar.Tint);
            Put(left.Above(bar.Low), left.Normal * (1.3f - round) - across * round);
            Put(Vector3.Lerp(left.Above(bar.High), right.Above(bar.High), bevel), left.Normal - across * 0.3f * round);
            Put(Vector3.Lerp(right.Above(bar.High), left.Above(bar.High), bevel), right.Normal + across * 0.3f * round);
            Put(right.Above(bar.Low), right.Normal * (1.3f - round) + across * round);
        }

        bool inverted = RunsTheOtherWay(mesh, start, on(points[0]).Normal);
        for (uint i = 0; i + 1 < count; i++)
        {
            for (uint k = 0; k < 3; k++)
            {
                uint a = start + i * 4 + k;
                if (inverted)
                {
                    mesh.Triangle(a, a + 5, a + 1);
                    mesh.Triangle(a, a + 4, a + 5);
                }
                else
                {
                    mesh.Triangle(a, a + 1, a + 5);
                    mesh.Triangle(a, a + 5, a + 4);
                }
            }
        }
        if (!caps) return;
        Cap(start, !inverted);
        Cap(start + (uint)(count - 1) * 4, inverted);

        void Cap(uint first, bool reverse)
        {
            var corners = Enumerable.Range((int)first, 4).Select(i => mesh.Vertices[i].Position).ToArray();
            if (reverse) Array.Reverse(corners);
            mesh.Quad(corners[0], corners[1], corners[2], corners[3], bar.Surface, bar.Tint);
        }
    }

    /// <summary>The bright cup of a round lamp that looks out of the surface.</summary>
    public static void Cup(this MeshBuilder mesh, Spot at, float radius, int around = 16) => mesh.Lathe(
        [new(-CupDepth, radius * 0.8f), new(0, radius), new(0.003f, radius * 0.96f), new(0.001f, radius * 0.84f),
            new(-CupDepth * 0.6f, radius * 0.74f)],
        around, Surface.Chrome, LatheOn(at));

    /// <summary>The glass in such a cup.</summary>
    public static void Dome(this MeshBuilder mesh, Spot at, float radius, Surface surface, uint tint = Tint.White, int around = 16) =>
        mesh.Lathe(
        [new(-CupDepth * 0.6f, radius * 0.74f), new(-CupDepth * 0.2f, radius * 0.62f), new(0, radius * 0.35f), new(0.001f, 0)],
        around, surface, LatheOn(at), tint: tint);

    const float CupDepth = 0.012f;

    /// <summary>A lathe turns round x, a spot looks along z.</summary>
    static Matrix4x4 LatheOn(Spot at) => new Matrix4x4(0, 0, 1, 0, 0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 0, 1) * at.Frame();

    /// <summary>Raised capitals. <paramref name="on"/> must run in reading direction; the bar's half width gives their weight.</summary>
    public static void Write(this MeshBuilder mesh, Func<Vector2, Spot> on, string text, Vector2 middle, float height, float wide, Bar bar)
    {
        float column = height * 0.25f * wide, pitch = column * 3.3f, x = middle.X - (text.Length * pitch - column * 1.3f) / 2;
        foreach (char letter in text)
        {
            foreach (var stroke in Strokes.Of(letter))
            {
                Vector2[] line = [.. stroke.Select(point => new Vector2(x + point.X * column, middle.Y + (point.Y / 4 - 0.5f) * height))];
                mesh.Strip(on, height < SmallLetters ? line : Bend(line, corner => Strokes.IsRound(letter, stroke[corner])), bar, step: 1);
            }
            x += pitch;
        }
    }

    const float SmallLetters = 0.03f; // metres; at this size the corners of an O are not visible

    /// <summary>Turns some corners of a line into bends.</summary>
    static Vector2[] Bend(Vector2[] line, Func<int, bool> isRound)
    {
        const int steps = 4;
        var bent = new List<Vector2>();
        bool isClosed = line[0] == line[^1];
        for (int i = 0; i < line.Length; i++)
        {
            if (!isRound(i) || !isClosed && (i == 0 || i == line.Length - 1))
            {
                bent.Add(line[i]);
                continue;
            }
            Vector2 at = line[i], before = line[i == 0 ? ^2 : i - 1] - at, after = line[i == line.Length - 1 ? 1 : i + 1] - at;
            float reach = 0.48f * MathF.Min(before.Length(), after.Length());
            Vector2 from = at + Vector2.Normalize(before) * reach, to = at + Vector2.Normalize(after) * reach;
            // a closed line begins and ends in the middle of its bend
            for (int step = i == 0 ? steps / 2 : 0; step <= (i == line.Length - 1 ? steps / 2 : steps); step++)
                bent.Add(Vector2.Lerp(Vector2.Lerp(from, at, step / (float)steps), Vector2.Lerp(at, to, step / (float)steps), step / (float)steps));
        }
        return [.. bent];
    }

    /// <summary>
    /// The points of a line, with more between them, so that no leg is longer than a step. A closed line ends where it begins.
    /// </summary>
    static List<Vector2> Divide(Vector2[] line, float step, bool closed)
    {
        var points = new List<Vector2>();
        for (int i = 0; i < (closed ? line.Length : line.Length - 1); i++)
        {
            Vector2 a = line[i], b = line[(i + 1) % line.Length];
            int parts = Math.Max(1, (int)MathF.Ceiling(Vector2.Distance(a, b) / step));
            for (int part = 0; part < parts; part++) points.Add(Vector2.Lerp(a, b, part / (float)parts));
        }
        points.Add(closed ? line[0] : line[^1]);
        return points;
    }

    /// <summary>Whether the strip's faces look inwards, as they do on sheets that lie mirrored on their surface.</summary>
    static bool RunsTheOtherWay(MeshBuilder mesh, uint start, Vector3 normal)
    {
        Vector3 a = mesh.Vertices[(int)start + 1].Position, b = mesh.Vertices[(int)start + 2].Position,
            c = mesh.Vertices[(int)start + 5].Position;
        return Vector3.Dot(Vector3.Cross(b - a, c - a), normal) < 0;
    }
}
