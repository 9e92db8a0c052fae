/*
 * Crashes cars at random speeds and headings, and counts those that pedals and steering can't
 * free. Run reads the road network and calls Crash for each quarter, which lays the ground once
 * and reuses one car for all its crashes. GetsAway then decides whether the car is stuck.
 * Positions are relative to the middle of the quarter until they are printed.
 */
using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Navigation;
using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.Driving;

/// <summary>
/// Drives off the streets of the baked island into whatever stands there, and tries to get away again by gas and reverse alone.
/// Reports how many cars get stuck, and where.
/// </summary>
static class CrashReport
{
    const int Crashes = 200; // in each quarter
    const float Quarter = 130, Surroundings = 110, Away = 1; // m
    static readonly string[] cars = ["hatch", "saloon", "supercar"];
    static readonly (string Name, Vector2 Middle)[] quarters =
    [
        ("old town", new(4372, 3250)), ("boulevard", new(4651, 2637)), ("west", new(4280, 2995)), ("slope", new(5039, 2739)), ("hill", new(4091, 4537)),
    ];

    public static void Run()
    {
        var network = PackedFile.Read(Path.Combine(Storage.BakedFolder, "island", "network"), NavNetwork.Read);
        int held = 0;
        // The seed is the quarter's number, so each run draws the same starts, speeds and
        // headings.
        for (int i = 0; i < quarters.Length; i++) held += Crash(network, quarters[i].Name, quarters[i].Middle, cars[i % cars.Length], new(i + 1));
        Measure.Tell("cars stuck after a crash", held, $"of {quarters.Length * Crashes}", 0);
    }

    static int Crash(NavNetwork network, string name, Vector2 middle, string car, Random dice)
    {
        var origin = new Vector3(middle.X, 0, middle.Y);
        var starts = network.samples.Select(sample => sample.worldPosition - origin)
            .Where(static place => MathF.Abs(place.X) < Quarter && MathF.Abs(place.Z) < Quarter).ToArray();
        // The ground reaches 130 + 110 = 240 m from the middle, so that cars starting at the edge
        // still have some ahead of them. At least one road sample must lie in the quarter, or
        // starts[0] throws.
        var drive = new TestDrive(car, layGround: () => BakedGround.Lay(origin, [origin], Quarter + Surroundings), start: starts[0]);
        int held = 0;
        for (int i = 0; i < Crashes; i++)
        {
            float speed = 30 + dice.NextSingle() * 110, yaw = dice.NextSingle() * 360;
            drive.Body.Teleport(starts[dice.Next(starts.Length)] + new Vector3(0, 0.3f, 0), Maths.Euler(0, yaw, 0));
            // The body still spins from the previous crash, which would spoil the new start.
            drive.Body.AngularVelocity = default;
            // Forward is read after the teleport, so the speed, converted from km/h to m/s,
            // follows the new heading.
            drive.Body.Velocity = drive.Body.Forward * speed / 3.6f;
            drive.Run(4, static () => new(Gas: 1));
            // Cars tilted by more than 60 degrees (the cosine is below 0.5) or fallen below -1 m
            // are left out of the count.
            if (drive.Body.Up.Y < 0.5f || drive.Body.Position.Y < -1 || GetsAway(drive)) continue;
            held++;
            var place = drive.Body.Position + origin;
            Console.WriteLine(FormattableString.Invariant($"  {name}, crash {i}: a {car} at {speed:0} km/h is stuck ")
                + FormattableString.Invariant($"at {place.X:0.0} {place.Y:0.0} {place.Z:0.0}, up {drive.Body.Up.Y:0.00}"));
        }
        return held;
    }

    static bool GetsAway(TestDrive drive)
    {
        // Distance counts from where the crash ended, not from the start of each attempt, so what
        // one attempt gains helps the next.
        var end = drive.Body.Position;
        bool IsAway() => Vector3.Distance(drive.Body.Position, end) > Away;
        foreach (var attempt in (Pedals[])
        [
            new(Brake: 1), new(Gas: 1), new(Brake: 1, Steer: 1),
            new(Gas: 1, Steer: 1), new(Brake: 1, Steer: -1), new(Gas: 1, Steer: -1),
        ])
        {
            drive.Run(2.5f, () => attempt, IsAway);
            if (IsAway()) return true;
        }
        return false;
    }
}
