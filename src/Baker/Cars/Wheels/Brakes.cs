using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Cars.Wheels.Turning;

namespace Kestrava.Baker.Cars.Wheels;

enum DiscPattern { Plain, Drilled, Slotted, Carbon }

/// <summary>
/// Brake discs of 245 mm and the calipers that hold them. Their outer side looks towards +x; the caliper sits behind the axle.
/// </summary>
static class Brakes
{
    const float Radius = 0.1225f, HalfThickness = 0.008f;

    public static MeshBuilder BuildDisc(DiscPattern pattern, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        uint tint = Tint.Grey(pattern == DiscPattern.Carbon ? 0.22f : 0.8f, 0.5f);
        mesh.Lathe([new(0.018f, 0), new(0.018f, Radius * 0.47f), new(HalfThickness, Radius * 0.52f), new(HalfThickness, Radius),
            new(-HalfThickness, Radius),
            new(-HalfThickness, Radius * 0.5f)], level == 0 ? 30 : 12, Surface.Disc, flip: true, tint: tint);
        if (level > 0) return mesh;
        if (pattern is DiscPattern.Drilled or DiscPattern.Carbon)
        {
            // holes in a spiral
            const int holes = 27;
            for (int i = 0; i < holes; i++)
                AddMark(mesh, i * MathF.Tau / holes, Radius * (0.66f + 0.11f * (i % 3)), 0.0034f, 0.0034f);
        }
        else if (pattern == DiscPattern.Slotted)
        {
            for (int i = 0; i < 8; i++) AddMark(mesh, i * MathF.Tau / 8, Radius * 0.77f, 0.0016f, Radius * 0.20f);
        }
        return mesh;
    }

    /// <summary>A dark place on the disc.</summary>
    static void AddMark(MeshBuilder mesh, float angle, float radius, float halfAcross, float halfAlong)
    {
        Vector3 at = Point(HalfThickness + 0.0006f, radius, angle),
            along = Point(0, halfAlong, angle + (halfAlong > halfAcross ? 0.45f : 0));
        var across = Vector3.Normalize(Vector3.Cross(Vector3.UnitX, along)) * halfAcross;
        mesh.Quad(at - across - along, at + across - along, at + across + along, at - across + along, Surface.Gap);
    }

    /// <summary>An arch over the edge of the disc. The more pistons, the longer it is.</summary>
    public static MeshBuilder BuildCaliper(int pistons, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        float half = 0.30f + 0.055f * pistons, from = -1.45f - half, to = -1.45f + half, stands = 0.026f + 0.002f * pistons;
        mesh.Lathe([new(-0.020f, Radius * 1.05f), new(stands - 0.006f, Radius * 1.04f), new(stands, Radius * 0.95f),
            new(stands, Radius * 0.72f),
            new(stands - 0.004f, Radius * 0.64f), new(HalfThickness + 0.002f, Radius * 0.62f)], level == 0 ? 10 : 3, Surface.Caliper,
                from: from, to: to);
        AddEnd(from, -1);
        AddEnd(to, 1);
        if (level > 0) return mesh;
        // the pistons show as round bosses
        int shown = Math.Max(1, pistons / 2);
        for (int i = 0; i < shown; i++)
        {
            float angle = from + (i + 0.5f) / shown * (to - from);
            mesh.Tube(Point(stands - 0.004f, Radius * 0.82f, angle), Point(stands + 0.004f, Radius * 0.82f, angle), 0.0125f,
                Surface.Caliper, 12, 0.0115f);
        }
        return mesh;

        void AddEnd(float angle, int side)
        {
            Vector3 a = Point(HalfThickness + 0.002f, Radius * 0.62f, angle), b = Point(stands, Radius * 0.66f, angle);
            Vector3 c = Point(stands, Radius, angle), d = Point(-0.020f, Radius * 1.05f, angle);
            if (side > 0) mesh.Quad(a, b, c, d, Surface.Caliper);
            else mesh.Quad(d, c, b, a, Surface.Caliper);
        }
    }
}
