using System.Diagnostics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Window;
using Kestrava.Tests;
using Silk.NET.OpenGL;
using static SDL.SDL3;

namespace Kestrava.Benchmarks.World;

/// <summary>
/// Looks for memory leaks: visits the same six places again and again, in a window. After the first round nothing may grow any more.
/// It takes half an hour on a machine without a graphics card.
/// </summary>
static class RoundsBenchmark
{
    const int Rounds = 8, Places = 6;
    const float SecondsAtEach = 5;
    const double Growth = 20; // MB from the second round to the last

    public static void Run()
    {
        string folder = Storage.DataFolder = Directory.CreateTempSubdirectory("kestrava").FullName;
        if (OperatingSystem.IsLinux() && SDL_getenv("DISPLAY") is null && SDL_getenv("WAYLAND_DISPLAY") is null)
            SDL_setenv_unsafe("DISPLAY", HiddenScreen.Start("320x180", "-terminate").Name, 1); // the hidden screen ends with the window
        GameLoop.Begin();
        using var window = new GameWindow("Rounds", (320, 180));
        Renderer.Open(window);
        Outing.Lived = () =>
        {
            window.ReadEvents();
            window.Show();
        };
        Outing.Frame = 0.1f; // software rendering is not faster
        Outing.OpenMenu();
        Outing.DriveOut();
        Console.WriteLine("  round  managed heap  textures       buffers      process");
        double second = 0, last = 0;
        for (int round = 1; round <= Rounds; round++)
        {
            for (int place = 0; place < Places; place++) Outing.FollowTheRoad((place + 0.5f) / Places, SecondsAtEach, speed: 60);
            last = Tell(round, window.Gl);
            if (round == 2) second = last;
        }
        Measure.Tell("memory growth after the second round", last - second, "MB", Growth);
        GameLoop.Quit();
        Folders.Remove(folder);
    }

    static double Tell(int round, GL gl)
    {
        for (int i = 0; i < 2; i++)
        {
            GC.Collect();
            GC.WaitForPendingFinalizers();
            Outing.Live(0.1f); // frees the graphics resources of collected objects
        }
        var (textures, pixels) = Textures(gl);
        var (buffers, bytes) = Buffers(gl);
        double heap = GC.GetTotalMemory(true) / 1e6, process = Process.GetCurrentProcess().PrivateMemorySize64 / 1e6;
        Console.WriteLine($"  {round,5} {heap,10:0} MB {textures,6} {pixels,4:0} MB {buffers,6} {bytes,4:0} MB {process,6:0} MB");
        return heap + pixels + bytes;
    }

    static (int Count, double Megabytes) Textures(GL gl)
    {
        int count = 0;
        double bytes = 0;
        for (uint id = 1; id < 100_000; id++)
        {
            if (!gl.IsTexture(id)) continue;
            count++;
            gl.BindTexture(TextureTarget.Texture2D, id);
            if (gl.GetError() != GLEnum.NoError) continue; // one of the few cube maps and arrays, whose size is not counted
            gl.GetTexLevelParameter(TextureTarget.Texture2D, 0, GetTextureParameter.TextureWidth, out int width);
            gl.GetTexLevelParameter(TextureTarget.Texture2D, 0, GetTextureParameter.TextureHeight, out int height);
            bytes += width * height * 4;
        }
        return (count, bytes / 1e6);
    }

    static (int Count, double Megabytes) Buffers(GL gl)
    {
        int count = 0;
        double bytes = 0;
        for (uint id = 1; id < 400_000; id++)
        {
            if (!gl.IsBuffer(id)) continue;
            count++;
            gl.BindBuffer(BufferTargetARB.CopyReadBuffer, id);
            gl.GetBufferParameter(BufferTargetARB.CopyReadBuffer, BufferPNameARB.Size, out int size);
            bytes += size;
        }
        return (count, bytes / 1e6);
    }
}
