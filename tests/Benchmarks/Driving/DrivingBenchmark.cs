/*
 * Measures the median time of a game loop step with one car, 32 spread out and 32 crowded
 * together, less that of a world without cars. Measure lays the ground, spawns the cars, lets them
 * drive and then times them. It returns the time but leaves the garbage in a static field, so Tell
 * must run before the next Measure.
 */
using System.Diagnostics;
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Input;
using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.Driving;

/// <summary>What a physics step costs with one car, with 32 on their way, and with 32 in a heap, on rolling ground of 100,000 triangles.</summary>
static class DrivingBenchmark
{
    const float Apart = 45; // m; closer together, the circles that they drive would overlap

    static readonly string[] models = ["saloon", "coupe", "fastsaloon", "electric"];

    public static void Run()
    {
        long start = Stopwatch.GetTimestamp();
        while (Stopwatch.GetElapsedTime(start).TotalSeconds < 5) Measure(cars: 32, Apart); // warm-up, until the JIT has optimised the code
        // Only the time is corrected by this; the garbage is reported in full.
        double empty = Measure(cars: 0, Apart);
        Tell("one car", Measure(cars: 1, Apart) - empty, 10);
        Tell("32 separate cars", Measure(cars: 32, Apart) - empty, 400);
        Tell("32 colliding cars", Measure(cars: 32, spacing: 2.2f) - empty, 2000, mostGarbage: 20); // each crash is sent to the room
    }

    static void Tell(string what, double microseconds, double limit, double mostGarbage = 0)
    {
        Benchmarks.Measure.Tell($"physics step with {what}", microseconds, "us", limit);
        Benchmarks.Measure.Tell($"allocated per physics step with {what}", garbage, "bytes", mostGarbage);
    }

    static double garbage;

    static double Measure(int cars, float spacing)
    {
        TestDrive.Open(LayHills);
        var all = new List<CarManager>();
        for (int i = 0; i < cars; i++)
        {
            // Rows of eight, centred on the origin and twice as far apart as the columns: at 45 m,
            // car 0 stands at (-157.5, -135) and car 31 at (157.5, 135).
            float x = (i % 8 - 3.5f) * spacing, z = (i / 8 - 1.5f) * spacing * 2;
            var car = TestDrive.SpawnCar(models[i % models.Length], new(x, Height(x, z) + 0.1f, z));
            car.SetIgnitionState(true);
            car.vehicleManager.SetLocalScriptsState(true, false); // all cars run the scripts of a local player's car
            all.Add(car);
        }
        (InputManager.GasInput, InputManager.HorizontalInput) = (0.5f, 1);
        // These steps are not timed: the cars drop onto the ground and pick up speed, or run into
        // each other, first.
        for (int i = 0; i < 600; i++) GameLoop.Step(TestDrive.Step);

        var times = new double[600];
        // Counts this thread only. The array for the times already exists, so it is not included.
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < times.Length; i++)
        {
            long start = Stopwatch.GetTimestamp();
            GameLoop.Step(TestDrive.Step);
            times[i] = Stopwatch.GetElapsedTime(start).TotalMicroseconds;
        }
        garbage = (GC.GetAllocatedBytesForCurrentThread() - before) / (double)times.Length;
        Array.Sort(times);
        return times[times.Length / 2];
    }

    /// <summary>
    /// Both the mesh and the spawn points use this, so cars start just above the surface. Ripples
    /// of 3 cm lie on waves of up to 1.5 m.
    /// </summary>
    static float Height(float x, float z) => 1.5f * MathF.Sin(x * 0.02f) * MathF.Cos(z * 0.017f) + 0.03f * MathF.Sin(x * 0.9f + z * 0.5f);

    static void LayHills()
    {
        // 224 * 224 cells of two triangles make 100,352. At 2 m each, they reach 224 m from the
        // middle, beyond the outermost cars.
        const int Cells = 224;
        var vertices = new Vector3[(Cells + 1) * (Cells + 1)];
        var indices = new List<int>(Cells * Cells * 6);
        for (int i = 0; i < vertices.Length; i++)
        {
            float x = (i % (Cells + 1) - Cells / 2) * 2, z = (i / (Cells + 1) - Cells / 2) * 2;
            vertices[i] = new(x, Height(x, z), z);
            // The last vertex of a row or column starts no cell; without this, triangles would
            // join the end of one row to the start of the next.
            if (i % (Cells + 1) == Cells || i / (Cells + 1) == Cells) continue;
            int up = i + Cells + 1;
            // Both triangles wind the same way, so they face the same side: vertex 0 gives (0,
            // 225, 1) and (1, 225, 226).
            indices.AddRange([i, up, i + 1, i + 1, up, up + 1]);
        }
        var mesh = new CollisionMesh(vertices, System.Runtime.InteropServices.CollectionsMarshal.AsSpan(indices));
        new SceneObject("hills").Add<MeshCollider>(ground => ground.Mesh = mesh);
    }
}
