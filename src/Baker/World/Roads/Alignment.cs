/*
 * Turns corners with radii into evenly spaced points, and measures, shifts and samples such lines.
 * Draw replaces inner corners by arcs through AddArc, spaces the points with Resample and then
 * smooths them with Ease, in that order, because Ease weighs neighbours as if they were equally
 * far away. Ends of open lines stay exactly where they were given, which lets roads meet there.
 */
using System.Numerics;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Roads;

/// <summary>
/// The line of a road as road builders draw it: straights joined by arcs of a chosen radius, eased at both ends.
/// </summary>
public static class Alignment
{
    /// <summary>
    /// A target, not an exact spacing: Resample rounds to whole pieces, so 101 m become 25 pieces
    /// of 4.04 m.
    /// </summary>
    public const float Step = 4; // metres between points

    public static Vector2[] Draw(ReadOnlySpan<(float X, float Z, float Radius)> vias, bool closed, int easing)
    {
        var line = new List<Vector2>();
        int n = vias.Length;
        for (int i = 0; i < n; i++)
        {
            var corner = V(vias[i].X, vias[i].Z);
            if (!closed && (i == 0 || i == n - 1)) { line.Add(corner); continue; }
            var before = V(vias[(i + n - 1) % n].X, vias[(i + n - 1) % n].Z);
            var after = V(vias[(i + 1) % n].X, vias[(i + 1) % n].Z);
            AddArc(line, before, corner, after, vias[i].Radius, i == 1 && !closed, i == n - 2 && !closed);
        }
        // Repeats the first point, so that Resample also covers the gap back to the start.
        if (closed) line.Add(line[0]);
        var even = Resample(line, Step);
        for (int pass = 0; pass < easing; pass++) Ease(even, closed);
        return even;
    }

    static void AddArc(List<Vector2> line, Vector2 before, Vector2 corner, Vector2 after, float radius, bool first, bool last)
    {
        Vector2 from = Unit(before - corner), to = Unit(after - corner);
        float half = MathF.Acos(Math.Clamp(Vector2.Dot(from, to), -1, 1)) / 2; // half the angle between the two straights
        // The road turns by less than about 1.2 degrees here; the tangent of half would grow
        // without bound, so the corner stays as it is.
        if (half > 1.56f) { line.Add(corner); return; }
        // Two arcs share the straight between them; at the ends an arc may use all of it.
        float room = Math.Min(Vector2.Distance(before, corner) * (first ? 0.98f : 0.5f), Vector2.Distance(corner, after)
            * (last ? 0.98f : 0.5f));
        // Distance from the corner to where the arc begins. A square corner with radius 100 needs
        // 100 m; with room for only 60 m the radius below shrinks to 60 as well, so the arc still
        // touches both straights.
        float tangent = Math.Min(radius / MathF.Tan(half), room);
        radius = tangent * MathF.Tan(half);
        var centre = corner + Unit(from + to) * (radius / MathF.Sin(half));
        var start = corner + from * tangent - centre;
        float sweep = (MathF.PI - 2 * half) * (Cross(-from, to) > 0 ? 1 : -1);
        // A point about every 2 m, finer than Step, so that resampling loses little of the curve.
        int steps = Math.Max(2, (int)(MathF.Abs(sweep) * radius / 2));
        for (int i = 0; i <= steps; i++)
        {
            var (sin, cos) = MathF.SinCos(sweep * i / steps);
            line.Add(centre + V(start.X * cos - start.Y * sin, start.X * sin + start.Y * cos));
        }
    }

    // Rounds the sudden change between straight and arc, as a steering wheel turns over time.
    static void Ease(Vector2[] line, bool closed)
    {
        // The pass reads only old values; otherwise each point would drag the change along the
        // line.
        var before = (Vector2[])line.Clone();
        int n = line.Length;
        for (int i = 1; i < n - 1; i++) line[i] = (before[i - 1] + 2 * before[i] + before[i + 1]) / 4;
        // First and last are the same point, so its neighbours are the second and the last but
        // one.
        if (closed) line[0] = line[n - 1] = (before[n - 2] + 2 * before[0] + before[1]) / 4;
    }

    public static Vector2[] Resample(IReadOnlyList<Vector2> line, float step)
    {
        float length = 0f;
        for (int i = 1; i < line.Count; i++) length += Vector2.Distance(line[i - 1], line[i]);
        int pieces = Math.Max(1, (int)MathF.Round(length / step));
        var even = new Vector2[pieces + 1];
        even[0] = line[0];
        even[pieces] = line[^1];
        int segment = 1;
        float walked = 0f;
        for (int i = 1; i < pieces; i++)
        {
            float goal = length * i / pieces;
            // Goals only grow, so one walk along the line is enough. It stops at the last segment,
            // where rounding could otherwise lead past the end.
            while (segment < line.Count - 1 && walked + Vector2.Distance(line[segment - 1], line[segment]) < goal)
                walked += Vector2.Distance(line[segment - 1], line[segment++]);
            float span = Vector2.Distance(line[segment - 1], line[segment]);
            even[i] = Vector2.Lerp(line[segment - 1], line[segment], span < 1e-5f ? 0 : Math.Clamp((goal - walked) / span, 0, 1));
        }
        return even;
    }

    public static float Length(ReadOnlySpan<Vector2> line)
    {
        float length = 0f;
        for (int i = 1; i < line.Length; i++) length += Vector2.Distance(line[i - 1], line[i]);
        return length;
    }

    /// <summary>The line moved sideways, to the right of travel when positive.</summary>
    public static Vector2[] Offset(Vector2[] line, float metres)
    {
        var moved = new Vector2[line.Length];
        // Sideways to the line between both neighbours, or the only one at an end. The count of
        // points stays the same, and Carriageway relies on that.
        for (int i = 0; i < line.Length; i++)
            moved[i] = line[i] + Right(Unit(line[Math.Min(i + 1, line.Length - 1)] - line[Math.Max(i - 1, 0)])) * metres;
        return moved;
    }

    /// <summary>Point and direction at a distance along the line.</summary>
    public static (Vector2 Point, Vector2 Direction) At(ReadOnlySpan<Vector2> line, float distance)
    {
        for (int i = 1; i < line.Length; i++)
        {
            float span = Vector2.Distance(line[i - 1], line[i]);
            // Distances beyond the end give the last point, negative ones the first.
            if (distance <= span || i == line.Length - 1)
                return (Vector2.Lerp(line[i - 1], line[i], Math.Clamp(distance / Math.Max(span, 1e-5f), 0, 1)),
                    Unit(line[i] - line[i - 1]));
            distance -= span;
        }
        return (line[0], Vector2.UnitY);
    }
}
