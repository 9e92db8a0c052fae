/*
 * Builds the mesh of one small lamp, a plastic housing with neon faces that stand out a little in
 * front of it. Build chooses the shape by kind, and level lowers the detail from 0 upwards until
 * level 2 gives an empty mesh.
 */
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>Small lamps that flash in the colour of their owner: a round eye, a bar of three, a frame of light.</summary>
static class Strobes
{
    public const int Count = 3;
    public static readonly uint Off = Tint.Grey(0); // all their light comes from the material

    public static MeshBuilder Build(int kind, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        int around = level == 0 ? 20 : 8;
        if (kind == 0)
        {
            mesh.Lathe([new(-0.01f, 0.029f), new(0.014f, 0.029f), new(0.018f, 0.026f), new(0.014f, 0.022f)], around, Surface.Plastic, Fitting.AlongZ);
            // Begins at radius 0.022, where the housing's rim ends, so no gap shows between them.
            mesh.Lathe([new(0.012f, 0.022f), new(0.017f, 0.015f), new(0.019f, 0)], around, Surface.Neon, Fitting.AlongZ, tint: Off);
            return mesh;
        }
        float wide = kind == 1 ? 0.062f : 0.055f, tall = kind == 1 ? 0.016f : 0.024f;
        mesh.RoundBox(new(0, 0, 0.004f), new(wide, tall, 0.012f), 0.006f, Surface.Plastic, steps: level == 0 ? 2 : 1);
        if (kind == 1)
        {
            // Sizes are halves: lamps 0.031 wide stand 0.037 apart, which leaves 0.006 of housing
            // between them.
            for (int i = -1; i <= 1; i++)
                mesh.RoundBox(new(i * 0.037f, 0, 0.014f), new(0.0155f, 0.009f, 0.005f), 0.004f, Surface.Neon, steps: 1, tint: Off);
            return mesh;
        }
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            // The uprights reach 0.016 up and down, just to the middle of these bars, so the
            // corners close.
            mesh.RoundBox(new(0, side * 0.016f, 0.015f), new(0.048f, 0.003f, 0.004f), 0.003f, Surface.Neon, steps: 1, tint: Off);
            mesh.RoundBox(new(side * 0.045f, 0, 0.015f), new(0.003f, 0.016f, 0.004f), 0.003f, Surface.Neon, steps: 1, tint: Off);
        }
        return mesh;
    }
}
