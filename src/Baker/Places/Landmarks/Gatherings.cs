using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>Meeting places: a fish market, a fountain with a crown, an organ played by the waves, and the ramp where a rally begins.</summary>
static class Gatherings
{
    static readonly uint gold = Tint.Of(0.95f, 0.58f, 0.10f), ice = Tint.Of(0.80f, 0.90f, 0.96f);
    static readonly uint stone = Tint.Of(0.86f, 0.80f, 0.70f);
    static readonly uint ruby = Tint.Of(0.70f, 0.03f, 0.06f), sapphire = Tint.Of(0.03f, 0.20f, 0.60f);

    // ---- the fish market

    static readonly uint[] catches = [Tint.Of(0.46f, 0.54f, 0.62f), Tint.Of(0.90f, 0.34f, 0.22f), Tint.Of(0.70f, 0.72f, 0.70f), Tint.Of(0.24f, 0.32f, 0.40f)];

    /// <summary>Four metres of fish on ice.</summary>
    public static MeshBuilder Stall(bool fine)
    {
        var mesh = Awning();
        mesh.Box(-1.8f, 0, 0.3f, 1.8f, 0.85f, 1.2f, Surface.Wall, Tint.Of(0.16f, 0.30f, 0.40f));
        mesh.Quad(new(-1.85f, 0.82f, 1.3f), new(1.85f, 0.82f, 1.3f), new(1.85f, 1.02f, 0.3f), new(-1.85f, 1.02f, 0.3f), Surface.Wall, ice);
        mesh.Box(-1.85f, 0.78f, 1.26f, 1.85f, 0.90f, 1.32f, Surface.Steel);
        if (!fine) return mesh;
        for (int i = 0; i < 24; i++) // eight kinds, three of each
        {
            Vector3 at = new(-1.6f + i / 3 * 0.45f + 0.03f * (i % 3), 0.93f + 0.055f * (i % 3), 1.1f - 0.26f * (i % 3));
            mesh.RoundBox(at, new(0.17f, 0.04f, 0.07f), 0.04f, Surface.Enamel, null, 1, catches[i / 3 % catches.Length]);
        }
        for (int i = 0; i < 3; i++) // crates wait behind
            mesh.Box(-1.6f + i * 0.9f, 0, -1.1f, -0.9f + i * 0.9f, 0.35f + i % 2 * 0.35f, -0.6f, Surface.Timber);
        return mesh;
    }

    /// <summary>Where a team looks after its car between two stages: a bench with tools, and tyres.</summary>
    public static MeshBuilder Tent(bool fine)
    {
        var mesh = Awning();
        mesh.Box(-1.7f, 0.82f, -1.2f, 0.4f, 0.88f, -0.6f, Surface.Timber);
        foreach (float x in (ReadOnlySpan<float>)[-1.6f, 0.3f]) mesh.Box(x - 0.03f, 0, -1.1f, x + 0.03f, 0.82f, -0.7f, Surface.Steel);
        mesh.Box(-1.4f, 0.88f, -1.1f, -0.7f, 1.2f, -0.75f, Surface.Enamel, Tint.Of(0.70f, 0.05f, 0.04f));
        for (int i = 0; i < 4; i++)
            mesh.Tube(new(1.3f, i * 0.24f, -0.8f), new(1.3f, i * 0.24f + 0.22f, -0.8f), 0.32f, Surface.Rubber, fine ? 14 : 6);
        return mesh;
    }

    /// <summary>A roof of cloth on four posts, striped in white and the colour of the instance.</summary>
    static MeshBuilder Awning()
    {
        const float half = 2, deep = 1.65f, eaves = 2.35f, ridge = 3.1f; // metres
        const int stripes = 8;
        uint below = Tint.Grey(0.8f, 0.7f);
        var hem = new Vector3(0, -0.22f, 0);
        var mesh = new MeshBuilder();
        foreach (int side in Sides)
        {
            foreach (int end in Sides)
                mesh.Box(side * 1.9f - 0.04f, -0.3f, end * 1.3f - 0.04f, side * 1.9f + 0.04f, eaves + 0.1f, end * 1.3f + 0.04f, Surface.Steel);
            for (int i = 0; i < stripes; i++)
            {
                float left = -half + i * 2 * half / stripes, right = left + 2 * half / stripes;
                if (side < 0) (left, right) = (right, left);
                var surface = i % 2 == 0 ? Surface.Painted : Surface.Wall;
                Vector3 a = new(left, eaves, side * deep), b = new(right, eaves, side * deep), c = new(right, ridge, 0), d = new(left, ridge, 0);
                mesh.Quad(a, b, c, d, surface);
                mesh.Quad(d, c, b, a, surface, below);
                mesh.Quad(a + hem, b + hem, b, a, surface);
                mesh.Quad(a, b, b + hem, a + hem, surface, below);
            }
        }
        return mesh;
    }

    // ---- the square

    /// <summary>A round basin, and on the column in its middle a crown of gold.</summary>
    public static MeshBuilder Crown(bool fine)
    {
        const float basin = 5, column = 9, band = 2; // metres: its radius, its height, the crown's radius
        const int points = 8;
        int round = fine ? 40 : 14;
        var mesh = new MeshBuilder();
        mesh.Lathe([new(-0.5f, basin + 0.5f), new(0.18f, basin + 0.5f), new(0.18f, basin + 0.1f), new(0.62f, basin), new(0.70f, basin + 0.1f),
            new(0.70f, basin - 0.35f), new(0.1f, basin - 0.35f)], round, Surface.Stone, Upright, tint: stone);
        mesh.Lathe([new(0.5f, basin - 0.3f), new(0.5f, 0)], round, Surface.Enamel, Upright, tint: Tint.Of(0.06f, 0.30f, 0.36f));
        mesh.Lathe([new(0, 1.6f), new(0.9f, 1.5f), new(1.1f, 1), new(1.4f, 0.72f), new(column - 0.5f, 0.56f), new(column - 0.2f, 0.9f), new(column, 0.95f),
            new(column, 0)], round, Surface.Stone, Upright, tint: stone);
        mesh.Lathe([new(column, band - 0.15f), new(column + 0.1f, band), new(column + 0.7f, band), new(column + 0.8f, band - 0.12f)], round, Surface.Enamel,
            Upright, tint: gold);
        for (int i = 0; i < points; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / points);
            Vector3 outwards = new(cos, 0, sin), top = new(0, column, 0);
            Vector3 foot = top + outwards * (band - 0.1f) + new Vector3(0, 0.5f, 0), tip = top + outwards * (band + 0.5f) + new Vector3(0, 2.6f, 0);
            mesh.Tube(foot, tip, 0.36f, Surface.Enamel, 6, 0.08f, tint: gold);
            mesh.RoundBox(tip, new(0.26f), 0.26f, Surface.Enamel, null, fine ? 3 : 1, gold);
            if (!fine) continue;
            mesh.Gem(top + outwards * (band + 0.02f) + new Vector3(0, 0.4f, 0), new(0.2f), Surface.Enamel, i % 2 == 0 ? ruby : sapphire);
            AddJet(mesh, outwards);
        }
        return mesh;

        // water leaps from the rim towards the column
        static void AddJet(MeshBuilder mesh, Vector3 outwards)
        {
            Vector3 At(float t) => outwards * (4.3f - 2.7f * t) + new Vector3(0, 0.55f + 7.2f * t * (1 - t), 0);
            for (int k = 0; k < 7; k++)
                mesh.Tube(At(k / 7f), At((k + 1) / 7f), 0.035f + 0.008f * k, Surface.Wall, 5, 0.043f + 0.008f * k, caps: false, tint: ice);
        }
    }

    // ---- the organ on the shore

    /// <summary>Steps of concrete, and behind them pipes whose tops follow a wave.</summary>
    public static MeshBuilder Organ(bool fine)
    {
        const int pipes = 25;
        const float step = 0.85f, bend = 0.011f; // metres from pipe to pipe; how much the row curves round its listeners
        uint concrete = Tint.Of(0, 0, 0.5f), brass = Tint.Of(0.62f, 0.50f, 0.22f), verdigris = Tint.Of(0.25f, 0.52f, 0.46f);
        var mesh = new MeshBuilder();
        for (int i = 0; i < 3; i++) mesh.Box(-11 + i * 0.5f, -1, -3.6f, 11 - i * 0.5f, 0.45f * (i + 1), 1.2f - i * 1.2f, Surface.Concrete, concrete);
        for (int i = 0; i < pipes; i++)
        {
            float x = (i - pipes / 2) * step, z = -3 + bend * x * x;
            float height = 4.2f + 1.9f * MathF.Sin(i * 0.62f) + 0.05f * i, radius = 0.2f + 0.05f * MathF.Cos(i * 0.62f);
            Vector3 foot = new(x, 1, z), bow = new(x, height, z - 0.3f), mouth = new(x, height + 0.5f, z + 0.55f);
            mesh.Tube(foot, bow, radius, Surface.Enamel, fine ? 12 : 6, tint: i % 2 == 0 ? verdigris : brass);
            mesh.Tube(bow - new Vector3(0, 0.08f, 0), mouth, radius, Surface.Enamel, fine ? 12 : 6, radius * 1.5f, tint: i % 2 == 0 ? verdigris : brass);
            if (fine) mesh.Box(x - 0.13f, 1.75f, z + radius - 0.06f, x + 0.13f, 1.9f, z + radius + 0.01f, Surface.Gap); // the mouth of the pipe
        }
        return mesh;
    }

    // ---- the rally

    /// <summary>A ramp that a car climbs and leaves again, under an arch; it leads along z.</summary>
    public static MeshBuilder StartRamp(bool fine)
    {
        const float flat = 3, slope = 7.5f, high = 0.9f, half = 2.2f, post = 3, top = 5; // metres
        uint red = Tint.Of(0.80f, 0.07f, 0.05f);
        var mesh = new MeshBuilder();
        mesh.Prism([new(-slope, 0), new(slope, 0), new(flat, high), new(-flat, high)], -half, half, Surface.Timber,
            pose: Matrix4x4.CreateRotationY(MathF.PI / 2));
        foreach (int side in Sides)
        {
            mesh.Box(side * post - 0.5f, 0, -0.5f, side * post + 0.5f, top, 0.5f, Surface.Wall, red);
            if (fine)
                for (float y = 0.8f; y < 4; y += 1.4f) // white bands
                    mesh.Box(side * post - 0.51f, y, -0.51f, side * post + 0.51f, y + 0.7f, 0.51f, Surface.Wall);
            mesh.Picture(new(0, top + 0.55f, side * 0.52f), new(side * 2.6f, 0, 0), new(0, 0.5f, 0), Surface.Name, 6, 1, 8);
            foreach (int end in Sides) // yellow marks along the edges of the ramp
                mesh.Beam(side * half, 0.06f, end * slope, side * half, high + 0.06f, end * flat, 0.06f, Surface.Wall, Tint.Of(0.95f, 0.72f, 0.05f));
        }
        mesh.Box(-post - 0.5f, top, -0.5f, post + 0.5f, top + 1.1f, 0.5f, Surface.Wall, Colours.Night);
        return mesh;
    }
}
