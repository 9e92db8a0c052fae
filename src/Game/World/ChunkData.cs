using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.World;

/// <summary>The detailed content of one chunk. All positions are relative to the chunk's south-west corner.</summary>
public sealed class ChunkData
{
    public Mesh Ground { get; init; } = new();
    public ThingPlace[] Things { get; init; } = [];
    public LampPlace[] Lamps { get; init; } = [];

    /// <summary>The collision mesh of the ground and everything solid.</summary>
    public CollisionMesh? Solid { get; init; }

    /// <summary>Why the chunk's file could not be read, or null.</summary>
    public string? Fault { get; private init; }

    public static ChunkData Unreadable(string fault) => new() { Fault = fault };

    public static void Write(BinaryWriter file, uint bakeId, Mesh ground, ThingPlace[] things, LampPlace[] lamps, CollisionMesh solid)
    {
        file.Write(bakeId);
        ground.Write(file);
        file.WriteArray<ThingPlace>(things);
        file.WriteArray<LampPlace>(lamps);
        solid.Write(file);
    }

    /// <summary>Takes several milliseconds, so call it on a worker thread.</summary>
    public static ChunkData Read(BinaryReader file, uint bakeId)
    {
        if (file.ReadUInt32() != bakeId) throw new InvalidDataException("it belongs to another bake");
        return new()
        {
            Ground = Mesh.ReadToDraw(file),
            Things = file.ReadArray<ThingPlace>(),
            Lamps = file.ReadArray<LampPlace>(),
            Solid = CollisionMesh.Read(file),
        };
    }
}
