using Kestrava.Engine.Drawing;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>How an image appears as <see cref="Image.FillAmount"/> grows.</summary>
public enum FillMethod { FromLeft, FromRight, FromBottom, FromTop, Clockwise }

/// <summary>A picture on an element, tinted by its colour; without a picture, a plain box.</summary>
public sealed class Image : Graphic
{
    Texture? texture;
    int textureVersion;
    SKImage? fromTexture;

    public SKImage? Picture;

    /// <summary>A picture of the game, a car's photo or what a camera sees. It replaces <see cref="Picture"/>.</summary>
    public Texture? Texture
    {
        get => texture;
        set
        {
            if (!ReferenceEquals(texture, value)) fromTexture = null;
            texture = value;
        }
    }

    /// <summary>The part of the picture that is shown, 0 to 1 from its upper left corner.</summary>
    public SKRect Source = new(0, 0, 1, 1);

    /// <summary>Fits the picture into the element rather than stretching it.</summary>
    public bool KeepsAspect;

    /// <summary>Pixels of the picture's edges that are never stretched: left, top, right, bottom.</summary>
    public Padding? Slices;

    public float FillAmount = 1;
    public FillMethod FillMethod;

    /// <summary>Round corners.</summary>
    public float Radius;

    protected override void Draw(Pen pen)
    {
        if (FillAmount <= 0 || texture != null && Shown() is null) return; // the picture is not available yet
        var place = pen.Bounds;
        bool cuts = FillAmount < 1 || Radius > 0 && Shown() is not null;
        if (cuts) pen.Canvas.Save();
        if (FillAmount < 1) CutToFill(pen.Canvas, place);

        if (Shown() is not { } picture) pen.Box(place, Color, Radius);
        else
        {
            if (Radius > 0) pen.Canvas.ClipRoundRect(new SKRoundRect(place, Radius), antialias: true);
            var source = new SKRect(Source.Left * picture.Width, Source.Top * picture.Height, Source.Right * picture.Width, Source.Bottom * picture.Height);
            if (Slices is { } slices) DrawSliced(pen, picture, source, slices);
            else pen.Picture(picture, source, KeepsAspect ? place.AspectFit(source.Size) : place, Color);
        }
        if (cuts) pen.Canvas.Restore();
    }

    SKImage? Shown()
    {
        if (texture == null) return Picture;
        if (texture.IsTarget) return ScreenSurface.PictureOf(texture);
        if (fromTexture is not null && textureVersion == texture.Version) return fromTexture;
        textureVersion = texture.Version;
        fromTexture = Flipped(texture);
        return fromTexture;
    }

    /// <summary>Textures begin with their lowest row.</summary>
    static SKImage Flipped(Texture texture)
    {
        int row = texture.Width * 4;
        byte[] pixels = new byte[texture.Pixels.Length];
        for (int y = 0; y < texture.Height; y++) texture.Pixels.AsSpan((texture.Height - 1 - y) * row, row).CopyTo(pixels.AsSpan(y * row));
        return SKImage.FromPixelCopy(new SKImageInfo(texture.Width, texture.Height, SKColorType.Rgba8888, SKAlphaType.Premul), pixels, row);
    }

    void CutToFill(SKCanvas canvas, SKRect box)
    {
        float x = box.Width * FillAmount, y = box.Height * FillAmount;
        if (FillMethod != FillMethod.Clockwise)
        {
            canvas.ClipRect(FillMethod switch
            {
                FillMethod.FromRight => new(box.Right - x, box.Top, box.Right, box.Bottom),
                FillMethod.FromBottom => new(box.Left, box.Bottom - y, box.Right, box.Bottom),
                FillMethod.FromTop => new(box.Left, box.Top, box.Right, box.Top + y),
                _ => new(box.Left, box.Top, box.Left + x, box.Bottom),
            }, antialias: true);
            return;
        }
        using var slice = new SKPathBuilder();
        float reach = box.Width + box.Height;
        slice.MoveTo(box.MidX, box.MidY);
        slice.ArcTo(new(box.MidX - reach, box.MidY - reach, box.MidX + reach, box.MidY + reach), -90, 360 * FillAmount, forceMoveTo: false);
        slice.Close();
        using var path = slice.Detach();
        canvas.ClipPath(path, antialias: true);
    }

    void DrawSliced(Pen pen, SKImage picture, SKRect source, Padding edges)
    {
        ReadOnlySpan<float> fromX = [source.Left, source.Left + edges.Left, source.Right - edges.Right, source.Right];
        ReadOnlySpan<float> fromY = [source.Top, source.Top + edges.Top, source.Bottom - edges.Bottom, source.Bottom];
        ReadOnlySpan<float> toX = [0, edges.Left, pen.Width - edges.Right, pen.Width], toY = [0, edges.Top, pen.Height - edges.Bottom, pen.Height];
        for (int y = 0; y < 3; y++)
            for (int x = 0; x < 3; x++)
                if (toX[x + 1] > toX[x] && toY[y + 1] > toY[y])
                    pen.Picture(picture, new(fromX[x], fromY[y], fromX[x + 1], fromY[y + 1]), new(toX[x], toY[y], toX[x + 1], toY[y + 1]), Color);
    }
}
