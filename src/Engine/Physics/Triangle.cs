using System.Numerics;
using Jitter2.Collision;
using Jitter2.LinearMath;

namespace Kestrava.Engine.Physics;

/// <summary>A triangle of a <see cref="CollisionMesh"/>, in the form in which the physics library expects shapes.</summary>
readonly record struct Triangle(Vector3 A, Vector3 B, Vector3 C) : ISupportMappable
{
    public Vector3 Middle => (A + B + C) / 3;
    public Vector3 Front => Vector3.Normalize(Vector3.Cross(B - A, C - A));

    public void SupportMap(in JVector direction, out JVector result)
    {
        var way = direction.ToVector();
        float a = Vector3.Dot(A, way), b = Vector3.Dot(B, way), c = Vector3.Dot(C, way);
        result = (a >= b && a >= c ? A : b >= c ? B : C).ToJitter();
    }

    public void GetCenter(out JVector point) => point = Middle.ToJitter();
}

/// <summary>Something that moves in a straight line until it meets a triangle.</summary>
interface IMover
{
    /// <summary>Whether it hits the triangle within its reach, which is then shortened to that point.</summary>
    bool Meets(in Triangle triangle, ref float reach);
}

/// <summary>Hits only the fronts of triangles.</summary>
readonly struct Ray(Vector3 from, Vector3 way) : IMover
{
    public const float Beside = 1e-5f; // fraction of a triangle by which a ray may miss it; otherwise it could slip through between two

    public bool Meets(in Triangle triangle, ref float reach)
    {
        Vector3 toB = triangle.B - triangle.A, toC = triangle.C - triangle.A, across = Vector3.Cross(way, toC);
        float facing = Vector3.Dot(toB, across); // negative for a back
        if (facing <= 0) return false;
        var start = from - triangle.A;
        float b = Vector3.Dot(start, across) / facing;
        var turned = Vector3.Cross(start, toB);
        float c = Vector3.Dot(way, turned) / facing, far = Vector3.Dot(toC, turned) / facing;
        if (b < -Beside || c < -Beside || b + c > 1 + Beside || far < 0 || far >= reach) return false;
        reach = far;
        return true;
    }
}

/// <summary>A moving shape. It hits triangles from either side.</summary>
struct Sweep<T>(T shape, JQuaternion turn, JVector from, JVector way) : IMover where T : ISupportMappable
{
    public JVector OnShape, OnTriangle, Normal;

    public bool Meets(in Triangle triangle, ref float reach)
    {
        if (!NarrowPhase.Sweep(shape, triangle, turn, JQuaternion.Identity, from, JVector.Zero, way, JVector.Zero,
                out var onShape, out var onTriangle, out var normal, out float far) || far >= reach) return false;
        (OnShape, OnTriangle, Normal, reach) = (onShape, onTriangle, normal, far);
        return true;
    }
}
