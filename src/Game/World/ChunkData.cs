using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.World;

/// <summary>One square of the world close by, ready to stand in the scene. All places count from the square's south-west corner.</summary>
public sealed class ChunkData
{
    public Mesh Ground { get; init; } = new();
    public ThingPlace[] Things { get; init; } = [];
    public LampPlace[] Lamps { get; init; } = [];

    /// <summary>What one drives on and bumps into, in parts that physics takes in one at a time.</summary>
    public CollisionMesh[] Solids { get; init; } = [];

    /// <summary>Why its file cannot be read, or null.</summary>
    public string? Fault { get; private init; }

    public static ChunkData Unreadable(string fault) => new() { Fault = fault };

    /// <summary>A part of the solid ground as the file keeps it.</summary>
    public sealed record SolidPart(Vector3[] Corners, int[] Indices, byte[] Surfaces);

    public static void Write(BinaryWriter file, uint bakeId, Mesh ground, ThingPlace[] things, LampPlace[] lamps,
        IReadOnlyCollection<SolidPart> solids)
    {
        file.Write(bakeId);
        ground.Write(file);
        file.WriteArray<ThingPlace>(things);
        file.WriteArray<LampPlace>(lamps);
        file.Write(solids.Count);
        foreach (var part in solids)
        {
            file.WriteArray<Vector3>(part.Corners);
            file.WriteArray<int>(part.Indices);
            file.WriteArray<byte>(part.Surfaces);
        }
    }

    /// <summary>Takes some milliseconds: call it on a worker thread.</summary>
    public static ChunkData Read(BinaryReader file, uint bakeId)
    {
        if (file.ReadUInt32() != bakeId) throw new InvalidDataException("it belongs to another bake");
        return new()
        {
            Ground = Mesh.Read(file),
            Things = file.ReadArray<ThingPlace>(),
            Lamps = file.ReadArray<LampPlace>(),
            Solids = [.. Enumerable.Range(0, file.ReadInt32()).Select(_ => new CollisionMesh(file.ReadArray<Vector3>(),
                file.ReadArray<int>(), file.ReadArray<byte>()))],
        };
    }
}
