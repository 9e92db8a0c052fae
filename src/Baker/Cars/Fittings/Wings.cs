using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>
/// Spoilers that stand on the boot, or on the end of the roof. Their feet reach below the socket, because no two boots are bent alike.
/// </summary>
static class Wings
{
    /// <param name="Droop">how far its ends bend down; those of a hoop reach the boot</param>
    /// <param name="End">height of the plates at its ends</param>
    /// <param name="Second">depth of a second blade below</param>
    readonly record struct Wing(float HalfWidth, float Height, float Depth, float Lean, float Droop, float End, float Second, float Feet,
        bool HangsFromAbove = false);

    static readonly Wing[] all =
    [
        new(0.56f, 0.050f, 0.15f, 0.10f, 0.085f, 0, 0, 0.30f),
        new(0.62f, 0.145f, 0.19f, 0.08f, 0.210f, 0, 0, 0),
        new(0.66f, 0.150f, 0.22f, 0.12f, 0.020f, 0.055f, 0, 0.40f),
        new(0.70f, 0.235f, 0.25f, 0.14f, 0, 0.100f, 0, 0.42f),
        new(0.70f, 0.245f, 0.23f, 0.12f, 0, 0.150f, 0.12f, 0.44f),
        new(0.76f, 0.300f, 0.29f, 0.16f, 0.012f, 0.165f, 0, 0.34f, true),
    ];

    const float Below = -0.10f, Middle = -0.03f; // the feet's lower end, and where along the car the blade stands

    public static int Count => all.Length;

    public static MeshBuilder Build(int kind, int level)
    {
        var mesh = new MeshBuilder();
        var wing = all[kind];
        AddBlade(mesh, wing, wing.Height, wing.Depth, wing.Lean, level);
        if (level == 2) return mesh;
        if (wing.Second > 0) AddBlade(mesh, wing with { HalfWidth = wing.HalfWidth - 0.004f }, wing.Height - 0.095f, wing.Second, 0.22f, level, -0.055f);
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            if (wing.End > 0) AddEnd(mesh, wing, side);
            if (wing.Feet > 0) AddFoot(mesh, wing, side * wing.Feet, level);
        }
        return mesh;
    }

    /// <summary>The section of a wing, drawn along a line from side to side that may bend down at its ends.</summary>
    static void AddBlade(MeshBuilder mesh, Wing wing, float height, float depth, float lean, int level, float back = 0)
    {
        const int UpperSide = 4; // where the section has come round its front
        ReadOnlySpan<Vector2> section = [new(1, 0), new(0.6f, -0.004f), new(0.25f, -0.010f), new(0.05f, -0.008f), new(0, 0), new(0.05f, 0.009f),
            new(0.25f, 0.015f), new(0.6f, 0.011f), new(1, 0.004f), new(1, 0)];
        int steps = level switch { 0 => 28, 1 => 10, _ => 4 };
        Vector2 Line(float across)
        {
            // beyond the bend the line turns down as on a hoop
            float bend = MathF.Pow(MathF.Abs(across), wing.Droop > 0.1f ? 14 : 5);
            return new(across * wing.HalfWidth, height - wing.Droop * bend);
        }
        var rings = new Vector3[steps + 1][];
        for (int i = 0; i <= steps; i++)
        {
            float across = MathF.Sin((1 - i / (float)steps * 2) * MathF.PI / 2); // closer together where it bends
            var way = Vector2.Normalize(Line(across + 0.004f) - Line(across - 0.004f));
            var at = Line(across);
            float chord = depth * (1 - 0.16f * across * across);
            rings[i] = new Vector3[section.Length];
            for (int k = 0; k < section.Length; k++)
            {
                var (along, up) = (section[k].X, section[k].Y + section[k].X * lean * depth);
                rings[i][k] = new(at.X - way.Y * up, at.Y + way.X * up, Middle + back + depth / 2 - along * chord - 0.05f * across * across);
            }
        }
        int first = mesh.Vertices.Count;
        // dull below, as on the wings that cars come with
        mesh.Loft(rings, Surface.Paint, closed: false, other: static (_, side) => side < UpperSide ? (Surface.Plastic, Tint.White) : null);
        mesh.Soften(first, 0.82f);
        // a thin black edge at its end, against which the air breaks
        if (level == 0 && lean > 0.11f)
            for (int i = 0; i < steps; i++)
            {
                Vector3 a = rings[i][8], b = rings[i + 1][8], up = new(0, 0.009f, -0.002f);
                mesh.Quad(a + up, a, b, b + up, Surface.Lens, Tint.Grey(0.25f));
                mesh.Quad(a, a + up, b + up, b, Surface.Lens, Tint.Grey(0.25f));
            }
    }

    static void AddEnd(MeshBuilder mesh, Wing wing, int side)
    {
        float x = side * wing.HalfWidth, y = wing.Height - wing.Droop, front = Middle + wing.Depth / 2 - 0.035f, back = front - wing.Depth - 0.015f;
        ReadOnlySpan<Vector2> outline = [new(front, y - wing.End * 0.30f), new(front - 0.02f, y + 0.020f), new(back, y + 0.055f + wing.End * 0.12f),
            new(back, y - wing.End * 0.75f), new(front - wing.Depth * 0.45f, y - wing.End * 0.75f)];
        // z forward and y up, drawn out across the car
        var pose = new Matrix4x4(0, 0, 1, 0, 0, 1, 0, 0, -1, 0, 0, 0, x, 0, 0, 1);
        mesh.Prism([.. outline.ToArray().Reverse()], -0.004f, 0.004f, Surface.Lens, Tint.Grey(0.25f), pose);
    }

    /// <summary>It stands under the blade, or bends over it and holds it from above.</summary>
    static void AddFoot(MeshBuilder mesh, Wing wing, float x, int level)
    {
        float z = Middle, y = wing.Height;
        if (!wing.HangsFromAbove)
        {
            Fitting.Bend(mesh, x, [new(z + 0.05f, Below), new(z + 0.035f, 0), new(z, y * 0.6f), new(z - 0.01f, y - 0.005f)], 0.006f,
                wing.Depth * 0.42f, Surface.Lens, Tint.Grey(0.25f));
            return;
        }
        Vector2 foot = new(z + 0.10f, Below), knee = new(z + 0.20f, y * 0.55f), head = new(z + 0.12f, y + 0.085f), hold = new(z - 0.06f, y + 0.030f);
        int steps = level == 0 ? 12 : 5;
        var line = new Vector2[steps + 1];
        for (int i = 0; i <= steps; i++)
        {
            float t = i / (float)steps, s = 1 - t;
            line[i] = s * s * s * foot + 3 * s * s * t * knee + 3 * s * t * t * head + t * t * t * hold;
        }
        Fitting.Bend(mesh, x, line, 0.006f, 0.055f, Surface.Lens, Tint.Grey(0.25f));
    }
}
