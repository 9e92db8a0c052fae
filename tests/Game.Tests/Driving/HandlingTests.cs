/*
 * Puts cars through standard manoeuvres and checks that the measured figures stay within bands.
 * Manoeuvres does the driving and measuring for acceleration, braking, bends, slides and drifts,
 * while a few tests steer or launch the car themselves and compare headings or speeds. Where a
 * test compares two situations it uses a fresh TestDrive for each, so that tyre slip or speed from
 * one cannot affect the other. Changes to weight, tyres or drive train are made before the part
 * that is measured.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

/// <summary>How the cars drive, in bands: one with driven front wheels, one with rear, one with all, and an electric one.</summary>
public class HandlingTests
{
    public static TheoryData<string> Cars => ["saloon", "coupe", "fastsaloon", "electric"];

    [Theory, MemberData(nameof(Cars))]
    public void A_car_matches_its_garage_figures_and_brakes_in_a_normal_distance(string car)
    {
        var drive = new TestDrive(car);
        var promise = Manoeuvres.Promise(drive);
        var sprint = Manoeuvres.Accelerate(drive);
        // The measured value is divided by the promised one, so one band of 10 percent fits slow
        // and fast cars alike.
        Assert.InRange(sprint.ZeroToHundred / promise.acceleration, 0.9f, 1.1f);
        Assert.InRange(sprint.TopSpeed / promise.topSpeed, 0.9f, 1.1f);
        Assert.InRange(sprint.BrakingDistance, 25, 52);
    }

    [Theory, MemberData(nameof(Cars))]
    public void A_car_grips_in_bends_and_responds_without_swaying(string car)
    {
        var pad = Manoeuvres.SkidPad(new(car), 80);
        Assert.InRange(pad.LateralG, 1.25f, 1.9f);
        Assert.InRange(pad.Roll, 1, 5);
        Assert.InRange(Manoeuvres.StepSteer(new(car), 120, 0.3f).Overshoot, 0, 0.18f);
        Assert.InRange(Manoeuvres.StepSteer(new(car), 200, 0.3f).Overshoot, 0, 0.18f);
        Assert.InRange(Manoeuvres.AtTopSpeed(new(car)).Left, 0, 0.1f);
        Assert.InRange(Manoeuvres.Tap(new(car), 160), 1, 3.3f); // more would carry it out of its lane within a second
    }

    [Theory, InlineData("hatch", 0.85f), InlineData("estate", 0.85f), InlineData("fastsaloon", 0.85f), InlineData("arc", 0.5f)]
    public void A_car_still_steers_at_full_throttle(string car, float least)
    {
        // Compares the turn at full gas with that at light gas. If the car turns 20 degrees at 0.3
        // gas, a least value of 0.85 asks for 17 at full gas.
        Assert.InRange(Turn(1) / Turn(0.3f), least, 1.1f);

        // Degrees of heading gained in one second of equal steering, from the same starting speed.
        float Turn(float gas)
        {
            var drive = new TestDrive(car);
            Manoeuvres.Reach(drive, 100);
            float before = drive.Last.Heading;
            drive.Run(1, () => new(Gas: gas, Steer: 0.4f));
            return drive.Last.Heading - before;
        }
    }

    [Fact]
    public void A_car_that_got_lighter_does_not_turn_in_more_slowly()
    {
        // A ratio below 1 would mean that the car with 80 percent of the weight turned in less
        // within the same 0.3 s.
        Assert.InRange(TurnIn(0.8f) / TurnIn(1), 0.98f, 1.1f);

        static float TurnIn(float weight)
        {
            var drive = new TestDrive("coupe");
            drive.Car.carValuesManager.Weight *= weight;
            Manoeuvres.Reach(drive, 60);
            float before = drive.Last.Heading;
            drive.Run(0.3f, () => new(Steer: 1));
            return drive.Last.Heading - before;
        }
    }

    [Fact]
    public void A_jumping_car_levels_out_and_turns_its_nose_into_its_flight()
    {
        var drive = new TestDrive("coupe");
        // Kept for the last assertion: whatever helps the car in the air must leave its inertia as
        // it was.
        var inertia = drive.Body.Inertia;
        // From 20 m up and rising at 5 m/s, the fall takes about 2.6 s. The reading at 2 s is
        // therefore taken in flight, and the five seconds after it include the landing.
        drive.Body.Position += new Vector3(0, 20, 0);
        drive.Body.Rotation = Maths.Euler(0, 30, 20);
        drive.Body.Velocity = new(0, 5, 25);
        drive.Run(2);
        var flight = drive.Last;
        drive.Run(5);
        Assert.InRange(MathF.Abs(flight.Roll), 0, 10);
        Assert.InRange(MathF.Abs(flight.Heading), 0, 15);
        Assert.Equal(inertia, drive.Body.Inertia);
    }

    [Theory, InlineData("pickup"), InlineData("suv")]
    public void A_heavy_car_brakes_in_a_normal_distance(string car) => Assert.InRange(Manoeuvres.Brake(new(car)), 35, 55);

    [Fact]
    public void Small_tyres_do_not_change_the_braking_distance()
    {
        float stock = Manoeuvres.Brake(new("hatch"));
        var drive = new TestDrive("hatch");
        var values = drive.Car.carValuesManager;
        // Both axles get the same small tyre, about 22 cm in radius by the usual reading of 175/25
        // R14. WheelRadius is stored separately and has to be updated with it.
        values.FrontWheel = values.RearWheel = values.RearWheel with { tireWidth = 175, tireAspectRatio = 25, tireDiameter = 14 };
        values.WheelRadius = values.RearWheel.MeasureRadius();
        // Lets the car settle on its new wheels before braking is measured.
        drive.Run(1);
        Assert.InRange(Manoeuvres.Brake(drive), 0.93f * stock, 1.07f * stock);
    }

    [Theory, MemberData(nameof(Cars))]
    public void A_tail_that_slides_at_the_limit_can_be_caught(string car)
    {
        foreach (var tail in (Manoeuvres.Tail[])[Manoeuvres.LiftOff(new(car)), Manoeuvres.BrakeInBend(new(car))])
        {
            // The lower bound makes sure that the tail really slides, the upper one that it does
            // not spin. Afterwards the slip must be almost gone.
            Assert.InRange(tail.Slip, 4, 18);
            Assert.InRange(tail.SlipAfter, 0, 3);
        }
        var turn = Manoeuvres.HandbrakeTurn(new(car));
        Assert.InRange(turn.Degrees, 80, 230);
        Assert.InRange(turn.Settled, 0, 2);
    }

    [Fact]
    public void Low_edges_in_the_road_do_not_slow_a_car_down()
    {
        var drive = new TestDrive("trackcoupe", layGround: () =>
        {
            AddSlab(new(4000, 10, 4000), new(0, -5, 0), 0);
            // Tilted by 25 degrees, a slab's highest edge is 0.08 × cos 25° + 0.2 × sin 25° =
            // 0.157 above its centre. With the centre at -0.097, 6 cm stick out of the road. The
            // row is 772 m long, so the run ends at 750 m with slabs still ahead.
            for (int i = 0; i < 250; i++) AddSlab(new(6, 0.16f, 0.4f), new(3.1f, -0.097f, i * 3.1f), 25); // steep faces of 6 cm under its right wheels
        });
        Manoeuvres.Reach(drive, 100);
        float before = drive.Last.Speed, worst = 0;
        drive.Run(30, () => new(Gas: Manoeuvres.Hold(drive, 100)), () =>
        {
            // Compares with the step before, so a single jolt shows up even if the average speed
            // is held.
            worst = MathF.Max(worst, before - drive.Last.Speed);
            before = drive.Last.Speed;
            return drive.Last.Position.Z > 750;
        });
        Assert.InRange(worst, 0, 1); // m/s within a step

        static void AddSlab(Vector3 size, Vector3 place, float turn)
        {
            var slab = new SceneObject("slab");
            slab.Transform.SetPose(place, Maths.Euler(turn, 0, 0));
            slab.Add<BoxCollider>(box => box.Size = size);
        }
    }

    [Theory, MemberData(nameof(Cars)), InlineData("estate"), InlineData("bigmuscle", 2), InlineData("coupe", 2), InlineData("fastsaloon", 1)]
    public void An_average_driver_can_hold_a_slide_in_drift_mode(string car, int? otherDriveTrain = null)
    {
        var drive = new TestDrive(car);
        // Cars from the shared list come without a second value and keep their own drive train.
        if (otherDriveTrain is { } fitted) drive.Car.carValuesManager.DriveTrain = fitted;
        var slide = Manoeuvres.PowerSlide(drive);
        Assert.InRange(slide.Share, 0.75f, 1);
        Assert.InRange(slide.MeanSlip, 20, 45);
    }

    /// <summary>Otherwise a car would circle for ever with a weight on the gas key, and earn money.</summary>
    [Theory, InlineData("hatch"), InlineData("estate"), InlineData("muscle"), InlineData("fastsaloon")]
    public void A_drift_ends_without_steering_even_if_the_gas_is_held(string car)
    {
        var drive = new TestDrive(car);
        Manoeuvres.PowerSlide(drive);
        // Gas but no steering: the slide has to die out by itself within eight seconds.
        drive.Run(8, () => new(Gas: 0.6f));
        Assert.InRange(MathF.Abs(drive.Last.Slip), 0, 8);
        // Low slip alone would also fit a car that has come to a halt, so it must still be moving.
        Assert.True(drive.Last.Speed > 8, "it has spun round");
    }
}
