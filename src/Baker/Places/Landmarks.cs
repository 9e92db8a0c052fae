using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places;

/// <summary>The places that one steers by. All look along +z from the origin; painted steel takes the colour of the instance.</summary>
public static class Landmarks
{
    static readonly Matrix4x4 up = Matrix4x4.CreateRotationZ(MathF.PI / 2); // turns a lathe's axis upright
    static readonly uint white = Tint.Grey(1), concrete = Tint.Grey(0.95f), red = Tint.Of(0.80f, 0.07f, 0.05f);
    public static MeshBuilder Lighthouse(bool fine)
    {
        var mesh = new MeshBuilder();
        int n = fine ? 28 : 10;
        float R(float y) => 3.3f - 1.35f * MathF.Pow(y / 22, 0.7f);
        for (int i = 0; i < 5; i++)
            mesh.Lathe([new(i * 4.4f, R(i * 4.4f)), new(i * 4.4f + 4.4f, R(i * 4.4f + 4.4f))], n, Surface.Wall, up, 0, MathF.Tau, false,
                i % 2 == 0 ? white : red);
        mesh.Lathe([new(22, 1.95f), new(22.4f, 2.9f), new(22.7f, 2.9f), new(22.7f, 1.4f)], n, Surface.Wall, up, 0, MathF.Tau, false, white);
        mesh.Lathe([new(22.7f, 1.35f), new(25.2f, 1.35f)], n, Surface.Glass, up);
        mesh.Tube(new(0, 22.9f, 0), new(0, 24.9f, 0), 0.55f, Surface.LampGlow, 10);
        mesh.Lathe([new(25.2f, 1.6f), new(25.4f, 1.6f), new(26.6f, 0.55f), new(27.0f, 0)], n, Surface.Wall, up, 0, MathF.Tau, false, red);
        mesh.Tube(new(0, 27, 0), new(0, 28.6f, 0), 0.04f, Surface.Gap, 5);
        if (!fine) return mesh;
        for (int i = 0; i < 20; i++)
        {
            var(s, c) = MathF.SinCos(i * MathF.Tau / 20);
            var(s2, c2) = MathF.SinCos((i + 1) * MathF.Tau / 20);
            mesh.Beam(c * 2.8f, 22.7f, s * 2.8f, c * 2.8f, 23.8f, s * 2.8f, 0.025f, Surface.Gap);
            mesh.Beam(c * 2.8f, 23.8f, s * 2.8f, c2 * 2.8f, 23.8f, s2 * 2.8f, 0.03f, Surface.Gap);
            if (i % 3 == 0) mesh.Beam(c * 1.36f, 22.7f, s * 1.36f, c * 1.36f, 25.2f, s * 1.36f, 0.05f, Surface.Wall, red);
        }

        for (int i = 0; i < 4; i++)
            mesh.Box(-0.35f, 4 + i * 4.6f, R(4 + i * 4.6f) - 0.3f, 0.35f, 5.1f + i * 4.6f, R(4 + i * 4.6f) + 0.05f, Surface.Window,
                Tint.Grey(1, 0.3f));
        mesh.Box(-0.6f, 0, 2.6f, 0.6f, 2.3f, 3.45f, Surface.Wall, Tint.Of(0.1f, 0.2f, 0.3f));
        mesh.Lathe([new(-2, 5.2f), new(0.25f, 5.0f), new(0.25f, 0)], n, Surface.Stone, up);
        mesh.Append(Houses.House.Build(Houses.Family.Fishing, 3, 8, 1, true, true), Matrix4x4.CreateTranslation(9, 0, 3));
        return mesh;
    }

    /// <summary>A quay crane, 38 m high; its boom reaches over the water along +z. The rails run along x.</summary>
    public static MeshBuilder Crane(bool fine)
    {
        var mesh = new MeshBuilder();
        const float h = 30;
        float w = 8;
        foreach (int s in Sides)
        {
            foreach (float z in new[]
            {
                -9f,
                6f
            }

            )
            {
                mesh.Beam(s * w, 0.8f, z, s * w, h + 4, z, 0.75f, Surface.Painted, white);
                mesh.Box(s * w - 2.2f, 0, z - 0.5f, s * w + 2.2f, 1.2f, z + 0.5f, Surface.Gap);
            }

            mesh.Beam(s * w, 13, -9, s * w, 13, 6, 0.55f, Surface.Painted, white);
            mesh.Beam(s * w, 13, -9, s * w, h, 6, 0.32f, Surface.Painted, white);
            mesh.Beam(s * w, h, -9, s * w, h, 6, 0.55f, Surface.Painted, white);
            if (fine) mesh.Truss(new(s * 2.2f, h + 1, -24), new(s * 2.2f, h + 1, 46), 0.7f, 18, Surface.Painted, white, 0.16f);
            else mesh.Beam(s * 2.2f, h + 1, -24, s * 2.2f, h + 1, 46, 0.8f, Surface.Painted, white);
            mesh.Beam(s * w, h + 4, 6, s * 1.2f, h + 18, 2, 0.45f, Surface.Painted, white);
            mesh.Beam(s * w, h + 4, -9, s * 1.2f, h + 18, 2, 0.3f, Surface.Painted, white);
            foreach (float z in new[]
            {
                22f,
                42f
            }

            )
                mesh.Beam(s * 1.2f, h + 18, 2, s * 2.2f, h + 1.8f, z, 0.13f, Surface.Painted, white);
            mesh.Beam(s * 1.2f, h + 18, 2, s * 2.2f, h + 1.8f, -22, 0.13f, Surface.Painted, white);
        }

        foreach (float z in new[]
        {
            -9f,
            6f
        }

        )
        {
            mesh.Beam(-w, 13, z, w, 13, z, 0.6f, Surface.Painted, white);
            mesh.Beam(-w, h + 3, z, w, h + 3, z, 0.6f, Surface.Painted, white);
        }

        mesh.Box(-3.5f, h + 2, -22, 3.5f, h + 7, -11, Surface.Sheet, Tint.Grey(1.6f));
        mesh.Box(-1.4f, h - 4.4f, 24, 1.4f, h - 1.6f, 27.5f, Surface.Wall, white);
        mesh.Box(-1.3f, h - 3.8f, 27.4f, 1.3f, h - 2.2f, 27.6f, Surface.Window, Tint.Grey(1, 0.3f));
        foreach (int i in Sides) mesh.Beam(i * 1.5f, h, 20, i * 1.5f, 14, 20, 0.05f, Surface.Gap);
        mesh.Box(-3.1f, 13.4f, 18.8f, 3.1f, 14, 21.2f, Surface.Wall, Tint.Of(0.9f, 0.6f, 0.05f));
        mesh.Append(Container(), Matrix4x4.CreateTranslation(0, 10.8f, 20));
        return mesh;
    }

    /// <summary>6.1 m long, along x.</summary>
    public static MeshBuilder Container()
    {
        var mesh = new MeshBuilder();
        mesh.Box(-3.05f, 0.02f, -1.22f, 3.05f, 2.59f, 1.22f, Surface.Sheet, Tint.Grey(1));
        foreach (int s in Sides)
        {
            foreach (int k in Sides)
                mesh.Box(s * 3.0f - 0.08f, 0, k * 1.17f - 0.08f, s * 3.0f + 0.08f, 2.61f, k * 1.17f + 0.08f, Surface.Painted,
                    Tint.Grey(0.75f));
            mesh.Box(-3.05f, 2.47f, s * 1.22f - 0.02f, 3.05f, 2.61f, s * 1.22f + 0.02f, Surface.Painted, Tint.Grey(0.75f));
        }
        return mesh;
    }

    /// <summary>A container ship of 118 m, bow along +x, waterline at the origin.</summary>
    public static MeshBuilder Ship(bool fine)
    {
        var mesh = new MeshBuilder();
        const int n = 13;
        var rings = new Vector3[n][];
        for (int i = 0; i < n; i++)
        {
            float k = i / (n - 1f), x = -59 + 118 * k, w = 9.2f * MathF.Min(1, 0.72f + k * 3)
                * MathF.Pow(MathF.Max(0, 1 - MathF.Pow(MathF.Max(0, (k - 0.72f) / 0.28f), 2.2f)), 0.7f), top = 7.5f + 3.2f
                * MathF.Pow(MathF.Max(0, (k - 0.8f) / 0.2f), 1.5f), rake = k > 0.8f ? (k - 0.8f) * 20 : 0;
            rings[i] = [new(x, -3, -w * 0.7f), new(x + rake * 0.2f, 0.9f, -w * 0.94f), new(x + rake * 0.3f, 1.3f, -w * 0.95f),
                new(x + rake, top, -w), new(x + rake, top, w), new(x + rake * 0.3f, 1.3f, w * 0.95f), new(x + rake * 0.2f, 0.9f, w * 0.94f),
                new(x, -3, w * 0.7f)];
        }

        mesh.Loft(rings, Surface.Painted, white, true, (_, i) => i is 0 or 6 ? (Surface.Wall, Tint.Of(0.42f, 0.10f, 0.07f)) : i is 1 or 5
            ? (Surface.Wall, white) : i == 3 ? (Surface.Wall, Tint.Of(0.30f, 0.12f, 0.09f)) : null);
        var b = rings[0];
        mesh.Quad(b[0], b[7], b[4], b[3], Surface.Painted);
        for (int f = 0; f < 6; f++)
        {
            float d = f == 5 ? 1.8f : 0;
            mesh.Box(-52, 7.5f + f * 2.7f, -8 - d, -42 + (f == 5 ? 1 : 0), 10.1f + f * 2.7f, 8 + d, Surface.Wall, white);
            if (fine || f == 5)
                mesh.Box(-41.98f + (f == 5 ? 1 : 0), 8.5f + f * 2.7f, -7, -41.94f + (f == 5 ? 1 : 0), 9.5f + f * 2.7f, 7, Surface.Window,
                    Tint.Grey(1, f % 2 == 0 ? 1 : 0.3f));
        }

        mesh.Box(-56, 7.5f, -2.5f, -52, 27, 2.5f, Surface.Painted);
        mesh.Tube(new(-46, 23, 0), new(-46, 31, 0), 0.2f, Surface.Wall, 6);
        var dice = new Random(5);
        var box = fine ? Container() : null;
        for (int x = 0; x < 12; x++)
            for (int z = 0; z < 6; z++)
                for (int y = 0, hi = 3 + dice.Next(3); y < hi; y++)
                {
                    var c = Colours.Boxes[dice.Next(Colours.Boxes.Length)];
                    if (y < hi - 1 && z is> 0 and < 5 && x is> 0 and < 11) continue;
                    Vector3 at = new(-36 + x * 6.7f, 8 + y * 2.62f, (z - 2.5f) * 2.62f);
                    mesh.Box(at + new Vector3(-3.05f, 0, -1.22f), at + new Vector3(3.05f, 2.59f, 1.22f), Surface.Sheet, Tint.Of(c));
                }

        if (fine)
            foreach (int s in Sides)
            {
                for (int i = 0; i < 30; i++)
                    mesh.Beam(-58 + i * 3.4f, 7.5f, s * 9.1f, -58 + i * 3.4f, 8.6f, s * 9.1f, 0.05f, Surface.Wall, white);
            }
        return mesh;
    }

    /// <summary>A big wheel, 46 m high, turning in the xy plane.</summary>
    public static MeshBuilder Wheel(bool fine)
    {
        var mesh = new MeshBuilder();
        const float r = 21, hub = 25;
        int n = fine ? 48 : 24;
        Vector3 P(float k, float z, float rad = r) => new(MathF.Cos(k * MathF.Tau / n) * rad, hub + MathF.Sin(k * MathF.Tau / n) * rad, z);
        foreach (int s in Sides)
        {
            float z = s * 1.5f;
            for (int i = 0; i < n; i++)
            {
                mesh.Beam(P(i, z), P(i + 1, z), 0.13f, Surface.Wall, white);
                if (fine) mesh.Beam(P(i, z, r - 1.9f), P(i + 1, z, r - 1.9f), 0.07f, Surface.Wall, white);
                if (i % 2 == 0) mesh.Beam(P(i, z), new(0, hub, z * 0.8f), 0.05f, Surface.Wall, white);
                if (fine) mesh.Beam(P(i, z), P(i + (i % 2 == 0 ? 1 : -1) * 0.9f, z, r - 1.9f), 0.04f, Surface.Wall, white);
                if (fine)
                    mesh.Gem(P(i + 0.5f, z * 1.12f), new(0.13f), Surface.LampGlow, i % 3 == 0 ? Tint.Of(1, 0.35f, 0.5f)
                        : Tint.Of(1, 0.8f, 0.5f));
            }

            foreach (int x in new[]
            {
                -1,
                1
            }

            )
                mesh.Beam(x * 9, 0, s * 5.5f, 0, hub, s * 2.2f, 0.38f, Surface.Wall, white);
            mesh.Beam(-5.2f, 10.5f, s * 4.1f, 5.2f, 10.5f, s * 4.1f, 0.2f, Surface.Wall, white);
        }

        mesh.Tube(new(0, hub, -2.8f), new(0, hub, 2.8f), 0.9f, Surface.Wall, 14);
        uint[] colours = [red, Tint.Of(0.95f, 0.72f, 0.12f), Tint.Of(0.10f, 0.42f, 0.62f), Tint.Of(0.95f, 0.92f, 0.85f)];
        for (int i = 0; i < 24; i++)
        {
            var p = P(i * n / 24f, 0) - new Vector3(0, 1.5f, 0);
            mesh.Beam(P(i * n / 24f, -1.5f), P(i * n / 24f, 1.5f), 0.06f, Surface.Wall, white);
            mesh.RoundBox(p + new Vector3(0, -0.55f, 0), new(0.95f, 0.42f, 0.95f), 0.25f, Surface.Wall, null, 1, colours[i % 4]);
            mesh.RoundBox(p + new Vector3(0, 0.85f, 0), new(1, 0.13f, 1), 0.1f, Surface.Wall, null, 1, colours[i % 4]);
            if (fine)
                foreach (int a in Sides)
                    foreach (int b in Sides)
                        mesh.Beam(p + new Vector3(a * 0.8f, -0.2f, b * 0.8f), p + new Vector3(a * 0.8f, 0.8f, b * 0.8f), 0.04f,
                            Surface.Wall, white);
        }

        mesh.Box(-8, 0, -4, 8, 0.9f, 4, Surface.Wall, Tint.Of(0.16f, 0.28f, 0.34f));
        mesh.Box(-2, 0.9f, 4, 2, 3.4f, 7, Surface.Wall, red);
        mesh.Picture(new(0, 3.9f, 7.02f), new(2, 0, 0), new(0, 0.4f, 0), Surface.Name, 1, 1, 8);
        return mesh;
    }

    /// <summary>Twelve metres of grandstand with its roof and its people.</summary>
    public static MeshBuilder Stand(bool fine)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(9);
        const int rows = 11;
        for (int i = 0; i < rows; i++)
            mesh.Box(-6, 0, -i * 0.85f - 0.85f, 6, 1.6f + i * 0.48f, -i * 0.85f, Surface.Concrete, Tint.Of(0, 0, 0.5f));
        for (int i = 0; i < rows; i++)
        {
            float y = 1.6f + i * 0.48f, z = -i * 0.85f - 0.55f;
            uint seat = i % 4 == 3 ? white : Tint.Of(0.08f, 0.22f, 0.50f);
            mesh.Box(-5.9f, y, z - 0.18f, 5.9f, y + 0.38f, z - 0.12f, Surface.Wall, seat);
            if (fine || i % 2 == 0)
                foreach (int k in Sides)
                    if (dice.Next(9) > 0) People(mesh, new(k * 3 + 0.2f * dice.NextSingle(), y - 0.05f, z), dice.Next(4));
        }

        foreach (float x in new[]
        {
            -6f,
            6f
        }

        )
        {
            mesh.Beam(x, 0, -10, x, 10.4f, -10, 0.16f, Surface.Wall, white);
            mesh.Beam(x, 10.4f, -10.2f, x, 11.6f, 1.5f, 0.13f, Surface.Wall, white);
            mesh.Beam(x, 7, -10, x, 11, -4, 0.09f, Surface.Wall, white);
        }

        mesh.Box(-6, 10.5f, -10.5f, 6, 10.6f, -10.3f, Surface.Wall, white);
        mesh.Quad(new(-6, 11.75f, 1.8f), new(6, 11.75f, 1.8f), new(6, 10.5f, -10.6f), new(-6, 10.5f, -10.6f), Surface.Sheet,
            Tint.Grey(1.6f));
        mesh.Quad(new(6, 11.7f, 1.8f), new(-6, 11.7f, 1.8f), new(-6, 10.45f, -10.6f), new(6, 10.45f, -10.6f), Surface.Wall,
            Tint.Grey(0.9f, 0.6f));
        mesh.Box(-6, 0.3f, 0.02f, 6, 1.3f, 0.10f, Surface.Wall, white);
        for (int i = 0; i < 3; i++)
            mesh.Picture(new(-4 + i * 4, 0.82f, 0.11f), new(1.95f, 0, 0), new(0, 0.38f, 0), Surface.Name, (i * 3 + 1) % 8, 1, 8);
        return mesh;
    }

    /// <summary>A row of people, six metres wide: one card.</summary>
    static void People(MeshBuilder mesh, Vector3 at, int row, float half = 3)
    {
        uint k = mesh.Add(at + new Vector3(-half, 0, 0), Vector3.UnitY, new(0, row / 4f + 0.246f), Surface.Crowd, Tint.Grey(1, 0.8f));
        mesh.Add(at + new Vector3(half, 0, 0), Vector3.UnitY, new(half / 3, row / 4f + 0.246f), Surface.Crowd, Tint.Grey(1, 0.8f));
        mesh.Add(at + new Vector3(half, 1.32f, 0), Vector3.UnitY, new(half / 3, row / 4f + 0.004f), Surface.Crowd);
        mesh.Add(at + new Vector3(-half, 1.32f, 0), Vector3.UnitY, new(0, row / 4f + 0.004f), Surface.Crowd);
        mesh.Triangle(k, k + 1, k + 2);
        mesh.Triangle(k, k + 2, k + 3);
    }

    /// <summary>Twelve metres of pit building: two garages, a glazed floor above, a terrace on top.</summary>
    public static MeshBuilder Pits(bool fine)
    {
        var mesh = new MeshBuilder();
        uint dark = Tint.Of(0.12f, 0.13f, 0.15f);
        mesh.Box(-6, 3.6f, -10, 6, 4.3f, 0.8f, Surface.Wall, white);
        mesh.Box(-6, 7.3f, -10, 6, 7.7f, 2.2f, Surface.Wall, white);
        mesh.Box(-6, 0, -10, 6, 7.5f, -9.7f, Surface.Wall, Tint.Of(0.22f, 0.24f, 0.28f, 0.5f));
        mesh.Quad(new(-6, 3.58f, -9.7f), new(6, 3.58f, -9.7f), new(6, 3.58f, 0.7f), new(-6, 3.58f, 0.7f), Surface.Wall,
            Tint.Grey(0.3f, 0.3f));
        for (int i = 0; i < 3; i++)
        {
            float x = -6 + i * 5.85f;
            mesh.Box(x, 0, -9.8f, x + 0.3f, 3.6f, -0.05f, Surface.Wall, Tint.Grey(0.4f, 0.45f));
            mesh.Box(x - 0.02f, 0, -0.05f, x + 0.32f, 3.6f, 0.1f, Surface.Wall, white);
        }

        mesh.Quad(new(-6, 0.02f, 0), new(6, 0.02f, 0), new(6, 0.02f, -9.7f), new(-6, 0.02f, -9.7f), Surface.Concrete,
            Tint.Of(0, 0.2f, 0.5f));
        mesh.Box(-6, 4.3f, -0.4f, 6, 7.3f, -0.35f, Surface.Window, Tint.Grey(1, 0.7f));
        for (int i = 0; i <= 8; i++)
            mesh.Box(-6 + i * 1.5f - 0.04f, 4.3f, -0.36f, -6 + i * 1.5f + 0.04f, 7.3f, -0.28f, Surface.Wall, dark);
        mesh.Box(-6, 8.65f, 2.1f, 6, 8.7f, 2.15f, Surface.Steel);
        for (int i = 0; i < 2; i++)
        {
            mesh.Picture(new(-3 + i * 5.9f, 3.95f, 0.82f), new(2.4f, 0, 0), new(0, 0.30f, 0), Surface.Name, i * 4 + 2, 1, 8);
            mesh.Box(-5.5f + i * 5.85f, 3.45f, -5, -0.3f + i * 5.85f, 3.55f, -4.8f, Surface.LampGlow);
        }

        if (!fine) return mesh;
        var dice = new Random(2);
        for (int i = 0; i < 9; i++)
        {
            mesh.Beam(-6 + i * 1.5f, 7.7f, 2.1f, -6 + i * 1.5f, 8.7f, 2.1f, 0.02f, Surface.Steel);
            if (i % 4 == 0) People(mesh, new(-3 + i * 0.75f, 7.6f, 1.5f), dice.Next(4));
        }

        for (int i = 0; i < 2; i++)
        {
            mesh.Box(-5.3f + i * 5.85f, 0, -9.4f, -1f + i * 5.85f, 1, -8.8f, Surface.Wall, i == 0 ? red : Tint.Of(0.1f, 0.3f, 0.6f));
            for (int k = 0; k < 4; k++)
                mesh.Tube(new(-5.2f + i * 5.85f, 0.33f + k * 0.24f, -3), new(-5.2f + i * 5.85f, 0.55f + k * 0.24f, -3), 0.33f,
                    Surface.Rubber, 12);
        }
        return mesh;
    }

    /// <summary>Start lights over the track; the road runs along z.</summary>
    public static MeshBuilder Gantry()
    {
        var mesh = new MeshBuilder();
        foreach (int s in Sides)
            mesh.Truss(new(s * 7, 0, 0), new(s * 7, 6.6f, 0), 0.35f, 6, Surface.Wall, white, 0.06f);
        mesh.Truss(new(-7.4f, 6.9f, 0), new(7.4f, 6.9f, 0), 0.42f, 12, Surface.Wall, white, 0.06f);
        mesh.Box(-4.2f, 6.1f, -0.62f, 4.2f, 7.7f, -0.5f, Surface.Wall, Tint.Of(0.05f, 0.06f, 0.07f));
        mesh.Picture(new(0, 7.0f, -0.64f), new(-1.5f, 0, 0), new(0, 0.7f, 0), Surface.Board, 7, 2, 4);
        for (int i = 0; i < 5; i++)
            foreach (int k in Sides)
                mesh.Tube(new(k * (2 + i * 0.42f), 7.1f, -0.60f), new(k * (2 + i * 0.42f), 7.1f, -0.66f), 0.15f, Surface.TailGlow, 12);
        for (int i = 0; i < 2; i++)
            mesh.Picture(new(-5.9f + i * 11.8f, 6.9f, -0.5f), new(-1.1f, 0, 0), new(0, 0.5f, 0), Surface.Board, 6, 2, 4);
        return mesh;
    }

    public static MeshBuilder Tower()
    {
        var mesh = new MeshBuilder();
        mesh.Lathe([new(0, 2.6f), new(15, 2.0f), new(16.5f, 3.4f), new(17, 3.4f), new(17, 0)], 8, Surface.Wall, up, 0, MathF.Tau, false,
            white);
        mesh.Lathe([new(17, 3.1f), new(19.6f, 4.0f)], 8, Surface.Window, up, 0, MathF.Tau, false, Tint.Grey(1, 0.8f));
        mesh.Lathe([new(19.6f, 4.6f), new(20.2f, 4.6f), new(20.5f, 3.2f), new(20.5f, 0)], 8, Surface.Wall, up, 0, MathF.Tau, false, red);
        for (int i = 0; i < 8; i++)
        {
            var(s, c) = MathF.SinCos(i * MathF.Tau / 8);
            mesh.Beam(c * 3.1f, 17, s * 3.1f, c * 4.0f, 19.6f, s * 4.0f, 0.07f, Surface.Wall, white);
        }

        mesh.Tube(new(0, 20.5f, 0), new(0, 26, 0), 0.06f, Surface.Steel, 5);
        mesh.Box(-6, 0, -9, 6, 4, -2, Surface.Wall, white);
        mesh.Box(-5.5f, 1.4f, -2, 5.5f, 3, -1.96f, Surface.Window, Tint.Grey(1, 0.8f));
        return mesh;
    }

    /// <summary>An arched hall of 26 by 30 m, its doors open, with a small aeroplane in front.</summary>
    public static MeshBuilder Hangar(bool fine)
    {
        var mesh = new MeshBuilder();
        const int n = 14;
        Vector2 P(int i)
        {
            float a = MathF.PI * i / n;
            return new(-13 * MathF.Cos(a), 1.5f + 8.5f * MathF.Sin(a));
        }

        for (int i = 0; i < n; i++)
        {
            Vector2 a = P(i), b = P(i + 1);
            mesh.Quad(new(a, 0), new(a, -30), new(b, -30), new(b, 0), Surface.Sheet, Tint.Grey(1));
            mesh.Quad(new(a, -30), new(a, 0), new(b, 0), new(b, -30), Surface.Sheet, Tint.Grey(0.5f, 0.4f));
            uint k = (uint)mesh.Vertices.Count;
            mesh.Add(new(0, 1.5f, -30), -Vector3.UnitZ, default, Surface.Sheet);
            mesh.Add(new(a, -30), -Vector3.UnitZ, a, Surface.Sheet);
            mesh.Add(new(b, -30), -Vector3.UnitZ, b, Surface.Sheet);
            mesh.Triangle(k, k + 2, k + 1);
            mesh.Triangle(k, k + 1, k + 2);
            if (i > 0 && i < n - 1) mesh.Beam(new(a, 0.1f), new(b, 0.1f), 0.18f, Surface.Wall, red);
        }

        foreach (int s in Sides)
        {
            mesh.Box(s * 13 - 0.1f, 0, -30, s * 13 + 0.1f, 1.6f, 0, Surface.Sheet);
            mesh.Box(s * 9.6f - 3, 0, 0.2f, s * 9.6f + 3, 6.4f, 0.4f, Surface.Sheet, Tint.Grey(1.4f));
        }

        if (fine) mesh.Append(Plane(), Matrix4x4.CreateRotationY(-0.5f) * Matrix4x4.CreateTranslation(1, 0, 9));
        return mesh;
    }

    static MeshBuilder Plane()
    {
        var mesh = new MeshBuilder();
        var along = Matrix4x4.CreateRotationY(-MathF.PI / 2) * Matrix4x4.CreateTranslation(0, 1.5f, 0);
        mesh.Lathe([new(-3.8f, 0.05f), new(-3.5f, 0.14f), new(-1, 0.55f), new(1.2f, 0.58f), new(2.2f, 0.45f), new(2.5f, 0.2f),
            new(2.6f, 0)], 14, Surface.Wall, along, 0, MathF.Tau, false, white);
        mesh.RoundBox(new(0, 2.0f, 0.4f), new(0.45f, 0.32f, 0.95f), 0.3f, Surface.Window, null, 2, Tint.Grey(1, 0.3f));
        mesh.RoundBox(new(0, 2.28f, 0.5f), new(5, 0.07f, 0.7f), 0.06f, Surface.Wall, null, 1, red);
        mesh.RoundBox(new(0, 1.65f, -3.4f), new(1.6f, 0.04f, 0.42f), 0.03f, Surface.Wall, null, 1, red);
        mesh.RoundBox(new(0, 2.2f, -3.5f), new(0.04f, 0.65f, 0.42f), 0.03f, Surface.Wall, null, 1, red);
        mesh.RoundBox(new(0, 1.5f, 2.65f), new(0.07f, 0.95f, 0.03f), 0.03f, Surface.Gap, null, 1);
        foreach (var (x, z) in new[]
        {
            (-1f, 0.6f),
            (1f, 0.6f),
            (0f, 2f)
        }

        )
        {
            mesh.Beam(x * 0.4f, 1.3f, z, x, 0.25f, z, 0.04f, Surface.Steel);
            mesh.Tube(new(x - 0.07f, 0.25f, z), new(x + 0.07f, 0.25f, z), 0.25f, Surface.Rubber, 10);
        }
        return mesh;
    }

    public static MeshBuilder Turbine(int n)
    {
        var mesh = new MeshBuilder();
        mesh.Lathe([new(-1, 2.1f), new(68, 1.15f)], n, Surface.Wall, up, 0, MathF.Tau, false, white);
        mesh.RoundBox(new(0, 69.2f, -1.5f), new(1.5f, 1.5f, 4), 1, Surface.Wall, null, 1, white);
        mesh.RoundBox(new(0, 69.2f, 3.2f), new(1.2f, 1.2f, 1.3f), 1.1f, Surface.Wall, null, 1, white);
        return mesh;
    }

    /// <summary>Where a turbine's rotor turns.</summary>
    public static readonly Vector3 Hub = new(0, 69.2f, 3.4f);
    public static MeshBuilder Rotor()
    {
        var mesh = new MeshBuilder();
        for (int i = 0; i < 3; i++)
        {
            var t = Matrix4x4.CreateRotationZ(i * MathF.Tau / 3 + 0.35f);
            (float Y, float W, float T)[] st = [(1, 0.7f, 0.5f), (7, 1.9f, 0.45f), (20, 1.2f, 0.25f), (34, 0.3f, 0.06f)];
            mesh.Loft([.. st.Select((s, k) => new Vector3[] { new(-s.W * 0.4f, s.Y, -s.T + 0.1f * k), new(s.W, s.Y, 0),
                new(-s.W * 0.4f, s.Y, s.T - 0.05f * k), new(-s.W * 0.75f, s.Y, 0) }.Select(p => Vector3.Transform(p, t)).ToArray())],
                Surface.Wall, white);
        }
        return mesh;
    }

    public static MeshBuilder Church(bool fine)
    {
        var mesh = new MeshBuilder();
        uint lime = Tint.Of(0.98f, 0.93f, 0.84f), slate = Tint.Of(0.42f, 0.32f, 0.34f);
        mesh.Box(-4.5f, 0, -24, 4.5f, 7, -4, Surface.Wall, lime);
        mesh.Prism([new(-5, 6.8f), new(5, 6.8f), new(0, 12)], -24.4f, -4, Surface.Roof, Tint.Grey(0.9f));
        mesh.Box(-2.8f, 0, -5, 2.8f, 17, 0.6f, Surface.Wall, lime);
        mesh.Box(-3, 11.6f, -5.2f, 3, 11.9f, 0.8f, Surface.Wall, Tint.Grey(0.8f));
        mesh.Box(-3.05f, 17, -5.25f, 3.05f, 17.4f, 0.85f, Surface.Wall, Tint.Grey(0.8f));
        Vector3[] e = [new(-3, 17.4f, 0.8f), new(3, 17.4f, 0.8f), new(3, 17.4f, -5.2f), new(-3, 17.4f, -5.2f)];
        Vector3 top = new(0, 29, -2.2f);
        for (int i = 0; i < 4; i++) mesh.Quad(e[i], e[(i + 1) % 4], top, top, Surface.Roof, slate);
        mesh.Beam(top, top + Vector3.UnitY * 1.8f, 0.05f, Surface.Gap);
        mesh.Beam(top + new Vector3(-0.45f, 1.2f, 0), top + new Vector3(0.45f, 1.2f, 0), 0.05f, Surface.Gap);
        void Arch(Matrix4x4 t, float x, float y, float w, float h, Surface surface, uint tint)
        {
            var o = new List<Vector2> { new(x - w, y), new(x + w, y) };
            for (int i = 0; i <= (fine ? 8 : 3); i++)
            {
                var(s, c) = MathF.SinCos(MathF.PI * i / (fine ? 8 : 3));
                o.Add(new(x + c * w, y + h + s * w));
            }

            mesh.Prism([.. o], -0.1f, 0.06f, surface, tint, t);
        }

        var front = Matrix4x4.CreateTranslation(0, 0, 0.6f);
        Arch(front, 0, 0, 1.0f, 2.2f, Surface.Wall, Tint.Of(0.25f, 0.13f, 0.08f));
        foreach (float a in new[]
        {
            0,
            MathF.PI / 2,
            -MathF.PI / 2
        }

        )
        {
            var t = Matrix4x4.CreateTranslation(0, 0, 2.8f) * Matrix4x4.CreateRotationY(a) * Matrix4x4.CreateTranslation(0, 0, -2.2f);
            foreach (int s in Sides) Arch(t, s * 0.9f, 13, 0.5f, 1.8f, Surface.Gap, white);
            mesh.Lathe([new(0, 1.05f), new(0.1f, 1.05f), new(0.1f, 0)], 20, Surface.Line, Matrix4x4.CreateRotationY(-MathF.PI / 2)
                * Matrix4x4.CreateTranslation(0, 9.8f, 0) * t);
            mesh.Box(-0.05f, 9.8f, 0.1f, 0.05f, 10.6f, 0.14f, Surface.Gap, white, t);
            mesh.Box(-0.05f, 9.75f, 0.1f, 0.6f, 9.85f, 0.14f, Surface.Gap, white, t);
        }

        foreach (int s in new[]
        {
            -1,
            1
        }

        )
            for (int i = 0; i < 4; i++)
            {
                Arch(Matrix4x4.CreateRotationY(s * MathF.PI / 2) * Matrix4x4.CreateTranslation(s * 4.5f, 0, -7 - i * 4.6f), 0, 2.2f, 0.55f,
                    2.2f, Surface.Window, Tint.Grey(1, 0.9f));
                mesh.Box(s * 4.7f - 0.35f, 0, -9.6f - i * 4.6f, s * 4.7f + 0.35f, 5.6f, -9 - i * 4.6f, Surface.Wall, Tint.Grey(0.85f));
            }
        return mesh;
    }

    /// <summary>Broken walls between three round towers, on a hill.</summary>
    public static MeshBuilder Castle(bool fine)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(12);
        Vector3[] c = [new(-16, 0, 10), new(18, 0, 6), new(6, 0, -20), new(-14, 0, -14)];
        uint stone = Tint.Of(1.0f, 0.95f, 0.86f);
        int cut = fine ? 1 : 3;
        for (int i = 0; i < 4; i++)
        {
            Vector3 a = c[i], b = c[(i + 1) % 4], d = Vector3.Normalize(b - a);
            int n = (int)(Vector3.Distance(a, b) / 1.4f / cut);
            float h = 7;
            for (int k = 0; k < n; k++)
            {
                h = Math.Clamp(h + (dice.NextSingle() - 0.52f) * 2.6f * cut, 1.5f, 8.5f);
                if (i == 0 && k == n / 2) continue;
                var p = Vector3.Lerp(a, b, (k + 0.5f) / n);
                var t = Matrix4x4.CreateRotationY(MathF.Atan2(-d.Z, d.X)) * Matrix4x4.CreateTranslation(p);
                mesh.Box(-0.72f * cut, -4, -0.7f, 0.72f * cut, h, 0.7f, Surface.Stone, stone, t);
                if (fine && k % 2 == 0 && h > 5) mesh.Box(-0.45f, h, -0.7f, 0.45f, h + 0.9f, -0.2f, Surface.Stone, stone, t);
            }

            int seg = fine ? 22 : 9;
            float r = i == 1 ? 4.6f : 3.2f, high = i == 1 ? 19 : 10 + i;
            for (int k = 0; k < seg; k++)
            {
                float a0 = k * MathF.Tau / seg, a1 = (k + 1) * MathF.Tau / seg, top = high - (i == 1 ? 3.5f : 6)
                    * MathF.Max(0, MathF.Sin(a0 + i)) - dice.NextSingle() * 1.1f;
                Vector3 P(float g, float rr, float y) => a + new Vector3(MathF.Cos(g) * rr, y, MathF.Sin(g) * rr);
                mesh.Quad(P(a1, r, -4), P(a0, r, -4), P(a0, r * 0.94f, top), P(a1, r * 0.94f, top), Surface.Stone, stone);
                mesh.Quad(P(a0, r * 0.72f, 0), P(a1, r * 0.72f, 0), P(a1, r * 0.72f, top), P(a0, r * 0.72f, top), Surface.Stone,
                    Tint.Grey(0.7f, 0.6f));
                mesh.Quad(P(a0, r * 0.94f, top), P(a0, r * 0.72f, top), P(a1, r * 0.72f, top), P(a1, r * 0.94f, top), Surface.Stone, stone);
                mesh.Quad(P(a0, r * 0.94f, top), P(a0, r * 0.72f, top), P(a0, r * 0.72f, top - 2), P(a0, r * 0.94f, top - 2), Surface.Stone,
                    stone);
                mesh.Quad(P(a0, r * 0.72f, top), P(a0, r * 0.94f, top), P(a0, r * 0.94f, top - 2), P(a0, r * 0.72f, top - 2), Surface.Stone,
                    stone);
            }
        }
        return mesh;
    }

    /// <summary>Three metres of dry-stone wall: every stone is its own block.</summary>
    public static MeshBuilder DryWall(int detail)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(4);
        if (detail == 2)
        {
            mesh.Box(-1.55f, -0.3f, -0.26f, 1.55f, 0.95f, 0.26f, Surface.Stone, Tint.Grey(0.95f));
            return mesh;
        }

        mesh.Box(-1.5f, -0.3f, -0.2f, 1.5f, 0.85f, 0.2f, Surface.Stone, Tint.Grey(0.35f, 0.4f));
        for (int r = 0; r < 5; r++)
            for (float x = -1.55f + 0.12f * (r % 2); x < 1.5f;)
            {
                float w = 0.22f + 0.26f * dice.NextSingle();
                Vector3 c = new(x + w / 2, 0.05f + r * 0.2f, 0),
                    half = new(w / 2 - 0.008f, r == 4 ? 0.085f : 0.10f, 0.25f + 0.04f * dice.NextSingle() - r * 0.012f);
                uint tint = Tint.Of(new Vector3(0.96f, 0.93f, 0.88f) * (0.72f + 0.36f * dice.NextSingle()));
                x += w;
                if (detail == 0) mesh.RoundBox(c, half, 0.035f, Surface.Stone, null, 1, tint);
                else mesh.Box(c - half, c + half, Surface.Stone, tint);
            }
        return mesh;
    }

    public static MeshBuilder Rock(int seed, int n)
    {
        var mesh = new MeshBuilder();
        mesh.RoundBox(Vector3.Zero, new(1, 0.8f, 1), 0.7f, Surface.Stone, null, n, Tint.Of(0.74f, 0.70f, 0.66f));
        for (int i = 0; i < mesh.Vertices.Count; i++)
        {
            var v = mesh.Vertices[i];
            float k = 0.78f + 0.5f * Ripple.At(v.Position.X * 1.3f + seed * 9, v.Position.Y * 1.3f + v.Position.Z * 1.7f, 61);
            mesh.Vertices[i] = v with { Position = v.Position * k, Uv = new(v.Position.X + v.Position.Z, v.Position.Y) };
        }

        var flat = new MeshBuilder();
        for (int i = 0; i < mesh.Indices.Count; i += 3)
        {
            Vector3 a = mesh.Vertices[(int)mesh.Indices[i]].Position, b = mesh.Vertices[(int)mesh.Indices[i + 1]].Position,
                c = mesh.Vertices[(int)mesh.Indices[i + 2]].Position;
            if (Vector3.Cross(b - a, c - a).LengthSquared() < 1e-9f) continue;
            var nn = Vector3.Normalize(Vector3.Cross(b - a, c - a));
            if (Vector3.Dot(nn, a) < 0) nn = -nn;
            for (int e = 0; e < 3; e++)
            {
                var v = mesh.Vertices[(int)mesh.Indices[i + e]];
                flat.Indices.Add(flat.Add(v.Position, Vector3.Normalize(nn + v.Normal * 0.35f), v.Uv, Surface.Stone, v.Tint));
            }
        }
        return flat;
    }

    public static MeshBuilder Bale()
    {
        var mesh = new MeshBuilder();
        mesh.Tube(new(-0.6f, 0.62f, 0), new(0.6f, 0.62f, 0), 0.64f, Surface.Cloth, 16);
        for (int i = 0; i < mesh.Vertices.Count; i++)
            mesh.Vertices[i] = mesh.Vertices[i] with { Tint = Tint.Of(0.82f, 0.62f, 0.28f, 0.9f) };
        return mesh;
    }

    /// <summary>A tyre wall, 3 m long, painted red and white.</summary>
    public static MeshBuilder Tyres()
    {
        var mesh = new MeshBuilder();
        for (int i = 0; i < 5; i++)
            for (int k = 0; k < 4; k++)
                mesh.Lathe([new(0, 0.2f), new(0.02f, 0.29f), new(0.12f, 0.31f), new(0.22f, 0.29f), new(0.24f, 0.2f)], 9, Surface.Wall, up
                    * Matrix4x4.CreateTranslation(-1.2f + i * 0.6f, k * 0.25f, 0), 0, MathF.Tau, false, i % 2 == 0 ? red : white);
        return mesh;
    }

    /// <summary>Stands in the middle of the roundabout.</summary>
    public static MeshBuilder Obelisk()
    {
        var mesh = new MeshBuilder();
        uint stone = Tint.Of(1, 0.95f, 0.86f);
        mesh.Box(-3, -1, -3, 3, 0.5f, 3, Surface.Kerb, Tint.Grey(0.95f));
        mesh.Box(-1.8f, 0.5f, -1.8f, 1.8f, 2.4f, 1.8f, Surface.Stone, stone);
        Vector3[] Ring(float r, float y) => [new(-r, y, r), new(r, y, r), new(r, y, -r), new(-r, y, -r)];
        mesh.Loft([Ring(1.1f, 2.4f), Ring(0.75f, 14), Ring(0.01f, 15.6f)], Surface.Kerb, stone);
        return mesh;
    }
}
