using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Physics;

namespace Kestrava.Baker.World.Meshes;

/// <summary>Converts what was built for a chunk into the data of its file.</summary>
public static class ChunkWriter
{
    /// <summary>Vertices are relative to the chunk's corner: far from zero, 32-bit numbers are too coarse for details such as number plates.</summary>
    public static Mesh ToMesh(MeshBuilder builder, Vector2 corner)
    {
        var mesh = builder.ToMesh();
        foreach (ref var vertex in mesh.Vertices.AsSpan()) vertex.Position -= new Vector3(corner.X, 0, corner.Y);
        mesh.MeasureBounds();
        return mesh.SplitBySurface();
    }

    /// <summary>Roads and everything else that cars touch, relative to the chunk's corner.</summary>
    public static IEnumerable<SolidTriangle> Solids(Chunk chunk) =>
        Solids(chunk[Detail.Near], chunk.FirstRoadIndex, chunk.Corner, chunk.IsTrim).Where(triangle => Chunk.IsGround((Surface)triangle.Surface))
            .Concat(Solids(chunk.Solid, 0, chunk.Corner, static _ => false));

    static IEnumerable<SolidTriangle> Solids(MeshBuilder mesh, int from, Vector2 chunkCorner, Predicate<int> isLeftOut)
    {
        var corner = new Vector3(chunkCorner.X, 0, chunkCorner.Y);
        for (int i = from; i < mesh.Indices.Count; i += 3)
        {
            if (isLeftOut(i)) continue;
            Vertex a = mesh.Vertices[(int)mesh.Indices[i]], b = mesh.Vertices[(int)mesh.Indices[i + 1]], c = mesh.Vertices[(int)mesh.Indices[i + 2]];
            yield return new(a.Position - corner, b.Position - corner, c.Position - corner, (byte)a.Surface);
        }
    }

    public static CollisionMesh ToSolid(IEnumerable<SolidTriangle> triangles)
    {
        var corners = new List<Vector3>();
        var surfaces = new List<byte>();
        foreach (var (a, b, c, surface) in triangles)
        {
            corners.AddRange([a, b, c]);
            surfaces.Add(surface);
        }
        return new([.. corners], [.. Enumerable.Range(0, corners.Count)], [.. surfaces]);
    }
}

public readonly record struct SolidTriangle(Vector3 A, Vector3 B, Vector3 C, byte Surface);
