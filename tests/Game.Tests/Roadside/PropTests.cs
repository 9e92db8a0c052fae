/*
 * Drives a car along a row of roadside things and checks what breaks, what stays and what comes
 * back. Place builds the row from the car's current position, so it has to be called before the
 * car moves off. Two independent counts are then compared: the impacts that the car raises,
 * gathered in hits, and the copies still standing in the instanced meshes, counted by Whole.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Driving;
using Kestrava.Game.Roadside.Props;
using Kestrava.Game.World;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Roadside;

/// <summary>A car that drives into things by the road.</summary>
public sealed class PropTests
{
    readonly TestDrive drive = new("coupe");
    readonly List<CarManager.CarPropImpactEvent> hits = [];

    /// <summary>
    /// xUnit creates a new instance for each case, so the car and the list of hits start fresh
    /// every time.
    /// </summary>
    public PropTests() => drive.Car.OnPropImpact += hits.Add;

    /// <summary>A row of things ahead of the car, some metres apart.</summary>
    SceneObject Place(string kind, int count, float apart, float aside = 0)
    {
        var start = drive.Body.Position with { Y = 0 };
        // Thing i stands 30 + i * apart ahead of the car: five things 8 apart are at 30, 38, 46,
        // 54 and 62.
        var places = Enumerable.Range(0, count).Select(i =>
            new ThingPlace(0, start + new Vector3(aside, 0, 30 + i * apart), 0.3f * i, 0, Vector3.One, Vector3.One));
        var world = new SceneObject("world");
        PropField.Show(new([kind], [.. places]), world);
        return world;
    }

    static int Whole(SceneObject world)
    {
        var looks = new List<InstancedMesh>();
        world.FindInChildren(looks);
        // M22 is the vertical term of the copy's matrix: 1 when it stands upright at full size,
        // less once it is tipped or shrunk.
        return looks.SelectMany(look => look.Copies).Count(copy => copy.Place.M22 > 0.99f);
    }

    [Theory]
    [InlineData("crate", 0, 5)]
    [InlineData("cone", 0, 5)]
    [InlineData("stop", 0, 5)]
    [InlineData("crate", 3, 0)] // beside the car
    [InlineData("lamp", -1.5f, 0)] // beside the car, whose roof passes below its arm
    public void A_fast_car_breaks_each_roadside_object_once_and_hardly_slows_down(string kind, float aside, int broken)
    {
        // Here "stop" only marks the case; the first model whose kind has topple set takes its
        // place.
        if (kind == "stop") kind = PropModel.Names.First(name => PropKind.Of(name).topple);
        var world = Place(kind, 5, 8, aside);
        Manoeuvres.Reach(drive, 100);
        float before = drive.Body.Velocity.Length();
        drive.Run(3.5f);
        Assert.True(broken == hits.Count, $"{hits.Count} hits, {Whole(world)} whole, "
            + $"at {drive.Body.Position} speed {before} {drive.Time} {PropImpactManager.Instance != null}");
        Assert.Equal(5 - broken, Whole(world));
        Assert.InRange(drive.Body.Velocity.Length(), before * 0.6f, before * 1.1f);
    }

    [Fact]
    public void Breaking_fifty_objects_allocates_little_memory_and_they_reappear_later()
    {
        var world = Place("crate", 50, 3);
        Manoeuvres.Reach(drive, 200);
        long before = GC.GetAllocatedBytesForCurrentThread();
        drive.Run(3, () => new(Gas: 1));
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 1 << 20); // nearly all of it is allocated only once per run of the game
        Assert.InRange(hits.Count, 40, 50);
        Assert.Equal(50 - hits.Count, Whole(world));

        // The row ends 30 + 49 * 3 = 177 ahead of the start; with the eye out at Z 600, the broken
        // crates must be whole again within two seconds.
        new SceneObject("eye").Add<Camera>().Transform.Position = new(0, 2, 600);
        drive.Run(2);
        Assert.Equal(50, Whole(world));
    }

    [Fact]
    public void What_a_car_has_knocked_over_stays_while_the_player_looks_at_it()
    {
        var world = Place("cone", 40, 3);
        var middle = drive.Body.Position with { Y = 2 } + new Vector3(0, 0, 30 + 20 * 3);
        new SceneObject("eye").Add<Camera>().Transform.SetPose(middle, Maths.Euler(0, 180, 0)); // back at the first half of the row
        Manoeuvres.Reach(drive, 100);
        drive.Run(6, () => new(Gas: 1));
        var cones = new List<PropDebris>();
        world.FindInChildren(cones);
        Assert.Equal(40, hits.Count);
        // The eye is 90 ahead of the start, so the limit is 59. Cones stand at 30 + 3 * i, and i =
        // 0 to 9 (30 to 57) lie before it, which makes ten.
        Assert.Equal(10, cones.Count(cone => cone.Owner is { } owner && owner.Middle.Z < middle.Z - 31)); // the next ones may fly past the eye
    }
}
