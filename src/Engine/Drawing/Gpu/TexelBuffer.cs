using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>A buffer of numbers that shaders read by index. Each view overwrites it from the beginning.</summary>
sealed unsafe class TexelBuffer(GL gl, SizedInternalFormat format, int texelSize)
{
    readonly uint buffer = gl.GenBuffer(), texture = gl.GenTexture();
    byte[] data = new byte[1 << 16];
    int used;

    /// <summary>Index of the texel that is written next.</summary>
    public int Next => used / texelSize;

    public void Begin() => used = 0;

    /// <summary>Appends the values and returns the index of their first texel.</summary>
    public int Write<T>(ReadOnlySpan<T> values) where T : unmanaged
    {
        var bytes = MemoryMarshal.AsBytes(values);
        if (used + bytes.Length > data.Length) Array.Resize(ref data, Math.Max(data.Length * 2, used + bytes.Length));
        bytes.CopyTo(data.AsSpan(used));
        int first = Next;
        used += bytes.Length;
        return first;
    }

    /// <summary>Uploads what was written, and binds the buffer.</summary>
    public void Send(int unit)
    {
        gl.BindBuffer(BufferTargetARB.TextureBuffer, buffer);
        // a new allocation each time, so that the driver need not wait for draws that still use the old one
        gl.BufferData<byte>(BufferTargetARB.TextureBuffer, data.AsSpan(0, Math.Max(used, texelSize)), BufferUsageARB.StreamDraw);
        gl.ActiveTexture(TextureUnit.Texture0 + unit);
        gl.BindTexture(TextureTarget.TextureBuffer, texture);
        gl.TexBuffer(TextureTarget.TextureBuffer, format, buffer);
    }
}
