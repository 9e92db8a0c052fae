using System.Runtime.CompilerServices;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;

namespace Kestrava.Baker.Cars.Designs;

enum Spoiler { None, Lip, Roof, Blade, Wing }

/// <summary>A tyre as its size is printed on it: width in mm, sidewall in % of the width, rim in inches.</summary>
readonly record struct TyreSize(int Width, int Aspect, int Diameter)
{
    public float Radius => Diameter * 0.0254f / 2 + Width * 0.001f * Aspect / 100;
}

/// <summary>
/// All that makes one car differ from another, in metres. The origin is on the ground midway between the axles; x points right, y up, z
/// forward. Lengths run from the front axle back, heights from the ground.
/// </summary>
sealed record CarDesign(string Id)
{
    public string Maker = "", Model = "", Tier = "D";
    public Drawn[] Drawings = [];

    public float Wheelbase = 2.82f, FrontOverhang = 0.84f, RearOverhang = 1.02f, Width = 1.85f, Height = 1.445f, Clearance = 0.19f;
    public TyreSize Tyre = new(235, 45, 19);
    public int Rim;

    // side view: from front axle to windscreen, the length of windscreen, roof and rear window, and how far the roof drops at its ends
    public float Dash = 0.47f, ScreenRun = 0.76f, RoofRun = 1.16f, BackRun = 0.70f, RoofDrop = 0.06f, HeaderDrop = 0.05f;

    // heights from nose to tail; the kick turns up the edge of the boot
    public float NoseHeight = 0.765f, CowlHeight = 0.965f, BeltFront = 0.94f, BeltRear = 0.985f, DeckHeight = 1.045f, TailHeight = 1.03f,
        Kick;

    // seen from above and from the front; the lifts raise the bumpers from the road
    public float NoseTaper = 0.86f, TailTaper = 0.88f, NoseRound = 0.30f, TailRound = 0.17f, Shoulder = 0.082f, Tumblehome = 0.18f;
    public float NoseLift = 0.03f, TailLift = 0.13f;

    // five heights from the upper edge to the sill: how far nose and tail lean out, and how wide the flank is
    public float[] Prow = [0, 0.03f, 0.092f, 0.104f, 0.039f], Stern = [0, 0.015f, 0.107f, 0.10f, -0.04f],
        Waist = [1, 1.006f, 0.970f, 0.998f, 0.935f];

    // surface: humps over the wheels, wide hips, flared arches with a stepped band, air round the tyre, sharpness of the edges
    public float FenderCrest = 0.012f, Hip, Flare = 0.018f, ArchBand, ArchGap = 0.045f, Bulge;
    public float NoseCrease = 0.8f, TailCrease = 1.6f, ShoulderCrease = 1.8f, RoofCrease; // the last one gives square cabins

    // the upper edge of the bumpers, and the height of their unpainted hem
    public float BumperFront = 0.58f, BumperRear = 0.66f, Valance = 0.035f;

    public int Doors = 4;
    public bool OpenTop, Bed, MidEngine, Electric, Cladding, RoofRails, ChromeTrim, BlackPillars, BlackRoof, SlimMirrors, Stripes;
    public float Scoop, Splitter, Skirt; // how far they stand out
    public Spoiler Spoiler;
    public Overfender Overfender;
    public string Pipes = "";            // exhaust tips on the rear sheet: "across,up,radius" in centimetres
    // heights; 0 leaves them out or in their usual place
    public float PlateFront = 0.42f, PlateRear = 0.78f, BadgeFront, BadgeRear, NameRear;

    public string Paint = "#808080", RimColor = "#C5C6CA", Calipers = "#6D6D71", Leather = "#966F52";

    public float TopSpeed, TopRevs; // km/h, revolutions per minute

    public float WheelRadius => Tyre.Radius;
    public float ArchRadius => WheelRadius + ArchGap;
    public float TyreWidth => Tyre.Width * 0.001f;

    public float FrontAxle => Wheelbase / 2;
    public float RearAxle => -Wheelbase / 2;
    public float Nose => FrontAxle + FrontOverhang;
    public float Tail => RearAxle - RearOverhang;
    public float Cowl => FrontAxle - Dash;      // the foot of the windscreen
    public float Header => Cowl - ScreenRun;    // the upper edge of the windscreen
    public float RoofEnd => Header - RoofRun;
    public float BackBase => RoofEnd - BackRun; // the foot of the rear window
    public bool Hatchback => BackBase - Tail < 0.28f;

    /// <summary>The design with name, wheels and factory colours from the car's table.</summary>
    public CarDesign AsSold()
    {
        var car = Table.Read<CarScriptableData>($"cars/{Id}.json");
        string[] name = car.carName.ToUpperInvariant().Split(' ', 2);
        string[] paints = [.. car.paints!.Select(static paint => paint.color.ToHex()[..7])];
        return this with
        {
            Maker = name[0], Model = name[1], Tier = $"{car.store!.tier}",
            Tyre = new(car.tireWidth, car.tireAspectRatio, car.tireDiameter), Rim = car.rimId,
            TopSpeed = CarCalculationUtility.CalculateAllStats(car.ToCarValuesData(), returnTorqueCurve: false).topSpeed, TopRevs = car.iceSystem.maxRPM,
            Paint = paints[0], RimColor = paints[1], Calipers = paints[2], Leather = paints[3],
        };
    }

    /// <summary>Refuses numbers that cannot make a car.</summary>
    public void Check()
    {
        Within(Wheelbase, 2, 4);
        Within(FrontOverhang, 0.5f, 1.2f);
        Within(RearOverhang, 0.45f, 1.4f);
        Within(Width, 1.5f, 2.2f);
        Within(Height, 1, 2.1f);
        Within(Clearance, 0.08f, 0.5f);
        Within(WheelRadius, 0.28f, 0.48f);
        Within(Rim, 0, RimDesign.All.Length - 1);
        Within(Dash, 0.1f, 0.9f);
        Within(ScreenRun, 0.3f, 1.3f);
        Within(RoofRun, 0.3f, 2.6f);
        Within(BackRun, 0.05f, 1.5f);
        Within(NoseHeight, 0.45f, 1.2f);
        Within(CowlHeight, NoseHeight, Height - 0.2f);
        Within(BeltFront, 0.6f, Height - 0.2f);
        Within(BeltRear, 0.6f, Height - 0.2f);
        Within(TailHeight, 0.6f, Height);
        Within(NoseTaper, 0.6f, 1);
        Within(TailTaper, 0.6f, 1);
        Within(Shoulder, 0.03f, 0.2f);
        Within(Tumblehome, 0.05f, 0.35f);
        Within(ArchGap, 0.02f, 0.12f);
        Within(Flare, 0, 0.08f);
        Within(Doors, 2, 4);
        Within(Nose - 0.3f - Cowl, 0.3f, 2); // stations closer than that fold the skin
        Within(BackBase - Tail, 0, 2.4f);

        void Within(float value, float least, float most, [CallerArgumentExpression(nameof(value))] string name = "")
        {
            if (!(value >= least && value <= most))
                throw new ArgumentOutOfRangeException(name, $"{Id}: {name} is {value}, but must lie between {least} and {most}");
        }
    }
}
