using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>The ends of exhausts: plain, wide with a rolled edge, flat, twin, and titanium that the heat has coloured.</summary>
static class Exhausts
{
    public const int Count = 5;

    // heat colours of titanium, from the car outwards
    static readonly uint[] heat = [Tint.Of(0.95f, 0.90f, 0.82f), Tint.Of(0.95f, 0.72f, 0.32f), Tint.Of(0.62f, 0.30f, 0.62f), Tint.Of(0.22f, 0.34f, 0.95f)];

    public static MeshBuilder Build(int kind, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        switch (kind)
        {
            case 0: AddPipe(mesh, level, 0.040f, 0.003f, 0); break;
            case 1: AddPipe(mesh, level, 0.054f, 0.007f, 0.25f); break;
            case 2: AddPipe(mesh, level, 0.070f, 0.005f, 0.15f, flat: 0.52f); break;
            case 3:
                foreach (int side in (ReadOnlySpan<int>)[-1, 1]) AddPipe(mesh, level, 0.038f, 0.005f, 0.35f, at: side * 0.044f);
                break;
            default: AddPipe(mesh, level, 0.052f, 0.0025f, 0.30f, tints: heat); break;
        }
        return mesh;
    }

    /// <param name="lip">how thick its rolled edge is</param>
    /// <param name="slant">how far the upper edge stands out beyond the lower one, for each metre of height</param>
    static void AddPipe(MeshBuilder mesh, int level, float r, float lip, float slant, float flat = 1, float at = 0, uint[]? tints = null)
    {
        const float start = -0.16f, end = 0.05f;
        const float soot = 0.025f, floor = 0.014f; // where the soot begins and ends; both lie outside the skin, which has no holes for pipes
        int around = level == 0 ? 28 : 8;
        var slanted = new Matrix4x4(1, 0, 0, 0, 0, 1, slant, 0, 0, 0, 1, 0, 0, 0, 0, 1);
        var pose = Fitting.AlongZ * Matrix4x4.CreateScale(1, flat, 1) * slanted * Matrix4x4.CreateTranslation(at, 0, 0);
        tints ??= [Tint.White];
        for (int i = 0; i < tints.Length; i++)
        {
            float From(int part) => float.Lerp(start, end, part / (float)tints.Length);
            mesh.Lathe([new(From(i), r), new(From(i + 1), r)], around, Surface.Chrome, pose, tint: tints[i]);
        }
        uint edge = tints[^1];
        mesh.Lathe([new(end, r), new(end + lip, r - lip * 0.3f), new(end + lip, r - lip * 0.8f), new(end, r - lip - 0.002f),
            new(soot, r - lip - 0.004f)], around, Surface.Chrome, pose, tint: edge);
        // soot inside, and the narrower pipe behind
        mesh.Lathe([new(soot, r - lip - 0.004f), new(floor, r - lip - 0.006f), new(floor, r * 0.55f)], around, Surface.Steel, pose,
            tint: Tint.Grey(0.06f, 0.4f));
        mesh.Lathe([new(floor + 0.004f, r * 0.58f), new(floor + 0.004f, 0)], around, Surface.Gap, pose, tint: Tint.Grey(1, 0.05f));
    }
}
