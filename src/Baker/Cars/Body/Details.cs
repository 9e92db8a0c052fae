using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Body;

/// <summary>Parts that a car has only once, or that differ between its sides: wipers, aerial, fuel flap.</summary>
static class Details
{
    public static void Add(CarDesign design, CarBody body, PartMeshes parts)
    {
        AddWipers(design, body, parts.Whole(PartName.Windscreen));
        AddFlap(design, body, parts.Whole(PartName.Body));
        if (!design.OpenTop) AddAerial(design, body, parts.Whole(PartName.Body));
    }

    /// <summary>Two wipers at rest along the bowed foot of the windscreen.</summary>
    static void AddWipers(CarDesign design, CarBody body, MeshBuilder mesh)
    {
        float wide = design.Width * 0.5f - design.Shoulder - 0.10f;
        Vector2 Foot(float x, float up) => new(x, design.Cowl + 0.125f * (1 - x * x / (wide * wide)) - up);
        foreach (var (pivot, tip) in (ReadOnlySpan<(float, float)>)[(-wide * 0.42f, wide * 0.30f), (wide * 0.40f, wide * 0.98f)])
        {
            Vector2 joint = Foot((pivot + tip) / 2, 0.012f);
            mesh.Strip(body.On(Sheet.Top), [Foot(pivot, -0.02f), joint], new(0.008f, 0.004f, 0.022f, Surface.Plastic), 0.1f);
            mesh.Strip(body.On(Sheet.Top), [Foot(pivot * 0.94f + tip * 0.06f, 0.012f), joint, Foot(tip, 0.04f)],
                new(0.005f, 0, 0.014f, Surface.Rubber), 0.1f);
        }
    }

    /// <summary>A flap with rounded corners on the right rear wing; electric cars have theirs on the left front wing.</summary>
    static void AddFlap(CarDesign design, CarBody body, MeshBuilder mesh)
    {
        const int corners = 12;
        const float half = 0.068f;
        var middle = design.Electric ? new Vector2(design.FrontAxle - design.WheelRadius - 0.17f, design.BeltFront - 0.17f)
            : new(design.RearAxle + 0.02f, MathF.Max(design.WheelRadius * 2 + 0.09f, design.BeltRear - 0.15f));
        static float Boxy(float x) => MathF.Sign(x) * MathF.Pow(MathF.Abs(x), 0.7f) * half;
        var ring = Enumerable.Range(0, corners).Select(i => MathF.SinCos(i * MathF.Tau / corners))
            .Select(turn => middle + new Vector2(Boxy(turn.Cos), Boxy(turn.Sin)));
        Spot Wing(Vector2 at) => design.Electric ? body.On(Sheet.Flank, at).Mirrored : body.On(Sheet.Flank, at);
        mesh.Strip(Wing, [.. ring], new(0.0028f, -0.002f, 0.0006f, Surface.Gap, Tint.Grey(1, 0.1f)), 0.1f, closed: true);
    }

    /// <summary>A small fin on the roof: a row of ribs, high and thin behind, running out flat in front.</summary>
    static void AddAerial(CarDesign design, CarBody body, MeshBuilder mesh)
    {
        const float length = 0.16f, height = 0.046f, halfWidth = 0.021f;
        const int ribs = 8, sides = 6;
        var foot = body.On(Sheet.Top, new(0, design.RoofEnd + 0.10f)).Position - new Vector3(0, 0.004f, length * 0.4f);
        Vector3[] Rib(int i)
        {
            float along = i / (float)ribs, tall = height * MathF.Pow(1 - along, 1.6f), wide = halfWidth * MathF.Sqrt(1 - along * along);
            return [.. Enumerable.Range(0, sides + 1).Select(side => MathF.SinCos(MathF.PI * side / sides)).Select(turn =>
                foot + new Vector3(wide * turn.Cos * (1 - 0.7f * turn.Sin), tall * turn.Sin, length * along - tall * turn.Sin * 0.35f))];
        }
        int start = mesh.Vertices.Count;
        mesh.Loft([.. Enumerable.Range(0, ribs + 1).Select(Rib)], Surface.Paint, closed: false);
        mesh.Loft([[.. Rib(0).Select(point => point with { X = 0 })], Rib(0)], Surface.Paint, closed: false); // closes the rear end
        mesh.Soften(start, 0.6f);
    }
}
