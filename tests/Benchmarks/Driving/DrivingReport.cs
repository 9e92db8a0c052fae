using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.Driving;

/// <summary>Drives one car of each kind through every manoeuvre.</summary>
static class DrivingReport
{
    static readonly string[] cars = ["saloon", "coupe", "fastsaloon", "electric"]; // front, rear and all wheels driven; a motor

    public static void Run()
    {
        Console.WriteLine($"{"",-44}{string.Concat(cars.Select(car => $"{car,-20}"))}");
        Row("0 to 100 km/h, s (promised); top speed; 100-0 m", car =>
        {
            var drive = new TestDrive(car);
            var promise = Manoeuvres.Promise(drive);
            var sprint = Manoeuvres.Accelerate(drive);
            return $"{sprint.ZeroToHundred:F1}({promise.acceleration:F1}) {sprint.TopSpeed:F0}({promise.topSpeed:F0}) {sprint.BrakingDistance:F0}";
        });
        foreach (float kph in (float[])[50, 80, 130])
            Row($"skid pad at {kph}: g, slip, roll", car => Manoeuvres.SkidPad(new(car), kph) is var c ? $"{c.LateralG:F2} {c.Slip:F1} {c.Roll:F1}" : "");
        foreach (float kph in (float[])[60, 120, 200])
            Row($"steering step at {kph}: s, overshoot", car => Manoeuvres.StepSteer(new(car), kph, 0.3f) is var a ? $"{a.Rise:F2} {a.Overshoot:P0}" : "");
        Row("slalom, km/h", car => $"{Manoeuvres.Slalom(() => new(car)):F0}");
        Row("gas off in a bend: slip, after", car => Manoeuvres.LiftOff(new(car)) is var t ? $"{t.Slip:F1} {t.SlipAfter:F1} {t.Kph:F0}" : "");
        Row("brake in a bend", car => Manoeuvres.BrakeInBend(new(car)) is var t ? $"{t.Slip:F1} {t.SlipAfter:F1} {t.Kph:F0}" : "");
        Row("full gas in a bend", car => Manoeuvres.PowerInBend(new(car)) is var t ? $"{t.Slip:F1} {t.SlipAfter:F1} {t.Kph:F0}" : "");
        Row("handbrake: turned, s to settle", car => Manoeuvres.HandbrakeTurn(new(car)) is var t ? $"{t.Degrees:F0} {t.Settled:F1}" : "");
        Row("power slide: share, slip, km/h", car => Manoeuvres.PowerSlide(new(car)) is var s ? $"{s.Share:P0} {s.MeanSlip:F0} {s.Kph:F0}" : "");
        Row("donut radius, m", car => $"{Manoeuvres.Donut(new(car)):F1}");
        Row("flat out: km/h, yaw, left", car => Manoeuvres.AtTopSpeed(new(car)) is var s ? $"{s.Kph:F0} {s.YawRate:F1} {s.Left:P0}" : "");
    }

    static void Row(string name, Func<string, string> measure) => Console.WriteLine($"{name,-44}{string.Concat(cars.Select(car => $"{measure(car),-20}"))}");
}
