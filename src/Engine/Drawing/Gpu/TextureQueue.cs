using Kestrava.Engine.Time;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>Uploads large textures piece by piece before they are shown; all at once would cause a hitch.</summary>
static class TextureQueue
{
    const int BytesAFrame = 4 << 20; // about a millisecond

    static readonly Queue<(Texture Texture, Signal Arrived)> waiting = [];

    public static Task Add(Texture texture)
    {
        var arrived = new Signal();
        waiting.Enqueue((texture, arrived));
        return arrived.Task;
    }

    public static void SendSome(GL gl)
    {
        if (!waiting.TryPeek(out var first) || (first.Texture != null && !GpuTexture.SendSome(gl, first.Texture, BytesAFrame))) return;
        waiting.Dequeue();
        first.Arrived.SetResult();
    }

    public static void Clear()
    {
        while (waiting.TryDequeue(out var left)) left.Arrived.SetResult();
    }
}
