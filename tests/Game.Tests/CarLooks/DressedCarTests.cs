/*
 * Fits parts and paint to real cars in a simulated menu and checks what then hangs on them. Arrive
 * builds a car and WaitFor steps frames until it is shown; a test then changes ids in its
 * CarValuesManager, and Until steps on until the scene has followed. Below and Count look through
 * the objects under the car by name. Errors written to the log are gathered in faults, which
 * several tests expect to be empty at the end.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Parts;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Scenes.Workbench;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Tests.CarLooks;

/// <summary>Real cars whose parts and paint are changed.</summary>
public sealed class DressedCarTests : IDisposable
{
    static readonly Lazy<GameContent> content = new(() => new());
    /// <summary>
    /// Holds the error lines of one test. An error fails only those tests that check this list.
    /// </summary>
    readonly List<string> faults = [];

    /// <summary>
    /// Catalogues and car content are registered before a car is built from them. Listening starts
    /// last, so errors during this setup are not gathered.
    /// </summary>
    public DressedCarTests()
    {
        GameLoop.Begin();
        GameState.IsInMenu = true;
        new SceneObject("catalogues").Add<GlobalReferencesInstaller>(holder => holder.content = content.Value);
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = content.Value.Cars);
        CarContent.RegisterContent();
        Log.Written += Listen;
    }

    /// <summary>
    /// Log.Written outlives the test, so without the removal it would go on calling this instance
    /// during later tests.
    /// </summary>
    public void Dispose()
    {
        Log.Written -= Listen;
        GameLoop.Begin();
    }

    void Listen(LogLevel level, string line)
    {
        if (level == LogLevel.Error) faults.Add(line);
    }

    /// <summary>
    /// Returns at once, while the car may still be hidden; call WaitFor before looking at its
    /// parts.
    /// </summary>
    static CarManager Arrive(CarScriptableData model)
    {
        GameLoop.Step(1f / 60); // later awaits continue in the game's loop; in the test's own context they would never finish
        var hub = Templates.Build(() => CarTemplate.Build(model, CarChassis.Of(model))).Get<CarManager>()!;
        hub.carValuesManager.InitializeCar();
        return hub;
    }

    /// <summary>
    /// Runs at least five frames, so a flag that is still clear at the very start does not end the
    /// wait too early. The sleep gives loading outside the game loop some real time, as the steps
    /// alone take hardly any.
    /// </summary>
    static void WaitFor(CarManager hub)
    {
        int frames = 0;
        do
        {
            GameLoop.Step(1f / 60);
            Thread.Sleep(1);
            Assert.True(++frames < 5000, $"{hub.Name} stays hidden");
        }
        while (frames < 5 || hub.carContentLoader!.IsVisualSuppressed);
    }

    [Fact]
    public void Every_car_can_carry_a_part_in_every_slot()
    {
        foreach (var model in content.Value.Cars.Cars)
        {
            var hub = Arrive(model!);
            WaitFor(hub);
            WornCarScene.WearEverything(hub.carValuesManager);
            var sockets = hub.carSocketManager!;
            Until(() => Count(hub, "FlagPrefab") == 1 && Count(hub, "rim_15") == 4 && Count(hub, "disc_5") == 4 && Count(hub, "spoiler_2") == 1, hub);
            // Parts that arrive late or twice would show up in these further frames, before the
            // exact counts below.
            Step(20);
            Assert.Equal((4, 4, 4), (Count(hub, "rim_15"), Count(hub, "disc_5"), Count(hub, "caliper_3")));
            Assert.Equal(4, hub.carBodyKitManager!.GetSpawnedBodyKitParts().Length);
            foreach (var part in hub.carBodyKitManager.GetSpawnedBodyKitParts()) ShakeSkinOf(part);
            // A car without exhaust sockets may have no list at all, which counts as 0 pipes.
            int pipes = sockets.GetSockets(CarSocketType.Exhausts)?.Count ?? 0;
            // Checks two things at once: a car has exhaust sockets exactly if it is not electric,
            // and each socket carries one exhaust. An electric car must therefore give (false, 0).
            Assert.Equal((model!.vehicleType != VehicleType.EV, pipes), (pipes > 0, Count(hub, "exhaust_004"))); // nitro and backfire are shown there
            Assert.Equal((1, 1, 1, 1), (Count(hub, "towbar_0"), Count(hub, "fronthood_0"), Count(hub, "headhood_1"), Count(hub, "FlagPrefab")));
            // The sockets come in pairs, and each pair carries two lights.
            Assert.Equal(sockets.GetPairedSockets(CarSocketType.StrobeLights)!.Count * 2, Count(hub, "strobe_1"));
            hub.Object.Destroy();
        }
        Assert.Empty(faults);
    }

    /// <summary>A friend's game may be newer, or have custom parts.</summary>
    [Fact]
    public void Unknown_parts_of_a_car_are_shown_as_its_stock_parts()
    {
        const int Newer = 999;
        var hub = Arrive(content.Value.Cars.Cars.First(static model => model!.carId == "hatch")!);
        WaitFor(hub);
        var values = hub.carValuesManager;
        // Remembers the stock car as a sorted list of object names and as the dress made from its
        // values, before anything is changed.
        var (built, onCard) = (Outfit(), CarDress.Of(values.CopyLiveVisual(), "hatch"));
        WornCarScene.WearEverything(values);
        // The other parts must be seen on the car first; otherwise the comparison with the stock
        // outfit could succeed before anything had happened.
        Until(() => Count(hub, "FlagPrefab") == 1 && Count(hub, "rim_15") == 4, hub);
        values.FrontWheel = values.RearWheel = values.RearWheel with { rimId = Newer };
        (values.BrakeDiscId, values.BrakeCaliperId, values.SpoilerId, values.ExhaustId, values.FlagId) = (Newer, Newer, Newer, Newer, Newer);
        (values.FrontBumperId, values.RearBumperId, values.SideSkirtId, values.FenderId) = (Newer, Newer, Newer, Newer);
        (values.TowbarId, values.FrontHoodId, values.HeadHoodId) = (Newer, Newer, Newer);
        (values.StrobeLightId, values.LightbarId, values.NeonLightId) = (Newer, Newer, Newer);
        Until(() => Outfit() == built, hub);
        var seen = CarDress.Of(values.CopyLiveVisual(), "hatch");
        // The colours of strobe and neon are taken from the first dress, which leaves them out of
        // the comparison.
        Assert.Equal(onCard, seen with { StrobeColor = onCard.StrobeColor, NeonColor = onCard.NeonColor });
        Assert.Empty(faults);

        // Sorting makes the order of children irrelevant, while a part that is there twice still
        // changes the text.
        string Outfit() => string.Join(' ', Below(hub.Object).Select(static thing => thing.Name).Order(StringComparer.Ordinal));
    }

    [Fact]
    public void Roof_and_fender_accessories_are_hidden_in_the_interior_view()
    {
        var hub = Arrive(content.Value.Cars.Cars.First(static model => model!.carId == "roadster")!);
        WaitFor(hub);
        var views = hub.vehicleManager.vehicleVisualChanger;
        (string Name, Action<CarValuesManager> PutOn)[] parts =
        [
            ("headhood_1", static values => values.HeadHoodId = 1), ("lightbar_1", static values => values.LightbarId = 1),
            ("FlagPrefab", static values => values.FlagId = 0),
        ];
        // Starting inside covers parts that are fitted while hidden; the two later rounds cover
        // parts already there when the view changes.
        foreach (bool isInside in (bool[])[true, false, true])
        {
            views.ChangeVisual(isInside);
            Until(() => views.IsInteriorView == isInside, hub);
            foreach (var (name, putOn) in parts)
            {
                putOn(hub.carValuesManager); // in the first round while sitting inside
                Until(() => Count(hub, name) == 1, hub);
                // The name is in both tuples only so that a failure tells which part it was.
                Assert.Equal((name, !isInside), (name, Below(hub.Object).Single(thing => thing.Name == name).IsActive));
            }
        }
    }

    [Fact]
    public void The_neon_light_of_a_hidden_car_is_off()
    {
        var hub = Arrive(content.Value.Cars.Cars[0]!);
        WaitFor(hub);
        hub.carValuesManager.NeonLightId = 0;
        Until(() => hub.Object.FindInChildren<Underglow>() != null, hub);
        var neon = hub.Object.FindInChildren<Underglow>()!;
        // Hiding comes first, then showing again. No frame is stepped in between, so the light has
        // to follow within the call itself.
        foreach (bool isThere in (bool[])[false, true])
        {
            hub.chunkPresentationController.SetPresentationActive(isThere);
            Assert.Equal(isThere, neon.Object.IsActive);
        }
    }

    [Fact]
    public void A_fitted_hood_part_replaces_the_built_in_scoop_of_the_bonnet()
    {
        var hub = Arrive(content.Value.Cars.Cars.First(static model => model!.carId == "muscle")!);
        WaitFor(hub);
        var scoop = Below(hub.Object).Single(static thing => thing.Name == PartName.Scoop);
        Assert.True(scoop.IsActive);
        // Id 0 is a real part, fronthood_0, and -1 further down takes it off again.
        hub.carValuesManager.FrontHoodId = 0;
        Until(() => Count(hub, "fronthood_0") == 1 && !scoop.IsActive, hub);
        hub.carValuesManager.FrontHoodId = -1;
        Until(() => Count(hub, "fronthood_0") == 0 && scoop.IsActive, hub);
    }

    [Fact]
    public void The_paint_shop_offers_a_hood_part_only_if_it_can_be_painted()
    {
        var hub = Arrive(content.Value.Cars.Cars.First(static model => model!.carId == "pickup")!);
        WaitFor(hub);
        // Pairs of hood id and expected number of paint entries. Bare metal comes again after a
        // paintable part, so an entry left over from that part would be noticed. For -1 the name
        // matches nothing, so there only the number of entries decides.
        foreach (var (hood, offered) in ((int, int)[])[(2, 0), (1, 1), (2, 0), (0, 1), (-1, 0)]) // 2 is bare metal
        {
            hub.carValuesManager.FrontHoodId = hood;
            Until(() => Count(hub, $"fronthood_{hood}") == (hood < 0 ? 0 : 1) && hub.carPaintManager.CustomPaintEntryCount == offered, hub);
        }
    }

    [Fact]
    public void The_bonnet_camera_rises_above_a_tall_hood_part()
    {
        var hub = Arrive(content.Value.Cars.Cars.First(static model => model!.carId == "pickup")!);
        WaitFor(hub);
        var eye = hub.Object.Get<VehicleCameraHolder>()!.cameraReferences.First(static view => !view.isInterior).Transform;
        float bare = eye.LocalPosition.Y;
        hub.carValuesManager.FrontHoodId = 2; // a tall box of throttles
        Until(() => eye.LocalPosition.Y > bare + 0.1f, hub);
        hub.carValuesManager.FrontHoodId = -1;
        // Asks for exactly the old height, so rises that add up from part to part would be found.
        Until(() => eye.LocalPosition.Y == bare, hub);
    }

    /// <summary>Deforms the skin as a scratch does; number plates and exhausts must stay where they are.</summary>
    static void ShakeSkinOf(BodyKitPart part)
    {
        // The fixed seed gives the same shaking in each run, so a failure can be repeated.
        var dice = new Random(1);
        foreach (var binding in part.socketBindings)
        {
            var place = binding.socket!.Position;
            // Works on a copy, so the vertices of the mesh itself keep their places.
            var skin = binding.targetMesh!.Mesh!.Vertices.ToArray();
            // Each coordinate moves by at most 0.5 mm, so a vertex moves less than 1 mm. A socket
            // that then jumps 2 cm or more is placed in a way that magnifies small dents.
            for (int i = 0; i < skin.Length; i++)
                skin[i].Position += new Vector3(dice.NextSingle() - 0.5f, dice.NextSingle() - 0.5f, dice.NextSingle() - 0.5f) * 0.001f;
            binding.UpdateSocket(skin);
            var jump = binding.socket.Position - place;
            Assert.True(jump.Length() < 0.02f, $"{binding.socket.Object.Name} of the {part.Name} jumps by {jump}");
        }
    }

    /// <summary>A player who clicks quickly through the bumpers sees exactly one at any moment, and in the end the last one.</summary>
    [Fact]
    public void Fast_part_changes_always_leave_exactly_one_part_fitted()
    {
        content.Value.Cars.TryGetCarById("hatch", out var model);
        var hub = Arrive(model!);
        WaitFor(hub);
        for (int click = 0; click < 12; click++)
        {
            (hub.carValuesManager.FrontBumperId, hub.carValuesManager.SpoilerId) = (click % 3, click % 4 - 1);
            // Between clicks 0 to 3 frames pass, so some changes meet a part that is still being
            // fitted. Click 4 sets spoiler -1 and is followed by click 5 with no frame between;
            // that one sets spoiler 0 and steps once.
            for (int frame = 0; frame < click % 4; frame++)
            {
                Step(1);
                Assert.Equal(4, hub.carBodyKitManager!.GetSpawnedBodyKitParts().Length);
                Assert.Equal(1, Below(hub.Object).Count(static thing => thing.Name.StartsWith("spoiler", StringComparison.Ordinal)));
            }
        }
        // The last click is 11, and 11 % 4 - 1 = 2, so only spoiler_2 may remain.
        Until(() => Count(hub, "spoiler_2") == 1, hub);
        var bumper = hub.carBodyKitManager!.GetSpawnedBodyKitParts()[0];
        // The plate's socket must belong to the bumper now fitted and not to one that was replaced
        // on the way.
        Assert.True(hub.carSocketManager!.GetSocket(CarSocketType.LicensePlateFront) is { } plate && bumper.Owns(plate));
        // With -2 the car has no spoiler object at all.
        hub.carValuesManager.SpoilerId = -2;
        Until(() => Below(hub.Object).All(static thing => !thing.Name.StartsWith("spoiler", StringComparison.Ordinal)), hub);
        Assert.Empty(faults);
    }

    /// <summary>A wing has the body's colour until it gets one of its own.</summary>
    [Fact]
    public void A_spoiler_has_the_body_colour_until_it_is_painted_separately()
    {
        content.Value.Cars.TryGetCarById("coupe", out var model);
        var hub = Arrive(model!);
        WaitFor(hub);
        var paints = hub.carPaintManager!;
        int wing = paints.GetGroupIndexForMaterialName("Custom/spoiler");
        // Painting the body first shows that a wing fitted later takes over the present colour,
        // while the next repaint shows that it keeps following.
        Paint(0, new("#445566")); // before there is a wing
        hub.carValuesManager.SpoilerId = 3;
        Until(() => Count(hub, "spoiler_3") == 1, hub);
        Assert.Equal(ColorOf(0), ColorOf(wing));
        Paint(0, new("#112233"));
        Assert.Equal(ColorOf(0), ColorOf(wing));
        Paint(wing, new("#FF0000"));
        // Once the wing has its own colour, painting the body must leave it alone.
        Paint(0, new("#00FF00"));
        Assert.Equal((new NetworkColor("#00FF00").ToColor(), new NetworkColor("#FF0000").ToColor()), (ColorOf(0), ColorOf(wing)));

        // Reads the colour from the group's material, so it compares what is drawn and not the
        // stored values.
        Vector4 ColorOf(int group) => paints.rendererGroups[group].sharedMaterial!.GetColor("_BaseColor");

        void Paint(int group, NetworkColor color)
        {
            // The old paint is read before SetPaint replaces it, because passing the edit on to
            // linked groups needs it.
            var before = hub.carValuesManager.GetPaint(group);
            hub.carValuesManager.SetPaint(group, before with { color = color });
            paints.PropagatePaintEditToLinks(group, before);
            paints.ApplyVisualProperties();
        }
    }

    [Fact]
    public void A_plate_stays_blank_after_its_owner_has_removed_the_number()
    {
        content.Value.Cars.TryGetCarById("hatch", out var model);
        var hub = Arrive(model!);
        // Makes the car an owned one but gives it no number.
        hub.carValuesManager.ownedCarKey = "hatch~1";
        WaitFor(hub);
        hub.carLicensePlateManager.ApplyPlateOverlay();
        // Waits until a plate has a picture whose bytes are all 255, which is plain white; any
        // printed sign would leave darker ones.
        Until(() => Printed() is var picture && picture != null && picture.Pixels.All(static part => part == 255), hub);

        Texture? Printed() => hub.carLicensePlateManager.TryGetAnyPlate(out var plate) ? plate.plateRenderer!.Materials[0]!.GetTexture("_BaseMap") : null;
    }

    [Fact]
    public void Paint_from_older_saves_is_applied_to_the_right_surface()
    {
        content.Value.Cars.TryGetCarById("coupe", out var model);
        var values = Arrive(model!).carValuesManager;
        PaintDataJson Saved(string group, string color) =>
            new(new(new(color), MaterialType.Matte, BaseMaterialType.CustomizableMaterial)) { groupName = group };
        // The leather comes first on purpose: going by position would give its colour to group 0.
        // The names must lead the body's paint to group 0 and the leather's to group 3.
        values.ApplyPaints([Saved("Leather", "#010203"), Saved("Body", "#A0B0C0")]);
        Assert.Equal((new NetworkColor("#A0B0C0"), new NetworkColor("#010203")), (values.GetPaint(0).color, values.GetPaint(3).color));
    }

    static void Step(int frames)
    {
        for (int i = 0; i < frames; i++) GameLoop.Step(1f / 60);
    }

    /// <summary>
    /// Looks before it steps, so a condition that already holds returns without a frame. After a
    /// change, wait for something that was not true before it. On giving up after 3000 frames it
    /// lists the names of all objects on the car.
    /// </summary>
    static void Until(Func<bool> isTrue, CarManager hub)
    {
        for (int frame = 0; !isTrue(); frame++)
        {
            Step(1);
            Thread.Sleep(1);
            Assert.True(frame < 3000, $"{hub.Name} wears {string.Join(", ", Below(hub.Object).Select(static thing => thing.Name).Distinct())}");
        }
    }

    static int Count(CarManager hub, string name) => Below(hub.Object).Count(thing => thing.Name == name);
    /// <summary>
    /// Goes through all depths, each object before its own children and without the root. Hidden
    /// objects are included, which the tests for hidden parts rely on.
    /// </summary>
    static IEnumerable<SceneObject> Below(SceneObject root) => root.Children.SelectMany(static child => Below(child).Prepend(child));
}
