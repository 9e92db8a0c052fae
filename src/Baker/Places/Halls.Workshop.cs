/*
 * Builds the workshop as a detailed mesh, and its furniture once more as a few boxes that cars
 * collide with. The detailed method makes the hall, its bands of colour, lamps and girders, then
 * lets one helper per piece of furniture add to the same mesh. Lift, tyre racks and crane are
 * placed by the arguments given there, but the collision boxes repeat those positions as plain
 * numbers. Whoever moves or resizes a piece must therefore change both.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places;

/// <summary>The workshop, where cars are lifted, repaired and tuned.</summary>
static partial class Halls
{
    public static MeshBuilder Workshop()
    {
        var mesh = Shell(Surface.Brick, Tint.Grey(0.9f), Tint.Grey(0.20f, 0.22f), Tint.Of(0.62f, 0.64f, 0.66f, Dim));
        // a dark skirting and a line of colour round the room
        foreach (var (low, high, surface, tint) in ((float, float, Surface, uint)[])
            [(0, 1.25f, Surface.Enamel, Tint.Of(0.08f, 0.10f, 0.16f, Dim)), (1.25f, 1.33f, Surface.Painted, own)])
        {
            // The first band ends at 1.25 where the second begins, so they meet without
            // overlapping. Each is one box along the rear wall and one along either side.
            mesh.Box(-Half + 0.13f, low, Back + 0.005f, Half - 0.13f, high, Back + 0.03f, surface, tint);
            foreach (int side in Sides)
                mesh.Box(side * (Half - 0.145f) - 0.012f, low, Back, side * (Half - 0.145f) + 0.012f, high, Front - 0.2f, surface, tint);
        }
        // The lamps hang at 4.75, below the girders, whose undersides are at 4.82.
        for (int i = -2; i <= 2; i++) Strip(mesh, new(i * 3.4f, 4.75f, -4), new(i * 3.4f, 4.75f, 4));
        for (int i = 0; i < 5; i++)
            mesh.Box(-Half + 0.2f, 4.82f, -4 + i * 2.1f, Half - 0.2f, 5.08f, -3.86f + i * 2.1f, Surface.Steel, shade);
        MarkBay(mesh, 0);
        AddLift(mesh, -5.9f);
        AddBenches(mesh);
        AddTyres(mesh, new(5.2f, 0, -4.6f));
        AddTyres(mesh, new(7.0f, 0, -4.6f));
        AddCrane(mesh, new(5.4f, 0, 0.6f));
        HangWheels(mesh);
        DressLeftWall(mesh);
        return mesh;
    }

    /// <summary>The furniture as plain boxes, for collisions with cars.</summary>
    public static MeshBuilder WorkshopFurniture()
    {
        var mesh = new MeshBuilder();
        mesh.Box(-4.25f, 0, Back, 1.9f, 1, Back + 0.86f, Surface.Timber); // benches
        // One box covers both racks: they stand at 5.2 and 7.0, and their posts reach 0.88 to each
        // side, from 4.32 to 7.88.
        mesh.Box(4.3f, 0, -4.9f, 7.9f, 2.9f, -4.3f, Surface.Steel);       // tyres
        // The crane stands at (5.4, 0, 0.6). Its legs reach 0.5 to each side, 0.6 back and 0.9
        // forward, which gives these limits.
        mesh.Box(4.9f, 0, 0, 5.9f, 2, 1.5f, Surface.Steel);               // crane
        // Only the two posts block cars; the arms and the bar across the top are left out.
        foreach (int side in Sides) mesh.Box(-5.9f + side * 1.65f - 0.3f, 0, -0.3f, -5.9f + side * 1.65f + 0.3f, 4, 0.3f, Surface.Steel); // lift
        return mesh;
    }

    static void MarkBay(MeshBuilder mesh, float x)
    {
        // Slightly above the floor, since paint at the same height would flicker against it.
        const float high = Floor + 0.005f;
        // Expects x0 < x1 and z0 < z1. The corners start at the larger z, which makes their order
        // face upwards; swapped limits would turn the quad over.
        void Flat(float x0, float z0, float x1, float z1) =>
            mesh.Quad(new(x + x0, high, z1), new(x + x1, high, z1), new(x + x1, high, z0), new(x + x0, high, z0), Surface.Painted, own);
        foreach (int side in Sides) Flat(side * 1.75f - 0.05f, -3.0f, side * 1.75f + 0.05f, 4.6f);
        // Ends at 1.7 on both sides, the inner edges of the long lines, so the paint doesn't
        // overlap in the corners.
        Flat(-1.7f, -3.0f, 1.7f, -2.9f);
        for (int i = 0; i < 9; i++) Flat(-1.62f + i * 0.38f, -3.45f, -1.44f + i * 0.38f, -3.12f); // a hatched line where cars stop
    }

    /// <summary>
    /// x is the middle between the posts, and the lift is centred on z = 0.
    /// </summary>
    static void AddLift(MeshBuilder mesh, float x)
    {
        foreach (int side in Sides)
        {
            mesh.Box(x + side * 1.65f - 0.14f, 0.03f, -0.2f, x + side * 1.65f + 0.14f, 3.9f, 0.2f, Surface.Painted, own);
            mesh.Box(x + side * 1.65f - 0.32f, 0.03f, -0.35f, x + side * 1.65f + 0.32f, 0.07f, 0.35f, Surface.Steel, shade);
            mesh.Box(x + side * 1.45f - 0.12f, 1.55f, -0.22f, x + side * 1.45f + 0.12f, 1.95f, 0.22f, Surface.Plastic);
            foreach (int end in Sides) // arms that hold the car
            {
                // Two sides times two ends give four arms, each reaching inwards and away from the
                // middle, from the sliding block on the post to a rubber pad. The pads end at
                // 1.74, the height at which a car would rest.
                mesh.Beam(new(x + side * 1.45f, 1.62f, end * 0.1f), new(x + side * 0.62f, 1.62f, end * 1.15f), 0.055f, Surface.Steel,
                    shade);
                mesh.Tube(new(x + side * 0.62f, 1.62f, end * 1.15f), new(x + side * 0.62f, 1.74f, end * 1.15f), 0.075f, Surface.Rubber, 8);
            }
        }
        mesh.Box(x - 1.75f, 3.9f, -0.14f, x + 1.75f, 4.05f, 0.14f, Surface.Painted, own);
    }

    static void AddBenches(MeshBuilder mesh)
    {
        uint steel = Tint.Grey(0.9f, 0.5f), handle = Tint.Grey(1.2f, 0.6f);
        for (int i = 0; i < 5; i++) // cabinets with drawers under a long top
        {
            // Cabinets are 1.16 wide and 1.22 apart, so a gap of 0.06 stays between them, and the
            // row from -4.18 to 1.86 fits under the top.
            float x = -3.6f + i * 1.22f;
            mesh.RoundBox(new(x, 0.48f, Back + 0.42f), new(0.58f, 0.46f, 0.36f), 0.02f, i % 2 == 0 ? Surface.Painted : Surface.Enamel,
                null, 1, i % 2 == 0 ? own : Tint.Of(0.05f, 0.06f, 0.09f, 0.5f));
            for (int drawer = 0; drawer < 5; drawer++)
            {
                // Height of the dark line below a drawer. The highest, at 0.78, puts its handle at
                // 0.895 at most, still under the cabinet's upper edge at 0.94.
                float y = 0.16f + drawer * 0.155f;
                mesh.Box(x - 0.52f, y - 0.004f, Back + 0.785f, x + 0.52f, y + 0.004f, Back + 0.79f, Surface.Gap);
                mesh.Box(x - 0.40f, y + 0.095f, Back + 0.78f, x + 0.40f, y + 0.115f, Back + 0.805f, Surface.Steel, handle);
            }
        }
        mesh.Box(-4.25f, 0.95f, Back + 0.02f, 1.9f, 1.0f, Back + 0.86f, Surface.Timber, Tint.Grey(0.8f, 0.5f));
        mesh.Box(-4.2f, 1.4f, Back + 0.03f, 1.85f, 3.0f, Back + 0.07f, Surface.Enamel,
            Tint.Of(0.10f, 0.12f, 0.17f, 0.5f)); // tools hang on it
        // The fixed seed gives the same tools in each bake. Each tool draws three numbers in turn,
        // for length, paint and width, so one more draw, or another order, changes the tools after
        // it.
        var dice = new Random(7);
        for (int i = 0; i < 34; i++)
        {
            // Two rows of 17. Tools are shorter than 0.56, so the upper row ends above 2.29 and
            // stays clear of the lower one, which starts at 2.12.
            float x = -4.0f + i % 17 * 0.34f, top = i < 17 ? 2.85f : 2.12f, length = 0.22f + 0.34f * dice.NextSingle();
            bool isPainted = dice.Next(3) == 0;
            mesh.Box(x, top - length, Back + 0.08f, x + 0.035f + 0.03f * dice.NextSingle(), top, Back + 0.11f, Surface.Steel, steel);
            // The handle covers the upper 42 percent and is thicker than the tool on all sides, so
            // it hides the steel within.
            mesh.Box(x - 0.012f, top - length * 0.42f, Back + 0.075f, x + 0.055f, top, Back + 0.125f,
                isPainted ? Surface.Painted : Surface.Steel, isPainted ? own : steel);
            if (i % 4 == 1)
                mesh.Tube(new(x + 0.02f, top - length, Back + 0.09f), new(x + 0.02f, top - length, Back + 0.12f), 0.06f, Surface.Steel, 8,
                    tint: steel);
        }
        mesh.RoundBox(new(-3.4f, 1.11f, Back + 0.45f), new(0.16f, 0.11f, 0.11f), 0.03f, Surface.Enamel, null, 1,
            Tint.Of(0.05f, 0.16f, 0.45f, 0.6f)); // a vice
        for (int i = 0; i < 7; i++) // oil and cleaner
            mesh.Tube(new(-1.6f + i * 0.17f, 1.0f, Back + 0.3f), new(-1.6f + i * 0.17f, 1.24f + 0.05f * (i % 3), Back + 0.3f), 0.055f,
                Surface.Enamel, 8,
                tint: Tint.Of(i % 3 == 0 ? 0.8f : 0.1f, i % 3 == 1 ? 0.45f : 0.12f, i % 3 == 2 ? 0.6f : 0.06f, 0.6f));
        Strip(mesh, new(-4.1f, 3.12f, Back + 0.25f), new(1.8f, 3.12f, Back + 0.25f), 0.04f);
    }

    /// <summary>
    /// The point given is the middle of the rack on the floor.
    /// </summary>
    static void AddTyres(MeshBuilder mesh, Vector3 at)
    {
        foreach (float y in (ReadOnlySpan<float>)[0.35f, 1.35f, 2.35f])
        {
            foreach (int side in Sides)
                mesh.Beam(at + new Vector3(-0.85f, y - 0.2f, side * 0.2f), at + new Vector3(0.85f, y - 0.2f, side * 0.2f), 0.022f,
                    Surface.Steel, shade);
            for (int i = 0; i < 6; i++)
            {
                // The tyre's lowest point is at y - 0.2, level with the two rails, so it sits
                // between them and doesn't float above. Tyres are 0.22 wide and 0.28 apart.
                var middle = at + new Vector3(-0.7f + i * 0.28f, y + 0.13f, 0);
                mesh.Tube(middle - new Vector3(0.11f, 0, 0), middle + new Vector3(0.11f, 0, 0), 0.33f, Surface.Rubber, 14);
                // The rim is 0.005 longer than the tyre at either end; with equal lengths the
                // faces would coincide.
                mesh.Tube(middle - new Vector3(0.115f, 0, 0), middle + new Vector3(0.115f, 0, 0), 0.20f, Surface.RimMetal, 10,
                    tint: Tint.Grey(0.7f, 0.5f));
            }
        }
        foreach (int side in Sides)
            foreach (int end in Sides)
                mesh.Beam(at + new Vector3(side * 0.88f, 0, end * 0.22f), at + new Vector3(side * 0.88f, 2.9f, end * 0.22f), 0.03f,
                    Surface.Steel, shade);
    }

    /// <summary>Wheels for sale, all along the right wall.</summary>
    static void HangWheels(MeshBuilder mesh)
    {
        for (int i = 0; i < 14; i++)
        {
            // The point lies on the wall side of the wheel, and the parts grow from it towards
            // negative x, into the room. Seven wheels make a row: i = 9 hangs in the upper one,
            // third along.
            var at = new Vector3(Half - 0.15f, 2.0f + i / 7 * 1.05f, -3.4f + i % 7 * 1.2f);
            // Five times i modulo 4 equals i modulo 4, so dark, copper and two light wheels follow
            // each other. Spokes repeat after three, so a pairing of colour and spokes returns
            // only after twelve wheels.
            uint metal = (i * 5 % 4) switch { 0 => Tint.Grey(0.25f, 0.6f), 1 => Tint.Of(1, 0.62f, 0.25f, 0.6f), _ => Tint.Grey(1, 0.6f) };
            mesh.Tube(at, at - new Vector3(0.22f, 0, 0), 0.44f, Surface.Rubber, 20);
            mesh.Tube(at - new Vector3(0.2f, 0, 0), at - new Vector3(0.225f, 0, 0), 0.33f, Surface.Gap, 18);
            int spokes = 5 + i % 3;
            for (int spoke = 0; spoke < spokes; spoke++)
            {
                // Adding i, in radians, turns each wheel differently, so they don't hang in step.
                var (sin, cos) = MathF.SinCos(spoke * MathF.Tau / spokes + i);
                mesh.Beam(at + new Vector3(-0.24f, 0, 0), at + new Vector3(-0.235f, cos * 0.32f, sin * 0.32f), 0.035f, Surface.RimMetal,
                    metal);
            }
            mesh.Lathe([new(-0.24f, 0.30f), new(-0.25f, 0.33f), new(-0.24f, 0.355f)], 20, Surface.RimMetal,
                Matrix4x4.CreateTranslation(at), tint: metal);
        }
    }

    static void DressLeftWall(MeshBuilder mesh)
    {
        float x = -Half + 0.17f;
        // The order of the two edges, towards negative z and then up, makes the pictures face the
        // room.
        for (int i = 0; i < 4; i++)
            mesh.Picture(new(x, 2.35f + 0.12f * (i % 2), -3.2f + i * 1.25f), new(0, 0, -0.46f), new(0, 0.78f, 0), Surface.Poster, i, 4, 2);
        for (int i = 0; i < 2; i++) // air
        {
            float y = 0.55f + i * 0.85f;
            // The profile gives pairs of distance along the axis and radius. The turn comes first
            // and lays that axis along z; the tank then moves to the wall and reaches from 2.2 to
            // 3.91. Swapping the matrices would swing its position round the origin too.
            mesh.Lathe([new(0, 0), new(0.06f, 0.20f), new(0.16f, 0.30f), new(1.55f, 0.30f), new(1.65f, 0.20f), new(1.71f, 0)], 16,
                Surface.Painted,
                Matrix4x4.CreateRotationY(-MathF.PI / 2) * Matrix4x4.CreateTranslation(x + 0.42f, y, 2.2f), tint: own);
        }
        // The stands rise to 1.4, the axis of the upper tank, and so pass through the lower one as
        // well.
        foreach (int end in Sides)
            mesh.Beam(new(x + 0.42f, 0, 3.05f + end * 0.55f), new(x + 0.42f, 1.4f, 3.05f + end * 0.55f), 0.04f, Surface.Steel, shade);
    }

    /// <summary>A crane with an engine on its hook.</summary>
    static void AddCrane(MeshBuilder mesh, Vector3 at)
    {
        uint blue = Tint.Of(0.03f, 0.13f, 0.42f, 0.6f), steel = Tint.Grey(0.85f, 0.5f);
        // The legs spread from 0.35 at the back to 0.5 in front, leaving room for the engine
        // between them.
        foreach (int side in Sides)
            mesh.Beam(at + new Vector3(side * 0.35f, 0.1f, -0.6f), at + new Vector3(side * 0.5f, 0.1f, 0.9f), 0.045f, Surface.Enamel, blue);
        mesh.Beam(at + new Vector3(0, 0.1f, -0.6f), at + new Vector3(0, 1.85f, -0.5f), 0.06f, Surface.Enamel, blue);
        mesh.Beam(at + new Vector3(0, 1.75f, -0.5f), at + new Vector3(0, 2.15f, 0.65f), 0.05f, Surface.Enamel, blue);
        mesh.Tube(at + new Vector3(0, 0.7f, -0.45f), at + new Vector3(0, 1.85f, 0.0f), 0.04f, Surface.Chrome, 8);
        mesh.Beam(at + new Vector3(0, 1.35f, 0.62f), at + new Vector3(0, 2.1f, 0.62f), 0.012f, Surface.Steel, steel);
        mesh.RoundBox(at + new Vector3(0, 1.0f, 0.62f), new(0.26f, 0.28f, 0.34f), 0.05f, Surface.Steel, null, 1, steel);
        foreach (int side in Sides)
        {
            mesh.RoundBox(at + new Vector3(side * 0.2f, 1.30f, 0.62f), new(0.09f, 0.07f, 0.32f), 0.03f, Surface.Enamel, null, 1,
                Tint.Of(0.7f, 0.03f, 0.02f, 0.7f));
            // Four exhaust pipes a side slope down and outwards, and draw together from 0.15 apart
            // at the block to 0.12 at their ends.
            for (int i = 0; i < 4; i++)
                mesh.Tube(at + new Vector3(side * 0.26f, 1.08f, 0.40f + i * 0.15f),
                    at + new Vector3(side * 0.40f, 0.86f, 0.44f + i * 0.12f), 0.028f, Surface.Chrome, 7);
        }
        // Starts 0.01 inside the block, whose front is at 0.96, so no gap shows behind the pulley.
        mesh.Tube(at + new Vector3(0, 0.95f, 0.95f), at + new Vector3(0, 0.95f, 1.03f), 0.17f, Surface.RimMetal, 14, tint: steel);
    }
}
