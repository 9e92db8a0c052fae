using System.Numerics;

namespace Kestrava.Engine.Physics;

/// <summary>
/// Ground and walls push only what is in front of them. A fast car's nose may reach through a trunk; its far side would hold the car there
/// for ever.
/// </summary>
static class SolidFronts
{
    const float Deep = 0.15f;      // metres
    const float SteepFront = 0.5f; // how little a wall's front faces up
    const float Seam = 0.01f;      // metres from an edge within which the next triangle has its say
    const float Same = 0.999f;     // cosine between directions that count as one, 2.5 degrees
    const float AlongSeam = 0.5f;  // what is left of a push that mostly runs along an edge

    public static bool IsBehind(in Triangle triangle, Vector3 place) => Vector3.Dot(place - triangle.A, triangle.Front) < 0;

    /// <summary>Where a triangle pushes what has reached through it, or null if it doesn't.</summary>
    public static Vector3? WayOut(CollisionMesh mesh, int triangle, Vector3 point, Vector3 push, float depth)
    {
        var front = mesh[triangle].Front;
        if (Vector3.Dot(push, front) < -Same) return null;
        if (mesh.FrontBeyondEdge(triangle, point, Seam) is { } beyond)
        {
            if (SlideOverSeam(front, beyond, push) is not { } along) return null;
            push = along;
        }
        // the shortest way out would lead up a trunk, or to one of its sides, where the next face pushes against it
        return depth > Deep && MathF.Abs(front.Y) <= SteepFront ? front : push;
    }

    /// <summary>An edge between two triangles pushes no other way than they do, or a car would trip over each seam of the road.</summary>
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
