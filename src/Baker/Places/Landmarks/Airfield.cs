/*
 * Builds two landmarks as meshes in metres, with y up and the ground at y = 0. Tower and Hangar
 * are independent, and each fills and returns a new MeshBuilder. Hangar steps along the points of
 * Arch, passes each neighbouring pair to AddRoof, which writes into the mesh it is given, and then
 * appends the result of Plane. The hangar's mouth is at z = 0 and its back wall at z = -Depth, so
 * whatever stands in front of it has positive z.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>A control tower, and a hangar with an aeroplane.</summary>
static class Airfield
{
    static readonly uint red = Tint.Of(0.80f, 0.07f, 0.05f);

    public static MeshBuilder Tower()
    {
        const int corners = 8;
        const float floor = 17, ceiling = 19.6f, roof = 20.5f; // metres, of the room with the windows
        var mesh = new MeshBuilder();
        // Each profile point is a height and a radius. The three profiles share floor and ceiling,
        // so shaft, glass and roof meet without gaps; a radius of 0 closes the floor and the roof.
        mesh.Lathe([new(0, 2.6f), new(15, 2.0f), new(16.5f, 3.4f), new(floor, 3.4f), new(floor, 0)], corners, Surface.Wall, Upright);
        mesh.Lathe([new(floor, 3.1f), new(ceiling, 4.0f)], corners, Surface.Window, Upright, tint: Tint.Grey(1, 0.8f));
        mesh.Lathe([new(ceiling, 4.6f), new(20.2f, 4.6f), new(roof, 3.2f), new(roof, 0)], corners, Surface.Wall, Upright, tint: red);
        for (int i = 0; i < corners; i++)
        {
            // The bars between the panes repeat the radii of the window profile, 3.1 and 4.0, and
            // must change with them.
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / corners);
            mesh.Beam(cos * 3.1f, floor, sin * 3.1f, cos * 4.0f, ceiling, sin * 4.0f, 0.07f, Surface.Wall);
        }
        mesh.Tube(new(0, roof, 0), new(0, 26, 0), 0.06f, Surface.Steel, 5);
        mesh.Box(-6, 0, -9, 6, 4, -2, Surface.Wall); // the hall at its foot
        mesh.Box(-5.5f, 1.4f, -2, 5.5f, 3, -1.96f, Surface.Window, Tint.Grey(1, 0.8f));
        return mesh;
    }

    // ---- the hangar

    const float Half = 13, Depth = 30, Shoulder = 1.5f, Rise = 8.5f; // metres; the roof's arch begins at the shoulder
    const float Lining = 0.15f; // metres below the roof, so that the two do not flicker
    const int Ribs = 14;

    /// <summary>An arched hall of 26 by 30 m, its doors open, with a small aeroplane in front.</summary>
    public static MeshBuilder Hangar()
    {
        var mesh = new MeshBuilder();
        // Ribs strips need Ribs + 1 arch points. The lowest strip on either side, 0 and 13, gets
        // no red edge.
        for (int i = 0; i < Ribs; i++) AddRoof(mesh, Arch(i), Arch(i + 1), hasEdge: i is > 0 and < Ribs - 1);
        mesh.Box(-Half, 0, -Depth - 0.1f, Half, Shoulder, -Depth + 0.1f, Surface.Sheet); // the foot of the back wall
        foreach (int side in Sides)
        {
            mesh.Box(side * Half - 0.1f, 0, -Depth, side * Half + 0.1f, 1.6f, 0, Surface.Sheet);
            mesh.Box(side * 9.6f - 3, 0, 0.2f, side * 9.6f + 3, 6.4f, 0.4f, Surface.Sheet, Tint.Grey(1.4f)); // door
        }
        // Turned about its own origin first, then moved 9 m out; the other order would swing it
        // round the hangar's origin.
        mesh.Append(Plane(), Matrix4x4.CreateRotationY(-0.5f) * Matrix4x4.CreateTranslation(1, 0, 9));
        return mesh;
    }

    /// <summary>
    /// Half an ellipse from left to right: rib 0 gives (-13, 1.5), rib 7 the top at (0, 10), rib 14
    /// gives (13, 1.5).
    /// </summary>
    static Vector2 Arch(int rib)
    {
        float angle = MathF.PI * rib / Ribs;
        return new(-Half * MathF.Cos(angle), Shoulder + Rise * MathF.Sin(angle));
    }

    /// <summary>A strip of the roof from outside and inside, and its part of the back wall.</summary>
    static void AddRoof(MeshBuilder mesh, Vector2 a, Vector2 b, bool hasEdge)
    {
        mesh.Quad(new(a, -Depth), new(a, 0), new(b, 0), new(b, -Depth), Surface.Sheet);
        uint first = mesh.Add(new(0, Shoulder, -Depth), -Vector3.UnitZ, default, Surface.Sheet);
        mesh.Add(new(a, -Depth), -Vector3.UnitZ, a, Surface.Sheet);
        mesh.Add(new(b, -Depth), -Vector3.UnitZ, b, Surface.Sheet);
        // The same triangle in both windings, so that the back wall shows from inside and outside.
        mesh.Triangle(first, first + 2, first + 1);
        mesh.Triangle(first, first + 1, first + 2);
        if (hasEdge) mesh.Beam(new(a, 0.1f), new(b, 0.1f), 0.18f, Surface.Wall, red);
        // The points are copies, so lowering them leaves the caller's arch alone, but it must
        // follow the outer strip, wall and edge. The lining's corners run the opposite way round,
        // to face inwards.
        a.Y -= Lining;
        b.Y -= Lining;
        mesh.Quad(new(a, 0), new(a, -Depth), new(b, -Depth), new(b, 0), Surface.Sheet, Tint.Grey(0.5f, 0.4f));
    }

    static MeshBuilder Plane()
    {
        var mesh = new MeshBuilder();
        // Turns the x axis to +z and lifts it 1.5 m, which puts the nose, at 2.6, just behind the
        // propeller.
        var along = Matrix4x4.CreateRotationY(-MathF.PI / 2) * Matrix4x4.CreateTranslation(0, 1.5f, 0);
        mesh.Lathe([new(-3.8f, 0.05f), new(-3.5f, 0.14f), new(-1, 0.55f), new(1.2f, 0.58f), new(2.2f, 0.45f), new(2.5f, 0.2f),
            new(2.6f, 0)], 14, Surface.Wall, along);
        mesh.RoundBox(new(0, 2.0f, 0.4f), new(0.45f, 0.32f, 0.95f), 0.3f, Surface.Window, null, 2, Tint.Grey(1, 0.3f));
        mesh.RoundBox(new(0, 2.28f, 0.5f), new(5, 0.07f, 0.7f), 0.06f, Surface.Wall, null, 1, red); // wing
        mesh.RoundBox(new(0, 1.65f, -3.4f), new(1.6f, 0.04f, 0.42f), 0.03f, Surface.Wall, null, 1, red); // tail
        mesh.RoundBox(new(0, 2.2f, -3.5f), new(0.04f, 0.65f, 0.42f), 0.03f, Surface.Wall, null, 1, red);
        mesh.RoundBox(new(0, 1.5f, 2.65f), new(0.07f, 0.95f, 0.03f), 0.03f, Surface.Gap, null, 1); // propeller
        foreach (var (x, z) in (ReadOnlySpan<(float, float)>)[(-1, 0.6f), (1, 0.6f), (0, 2)])
        {
            // The struts splay outwards from 0.4 of the wheel's x; with x = 0 the nose strut is
            // vertical. Axle height equals wheel radius, 0.25, so the tyres touch the ground.
            mesh.Beam(x * 0.4f, 1.3f, z, x, 0.25f, z, 0.04f, Surface.Steel);
            mesh.Tube(new(x - 0.07f, 0.25f, z), new(x + 0.07f, 0.25f, z), 0.25f, Surface.Rubber, 10);
        }
        return mesh;
    }
}
