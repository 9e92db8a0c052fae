using System.Text;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.World;
using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.Driving;

/// <summary>
/// Drives every event of the tables with a keyboard: as a careful player in a first car, and as one who knows the way in a fast car; drift events as a
/// beginner, an average player and a good drifter, each of whom should win one star more. Writes the results into <c>artifacts/events</c>, with the time
/// limits and stars that follow from them for <c>content/events.json</c>.
/// </summary>
static class EventReport
{
    const float CarefulCourage = 6, GoodCourage = 9.5f; // m/s² in bends
    const float SpareForTheCareful = 1.12f, SpareForTheGood = 1.04f;
    const float SpareForSliders = 1.15f;

    /// <summary>A type of player, who drives a drift challenge several times, in each car with each courage.</summary>
    /// <param name="Slides">degrees of slip that the player wants in bends</param>
    /// <param name="Dares">the share of bends in which the player tries to slide</param>
    /// <param name="Misses">the share of runs that may end below the expected star</param>
    sealed record Slider(string[] Cars, float[] Courage, float Slides, float Dares, float Misses);

    static readonly Slider[] sliders =
    [
        new(["hatch"], [4, 4.4f, 4.8f, 5.2f, 5.6f, 6], 15, 0.34f, 0),
        new(["saloon"], [5.4f, 5.8f, 6.2f, 6.6f, 7, 7.4f], 22, 0.67f, 0.3f),
        new(["saloon", "hothatch", "coupe", "muscle"], [5.5f, 6.5f], 28, 1, 0.6f),
    ];

    static readonly Dictionary<string, CourseData> courses = CourseData.ReadAll().ToDictionary(static course => course.Name);

    public static void Run()
    {
        string folder = Path.Combine(Plot.Repository, "artifacts", "events");
        Directory.CreateDirectory(folder);
        Write(Path.Combine(folder, "points.md"), EventMode.DriftChallenge,
            "slides in one bend of three, hatch | in two, saloon | in all, fast cars | seconds | stars", Slide);
        Write(Path.Combine(folder, "times.md"), EventMode.TimeTrial, "careful, hatch | good line, hothatch | seconds | stars", Time);
    }

    static void Write(string file, EventMode mode, string columns, Func<EventPlan, CourseData, string> drive)
    {
        var table = new StringBuilder($"| event | course | km | {columns} |\n|---|---|---|{string.Concat(columns.Split('|').Select(static _ => "---|"))}\n");
        foreach (var plan in EventPlan.ReadAll().Where(plan => plan.Mode == mode))
        {
            var course = courses[plan.Course];
            string line = FormattableString.Invariant($"| {plan.Name} | {plan.Course} | {course.Length / 1000:0.0} | {drive(plan, course)} |");
            Console.WriteLine(line);
            table.AppendLine(line);
        }
        File.WriteAllText(file, table.ToString());
    }

    internal static PlacedTour RoadOf(CourseData course) =>
        new(course.Name, course.Length, course.Length / 16, course.IsRound ? [.. course.Line, course.Line[0]] : course.Line, course.Grid[0]);

    static string Time(EventPlan plan, CourseData course)
    {
        Lap careful = new("hatch", RoadOf(course), CarefulCourage), good = new("hothatch", RoadOf(course), GoodCourage);
        float budget = careful.Seconds * SpareForTheCareful, three = MathF.Floor(budget - good.Seconds * SpareForTheGood), one = budget - careful.Seconds;
        float clock = MathF.Ceiling(budget - plan.GateSeconds * (course.Gates.Length - 1));
        return FormattableString.Invariant($"{Tell(careful)} | {Tell(good)} | {clock:0} | {MathF.Round((one + three) / 2):0}, {three:0}");
    }

    static string Slide(EventPlan plan, CourseData course)
    {
        DriftRun[][] runs = [.. sliders.Select(slider => DriveOften(slider, plan, course))];
        var stars = runs.Zip(sliders, static (all, slider) => MathF.Max(MathF.Floor(all[(int)(all.Length * slider.Misses)].Points / 50f), 1) * 50);
        float clock = MathF.Ceiling(runs.Max(static all => all.Average(static run => run.Lap.Seconds)) * SpareForSliders / 5) * 5;
        return FormattableString.Invariant($"{string.Join(" | ", runs.Select(Tell))} | {clock:0} | {string.Join(", ", stars)}");

        string Tell(DriftRun[] all) => FormattableString.Invariant(
            $"{all[0].Points} to {all[^1].Points}, {100 * all.Average(run => run.Gates) / course.Bends.Length:0} % of the gates");
    }

    /// <summary>The worst run first.</summary>
    static DriftRun[] DriveOften(Slider slider, EventPlan plan, CourseData course) =>
    [
        .. from car in slider.Cars
        from courage in slider.Courage
        let run = new DriftRun(car, course, courage, slider.Slides, slider.Dares, plan.GatePoints)
        orderby run.Points
        select run,
    ];

    static string Tell(Lap lap) => FormattableString.Invariant($"{lap.Seconds:0.0} s{(lap.IsFinished ? "" : " (did not finish)")}");
}
