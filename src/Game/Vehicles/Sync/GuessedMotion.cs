using System.Numerics;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.Vehicles.Sync;

/// <summary>
/// Predicts where a body is now from its last snapshots. It goes on turning and braking as before, follows the ground as it is here, flies on where that
/// drops away, and stops at walls.
/// </summary>
static class GuessedMotion
{
    const float Longest = 0.4f; // s
    const int Pieces = 4; // of the arc
    const float HardestBraking = 15; // m/s²
    const float HalfLength = 2, BumperHeight = 0.6f; // m
    const float Reach = 3; // m above and below, in which the ground is looked for
    const float Steepest = 0.5f; // vertical part of a surface normal; anything steeper is a wall
    const int Solid = 1 << Layers.Default;

    /// <param name="before">slightly older than the last snapshot</param>
    public static Snapshot Continue(in Snapshot last, in Snapshot before, float seconds)
    {
        seconds = Math.Clamp(seconds, 0, Longest);
        float speed = last.Velocity.Length(), since = (float)(last.OwnerTimeSec - before.OwnerTimeSec), turn = last.AngularVelocity.Y * seconds;
        if (speed < 0.1f || seconds == 0) return last;
        float gain = since > 0 ? Math.Clamp((speed - before.Velocity.Length()) / since, -HardestBraking, HardestBraking) : 0;
        var (way, direction) = (Vector3.Zero, last.Velocity / speed);
        for (int piece = 0; piece < Pieces; piece++)
        {
            float middle = (piece + 0.5f) / Pieces;
            way += Turned(direction, turn * middle) * Math.Max(speed + gain * seconds * middle, 0) * seconds / Pieces;
        }
        return last with
        {
            Position = OnTheGround(last.Position, StopAtWalls(last.Position, way), seconds),
            Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, turn) * last.Rotation,
            Velocity = Turned(last.Velocity, turn) * Math.Max(speed + gain * seconds, 0) / speed,
        };
    }

    static Vector3 Turned(Vector3 direction, float angle) => Vector3.Transform(direction, Quaternion.CreateFromAxisAngle(Vector3.UnitY, angle));

    static Vector3 StopAtWalls(Vector3 from, Vector3 way)
    {
        float length = way.Length();
        bool isWall = PhysicsWorld.Raycast(from + Vector3.UnitY * BumperHeight, way / length, length + HalfLength, out var hit, Solid)
            && hit.Normal.Y < Steepest;
        return isWall ? way * Math.Clamp((hit.Distance - HalfLength) / length, 0, 1) : way;
    }

    /// <summary>Where the ground falls away faster than a body falls, as behind a ramp, it flies.</summary>
    static Vector3 OnTheGround(Vector3 from, Vector3 way, float seconds)
    {
        Vector3 level = from + way with { Y = 0 }, flight = from + way - Vector3.UnitY * PhysicsWorld.Gravity * seconds * seconds / 2;
        return FindGround(from, out float then) && FindGround(level, out float now) ? level with { Y = Math.Max(from.Y + now - then, flight.Y) } : flight;
    }

    static bool FindGround(Vector3 at, out float height)
    {
        bool isThere = PhysicsWorld.Raycast(at + Vector3.UnitY * Reach, -Vector3.UnitY, 2 * Reach, out var hit, Solid);
        height = hit.Point.Y;
        return isThere;
    }
}
