using System.Numerics;
using Kestrava.Baker.Cars.Body;
using Kestrava.Baker.Cars.Designs;

namespace Kestrava.Baker.Cars;

/// <summary>Two convex shapes for collisions: the body up to the belt, and the cabin on top of it.</summary>
static class Hulls
{
    public static Vector3[][] Of(CarDesign design, CarBody body)
    {
        var points = body.Whole.Points;
        float belt = (design.BeltFront + design.BeltRear) / 2;
        var below = points.Where(p => p.Y <= belt + 0.03f);
        var cabin = points.Where(p => p.Y >= belt - 0.06f && p.Z < design.Cowl + 0.05f && p.Z > design.BackBase - 0.05f);
        return design.OpenTop ? [Outermost(below)] : [Outermost(below), Outermost(cabin)];
    }

    /// <summary>The points that lie furthest out in some direction, on both sides of the car.</summary>
    static Vector3[] Outermost(IEnumerable<Vector3> rightHalf)
    {
        const int directions = 48;
        var points = rightHalf.SelectMany(p => new[] { p, p with { X = -p.X } }).ToArray();
        var chosen = new HashSet<Vector3>();
        for (int i = 0; i < directions; i++)
        {
            // evenly spread over a ball
            float y = 1 - 2 * (i + 0.5f) / directions, around = i * MathF.PI * (3 - MathF.Sqrt(5)), wide = MathF.Sqrt(1 - y * y);
            var direction = new Vector3(MathF.Cos(around) * wide, y, MathF.Sin(around) * wide);
            var furthest = points.MaxBy(p => Vector3.Dot(p, direction));
            chosen.Add(furthest);
            chosen.Add(furthest with { X = -furthest.X });
        }
        return [.. chosen.OrderBy(p => p.Z).ThenBy(p => p.Y).ThenBy(p => p.X)];
    }
}
