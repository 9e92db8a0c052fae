using System.Numerics;
using System.Text.Json;
using Kestrava.Engine.Content;
using Kestrava.Game.World;

namespace Kestrava.Game.Events.Courses;

/// <summary>A gate over the whole road.</summary>
/// <param name="Pose">in the middle of the road, facing the driving direction</param>
/// <param name="Half">metres from there to its posts</param>
public readonly record struct CourseGate(PlacedPose Pose, float Half);

/// <summary>A drive along existing roads, laid at build time from the stops in <c>content/courses.json</c>.</summary>
/// <param name="Line">the driving line, in the right lane</param>
/// <param name="Start">just before the first row of the grid</param>
/// <param name="Gates">the last one is the finish</param>
/// <param name="Bends">where drifting earns points</param>
/// <param name="Grid">where up to eight cars start</param>
/// <param name="IsRound">it ends where it begins, and can be driven for several laps</param>
public sealed record CourseData(
    string Name, float Length, bool IsRound, Vector3[] Line, CourseGate Start, CourseGate[] Gates, CourseGate[] Bends, PlacedPose[] Grid)
{
    public const string Folder = "courses";

    static readonly JsonSerializerOptions options = new() { IncludeFields = true, IgnoreReadOnlyProperties = true };

    public static void WriteAll(BinaryWriter file, CourseData[] courses) => file.Write(JsonSerializer.Serialize(courses, options));

    public static CourseData[] ReadAll()
    {
        using var file = PackedFile.Open(Path.Combine(Storage.BakedFolder, Folder, "all"));
        return JsonSerializer.Deserialize<CourseData[]>(file.ReadString(), options) ?? [];
    }
}
