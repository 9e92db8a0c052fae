using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.Cameras;

/// <summary>
/// How far a camera may stand from what it looks at before a wall comes between. It comes closer quickly and returns slowly, or every corner would
/// make the picture jump twice. Trunks and posts are no walls: they fade, or are gone in a moment.
/// </summary>
struct OpenWay
{
    const int MostTrunks = 4;           // that stand in a row
    const float Trunk = 0.6f;           // metres through one
    const float Soft = 0.4f;            // share of the room in which it may come gently; further on it would see the wall from inside

    public float Room;                  // metres kept from walls
    public float Closest;               // metres from the subject
    public float Comes, Returns;        // per second, of what is missing; metres a second

    float free;

    /// <summary>The next step begins where the way ends.</summary>
    public void Forget() => free = 0;

    /// <param name="layers">what stands in the way</param>
    public Vector3 Shorten(Vector3 subject, Vector3 wanted, int layers, float deltaTime)
    {
        var way = wanted - subject;
        float length = way.Length();
        if (length <= Closest) return wanted;
        way /= length;
        float open = MathF.Max(Measure(subject, way, length, layers), Closest);
        if (free == 0) free = open;
        free = free < open ? MathF.Min(open, free + Returns * deltaTime) : Maths.Lerp(free, open, Comes * deltaTime);
        free = MathF.Min(free, open + Room * Soft);
        return subject + way * free;
    }

    readonly float Measure(Vector3 from, Vector3 way, float length, int layers)
    {
        float passed = 0;
        for (int i = 0; i < MostTrunks && PhysicsWorld.SphereCast(from + way * passed, Room, way, length - passed, out var wall, layers); i++)
        {
            if (wall.Surface != (byte)Surface.Bark) return passed + wall.Distance;
            passed += wall.Distance + Trunk;
            if (passed >= length) break;
        }
        return length;
    }
}
