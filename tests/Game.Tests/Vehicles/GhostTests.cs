/*
 * Checks when cars may pass through each other and when they must be solid, hidden or pushed. The
 * simpler tests open one world with a flat ground and advance it with Run. The others let Meet put
 * Ann and Bob at the wheel in two connected peers, act inside one peer with Do, let time pass with
 * town.Run and read results with Ask. Own and HerCar are looked up anew in whichever peer
 * evaluates them, so the same expression can mean a different car in each.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Showroom;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Realtime;
using Kestrava.Tests;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Vehicles;

/// <summary>Cars that overlap, for example when several players use the same fuel pump.</summary>
public sealed class GhostTests
{
    /// <summary>
    /// The first number is how many cars stand in a heap, the second how many of them, from the
    /// front of the array, become ghosts.
    /// </summary>
    [Theory]
    [InlineData(3, 3)]
    [InlineData(2, 1)] // the car that is no ghost is not pushed either
    public void Intangible_cars_neither_push_others_nor_are_pushed(int count, int ghosts)
    {
        // The box is 10 m high with its centre at -5, so its top is the ground at height 0, and
        // cars set down at 0.05 drop only 5 cm.
        TestDrive.Open(static () => new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(100, 10, 100), new(0, -5, 0))));
        // Neighbours are about 1.08 m apart (0.6 and 0.9) and turned by 20 degrees each, so their
        // bodies overlap from the start.
        var cars = Enumerable.Range(0, count)
            .Select(static i => TestDrive.SpawnCar("coupe", new(i * 0.6f, 0.05f, i * 0.9f), yaw: i * 20).vehicleManager).ToArray();
        foreach (var ghost in cars[..ghosts]) IntangibilityUtility.SetIntangibleNow(ghost, true);
        // The cars settle on their wheels first, so that this small movement is not taken for a
        // push.
        Run(1);
        var before = Array.ConvertAll(cars, static car => car.vehicleRigidbody.Position);
        Run(10);
        Assert.All(cars, (car, i) =>
        {
            Assert.InRange(Vector3.Distance(before[i], car.vehicleRigidbody.Position), 0, 0.02f);
            Assert.InRange(Maths.Angle(car.vehicleRigidbody.Up, Vector3.UnitY), 0, 1);
        });
    }

    /// <summary>Side by side on a road that leads north-east.</summary>
    [Fact]
    public void A_rotated_car_beside_another_becomes_solid_again()
    {
        TestDrive.Open(static () => new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(100, 10, 100), new(0, -5, 0))));
        // The offset of 2 and -2 puts the second car 2.83 m to the side of the first. Boxes along
        // the world axes would still overlap: a car of 4 m by 1.8 m turned by 45 degrees fills (4
        // + 1.8) * 0.707 = 4.1 m on each axis. Only a check that follows the rotation finds the
        // cars apart.
        var cars = Array.ConvertAll((float[])[0, 2], static x => TestDrive.SpawnCar("coupe", new(x, 0.05f, -x), yaw: 45).vehicleManager);
        // The phase lasts about a second, so it is looked at after 0.5 s and again after 1.5 s.
        IntangibilityUtility.RequestPhaseFor(cars[0], 1, 0.15f);
        Run(0.5f);
        Assert.True(cars[0].IsIntangible);
        Run(1);
        Assert.False(cars[0].IsIntangible);
    }

    /// <summary>Wherever a car is set down, it must not stay intangible for ever.</summary>
    [Fact]
    public void A_car_fits_only_where_it_overlaps_no_other()
    {
        TestDrive.Open(static () => new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(100, 10, 100), new(0, -5, 0))));
        TestDrive.SpawnCar("saloon", new(0, 0.05f, 0));
        var called = TestDrive.SpawnCar("coupe", new(0, 0.05f, 9)).vehicleManager;
        var own = new List<Collider>();
        // Only the list is needed, not the bounds. FitsAt gets it because the car already stands
        // at the place being checked and would otherwise meet its own colliders.
        GroundedPlacementUtility.TryGetColliderBounds(called.Object, own, out _);
        float nearest = 0;
        // Comes nearer by 1 cm at a time until the first overlap, which also ends the loop. The
        // two checks must change their answer in the same step: if FitsAt accepted a place where
        // HasActorOverlap still sees a car, a ghost set down there would have no way to turn
        // solid.
        for (float away = 8; nearest == 0; away -= 0.01f)
        {
            called.vehicleRigidbody.Teleport(new(0.5f, 0.05f, away), Quaternion.Identity);
            if (IntangibilityUtility.HasActorOverlap(called)) nearest = away;
            Assert.Equal(nearest == 0, GroundedPlacementUtility.FitsAt(called.vehicleRigidbody, called.Transform.Position, Quaternion.Identity, own));
        }
        Assert.InRange(nearest, 4, 6);
    }

    [Fact]
    public void A_car_parked_on_a_podium_can_leave_when_a_new_car_appears_there()
    {
        TestDrive.Open(static () => new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(100, 10, 100), new(0, -5, 0))));
        var parked = TestDrive.SpawnCar("coupe", new(0.5f, 0.05f, 1)).vehicleManager.vehicleRigidbody;
        Run(1);
        var before = parked.Position;
        new SceneObject("podium").Add<PodiumSlot>(static podium => podium.offer = new() { modelCarId = "roadster" }).Present();
        Run(2);
        Assert.InRange(Vector3.Distance(before, parked.Position), 0, 0.02f);
        // Once the parked car is out of the way, the ray along x = 0 can only meet a car on the
        // podium. A hit shows that the new car can be touched now.
        parked.Teleport(new(20, 0.05f, 0), Quaternion.Identity);
        Run(0.1f);
        Assert.True(PhysicsWorld.Raycast(new(0, 0.8f, -10), Vector3.UnitZ, 20, out _, Layers.Mask("Car")));
    }

    /// <summary>Both sit at the wheel, Ann so many metres ahead of Bob.</summary>
    static (PeerWorld Ann, PeerWorld Bob) Meet(PeerTown town, float ahead)
    {
        // Each car is spawned inside its driver's own peer, so that peer has authority over it.
        // Bob is at z = 10 and Ann at 10 + ahead. The second wait lets each car appear in the
        // other's game, which the tests rely on when they look for a car without authority.
        var (ann, bob) = (town.Enter("ann", Open), town.Enter("bob", Open));
        town.Run(1);
        ann.Do(Bring, 10 + ahead);
        bob.Do(Bring, 10f);
        town.Run(1);
        return (ann, bob);

        static void Open() => Walkers.Prepare(areCarsSeen: false);
        static void Bring(float z) => TestDrive.SpawnCar("coupe", new(0, 0.05f, z)).vehicleManager.EnableLocalDriverMode();
    }

    /// <summary>As in a car wash, where two cars stand in one place. One that lands on the other's roof is visible.</summary>
    [Theory]
    [InlineData(0.3f, 0, false)]
    [InlineData(0.3f, 1.25f, true)]
    [InlineData(6, 0, true)]
    public void A_car_that_overlaps_the_players_own_is_hidden(float ahead, float above, bool isSeen)
    {
        using var town = new PeerTown(RoadQuality.Everyday);
        var (ann, bob) = Meet(town, ahead: 6);
        PeerWorld[] both = [ann, bob];
        foreach (var peer in both) peer.Do(static () => References.SetCurrentVehicle(VehicleManager.UsedInstance));
        // Bob stays at z = 10, so ahead and above are the distances between the two cars. Both
        // bodies are kinematic, or gravity and contact would move them before the check.
        ann.Do(static place =>
        {
            Own.IsKinematic = true;
            Own.Transform.Position = place;
        }, new Vector3(0, 0.05f + above, 10 + ahead));
        bob.Do(static () => Own.IsKinematic = true);
        town.Run(0.5f);
        Assert.All(both, peer => Assert.Equal(isSeen, peer.Ask(static () =>
            VehicleManager.All.First(static car => !car.HasRuntimeStateAuthority).carManager.chunkPresentationController.IsPresentationActive)));
    }

    /// <summary>Ann got out at the finish while others still race, and no peer has authority over her car any more.</summary>
    [Fact]
    public void An_empty_intangible_car_becomes_solid_again()
    {
        using var town = new PeerTown(RoadQuality.Everyday);
        var (ann, bob) = Meet(town, ahead: 20);
        ann.Do(static () =>
        {
            var car = VehicleManager.UsedInstance!;
            // The car serves as its own source. The same pair has to be given when the source is
            // removed, and until then the car stays intangible.
            IntangibilityUtility.AddIntangibilitySource(car, car);
            car.DisableLocalDriverMode();
            car.AllowEmptyParkRelease();
        });
        town.Run(2);
        // Makes sure that the awkward state is reached: nobody has authority, yet the car is still
        // a ghost for Bob. Without this the last check could pass for the wrong reason.
        Assert.Equal((true, true), bob.Ask(static () => (HerCar.NetworkedObject.StateAuthority.IsNone, HerCar.IsIntangible)));
        ann.Do(static () => IntangibilityUtility.RemoveIntangibilitySource(HerCar, HerCar));
        Assert.True(town.RunUntil(() => bob.Ask(static () => !HerCar.IsIntangible), 5));
    }

    /// <summary>
    /// Tells the cars apart by place, as authority no longer can. Works only if Ann starts more
    /// than 10 m ahead and Bob stays below z = 20.
    /// </summary>
    static VehicleManager HerCar => VehicleManager.All.First(static car => car.Transform.Position.Z > 20);

    /// <summary>Bob follows Ann closely, and his game still shows her car where it was when her connection broke.</summary>
    [Fact]
    public void A_car_frozen_by_a_connection_loss_does_not_block_other_cars()
    {
        using var town = new PeerTown(RoadQuality.Everyday);
        var (ann, bob) = Meet(town, ahead: 20);
        ann.Do(Roll);
        bob.Do(Roll);
        town.Run(0.5);
        // By now Bob has come from 10 to about 20 and Ann from 30 to about 40, where his game
        // keeps her. Free, he gets close to 60 in the next 2 s; stopped by her car, he would stay
        // below 40.
        PeerTown.Interrupt(ann, seconds: 5);
        town.Run(2);
        Assert.InRange(bob.Ask(static () => Own.Position.Z), 45, 62);

        static void Roll() => Own.Velocity = new(0, 0, 20);
    }

    /// <summary>
    /// The connection breaks on the grid, both drive on, and are side by side when it is back: each sees the other's car leap there from the grid.
    /// </summary>
    [Fact]
    public void A_car_that_jumps_after_a_connection_loss_does_not_push_other_cars()
    {
        using var town = new PeerTown(RoadQuality.Everyday);
        var (ann, bob) = Meet(town, ahead: 20);
        PeerTown.Interrupt(ann, seconds: 3);
        town.Run(2);
        // They move while cut off, to places 1 m apart on the same line, so the bodies overlap
        // when the news arrives.
        ann.Do(DriveTo, 21f);
        bob.Do(DriveTo, 20f);
        float fastest = 0;
        for (int step = 0; step < 150; step++)
        {
            town.Run(TestDrive.Step);
            // Height is left out, because settling on the wheels is no push.
            foreach (var driver in (PeerWorld[])[ann, bob]) fastest = MathF.Max(fastest, driver.Ask(static () => (Own.Velocity with { Y = 0 }).Length()));
        }
        // Shows that Ann's jump has reached Bob's game; otherwise the low speed would prove
        // nothing.
        Assert.InRange(bob.Ask(static () => VehicleManager.All.First(static car => !car.HasRuntimeStateAuthority).Transform.Position.Z), 20.8f, 21.2f);
        Assert.InRange(fastest, 0, 0.5f);

        static void DriveTo(float z) => Own.Teleport(Own.Position with { Z = z }, Quaternion.Identity);
    }

    /// <summary>
    /// Ann has just come to Bob, and they set off together, she a little ahead. His game shows her where she was a moment ago: inside his own car.
    /// </summary>
    [Fact]
    public void A_car_stays_intangible_for_a_player_whose_own_car_still_overlaps_it()
    {
        using var town = new PeerTown(RoadQuality.Everyday);
        // At 20 m/s, news that is 0.25 s old shows Ann 5 m too far back, which is just where Bob
        // is.
        var (ann, bob) = Meet(town, ahead: 5);
        ann.Do(static () => IntangibilityUtility.RequestPhaseFor(VehicleManager.UsedInstance!, 1, 0.15f));
        town.Run(0.5);
        ann.Do(Roll);
        bob.Do(Roll);
        for (float time = 0; time < 2; time += TestDrive.Step)
        {
            float before = bob.Ask(static () => Own.Velocity.Z);
            town.Run(TestDrive.Step);
            Assert.InRange(bob.Ask(static () => Own.Velocity.Z), before - 0.5f, before + 0.5f);
        }
        // In Ann's own game the phase is over, so it is Bob's game that has to keep her car from
        // pushing his.
        Assert.False(ann.Ask(static () => VehicleManager.UsedInstance!.IsIntangible));

        static void Roll()
        {
            Own.Wake();
            Own.Velocity = new(0, 0, 20);
        }
    }

    /// <summary>Ann stands in the way of Bob, whose modified game ignores collisions.</summary>
    [Theory]
    [InlineData(60, true)]
    [InlineData(150, false)]
    public void A_car_at_an_impossible_speed_does_not_push_other_cars(float speed, bool isHit)
    {
        using var town = new PeerTown(RoadQuality.Everyday);
        var (ann, bob) = Meet(town, ahead: 30);
        float fastest = 0;
        for (int step = 0; step < 60; step++)
        {
            // Repeated in each step, so that contact or friction cannot slow Bob down. In his game
            // the cars pass through each other, so a push can only arise in Ann's game, from what
            // it is told about his car.
            bob.Do(Rush, speed);
            town.Run(TestDrive.Step);
            fastest = MathF.Max(fastest, ann.Ask(static () => Own.Velocity.Length()));
        }
        // The comparison with 10 comes first, then the equality. Ann never drives, so a speed
        // above 10 means that she was hit.
        Assert.True(isHit == fastest > 10, $"{fastest} m/s");

        static void Rush(float speed)
        {
            foreach (var car in VehicleManager.All) IntangibilityUtility.ApplyLocal(car, true);
            Own.Velocity = new(0, 0, speed);
        }
    }

    /// <summary>Both drive on, and must be equally far apart in both games.</summary>
    [Fact]
    public void A_car_rammed_from_behind_is_pushed_forward()
    {
        using var town = new PeerTown(RoadQuality.Everyday);
        var (ann, bob) = Meet(town, ahead: 12);
        float fastest = 0;
        for (int step = 0; step < 400; step++)
        {
            // Both keep 15 m/s until Bob speeds up to 25 at step 250. From step 280 on nobody sets
            // a speed, or Ann's would be overwritten and the push lost. She must then exceed her
            // own 15 clearly, but hardly Bob's 25.
            if (step < 280) ann.Do(Roll, 15f);
            if (step < 280) bob.Do(Roll, step < 250 ? 15f : 25f);
            town.Run(TestDrive.Step);
            fastest = MathF.Max(fastest, ann.Ask(static () => Own.Velocity.Length()));
        }
        Assert.InRange(fastest, 18, 26);

        static void Roll(float speed) => Own.Velocity = new(0, 0, speed);
    }

    /// <summary>They start together, and on the way Ann's connection hangs once.</summary>
    [Fact]
    public void A_car_driving_alongside_does_not_jump_when_its_connection_hangs()
    {
        using var town = new PeerTown(RoadQuality.Everyday);
        var (ann, bob) = Meet(town, ahead: 6);
        ann.Do(static () => Own.Teleport(new(3.5f, 0.05f, 10), Quaternion.Identity));
        town.Run(5);
        float before = bob.Ask(Seen), longest = 0;
        for (int step = 0; step < 400; step++)
        {
            // The speed grows by 0.1 m/s a step and reaches 20 at step 200, so the break at step
            // 230 comes at full speed.
            foreach (var driver in (PeerWorld[])[ann, bob]) driver.Do(Roll, MathF.Min(step * 0.1f, 20));
            if (step == 230) PeerTown.Interrupt(ann, seconds: 0.35);
            town.Run(TestDrive.Step);
            float now = bob.Ask(Seen);
            longest = MathF.Max(longest, MathF.Abs(now - before));
            before = now;
        }
        // At 20 m/s, 0.35 s are 7 m, so catching up in one leap would exceed 2. The lower limit
        // proves that the car was seen moving at all.
        Assert.InRange(longest, 0.3f, 2); // m in one step

        static float Seen() => VehicleManager.All.First(static car => !car.HasRuntimeStateAuthority).Transform.Position.Z;

        static void Roll(float speed)
        {
            Own.Wake();
            Own.Velocity = new(0, 0, speed);
        }
    }

    /// <summary>
    /// The car that the asking peer simulates itself. First throws if there is none, so this cannot
    /// be used once authority has been given up.
    /// </summary>
    static Rigidbody Own => VehicleManager.All.First(static car => car.HasRuntimeStateAuthority).vehicleRigidbody;

    /// <summary>
    /// Advances the single world in fixed steps, rounding a part of a step up to a whole one. Peers
    /// in a town are moved by town.Run instead.
    /// </summary>
    static void Run(float seconds)
    {
        for (float time = 0; time < seconds; time += TestDrive.Step) GameLoop.Step(TestDrive.Step);
    }
}
