using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>The line from the camera to what must stay visible. Trees and other things in the way fade out; buildings never do.</summary>
/// <param name="stopsAtSolids">the camera avoids solid objects, so only foliage can be in the way</param>
readonly struct SightLine(Vector3 eye, Vector3 subject, bool stopsAtSolids = false)
{
    const float Free = 2.5f, FreeOfLeaves = 0.5f; // metres in front of the subject where nothing hides it
    const float Trunk = 0.4f, Soft = 0.6f; // metres: the radius of a trunk, and how far beside the line things fade in
    const float Tall = 2.2f;              // metres, half the height: more than a kiosk, less than an oak or a palm
    const float Building = 7;             // metres, half the width; wider things count as buildings
    const float Nearby = 20;              // metres; cars farther away never fade
    const float Close = 1.6f, Clear = 0.9f; // metres from the eye: up to the first, a car would fill the picture and is invisible; over the second it fades in

    readonly Vector3 along = Maths.SafeNormalize(subject - eye);
    readonly float length = Vector3.Distance(eye, subject) - (stopsAtSolids ? FreeOfLeaves : Free);

    public static readonly SightLine None = new(default, default);

    /// <summary>
    /// Its direction, and its length in metres, negative if the camera avoids solid objects. In leaves.glsl, leaves near the line fade one by one.
    /// </summary>
    public Vector4 Way => new(along, MathF.Max(length, 0) * (stopsAtSolids ? -1 : 1));

    /// <summary>The fraction of an object's pixels that is drawn.</summary>
    public float ShareOf(Vector3 center, Vector3 half)
    {
        if (stopsAtSolids || length <= 0 || MathF.Max(half.X, half.Z) > Building) return 1;
        var way = center - eye;
        float ahead = Math.Clamp(Vector3.Dot(way, along), 0, length);
        var beside = way - along * ahead;
        if (beside.LengthSquared() > half.LengthSquared() + 2) return 1;
        float wide = MathF.Max(half.X, half.Z);
        // the view is free below the crown of a tree, so only its trunk counts; of other things the whole box
        bool isTree = half.Y > 1.2f * wide || half.Y > Tall && half.Y > 0.6f * wide;
        float away = isTree ? new Vector2(beside.X, beside.Z).Length() - Trunk
            : Vector3.Max(Vector3.Abs(beside) - half, Vector3.Zero).Length();
        return Maths.Clamp01(away / Soft);
    }

    /// <summary>The same for another car, which also fades when it is right in front of the camera.</summary>
    /// <param name="own">its bounding box, in its own space</param>
    public float ShareOf(in Box own, Transform car)
    {
        if (stopsAtSolids || length <= 0 || Vector3.DistanceSquared(eye, car.Position) > Nearby * Nearby) return 1;
        Vector3 from = car.InverseTransformPoint(eye), to = car.InverseTransformPoint(eye + along * (length + Free));
        if (own.DistanceTo(to) == 0) return 1; // this is the car that must stay visible
        return MathF.Min(new SightLine(from, to).ShareOf(own.Center, own.Size / 2), Maths.Clamp01((own.DistanceTo(from) - Close) / Clear));
    }
}
