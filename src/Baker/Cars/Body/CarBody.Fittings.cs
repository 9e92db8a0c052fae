/*
 * Adds the small parts of a car body to the meshes of the kit's parts: floor, mirrors, scoop,
 * rails, handles, underside and blades. They are modelled on the side of positive x, or from the
 * middle plane outwards. AddFittings chooses by level and design; the rings round the arches have
 * their own entry, AddOverfenders. Most places are found with On, which takes a point of a flat
 * sheet and gives the spot on the skin: on the flank sheet the point is (z, y), on the top sheet
 * (x, z). The skin must therefore exist before.
 */
using System.Numerics;
using Kestrava.Baker.Cars.Cabin;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Body;

// fittings that are the same on both sides of the body
sealed partial class CarBody
{
    void AddFittings()
    {
        // Level 2 gets none of these parts, and level 1 goes without handles and underside, which
        // are too small or too hidden to be missed from afar.
        if (Level == 2) return;
        AddFloor();
        AddMirror();
        if (design.Scoop > 0) AddScoop();
        if (design.RoofRails) AddRails();
        if (Level == 0)
        {
            AddHandles();
            AddUnderside();
        }
        AddAprons();
    }

    /// <summary>The aerodynamic blades low on a sporty car.</summary>
    void AddAprons()
    {
        // The skirt runs from 1 cm behind the front arch to 1 cm ahead of the rear one, since z
        // falls towards the tail. A depth of 0 in the design means that there is no such blade.
        float low = design.Clearance + 0.035f, sill = design.Clearance + 0.06f;
        float ahead = design.FrontAxle - design.ArchRadius - 0.01f, behind = design.RearAxle + design.ArchRadius + 0.01f;
        if (design.Splitter > 0)
            Part(PartName.FrontBumper).Strip(On(Sheet.Front), [new(0, low), new(design.Width * 0.52f, low)],
                new(0.008f, -0.03f, design.Splitter, Surface.Plastic), 0.07f, caps: true);
        if (design.Skirt > 0)
            Part(PartName.SideSkirts).Strip(On(Sheet.Flank), [new(ahead, sill), new(behind, sill)],
                new(0.010f, -0.02f, design.Skirt, Surface.Plastic), 0.15f, caps: true);
    }

    /// <summary>Rings round the arches: painted lips, or wide black ones with their screws showing.</summary>
    void AddOverfenders()
    {
        if (design.Overfender == Overfender.None || Level == 2) return;
        bool bolted = design.Overfender == Overfender.Bolted;
        float width = bolted ? 0.075f : 0.040f, stands = bolted ? 0.042f : 0.020f;
        var surface = bolted ? Surface.Plastic : Surface.Paint;
        var mesh = Part(PartName.Fenders);
        const int Leg = 3, Rows = 4;
        const float cover = 0.007f; // overlap with the edge of the sheet, which is cut less finely
        int around = Level == 0 ? 32 : 12;
        foreach (float axle in (ReadOnlySpan<float>)[design.FrontAxle, design.RearAxle])
        {
            // from the sill up, round the wheel and down again; its rows run inwards from the sheet to the edge that stands out
            var ring = Skin.Grid(2 * Leg + around + 1, Rows + 1, (column, row) =>
            {
                // Columns 0 to 2 and the last three are the legs, those between the half circle.
                // Past is held within the arc, so a leg keeps the angle of its end, -90 or 90
                // degrees, while below counts 1 to 3 away from the arc and moves the point down by
                // thirds.
                int past = column - Leg, below = Math.Max(-past, past - around);
                var (sin, cos) = MathF.SinCos(MathF.PI * (Math.Clamp(past, 0, around) / (float)around - 0.5f));
                var edge = new Vector2(axle, design.WheelRadius) + (design.ArchRadius - cover) * new Vector2(sin, cos);
                if (below > 0) edge.Y = float.Lerp(edge.Y, LowestOnFlank(edge), below / (float)Leg);
                var outwards = below > 0 ? new Vector2(sin, 0) : new(sin, cos);
                float near = row / (float)Rows;
                var at = edge + outwards * (WidthOnFlank(edge, outwards, width + cover) * (1 - near));
                // Near is 0 on the sheet and 1 at the wheel. The factor near * (2 - near) rises
                // fast and levels out: halfway the ring already stands out by three quarters.
                return new(On(Sheet.Flank, at).Position.X + 0.003f + stands * near * (2 - near), at.Y, at.X);
            }, skin.Tolerance);
            ring.To(mesh, surface);
            // The walls lead inwards 2 cm further than the ring stands out, and the ring lies only
            // 3 mm off the sheet, so they end behind it and leave no slit.
            ring.Thin().Walls(_ => new(-stands - 0.02f, 0, 0)).Inverted().To(mesh, surface);
            if (!bolted || Level > 0) continue;
            // Seven screws, from -1.35 to 1.35. The limit lies a little higher, because the sum of
            // the steps may be rounded up past 1.35.
            for (float angle = -1.35f; angle <= 1.36f; angle += 0.45f)
            {
                var (sin, cos) = MathF.SinCos(angle);
                var outwards = new Vector2(sin, cos);
                var edge = new Vector2(axle, design.WheelRadius) + design.ArchRadius * outwards;
                // At 72 percent of the width near is 0.28, and 0.28 * 1.72 = 0.48 is the share by
                // which the ring stands out there, leaving the small overlap aside. If one of
                // these numbers changes, the other must follow, or the screws sink in or float.
                var at = On(Sheet.Flank, edge + outwards * (WidthOnFlank(edge, outwards, width) * 0.72f)).Position
                    + new Vector3(0.003f + stands * 0.48f, 0, 0);
                mesh.Tube(at, at + new Vector3(0.006f, 0, 0), 0.007f, Surface.Steel, 6);
            }
        }
    }

    /// <summary>Whether the sheet still faces sideways there: above it turns into the wing's top, below it under the car.</summary>
    bool IsFlank(Vector2 point)
    {
        var spot = On(Sheet.Flank, point);
        // The second test rejects a spot that was found at another height than the one asked for,
        // because then the flank has no sheet at that point.
        return spot.Normal.X > 0.45f && MathF.Abs(spot.Position.Y - point.Y) < 0.003f;
    }

    /// <summary>
    /// Climbs in steps of 5 mm from 9 cm above the clearance until the sheet faces sideways, but
    /// gives up at the height of the wheel's centre. The legs of a ring end at this height.
    /// </summary>
    float LowestOnFlank(Vector2 point)
    {
        point.Y = design.Clearance + 0.09f;
        while (point.Y < design.WheelRadius && !IsFlank(point)) point.Y += 0.005f;
        return point.Y;
    }

    /// <summary>
    /// Narrows the ring by a millimetre at a time until its outer edge lies on the flank. It stops
    /// at about 1 cm even if no flank was found, so the ring never closes up entirely.
    /// </summary>
    float WidthOnFlank(Vector2 from, Vector2 outwards, float width)
    {
        while (width > 0.01f && !IsFlank(from + outwards * width)) width -= 0.001f;
        return width;
    }

    /// <summary>The door mirror: a drop-shaped shell, blunt behind, on a thin foot.</summary>
    void AddMirror()
    {
        float size = design.SlimMirrors ? 0.95f : 1.18f, z = design.Cowl - 0.27f;
        var mesh = Part(PartName.Mirrors);
        var foot = On(Sheet.Flank, new(z + 0.02f, lines.Belt[z] - 0.012f)).Position;
        var middle = new Vector3(foot.X + 0.128f, design.BeltFront + 0.08f, z);

        // three frames from front to back, of four corners each
        var cage = new Cage();
        // Corner i of frame f gets the index 4 * f + i. The front frame has 40 percent of the full
        // width and height, the second 92, which gives the drop; the loop below joins the frames
        // and creases the last, 8 to 11, to keep the back blunt.
        foreach (var (ahead, narrow, inwards) in (ReadOnlySpan<(float, float, float)>)[(0.075f, 0.40f, 0.02f), (0.03f, 0.92f, 0),
            (-0.048f, 1, 0)])
            foreach (var (x, y) in (ReadOnlySpan<(float, float)>)[(-0.085f, -0.061f), (0.10f, -0.048f), (0.10f, 0.049f), (-0.085f, 0.063f)])
                cage.Points.Add(middle + size * new Vector3(x * narrow - inwards, y * narrow, ahead));
        for (int i = 0; i < 4; i++)
        {
            int next = (i + 1) % 4;
            cage.Creases[Cage.Edge(8 + i, 8 + next)] = 2;
            for (int k = 0; k < 8; k += 4) cage.Quads.Add([k + next, k + 4 + next, k + 4 + i, k + i]);
        }
        cage.Quads.Add([3, 2, 1, 0]);
        cage.Quads.Add([8, 9, 10, 11]);
        for (int i = Level; i < 2; i++) cage = cage.Subdivide();
        var shell = Skin.From(cage);
        if (Level == 0)
        {
            // the glass looks halfway between the driver's eye and the road behind, and so shows what is behind the car
            var glass = shell.Cut((_, n) => (n.Z + 0.90f) * 0.1f);
            var eyes = new CabinPlan(design).DriverEyes;
            var towards = Vector3.Normalize(Vector3.Normalize(eyes with { X = -eyes.X } - middle) + Vector3.Normalize(new(0.05f, -0.02f, -1)));
            // The glass keeps the shell's slightly round surface, but with one normal for all its
            // points it reflects like a flat mirror.
            for (int i = 0; i < glass.Normals.Count; i++) glass.Normals[i] = towards;
            glass.To(mesh, Surface.Mirror);
            // This must follow the cut for the glass; otherwise the lower part of the glass would
            // go to the black plastic.
            shell.Cut((p, _) => p.Y - middle.Y + 0.022f * size).To(mesh, Surface.Plastic); // the cap is painted, the rest black
        }
        shell.To(mesh, design.BlackPillars ? Surface.Lens : Surface.Paint, 0, design.BlackPillars ? black : Tint.White);
        // The foot starts 2 cm inside the skin and ends in the shell, so its open ends do not
        // show.
        mesh.Tube(foot - new Vector3(0.02f, 0, 0), middle + new Vector3(-0.04f, -0.045f, 0) * size, 0.016f, Surface.Plastic, 6, 0.012f,
            caps: false);
    }

    /// <summary>A scoop on the bonnet that rises towards its open mouth.</summary>
    void AddScoop()
    {
        const float halfWidth = 0.20f, length = 0.46f;
        const int steps = 7, row = steps + 1;
        float back = design.Cowl + 0.22f;
        var mesh = Part(PartName.Scoop);
        var hood = new Skin { Tolerance = skin.Tolerance };
        // Half a scoop, from the middle plane to 20 cm out, as a grid of 8 by 8 points; row is the
        // distance between the indices of two neighbours along the car. The rise is 0 at the back
        // and at the outer edge, where the scoop meets the bonnet but for 1 mm.
        for (int k = 0; k <= steps; k++)
        {
            for (int i = 0; i <= steps; i++)
            {
                float across = i / (float)steps, along = k / (float)steps, rise = (1 - MathF.Pow(across, 6)) * along * (2 - along);
                hood.Points.Add(On(Sheet.Top, new(halfWidth * across, back + length * along)).Position
                    + new Vector3(0, design.Scoop * rise + 0.001f, 0));
                int a = k * row + i;
                if (k < steps && i < steps) hood.Corners.AddRange([a, a + row, a + row + 1, a, a + row + 1, a + 1]);
            }
        }
        hood.FindNormalsOfHalf();
        hood.To(mesh, design.Stripes ? Surface.Paint : Surface.Lens, 0, design.Stripes ? Tint.White : black);
        // The last row of points is the edge of the mouth, 56 to 63, which makes seven strips.
        for (int i = steps * row; i < steps * row + steps; i++)
        {
            // the mouth: a lip, and darkness behind it
            Vector3 a = hood.Points[i], b = hood.Points[i + 1], into = new(0, -0.008f, -0.04f),
                down = into - new Vector3(0, design.Scoop, 0);
            mesh.Quad(a + into, b + into, b, a, Surface.Plastic);
            // In the middle the mouth stands Scoop + 1 mm above the sheet and the dark face ends
            // Scoop + 8 mm lower, thus 7 mm under the bonnet. Further out it reaches deeper, so no
            // light shows below it.
            mesh.Quad(a + down, b + down, b + into, a + into, Surface.Gap, dark);
        }
    }

    /// <summary>The floor from bumper to bumper, and dark walls between the wheels and the hollow nose and tail.</summary>
    void AddFloor()
    {
        var mesh = Part(PartName.Underbody);
        float low = design.Clearance, wide = design.Width * 0.46f, arch = design.ArchRadius;
        // painted, because a hard crash dents the skin down to these boxes
        void Box(float x, float y0, float z0, float y1, float z1) =>
            mesh.Box(new(0, y0, z0), new(x, y1, z1), Surface.Paint, Tint.Grey(0.5f, 0.35f));
        void Wall(float z, float top) // black where it is visible below the wheel well
        {
            Box(wide - 0.05f, design.WheelRadius, z, top, z + 0.01f);
            mesh.Box(new(0, low + 0.05f, z), new(wide - 0.05f, design.WheelRadius, z + 0.01f), Surface.Plastic, Tint.Grey(0.5f, 0.35f));
        }
        void Shelf(float y, float axle, float end) // narrow between the wheels, otherwise it would cut through the wheel wells
        {
            // The edge of the wheel well on the side of the end, whichever way that lies. With the
            // axle at 1.3, an arch of 0.37 and the end at 1.86, the shelf is narrow from 1.3 to
            // 1.67 and wide from there to 1.86. Behind, z falls, hence Min and Max.
            float beyond = axle + MathF.CopySign(arch, end - axle);
            Box(InsideOfWheels - 0.03f, y, MathF.Min(axle, beyond), y + 0.01f, MathF.Max(axle, beyond));
            Box(wide - 0.12f, y, MathF.Min(beyond, end), y + 0.01f, MathF.Max(beyond, end));
        }
        Wall(design.FrontAxle + arch, design.NoseHeight - 0.14f);
        Shelf(design.NoseHeight - 0.24f, design.FrontAxle, design.Nose - 0.24f);
        // A car with a bed gets neither shelf nor wall behind.
        if (!design.Bed)
        {
            Shelf(design.TailHeight - 0.30f, design.RearAxle, design.Tail + 0.16f);
            Wall(design.RearAxle - arch, design.TailHeight - 0.14f);
        }
        AddBelly(mesh);
    }

    /// <summary>Closes the body from below, along its lowest edge; the wheels stand in notches.</summary>
    void AddBelly(MeshBuilder mesh)
    {
        const float closest = 0.03f; // metres between two points of the edge
        uint tint = Tint.Grey(0.7f, 0.25f);
        float between = InsideOfWheels;
        Vector3? last = null;
        // The points of the rim come in no useful order; sorted by z they form a line from tail to
        // nose, from which strips can be drawn to the middle. Points on the middle plane itself
        // would pull the edge inwards and are left out.
        foreach (var point in whole.Rim().Select(edge => whole.Points[edge.From]).Where(p => p.X > 0.01f).OrderBy(p => p.Z))
        {
            float toAxle = MathF.Min(MathF.Abs(point.Z - design.FrontAxle), MathF.Abs(point.Z - design.RearAxle));
            bool atWheel = toAxle < design.ArchRadius + 0.02f;
            var edge = point with { X = atWheel ? MathF.Min(point.X, between) : point.X, Y = point.Y + 0.004f };
            if (last is { } before)
            {
                // Skipped points do not become last, so many short steps add up until one is long
                // enough. The test of x keeps the sides of the notches, where the edge jumps far
                // inwards within a few millimetres of z.
                if (edge.Z - before.Z < closest && MathF.Abs(edge.X - before.X) < closest) continue;
                mesh.Quad(before with { X = 0 }, edge with { X = 0 }, edge, before, Surface.Plastic, tint);
            }
            last = edge;
        }
    }

    /// <summary>Half of the room between the wheels.</summary>
    float InsideOfWheels => MathF.Max(0.42f, design.Width / 2 - design.TyreWidth - 0.11f);

    /// <summary>Visible when the car jumps or rolls over: floor, axles, arms, springs, and an exhaust or a battery.</summary>
    void AddUnderside()
    {
        var mesh = Part(PartName.Underbody);
        float floor = design.Clearance + 0.01f, track = design.Width / 2 - design.TyreWidth;
        void Rod(Vector3 from, Vector3 to, float radius, Surface surface) => mesh.Tube(from, to, radius, surface, 8, caps: false);
        foreach (float axle in (ReadOnlySpan<float>)[design.FrontAxle, design.RearAxle])
        {
            // Track is the inner face of the tyre, so axle, arms and spring end at the wheel
            // without piercing it. The two arms start 20 cm ahead of and behind the axle and meet
            // 7 cm below the hub.
            var hub = new Vector3(track, design.WheelRadius - 0.02f, axle);
            Rod(new(0, design.WheelRadius, axle), hub, 0.022f, Surface.Steel);
            foreach (float arm in (ReadOnlySpan<float>)[-0.20f, 0.20f])
                Rod(new(0.30f, floor + 0.03f, axle + arm), hub - new Vector3(0, 0.07f, 0), 0.016f, Surface.Plastic);
            Rod(hub - new Vector3(0.05f, 0, 0), hub + new Vector3(-0.12f, 0.24f, 0), 0.042f, Surface.Plastic);
        }
        if (design.Electric)
        {
            // Plates 25 cm long every 28 cm, which leaves gaps of 3 cm. With axles at -1.4 and 1.3
            // they lie from -0.85 to 0.55, six in all. An electric car ends here and gets no
            // exhaust.
            for (float z = design.RearAxle + 0.55f; z < design.FrontAxle - 0.5f; z += 0.28f)
                mesh.RoundBox(new(0.34f, floor, z), new(0.31f, 0.012f, 0.125f), 0.01f, Surface.Steel, steps: 1, tint: Tint.Grey(0.35f));
            return;
        }
        Vector3 front = new(0.14f, floor - 0.012f, design.FrontAxle - 0.25f), back = new(0.16f, floor - 0.012f, design.RearAxle + 0.45f);
        var silencer = new Vector3(0.34f, design.Clearance + 0.19f, design.RearAxle - design.RearOverhang * 0.42f);
        Rod(front, back, 0.028f, Surface.Steel);
        Rod(back, silencer, 0.028f, Surface.Steel);
        mesh.RoundBox(silencer, new(0.20f, 0.07f, 0.11f), 0.06f, Surface.Steel, steps: 1, tint: Tint.Grey(0.4f));
    }

    void AddHandles()
    {
        // Cladding wins over chrome if a design has both.
        Surface surface = design.Cladding ? Surface.Plastic : design.ChromeTrim ? Surface.Chrome : Surface.Paint;
        AddHandle(PartMeshes.FrontDoor, lines.DoorPost, surface);
        if (design.Doors == 4) AddHandle(PartMeshes.RearDoor, design.RearAxle + design.ArchRadius * 0.55f, surface);
    }

    void AddHandle(string door, float doorEnd, Surface surface)
    {
        // The middle of the handle lies 13 cm ahead of the door's rear edge, and 11.5 cm below the
        // belt, so it follows the line of the windows.
        float z = doorEnd + 0.13f, y = lines.Belt[z] - 0.115f;
        Vector2 hand = new(0, 0.006f), back = new(z - 0.08f, y), front = new(z + 0.08f, y + 0.004f);
        // The dark strip is wider than the handle, lies almost flush and 6 mm lower, so that it
        // shows mostly beneath the handle, like the hollow for the hand.
        Part(door).Strip(On(Sheet.Flank), [back - hand, front - hand], new(0.021f, -0.004f, 0.0008f, Surface.Gap, dark));
        Part(door).Strip(On(Sheet.Flank), [back, front], new(0.0115f, 0, 0.016f, surface), 0.04f, caps: true);
    }

    void AddRails()
    {
        const int steps = 8;
        Vector3? last = null;
        for (int i = 0; i <= steps; i++)
        {
            // Nine points make eight pieces of tube. The first and last point lie 6 mm under the
            // roof and the others 3.2 cm above it, so the end pieces become the feet. x comes from
            // the middle of the roof throughout, which keeps the rail straight.
            float z = float.Lerp(design.Header - 0.06f, design.RoofEnd + 0.06f, i / (float)steps);
            var at = On(Sheet.Top, new(lattice.RoofRail(5).X - 0.02f, z)).Position
                + new Vector3(0.005f, i is 0 or steps ? -0.006f : 0.032f, 0);
            if (last is { } before)
                Part(PartName.Body).Tube(before, at, 0.013f, design.ChromeTrim ? Surface.Chrome : Surface.Plastic, 6, caps: false);
            last = at;
        }
    }
}
