/*
 * Builds the steering wheel around the origin, in the plane z = 0 with the driver on the side of
 * negative z, and places it with one pose that tilts it and moves it to its spot in the cabin.
 * Rim, cushion, spokes, keys and paddles go into the wheel's own mesh. The column and its levers
 * use the same pose but go into the interior mesh, so they stay in line with the wheel without
 * turning.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Cabin;

/// <summary>A leather rim with a cushion in the middle, spokes and keys. It is a part of its own, because it turns.</summary>
static class SteeringWheel
{
    const float Grip = 0.0150f; // radius of the rim's section

    public static void Add(CabinPlan plan, DashDesign style, MeshBuilder wheel, MeshBuilder interior)
    {
        // the driver looks along z; the column leans
        var pose = Matrix4x4.CreateRotationX(CabinPlan.WheelTilt) * Matrix4x4.CreateTranslation(plan.SteeringWheel);
        AddRim(wheel, pose, style.FlatWheel);
        wheel.RoundBox(new(0, 0.004f, -0.004f), new(0.060f, 0.048f, 0.020f), 0.019f, Surface.Dash, pose, 3);
        // Sunk 1 mm into the cushion, whose face is at z = -0.024, and standing 2 mm out of it.
        wheel.RoundBox(new(0, 0.006f, -0.0245f), new(0.015f, 0.011f, 0.0015f), 0.0015f, Surface.Chrome, pose, 1);
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            // The spoke starts at x = 0.050, inside the cushion that reaches to 0.060, so the
            // joint is covered.
            wheel.RoundBox(new(side * 0.112f, 0.010f, 0), new(0.062f, 0.019f, 0.008f), 0.007f, Surface.Dash, pose, 1);
            wheel.RoundBox(new(side * 0.092f, 0.012f, -0.0075f), new(0.024f, 0.012f, 0.003f), 0.003f, Surface.Gap, pose, 1);
            // paddles
            wheel.RoundBox(new(side * 0.118f, 0.012f, 0.034f), new(0.022f, 0.038f, 0.003f), 0.003f, Surface.Steel, pose, 1,
                Tint.Grey(0.35f));
        }
        // The third spoke is a pair of thin bars side by side, running down from inside the
        // cushion.
        if (style.Spokes == 3)
        {
            foreach (int side in (ReadOnlySpan<int>)[-1, 1])
                wheel.RoundBox(new(side * 0.026f, -0.098f, 0), new(0.008f, 0.066f, 0.006f), 0.005f, Surface.Steel, pose, 1,
                    Tint.Grey(0.6f));
        }
        AddColumn(interior, pose);
    }

    static void AddRim(MeshBuilder mesh, Matrix4x4 pose, bool flat)
    {
        const int around = 44, section = 10;
        var rings = new Vector3[around + 1, section];
        Vector3 Along(float angle)
        {
            var (sin, cos) = MathF.SinCos(angle);
            float y = cos * CabinPlan.WheelRadius;
            // Angle 0 is the top. For a flat wheel, points below -0.142 are lifted straight up to
            // that height while x stays, which turns the lowest arc into a straight piece.
            return new(sin * CabinPlan.WheelRadius, flat ? MathF.Max(y, -0.142f) : y, 0);
        }
        // One column and one row more than there are steps, so the last lies on the first and
        // closes the ring: i = 44 gives a full turn again.
        var grid = Skin.Grid(around + 1, section + 1, (i, k) =>
        {
            float angle = i * MathF.Tau / around;
            var outwards = Vector3.Normalize(Along(angle));
            var (sin, cos) = MathF.SinCos(k * MathF.Tau / section);
            return Along(angle) + (outwards * cos - Vector3.UnitZ * sin) * Grip;
        });
        // the seams of a ring share their normals
        for (int i = 0; i <= around; i++)
            grid.Normals[section * (around + 1) + i] = grid.Normals[i] =
            Vector3.Normalize(grid.Normals[i] + grid.Normals[section * (around + 1) + i]);
        // Now the seam around the length of the rim. Since the loop before has made the first and
        // last rows equal, the four corners that are one point end up with one normal.
        for (int k = 0; k <= section; k++)
        {
            // Normals lie row by row with 45 in each: k = 10 runs from 450 to 494.
            int first = k * (around + 1), last = first + around;
            grid.Normals[first] = grid.Normals[last] = Vector3.Normalize(grid.Normals[first] + grid.Normals[last]);
        }
        // The rim is finished in local space first; the pose is applied to the whole of it when it
        // is appended.
        var ring = new MeshBuilder();
        grid.To(ring, Surface.Seat, tint: Tint.Grey(0.7f));
        mesh.Append(ring, pose);
    }

    /// <summary>The column and its two levers do not turn.</summary>
    static void AddColumn(MeshBuilder mesh, Matrix4x4 pose)
    {
        mesh.Tube(Vector3.Transform(new(0, 0, 0.022f), pose), Vector3.Transform(new(0, 0, 0.24f), pose), 0.036f, Surface.Plastic, 12);
        // Each lever begins about 32 mm from the axis, inside the column's radius of 36 mm, so its
        // root is hidden.
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            mesh.Tube(Vector3.Transform(new(side * 0.03f, 0.012f, 0.055f), pose),
                Vector3.Transform(new(side * 0.165f, 0.026f, 0.050f), pose), 0.007f, Surface.Plastic, 8, 0.0085f);
    }
}
