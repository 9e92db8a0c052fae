using System.Numerics;

namespace Kestrava.Baker.Cars.Wheels;

/// <summary>Places round the axle of a wheel, which lies along x.</summary>
static class Turning
{
    public static Vector3 Point(float x, float radius, float angle)
    {
        var (sin, cos) = MathF.SinCos(angle);
        return new(x, radius * cos, radius * sin);
    }
}
