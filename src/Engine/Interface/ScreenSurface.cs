using Kestrava.Engine.Window;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>The window as a surface of the 2D library, which draws with the game's own graphics context.</summary>
sealed class ScreenSurface
{
    const uint Rgba8 = 0x8058, Texture2D = 0x0DE1;
    const int StencilBits = 8;

    readonly GRContext context;
    SKSurface? surface;
    (int Width, int Height) size;
    Backdrop? backdrop;
    (uint Soft, uint Softer) wrapped;

    public ScreenSurface()
    {
        // without refusing these names, the library believes that it runs on another window system, and crashes
        var functions = GRGlInterface.Create(name => name.StartsWith("egl", StringComparison.Ordinal) ? 0 : GameWindow.GetProcAddress(name));
        context = GRContext.CreateGl(functions) ?? throw new WindowException("The graphics driver cannot draw the interface.");
    }

    public void Draw(int width, int height, BlurredPicture? blurred)
    {
        context.ResetContext();
        if (surface is null || size != (width, height))
        {
            surface?.Dispose();
            size = (width, height);
            using var window = new GRBackendRenderTarget(width, height, 0, StencilBits, new GRGlFramebufferInfo(0, Rgba8));
            surface = SKSurface.Create(context, window, GRSurfaceOrigin.BottomLeft, SKColorType.Rgba8888);
        }
        Canvases.Draw(surface.Canvas, Wrap(blurred));
        surface.Canvas.Flush();
        context.Flush();
    }

    Backdrop? Wrap(BlurredPicture? blurred)
    {
        if (blurred is not { } now) return null;
        if (backdrop is not null && wrapped == (now.Soft, now.Softer)) return backdrop;
        wrapped = (now.Soft, now.Softer);
        return backdrop = new(Wrap(now.Soft, now), Wrap(now.Softer, now));
    }

    SKImage Wrap(uint texture, BlurredPicture picture)
    {
        using var onCard = new GRBackendTexture(picture.Width, picture.Height, false, new GRGlTextureInfo(Texture2D, texture, Rgba8));
        return SKImage.FromTexture(context, onCard, GRSurfaceOrigin.BottomLeft, SKColorType.Rgba8888, SKAlphaType.Opaque);
    }
}

/// <summary>Textures on the graphics card with the picture of the world, blurred a little and more.</summary>
readonly record struct BlurredPicture(uint Soft, uint Softer, int Width, int Height);
