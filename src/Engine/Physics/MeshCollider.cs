using System.Numerics;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Kestrava.Engine.Physics;

/// <summary>Triangles made ready for physics; building one is slow and may be done on a worker thread. It serves one collider at a time.</summary>
public sealed class CollisionMesh
{
    internal readonly RigidBodyShape[] Triangles;

    /// <summary>What each triangle is made of, by the numbers of whoever reads it.</summary>
    public readonly byte[] Surfaces;
    public readonly Vector3 Size;

    /// <summary>Fronts are clockwise seen from outside; only they are solid. Triangles without area are left out.</summary>
    public CollisionMesh(ReadOnlySpan<Vector3> vertices, ReadOnlySpan<int> indices, ReadOnlySpan<byte> surfaces = default)
    {
        var places = new JVector[vertices.Length];
        var (low, high) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        for (int i = 0; i < places.Length; i++)
        {
            places[i] = vertices[i].ToJitter();
            (low, high) = (Vector3.Min(low, vertices[i]), Vector3.Max(high, vertices[i]));
        }
        Size = places.Length == 0 ? Vector3.Zero : high - low;
        var solid = new List<int>(indices.Length);
        var kinds = new List<byte>(surfaces.Length);
        for (int i = 0; i + 2 < indices.Length; i += 3)
        {
            var (a, b, c) = (vertices[indices[i]], vertices[indices[i + 1]], vertices[indices[i + 2]]);
            if (Vector3.Cross(b - a, c - a).LengthSquared() < 1e-8f) continue;
            solid.AddRange([indices[i], indices[i + 1], indices[i + 2]]);
            if (!surfaces.IsEmpty) kinds.Add(surfaces[i / 3]);
        }
        Surfaces = [.. kinds];
        Triangles = [.. TriangleShape.CreateAllShapes(TriangleMesh.Create(places, System.Runtime.InteropServices.CollectionsMarshal.AsSpan(solid), true))];
    }
}

/// <summary>Ground, walls and everything else that stands still and has any form.</summary>
public sealed class MeshCollider : Collider
{
    public CollisionMesh? Mesh;
    public override Vector3 LocalSize => Mesh?.Size ?? Vector3.Zero;

    internal override bool IsGround => true;

    protected override void Build(List<RigidBodyShape> into, Vector3 scale)
    {
        if (Mesh != null) into.AddRange(Mesh.Triangles);
    }

    /// <summary>What a triangle that a cast has hit is made of.</summary>
    public byte SurfaceOf(int triangle) => Mesh != null && (uint)triangle < Mesh.Surfaces.Length ? Mesh.Surfaces[triangle] : (byte)0;
}
