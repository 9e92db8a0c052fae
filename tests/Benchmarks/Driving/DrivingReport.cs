using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.Driving;

static class DrivingReport
{
    public static void Run()
    {
        foreach (string id in (string[])["saloon", "coupe", "fastsaloon", "electric"])
        {
            var drive = new TestDrive(id);
            Console.WriteLine($"{id}: rest y {drive.Last.Position.Y:F3} v {drive.Last.Speed:F3} down {drive.Last.WheelsDown} pitch {drive.Last.Pitch:F2}");
            drive.Run(0.6f, () => new(Gas: 1, Brake: 1));
            float start = drive.Time;
            drive.Run(30, () => new(Gas: 1), () => drive.Last.Speed > 27.777f);
            Console.WriteLine($"  0-100 {drive.Time - start:F2} gear {drive.Last.Gear} rpm {drive.Last.Rpm:F0} speed {drive.Last.Speed * 3.6f:F0}");
        }
    }
}
