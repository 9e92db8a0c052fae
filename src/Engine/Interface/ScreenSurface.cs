using Kestrava.Engine.Drawing;
using Kestrava.Engine.Time;
using Kestrava.Engine.Window;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>The window as a surface of the 2D library, which draws with the game's own graphics context.</summary>
sealed class ScreenSurface
{
    const uint Rgba8 = 0x8058, Texture2D = 0x0DE1;
    const int StencilBits = 8;

    const int ForgottenAfter = 300; // frames without being drawn

    static ScreenSurface? current;

    readonly GRContext context;
    readonly Dictionary<uint, (SKImage Picture, long LastUsed)> pictures = [];
    SKSurface? surface;
    (int Width, int Height) size;
    Backdrop? backdrop;
    (uint Soft, uint Softer) wrapped;

    public ScreenSurface()
    {
        // these functions must seem to be missing; otherwise the library assumes another window system, and crashes
        var functions = GRGlInterface.Create(name => name.StartsWith("egl", StringComparison.Ordinal) ? 0 : GameWindow.GetProcAddress(name));
        context = GRContext.CreateGl(functions) ?? throw new WindowException("The graphics driver cannot draw the interface.");
        current = this;
    }

    /// <summary>What a camera has drawn into its texture. Nothing without a screen, or before the first picture.</summary>
    public static SKImage? PictureOf(Texture texture) => texture.OnCard is { } copy ? current?.Find(copy.Id, texture) : null;

    SKImage Find(uint id, Texture texture)
    {
        if (pictures.TryGetValue(id, out var known) && (known.Picture.Width, known.Picture.Height) == (texture.Width, texture.Height))
        {
            pictures[id] = known with { LastUsed = Clock.Frame };
            return known.Picture;
        }
        known.Picture?.Dispose();
        var picture = Wrap(id, texture.Width, texture.Height, SKAlphaType.Premul);
        pictures[id] = (picture, Clock.Frame);
        return picture;
    }

    /// <summary>Releases unused pictures. This must happen on the thread of the graphics context.</summary>
    void ForgetOld()
    {
        foreach (var (id, (picture, lastUsed)) in pictures)
        {
            if (Clock.Frame - lastUsed < ForgottenAfter) continue;
            pictures.Remove(id);
            picture.Dispose();
        }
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
        ForgetOld();
    }

    Backdrop? Wrap(BlurredPicture? blurred)
    {
        if (blurred is not { } now) return null;
        if (backdrop is not null && wrapped == (now.Soft, now.Softer)) return backdrop;
        wrapped = (now.Soft, now.Softer);
        return backdrop = new(Wrap(now.Soft, now.Width, now.Height, SKAlphaType.Opaque), Wrap(now.Softer, now.Width, now.Height, SKAlphaType.Opaque));
    }

    SKImage Wrap(uint texture, int width, int height, SKAlphaType alpha)
    {
        using var onCard = new GRBackendTexture(width, height, false, new GRGlTextureInfo(Texture2D, texture, Rgba8));
        return SKImage.FromTexture(context, onCard, GRSurfaceOrigin.BottomLeft, SKColorType.Rgba8888, alpha);
    }
}

/// <summary>Textures on the graphics card with the picture of the world, blurred a little and more.</summary>
readonly record struct BlurredPicture(uint Soft, uint Softer, int Width, int Height);
