using System.Numerics;
using System.Runtime.InteropServices;

namespace Kestrava.Engine.Drawing;

/// <summary>One corner of a mesh, 40 bytes, laid out as the graphics card reads it.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct Vertex
{
    public Vector3 Position, Normal;
    public Vector2 Uv;
    public uint Tint;      // rgba8: colour multiplier, alpha = baked ambient occlusion
    public float Surface;  // number of a Surface, whose constants the shader looks up

    /// <summary>Packs a colour with values from 0 to 1 into the format of <see cref="Tint"/>.</summary>
    public static uint Pack(Vector4 color)
    {
        color = Vector4.Clamp(color, Vector4.Zero, Vector4.One) * 255 + new Vector4(0.5f);
        return (uint)color.X | (uint)color.Y << 8 | (uint)color.Z << 16 | (uint)color.W << 24;
    }

    public static Vector4 Unpack(uint color) => new Vector4(color & 255, color >> 8 & 255, color >> 16 & 255, color >> 24) / 255;
}
