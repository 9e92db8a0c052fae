using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Body;

// doors, lids and bumpers: parts with folded edges and a dark gap between them
sealed partial class CarBody
{
    const float HalfGap = 0.0026f;
    static readonly uint shade = Tint.Seam(0.44f, 0.85f); // of the car's own colour in a gap

    /// <summary>
    /// A strip on an outline becomes the gap; what lies inside becomes a part with folded edges. Gap and folds wear the car's own colour,
    /// darkened in two steps: black would break into dashes where it is thinner than a pixel, a wide soft shade stays whole. A door or lid
    /// also gets a thick edge, and the body a frame round the hole.
    /// </summary>
    void CutPanel(string name, Skin.Distance outline, Vector3? inwards = null)
    {
        const float fold = 0.007f, drop = 0.3f, farHalfGap = 0.013f;
        if (Level == 2)
        {
            skin.Cut(outline, 0.05f).To(Part(name), Surface.Paint);
            return;
        }
        float half = Level == 0 ? HalfGap : farHalfGap;
        if (Level == 0)
        {
            // a lining behind the gap, so that the dark inside does not show through cracks
            var lining = skin.Copy().Cut((p, n) => MathF.Abs(outline(p, n)) - half - 0.006f, 0.03f);
            lining.Tolerance = 0.003f;
            lining.To(Part(PartName.Body), Surface.Paint, -0.007f, shade);
        }
        var hole = skin.Cut((p, n) => outline(p, n) - half, 0.03f);
        if (Level == 0 && inwards is { } frame)
            hole.Copy().Thin().Walls(_ => frame * 1.6f).To(Part(PartName.Body), Surface.Paint, 0, shade);
        var panel = hole.Cut((p, n) => outline(p, n) + half, 0.03f);
        if (Level == 1)
        {
            hole.To(Part(PartName.Body), Surface.Paint, 0, Tint.Seam(0.70f, 0.9f));
            panel.To(Part(name), Surface.Paint);
            return;
        }
        if (inwards is { } thick) panel.Copy().Thin().Walls(_ => thick).Inverted().To(Part(name), Surface.Paint, 0, Tint.Seam(0.55f, 0.8f));
        var inner = panel.Cut((p, n) => outline(p, n) + half + fold, 0.03f);
        panel.Lift((p, n) => -MathF.Max(0, outline(p, n) + half + fold) * drop).FindNormals();
        panel.To(Part(name), Surface.Paint, 0, Tint.Fold(0.74f, 0.9f));
        inner.To(Part(name), Surface.Paint);
        hole.Lift((p, n) => (outline(p, n) - half) / (2 * half) * fold * drop).To(Part(PartName.Body), Surface.Paint, 0, shade);
    }

    void CutPanels()
    {
        CutBonnet();
        if (design.Bed) CutBed();
        else CutBoot();
        CutDoors();
        CutHems();
        CutBumpers();
        skin.To(Part(PartName.Body), Surface.Paint);
    }

    /// <summary>Everything ahead of the front arch below the lamps, and behind the rear one.</summary>
    void CutBumpers()
    {
        CutPanel(PartName.FrontBumper, (p, n) => p.Z < design.FrontAxle + 0.1f ? 0.05f
            : MathF.Max(p.Y - design.BumperFront - (design.Nose - p.Z) * 0.02f, design.FrontAxle + design.ArchRadius * 0.72f - p.Z));
        CutPanel(PartName.RearBumper, (p, n) => p.Z > design.RearAxle - 0.1f ? 0.05f
            : MathF.Max(p.Y - design.BumperRear, p.Z - design.RearAxle + design.ArchRadius * 0.8f));
    }

    /// <summary>Sills and the lowest edge of the bumpers are unpainted, as protection from stones.</summary>
    void CutHems()
    {
        float sill = design.Clearance + (design.Cladding ? 0.11f : 0.05f);
        float chin = design.Clearance + design.NoseLift + design.Valance, hem = design.Clearance + design.TailLift + design.Valance;
        skin.Cut((p, n) => MathF.Max(p.Y - sill, MathF.Max(p.Z - design.FrontAxle, design.RearAxle - p.Z)), 0.03f)
            .To(Part(PartName.SideSkirts), Surface.Plastic, 0.004f);
        skin.Cut((p, n) => p.Z < design.FrontAxle + 0.1f ? 0.05f : p.Y - chin, 0.04f)
            .To(Part(PartName.FrontBumper), Surface.Plastic, 0.003f);
        skin.Cut((p, n) => p.Z > design.RearAxle - 0.1f ? 0.05f : p.Y - hem, 0.04f).To(Part(PartName.RearBumper), Surface.Plastic, 0.003f);
    }

    /// <summary>An outline that is alike on both sides, given by its right half from front to back.</summary>
    static Outline OnBothSides(float round, params Vector2[] right) =>
        new Outline([.. right, .. right.Reverse().Select(point => point with { X = -point.X })]).Round(round, 4);

    float BonnetHalfWidth => lines.HalfWidth(design.Cowl) - design.Shoulder - 0.075f; // at the windscreen

    /// <summary>How far back the bonnet reaches: bowed, as the foot of the windscreen is.</summary>
    public float BonnetEnd(float x) => design.Cowl + float.Lerp(0.13f, 0.03f, Math.Clamp(2 * MathF.Abs(x) / BonnetHalfWidth - 1, 0, 1));

    void CutBonnet()
    {
        float front = lines.HalfWidth(design.Nose) * 0.80f, back = BonnetHalfWidth, lip = design.Nose - 0.085f;
        var lid = OnBothSides(0.06f, new(front * 0.6f, lip + 0.01f - design.NoseRound * 0.08f), new(front, lip - design.NoseRound * 0.45f),
            new(back, BonnetEnd(back)), new(back * 0.5f, BonnetEnd(back * 0.5f)));
        CutPanel(PartName.Bonnet, (p, n) => n.Y < 0.45f || p.Z < design.Cowl - 0.02f || p.Y < design.NoseHeight - 0.1f ? 0.05f
            : lid.Distance(p.X, p.Z),
            new Vector3(0, -0.022f, 0));
        if (Level > 0) return;
        // the black sill below the windscreen, where the wipers rest
        skin.Cut((p, n) => n.Y < 0.15f ? 0.05f : MathF.Max(MathF.Max(p.X - back - 0.02f, -lid.Distance(p.X, p.Z)),
            MathF.Max(p.Z - design.Cowl - 0.17f, design.Cowl - 0.05f - p.Z)), 0.03f).To(Part(PartName.Body), Surface.Rubber, -0.002f);
    }

    /// <summary>The lid lies on the deck and goes on down the back, between the lamps; that of a hatchback begins at its window.</summary>
    void CutBoot()
    {
        float front = lines.HalfWidth(design.BackBase) - design.Shoulder - 0.12f, back = lines.HalfWidth(design.Tail) * 0.84f;
        // the outlines of deck and back overlap at the edge between them
        var deck = OnBothSides(0.05f, new(front, design.BackBase - 0.01f), new(back, design.Tail + 0.02f), new(back, design.Tail - 0.4f));
        var gate = OnBothSides(0.05f, new(back, design.Height), new(back, design.TailHeight), new(back * 0.9f, design.BumperRear));
        if (design.Hatchback)
        {
            float window = design.DeckHeight + 0.02f;
            CutPanel(PartName.Boot, (p, n) => p.Z > design.RearAxle - 0.1f || n.Z > 0.2f ? 0.05f
                : MathF.Max(gate.Distance(p.X, p.Y), p.Y - window));
            return;
        }
        CutPanel(PartName.Boot, (p, n) =>
        {
            if (p.Z > design.BackBase + 0.02f || p.Z > design.RearAxle + 0.1f && n.Y < 0.4f) return 0.05f;
            if (n.Y > 0.5f) return p.Y < design.TailHeight - 0.08f ? 0.05f : deck.Distance(p.X, p.Z);
            return n.Z > -0.2f ? 0.05f : gate.Distance(p.X, p.Y);
        });
    }

    void CutDoors()
    {
        float sill = design.Clearance + 0.13f, post = lines.DoorPost, front = lines.DoorFront;
        // the rounding of the upper corners lies above the belt: there the edges run on into the frames of the windows
        const float above = 0.08f;
        Vector2 Belt(float z) => new(z, lines.Belt[z] + above);
        void Door(string name, params Vector2[] shape)
        {
            var door = new Outline(shape).Soft(0.06f);
            CutPanel(name, (p, n) => n.X < 0.3f ? 0.05f : MathF.Max(door.Distance(p.Z, p.Y), p.Y - lines.Belt[p.Z] - 0.003f), new Vector3(-0.045f, 0, 0));
        }
        Door(PartMeshes.FrontDoor, new(front, sill), new(front + 0.02f, sill + 0.25f), Belt(front - 0.015f), Belt(post),
            new(post + 0.01f, sill));
        if (design.Doors == 2) return;
        // one gap between both doors, for they share their edge; the rear one keeps the same distance from the wheel arch all the way up
        const float fromArch = 0.05f;
        var alongArch = ((float[])[0.2f, 0.5f, 0.8f, 1.1f]).Select(MathF.SinCos).Select(turn =>
            new Vector2(design.RearAxle, design.WheelRadius) + (design.ArchRadius + fromArch) * new Vector2(turn.Cos, turn.Sin));
        Door(PartMeshes.RearDoor, [new(post + 0.01f, sill), new(design.RearAxle + design.ArchRadius + fromArch + 0.01f, sill), .. alongArch,
            Belt(lines.RearDoorEnd), Belt(post)]);
    }

    /// <summary>The open bed of a pickup: the deck sinks to the floor, and the walls stay.</summary>
    void CutBed()
    {
        float wide = design.Width / 2 - 0.13f, front = design.BackBase - 0.05f, back = design.Tail + 0.10f;
        var bed = Part(PartName.Body);
        var hole = OnBothSides(0.05f, new(wide, front), new(wide, back));
        var deck = skin.Cut((p, n) => n.Y < 0.4f || p.Z > design.BackBase + 0.05f ? 0.05f : hole.Distance(p.X, p.Z), 0.03f);
        Vector3 Down(int i) => new(-0.09f * deck.Points[i].X, -0.46f, 0); // the flanks are hollow below the belt
        deck.Walls(Down).To(bed, Surface.Plastic);
        for (int i = 0; i < deck.Points.Count; i++) deck.Points[i] += Down(i);
        deck.To(bed, Surface.Plastic);
        if (Level > 0) return;

        float floor = deck.Points.Average(p => p.Y);
        // a box over the wheel, as large as the wheel well
        float inner = InsideOfWheels - 0.03f, high = design.WheelRadius + design.ArchRadius + 0.025f;
        bed.RoundBox(new((inner + wide) / 2, (floor + high) / 2, design.RearAxle),
            new((wide - inner) / 2, (high - floor) / 2, design.ArchRadius + 0.03f), 0.05f, Surface.Plastic, steps: 2);
        for (float x = 0.06f; x < inner - 0.05f; x += 0.12f)
            bed.Box(new(x, floor - 0.02f, back + 0.02f), new(x + 0.05f, floor + 0.014f, front - 0.02f), Surface.Plastic);
        // a hoop behind the cab, to tie things to
        Vector3 foot = new(wide + 0.02f, design.DeckHeight - 0.01f, front - 0.05f),
            knee = new(wide - 0.07f, design.Height - 0.20f, front + 0.02f);
        var top = new Vector3(wide - 0.20f, design.Height - 0.10f, front + 0.02f);
        void Rod(Vector3 from, Vector3 to) => bed.Tube(from, to, 0.025f, Surface.Plastic, 8, caps: false);
        Rod(foot, knee);
        Rod(knee, top);
        Rod(top, top with { X = 0 });
        Rod(foot - new Vector3(0, 0, 0.55f), Vector3.Lerp(foot, knee, 0.8f));
    }
}
