using System.Numerics;
using System.Runtime.Intrinsics;

namespace Kestrava.Engine.Physics;

/// <summary>Four parallel rays, all tested by the same instructions. Like <see cref="Ray"/>, they hit only the fronts of triangles.</summary>
struct FourRays(ReadOnlySpan<Vector3> from, Vector3 way, ReadOnlySpan<float> reaches)
{
    readonly Vector4 x = new(from[0].X, from[1].X, from[2].X, from[3].X), y = new(from[0].Y, from[1].Y, from[2].Y, from[3].Y),
        z = new(from[0].Z, from[1].Z, from[2].Z, from[3].Z);

    /// <summary>How far each ray gets, in multiples of its direction.</summary>
    public Vector4 Reach { get; private set; } = new(reaches);

    /// <summary>A bit for each ray that hits the triangle within its reach. The ray is then shortened to that point.</summary>
    public uint Meet(in Triangle triangle)
    {
        Vector3 toB = triangle.B - triangle.A, toC = triangle.C - triangle.A, across = Vector3.Cross(way, toC);
        float facing = Vector3.Dot(toB, across); // negative for a back
        if (facing <= 0) return 0;
        Vector4 fromX = x - new Vector4(triangle.A.X), fromY = y - new Vector4(triangle.A.Y), fromZ = z - new Vector4(triangle.A.Z), least = new(-Ray.Beside);
        Vector4 b = Along(across / facing), c = Along(Vector3.Cross(toB, way) / facing), far = Along(Vector3.Cross(toB, toC) / facing);
        var meets = Vector4.GreaterThanOrEqual(b, least).AsVector128() & Vector4.GreaterThanOrEqual(c, least).AsVector128()
            & Vector4.LessThanOrEqual(b + c, Vector4.One - least).AsVector128()
            & Vector4.GreaterThanOrEqual(far, Vector4.Zero).AsVector128() & Vector4.LessThan(far, Reach).AsVector128();
        Reach = Vector4.ConditionalSelect(meets.AsVector4(), far, Reach);
        return meets.ExtractMostSignificantBits();

        Vector4 Along(Vector3 axis) => fromX * axis.X + fromY * axis.Y + fromZ * axis.Z;
    }
}
