using System.Numerics;
using System.Runtime.InteropServices;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;

namespace Kestrava.Game.World.Scenery;

/// <summary>One chunk as it looks from some hundred metres away.</summary>
public sealed record DistantChunk(Vector3 Corner, Mesh Mesh);

/// <summary>Several chunks that one mesh shows at the horizon, and the things on them that are seen from afar.</summary>
public sealed record DistantBlock(Vector3 Corner, Mesh Mesh, ThingPlace[] Things, DistantChunk[] Chunks)
{
    public void Write(BinaryWriter file)
    {
        file.WriteArray<Vector3>([Corner, .. Chunks.Select(chunk => chunk.Corner)]);
        Mesh.Write(file);
        file.WriteArray<ThingPlace>(Things);
        foreach (var chunk in Chunks) chunk.Mesh.Write(file);
    }

    public static DistantBlock[] ReadRow(BinaryReader file, uint bakeId)
    {
        if (file.ReadUInt32() != bakeId) throw new InvalidDataException("The distant island belongs to another bake");
        var blocks = new DistantBlock[file.ReadInt32()];
        for (int i = 0; i < blocks.Length; i++)
        {
            var corners = file.ReadArray<Vector3>();
            blocks[i] = new(corners[0], Mesh.ReadToDraw(file), file.ReadArray<ThingPlace>(),
                [.. corners.Skip(1).Select(corner => new DistantChunk(corner, Mesh.ReadToDraw(file)))]);
        }
        return blocks;
    }
}
