/*
 * Builds the car wash as one mesh: a tiled rear wall, then rails, upright brushes, arch and water
 * pipes mirrored on both sides, then the parts that span the middle, and vacuum cleaners along the
 * back. The three brushes share one helper, which works for an upright or a level axis. Positions
 * are written out as numbers that depend on each other, so moving the arch means moving its
 * brushes, lights and cross beam too.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places;

/// <summary>The car wash: brushes, foam and wet tiles.</summary>
static partial class Halls
{
    public static MeshBuilder Wash()
    {
        var mesh = Shell(Surface.Enamel, Tint.Of(0.75f, 0.85f, 0.90f), Tint.Of(0.10f, 0.15f, 0.18f, 0.30f),
            Tint.Of(0.12f, 0.30f, 0.40f, Dim));
        for (int row = 0; row < 10; row++) // tiles, in waves of blue
            for (int column = 0; column < 22; column++)
            {
                // The wave runs from 0 to 1 and slants across the wall, as both row and column
                // move it. Column 0 in row 2 has sin(1.6), almost 1, and so nearly the brightest
                // blue.
                float wave = 0.5f + 0.5f * MathF.Sin(column * 0.55f + row * 0.8f), x = -Half + 0.22f + column * 0.80f,
                    y = 0.15f + row * 0.48f;
                uint tint = Tint.Of(0.03f + 0.20f * wave, 0.25f + 0.40f * wave, 0.50f + 0.40f * wave, 0.42f);
                mesh.Quad(new(x, y, Back + 0.03f), new(x + 0.76f, y, Back + 0.03f), new(x + 0.76f, y + 0.44f, Back + 0.03f),
                    new(x, y + 0.44f, Back + 0.03f), Surface.Enamel, tint);
            }
        foreach (int side in Sides) // low rails that guide the car
        {
            mesh.Box(side * 1.35f - 0.09f, 0.02f, -4.4f, side * 1.35f + 0.09f, 0.13f, Front, Surface.Enamel,
                Tint.Of(0.95f, 0.72f, 0.04f, 0.6f));
            // With radius 0.55 the strips reach from 1.20 to 2.30, just short of the light at
            // 2.325.
            AddBrush(mesh, new(side * 1.75f, 0.25f, -1.4f), new(side * 1.75f, 3.0f, -1.4f), 0.55f, side);
            // the arch that carries them
            mesh.RoundBox(new(side * 2.65f, 1.75f, -1.4f), new(0.30f, 1.75f, 0.55f), 0.12f, Surface.Enamel, null, 2,
                Tint.Grey(0.95f, 0.6f));
            mesh.Box(side * 2.34f - 0.015f, 0.3f, -0.9f, side * 2.34f + 0.015f, 3.2f, -0.84f, Surface.Neon, white);
            for (int i = 0; i < 6; i++) // jets
                mesh.Tube(new(side * 2.35f, 0.5f + i * 0.45f, 0.6f), new(side * 2.15f, 0.5f + i * 0.45f, 0.6f), 0.03f, Surface.Chrome, 6);
            mesh.Tube(new(side * 2.40f, 0.1f, 0.6f), new(side * 2.40f, 3.55f, 0.6f), 0.045f, Surface.Chrome, 8);
        }
        mesh.Tube(new(-2.4f, 3.55f, 0.6f), new(2.4f, 3.55f, 0.6f), 0.045f, Surface.Chrome, 8);
        mesh.RoundBox(new(0, 3.75f, -1.4f), new(2.95f, 0.32f, 0.60f), 0.14f, Surface.Enamel, null, 2, Tint.Grey(0.95f, 0.6f));
        AddBrush(mesh, new(-1.25f, 2.75f, -2.4f), new(1.25f, 2.75f, -2.4f), 0.42f, 1);
        for (int i = -2; i <= 2; i++) Strip(mesh, new(i * 1.6f, 4.85f, -4.2f), new(i * 1.6f, 4.85f, 4.4f), 0.07f);
        for (int i = 0; i < 4; i++) // vacuum cleaners
        {
            // Gives -5.2, -7.2, 5.2 and 7.2.
            float x = (i < 2 ? -1 : 1) * (5.2f + i % 2 * 2);
            mesh.RoundBox(new(x, 0.95f, -3.6f), new(0.42f, 0.95f, 0.36f), 0.10f, Surface.Painted, null, 2, own);
            mesh.Box(x - 0.25f, 1.25f, -3.25f, x + 0.25f, 1.6f, -3.225f, Surface.Screen, Tint.Of(0.4f, 0.9f, 1));
            for (int k = 0; k < 7; k++)
                mesh.Tube(Hose(x, k / 7f), Hose(x, (k + 1) / 7f), 0.04f, Surface.Rubber, 6, caps: false);
        }
        return mesh;

        // The hose leaves at height 1.75, bulges 0.55 sideways halfway down and ends at 0.15,
        // straight below its start but 0.3 further forward.
        static Vector3 Hose(float x, float t) => new(x + 0.55f * MathF.Sin(t * MathF.PI),
            1.75f - 1.6f * t + 0.5f * MathF.Sin(t * MathF.PI), -3.3f + 0.3f * t);
    }

    /// <summary>Hundreds of soft strips that turn.</summary>
    static void AddBrush(MeshBuilder mesh, Vector3 from, Vector3 to, float radius, int hue)
    {
        mesh.Tube(from, to, 0.07f, Surface.Steel, 8, tint: shade);
        var along = Vector3.Normalize(to - from);
        // Picks an axis that can't be parallel to the brush, or the cross product would vanish.
        // The strips form true circles only if the brush is square to that axis, as upright and
        // level ones along X are.
        Vector3 side = MathF.Abs(along.Y) > 0.5f ? Vector3.UnitX : Vector3.UnitY, other = Vector3.Cross(along, side);
        // Rounds down, so the last row stays on the shaft: 2.75 long gives 16 rows, the last
        // centred at 2.65. The ends must differ, or the direction above is undefined.
        int rows = (int)(Vector3.Distance(from, to) / 0.17f);
        for (int row = 0; row < rows; row++)
            for (int i = 0; i < 12; i++)
            {
                var (sin, cos) = MathF.SinCos((i + row * 0.37f) * MathF.Tau / 12);
                // The outer end runs 0.85 of a step, about 25 degrees, ahead of the root, so
                // strips look swept by the turning.
                var (sin2, cos2) = MathF.SinCos((i + row * 0.37f + 0.85f) * MathF.Tau / 12);
                Vector3 root = from + along * (0.1f + row * 0.17f), lift = along * 0.075f;
                Vector3 a = root + (side * cos + other * sin) * 0.07f, b = root
                    + (side * cos2 + other * sin2) * radius * (0.92f + 0.08f * (i % 2));
                // Colours change after four rows. A hue of zero or less only moves the bands by
                // one row, so that the left brush doesn't quite mirror the right.
                uint tint = (row + (hue > 0 ? 0 : 1)) / 4 % 2 == 0 ? Tint.Of(0.04f, 0.30f, 0.85f, 0.7f)
                    : Tint.Of(0.85f, 0.10f, 0.12f, 0.7f);
                mesh.Quad(a - lift, b - lift, b + lift, a + lift, Surface.Cloth, tint);
            }
    }
}
