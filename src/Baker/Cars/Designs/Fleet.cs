/*
 * Measures and drawings of sixteen cars, held in static fields that are initialised from top to
 * bottom. Ten are built on the defaults of CarDesign; the other six copy one of those by a with
 * expression and change what differs, so a base has to stand above its copies, and a change to it
 * reaches them wherever they don't override it. All comes last because it reads the other fields,
 * and it holds what AsSold returns for each. Body measures such as Wheelbase are metres, but Pipes
 * counts in centimetres, each entry giving distance from the middle, height and size.
 */
namespace Kestrava.Baker.Cars.Designs;

/// <summary>
/// The sixteen cars. Five makers: Tavik builds for everybody, Ostrel for families and mountains, Corvane for work and noise,
/// Ilvane electric cars, Sarrano dream cars.
/// </summary>
static class Fleet
{
    /// <summary>
    /// Front overhang, wheelbase and rear overhang add up to the length: 0.76 + 2.50 + 0.62 = 3.88
    /// m. HotHatch and Dot copy this car, so a new value here changes them too unless they set
    /// their own. The street kit reads the height and size of the pipe but not its place: 48,36,3.4
    /// becomes 52.5,36,3.6 and 43.5,36,3.6.
    /// </summary>
    public static readonly CarDesign Hatch = new("hatch")
    {
        Drawings = [.. Flanks.Hatch, .. Faces.Hatch, .. Tails.Hatch],
        Wheelbase = 2.50f, FrontOverhang = 0.76f, RearOverhang = 0.62f, Width = 1.79f, Height = 1.50f,
        Dash = 0.26f, ScreenRun = 0.70f, RoofRun = 1.62f, BackRun = 0.34f, RoofDrop = 0.07f,
        NoseHeight = 0.785f, CowlHeight = 0.985f, BeltFront = 0.955f, BeltRear = 1.035f, DeckHeight = 1.03f, TailHeight = 0.97f,
        TailTaper = 0.86f, TailRound = 0.20f, Tumblehome = 0.165f,
        BumperFront = 0.53f, BumperRear = 0.62f,
        Prow = [0, 0.031f, 0.092f, 0.104f, 0.039f], Stern = [0, -0.023f, 0.03f, 0.03f, -0.054f],
        Spoiler = Spoiler.Roof, Pipes = "48,36,3.4",
        PlateFront = 0.505f, PlateRear = 0.72f, BadgeFront = 0.715f, BadgeRear = 0.84f,
    };

    /// <summary>
    /// Wheelbase, width, height and the bumper lines are left out, so they come from the defaults
    /// of CarDesign, and a new default would reshape this car and FastSaloon. A space separates the
    /// two pipes; the kits read only the first, taking its height of 38 and size of 3.8 for all
    /// that they place.
    /// </summary>
    public static readonly CarDesign Saloon = new("saloon")
    {
        Drawings = [.. Flanks.Saloon, .. Faces.Saloon, .. Tails.Saloon],
        ScreenRun = 0.74f, RoofRun = 1.24f, BackRun = 0.62f,
        ChromeTrim = true,
        Pipes = "52,38,3.8 43,38,3.8",
        PlateFront = 0.345f, PlateRear = 0.77f, BadgeFront = 0.715f, BadgeRear = 0.985f,
    };

    /// <summary>
    /// The roof runs 2.12 m, the longest of the sixteen, on a car of 0.86 + 2.86 + 1.02 = 4.74 m.
    /// Kits drop rear bumper drawings that end below BumperRear less 3 cm, here 57, so the valance,
    /// whose top is at 42, makes way for their diffuser.
    /// </summary>
    public static readonly CarDesign Estate = new("estate")
    {
        Drawings = [.. Flanks.Estate, .. Faces.Estate, .. Tails.Estate],
        Wheelbase = 2.86f, FrontOverhang = 0.86f, RearOverhang = 1.02f, Width = 1.87f, Height = 1.475f,
        ScreenRun = 0.74f, RoofRun = 2.12f, BackRun = 0.40f, RoofDrop = 0.055f,
        NoseHeight = 0.80f, BeltRear = 1.01f, DeckHeight = 1.03f, TailHeight = 0.99f,
        NoseTaper = 0.89f, NoseRound = 0.22f,
        BumperRear = 0.60f,
        Prow = [0, 0.005f, 0.05f, 0.065f, 0.02f], Stern = [0, -0.015f, 0.04f, 0.04f, -0.05f],
        RoofRails = true, ChromeTrim = true,
        Spoiler = Spoiler.Roof, Pipes = "54,37,3.8",
        PlateFront = 0.41f, PlateRear = 0.70f, BadgeFront = 0.755f, BadgeRear = 0.84f,
    };

    /// <summary>
    /// PlateFront = 0 means no front plate, and the kits leave it at 0 instead of lowering it.
    /// BumperRear puts their limit at 47 cm: the valance ends at 43 and goes, while the black mesh,
    /// up to 74, and the corner openings, up to 56, stay. TrackCoupe copies this car.
    /// </summary>
    public static readonly CarDesign Coupe = new("coupe")
    {
        Drawings = [.. Flanks.Coupe, .. Faces.Coupe, .. Tails.Coupe],
        Wheelbase = 2.60f, FrontOverhang = 0.92f, RearOverhang = 0.86f, Width = 1.93f, Height = 1.255f, Clearance = 0.14f,
        Dash = 0.42f, ScreenRun = 0.86f, RoofRun = 0.66f, BackRun = 1.08f, RoofDrop = 0.055f, HeaderDrop = 0.055f,
        NoseHeight = 0.625f, CowlHeight = 0.86f, BeltFront = 0.85f, BeltRear = 0.925f, DeckHeight = 0.95f, TailHeight = 0.93f,
            Kick = 0.035f,
        NoseTaper = 0.84f, TailTaper = 0.92f, NoseRound = 0.38f, Shoulder = 0.10f, Tumblehome = 0.22f,
        TailLift = 0.15f, BumperFront = 0.49f, BumperRear = 0.50f,
        Prow = [0, 0.069f, 0.152f, 0.167f, 0.072f], Stern = [0.02f, 0.0f, 0.05f, 0.05f, -0.08f],
        FenderCrest = 0.035f, Hip = 0.035f, Flare = 0.03f, ArchGap = 0.032f, TailCrease = 2.6f,
        Doors = 2,
        Splitter = 0.03f, Skirt = 0.025f, Pipes = "52,33,5 40,33,5",
        PlateFront = 0, PlateRear = 0.66f, BadgeFront = 0.53f, BadgeRear = 0.89f, NameRear = 0.895f,
    };

    /// <summary>
    /// BigMuscle copies this car, drawings included. A kit puts its own distances in place of 58
    /// and 47: the track kit turns both pipes into the single entry 13,39,5.6, from 36 + 3 and 4.8
    /// + 0.8.
    /// </summary>
    public static readonly CarDesign Muscle = new("muscle")
    {
        Drawings = [.. Flanks.Muscle, .. Faces.Muscle, .. Tails.Muscle],
        Wheelbase = 2.75f, FrontOverhang = 0.88f, RearOverhang = 1.12f, Width = 1.93f, Height = 1.35f, Clearance = 0.17f,
        Dash = 0.66f, ScreenRun = 0.64f, RoofRun = 0.78f, BackRun = 0.98f, RoofDrop = 0.06f, HeaderDrop = 0.05f,
        NoseHeight = 0.80f, CowlHeight = 0.965f, BeltFront = 0.945f, BeltRear = 1.00f, DeckHeight = 1.04f, TailHeight = 1.04f,
        NoseTaper = 0.93f, TailTaper = 0.93f, NoseRound = 0.13f, TailRound = 0.10f, Shoulder = 0.085f, Tumblehome = 0.17f,
        BumperFront = 0.52f, BumperRear = 0.56f,
        Prow = [0, -0.031f, -0.008f, -0.002f, -0.017f], Stern = [0, 0.005f, 0.085f, 0.08f, -0.044f],
        FenderCrest = 0.022f, Hip = 0.03f, Flare = 0.025f, ArchGap = 0.032f, Bulge = 0.022f, NoseCrease = 1.8f, TailCrease = 2.2f,
            ShoulderCrease = 1.8f,
        Doors = 2, Stripes = true,
        Scoop = 0.055f, Splitter = 0.025f, Spoiler = Spoiler.Lip, Pipes = "58,36,4.8 47,36,4.8",
        PlateFront = 0.465f, PlateRear = 0.66f, BadgeFront = 0.65f, BadgeRear = 0.845f,
    };

    /// <summary>
    /// Cladding makes Kits.Of offer the trail kit in place of the track kit. BumperRear puts the
    /// limit at 75 cm, so the steel plate on the tail, which ends at 44, is swapped for the kit's
    /// own, and the pipe becomes 58,43,4.2.
    /// </summary>
    public static readonly CarDesign Suv = new("suv")
    {
        Drawings = [.. Flanks.Suv, .. Faces.Suv, .. Tails.Suv],
        Wheelbase = 2.78f, FrontOverhang = 0.80f, RearOverhang = 0.80f, Width = 1.94f, Height = 1.76f, Clearance = 0.27f,
        Dash = 0.52f, ScreenRun = 0.52f, RoofRun = 2.10f, BackRun = 0.26f, RoofDrop = 0.04f, HeaderDrop = 0.035f,
        NoseHeight = 1.00f, CowlHeight = 1.16f, BeltFront = 1.12f, BeltRear = 1.19f, DeckHeight = 1.20f, TailHeight = 1.14f,
        NoseTaper = 0.93f, TailTaper = 0.93f, NoseRound = 0.15f, TailRound = 0.12f, Tumblehome = 0.125f,
        TailLift = 0.05f, BumperFront = 0.72f, BumperRear = 0.78f, Valance = 0.14f,
        Prow = [0, 0, 0.042f, 0.051f, 0.011f], Stern = [0, -0.023f, 0.03f, 0.03f, -0.054f],
        NoseCrease = 1.6f, RoofCrease = 1.4f, ShoulderCrease = 2.2f,
        Cladding = true, RoofRails = true,
        Skirt = 0.03f, Spoiler = Spoiler.Roof, Pipes = "66,39,4",
        PlateFront = 0.52f, PlateRear = 0.885f, BadgeFront = 0.77f, BadgeRear = 1.02f,
    };

    /// <summary>
    /// Bed makes the kits keep the pipe as written, and Cladding brings the trail kit. The chrome
    /// rear bumper reaches 62 cm, above the limit of 0.62 * 100 - 3 = 59, so it stays under a kit;
    /// a BumperRear above 0.65 would let the kit drop it.
    /// </summary>
    public static readonly CarDesign Pickup = new("pickup")
    {
        Drawings = [.. Flanks.Pickup, .. Faces.Pickup, .. Tails.Pickup],
        Wheelbase = 3.30f, FrontOverhang = 0.88f, RearOverhang = 1.12f, Width = 1.98f, Height = 1.80f, Clearance = 0.34f,
        Dash = 0.50f, ScreenRun = 0.58f, RoofRun = 1.02f, BackRun = 0.10f, RoofDrop = 0.045f,
        NoseHeight = 1.04f, CowlHeight = 1.20f, BeltFront = 1.17f, BeltRear = 1.17f, DeckHeight = 1.16f, TailHeight = 1.15f,
        NoseTaper = 0.95f, TailTaper = 0.97f, NoseRound = 0.10f, TailRound = 0.03f, Shoulder = 0.05f, Tumblehome = 0.15f,
        TailLift = 0.06f, BumperFront = 0.62f, BumperRear = 0.62f, Valance = 0.12f,
        Prow = [0, 0.01f, 0.02f, 0.03f, 0], Stern = [0, 0, 0, 0.0f, -0.03f],
        NoseCrease = 1.6f, RoofCrease = 1.2f, TailCrease = 2.5f,
        Doors = 2, Bed = true, Cladding = true,
        Skirt = 0.06f, Pipes = "62,41,4.2",
        PlateFront = 0, PlateRear = 0.54f,
    };

    /// <summary>
    /// Pipes isn't set, so the default of CarDesign holds. The lamp bar crosses the middle between
    /// 88 and 94 cm, which leaves the plate its place below, at 74, and the badge above, at 97;
    /// move them together with the bar.
    /// </summary>
    public static readonly CarDesign Electric = new("electric")
    {
        Drawings = [.. Flanks.Electric, .. Faces.Electric, .. Tails.Electric],
        Wheelbase = 2.95f, FrontOverhang = 0.80f, RearOverhang = 0.90f, Width = 1.89f, Height = 1.43f, Clearance = 0.17f,
        Dash = 0.30f, ScreenRun = 0.96f, RoofRun = 0.98f, BackRun = 1.10f, RoofDrop = 0.075f, HeaderDrop = 0.065f,
        NoseHeight = 0.68f, CowlHeight = 0.93f, BeltFront = 0.93f, BeltRear = 1.00f, DeckHeight = 1.03f, TailHeight = 1.03f,
        NoseTaper = 0.84f, NoseRound = 0.36f, Shoulder = 0.08f, Tumblehome = 0.21f,
        BumperFront = 0.47f, BumperRear = 0.62f,
        Prow = [0, 0.062f, 0.142f, 0.156f, 0.066f], Stern = [0, 0.016f, 0.107f, 0.10f, -0.04f],
        ShoulderCrease = 0.9f,
        Electric = true, BlackRoof = true, SlimMirrors = true,
        PlateFront = 0.40f, PlateRear = 0.74f, BadgeFront = 0.575f, BadgeRear = 0.97f,
    };

    /// <summary>
    /// The rear plate and badge lie between the lamps: the inner one is centred 59 cm out with a
    /// radius of 6.6, so it begins 52.4 from the middle. Under the street kit the one pipe entry
    /// becomes two, 52.5,32,4.2 and 43.5,32,4.2.
    /// </summary>
    public static readonly CarDesign Roadster = new("roadster")
    {
        Drawings = [.. Flanks.Roadster, .. Faces.Roadster, .. Tails.Roadster],
        Wheelbase = 2.38f, FrontOverhang = 0.82f, RearOverhang = 0.78f, Width = 1.77f, Height = 1.20f, Clearance = 0.14f,
        Dash = 0.56f, ScreenRun = 0.46f, RoofRun = 0.92f, BackRun = 0.22f, RoofDrop = 0.03f, HeaderDrop = 0.03f,
        NoseHeight = 0.66f, CowlHeight = 0.87f, BeltFront = 0.835f, BeltRear = 0.86f, DeckHeight = 0.90f, TailHeight = 0.84f,
        NoseTaper = 0.78f, TailTaper = 0.82f, NoseRound = 0.40f, TailRound = 0.30f, Shoulder = 0.085f, Tumblehome = 0.14f,
        BumperFront = 0.46f, BumperRear = 0.50f,
        Prow = [0, 0.05f, 0.09f, 0.08f, 0.02f], Stern = [0, 0.03f, 0.05f, 0.03f, -0.06f],
        FenderCrest = 0.030f, Hip = 0.02f, Flare = 0.022f,
        Doors = 2, OpenTop = true,
        Pipes = "42,32,4",
        PlateFront = 0, PlateRear = 0.60f, BadgeFront = 0.575f, BadgeRear = 0.74f,
    };

    /// <summary>
    /// MidEngine makes the kits keep the pipe as written, since at 13,67 it comes out through the
    /// mesh that fills the tail from 50 to 84 cm, not under the bumper. BumperRear puts their limit
    /// at 81, so that mesh stays and the valance goes. Arc copies this car.
    /// </summary>
    public static readonly CarDesign Supercar = new("supercar")
    {
        Drawings = [.. Flanks.Supercar, .. Faces.Supercar, .. Tails.Supercar],
        Wheelbase = 2.70f, FrontOverhang = 0.98f, RearOverhang = 0.64f, Width = 2.02f, Height = 1.14f, Clearance = 0.11f,
        Dash = 0.14f, ScreenRun = 1.00f, RoofRun = 0.42f, BackRun = 1.22f, RoofDrop = 0.035f, HeaderDrop = 0.05f,
        NoseHeight = 0.53f, CowlHeight = 0.79f, BeltFront = 0.80f, BeltRear = 0.90f, DeckHeight = 0.915f, TailHeight = 0.89f, Kick = 0.03f,
        NoseTaper = 0.80f, TailTaper = 0.95f, NoseRound = 0.46f, TailRound = 0.10f, Shoulder = 0.13f, Tumblehome = 0.24f,
        TailLift = 0.19f, BumperFront = 0.44f, BumperRear = 0.84f,
        Prow = [0, 0.05f, 0.10f, 0.12f, 0.10f], Stern = [0.02f, 0.0f, 0.0f, -0.03f, -0.16f],
        FenderCrest = 0.050f, Hip = 0.05f, Flare = 0.03f, ArchGap = 0.032f, TailCrease = 2.6f,
        Doors = 2, MidEngine = true, BlackPillars = true, SlimMirrors = true,
        Splitter = 0.045f, Skirt = 0.04f, Pipes = "13,67,5",
        PlateFront = 0, PlateRear = 0.505f, BadgeFront = 0.465f, BadgeRear = 0.88f,
    };

    /// <summary>
    /// A with expression replaces Drawings as a whole, so flanks and tail are listed again though
    /// only the face differs from Hatch. The front plate sits 5 cm higher, at 0.555, and the track
    /// kit brings it down to 0.51.
    /// </summary>
    public static readonly CarDesign HotHatch = Hatch with
    {
        Id = "hothatch",
        Drawings = [.. Flanks.Hatch, .. Faces.HatchStreet, .. Tails.Hatch],
        Flare = 0.028f, ArchBand = 0.055f,
        BlackRoof = true,
        Splitter = 0.035f, Skirt = 0.03f, Spoiler = Spoiler.Blade, Pipes = "10,37,4.8",
        PlateFront = 0.555f,
    };

    /// <summary>
    /// ChromeTrim has to be switched off here, because the copy brings the Saloon's true. Plates,
    /// badges and pipes aren't listed and so follow the Saloon.
    /// </summary>
    public static readonly CarDesign FastSaloon = Saloon with
    {
        Id = "fastsaloon",
        Drawings = [.. Flanks.Saloon, .. Faces.FastSaloon, .. Tails.Saloon],
        Kick = 0.025f,
        Hip = 0.02f, Flare = 0.030f,
        ChromeTrim = false,
        Splitter = 0.03f, Skirt = 0.025f,
    };

    /// <summary>
    /// Flanks.Vents comes on top of the Coupe's own drawings, which are repeated because setting
    /// Drawings doesn't append. Kits add to the splitter and skirt of a car: the track kit makes
    /// them 0.06 + 0.05 = 0.11 and 0.045 + 0.045 = 0.09.
    /// </summary>
    public static readonly CarDesign TrackCoupe = Coupe with
    {
        Id = "trackcoupe",
        Drawings = [.. Flanks.Coupe, .. Flanks.Vents, .. Faces.Coupe, .. Tails.Coupe],
        Flare = 0.045f,
        Stripes = true,
        Splitter = 0.06f, Skirt = 0.045f, Spoiler = Spoiler.Wing,
    };

    /// <summary>
    /// Drawings isn't named, so flanks, face and tail are the Muscle's, and redrawing them changes
    /// both cars. Stripes and Spoiler are set to undo what the copy brings.
    /// </summary>
    public static readonly CarDesign BigMuscle = Muscle with
    {
        Id = "bigmuscle",
        Kick = 0.04f,
        Hip = 0.045f, Flare = 0.040f, ArchBand = 0.05f,
        BlackRoof = true, Stripes = false,
        Scoop = 0.10f, Splitter = 0.05f, Skirt = 0.03f, Spoiler = Spoiler.None,
    };

    /// <summary>
    /// At 0.64 + 2.44 + 0.56 = 3.64 m it is 24 cm shorter than Hatch, whose BeltRear, DeckHeight
    /// and TailHeight it keeps. The rear plate drops from 0.72 to 0.505 because this car's lamp
    /// crosses the middle from 74 cm upwards, where Hatch has a gap between two lamps.
    /// </summary>
    public static readonly CarDesign Dot = Hatch with
    {
        Id = "dot",
        Drawings = [.. Flanks.Hatch, .. Faces.Dot, .. Tails.Dot],
        Wheelbase = 2.44f, FrontOverhang = 0.64f, RearOverhang = 0.56f, Width = 1.74f, Height = 1.55f,
        Dash = 0.24f, ScreenRun = 0.68f, RoofRun = 1.52f, BackRun = 0.28f,
        NoseHeight = 0.80f, CowlHeight = 1.00f, BeltFront = 0.975f,
        NoseRound = 0.24f,
        Electric = true, BlackRoof = true, SlimMirrors = true,
        Spoiler = Spoiler.None, Pipes = "",
        PlateFront = 0.46f, PlateRear = 0.505f, BadgeFront = 0.64f, BadgeRear = 0.82f,
    };

    /// <summary>
    /// MidEngine, BlackPillars, SlimMirrors and the bumper lines come from Supercar. Kits reckon 8
    /// cm from PlateRear down to below the plate: 57 - 8 = 49 clears the valance, whose top is at
    /// 48, while Supercar's 50.5 would reach down to 42.5, into it.
    /// </summary>
    public static readonly CarDesign Arc = Supercar with
    {
        Id = "arc",
        Drawings = [.. Flanks.Arc, .. Faces.Arc, .. Tails.Arc],
        Height = 1.12f,
        ScreenRun = 1.00f, RoofRun = 0.60f, BackRun = 1.20f,
        Kick = 0.05f,
        Electric = true, BlackRoof = true,
        Pipes = "",
        PlateRear = 0.57f, BadgeFront = 0.46f,
    };

    /// <summary>All of them, with the names, wheels and colours that their tables in <c>content/cars</c> give them.</summary>
    public static readonly CarDesign[] All =
    [
        .. ((CarDesign[])
        [
            Hatch, Saloon, Estate, Coupe, Muscle, Suv, Pickup, Electric, Roadster, Supercar, HotHatch, FastSaloon, TrackCoupe, BigMuscle, Dot, Arc,
        ]).Select(static design => design.AsSold()),
    ];
}
