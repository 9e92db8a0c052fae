using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation;

/// <summary>Directions in 32 bits: the sphere is unfolded into a square, x in the low half and z in the high half. 0 stands for straight up.</summary>
public static class NavNormalEncoding
{
    const float AlmostUp = 0.999999f;

    public static uint Pack(Vector3 normal)
    {
        normal = Maths.SafeNormalize(normal);
        if (normal.Y > AlmostUp) return 0;
        normal /= MathF.Max(MathF.Abs(normal.X) + MathF.Abs(normal.Y) + MathF.Abs(normal.Z), 1e-6f);
        var square = new Vector2(normal.X, normal.Z);
        if (normal.Y < 0) square = Fold(square);
        return Half(square.X) | Half(square.Y) << 16;

        static uint Half(float value) => (uint)Math.Clamp(Math.Round((double)((value * 0.5f + 0.5f) * 65535)), 0, 65535);
    }

    public static Vector3 Unpack(uint packed)
    {
        if (packed == 0) return Vector3.UnitY;
        var square = new Vector2(packed & 0xFFFF, packed >> 16) / 65535 * 2 - Vector2.One;
        float y = 1 - MathF.Abs(square.X) - MathF.Abs(square.Y);
        if (y < 0) square = Fold(square);
        return Maths.SafeNormalize(new(square.X, y, square.Y));
    }

    /// <summary>The lower half of the sphere lies in the corners of the square.</summary>
    static Vector2 Fold(Vector2 p) => new((p.X < 0 ? -1 : 1) * (1 - MathF.Abs(p.Y)), (p.Y < 0 ? -1 : 1) * (1 - MathF.Abs(p.X)));
}
