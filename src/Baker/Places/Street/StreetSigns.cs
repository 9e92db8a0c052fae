using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Street;

/// <summary>Signs for drivers: traffic lights, traffic signs, boards, flags and markers.</summary>
public static class StreetSigns
{
    const int Triangle = 3, Yield = -3, Square = 4, Octagon = 8, Disc = 20; // outlines of a picture

    public static MeshBuilder TrafficLight()
    {
        var mesh = new MeshBuilder();
        mesh.Tube(Vector3.Zero, new(0, 3.2f, 0), 0.06f, Surface.Gap, 8);
        mesh.Tube(new(0, 3.2f, 0), new(0, 5.2f, 0.2f), 0.055f, Surface.Gap, 8);
        mesh.Tube(new(0, 5.2f, 0.2f), new(0, 5.5f, 3.4f), 0.045f, Surface.Gap, 8);
        AddHead(mesh, new(0, 5.0f, 3.2f));
        AddHead(mesh, new(0, 2.6f, 0.18f));
        return mesh;
    }

    /// <summary>The head of a traffic light. It faces the traffic on the road, across the arm, and always shows amber.</summary>
    static void AddHead(MeshBuilder mesh, Vector3 at)
    {
        const float dark = 0.12f; // share of its colour that a lamp keeps while it is off
        mesh.RoundBox(at, new(0.16f, 0.46f, 0.15f), 0.04f, Surface.Gap, null, 1);
        mesh.Box(at + new Vector3(0.17f, -0.58f, -0.25f), at + new Vector3(0.18f, 0.58f, 0.25f), Surface.Rubber);
        AddLamp(0, new Vector3(0.60f, 0.03f, 0.02f) * dark, Surface.Painted);
        AddLamp(1, new(0.62f, 0.34f, 0.02f), Surface.LampGlow);
        AddLamp(2, new Vector3(0.03f, 0.55f, 0.18f) * dark, Surface.Painted);

        void AddLamp(int place, Vector3 colour, Surface surface)
        {
            var lamp = at + new Vector3(-0.165f, 0.29f - place * 0.29f, 0);
            mesh.Tube(lamp, lamp - Vector3.UnitX * 0.02f, 0.105f, surface, 12, tint: Tint.Of(colour));
        }
    }

    /// <summary>Traffic sign on a post; its shape follows from its number (see <see cref="Surfaces.Signs"/>).</summary>
    public static MeshBuilder Sign(int number)
    {
        int shape = number switch
        {
            < 4 or 10 or 13 => Disc,
            < 8 => Triangle,
            8 => Octagon,
            9 => Yield,
            _ => Square,
        };
        float half = shape is Triangle or Yield ? 0.44f : 0.34f; // metres
        var mesh = new MeshBuilder();
        mesh.Tube(Vector3.Zero, new(0, 2.75f, 0), 0.03f, Surface.Steel, 7);
        mesh.Picture(new(0, 2.35f, 0.045f), new(half, 0, 0), new(0, half, 0), Surface.Sign, number, 4, 4, shape);
        int back = mesh.Vertices.Count;
        mesh.Picture(new(0, 2.35f, 0.035f), new(-half, 0, 0), new(0, half, 0), Surface.Sign, number, 4, 4, shape);
        mesh.Change(vertex => vertex with { Surface = (int)Surface.Steel }, back);
        return mesh;
    }

    /// <summary>A flag in the wind: a strip with a wave in it, seen from both sides.</summary>
    public static MeshBuilder Flag(int cell)
    {
        const int parts = 6;
        var mesh = new MeshBuilder();
        mesh.Tube(Vector3.Zero, new(0, 7.5f, 0), 0.05f, Surface.Steel, 7, 0.03f);
        mesh.RoundBox(new(0, 7.55f, 0), new(0.07f, 0.07f, 0.07f), 0.06f, Surface.Steel, null, 1);
        for (int i = 0; i < parts; i++) AddCloth(i, isFront: true);
        for (int i = 0; i < parts; i++) AddCloth(i, isFront: false);
        return mesh;

        // the wave is small at the pole, which holds it
        static Vector3 Wave(int i) => new(i * 0.33f, 0, 0.18f * MathF.Sin(i * 1.15f) * MathF.Min(1, i * 0.4f));

        void AddCloth(int part, bool isFront)
        {
            const float low = 6.1f, high = 7.4f; // metres
            Vector3 a = Wave(part), b = Wave(part + 1), normal = Vector3.Normalize(Vector3.Cross(b - a,
                Vector3.UnitY)) * (isFront ? 1 : -1);
            uint first = (uint)mesh.Vertices.Count;
            Add(a, low, part, 0);
            Add(b, low, part + 1, 0);
            Add(b, high, part + 1, 1);
            Add(a, high, part, 1);
            mesh.Triangle(first, first + (isFront ? 1u : 2), first + (isFront ? 2u : 1));
            mesh.Triangle(first, first + (isFront ? 2u : 3), first + (isFront ? 3u : 2));

            void Add(Vector3 at, float height, int column, int row) => mesh.Add(at + Vector3.UnitY * height + normal * 0.004f, normal,
                new((cell % 4 + 0.03f + 0.94f * row) / 4, (cell / 4 + 0.03f + 0.94f * column / parts) / 2), Surface.Poster);
        }
    }

    /// <summary>A red board with white arrows; bends are driven both ways, so it has two faces.</summary>
    public static MeshBuilder Chevron()
    {
        var mesh = new MeshBuilder();
        mesh.Tube(new(0, -1.5f, 0), new(0, 1, 0), 0.035f, Surface.Steel, 6); // long enough for ground that falls away
        mesh.Box(-0.45f, 1, -0.02f, 0.45f, 1.8f, 0.02f, Surface.Wall, Tint.Of(0.75f, 0.05f, 0.04f));
        foreach (int side in Sides)
            foreach (float x in (ReadOnlySpan<float>)[-0.3f, 0.08f])
            {
                Vector3 At(float along, float up) => new(x + along, 1.4f + up, side * 0.026f);
                foreach (int half in Sides)
                {
                    Vector3 a = At(0, half * 0.34f), b = At(0.15f, half * 0.34f), c = At(0.30f, 0), d = At(0.15f, 0);
                    if (half * side > 0) (b, d) = (d, b);
                    mesh.Quad(a, b, c, d, Surface.Wall);
                }
            }
        return mesh;
    }

    /// <summary>A marker post for country roads, white with a black band.</summary>
    public static MeshBuilder MarkerPost()
    {
        var mesh = new MeshBuilder();
        mesh.RoundBox(new(0, 0.45f, 0), new(0.05f, 0.55f, 0.04f), 0.03f, Surface.Wall, null, 1);
        mesh.Box(-0.052f, 0.80f, -0.042f, 0.052f, 0.90f, 0.042f, Surface.Gap);
        return mesh;
    }
}
