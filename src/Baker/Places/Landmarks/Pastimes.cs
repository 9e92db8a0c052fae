/*
 * Builds three independent meshes for places of leisure: a round building with a dome, a hut on
 * posts and a big picture on a steel frame. Every method starts an empty builder, adds lathes,
 * boxes, beams and tubes in metres with y up, and returns it for the caller to place. The outer
 * walls of the observatory and the posts of hut and screen start below y = 0, which hides gaps on
 * uneven ground.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>Leisure places: an observatory, a drive-in cinema and a hide for watching birds.</summary>
static class Pastimes
{
    /// <summary>A dome whose shutter is open, and the low house beside it.</summary>
    public static MeshBuilder Observatory(int segments)
    {
        const float wall = 5, radius = 6.2f; // metres
        const int steps = 8;
        var mesh = new MeshBuilder();
        // A profile point is (height, radius), because Upright turns the lathe's axis up. The last
        // one, height 5.5 at radius 6.2, is where Arc(0) begins, so wall and dome meet without a
        // gap.
        mesh.Lathe([new(-2, 6), new(wall, 6), new(wall, 6.5f), new(wall + 0.5f, 6.5f), new(wall + 0.5f, radius)], segments,
            Surface.Wall, Upright);
        Vector2 Arc(int i, float r) => new(wall + 0.5f + r * MathF.Sin(i * MathF.PI / 2 / steps), r * MathF.Cos(i * MathF.PI / 2 / steps));
        mesh.Lathe([.. Enumerable.Range(0, steps + 1).Select(i => Arc(i, radius))], segments, Surface.Wall, Upright, tint: Tint.Grey(0.95f));
        // The dark strip climbs one side to the top. Its axis lies at radius 5.7 with a half width
        // of 0.7, so it stands 0.2 m out of the dome.
        for (int i = 1; i < steps; i++)
        {
            Vector2 a = Arc(i, radius - 0.5f), b = Arc(i + 1, radius - 0.5f);
            mesh.Beam(0, a.X, a.Y, 0, b.X, b.Y, 0.7f, Surface.Enamel, Colours.Night);
        }
        // The house ends at x = -4, inside the round wall, which lies near x = -4.9 at z = 3.5; a
        // shorter box would leave gaps at the corners.
        mesh.Box(-12.5f, -2, -3.5f, -4, 3.3f, 3.5f, Surface.Wall);
        mesh.Box(-12.8f, 3.3f, -3.8f, -4, 3.6f, 3.8f, Surface.Enamel, Colours.Night);
        mesh.Box(-11.8f, 1, 3.5f, -7.6f, 2.6f, 3.54f, Surface.Window);
        mesh.Box(-0.9f, 0, 5.6f, 0.9f, 2.5f, 6.1f, Surface.Timber);
        return mesh;
    }

    /// <summary>The bird hide: a hut of planks on posts.</summary>
    public static MeshBuilder Hide()
    {
        const float half = 3.6f, deep = 1.5f, floor = 1.4f, door = 0.6f; // metres; the door to each side of its middle
        var mesh = new MeshBuilder();
        foreach (int side in Sides)
        {
            foreach (int end in Sides) mesh.Beam(side * 3.3f, -1, end * 1.2f, side * 3.3f, floor, end * 1.2f, 0.12f, Surface.Timber);
            // These planks end 1.2 m above the floor and the next begin at 1.6, which leaves a
            // slit to look through in both long walls.
            mesh.Box(-half, floor, side * deep - 0.05f, half, floor + 1.2f, side * deep + 0.05f, Surface.Timber);
            mesh.Box(-half, floor + 1.6f, side * deep - 0.05f, half, floor + 2.3f, side * deep + 0.05f, Surface.Timber);
            float beside = side * (deep + door) / 2, reach = (deep - door) / 2;
            mesh.Box(half - 0.05f, floor, beside - reach, half + 0.05f, floor + 2.3f, beside + reach, Surface.Timber);
        }
        mesh.Box(-half - 0.05f, floor, -deep, -half + 0.05f, floor + 2.3f, deep, Surface.Timber);
        mesh.Box(-half, floor - 0.1f, -deep, half, floor, deep, Surface.Timber);
        mesh.Box(-half - 0.4f, floor + 2.3f, -deep - 0.5f, half + 0.4f, floor + 2.45f, deep + 0.5f, Surface.Timber, Tint.Grey(0.5f));
        // Five steps of 0.28 m make up the floor's 1.4 m, so another floor height needs another
        // rise.
        for (int i = 0; i < 5; i++) mesh.Box(half + i * 0.4f, 0, -0.6f, half + 0.4f + i * 0.4f, floor - i * 0.28f, 0.6f, Surface.Timber);
        return mesh;
    }

    /// <summary>The cinema's screen: a sunset over hills, 24 m wide, on a frame of steel.</summary>
    public static MeshBuilder Screen()
    {
        const float half = 12, low = 3.2f, high = 14; // metres
        var mesh = new MeshBuilder();
        mesh.Box(-half - 0.4f, low - 0.4f, -0.5f, half + 0.4f, high + 0.4f, -0.2f, Surface.Enamel, Colours.Night);
        foreach (float x in (ReadOnlySpan<float>)[-10, -3.4f, 3.4f, 10])
        {
            mesh.Beam(x, -1, -0.6f, x, high, -0.6f, 0.16f, Surface.Steel);
            mesh.Beam(x, -1, -5, x, 10, -0.6f, 0.12f, Surface.Steel);
        }
        ReadOnlySpan<Vector3> sky = [new(0.95f, 0.52f, 0.22f), new(0.85f, 0.34f, 0.24f), new(0.50f, 0.20f, 0.32f), new(0.20f, 0.13f, 0.34f)];
        // Four bands of 2.7 m fill the 10.8 m between low and high; a fifth colour would rise
        // above the frame.
        for (int i = 0; i < sky.Length; i++)
            mesh.Box(-half, low + i * 2.7f, -0.2f, half, low + (i + 1) * 2.7f, 0, Surface.Enamel, Tint.Of(sky[i]));
        mesh.Tube(new(3.5f, 7.2f, 0), new(3.5f, 7.2f, 0.12f), 2.1f, Surface.Enamel, 28, tint: Tint.Of(1, 0.83f, 0.45f));
        // Sun, far hills and near hill end at z = 0.12, 0.24 and 0.36, so the later ones cover the
        // earlier.
        AddHill(-half, -6, 1, 8.6f, 0.24f, Tint.Of(0.36f, 0.13f, 0.22f));
        AddHill(-2, 7, half, 7.4f, 0.24f, Tint.Of(0.36f, 0.13f, 0.22f));
        AddHill(-8, 1.5f, 9, 6, 0.36f, Tint.Of(0.10f, 0.06f, 0.14f));
        return mesh;

        // Quad takes four corners, so the triangle gets an extra one halfway along its base, which
        // leaves the outline unchanged.
        void AddHill(float left, float middle, float right, float top, float front, uint tint) =>
            mesh.Quad(new(left, low, front), new((left + right) / 2, low, front), new(right, low, front), new(middle, top, front),
                Surface.Enamel, tint);
    }
}
