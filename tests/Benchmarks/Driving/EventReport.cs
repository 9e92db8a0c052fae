using System.Text;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.World;
using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.Driving;

/// <summary>
/// Drives every event of the tables as somebody who is careful in his first car, and as somebody who knows the way in a fast one. Writes what came out
/// into <c>artifacts/events</c>, with the clock and the stars that follow from it for <c>content/events.json</c>.
/// </summary>
static class EventReport
{
    const float CarefulCourage = 6, GoodCourage = 9.5f; // m/s² in bends
    const float SpareForTheCareful = 1.12f, SpareForTheGood = 1.04f;
    const float FirstStar = 0.6f; // of what the careful one slides together
    const float LastStar = 0.9f; // of the best run; the second star stands halfway from the careful one to it
    const float SpareForSliders = 1.15f;
    static readonly (string Car, float Courage, float Slides)[] styles = // one tries several before he knows the way
        [("coupe", 6, 35), ("coupe", 8, 40), ("muscle", 8, 45), ("trackcoupe", 9, 45), ("fastsaloon", 6, 35), ("arc", 6, 35)];

    static readonly Dictionary<string, CourseData> courses = CourseData.ReadAll().ToDictionary(static course => course.Name);

    public static void Run()
    {
        string folder = Path.Combine(Plot.Repository, "artifacts", "events");
        Directory.CreateDirectory(folder);
        Write(Path.Combine(folder, "points.md"), EventMode.DriftChallenge, "careful, hatch | best of six, fast cars | seconds | stars", Slide);
        Write(Path.Combine(folder, "times.md"), EventMode.TimeTrial, "careful, hatch | good line, hothatch | seconds | stars", Time);
    }

    static void Write(string file, EventMode mode, string columns, Func<EventPlan, CourseData, string> drive)
    {
        var table = new StringBuilder($"| event | course | km | {columns} |\n|---|---|---|---|---|---|---|\n");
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
        var careful = new DriftRun("hatch", course, CarefulCourage, 20, plan.GatePoints);
        var good = styles.Select(style => new DriftRun(style.Car, course, style.Courage, style.Slides, plan.GatePoints)).MaxBy(static run => run.Points)!;
        int one = Round(careful.Points * FirstStar), three = Round(good.Points * LastStar);
        float clock = MathF.Ceiling(MathF.Max(careful.Lap.Seconds, good.Lap.Seconds) * SpareForSliders / 5) * 5;
        int two = Round((careful.Points + three) / 2f);
        return FormattableString.Invariant(
            $"{careful.Points} in {Tell(careful.Lap)} | {good.Points} in {Tell(good.Lap)} | {clock:0} | {one}, {two}, {three}");

        static int Round(float points) => (int)MathF.Round(points / 50) * 50;
    }

    static string Tell(Lap lap) => FormattableString.Invariant($"{lap.Seconds:0.0} s{(lap.IsFinished ? "" : " without the finish")}");
}
