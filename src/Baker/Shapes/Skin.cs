using System.Numerics;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Shapes;

/// <summary>
/// A smooth surface of triangles that can be cut along the zero line of any function of place and normal: this makes windows, lamps, doors
/// and the gaps between them.
/// </summary>
public sealed partial class Skin
{
    /// <summary>A distance on the surface: negative inside of what is to be cut.</summary>
    public delegate float Distance(Vector3 position, Vector3 normal);

    public List<Vector3> Points = [], Normals = [];
    public List<int> Corners = []; // three for each triangle
    public float Tolerance;        // metres that the finished mesh may stray from this surface

    public bool IsEmpty => Corners.Count == 0;

    public static Skin From(Cage cage)
    {
        var skin = new Skin { Points = cage.Points };
        foreach (var quad in cage.Quads) skin.Corners.AddRange([quad[0], quad[2], quad[1], quad[0], quad[3], quad[2]]);
        skin.FindNormals();
        return skin;
    }

    /// <summary>A sheet of columns and rows. Its front is where columns run to the right while rows run down.</summary>
    public static Skin Grid(int columns, int rows, Func<int, int, Vector3> at, float tolerance = 0)
    {
        var skin = new Skin { Tolerance = tolerance };
        for (int row = 0; row < rows; row++)
        {
            for (int column = 0; column < columns; column++)
            {
                skin.Points.Add(at(column, row));
                if (row + 1 == rows || column + 1 == columns) continue;
                int a = row * columns + column, below = a + columns;
                skin.Corners.AddRange([a, a + 1, below + 1, a, below + 1, below]);
            }
        }
        skin.FindNormals();
        return skin;
    }

    /// <summary>Normals from the triangles, larger ones counting more.</summary>
    public void FindNormals()
    {
        var sums = new Vector3[Points.Count];
        for (int i = 0; i < Corners.Count; i += 3)
        {
            int a = Corners[i], b = Corners[i + 1], c = Corners[i + 2];
            var normal = Vector3.Cross(Points[b] - Points[a], Points[c] - Points[a]);
            sums[a] += normal;
            sums[b] += normal;
            sums[c] += normal;
        }
        Normals = [.. sums.Select(sum => sum.LengthSquared() > 0 ? Vector3.Normalize(sum) : Vector3.UnitY)];
    }

    /// <summary>The same for one half of a symmetric body: on its middle line the normals stay in the middle plane.</summary>
    public void FindNormalsOfHalf()
    {
        FindNormals();
        for (int i = 0; i < Points.Count; i++)
            if (Points[i].X == 0) Normals[i] = Vector3.Normalize(Normals[i] with { X = 0 });
    }

    /// <summary>Takes the part where the distance is negative out of this skin and returns it.</summary>
    public Skin Cut(Distance distance, float edge = 0.02f) =>
        new Skin { Points = Points, Normals = Normals, Corners = Split(distance, edge), Tolerance = Tolerance }.Compact();

    /// <summary>Lays edges along the zero line, so that the skin can be folded there.</summary>
    public void Score(Distance distance, float edge = 0.03f)
    {
        var other = Split(distance, edge);
        Corners.AddRange(other);
    }

    /// <summary>A copy that owns only the points it uses.</summary>
    public Skin Compact()
    {
        var copy = new Skin { Tolerance = Tolerance };
        var known = new Dictionary<int, int>(Corners.Count);
        foreach (int corner in Corners)
        {
            if (!known.TryGetValue(corner, out int index))
            {
                known[corner] = index = copy.Points.Count;
                copy.Points.Add(Points[corner]);
                copy.Normals.Add(Normals[corner]);
            }
            copy.Corners.Add(index);
        }
        return copy;
    }

    public Skin Copy() => new() { Points = [.. Points], Normals = [.. Normals], Corners = [.. Corners], Tolerance = Tolerance };

    /// <summary>The same surface seen from its other side.</summary>
    public Skin Inverted()
    {
        for (int i = 0; i < Normals.Count; i++) Normals[i] = -Normals[i];
        for (int i = 0; i < Corners.Count; i += 3) (Corners[i + 1], Corners[i + 2]) = (Corners[i + 2], Corners[i + 1]);
        return this;
    }

    /// <summary>Moves every point along its own normal.</summary>
    public Skin Lift(Distance by)
    {
        for (int i = 0; i < Points.Count; i++) Points[i] += Normals[i] * by(Points[i], Normals[i]);
        return this;
    }

    /// <summary>The walls between the rim of this skin and the same rim moved by an offset. The middle line of a body stays open.</summary>
    public Skin Walls(Func<int, Vector3> offset, Func<Vector3, bool>? where = null)
    {
        var walls = new Skin();
        foreach (var (a, b) in Rim())
        {
            Vector3 from = Points[a], to = Points[b];
            if (MathF.Abs(from.X) + MathF.Abs(to.X) < 1e-4f || Vector3.DistanceSquared(from, to) < 1e-10f) continue;
            if (where is not null && !(where(from) && where(to))) continue;
            int start = walls.Points.Count;
            var normal = Vector3.Normalize(Vector3.Cross(to - from, offset(a)));
            walls.Points.AddRange([from, to, to + offset(b), from + offset(a)]);
            walls.Normals.AddRange([normal, normal, normal, normal]);
            walls.Corners.AddRange([start, start + 1, start + 2, start, start + 2, start + 3]);
        }
        return walls;
    }

    /// <summary>The half of a symmetric skin on the side of positive x.</summary>
    public Skin Half()
    {
        var kept = new List<int>(Corners.Count / 2);
        for (int i = 0; i < Corners.Count; i += 3)
        {
            if (Points[Corners[i]].X + Points[Corners[i + 1]].X + Points[Corners[i + 2]].X > 0)
                kept.AddRange([Corners[i], Corners[i + 1], Corners[i + 2]]);
        }
        var half = new Skin { Points = Points, Normals = Normals, Corners = kept, Tolerance = Tolerance }.Compact();
        for (int i = 0; i < half.Points.Count; i++)
            if (MathF.Abs(half.Points[i].X) < 1e-4f) half.Points[i] = half.Points[i] with { X = 0 };
        return half;
    }

    /// <summary>
    /// Writes the skin, thinned to its tolerance; without <paramref name="uv"/>, its uv is the side view in metres (z, y).
    /// </summary>
    public void To(MeshBuilder mesh, Surface surface, float lift = 0, uint tint = Tint.White, Func<Vector3, Vector2>? uv = null)
    {
        var known = new Dictionary<int, uint>();
        foreach (int corner in Thinned())
        {
            if (!known.TryGetValue(corner, out uint index))
            {
                Vector3 point = Points[corner], normal = Normals[corner];
                known[corner] = index = mesh.Add(point + normal * lift, normal, uv?.Invoke(point) ?? new(point.Z, point.Y), surface, tint);
            }
            mesh.Indices.Add(index);
        }
    }

    /// <summary>The edges that belong to one triangle only, in the direction in which it runs round them.</summary>
    public HashSet<(int From, int To)> Rim()
    {
        var edges = new HashSet<(int, int)>();
        for (int i = 0; i < Corners.Count; i += 3)
        {
            for (int e = 0; e < 3; e++)
            {
                int a = Corners[i + e], b = Corners[i + (e + 1) % 3];
                if (!edges.Remove((b, a))) edges.Add((a, b));
            }
        }
        return edges;
    }

    /// <summary>Keeps the triangles where the distance is positive and returns the others; those on the line are divided.</summary>
    List<int> Split(Distance distance, float edge)
    {
        float[] values = [];
        Refine(distance, edge, ref values);
        Evaluate(distance, ref values);
        var crossings = new Dictionary<(int, int), int>();
        int Crossing(int a, int b)
        {
            var key = Cage.Edge(a, b);
            if (crossings.TryGetValue(key, out int known)) return known;
            float from = values[key.Item1], to = values[key.Item2];
            return crossings[key] = AddBetween(key.Item1, key.Item2, from / (from - to));
        }

        List<int> kept = new(Corners.Count), taken = [];
        for (int i = 0; i < Corners.Count; i += 3)
        {
            int a = Corners[i], b = Corners[i + 1], c = Corners[i + 2];
            int inside = (values[a] < 0 ? 1 : 0) + (values[b] < 0 ? 1 : 0) + (values[c] < 0 ? 1 : 0);
            if (inside is 0 or 3)
            {
                (inside == 0 ? kept : taken).AddRange([a, b, c]);
                continue;
            }
            var (single, pair) = inside == 1 ? (taken, kept) : (kept, taken);
            while (values[a] < 0 != (inside == 1)) (a, b, c) = (b, c, a); // a is now the odd one out
            int ab = Crossing(a, b), ca = Crossing(c, a);
            single.AddRange([a, ab, ca]);
            pair.AddRange([ab, b, c, ab, c, ca]);
        }
        Corners = kept;
        return taken;
    }

    /// <summary>Finds the distance of every corner that has none yet.</summary>
    void Evaluate(Distance distance, ref float[] values)
    {
        int known = values.Length;
        Array.Resize(ref values, Points.Count);
        Array.Fill(values, float.NaN, known, values.Length - known);
        foreach (int corner in Corners)
            if (float.IsNaN(values[corner])) values[corner] = distance(Points[corner], Normals[corner]);
    }

    /// <summary>
    /// Divides edges where the distance bends near its zero line, without leaving cracks. A straight cut needs no more triangles.
    /// </summary>
    void Refine(Distance distance, float shortest, ref float[] values)
    {
        const float bend = 0.0065f; // metres
        for (int pass = 0; pass < 4; pass++)
        {
            var middles = new Dictionary<(int, int), int>();
            Evaluate(distance, ref values);
            var found = values;

            // the point that divides an edge, or −1
            int Middle(int a, int b)
            {
                float length = Vector3.Distance(Points[a], Points[b]), atA = found[a], atB = found[b];
                if (length < shortest || MathF.Min(MathF.Abs(atA), MathF.Abs(atB)) > length) return -1;
                var key = Cage.Edge(a, b);
                if (middles.TryGetValue(key, out int known)) return known;
                float between = distance((Points[a] + Points[b]) / 2, Vector3.Normalize(Normals[a] + Normals[b]));
                bool near = atA * atB < 0 || between * atA < 0 || MathF.Abs(between) < length * 0.25f;
                bool bends = MathF.Abs(between - (atA + atB) / 2) > bend;
                return middles[key] = near && bends ? AddBetween(key.Item1, key.Item2, 0.5f) : -1;
            }

            var finer = new List<int>(Corners.Count);
            for (int i = 0; i < Corners.Count; i += 3)
            {
                int a = Corners[i], b = Corners[i + 1], c = Corners[i + 2];
                int ab = Middle(a, b), bc = Middle(b, c), ca = Middle(c, a);
                // turn the triangle until its divided edges come first: ab alone, ab and ca, or all
                for (int turn = 0; turn < 2 && !(ab >= 0 && (bc < 0 || ca >= 0) || ab < 0 && bc < 0 && ca < 0); turn++)
                    (a, b, c, ab, bc, ca) = (b, c, a, bc, ca, ab);
                if (ab < 0) finer.AddRange([a, b, c]);
                else if (bc >= 0) finer.AddRange([a, ab, ca, ab, b, bc, ca, bc, c, ab, bc, ca]);
                else if (ca >= 0) finer.AddRange([a, ab, ca, ab, b, c, ab, c, ca]);
                else finer.AddRange([a, ab, c, ab, b, c]);
            }
            if (finer.Count == Corners.Count) return;
            Corners = finer;
        }
    }

    int AddBetween(int a, int b, float share)
    {
        Points.Add(Vector3.Lerp(Points[a], Points[b], share));
        Normals.Add(Vector3.Normalize(Vector3.Lerp(Normals[a], Normals[b], share)));
        return Points.Count - 1;
    }
}
