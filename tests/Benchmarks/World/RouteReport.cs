/*
 * Reads the baked road network, lets 200 simulated drives follow their routes and prints how many
 * arrived. The same drives then feed three reports: MeasureSearch times the route search for each,
 * MeasureFollowing replays the longest to time the follower and count its allocations, and
 * DrawWorst plots the poorest ten. The fixed seed is passed to the drives so that runs can be
 * compared.
 */
using System.Diagnostics;
using System.Numerics;
using Kestrava.Benchmarks.Driving;
using Kestrava.Engine.Content;
using Kestrava.Game.Navigation;
using Kestrava.Game.Navigation.Following;
using Kestrava.Tests.Navigation;

namespace Kestrava.Benchmarks.World;

/// <summary>Two hundred drives across the island along the line on the road. The ten that strayed most are drawn into <c>artifacts/navigation</c>.</summary>
static class RouteReport
{
    const int PlotsInRow = 5;

    public static void Run()
    {
        using var file = PackedFile.Open(Path.Combine(Storage.BakedFolder, "island", "network"));
        var network = NavNetwork.Read(file);
        var drives = RouteDrives.Run(network, count: 200, seed: 1);
        // Only drives that arrived can count as faultless. Lengths are in metres, hence the
        // division by 1000.
        Console.WriteLine($"  {drives.Count(drive => drive.HasArrived)} of {drives.Length} arrived, "
            + $"{drives.Count(drive => drive.HasArrived && drive.IsClean)} without a fault, "
            + $"{drives.Sum(drive => drive.Length) / 1000:F0} km");
        MeasureSearch(network, drives);
        MeasureFollowing(network, drives.MaxBy(drive => drive.Length)!);
        DrawWorst(network, drives);
    }

    static void MeasureSearch(NavNetwork network, RouteDriver[] drives)
    {
        var follower = new RouteFollower(network, 8);
        var times = new List<double>();
        for (int round = 0; round < 3; round++) // the first rounds warm up
        {
            // Emptied in each round, so only the third is reported.
            times.Clear();
            foreach (var drive in drives)
            {
                // The pose comes first because the search starts from it. Only SetDestination is
                // inside the timed stretch, and a plan needs two points to give a heading.
                follower.SetPose(drive.Planned[0], Vector3.Normalize(drive.Planned[1] - drive.Planned[0]));
                long start = Stopwatch.GetTimestamp();
                follower.SetDestination(To(drive.Planned[^1]));
                times.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
            }
        }
        times.Sort();
        Measure.Tell("route search across the island, median", times[times.Count / 2], "ms", 5);
        Measure.Tell("slowest of 200 route searches", times[^1], "ms", 5);
    }

    /// <summary>The longest drive again, with nothing but the follower at work.</summary>
    static void MeasureFollowing(NavNetwork network, RouteDriver drive)
    {
        const float step = 1 / 60f;
        var follower = new RouteFollower(network, 8) { autoRepath = true };
        var path = drive.Planned;
        double time = 0, garbage = 0;
        int frames = 0;
        // Both results are overwritten in each round, so the first warms up and the second is
        // reported.
        for (int round = 0; round < 2; round++)
        {
            follower.SetPose(path[0], Vector3.Normalize(path[1] - path[0]));
            follower.SetDestination(To(path[^1]));
            long start = Stopwatch.GetTimestamp(), before = GC.GetAllocatedBytesForCurrentThread();
            frames = 0;
            for (int i = 1; i < path.Count; i++)
                for (float part = 0; part < 1; part += 0.1f, frames++)
                {
                    // Each piece of the path is covered in ten frames, whatever its length, with a
                    // velocity to match: a piece of 5 m gives 0.5 m a frame, or 30 m/s.
                    var way = path[i] - path[i - 1];
                    follower.Update(path[i - 1] + way * part, Vector3.Normalize(way), way * 0.1f / step, step);
                }
            (time, garbage) = (Stopwatch.GetElapsedTime(start).TotalMicroseconds / frames, (GC.GetAllocatedBytesForCurrentThread() - before) / (double)frames);
        }
        Measure.Tell("following a route, per frame", time, "µs", 20);
        Measure.Tell("allocated per frame", garbage, "bytes", 0);
    }

    /// <summary>
    /// The query takes the height last, so Y and Z change places.
    /// </summary>
    static RoutePointQuery To(Vector3 place) => new(place.X, place.Z, place.Y);

    static void DrawWorst(NavNetwork network, RouteDriver[] drives)
    {
        string folder = Path.Combine(Plot.Repository, "artifacts", "navigation");
        Directory.CreateDirectory(folder);
        Vector3[][] roads = [.. Enumerable.Range(0, network.edges.Length).Select(edge => Sample(network, edge))];
        // False sorts before true, so drives that got lost or had a fault come first, and among
        // equals the one furthest astray. Astray measures to the nearest point of the plan, not to
        // the line between points. Ten drives in rows of five give the files worst-1-to-5 and
        // worst-6-to-10.
        var rows = drives.Select(drive => (Drive: drive, Astray: Astray(drive))).OrderBy(drive => drive.Drive.HasArrived && drive.Drive.IsClean)
            .ThenByDescending(drive => drive.Astray).Take(2 * PlotsInRow).Chunk(PlotsInRow).Index();
        foreach (var (row, worst) in rows)
            Plot.Save(Path.Combine(folder, $"worst-{row * PlotsInRow + 1}-to-{(row + 1) * PlotsInRow}.png"), [.. worst.Select(one =>
                Plot.Way($"{one.Drive.Length:F0} m, {(one.Drive.HasArrived ? "arrived" : "LOST")}, {one.Astray:F0} m astray, "
                    + $"{one.Drive.Metrics.repathCount} new ways", roads, one.Drive.Planned, one.Drive.Path))]);
        Console.WriteLine($"  written to {folder}");
    }

    /// <summary>
    /// Nine points at eighths of the edge, both ends included: an edge of 80 m is sampled every 10
    /// m.
    /// </summary>
    static Vector3[] Sample(NavNetwork network, int edge) =>
        [.. Enumerable.Range(0, 9).Select(i => NavQuery.SamplePosition(network, new(edge, network.edges[edge].length * i / 8, 0, 0)))];

    /// <summary>Metres between the car and the first plan, where it was furthest from it.</summary>
    static float Astray(RouteDriver drive) => MathF.Sqrt(drive.Path.Max(at => drive.Planned.Min(way => Vector3.DistanceSquared(at, way))));
}
