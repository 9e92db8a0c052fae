using System.Numerics;
using System.Runtime.Intrinsics;

namespace Kestrava.Engine.Physics;

/// <summary>Four boxes that one instruction compares at once.</summary>
struct FourBoxes
{
    Vector128<float> lowX, lowY, lowZ, highX, highY, highZ;

    public void Set(int box, Vector3 low, Vector3 high)
    {
        (lowX, lowY, lowZ) = (lowX.WithElement(box, low.X), lowY.WithElement(box, low.Y), lowZ.WithElement(box, low.Z));
        (highX, highY, highZ) = (highX.WithElement(box, high.X), highY.WithElement(box, high.Y), highZ.WithElement(box, high.Z));
    }

    /// <summary>The box around all four.</summary>
    public readonly (Vector3 Low, Vector3 High) Around()
    {
        var (low, high) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        for (int i = 0; i < 4; i++)
            (low, high) = (Vector3.Min(low, new(lowX[i], lowY[i], lowZ[i])), Vector3.Max(high, new(highX[i], highY[i], highZ[i])));
        return (low, high);
    }

    /// <summary>A bit for each that touches a box.</summary>
    public readonly uint Touch(Vector3 low, Vector3 high) =>
        (Vector128.LessThanOrEqual(lowX, Vector128.Create(high.X)) & Vector128.LessThanOrEqual(Vector128.Create(low.X), highX)
            & Vector128.LessThanOrEqual(lowY, Vector128.Create(high.Y)) & Vector128.LessThanOrEqual(Vector128.Create(low.Y), highY)
            & Vector128.LessThanOrEqual(lowZ, Vector128.Create(high.Z)) & Vector128.LessThanOrEqual(Vector128.Create(low.Z), highZ))
        .ExtractMostSignificantBits();

    /// <summary>A bit for each box that lies on a path, and how far along it the box begins.</summary>
    public readonly uint Meet(in Path path, float reach, out Vector128<float> entries)
    {
        Vector128<float> x0 = (lowX - path.LowX) * path.SlowX, x1 = (highX - path.HighX) * path.SlowX,
            y0 = (lowY - path.LowY) * path.SlowY, y1 = (highY - path.HighY) * path.SlowY,
            z0 = (lowZ - path.LowZ) * path.SlowZ, z1 = (highZ - path.HighZ) * path.SlowZ;
        entries = Vector128.MaxNative(Vector128.MaxNative(Vector128.MinNative(x0, x1), Vector128.MinNative(y0, y1)),
            Vector128.MaxNative(Vector128.MinNative(z0, z1), Vector128<float>.Zero));
        var exits = Vector128.MinNative(Vector128.MinNative(Vector128.MaxNative(x0, x1), Vector128.MaxNative(y0, y1)),
            Vector128.MinNative(Vector128.MaxNative(z0, z1), Vector128.Create(reach)));
        return Vector128.LessThanOrEqual(entries, exits).ExtractMostSignificantBits();
    }
}

/// <summary>
/// A straight path, prepared for <see cref="FourBoxes"/>. The boxes are enlarged by half the size of the moving object, which can then be treated as a point.
/// </summary>
readonly struct Path
{
    public readonly Vector128<float> LowX, LowY, LowZ, HighX, HighY, HighZ, SlowX, SlowY, SlowZ;

    public Path(Vector3 from, Vector3 way, Vector3 halfSize)
    {
        var (low, high) = (from + halfSize, from - halfSize);
        (LowX, LowY, LowZ) = (Vector128.Create(low.X), Vector128.Create(low.Y), Vector128.Create(low.Z));
        (HighX, HighY, HighZ) = (Vector128.Create(high.X), Vector128.Create(high.Y), Vector128.Create(high.Z));
        (SlowX, SlowY, SlowZ) = (Slowness(way.X), Slowness(way.Y), Slowness(way.Z));

        static Vector128<float> Slowness(float speed) => Vector128.Create(1 / (MathF.Abs(speed) < 1e-12f ? 1e-12f : speed));
    }
}
