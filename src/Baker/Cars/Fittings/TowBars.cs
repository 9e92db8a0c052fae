/*
 * Builds the mesh of one towing fitting, chosen by kind. The two balls share their last steps:
 * each branch makes its own support and leaves in top the point where collar and ball are set. The
 * loop goes its own way through AddLoop, and level 2 gives an empty mesh.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>A bolted ball, a ball on a swan's neck, and the red loop of a racing car.</summary>
static class TowBars
{
    public const int Count = 3;

    public static MeshBuilder Build(int kind, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        int around = level == 0 ? 14 : 6;
        if (kind == 2)
        {
            AddLoop(mesh, around);
            return mesh;
        }
        Vector3 root = new(0, -0.035f, -0.12f), knee = new(0, -0.045f, 0.06f), neck = new(0, -0.02f, 0.115f), top = new(0, 0.025f, 0.125f);
        if (kind == 0)
        {
            // a shelf, and the ball screwed through it
            mesh.RoundBox(new(0, -0.03f, 0), new(0.030f, 0.008f, 0.13f), 0.006f, Surface.Plastic, steps: 1);
            mesh.RoundBox(new(0, -0.035f, -0.03f), new(0.05f, 0.045f, 0.008f), 0.005f, Surface.Plastic, steps: 1);
            foreach (int side in (ReadOnlySpan<int>)[-1, 1])
                mesh.Tube(new(side * 0.036f, -0.008f, -0.025f), new(side * 0.036f, -0.008f, -0.012f), 0.008f, Surface.Chrome, 6);
            mesh.Tube(new(0, -0.045f, 0.10f), new(0, 0.015f, 0.10f), 0.013f, Surface.Chrome, around);
            // Lies 0.003 below the bolt's end, so the collar closes around the bolt.
            top = new(0, 0.012f, 0.10f);
        }
        else
        {
            mesh.Tube(root, knee, 0.021f, Surface.Plastic, around);
            // Each piece starts where the last one ended and grows thinner, down to 0.013 under
            // the ball.
            mesh.Tube(knee, neck, 0.020f, Surface.Plastic, around, 0.018f);
            mesh.Tube(neck, top, 0.018f, Surface.Plastic, around, 0.013f);
        }
        mesh.Tube(top, top + new Vector3(0, 0.007f, 0), 0.021f, Surface.Chrome, around);
        // Rounded by its full half size, the box becomes a ball; its lowest point, 0.003 above
        // top, sinks into the collar, which is 0.007 high.
        mesh.RoundBox(top + new Vector3(0, 0.028f, 0), new(0.025f), 0.025f, Surface.Chrome, steps: level == 0 ? 4 : 1);
        return mesh;
    }

    static void AddLoop(MeshBuilder mesh, int around)
    {
        const float reach = 0.11f, tall = 0.034f;
        var red = Tint.Of(0.95f, 0.05f, 0.03f);
        var line = new Vector2[around + 1];
        for (int i = 0; i <= around; i++)
        {
            // Half a turn from -90 to 90 degrees, as points of z and y. The cosine is about zero
            // only at the two ends, and there z jumps back to -0.066, which draws both arms
            // towards the car.
            var (sin, cos) = MathF.SinCos(MathF.PI * (i / (float)around - 0.5f));
            line[i] = new(reach * (cos > 0.02f ? 0.62f + 0.38f * cos : -0.6f), -0.03f - sin * tall);
        }
        Fitting.Bend(mesh, 0, line, 0.020f, 0.005f, Surface.Enamel, red);
        mesh.Tube(new(-0.03f, -0.03f, -0.01f), new(0.03f, -0.03f, -0.01f), 0.012f, Surface.Chrome, 8);
    }
}
