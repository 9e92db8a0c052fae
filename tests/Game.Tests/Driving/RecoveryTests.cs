/*
 * Strands cars in awkward places, asks for recovery and checks where they end up. The layGround
 * function given to TestDrive builds the ground for the car; a road network or an event's course
 * is added afterwards, but before PerformSnapRecovery is called. A run of a second or more then
 * lets the car settle before its position and its wheels on the ground are checked. Later tests
 * cover cars that are turned upright, with a teleport or the driver's exit in the middle of it.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Game.Foundation;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.Tests.Navigation;
using Kestrava.Game.World;
using Kestrava.Game.World.Spawning;
using Kestrava.Game.World.Teleports;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

/// <summary>Where a car is put when its driver cannot get it back on the road.</summary>
public class RecoveryTests
{
    /// <summary>
    /// The shore around it is 60 m wide and begins 270 m from the origin, far from the cars that
    /// are stranded there.
    /// </summary>
    static readonly Vector3 arrival = new(0, 0, 300);

    /// <summary>An islet too narrow for a car to stand on, and the place where players arrive.</summary>
    static void LayIsletAndShore()
    {
        Lay(new(1, 10, 1), Vector3.Zero);
        Lay(new(60, 10, 60), arrival);
        new SceneObject("maps").Add<MapRegistry>();
        new SceneObject("layout").Add<MapLayoutData>(layout => layout.PlayerSpawnMarkers.Add(new("shore", default, arrival, Quaternion.Identity, "")));
        new SceneObject("spawner").Add<GameSpawner>();
    }

    /// <summary>
    /// Lowers the box by 5 m, so that for a height of 10 the given point lies on its upper face: at
    /// y = 0 the box reaches from -10 to 0.
    /// </summary>
    static void Lay(Vector3 size, Vector3 at) => new SceneObject("ground").Add<BoxCollider>(box => (box.Size, box.Centre) = (size, at - new Vector3(0, 5, 0)));

    [Fact]
    public void A_car_without_ground_nearby_is_recovered_to_the_spawn_point()
    {
        var drive = new TestDrive("hatch", layGround: LayIsletAndShore);
        drive.Car.PerformSnapRecovery();
        drive.Run(1);
        // The car may be put down up to 15 m from the marker, but all four wheels must stand on
        // the shore.
        Assert.InRange(Vector3.Distance(drive.Last.Position, arrival), 0, 15);
        Assert.Equal(4, drive.Last.WheelsDown);
    }

    [Fact]
    public void A_car_in_a_gorge_is_recovered_to_the_nearest_road()
    {
        var drive = new TestDrive("hatch", start: new(-62, 0.5f, 40), layGround: static () =>
        {
            LayIsletAndShore();
            // A pillar under the starting point. The edge of the road is 56 m away, and the shore
            // offers the spawn point as a wrong answer.
            Lay(new(1, 10, 1), new(-62, 0, 40));
            Lay(new(12, 10, 100), new(0, 0, 50)); // the road
        });
        References.SetWorldBakeRuntimeReferences(new() { navNetwork = SmallTown.Network });
        drive.Car.PerformSnapRecovery();
        drive.Run(1);
        // The road reaches from x = -6 to 6; staying within 4 of its middle leaves room for the
        // width of the car.
        Assert.InRange(drive.Last.Position.X, -4, 4);
        Assert.InRange(drive.Last.Position.Z, 0, 100);
        Assert.Equal(4, drive.Last.WheelsDown);
    }

    /// <summary>The right lane of the road leads north at x = 2, and an event's course south at x = 30.</summary>
    [Theory]
    [InlineData(false, 40, 2, 0)]
    [InlineData(true, 40, 30, 180)]
    public void A_second_recovery_puts_the_car_on_the_road_facing_along_its_lane(bool isInEvent, float yaw, float roadX, float roadYaw)
    {
        var pavement = new Vector3(12, 0.1f, 50);
        var drive = new TestDrive("hatch", start: pavement, yaw: yaw, layGround: static () => Lay(new(400, 10, 400), Vector3.Zero));
        References.SetWorldBakeRuntimeReferences(new() { navNetwork = SmallTown.Network });
        // The tracker starts from the car's own position. In this case the course at x = 30 must
        // be preferred to the road at x = 2, although the road is nearer to the car.
        if (isInEvent) new CourseProgressTracker(LayCourse(), new SceneObject("course").Transform).Track(drive.Body.Position, default);

        Recover();
        Assert.InRange(Vector3.Distance(drive.Last.Position, pavement), 0, 1);
        // Repeated 1.5 s after the first request, which left the car on the pavement, so now it
        // must be moved to the road.
        Recover();
        Assert.Equal(roadX, drive.Last.Position.X, 0.5f);
        Assert.Equal(50, drive.Last.Position.Z, 0.5f);
        // DeltaAngle wraps around, so a heading of 359 is one degree from 0 and not 359.
        Assert.InRange(MathF.Abs(Maths.DeltaAngle(drive.Last.Heading, roadYaw)), 0, 1);

        // After this pause the next request must count as a first one again. The car is put back
        // on the pavement to show that it stays there.
        drive.Run(12);
        drive.Body.Teleport(pavement, Maths.Euler(0, yaw, 0));
        Recover();
        Assert.InRange(Vector3.Distance(drive.Last.Position, pavement), 0, 1); // the first request was long ago

        void Recover()
        {
            drive.Car.PerformSnapRecovery();
            drive.Run(1.5f);
        }
    }

    [Fact]
    public void Recovery_does_nothing_while_the_car_is_driving_or_jumping()
    {
        var drive = new TestDrive("hatch", start: new(12, 0.1f, -50), layGround: static () => Lay(new(400, 10, 400), Vector3.Zero));
        References.SetWorldBakeRuntimeReferences(new() { navNetwork = SmallTown.Network });
        Manoeuvres.Reach(drive, 90);
        int from = drive.Log.Count;
        // Asks twice, because a second request shortly after the first is the one that moves a
        // standing car to the road.
        for (int i = 0; i < 2; i++)
        {
            drive.Car.PerformSnapRecovery();
            drive.Run(1.2f, static () => new(Gas: 1));
        }
        // 90 km/h is 25 m/s, so a limit of 24 reveals any step in which recovery slowed or lifted
        // the car.
        Assert.All(drive.Log.Skip(from), static step => Assert.True(step is { WheelsDown: 4, Speed: > 24 }));

        var velocity = drive.Body.Velocity;
        drive.Body.Teleport(drive.Body.Position + new Vector3(0, 3, 0), drive.Body.Rotation); // as over a ramp
        // Restores the speed after the teleport, so that the car flies on as it would after a
        // jump.
        drive.Body.Velocity = velocity;
        drive.Run(0.1f);
        velocity = drive.Body.Velocity;
        drive.Car.PerformSnapRecovery();
        // No step follows the request, so the velocity must be exactly the one read before it. The
        // zero wheels confirm that the car was in the air.
        Assert.Equal((0, velocity), (drive.Last.WheelsDown, drive.Body.Velocity));
    }

    [Fact]
    public void Recovery_before_the_start_keeps_the_car_on_its_grid_position()
    {
        var grid = new Vector3(30, 0.1f, 50);
        var drive = new TestDrive("hatch", start: grid, yaw: 180, layGround: static () => Lay(new(400, 10, 400), Vector3.Zero));
        // The tracker's progress is at z = 100, 50 m behind the car. Recovery to the course would
        // therefore drag the car off its grid position.
        new CourseProgressTracker(LayCourse(), new SceneObject("course").Transform).Track(new(30, 0, 100), default); // it begins behind the grid
        drive.Car.carController.SetRaceStagingHold(true);
        for (int i = 0; i < 2; i++)
        {
            drive.Car.PerformSnapRecovery();
            drive.Run(1.5f);
        }
        Assert.InRange(Vector3.Distance(drive.Last.Position, grid), 0, 1);
    }

    [Fact]
    public void A_car_that_starts_after_a_hairpin_is_not_recovered_to_a_point_before_it()
    {
        var grid = new Vector3(50, 0.1f, 45);
        var drive = new TestDrive("hatch", start: grid, layGround: static () => Lay(new(400, 10, 400), Vector3.Zero));
        // The course runs south along x = 0, crosses over and returns north along x = 50. The grid
        // at z = 45 is on the way back, with the first leg 50 m to its side.
        var there = Enumerable.Range(0, 11).Select(static i => new Vector3(0, 0, 100 - 10 * i));
        var back = Enumerable.Range(0, 11).Select(static i => new Vector3(50, 0, 10 * i));
        new CourseProgressTracker(LayCourse([.. there, .. back]), new SceneObject("course").Transform).Track(grid, default);
        for (int i = 0; i < 2; i++)
        {
            drive.Car.PerformSnapRecovery();
            drive.Run(1.5f);
        }
        // A shift of up to 5 m along the course is accepted; a point on the first leg would be 50
        // m away.
        Assert.InRange(Vector3.Distance(drive.Last.Position, grid), 0, 5);
    }

    /// <summary>
    /// A straight course of 100 m that leads south at x = 30.
    /// </summary>
    static CourseRoadLineRenderer LayCourse() => LayCourse(new(30, 0, 100), new(30, 0, 0));

    static CourseRoadLineRenderer LayCourse(params Vector3[] road)
    {
        var line = new SceneObject("line").Add<RoadLineRenderer>(static line => line._materialTemplate = RoadLineLook.ForCourse());
        // Each point is paired with an upward normal, as on level ground, and the open course does
        // not join its end to its start.
        return line.Object.Add<CourseRoadLineRenderer>(course => (course._lineRenderer, course._courseAsset) =
            (line, RoadLineCourseAsset.FromRoad([.. road.Select(static point => (point, Vector3.UnitY))], isClosed: false)));
    }

    [Fact]
    public void A_car_on_a_hillside_is_recovered_to_level_ground_nearby()
    {
        var drive = new TestDrive("hatch", start: new(-10, 5, 0), layGround: static () =>
        {
            // Level ground begins at x = 0, where the tilted box of the hill ends. At x = -10 the
            // slope of 25 degrees is about 4.7 m high, just below the car's start.
            Lay(new(60, 10, 60), new(30, 0, 0));
            var hill = new SceneObject("hill");
            hill.Transform.Rotation = Maths.Euler(0, 0, -25);
            hill.Add<BoxCollider>(box => (box.Size, box.Centre) = (new(60, 10, 60), new(-30, -5, 0)));
        });
        // Makes sure that the car really stands tilted before recovery, or the level result would
        // mean nothing.
        Assert.True(MathF.Abs(drive.Last.Roll) > 20);
        drive.Car.PerformSnapRecovery();
        drive.Run(2);
        Assert.InRange(drive.Last.Roll, -2, 2);
        Assert.InRange(drive.Last.Position.X, 0, 10);
    }

    [Fact]
    public void A_car_on_a_sloping_mountain_road_is_recovered_on_that_road()
    {
        var drive = new TestDrive("hatch", start: new(0, 0.5f, 0), layGround: static () =>
        {
            LayIsletAndShore();
            var road = new SceneObject("road");
            // The road slopes by 8 degrees along its length. That must still pass as ground to
            // stand on, or the car would go to the spawn point 300 m away.
            road.Transform.Rotation = Maths.Euler(-8, 0, 0);
            road.Add<BoxCollider>(box => (box.Size, box.Centre) = (new(9, 10, 200), new(0, -5, 0)));
        });
        var before = drive.Body.Position;
        drive.Car.PerformSnapRecovery();
        drive.Run(1);
        Assert.InRange(Vector3.Distance(drive.Last.Position, before), 0, 3);
        Assert.Equal(4, drive.Last.WheelsDown);
    }

    [Fact]
    public void A_car_in_a_crowded_yard_is_not_recovered_onto_a_roof()
    {
        var drive = new TestDrive("hatch", start: new(-6, 0.5f, 0), layGround: static () =>
        {
            Lay(new(30, 10, 30), Vector3.Zero);
            Vector3[] roof = [new(0, 5, -15), new(0, 5, 15), new(15, 5, 15), new(15, 5, -15)]; // solid from above only
            new SceneObject("roof").Add<MeshCollider>(house => house.Mesh = new(roof, [0, 1, 2, 0, 2, 3], [0, 0]));
            // Posts 2 m apart, with three left out around the car, leave it a gap to stand in and
            // no similar one elsewhere in the yard. Their tops at y = 4 stay below the roof at y =
            // 5, whose free surface is the tempting wrong place.
            for (int x = -14; x < 15; x += 2)
                for (int z = -14; z <= 14; z += 2)
                    if (x != -6 || MathF.Abs(z) > 2) Lay(new(0.1f, 10, 0.1f), new(x + 0.6f, 4, z));
        });
        drive.Car.PerformSnapRecovery();
        drive.Run(1);
        Assert.InRange(drive.Last.Position.Y, -1, 2);
    }

    [Fact]
    public void A_car_teleported_while_being_turned_upright_stays_at_its_new_place()
    {
        var drive = new TestDrive("hatch", layGround: static () => Lay(new(400, 10, 400), Vector3.Zero));
        drive.Body.Teleport(new(0, 1.5f, 0), Maths.Euler(0, 0, 180));
        // The body becomes kinematic while the car is being righted, so this ends in the middle of
        // that movement.
        drive.Run(8, until: () => drive.Body.IsKinematic);
        Assert.True(drive.Body.IsKinematic);
        // The teleport must cancel the righting, which would otherwise go on moving the car at its
        // old place.
        TeleportManager.TeleportVehicle(drive.Car.vehicleManager, new(100, 0.1f, 0), Quaternion.Identity);
        drive.Run(2);
        Assert.InRange(Vector3.Distance(drive.Last.Position, new(100, 0, 0)), 0, 1);
        Assert.Equal(4, drive.Last.WheelsDown);
    }

    [Theory]
    [InlineData(180, "lies on its roof")]
    [InlineData(180, "is being righted")]
    [InlineData(50, "falls back by itself")]
    public void A_tipped_car_is_turned_upright_after_its_driver_got_out(float roll, string state)
    {
        var drive = new TestDrive("hatch", layGround: static () => Lay(new(400, 10, 400), Vector3.Zero));
        drive.Body.Teleport(new(0, 1.5f, 0), Maths.Euler(0, 0, roll));
        // Recognises the moment for the driver to get out. The car must hardly travel in any
        // state; its rotation, the elapsed time or the kinematic body then tell the states apart.
        bool IsTipping() => drive.Body.Velocity.Length() < 0.5f && state switch
        {
            "lies on its roof" => drive.Body.AngularVelocity.Length() < 0.1f && drive.Time > 2.5f,
            "is being righted" => drive.Body.IsKinematic,
            _ => drive.Body.AngularVelocity.Length() > 0.5f,
        };
        drive.Run(8, until: IsTipping);
        // Evaluates the condition again, so a car that did not get into the state within 8 s fails
        // here.
        Assert.True(IsTipping());
        drive.Car.vehicleManager.DisableLocalDriverMode();
        drive.Car.OnVehicleExit();
        Assert.True(drive.Car.gradualStopHandler.IsGradualStopping);
        drive.Run(8);
        // The gradual stop must have finished and left the body kinematic, with the car upright to
        // within about 8 degrees and at ground height.
        Assert.Equal((false, true), (drive.Car.gradualStopHandler.IsGradualStopping, drive.Body.IsKinematic));
        Assert.InRange(drive.Body.Up.Y, 0.99f, 1);
        Assert.InRange(drive.Body.Position.Y, -0.1f, 0.15f);
    }
}
