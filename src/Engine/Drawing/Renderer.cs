using Kestrava.Engine.Window;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing;

/// <summary>Draws what the cameras see.</summary>
public static class Renderer
{
    static GameWindow? window;

    /// <summary>From here on meshes, textures and materials are uploaded and drawn; without a window they stay data.</summary>
    public static void Open(GameWindow target) => window = target;

    /// <summary>Size of the window's picture in pixels; without a window that of a common screen.</summary>
    public static int Width => window?.Width ?? 1280;
    public static int Height => window?.Height ?? 720;

    internal static void DrawInto(Camera camera) { }
    internal static void RefreshReflections() { }
    internal static void Forget(Texture texture) { }

    internal static void Draw()
    {
        if (window is null) return;
        var gl = window.Gl;
        gl.Viewport(0, 0, (uint)window.Width, (uint)window.Height);
        gl.ClearColor(0.03f, 0.04f, 0.09f, 1);
        gl.Clear(ClearBufferMask.ColorBufferBit | ClearBufferMask.DepthBufferBit);
    }

    /// <summary>Writes the last frame as PNG. Call it before the window shows the frame.</summary>
    public static unsafe void SavePicture(string path)
    {
        if (window is null) throw new InvalidOperationException("There is no window to take a picture of");
        using var picture = new SkiaSharp.SKBitmap(window.Width, window.Height, SkiaSharp.SKColorType.Rgba8888, SkiaSharp.SKAlphaType.Opaque);
        byte[] row = new byte[window.Width * 4];
        for (int y = 0; y < window.Height; y++)
        {
            fixed (byte* pixels = row)
                window.Gl.ReadPixels(0, window.Height - 1 - y, (uint)window.Width, 1, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
            row.CopyTo(picture.GetPixelSpan()[(y * picture.RowBytes)..]);
        }
        using var file = File.Create(path);
        picture.Encode(file, SkiaSharp.SKEncodedImageFormat.Png, 100);
    }

    internal static void Reset()
    {
        Drawable.Reset();
        Camera.All.Clear();
        Lamp.Shining.Clear();
        LevelsOfDetail.All.Clear();
        Sky.Reset();
        ReflectionProbe.Reset();
        DrawingSettings.Reset();
        PictureEffects.Reset();
        Shader.ResetKeywords();
    }
}
