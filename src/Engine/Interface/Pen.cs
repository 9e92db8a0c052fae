using System.Numerics;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>Draws on one element after the other. Everything is in units from the element's upper left corner, and fades with its groups.</summary>
public sealed class Pen(SKCanvas canvas, float scale, Backdrop? backdrop)
{
    const int MostKept = 400; // gradients, blurs and tints

    static readonly SKPaint fill = new() { IsAntialias = true, StrokeJoin = SKStrokeJoin.Round };
    static readonly SKPaint line = new() { IsAntialias = true, Style = SKPaintStyle.Stroke };
    static readonly Dictionary<(uint, uint, SKPoint, SKPoint), SKShader> gradients = [];
    static readonly Dictionary<(uint, float, float), SKShader> spots = [];
    static readonly Dictionary<float, SKMaskFilter> blurs = [];
    static readonly Dictionary<SKColor, SKColorFilter> filters = [];
    static readonly SKRoundRect round = new();

    /// <summary>The 2D library's own canvas, already in the element's units, for whatever is missing here. Colours there do not fade by themselves.</summary>
    public SKCanvas Canvas => canvas;
    public Backdrop? Backdrop => backdrop;

    /// <summary>Pixels of one unit on the screen.</summary>
    public float Scale => scale;
    public float Opacity { get; private set; } = 1;
    public float Width { get; private set; }
    public float Height { get; private set; }
    public SKRect Bounds => new(0, 0, Width, Height);

    /// <summary>From the element's units to pixels.</summary>
    public SKMatrix Matrix { get; private set; }

    /// <summary>Receives each visible text, without its tags, and the pixel in its middle.</summary>
    internal Action<string, Vector2>? Reader { get; init; }

    internal void MoveTo(Area area, float opacity)
    {
        (Width, Height, Opacity) = (area.Width, area.Height, opacity);
        var corner = Matrix3x2.CreateScale(1, -1) * Matrix3x2.CreateTranslation(-area.Pivot.X * Width, (1 - area.Pivot.Y) * Height);
        var matrix = corner * area.ToScreen;
        Matrix = new(matrix.M11, matrix.M21, matrix.M31, matrix.M12, matrix.M22, matrix.M32, 0, 0, 1);
        canvas.SetMatrix(Matrix);
    }

    internal void BeginClip(float radius)
    {
        canvas.Save();
        Cut(Bounds, radius);
    }

    /// <summary>Clips everything that follows to a box, until the canvas is restored.</summary>
    public void Cut(SKRect box, float radius = 0)
    {
        round.SetRect(box, radius, radius);
        canvas.ClipRoundRect(round, antialias: true);
    }

    internal void EndClip() => canvas.Restore();

    // ---- shapes

    public void Box(SKRect box, SKColor color, float radius = 0)
    {
        fill.Color = Faded(color);
        Round(box, radius, fill);
    }

    /// <summary>A box whose colour changes from its upper to its lower edge.</summary>
    public void Box(SKRect box, SKColor top, SKColor bottom, float radius = 0) =>
        Box(box, top, bottom, new(0, box.Top), new(0, box.Bottom), radius);

    /// <summary>A box whose colour changes from one point to another.</summary>
    public void Box(SKRect box, SKColor first, SKColor second, SKPoint from, SKPoint to, float radius = 0)
    {
        fill.Color = Faded(SKColors.White);
        fill.Shader = Gradient(first, second, from, to);
        fill.IsDither = true;
        Round(box, radius, fill);
        fill.Shader = null;
        fill.IsDither = false;
    }

    /// <summary>A line along the inside of a box.</summary>
    public void Outline(SKRect box, SKColor color, float radius = 0, float width = 2)
    {
        line.Color = Faded(color);
        line.StrokeWidth = width;
        Round(SKRect.Inflate(box, -width / 2, -width / 2), MathF.Max(0, radius - width / 2), line);
    }

    /// <summary>The same with a colour that changes from the upper to the lower edge.</summary>
    public void Outline(SKRect box, SKColor top, SKColor bottom, float radius = 0, float width = 1)
    {
        line.Shader = Gradient(top, bottom, new(0, box.Top), new(0, box.Bottom));
        Outline(box, SKColors.White, radius, width);
        line.Shader = null;
    }

    /// <summary>A soft dark copy below something that floats.</summary>
    public void Shadow(SKRect box, SKColor color, float radius, float blur, float drop)
    {
        fill.MaskFilter = Blur(blur / 2);
        Box(SKRect.Create(box.Left, box.Top + drop, box.Width, box.Height), color, radius);
        fill.MaskFilter = null;
    }

    public void Disc(float x, float y, float radius, SKColor color)
    {
        fill.Color = Faded(color);
        canvas.DrawCircle(x, y, radius, fill);
    }

    /// <summary>A spot of light or shade that fades out towards its radius. Within its core, a fraction of the radius, it does not fade.</summary>
    public void Glow(float x, float y, float radius, SKColor color, float flat = 1, float core = 0)
    {
        fill.Color = Faded(SKColors.White);
        fill.Shader = Spot(color, radius, core);
        canvas.Save();
        canvas.Translate(x, y);
        canvas.Scale(1, flat);
        canvas.DrawCircle(0, 0, radius, fill);
        canvas.Restore();
        fill.Shader = null;
    }

    /// <summary>Part of a ring by compass angles: 0 is up, positive runs clockwise.</summary>
    public void Arc(float x, float y, float radius, float from, float to, SKColor color, float width, bool round = false)
    {
        line.Color = Faded(color);
        line.StrokeWidth = width;
        line.StrokeCap = round ? SKStrokeCap.Round : SKStrokeCap.Butt;
        canvas.DrawArc(new(x - radius, y - radius, x + radius, y + radius), from - 90, to - from, useCenter: false, line);
    }

    public void Path(SKPath path, SKColor color)
    {
        fill.Color = Faded(color);
        canvas.DrawPath(path, fill);
    }

    public void Stroke(SKPath path, SKColor color, float width, SKPathEffect? dashes = null)
    {
        line.Color = Faded(color);
        line.StrokeWidth = width;
        (line.StrokeCap, line.StrokeJoin, line.PathEffect) = (dashes is null ? SKStrokeCap.Round : SKStrokeCap.Butt, SKStrokeJoin.Round, dashes);
        canvas.DrawPath(path, line);
        (line.StrokeJoin, line.PathEffect) = (SKStrokeJoin.Miter, null);
    }

    public void Picture(SKImage picture, SKRect source, SKRect target, SKColor tint)
    {
        fill.Color = Faded(SKColors.White.WithAlpha(tint.Alpha));
        fill.ColorFilter = tint.WithAlpha(255) == SKColors.White ? null : FilterOf(tint.WithAlpha(255));
        canvas.DrawImage(picture, source, target, new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear), fill);
        fill.ColorFilter = null;
    }

    static SKColorFilter FilterOf(SKColor tint)
    {
        if (filters.TryGetValue(tint, out var known)) return known;
        if (filters.Count == MostKept) filters.Clear(); // fading colours would fill it
        return filters[tint] = SKColorFilter.CreateBlendMode(tint, SKBlendMode.Modulate);
    }

    /// <summary>Shows the blurred world through a box. False when there is none to show.</summary>
    public bool World(SKRect box, float radius, bool softer = false)
    {
        if (backdrop is null) return false;
        round.SetRect(box, radius, radius);
        canvas.Save();
        canvas.ClipRoundRect(round, antialias: true);
        canvas.ResetMatrix();
        fill.Color = Faded(SKColors.White);
        var screen = new SKRect(0, 0, Display.Size.X, Display.Size.Y);
        canvas.DrawImage(softer ? backdrop.Softer : backdrop.Soft, screen, new SKSamplingOptions(SKFilterMode.Linear), fill);
        canvas.Restore();
        return true;
    }

    // ---- icons and text, by the middle of their height

    /// <summary>Centred on a point.</summary>
    public void Icon(Icon icon, float x, float y, float size, SKColor color, bool shadow = false)
    {
        if (shadow)
        {
            Blot(size, isIcon: true);
            icon.Draw(canvas, x, y + 0.5f, size, fill, line, Faded(ShadowOf(color)));
            EndBlot();
        }
        icon.Draw(canvas, x, y, size, fill, line, Faded(color));
    }

    /// <summary>How wide a line of text is, in units.</summary>
    public static float WidthOf(string text, TextStyle style) => text.Length == 0 ? 0 : TextBlock.Of(Wording.Of(text), style).Width;

    /// <summary>One line; <paramref name="align"/> 0 begins at x, 0.5 is centred on it, 1 ends there. Returns its width.</summary>
    public float Text(string text, float x, float y, TextStyle style, SKColor color, float align = 0, bool shadow = false)
    {
        var block = TextBlock.Of(Wording.Of(text), style);
        Text(block, x - block.Width * align, y - block.Height / 2, color, shadow);
        return block.Width;
    }

    internal void Text(TextBlock block, float left, float top, SKColor color, bool shadow)
    {
        if (shadow)
        {
            block.Draw(canvas, left, top + 0.5f, fill, line, Faded(ShadowOf(color)), isRim: true);
            EndBlot();
        }
        block.Draw(canvas, left, top, fill, line, Faded(color), isRim: false);
        if (Reader is null || Faded(color).Alpha == 0) return;
        var middle = canvas.TotalMatrix.MapPoint(left + block.Width / 2, top + block.Height / 2);
        if (canvas.DeviceClipBounds.Contains((int)middle.X, (int)middle.Y)) Reader(block.Bare, new(middle.X, middle.Y));
    }

    // ---- helpers

    /// <summary>
    /// Letters and icons of this size are now drawn wider and blurred: a soft dark rim that keeps white text readable before a white wall.
    /// </summary>
    internal static void Blot(float size, bool isIcon)
    {
        float width = 2.4f + size * 0.04f;
        if (isIcon) width *= Interface.Icon.Grid / size; // an icon is drawn on its own grid
        fill.MaskFilter = line.MaskFilter = Blur(width * 0.7f);
        (fill.Style, fill.StrokeWidth) = (SKPaintStyle.StrokeAndFill, width);
    }

    static void EndBlot()
    {
        fill.MaskFilter = line.MaskFilter = null;
        (fill.Style, fill.StrokeWidth) = (SKPaintStyle.Fill, 0);
    }

    static SKColor ShadowOf(SKColor color) => new(0x08, 0x0A, 0x18, (byte)(color.Alpha * 0.8f));

    public SKColor Faded(SKColor color) => Opacity >= 1 ? color : color.WithAlpha((byte)(color.Alpha * Opacity + 0.5f));

    void Round(SKRect box, float radius, SKPaint paint)
    {
        if (box.Width <= 0 || box.Height <= 0) return;
        radius = MathF.Min(radius, MathF.Min(box.Width, box.Height) / 2);
        if (radius > 0) canvas.DrawRoundRect(box, radius, radius, paint);
        else canvas.DrawRect(box, paint);
    }

    static SKShader Gradient(SKColor first, SKColor second, SKPoint from, SKPoint to)
    {
        var key = ((uint)first, (uint)second, from, to);
        if (gradients.TryGetValue(key, out var shader)) return shader;
        Trim(gradients);
        return gradients[key] = SKShader.CreateLinearGradient(from, to, [first, second], SKShaderTileMode.Clamp);
    }

    static SKShader Spot(SKColor color, float radius, float core)
    {
        var key = ((uint)color, radius, core);
        if (spots.TryGetValue(key, out var shader)) return shader;
        Trim(spots);
        return spots[key] = SKShader.CreateRadialGradient(default, radius, [color, color, color.WithAlpha(0)], [0, core, 1], SKShaderTileMode.Clamp);
    }

    /// <summary>The radius is in units, because the blur is scaled with the canvas.</summary>
    static SKMaskFilter Blur(float radius)
    {
        if (blurs.TryGetValue(radius, out var filter)) return filter;
        Trim(blurs);
        return blurs[radius] = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, radius);
    }

    static void Trim<TKey, TValue>(Dictionary<TKey, TValue> kept) where TKey : notnull where TValue : IDisposable
    {
        if (kept.Count < MostKept) return;
        foreach (var value in kept.Values) value.Dispose();
        kept.Clear();
    }
}
