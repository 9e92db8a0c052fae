/*
 * Checks the generated car models: their parts, lights, wheels, seats, mirrors, triangle counts,
 * paint mapping and file format. BuiltCars builds the whole fleet once, and most tests run once
 * per design id from Ids and look up the finished car and its kits there. Wheel meshes are built
 * separately, on first use. The limits are in metres and in the car's own axes, where negative X
 * is left, positive Z is the front and the ground is at Y 0.
 */
using System.Collections.Concurrent;
using Kestrava.Baker.Cars;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Cars.Wheels;
using Kestrava.Engine.Drawing;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Tests.CarLooks;

/// <summary>All cars, built once for these tests.</summary>
public sealed class BuiltCars
{
    /// <summary>
    /// Two designs are built at a time, so entries are added from two threads, which a plain
    /// Dictionary does not allow.
    /// </summary>
    readonly ConcurrentDictionary<string, (CarModel, CarPart[][])> built = [];

    public BuiltCars() => Parallel.ForEach(Fleet.All, new() { MaxDegreeOfParallelism = 2 }, design => built[design.Id] = CarFactory.Build(design));

    public (CarModel Car, CarPart[][] Kits) this[string id] => built[id];
}

/// <summary>
/// xUnit makes a new instance for each case but hands them all the same BuiltCars, so a test must
/// not change a car it gets from there.
/// </summary>
public class BakedCarsTests(BuiltCars cars) : IClassFixture<BuiltCars>
{
    static readonly Lazy<GameContent> content = new(() => new());

    public static TheoryData<string> Ids => new(Fleet.All.Select(design => design.Id));

    static CarPart Part(CarModel car, string name) => car.FindPart(name) ?? throw new($"{car.Id} has no {name}");

    [Theory, MemberData(nameof(Ids))]
    public void Every_car_has_all_parts_sockets_and_lights(string id)
    {
        var (car, kits) = cars[id];
        Assert.True(id.Length <= 19);
        foreach (string name in (string[])[PartName.Body, PartName.Bonnet, PartName.Windscreen, PartName.Mirrors, PartName.Interior,
            PartName.SteeringWheel,
            PartName.FrontDoorLeft, PartName.FrontDoorRight, PartName.FrontBumper, PartName.RearBumper, PartName.SideSkirts])
            Assert.True(Part(car, name).Levels[0].Triangles > 20, $"{id}: {name} is empty");
        foreach (string name in (string[])[PartName.Bonnet, PartName.SteeringWheel, PartName.FrontDoorLeft, PartName.FrontDoorRight])
            Assert.NotNull(Part(car, name).Hinge);
        foreach (string socket in (string[])["socket_fronthood", "socket_headhood", "socket_lightbar"])
            Assert.NotNull(Part(car, PartName.Body).FindSocket(socket));
        // The stock parts are checked like one more kit, because a plate, a tow bar and a flag
        // need their sockets whichever set is fitted.
        foreach (var parts in kits.Append(car.Parts))
        {
            var rear = parts.First(part => part.Name == PartName.RearBumper);
            Assert.NotNull(rear.FindSocket("socket_licenseplate"));
            Assert.NotNull(rear.FindSocket("socket_towbar"));
            Assert.NotNull(parts.First(part => part.Name == PartName.Fenders).FindSocket("socket_flag"));
        }
        // Each level of detail needs triangles for each role, or a light would vanish when the car
        // is drawn at that level.
        foreach (var role in Enum.GetValues<CarLightRole>())
            for (int level = 0; level < CarPart.LevelCount; level++)
                Assert.True(car.Parts.Any(part => part.Lights.Any(light => light.Role == role && light.Levels[level].Triangles > 0)),
                    $"{id} has no light for {role} at level {level}");
        // Multiplying by end turns the comparison round: with -1, a light that points to negative
        // Z gives a positive product and counts as one behind.
        foreach (int end in (int[])[-1, 1]) // those behind also show that it reverses
            for (int level = 0; level < CarPart.LevelCount; level++)
                Assert.True(car.Parts.Any(part => part.Lights.Any(light => light.Role == CarLightRole.LeftSignal && light.Direction.Z * end > 0
                    && light.Levels[level].Triangles > 0)), $"{id} shows no signal {(end > 0 ? "in front" : "behind")} at level {level}");
    }

    [Theory, MemberData(nameof(Ids))]
    public void Wheels_touch_the_ground_and_match_the_games_tables(string id)
    {
        var car = cars[id].Car;
        Assert.True(content.Value.Cars.TryGetCarById(id, out var model));
        Assert.Equal(model.ToCarValuesData().visual!.rearWheel, car.RearWheels);
        // Anchors 0 and 1 are the front wheels. An anchor as high as the wheel's radius puts the
        // tyre exactly on the ground.
        for (int i = 0; i < 4; i++)
        {
            Assert.Equal(CarRimManager.CalculateWheelRadius(i < 2 ? car.FrontWheels : car.RearWheels), car.WheelAnchors[i].Y, 0.0001f);
            Assert.Equal(i % 2 == 0, car.WheelAnchors[i].X < 0); // even ones are on the left
            Assert.Equal(i < 2, car.WheelAnchors[i].Z > 0);
        }
        Assert.True(car.Low.Y > 0.05f, $"{id} touches the ground");
    }

    static readonly Lazy<Dictionary<string, Mesh>> wheelParts =
        new(static () => WheelParts.All().ToDictionary(static part => part.Name, static part => part.Build(0).ToMesh(part.Name)));

    /// <summary>
    /// Compares the index lists in order, so both meshes must join the same vertex numbers into
    /// triangles, while the vertices themselves may differ.
    /// </summary>
    [Fact]
    public void Low_and_tall_tyre_meshes_have_the_same_triangles() =>
        Assert.Equal(wheelParts.Value["Tire"].Indices, wheelParts.Value["Tire_tall"].Indices);

    [Theory, MemberData(nameof(Ids))]
    public void Brakes_do_not_stick_out_through_any_rim(string id)
    {
        // Width of the rings in which brake and rim are compared. A vertex at y 0.12 and z 0.09
        // with scale 1 is 0.15 m from the axle, and 0.15 / 0.02 = 7.5 is cut to ring 7, from 0.14
        // to 0.16 m.
        const float ring = 0.02f; // metres
        var car = cars[id].Car;
        // A disc diameter of 245 gives scale 1. Brakes grow equally in width and height, while a
        // rim takes its height from the tyre's diameter and its width from the tyre's width.
        float brake = car.BrakeDiscDiameter / 245, up = car.FrontWheels.tireDiameter / TireShape.REFERENCE_RIM_DIAMETER_IN;
        float across = car.FrontWheels.tireWidth * 0.8f / TireShape.REFERENCE_TIRE_WIDTH_MM;
        // A name ending in an underscore takes in the parts that begin with it, here discs and
        // calipers together. A rim is matched by its full name, as rim_1 would otherwise also take
        // in rim_15.
        var brakes = Outline("disc_", "caliper_", brake, brake);
        foreach (string rim in wheelParts.Value.Keys.Where(static name => name.StartsWith("rim_")))
        {
            // The negative width mirrors the rim, so that a larger value means further out for it
            // as well as for the brakes.
            var face = Outline(rim, rim, -across, up);
            // A ring in which the rim has no vertex is skipped, as there is nothing to compare
            // with.
            foreach (var (radius, stands) in brakes)
                if (face.TryGetValue(radius, out float before)) Assert.True(stands < before, $"{id}, {rim}: {stands} before {before} m at {radius * ring} m");
        }

        // how far out it stands in each ring round the axle
        Dictionary<int, float> Outline(string name, string orName, float wide, float high) => wheelParts.Value
            .Where(part => part.Key == name || name.EndsWith('_') && (part.Key.StartsWith(name) || part.Key.StartsWith(orName)))
            .SelectMany(static part => part.Value.Vertices)
            .GroupBy(vertex => (int)(new Vector2(vertex.Position.Y, vertex.Position.Z).Length() * high / ring), vertex => vertex.Position.X * wide)
            .ToDictionary(static places => places.Key, static places => places.Max());
    }

    [Theory, MemberData(nameof(Ids))]
    public void The_driver_fits_under_the_roof_and_reaches_the_steering_wheel(string id)
    {
        var car = cars[id].Car;
        var driver = car.Seats[0];
        Assert.True(driver.Drives && driver.Hips.X < 0, "the driver sits on the left");
        Assert.InRange(car.SteeringWheel.Center.Z - driver.Hips.Z, 0.3f, 0.5f);
        // Leaning back lowers the head by the cosine: at a recline of 25 degrees, 0.86 m of body
        // rises only about 0.78 m above the hips.
        float head = driver.Hips.Y + 0.86f * MathF.Cos(driver.Recline * MathF.PI / 180);
        if (id != "roadster") Assert.True(head < car.High.Y, $"{id}: a head at {head} m under a roof at {car.High.Y} m");
    }

    [Theory, MemberData(nameof(Ids))]
    public void The_door_mirror_shows_the_road_behind_up_to_the_horizon(string id)
    {
        var car = cars[id].Car;
        var eyes = car.Cameras.First(static camera => camera.Name == "Cockpit").Position;
        // Follows the driver's look to each corner of the left mirror and reflects it there.
        // Dividing by -Z gives the sideways and upward slope per metre behind the car, so 0 is
        // level and straight back.
        var seen = Part(car, PartName.Mirrors).Levels[0].Vertices.Where(static corner => (Surface)corner.Surface == Surface.Mirror && corner.Position.X < 0)
            .Select(corner => Vector3.Reflect(corner.Position - eyes, corner.Normal)).Select(static way => new Vector2(way.X, way.Y) / -way.Z).ToArray();
        // The lowest look must fall by 0.03 to 0.3 m per metre, which shows road: at 0.1, eyes 1.1
        // m up meet the ground 11 m behind. The highest must end just above the horizon.
        Assert.InRange(seen.Min(static way => way.Y), -0.3f, -0.03f);
        Assert.InRange(seen.Max(static way => way.Y), 0.01f, 0.2f);
        Assert.InRange(seen.Max(static way => way.X), -0.03f, 0.1f); // the view begins beside the driver's own car
    }

    [Theory, MemberData(nameof(Ids))]
    public void Every_car_stays_within_its_triangle_budget(string id)
    {
        int[] most = [62_000, 10_000, 2_900];
        // Adds up the car's own parts at each level; the parts in the kits are not counted.
        for (int level = 0; level < most.Length; level++)
        {
            int triangles = cars[id].Car.Parts.Sum(part => part.Levels[level].Triangles);
            Assert.True(triangles <= most[level], $"{id} has {triangles} triangles in level {level}");
        }
    }

    [Theory, MemberData(nameof(Ids))]
    public void Painted_surfaces_are_mapped_to_the_texture_sheet_of_their_side(string id)
    {
        var (car, kits) = cars[id];
        int wrong = 0, all = 0;
        foreach (var mesh in kits.Append(car.Parts).SelectMany(parts => parts).Select(part => part.Levels[0]))
        {
            foreach (var vertex in mesh.Vertices.Where(vertex => (Surface)vertex.Surface == Surface.Paint))
            {
                Assert.InRange(vertex.Uv.X, -0.02f, 1.02f);
                Assert.InRange(vertex.Uv.Y, -0.02f, 1.02f);
                var sheet = PaintSheets.At(vertex.Uv * PaintSheets.Side);
                // Corners within 0.1 m of the middle may lie on either sheet, since the two sides
                // meet there.
                if (sheet == PaintSheet.Left && vertex.Position.X > 0.1f || sheet == PaintSheet.Right && vertex.Position.X < -0.1f) wrong++;
                all++;
            }
        }
        // The division is in whole numbers: of 100,000 corners at most 199 may be wrong. With
        // fewer than 500 the limit is 0 and the test fails, so a car almost without paint is
        // noticed too.
        Assert.True(wrong < all / 500, $"{wrong} of {all} painted corners lie on the sheet of the other side");
    }

    [Theory]
    [InlineData("hatch")]
    [InlineData("pickup")]
    [InlineData("roadster")]
    public void Building_the_same_design_twice_gives_the_same_bytes(string id)
    {
        static byte[] Bytes((CarModel Car, CarPart[][] Kits) built)
        {
            var memory = new MemoryStream();
            var file = new BinaryWriter(memory);
            CarFile.Write(file, built.Car);
            foreach (var part in built.Kits.SelectMany(parts => parts)) CarFile.Write(file, part);
            return memory.ToArray();
        }
        // Compares a car from the shared build, where two are made at a time, with one built
        // alone, so a result that depends on timing or unseeded chance shows up.
        Assert.Equal(Bytes(cars[id]), Bytes(CarFactory.Build(Fleet.All.First(design => design.Id == id))));
    }

    [Fact]
    public void A_car_file_is_read_back_unchanged()
    {
        var car = cars["coupe"].Car;
        string path = Path.GetTempFileName();
        try
        {
            // The writer is disposed at the end of this statement, before LoadCar opens the same
            // path.
            using (var file = new BinaryWriter(File.Create(path))) CarFile.Write(file, car);
            var read = CarFile.LoadCar(path);
            Assert.Equal((car.Id, car.SteeringWheel, car.Colors, car.RearWheels),
                (read.Id, read.SteeringWheel, read.Colors, read.RearWheels));
            Assert.Equal(car.Seats, read.Seats);
            Assert.Equal(car.PaintWays, read.PaintWays);
            Assert.Equal(car.Parts.Select(part => (part.Name, part.Hinge)), read.Parts.Select(part => (part.Name, part.Hinge)));
            Assert.Equal(Part(car, PartName.Body).Levels[0].Vertices, Part(read, PartName.Body).Levels[0].Vertices);
        }
        finally
        {
            File.Delete(path);
        }
    }

    [Fact]
    public void A_design_value_out_of_range_is_rejected_by_name()
    {
        // The message has to name the design, the property and the value, so that the wrong entry
        // can be found among all designs.
        var refused = Assert.Throws<ArgumentOutOfRangeException>(() => CarFactory.Build(Fleet.Saloon with { Width = 18.5f }));
        Assert.Contains("saloon: Width is 18.5", refused.Message);
        Assert.Throws<ArgumentOutOfRangeException>(() => CarFactory.Build(Fleet.Saloon with { Rim = 16 }));
        // NaN is neither below a minimum nor above a maximum, so a range check passes it unless it
        // asks whether the value lies inside.
        Assert.Throws<ArgumentOutOfRangeException>(() => CarFactory.Build(Fleet.Saloon with { Height = float.NaN }));
    }
}
