/*
 * Drives a car over three simulated connections and compares what another player sees with the
 * path really driven. Watch does one drive and returns its sights; Run turns them into printed
 * measures and three plots in one picture.
 */
using Kestrava.Benchmarks.Driving;
using Kestrava.Realtime;
using Kestrava.Tests.Driving;
using SkiaSharp;

namespace Kestrava.Benchmarks.Rooms;

/// <summary>How another player's car is seen over good and bad connections; also as a picture, artifacts/pictures/remote-car.png.</summary>
static class RemoteCarBenchmark
{
    const float Seconds = 24;

    static readonly (string Name, RoadQuality Road)[] roads =
    [
        ("ideal connection", default),
        ("average connection", RoadQuality.Everyday),
        ("bad connection", new(Delay: 0.15, Jitter: 0.06, Loss: 0.1)),
    ];

    public static void Run()
    {
        // ToArray makes the drives happen once; a lazy sequence would repeat them for the loop and
        // for each plot.
        var sights = roads.Select(road => (road.Name, Seen: Watch(road.Name, road.Road))).ToArray();
        foreach (var (name, seen) in sights)
        {
            Measure.Tell($"{name}: largest deviation from path", 100 * seen.Max(sight => sight.Off), "cm", 10);
            Measure.Tell($"{name}: mean delay", 1000 * seen.Average(sight => sight.Behind), "ms", 500);
            // Uneven has a sign, so its absolute value is averaged; otherwise errors in both
            // directions would cancel out. The speed plot adds it with its sign.
            Measure.Tell($"{name}: mean error of visible speed", seen.Average(sight => MathF.Abs(sight.Uneven)), "m/s", 0.5);
        }
        string folder = Path.Combine(Plot.Repository, "artifacts/pictures");
        Directory.CreateDirectory(folder);
        Plot.Save(Path.Combine(folder, "remote-car.png"),
            Plot.Lines("deviation from the driven path, cm", sights.Select(road => (road.Name, Points(road.Seen, sight => 100 * sight.Off)))),
            Plot.Lines("delay, ms", sights.Select(road => (road.Name, Points(road.Seen, sight => 1000 * sight.Behind)))),
            Plot.Lines("visible speed, m/s", sights.Select(road => (road.Name, Points(road.Seen, sight => sight.Speed + sight.Uneven)))));
    }

    static List<RemoteDrive.Sight> Watch(string name, RoadQuality road)
    {
        using var drive = new RemoteDrive(road);
        // Bytes counted before the drive are subtracted below: 90,000 bytes in 24 seconds are 30
        // kbit/s.
        var before = drive.Bytes;
        drive.Drive(Seconds);
        Measure.Tell($"{name}: upload of the driver", (drive.Bytes.Up - before.Up) * 8 / 1000.0 / Seconds, "kbit/s", 40);
        Measure.Tell($"{name}: download per remote car", (drive.Bytes.Down - before.Down) * 8 / 1000.0 / Seconds, "kbit/s", 23);
        return drive.Compare();
    }

    static SKPoint[] Points(List<RemoteDrive.Sight> seen, Func<RemoteDrive.Sight, float> value) =>
        [.. seen.Select(sight => new SKPoint(sight.Time, value(sight)))];
}
