/*
 * Bakes the courses: the island's road network is read back from its packed artifact, CourseRoads
 * lays the stops of each plan on it, and the results go into one packed output. The network must
 * have been baked before Make runs.
 */
using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Navigation;
using CoursePlan = Kestrava.Game.Events.Courses.CoursePlan;

namespace Kestrava.Baker.Courses;

/// <summary>Lays every course of the table on the roads of the finished island.</summary>
static class CourseStep
{
    public static BakeStep Step { get; } = new(CourseData.Folder, Make, "src/Baker/Courses", "src/Game/Events/Courses/CourseData.cs",
        $"content/{CoursePlan.File}", "artifacts/content/island/network");

    static void Make(BakeOutput output)
    {
        var network = PackedFile.Read(Path.Combine(output.Repository, "artifacts/content/island/network"), NavNetwork.Read);
        var roads = new CourseRoads(network);
        // Courses keep the order of the plans. A stop needs at least two numbers, since a shorter
        // one fails on the index.
        CourseData[] courses = [.. CoursePlan.ReadAll().Select(plan => roads.Lay(plan.Name, [.. plan.Stops.Select(stop => new Vector2(stop[0], stop[1]))]))];
        foreach (var course in courses)
            Console.WriteLine($"    {course.Name}: {course.Length:0} m, {course.Gates.Length} gates, {course.Bends.Length} bends"
                + (course.IsRound ? ", round" : ""));
        output.Write("all", file => PackedFile.Write(file, packed => CourseData.WriteAll(packed, courses)));
    }
}
