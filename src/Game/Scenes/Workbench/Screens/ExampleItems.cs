/*
 * Makes the item lists of the workshop's screens, mixing owned, locked and advert entries so that
 * their states can be compared. The lists are methods or computed properties, so each call or read
 * builds a new array and asks for its pictures again. Flag, Light and Shape fill in what the
 * entries of their lists share, and some entries then replace single values using with. Order
 * matters to callers: PurchaseFlow refers to the rims by index, 2 before the purchase and 0 after
 * it.
 */
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Liveries;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Workshop;
using SkiaSharp;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>What the workshop sells, for screens that are looked at alone.</summary>
static class ExampleItems
{
    /// <summary>
    /// Kits dresses this car for its photos. ExampleLiveries writes the same id out for itself, so
    /// a change here does not reach the liveries.
    /// </summary>
    const string Car = "coupe";

    /// <summary>
    /// The bytes are alpha, red, green, blue, so the leading FF makes it opaque. ExampleLiveries
    /// takes it as the body colour under its decals.
    /// </summary>
    public static readonly SKColor Red = new(0xFFB01322);

    /// <summary>The third is on the car, the fourth in the backpack, and an advert pays for the second.</summary>
    public static ListItem[] Rims(bool isBought = false) =>
    [
        new("Star", PartPhoto.Rim(3)) { Tier = StoreTier.B, Price = 5200, IsOwned = isBought },
        new("Lace", PartPhoto.Rim(7)) { Tier = StoreTier.C, Price = 4200, ForAdvert = true },
        new("Ten", PartPhoto.Rim(2)) { Tier = StoreTier.C, Price = 3200, IsOwned = true, Count = isBought ? 1 : 0 },
        new("Turbine", PartPhoto.Rim(6)) { Tier = StoreTier.D, Price = 2200, IsOwned = true, Count = 2 },
        new("Aero", PartPhoto.Rim(5)) { Tier = StoreTier.C, Price = 3600 },
        new("Twenty", PartPhoto.Rim(9)) { Tier = StoreTier.A, Price = 9800, Lock = ItemLockBadge.LevelLocked, Level = 16 },
        new("Fork", PartPhoto.Rim(8)) { Tier = StoreTier.S, Lock = ItemLockBadge.CrateLocked },
        new("Double Five", PartPhoto.Rim(1)) { Tier = StoreTier.D, Price = 1800 },
        new("Trio", PartPhoto.Rim(10)) { Tier = StoreTier.E, Price = 1400 },
        new("Trail", PartPhoto.Rim(4)) { Tier = StoreTier.E, Price = 1200 },
        new("Cover", PartPhoto.Rim(0)) { Tier = StoreTier.F, Price = 300 },
    ];

    /// <summary>
    /// The caller's colour goes into all eight photos, so only the material differs between them.
    /// Frozen is the one priced in gems, which is why its 85 looks small beside the other prices.
    /// </summary>
    public static ListItem[] Finishes(SKColor color) =>
    [
        new("Gloss", PartPhoto.Paint(color, MaterialType.Gloss)) { Tier = StoreTier.F, IsOwned = true },
        new("Satin", PartPhoto.Paint(color, MaterialType.Satin)) { Tier = StoreTier.E, Price = 2400, IsOwned = true, Count = 1 },
        new("Matte", PartPhoto.Paint(color, MaterialType.Matte)) { Tier = StoreTier.D, Price = 4500 },
        new("Pearl", PartPhoto.Paint(color, MaterialType.Pearl)) { Tier = StoreTier.B, Price = 12_000 },
        new("Velvet", PartPhoto.Paint(color, MaterialType.VelvetSoftTouch)) { Tier = StoreTier.A, Price = 26_000, Lock = ItemLockBadge.LevelLocked, Level = 32 },
        new("Frozen", PartPhoto.Paint(color, MaterialType.Frozen)) { Tier = StoreTier.C, Price = 85, Currency = CurrencyType.Gem },
        new("Anodized", PartPhoto.Paint(color, MaterialType.AnodizedLike)) { Tier = StoreTier.B, Lock = ItemLockBadge.CrateLocked },
        new("Chrome", PartPhoto.Paint(color, MaterialType.Chrome)) { Tier = StoreTier.S, Price = 60_000, ForAdvert = true },
    ];

    /// <summary>
    /// Gives 4 slots times 3 stages, 12 items, slot by slot. An item's index is the slot's position
    /// times 3 plus the stage: the Track rear bumper is 1 * 3 + 2 = 5. The names repeat in each
    /// slot, so a name alone does not identify a part.
    /// </summary>
    public static ListItem[] Kits()
    {
        var items = new List<ListItem>();
        // One dress serves all the photos; only the slot and the stage change from call to call.
        var dress = new Dress { Car = Car };
        // The cast is needed because a collection expression has no type of its own for foreach to
        // walk.
        foreach (string slot in (string[])[PartName.FrontBumper, PartName.RearBumper, PartName.SideSkirts, PartName.Fenders])
            for (int i = 0; i < 3; i++)
                items.Add(new(i switch { 0 => "Standard", 1 => "Street", _ => "Track" }, PartPhoto.Kit(dress, slot, i))
                {
                    // Stage 0 is free and owned, stage 1 costs 1 * 1960 = 1960 and stage 2 costs
                    // 3920. Just one of the twelve, the Track rear bumper, is locked.
                    Tier = i switch { 0 => StoreTier.F, 1 => StoreTier.B, _ => StoreTier.A }, Price = i * 1960, IsOwned = i == 0,
                    Lock = i == 2 && slot == PartName.RearBumper ? ItemLockBadge.CrateLocked : ItemLockBadge.None,
                });
        return [.. items];
    }

    /// <summary>
    /// The picture number equals the position in the list. Drilled discs are owned without a count
    /// and slotted ones with a count of 1, the same two cases as the rims on the car and in the
    /// backpack.
    /// </summary>
    public static ListItem[] Discs =>
    [
        new("Plain discs", PartPhoto.Disc(0)) { Tier = StoreTier.F, Price = 400 },
        new("Drilled discs", PartPhoto.Disc(1)) { Tier = StoreTier.B, Price = 4200, IsOwned = true },
        new("Slotted discs", PartPhoto.Disc(2)) { Tier = StoreTier.C, Price = 2400, IsOwned = true, Count = 1 },
        new("Carbon discs", PartPhoto.Disc(3)) { Tier = StoreTier.S, Price = 14_000 },
    ];

    public static ListItem[] Calipers =>
    [
        new("One piston", PartPhoto.Shared("caliper_0", -66, 4)) { Tier = StoreTier.F, Price = 500 },
        new("Two pistons", PartPhoto.Shared("caliper_1", -66, 4)) { Tier = StoreTier.E, Price = 900 },
        new("Four pistons", PartPhoto.Shared("caliper_2", -66, 4)) { Tier = StoreTier.C, Price = 2800, IsOwned = true, Count = 1 },
        new("Six pistons", PartPhoto.Shared("caliper_3", -66, 4)) { Tier = StoreTier.A, Price = 7600 },
        new("Eight pistons", PartPhoto.Shared("caliper_4", -66, 4)) { Tier = StoreTier.S, Price = 13_000, IsOwned = true },
    ];

    /// <summary>
    /// The first entry stands for having none and has no picture, and Standard is number -1, so a
    /// wing's number is its position minus 2: Race wing at position 7 is number 5.
    /// </summary>
    public static ListItem[] Spoilers =>
    [
        new("No Spoiler") { IsOwned = true },
        new("Standard", PartPhoto.Spoiler(new(), -1)) { IsOwned = true },
        new("Low wing", PartPhoto.Spoiler(new(), 0)) { Tier = StoreTier.D, Price = 1500 },
        new("Street wing", PartPhoto.Spoiler(new(), 1)) { Tier = StoreTier.C, Price = 2600, IsOwned = true, Count = 1 },
        new("Sport wing", PartPhoto.Spoiler(new(), 2)) { Tier = StoreTier.B, Price = 4200 },
        new("High wing", PartPhoto.Spoiler(new(), 3)) { Tier = StoreTier.A, Price = 6800 },
        new("Double wing", PartPhoto.Spoiler(new(), 4)) { Tier = StoreTier.A, Price = 9200, ForAdvert = true },
        new("Race wing", PartPhoto.Spoiler(new(), 5)) { Tier = StoreTier.S, Price = 14_500, Lock = ItemLockBadge.LevelLocked, Level = 23 },
    ];

    /// <summary>
    /// These picture names count from 001 with three digits, while the calipers and bonnet scoops
    /// count from 0 without padding.
    /// </summary>
    public static ListItem[] Exhausts =>
    [
        new("Standard pipe", PartPhoto.Shared("exhaust_001")) { Tier = StoreTier.F, Price = 300, IsOwned = true },
        new("Wide pipe", PartPhoto.Shared("exhaust_002")) { Tier = StoreTier.D, Price = 1300, IsOwned = true, Count = 2 },
        new("Flat pipe", PartPhoto.Shared("exhaust_003")) { Tier = StoreTier.C, Price = 2600 },
        new("Twin pipe", PartPhoto.Shared("exhaust_004")) { Tier = StoreTier.B, Price = 4400 },
        new("Black pipe", PartPhoto.Shared("exhaust_005")) { Tier = StoreTier.A, Price = 7800, Lock = ItemLockBadge.CrateLocked },
    ];

    /// <summary>
    /// The empty choice comes first, so the picture number is the position minus 1: Wide bonnet
    /// scoop at position 3 uses fronthood_2.
    /// </summary>
    public static ListItem[] Hoods =>
    [
        new("No FrontHood") { IsOwned = true },
        new("Small bonnet scoop", PartPhoto.Shared("fronthood_0", 36, 26)) { Tier = StoreTier.D, Price = 1600 },
        new("Bonnet scoop", PartPhoto.Shared("fronthood_1", 36, 26)) { Tier = StoreTier.C, Price = 2900, IsOwned = true, Count = 1 },
        new("Wide bonnet scoop", PartPhoto.Shared("fronthood_2", 36, 26)) { Tier = StoreTier.B, Price = 4800 },
    ];

    /// <summary>
    /// True goes with the flags of upright stripes, such as France, and false with those of level
    /// stripes, such as Germany. Poland passes two colours instead of three.
    /// </summary>
    public static ListItem[] Flags =>
    [
        new("No Flag") { IsOwned = true },
        Flag("Germany", ExamplePatterns.Flag(false, 0xFF1A1A1A, 0xFFD00018, 0xFFFFCE00)), Flag("France", ExamplePatterns.Flag(true, 0xFF1F3F94, 0xFFF5F5F5, 0xFFE1293B)),
        Flag("Italy", ExamplePatterns.Flag(true, 0xFF0B8C45, 0xFFF5F5F5, 0xFFCD2B37)), Flag("Sweden", ExamplePatterns.Cross(0xFF0F5AA5, 0xFFFFCC00)),
        Flag("Netherlands", ExamplePatterns.Flag(false, 0xFFAE1F2B, 0xFFF5F5F5, 0xFF21468B)), Flag("Ireland", ExamplePatterns.Flag(true, 0xFF159B62, 0xFFF5F5F5, 0xFFFF883E)),
        Flag("Finland", ExamplePatterns.Cross(0xFFF5F5F5, 0xFF12387D)), Flag("Poland", ExamplePatterns.Flag(false, 0xFFF5F5F5, 0xFFDC143C)),
    ];

    /// <summary>
    /// Ownership hangs on the name, so renaming Germany in the list would leave no country's flag
    /// owned.
    /// </summary>
    static ListItem Flag(string name, SKImage picture) => new(name) { Picture = picture, Price = 500, IsOwned = name is "Germany" };

    /// <summary>
    /// Rainbow passes price 0, which Light turns into tier S, and then gets its crate lock by with,
    /// because Light has no parameter for locks.
    /// </summary>
    public static ListItem[] Neons =>
    [
        new("No Neon") { IsOwned = true }, Light("Sides", 0xFFE9EEF8, 2400), Light("All round", 0xFF18D4C0, 5200, isOwned: true), Light("Pulse", 0xFFFF3D8B, 9800),
        Light("Rainbow", 0xFFFFB02E, 0) with { Lock = ItemLockBadge.CrateLocked },
    ];

    public static ListItem[] Lightbars =>
        [new("No Lightbar") { IsOwned = true }, Light("Road crew", 0xFFFFB02E, 2900), Light("Patrol", 0xFF2F7BFF, 6400, isOwned: true), Light("Rescue", 0xFFFF5A4E, 6400)];

    public static ListItem[] Strobes =>
    [
        new("No StrobeLight") { IsOwned = true }, Light("Twin strobe", 0xFFE9EEF8, 3200),
        Light("Quad strobe", 0xFF2F7BFF, 7400) with { Lock = ItemLockBadge.LevelLocked, Level = 18 }, Light("Bar strobe", 0xFFFF7474, 8800),
    ];

    /// <summary>
    /// The tier follows from the price: 0 gives S, 2900 gives D, 3000 and 5200 give C, and 6000 or
    /// more gives A. The arm for 0 must stay before the one for less than 3000, which would
    /// otherwise swallow it.
    /// </summary>
    static ListItem Light(string name, uint color, int price, bool isOwned = false) => new(name)
    {
        Picture = ExamplePatterns.Tube(color), Price = price, IsOwned = isOwned,
        Tier = price switch { 0 => StoreTier.S, < 3000 => StoreTier.D, < 6000 => StoreTier.C, _ => StoreTier.A },
    };

    /// <summary>The first one writes.</summary>
    public static ListItem[] Shapes =>
    [
        new("text") { Picture = ExamplePatterns.Letters("Aa"), IsOwned = true }, Shape("4", 60), Shape("shark", 350), Shape("lightning", 180),
        Shape("flames", 0) with { Lock = ItemLockBadge.CrateLocked }, Shape("check strip", 240), Shape("setting sun", 420), Shape("palm", 380),
        Shape("gull", 90) with { IsOwned = true, Count = 3 }, Shape("fox", 640) with { Lock = ItemLockBadge.LevelLocked, Level = 18 },
        Shape("target", 150), Shape("splat", 300), Shape("star", 90), Shape("wave", 520), Shape("laurel", 700), Shape("drips", 460),
    ];

    /// <summary>What the player has saved.</summary>
    public static ListItem[] Groups => [Shape("target", 0, 0xFFFFB81C), Shape("laurel", 0, 0xFFF3EDDF), Shape("southern stars", 0, 0xFF3BA9FF)];

    /// <summary>
    /// The name is both the shown title and the key for the picture, so it can't be reworded on its
    /// own. Without a colour the shape is nearly white; Groups passes its own colours and price 0.
    /// </summary>
    static ListItem Shape(string name, int price, uint color = 0xFFF5F7FA) => new(name) { Picture = ExampleShapes.Picture(name, new(color)), Price = price };
}
