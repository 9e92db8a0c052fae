using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// Where walls end the light of a lamp. Rays look out in twelve directions, of a headlight across its beam, of other lamps all round; light.glsl fills
/// in what lies between them.
/// </summary>
static class LampWalls
{
    public const int MeasuredAtOnce = 12; // lamps a frame

    const int Directions = 12, Steps = 255;       // as in light.glsl
    const float HalfFan = 0.6f;                   // tangent: a headlight's beam and a little more
    const float Shortest = 12;                    // metres: light that reaches less far stays in its street
    const int HeadlightAge = 2, Age = 60;         // frames after which one looks again
    const float OverBumpers = 0.7f, Rise = 0.05f; // metres over a headlight, and ahead: low walls and the road itself take no light
    const float Steep = 0.5f;                     // the most that a wall may face up

    static readonly float[] nearness = new float[Directions]; // 1 / metres, 0 where nothing stands

    /// <summary>Three times 8 bits in each number, which a float holds exactly.</summary>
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
        return way.Length() / MathF.Max(wall.Distance, 1); // of a headlight along its axis, so that a wall stays straight
    }

    /// <summary>What only one ray has met is a trunk or a post.</summary>
    static float Code(Lamp lamp, int direction)
    {
        float own = nearness[direction], before, after;
        if (lamp.IsHeadlight) (before, after) = (nearness[Math.Max(direction - 1, 0)], nearness[Math.Min(direction + 1, Directions - 1)]);
        else (before, after) = (nearness[(direction + Directions - 1) % Directions], nearness[(direction + 1) % Directions]);
        float middle = MathF.Max(MathF.Min(before, after), MathF.Min(own, MathF.Max(before, after)));
        return MathF.Round(MathF.Sqrt(middle) * Steps);
    }
}
