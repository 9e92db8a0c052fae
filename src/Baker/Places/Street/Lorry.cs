/*
 * Builds a lorry as one mesh, standing on y = 0 with z running forward and x across. Build adds
 * the cab, the load, the bed and the frame, with plain tubes for wheels; when fine, shaped wheels
 * and the Dress methods' small parts take the place of the tubes. The methods write into the same
 * MeshBuilder, and the trailer's parts are placed by Bed, Rear and Head, so load and fittings
 * shift together when these change. Side is -1 or 1 and mirrors a part across the middle.
 */
using System.Numerics;
using Kestrava.Baker.Places.Landmarks;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Street;

/// <summary>Fifteen metres of lorry, with a container or a tarpaulin on its trailer. Cab and load take the colour of the instance.</summary>
static class Lorry
{
    /// <summary>
    /// Tyre is also the height of the axles, so the wheels just touch the ground.
    /// </summary>
    const float Tyre = 0.52f, Bed = 1.32f;                  // metres: a tyre's radius, and up to where the load stands
    const float Rear = -6.35f, Head = 4.15f, Half = 1.25f;  // metres: of the load

    /// <summary>
    /// Positions along z, two axles at the front and three under the trailer. The closest are 1.3 m
    /// apart, which leaves 0.1 m between mudguards of radius 0.60.
    /// </summary>
    static readonly float[] axles = [5.95f, 2.95f, -3.1f, -4.4f, -5.7f];
    static readonly uint dark = Tint.Grey(1, 0.3f), grey = Tint.Grey(0.16f);

    /// <summary>
    /// An odd number gets the tarpaulin, an even one the container.
    /// </summary>
    public static MeshBuilder Build(int number, bool fine)
    {
        var mesh = new MeshBuilder();
        AddCab(mesh);
        // The container is stretched along its own x first, and only then does the quarter turn
        // lay that axis along z; the other way round it would grow in width. It goes to the middle
        // of the load, (-6.35 + 4.15) / 2 = -1.1, and 0.01 above the bed so that the two faces
        // don't coincide.
        if (number % 2 == 1) AddTarpaulin(mesh, fine);
        else
            mesh.Append(Harbour.Container(), Matrix4x4.CreateScale(1.72f, 1, 1) * Matrix4x4.CreateRotationY(MathF.PI / 2)
                * Matrix4x4.CreateTranslation(0, Bed + 0.01f, (Rear + Head) / 2));
        mesh.Box(-1.22f, Bed - 0.14f, Rear, 1.22f, Bed, Head, Surface.Wall, grey);
        foreach (int side in Sides)
        {
            mesh.Box(side * 0.45f - 0.06f, 0.78f, Rear, side * 0.45f + 0.06f, Bed - 0.14f, 5.1f, Surface.Wall, grey); // the frame
            foreach (float axle in axles)
                if (!fine) mesh.Tube(new(side * 0.85f, Tyre, axle), new(side * 1.22f, Tyre, axle), Tyre, Surface.Rubber, 8);
        }
        if (!fine) return mesh;

        var wheel = Wheel();
        foreach (int side in Sides)
        {
            foreach (float axle in axles)
            {
                // Scaling by -1 turns the hub outwards on the other side. The wheel is 0.34 wide,
                // so its outside comes to 0.89 + 0.34 = 1.23, just within the load's 1.25.
                mesh.Append(wheel, Matrix4x4.CreateScale(side, 1, 1) * Matrix4x4.CreateTranslation(side * 0.89f, Tyre, axle));
                // The mudguard, 0.08 clear of the tyre.
                mesh.Lathe([new(-0.2f, 0.60f), new(0.2f, 0.60f)], 7, Surface.Plastic, Matrix4x4.CreateTranslation(side * 1.02f, Tyre, axle), -1.25f, 1.25f);
            }
            DressCab(mesh, side);
            DressTrailer(mesh, side);
        }
        DressFront(mesh);
        // The same parity as for the load above, or a tarpaulin would get door bolts.
        DressRear(mesh, isContainer: number % 2 == 0);
        return mesh;
    }

    static MeshBuilder Wheel()
    {
        var wheel = new MeshBuilder();
        // Points are distance along the axle and radius; the tread is the flat stretch at full
        // radius from 0.09 to 0.25.
        wheel.Lathe(
            [new(0, 0.28f), new(0, 0.46f), new(0.05f, 0.51f), new(0.09f, Tyre), new(0.25f, Tyre), new(0.29f, 0.51f), new(0.34f, 0.46f), new(0.33f, 0.31f)],
            20, Surface.Rubber);
        // The rim starts at the rubber's last point, which leaves no gap, dips in to 0.17 and
        // closes at radius 0.
        wheel.Lathe([new(0.33f, 0.31f), new(0.30f, 0.28f), new(0.17f, 0.25f), new(0.17f, 0.15f), new(0.31f, 0.11f), new(0.32f, 0)], 20, Surface.Steel,
            tint: Tint.Grey(1.2f));
        return wheel;
    }

    // ---- the cab

    /// <summary>A cut through the cab: its height, half its width, and where its front stands. The roof rises towards the load.</summary>
    readonly record struct Cut(float Height, float Half, float Front, float Rise = 0);

    /// <summary>Walls with round corners; between belt and roof the windscreen reaches round them, and the doors have windows.</summary>
    static void AddCab(MeshBuilder mesh)
    {
        const float back = 5, door = 6.05f; // metres
        const int belt = 1;
        int first = mesh.Vertices.Count;
        Cut[] body = [new(1.10f, 1.21f, 7.30f), new(1.95f, 1.24f, 7.33f), new(2.90f, 1.21f, 7.08f), new(3.12f, 1.17f, 6.96f, 0.10f),
            new(3.24f, 1.06f, 6.76f, 0.42f)];
        // Round gives 12 points, and face n lies between points n and n + 1. In the band above the
        // belt, 1 and 9 are the door windows and 3 to 7 the windscreen with its bends; 2 and 8
        // stay painted as pillars, 0 and 10 as the walls behind the doors.
        mesh.Loft([.. body.Select(cut => Round(cut, back, door)), Top(3.70f, (back + 6.5f) / 2)], Surface.Painted, other: (ring, face) =>
            ring == belt && face is 1 or 9 || ring == belt && face is > 2 and < 8 ? (Surface.Window, dark) : null);
        // Rings that start at 6.62 instead of 5, so the bumper only wraps the front.
        Cut[] bumper = [new(0.40f, 1.12f, 7.24f), new(0.50f, 1.21f, 7.36f), new(1.00f, 1.23f, 7.38f), new(1.10f, 1.19f, 7.32f)];
        mesh.Loft([.. bumper.Select(cut => Round(cut, 6.62f, 6.68f))], Surface.Wall, grey);
        mesh.Soften(first, 0.8f);
    }

    /// <summary>Clockwise from above: from the left rear to the door, round both front corners, and back along the right.</summary>
    static Vector3[] Round(Cut cut, float back, float door)
    {
        const float corner = 0.30f; // metres
        const int steps = 3;
        var points = new List<Vector3> { At(-cut.Half, back), At(-cut.Half, door) };
        foreach (int side in Sides)
            for (int i = 0; i <= steps; i++)
            {
                // The angle runs up from 0 on the negative side and back down to 0 on the other,
                // which keeps the points in one direction round the cab. With Half 1.21 and Front
                // 7.30, the second point at 30 degrees is x = -1.17, z = 7.15.
                var (sin, cos) = MathF.SinCos((side < 0 ? i : steps - i) * MathF.PI / 2 / steps);
                points.Add(At(side * (cut.Half - corner + corner * cos), cut.Front - corner + corner * sin));
            }
        return [.. points, At(cut.Half, door), At(cut.Half, back)];

        // The rise is nothing at the front and full at the back: the highest cut goes from 3.24 at
        // z = 6.76 to 3.66 at z = 5. Front must therefore lie ahead of back, or this divides by
        // zero.
        Vector3 At(float x, float z) => new(x, cut.Height + cut.Rise * (cut.Front - z) / (cut.Front - back), z);
    }

    /// <summary>
    /// One point repeated, to close the roof. The 12 must match the ring from Round, 2 + 2 * (steps
    /// + 1) + 2, so it changes with steps, as do the face numbers in AddCab.
    /// </summary>
    static Vector3[] Top(float height, float z) => [.. Enumerable.Repeat(new Vector3(0, height, z), 12)];

    static void DressFront(MeshBuilder mesh)
    {
        mesh.Box(-0.82f, 1.18f, 7.29f, 0.82f, 1.84f, 7.345f, Surface.Plastic);
        for (int i = 0; i < 4; i++) mesh.Box(-0.78f, 1.25f + i * 0.15f, 7.33f, 0.78f, 1.30f + i * 0.15f, 7.37f, Surface.Steel);
        mesh.Beam(-0.75f, 1.99f, 7.36f, -0.05f, 2.03f, 7.35f, 0.012f, Surface.Plastic); // wipers
        mesh.Beam(0.1f, 1.99f, 7.36f, 0.8f, 2.03f, 7.35f, 0.012f, Surface.Plastic);
        mesh.Box(-1.05f, 2.94f, 7.02f, 1.05f, 2.99f, 7.40f, Surface.Plastic); // sun visor
        for (int i = -2; i < 3; i++) mesh.Box(i * 0.42f - 0.06f, 3.13f, 6.90f, i * 0.42f + 0.06f, 3.18f, 7.00f, Surface.Indicator);
        // 0.005 in front of the bumper's foremost face at 7.38, so the plate isn't buried in it.
        mesh.Picture(new(0, 0.66f, 7.385f), new(0.26f, 0, 0), new(0, 0.06f, 0), Surface.Plate, 0, 1, 1);
    }

    /// <summary>Lamps, mirror, handle, steps, and the tank behind.</summary>
    static void DressCab(MeshBuilder mesh, int side)
    {
        mesh.RoundBox(new(side * 0.84f, 0.84f, 7.33f), new(0.20f, 0.10f, 0.07f), 0.05f, Surface.Lens, null, 1);
        mesh.RoundBox(new(side * 1.10f, 0.84f, 7.24f), new(0.06f, 0.10f, 0.08f), 0.04f, Surface.Indicator, null, 1);
        mesh.RoundBox(new(side * 1.47f, 2.50f, 7.16f), new(0.10f, 0.36f, 0.06f), 0.05f, Surface.Plastic, null, 1);
        mesh.Beam(side * 1.18f, 2.92f, 7.02f, side * 1.47f, 2.86f, 7.14f, 0.02f, Surface.Plastic);
        float wall = side * 1.235f;
        foreach (float z in (ReadOnlySpan<float>)[6.04f, 7.0f]) Box(1.12f, 1.95f, z - 0.01f, z + 0.01f, 0.01f, Surface.Gap); // the door's gap
        Box(1.72f, 1.77f, 6.10f, 6.32f, 0.04f, Surface.Plastic);
        // A negative depth goes inwards from the wall, so the steps are set 0.25 into the cab's
        // outline.
        foreach (float y in (ReadOnlySpan<float>)[0.42f, 0.76f]) Box(y, y + 0.05f, 6.66f, 7.0f, -0.25f, Surface.Steel);
        // The tank lies between the mudguards of the first two axles, which end at 5.35 and 3.55.
        mesh.Tube(new(side * 0.86f, 0.74f, 3.75f), new(side * 0.86f, 0.74f, 5.05f), 0.33f, Surface.Steel, 14);
        foreach (float z in (ReadOnlySpan<float>)[4.0f, 4.8f])
            mesh.Tube(new(side * 0.86f, 0.74f, z - 0.03f), new(side * 0.86f, 0.74f, z + 0.03f), 0.34f, Surface.Plastic, 14);

        // Min and Max keep the lower x first on both sides: for side -1 and a depth of 0.04 the
        // box runs from -1.275 to -1.235.
        void Box(float low, float high, float from, float to, float out_, Surface surface) =>
            mesh.Box(MathF.Min(wall, wall + side * out_), low, from, MathF.Max(wall, wall + side * out_), high, to, surface);
    }

    // ---- the trailer

    /// <summary>Legs, a guard in front of the wheels, and orange lamps along the side.</summary>
    static void DressTrailer(MeshBuilder mesh, int side)
    {
        // The leg hangs from the underside of the bed, its foot 0.18 above the ground.
        mesh.Box(side * 0.8f - 0.06f, 0.22f, 1.3f, side * 0.8f + 0.06f, Bed - 0.14f, 1.42f, Surface.Steel);
        mesh.Box(side * 0.8f - 0.14f, 0.18f, 1.22f, side * 0.8f + 0.14f, 0.22f, 1.5f, Surface.Steel);
        foreach (float y in (ReadOnlySpan<float>)[0.55f, 0.86f])
            mesh.Box(side * 1.18f - 0.015f, y, -2.3f, side * 1.18f + 0.015f, y + 0.12f, 1.1f, Surface.Steel);
        foreach (float z in (ReadOnlySpan<float>)[-2.1f, -0.6f, 0.9f])
            mesh.Box(side * 1.15f - 0.02f, 0.5f, z - 0.03f, side * 1.15f + 0.02f, Bed - 0.1f, z + 0.03f, Surface.Wall, grey);
        // Five lamps a side, from z = -5.55 to 3.25.
        for (float z = Rear + 0.8f; z < Head; z += 2.2f)
            mesh.Box(side * 1.225f - 0.01f, Bed - 0.10f, z - 0.05f, side * 1.225f + 0.01f, Bed - 0.05f, z + 0.05f, Surface.Indicator);
        mesh.Box(side * 1.02f - 0.2f, 0.25f, Rear + 0.02f, side * 1.02f + 0.2f, 0.8f, Rear + 0.04f, Surface.Rubber); // mudflap
    }

    /// <summary>A bar with lamps and plate, and the bolts of a container's doors.</summary>
    static void DressRear(MeshBuilder mesh, bool isContainer)
    {
        mesh.Box(-1.18f, 0.82f, Rear - 0.06f, 1.18f, 1.02f, Rear, Surface.Wall, grey);
        // The width vector is negated against the front plate's, so that this one faces backwards.
        mesh.Picture(new(0, 0.92f, Rear - 0.065f), new(-0.26f, 0, 0), new(0, 0.06f, 0), Surface.Plate, 0, 1, 1);
        foreach (int side in Sides)
        {
            mesh.Box(side * 0.93f - 0.12f, 0.86f, Rear - 0.09f, side * 0.93f + 0.12f, 0.98f, Rear - 0.06f, Surface.TailGlow, Tint.Grey(0.12f));
            mesh.Box(side * 1.11f - 0.05f, 0.86f, Rear - 0.09f, side * 1.11f + 0.05f, 0.98f, Rear - 0.06f, Surface.Indicator);
            if (!isContainer) continue;
            foreach (float x in (ReadOnlySpan<float>)[0.25f, 0.85f])
            {
                mesh.Beam(side * x, Bed + 0.05f, Rear - 0.04f, side * x, Bed + 2.5f, Rear - 0.04f, 0.022f, Surface.Steel);
                // The length is added after mirroring, which keeps the lower x first on either
                // side.
                mesh.Box(side * x - 0.02f, Bed + 0.95f, Rear - 0.08f, side * x + 0.24f, Bed + 1.0f, Rear - 0.05f, Surface.Steel);
            }
        }
        if (isContainer) mesh.Box(-0.012f, Bed + 0.1f, Rear - 0.01f, 0.012f, Bed + 2.5f, Rear, Surface.Gap);
    }

    /// <summary>Cloth over hoops: between its straps it hangs in a little, below its roof runs a pale band.</summary>
    static void AddTarpaulin(MeshBuilder mesh, bool fine)
    {
        const float top = Bed + 2.66f, strap = 0.7f, slack = 0.03f; // metres
        if (!fine)
        {
            mesh.Box(-Half, Bed, Rear, Half, top, Head, Surface.Painted);
            return;
        }
        mesh.Box(-Half + 0.01f, top - 0.12f, Rear, Half - 0.01f, top, Head, Surface.Steel, Tint.Grey(1.4f));
        foreach (float z in (ReadOnlySpan<float>)[Rear, Head]) mesh.Box(-Half, Bed, z - 0.03f, Half, top, z + 0.03f, Surface.Painted);
        foreach (int side in Sides)
        {
            int cloth = mesh.Vertices.Count;
            // The load's 10.5 m make 15 bays of 0.7. Stopping 0.1 short of Head keeps rounding in
            // the summed z from adding a sixteenth.
            for (float z = Rear; z < Head - 0.1f; z += strap)
            {
                // Cloth is at full width at a bay's ends and 0.03 further in at 0.3 and 0.7 of it.
                // The exact comparison holds because the parts are literals.
                Vector3 At(float part, float y) => new(side * (Half - (part is 0 or 1 ? 0 : slack)), y, z + strap * part);
                foreach (var (a, b) in (ReadOnlySpan<(float, float)>)[(0, 0.3f), (0.3f, 0.7f), (0.7f, 1)])
                {
                    // Swapping the ends on one side keeps the corners in the same turning order
                    // seen from outside, so both sides face outwards.
                    var (from, to) = side < 0 ? (a, b) : (b, a);
                    mesh.Quad(At(from, Bed - 0.06f), At(to, Bed - 0.06f), At(to, top - 0.1f), At(from, top - 0.1f), Surface.Painted);
                }
            }
            // Done before the straps are added, so they keep their hard edges.
            mesh.Soften(cloth, 0.9f);
            for (float z = Rear + strap; z < Head - 0.1f; z += strap)
                mesh.Box(side * (Half + 0.004f) - 0.004f, Bed - 0.12f, z - 0.02f, side * (Half + 0.004f) + 0.004f, Bed + 0.42f, z + 0.02f, Surface.Plastic);
        }
    }
}
