/*
 * Loads the island, then moves a camera along the longest tour and reports frame times, origin
 * shifts and memory. Tour serves as the walker that the world resolves as its local target, while
 * Run copies its position to the camera before each frame. Step runs one frame and sleeps away the
 * rest of its sixtieth of a second, returning only the time worked.
 */
using System.Diagnostics;
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Scenes.Workbench;
using Kestrava.Game.World;
using Kestrava.Game.World.Viewing;

namespace Kestrava.Benchmarks.World;

/// <summary>Flies along the longest course at 60 m/s, in real time and without a picture: chunks come and go, the origin moves.</summary>
static class FlightBenchmark
{
    const float Speed = 60, Seconds = 30, Frame = 1f / 60;

    public static void Run()
    {
        GameLoop.Begin();
        BakedWorld.RegisterContent();
        SceneLoader.Register(IslandScene.Name, IslandScene.Build, BakedWorld.Load);
        long start = Stopwatch.GetTimestamp();
        var load = SceneLoader.Load(IslandScene.Name);
        while (!load.IsDone) GameLoop.Step(Frame);
        Measure.Tell("loading the island", Stopwatch.GetElapsedTime(start).TotalMilliseconds, "ms", 1500);

        var camera = SceneLoader.FindFirst<FlightCamera>()!;
        camera.IsEnabled = false; // the benchmark moves the camera itself
        var tour = new Tour(BakedWorld.Placements.Tours.MaxBy(static tour => tour.Length)!.Line);
        // Set before the wait below, which steps until the chunk under the tour's first point is
        // loaded, so that the flight starts over loaded ground.
        WorldTrackedTargetResolver.LocalWalker = tour;
        while (!SceneLoader.FindFirst<WorldChunkStreamingManager>()!.IsChunkLoadedWorld(tour.World)) Step();

        var times = new List<double>();
        int shifts = 0;
        // Attached after loading, so only shifts from here on are counted.
        WorldOriginManager.AfterWorldShifted += _ => shifts++;
        // 60 m/s for 30 seconds is 1800 m, flown at 1 m a frame in about 1800 frames.
        for (float flown = 0; flown < Speed * Seconds; flown += Speed * Frame)
        {
            tour.Travel(Speed * Frame);
            camera.Transform.Position = tour.Position;
            times.Add(Step());
        }
        times.Sort();
        Measure.Tell("median frame", times[times.Count / 2] * 1000, "µs", 1500);
        // Of 1800 sorted times this takes index 1782. Step returns milliseconds, hence the factor
        // 1000.
        Measure.Tell("99th percentile of frames", times[times.Count * 99 / 100] * 1000, "µs", 4000);
        Measure.Tell("slowest frame", times[^1] * 1000, "µs", 8000);
        Measure.Tell("shifts of the floating origin", shifts, "", 1000);
        Measure.Tell("memory of the process", Process.GetCurrentProcess().WorkingSet64 / 1e6, "MB", 600);
    }

    /// <summary>In real time, because files are read meanwhile.</summary>
    static double Step()
    {
        long start = Stopwatch.GetTimestamp();
        GameLoop.Step(Frame);
        var time = Stopwatch.GetElapsedTime(start);
        if (time.TotalSeconds < Frame) Thread.Sleep(TimeSpan.FromSeconds(Frame) - time);
        return time.TotalMilliseconds;
    }

    sealed class Tour(Vector3[] line) : IWorldWalker
    {
        int at;

        public Vector3 World { get; private set; } = line[0];
        public Vector3 Velocity { get; private set; }
        public Vector3 Position => WorldOriginManager.LocalFromWorld(World);

        /// <summary>
        /// Points closer than one step are passed over, so the walker does not turn back to one it
        /// has reached. Past the last point but one, it aims at the last.
        /// </summary>
        public void Travel(float metres)
        {
            while (at + 1 < line.Length && Vector3.Distance(World, line[at + 1]) < metres) at++;
            var way = Vector3.Normalize(line[Math.Min(at + 1, line.Length - 1)] - World);
            (World, Velocity) = (World + way * metres, way * Speed);
        }
    }
}
