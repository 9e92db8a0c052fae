using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using SkiaSharp;

namespace Kestrava.Game.Liveries;

/// <summary>
/// Paints decals onto the livery texture. Positions are in metres from its middle, to the right and up; on plates they are stretched to the plate's aspect
/// ratio.
/// </summary>
public static class VinylPainter
{
    public const float HalfSide = PaintSheets.Side / 2; // metres from the middle of the texture to its upper edge
    public const float PlateAspect = 1040 / 220f;

    /// <summary>Converts a position on a plate, 0 to 1 from its lower left corner, to a decal position.</summary>
    public static Vector2 PlaceOnPlate(Vector2 part) => (part - new Vector2(0.5f)) * 2 * HalfSide * new Vector2(PlateAspect, 1);
    const float Slant = -0.22f; // of italic text
    const float RoundPen = 0.09f, Squeeze = 0.7f;

    /// <summary>Indexed by the font id in saved decals. The last one is for plates.</summary>
    public static readonly string[] Fonts = ["Sans", "Narrow", "Round", "Plate"];
    public const int PlateFont = 3;

    /// <summary>The outline of a decal at its final position, ready to be painted on any thread.</summary>
    public readonly record struct Cut(SKPath Outline, SKColorF Color, PaintSheet Sheet);

    public static List<Cut> Prepare(IEnumerable<VinylDecalData?> decals, VinylDatabase catalogue)
    {
        var cuts = new List<Cut>();
        foreach (var decal in decals)
            if (decal is not null && catalogue.GetVinylByNetId(decal.netId) is { } info)
                cuts.Add(new(OutlineOf(decal, info), new(decal.color.X, decal.color.Y, decal.color.Z, decal.color.W), SheetOf(decal)));
        return cuts;
    }

    /// <summary>Paints a livery in the background.</summary>
    public static async Task<Texture> PaintLivery(IEnumerable<VinylDecalData?> records, VinylDatabase catalogue, PaintWay[] ways, int pixels)
    {
        var decals = Prepare(records, catalogue);
        var picture = new Texture(pixels, pixels, name: "livery") { Repeats = false };
        await Worker.Run(() => Paint(picture, decals, ways));
        return picture;
    }

    /// <summary>Replaces the content of a texture. Textures begin with their lowest row, so it is painted upside down, which saves a copy.</summary>
    /// <param name="sheets">how decals continue from one side of the car to the next; null for plates</param>
    /// <param name="below">a picture of the same size to paint on, and <paramref name="above"/> one that covers it</param>
    public static unsafe void Paint(Texture texture, List<Cut> decals, PaintWay[]? sheets, SKImage? ground = null, Texture? below = null, Texture? above = null)
    {
        if (below != null) below.Pixels.CopyTo(texture.Pixels, 0);
        fixed (byte* pixels = texture.Pixels)
        {
            var size = new SKImageInfo(texture.Width, texture.Height, SKColorType.Rgba8888, SKAlphaType.Premul);
            using var surface = SKSurface.Create(size, (nint)pixels, texture.Width * 4);
            var canvas = surface.Canvas;
            if (below == null) canvas.Clear(SKColors.Transparent);
            if (ground is not null)
            {
                canvas.Save();
                canvas.Scale(1, -1, 0, texture.Height / 2f);
                canvas.DrawImage(ground, new SKRect(0, 0, texture.Width, texture.Height), new SKSamplingOptions(SKCubicResampler.Mitchell));
                canvas.Restore();
            }
            canvas.Translate(texture.Width / 2f, texture.Height / 2f);
            canvas.Scale(texture.Height / PaintSheets.Side);
            using var ink = new SKPaint { IsAntialias = true };
            foreach (var (outline, color, sheet) in decals)
            {
                ink.ColorF = color;
                if (sheets is null) canvas.DrawPath(outline, ink);
                else DrawOnSheets(canvas, outline, ink, sheet, sheets);
            }
            if (above != null)
                fixed (byte* cover = above.Pixels)
                {
                    using var image = SKImage.FromPixels(size, (nint)cover, texture.Width * 4);
                    canvas.ResetMatrix();
                    canvas.DrawImage(image, 0, 0, SKSamplingOptions.Default);
                }
            surface.Flush();
        }
        texture.Touch();
    }

    static PaintSheet SheetOf(VinylDecalData decal) => PaintSheets.At(new(decal.position.X + HalfSide, decal.position.Y + HalfSide));

    /// <summary>Draws a decal on its own sheet, and the parts that reach beyond it on the adjacent sides of the car.</summary>
    static void DrawOnSheets(SKCanvas canvas, SKPath path, SKPaint ink, PaintSheet sheet, PaintWay[] ways)
    {
        Draw(canvas, path, ink, new(sheet, sheet, false, default, float.MaxValue));
        foreach (var way in ways)
            if (way.From == sheet) Draw(canvas, path, ink, way);
    }

    static void Draw(SKCanvas canvas, SKPath path, SKPaint ink, PaintWay way)
    {
        var (low, high) = PaintSheets.Frame(way.To);
        canvas.Save();
        canvas.ClipRect(new(low.X - HalfSide, low.Y - HalfSide, high.X - HalfSide, MathF.Min(high.Y, low.Y + way.Top) - HalfSide));
        if (way.Turned) canvas.Concat(new SKMatrix(-1, 0, way.Step.X - 2 * HalfSide, 0, -1, way.Step.Y - 2 * HalfSide, 0, 0, 1));
        else canvas.Translate(way.Step.X, way.Step.Y);
        canvas.DrawPath(path, ink);
        canvas.Restore();
    }

    /// <summary>The outline of a decal in metres around the middle of the texture, y up.</summary>
    public static SKPath OutlineOf(VinylDecalData decal, VinylInfo info)
    {
        var path = decal.isText ? Words(decal) : new SKPath(info.Path);
        float unit = decal.isText ? 1 : 1 / VinylShape.Side;
        path.Transform(SKMatrix.CreateScale(decal.scale.X * unit, -decal.scale.Y * unit));
        path.Transform(SKMatrix.CreateRotationDegrees(decal.rotation));
        path.Transform(SKMatrix.CreateTranslation(decal.position.X, decal.position.Y));
        return path;
    }

    /// <summary>Half the width and height of a decal before it is turned.</summary>
    public static Vector2 HalfSizeOf(VinylDecalData decal)
    {
        var size = Vector2.Abs(decal.scale) / 2;
        if (!decal.isText) return size;
        using var words = Words(decal);
        return new Vector2(MathF.Max(words.TightBounds.Width, 0.3f), 1.2f) * size;
    }

    /// <summary>The outline of a text around its middle; capitals are one unit high.</summary>
    static SKPath Words(VinylDecalData decal)
    {
        var (text, weight) = (decal.text ?? "", decal.isBold ? Weight.Bold : Weight.Medium);
        var path = decal.fontId == PlateFont ? OnPlate(text, weight) : TextOutline.Of(text, weight, 1);
        if (decal.fontId == 1) path.Transform(SKMatrix.CreateScale(Squeeze, 1));
        if (decal.fontId == 2)
        {
            using var pen = new SKPaint { Style = SKPaintStyle.StrokeAndFill, StrokeWidth = RoundPen, StrokeJoin = SKStrokeJoin.Round };
            using var round = new SKPathBuilder();
            if (pen.GetFillPath(path, round)) path = round.Detach();
        }
        if (decal.isItalic) path.Transform(SKMatrix.CreateSkew(Slant, 0));
        float hanging = 0; // how far letters reach below the baseline, where a plate has no room
        if (decal.fontId == PlateFont)
        {
            Fit(path, MathF.Abs(decal.scale.X));
            hanging = MathF.Max(path.TightBounds.Bottom, 0);
        }
        path.Transform(SKMatrix.CreateTranslation(-path.TightBounds.MidX, 0.5f - hanging / 2));
        return path;
    }

    /// <summary>Text that is too long for a plate gets narrower letters, and also lower ones once they would be too thin to read.</summary>
    static void Fit(SKPath words, float size)
    {
        const float Room = 0.9f * 2 * HalfSide * PlateAspect, Narrowest = 0.7f;
        const float Middle = -0.5f; // of capitals, relative to the baseline
        float share = Room / (words.TightBounds.Width * size);
        if (share < 1) words.Transform(SKMatrix.CreateScale(share, MathF.Min(share / Narrowest, 1), 0, Middle));
    }

    /// <summary>Plate letters are evenly spaced, and wide ones such as W are narrowed to a common maximum.</summary>
    static SKPath OnPlate(string text, Weight weight)
    {
        const float Step = 0.74f, Widest = 0.6f; // of the height of capitals
        if (TextOutline.IsJoined(text))
        {
            var joined = TextOutline.Of(text, weight, 1);
            joined.Transform(SKMatrix.CreateScale(Squeeze * 1.1f, 1));
            return joined;
        }
        using var stamped = new SKPathBuilder();
        float at = 0;
        foreach (var letter in text.EnumerateRunes())
        {
            using var path = TextOutline.Of(letter.ToString(), weight, 1);
            var box = path.TightBounds;
            float squeeze = MathF.Min(Squeeze * 1.1f, Widest / MathF.Max(box.Width, 0.01f));
            stamped.AddPath(path, SKMatrix.CreateScaleTranslation(squeeze, 1, at - box.MidX * squeeze, 0));
            at += Step;
        }
        return stamped.Detach();
    }
}
