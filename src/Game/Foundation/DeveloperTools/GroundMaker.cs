using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Foundation.DeveloperTools;

/// <summary>Creates a flat ground between the anchors below it, whatever their order.</summary>
public sealed class GroundMaker : Component
{
    const int MostPasses = 9999;

    public Surface Surface = Surface.Asphalt;

    protected override void Created()
    {
        var corners = Object.Children.Where(child => child.Get<Anchor>() != null).Select(child => child.Transform.LocalPosition).ToArray();
        if (corners.Length < 3) return;
        var ground = Get<MeshRenderer>();
        if (ground == null) ground = Object.Add<MeshRenderer>();
        ground.Mesh = Lay(InOrder(corners));
    }

    /// <summary>Sorts the corners by their angle around the middle, so that the outline never crosses itself.</summary>
    public static Vector3[] InOrder(Vector3[] corners)
    {
        var middle = corners.Aggregate((a, b) => a + b) / corners.Length;
        return [.. corners.OrderBy(corner => MathF.Atan2(corner.Z - middle.Z, corner.X - middle.X))];
    }

    Mesh Lay(Vector3[] outline)
    {
        var low = outline.Aggregate(Vector3.Min);
        var span = outline.Aggregate(Vector3.Max) - low;
        var mesh = new Mesh { Name = Object.Name, Indices = Triangulate(outline) };
        mesh.Vertices = [.. outline.Select(corner => new Vertex
        {
            Position = corner, Normal = Vector3.UnitY, Tint = uint.MaxValue, Surface = (int)Surface,
            Uv = new((corner.X - low.X) / (span.X == 0 ? 1 : span.X), (corner.Z - low.Z) / (span.Z == 0 ? 1 : span.Z)),
        })];
        mesh.TurnFacesOutwards();
        mesh.MeasureBounds();
        return mesh;
    }

    /// <summary>Divides the outline into triangles by cutting off ears. The outline must run counter-clockwise when x and z are drawn on paper.</summary>
    public static uint[] Triangulate(Vector3[] outline)
    {
        var left = Enumerable.Range(0, outline.Length).ToList();
        var triangles = new List<uint>();
        for (int pass = 0; pass < MostPasses && left.Count > 2; pass++)
        {
            int ear = 0;
            while (ear < left.Count && !IsEar(outline, left, ear)) ear++;
            if (ear == left.Count) break; // the rest has no area
            var (before, after) = Neighbours(left, ear);
            triangles.AddRange([(uint)before, (uint)left[ear], (uint)after]);
            left.RemoveAt(ear);
        }
        return [.. triangles];
    }

    static (int Before, int After) Neighbours(List<int> left, int at) => (left[(at - 1 + left.Count) % left.Count], left[(at + 1) % left.Count]);

    /// <summary>A corner that points outwards, with no other corner in its triangle.</summary>
    static bool IsEar(Vector3[] outline, List<int> left, int at)
    {
        var (before, after) = Neighbours(left, at);
        Vector3 a = outline[before], b = outline[left[at]], c = outline[after];
        return Cross(b - a, c - b) > 0
            && !left.Exists(other => other != before && other != left[at] && other != after && IsInside(outline[other], a, b, c));
    }

    static bool IsInside(Vector3 point, Vector3 a, Vector3 b, Vector3 c)
    {
        float first = Cross(b - a, point - a), second = Cross(c - b, point - b), third = Cross(a - c, point - c);
        return !(MathF.Min(first, MathF.Min(second, third)) < 0 && MathF.Max(first, MathF.Max(second, third)) > 0);
    }

    static float Cross(Vector3 a, Vector3 b) => a.X * b.Z - a.Z * b.X;
}
