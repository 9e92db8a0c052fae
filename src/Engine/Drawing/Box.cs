using System.Numerics;

namespace Kestrava.Engine.Drawing;

/// <summary>An axis-aligned box in the world.</summary>
public readonly record struct Box(Vector3 Min, Vector3 Max)
{
    public Vector3 Center => (Min + Max) / 2;
    public Vector3 Size => Max - Min;
    public float Radius => (Max - Min).Length() / 2;

    /// <summary>The axis-aligned box around this one after a transformation.</summary>
    public Box Transform(in Matrix4x4 place)
    {
        var center = Vector3.Transform(Center, place);
        var half = Size / 2;
        var reach = new Vector3(
            MathF.Abs(place.M11) * half.X + MathF.Abs(place.M21) * half.Y + MathF.Abs(place.M31) * half.Z,
            MathF.Abs(place.M12) * half.X + MathF.Abs(place.M22) * half.Y + MathF.Abs(place.M32) * half.Z,
            MathF.Abs(place.M13) * half.X + MathF.Abs(place.M23) * half.Y + MathF.Abs(place.M33) * half.Z);
        return new(center - reach, center + reach);
    }

    /// <summary>0 for a point inside the box.</summary>
    public float DistanceTo(Vector3 point) => Vector3.Distance(point, Vector3.Clamp(point, Min, Max));

    public Box Around(Box other) => new(Vector3.Min(Min, other.Min), Vector3.Max(Max, other.Max));
}
