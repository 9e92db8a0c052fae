/*
 * Finds the cost of a car's upkeep components by running the same physics steps with them enabled
 * and disabled. Run builds a flat world with 16 circling cars, collects the components in one list
 * and switches that list from round to round, so that slow changes in the scene or the machine
 * touch both sides alike. The reported cost is the difference of the two medians. The skidmark
 * manager created with the world is then passed to MeasureMarks, which times it alone.
 */
using System.Diagnostics;
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Foundation;
using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.Driving;

/// <summary>What nitro, fuel, heat, oil, dirt, detectors, marks, smoke and recovery add to a car's physics step, measured in turn with and without.</summary>
static class UpkeepBenchmark
{
    /// <summary>
    /// Rounds counts for each state: 80 rounds run in all, which gives 1200 timed steps with the
    /// components and 1200 without.
    /// </summary>
    const int Cars = 16, Rounds = 40, StepsEach = 30;

    public static void Run()
    {
        SkidmarkManager marks = null!;
        TestDrive.Open(() =>
        {
            // The box is 10 m thick and centred 5 m down, so its top lies at height 0, just under
            // the cars that are spawned at 0.05.
            new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(8000, 10, 8000), new(0, -5, 0)));
            marks = new SceneObject("marks").Add<SkidmarkManager>();
        });
        var eye = new SceneObject("eye");
        References.SetCameraTransform(eye.Transform);
        var upkeep = new List<Component>();
        for (int i = 0; i < Cars; i++)
        {
            var car = TestDrive.SpawnCar("coupe", new(i * 12, 0.05f, 0));
            car.SetIgnitionState(true);
            car.vehicleManager.SetLocalScriptsState(true, false);
            upkeep.AddRange(
            [
                car.nitroSystem, car.fuelSystem, car.heatSystem, car.engineOilSystem, car.grimeAccumulation, car.wheelBumpDetector, car.carRolloverRecovery,
                .. car.axles.SelectMany(axle => new[] { axle.leftWheel, axle.rightWheel }).Select(wheel => wheel.Object.Get<TireEffectsEmitter>()!),
            ]);
        }
        (InputManager.GasInput, InputManager.HorizontalInput) = (1, 1); // in circles, with smoking tyres
        // Not measured: the cars first have to gather speed and get into their circles.
        for (int i = 0; i < 600; i++) GameLoop.Step(TestDrive.Step);

        var (with, without) = (new List<double>(), new List<double>());
        Span<long> garbage = stackalloc long[2]; // without and with
        for (int round = 0; round < Rounds * 2; round++)
        {
            bool isOn = round % 2 == 0;
            foreach (var component in upkeep) component.IsEnabled = isOn;
            // The first step after switching stays out of the figures, so work caused by enabling
            // or disabling is not counted as running cost.
            GameLoop.Step(TestDrive.Step);
            // Counts this thread only. The growth of the two lists of times is included, but both
            // grow alike, so it cancels out in the difference.
            long before = GC.GetAllocatedBytesForCurrentThread();
            for (int i = 0; i < StepsEach; i++)
            {
                long start = Stopwatch.GetTimestamp();
                GameLoop.Step(TestDrive.Step);
                (isOn ? with : without).Add(Stopwatch.GetElapsedTime(start).TotalMicroseconds);
            }
            garbage[round % 2 == 0 ? 1 : 0] += GC.GetAllocatedBytesForCurrentThread() - before;
        }
        // Divided by the number of cars to give the share of one, whereas the bytes below are for
        // all 16 together.
        Measure.Tell("nitro, fuel, oil, dirt etc. of a car, per physics step", (Median(with) - Median(without)) / Cars, "us", 8);
        Measure.Tell("allocated for them, per physics step", (garbage[1] - garbage[0]) / (double)(Rounds * StepsEach), "bytes", 0);
        MeasureMarks(marks);
    }

    /// <summary>Eight wheels that leave a mark in every frame, with the ring full.</summary>
    static void MeasureMarks(SkidmarkManager marks)
    {
        float way = 0;
        void Frame()
        {
            way += 0.3f;
            // The first argument is a number of its own for each wheel, -1 to -8, and stays the
            // same from frame to frame.
            for (int wheel = 0; wheel < 8; wheel++) marks.AddSkidmark(-1 - wheel, GroundTags.Asphalt, new(wheel, 0, way), Vector3.UnitY, 1, 1, 0.2f);
        }
        // Adds 4800 marks before the timing starts.
        for (int i = 0; i < 600; i++) Frame();
        Measure.Tell($"tyre marks of eight wheels, {marks.ActiveMarkCount * 4} vertices, per frame", Measure.Median(Frame), "us", 200);
        Measure.Tell("moving all tyre marks when the origin shifts", Measure.Median(() => marks.OnWorldShifted(Vector3.UnitX)), "us", 1000);
    }

    /// <summary>
    /// Sorts the caller's list in place. With an even count it takes the upper of the two middle
    /// values, index 600 of 1200; an empty list throws.
    /// </summary>
    static double Median(List<double> times)
    {
        times.Sort();
        return times[times.Count / 2];
    }
}
