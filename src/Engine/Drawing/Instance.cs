using System.Numerics;
using System.Runtime.InteropServices;

namespace Kestrava.Engine.Drawing;

/// <summary>One copy of a mesh as the shaders read it: 80 bytes, five texels.</summary>
[StructLayout(LayoutKind.Sequential)]
readonly struct Instance(in Matrix4x4 place, Vector4 tint, float share = 1, Vector3 numbers = default)
{
    readonly Vector4 x = new(place.M11, place.M21, place.M31, place.M41);
    readonly Vector4 y = new(place.M12, place.M22, place.M32, place.M42);
    readonly Vector4 z = new(place.M13, place.M23, place.M33, place.M43);
    readonly Vector4 tint = tint;
    readonly Vector4 numbers = new(numbers, share);

    public bool Dissolves => numbers.W != 1;
}
