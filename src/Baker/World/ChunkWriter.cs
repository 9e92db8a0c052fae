using System.Numerics;
using System.Runtime.InteropServices;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using Kestrava.Game.World;

namespace Kestrava.Baker.World;

/// <summary>Turns what was built for a chunk into what its file holds.</summary>
public static class ChunkWriter
{
    const int PartsAcross = 4; // physics takes the ground in squares of 64 m, so that no frame has much to do

    /// <summary>Vertices count from the chunk's corner: far from zero, numbers of 32 bits are too coarse for number plates.</summary>
    public static Mesh ToMesh(MeshBuilder builder, Vector2 corner)
    {
        foreach (ref var vertex in CollectionsMarshal.AsSpan(builder.Vertices)) vertex.Position -= new Vector3(corner.X, 0, corner.Y);
        return builder.ToMesh().SplitBySurface();
    }

    /// <summary>The ground of the near mesh and all barriers, parted into squares.</summary>
    public static ChunkData.SolidPart[] Solids(Mesh near, Mesh barriers)
    {
        var parts = new Solid[PartsAcross * PartsAcross];
        foreach (var mesh in (ReadOnlySpan<Mesh>)[near, barriers])
            for (int i = 0; i < mesh.Indices.Length; i += 3)
            {
                Vertex a = mesh.Vertices[mesh.Indices[i]], b = mesh.Vertices[mesh.Indices[i + 1]], c = mesh.Vertices[mesh.Indices[i + 2]];
                var surface = (Surface)(int)a.Surface;
                if (mesh == near && !Chunk.IsGround(surface)) continue;
                var middle = (a.Position + b.Position + c.Position) / 3;
                int part = Square(middle.X) + Square(middle.Z) * PartsAcross;
                (parts[part] ??= new()).Add(a.Position, b.Position, c.Position, (byte)surface);
            }
        return [.. parts.Where(part => part is not null).Select(part => part.ToPart())];
    }

    static int Square(float metres) => Math.Clamp((int)(metres / Plan.ChunkSize * PartsAcross), 0, PartsAcross - 1);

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
