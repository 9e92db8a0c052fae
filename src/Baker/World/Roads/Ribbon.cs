using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Meshes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Roads;

/// <summary>
/// A cut across a road: its middle, how far along it lies, and a metre to its right, which leans with the road and is shorter where the
/// road narrows.
/// </summary>
/// <param name="Climb">metres up for each metre along</param>
public readonly record struct Slice(Vector3 Middle, Vector3 Right, float S, float Climb = 0)
{
    public Vector3 Along => Vector3.Normalize(new(-Right.Z, 0, Right.X));

    /// <summary>The normal of the asphalt. It follows the slope, otherwise headlights would not reach far on a climbing road.</summary>
    public Vector3 Up => Vector3.Normalize(Vector3.Cross(Along + Vector3.UnitY * Climb, Right));
    public Vector2 OnPlan => new(Middle.X, Middle.Z);

    public Vector3 At(float side, float up) => Middle + Right * side + Vector3.UnitY * up;
    public Vector2 PlanAt(float side) => OnPlan + new Vector2(Right.X, Right.Z) * side;
}

/// <summary>A short piece of a road between two cuts. It lays strips into the mesh of the chunk in which it lies.</summary>
public readonly record struct Piece(Slice A, Slice B, Chunk Chunk, Detail Detail)
{
    public static readonly int[] Sides = [-1, 1]; // left and right

    public MeshBuilder Mesh => Chunk[Detail];

    /// <summary>A strip between two places across the road (to the right, up). Its uv is metres across and along.</summary>
    public void Strip(Surface surface, Vector2 left, Vector2 right, uint tint = Tint.White) =>
        Strip(surface, left, right, left.X + left.Y, right.X + right.Y, 0, tint, tint, tint, tint);

    public void Strip(Surface surface, Vector2 left, Vector2 right, float uvLeft, float uvRight, float shift, uint leftA, uint rightA,
        uint leftB, uint rightB)
    {
        var across = Vector2.Normalize(right - left);
        Vector3 normalA = A.Right * -across.Y + A.Up * across.X, normalB = B.Right * -across.Y + B.Up * across.X;
        uint first = Mesh.Add(A.At(left.X, left.Y), normalA, new(uvLeft, A.S + shift), surface, leftA);
        Mesh.Add(A.At(right.X, right.Y), normalA, new(uvRight, A.S + shift), surface, rightA);
        Mesh.Add(B.At(right.X, right.Y), normalB, new(uvRight, B.S + shift), surface, rightB);
        Mesh.Add(B.At(left.X, left.Y), normalB, new(uvLeft, B.S + shift), surface, leftB);
        Mesh.Triangle(first, first + 2, first + 1);
        Mesh.Triangle(first, first + 3, first + 2);
    }

    /// <summary>Land beside the road, with a share of gravel at each edge.</summary>
    public void Bank(int side, Surface surface, uint tint, Vector2 inner, float innerGravel, Vector2 outer, float outerGravel)
    {
        if (side < 0) (inner, innerGravel, outer, outerGravel) = (outer with { X = -outer.X }, outerGravel, inner with { X = -inner.X }, innerGravel);
        int first = Mesh.Vertices.Count;
        Strip(surface, inner, outer, tint);
        var vertices = System.Runtime.InteropServices.CollectionsMarshal.AsSpan(Mesh.Vertices)[first..];
        for (int i = 0; i < 4; i++) vertices[i].Uv = new(0, i is 0 or 3 ? innerGravel : outerGravel);
    }

    /// <summary>
    /// An outline across the road, drawn out along it, on either side alike. On the right its faces look to the left of the way from
    /// point to point.
    /// </summary>
    public void Sweep(int side, Surface surface, uint tint, params ReadOnlySpan<Vector2> outline)
    {
        for (int i = 0; i + 1 < outline.Length; i++)
        {
            if (side > 0) Strip(surface, outline[i], outline[i + 1], tint);
            else Strip(surface, outline[i + 1] with { X = -outline[i + 1].X }, outline[i] with { X = -outline[i].X }, tint);
        }
    }

    const float StopWidth = 0.25f; // metres

    /// <summary>A smooth wall that stops cars from both sides.</summary>
    public void Stop(int side, float at, float foot, float top)
    {
        ReadOnlySpan<Vector2> outline = [new(at, foot), new(at, top), new(at + StopWidth, top), new(at + StopWidth, foot)];
        for (int i = 0; i + 1 < outline.Length; i++)
        {
            Vector2 left = outline[i], right = outline[i + 1];
            if (side < 0) (left, right) = (right with { X = -right.X }, left with { X = -left.X });
            Chunk.Solid.Quad(A.At(left.X, left.Y), B.At(left.X, left.Y), B.At(right.X, right.Y), A.At(right.X, right.Y), Surface.Kerb);
        }
    }

    /// <summary>Closes such a wall where it begins or ends.</summary>
    public void StopEnd(Slice cut, int side, float at, float foot, float top)
    {
        float left = side > 0 ? at : -at - StopWidth, right = left + StopWidth;
        if (cut == A) (left, right) = (right, left); // this end faces backwards
        Chunk.Solid.Quad(cut.At(left, foot), cut.At(right, foot), cut.At(right, top), cut.At(left, top), Surface.Kerb);
    }
}

/// <summary>A road that can be cut anywhere.</summary>
public sealed class Ribbon(Link link)
{
    public Link Link => link;

    public Slice this[float s]
    {
        get
        {
            float width = link.WidthAt(s);
            var right = Right(Unit(Point(s + 1.5f) - Point(s - 1.5f))) * width;
            var middle = Point(s);
            float before = MathF.Max(s - 1.5f, 0), after = MathF.Min(s + 1.5f, link.Length);
            float climb = (link.HeightAt(after) - link.HeightAt(before)) / (after - before);
            return new(new(middle.X, link.HeightAt(s), middle.Y), new(right.X, link.LeanAt(s) * width, right.Y), s, climb);
        }
    }

    /// <summary>A curve through the points. They lie 4 m apart, so the corners of a hairpin made of straight pieces would be noticeable.</summary>
    Vector2 Point(float s)
    {
        float at = Math.Clamp(s / link.Spacing, 0, link.Points.Length - 1.001f);
        int i = (int)at, last = link.Points.Length - 1;
        float t = at - i;
        Vector2 b = link.Points[i], c = link.Points[i + 1], a = i > 0 ? link.Points[i - 1] : 2 * b - c, d = i + 2 <= last
            ? link.Points[i + 2] : 2 * c - b;
        return b + 0.5f * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
    }

    public Span SpanAt(float s) => link.Spans[Math.Clamp((int)(s / link.Spacing), 0, link.Spans.Length - 1)];

    /// <summary>How sharply the road bends, in 1/m.</summary>
    public float Bend(float s) => MathF.Abs(Cross(Unit(Point(s) - Point(s - 8)), Unit(Point(s + 8) - Point(s)))) / 8;

    /// <summary>Cuts a stretch into pieces of about a length, shorter ones in bends when asked.</summary>
    public IEnumerable<Piece> Pieces(Chunks chunks, Detail detail, float from, float to, float length, bool fineBends = false)
    {
        int count = Math.Max(1, (int)MathF.Round((to - from) / length));
        var a = this[from];
        for (int i = 1; i <= count; i++)
        {
            float start = Mix(from, to, (i - 1f) / count), end = Mix(from, to, (float)i / count);
            int parts = fineBends ? 1 + Math.Min(3, (int)(Bend((start + end) / 2) * 90)) : 1;
            for (int part = 1; part <= parts; part++)
            {
                var b = this[Mix(start, end, (float)part / parts)];
                yield return new(a, b, chunks.At((a.OnPlan + b.OnPlan) / 2), detail);
                a = b;
            }
        }
    }
}
