/*
 * Tests what the ground does to a car and what the car leaves on it: grime, skid marks, jumps,
 * landings and recovery from its roof. LayGround builds tagged boxes, usually from within the
 * TestDrive constructor, and a test then sets the body's velocity or pose and runs the simulation.
 * Results are read from the car's own detectors and managers, so handlers must be attached before
 * the run that is to trigger them.
 */
using Kestrava.Engine.Physics;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

/// <summary>Dirt, marks, flights, bumps and what else happens between wheels and ground.</summary>
public sealed class GroundTests : IDisposable
{
    public void Dispose()
    {
        GameLoop.Begin();
    }

    static void LayGround(string tag, Vector3 size, Vector3 centre) =>
        new SceneObject(tag) { Tag = tag }.Add<BoxCollider>(box => (box.Size, box.Centre) = (size, centre));

    [Fact]
    public void Grass_makes_the_car_dirty_and_a_wash_cleans_it()
    {
        var drive = new TestDrive("coupe", layGround: () => LayGround(GroundTags.Grass, new(4000, 10, 4000), new(0, -5, 0)));
        var grime = drive.Car.grimeAccumulation;
        drive.Body.Velocity = new(0, 0, 55);
        drive.Run(5, () =>
        {
            // Only the forward part is held at 55, against drag and the loss of grip on grass. The
            // sideways and vertical parts stay with the physics.
            drive.Body.Velocity = drive.Body.Velocity with { Z = 55 };
            return new(Gas: 1);
        });
        // Five seconds at 2.55 steps make 12.75, in the middle of the band.
        Assert.InRange(grime.GetCurrentGrimeAmountForSave(), 11, 14); // 2.55 steps a second
        grime.CleanNow();
        Assert.Equal(0, drive.Car.carValuesManager.GrimeAmountByte);
    }

    [Fact]
    public void Skid_marks_continue_over_a_kerb_and_a_shift_of_the_world_origin()
    {
        // The array carries the object out of the lambda that creates it.
        var marks = new SceneObject[1];
        var drive = new TestDrive("coupe", layGround: () =>
        {
            LayGround(GroundTags.Asphalt, new(4000, 10, 4000), new(0, -5, 0));
            // A kerb 5 cm high and 1 m deep, from Z = 11.5 to 12.5, across the path of all the
            // wheels.
            LayGround(GroundTags.Asphalt, new(20, 0.05f, 1), new(0, 0.025f, 12));
            marks[0] = new SceneObject("marks");
            marks[0].Add<SkidmarkManager>();
        });
        var manager = marks[0].Get<SkidmarkManager>()!;
        var looks = marks[0].Get<Kestrava.Engine.Drawing.MeshRenderer>()!;
        drive.Body.Velocity = new(0, 0, 20);
        drive.Run(0.25f, () => new(Handbrake: true));
        // Counted once the marks have begun. The same count at the end means that neither the kerb
        // nor the shift started a new strip.
        int strips = StripsIn(looks.Mesh!, manager.ActiveMarkCount);
        drive.Run(0.25f, () => new(Handbrake: true));
        int before = manager.ActiveMarkCount;
        Assert.InRange(before, 40, 200);
        var first = looks.Mesh!.Vertices[40].Position;

        var shift = new Vector3(0, 0, 250);
        // The marks and the vehicle hold world positions of their own, so they are told of the
        // shift along with the physics. A mark vertex at Z = 10 must end up at -240.
        PhysicsWorld.Shift(shift, () =>
        {
            foreach (var listener in new Kestrava.Game.World.IWorldShiftListener[] { manager, drive.Car.vehicleManager }) listener.OnWorldShifted(shift);
        });
        Assert.Equal(first - shift, looks.Mesh.Vertices[40].Position);
        drive.Run(0.5f, () => new(Handbrake: true));
        Assert.True(manager.ActiveMarkCount > before + 10);
        Assert.Equal(strips, StripsIn(looks.Mesh, manager.ActiveMarkCount)); // the marks are never interrupted
    }

    /// <summary>Every strip begins with a section that has no quad.</summary>
    static int StripsIn(Kestrava.Engine.Drawing.Mesh mesh, int marks) =>
        Enumerable.Range(0, marks).Count(mark => mesh.Indices.AsSpan(mark * 6, 6).IndexOfAnyExcept(0u) < 0);

    [Fact]
    public void A_jump_is_measured_and_its_landing_reported_as_a_bump()
    {
        var drive = new TestDrive("coupe");
        float bump = 0, flight = 0;
        // A landing can report several bumps, so the strongest is kept.
        drive.Car.wheelBumpDetector.OnWheelBump += intensity => bump = MathF.Max(bump, intensity);
        drive.Car.jumpDetector.OnJumpEnded += metres => flight = metres;
        // Rising at 5 m/s, a body is back at its starting height after about 1.02 s. At 20 m/s
        // that is some 20 m, inside the band checked below.
        drive.Body.Velocity = new(0, 5, 20);
        drive.Run(2.5f);
        Assert.InRange(flight, 14, 24);
        Assert.True(bump > 0.3f, $"felt {bump}");
        var (jumps, drifts) = (drive.Car.jumpDetector, drive.Car.driftDetector);
        Assert.Equal((0, 25, 525), (jumps.GetJumpCashPreview(4.9f), jumps.GetJumpCashPreview(12.3f), jumps.GetJumpCashPreview(300)));
        Assert.Equal((0, 4, 1875), (drifts.GetComboCashPreview(24), drifts.GetComboCashPreview(25), drifts.GetComboCashPreview(20000)));
    }

    [Fact]
    public void A_car_on_its_roof_is_turned_over_clear_of_a_wall()
    {
        var drive = new TestDrive("coupe", layGround: () =>
        {
            LayGround(GroundTags.Asphalt, new(400, 10, 400), new(0, -5, 0));
            // The wall's face is at X = -3.1, only 1.5 m from the middle of the car, so turning
            // over on the spot could end in the wall.
            LayGround(GroundTags.Asphalt, new(1, 4, 60), new(-3.6f, 2, 0));
        });
        var upsideDown = Quaternion.CreateFromAxisAngle(Vector3.UnitZ, MathF.PI);
        drive.Body.Teleport(new(-1.6f, 1.5f, 0), upsideDown);
        // Recovery has to wait: the car is still on its roof after 2.9 s and on its wheels by 5.9
        // s.
        drive.Run(2.9f);
        Assert.True(drive.Body.Up.Y < -0.8f); // not turned back yet
        drive.Run(3);
        Assert.True(drive.Body.Up.Y > 0.99f);
        Assert.Equal(4, drive.Last.WheelsDown);
        Assert.InRange(drive.Body.Position.X, -1, 6); // away from the wall, not in it
        Assert.InRange(drive.Body.Position.Z, -6, 6);
        // The body must be left to the physics again, or the car could not be driven away.
        Assert.False(drive.Body.IsKinematic);
    }
}
