using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;

namespace Kestrava.Game.World.Scenery;

/// <summary>
/// A mesh that shows several chunks on the horizon, with the things on them that are visible from afar. The meshes for the single chunks, which
/// replace it at medium distance, are in a separate file that is loaded only when the camera comes near.
/// </summary>
public sealed record DistantBlock(Vector3 Corner, Mesh Mesh, ThingPlace[] Things, Vector3[] Chunks)
{
    public const string MiddleFolder = "middle/";

    /// <summary>The file with the single chunks' meshes.</summary>
    public string Middle => $"{MiddleFolder}{Corner.X}-{Corner.Z}";

    public void Write(BinaryWriter file)
    {
        file.WriteArray<Vector3>([Corner, .. Chunks]);
        Mesh.Write(file);
        file.WriteArray<ThingPlace>(Things);
    }

    public static DistantBlock[] ReadRow(BinaryReader file, uint bakeId)
    {
        Check(file, bakeId);
        var blocks = new DistantBlock[file.ReadInt32()];
        for (int i = 0; i < blocks.Length; i++)
        {
            var corners = file.ReadArray<Vector3>();
            blocks[i] = new(corners[0], Mesh.ReadToDraw(file), file.ReadArray<ThingPlace>(), corners[1..]);
        }
        return blocks;
    }

    public static void WriteMiddle(BinaryWriter file, uint bakeId, Mesh[] chunks)
    {
        file.Write(bakeId);
        file.Write(chunks.Length);
        foreach (var chunk in chunks) chunk.Write(file);
    }

    public static Mesh[] ReadMiddle(BinaryReader file, uint bakeId)
    {
        Check(file, bakeId);
        var chunks = new Mesh[file.ReadInt32()];
        for (int i = 0; i < chunks.Length; i++) chunks[i] = Mesh.ReadToDraw(file);
        return chunks;
    }

    static void Check(BinaryReader file, uint bakeId)
    {
        if (file.ReadUInt32() != bakeId) throw new InvalidDataException("The distant island belongs to another bake");
    }
}
