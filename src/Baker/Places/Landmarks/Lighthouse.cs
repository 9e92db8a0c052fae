using System.Numerics;
using Kestrava.Baker.Places.Houses;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>Five bands of white and red, a gallery round the lamp, and the keeper's house.</summary>
static class Lighthouse
{
    const float Top = 22, Band = 4.4f, Gallery = 22.7f, LampRoom = 25.2f; // metres above the ground

    static readonly uint red = Tint.Of(0.80f, 0.07f, 0.05f);

    public static MeshBuilder Build(bool fine)
    {
        var mesh = new MeshBuilder();
        int around = fine ? 28 : 10;
        for (int i = 0; i < 5; i++)
            Turn([new(i * Band, RadiusAt(i * Band)), new(i * Band + Band, RadiusAt(i * Band + Band))], Surface.Wall,
                i % 2 == 0 ? Tint.White : red);
        Turn([new(Top, 1.95f), new(22.4f, 2.9f), new(Gallery, 2.9f), new(Gallery, 1.4f)], Surface.Wall);
        Turn([new(Gallery, 1.35f), new(LampRoom, 1.35f)], Surface.Glass);
        mesh.Tube(new(0, 22.9f, 0), new(0, 24.9f, 0), 0.55f, Surface.LampGlow, 10);
        Turn([new(LampRoom, 1.6f), new(25.4f, 1.6f), new(26.6f, 0.55f), new(27.0f, 0)], Surface.Wall, red);
        mesh.Tube(new(0, 27, 0), new(0, 28.6f, 0), 0.04f, Surface.Gap, 5);
        AddKeepersHouse(mesh, fine);
        if (!fine) return mesh;

        AddRailing(mesh);
        for (int i = 0; i < 4; i++) AddWindow(mesh, 4 + i * 4.6f, 5.1f + i * 4.6f);
        mesh.Box(-0.6f, 0, 2.6f, 0.6f, 2.3f, 3.45f, Surface.Wall, Tint.Of(0.1f, 0.2f, 0.3f)); // door
        Turn([new(-2, 5.2f), new(0.25f, 5.0f), new(0.25f, 0)], Surface.Stone);
        return mesh;

        void Turn(Vector2[] profile, Surface surface, uint tint = Tint.White) => mesh.Lathe(profile, around, surface, Upright, tint: tint);
    }

    /// <summary>The cape is steep: a stone terrace carries the house, level with the slope in front of its door and high above the sea behind it.</summary>
    static void AddKeepersHouse(MeshBuilder mesh, bool fine)
    {
        const float level = 2.8f, intoSlope = -6;
        mesh.Box(4.6f, intoSlope, -6, 13.4f, level - 0.2f, 4.6f, Surface.Stone);
        mesh.Box(4.5f, level - 0.2f, -6.1f, 13.5f, level, 4.7f, Surface.Kerb, Tint.Grey(0.8f));
        mesh.Append(House.Build(Family.Fishing, 3, 8, 1, fine, true), Matrix4x4.CreateTranslation(9, level, 3));
    }

    /// <summary>The radius of the tower at a height: it narrows quickly at first, then hardly.</summary>
    static float RadiusAt(float height) => 3.3f - 1.35f * MathF.Pow(height / Top, 0.7f);

    static void AddWindow(MeshBuilder mesh, float bottom, float top) =>
        mesh.Box(-0.35f, bottom, RadiusAt(bottom) - 0.3f, 0.35f, top, RadiusAt(bottom) + 0.05f, Surface.Window, Tint.Grey(1, 0.3f));

    /// <summary>The gallery's rail, and the bars between the panes of the lamp room.</summary>
    static void AddRailing(MeshBuilder mesh)
    {
        const int posts = 20;
        const float rail = 23.8f, radius = 2.8f; // metres
        for (int i = 0; i < posts; i++)
        {
            mesh.Beam(At(i, radius, Gallery), At(i, radius, rail), 0.025f, Surface.Gap);
            mesh.Beam(At(i, radius, rail), At(i + 1, radius, rail), 0.03f, Surface.Gap);
            if (i % 3 == 0) mesh.Beam(At(i, 1.36f, Gallery), At(i, 1.36f, LampRoom), 0.05f, Surface.Wall, red);
        }

        static Vector3 At(int post, float away, float height)
        {
            var (sin, cos) = MathF.SinCos(post * MathF.Tau / posts);
            return new(cos * away, height, sin * away);
        }
    }
}
