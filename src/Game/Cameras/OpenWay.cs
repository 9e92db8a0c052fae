using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.Cameras;

/// <summary>
/// Keeps a camera on the near side of walls that would hide its subject. The camera comes closer quickly and returns slowly, otherwise the picture would
/// jump twice at every corner. Trunks and posts do not count as walls: they fade, or are out of the way in a moment.
/// </summary>
struct OpenWay
{
    const int MostTrunks = 4;           // in a row that are looked through
    const float Trunk = 0.6f;           // metres of thickness
    const float Soft = 0.4f;            // share of Room within which the camera may come closer smoothly; later it would see the wall from inside

    public float Room;                  // metres kept from walls
    public float Closest;               // metres from the subject
    public float Comes, Returns;        // share of the missing distance per second; metres per second

    float free;

    /// <summary>The next step starts at the full free distance, without smoothing.</summary>
    public void Forget() => free = 0;

    /// <param name="layers">what counts as an obstacle</param>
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
