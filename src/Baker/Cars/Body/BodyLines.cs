using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;

namespace Kestrava.Baker.Cars.Body;

/// <summary>
/// The lines along a car that its proportions alone decide. Every part of every kit follows them, and so does the livery, which therefore
/// runs on from one part to the next.
/// </summary>
sealed class BodyLines
{
    readonly CarDesign design;
    readonly Spline plan;

    /// <summary>The edge between flank and top; the middle of bonnet; the foot of the side windows. All by z.</summary>
    public readonly Spline Shoulder, Middle, Belt;

    public BodyLines(CarDesign design)
    {
        this.design = design;
        plan = new((design.Nose, design.NoseTaper), (design.Nose - 0.30f, 0.955f), (design.FrontAxle, 0.99f), (0, 0.975f),
            (design.RearAxle, 0.99f + design.Hip), (design.Tail + 0.3f, 0.965f + design.Hip * 0.5f), (design.Tail, design.TailTaper));
        // the wings must clear the wheels, which gives low cars their humps
        float overWheel = design.WheelRadius + design.ArchRadius + 0.05f;
        Shoulder = new((design.Nose, design.NoseHeight - 0.035f),
            (design.FrontAxle, MathF.Max(overWheel, design.NoseHeight * 0.45f + design.CowlHeight * 0.55f - 0.055f)),
            (design.Cowl, design.BeltFront - 0.052f),
            (design.RearAxle, MathF.Max(overWheel, design.BeltRear - 0.058f + design.Hip * 0.5f)),
            (design.Tail, design.TailHeight - 0.045f));
        Middle = new((design.Nose, design.NoseHeight),
            (design.FrontAxle + design.FrontOverhang * 0.5f, design.NoseHeight * 0.62f + design.CowlHeight * 0.38f),
            (design.FrontAxle, design.NoseHeight * 0.32f + design.CowlHeight * 0.68f), (design.Cowl, design.CowlHeight));
        Belt = new((design.Cowl, design.BeltFront), (0, (design.BeltFront + design.BeltRear) / 2 - 0.008f),
            (design.BackBase, design.BeltRear));
    }

    public float HalfWidth(float z) => design.Width / 2 * plan[z];
    public float ShoulderWidth(float z) => HalfWidth(z) * 0.99f;

    /// <summary>The front edge of the front door.</summary>
    public float DoorFront => MathF.Min(design.Cowl - (design.Doors == 2 ? 0.08f : 0.10f), design.FrontAxle - design.ArchRadius - 0.05f);

    /// <summary>Where the front door ends.</summary>
    public float DoorPost => design.Doors == 4 ? float.Lerp(DoorFront, RearDoorEnd, 0.53f)
        : MathF.Max(design.RoofEnd + 0.05f, design.RearAxle + design.ArchRadius * 0.85f);

    /// <summary>Where the rear door ends at the belt.</summary>
    public float RearDoorEnd => design.RearAxle + design.ArchRadius - 0.24f;

    /// <summary>A height between flank and top: both the shoulder and the middle of bonnet or boot lie above it.</summary>
    public float BelowTop(float z) => MathF.Min(Shoulder[z], z > 0 ? Middle[z] : MathF.Min(design.DeckHeight, design.TailHeight)) - 0.05f;

    /// <summary>
    /// Where flank and top part, seen from above: along the gap of the bonnet, the edge of the windscreen, the rail of the roof, the edge
    /// of the rear window and the gap of the boot.
    /// </summary>
    public Spline Parting()
    {
        float Belt(float z) => ShoulderWidth(z) - design.Shoulder;
        float rail = Belt((design.Header + design.RoofEnd) / 2) - design.Tumblehome;
        var line = new List<(float, float)>
        {
            (design.Nose, HalfWidth(design.Nose)), (design.Nose - 0.25f, HalfWidth(design.Nose) * 0.86f),
            (design.Cowl + 0.02f, Belt(design.Cowl) - 0.075f), (design.Cowl - 0.12f, Belt(design.Cowl) - 0.17f),
            (design.Header + 0.10f, rail - 0.07f), (design.Header - 0.05f, rail), (design.RoofEnd + 0.05f, rail),
            (design.BackBase - 0.02f, Belt(design.BackBase) - 0.12f),
            (design.Tail + 0.2f, HalfWidth(design.Tail) * 0.86f), (design.Tail, HalfWidth(design.Tail)),
        };
        if (design.BackRun > 0.4f)
            line.AddRange([(design.RoofEnd - 0.10f, rail - 0.06f), (design.BackBase + 0.12f, Belt(design.BackBase) - 0.20f)]);
        return new([.. line]);
    }
}
