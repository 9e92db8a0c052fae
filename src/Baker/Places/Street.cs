/*
 * Builds the meshes of street furniture, signs, vehicles and small boats from tubes, boxes, beams
 * and pictures, with sizes in metres. Each method fills a new MeshBuilder and hands it to the
 * caller; they share nothing but two tints, so they can be called in any order. Where a primitive
 * cannot give the wanted colour, normal or picture, the method changes the vertices it has just
 * added. Such steps depend on the order of the calls, because they find their vertices by index.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places;

/// <summary>
/// What stands in streets. Everything looks along +z and stands on the origin; painted parts take the colour of the instance.
/// </summary>
public static class Street
{
    static readonly uint wood = Tint.Of(0.62f, 0.36f, 0.20f), white = Tint.Grey(1);

    /// <summary>An arm over the road; the light itself is listed in <see cref = "Kit.Lights"/>.</summary>
    public static MeshBuilder Lamp(bool fine)
    {
        var mesh = new MeshBuilder();
        // Only the number of faces and arm segments depends on fine. Height and reach stay the
        // same, so the lamp does not jump when the level changes.
        int n = fine ? 10 : 4;
        mesh.Tube(new(0, 0, 0), new(0, 0.9f, 0), 0.085f, Surface.Gap, n);
        mesh.Tube(new(0, 0.9f, 0), new(0, 6, 0), 0.055f, Surface.Gap, n, 0.04f);
        Vector3 last = new(0, 6, 0);
        int parts = fine ? 6 : 2;
        for (int i = 1; i <= parts; i++)
        {
            // The arm follows a quarter of an ellipse. It leaves the pole upright at 6 m and
            // arrives level at height 6.5 and z 1.3; halfway, at 45 degrees, it is at 6.35 and
            // 0.38.
            float a = i / (float)parts * MathF.PI / 2;
            Vector3 dice = new(0, 6 + 0.5f * MathF.Sin(a), 1.3f * (1 - MathF.Cos(a)));
            mesh.Tube(last, dice, 0.035f, Surface.Gap, fine ? 8 : 3);
            last = dice;
        }

        mesh.Box(-0.12f, 6.46f, 1.2f, 0.12f, 6.55f, 1.9f, Surface.Gap);
        // Lies 5 mm below the housing, so that the two faces do not flicker. If the head moves,
        // the entry in Kit.Lights has to follow.
        mesh.Box(-0.09f, 6.435f, 1.28f, 0.09f, 6.455f, 1.82f, Surface.LampGlow);
        return mesh;
    }

    public static MeshBuilder Bench()
    {
        var mesh = new MeshBuilder();
        // Slats of 9 cm at steps of 11 cm leave gaps of 2 cm.
        for (int k = 0; k < 4; k++)
            mesh.Box(-0.8f, 0.42f, -0.20f + k * 0.11f, 0.8f, 0.455f, -0.11f + k * 0.11f, Surface.Wall, wood);
        // Each slat of the back sits 12 cm higher and 2 cm further behind than the last, which
        // makes it lean.
        for (int k = 0; k < 3; k++)
            mesh.Box(-0.8f, 0.56f + k * 0.12f, -0.27f - k * 0.02f, 0.8f, 0.65f + k * 0.12f, -0.24f - k * 0.02f, Surface.Wall, wood);
        foreach (int k in Sides)
        {
            mesh.Box(k * 0.62f - 0.03f, 0, -0.25f, k * 0.62f + 0.03f, 0.42f, 0.2f, Surface.Gap);
            mesh.Box(k * 0.62f - 0.03f, 0.4f, -0.31f, k * 0.62f + 0.03f, 0.9f, -0.26f, Surface.Gap);
        }
        return mesh;
    }

    public static MeshBuilder Planter()
    {
        var mesh = new MeshBuilder();
        mesh.RoundBox(new(0, 0.27f, 0), new(0.48f, 0.27f, 0.36f), 0.05f, Surface.Kerb, null, 1, Tint.Grey(0.62f));
        var plant = new MeshBuilder();
        // The clumps begin at about 0.36 m (0.70 - 0.34 and 0.62 - 0.26), below the rim at 0.54 m,
        // so that no gap shows between plant and box.
        Flora.Crown(plant, [(new(-0.15f, 0.70f, 0), new(0.36f, 0.34f, 0.32f)), (new(0.2f, 0.62f, 0.05f), new(0.28f, 0.26f, 0.28f))], 46,
            0.17f, new(3));
        Flora.Crown(plant, [(new(0, 0.60f, 0.12f), new(0.5f, 0.16f, 0.28f))], 18, 0.09f, new(4), new(4.2f, 0.7f, 1.7f));
        mesh.Append(plant);
        return mesh;
    }

    public static MeshBuilder Bollard()
    {
        var mesh = new MeshBuilder();
        mesh.Tube(new(0, 0, 0), new(0, 0.85f, 0), 0.05f, Surface.Gap, 8);
        // The knob reaches from 0.83 to 0.95 m and so covers the top of the post at 0.85 m.
        mesh.RoundBox(new(0, 0.89f, 0), new(0.065f, 0.06f, 0.065f), 0.05f, Surface.Gap, null, 1);
        return mesh;
    }

    public static MeshBuilder Manhole()
    {
        var mesh = new MeshBuilder();
        // The profile is given as (along the axis, radius) round the x axis. The quarter turn sets
        // that axis upright, which leaves a disc 4 mm high and 0.33 m in radius.
        mesh.Lathe([new(0, 0.33f), new(0.004f, 0.31f), new(0.004f, 0)], 20, Surface.Manhole, Matrix4x4.CreateRotationZ(MathF.PI / 2));
        // The lathe would wrap its texture round the axis. Here the position in metres becomes the
        // coordinate instead, so a vertex at x 0.2, z -0.1 gets (0.2, -0.1), and the lid is lit as
        // flat. This touches the whole mesh, so add other parts afterwards.
        for (int i = 0; i < mesh.Vertices.Count; i++)
            mesh.Vertices[i] = mesh.Vertices[i] with { Uv = new(mesh.Vertices[i].Position.X, mesh.Vertices[i].Position.Z),
                Normal = Vector3.UnitY };
        return mesh;
    }

    public static MeshBuilder Kiosk()
    {
        var mesh = new MeshBuilder();
        uint green = Tint.Of(0.13f, 0.27f, 0.24f), cream = Tint.Of(0.96f, 0.90f, 0.76f);
        mesh.Box(-1.4f, 0, -1, 1.4f, 1.05f, 1, Surface.Wall, green);
        // Four corner posts 12 cm thick: the steps of 2.68 and 1.88 m put the outer faces of the
        // second ones at x 1.4 and z 1, flush with the base.
        for (int i = 0; i < 2; i++)
            for (int j = 0; j < 2; j++)
                mesh.Box(-1.4f + i * 2.68f, 1, -1 + j * 1.88f, -1.28f + i * 2.68f, 2.5f, -0.88f + j * 1.88f, Surface.Wall, green);
        mesh.Box(-1.4f, 1.05f, -1, 1.4f, 2.5f, -0.7f, Surface.Wall, cream);
        mesh.Box(-1.6f, 1.03f, 0.9f, 1.6f, 1.10f, 1.35f, Surface.Wall, wood);
        mesh.Prism([new(-1.75f, 2.5f), new(1.75f, 2.5f), new(1.2f, 3.0f), new(-1.2f, 3.0f)], -1.35f, 1.35f, Surface.Painted,
            Tint.Of(0.45f, 0.2f, 0.14f));
        // The two vectors are half the width and half the height. The picture stands 2 cm before
        // the posts, so that it does not flicker.
        mesh.Picture(new(0, 2.36f, 1.02f), new(1.3f, 0, 0), new(0, 0.2f, 0), Surface.Name, 6, 1, 8);
        for (int i = 0; i < 7; i++)
            mesh.Picture(new(-1.15f + i * 0.38f, 1.95f, -0.68f), new(0.16f, 0, 0), new(0, 0.23f, 0), Surface.Poster, i % 6, 4, 2);
        // Nine pieces along the counter; i / 3 gives three neighbours the same colour.
        for (int i = 0; i < 9; i++)
            mesh.RoundBox(new(-1.2f + i * 0.3f, 1.2f, 1.08f), new(0.10f, 0.08f, 0.08f), 0.07f, Surface.Wall, null, 1,
                new[] { Tint.Of(0.9f, 0.45f, 0.05f), Tint.Of(0.7f, 0.08f, 0.05f), Tint.Of(0.5f, 0.65f, 0.1f) }[i / 3]);
        foreach (int s in Sides)
        {
            mesh.Box(s * 1.38f - 0.02f, 1, -0.9f, s * 1.38f + 0.02f, 2.5f, 0.56f, Surface.Wall, cream);
            // The width vector changes direction with the side, because a picture faces along
            // width × height. Both posters so look outwards.
            mesh.Picture(new(s * 1.41f, 1.4f, 0), new(0, 0, -s * 0.5f), new(0, 0.9f, 0), Surface.Poster, s > 0 ? 0 : 4, 4, 2);
        }

        mesh.Box(-1.2f, 2.42f, 0.2f, 1.2f, 2.46f, 0.5f, Surface.LampGlow);
        return mesh;
    }

    public static MeshBuilder BusStop()
    {
        var mesh = new MeshBuilder();
        // Posts 8 cm wide start at -2, -0.04 and 1.92, so the row ends at 2 on both sides. The
        // glass lies within their depth.
        for (int i = 0; i < 3; i++) mesh.Box(-2 + i * 1.96f, 0, -0.8f, -1.92f + i * 1.96f, 2.4f, -0.72f, Surface.Gap);
        mesh.Box(-2.1f, 2.4f, -0.95f, 2.1f, 2.48f, 0.75f, Surface.Gap);
        mesh.Box(-1.9f, 2.38f, -0.2f, 1.9f, 2.4f, -0.1f, Surface.LampGlow);
        mesh.Box(-1.92f, 0.25f, -0.775f, 1.92f, 2.2f, -0.765f, Surface.Glass);
        mesh.Box(-1.7f, 0.44f, -0.6f, 0.9f, 0.49f, -0.2f, Surface.Wall, wood);
        for (int i = 0; i < 2; i++) mesh.Box(-1.4f + i * 2, 0, -0.5f, -1.34f + i * 2, 0.44f, -0.3f, Surface.Gap);
        mesh.Box(1.92f, 0.2f, -0.8f, 2.02f, 2.25f, 0.55f, Surface.Gap);
        // One poster for each face of the end panel, 1 cm off it: the panel's middle is at 1.97
        // and its faces are 5 cm away.
        foreach (int s in Sides)
            mesh.Picture(new(1.97f + s * 0.06f, 1.25f, -0.12f), new(0, 0, -s * 0.58f), new(0, 0.95f, 0), Surface.Poster, s > 0 ? 1 : 2, 4,
                2);
        mesh.Tube(new(2.7f, 0, 0.4f), new(2.7f, 2.9f, 0.4f), 0.035f, Surface.Steel, 7);
        // Two pictures back to back, since each can be seen from one side only.
        foreach (int s in Sides)
            mesh.Picture(new(2.7f + 0.01f * s, 2.65f, 0.4f), new(0, 0, -s * 0.26f), new(0, 0.26f, 0), Surface.Sign, 12, 4, 4);
        return mesh;
    }

    public static MeshBuilder TrafficLight()
    {
        var mesh = new MeshBuilder();
        mesh.Tube(new(0, 0, 0), new(0, 3.2f, 0), 0.06f, Surface.Gap, 8);
        mesh.Tube(new(0, 3.2f, 0), new(0, 5.2f, 0.2f), 0.055f, Surface.Gap, 8);
        mesh.Tube(new(0, 5.2f, 0.2f), new(0, 5.5f, 3.4f), 0.045f, Surface.Gap, 8);
        // Builds one head with three lamps, of which lit, counted from the top, glows. The lamps
        // are on the -x face and the dark plate is behind the housing on +x.
        void Head(Vector3 at, int lit)
        { // it looks across the arm, at the traffic that comes along the road
            mesh.RoundBox(at, new(0.16f, 0.46f, 0.15f), 0.04f, Surface.Gap, null, 1);
            mesh.Box(at + new Vector3(0.17f, -0.58f, -0.25f), at + new Vector3(0.18f, 0.58f, 0.25f), Surface.Rubber);
            Vector3[] c = [new(0.60f, 0.03f, 0.02f), new(0.62f, 0.34f, 0.02f), new(0.03f, 0.55f, 0.18f)];
            for (int i = 0; i < 3; i++)
            {
                var p = at + new Vector3(-0.165f, 0.29f - i * 0.29f, 0);
                mesh.Tube(p, p - Vector3.UnitX * 0.02f, 0.105f, i == lit ? Surface.LampGlow : Surface.Painted, 12);
                // Walks back from the newest vertex and tints those of this lamp. They lie within
                // 0.107 m of p, while the next lamp is at least 0.185 m away, so 0.13 stops in
                // between. It has to follow the tube directly.
                for (int v = mesh.Vertices.Count - 1; v >= 0 && (mesh.Vertices[v].Position - p).Length() < 0.13f; v--)
                    mesh.Vertices[v] = mesh.Vertices[v] with { Tint = Tint.Of(i == lit ? c[i] : c[i] * 0.12f) };
            }
        }

        // One head hangs below the end of the arm, the other sits on the post for drivers close
        // by. Both show the lowest lamp.
        Head(new(0, 5.0f, 3.2f), 2);
        Head(new(0, 2.6f, 0.18f), 2);
        return mesh;
    }

    /// <summary>
    /// Here the length runs along x, not z. The number n is the segments in each wheel; spokes
    /// appear above 8 only, at each second segment, so 16 gives 8 spokes.
    /// </summary>
    public static MeshBuilder Bicycle(int n)
    {
        var mesh = new MeshBuilder();
        foreach (float x in new[]
        {
            -0.52f,
            0.52f
        }

        )
        {
            for (int i = 0; i < n; i++)
            {
                var(s, c) = MathF.SinCos(i * MathF.Tau / n);
                var(s2, c2) = MathF.SinCos((i + 1) * MathF.Tau / n);
                // Joins neighbouring points of a circle of 0.33 m round a hub at 0.34 m, so the
                // tyre touches the ground.
                mesh.Beam(x + c * 0.33f, 0.34f + s * 0.33f, 0, x + c2 * 0.33f, 0.34f + s2 * 0.33f, 0, 0.014f, Surface.Rubber);
                if (i % 2 == 0 && n > 8) mesh.Beam(x, 0.34f, 0, x + c * 0.32f, 0.34f + s * 0.32f, 0, 0.0025f, Surface.Steel);
            }
        }

        Vector3 rear = new(-0.52f, 0.34f, 0), crank = new(-0.08f, 0.30f, 0), seat = new(-0.22f, 0.80f, 0), head = new(0.34f, 0.80f, 0),
            front = new(0.52f, 0.34f, 0);
        foreach (var (a, b) in new[]
        {
            (rear, crank),
            (rear, seat),
            (crank, seat),
            (crank, head),
            (seat, head),
            (head, front)
        }

        )
            mesh.Beam(a, b, 0.015f, Surface.Painted);
        mesh.Beam(seat, seat + new Vector3(-0.03f, 0.12f, 0), 0.012f, Surface.Steel);
        mesh.RoundBox(seat + new Vector3(-0.04f, 0.14f, 0), new(0.13f, 0.03f, 0.06f), 0.03f, Surface.Rubber, null, 1);
        // Ends at (0.30, 0.98), exactly where the handlebar below crosses. The bar has its own
        // numbers, so moving head means moving it, too.
        mesh.Beam(head, head + new Vector3(-0.04f, 0.18f, 0), 0.012f, Surface.Steel);
        mesh.Beam(0.30f, 0.98f, -0.28f, 0.30f, 0.98f, 0.28f, 0.013f, Surface.Rubber);
        mesh.Box(0.42f, 0.82f, -0.15f, 0.70f, 1.0f, 0.15f, Surface.Wall, wood);
        return mesh;
    }

    public static MeshBuilder Column()
    {
        var mesh = new MeshBuilder();
        var up = Matrix4x4.CreateRotationZ(MathF.PI / 2);
        // Pairs of height and radius: a foot, the shaft of 0.62 m up to 2.9 m, a cornice that
        // stands out to 0.78 m, and a roof that narrows to 0.1 m at 3.5 m.
        mesh.Lathe([new(0, 0.72f), new(0.3f, 0.70f), new(0.3f, 0.62f), new(2.9f, 0.62f), new(2.95f, 0.78f), new(3.1f, 0.76f),
            new(3.5f, 0.1f)], 18, Surface.Wall, up, 0, MathF.Tau, false, Tint.Of(0.15f, 0.3f, 0.26f));
        for (int i = 0; i < 6; i++)
        {
            var(s, c) = MathF.SinCos(i * MathF.Tau / 6);
            // Flat posters touch the circle at their middle, 1 cm outside the shaft. Six of 0.62 m
            // take 3.72 m of the 3.96 m round it, which leaves narrow gaps.
            mesh.Picture(new(s * 0.63f, 1.65f, c * 0.63f), new(c * 0.31f, 0, -s * 0.31f), new(0, 0.75f, 0), Surface.Poster, i, 4, 2);
        }
        return mesh;
    }

    /// <summary>A flag in the wind: a strip with a wave in it.</summary>
    public static MeshBuilder Flag(int cell)
    {
        var mesh = new MeshBuilder();
        mesh.Tube(new(0, 0, 0), new(0, 7.5f, 0), 0.05f, Surface.Steel, 7, 0.03f);
        mesh.RoundBox(new(0, 7.55f, 0), new(0.07f, 0.07f, 0.07f), 0.06f, Surface.Steel, null, 1);
        // The cloth is built twice, once for each side, with its own normals and winding.
        for (int s = 0; s < 2; s++)
            for (int i = 0; i < 6; i++)
            {
                // The wave grows from nothing at the pole, where the cloth is tied, by 0.4 for
                // each step and is full from the third on. Six steps of 0.33 m make a flag of 1.98
                // m.
                Vector3 P(int k) => new(k * 0.33f, 0, 0.18f * MathF.Sin(k * 1.15f) * MathF.Min(1, k * 0.4f));
                Vector3 a = P(i), b = P(i + 1), n = Vector3.Normalize(Vector3.Cross(b - a, Vector3.UnitY)) * (s == 0 ? 1 : -1);
                // Has to be read before the four corners are added, as the triangles count from
                // it.
                uint v = (uint)mesh.Vertices.Count;
                for (int e = 0; e < 4; e++)
                {
                    // Corners 0 and 1 are the lower edge, 2 and 3 the upper, with 0 and 3 at the
                    // near end. The shift of 4 mm along the normal keeps the two sides apart.
                    var p = (e is 0 or 3 ? a : b) + Vector3.UnitY * (e < 2 ? 6.1f : 7.4f) + n * 0.004f;
                    // The sheet has 4 by 2 cells, and the picture lies on its side: u goes up the
                    // cloth, v along it. Cell 6 is column 2, row 1, so u runs from 2.03 / 4 to
                    // 2.97 / 4. The margin of 3 % keeps neighbouring pictures out.
                    mesh.Add(p, n, new((cell % 4 + 0.03f + 0.94f * (e < 2 ? 0 : 1)) / 4,
                        (cell / 4 + 0.03f + 0.94f * (i + (e is 0 or 3 ? 0 : 1)) / 6f) / 2), Surface.Poster);
                }

                if (s == 0)
                {
                    mesh.Triangle(v, v + 1, v + 2);
                    mesh.Triangle(v, v + 2, v + 3);
                }
                else
                {
                    mesh.Triangle(v, v + 2, v + 1);
                    mesh.Triangle(v, v + 3, v + 2);
                }
            }
        return mesh;
    }

    /// <summary>Traffic sign on a post; its shape follows from its number (see <see cref = "Pictures.Signs"/>).</summary>
    public static MeshBuilder Sign(int n)
    {
        var mesh = new MeshBuilder();
        mesh.Tube(new(0, 0, 0), new(0, 2.75f, 0), 0.03f, Surface.Steel, 7);
        // The outline handed to Picture: 20 corners pass for a circle, 3 is a triangle, 8 an
        // octagon, 4 a square. So sign 2 is round, 5 a triangle and 12 a square.
        int shape = n switch
        {
            < 4 or 10 or 13 => 20,
            < 8 => 3,
            8 => 8,
            9 => -3,
            _ => 4
        };
        // A triangle fills less of its circle, so it gets a larger radius to look as big as the
        // others.
        float r = shape is 3 or -3 ? 0.44f : 0.34f;
        mesh.Picture(new(0, 2.35f, 0.045f), new(r, 0, 0), new(0, r, 0), Surface.Sign, n, 4, 4, shape);
        // Marks where the back begins. Taken between the two pictures, it lets the loop below turn
        // the back alone into bare steel while the front keeps its sign.
        uint start = (uint)mesh.Vertices.Count;
        // The negative width turns this copy to face backwards, with the same outline.
        mesh.Picture(new(0, 2.35f, 0.035f), new(-r, 0, 0), new(0, r, 0), Surface.Sign, n, 4, 4, shape);
        for (int i = (int)start; i < mesh.Vertices.Count; i++)
            mesh.Vertices[i] = mesh.Vertices[i] with { Surface = (int)Surface.Steel };
        return mesh;
    }

    /// <summary>A board on two posts: directions, place names.</summary>
    public static MeshBuilder Board(int n)
    {
        var mesh = new MeshBuilder();
        // Boards 4 and 5 are 2 by 1 m and hang low, with the lower edge at 1.25 m. Others are 3.4
        // by 1.7 m and leave 2.05 m below.
        float w = n is 4 or 5 ? 1.0f : 1.7f, h = w / 2, y = n is 4 or 5 ? 1.75f : 2.9f;
        foreach (int s in Sides)
            mesh.Tube(new(s * w * 0.7f, 0, 0), new(s * w * 0.7f, y + h * 0.8f, 0), 0.045f, Surface.Steel, 7);
        mesh.Picture(new(0, y, 0.07f), new(w, 0, 0), new(0, h, 0), Surface.Board, n, 2, 4);
        mesh.Box(-w, y - h, 0.035f, w, y + h, 0.065f, Surface.Steel, Tint.Grey(0.8f));
        return mesh;
    }

    /// <summary>Lights on a sagging wire, from one side of a street to the other (x).</summary>
    public static MeshBuilder Lights(float half)
    {
        var mesh = new MeshBuilder();
        // A parabola over k from 0 to 1: both ends hang at 5.6 m and the middle at 4.5 m. At k =
        // 0.25 the height is 5.6 - 1.1 * 0.75 = 4.775 m.
        Vector3 P(float k) => new(half * (2 * k - 1), 5.6f - 1.1f * (1 - (2 * k - 1) * (2 * k - 1)), 0);
        const int n = 18;
        for (int i = 0; i < n; i++)
        {
            mesh.Beam(P(i / (float)n), P((i + 1f) / n), 0.008f, Surface.Gap);
            // The lamp hangs under the middle of its piece of wire, lowered by half its own height
            // so that its tip touches the wire.
            mesh.Gem(P((i + 0.5f) / n) - Vector3.UnitY * 0.08f, new(0.06f, 0.08f, 0.06f), Surface.LampGlow, Tint.Of(1, 0.8f, 0.5f));
        }
        return mesh;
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
        foreach (int s in Sides)
        {
            mesh.Box(s * 1.2f - 0.03f, 2.3f, 6.0f, s * 1.2f + 0.04f, 3.0f, 7.0f, Surface.Window, dark);
            mesh.Box(s * 0.85f - 0.16f, 0.78f, 7.33f, s * 0.85f + 0.16f, 0.98f, 7.36f, Surface.Lens);
            if (fine) mesh.Box(s * 1.45f - 0.1f, 2.2f, 7.1f, s * 1.45f + 0.1f, 2.9f, 7.2f, Surface.Plastic);
            // Two axles under the tractor and three under the trailer. The radius equals the
            // height of the hub, so the wheels stand on the ground.
            foreach (float z in new[]
            {
                6.1f,
                3.1f,
                -3.1f,
                -4.4f,
                -5.7f
            }

            )
                mesh.Tube(new(s * 0.82f, 0.52f, z), new(s * 1.2f, 0.52f, z), 0.52f, Surface.Rubber, fine ? 16 : 8);
        }

        mesh.Box(-0.5f, 0.85f, -6.4f, 0.5f, 1.2f, 5.2f, Surface.Gap);
        mesh.Box(-1.2f, 1.2f, -6.4f, 1.2f, 1.32f, 4.3f, Surface.Gap);
        var box = Landmarks.Container();
        // The order matters: the container is stretched along its own x first, then turned so that
        // this length lies along z, then lifted to 1.33 m, just above the trailer's bed at 1.32 m.
        mesh.Append(box, Matrix4x4.CreateScale(1.72f, 1, 1) * Matrix4x4.CreateRotationY(MathF.PI / 2)
            * Matrix4x4.CreateTranslation(0, 1.33f, -1.1f));
        mesh.Box(-1.1f, 0.9f, -6.45f, 1.1f, 1.05f, -6.40f, Surface.TailGlow, Tint.Grey(0.12f));
        return mesh;
    }

    /// <summary>A fishing boat, 7 m, waterline at the origin.</summary>
    public static MeshBuilder Boat()
    {
        var mesh = new MeshBuilder();
        // Seven cross-sections from stern to bow, each with ten points: from the keel up one side,
        // over the deck and down the other. The numbers of the points are used again below.
        var rings = Enumerable.Range(0, 7).Select(i =>
        {
            // The width swells from 0.67 m at the stern to about 1.14 m amidships. The angle ends
            // at 3.14, just under pi; beyond it the sine would be negative and Pow would give NaN.
            // The side rises from 0.75 to 1.4 m at the bow.
            float k = i / 6f, w = 1.15f * MathF.Pow(MathF.Sin(0.42f + 2.72f * k), 0.6f) * (k > 0.95f ? 0.08f : 1), top = 0.75f + 0.65f * k
                * k;
            float z = -3.3f + 6.6f * k;
            return new Vector3[]
            {
                new(0, -0.4f, z * 0.92f),
                new(w * 0.75f, 0, z),
                new(w, top - 0.18f, z),
                new(w * 1.02f, top, z),
                new(w * 0.9f, top, z),
                new(0, top - 0.35f, z),
                new(-w * 0.9f, top, z),
                new(-w * 1.02f, top, z),
                new(-w, top - 0.18f, z),
                new(-w * 0.75f, 0, z)
            };
        }).ToArray();
        // Picks the surface for each strip between point i and the next: 2 and 7 are the white
        // bands below the rim, 4 and 5 the wooden deck. Null keeps the painted hull.
        mesh.Loft(rings, Surface.Painted, white, true, (r, i) => i is 2 or 7 ? (Surface.Wall, white) : i is 4 or 5 ? (Surface.Wall, wood)
            : null);
        // Comes before the cabin and other flat parts are added, so that their edges stay sharp.
        mesh.Soften(0, 0.7f);
        mesh.Quad(rings[0][7], rings[0][2], rings[0][1], rings[0][9], Surface.Painted);
        mesh.Box(-0.6f, 0.6f, -1.5f, 0.6f, 2.3f, 0.2f, Surface.Wall, white);
        mesh.Box(-0.72f, 2.3f, -1.65f, 0.72f, 2.38f, 0.35f, Surface.Painted);
        mesh.Box(-0.5f, 1.5f, 0.2f, 0.5f, 2.1f, 0.22f, Surface.Window, Tint.Grey(1, 0.3f));
        mesh.Tube(new(0, 2.3f, -0.6f), new(0, 4.6f, -0.7f), 0.04f, Surface.Bark, 6);
        mesh.Beam(0, 4.4f, -0.7f, 0, 1.5f, 3.1f, 0.008f, Surface.Gap);
        return mesh;
    }

    /// <summary>A red board with white arrows; bends are driven both ways, so it has two faces.</summary>
    public static MeshBuilder Chevron()
    {
        var mesh = new MeshBuilder();
        mesh.Tube(new(0, 0, 0), new(0, 1.9f, 0), 0.035f, Surface.Steel, 6);
        mesh.Box(-0.45f, 1, -0.02f, 0.45f, 1.8f, 0.02f, Surface.Wall, Tint.Of(0.75f, 0.05f, 0.04f));
        foreach (int side in Sides)
            foreach (float x in (ReadOnlySpan<float>)[-0.3f, 0.08f])
            {
                // Lies 6 mm before the board's face, on the front or the back depending on side.
                Vector3 At(float along, float up) => new(x + along, 1.4f + up, side * 0.026f);
                foreach (int half in Sides)
                {
                    // Half an arrow: a slanted band from the outer edge to the tip at 0.30. The
                    // halves mirror each other at the middle line, so both faces point towards +x.
                    Vector3 a = At(0, half * 0.34f), b = At(0.15f, half * 0.34f), c = At(0.30f, 0), d = At(0.15f, 0);
                    // Mirroring a half turns its winding over, and so does going to the other
                    // face; done together they cancel. The sign of the product therefore tells
                    // when to swap two corners.
                    if (half * side > 0) (b, d) = (d, b);
                    mesh.Quad(a, b, c, d, Surface.Wall);
                }
            }
        return mesh;
    }

    /// <summary>Stands beside country roads, white with a black band.</summary>
    public static MeshBuilder MarkerPost()
    {
        var mesh = new MeshBuilder();
        // Reaches from -0.10 to 1.00 m, so the foot stays in the ground on a slope.
        mesh.RoundBox(new(0, 0.45f, 0), new(0.05f, 0.55f, 0.04f), 0.03f, Surface.Wall, null, 1);
        // Stands out 2 mm all round, otherwise it would flicker with the post.
        mesh.Box(-0.052f, 0.80f, -0.042f, 0.052f, 0.90f, 0.042f, Surface.Gap);
        return mesh;
    }

    /// <summary>Six metres of wall between a promenade and the beach.</summary>
    public static MeshBuilder SeaWall()
    {
        var mesh = new MeshBuilder();
        // Goes 1 m below the origin, so that no gap opens where the ground falls. The length of
        // 5.9 m leaves a joint of 10 cm between pieces set at 6 m.
        mesh.Box(-2.95f, -1, -0.2f, 2.95f, 0.55f, 0.2f, Surface.Wall);
        mesh.Box(-2.95f, 0.55f, -0.26f, 2.95f, 0.66f, 0.26f, Surface.Kerb);
        return mesh;
    }

    /// <summary>A stone block of one metre below a house on a slope, to be stretched.</summary>
    public static MeshBuilder Plinth()
    {
        var mesh = new MeshBuilder();
        // The top is at y 0 and the front at z 0, so stretching lengthens the block downwards and
        // backwards while these two faces stay in place. In x it grows evenly from the middle.
        mesh.Box(-0.5f, -1, -1, 0.5f, 0, 0, Surface.Stone, Tint.Grey(0.8f));
        return mesh;
    }
}
