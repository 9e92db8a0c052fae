/*
 * Builds the mesh of a big wheel at two levels of detail. Build lays both rims piece by piece with
 * AddRim, joins hub and Stand to them, then hangs the cabins. On turns a place counted in rim
 * pieces into a point, so rims, spokes, lamps and cabins share one circle.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>A big wheel, 46 m high, turning in the xy plane.</summary>
static class BigWheel
{
    const float Radius = 21, InnerRadius = Radius - 1.9f, Hub = 25; // metres
    const int Cabins = 24;

    static readonly uint red = Tint.Of(0.80f, 0.07f, 0.05f), pink = Tint.Of(1, 0.35f, 0.5f), amber = Tint.Of(1, 0.8f, 0.5f);
    /// <summary>
    /// Must stay below red: static fields are set in the order they are written.
    /// </summary>
    static readonly uint[] cabins = [red, Tint.Of(0.95f, 0.72f, 0.12f), Tint.Of(0.10f, 0.42f, 0.62f), Tint.Of(0.95f, 0.92f, 0.85f)];

    public static MeshBuilder Build(bool fine)
    {
        var mesh = new MeshBuilder();
        int parts = fine ? 48 : 24;
        foreach (int side in Sides)
        {
            for (int i = 0; i < parts; i++) AddRim(mesh, i, parts, side * 1.5f, fine);
            // This bar has to meet the legs from Stand: at 10.5 of 25 m a leg has come 0.42 of its
            // way, so x = 9 * 0.58 = 5.2 and z = 5.5 - 3.3 * 0.42 = 4.1.
            mesh.Beam(-5.2f, 10.5f, side * 4.1f, 5.2f, 10.5f, side * 4.1f, 0.2f, Surface.Wall);
        }
        mesh.Append(Stand());
        mesh.Tube(new(0, Hub, -2.8f), new(0, Hub, 2.8f), 0.9f, Surface.Wall, 14);
        // Scaling by parts keeps a cabin in place at both levels: cabin 6 is at piece 12 of 48 or
        // 6 of 24, a quarter turn.
        for (int i = 0; i < Cabins; i++) AddCabin(mesh, i * parts / 24f, parts, cabins[i % cabins.Length], fine);
        mesh.Picture(new(0, 3.9f, 7.02f), new(2, 0, 0), new(0, 0.4f, 0), Surface.Name, 1, 1, 8);
        return mesh;
    }

    /// <summary>The fixed part, with which cars collide: the legs, and the platform with the ticket office.</summary>
    public static MeshBuilder Stand()
    {
        var mesh = new MeshBuilder();
        foreach (int side in Sides)
            foreach (int foot in Sides) mesh.Beam(foot * 9, 0, side * 5.5f, 0, Hub, side * 2.2f, 0.38f, Surface.Wall);
        mesh.Box(-8, 0, -4, 8, 0.9f, 4, Surface.Wall, Tint.Of(0.16f, 0.28f, 0.34f));
        mesh.Box(-2, 0.9f, 4, 2, 3.4f, 7, Surface.Wall, red);
        return mesh;
    }

    /// <summary>
    /// Part may be a fraction, and part == parts closes the circle.
    /// </summary>
    static Vector3 On(float part, int parts, float z, float radius = Radius) =>
        new(MathF.Cos(part * MathF.Tau / parts) * radius, Hub + MathF.Sin(part * MathF.Tau / parts) * radius, z);

    /// <summary>A piece of the outer ring; near by also of the inner one, a strut between them and a lamp.</summary>
    static void AddRim(MeshBuilder mesh, int i, int parts, float z, bool fine)
    {
        var here = On(i, parts, z);
        mesh.Beam(here, On(i + 1, parts, z), 0.13f, Surface.Wall);
        if (fine) mesh.Beam(On(i, parts, z, InnerRadius), On(i + 1, parts, z, InnerRadius), 0.07f, Surface.Wall);
        if (i % 2 == 0) mesh.Beam(here, new(0, Hub, z * 0.8f), 0.05f, Surface.Wall); // spoke
        if (!fine) return;
        // Even pieces lean forward and odd ones back, so the struts from 0 and 1 cross between
        // them, while the gap from 1 to 2 stays open.
        mesh.Beam(here, On(i + (i % 2 == 0 ? 1 : -1) * 0.9f, parts, z, InnerRadius), 0.04f, Surface.Wall);
        mesh.Gem(On(i + 0.5f, parts, z * 1.12f), new(0.13f), Surface.LampGlow, i % 3 == 0 ? pink : amber);
    }

    static void AddCabin(MeshBuilder mesh, float part, int parts, uint colour, bool fine)
    {
        // Hangs straight down from the rim whatever the angle; the lowest cabin's floor is at 4 -
        // 1.5 - 0.97 = 1.53 m, above the platform at 0.9.
        var cabin = On(part, parts, 0) - new Vector3(0, 1.5f, 0);
        mesh.Beam(On(part, parts, -1.5f), On(part, parts, 1.5f), 0.06f, Surface.Wall);
        mesh.RoundBox(cabin + new Vector3(0, -0.55f, 0), new(0.95f, 0.42f, 0.95f), 0.25f, Surface.Wall, null, 1, colour);
        mesh.RoundBox(cabin + new Vector3(0, 0.85f, 0), new(1, 0.13f, 1), 0.1f, Surface.Wall, null, 1, colour);
        if (!fine) return;
        foreach (int a in Sides)
            foreach (int b in Sides)
                mesh.Beam(cabin + new Vector3(a * 0.8f, -0.2f, b * 0.8f), cabin + new Vector3(a * 0.8f, 0.8f, b * 0.8f), 0.04f,
                    Surface.Wall);
    }
}
