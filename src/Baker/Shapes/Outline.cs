using System.Globalization;
using System.Numerics;

namespace Kestrava.Baker.Shapes;

/// <summary>A closed line in two dimensions that knows how far a point is from it: negative inside.</summary>
public sealed class Outline
{
    readonly Vector2[] corners;

    public Outline(params Vector2[] corners)
    {
        this.corners = corners;
        Low = corners.Aggregate(Vector2.Min);
        High = corners.Aggregate(Vector2.Max);
    }

    public Vector2[] Corners => corners;
    public Vector2 Low { get; }
    public Vector2 High { get; }

    /// <summary>Reads numbers given in centimetres.</summary>
    public static float[] Numbers(string drawing) =>
        [.. drawing.Split([' ', ',', 'o'], StringSplitOptions.RemoveEmptyEntries)
            .Select(word => float.Parse(word, CultureInfo.InvariantCulture) / 100)];

    /// <summary>Reads a drawing: "across,up across,up ...", or "o across,up,radius" for a circle, or with two radii for an egg.</summary>
    public static Vector2[] Points(string drawing)
    {
        const int around = 28;
        var numbers = Numbers(drawing);
        if (!drawing.StartsWith('o')) return [.. numbers.Chunk(2).Select(pair => new Vector2(pair[0], pair[1]))];
        return [.. Enumerable.Range(0, around).Select(i => MathF.SinCos(i * MathF.Tau / around))
            .Select(turn => new Vector2(numbers[0] + numbers[2] * turn.Cos, numbers[1] + numbers[^1] * turn.Sin))];
    }

    /// <summary>Rounds all corners by cutting off a share of both edges, again and again.</summary>
    public Outline Round(float share = 0.25f, int times = 3)
    {
        var line = corners;
        for (int time = 0; time < times; time++)
        {
            var rounder = new List<Vector2>(line.Length * 2);
            for (int i = 0; i < line.Length; i++)
            {
                Vector2 a = line[i], b = line[(i + 1) % line.Length];
                rounder.Add(Vector2.Lerp(a, b, share));
                rounder.Add(Vector2.Lerp(a, b, 1 - share));
            }
            line = [.. rounder];
            share = 0.25f;
        }
        return new(line);
    }

    /// <summary>Rounds every corner with the same radius, whatever the length of its edges.</summary>
    public Outline Soft(float radius)
    {
        if (radius <= 0) return this;
        const int steps = 4;
        var line = new List<Vector2>();
        for (int i = 0; i < corners.Length; i++)
        {
            Vector2 before = corners[(i + corners.Length - 1) % corners.Length], here = corners[i],
                after = corners[(i + 1) % corners.Length];
            float toBefore = Vector2.Distance(before, here), toAfter = Vector2.Distance(here, after);
            if (Vector2.Dot(here - before, after - here) > 0.9f * toBefore * toAfter)
            {
                line.Add(here); // hardly a corner
                continue;
            }
            var from = Vector2.Lerp(here, before, MathF.Min(radius / toBefore, 0.45f));
            var to = Vector2.Lerp(here, after, MathF.Min(radius / toAfter, 0.45f));
            for (int step = 0; step <= steps; step++)
            {
                float t = step / (float)steps;
                line.Add((1 - t) * (1 - t) * from + 2 * t * (1 - t) * here + t * t * to);
            }
        }
        return new([.. line]);
    }

    /// <summary>Moves every edge inwards by a margin; the first belongs to the edge from corner 0 to 1, and they repeat.</summary>
    public Outline Inset(params float[] margins)
    {
        int count = corners.Length;
        var moved = new Vector2[count];
        float area = 0;
        for (int i = 0; i < count; i++) area += Cross(corners[i], corners[(i + 1) % count]);

        float Margin(int edge) => margins[(edge + count) % count % margins.Length];
        (Vector2 Start, Vector2 Along) Edge(int edge)
        {
            int i = (edge + count) % count;
            var along = Vector2.Normalize(corners[(i + 1) % count] - corners[i]);
            return (corners[i] + new Vector2(-along.Y, along.X) * MathF.Sign(area) * Margin(edge), along);
        }

        for (int i = 0; i < count; i++)
        {
            var (start0, along0) = Edge(i - 1);
            var (start1, along1) = Edge(i);
            moved[i] = start0 + along0 * (Cross(start1 - start0, along1) / Cross(along0, along1));
            // nearly straight corners with unequal margins would throw the point far away
            float m0 = Margin(i - 1), m1 = Margin(i);
            if (!(Vector2.Distance(moved[i], corners[i]) < 2.2f * MathF.Max(m0, m1) + 0.005f) && Vector2.Dot(along0, along1) > 0.7f)
                moved[i] = corners[i] + (start1 - corners[i]) * (m0 + m1) / (2 * m1);
        }
        return new(moved);
    }

    public float Distance(float x, float y)
    {
        // far from the outline, its box is near enough and much quicker
        var point = new Vector2(x, y);
        float toBox = Vector2.Distance(point, Vector2.Clamp(point, Low, High));
        if (toBox > 0.12f) return toBox;

        float nearest = float.MaxValue;
        bool inside = false;
        for (int i = 0, j = corners.Length - 1; i < corners.Length; j = i++)
        {
            Vector2 edge = corners[j] - corners[i], to = point - corners[i];
            nearest = MathF.Min(nearest, (to - edge * Math.Clamp(Vector2.Dot(to, edge) / edge.LengthSquared(), 0, 1)).LengthSquared());
            if (corners[i].Y > y != corners[j].Y > y && x < edge.X * (y - corners[i].Y) / edge.Y + corners[i].X) inside = !inside;
        }
        return inside ? -MathF.Sqrt(nearest) : MathF.Sqrt(nearest);
    }

    static float Cross(Vector2 a, Vector2 b) => a.X * b.Y - a.Y * b.X;
}
