using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Cars.Wheels.Turning;

namespace Kestrava.Baker.Cars.Wheels;

/// <summary>The tyre that all wheels share, 230 mm wide for a rim of 19 inches. Its outer side looks towards +x.</summary>
static class Tyres
{
    const float RimRadius = WheelParts.RimRadius, HalfWidth = WheelParts.HalfWidth;

    /// <summary>Tyres of all heights have the same corners in the same order, so that one can be blended into another.</summary>
    public static MeshBuilder Build(float sidewall, int level)
    {
        var mesh = new MeshBuilder();
        float outer = RimRadius + sidewall;
        if (level == 2)
        {
            mesh.Lathe([new(-HalfWidth, RimRadius), new(-HalfWidth, outer), new(HalfWidth, outer), new(HalfWidth, RimRadius)], 9,
                Surface.Rubber);
            return mesh;
        }
        int around = level == 0 ? 40 : 16;
        float groove = outer - 0.008f;
        void Ring(params ReadOnlySpan<Vector2> profile) => mesh.Lathe(profile.ToArray(), around, Surface.Rubber);
        Ring(new(-HalfWidth * 0.86f, RimRadius - 0.008f), new(-HalfWidth * 1.03f, RimRadius + sidewall * 0.45f),
            new(-HalfWidth * 0.88f, groove));
        Ring(new(HalfWidth * 0.88f, groove), new(HalfWidth * 0.96f, RimRadius + sidewall * 0.86f),
            new(HalfWidth * 1.03f, RimRadius + sidewall * 0.58f),
            new(HalfWidth * 1.035f, RimRadius + sidewall * 0.30f), new(HalfWidth * 0.97f, RimRadius + 0.008f),
                new(HalfWidth * 0.86f, RimRadius - 0.008f));
        if (level == 1)
        {
            Ring(new(-HalfWidth * 0.88f, outer - 0.004f), new(HalfWidth * 0.88f, outer - 0.004f));
            return mesh;
        }
        mesh.Lathe([new(-HalfWidth * 0.88f, groove), new(HalfWidth * 0.88f, groove)], around, Surface.Gap);
        foreach (var (from, to) in (ReadOnlySpan<(float, float)>)[(-0.50f, -0.05f), (0.05f, 0.50f)])
            Ring(new(HalfWidth * from, groove), new(HalfWidth * from, outer), new(HalfWidth * to, outer), new(HalfWidth * to, groove));
        AddBlocks(mesh, outer, groove);
        AddName(mesh, sidewall);
        return mesh;
    }

    /// <summary>Tread blocks on both shoulders, visible in the tyre's silhouette.</summary>
    static void AddBlocks(MeshBuilder mesh, float outer, float groove)
    {
        const int blocks = 44;
        const float pitch = MathF.Tau / blocks;
        for (int i = 0; i < blocks; i++)
        {
            foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            {
                float from = (i + (side > 0 ? 0 : 0.5f)) * pitch, to = from + pitch * 0.80f;
                if (side < 0) (from, to) = (to, from);
                Vector3 At(float across, float radius, float angle) => Point(across * side * HalfWidth, radius, angle);
                Vector3 a = At(0.86f, outer - 0.001f, from), b = At(0.86f, outer - 0.001f, to);
                Vector3 footA = At(0.975f, outer - 0.022f, from), footB = At(0.975f, outer - 0.022f, to);
                mesh.Quad(a, b, At(0.60f, outer, to), At(0.60f, outer, from), Surface.Rubber);
                mesh.Quad(footA, footB, b, a, Surface.Rubber);
                AddCheek(mesh, footA, a, At(0.86f, groove - 0.004f, from), a - b);
                AddCheek(mesh, footB, b, At(0.86f, groove - 0.004f, to), b - a);
            }
        }
    }

    /// <summary>The end of a block, which looks into the groove to the next one.</summary>
    static void AddCheek(MeshBuilder mesh, Vector3 foot, Vector3 top, Vector3 floor, Vector3 towards)
    {
        bool faces = Vector3.Dot(Vector3.Cross(top - foot, floor - foot), towards) > 0;
        mesh.Quad(foot, faces ? top : floor, floor, faces ? floor : top, Surface.Rubber, Tint.Grey(1, 0.3f));
    }

    /// <summary>The maker's name, twice, in the white of old chalk. It reads the same in a mirror.</summary>
    static void AddName(MeshBuilder mesh, float sidewall)
    {
        const float highest = 0.029f; // metres; larger letters would have more corners than those of a low tyre, with which this one is blended
        float middle = RimRadius + sidewall * 0.46f, height = MathF.Min(sidewall * 0.36f, highest);
        var bar = new Bar(height * 0.085f, -0.001f, 0.0022f, Surface.Line, Tint.Grey(0.42f));
        foreach (float turn in (ReadOnlySpan<float>)[0, MathF.PI])
            mesh.Write(at => new(Point(HalfWidth * 1.034f, middle + at.Y, turn - at.X / middle), Vector3.UnitX), "OTAVATO", Vector2.Zero,
                height, 1.7f, bar);
    }
}
