using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Planning;
using Kestrava.Engine.Drawing;
using Kestrava.Game.World;

namespace Kestrava.Baker.World.Meshes;

/// <summary>Turns what was built for a chunk into what its file holds.</summary>
public static class ChunkWriter
{
    const int MostTriangles = 600; // that physics takes in at once, so that no frame has much to do

    /// <summary>Vertices count from the chunk's corner: far from zero, numbers of 32 bits are too coarse for number plates.</summary>
    public static Mesh ToMesh(MeshBuilder builder, Vector2 corner)
    {
        var mesh = builder.ToMesh();
        foreach (ref var vertex in mesh.Vertices.AsSpan()) vertex.Position -= new Vector3(corner.X, 0, corner.Y);
        mesh.MeasureBounds();
        return mesh.SplitBySurface();
    }

    /// <summary>Roads and everything else that cars touch, parted into squares that count from the chunk's corner.</summary>
    public static ChunkData.SolidPart[] Solids(Chunk chunk)
    {
        var triangles = new List<Triangle>();
        Collect(chunk[Detail.Near], chunk.FirstRoadIndex, Chunk.IsGround);
        Collect(chunk.Solid, 0, _ => true);

        void Collect(MeshBuilder mesh, int from, Func<Surface, bool> isSolid)
        {
            var corner = new Vector3(chunk.Corner.X, 0, chunk.Corner.Y);
            for (int i = from; i < mesh.Indices.Count; i += 3)
            {
                Vertex a = mesh.Vertices[(int)mesh.Indices[i]], b = mesh.Vertices[(int)mesh.Indices[i + 1]],
                    c = mesh.Vertices[(int)mesh.Indices[i + 2]];
                var surface = (Surface)(int)a.Surface;
                if (isSolid(surface)) triangles.Add(new(a.Position - corner, b.Position - corner, c.Position - corner, (byte)surface));
            }
        }

        var parts = new List<ChunkData.SolidPart>();
        Part(triangles, Vector2.Zero, Plan.ChunkSize, parts);
        return [.. parts];
    }

    readonly record struct Triangle(Vector3 A, Vector3 B, Vector3 C, byte Surface)
    {
        public Vector3 Middle => (A + B + C) / 3;
    }

    static void Part(List<Triangle> triangles, Vector2 corner, float size, List<ChunkData.SolidPart> parts)
    {
        if (triangles.Count > MostTriangles)
        {
            size /= 2;
            Vector2 middle = corner + new Vector2(size);
            foreach (var quarter in triangles.ToLookup(t => (t.Middle.X > middle.X, t.Middle.Z > middle.Y)))
                Part([.. quarter], corner + new Vector2(quarter.Key.Item1 ? size : 0, quarter.Key.Item2 ? size : 0), size, parts);
            return;
        }
        var solid = new Solid();
        foreach (var triangle in triangles) solid.Add(triangle.A, triangle.B, triangle.C, triangle.Surface);
        parts.Add(solid.ToPart());
    }

    /// <summary>Triangles that share their corners.</summary>
    sealed class Solid
    {
        readonly Dictionary<Vector3, int> known = [];
        readonly List<Vector3> corners = [];
        readonly List<int> indices = [];
        readonly List<byte> surfaces = [];

        public void Add(Vector3 a, Vector3 b, Vector3 c, byte surface)
        {
            indices.AddRange([Find(a), Find(b), Find(c)]);
            surfaces.Add(surface);
        }

        int Find(Vector3 corner)
        {
            if (known.TryGetValue(corner, out int index)) return index;
            corners.Add(corner);
            return known[corner] = corners.Count - 1;
        }

        public ChunkData.SolidPart ToPart() => new([.. corners], [.. indices], [.. surfaces]);
    }
}
