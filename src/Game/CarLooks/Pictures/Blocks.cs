/*
 * Collects tinted boxes and balls and joins them into one mesh, so that a thing of many pieces
 * needs only one object and one renderer. Callers queue pieces with Add and AddBall, then call
 * Build, which puts the joined mesh on a new object.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>Boxes and balls in one mesh, for rooms and things that need no modelling.</summary>
sealed class Blocks
{
    readonly List<(Mesh, Matrix4x4)> pieces = [];

    public void Add(Vector3 size, Vector3 middle, Vector4 color, Surface surface)
    {
        var box = Solids.Box(size, surface);
        // Capped at 1 because callers brighten a colour by multiplying the whole vector, alpha
        // included: steel * 2.2f has an alpha of 2.2.
        uint tint = Vertex.Pack(Vector4.Min(color, Vector4.One));
        foreach (ref var vertex in box.Vertices.AsSpan()) vertex.Tint = tint;
        pieces.Add((box, Matrix4x4.CreateTranslation(middle)));
    }

    public void AddBall(float radius, Vector3 middle, Vector4 color, Surface surface)
    {
        var ball = Solids.Ball(radius, 10, surface);
        uint tint = Vertex.Pack(color);
        foreach (ref var vertex in ball.Vertices.AsSpan()) vertex.Tint = tint;
        pieces.Add((ball, Matrix4x4.CreateTranslation(middle)));
    }

    /// <param name="coat">for whatever has the surface of car paint</param>
    public SceneObject Build(SceneObject? parent, string name, Material? coat = null)
    {
        var part = new SceneObject(name, parent);
        part.Add<MeshRenderer>(looks =>
        {
            looks.Mesh = MeshJoin.Join(name, pieces);
            if (coat == null) return;
            // Slots are matched by submesh name, so the mesh must be set before; other surfaces
            // keep their materials.
            for (int i = 0; i < looks.Mesh.SubMeshes.Length; i++)
                if (looks.Mesh.SubMeshes[i].Name == Shader.CarPaint.Name) looks.Materials[i] = coat;
        });
        return part;
    }
}
