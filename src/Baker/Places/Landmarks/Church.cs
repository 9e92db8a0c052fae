/*
 * Builds the mesh of a church from overlapping solids, at two levels of detail. Build sets up nave
 * and tower, adds the spire, and places door, bell openings and windows through matrices that
 * carry a flat wall, with z pointing outwards, to its place. All arched openings come from
 * AddArch, which lays a thin slab on the wall and cuts no hole.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>A nave of 20 m behind a tower with round windows, bells and a pointed roof, 31 m high.</summary>
static class Church
{
    const float TowerTop = 17.4f, TowerMiddle = -2.2f; // metres: its height without the roof, and where it stands along z
    const float Foot = -3;     // metres; it reaches into the slope
    const float Window = 4.6f; // metres from one to the next

    public static MeshBuilder Build(bool fine)
    {
        uint lime = Tint.Of(0.98f, 0.93f, 0.84f), band = Tint.Grey(0.8f);
        var mesh = new MeshBuilder();
        mesh.Box(-4.5f, Foot, -24, 4.5f, 7, -4, Surface.Wall, lime);
        // Starts below the wall's top at 7, yet covers it: at x = 4.5 the slope is already at
        // 7.32. Its front end is hidden in the tower.
        mesh.Prism([new(-5, 6.8f), new(5, 6.8f), new(0, 12)], -24.4f, -4, Surface.Roof, Tint.Grey(0.9f));
        mesh.Box(-2.8f, Foot, -5, 2.8f, 17, 0.6f, Surface.Wall, lime);
        mesh.Box(-3, 11.6f, -5.2f, 3, 11.9f, 0.8f, Surface.Wall, band);
        mesh.Box(-3.05f, 17, -5.25f, 3.05f, TowerTop, 0.85f, Surface.Wall, band);
        AddSpire(mesh);
        AddArch(mesh, Matrix4x4.CreateTranslation(0, 0, 0.6f), 0, 0, 1.0f, 2.2f, Surface.Wall, Tint.Of(0.25f, 0.13f, 0.08f), fine); // door
        // The matrices apply from left to right: out by half the tower's width, round its axis,
        // then to its middle. This serves the front and both sides, but not the back, towards the
        // nave.
        foreach (float turn in (ReadOnlySpan<float>)[0, MathF.PI / 2, -MathF.PI / 2])
            AddBellsAndWindow(mesh, Matrix4x4.CreateTranslation(0, 0, 2.8f) * Matrix4x4.CreateRotationY(turn)
                * Matrix4x4.CreateTranslation(0, 0, TowerMiddle), fine);
        foreach (int side in Sides)
            for (int i = 0; i < 4; i++)
            {
                var wall = Matrix4x4.CreateRotationY(side * MathF.PI / 2) * Matrix4x4.CreateTranslation(side * 4.5f, 0, -7 - i * Window);
                AddArch(mesh, wall, 0, 2.2f, 0.55f, 2.2f, Surface.Window, Tint.Grey(1, 0.9f), fine);
                // Centred at -9.3, half a Window step beyond the first arch at -7, so both must
                // move together.
                mesh.Box(side * 4.7f - 0.35f, Foot, -9.6f - i * Window, side * 4.7f + 0.35f, 5.6f, -9 - i * Window, Surface.Wall,
                    Tint.Grey(0.85f)); // buttress
            }
        return mesh;
    }

    static void AddSpire(MeshBuilder mesh)
    {
        Vector3[] eaves = [new(-3, TowerTop, 0.8f), new(3, TowerTop, 0.8f), new(3, TowerTop, -5.2f), new(-3, TowerTop, -5.2f)];
        Vector3 top = new(0, 29, TowerMiddle);
        // Giving the top twice folds the quad into a triangle; the order of the eaves makes each
        // side face outwards.
        for (int i = 0; i < 4; i++) mesh.Quad(eaves[i], eaves[(i + 1) % 4], top, top, Surface.Roof, Tint.Of(0.42f, 0.32f, 0.34f));
        mesh.Beam(top, top + Vector3.UnitY * 1.8f, 0.05f, Surface.Gap); // cross
        mesh.Beam(top + new Vector3(-0.45f, 1.2f, 0), top + new Vector3(0.45f, 1.2f, 0), 0.05f, Surface.Gap);
    }

    static void AddBellsAndWindow(MeshBuilder mesh, Matrix4x4 wall, bool fine)
    {
        const float window = 9.8f; // metres above the ground; round
        foreach (int side in Sides) AddArch(mesh, wall, side * 0.9f, 13, 0.5f, 1.8f, Surface.Gap, Tint.White, fine);
        // The first turn takes the x axis to z, so that the disc lies flat against the wall.
        mesh.Lathe([new(0, 1.05f), new(0.1f, 1.05f), new(0.1f, 0)], 20, Surface.Gap,
            Matrix4x4.CreateRotationY(-MathF.PI / 2) * Matrix4x4.CreateTranslation(0, window, 0) * wall);
    }

    /// <summary>A tall opening with a round top, laid on a wall.</summary>
    static void AddArch(MeshBuilder mesh, Matrix4x4 wall, float x, float foot, float half, float straight, Surface surface, uint tint,
        bool fine)
    {
        int parts = fine ? 8 : 3;
        List<Vector2> outline = [new(x - half, foot), new(x + half, foot)];
        // Runs from the right end of the arc over the top to the left, both ends included, which
        // continues the order of the two foot points.
        for (int i = 0; i <= parts; i++)
        {
            var (sin, cos) = MathF.SinCos(MathF.PI * i / parts);
            outline.Add(new(x + cos * half, foot + straight + sin * half));
        }
        // Sunk 0.1 m into the wall and standing out by 0.06, so that the two surfaces don't
        // coincide.
        mesh.Prism([.. outline], -0.1f, 0.06f, surface, tint, wall);
    }
}
