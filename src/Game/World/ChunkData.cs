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

    /// <summary>What one drives on and bumps into.</summary>
    public CollisionMesh? Solid { get; init; }

    /// <summary>Why its file cannot be read, or null.</summary>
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

    /// <summary>Takes some milliseconds: call it on a worker thread.</summary>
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
