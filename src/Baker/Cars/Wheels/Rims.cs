/*
 * Turns a RimDesign into a mesh, at one of three levels of detail. Build makes a plain cone for
 * level 2; otherwise barrel, face and hub are added to one shared MeshBuilder, and bolts at level
 * 0. Edge and FaceAt define the curved front, and face, hub and bolts take their x from them, so a
 * change there moves them together. Windows answers how far a point is from the nearest opening,
 * and AddFace uses that one distance to sink, cut, wall and bevel the plate.
 */
using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Cars.Wheels.Turning;

namespace Kestrava.Baker.Cars.Wheels;

/// <summary>A rim of 19 inches for a tyre of 230 mm: a face with windows before a barrel. It looks towards +x.</summary>
static class Rims
{
    const float Radius = WheelParts.RimRadius, HalfWidth = WheelParts.HalfWidth, Hub = 0.060f;

    public static MeshBuilder Build(RimDesign design, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2)
        {
            var (surface, tint) = RimDesign.Look(design.Faces);
            // Two points and nine steps round make a shallow closed cone without windows; the
            // barrel is left out.
            mesh.Lathe([new(HalfWidth * 0.9f, 0), new(HalfWidth * 1.01f, Radius * 0.96f)], 9, surface, flip: true, tint: tint);
            return mesh;
        }
        AddBarrel(mesh, design, level);
        AddFace(mesh, design, level);
        AddHub(mesh, design, level);
        if (level == 0) AddBolts(mesh, design);
        return mesh;
    }

    /// <summary>Where the face ends: a deep one is smaller.</summary>
    static float Edge(RimDesign design) => Radius - (design.Face < 0.6f ? 0.024f : 0.014f);

    /// <summary>How far out the face lies at a radius.</summary>
    static float FaceAt(RimDesign design, float radius)
    {
        // The clamp keeps along from going below zero inside Hub, where a fractional Bow would
        // make Pow return NaN. AddFace starts at 0.7 of Hub and AddHub asks for radius 0, so both
        // rely on it.
        float along = Math.Clamp((radius - Hub) / (Edge(design) - Hub), 0, 1);
        // At Edge the face lies at HalfWidth * Face, at Hub it is deeper by the whole Dish.
        // Halfway, a Bow of 1 leaves half of the Dish and a Bow of 2 three quarters.
        return HalfWidth * design.Face - design.Dish * (1 - MathF.Pow(along, design.Bow));
    }

    /// <summary>Ahead of the face the barrel is bright, behind it lies shadow.</summary>
    static void AddBarrel(MeshBuilder mesh, RimDesign design, int level)
    {
        float face = HalfWidth * design.Face - 0.012f;
        int around = level == 0 ? 40 : 16;
        var (lip, lipTint) = RimDesign.Look(design.Lip);
        void Ring(bool inside, Surface surface, uint tint, params ReadOnlySpan<Vector2> profile) =>
            mesh.Lathe(profile.ToArray(), around, surface, flip: inside, tint: tint);
        // Each of the three rings starts at the point where the one before it ends, so their
        // shared numbers must change together. The shadow ends 12 mm behind the outer edge of the
        // face.
        Ring(true, Surface.Plastic, Tint.Grey(1, 0.10f), new(-HalfWidth * 0.8f, Radius), new(-HalfWidth * 0.5f, Radius - 0.028f),
            new(face, Radius - 0.025f));
        Ring(true, lip, lipTint, new(face, Radius - 0.025f), new(HalfWidth * 0.80f, Radius - 0.018f));
        Ring(false, lip, lipTint, new(HalfWidth * 0.80f, Radius - 0.018f), new(HalfWidth * 0.93f, Radius - 0.012f),
            new(HalfWidth * 0.93f + 0.004f, Radius - 0.002f), new(HalfWidth * 0.9f, Radius + 0.008f));
    }

    /// <summary>Windows are cut out of a plate; round them it keeps a bevel, and walls lead inwards.</summary>
    static void AddFace(MeshBuilder mesh, RimDesign design, int level)
    {
        float edge = Edge(design), bevel = design.Edge;
        var windows = new Windows(design);
        int rows = level > 0 ? 4 : design.Round < 0.005f ? 22 : 9; // the thin bars of a net get lost in a coarse grid
        // The plate reaches inwards to 42 mm, under the hub, which covers it out to 60 mm.
        var plate = Plate(Hub * 0.7f, edge, level == 0 ? 96 : 60, rows, radius => FaceAt(design, radius), level == 0 ? 0.0008f : 0.004f);
        // The amount is the full Crown at a window, a quarter of it 9 mm away and nothing from 18
        // mm on. Normals are found anew because the surface has changed.
        if (level == 0 && design.Crown > 0)
            plate.Lift((p, _) => -design.Crown * MathF.Pow(Math.Clamp(1 - windows.Away(p) / 0.018f, 0, 1), 2)).FindNormals();
        // holes receives the pieces inside the windows, where the distance is negative. They are
        // drawn only for a closed design, set back by 0.7 of Thick; otherwise they are dropped.
        var holes = plate.Cut((p, _) => windows.Away(p), 0.004f);
        var (face, faceTint) = RimDesign.Look(design.Faces);
        var (side, sideTint) = RimDesign.Look(design.Sides);
        if (design.Closed)
        {
            for (int i = 0; i < holes.Points.Count; i++) holes.Points[i] -= new Vector3(design.Thick * 0.7f, 0, 0);
            holes.To(mesh, Surface.Lens, 0, Tint.Grey(0.25f, 0.7f));
        }
        if (level > 0)
        {
            plate.To(mesh, face, 0, faceTint);
            return;
        }
        // Walls must come before the second cut: now the plate still ends at distance 0, which the
        // test looks for, while afterwards it ends at the bevel's distance.
        plate.Copy().Walls(_ => new(-design.Thick, 0, 0), p => MathF.Abs(windows.Away(p)) < 0.001f)
            .To(mesh, side, 0, side == Surface.RimMetal ? Tint.Grey(0.8f, 0.5f) : sideTint);
        // The strip nearer to a window than bevel becomes a piece of its own. Its points sink by
        // 0.9 of what they lack to bevel: with 4 mm, 3.6 mm at the window and nothing where it
        // joins the plate. Away ignores x, so sinking a point does not change its distance.
        var folded = plate.Cut((p, _) => windows.Away(p) - bevel, 0.004f);
        for (int i = 0; i < folded.Points.Count; i++)
            folded.Points[i] -= new Vector3(MathF.Max(0, bevel - windows.Away(folded.Points[i])) * 0.9f, 0, 0);
        folded.FindNormals();
        var (rounded, roundedTint) = RimDesign.Look(design.Bevels);
        folded.To(mesh, rounded, 0, roundedTint);
        plate.To(mesh, face, 0, faceTint);
        // the outer edge turns down to the barrel
        float x = FaceAt(design, edge);
        mesh.Lathe([new(x - 0.02f, edge + 0.004f), new(x - 0.004f, edge + 0.004f), new(x, edge)], 40, side, tint: sideTint);
    }

    static void AddHub(MeshBuilder mesh, RimDesign design, int level)
    {
        // Radius 0 is clamped to Hub, so end is the deepest x of the face.
        float end = FaceAt(design, 0), cap = design.Cap;
        var (surface, tint) = RimDesign.Look(design.Faces == Coat.Polished ? design.Sides : design.Faces);
        mesh.Lathe([new(end + 0.010f, 0), new(end + 0.010f, cap - 0.004f), new(end + 0.008f, cap), new(end + 0.001f, cap + 0.003f),
            new(end + 0.001f, Hub)], level == 0 ? 24 : 8, surface, flip: true, tint: tint);
        if (level > 0) return;
        // A centre lock replaces both the badge and the five nuts, hence the early return.
        if (design.CentreLock)
        {
            // one big nut, anodised
            mesh.Tube(Point(end + 0.006f, 0, 0), Point(end + 0.028f, 0, 0), cap * 0.86f, Surface.Enamel, 6,
                tint: Tint.Of(0.9f, 0.06f, 0.03f));
            mesh.Tube(Point(end + 0.020f, 0, 0), Point(end + 0.034f, 0, 0), cap * 0.55f, Surface.Chrome, 16);
            return;
        }
        // The badge's layers lie 0.8 and 1.2 mm before the cap, so that no two share a plane.
        mesh.Lathe([new(end + 0.0108f, 0), new(end + 0.0108f, cap * 0.78f)], 16, Surface.Lens, flip: true, tint: Tint.Grey(0.25f));
        mesh.Lathe([new(end + 0.0112f, cap * 0.30f), new(end + 0.0112f, cap * 0.46f)], 16, Surface.Chrome, flip: true);
        for (int i = 0; i < 5; i++)
        {
            float angle = i * MathF.Tau / 5 + 0.3f;
            // The dark disc ends only 0.5 mm before the hub and shows as a recess round the nut.
            // It reaches out to 58.5 mm, just within Hub.
            mesh.Tube(Point(end - 0.006f, 0.049f, angle), Point(end + 0.0015f, 0.049f, angle), 0.0095f, Surface.Gap, 10);
            mesh.Tube(Point(end - 0.006f, 0.049f, angle), Point(end + 0.005f, 0.049f, angle), 0.0062f, Surface.Chrome, 6);
        }
    }

    /// <summary>Heads that hold a rim of several pieces together.</summary>
    static void AddBolts(MeshBuilder mesh, RimDesign design)
    {
        float radius = Edge(design) - 0.009f, x = FaceAt(design, radius);
        // With no bolts the loop does not run, and the division by Bolts is never reached.
        for (int i = 0; i < design.Bolts; i++)
        {
            float angle = (i + 0.5f) * MathF.Tau / design.Bolts;
            mesh.Tube(Point(x - 0.002f, radius, angle), Point(x + 0.004f, radius, angle), 0.0044f, Surface.Chrome, 6);
        }
    }

    /// <summary>How far a place on the face is from the nearest window; inside of one the distance is negative.</summary>
    sealed class Windows
    {
        const float Bend = 0.16f; // metres per radian on the flat strip on which corners are rounded

        readonly RimDesign design;
        readonly (Outline Shape, bool Between)[] shapes;

        public Windows(RimDesign design)
        {
            this.design = design;
            // Outlines are parted by semicolons; a leading star marks one that sits halfway
            // between the others.
            shapes = [.. design.Windows.Split(';').Select(window => (Bent(window.TrimStart('*')), window.StartsWith('*')))];
        }

        /// <summary>Rounds the corners on a flat strip, then bends the strip round the axle.</summary>
        Outline Bent(string window)
        {
            const int steps = 5;
            // Numbers come in pairs, hundreds of degrees and then metres of radius; an odd one out
            // would throw. 0.36 means 36 degrees, or 0.1 m along the strip. Lengths are true at a
            // radius of 0.16 m, so rounding is stretched farther out and squeezed farther in.
            var flat = new Outline([.. Outline.Numbers(window).Chunk(2)
                .Select(pair => new Vector2(pair[0] * 100 * MathF.PI / 180 * Bend, pair[1]))]).Soft(design.Round).Corners;
            var bent = new List<Vector2>();
            for (int i = 0; i < flat.Length; i++)
            {
                Vector2 from = flat[i], to = flat[(i + 1) % flat.Length];
                // Sides over 20 mm are split in five, so that they follow the curve once bent. The
                // end point is left to the next side, which starts there.
                int parts = Vector2.Distance(from, to) > 0.02f ? steps : 1;
                for (int part = 0; part < parts; part++)
                {
                    var at = Vector2.Lerp(from, to, part / (float)parts);
                    var (sin, cos) = MathF.SinCos(at.X / Bend);
                    bent.Add(new(at.Y * sin, at.Y * cos));
                }
            }
            return new([.. bent]);
        }

        public float Away(Vector3 place)
        {
            float radius = RadiusOf(place), share = MathF.Tau / design.Count;
            // Swirl is the angle by which the pattern has turned at the rim's radius, growing
            // evenly from 0 at Hub.
            float angle = MathF.Atan2(place.Z, place.Y) - design.Swirl * (radius - Hub) / (Radius - Hub), nearest = 1;
            foreach (var (shape, between) in shapes)
            {
                float turns = angle / share + (between ? 0.5f : 0);
                // Dropping whole turns folds all repeats onto one, from -0.5 to 0.5 of a share.
                // With five windows, 100 degrees becomes 28, or -8 for a shape in between. An
                // outline must therefore fit within half a share to either side of angle 0.
                var (sin, cos) = MathF.SinCos((turns - MathF.Round(turns)) * share);
                nearest = MathF.Min(nearest, shape.Distance(radius * sin, radius * cos));
            }
            return nearest;
        }
    }
}
