using System.Collections.Concurrent;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>Unused OpenGL objects, most of them found by the garbage collector on its own thread. The graphics thread deletes them at the next frame.</summary>
static class GpuTrash
{
    public enum Kind { VertexArray, Buffer, Texture, Framebuffer }

    static readonly ConcurrentQueue<(Kind Kind, uint Id)> waiting = [];

    public static void Add(Kind kind, uint id)
    {
        if (id != 0) waiting.Enqueue((kind, id));
    }

    public static void Empty(GL gl)
    {
        while (waiting.TryDequeue(out var old))
            switch (old.Kind)
            {
                case Kind.VertexArray: gl.DeleteVertexArray(old.Id); break;
                case Kind.Buffer: gl.DeleteBuffer(old.Id); break;
                case Kind.Texture: gl.DeleteTexture(old.Id); break;
                case Kind.Framebuffer: gl.DeleteFramebuffer(old.Id); break;
            }
    }
}
