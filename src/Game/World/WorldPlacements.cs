using System.Numerics;
using System.Text.Json;

namespace Kestrava.Game.World;

/// <summary>A place on the ground of the world, and the way it faces: 0 is north, 90 east.</summary>
public readonly record struct PlacedPose(Vector3 Position, float Yaw)
{
    public Quaternion Rotation => Quaternion.CreateFromAxisAngle(Vector3.UnitY, Yaw * MathF.PI / 180);
}

/// <param name="Kind">View, Beach, Fuel, Repair and so on</param>
public sealed record PlacedName(string Name, string Kind, PlacedPose Pose);

/// <summary>A drive along existing roads.</summary>
/// <param name="Mode">TimeTrial, Drift, Speed or Drag</param>
/// <param name="ReferenceSeconds">that a good driver needs</param>
/// <param name="Gates">one for each bend</param>
/// <param name="Grid">where up to eight cars start</param>
public sealed record PlacedCourse(string Name, string Mode, float Length, float ReferenceSeconds, Vector3[] Line, PlacedPose[] Checkpoints,
    PlacedPose[] Gates, PlacedPose[] Grid);

/// <summary>Everything that the island has a place for.</summary>
public sealed record WorldPlacements(PlacedName[] Spawns, PlacedName[] Destinations, PlacedName[] Services, PlacedCourse[] Courses,
    PlacedPose[] SpeedTraps, PlacedPose[] Jumps, PlacedPose[] Gifts, PlacedPose[] Nitro)
{
    static readonly JsonSerializerOptions options = new() { IncludeFields = true, IgnoreReadOnlyProperties = true };

    public void Write(BinaryWriter file) => file.Write(JsonSerializer.Serialize(this, options));

    public static WorldPlacements Read(BinaryReader file) =>
        JsonSerializer.Deserialize<WorldPlacements>(file.ReadString(),
            options) ?? throw new InvalidDataException("There are no placements");
}
