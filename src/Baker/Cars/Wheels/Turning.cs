using System.Numerics;
using Kestrava.Baker.Shapes;

namespace Kestrava.Baker.Cars.Wheels;

/// <summary>Places round the axle of a wheel, which lies along x.</summary>
static class Turning
{
    public static Vector3 Point(float x, float radius, float angle)
    {
        var (sin, cos) = MathF.SinCos(angle);
        return new(x, radius * cos, radius * sin);
    }

    public static float RadiusOf(Vector3 place) => MathF.Sqrt(place.Y * place.Y + place.Z * place.Z);

    /// <summary>A round plate without a seam that looks towards +x; <paramref name="height"/> tells its x at each radius.</summary>
    public static Skin Plate(float inner, float outer, int around, int rows, Func<float, float> height, float tolerance)
    {
        var plate = new Skin { Tolerance = tolerance };
        for (int row = 0; row <= rows; row++)
        {
            float radius = float.Lerp(outer, inner, row / (float)rows);
            for (int i = 0; i < around; i++)
            {
                plate.Points.Add(Point(height(radius), radius, i * MathF.Tau / around));
                if (row == rows) continue;
                int a = row * around + i, b = row * around + (i + 1) % around;
                plate.Corners.AddRange([a, b, b + around, a, b + around, a + around]);
            }
        }
        plate.FindNormals();
        return plate;
    }
}
