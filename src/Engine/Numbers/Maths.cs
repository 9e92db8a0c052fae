using System.Numerics;

namespace Kestrava.Engine.Numbers;

/// <summary>The formulas that the whole game shares. Angles are degrees; x points right, y up, z forward.</summary>
public static class Maths
{
    public const float Degrees = 180 / MathF.PI; // of one radian
    public const float Radians = MathF.PI / 180; // of one degree

    // ---- whole numbers; a non-finite one gives int.MinValue, where a plain cast gives 0 or the largest

    public static int RoundToInt(float value) => ToInt(MathF.Round(value)); // halves go to the even number
    public static int FloorToInt(float value) => ToInt(MathF.Floor(value));
    public static int CeilToInt(float value) => ToInt(MathF.Ceiling(value));
    public static int FloorToInt(double value) => double.IsFinite(value) ? (int)Math.Floor(value) : int.MinValue;
    public static int ToInt(float whole) => float.IsFinite(whole) ? (int)whole : int.MinValue;

    // ---- plain numbers

    /// <summary>From 0 to 1 with a soft beginning and end.</summary>
    public static float SmoothStep(float share)
    {
        share = Clamp01(share);
        return share * share * (3 - 2 * share);
    }

    public static float Clamp01(float value) => Math.Clamp(value, 0, 1);
    public static float Lerp(float a, float b, float t) => a + (b - a) * Clamp01(t);
    public static float InverseLerp(float a, float b, float value) => a == b ? 0 : Clamp01((value - a) / (b - a));

    public static float MoveTowards(float current, float target, float most) =>
        MathF.Abs(target - current) <= most ? target : current + MathF.Sign(target - current) * most;

    public static bool Approximately(float a, float b) =>
        MathF.Abs(b - a) < MathF.Max(1e-6f * MathF.Max(MathF.Abs(a), MathF.Abs(b)), float.Epsilon * 8);

    /// <summary>A critically damped spring towards the target.</summary>
    public static float SmoothDamp(float current, float target, ref float velocity, float time, float topSpeed, float step)
    {
        time = MathF.Max(0.0001f, time);
        float omega = 2 / time, x = omega * step, decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);
        float reach = topSpeed * time, offset = Math.Clamp(current - target, -reach, reach);
        float push = (velocity + omega * offset) * step;
        velocity = (velocity - omega * push) * decay;
        float result = current - offset + (offset + push) * decay;
        if (target - current > 0 != result > target) return result;
        velocity = 0;
        return target;
    }

    /// <summary>The same spring in space. What passes the target stops on it.</summary>
    public static Vector3 SmoothDamp(Vector3 current, Vector3 target, ref Vector3 velocity, float time, float topSpeed, float step)
    {
        time = MathF.Max(0.0001f, time);
        float omega = 2 / time, x = omega * step, decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);
        float reach = topSpeed * time;
        var offset = current - target;
        if (offset.LengthSquared() > reach * reach) offset *= reach / offset.Length();
        var push = (velocity + omega * offset) * step;
        velocity = (velocity - omega * push) * decay;
        var result = current - offset + (offset + push) * decay;
        if (Vector3.Dot(target - current, result - target) <= 0) return result;
        velocity = Vector3.Zero;
        return target;
    }

    // ---- angles

    /// <summary>The shortest way from a to b, −180 to 180.</summary>
    public static float DeltaAngle(float a, float b)
    {
        float delta = Repeat(b - a, 360);
        return delta > 180 ? delta - 360 : delta;
    }

    public static float LerpAngle(float a, float b, float t) => a + DeltaAngle(a, b) * Clamp01(t);

    public static float SmoothDampAngle(float current, float target, ref float velocity, float time, float topSpeed, float step) =>
        SmoothDamp(current, current + DeltaAngle(current, target), ref velocity, time, topSpeed, step);

    /// <summary>The remainder, never negative and always below the length.</summary>
    public static float Repeat(float value, float length) => Math.Clamp(value - MathF.Floor(value / length) * length, 0, length);

    // ---- directions and rotations

    public static Vector3 SafeNormalize(Vector3 vector, Vector3 fallback = default)
    {
        float length = vector.Length();
        return length > 1e-5f ? vector / length : fallback;
    }

    /// <summary>In degrees, 0 to 180.</summary>
    public static float Angle(Vector3 a, Vector3 b)
    {
        float lengths = MathF.Sqrt(a.LengthSquared() * b.LengthSquared());
        return lengths < 1e-15f ? 0 : MathF.Acos(Math.Clamp(Vector3.Dot(a, b) / lengths, -1, 1)) * Degrees;
    }

    public static Vector3 ProjectOnPlane(Vector3 vector, Vector3 normal)
    {
        float square = normal.LengthSquared();
        return square < 1e-15f ? vector : vector - normal * (Vector3.Dot(vector, normal) / square);
    }

    /// <summary>Pitch about x (positive looks down), yaw about y (positive turns right), roll about z; applied as roll, pitch, yaw.</summary>
    public static Quaternion Euler(float pitch, float yaw, float roll) =>
        Quaternion.CreateFromAxisAngle(Vector3.UnitY, yaw * Radians)
        * Quaternion.CreateFromAxisAngle(Vector3.UnitX, pitch * Radians)
        * Quaternion.CreateFromAxisAngle(Vector3.UnitZ, roll * Radians);

    public static Quaternion Euler(Vector3 degrees) => Euler(degrees.X, degrees.Y, degrees.Z);

    /// <summary>Pitch, yaw and roll, each 0 to 360.</summary>
    public static Vector3 ToEuler(Quaternion q)
    {
        var forward = Vector3.Transform(Vector3.UnitZ, q);
        float pitch = MathF.Asin(Math.Clamp(-forward.Y, -1, 1));
        float yaw, roll;
        if (MathF.Abs(forward.Y) < 0.99999f)
        {
            yaw = MathF.Atan2(forward.X, forward.Z);
            roll = MathF.Atan2(Vector3.Transform(Vector3.UnitX, q).Y, Vector3.Transform(Vector3.UnitY, q).Y);
        }
        else
        {
            var right = Vector3.Transform(Vector3.UnitX, q);
            yaw = MathF.Atan2(-right.Z, right.X);
            roll = 0;
        }
        return new(Repeat(pitch * Degrees, 360), Repeat(yaw * Degrees, 360), Repeat(roll * Degrees, 360));
    }

    /// <summary>Turns the forward axis onto a direction, with the up axis as close to <paramref name="up"/> as that allows.</summary>
    public static Quaternion LookRotation(Vector3 forward, Vector3 up)
    {
        forward = SafeNormalize(forward);
        if (forward == Vector3.Zero) return Quaternion.Identity;
        var right = SafeNormalize(Vector3.Cross(up, forward));
        if (right == Vector3.Zero) right = SafeNormalize(Vector3.Cross(MathF.Abs(forward.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitZ, forward));
        var trueUp = Vector3.Cross(forward, right);
        return Quaternion.Normalize(Quaternion.CreateFromRotationMatrix(new(
            right.X, right.Y, right.Z, 0, trueUp.X, trueUp.Y, trueUp.Z, 0, forward.X, forward.Y, forward.Z, 0, 0, 0, 0, 1)));
    }

    public static Quaternion LookRotation(Vector3 forward) => LookRotation(forward, Vector3.UnitY);

    public static Quaternion Slerp(Quaternion a, Quaternion b, float t) => Quaternion.Slerp(a, b, Clamp01(t));

    /// <summary>From one direction to the other at an even pace; the length changes evenly too.</summary>
    public static Vector3 Slerp(Vector3 a, Vector3 b, float t)
    {
        t = Clamp01(t);
        Vector3 from = SafeNormalize(a), to = SafeNormalize(b);
        var side = to - from * Vector3.Dot(from, to);
        if (side.Length() < 1e-5f)
        {
            if (Vector3.Dot(from, to) >= 0) return a + (b - a) * t;
            side = Vector3.Cross(from, MathF.Abs(from.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX); // opposite directions: any way round
        }
        float angle = Angle(from, to) * Radians * t;
        return (from * MathF.Cos(angle) + Vector3.Normalize(side) * MathF.Sin(angle)) * Lerp(a.Length(), b.Length(), t);
    }

    /// <summary>Degrees between two rotations.</summary>
    public static float Angle(Quaternion a, Quaternion b) => 2 * MathF.Acos(MathF.Min(1, MathF.Abs(Quaternion.Dot(a, b)))) * Degrees;

    /// <summary>True within a hundredth of a degree, where the angle itself drowns in rounding.</summary>
    public static bool IsSameTurn(Quaternion a, Quaternion b) => MathF.Min((a - b).LengthSquared(), (a + b).LengthSquared()) < 1e-8f;

    // ---- noise

    /// <summary>Smooth gradient noise in two dimensions, 0 to 1, the same on every machine.</summary>
    public static float Noise(float x, float y)
    {
        int cellX = FloorToInt(x), cellY = FloorToInt(y);
        float fx = x - cellX, fy = y - cellY, u = Fade(fx), v = Fade(fy);
        float low = float.Lerp(Gradient(cellX, cellY, fx, fy), Gradient(cellX + 1, cellY, fx - 1, fy), u);
        float high = float.Lerp(Gradient(cellX, cellY + 1, fx, fy - 1), Gradient(cellX + 1, cellY + 1, fx - 1, fy - 1), u);
        return Clamp01(float.Lerp(low, high, v) * 0.7071f + 0.5f);

        static float Fade(float t) => t * t * t * (t * (t * 6 - 15) + 10);
        static float Gradient(int x, int y, float dx, float dy)
        {
            uint hash = (uint)x * 374761393 + (uint)y * 668265263;
            hash = (hash ^ hash >> 13) * 1274126177;
            int way = (int)(hash >> 16) & 7; // a table, because the processor could not predict eight branches
            return dx * WayX[way] + dy * WayY[way];
        }
    }

    static ReadOnlySpan<float> WayX => [1, 1, -1, -1, 1.4142f, -1.4142f, 0, 0];
    static ReadOnlySpan<float> WayY => [1, -1, 1, -1, 0, 0, 1.4142f, -1.4142f];
}
