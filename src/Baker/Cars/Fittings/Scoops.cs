using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>Air scoops for the bonnet and for the front edge of the roof. They rise from behind towards their open mouth.</summary>
static class Scoops
{
    public const int Count = 3;
    const float OnRoof = 0.34f; // metres long: even the shortest roof has room for a light bar behind
    const float Root = -0.035f; // metres below the socket: the skin under a scoop is never flat

    public static MeshBuilder BuildForBonnet(int kind, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        if (kind == 0)
            foreach (int side in (ReadOnlySpan<int>)[-1, 1]) AddScoop(mesh, new(side * 0.21f, 0, 0), 0.085f, 0.30f, 0.042f, level);
        else if (kind == 1) AddScoop(mesh, default, 0.24f, 0.52f, 0.075f, level, bars: 2);
        else AddCatcher(mesh, level);
        return mesh;
    }

    public static MeshBuilder BuildForRoof(int kind, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        if (kind == 0) AddScoop(mesh, default, 0.17f, OnRoof, 0.045f, level);
        else if (kind == 1) AddScoop(mesh, default, 0.15f, OnRoof, 0.090f, level, bars: 1);
        else
        {
            AddScoop(mesh, default, 0.30f, OnRoof, 0.085f, level, bars: 3);
            mesh.RoundBox(new(0, 0.050f, -0.05f), new(0.006f, 0.055f, 0.11f), 0.004f, Surface.Paint, steps: 1); // a fin on its back
        }
        return mesh;
    }

    static void AddScoop(MeshBuilder mesh, Vector3 at, float halfWidth, float length, float height, int level, int bars = 0)
    {
        int steps = level == 0 ? 12 : 4;
        float Rise(float across) => 1 - MathF.Pow(MathF.Abs(across), 4.5f);
        Vector3 At(float across, float along)
        {
            // the mouth leans forward, and the shoulders run in towards the back
            float wide = halfWidth * (0.72f + 0.28f * MathF.Sqrt(along)), rise = Rise(across) * along * (2 - along);
            return at + new Vector3(across * wide, Root + (height - Root) * rise, length * (along - 0.5f) + 0.05f * rise * along);
        }
        Skin.Grid(2 * steps + 1, steps + 1, (column, row) => At(column / (float)steps - 1, 1 - row / (float)steps), 0.0006f)
            .To(mesh, Surface.Paint, uv: static p => new Vector2(-p.X, -p.Z) / PaintSheets.Side); // patterns lie on it as on the hood
        for (int i = 0; i < 2 * steps; i++)
        {
            Vector3 a = At(i / (float)steps - 1, 1), b = At((i + 1f) / steps - 1, 1), lip = new(0, -0.009f, 0.004f), into = new(0, -0.011f, -0.05f);
            mesh.Quad(a, a + lip, b + lip, b, Surface.Lens, Tint.Grey(0.25f));
            mesh.Quad(a + lip, a + into, b + into, b + lip, Surface.Plastic);
            mesh.Quad(a + into, (a + into) with { Y = at.Y + Root }, (b + into) with { Y = at.Y + Root }, b + into, Surface.Grille, Tint.Grey(1, 0.5f));
        }
        if (level > 0) return;
        for (int i = 1; i <= bars; i++)
        {
            float across = i / (bars + 1f) * 2 - 1;
            var top = At(across, 1);
            mesh.RoundBox(new(top.X, (top.Y + at.Y + Root) / 2 - 0.004f, top.Z - 0.022f), new(0.004f, (top.Y - at.Y - Root) / 2, 0.016f), 0.003f,
                Surface.Lens, steps: 1, tint: Tint.Grey(0.25f));
        }
    }

    /// <summary>A tall box of polished metal with three round throttles, on a black plinth.</summary>
    static void AddCatcher(MeshBuilder mesh, int level)
    {
        const float wide = 0.19f, low = 0.055f, tall = 0.15f, front = 0.14f;
        int around = level == 0 ? 20 : 8;
        mesh.RoundBox(new(0, (low + Root) / 2, -0.02f), new(wide * 0.92f, (low - Root) / 2, 0.17f), 0.02f, Surface.Plastic, steps: 2);
        var box = new Vector3[9][];
        for (int i = 0; i < box.Length; i++)
        {
            // from the mouth the back runs down in a bow
            float along = i / (box.Length - 1f), top = float.Lerp(tall, low + 0.02f, along * along), half = wide * (1 - 0.10f * along);
            float z = float.Lerp(front, -0.19f, along), round = 0.018f;
            box[i] = [new(-half, low - 0.005f, z), new(-half, top - round, z), new(-half + round, top, z), new(half - round, top, z),
                new(half, top - round, z), new(half, low - 0.005f, z)];
        }
        int first = mesh.Vertices.Count;
        mesh.Loft(box, Surface.Chrome, closed: false);
        mesh.Soften(first, 0.85f);
        mesh.Quad(box[^1][0], box[^1][1], box[^1][4], box[^1][5], Surface.Chrome);
        // the face, and the flaps behind it
        mesh.Quad(new(wide, low, front - 0.004f), new(wide, tall, front - 0.004f), new(-wide, tall, front - 0.004f), new(-wide, low, front - 0.004f),
            Surface.Lens, Tint.Grey(0.25f));
        for (int i = -1; i <= 1; i++)
        {
            var middle = new Vector3(i * wide * 0.64f, (low + tall) / 2, front);
            var pose = Fitting.AlongZ * Matrix4x4.CreateTranslation(middle);
            mesh.Lathe([new(-0.006f, 0.043f), new(0.004f, 0.043f), new(0.006f, 0.040f), new(0.004f, 0.036f), new(-0.002f, 0.036f)],
                around, Surface.Chrome, pose);
            mesh.Lathe([new(-0.001f, 0.036f), new(-0.001f, 0)], around, Surface.Enamel, pose, tint: Tint.Of(0.9f, 0.05f, 0.03f));
            if (level == 0) mesh.Tube(middle + new Vector3(-0.035f, 0, 0.003f), middle + new Vector3(0.035f, 0, 0.003f), 0.004f, Surface.Chrome, 6);
        }
    }
}
