using System.Numerics;
using Kestrava.Baker.Cars.Body;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;

namespace Kestrava.Baker.Cars.Cabin;

/// <summary>
/// The inner side of doors and flanks: a soft sheet that follows the metal, with an armrest that grows out of it, a leather panel, the band
/// of the dashboard, a pocket and a loudspeaker.
/// </summary>
sealed class DoorCards
{
    const float Thickness = 0.065f, Tolerance = 0.0015f;
    const float Top = 0.009f; // metres over the belt: painted metal is folded inwards below it

    readonly CarDesign design;
    readonly CabinPlan plan;
    readonly DashDesign style;
    readonly CarBody body;
    readonly BodyLines lines;

    public static void Add(CarDesign design, CabinPlan plan, DashDesign style, CarBody body, PartMeshes parts)
    {
        var cards = new DoorCards(design, plan, style, body);
        float front = design.Cowl - 0.14f, post = cards.lines.DoorPost, arch = design.RearAxle + design.ArchRadius + 0.05f;
        cards.AddCard(parts.Half(PartMeshes.FrontDoor), front, MathF.Max(post, arch - 0.1f) + 0.012f, hasSpeaker: true);
        cards.AddTopEdge(parts.Half(PartName.Interior), design.Cowl - 0.03f, MathF.Max(front, cards.lines.DoorFront)); // continues to the windscreen
        if (design.Doors == 4)
            cards.AddCard(parts.Half(PartMeshes.RearDoor), post - 0.012f, MathF.Min(arch, post - 0.35f), hasSpeaker: false);
        // behind the doors the panels stand above the wheels
        float from = design.Doors == 4 ? MathF.Min(arch, post - 0.35f) : MathF.Max(post, arch - 0.1f);
        if (!design.Bed) cards.AddQuarter(parts.Half(PartName.Interior), from, design.BackBase);
    }

    DoorCards(CarDesign design, CabinPlan plan, DashDesign style, CarBody body)
    {
        (this.design, this.plan, this.style, this.body) = (design, plan, style, body);
        lines = new(design);
    }

    float ArmrestHeight => plan.DriverHips.Y + 0.18f;

    /// <summary>The inner face; x is smaller than that of the metal.</summary>
    Vector3 At(float z, float y, float armrest)
    {
        // close to the window the metal leans in, and is folded further inwards than the card is thick
        float belt = lines.Belt[z], glass = body.On(Sheet.Flank, new(z, belt)).Position.X - 0.078f;
        float metal = body.On(Sheet.Flank, new(z, MathF.Min(y, belt - 0.01f))).Position.X - Thickness,
            x = MathF.Min(metal, glass + MathF.Max(0, belt - y) * 0.9f);
        float below = ArmrestHeight - y; // the rest has a flat top and a long belly
        float bulge = below < 0 ? MathF.Exp(-below * below / 0.0004f) : MathF.Exp(-below * below / 0.0060f);
        float roll = MathF.Exp(-MathF.Pow((lines.Belt[z] - 0.02f - y) / 0.035f, 2)) * 0.012f;
        return new(x - bulge * armrest - roll, y, z);
    }

    Skin Sheet3D(float front, float back, Func<float, float> low, float armrest)
    {
        const int columns = 22, rows = 24;
        return Skin.Grid(columns, rows, (column, row) =>
        {
            float z = float.Lerp(back, front, column / (columns - 1f)), top = lines.Belt[z] + Top;
            // the armrest fades out towards the hinges
            float share = Math.Clamp((front - z) / 0.22f, 0, 1) * Math.Clamp((z - back) / 0.06f, 0, 1);
            return At(z, float.Lerp(top, low(z), row / (rows - 1f)), armrest * Maths.SmoothStep(share));
        }, Tolerance).Inverted();
    }

    void AddCard(MeshBuilder mesh, float front, float back, bool hasSpeaker)
    {
        float low = plan.Floor + 0.05f;
        float edge = hasSpeaker ? MathF.Max(front, lines.DoorFront) : front; // the part beside the dashboard would not be visible
        var card = Sheet3D(edge, back, _ => low, 0.055f);
        AddTopEdge(mesh, edge, back);

        // drawn from the side: the band of the dashboard runs on, below it lies leather
        float bandTop = ArmrestHeight + 0.175f;
        var band = new Outline(new(back + 0.05f, bandTop - 0.045f), new(front - 0.02f, bandTop - 0.030f),
            new(front - 0.02f, bandTop + 0.005f), new(back + 0.05f, bandTop));
        var leather = new Outline(new(back + 0.05f, ArmrestHeight - 0.035f), new(front - 0.16f, ArmrestHeight - 0.03f),
            new(front - 0.10f, bandTop - 0.045f), new(back + 0.05f, bandTop - 0.060f)).Soft(0.02f);
        card.Cut((p, _) => band.Distance(p.Z, p.Y), 0.03f).To(mesh, style.Band, 0, Tint.Grey(style.BandTone));
        card.Cut((p, _) => leather.Distance(p.Z, p.Y), 0.03f).To(mesh, Surface.Seat);
        if (hasSpeaker)
        {
            var speaker = new Vector2(front - 0.20f, low + 0.13f);
            card.Cut((p, _) => Vector2.Distance(new(p.Z, p.Y), speaker) - 0.078f, 0.02f)
                .To(mesh, Surface.Grille, 0, Tint.Grey(0.8f, 0.6f), p => new(p.Z, p.Y));
        }
        card.To(mesh, Surface.Dash);
        AddHandle(mesh, front, bandTop - 0.055f);
    }

    /// <summary>From the card over to the window.</summary>
    void AddTopEdge(MeshBuilder mesh, float front, float back)
    {
        const int steps = 10;
        for (int i = 0; i < steps; i++)
        {
            (Vector3 Inner, Vector3 Outer) Across(int k)
            {
                float z = float.Lerp(back, front, k / (float)steps), y = lines.Belt[z] + Top;
                return (At(z, y, 0), new(body.On(Sheet.Flank, new(z, y)).Position.X - 0.004f, y + 0.002f, z));
            }
            var (a, b) = (Across(i), Across(i + 1));
            mesh.Quad(a.Inner, b.Inner, b.Outer, a.Outer, Surface.Dash);
        }
    }

    void AddHandle(MeshBuilder mesh, float front, float y)
    {
        float z = front - 0.24f;
        var at = At(z, y, 0);
        mesh.RoundBox(at + new Vector3(-0.008f, 0, 0), new(0.006f, 0.010f, 0.050f), 0.005f, Surface.Chrome, steps: 1);
        // window keys on the armrest
        var rest = At(z - 0.10f, ArmrestHeight, 0.055f);
        for (int i = 0; i < 2; i++)
            mesh.RoundBox(rest + new Vector3(0.012f, 0.004f, -i * 0.035f), new(0.009f, 0.004f, 0.013f), 0.003f, Surface.Gap, steps: 1);
    }

    void AddQuarter(MeshBuilder mesh, float front, float back)
    {
        if (front - back < 0.12f) return;
        float OverWheel(float z)
        {
            float away = z - design.RearAxle, radius = design.ArchRadius + 0.06f;
            float wheel = MathF.Abs(away) < radius ? design.WheelRadius + MathF.Sqrt(radius * radius - away * away) : 0;
            return MathF.Min(MathF.Max(plan.Floor, wheel), lines.Belt[z] - 0.03f);
        }
        Sheet3D(front, back, OverWheel, 0).To(mesh, Surface.Dash);
    }
}
