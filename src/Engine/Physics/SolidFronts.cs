using System.Numerics;

namespace Kestrava.Engine.Physics;

/// <summary>
/// Ground and walls push only what is in front of them. The nose of a fast car may reach through a tree trunk; if the far side pushed too, the car would be
/// stuck there for ever.
/// </summary>
static class SolidFronts
{
    const float Deep = 0.15f;      // metres
    const float SteepFront = 0.5f; // the most that the front of a wall may face up or down
    const float Seam = 0.01f;      // metres from an edge within which the next triangle is considered too
    const float Same = 0.999f;     // cosine between directions that count as the same, 2.5 degrees
    const float AlongSeam = 0.5f;  // pushes with a smaller part across the edge are ignored

    public static bool IsBehind(in Triangle triangle, Vector3 place) => Vector3.Dot(place - triangle.A, triangle.Front) < 0;

    /// <summary>The direction in which a triangle pushes out what has reached through it, or null if it does not push.</summary>
    public static Vector3? WayOut(CollisionMesh mesh, int triangle, Vector3 point, Vector3 push, float depth)
    {
        var front = mesh[triangle].Front;
        if (Vector3.Dot(push, front) < -Same) return null;
        if (mesh.FrontBeyondEdge(triangle, point, Seam) is { } beyond)
        {
            if (SlideOverSeam(front, beyond, push) is not { } along) return null;
            push = along;
        }
        // for something so deep inside, the shortest way out leads up the trunk, or to one of its sides, where the next face pushes back
        return depth > Deep && MathF.Abs(front.Y) <= SteepFront ? front : push;
    }

    /// <summary>At an edge, a push must point somewhere between the fronts of both triangles. Otherwise a car would trip over every seam in the road.</summary>
    static Vector3? SlideOverSeam(Vector3 front, Vector3 beyond, Vector3 push)
    {
        float bend = Vector3.Dot(front, beyond);
        if (bend > Same) return front;
        if (bend < -Same) return push; // both sides of a board
        var edge = Vector3.Normalize(Vector3.Cross(front, beyond));
        push -= Vector3.Dot(push, edge) * edge;
        if (push.Length() < AlongSeam) return null;
        push = Vector3.Normalize(push);
        var middle = Vector3.Normalize(front + beyond);
        if (Vector3.Dot(push, middle) >= Vector3.Dot(front, middle)) return push;
        return Vector3.Dot(push, front) > Vector3.Dot(push, beyond) ? front : beyond;
    }
}
