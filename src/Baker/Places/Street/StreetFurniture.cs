using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Street;

/// <summary>Street furniture. Everything looks along +z and stands on the origin; painted parts take the colour of the instance.</summary>
public static class StreetFurniture
{
    public static readonly uint Wood = Tint.Of(0.62f, 0.36f, 0.20f);

    /// <summary>An arm over the road; the light itself is listed in <see cref="Kit.Lights"/>.</summary>
    public static MeshBuilder Lamp(bool fine)
    {
        const float height = 6, rise = 0.5f, reach = 1.3f; // metres: the post, then the arm's bend up and out
        var mesh = new MeshBuilder();
        int around = fine ? 10 : 4, parts = fine ? 6 : 2;
        mesh.Tube(Vector3.Zero, new(0, 0.9f, 0), 0.085f, Surface.Gap, around);
        mesh.Tube(new(0, 0.9f, 0), new(0, height, 0), 0.055f, Surface.Gap, around, 0.04f);
        for (int i = 0; i < parts; i++) mesh.Tube(Arm(i), Arm(i + 1), 0.035f, Surface.Gap, fine ? 8 : 3);
        mesh.Box(-0.12f, 6.46f, 1.2f, 0.12f, 6.55f, 1.9f, Surface.Gap);
        mesh.Box(-0.09f, 6.435f, 1.28f, 0.09f, 6.455f, 1.82f, Surface.LampGlow);
        return mesh;

        Vector3 Arm(int i)
        {
            float angle = i / (float)parts * MathF.PI / 2;
            return new(0, height + rise * MathF.Sin(angle), reach * (1 - MathF.Cos(angle)));
        }
    }

    /// <summary>A pole for wires: a tarred trunk with two arms.</summary>
    public static MeshBuilder Pole(int around)
    {
        var mesh = new MeshBuilder();
        uint tarred = Tint.Of(0.34f, 0.27f, 0.21f);
        mesh.Tube(new(0, -0.5f, 0), new(0, 7.3f, 0), 0.13f, Surface.Timber, around, 0.09f);
        foreach (float y in (ReadOnlySpan<float>)[6.1f, 6.7f])
        {
            mesh.Box(-0.75f, y - 0.13f, -0.05f, 0.75f, y - 0.03f, 0.05f, Surface.Timber, tarred);
            if (around > 3)
                foreach (int side in Sides) mesh.Tube(new(side * 0.66f, y - 0.03f, 0), new(side * 0.66f, y + 0.08f, 0), 0.035f, Surface.Enamel, 6);
        }
        return mesh;
    }

    /// <summary>Wires from a pole at the origin to the next one, one metre away; instances are stretched to the real distance.</summary>
    public static MeshBuilder Wires()
    {
        const int parts = 6;
        const float sag = 0.65f, thin = 0.011f; // metres
        var mesh = new MeshBuilder();
        foreach (float y in (ReadOnlySpan<float>)[-0.55f, 0.05f])
            foreach (int side in Sides)
                for (int i = 0; i < parts; i++) mesh.Tube(At(side, y, i), At(side, y, i + 1), thin, Surface.Gap, 3);
        return mesh;

        static Vector3 At(int side, float y, int i)
        {
            float z = i / (float)parts;
            return new(side * 0.66f, y - sag * 4 * z * (1 - z), z);
        }
    }

    public static MeshBuilder Bench()
    {
        const float half = 0.8f, seat = 0.42f, leg = 0.62f; // metres
        var mesh = new MeshBuilder();
        for (int i = 0; i < 4; i++) // boards to sit on
            mesh.Box(-half, seat, -0.20f + i * 0.11f, half, 0.455f, -0.11f + i * 0.11f, Surface.Wall, Wood);
        for (int i = 0; i < 3; i++) // and to lean on
            mesh.Box(-half, 0.56f + i * 0.12f, -0.27f - i * 0.02f, half, 0.65f + i * 0.12f, -0.24f - i * 0.02f, Surface.Wall, Wood);
        foreach (int side in Sides)
        {
            mesh.Box(side * leg - 0.03f, 0, -0.25f, side * leg + 0.03f, seat, 0.2f, Surface.Gap);
            mesh.Box(side * leg - 0.03f, 0.4f, -0.31f, side * leg + 0.03f, 0.9f, -0.26f, Surface.Gap);
        }
        return mesh;
    }

    public static MeshBuilder Planter()
    {
        var mesh = new MeshBuilder();
        mesh.RoundBox(new(0, 0.27f, 0), new(0.48f, 0.27f, 0.36f), 0.05f, Surface.Kerb, null, 1, Tint.Grey(0.62f));
        var plant = new MeshBuilder();
        Flora.Crown(plant, [(new(-0.15f, 0.70f, 0), new(0.36f, 0.34f, 0.32f)), (new(0.2f, 0.62f, 0.05f), new(0.28f, 0.26f, 0.28f))], 46,
            0.17f, new(3));
        Flora.Bloom(plant, [(new(0, 0.60f, 0.12f), new(0.5f, 0.16f, 0.28f))], 24, 0.09f, 4, Flora.Pink);
        mesh.Append(plant);
        return mesh;
    }

    public static MeshBuilder Bollard()
    {
        var mesh = new MeshBuilder();
        mesh.Tube(Vector3.Zero, new(0, 0.85f, 0), 0.05f, Surface.Gap, 8);
        mesh.RoundBox(new(0, 0.89f, 0), new(0.065f, 0.06f, 0.065f), 0.05f, Surface.Gap, null, 1);
        return mesh;
    }

    public static MeshBuilder Manhole()
    {
        var mesh = new MeshBuilder();
        mesh.Lathe([new(0, 0.33f), new(0.004f, 0.31f), new(0.004f, 0)], 20, Surface.Manhole, Upright);
        mesh.Change(vertex => vertex with { Uv = new(vertex.Position.X, vertex.Position.Z), Normal = Vector3.UnitY });
        return mesh;
    }

    /// <summary>A round column with posters, under a small dome.</summary>
    public static MeshBuilder Column()
    {
        const int posters = 6;
        var mesh = new MeshBuilder();
        mesh.Lathe([new(0, 0.72f), new(0.3f, 0.70f), new(0.3f, 0.62f), new(2.9f, 0.62f), new(2.95f, 0.78f), new(3.1f, 0.76f),
            new(3.5f, 0.1f)], 18, Surface.Wall, Upright, tint: Tint.Of(0.15f, 0.3f, 0.26f));
        for (int i = 0; i < posters; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / posters);
            mesh.Picture(new(sin * 0.63f, 1.65f, cos * 0.63f), new(cos * 0.31f, 0, -sin * 0.31f), new(0, 0.75f, 0), Surface.Poster, i, 4,
                2);
        }
        return mesh;
    }

    /// <summary>Lights on a sagging wire, from one side of a street to the other (x).</summary>
    public static MeshBuilder Lights(float half)
    {
        const float height = 5.6f, sag = 1.1f; // metres
        const int lamps = 18;
        var mesh = new MeshBuilder();
        for (int i = 0; i < lamps; i++)
        {
            mesh.Beam(Wire(i / (float)lamps), Wire((i + 1f) / lamps), 0.008f, Surface.Gap);
            mesh.Gem(Wire((i + 0.5f) / lamps) - Vector3.UnitY * 0.08f, new(0.06f, 0.08f, 0.06f), Surface.LampGlow, Tint.Of(1, 0.8f, 0.5f));
        }
        return mesh;

        Vector3 Wire(float share)
        {
            float across = 2 * share - 1;
            return new(half * across, height - sag * (1 - across * across), 0);
        }
    }

    /// <summary>Six metres of wall between a promenade and the beach.</summary>
    public static MeshBuilder SeaWall()
    {
        var mesh = new MeshBuilder();
        mesh.Box(-2.95f, -1, -0.2f, 2.95f, 0.55f, 0.2f, Surface.Wall);
        mesh.Box(-2.95f, 0.55f, -0.26f, 2.95f, 0.66f, 0.26f, Surface.Kerb);
        return mesh;
    }

    /// <summary>A stone block of one metre below a house on a slope, to be stretched.</summary>
    public static MeshBuilder Plinth()
    {
        var mesh = new MeshBuilder();
        mesh.Box(-0.5f, -1, -1, 0.5f, 0, 0, Surface.Stone, Tint.Grey(0.8f));
        return mesh;
    }
}
