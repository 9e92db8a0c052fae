/*
 * Simulates cars with scripted pedals and compares their speed, gear, lights and engine state with
 * what a driver would expect. A test builds a TestDrive for a named car and calls Run with a time
 * in seconds and a function that gives the pedals; a second function can end the run early. The
 * car keeps its state from one Run to the next, so the order of the calls is the scenario. Results
 * come from the last sample, from the log of samples or from the car itself.
 */
using Kestrava.Engine.Physics;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Progression;
using Kestrava.Game.World.Teleports;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

/// <summary>How the pedals work, on the flat and on a hill.</summary>
public class PedalTests
{
    /// <summary>
    /// Signed speed in m/s along the nose, negative when the car rolls backwards. Last.Speed has no
    /// such sign: it is positive for a reversing car too, so it cannot show the direction.
    /// </summary>
    static float ForwardSpeed(TestDrive drive) => Vector3.Dot(drive.Body.Velocity, drive.Body.Forward);

    [Theory]
    [InlineData("coupe")]
    [InlineData("electric")]
    public void Holding_the_brake_at_standstill_reverses_and_gas_drives_forwards_again(string car)
    {
        var drive = new TestDrive(car);
        // A press of 0.3 s at standstill must leave the car in Drive; two more seconds of the same
        // pedal select reverse.
        drive.Run(0.3f, () => new(Brake: 1));
        Assert.Equal(Transmission.TransmissionMode.Drive, drive.Car.GetCurrentTransmissionMode());
        drive.Run(2, () => new(Brake: 1));
        Assert.Equal((Transmission.TransmissionMode.Reverse, -1, true), (drive.Car.GetCurrentTransmissionMode(), drive.Car.gear, drive.Car.RearLight));
        Assert.InRange(ForwardSpeed(drive), -20, -3);
        // The car still rolls backwards here, so the gas pedal has to brake first, which the brake
        // light shows. After four more seconds the same pedal drives the car forwards and the
        // light is off.
        drive.Run(0.1f, () => new(Gas: 1));
        Assert.True(drive.Car.BrakeLight);
        drive.Run(4, () => new(Gas: 1));
        Assert.True(ForwardSpeed(drive) > 5);
        Assert.False(drive.Car.BrakeLight);
    }

    [Fact]
    public void Pressing_both_pedals_holds_the_car_for_a_launch_until_the_brake_is_released()
    {
        var drive = new TestDrive("coupe");
        // The brake wins over the gas at the wheels, while the engine is held near 4000 rpm for
        // the launch.
        drive.Run(1, () => new(Gas: 1, Brake: 1));
        Assert.InRange(drive.Last.Speed, 0, 0.2f);
        Assert.InRange(drive.Last.Rpm, 3900, 4100);
        Assert.True(drive.Car.isLaunchCoupling && drive.Car.BrakeLight);
        drive.Run(1, () => new(Gas: 1));
        Assert.True(drive.Last.Speed > 5);
    }

    [Theory]
    [InlineData("saloon")]
    [InlineData("coupe")]
    [InlineData("electric")]
    public void A_car_holds_on_a_hill_and_can_pull_away_while_rolling_back(string car)
    {
        var drive = new TestDrive(car, slope: 15);
        // Taken before the first Run, so creeping during the whole ten seconds counts against the
        // 2 cm allowed.
        var place = drive.Body.Position;
        drive.Run(10);
        Assert.InRange(Vector3.Distance(place, drive.Body.Position), 0, 0.02f);
        // Sets a backward roll of 2 m/s, from which the gas must pull the car uphill.
        drive.Body.Velocity = drive.Body.Forward * -2;
        // The run ends once the car exceeds 5 m/s or after 5 s. The assertion below repeats the
        // condition because running out of time does not fail by itself.
        drive.Run(5, () => new(Gas: 1), () => ForwardSpeed(drive) > 5);
        Assert.True(ForwardSpeed(drive) > 5);
    }

    [Theory]
    [InlineData("hatch")]
    [InlineData("coupe")]
    public void Shifting_to_reverse_at_speed_does_not_slow_a_car_more_than_braking(string car)
    {
        // The braked speed is the value under test and the speed after selecting reverse is its
        // upper limit, plus 1 m/s of tolerance. If braking leaves 20 m/s, reverse without pedals
        // must leave at least 19.
        Assert.InRange(SpeedAfter(new(Brake: 1), Transmission.TransmissionMode.Drive), 0, SpeedAfter(new(), Transmission.TransmissionMode.Reverse) + 1);

        float SpeedAfter(Pedals pressed, Transmission.TransmissionMode mode)
        {
            // A new car for each call, so both measurements begin just above 30 m/s and differ in
            // nothing but mode and pedals.
            var drive = new TestDrive(car);
            drive.Run(20, static () => new(Gas: 1), () => ForwardSpeed(drive) > 30);
            drive.Car.SetTransmissionMode(mode);
            drive.Run(1, () => pressed);
            return ForwardSpeed(drive);
        }
    }

    [Fact]
    public void A_car_that_sets_off_slowly_does_not_stop_again()
    {
        var drive = new TestDrive("hatch");
        drive.Run(8, () => new(Gas: 0.2f));
        // The lower limit catches a car that set off and stopped again, the upper one a car that
        // does not set off slowly.
        Assert.InRange(drive.Last.Speed, 1.2f, 3);
    }

    [Fact]
    public void An_electric_car_is_slower_backwards_than_forwards()
    {
        var drive = new TestDrive("arc");
        drive.Run(15, () => new(Brake: 1));
        // Converts m/s to km/h: 60 to 110 km/h is about 16.7 to 30.6 m/s.
        Assert.InRange(drive.Last.Speed * 3.6f, 60, 110);
    }

    [Fact]
    public void An_electric_car_that_has_spun_round_in_reverse_still_slows_down()
    {
        var drive = new TestDrive("electric");
        // Reach takes km/h, so the car does about 25 m/s when drift mode and reverse are switched
        // on. Two seconds later at most 15 m/s may be left along its nose.
        Manoeuvres.Reach(drive, 90);
        drive.Car.driftController.SetDriftMode(true);
        drive.Car.SetTransmissionMode(Transmission.TransmissionMode.Reverse);
        drive.Run(2, () => new(Brake: 1));
        Assert.InRange(ForwardSpeed(drive), 0, 15);
    }

    [Fact]
    public void Half_gas_moves_a_car_whose_front_wheels_are_turned()
    {
        var drive = new TestDrive("electric");
        // The wheels are at full lock from the first step, so the car must set off against their
        // resistance instead of rolling into the bend.
        drive.Run(3, () => new(Gas: 0.4f, Steer: 1));
        Assert.True(drive.Last.Speed > 2);
    }

    [Fact]
    public void A_car_stopped_after_a_bend_does_not_bounce_on_its_springs()
    {
        var drive = new TestDrive("hatch");
        drive.Run(3, () => new(Gas: 1, Steer: 1));
        // Braking ends just before standstill, because a brake held on a standing car would select
        // reverse.
        drive.Run(6, () => new(Brake: 1, Steer: 1), () => drive.Last.Speed < 0.4f);
        drive.Run(6);
        // Marks where the checked samples begin: six seconds are allowed for settling, then each
        // sample of the next two must be exactly zero, without tolerance.
        int before = drive.Log.Count;
        drive.Run(2);
        Assert.All(drive.Log.Skip(before), static sample => Assert.Equal(0, sample.Speed));
    }

    [Fact]
    public void Getting_out_releases_all_controls_of_the_car()
    {
        var drive = new TestDrive("coupe");
        Manoeuvres.Reach(drive, 60);
        var (car, controls, values) = (drive.Car, drive.Car.carController, drive.Car.carValuesManager);
        // The controls and lights are switched on by hand, so that the checks after the exit have
        // something to find released.
        controls.ActivateCruiseControl();
        controls.ApplyHandbrake();
        car.ChangeBrakeLightState(true);
        values.NitroActive = true;
        car.vehicleManager.DisableLocalDriverMode();
        car.OnVehicleExit();
        // A single step must be enough for the release to reach the inputs and the engine speed.
        GameLoop.Step(TestDrive.Step);
        Assert.Equal((false, false, false, false), (controls.IsCruiseControlActive, controls.IsHandbrakeActive, car.BrakeLight, values.NitroActive));
        Assert.Equal(0, car.gasInput);
        Assert.Equal(values.IdleRPM, car.carInternalState.RPM, 4f);
    }

    [Fact]
    public void Cruise_control_holds_its_speed_until_a_pedal_moves()
    {
        var drive = new TestDrive("coupe");
        drive.Car.carController.ActivateCruiseControl();
        Assert.False(drive.Car.carController.IsCruiseControlActive); // too slow
        drive.Run(9, () => new(Gas: 1), () => drive.Last.Speed > 22);
        drive.Car.carController.ToggleCruiseControl();
        // The speed at the moment of switching on is the one to hold; after 20 s without pedals it
        // may differ by 0.7 m/s.
        float speed = drive.Last.Speed;
        int gear = drive.Last.Gear;
        drive.Run(20);
        Assert.Equal(speed, drive.Last.Speed, 0.7f);
        Assert.True(drive.Last.Gear > gear && drive.Car.gasInput > 0.05f); // it changes up and burns fuel as if a foot held the gas
        // A tap of 0.1 s is enough to end cruise control.
        drive.Run(0.1f, () => new(Brake: 1));
        Assert.False(drive.Car.carController.IsCruiseControlActive);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void A_moving_car_that_is_teleported_into_a_workshop_stands_still(bool cruises)
    {
        var drive = new TestDrive("coupe");
        Manoeuvres.Reach(drive, 130);
        if (cruises) drive.Car.carController.ActivateCruiseControl();
        // The target is the origin, so the length of the position is the distance from it. At 130
        // km/h, about 36 m/s, a car that kept its speed would be some 100 m away after three
        // seconds.
        TeleportManager.TeleportVehicle(drive.Car.vehicleManager, default, Quaternion.Identity);
        drive.Run(3);
        Assert.InRange(drive.Body.Position.Length(), 0, 0.1f);
    }

    [Fact]
    public void A_reversing_car_is_in_first_gear_after_a_teleport()
    {
        var drive = new TestDrive("coupe");
        drive.Run(2, () => new(Brake: 1));
        Assert.Equal(-1, drive.Car.gear);
        TeleportManager.TeleportVehicle(drive.Car.vehicleManager, default, Quaternion.Identity);
        // Checked without a step in between, so the teleport itself must have changed mode, gear
        // and light.
        Assert.Equal((Transmission.TransmissionMode.Drive, 1, false), (drive.Car.GetCurrentTransmissionMode(), drive.Car.gear, drive.Car.RearLight));
    }

    [Theory]
    [InlineData(-1)]
    [InlineData(3)]
    public void A_car_with_manual_shifting_is_in_first_gear_after_a_teleport(int gear)
    {
        var drive = new TestDrive("coupe");
        drive.Car.SetTransmissionMode(Transmission.TransmissionMode.Manual);
        drive.Run(0.1f);
        drive.Car.transmission.ShiftToGear(gear);
        drive.Run(1, () => new(Gas: 1));
        // Makes sure that the chosen gear was kept under full gas; otherwise first gear after the
        // teleport would prove nothing.
        Assert.Equal(gear, drive.Car.gear);
        TeleportManager.TeleportVehicle(drive.Car.vehicleManager, default, Quaternion.Identity);
        drive.Run(0.1f);
        Assert.Equal((Transmission.TransmissionMode.Manual, 1, false), (drive.Car.GetCurrentTransmissionMode(), drive.Car.gear, drive.Car.RearLight));
    }

    [Fact]
    public void A_car_held_for_a_race_start_neither_moves_nor_steers()
    {
        var drive = new TestDrive("coupe");
        // The hold stops the car and the steering lock is a separate switch, so both are set.
        drive.Car.carController.SetRaceStagingHold(true);
        drive.Car.carController.SetSteeringLocked(true);
        drive.Run(2, () => new(Gas: 1, Steer: 1));
        Assert.InRange(drive.Last.Speed, 0, 0.05f);
        // The steering angle must be exactly zero despite full steering input, and the brake light
        // is on although no brake is pressed.
        Assert.Equal((0f, true), (drive.Car.steerAngle, drive.Car.BrakeLight));
    }

    [Fact]
    public void A_reversing_car_held_for_a_race_start_changes_to_first_gear()
    {
        var drive = new TestDrive("coupe");
        drive.Run(2, () => new(Brake: 1));
        Assert.Equal(-1, drive.Car.gear);
        drive.Car.carController.SetRaceStagingHold(true);
        // The brake stays pressed, which would normally keep a standing car in reverse; the hold
        // must win.
        drive.Run(3, () => new(Brake: 1));
        Assert.Equal(1, drive.Car.gear);
    }

    [Fact]
    public void The_gas_pedal_restarts_an_engine_that_was_switched_off()
    {
        var drive = new TestDrive("coupe");
        drive.Car.SetIgnitionState(false);
        drive.Run(0.5f);
        Assert.Equal(0, drive.Car.carInternalState.RPM);
        drive.Run(1, () => new(Gas: 1));
        Assert.True(drive.Car.IsIgnitionOn && drive.Last.Speed > 1);
    }

    [Fact]
    public void Spinning_wheels_do_not_affect_how_a_car_falls()
    {
        var drive = new TestDrive("coupe");
        // High enough not to land: in 1.5 s a body falls about 11 m.
        drive.Body.Position += new Vector3(0, 30, 0);
        foreach (var axle in drive.Car.axles) axle.leftWheel.AngularVelocity = axle.rightWheel.AngularVelocity = -60;
        drive.Run(1.5f);
        // Free fall gives 9.81 * 1.5 = 14.7 m/s, and the range leaves a little room for drag.
        // Wheels that pushed on the air would move the result out of it.
        Assert.InRange(drive.Body.Velocity.Y, -15, -13);
    }

    [Fact]
    public void A_car_settles_quickly_after_landing_a_jump()
    {
        var drive = new TestDrive("coupe");
        // The ride height before driving off is the reference for the height after the landing.
        float rest = drive.Last.Position.Y;
        Manoeuvres.Reach(drive, 70);
        drive.Body.Position += new Vector3(0, 2, 0);
        // A fall of 2 m takes about 0.64 s, so the car is still in the air after 0.4 s.
        drive.Run(0.4f);
        Assert.True(drive.Car.jumpDetector.IsAirborne);
        drive.Run(1.2f);
        Assert.False(drive.Car.jumpDetector.IsAirborne);
        drive.Run(0.5f);
        Assert.All(drive.Log.TakeLast(20), sample => Assert.Equal(rest, sample.Position.Y, 0.03f));
    }

    [Fact]
    public void Distance_top_speed_and_crashes_are_counted_in_the_statistics()
    {
        // Fresh save data before the manager is created, so that the counts start at zero.
        ProgressionSaveData.Instance = new();
        var drive = new TestDrive("coupe");
        var progress = new SceneObject("Progress").Add<ProgressionManager>();
        var statistics = ProgressionSaveData.Instance.Statistics!;
        var wall = new SceneObject("wall");
        // The wall stands 40 m ahead, which is why the distance driven must lie between 30 and 50
        // m.
        wall.Transform.Position = drive.Body.Position + new Vector3(0, 0, 40);
        wall.Add<BoxCollider>(box => box.Size = new(20, 4, 1));
        Manoeuvres.Reach(drive, 60);
        // Full gas keeps pushing the car against the wall, and this must still count as one crash.
        drive.Run(4, () => new(Gas: 1));
        Assert.Equal(1, statistics.CrashCount);
        Assert.InRange(statistics.DriveDistanceKm, 0.03f, 0.05f);
        Assert.InRange(statistics.BestTopSpeedKph, 60, 90);
        progress.Object.Destroy();
    }

    [Fact]
    public void A_car_left_while_rolling_slows_to_a_stop_in_first_gear()
    {
        var drive = new TestDrive("coupe");
        Manoeuvres.Reach(drive, 40);
        drive.Car.vehicleManager.DisableLocalDriverMode();
        drive.Car.OnVehicleExit();
        Assert.True(drive.Car.gradualStopHandler.IsGradualStopping);
        // Compares the speeds while the car is still slowing down, since at rest they would agree
        // anyway.
        for (int i = 0; i < 30; i++) GameLoop.Step(TestDrive.Step);
        Assert.Equal(drive.Body.Velocity.Length(), drive.Car.carInternalState.Speed, 0.5f); // passengers see this speed
        for (int i = 0; i < 600; i++) GameLoop.Step(TestDrive.Step);
        Assert.False(drive.Car.gradualStopHandler.IsGradualStopping);
        Assert.Equal((true, 1, 0f), (drive.Body.IsKinematic, drive.Car.gear, drive.Car.carInternalState.Speed));
    }
}
