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
    public float Surface;  // number of a Surface: the shader looks its constants up
}
