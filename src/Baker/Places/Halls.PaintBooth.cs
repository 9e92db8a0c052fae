/*
 * Builds the paint booth twice: a detailed mesh to look at, and a plain one for distance and
 * collisions. Both start from a hall made elsewhere in this class and put a box with an open front
 * inside it, so its measures (3.3 to each side, 4 high, Back + 0.5 to Front - 0.9) must change in
 * both methods. The detailed one ends with the shelves of colours, which take their tints from a
 * small colour wheel.
 */
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places;

/// <summary>The paint booth: white light from all sides, which shows colours as they are.</summary>
static partial class Halls
{
    public static MeshBuilder PaintBooth()
    {
        var mesh = Shell(Surface.Enamel, Tint.Of(0.10f, 0.11f, 0.16f), Tint.Grey(0.50f, 0.30f), Tint.Grey(0.9f, Dim));
        uint panel = Tint.Grey(1, 0.55f), frame = Tint.Grey(0.55f, 0.4f);
        foreach (int side in Sides) // a white box inside the hall, whose walls are lamps
        {
            float x = side * 3.3f;
            mesh.Quad(new(x, 0, Back + 0.5f), new(x, 0, Front - 0.9f), new(x, 4, Front - 0.9f), new(x, 4, Back + 0.5f), Surface.Enamel,
                panel);
            for (int i = 0; i < 5; i++)
            {
                float z = -4.0f + i * 1.78f;
                mesh.Box(x - 0.05f, 0.5f, z, x + 0.05f, 2.9f, z + 0.34f, Surface.TunnelGlow, Tint.Of(0.80f, 0.93f, 1));
                // Minus side leads from either wall towards the middle, and the upper end at 3.98
                // stays just under the ceiling at 4.
                mesh.Beam(new(x - side * 0.02f, 3.05f, z + 0.17f), new(x - side * 1.15f, 3.98f, z + 0.17f), 0.15f, Surface.TunnelGlow,
                    Tint.Of(0.80f, 0.93f, 1));
            }
            mesh.Box(x - 0.08f, 0, Front - 0.98f, x + 0.08f, 4.1f, Front - 0.82f, Surface.Painted, white);
        }
        mesh.Quad(new(-3.3f, 0, Back + 0.5f), new(3.3f, 0, Back + 0.5f), new(3.3f, 4, Back + 0.5f), new(-3.3f, 4, Back + 0.5f),
            Surface.Enamel, panel);
        mesh.Quad(new(-3.3f, 4, Back + 0.5f), new(3.3f, 4, Back + 0.5f), new(3.3f, 4, Front - 0.9f), new(-3.3f, 4, Front - 0.9f),
            Surface.Enamel, panel);
        mesh.Box(-3.38f, 3.95f, Front - 0.98f, 3.38f, 4.1f, Front - 0.82f, Surface.Painted, white);
        foreach (int side in Sides) // where the air leaves
            mesh.Quad(new(side * 1.5f - 0.5f, 0.03f, Front - 1), new(side * 1.5f + 0.5f, 0.03f, Front - 1),
                new(side * 1.5f + 0.5f, 0.03f, Back + 0.8f),
                new(side * 1.5f - 0.5f, 0.03f, Back + 0.8f), Surface.Grille, Tint.Grey(1, 0.5f));
        // Six columns by two rows: i = 7 gives column 1, row 1. They start 0.02 in front of the
        // rear panel, so the two surfaces don't flicker.
        for (int i = 0; i < 12; i++) // filters in the rear wall
            mesh.Box(-2.9f + i % 6 * 0.98f, 0.6f + i / 6 * 1.5f, Back + 0.52f, -2.05f + i % 6 * 0.98f, 1.9f + i / 6 * 1.5f, Back + 0.56f,
                Surface.Cloth, frame);
        AddColours(mesh);
        return mesh;
    }

    /// <summary>The same as seen from afar, and as cars and cameras collide with it; it includes the white box inside.</summary>
    public static MeshBuilder PlainBooth()
    {
        const float wall = 0.06f;
        var mesh = Plain(new(0.10f, 0.11f, 0.16f));
        // Centred on 3.33 with half of 0.06 to each side, the inner face lies at 3.30, where the
        // detailed wall is.
        foreach (int side in Sides) mesh.Box(side * 3.33f - wall / 2, 0, Back + 0.5f, side * 3.33f + wall / 2, 4, Front - 0.9f, Surface.Enamel);
        mesh.Box(-3.3f, 0, Back + 0.5f - wall, 3.3f, 4, Back + 0.5f, Surface.Enamel);
        mesh.Box(-3.3f, 4, Back + 0.5f, 3.3f, 4 + wall, Front - 0.9f, Surface.Enamel);
        return mesh;
    }

    /// <summary>Every colour there is, on shelves behind the windows: cans on the left, sprayed bonnets on the right.</summary>
    static void AddColours(MeshBuilder mesh)
    {
        for (int shelf = 0; shelf < 4; shelf++)
        {
            float y = 0.7f + shelf * 0.75f;
            mesh.Box(-8.7f, y - 0.04f, 3.6f, -3.7f, y, 4.15f, Surface.Enamel, Tint.Grey(0.25f, 0.6f));
            for (int i = 0; i < 17; i++)
            {
                // A shelf shifts the hue by a quarter of a can's step, so the 68 cans have 68
                // different hues, from 0 to 67/68 of a turn.
                uint tint = Hue((i + shelf * 0.25f) / 17f, 0.75f);
                float x = -8.5f + i * 0.28f;
                mesh.Tube(new(x, y, 3.88f), new(x, y + 0.27f, 3.88f), 0.115f, Surface.Enamel, 10, tint: tint);
                mesh.Tube(new(x, y + 0.27f, 3.88f), new(x, y + 0.29f, 3.88f), 0.12f, Surface.Chrome, 10);
            }
        }
        for (int i = 0; i < 10; i++)
        {
            float x = 4.15f + i % 5 * 0.95f, y = 1.1f + i / 5 * 1.55f;
            // Steps of three through ten give 0, 3, 6, 9, 2 and so on: each tenth comes once, and
            // neighbours contrast.
            mesh.RoundBox(new(x, y, 4.0f), new(0.40f, 0.62f, 0.05f), 0.05f, Surface.Enamel, null, 2, Hue((i * 3 % 10) / 10f, 0.8f));
        }
    }

    static uint Hue(float turn, float open)
    {
        // Wraps t to one turn, then gives 0.87 near whole turns and 0.02 near half turns, with a
        // slope between them.
        static float Part(float t) => MathF.Pow(Math.Clamp(MathF.Abs(t - MathF.Floor(t) - 0.5f) * 6 - 1, 0, 1), 1.6f) * 0.85f + 0.02f;
        // The channels are a third of a turn apart: turn 0 gives cyan, 0.5 gives red.
        return Tint.Of(Part(turn + 0.5f), Part(turn + 0.833f), Part(turn + 0.167f), open);
    }
}
