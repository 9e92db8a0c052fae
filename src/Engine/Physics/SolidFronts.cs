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

    const float Deep = 0.15f;      // metres
    const float SteepFront = 0.5f; // how little a wall's front faces up

    public bool Filter(RigidBodyShape shapeA, RigidBodyShape shapeB, ref JVector pointA, ref JVector pointB, ref JVector normal, ref float penetration)
    {
        if (IsBehind(shapeA, shapeB) || IsBehind(shapeB, shapeA) || !edges.Filter(shapeA, shapeB, ref pointA, ref pointB, ref normal, ref penetration)) return false;
        if (penetration > Deep)
        {
            float way = JVector.Dot(normal, pointA - pointB) < 0 ? -1 : 1;
            PushBack(shapeA, shapeB, way, ref normal, ref penetration);
            PushBack(shapeB, shapeA, -way, ref normal, ref penetration);
        }
        return true;
    }

    /// <summary>
    /// What reaches far through a wall goes back the way it came. The shortest way out would lead up a trunk, or to one of its sides, where the
    /// next face pushes against it.
    /// </summary>
    static void PushBack(RigidBodyShape wall, RigidBodyShape other, float way, ref JVector normal, ref float penetration)
    {
        if (wall is not TriangleShape triangle || other.RigidBody is not { } body) return;
        var front = FrontOf(triangle, out var corner);
        if (MathF.Abs(front.Y) > SteepFront) return;
        other.SupportMap(JVector.ConjugatedTransform(-front, body.Orientation), out var farthest);
        normal = way * front;
        penetration = JVector.Dot(corner - body.Position - JVector.Transform(farthest, body.Orientation), front);
    }

    static bool IsBehind(RigidBodyShape wall, RigidBodyShape other) => wall is TriangleShape triangle && other.RigidBody is { } body
        && FrontOf(triangle, out var corner) is var front && JVector.Dot(body.Position - corner, front) < 0;

    static JVector FrontOf(TriangleShape triangle, out JVector corner)
    {
        triangle.GetWorldVertices(out corner, out _, out _);
        return JVector.Transform(triangle.Mesh.Indices[triangle.Index].Normal, triangle.RigidBody!.Orientation);
    }
}
