using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Drivetrain;

namespace Kestrava.Tests.Driving;

/// <summary>The manoeuvres that every car is tested with. Speeds are km/h here, as on the dial.</summary>
public static class Manoeuvres
{
    const float Kph = 3.6f; // of one m/s

    // ---- getting to a speed

    /// <summary>Gas that holds a speed, without touching the brake.</summary>
    public static float Hold(TestDrive drive, float kph) => Maths.Clamp01(0.12f + (kph / Kph - drive.Last.Speed) * 0.5f);

    /// <summary>Sets the car rolling in a fitting gear and lets it settle.</summary>
    public static void Reach(TestDrive drive, float kph)
    {
        float speed = kph / Kph;
        drive.Body.Velocity = drive.Body.Forward * speed;
        foreach (var axle in drive.Car.axles)
            axle.leftWheel.AngularVelocity = axle.rightWheel.AngularVelocity = speed / axle.leftWheel.Radius;
        if (drive.Car.engineCalculator is ICETorqueCalculator engine)
        {
            var values = drive.Car.carValuesManager;
            int gear = values.CustomGearRatios!.Length;
            while (gear > 1 && speed / values.WheelRadius * 9.55f * values.CustomGearRatios[gear - 1] * values.FinalDriveRatio < 0.5f * engine.maxRPM) gear--;
            drive.Car.transmission.ShiftToGear(gear);
        }
        drive.Run(0.7f, () => new(Gas: Hold(drive, kph)));
    }

    // ---- straight on

    public readonly record struct Sprint(float ZeroToHundred, float TopSpeed, float BrakingDistance); // s, km/h, m

    public static Sprint Accelerate(TestDrive drive)
    {
        drive.Run(0.6f, () => new(Gas: 1, Brake: 1)); // a held launch
        float start = drive.Time;
        drive.Run(30, () => new(Gas: 1), () => drive.Last.Speed * Kph >= 100);
        float hundred = drive.Time - start;
        drive.Run(120, () => new(Gas: 1));
        float top = drive.Last.Speed * Kph;
        return new(hundred, top, Brake(drive));
    }

    public static void Sprint20(TestDrive drive) => drive.Run(20, () => new(Gas: 1));

    /// <summary>Metres from 100 km/h.</summary>
    public static float Brake(TestDrive drive)
    {
        if (drive.Last.Speed * Kph < 100) Reach(drive, 104);
        drive.Run(20, () => new(Brake: 1), () => drive.Last.Speed * Kph <= 100);
        var from = drive.Last.Position;
        drive.Run(10, () => new(Brake: 1), () => drive.Last.Speed < 0.3f);
        return Vector3.Distance(from, drive.Last.Position);
    }

    // ---- grip and answer

    public readonly record struct Cornering(float LateralG, float Slip, float Roll);

    /// <summary>Ever more steering at a held speed; the best second counts.</summary>
    public static Cornering SkidPad(TestDrive drive, float kph)
    {
        Reach(drive, kph);
        int from = drive.Log.Count;
        drive.Run(12, () => new(Gas: Hold(drive, kph), Steer: (drive.Log.Count - from) * TestDrive.Step / 10));
        var best = new Cornering();
        for (int i = from; i + 60 < drive.Log.Count; i += 6)
        {
            var second = drive.Log.GetRange(i, 60);
            float g = second.Average(sample => sample.Speed * MathF.Abs(sample.YawRate)) * Maths.Radians / 9.81f;
            if (g > best.LateralG) best = new(g, second.Average(sample => MathF.Abs(sample.Slip)), second.Average(sample => MathF.Abs(sample.Roll)));
        }
        return best;
    }

    public readonly record struct Answer(float Rise, float Overshoot); // s to 90 % of the yaw rate, share beyond it

    /// <summary>A sudden turn of the wheel at a held speed.</summary>
    public static Answer StepSteer(TestDrive drive, float kph, float steer)
    {
        Reach(drive, kph);
        int from = drive.Log.Count;
        drive.Run(2.5f, () => new(Gas: Hold(drive, kph), Steer: steer));
        float[] yaw = [.. drive.Log.Skip(from).Select(sample => sample.YawRate)];
        float steady = yaw[^40..].Average();
        return new(Array.FindIndex(yaw, rate => rate > 0.9f * steady) * TestDrive.Step, yaw.Max() / steady - 1);
    }

    /// <summary>Degrees by which a tap on a steering key turns the car.</summary>
    public static float Tap(TestDrive drive, float kph)
    {
        Reach(drive, kph);
        float before = drive.Last.Heading;
        drive.Run(0.1f, () => new(Gas: Hold(drive, kph), Steer: 1));
        drive.Run(1.5f, () => new(Gas: Hold(drive, kph)));
        return drive.Last.Heading - before;
    }

    /// <summary>The highest speed through cones 18 m apart, within 0.9 m of the line.</summary>
    public static float Slalom(Func<TestDrive> newDrive)
    {
        float best = 0;
        for (float kph = 50; kph <= 140 && Passes(newDrive(), kph); kph += 5) best = kph;
        return best;

        static bool Passes(TestDrive drive, float kph)
        {
            Reach(drive, kph);
            float start = drive.Last.Position.Z + 20, worst = 0;
            float Line(float z) => z < start ? 0 : 1.8f * MathF.Sin((z - start) * MathF.PI / 18) * Maths.Clamp01((z - start) / 18);
            drive.Run(20, () =>
            {
                var now = drive.Last;
                float ahead = 3 + now.Speed * 0.22f;
                float aim = MathF.Atan2(Line(now.Position.Z + ahead) - now.Position.X, ahead) * Maths.Degrees - now.Heading;
                return new(Gas: Hold(drive, kph), Steer: aim * 0.11f);
            }, () =>
            {
                var now = drive.Last.Position;
                if (now.Z > start + 36) worst = MathF.Max(worst, MathF.Abs(now.X - Line(now.Z)));
                return now.Z > start + 200;
            });
            return worst < 0.9f && drive.Last.Position.Z > start + 190;
        }
    }

    // ---- at the limit

    public readonly record struct Tail(float Slip, float SlipAfter, float Kph); // largest body slip, and what is left a second after the driver catches it

    /// <summary>Does something in a bend taken at a held speed, then catches the car.</summary>
    public static Tail InBend(TestDrive drive, float kph, float steer, float seconds, Pedals act)
    {
        Reach(drive, kph);
        drive.Run(1.5f, () => new(Gas: Hold(drive, kph), Steer: steer));
        int from = drive.Log.Count;
        drive.Run(seconds, () => act with { Steer = steer });
        float slip = drive.Log.Skip(from).Where(sample => sample.Speed > 3).Select(sample => MathF.Abs(sample.Slip)).DefaultIfEmpty().Max();
        drive.Run(1, () => new(Gas: 0.2f, Steer: drive.Last.Slip / 20));
        return new(slip, drive.Last.Speed > 3 ? MathF.Abs(drive.Last.Slip) : 0, drive.Last.Speed * Kph);
    }

    public static Tail LiftOff(TestDrive drive) => InBend(drive, 90, 0.6f, 2, new());
    public static Tail BrakeInBend(TestDrive drive) => InBend(drive, 90, 0.4f, 1.5f, new(Brake: 1));
    public static Tail PowerInBend(TestDrive drive) => InBend(drive, 50, 0.8f, 2, new(Gas: 1));

    public readonly record struct Turn(float Degrees, float Settled); // s until the car tracks again, −1 when it does not

    public static Turn HandbrakeTurn(TestDrive drive)
    {
        Reach(drive, 60);
        float turned = 0;
        int from = drive.Log.Count;
        drive.Run(0.8f, () => new(Steer: 1, Handbrake: drive.Log.Count - from > 6), () => Count());
        float end = drive.Time;
        drive.Run(4, () => new(Gas: 0.5f, Steer: drive.Last.Slip / 25), () => Count() || MathF.Abs(drive.Last.Slip) < 4 && MathF.Abs(drive.Last.YawRate) < 12);
        return new(turned, drive.Time - end < 3.9f ? drive.Time - end : -1);

        bool Count()
        {
            turned += drive.Last.YawRate * TestDrive.Step;
            return false;
        }
    }

    public readonly record struct Slide(float Share, float MeanSlip, float Kph); // of ten seconds

    /// <summary>Drift mode: full steering and gas start a slide, a plain driver holds it for ten seconds.</summary>
    public static Slide PowerSlide(TestDrive drive, float wanted = 35)
    {
        Reach(drive, 70);
        drive.Car.driftController.SetDriftMode(true);
        drive.Run(0.6f, () => new(Gas: 1, Steer: 1));
        int from = drive.Log.Count;
        drive.Run(10, () =>
        {
            float slip = MathF.Abs(drive.Last.Slip), side = drive.Last.Slip < 0 ? -1 : 1;
            return new(Gas: Math.Clamp(1 - (slip - wanted - 10) / 25, 0.3f, 1), Steer: side * (slip - wanted) / 25);
        });
        var held = drive.Log.GetRange(from, drive.Log.Count - from);
        return new(held.Count(sample => MathF.Abs(sample.Slip) is > 12 and < 75) / (float)held.Count,
            held.Average(sample => MathF.Abs(sample.Slip)), held.Average(sample => sample.Speed) * Kph);
    }

    /// <summary>Radius of a donut in metres, in drift mode from rest.</summary>
    public static float Donut(TestDrive drive)
    {
        drive.Car.driftController.SetDriftMode(true);
        drive.Run(5, () => new(Gas: 1, Steer: 1));
        int from = drive.Log.Count;
        drive.Run(6, () => new(Gas: 1, Steer: 1));
        var places = drive.Log.Skip(from).Select(sample => sample.Position).ToArray();
        return (places.Max(at => at.X) - places.Min(at => at.X) + places.Max(at => at.Z) - places.Min(at => at.Z)) / 4;
    }

    public readonly record struct Swing(float Kph, float YawRate, float Left); // largest yaw rate, and the share of it a second later

    /// <summary>Flat out, with small turns to both sides.</summary>
    public static Swing AtTopSpeed(TestDrive drive)
    {
        Reach(drive, 250);
        drive.Run(1, () => new(Gas: 1));
        int from = drive.Log.Count;
        drive.Run(2, () => new(Gas: 1, Steer: 0.15f * MathF.Sin((drive.Log.Count - from) * TestDrive.Step * MathF.PI)));
        int straight = drive.Log.Count;
        drive.Run(2.5f, () => new(Gas: 1));
        float peak = drive.Log.Skip(from).Take(straight - from).Max(sample => MathF.Abs(sample.YawRate));
        return new(drive.Last.Speed * Kph, peak, drive.Log.Skip(straight + 60).Max(sample => MathF.Abs(sample.YawRate)) / peak);
    }

    // ---- what the garage shows

    public static CarCalculationUtility.CarCalculatedStats Promise(TestDrive drive) =>
        CarCalculationUtility.CalculateAllStats(drive.Car.carValuesManager.carScriptableData!.ToCarValuesData(), returnTorqueCurve: false);
}
