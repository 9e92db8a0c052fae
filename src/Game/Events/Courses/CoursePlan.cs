using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Events.Courses;

/// <summary>A course as written in the table: its name, and places that it passes. The course follows the quickest roads between them.</summary>
/// <param name="Stops">metres east and north of the map's south-west corner; if the last stop equals the first, the course is closed</param>
public sealed record CoursePlan(string Name, float[][] Stops)
{
    public const string File = "courses.json";

    public static CoursePlan[] ReadAll()
    {
        var plans = Table.Read<CoursePlan[]>(File);
        foreach (var plan in plans)
            if (plan.Stops is not { Length: >= 2 } || plan.Stops.Any(static stop => stop.Length != 2))
                throw new TableException(File, $"{plan.Name} needs two stops or more, of two numbers each");
        if (plans.GroupBy(static plan => plan.Name).FirstOrDefault(static same => same.Count() > 1) is { } twice)
            throw new TableException(File, $"there are two courses \"{twice.Key}\"");
        return plans;
    }
}
