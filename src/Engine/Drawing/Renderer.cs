using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Window;
using Silk.NET.OpenGL;
using SkiaSharp;

namespace Kestrava.Engine.Drawing;

/// <summary>Draws what the cameras see. Without a window, nothing is uploaded or drawn.</summary>
public static class Renderer
{
    static GameWindow? window;
    static Painter? painter;
    static ScreenSurface? screen;
    static CardWatch? watch;

    /// <summary>From now on, meshes, textures and materials are uploaded and drawn into this window.</summary>
    public static void Open(GameWindow target)
    {
        window = target;
        painter = new(target.Gl);
        Clipboard.Connect(() => target.Clipboard, text => target.Clipboard = text);
    }

    /// <summary>Size of the window's picture in pixels; without a window, that of a common screen.</summary>
    public static int Width => window?.Width ?? 1280;
    public static int Height => window?.Height ?? 720;

    /// <summary>The screen's refresh rate in hertz; 0 without a screen.</summary>
    public static float RefreshRate => window?.RefreshRate ?? 0;

    /// <summary>Synchronises frames with the screen's refresh.</summary>
    public static bool VerticalSync { set => window?.VerticalSync = value; }

    /// <summary>Of the last frame.</summary>
    public static int DrawCalls => painter?.DrawCalls ?? 0;
    public static long Triangles => painter?.Triangles ?? 0;

    /// <summary>If false, the game runs without drawing, for tools that step it faster than real time.</summary>
    public static bool DrawsFrames { get; set; } = true;

    /// <summary>False while the window is minimised.</summary>
    public static bool IsSeen => window is not { IsMinimised: true };

    internal static void Draw()
    {
        if (window is null || painter is null) return;
        GpuTrash.Empty(window.Gl);
        if (!DrawsFrames || !IsSeen)
        {
            TextureQueue.SendSome(window.Gl); // other code may await these uploads
            return;
        }
        if (FrameTiming.MeasuresGpu) (watch ??= new(window.Gl)).Begin();
        else watch = null;
        DrawFrame(window, painter);
        watch?.End();
    }

    static void DrawFrame(GameWindow window, Painter painter)
    {
        painter.BeginFrame();
        TextureQueue.SendSome(window.Gl);
        foreach (var camera in Camera.All)
            if (camera.Target != null) painter.DrawInto(camera, camera.Target);
        if (Camera.Main is var main && main != null) painter.DrawWindow(main, window.Width, window.Height);
        else
        {
            window.Gl.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
            window.Gl.ClearColor(0.03f, 0.04f, 0.09f, 1);
            window.Gl.Clear(ClearBufferMask.ColorBufferBit);
        }
        painter.EndFrame();
        screen ??= new();
        screen.Draw(window.Width, window.Height, Camera.Main == null ? null : painter.Blurred);
    }

    /// <summary>Uploads a large texture over several frames. Once the task is done, the texture can be shown without a hitch.</summary>
    public static Task Send(Texture texture) => window is null ? Task.CompletedTask : TextureQueue.Add(texture);

    internal static void DrawInto(Camera camera)
    {
        if (painter is null || camera.Target == null) return;
        painter.BeginFrame();
        painter.DrawInto(camera, camera.Target);
        painter.EndFrame();
    }

    /// <summary>The last frame of the window; null without a screen. Call it before the window shows the frame.</summary>
    public static SKBitmap? ReadWindow() => window is null ? null : Read(window.Gl, 0, window.Width, window.Height, SKAlphaType.Opaque);

    /// <summary>Writes the last frame as PNG. Call it before the window shows the frame.</summary>
    public static void SavePicture(string path)
    {
        using var picture = ReadWindow() ?? throw new InvalidOperationException("There is no window to take a picture of");
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(path))!);
        using var file = File.Create(path);
        picture.Encode(file, SKEncodedImageFormat.Png, 100);
    }

    /// <summary>What a camera has drawn into its texture, as a picture that can be saved. Null without a screen.</summary>
    public static SKBitmap? Read(Texture target) => window is null ? null
        : Read(window.Gl, GpuTexture.FramebufferOf(window.Gl, target), target.Width, target.Height, SKAlphaType.Premul);

    static unsafe SKBitmap Read(GL gl, uint framebuffer, int width, int height, SKAlphaType alpha)
    {
        var picture = new SKBitmap(width, height, SKColorType.Rgba8888, alpha);
        byte[] pixels = new byte[width * height * 4];
        gl.BindFramebuffer(FramebufferTarget.ReadFramebuffer, framebuffer);
        fixed (byte* first = pixels) gl.ReadPixels(0, 0, (uint)width, (uint)height, PixelFormat.Rgba, PixelType.UnsignedByte, first);
        for (int y = 0; y < height; y++) // OpenGL begins with the lowest row
            pixels.AsSpan((height - 1 - y) * width * 4, width * 4).CopyTo(picture.GetPixelSpan()[(y * picture.RowBytes)..]);
        return picture;
    }

    internal static void Reset()
    {
        Drawable.Reset();
        Crowd.Bodies.Clear();
        Camera.All.Clear();
        Lamp.Shining.Clear();
        ContactShadow.All.Clear();
        LevelsOfDetail.All.Clear();
        Sky.Reset();
        ReflectionProbe.Reset();
        DrawingSettings.Reset();
        PictureEffects.Reset();
        Shader.ResetKeywords();
        TextureQueue.Clear();
        painter?.RefreshSurroundings();
    }
}
