using System.Numerics;
using System.Text.Json;

namespace Kestrava.Game.World;

/// <summary>A position on the ground of the world, and a heading: 0 is north, 90 east.</summary>
public readonly record struct PlacedPose(Vector3 Position, float Yaw)
{
    public Quaternion Rotation => Quaternion.CreateFromAxisAngle(Vector3.UnitY, Yaw * MathF.PI / 180);
}

/// <param name="Kind">View, Beach, Fuel, Repair and so on</param>
public sealed record PlacedName(string Name, string Kind, PlacedPose Pose);

/// <summary>A drive that shows much of the island, used for pictures and measurements. Events have courses of their own.</summary>
/// <param name="ReferenceSeconds">the time of a good driver</param>
public sealed record PlacedTour(string Name, float Length, float ReferenceSeconds, Vector3[] Line, PlacedPose Start);

/// <summary>Everything that is placed on the island for the game.</summary>
public sealed record WorldPlacements(PlacedName[] Spawns, PlacedName[] Destinations, PlacedName[] Services, PlacedTour[] Tours,
    PlacedPose[] SpeedTraps, PlacedPose[] Jumps, PlacedPose[] Gifts, PlacedPose[] Nitro)
{
    static readonly JsonSerializerOptions options = new() { IncludeFields = true, IgnoreReadOnlyProperties = true };

    public void Write(BinaryWriter file) => file.Write(JsonSerializer.Serialize(this, options));

    public static WorldPlacements Read(BinaryReader file) =>
        JsonSerializer.Deserialize<WorldPlacements>(file.ReadString(),
            options) ?? throw new InvalidDataException("There are no placements");
}
