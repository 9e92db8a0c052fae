/*
 * Builds the meshes of a car flag, pole and cloth apart, which Fitting.All hands out under
 * separate names. The shared measures keep them together: the cloth spans heights from 0.24 to
 * 0.52 and the pole ends at 0.535. A higher level means a coarser mesh.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>A pole for the wing of a car, and the cloth that waves behind it.</summary>
static class Flags
{
    const float Low = 0.24f, Width = 0.42f, Height = 0.28f; // metres

    public static MeshBuilder BuildPole(int level)
    {
        var mesh = new MeshBuilder();
        // The coarsest pole is an empty mesh, not null; the cloth remains.
        if (level == 2) return mesh;
        int around = level == 0 ? 10 : 4;
        mesh.Lathe([new(-0.012f, 0.026f), new(0.010f, 0.024f), new(0.020f, 0.010f), new(0.035f, 0.007f)], around, Surface.Plastic, Fitting.AlongY);
        mesh.Tube(Vector3.Zero, new(0, Low + Height + 0.015f, 0), 0.0055f, Surface.Chrome, around, 0.004f);
        mesh.RoundBox(new(0, Low + Height + 0.022f, 0), new(0.010f), 0.010f, Surface.Chrome, steps: level == 0 ? 2 : 1);
        return mesh;
    }

    /// <summary>From the pole along +x; its face looks towards −z.</summary>
    public static MeshBuilder BuildCloth(int level)
    {
        var mesh = new MeshBuilder();
        int columns = level switch { 0 => 16, 1 => 8, _ => 2 }, rows = level switch { 0 => 8, 1 => 4, _ => 1 };
        for (uint row = 0; row <= rows; row++)
        {
            for (uint column = 0; column <= columns; column++)
            {
                float u = column / (float)columns, v = row / (float)rows;
                // The vertex above has not been added yet; its index follows from a row holding
                // columns + 1 vertices. Level 0 gives 17 × 9 vertices and 256 triangles.
                uint a = mesh.Add(new(0.006f + u * Width, Low + v * Height, 0), -Vector3.UnitZ, new(u, v), Surface.Cloth), above = a + (uint)columns + 1;
                if (row == rows || column == columns) continue;
                mesh.Triangle(a, above, above + 1);
                mesh.Triangle(a, above + 1, a + 1);
            }
        }
        return mesh;
    }
}
