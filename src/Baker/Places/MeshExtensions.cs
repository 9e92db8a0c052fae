using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Places;

/// <summary>Shapes that buildings, signs and plants share.</summary>
static class MeshExtensions
{
    /// <summary>Left and right, or back and front.</summary>
    public static readonly int[] Sides = [-1, 1];

    /// <summary>Turns a lathe's axis upright.</summary>
    public static readonly Matrix4x4 Upright = Matrix4x4.CreateRotationZ(MathF.PI / 2);

    /// <summary>Replaces all vertices, or those from an index on.</summary>
    public static void Change(this MeshBuilder mesh, Func<Vertex, Vertex> change, int from = 0)
    {
        for (int i = from; i < mesh.Vertices.Count; i++) mesh.Vertices[i] = change(mesh.Vertices[i]);
    }

    public static void Box(this MeshBuilder mesh, float x0, float y0, float z0, float x1, float y1, float z1, Surface surface,
        uint tint = Tint.White, Matrix4x4? pose = null) =>
        mesh.Box(new(x0, y0, z0), new(x1, y1, z1), surface, tint, pose);

    public static void Beam(this MeshBuilder mesh, float x0, float y0, float z0, float x1, float y1, float z1, float half, Surface surface,
        uint tint = Tint.White) =>
        mesh.Beam(new(x0, y0, z0), new(x1, y1, z1), half, surface, tint);

    /// <summary>Spans a flat face between the corners that were added from <paramref name="first"/> on.</summary>
    public static void Fan(this MeshBuilder mesh, uint first)
    {
        for (uint i = first + 2; i < mesh.Vertices.Count; i++) mesh.Triangle(first, i - 1, i);
    }

    /// <summary>
    /// A flat board with one cell of a drawn sheet on it. Its outline is a square, or a polygon: 3 (point up), -3 (point down), 8, or 20
    /// for a disc.
    /// </summary>
    public static void Picture(this MeshBuilder mesh, Vector3 centre, Vector3 right, Vector3 up, Surface surface, int cell, int columns,
        int rows,
        int corners = 4, Matrix4x4? pose = null)
    {
        var place = pose ?? Matrix4x4.Identity;
        var normal = Vector3.Normalize(Vector3.TransformNormal(Vector3.Cross(right, up), place));
        Vector2[] outline = corners switch
        {
            4 => [new(-1, -1), new(1, -1), new(1, 1), new(-1, 1)],
            3 => [new(-0.97f, -0.78f), new(0.97f, -0.78f), new(0, 0.97f)],
            -3 => [new(0, -0.97f), new(0.97f, 0.78f), new(-0.97f, 0.78f)],
            _ => [.. Enumerable.Range(0, corners).Select(i => Around(i, corners) * (corners == 8 ? 1.05f : 1))],
        };
        uint first = (uint)mesh.Vertices.Count;
        foreach (var p in outline)
        {
            var uv = new Vector2((cell % columns + 0.5f + 0.485f * Math.Clamp(p.X, -1, 1)) / columns,
                (cell / columns + 0.5f - 0.485f * Math.Clamp(p.Y, -1, 1)) / rows);
            mesh.Add(Vector3.Transform(centre + right * p.X + up * p.Y, place), normal, uv, surface);
        }
        mesh.Fan(first);
    }

    static Vector2 Around(int i, int corners)
    {
        var (sin, cos) = MathF.SinCos((i + 0.5f) * MathF.Tau / corners);
        return new(cos, sin);
    }
}
