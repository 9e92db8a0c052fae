using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Body;

// wheel arches, windows, pillars, and the open cabin of a roadster
sealed partial class CarBody
{
    void CutArches()
    {
        foreach (float axle in (ReadOnlySpan<float>)[design.FrontAxle, design.RearAxle])
        {
            // a half circle that goes on straight down
            float Opening(Vector3 p) => p.X < OuterFlank ? 1
                : new Vector2(p.Z - axle, MathF.Max(p.Y - design.WheelRadius, -0.02f)).Length() - design.ArchRadius;
            Skin hole;
            if (design.Cladding)
            {
                var ring = skin.Cut((p, n) => n.Y > 0.75f ? 1 : Opening(p) - 0.065f, 0.05f);
                hole = ring.Cut((p, _) => Opening(p), 0.03f);
                ring.To(Part(PartName.Body), Surface.Plastic, 0.006f);
                if (Level == 0) ring.Walls(i => ring.Normals[i] * 0.006f).To(Part(PartName.Body), Surface.Plastic);
            }
            else
            {
                hole = skin.Cut((p, n) => n.Y > 0.75f ? 1 : Opening(p));
            }
            // the sheet is folded inwards round the opening; a dark half cylinder behind it forms the wheel well
            if (Level == 0)
                hole.Thin().Walls(_ => new(-0.10f, 0, 0), p => MathF.Abs(Opening(p)) < 0.004f)
                    .To(Part(PartName.Underbody), Surface.Plastic, 0, dark);
            float outer = lines.HalfWidth(axle) + design.Flare - 0.075f;
            int around = Level switch { 0 => 28, 1 => 14, _ => 8 };
            Part(PartName.Underbody).Lathe([new(InsideOfWheels, 0.02f), new(InsideOfWheels, design.ArchRadius - 0.045f),
                new(outer, design.ArchRadius + 0.004f)], around,
                Surface.Gap, Matrix4x4.CreateTranslation(0, design.WheelRadius, axle), -1.75f, 1.75f, flip: true, dark);
        }
    }

    /// <summary>The side outline follows the belt and the roof rail of the lattice, moved inwards by the width of the pillars.</summary>
    void CutWindows()
    {
        static Vector2 FromSide(Vector3 p) => new(p.Z, p.Y);
        Vector2[] corners =
        [
            .. Enumerable.Range(3, 5).Select(station => FromSide(lattice.BeltAt(station))),
            .. Enumerable.Range(4, 3).Reverse().Select(station => FromSide(lattice.RoofRail(station))),
        ];
        float rearPillar = design.Doors == 2 ? 0.11f : 0.085f;
        // belt, rear pillar, roof, windscreen pillar
        var side = new Outline(corners).Inset(0.012f, 0.012f, 0.012f, 0.012f, rearPillar, 0.055f, 0.055f, 0.025f).Round(0.12f, 4);
        float rearEnd = SideGlassEnd, rail = lattice.RoofRail(5).X * 0.93f; // nearer to the middle are the screens and the roof
        float InSide(Vector3 p, Vector3 n) => p.X < rail || p.Y < design.BeltFront - 0.05f ? MathF.Max(side.Distance(p.Z, p.Y), 0.03f)
            : MathF.Max(side.Distance(p.Z, p.Y), rearEnd - p.Z);

        var front = ScreenOutline(3, 4, 0.030f, 0.025f, 0.045f);
        var back = ScreenOutline(7, 6, 0.055f, 0.045f, 0.065f);
        // where the bonnet rises to the height of the windscreen, the glass ends at the fold between them
        float BeyondFold(Vector3 p, Vector3 n) => p.Z > design.Cowl ? (0.15f * n.Y - n.Z) * 0.5f : -1;
        float InFront(Vector3 p, Vector3 n, float elsewhere) =>
            p.Z > design.Header - 0.12f && p.Z < design.Cowl + 0.2f && n.Z > 0.1f ? MathF.Max(front(p), BeyondFold(p, n)) : elsewhere;

        if (!design.OpenTop) GlazeSide(InSide);
        Glaze(PartName.Windscreen, (p, n) => InFront(p, n, 0.05f), 0.022f);
        if (design.OpenTop)
        {
            TakeRoofOff((p, n) => InFront(p, n, 0.2f));
            return;
        }
        if (design.ChromeTrim && Level == 0)
        {
            var belt = Enumerable.Range(0, 9).Select(i => float.Lerp(design.Cowl - 0.16f, rearEnd + 0.06f, i / 8f))
                .Select(z => new Vector2(z, lines.Belt[z] + 0.004f));
            Part(PartName.Body).Strip(On(Sheet.Flank), [.. belt], new(0.006f, -0.002f, 0.006f, Surface.Chrome), 0.2f, caps: true);
        }
        Glaze(PartName.RearWindow, (p, n) => p.Z > design.RoofEnd + 0.05f || n.Z > -0.05f || p.Y < design.BeltRear - 0.03f ? 0.05f
            : back(p), 0.025f);
        if (design.BlackPillars || design.BlackRoof) BlackenRoof();
    }

    /// <summary>Where the side windows end.</summary>
    float SideGlassEnd => design.MidEngine ? design.RoofEnd - 0.22f : design.Bed ? design.BackBase + 0.16f
        : design.BackBase + design.BackRun * (design.Doors == 2 ? 0.50f : 0.34f);

    /// <summary>The edge of a screen, measured along the glass: measured from the front, the frame of a flat screen would become too wide.</summary>
    Func<Vector3, float> ScreenOutline(int footStation, int headStation, float pillar, float low, float high)
    {
        Vector3 foot = lattice.RoofRail(footStation), head = lattice.RoofRail(headStation);
        float footY = MathF.Min(foot.Y, lattice.MiddleAt(footStation).Y), headY = head.Y + 0.045f;
        float flatness = new Vector2(head.Y - foot.Y, head.Z - foot.Z).Length() / (head.Y - foot.Y);
        var outline = new Outline(new(-foot.X, footY * flatness), new(foot.X, footY * flatness), new(head.X, headY * flatness), new(-head.X, headY * flatness))
            .Inset(low, pillar, high, pillar).Round(0.07f, 4);
        return p => outline.Distance(p.X, p.Y * flatness);
    }

    /// <summary>Blackens the pillars between belt and roof rail, so that the roof seems to float.</summary>
    void BlackenRoof()
    {
        float Rail(int station) => lattice.RoofRail(station).Y - 0.012f;
        float above = design.Height + 0.2f, end = design.MidEngine ? design.RoofEnd - 0.26f : design.BackBase + 0.05f;
        // ahead of the roof all is black: the line climbs over the edge of the windscreen
        var rail = new Spline((design.Header + 0.10f, above), (design.Header + 0.02f, Rail(4) + 0.03f), (design.Header - 0.05f, Rail(4)),
            ((design.Header + design.RoofEnd) / 2, Rail(5)), (design.RoofEnd, Rail(6)), (design.BackBase, design.BeltRear));
        float InPillars(Vector3 p) => MathF.Max(MathF.Max(p.Z - design.Cowl + 0.02f, end - p.Z),
            MathF.Max(lines.Belt[p.Z] + 0.014f - p.Y, design.BlackRoof ? -1 : p.Y - rail[p.Z]));
        skin.Cut((p, _) => InPillars(p), 0.03f).To(Part(PartName.Body), Surface.Lens, 0, black);
    }

    void Glaze(string name, Skin.Distance inside, float frame)
    {
        var pane = skin.Cut(inside, 0.025f);
        if (Level < 2)
        {
            var inner = pane.Cut((p, n) => inside(p, n) + frame, 0.025f);
            pane.To(Part(PartName.Body), Surface.Lens, 0, black);
            pane = inner;
        }
        pane.To(Part(name), Surface.Glass, Level < 2 ? -0.003f : 0);
    }

    /// <summary>The panes in the doors open with them; those behind stay with the body.</summary>
    void GlazeSide(Skin.Distance inside)
    {
        const float frame = 0.02f, halfPillar = 0.035f;
        var pane = skin.Cut(inside, 0.025f);
        if (Level == 2)
        {
            pane.To(Part(PartName.Body), Surface.Glass);
            return;
        }
        var inner = pane.Cut((p, n) => inside(p, n) + frame, 0.025f);
        pane.To(Part(PartName.Body), Surface.Lens, 0, black);

        void Pillar(Func<Vector3, float> behind)
        {
            inner.Cut((p, _) => MathF.Abs(behind(p)) - halfPillar, 0.03f).To(Part(PartName.Body), Surface.Lens, 0.001f, black);
        }
        float AheadOfPost(Vector3 p) => p.Z - lines.DoorPost + (p.Y - design.BeltRear) * 0.16f;
        Pillar(AheadOfPost);
        inner.Cut((p, _) => -AheadOfPost(p), 0.03f).To(Part(PartMeshes.FrontDoor), Surface.Glass, -0.003f);
        if (design.Doors == 4)
        {
            // a pillar separates the window of the rear door from the glass behind it
            float AheadOfEnd(Vector3 p) => p.Z - lines.RearDoorEnd + (p.Y - design.BeltRear) * 0.10f;
            bool quarter = SideGlassEnd < lines.RearDoorEnd - 0.16f;
            if (quarter) Pillar(AheadOfEnd);
            inner.Cut((p, _) => quarter ? -AheadOfEnd(p) : -1, 0.03f).To(Part(PartMeshes.RearDoor), Surface.Glass, -0.003f);
        }
        inner.To(Part(PartName.Body), Surface.Glass, -0.003f);
    }

    /// <summary>Takes the roof off: only the frame of the windscreen stays.</summary>
    void TakeRoofOff(Skin.Distance screen)
    {
        skin.Cut((p, n) => MathF.Max(screen(p, n) - 0.03f, lines.Belt[p.Z] + 0.01f - p.Y)).To(Part(PartName.Body), Surface.Lens, 0, black);
        var roof = skin.Cut((p, n) => p.Z > design.Cowl - 0.03f || p.Z < design.BackBase ? 0.1f
            : MathF.Max(lines.Belt[p.Z] + 0.012f - p.Y, design.BackBase + 0.01f - p.Z), 0.03f);
        // behind the seats
        roof.Thin().Walls(_ => new(0, -0.16f, 0), p => p.Z < design.BackBase + 0.03f).To(Part(PartName.Interior), Surface.Seat);
        PadDoorTops();
    }

    /// <summary>The upper edge of an open car's doors is padded.</summary>
    void PadDoorTops()
    {
        const int steps = 14;
        Vector3 inwards = new(-0.088f, 0.004f, 0), below = new(-0.092f, -0.075f, 0);
        var pad = Part(PartMeshes.FrontDoor);
        Vector3? last = null;
        for (int i = 0; i <= steps; i++)
        {
            float z = float.Lerp(design.Cowl - 0.10f, design.BackBase, i / (float)steps);
            var at = On(Sheet.Flank, new(z, lines.Belt[z] + 0.004f)).Position with { Y = lines.Belt[z] + 0.012f };
            if (last is { } before)
            {
                pad.Quad(before, at, at + inwards, before + inwards, Surface.Seat);
                pad.Quad(before + inwards, at + inwards, at + below, before + below, Surface.Seat);
            }
            last = at;
        }
    }
}
