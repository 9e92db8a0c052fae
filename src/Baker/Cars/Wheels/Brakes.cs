/*
 * Builds the meshes of brake discs and calipers in metres, with the axle along x, out of turned
 * profiles, tubes and flat marks. WheelParts.All offers one disc for each DiscPattern and calipers
 * for five piston counts, and hands on the level: 0 is full detail, 1 has fewer steps round and
 * leaves small parts out, 2 gives an empty mesh. BuildDisc and BuildCaliper each start a new
 * MeshBuilder, which their helpers fill in place. Disc and caliper are built apart, so only the
 * numbers in their profiles keep one clear of the other.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Cars.Wheels.Turning;

namespace Kestrava.Baker.Cars.Wheels;

/// <summary>
/// WheelParts.All names a disc after the number of its pattern, Drilled being disc_1, so a value
/// put in between would rename the discs after it.
/// </summary>
enum DiscPattern { Plain, Drilled, Slotted, Carbon, Waved, Floating }

/// <summary>
/// Brake discs of 245 mm and the calipers that hold them. Their outer side looks towards +x; the caliper sits behind the axle.
/// </summary>
static class Brakes
{
    const float Radius = 0.1225f, HalfThickness = 0.011f, Inner = Radius * 0.54f;

    public static MeshBuilder BuildDisc(DiscPattern pattern, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        int around = level == 0 ? 36 : 12;
        uint tint = pattern == DiscPattern.Carbon ? Tint.Of(0.26f, 0.25f, 0.24f, 0.8f) : Tint.Grey(1, 0.8f);
        // The front profile runs out over the face, round a bevel of 1 mm and back to x = 4.4 mm.
        // The rear ring is only a strip along the edge, from -4.4 to -11 mm, and is left out above
        // level 0.
        foreach (int side in (ReadOnlySpan<int>)[1, -1])
        {
            // two rings with air between them
            if (level > 0 && side < 0) break;
            float near = side * HalfThickness, far = side * HalfThickness * 0.4f;
            var ring = side > 0 ? [new Vector2(near, Inner), new(near, Radius - 0.001f), new(near - 0.001f, Radius), new(far, Radius)]
                : new Vector2[] { new(far, Radius), new(near, Radius) };
            // At level 0 a waved disc skips both rings, because AddWaves brings its own face and
            // edge.
            if (pattern != DiscPattern.Waved || level > 0) mesh.Lathe(ring, around, Surface.Disc, flip: true, tint: tint);
        }
        if (pattern == DiscPattern.Waved && level == 0) AddWaves(mesh, tint);
        AddBell(mesh, pattern, around);
        if (level > 0) return mesh;
        mesh.Lathe([new(HalfThickness * 0.4f, Radius - 0.004f), new(-HalfThickness * 0.4f, Radius - 0.004f)], around, Surface.Gap, flip: true);
        if (pattern is DiscPattern.Drilled or DiscPattern.Carbon or DiscPattern.Waved)
        {
            // The radius repeats after four holes: 0.65, 0.745, 0.84 and 0.935 of Radius, about
            // 80, 91, 103 and 115 mm. The count must stay a multiple of 4, or the pattern breaks
            // where the circle closes.
            const int holes = 36;
            for (int i = 0; i < holes; i++)
                AddMark(mesh, i * MathF.Tau / holes, Radius * (0.65f + 0.095f * (i % 4)), 0.0032f, 0.0032f);
        }
        if (pattern is DiscPattern.Slotted or DiscPattern.Floating)
        {
            for (int i = 0; i < 10; i++) AddMark(mesh, i * MathF.Tau / 10, Radius * 0.77f, 0.0015f, Radius * 0.20f);
        }
        return mesh;
    }

    /// <summary>The middle, on which the wheel sits: rusty iron, or anodised and bolted to its ring.</summary>
    static void AddBell(MeshBuilder mesh, DiscPattern pattern, int around)
    {
        var (surface, tint) = pattern switch
        {
            DiscPattern.Floating => (Surface.Enamel, Tint.Of(0.85f, 0.55f, 0.10f)),
            DiscPattern.Carbon or DiscPattern.Waved => (Surface.Plastic, Tint.White),
            _ => (Surface.Steel, Tint.Grey(0.55f)),
        };
        // The bell ends 2 mm beyond Inner and 1 mm ahead of the face, so that it overlaps the ring
        // and leaves no gap.
        mesh.Lathe([new(0.018f, 0), new(0.018f, Radius * 0.465f), new(HalfThickness + 0.001f, Radius * 0.48f),
            new(HalfThickness + 0.001f, Inner + 0.002f)], around, surface, flip: true, tint: tint);
        // around is 36 or 12 here, so the second test drops the bolts at level 1.
        if (pattern is not (DiscPattern.Floating or DiscPattern.Carbon) || around < 20) return;
        for (int i = 0; i < 10; i++)
        {
            float angle = (i + 0.5f) * MathF.Tau / 10;
            mesh.Tube(Point(HalfThickness, Inner, angle), Point(HalfThickness + 0.004f, Inner, angle), 0.0045f, Surface.Chrome, 6);
        }
    }

    /// <summary>A ring whose edge runs in waves.</summary>
    static void AddWaves(MeshBuilder mesh, uint tint)
    {
        const int waves = 10;
        var ring = Plate(Inner, Radius, waves * 8, 2, _ => HalfThickness, 0);
        for (int i = 0; i < ring.Points.Count; i++)
        {
            var point = ring.Points[i];
            float outwards = (RadiusOf(point) - Inner) / (Radius - Inner), angle = MathF.Atan2(point.Z, point.Y);
            // The factor is 1 on a crest and 0.93 in a trough of the outer edge, which so runs
            // between 122.5 and about 114 mm. At Inner outwards is 0 and nothing moves, so the
            // ring still meets the bell. x stays too, so the normals from Plate still hold.
            float grow = 1 + 0.035f * outwards * (MathF.Cos(angle * waves) - 1);
            ring.Points[i] = new(point.X, point.Y * grow, point.Z * grow);
        }
        // The limit of 98 mm lies between the inner edge at 66 mm and the deepest trough at 114
        // mm, so walls are asked for at the outer edge only.
        ring.Copy().Walls(_ => new(-HalfThickness * 2, 0, 0), p => RadiusOf(p) > Radius * 0.8f).To(mesh, Surface.Disc, 0, tint);
        ring.To(mesh, Surface.Disc, 0, tint);
    }

    /// <summary>A dark place on the disc: a round hole or a slot.</summary>
    static void AddMark(MeshBuilder mesh, float angle, float radius, float halfAcross, float halfAlong)
    {
        const int corners = 8;
        bool isSlot = halfAlong > halfAcross;
        // The mark floats 0.6 mm before the face, as in the same plane the two would flicker.
        // along points away from the axle; a slot leans 0.45 radians from that.
        Vector3 at = Point(HalfThickness + 0.0006f, radius, angle), along = Point(0, halfAlong, angle + (isSlot ? 0.45f : 0));
        var across = Vector3.Normalize(Vector3.Cross(Vector3.UnitX, along)) * halfAcross;
        if (isSlot)
        {
            mesh.Quad(at - across - along, at + across - along, at + across + along, at - across + along, Surface.Gap);
            return;
        }
        uint first = (uint)mesh.Vertices.Count;
        for (int i = 0; i < corners; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / corners);
            mesh.Add(at + along * cos - across * sin, Vector3.UnitX, default, Surface.Gap);
        }
        // The corners run from along towards minus across, so i comes before i - 1 to make the fan
        // look towards +x, as the triangles of Plate do.
        for (uint i = 2; i < corners; i++) mesh.Triangle(first, first + i, first + i - 1);
    }

    /// <summary>An arch over the edge of the disc. The more pistons, the longer it is.</summary>
    public static MeshBuilder BuildCaliper(int pistons, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        // One piston gives an arc of 0.76 radians and eight give 1.60, centred on -1.45, where z
        // is negative. The outer face moves from x = 20.7 to 25.6 mm with them.
        float half = 0.32f + 0.060f * pistons, from = -1.45f - half, to = -1.45f + half, stands = 0.020f + 0.0007f * pistons;
        mesh.Lathe([new(-0.024f, Radius * 1.06f), new(stands - 0.010f, Radius * 1.06f), new(stands - 0.002f, Radius * 1.02f),
            new(stands, Radius * 0.95f), new(stands, Radius * 0.70f), new(stands - 0.005f, Radius * 0.61f),
            new(HalfThickness + 0.002f, Radius * 0.59f)], level == 0 ? 12 : 3, Surface.Caliper, from: from, to: to);
        AddEnd(from, -1);
        AddEnd(to, 1);
        if (level > 0) return mesh;
        // the pistons show as round bosses
        int shown = Math.Max(1, pistons / 2);
        // Half of the pistons show, at least one: 1 and 2 give one boss, 8 give four. Each sits in
        // the middle of its equal share of the arc.
        for (int i = 0; i < shown; i++)
        {
            float angle = from + (i + 0.5f) / shown * (to - from);
            mesh.Tube(Point(stands - 0.004f, Radius * 0.70f, angle), Point(stands + 0.003f, Radius * 0.70f, angle), 0.0110f,
                Surface.Caliper, 14, 0.0095f);
        }
        foreach (float angle in (ReadOnlySpan<float>)[from + 0.09f, to - 0.09f])
            mesh.Tube(Point(stands - 0.004f, Radius * 0.93f, angle), Point(stands + 0.005f, Radius * 0.93f, angle), 0.0052f, Surface.Chrome, 6);
        // Calipers with one or two pistons are too short for the name. Dividing at.X by the radius
        // below turns metres along the line into radians.
        if (pistons < 4) return mesh;
        // the name reads the same when the caliper is mirrored for the other side
        mesh.Write(at => new(Point(stands, Radius * 0.90f + at.Y, -1.45f - at.X / (Radius * 0.90f)), Vector3.UnitX), "MAVAM", Vector2.Zero,
            0.0125f, 1.5f + 0.12f * pistons, new(0.0013f, -0.001f, 0.0012f, Surface.Line));
        return mesh;

        // Closes one end of the arch, which the lathe leaves open, with four points at a single
        // angle. The two ends look in opposite directions, hence the reversed order.
        void AddEnd(float angle, int side)
        {
            Vector3 a = Point(HalfThickness + 0.002f, Radius * 0.59f, angle), b = Point(stands, Radius * 0.64f, angle);
            Vector3 c = Point(stands, Radius, angle), d = Point(-0.024f, Radius * 1.06f, angle);
            if (side > 0) mesh.Quad(a, b, c, d, Surface.Caliper);
            else mesh.Quad(d, c, b, a, Surface.Caliper);
        }
    }
}
