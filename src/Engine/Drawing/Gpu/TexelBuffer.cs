using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>A long row of numbers that shaders read by index. What is written stays until the next frame begins.</summary>
sealed unsafe class TexelBuffer(GL gl, SizedInternalFormat format, int texelSize)
{
    readonly uint buffer = gl.GenBuffer(), texture = gl.GenTexture();
    byte[] data = new byte[1 << 16];
    int used, sent, capacity;

    public void BeginFrame() => used = sent = 0;

    /// <summary>Number of the texel that is written next.</summary>
    public int Next => used / texelSize;

    /// <summary>Keeps the values and returns the number of their first texel.</summary>
    public int Write<T>(ReadOnlySpan<T> values) where T : unmanaged
    {
        var bytes = MemoryMarshal.AsBytes(values);
        if (used + bytes.Length > data.Length) Array.Resize(ref data, Math.Max(data.Length * 2, used + bytes.Length));
        bytes.CopyTo(data.AsSpan(used));
        int first = Next;
        used += bytes.Length;
        return first;
    }

    /// <summary>Sends what was written since the last time.</summary>
    public void Send()
    {
        if (used == sent) return;
        gl.BindBuffer(BufferTargetARB.TextureBuffer, buffer);
        bool isNew = sent == 0 || capacity < data.Length;
        fixed (byte* first = data)
        {
            if (isNew)
            {
                capacity = data.Length;
                gl.BufferData(BufferTargetARB.TextureBuffer, (nuint)capacity, null, BufferUsageARB.StreamDraw); // a fresh one: nobody waits for the old
                gl.BufferSubData(BufferTargetARB.TextureBuffer, 0, (nuint)used, first);
            }
            else gl.BufferSubData(BufferTargetARB.TextureBuffer, sent, (nuint)(used - sent), first + sent);
        }
        sent = used;
    }

    public void Bind(int unit)
    {
        gl.ActiveTexture(TextureUnit.Texture0 + unit);
        gl.BindTexture(TextureTarget.TextureBuffer, texture);
        gl.TexBuffer(TextureTarget.TextureBuffer, format, buffer);
    }
}
