/*
 * Checks how torque is shared between wheels, how the front wheels steer and when the gearbox
 * shifts. The first two tests call the calculations directly with made-up wheels and angles. The
 * others drive a whole TestDrive car and read the gear, engine speed or wheel torque from its last
 * step or its log. Settings such as the drive train or transmission mode are changed between runs,
 * and a further run lets the car respond before anything is asserted.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Steering;
using Kestrava.Game.Driving.Wheels;

namespace Kestrava.Game.Tests.Driving;

public class DrivetrainTests
{
    /// <summary>
    /// Wheels store radians per second, so the rpm is multiplied by π / 30: 1000 rpm becomes about
    /// 104.7.
    /// </summary>
    static Wheel Turning(float rpm, float slip = 0)
    {
        var wheel = new Wheel { AngularVelocity = rpm * MathF.PI / 30 };
        wheel.Forward.Slip = slip;
        return wheel;
    }

    /// <summary>
    /// In each row the two shares add up to the input torque, apart from the tiny torque that
    /// rounds to nothing. Part 1 moves 25 from the faster left wheel to the slower right one, and
    /// the signs flip with negative torque. Part 6 gives more to the left wheel when steering is
    /// positive, which is the outer wheel in a right turn.
    /// </summary>
    [Theory] // part, torque, rpm left and right, slip left and right, steering; expected shares
    [InlineData(0, 400, 1000, 500, 0, 0, 0, 200, 200)]
    [InlineData(1, 400, 1000, 500, 0, 0, 0, 175, 225)]
    [InlineData(1, -400, 1000, 500, 0, 0, 0, -175, -225)]
    [InlineData(1, 400, 800, 800, 0, 0, 0, 200, 200)]
    [InlineData(1, 0.005f, 1000, 500, 0, 0, 0, 0, 0)]
    [InlineData(5, 400, 0, 0, 0.3f, 0.1f, 0, 126.8f, 273.2f)]
    [InlineData(6, 400, 800, 800, 0, 0, 1, 230, 170)]
    [InlineData(7, 400, 1000, 500, 0, 0, 0, 200, 200)]
    public void Each_differential_type_splits_the_torque_its_own_way(
        int part, float torque, float leftRpm, float rightRpm, float leftSlip, float rightSlip, float steering, float left, float right)
    {
        var differential = new Differential();
        differential.ConfigureFromPartId(part);
        var split = differential.CalculateTorqueSplit(torque, Turning(leftRpm, leftSlip), Turning(rightRpm, rightSlip), steering);
        // Tuples compare exactly, so both shares are first rounded to the one decimal that the
        // expected values have.
        Assert.Equal((left, right), (MathF.Round(split.Left, 1), MathF.Round(split.Right, 1)));
    }

    /// <summary>
    /// With a wheelbase of 2.6 and a track of 1.6, 30 degrees means a radius of 2.6 / tan 30° =
    /// 4.50. The wheels then stand at atan(2.6 / 5.30) = 26.12 and atan(2.6 / 3.70) = 35.07
    /// degrees. At 50 percent each lies half way between that and 30. A negative angle swaps the
    /// sides.
    /// </summary>
    [Theory]
    [InlineData(30, 100, 26.12f, 35.07f)]
    [InlineData(-30, 100, -35.07f, -26.12f)]
    [InlineData(30, 50, 28.06f, 32.53f)]
    [InlineData(30, 0, 30, 30)]
    [InlineData(0, 100, 0, 0)]
    public void The_inner_front_wheel_steers_further_than_the_outer_one(float steerAngle, float percent, float left, float right)
    {
        AckermannSteeringUtility.CalculateFrontWheelSteerAngles(2.6f, 1.6f, steerAngle, percent, out float actualLeft, out float actualRight);
        Assert.Equal(left, actualLeft, 0.01f);
        Assert.Equal(right, actualRight, 0.01f);
    }

    [Fact]
    public void An_automatic_gearbox_shifts_up_with_speed_and_down_for_power()
    {
        var drive = new Kestrava.Tests.Driving.TestDrive("coupe");
        var gears = new List<int>();
        // Notes a gear only when it differs from the previous one, so the list holds the sequence
        // of shifts and not one entry per step.
        void Note()
        {
            if (gears.Count == 0 || gears[^1] != drive.Last.Gear) gears.Add(drive.Last.Gear);
        }
        drive.Run(25, () => new(Gas: 1), () => { Note(); return false; });
        // The sequence has to be 1, 2, 3 and so on: a skipped gear or a shift back down would
        // break it.
        Assert.Equal(Enumerable.Range(1, gears.Count), gears);
        Assert.InRange(gears.Count, 5, 6);

        Kestrava.Tests.Driving.Manoeuvres.Reach(drive, 70);
        drive.Run(6, () => new(Gas: Kestrava.Tests.Driving.Manoeuvres.Hold(drive, 70)));
        int cruising = drive.Last.Gear;
        drive.Run(1.5f, () => new(Gas: 1));
        Assert.True(drive.Last.Gear < cruising);
    }

    [Fact]
    public void An_automatic_gearbox_does_not_shift_to_and_fro_uphill()
    {
        var track = new Kestrava.Tests.Driving.TestDrive("hatch", slope: 7.4f);
        Assert.InRange(CountShifts(track, 30, gas: 1), 1, 5);
        Assert.InRange(track.Last.Speed * 3.6f, 80, 120);

        var road = new Kestrava.Tests.Driving.TestDrive("hatch", slope: 5.7f);
        Kestrava.Tests.Driving.Manoeuvres.Reach(road, 60);
        road.Car.carController.ActivateCruiseControl();
        // No gas is given here because cruise control has to hold the speed by itself.
        Assert.InRange(CountShifts(road, 30, gas: 0), 0, 12);

        // Pairs each new log entry with its successor and counts the pairs whose gears differ: 3,
        // 3, 4, 3 makes two shifts. Entries from before the call are skipped, so the run-up does
        // not count.
        static int CountShifts(Kestrava.Tests.Driving.TestDrive drive, float seconds, float gas)
        {
            int from = drive.Log.Count;
            drive.Run(seconds, () => new(Gas: gas));
            return drive.Log.Skip(from).Zip(drive.Log.Skip(from + 1)).Count(step => step.First.Gear != step.Second.Gear);
        }
    }

    [Fact]
    public void An_automatic_gearbox_shifts_up_soon_after_the_top_of_a_hill()
    {
        const float Slope = 5.7f;
        var road = new Kestrava.Tests.Driving.TestDrive("saloon", slope: Slope);
        Kestrava.Tests.Driving.Manoeuvres.Reach(road, 100);
        road.Car.carController.ActivateCruiseControl();
        road.Run(18);
        float speed = road.Last.Speed;
        // The ground is one endless slope, so turning the car by 180 degrees makes the climb a
        // descent. The velocity has to be set along the new heading too, or the car would not be
        // rolling forwards.
        road.Body.Teleport(new(0, 0.3f, 0), Maths.Euler(Slope, 180, 0)); // the way down
        road.Body.Velocity = road.Body.Forward * speed;
        road.Run(2, () => new(Gas: 0.25f));
        Assert.InRange(road.Last.Rpm, 0, 0.6f * road.Car.engineCalculator.maxRPM);
    }

    [Fact]
    public void Wheels_that_are_no_longer_driven_after_a_workshop_visit_roll_freely()
    {
        var drive = new Kestrava.Tests.Driving.TestDrive("hatch");
        drive.Run(1, () => new(Gas: 1));
        (drive.Car.carValuesManager.Differential, drive.Car.carValuesManager.DriveTrain) = (3, 1);
        drive.Run(0.1f, () => new(Gas: 1));
        Wheel front = drive.Car.axles[0].leftWheel, rear = drive.Car.axles[1].leftWheel;
        Assert.Equal((0, 0, true), (front.MotorTorque, front.DrivelineInertia, rear.MotorTorque > 0));
        Assert.Equal(DifferentialType.ProLSD, drive.Car.axles[1].differential.type);
    }

    [Fact]
    public void A_manual_gearbox_shifts_only_when_the_driver_does()
    {
        var drive = new Kestrava.Tests.Driving.TestDrive("coupe");
        drive.Car.SetTransmissionMode(Transmission.TransmissionMode.Manual);
        drive.Run(3, () => new(Gas: 1));
        Assert.Equal(1, drive.Last.Gear);
        drive.Car.ShiftUp();
        drive.Run(0.5f, () => new(Gas: 1));
        Assert.Equal("2", drive.Car.transmission.GetGearDisplayString());
        drive.Car.SetTransmissionMode(Transmission.TransmissionMode.Neutral);
        drive.Run(0.5f, () => new(Gas: 1));
        // Full gas in neutral must let the engine rev freely, which shows that the wheels no
        // longer hold it back.
        Assert.Equal(("N", true), (drive.Car.transmission.GetGearDisplayString(), drive.Last.Rpm > 6000));
    }
}
