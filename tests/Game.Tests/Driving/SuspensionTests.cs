/*
 * Drives whole cars through the simulation to check that suspension, steering and tyre settings
 * reach the wheels and that the car then stands and moves plausibly. Tests change settings through
 * the car's managers, let the drive run for some seconds and read the wheels or the last recorded
 * state. Some apply settings directly or as a preview, others store them in the values manager and
 * let the simulation pick them up. Tests about other cars or other ground build a drive of their
 * own.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Foundation;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

public class SuspensionTests
{
    readonly TestDrive drive = new("coupe");

    [Fact]
    public void Suspension_settings_reach_the_wheels_and_can_be_applied_twice()
    {
        var (left, right) = (drive.Car.axles[0].leftWheel, drive.Car.axles[0].rightWheel);
        // These are the coupe's values before any change; the 18,000 is needed again at the end to
        // show that an unusable stiffness was ignored.
        Assert.Equal((0.35f, 18000f, 3000f, 3200f), (left.SpringMaxLength, left.SpringMaxForce, left.BumpRate, left.ReboundRate));
        float apart = right.Transform.LocalPosition.X - left.Transform.LocalPosition.X;

        var settings = drive.Car.carValuesManager.SuspensionSettings;
        (settings.front.spacer, settings.front.alignment.toe, settings.front.alignment.camber) = (0.02f, 1, -2);
        settings.front.damping.stiffness = 0; // unusable: the springs stay as they are
        // Applied twice on purpose: a spacer of 0.02 m on each side widens the track by 0.04 m,
        // and an implementation that added to the current position would give 0.08 m.
        drive.Car.carSuspensionManager.ApplyDisplaySuspension(settings);
        drive.Car.carSuspensionManager.ApplyDisplaySuspension(settings);
        Assert.Equal(apart + 0.04f, right.Transform.LocalPosition.X - left.Transform.LocalPosition.X, 1e-4f);
        // Toe is mirrored between the sides, while camber keeps its sign: the right wheel reports
        // -2 as it was set.
        Assert.True(left.Transform.LocalRotation.Y > 0 && right.Transform.LocalRotation.Y < 0); // both look inwards
        Assert.Equal((-2f, 18000f), (right.Camber, right.SpringMaxForce));
    }

    [Fact]
    public void A_suspension_preview_lasts_until_the_saved_settings_change()
    {
        var suspension = drive.Car.carSuspensionManager;
        var saved = drive.Car.carValuesManager.SuspensionSettings;
        var tried = saved;
        tried.rear.antiRollBarStiffness = 3000;
        References.SetCurrentVehicle(drive.Car.vehicleManager);
        // The preview changes only the rear anti-roll bar, so the effective settings tell it apart
        // from the saved ones.
        suspension.ApplyPreviewSettings(tried);
        Assert.Equal(3000, suspension.GetEffectiveSuspensionSettings().rear.antiRollBarStiffness);
        var bought = saved;
        bought.front.damping.rideHeight = 0.3f;
        // A sleeping body would keep its old pose, so the pitch checked at the end also shows that
        // new settings wake a parked car.
        drive.Car.carRigidbody.Sleep(); // it is parked
        drive.Run(0.1f);
        drive.Car.carValuesManager.SuspensionSettings = bought;
        // The preview has to give way as soon as other settings are saved, before another step is
        // run.
        Assert.Equal(bought, suspension.GetEffectiveSuspensionSettings());
        drive.Run(2);
        Assert.Equal(0.3f, drive.Car.axles[0].leftWheel.SpringMaxLength);
        Assert.True(drive.Last.Pitch < -0.4f); // lower in front
    }

    [Fact]
    public void A_rolling_car_does_not_swerve_while_its_steering_angle_is_changed()
    {
        // The car must be rolling fast before the steering angle is changed, as a sideways kick
        // from the change shows in its heading.
        Manoeuvres.Reach(drive, 100);
        drive.Car.carSuspensionManager.PreviewSteering(45);
        drive.Run(1);
        Assert.InRange(MathF.Abs(drive.Last.Heading), 0, 2);
    }

    [Theory]
    [InlineData(0.02f), InlineData(1)] // too little gas to move it, and all of it
    public void A_parked_car_does_not_sink_when_it_pulls_away(float gas)
    {
        // The run may end by its time limit as well, hence the separate check that the car is
        // asleep.
        drive.Run(5, until: () => drive.Body.IsSleeping);
        Assert.True(drive.Body.IsSleeping);
        float height = drive.Last.Position.Y, lowest = height;
        // The stop condition also records the lowest height. With little gas the speed may never
        // pass 1, and the run then lasts its full 2.5 s; a dip of up to 2 mm is accepted.
        drive.Run(2.5f, () => new(gas), () =>
        {
            lowest = MathF.Min(lowest, drive.Last.Position.Y);
            return drive.Last.Speed > 1;
        });
        Assert.InRange(height - lowest, 0, 0.002f);
    }

    [Theory]
    [InlineData("coupe", 0.25f, 5000), InlineData("coupe", 0.8f, 5000), InlineData("pickup", 0.25f, 5000), InlineData("hatch", 0.25f, 5000)]
    [InlineData("supercar", 0.25f, 5000), InlineData("supercar", 0.25f, 18000), InlineData("arc", 0.25f, 18000)]
    public void Tyres_never_poke_through_the_bodywork_of_a_low_or_soft_car(string carId, float rideHeight, float stiffness)
    {
        var low = new TestDrive(carId);
        var settings = low.Car.carValuesManager.SuspensionSettings;
        // Front and rear get the same damping, so one pair of numbers describes the whole case.
        settings.front.damping = settings.rear.damping = new(rideHeight, stiffness, bumpRate: 3000, reboundRate: 3000);
        low.Car.carValuesManager.SuspensionSettings = settings;
        StandsUnderItsWings();
        // The same suspension is tried again with a big tyre: 21 inches of rim and a side wall of
        // 45 % of 275 mm make a radius of 0.2667 + 0.1238 = 0.39 m.
        low.Car.carValuesManager.FrontWheel = low.Car.carValuesManager.RearWheel = new(1, 275, 45, 21);
        StandsUnderItsWings();

        void StandsUnderItsWings()
        {
            low.Run(4);
            // The gap between wing and tyre top must not be below -0.02 m, so an overlap of 2 cm
            // is tolerated. The left wheel stands for its axle.
            foreach (var axle in low.Car.axles)
                Assert.InRange(axle.leftWheel.Wing + axle.leftWheel.SpringLength - axle.leftWheel.Radius, -0.02f, 1); // m between them
        }
    }

    [Fact]
    public void A_car_with_the_widest_tyres_cannot_be_lowered_as_far()
    {
        var low = new TestDrive("roadster");
        var settings = low.Car.carValuesManager.SuspensionSettings;
        settings.front.damping.rideHeight = settings.rear.damping.rideHeight = 0.25f;
        low.Car.carValuesManager.SuspensionSettings = settings;
        low.Run(4);
        float height = low.Last.Position.Y, radius = low.Car.axles[0].leftWheel.Radius;
        low.Car.carValuesManager.FrontWheel = low.Car.carValuesManager.RearWheel = new(1, 335, 25, 19);
        low.Run(4);
        // A bigger radius lifts the body by itself, so that part is subtracted. What remains is
        // the lift that comes from the limit on lowering, 1.5 to 8 cm.
        Assert.InRange(low.Last.Position.Y - height - (low.Car.axles[0].leftWheel.Radius - radius), 0.015f, 0.08f); // m
    }

    [Theory]
    [InlineData("coupe"), InlineData("saloon"), InlineData("roadster")]
    public void A_car_with_a_lowered_nose_and_raised_tail_can_climb_a_kerb(string carId)
    {
        // The road's top is at y = 0. The pavement is 0.12 m high and reaches from z = 20 to 80,
        // so its kerb lies across the car's way.
        var wedge = new TestDrive(carId, layGround: static () =>
        {
            new SceneObject("road").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(400, 10, 400), new(0, -5, 0)));
            new SceneObject("pavement").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(40, 0.12f, 60), new(0, 0.06f, 50)));
        });
        var settings = wedge.Car.carValuesManager.SuspensionSettings;
        (settings.front.damping.rideHeight, settings.rear.damping.rideHeight) = (0.25f, 0.8f);
        wedge.Car.carValuesManager.SuspensionSettings = settings;
        wedge.Run(2);
        // Gas is given only below a speed of 4, so the car has to climb rather than leap with a
        // long run-up. Passing z = 25 puts it 5 m beyond the kerb's edge.
        wedge.Run(15, () => new(Gas: wedge.Last.Speed < 4 ? 0.4f : 0), () => wedge.Last.Position.Z > 25);
        Assert.True(wedge.Last.Position.Z > 25, $"it stands at {wedge.Last.Position.Z} m");
    }

    [Fact]
    public void Tyre_sizes_set_the_width_and_radius_of_the_simulated_wheels()
    {
        drive.Car.carValuesManager.FrontWheel = new(1, 245, 35, 19);
        drive.Car.carValuesManager.RearWheel = new(1, 275, 30, 19);
        var (front, rear) = (drive.Car.axles[0].leftWheel, drive.Car.axles[1].leftWheel);
        // Radius is half the rim plus the side wall: 19 inches give 0.2413 m, and 35 % of 245 mm
        // adds 0.08575 m. The coupe's front width comes out at 0.8 of the nominal 0.245 m, its
        // rear width at the full 0.275 m.
        Assert.Equal(0.196f, front.Width, 1e-5f);
        Assert.Equal(0.275f, rear.Width, 1e-5f);
        Assert.Equal(0.32705f, front.Radius, 1e-5f);
        Assert.Equal(0.3238f, rear.Radius, 1e-5f);
    }
}
