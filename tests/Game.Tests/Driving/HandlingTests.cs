using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

/// <summary>How the cars drive, in bands: one with driven front wheels, one with rear, one with all, and an electric one.</summary>
public class HandlingTests
{
    public static TheoryData<string> Cars => ["saloon", "coupe", "fastsaloon", "electric"];

    [Theory, MemberData(nameof(Cars))]
    public void It_keeps_what_the_garage_promises_and_stops(string car)
    {
        var drive = new TestDrive(car);
        var promise = Manoeuvres.Promise(drive);
        var sprint = Manoeuvres.Accelerate(drive);
        Assert.InRange(sprint.ZeroToHundred / promise.acceleration, 0.9f, 1.1f);
        Assert.InRange(sprint.TopSpeed / promise.topSpeed, 0.9f, 1.1f);
        Assert.InRange(sprint.BrakingDistance, 25, 52);
    }

    [Theory, MemberData(nameof(Cars))]
    public void It_holds_the_road_and_answers_without_swinging(string car)
    {
        var pad = Manoeuvres.SkidPad(new(car), 80);
        Assert.InRange(pad.LateralG, 1.25f, 1.9f);
        Assert.InRange(pad.Roll, 1, 5);
        Assert.InRange(Manoeuvres.StepSteer(new(car), 120, 0.3f).Overshoot, 0, 0.18f);
        Assert.InRange(Manoeuvres.StepSteer(new(car), 200, 0.3f).Overshoot, 0, 0.18f);
        Assert.InRange(Manoeuvres.AtTopSpeed(new(car)).Left, 0, 0.1f);
    }

    [Theory, MemberData(nameof(Cars))]
    public void Its_tail_moves_at_the_limit_and_can_be_caught(string car)
    {
        foreach (var tail in (Manoeuvres.Tail[])[Manoeuvres.LiftOff(new(car)), Manoeuvres.BrakeInBend(new(car))])
        {
            Assert.InRange(tail.Slip, 4, 18);
            Assert.InRange(tail.SlipAfter, 0, 3);
        }
        var turn = Manoeuvres.HandbrakeTurn(new(car));
        Assert.InRange(turn.Degrees, 80, 230);
        Assert.InRange(turn.Settled, 0, 2);
    }

    [Theory, MemberData(nameof(Cars))]
    public void In_drift_mode_a_plain_driver_holds_a_slide(string car)
    {
        var slide = Manoeuvres.PowerSlide(new(car));
        Assert.InRange(slide.Share, 0.75f, 1);
        Assert.InRange(slide.MeanSlip, 20, 45);
    }
}
