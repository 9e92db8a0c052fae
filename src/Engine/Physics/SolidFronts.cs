using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Kestrava.Engine.Physics;

/// <summary>
/// Ground and walls push only what is in front of them. A fast car's nose may reach through a trunk; its far side would hold the car there
/// for ever.
/// </summary>
sealed class SolidFronts : INarrowPhaseFilter
{
    readonly TriangleEdgeCollisionFilter edges = new(); // lets cars slide over the seams between triangles

    public bool Filter(RigidBodyShape shapeA, RigidBodyShape shapeB, ref JVector pointA, ref JVector pointB, ref JVector normal, ref float penetration) =>
        !IsBehind(shapeA, shapeB) && !IsBehind(shapeB, shapeA) && edges.Filter(shapeA, shapeB, ref pointA, ref pointB, ref normal, ref penetration);

    static bool IsBehind(RigidBodyShape wall, RigidBodyShape other)
    {
        if (wall is not TriangleShape triangle || other.RigidBody is not { } body) return false;
        triangle.GetWorldVertices(out var corner, out _, out _);
        var front = JVector.Transform(triangle.Mesh.Indices[triangle.Index].Normal, triangle.RigidBody!.Orientation);
        return JVector.Dot(body.Position - corner, front) < 0;
    }
}
