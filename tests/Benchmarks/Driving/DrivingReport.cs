/*
 * Drives four cars through a fixed set of manoeuvres and courses, and leaves a Markdown table and
 * PNG charts in one folder. Run clears the shared table and writes its header; after that the
 * Measure methods add their rows through Row, so the order of the calls is the order of the rows.
 * Measurements are passed to Row as functions from a car's name to a cell. The charts of DrawRuns
 * do not reuse those measurements: Record drives a new car for each curve or track.
 */
using System.Text;
using Kestrava.Game.World;
using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.Driving;

/// <summary>Drives one car of each kind through every manoeuvre and two courses, and writes the results into <c>artifacts/driving</c>.</summary>
static class DrivingReport
{
    /// <summary>
    /// The order sets the columns of the table and the colours of the curves. MeasureCourses also
    /// looks up "coupe" by name, so that key has to stay.
    /// </summary>
    static readonly string[] cars = ["saloon", "coupe", "fastsaloon", "electric"]; // front, rear and all wheels driven; a motor
    /// <summary>
    /// Static and filled by Row, hence cleared at the start of Run: a second run would otherwise
    /// append to the rows of the first.
    /// </summary>
    static readonly StringBuilder table = new();

    public static void Run()
    {
        string folder = Path.Combine(Plot.Repository, "artifacts", "driving");
        Directory.CreateDirectory(folder);
        table.Clear();
        // The first column holds the names of the rows and has an empty heading, so the separator
        // needs one cell more than there are cars: five for four cars.
        table.AppendLine($"| | {string.Join(" | ", cars)} |\n|---|{string.Concat(cars.Select(_ => "---|"))}");
        MeasureStraight();
        MeasureGrip();
        MeasureTail();
        // MeasureCourses takes its tours from the baked placements. Without them only the laps are
        // left out, and the rest of the report is still written.
        if (File.Exists(Path.Combine(Kestrava.Engine.Content.Storage.BakedFolder, "island", "placements"))) MeasureCourses(folder);
        else Console.WriteLine("  no laps, because the island has not been baked");
        // Written before the charts are drawn, so the figures are on disk even if drawing throws.
        File.WriteAllText(Path.Combine(folder, "figures.md"), table.ToString());
        DrawRuns(folder);
        Console.WriteLine($"  written to {folder}");
    }

    static void Row(string name, Func<string, string> measure)
    {
        // Kept in a variable because building the string is what drives the cars; building it once
        // for the table and again for the console would drive them twice.
        string row = $"| {name} | {string.Join(" | ", cars.Select(measure))} |";
        table.AppendLine(row);
        Console.WriteLine(row);
    }

    static void MeasureStraight()
    {
        // ToDictionary runs at once, so each car is driven once here and the three rows below
        // share the result. The promise is read before the sprint, on the same drive.
        var runs = cars.ToDictionary(car => car, car =>
        {
            var drive = new TestDrive(car);
            return (Promise: Manoeuvres.Promise(drive), Sprint: Manoeuvres.Accelerate(drive));
        });
        Row("0 to 100 km/h, s (promised)", car => $"{runs[car].Sprint.ZeroToHundred:F1} ({runs[car].Promise.acceleration:F1})");
        Row("top speed, km/h (promised)", car => $"{runs[car].Sprint.TopSpeed:F0} ({runs[car].Promise.topSpeed:F0})");
        Row("100 to 0 km/h, m", car => $"{runs[car].Sprint.BrakingDistance:F0}");
    }

    static void MeasureGrip()
    {
        // The pattern "is var pad" matches whatever comes back and only gives the result a name
        // within the expression, so the empty string is never chosen.
        foreach (float kph in (float[])[50, 80, 130])
            Row($"skid pad at {kph} km/h: g; roll, degrees", car => Manoeuvres.SkidPad(new(car), kph) is var pad ? $"{pad.LateralG:F2}; {pad.Roll:F1}" : "");
        foreach (float kph in (float[])[60, 120, 200])
            Row($"step steer at {kph} km/h: response, s; overshoot", car =>
                Manoeuvres.StepSteer(new(car), kph, 0.3f) is var answer ? $"{answer.Rise:F2}; {answer.Overshoot * 100:F0} %" : "");
        // Takes a function instead of a car, so that the slalom can ask for a new car whenever it
        // needs one.
        Row("slalom, 18 m between cones, km/h", car => $"{Manoeuvres.Slalom(() => new(car)):F0}");
        Row("small steering pulses at top speed: km/h; yaw rate left after 1 s", car =>
            Manoeuvres.AtTopSpeed(new(car)) is var swing ? $"{swing.Kph:F0}; {swing.Left * 100:F0} %" : "");
    }

    static void MeasureTail()
    {
        Row("lift-off in a bend: slip, degrees; 1 s after countersteering", car => Tell(Manoeuvres.LiftOff(new(car))));
        Row("full brake in a bend: the same", car => Tell(Manoeuvres.BrakeInBend(new(car))));
        Row("full throttle in a bend: the same", car => Tell(Manoeuvres.PowerInBend(new(car))));
        Row("handbrake for 0.8 s at 60: turned, degrees; s to settle", car =>
            Manoeuvres.HandbrakeTurn(new(car)) is var turn ? $"{turn.Degrees:F0}; {turn.Settled:F1}" : "");
        Row("power slide of 10 s: held; mean slip; km/h", car =>
            Manoeuvres.PowerSlide(new(car)) is var slide ? $"{slide.Share * 100:F0} %; {slide.MeanSlip:F0}; {slide.Kph:F0}" : "");

        static string Tell(Manoeuvres.Tail tail) => $"{tail.Slip:F1}; {tail.SlipAfter:F1}";
    }

    static void MeasureCourses(string folder)
    {
        // The names must match those of the baked tours exactly, since First throws when none
        // fits.
        foreach (string name in (string[])["Kite Ring", "Up the Eagle Stairs"])
        {
            var course = BakedWorld.Placements.Tours.First(tour => tour.Name == name);
            // One lap per car serves the table, the track and the curves.
            var laps = cars.ToDictionary(car => car, car => new Lap(car, course));
            Row($"{name}, {course.Length:F0} m: s (a good driver {course.ReferenceSeconds:F0})", car =>
                laps[car].IsFinished ? $"{laps[car].Seconds:F1}" : "did not arrive");
            // "Kite Ring" becomes kite-ring.png. A car that did not arrive is still drawn, as far
            // as its log goes.
            Plot.Save(Path.Combine(folder, $"{name.ToLowerInvariant().Replace(' ', '-')}.png"),
                Plot.Track(name, laps["coupe"].Drive.Log),
                Plot.Lines("km/h over seconds", cars.Select(car => (car, Plot.Over(laps[car].Drive.Log, sample => sample.Speed * 3.6f)))));
        }
    }

    static void DrawRuns(string folder)
    {
        // Speed and revolutions come from separate sprints, so this picture takes eight drives for
        // four cars.
        Plot.Save(Path.Combine(folder, "sprint.png"),
            Plot.Lines("full throttle from standstill: km/h", cars.Select(car =>
                (car, Plot.Over(Record(car, drive => Manoeuvres.Sprint20(drive)), sample => sample.Speed * 3.6f)))),
            Plot.Lines("the same: revolutions", cars.Select(car =>
                (car, Plot.Over(Record(car, drive => Manoeuvres.Sprint20(drive)), sample => sample.Rpm)))));
        Plot.Save(Path.Combine(folder, "steering.png"), [.. ((float[])[60, 120, 200]).Select(kph =>
            Plot.Lines($"step steer at {kph} km/h: yaw rate, degrees/s",
                cars.Select(car => (car, Plot.Over(Record(car, drive => Manoeuvres.StepSteer(drive, kph, 0.3f)), sample => sample.YawRate)))))]);
        Plot.Save(Path.Combine(folder, "slides.png"), [.. cars.Select(car =>
            Plot.Track($"{car}: a slide of ten seconds", Record(car, drive => Manoeuvres.PowerSlide(drive))))]);
    }

    /// <summary>
    /// Returns only the samples that the manoeuvre itself added. If the log holds 120 samples
    /// beforehand and 720 afterwards, the result is the last 600, so the curves start at the
    /// manoeuvre and not at the car's preparation.
    /// </summary>
    static List<Sample> Record(string car, Action<TestDrive> manoeuvre)
    {
        var drive = new TestDrive(car);
        int before = drive.Log.Count;
        manoeuvre(drive);
        return drive.Log.GetRange(before, drive.Log.Count - before);
    }
}
