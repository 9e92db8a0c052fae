/*
 * Builds three kinds of roof light as meshes around the origin, with the width set by Half. Build
 * adds the two feet that the kinds share and then passes the same mesh on to one method per kind,
 * which appends its own parts. The level runs from 0, the finest, upwards: it lowers the steps and
 * sides of round shapes and leaves small parts out.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>Light for the roof: a row of cells, four round lamps on a tube, an amber beacon bar.</summary>
static class LightBars
{
    public const int Count = 3;
    const float Half = 0.50f; // metres: half its width

    public static MeshBuilder Build(int kind, int level)
    {
        var mesh = new MeshBuilder();
        // The feet stand at ±0.41 and are left out from level 2 on.
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            if (level < 2) mesh.RoundBox(new(side * Half * 0.82f, 0.005f, 0), new(0.014f, 0.05f, 0.03f), 0.006f, Surface.Plastic, steps: 1);
        // Kinds other than 0 and 1 end up as beacons, so a new kind needs its own branch as well
        // as a higher Count.
        if (kind == 0) AddCells(mesh, level);
        else if (kind == 1) AddRoundLamps(mesh, level);
        else AddBeacons(mesh, level);
        return mesh;
    }

    static void AddCells(MeshBuilder mesh, int level)
    {
        const int cells = 14;
        var middle = new Vector3(0, 0.075f, 0);
        mesh.RoundBox(middle, new(Half, 0.036f, 0.035f), 0.012f, Surface.Plastic, steps: level == 0 ? 2 : 1);
        // From level 1 on a single glowing strip stands in for the 14 reflectors. Its front lies
        // at 0.038, 3 mm before the housing, so that the two faces don't coincide.
        if (level > 0)
        {
            mesh.RoundBox(middle + new Vector3(0, 0, 0.034f), new(Half - 0.02f, 0.024f, 0.004f), 0.003f, Surface.HeadGlow, steps: 1);
            return;
        }
        for (int i = 0; i < cells; i++)
        {
            // Spreads the cells evenly about the middle, 0.97 / 14 = 0.069 apart, so the first and
            // last sit at ±0.45.
            float x = (i - (cells - 1) / 2f) * (Half * 2 - 0.03f) / cells;
            // The order matters: the turn to z comes first, then the move to the cell's place.
            var pose = Fitting.AlongZ * Matrix4x4.CreateTranslation(x, middle.Y, 0.050f);
            mesh.Lathe([new(0.003f, 0.030f), new(-0.010f, 0.016f), new(-0.014f, 0.011f)], 12, Surface.Chrome, pose);
            mesh.Lathe([new(-0.012f, 0.012f), new(-0.006f, 0.008f), new(-0.005f, 0)], 10, Surface.HeadGlow, pose);
        }
        for (int i = -5; i <= 5; i++) // fins behind, for the heat
            mesh.Box(new(i * 0.085f - 0.002f, middle.Y - 0.030f, -0.050f), new(i * 0.085f + 0.002f, middle.Y + 0.030f, -0.034f), Surface.Plastic);
    }

    static void AddRoundLamps(MeshBuilder mesh, int level)
    {
        int around = level == 0 ? 24 : 8;
        mesh.Tube(new(-Half, 0.045f, -0.03f), new(Half, 0.045f, -0.03f), 0.017f, Surface.Chrome, level == 0 ? 12 : 5);
        foreach (float x in (ReadOnlySpan<float>)[-0.37f, -0.125f, 0.125f, 0.37f])
        {
            var pose = Fitting.AlongZ * Matrix4x4.CreateTranslation(x, 0.145f, 0);
            mesh.Lathe([new(-0.075f, 0), new(-0.068f, 0.045f), new(-0.02f, 0.088f), new(0.02f, 0.094f)], around, Surface.Lens, pose, tint: Tint.Grey(0.25f));
            mesh.Lathe([new(0.02f, 0.094f), new(0.028f, 0.092f), new(0.028f, 0.084f), new(0.012f, 0.080f)], around, Surface.Chrome, pose);
            mesh.Lathe([new(0.014f, 0.081f), new(0.022f, 0.045f), new(0.024f, 0)], around, Surface.HeadGlow, pose, tint: Tint.Of(1, 0.93f, 0.72f));
            // The coarser levels stop here, without the stands and the cross bars before the
            // glass.
            if (level > 0) continue;
            mesh.Tube(new(x, 0.045f, -0.03f), new(x, 0.075f, -0.03f), 0.010f, Surface.Chrome, 8);
            mesh.RoundBox(new(x, 0.145f, 0.027f), new(0.078f, 0.004f, 0.003f), 0.002f, Surface.Plastic, steps: 1);
            mesh.RoundBox(new(x, 0.145f, 0.027f), new(0.004f, 0.078f, 0.003f), 0.002f, Surface.Plastic, steps: 1);
        }
    }

    static void AddBeacons(MeshBuilder mesh, int level)
    {
        mesh.RoundBox(new(0, 0.045f, 0), new(Half, 0.014f, 0.10f), 0.012f, Surface.Plastic, steps: level == 0 ? 2 : 1);
        mesh.RoundBox(new(0, 0.085f, 0), new(0.11f, 0.034f, 0.088f), 0.016f, Surface.Enamel, steps: level == 0 ? 2 : 1, tint: Tint.Grey(0.9f));
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            for (int i = 0; i < 3; i++)
            {
                // Gives 0.17, 0.295 and 0.42 on both sides. With a half width of 0.058 the lamps
                // clear the middle box, which ends at 0.11, and stay within Half.
                float x = side * (0.17f + i * 0.125f);
                // The middle lamp of each side takes the neon surface and the tint that strobes
                // have when they are off.
                bool isStrobe = i == 1;
                mesh.RoundBox(new(x, 0.085f, 0), new(0.058f, 0.032f, 0.086f), 0.018f, isStrobe ? Surface.Neon : Surface.Indicator,
                    steps: level == 0 ? 2 : 1, tint: isStrobe ? Strobes.Off : Tint.White);
            }
    }
}
