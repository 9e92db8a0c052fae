/*
 * Builds meshes for a bicycle, a fishing boat and the cradle that carries the boat on land. Each
 * public method returns a new mesh, with z along the thing and x across it. The boat's hull is a
 * loft through cuts from Rib, whose point order Boat relies on to pick surfaces, while the cradle
 * is fitted to the same hull by hand-set numbers.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Places.Street;

/// <summary>Parked bicycles and boats.</summary>
static class ParkedThings
{
    /// <summary>
    /// Draught is how far the keel lies below the boat's origin. A boat raised by 0.40 + 0.25 =
    /// 0.65 rests its keel on the cradle.
    /// </summary>
    public const float Draught = 0.4f, KeelAshore = 0.25f; // metres

    /// <summary>With more than eight segments to a wheel it also has spokes.</summary>
    public static MeshBuilder Bicycle(int segments)
    {
        // The hubs stand at 0.345, the rim's radius of 0.33 and about the thickness of the tyre,
        // so the wheels meet the ground.
        Vector3 rear = new(0, 0.345f, -0.52f), crank = new(0, 0.30f, -0.08f), seat = new(0, 0.80f, -0.22f), head = new(0, 0.80f, 0.34f),
            front = new(0, 0.345f, 0.52f);
        var mesh = new MeshBuilder();
        AddWheel(mesh, rear, segments);
        AddWheel(mesh, front, segments);
        foreach (var (a, b) in (ReadOnlySpan<(Vector3, Vector3)>)
            [(rear, crank), (rear, seat), (crank, seat), (crank, head), (seat, head), (head, front)])
            mesh.Beam(a, b, 0.015f, Surface.Painted);
        mesh.Beam(seat, seat + new Vector3(0, 0.12f, -0.03f), 0.012f, Surface.Steel);
        mesh.RoundBox(seat + new Vector3(0, 0.14f, -0.04f), new(0.06f, 0.03f, 0.13f), 0.03f, Surface.Rubber, null, 1);
        mesh.Beam(head, head + new Vector3(0, 0.18f, -0.04f), 0.012f, Surface.Steel);
        mesh.Beam(-0.28f, 0.98f, 0.30f, 0.28f, 0.98f, 0.30f, 0.013f, Surface.Rubber); // handlebar, and a basket in front of it
        mesh.Box(-0.15f, 0.82f, 0.42f, 0.15f, 1.0f, 0.70f, Surface.Wall, StreetFurniture.Wood);
        return mesh;
    }

    static void AddWheel(MeshBuilder mesh, Vector3 hub, int segments)
    {
        for (int i = 0; i < segments; i++)
        {
            mesh.Beam(Rim(i, 0.33f), Rim(i + 1, 0.33f), 0.014f, Surface.Rubber);
            // A spoke at every second corner: 12 segments give 6, while 8 give none.
            if (i % 2 == 0 && segments > 8) mesh.Beam(hub, Rim(i, 0.32f), 0.0025f, Surface.Steel);
        }

        Vector3 Rim(int i, float radius)
        {
            // At i = segments the angle is a full turn, so the last piece of tyre closes the ring.
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / segments);
            return new(0, hub.Y + sin * radius, hub.Z + cos * radius);
        }
    }

    /// <summary>A fishing boat, 7 m, waterline at the origin.</summary>
    public static MeshBuilder Boat()
    {
        const int ribs = 7;
        uint white = Tint.Grey(1);
        var mesh = new MeshBuilder();
        // The float divisor matters: whole numbers would put all ribs but the last at 0.
        var hull = Enumerable.Range(0, ribs).Select(i => Rib(i / (ribs - 1f))).ToArray();
        // Strip i joins points i and i + 1 of a rib, so a point added or moved in Rib shifts these
        // numbers.
        mesh.Loft(hull, Surface.Painted, white, true, (_, i) => i switch
        {
            2 or 7 => (Surface.Wall, white), // the rail
            4 or 5 => (Surface.Wall, StreetFurniture.Wood), // the deck
            _ => null,
        });
        // Comes before the stern and cabin, which keep their sharp edges.
        mesh.Soften(0, 0.7f);
        mesh.Quad(hull[0][7], hull[0][2], hull[0][1], hull[0][9], Surface.Painted);

        mesh.Box(-0.6f, 0.6f, -1.5f, 0.6f, 2.3f, 0.2f, Surface.Wall, white); // cabin
        mesh.Box(-0.72f, 2.3f, -1.65f, 0.72f, 2.38f, 0.35f, Surface.Painted);
        mesh.Box(-0.5f, 1.5f, 0.2f, 0.5f, 2.1f, 0.22f, Surface.Window, Tint.Grey(1, 0.3f));
        mesh.Tube(new(0, 2.3f, -0.6f), new(0, 4.6f, -0.7f), 0.04f, Surface.Bark, 6); // mast and stay
        mesh.Beam(0, 4.4f, -0.7f, 0, 1.5f, 3.1f, 0.008f, Surface.Gap);
        return mesh;
    }

    /// <summary>The stand that holds a boat upright ashore, with its keel <see cref="KeelAshore"/> over the ground.</summary>
    public static MeshBuilder Cradle()
    {
        var mesh = new MeshBuilder();
        foreach (float z in (ReadOnlySpan<float>)[-1.7f, 0.9f])
        {
            mesh.Box(-1.3f, -0.1f, z - 0.12f, 1.3f, KeelAshore, z + 0.12f, Surface.Timber);
            // The props lean in to 0.86, about the hull's greatest half width at the waterline,
            // 1.15 * 0.75, and end 0.1 above that line.
            foreach (int side in MeshExtensions.Sides) mesh.Beam(side * 1.2f, KeelAshore - 0.05f, z, side * 0.86f, KeelAshore + 0.5f, z, 0.06f, Surface.Timber);
        }
        return mesh;
    }

    /// <summary>A cut through the boat, from 0 at the stern to 1 at the bow, where it is narrow and high.</summary>
    static Vector3[] Rib(float along)
    {
        // The half width is 0.67 at the stern, about 1.14 amidships and 2 mm at the bow. The angle
        // ends at 3.14, just under pi; beyond it the sine turns negative and Pow gives NaN. Of
        // Boat's seven ribs only the last gets the factor 0.08.
        float half = 1.15f * MathF.Pow(MathF.Sin(0.42f + 2.72f * along), 0.6f) * (along > 0.95f ? 0.08f : 1);
        // The rail climbs with the square of the way, 0.75 at the stern, 0.91 halfway and 1.40 at
        // the bow.
        float rail = 0.75f + 0.65f * along * along, z = -3.3f + 6.6f * along;
        // From the keel up one side, over the rail to the middle of the deck, and down the other.
        // The keel is shorter than the rail by the factor 0.92, which makes bow and stern slope.
        return
        [
            new(0, -Draught, z * 0.92f),
            new(half * 0.75f, 0, z), new(half, rail - 0.18f, z), new(half * 1.02f, rail, z), new(half * 0.9f, rail, z),
            new(0, rail - 0.35f, z),
            new(-half * 0.9f, rail, z), new(-half * 1.02f, rail, z), new(-half, rail - 0.18f, z), new(-half * 0.75f, 0, z),
        ];
    }
}
