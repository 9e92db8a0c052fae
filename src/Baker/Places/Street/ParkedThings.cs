using System.Numerics;
using Kestrava.Baker.Places.Landmarks;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Street;

/// <summary>What people left standing: bicycles, lorries and boats.</summary>
static class ParkedThings
{
    /// <summary>With more than eight segments to a wheel it also has spokes.</summary>
    public static MeshBuilder Bicycle(int segments)
    {
        Vector3 rear = new(-0.52f, 0.34f, 0), crank = new(-0.08f, 0.30f, 0), seat = new(-0.22f, 0.80f, 0), head = new(0.34f, 0.80f, 0),
            front = new(0.52f, 0.34f, 0);
        var mesh = new MeshBuilder();
        AddWheel(mesh, rear, segments);
        AddWheel(mesh, front, segments);
        foreach (var (a, b) in (ReadOnlySpan<(Vector3, Vector3)>)
            [(rear, crank), (rear, seat), (crank, seat), (crank, head), (seat, head), (head, front)])
            mesh.Beam(a, b, 0.015f, Surface.Painted);
        mesh.Beam(seat, seat + new Vector3(-0.03f, 0.12f, 0), 0.012f, Surface.Steel);
        mesh.RoundBox(seat + new Vector3(-0.04f, 0.14f, 0), new(0.13f, 0.03f, 0.06f), 0.03f, Surface.Rubber, null, 1);
        mesh.Beam(head, head + new Vector3(-0.04f, 0.18f, 0), 0.012f, Surface.Steel);
        mesh.Beam(0.30f, 0.98f, -0.28f, 0.30f, 0.98f, 0.28f, 0.013f, Surface.Rubber); // handlebar, and a basket before it
        mesh.Box(0.42f, 0.82f, -0.15f, 0.70f, 1.0f, 0.15f, Surface.Wall, StreetFurniture.Wood);
        return mesh;
    }

    static void AddWheel(MeshBuilder mesh, Vector3 hub, int segments)
    {
        for (int i = 0; i < segments; i++)
        {
            mesh.Beam(Rim(i, 0.33f), Rim(i + 1, 0.33f), 0.014f, Surface.Rubber);
            if (i % 2 == 0 && segments > 8) mesh.Beam(hub, Rim(i, 0.32f), 0.0025f, Surface.Steel);
        }

        Vector3 Rim(int i, float radius)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / segments);
            return new(hub.X + cos * radius, hub.Y + sin * radius, 0);
        }
    }

    /// <summary>A lorry with a container on its trailer, 15 m; the instance colours the container and the cab.</summary>
    public static MeshBuilder Truck(bool fine)
    {
        var mesh = new MeshBuilder();
        uint dark = Tint.Grey(1, 0.3f);
        mesh.RoundBox(new(0, 2.1f, 6.2f), new(1.22f, 1.35f, 1.05f), 0.16f, Surface.Painted, null, fine ? 2 : 1);
        mesh.Box(-1.05f, 2.25f, 7.24f, 1.05f, 3.05f, 7.27f, Surface.Window, dark);
        mesh.Box(-1.1f, 0.55f, 7.1f, 1.1f, 1.15f, 7.34f, Surface.Plastic);
        mesh.Box(-0.7f, 1.35f, 7.23f, 0.7f, 1.95f, 7.27f, Surface.Plastic);
        foreach (int side in Sides)
        {
            mesh.Box(side * 1.2f - 0.03f, 2.3f, 6.0f, side * 1.2f + 0.04f, 3.0f, 7.0f, Surface.Window, dark);
            mesh.Box(side * 0.85f - 0.16f, 0.78f, 7.33f, side * 0.85f + 0.16f, 0.98f, 7.36f, Surface.Lens);
            if (fine) AddCabSide(mesh, side);
            foreach (float axle in (ReadOnlySpan<float>)[6.1f, 3.1f, -3.1f, -4.4f, -5.7f])
            {
                mesh.Tube(new(side * 0.82f, 0.52f, axle), new(side * 1.2f, 0.52f, axle), 0.52f, Surface.Rubber, fine ? 16 : 8);
                if (!fine) continue;
                mesh.Tube(new(side * 1.1f, 0.52f, axle), new(side * 1.205f, 0.52f, axle), 0.30f, Surface.Steel, 12, tint: Tint.Grey(1.2f));
                mesh.Tube(new(side * 1.2f, 0.52f, axle), new(side * 1.25f, 0.52f, axle), 0.11f, Surface.Gap, 8);
                mesh.Box(side * 1.0f - 0.21f, 1.09f, axle - 0.6f, side * 1.0f + 0.21f, 1.13f, axle + 0.6f, Surface.Plastic); // mudguard
            }
        }
        if (fine)
        {
            mesh.Box(-1.08f, 3.08f, 7.15f, 1.08f, 3.16f, 7.52f, Surface.Plastic); // against the sun
            for (int i = 0; i < 3; i++) mesh.Box(-0.66f, 1.42f + i * 0.18f, 7.27f, 0.66f, 1.47f + i * 0.18f, 7.30f, Surface.Steel);
            for (int i = -2; i < 3; i++) mesh.Box(i * 0.45f - 0.07f, 3.40f, 6.9f, i * 0.45f + 0.07f, 3.47f, 7.0f, Surface.Indicator);
            mesh.Picture(new(0, 0.85f, 7.345f), new(0.26f, 0, 0), new(0, 0.06f, 0), Surface.Plate, 0, 1, 1);
        }

        mesh.Box(-0.5f, 0.85f, -6.4f, 0.5f, 1.2f, 5.2f, Surface.Gap); // frame and trailer
        mesh.Box(-1.2f, 1.2f, -6.4f, 1.2f, 1.32f, 4.3f, Surface.Gap);
        mesh.Append(Harbour.Container(), Matrix4x4.CreateScale(1.72f, 1, 1) * Matrix4x4.CreateRotationY(MathF.PI / 2)
            * Matrix4x4.CreateTranslation(0, 1.33f, -1.1f));
        mesh.Box(-1.1f, 0.9f, -6.45f, 1.1f, 1.05f, -6.40f, Surface.TailGlow, Tint.Grey(0.12f));
        return mesh;
    }

    /// <summary>Door, steps, mirror, and the tank behind.</summary>
    static void AddCabSide(MeshBuilder mesh, int side)
    {
        float wall = side * 1.225f;
        void Put(float low, float high, float back, float front, float out_, Surface surface) =>
            mesh.Box(MathF.Min(wall, wall + side * out_), low, back, MathF.Max(wall, wall + side * out_), high, front, surface);
        mesh.Box(side * 1.45f - 0.1f, 2.2f, 7.1f, side * 1.45f + 0.1f, 2.9f, 7.2f, Surface.Plastic);
        mesh.Beam(side * 1.2f, 2.85f, 7.05f, side * 1.45f, 2.85f, 7.15f, 0.02f, Surface.Plastic);
        foreach (float z in (ReadOnlySpan<float>)[5.98f, 7.02f]) Put(1.15f, 3.1f, z - 0.012f, z + 0.012f, 0.006f, Surface.Gap);
        Put(1.95f, 2.0f, 6.05f, 6.25f, 0.04f, Surface.Steel);
        Put(1.62f, 1.78f, 5.1f, 7.15f, 0.008f, Surface.Enamel); // a stripe
        foreach (float y in (ReadOnlySpan<float>)[0.45f, 0.80f]) mesh.Box(side * 1.05f - 0.2f, y, 6.75f, side * 1.05f + 0.2f, y + 0.04f, 7.05f, Surface.Steel);
        mesh.Tube(new(side * 0.85f, 0.75f, 3.85f), new(side * 0.85f, 0.75f, 5.25f), 0.32f, Surface.Steel, 12);
    }

    /// <summary>A fishing boat, 7 m, waterline at the origin.</summary>
    public static MeshBuilder Boat()
    {
        const int ribs = 7;
        uint white = Tint.Grey(1);
        var mesh = new MeshBuilder();
        var hull = Enumerable.Range(0, ribs).Select(i => Rib(i / (ribs - 1f))).ToArray();
        mesh.Loft(hull, Surface.Painted, white, true, (_, i) => i switch
        {
            2 or 7 => (Surface.Wall, white), // the rail
            4 or 5 => (Surface.Wall, StreetFurniture.Wood), // the deck
            _ => null,
        });
        mesh.Soften(0, 0.7f);
        mesh.Quad(hull[0][7], hull[0][2], hull[0][1], hull[0][9], Surface.Painted);

        mesh.Box(-0.6f, 0.6f, -1.5f, 0.6f, 2.3f, 0.2f, Surface.Wall, white); // cabin
        mesh.Box(-0.72f, 2.3f, -1.65f, 0.72f, 2.38f, 0.35f, Surface.Painted);
        mesh.Box(-0.5f, 1.5f, 0.2f, 0.5f, 2.1f, 0.22f, Surface.Window, Tint.Grey(1, 0.3f));
        mesh.Tube(new(0, 2.3f, -0.6f), new(0, 4.6f, -0.7f), 0.04f, Surface.Bark, 6); // mast and stay
        mesh.Beam(0, 4.4f, -0.7f, 0, 1.5f, 3.1f, 0.008f, Surface.Gap);
        return mesh;
    }

    /// <summary>A cut through the boat, from 0 at the stern to 1 at the bow, where it is narrow and high.</summary>
    static Vector3[] Rib(float along)
    {
        float half = 1.15f * MathF.Pow(MathF.Sin(0.42f + 2.72f * along), 0.6f) * (along > 0.95f ? 0.08f : 1);
        float rail = 0.75f + 0.65f * along * along, z = -3.3f + 6.6f * along;
        return
        [
            new(0, -0.4f, z * 0.92f),
            new(half * 0.75f, 0, z), new(half, rail - 0.18f, z), new(half * 1.02f, rail, z), new(half * 0.9f, rail, z),
            new(0, rail - 0.35f, z),
            new(-half * 0.9f, rail, z), new(-half * 1.02f, rail, z), new(-half, rail - 0.18f, z), new(-half * 0.75f, 0, z),
        ];
    }
}
