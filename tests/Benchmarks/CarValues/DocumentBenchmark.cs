/*
 * Times reads and writes of one spawned car's values and counts the garbage they make. Run hands
 * each operation to Tell, which warms it up and then measures it in batches, because a single call
 * is too short to time.
 */
using System.Diagnostics;
using System.Numerics;
using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.CarValues;

/// <summary>Reading, writing and listening to a car's values while it is driven.</summary>
static class DocumentBenchmark
{
    const int Times = 1000;

    public static void Run()
    {
        TestDrive.Open(static () => { });
        var values = TestDrive.SpawnCar("coupe", Vector3.Zero).carValuesManager!;
        int heard = 0;
        values.OnEngineChanged += _ => heard++;
        float sum = 0;

        Tell("read a number", 10, () => sum += values.MaxRPM);
        Tell("read the suspension", 60, () => sum += values.SuspensionSettings.rear.damping.stiffness);
        // Each notification raises heard, so the next write brings a different value: 0, then 1,
        // then 2.
        Tell("write a number and notify a listener", 100, () => values.MaxRPM = heard);
    }

    static void Tell(string what, double limit, Action once)
    {
        void Often()
        {
            for (int i = 0; i < Times; i++) once();
        }
        for (long start = Stopwatch.GetTimestamp(); Stopwatch.GetElapsedTime(start).TotalSeconds < 0.5;) Often(); // warm-up for the JIT
        // A batch that takes 60 us comes out as 60 * 1000 / 1000 = 60 ns a call.
        Measure.Tell(what, Measure.Median(Often) * 1000 / Times, "ns", limit);
        Measure.Tell($"allocated: {what}", Measure.Garbage(Often), "bytes", 0);
    }
}
