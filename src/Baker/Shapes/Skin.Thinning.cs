using System.Numerics;

namespace Kestrava.Baker.Shapes;

// Removes corners that are not needed. A corner may be merged into its neighbour if the surface there, and above all its normal, hardly changes:
// reflections show a changed normal long before a changed shape is visible.
public sealed partial class Skin
{
    const int MostNeighbours = 24;

    public Skin Thin()
    {
        Corners = Thinned();
        return this;
    }

    List<int> Thinned()
    {
        if (Tolerance <= 0 || Corners.Count < 24) return Corners;
        int[] triangles = [.. Corners];
        int points = Points.Count;
        float leastCosine = 1 - MathF.Min(0.10f, Tolerance * Tolerance * 28); // of the angle by which a normal may bend
        var spent = new float[points];   // how far the surface has strayed already at a point
        var first = new int[points + 1]; // where the fan of a point begins in fans
        var next = new int[points];
        var fans = new int[triangles.Length];
        var busy = new bool[points];
        Span<int> ring = stackalloc int[2 * MostNeighbours], met = stackalloc int[2 * MostNeighbours];

        for (int pass = 0; pass < 6; pass++)
        {
            Array.Clear(first);
            Array.Clear(busy);
            foreach (int corner in triangles) first[corner + 1]++;
            for (int v = 0; v < points; v++)
            {
                first[v + 1] += first[v];
                next[v] = first[v];
            }
            for (int i = 0; i < triangles.Length; i++) fans[next[triangles[i]]++] = i / 3 * 3;

            int closed = 0;
            for (int v = 0; v < points; v++)
            {
                var fan = fans.AsSpan(first[v], first[v + 1] - first[v]);
                if (busy[v] || fan.Length is 0 or > MostNeighbours) continue;
                int neighbours = FindRing(triangles, fan, v, ring, met, out int onRim);
                if (onRim is not (0 or 2)) continue;
                bool rim = onRim == 2;
                // on the rim of a piece, a corner may only slide along a straight edge
                if (rim && OffLine(Points[v], Points[ring[0]], Points[ring[1]]) + spent[v] > Tolerance * 0.7f) continue;
                foreach (int target in ring[..(rim ? 2 : neighbours)])
                {
                    float cost = CostOfMoving(triangles, fan, v, target, leastCosine, rim);
                    if (cost + spent[v] > Tolerance) continue;
                    closed += Move(triangles, fan, v, target);
                    spent[target] = MathF.Max(spent[target], spent[v] + cost);
                    foreach (int neighbour in ring[..neighbours]) busy[neighbour] = true;
                    break;
                }
            }
            if (closed == 0) break;
            triangles = WithoutClosed(triangles);
        }
        return [.. triangles];
    }

    /// <summary>Replaces a corner by its neighbour; two triangles collapse.</summary>
    static int Move(int[] triangles, ReadOnlySpan<int> fan, int corner, int target)
    {
        int closed = 0;
        foreach (int at in fan)
        {
            var triangle = triangles.AsSpan(at, 3);
            if (triangle.Contains(target))
            {
                triangle.Fill(target);
                closed++;
            }
            else
            {
                triangle.Replace(corner, target);
            }
        }
        return closed;
    }

    static int[] WithoutClosed(int[] triangles)
    {
        int kept = 0;
        for (int i = 0; i < triangles.Length; i += 3)
        {
            if (triangles[i] == triangles[i + 1]) continue;
            triangles.AsSpan(i, 3).CopyTo(triangles.AsSpan(kept));
            kept += 3;
        }
        return triangles[..kept];
    }

    /// <summary>The neighbours of a corner, those on the rim first (they share one triangle with it), then the nearest.</summary>
    int FindRing(int[] triangles, ReadOnlySpan<int> fan, int corner, Span<int> ring, Span<int> met, out int onRim)
    {
        int count = 0;
        foreach (int at in fan)
        {
            for (int e = 0; e < 3; e++)
            {
                int other = triangles[at + e];
                if (other == corner) continue;
                int known = ring[..count].IndexOf(other);
                if (known >= 0)
                {
                    met[known]++;
                    continue;
                }
                ring[count] = other;
                met[count++] = 1;
            }
        }
        float Order(int i, Span<int> ring, Span<int> met) =>
            Vector3.DistanceSquared(Points[ring[i]], Points[corner]) - (met[i] == 1 ? 1e6f : 0);
        for (int i = 1; i < count; i++)
        {
            for (int j = i; j > 0 && Order(j, ring, met) < Order(j - 1, ring, met); j--)
            {
                (ring[j], ring[j - 1]) = (ring[j - 1], ring[j]);
                (met[j], met[j - 1]) = (met[j - 1], met[j]);
            }
        }
        onRim = 0;
        while (onRim < count && met[onRim] == 1) onRim++;
        return count;
    }

    static float OffLine(Vector3 point, Vector3 a, Vector3 b)
    {
        var line = b - a;
        float along = Math.Clamp(Vector3.Dot(point - a, line) / MathF.Max(line.LengthSquared(), 1e-12f), 0, 1);
        return Vector3.Distance(point, a + line * along);
    }

    /// <summary>
    /// The distance from a removed corner to the surface that is left; the largest number if a triangle would turn over or a normal bend too far.
    /// </summary>
    float CostOfMoving(int[] triangles, ReadOnlySpan<int> fan, int corner, int target, float leastCosine, bool rim)
    {
        const float never = float.MaxValue;
        float best = never;
        foreach (int at in fan)
        {
            int a = triangles[at], b = triangles[at + 1], c = triangles[at + 2];
            if (a == target || b == target || c == target) continue;
            while (a != corner) (a, b, c) = (b, c, a);

            Vector3 toB = Points[b] - Points[target], toC = Points[c] - Points[target], normal = Vector3.Cross(toB, toC);
            var old = Vector3.Cross(Points[b] - Points[corner], Points[c] - Points[corner]);
            float size = normal.Length();
            if (size < 1e-9f || Vector3.Dot(normal, old) < 0.80f * size * old.Length()) return never;
            float longest = MathF.Max(toB.LengthSquared(), MathF.Max(toC.LengthSquared(), Vector3.DistanceSquared(Points[b], Points[c])));
            if (size < 0.02f * longest) return never; // a sliver

            // does the new triangle cover the old corner?
            var moved = Points[corner] - Points[target];
            normal /= size;
            float s = Vector3.Dot(Vector3.Cross(moved, toC), normal) / size, t = Vector3.Dot(Vector3.Cross(toB, moved), normal) / size;
            if (s < -0.01f || t < -0.01f || s + t > 1.01f) continue;
            var shading = Vector3.Normalize(Normals[target] * (1 - s - t) + Normals[b] * s + Normals[c] * t);
            if (Vector3.Dot(shading, Normals[corner]) < leastCosine) return never;
            best = MathF.Min(best, MathF.Abs(Vector3.Dot(moved, normal)));
        }
        return best == never && rim && Vector3.Dot(Normals[target], Normals[corner]) > leastCosine ? 0 : best;
    }
}
