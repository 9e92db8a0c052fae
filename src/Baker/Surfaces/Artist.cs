using System.Numerics;
using Kestrava.Engine.Interface;
using SkiaSharp;

namespace Kestrava.Baker.Surfaces;

/// <summary>Draws pictures of one layer's size, with the game's own typeface, so that they are the same on every machine.</summary>
sealed class Artist(SKCanvas canvas, bool isMask = false)
{
    static readonly SKTypeface bold = Typeface.Own(Weight.Bold).Face, medium = Typeface.Own(Weight.Medium).Face;

    public SKCanvas Canvas => canvas;

    /// <summary>A picture without holes.</summary>
    public static byte[] Draw(Action<Artist> draw)
    {
        byte[] pixels = Paint(SKColors.Black, artist => draw(artist), isMask: false);
        for (int i = 3; i < pixels.Length; i += 4) pixels[i] = 128;
        return pixels;
    }

    /// <summary>
    /// A card with holes: its colour is everywhere, so that small copies keep it; its outline, drawn again in white, is the alpha.
    /// </summary>
    public static byte[] DrawCard(SKColor mean, Action<Artist, Random> draw)
    {
        byte[] pixels = Paint(mean, artist => draw(artist, new Random(11)), isMask: false);
        byte[] outline = Paint(SKColors.Black, artist => draw(artist, new Random(11)), isMask: true);
        for (int i = 0; i < pixels.Length; i += 4) pixels[i + 3] = outline[i];
        return pixels;
    }

    static byte[] Paint(SKColor back, Action<Artist> draw, bool isMask)
    {
        using var picture = new SKBitmap(Layer.Size, Layer.Size, SKColorType.Rgba8888, SKAlphaType.Opaque);
        using var canvas = new SKCanvas(picture);
        canvas.Clear(back);
        draw(new(canvas, isMask));
        canvas.Flush();
        return picture.GetPixelSpan().ToArray();
    }

    /// <summary>A colour to fill with, or to draw lines of a width.</summary>
    public SKPaint Ink(SKColor color, float width = 0) => new()
    {
        Color = isMask ? SKColors.White : color, IsAntialias = true, StrokeWidth = width, StrokeCap = SKStrokeCap.Round,
            StrokeJoin = SKStrokeJoin.Round,
        Style = width > 0 ? SKPaintStyle.Stroke : SKPaintStyle.Fill,
    };

    public void Box(float x, float y, float width, float height, SKColor color, float corner = 0)
    {
        using var ink = Ink(color);
        canvas.DrawRoundRect(x, y, width, height, corner, corner, ink);
    }

    public void Disc(float x, float y, float radius, SKColor color)
    {
        using var ink = Ink(color);
        canvas.DrawCircle(x, y, radius, ink);
    }

    public void Oval(float x, float y, float radiusX, float radiusY, SKColor color)
    {
        using var ink = Ink(color);
        canvas.DrawOval(x, y, radiusX, radiusY, ink);
    }

    public void Line(float width, SKColor color, params ReadOnlySpan<SKPoint> points)
    {
        using var ink = Ink(color, width);
        canvas.DrawPoints(SKPointMode.Polygon, points.ToArray(), ink);
    }

    public void Shape(SKColor color, params ReadOnlySpan<SKPoint> corners)
    {
        using var builder = new SKPathBuilder();
        builder.AddPoly(corners.ToArray(), true);
        using var path = builder.Detach();
        using var ink = Ink(color);
        canvas.DrawPath(path, ink);
    }

    /// <summary>A pointed leaf that begins at a place and reaches into a direction.</summary>
    public void Leaf(Vector2 from, float turn, float length, float width, SKColor color)
    {
        canvas.Save();
        canvas.Translate(from.X, from.Y);
        canvas.RotateRadians(turn);
        using var builder = new SKPathBuilder();
        builder.MoveTo(0, 0);
        builder.QuadTo(length * 0.4f, -width * 1.5f, length, 0);
        builder.QuadTo(length * 0.4f, width * 1.5f, 0, 0);
        using var path = builder.Detach();
        using var ink = Ink(color);
        canvas.DrawPath(path, ink);
        canvas.Restore();
    }

    /// <summary>Grey of a brightness (1 is half white), a little yellow or blue: the surface's own colour multiplies it.</summary>
    public static SKColor Tone(float light, float yellow) =>
        new(Layer.ToByte(0.5f * light * (1 + yellow)), Layer.ToByte(0.5f * light), Layer.ToByte(0.5f * light * (1 - yellow)));

    /// <summary>Draws in one field of a grid, clipped to it.</summary>
    public void InField(float x, float y, float width, float height, Action draw)
    {
        canvas.Save();
        canvas.ClipRect(new(x, y, x + width, y + height));
        draw();
        canvas.Restore();
    }

    /// <summary>Words that are made narrower until they fit.</summary>
    public void Write(string words, float x, float y, float widest, float size, SKColor color, bool isBold = true,
        SKTextAlign align = SKTextAlign.Center)
    {
        using var font = new SKFont(isBold ? bold : medium, size);
        font.ScaleX = MathF.Min(1, widest / font.MeasureText(words));
        using var ink = Ink(color);
        canvas.DrawText(words, x, y, align, font, ink);
    }
}
