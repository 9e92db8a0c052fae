/*
 * Builds the chosen spoiler straight into the caller's mesh, fitted to the car's body. A lip, roof
 * visor or blade visor is a strip lofted across the car from points sampled on the top sheet, so
 * it follows the bodywork. A wing is a free blade with end plates, carried by two struts whose
 * feet are sampled from the same sheet. Blade and strut take plain positions and need no design or
 * body.
 */
using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Body;

/// <summary>A lip on the boot, a visor over the rear window, or a wing on struts.</summary>
static class Spoilers
{
    static readonly uint black = Tint.Grey(0.25f);

    public static void Add(Spoiler kind, CarDesign design, CarBody body, MeshBuilder mesh)
    {
        if (kind == Spoiler.Wing) AddWing(design, body, mesh);
        else if (kind != Spoiler.None) AddEdge(kind, design, body, mesh);
    }

    /// <summary>Half the width of the roof.</summary>
    static float RoofWidth(CarDesign design) => design.Width / 2 - design.Shoulder - design.Tumblehome;

    /// <summary>Grows out of the sheet at the end of the boot or the roof.</summary>
    static void AddEdge(Spoiler kind, CarDesign design, CarBody body, MeshBuilder mesh)
    {
        // Wing and None never get here, so what is not a lip sits on the roof.
        bool roof = kind != Spoiler.Lip;
        int steps = body.Level == 0 ? 16 : 6;
        float wide = roof ? RoofWidth(design) - 0.03f : design.Width * 0.40f;
        // Run is how far the tip reaches behind the root, rise how far it lies above it: a lip
        // goes 7 cm back and 2.2 cm up, the other two slope down.
        var (run, rise) = kind switch { Spoiler.Roof => (0.20f, -0.032f), Spoiler.Blade => (0.30f, -0.008f), _ => (0.07f, 0.022f) };

        // root above, tip above, tip below, root below
        Vector3[] Section(float across)
        {
            // Full reach over most of the width, tapering only near the ends: 0.92 of it at across
            // 0.8, but 0.25 at across 1.
            float end = 1 - MathF.Pow(MathF.Abs(across), 10) * 0.75f;
            float z = roof ? design.RoofEnd + 0.045f : design.Tail + 0.12f + 0.09f * across * across;
            var root = body.On(Sheet.Top, new(across * wide, z)).Position;
            var tip = root + new Vector3(0, rise * end, -run * end);
            // The upper root starts 3 cm ahead and 1 mm above the sheet, so that the two surfaces
            // do not coincide.
            return [root + new Vector3(0, 0.001f, 0.03f), tip, tip + new Vector3(0, -0.016f, 0.004f),
                root + new Vector3(0, -0.04f, -run * 0.35f)];
        }
        var sections = Enumerable.Range(0, steps + 1).Select(i => Section(1 - i / (float)steps * 2)).ToArray();
        int first = mesh.Vertices.Count;
        // Sides count along the section: 0 is the top and 1 the rear edge, both painted; 2 is the
        // underside, in plastic.
        mesh.Loft(sections, Surface.Paint, closed: false, other: (_, side) => side < 2 ? null : (Surface.Plastic, Tint.White));
        // Starts at the first new vertex, because the mesh may already hold other shapes.
        mesh.Soften(first, 0.9f);
    }

    static void AddWing(CarDesign design, CarBody body, MeshBuilder mesh)
    {
        bool onRoof = design.Hatchback;
        float wide = onRoof ? RoofWidth(design) + 0.02f : design.Width * 0.45f;
        float y = onRoof ? design.Height + 0.055f : design.TailHeight + 0.235f, z = onRoof ? design.RoofEnd - 0.04f : design.Tail + 0.06f;
        Blade(mesh, new(0, y, z), wide, 0.27f, body.Level);
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            // On a hatchback the blade's z is 4 cm behind the roof's end, so the foot goes 12 cm
            // forward to land 8 cm ahead of that end, and 2 cm down into the sheet.
            var foot = body.On(Sheet.Top, new(side * wide * 0.62f, z + 0.12f)).Position - new Vector3(0, 0.02f, 0);
            Strut(mesh, foot, foot with { Y = y, Z = z });
        }
    }

    /// <summary>A blade with the section of a wing, and plates at its ends.</summary>
    public static void Blade(MeshBuilder mesh, Vector3 middle, float halfWidth, float depth, int level)
    {
        // Even counts keep a section in the middle, so even two steps show the droop towards the
        // ends.
        int steps = level switch { 0 => 16, 1 => 6, _ => 2 };
        // X runs from the front edge to the rear, as a share of the depth; Y is in metres. The
        // first point is repeated at the end because the loft is left open.
        ReadOnlySpan<Vector2> profile = [new(0, 0), new(0.25f, 0.016f), new(0.6f, 0.016f), new(1, 0.006f), new(1, 0), new(0.5f, -0.006f),
            new(0.15f, -0.010f), new(0, 0)];
        var sections = new Vector3[steps + 1][];
        for (int i = 0; i <= steps; i++)
        {
            float across = 1 - i / (float)steps * 2;
            sections[i] = new Vector3[profile.Length];
            for (int k = 0; k < profile.Length; k++)
            {
                var point = profile[k];
                // The blade climbs 7 cm from front to rear, and its ends hang 2 cm lower than its
                // middle.
                sections[i][k] = middle + new Vector3(across * halfWidth, point.X * 0.07f + point.Y - 0.02f * across * across,
                    0.13f - point.X * depth);
            }
        }
        int first = mesh.Vertices.Count;
        // matt below: glossy paint would reflect the road there, and the blade would be hard to see against it
        mesh.Loft(sections, Surface.Paint, black, closed: false, other: static (_, side) => side < 4 ? null : (Surface.Plastic, Tint.White));
        mesh.Soften(first, 0.8f);
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            Vector3 End(float up, float ahead) => middle + new Vector3(side * halfWidth, up, ahead);
            Plate(mesh, End(-0.055f, -0.13f), End(-0.055f, 0.03f), End(0, 0.14f), End(0.045f, -0.16f), 0.004f);
        }
    }

    public static void Strut(MeshBuilder mesh, Vector3 foot, Vector3 top) =>
        Plate(mesh, foot + new Vector3(0, 0, -0.05f), foot + new Vector3(0, 0, 0.07f),
        top + new Vector3(0, 0, 0.07f), top + new Vector3(0, 0, -0.02f), 0.006f);

    /// <summary>A thin sheet that stands along the car.</summary>
    static void Plate(MeshBuilder mesh, Vector3 a, Vector3 b, Vector3 c, Vector3 d, float half)
    {
        // Corners go lower rear, lower front, upper front, upper rear. The two faces run in
        // opposite order so that each looks outwards; the lower edge gets no quad.
        var side = new Vector3(half, 0, 0);
        mesh.Quad(a + side, d + side, c + side, b + side, Surface.Plastic);
        mesh.Quad(a - side, b - side, c - side, d - side, Surface.Plastic);
        mesh.Quad(a - side, d - side, d + side, a + side, Surface.Plastic);
        mesh.Quad(b + side, c + side, c - side, b - side, Surface.Plastic);
        mesh.Quad(d - side, c - side, c + side, d + side, Surface.Plastic);
    }
}
