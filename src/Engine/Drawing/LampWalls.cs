using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// Finds the walls that block the light of a lamp. Rays are cast in twelve directions, across the beam for headlights and all round for other lamps;
/// light.glsl interpolates between them.
/// </summary>
static class LampWalls
{
    public const int MeasuredAtOnce = 12; // lamps per frame

    const int Directions = 12, Steps = 255;       // must match light.glsl
    const float HalfFan = 0.6f;                   // tangent; a little wider than a headlight's beam
    const float Shortest = 12;                    // metres; lamps with a shorter range light only their own street
    const int HeadlightAge = 2, Age = 60;         // frames until a lamp is measured again
    const float OverBumpers = 0.7f, Rise = 0.05f; // metres above the headlight, and slope: low walls and the road itself block no light
    const float Steep = 0.5f;                     // the most that the normal of a wall may point up or down

    static readonly float[] nearness = new float[Directions]; // 1 / metres, 0 without a wall

    /// <summary>The twelve distances as 8 bits each, three in each float, which holds them exactly.</summary>
    public static Vector4 Of(Lamp lamp, ref int left)
    {
        if (lamp.Range < Shortest || left == 0 || Clock.Frame - lamp.WallsFoundAt < (lamp.IsHeadlight ? HeadlightAge : Age)) return lamp.Walls;
        left--;
        lamp.WallsFoundAt = Clock.Frame;
        for (int i = 0; i < Directions; i++) nearness[i] = Look(lamp, i);
        return lamp.Walls = new(Three(lamp, 0), Three(lamp, 3), Three(lamp, 6), Three(lamp, 9));
    }

    static float Three(Lamp lamp, int first) => Code(lamp, first) + 256 * Code(lamp, first + 1) + 65536 * Code(lamp, first + 2);

    static float Look(Lamp lamp, int direction)
    {
        var from = lamp.Transform.Position;
        Vector3 way;
        if (lamp.IsHeadlight)
        {
            var ahead = lamp.Transform.Forward;
            var flat = Maths.SafeNormalize(ahead with { Y = 0 });
            float side = Maths.Lerp(-HalfFan, HalfFan, direction / (Directions - 1f));
            way = new Vector3(flat.X + flat.Z * side, ahead.Y + Rise, flat.Z - flat.X * side);
            from.Y += OverBumpers;
        }
        else
        {
            var (sin, cos) = MathF.SinCos(MathF.Tau * direction / Directions);
            way = new(sin, 0, cos);
        }
        if (!PhysicsWorld.Raycast(from, way, lamp.Range, out var wall, 1 << Layers.Default) || MathF.Abs(wall.Normal.Y) > Steep) return 0;
        return way.Length() / MathF.Max(wall.Distance, 1); // for headlights measured along their axis, so that a straight wall stays straight
    }

    /// <summary>Ignores what only a single ray has hit, such as a tree trunk or a post.</summary>
    static float Code(Lamp lamp, int direction)
    {
        float own = nearness[direction], before, after;
        if (lamp.IsHeadlight) (before, after) = (nearness[Math.Max(direction - 1, 0)], nearness[Math.Min(direction + 1, Directions - 1)]);
        else (before, after) = (nearness[(direction + Directions - 1) % Directions], nearness[(direction + 1) % Directions]);
        float middle = MathF.Max(MathF.Min(before, after), MathF.Min(own, MathF.Max(before, after)));
        return MathF.Round(MathF.Sqrt(middle) * Steps);
    }
}
