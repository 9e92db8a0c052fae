using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Cars.Wheels.Turning;

namespace Kestrava.Baker.Cars.Wheels;

/// <summary>A rim of 19 inches for a tyre of 230 mm. Its face looks towards +x.</summary>
static class Rims
{
    const float Radius = WheelParts.RimRadius, HalfWidth = WheelParts.HalfWidth, Hub = 0.058f;

    public static MeshBuilder Build(RimDesign design, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2)
        {
            mesh.Lathe([new(HalfWidth * 0.9f, 0), new(HalfWidth * 1.01f, Radius * 0.96f)], 9, Surface.RimMetal, flip: true,
                tint: Tint.Grey(0.3f));
            return mesh;
        }
        AddBarrel(mesh, design, level);
        for (int i = 0; i < design.Count; i++)
            foreach (var blade in design.Blades) AddBlade(mesh, design, blade, i * MathF.Tau / design.Count, level);
        AddHub(mesh, design, level);
        return mesh;
    }

    /// <summary>Where the blades meet the barrel.</summary>
    static float Face(RimDesign design) => HalfWidth * design.Face;

    /// <summary>Ahead of the blades the barrel is bright, behind them lies shadow.</summary>
    static void AddBarrel(MeshBuilder mesh, RimDesign design, int level)
    {
        float face = Face(design) - 0.012f;
        int around = level == 0 ? 40 : 16;
        var surface = design.BrightLip ? Surface.Chrome : Surface.RimMetal;
        void Ring(bool inside, Surface surface, uint tint, params ReadOnlySpan<Vector2> profile) =>
            mesh.Lathe(profile.ToArray(), around, surface, flip: inside, tint: tint);
        Ring(true, Surface.RimMetal, Tint.Grey(0.35f, 0.10f), new(-HalfWidth * 0.8f, Radius), new(-HalfWidth * 0.5f, Radius - 0.028f),
            new(face, Radius - 0.025f));
        Ring(true, surface, Tint.Grey(1, 0.55f), new(face, Radius - 0.025f), new(HalfWidth * 0.76f, Radius - 0.018f));
        Ring(false, surface, Tint.White, new(HalfWidth * 0.76f, Radius - 0.018f), new(HalfWidth * 0.93f, Radius - 0.012f),
            new(HalfWidth * 0.93f + 0.004f, Radius - 0.002f), new(HalfWidth * 0.9f, Radius + 0.008f));
    }

    /// <summary>A bar with bevelled edges that leans inwards to the hub.</summary>
    static void AddBlade(MeshBuilder mesh, RimDesign design, Blade blade, float start, int level)
    {
        const float root = Hub * 0.75f, edge = Radius - 0.016f;
        int steps = level == 0 ? 5 : 1;
        ReadOnlySpan<Vector2> section = [new(-1.2f, design.Thick), new(-1, 0.007f), new(-0.70f, 0), new(0.70f, 0), new(1, 0.007f),
            new(1.2f, design.Thick)];
        var rings = new Vector3[steps + 1][];
        for (int k = 0; k <= steps; k++)
        {
            float along = k / (float)steps, radius = root + (edge - root) * along, half = blade.Root + (blade.Tip - blade.Root) * along;
            float x = Face(design) - (design.Dish + blade.Deeper) * (1 - along) * (1 - along * 0.35f);
            var outwards = Point(0, 1, start + blade.At + blade.Turn * MathF.Pow(along, blade.Bend));
            var across = new Vector3(0, -outwards.Z, outwards.Y);
            rings[k] = new Vector3[section.Length];
            for (int i = 0; i < section.Length; i++)
                rings[k][i] = outwards * radius + across * half * section[i].X + Vector3.UnitX * (x - section[i].Y);
        }
        var surface = blade.Dark ? Surface.Plastic : Surface.RimMetal;
        mesh.Loft(rings, surface, closed: false, other: (_, side) => (surface, side is 0 or 4 ? Tint.Grey(0.5f, 0.6f) : Tint.White));
    }

    static void AddHub(MeshBuilder mesh, RimDesign design, int level)
    {
        float end = Face(design) - design.Dish, cap = design.Cap;
        mesh.Lathe([new(end + 0.010f, 0), new(end + 0.010f, cap - 0.004f), new(end + 0.008f, cap), new(end + 0.001f, cap + 0.003f),
            new(end + 0.001f, Hub - 0.008f),
            new(end - 0.008f, Hub), new(end - 0.05f, Hub)], level == 0 ? 18 : 8, Surface.RimMetal, flip: true);
        if (level > 0) return;
        mesh.Lathe([new(end + 0.0105f, 0), new(end + 0.0105f, cap * 0.72f)], 10, Surface.Gap, flip: true);
        if (design.CentreLock) return;
        for (int i = 0; i < 5; i++)
        {
            float angle = i * MathF.Tau / 5 + 0.3f;
            mesh.Tube(Point(end - 0.01f, 0.043f, angle), Point(end + 0.004f, 0.043f, angle), 0.0065f, Surface.Gap, 5);
        }
    }
}
