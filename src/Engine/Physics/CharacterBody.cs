using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Physics;

/// <summary>
/// Moves an upright capsule as a person walks: it slides along walls, climbs steps and stays on slopes. The object needs a
/// <see cref="CapsuleCollider"/> whose centre lies half its height above the feet.
/// </summary>
public sealed class CharacterBody : Component
{
    const float Skin = 0.02f; // metres kept between the capsule and everything else
    const int Slides = 4;
    const float Foothold = 0.6f; // of the radius, from the middle of the foot

    [Needed] public CapsuleCollider Capsule = null!;
    public float StepHeight = 0.35f;
    public float SteepestSlope = 50; // degrees

    public bool IsGrounded { get; private set; }
    public Vector3 GroundNormal { get; private set; } = Vector3.UnitY;
    /// <summary>Metres per second of the last move that really happened.</summary>
    public Vector3 Velocity { get; private set; }

    int Solid => Layers.Castable & ~(1 << Object.Layer) & ~Capsule.ExcludedLayers;
    Vector3 Middle(Vector3 feet) => feet + Capsule.Centre;

    /// <summary>Moves by a distance in one physics step. The caller adds gravity to it.</summary>
    public void Move(Vector3 distance)
    {
        var from = Transform.Position;
        bool steps = IsGrounded && distance.Y <= 0 && distance with { Y = 0 } != Vector3.Zero;
        var feet = Walk(from, distance, steps ? Free(from, Vector3.UnitY, StepHeight) : 0);
        if (steps && !IsGrounded) // it was a steep slope, not a step: it must stop the walker like a wall, or they would hang on it and fall
        {
            IsGrounded = true;
            feet = Walk(from, distance, 0);
        }
        Transform.Position = feet;
        Velocity = (feet - from) / Time.Clock.FixedStep;
    }

    /// <param name="lift">metres by which the foot is raised</param>
    Vector3 Walk(Vector3 feet, Vector3 distance, float lift)
    {
        feet = Slide(feet + new Vector3(0, lift, 0), distance with { Y = 0 });
        return distance.Y > 0 ? Rise(feet, distance.Y) : Settle(feet, distance.Y - lift);
    }

    Vector3 Slide(Vector3 feet, Vector3 distance)
    {
        for (int i = 0; i < Slides && distance.LengthSquared() > 1e-8f; i++)
        {
            float length = distance.Length();
            var direction = distance / length;
            if (!Cast(feet, direction, length + Skin, out var hit)) return feet + distance;
            float way = Math.Max(0, hit.Distance - Skin);
            feet += direction * way;
            distance = Maths.ProjectOnPlane(direction * (length - way), (hit.Normal with { Y = 0 }) is var wall && wall.LengthSquared() > 0.01f
                ? Vector3.Normalize(wall) : hit.Normal);
        }
        return feet;
    }

    /// <summary>A jump leaves the ground at once.</summary>
    Vector3 Rise(Vector3 feet, float height)
    {
        IsGrounded = false;
        GroundNormal = Vector3.UnitY;
        return feet + new Vector3(0, Free(feet, Vector3.UnitY, height), 0);
    }

    /// <summary>Moves down to the ground, a little further than asked, so that walking downhill does not turn into hopping.</summary>
    Vector3 Settle(Vector3 feet, float fall)
    {
        float reach = -fall + (IsGrounded ? StepHeight : 0);
        bool isOver = Cast(feet, -Vector3.UnitY, reach + Skin, out var hit);
        if (isOver && hit.Distance <= 0)
        {
            feet = StepOff(feet, hit.Point);
            isOver = Cast(feet, -Vector3.UnitY, reach + Skin, out hit);
        }
        if (isOver)
        {
            float down = hit.Distance - Skin; // may be negative: a body that touches the ground could not move, so it is raised a little
            feet.Y -= down;
            GroundNormal = Hangs(feet, hit) ? hit.Normal : SurfaceAt(hit);
            IsGrounded = Maths.Angle(GroundNormal, Vector3.UnitY) <= SteepestSlope;
            if (IsGrounded) return feet;
            float rest = fall + down; // above 0, the body would follow a steep bank faster than it falls
            feet.Y += MathF.Max(0, rest);
            return Slide(feet, Maths.ProjectOnPlane(new(0, MathF.Min(0, rest), 0), hit.Normal));
        }
        IsGrounded = false;
        GroundNormal = Vector3.UnitY;
        return feet + new Vector3(0, fall, 0);
    }

    /// <summary>A wall that touches the side of the body is not ground: it would carry the walker up like a lift.</summary>
    Vector3 StepOff(Vector3 feet, Vector3 touched)
    {
        var way = Middle(feet) - touched;
        if (MathF.Abs(way.Y) > Capsule.Height / 2 - Capsule.Radius) return feet;
        way.Y = 0;
        return feet + Maths.SafeNormalize(way) * MathF.Max(0, Capsule.Radius + Skin - way.Length());
    }

    /// <summary>Whether only the edge of the foot touches something, higher than a step. This lets a walker slide off the side of a car.</summary>
    bool Hangs(Vector3 feet, in CastHit hit) => ((hit.Point - feet) with { Y = 0 }).Length() > Capsule.Radius * Foothold
        && !PhysicsWorld.Raycast(Middle(feet), -Vector3.UnitY, Capsule.Height / 2 + StepHeight + Skin, out _, Solid);

    /// <summary>The normal of the ground. On the edge of a step, the round foot touches at an angle although the step itself is level.</summary>
    Vector3 SurfaceAt(in CastHit hit)
    {
        if (Maths.Angle(hit.Normal, Vector3.UnitY) <= SteepestSlope) return hit.Normal;
        var inwards = Maths.SafeNormalize(hit.Normal with { Y = 0 }) * -0.03f;
        return PhysicsWorld.Raycast(hit.Point + inwards + new Vector3(0, 0.1f, 0), -Vector3.UnitY, 0.15f, out var top, Solid) ? top.Normal : hit.Normal;
    }

    float Free(Vector3 feet, Vector3 direction, float most) => Cast(feet, direction, most + Skin, out var hit) ? Math.Max(0, hit.Distance - Skin) : most;

    bool Cast(Vector3 feet, Vector3 direction, float length, out CastHit hit) =>
        PhysicsWorld.WalkerCast(Capsule, Middle(feet), direction, length, out hit, Solid);
}
