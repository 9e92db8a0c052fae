/*
 * Drives a car through rows of breakable things and reports the slowest frame and the memory used,
 * then the cost of things left untouched. For each kind, Run repeats Drive, which sends the car
 * down the same road with Pass, once beside the row and several times through it, and calls
 * StandUp between the warm-up passes. MeasureSleep works alone and compares frames with the prop
 * manager on and off.
 */
using System.Diagnostics;
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Game.Roadside.Props;
using Kestrava.Game.World;
using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.Roadside;

/// <summary>What things by the road cost while they stand, and while a car breaks fifty of them at 200 km/h.</summary>
static class PropBenchmark
{
    const float Speed = 200 / 3.6f; // m/s
    const int Hit = 50, Sleeping = 3000, Drives = 5;
    const float Apart = 4;          // metres

    public static void Run()
    {
        foreach (string kind in (string[])["crate", "cone", "lamp"])
        {
            Drive(kind); // warm-up: compiles the code and loads the sounds
            var drives = Enumerable.Range(0, Drives).Select(_ => Drive(kind)).ToArray();
            // The count comes from the first run only and stands for all of them in both lines
            // below.
            int broken = drives[0].Broken;
            Measure.Tell($"{kind}: slowest frame, breaking {broken}, best of {Drives} runs", drives.Min(static drive => drive.Slowest), "ms", 8);
            Measure.Tell($"{kind}: allocated for each broken one", drives.Min(static drive => drive.Garbage) / (double)broken, "bytes", 32);
        }
        MeasureSleep();
    }

    /// <summary>The same road twice, without and with something on it: the difference is what the things cost.</summary>
    static (double Slowest, long Garbage, int Broken) Drive(string kind)
    {
        var drive = new TestDrive("coupe");
        int broken = 0;
        drive.Car.OnPropImpact += _ => broken++;
        var row = Enumerable.Range(0, Hit).Select(i => new ThingPlace(0, new(0, 0, 30 + i * Apart), 0, 0, Vector3.One, Vector3.One));
        var world = new SceneObject("world");
        PropField.Show(new([kind], [.. row]), world);
        double first = 0;
        for (int round = 0; round < 3; round++) // warm-up, which also lets the lists of the physics world grow
        {
            // The slowest warm-up frame is kept, so a hitch at the very first impact still counts
            // in the result.
            first = Math.Max(first, Pass(drive, aside: 0).Slowest);
            StandUp();
        }
        // The warm-up impacts are dropped, so that the count fits the garbage of the measured
        // passes.
        broken = 0;
        // Twenty metres to the side the car runs the same number of frames without the row; what
        // that allocates is subtracted from the pass through it.
        long without = Pass(drive, aside: 20).Garbage;
        var (slowest, garbage) = Pass(drive, aside: 0);
        return (Math.Max(first, slowest), garbage - without, broken);
    }

    static void StandUp()
    {
        var props = new List<ImpactProp>();
        // The things stand from 30 to 226 m, so a radius of 230 m around the start reaches the
        // last one.
        PropImpactManager.Instance!.Grid.FindNear(default, 30 + Hit * Apart, props);
        foreach (var prop in props) prop.RestorePropState();
    }

    static (double Slowest, long Garbage) Pass(TestDrive drive, float aside)
    {
        drive.Body.Teleport(new(aside, drive.Body.Position.Y, 0), Quaternion.Identity);
        double slowest = 0;
        long before = GC.GetAllocatedBytesForCurrentThread();
        // Enough steps for 30 + 55 * 4 = 250 m at full speed, which is beyond the last thing at
        // 226 m.
        for (int i = (int)((30 + (Hit + 5) * Apart) / Speed / TestDrive.Step); i > 0; i--)
        {
            // Restored before each step, since impacts would slow the car and it would not get to
            // the end in the planned steps.
            drive.Body.Velocity = drive.Body.Velocity with { Z = Speed };
            long start = Stopwatch.GetTimestamp();
            GameLoop.Step(TestDrive.Step);
            slowest = Math.Max(slowest, Stopwatch.GetElapsedTime(start).TotalMilliseconds);
        }
        return (slowest, GC.GetAllocatedBytesForCurrentThread() - before);
    }

    /// <summary>A car drives between sleeping things. In every other frame the search for them is off, for comparison.</summary>
    static void MeasureSleep()
    {
        var drive = new TestDrive("coupe");
        var rows = Enumerable.Range(0, Sleeping).Select(i => new ThingPlace(0, new(i % 2 * 10 - 5, 0, i / 2), 0, 0, Vector3.One, Vector3.One));
        PropField.Show(new(["crate"], [.. rows]), new SceneObject("world"));
        var manager = PropImpactManager.Instance!;
        var times = new List<double>[] { [], [] };
        for (int i = 0; i < 1200; i++)
        {
            drive.Body.Velocity = drive.Body.Velocity with { Z = Speed };
            // Even frames search and go to the first list, odd ones do not and go to the second.
            manager.IsEnabled = i % 2 == 0;
            long start = Stopwatch.GetTimestamp();
            GameLoop.Step(TestDrive.Step);
            times[i % 2].Add(Stopwatch.GetElapsedTime(start).TotalMicroseconds);
        }
        foreach (var list in times) list.Sort();
        // Each list holds 600 sorted times, so index 300 is its median.
        Measure.Tell($"{Sleeping} untouched roadside objects, per frame", times[0][300] - times[1][300], "us", 20);
    }
}
