/*
 * Appends solids to the Vertices and Indices lists of the builder. Flat-sided shapes go through
 * Quad, which derives one normal for each face, while rounded shapes and the ends of a Prism pass
 * their own normals to Add and then join the vertices with Triangle. Those shapes note
 * Vertices.Count first, because indices count from the start of the whole mesh. Tube is a posed
 * Lathe and Truss a set of Beams; all three bars take their cross-section from Frame. Soften
 * rewrites normals that are already in the list, so it has to run after the shapes it is to round.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Shapes;

// boxes, turned bodies, bars and lofts
public sealed partial class MeshBuilder
{
    /// <summary>
    /// Low must lie below high on all three axes: swapping one pair mirrors the box and turns its
    /// faces inwards.
    /// </summary>
    public void Box(Vector3 low, Vector3 high, Surface surface, uint tint = Tint.White, Matrix4x4? pose = null)
    {
        var place = pose ?? Matrix4x4.Identity;
        // The bits of i choose low or high for X, Y and Z: corner 5, binary 101, is high X, low Y,
        // high Z.
        Vector3 Corner(int i) =>
            Vector3.Transform(new((i & 1) == 0 ? low.X : high.X, (i & 2) == 0 ? low.Y : high.Y, (i & 4) == 0 ? low.Z : high.Z), place);
        void Face(int a, int b, int c, int d) => Quad(Corner(a), Corner(b), Corner(c), Corner(d), surface, tint);
        // Quad takes its normal from the diagonals, so the order of corners decides which way a
        // face looks. Here, on a unit cube, (1,1,0) x (-1,1,0) points to +Z; the others follow as
        // -Z, +X, -X, +Y, -Y.
        Face(4, 5, 7, 6);
        Face(1, 0, 2, 3);
        Face(5, 1, 3, 7);
        Face(0, 4, 6, 2);
        Face(6, 7, 3, 2);
        Face(0, 1, 5, 4);
    }

    /// <summary>A box with rounded edges: a grid on each side is pushed out to the box, so that its shading is smooth.</summary>
    public void RoundBox(Vector3 centre, Vector3 half, float radius, Surface surface, Matrix4x4? pose = null, int steps = 3,
        uint tint = Tint.White)
    {
        var place = pose ?? Matrix4x4.Identity;
        // A radius above the smallest half size would make the core negative and push opposite
        // sides through each other.
        radius = MathF.Min(radius, MathF.Min(half.X, MathF.Min(half.Y, half.Z)));
        var core = half - new Vector3(radius);
        // With 3 steps there are 8 lines: turns -1, -2/3, -1/3, 0 at side -1, then 0, 1/3, 2/3, 1
        // at side 1. That makes 64 vertices and 49 cells on each side of the box. Steps must be at
        // least 1, since Line divides by it.
        int lines = 2 * steps + 2;

        // half of the grid's lines lie in each rounded edge; the flat middle is one wide cell
        (float Side, float Turn) Line(int i) => i <= steps ? (-1, -1 + i / (float)steps) : (1, (i - steps - 1) / (float)steps);

        // The axes rotate in a cycle, so that a x b points along the positive axis in all three
        // cases and one winding rule per sign is enough.
        static Vector3 Along(int axis, float sign, float a, float b) => axis switch
        {
            0 => new(sign, a, b),
            1 => new(b, sign, a),
            _ => new(a, b, sign),
        };

        for (int axis = 0; axis < 3; axis++)
        {
            foreach (int sign in (ReadOnlySpan<int>)[-1, 1])
            {
                uint start = (uint)Vertices.Count;
                for (int i = 0; i < lines; i++)
                {
                    for (int j = 0; j < lines; j++)
                    {
                        var (sideA, turnA) = Line(i);
                        var (sideB, turnB) = Line(j);
                        // A turn of 1 becomes 45 degrees, where the neighbouring side computes the
                        // same normal and position, so the sides meet without a gap.
                        var normal = Vector3.Normalize(Along(axis, sign, MathF.Tan(turnA * MathF.PI / 4), MathF.Tan(turnB * MathF.PI / 4)));
                        var position = centre + Along(axis, sign, sideA, sideB) * core + normal * radius;
                        // The flat middle covers uv 0 to 1; the rounded edges run on from -0.5 to
                        // 0 and from 1 to 1.5.
                        Add(Vector3.Transform(position, place), Vector3.Normalize(Vector3.TransformNormal(normal, place)),
                            new((sideA + turnA) * 0.5f + 0.5f, (sideB + turnB) * 0.5f + 0.5f), surface, tint);
                    }
                }
                for (uint i = 0; i < lines - 1; i++)
                {
                    for (uint j = 0; j < lines - 1; j++)
                    {
                        uint a = start + i * (uint)lines + j, b = a + (uint)lines;
                        if (sign > 0)
                        {
                            Triangle(a, b, b + 1);
                            Triangle(a, b + 1, a + 1);
                        }
                        else
                        {
                            Triangle(a, b + 1, b);
                            Triangle(a, a + 1, b + 1);
                        }
                    }
                }
            }
        }
    }

    /// <summary>
    /// Turns a profile (x along the axis, y the radius) round the x axis, from one angle to another. It shades smoothly except where the
    /// profile bends by more than 40 degrees. A flipped body is seen from inside.
    /// </summary>
    public void Lathe(Vector2[] profile, int segments, Surface surface, Matrix4x4? pose = null, float from = 0, float to = MathF.Tau,
        bool flip = false, uint tint = Tint.White)
    {
        const float smooth = 0.76f; // cosine of the sharpest bend that still shades smoothly
        var place = pose ?? Matrix4x4.Identity;
        // The tiny offset gives repeated points a direction, as at the tip of a capped Tube whose
        // end radius is 0.
        Vector2 Direction(int i) => Vector2.Normalize(profile[i + 1] - profile[i] + new Vector2(1e-7f, 0));

        for (int i = 0; i + 1 < profile.Length; i++)
        {
            Vector2 here = Direction(i), atStart = here, atEnd = here;
            // The piece before computes the same average for its end, so the two normals agree
            // although the pieces share no vertices. A right-angled rim has a dot product of 0 and
            // stays sharp.
            if (i > 0 && Vector2.Dot(Direction(i - 1), here) > smooth) atStart = Vector2.Normalize(here + Direction(i - 1));
            if (i + 2 < profile.Length && Vector2.Dot(Direction(i + 1), here) > smooth) atEnd = Vector2.Normalize(here + Direction(i + 1));

            uint start = (uint)Vertices.Count;
            // One column more than there are segments: after a full turn the last lies on the
            // first, but needs u = 1 instead of 0. Segments must be at least 1.
            for (int s = 0; s <= segments; s++)
            {
                var (sin, cos) = MathF.SinCos(from + (to - from) * s / segments);
                void Put(Vector2 point, Vector2 direction)
                {
                    // The profile's direction turned by a quarter: a piece running along +x looks
                    // away from the axis, one running outwards looks to -x. A profile drawn
                    // backwards therefore needs flip.
                    var normal = new Vector3(-direction.Y, direction.X * cos, direction.X * sin) * (flip ? -1 : 1);
                    Add(Vector3.Transform(new(point.X, point.Y * cos, point.Y * sin), place),
                        Vector3.Normalize(Vector3.TransformNormal(normal, place)), new(s / (float)segments, point.Y), surface, tint);
                }
                Put(profile[i], atStart);
                Put(profile[i + 1], atEnd);
            }
            for (uint s = 0; s < segments; s++)
            {
                // a and a + 1 are the piece's start and end at this angle, a + 2 and a + 3 the
                // same at the next.
                uint a = start + s * 2;
                if (flip)
                {
                    Triangle(a, a + 3, a + 2);
                    Triangle(a, a + 1, a + 3);
                }
                else
                {
                    Triangle(a, a + 2, a + 3);
                    Triangle(a, a + 3, a + 1);
                }
            }
        }
    }

    /// <summary>A round bar; with an end radius it tapers.</summary>
    public void Tube(Vector3 from, Vector3 to, float radius, Surface surface, int segments = 10, float? endRadius = null, bool caps = true,
        uint tint = Tint.White)
    {
        float length = Vector3.Distance(from, to);
        var (along, side, up) = Frame(from, to);
        // The rows are the images of x, y and z, then the origin, so the lathe's axis runs from
        // one end to the other. Frame is right-handed, hence the pose does not mirror the faces.
        var pose = new Matrix4x4(along.X, along.Y, along.Z, 0, side.X, side.Y, side.Z, 0, up.X, up.Y, up.Z, 0, from.X, from.Y, from.Z, 1);
        float end = endRadius ?? radius;
        // The points at radius 0 add the two end discs.
        Lathe(caps ? [new(0, 0), new(0, radius), new(length, end), new(length, 0)] : [new(0, radius), new(length, end)], segments, surface,
            pose,
            tint: tint);
    }

    /// <summary>A bar with a square section: twelve triangles.</summary>
    public void Beam(Vector3 from, Vector3 to, float half, Surface surface, uint tint = Tint.White)
    {
        var corners = Corners(from, to, half);
        for (int i = 0; i < 4; i++)
        {
            int next = (i + 1) % 4;
            Quad(from + corners[next], to + corners[next], to + corners[i], from + corners[i], surface, tint);
        }
        Quad(from + corners[3], from + corners[2], from + corners[1], from + corners[0], surface, tint);
        Quad(to + corners[0], to + corners[1], to + corners[2], to + corners[3], surface, tint);
    }

    /// <summary>A lattice girder: four chords and zigzag braces.</summary>
    public void Truss(Vector3 from, Vector3 to, float half, int bays, Surface surface, uint tint = Tint.White, float bar = 0.08f)
    {
        // Chord centres lie at these corners, so the girder is 2 * (half + bar) wide. With 5 bays
        // it has 4 chords and 20 braces, 288 triangles.
        var corners = Corners(from, to, half);
        for (int i = 0; i < 4; i++)
        {
            Beam(from + corners[i], to + corners[i], bar, surface, tint);
            for (int bay = 0; bay < bays; bay++)
            {
                // The parity swaps the corners from bay to bay, so each brace starts where the
                // last one ended: on side 0 from corner 0 to 1, then from 1 to 0.
                var (near, far) = (i + bay) % 2 == 0 ? (corners[i], corners[(i + 1) % 4]) : (corners[(i + 1) % 4], corners[i]);
                Beam(Vector3.Lerp(from, to, bay / (float)bays) + near, Vector3.Lerp(from, to, (bay + 1f) / bays) + far, bar * 0.6f, surface,
                    tint);
            }
        }
    }

    /// <summary>An outline in the xy plane, drawn out along z. With x to the right and y up, the outline runs counter-clockwise.</summary>
    public void Prism(Vector2[] outline, float z0, float z1, Surface surface, uint tint = Tint.White, Matrix4x4? pose = null,
        bool ends = true)
    {
        var place = pose ?? Matrix4x4.Identity;
        Vector3 At(Vector2 point, float z) => Vector3.Transform(new(point, z), place);
        for (int i = 0; i < outline.Length; i++)
        {
            Vector2 a = outline[i], b = outline[(i + 1) % outline.Length];
            // This order looks outwards if z0 is below z1 and the outline runs counter-clockwise.
            Quad(At(a, z1), At(a, z0), At(b, z0), At(b, z1), surface, tint);
        }
        if (!ends) return;
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            uint start = (uint)Vertices.Count;
            var normal = Vector3.Normalize(Vector3.TransformNormal(new(0, 0, side), place));
            foreach (var point in outline) Add(At(point, side < 0 ? z0 : z1), normal, point, surface, tint);
            // A fan from the first point, which fits convex outlines: four points give triangles
            // 0-1-2 and 0-2-3.
            for (uint i = 2; i < outline.Length; i++)
            {
                if (side > 0) Triangle(start, start + i - 1, start + i);
                else Triangle(start, start + i, start + i - 1);
            }
        }
    }

    /// <summary>
    /// Flat faces between rows of outlines with equally many points. <paramref name="other"/> may give a face its own surface and tint.
    /// </summary>
    public void Loft(Vector3[][] rings, Surface surface, uint tint = Tint.White, bool closed = true, Func<int, int,
        (Surface, uint)?>? other = null)
    {
        const float nothing = 1e-6f; // square metres; shorter sides have no length
        int points = rings[0].Length;
        for (int ring = 0; ring + 1 < rings.Length; ring++)
        {
            for (int i = 0; i < (closed ? points : points - 1); i++)
            {
                // An open loft leaves out the side from the last point back to the first. All
                // rings need as many points as the first.
                int next = (i + 1) % points;
                Vector3 a = rings[ring][i], b = rings[ring][next], c = rings[ring + 1][next], d = rings[ring + 1][i];
                bool noStart = (a - b).LengthSquared() < nothing;
                // Both sides have shrunk to under a millimetre, so no face is left.
                if (noStart && (c - d).LengthSquared() < nothing) continue;
                var (faceSurface, faceTint) = other?.Invoke(ring, i) ?? (surface, tint);
                // Moves the real triangle to the front of the quad. Otherwise the width from a to
                // b would be 0 and u would be 0 on the whole face.
                if (noStart) (b, c) = (c, d);
                Quad(a, b, c, d, faceSurface, faceTint);
            }
        }
    }

    /// <summary>The cheapest round thing: eight triangles that shade like a ball.</summary>
    public void Gem(Vector3 centre, Vector3 half, Surface surface, uint tint = Tint.White)
    {
        uint start = (uint)Vertices.Count;
        // Four points round the middle, then top and bottom at 4 and 5. Each normal is its axis,
        // whatever the half sizes, and blending between them gives the round look.
        ReadOnlySpan<Vector3> ends = [Vector3.UnitX, Vector3.UnitZ, -Vector3.UnitX, -Vector3.UnitZ, Vector3.UnitY, -Vector3.UnitY];
        foreach (var end in ends) Add(centre + end * half, end, default, surface, tint);
        for (uint i = 0; i < 4; i++)
        {
            uint here = start + i, next = start + (i + 1) % 4;
            Triangle(here, start + 4, next);
            Triangle(here, next, start + 5);
        }
    }

    /// <summary>
    /// Rounds the shading from a vertex on: faces that meet at less than an angle, given as its cosine, share their normal.
    /// </summary>
    public void Soften(int from, float cosine)
    {
        // Sums read this copy, so that a normal already rounded does not feed into the next and
        // the order of vertices has no effect.
        var old = Vertices.Skip(from).Select(vertex => vertex.Normal).ToArray();
        var places = Enumerable.Range(from, Vertices.Count - from).ToLookup(i => HalfCentimetre(Vertices[i].Position));
        foreach (var place in places)
        {
            foreach (int i in place)
            {
                var sum = Vector3.Zero;
                // At a box corner the three normals have dot products of 0: a cosine of 0.5 keeps
                // them apart, -0.1 blends them to (0.58, 0.58, 0.58) or its mirror image. The
                // cosine must stay below 1, or a vertex would miss even its own normal and the sum
                // would be zero.
                foreach (int k in place)
                    if (Vector3.Dot(old[k - from], old[i - from]) > cosine) sum += old[k - from];
                Vertices[i] = Vertices[i] with { Normal = Vector3.Normalize(sum) };
            }
        }

        // Vertices match by grid cell, not by distance: 0.0024 m rounds to cell 0, 0.0026 m to
        // cell 1.
        static (int, int, int) HalfCentimetre(Vector3 p) =>
            ((int)MathF.Round(p.X * 200), (int)MathF.Round(p.Y * 200), (int)MathF.Round(p.Z * 200));
    }

    /// <summary>
    /// Three perpendicular unit vectors; the two ends must differ, or there is no direction to
    /// normalise. For a bar along +X, Side is +Z and Up is -Y.
    /// </summary>
    static (Vector3 Along, Vector3 Side, Vector3 Up) Frame(Vector3 from, Vector3 to)
    {
        var along = Vector3.Normalize(to - from);
        // Steep bars are crossed with X, because the product with a nearly parallel Y would shrink
        // towards zero.
        var side = Vector3.Normalize(Vector3.Cross(along, MathF.Abs(along.Y) > 0.9f ? Vector3.UnitX : Vector3.UnitY));
        return (along, side, Vector3.Cross(along, side));
    }

    /// <summary>
    /// Offsets from the bar's axis, not positions. They run counter-clockwise from Side towards Up,
    /// and the face order in Beam depends on that.
    /// </summary>
    static Vector3[] Corners(Vector3 from, Vector3 to, float half)
    {
        var (_, side, up) = Frame(from, to);
        return [(side + up) * half, (up - side) * half, (-side - up) * half, (side - up) * half];
    }
}
