using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>A tower with its nacelle, and the rotor, which turns on its own.</summary>
static class WindTurbine
{
    const float Height = 69.2f; // metres, of the rotor's axis

    /// <summary>The centre of the rotor.</summary>
    public static readonly Vector3 Hub = new(0, Height, 3.4f);

    /// <summary>Cuts through a blade: metres from the hub, width and thickness.</summary>
    static readonly (float Out, float Wide, float Thick)[] blade = [(1, 0.7f, 0.5f), (7, 1.9f, 0.45f), (20, 1.2f, 0.25f), (34, 0.3f,
        0.06f)];

    public static MeshBuilder Tower(int around)
    {
        var mesh = new MeshBuilder();
        mesh.Lathe([new(-1, 2.1f), new(68, 1.15f)], around, Surface.Wall, Upright);
        mesh.RoundBox(new(0, Height, -1.5f), new(1.5f, 1.5f, 4), 1, Surface.Wall, null, 1);
        mesh.RoundBox(new(0, Height, 3.2f), new(1.2f, 1.2f, 1.3f), 1.1f, Surface.Wall, null, 1);
        return mesh;
    }

    public static MeshBuilder Rotor()
    {
        var mesh = new MeshBuilder();
        for (int i = 0; i < 3; i++)
        {
            var turned = Matrix4x4.CreateRotationZ(i * MathF.Tau / 3 + 0.35f);
            mesh.Loft([.. blade.Select((_, k) => Cut(k).Select(point => Vector3.Transform(point, turned)).ToArray())], Surface.Wall);
        }
        return mesh;
    }

    /// <summary>A diamond with its edge in the wind; the blade twists a little towards its tip.</summary>
    static Vector3[] Cut(int k)
    {
        var (y, wide, thick) = blade[k];
        return [new(-wide * 0.4f, y, -thick + 0.1f * k), new(wide, y, 0), new(-wide * 0.4f, y, thick - 0.05f * k),
            new(-wide * 0.75f, y, 0)];
    }
}
