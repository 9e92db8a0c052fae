using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>The way from the eye to what must stay in sight. Trees and other things that stand in it fade; buildings never do.</summary>
/// <param name="stopsAtSolids">the eye: only leaves can come between</param>
readonly struct SightLine(Vector3 eye, Vector3 subject, bool stopsAtSolids = false)
{
    const float Free = 2.5f, FreeOfLeaves = 0.5f; // metres before the subject that hide nothing of it
    const float Trunk = 0.4f, Soft = 0.6f; // metres beside a trunk or wall at which it is gone, and over which it fades
    const float Tall = 2.2f;              // metres from its middle: no kiosk, but an oak or a palm
    const float Building = 7;             // metres from its middle; what is wider one drives into, or round
    const float Nearby = 20;              // metres; no car farther away stands in the way
    const float Close = 1.6f, Clear = 0.9f; // metres from the eye at which a car is gone, since it would fill the picture, and over which it fades

    readonly Vector3 along = Maths.SafeNormalize(subject - eye);
    readonly float length = Vector3.Distance(eye, subject) - (stopsAtSolids ? FreeOfLeaves : Free);

    public static readonly SightLine None = new(default, default);

    /// <summary>Its direction, and its length in metres, negative for a walker. Leaves near it fade one by one: see leaves.glsl.</summary>
    public Vector4 Way => new(along, MathF.Max(length, 0) * (stopsAtSolids ? -1 : 1));

    /// <summary>The share of its pixels that a thing may show.</summary>
    public float ShareOf(Vector3 center, Vector3 half)
    {
        if (stopsAtSolids || length <= 0 || MathF.Max(half.X, half.Z) > Building) return 1;
        var way = center - eye;
        float ahead = Math.Clamp(Vector3.Dot(way, along), 0, length);
        var beside = way - along * ahead;
        if (beside.LengthSquared() > half.LengthSquared() + 2) return 1;
        float wide = MathF.Max(half.X, half.Z);
        // one looks through below the crown of a tree, and what a car stands before must be seen
        bool isTree = half.Y > 1.2f * wide || half.Y > Tall && half.Y > 0.6f * wide;
        float away = isTree ? new Vector2(beside.X, beside.Z).Length() - Trunk
            : Vector3.Max(Vector3.Abs(beside) - half, Vector3.Zero).Length();
        return Maths.Clamp01(away / Soft);
    }

    /// <summary>The same for another car, which also gives way right before the eye.</summary>
    /// <param name="own">its box, where it stands itself</param>
    public float ShareOf(in Box own, Transform car)
    {
        if (stopsAtSolids || length <= 0 || Vector3.DistanceSquared(eye, car.Position) > Nearby * Nearby) return 1;
        Vector3 from = car.InverseTransformPoint(eye), to = car.InverseTransformPoint(eye + along * (length + Free));
        if (own.DistanceTo(to) == 0) return 1; // this is the one to be seen
        return MathF.Min(new SightLine(from, to).ShareOf(own.Center, own.Size / 2), Maths.Clamp01((own.DistanceTo(from) - Close) / Clear));
    }
}
