using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Game.CarLooks;
using SkiaSharp;

namespace Kestrava.Game.Liveries;

/// <summary>A shape or a word on a sheet of the livery, in metres from the middle of the sheet's foot, to the right and up.</summary>
public sealed record Decal(string Shape, PaintSheet Sheet, Vector2 At, Vector2 Size, SKColor Color, float Turn = 0)
{
    /// <summary>Written instead of a shape; the height is then that of its capitals.</summary>
    public string Text = "";
    public int Font;
    public bool IsBold = true, IsItalic;

    public Vector2 Place => PaintSheets.Foot(Sheet) + At;

    /// <summary>Half the frame that its handles stand on.</summary>
    public Vector2 Half
    {
        get
        {
            if (Text.Length == 0) return Vector2.Abs(Size) / 2;
            using var path = DecalPainter.Outline(this with { Turn = 0 });
            return new(path.Bounds.Width / 2, path.Bounds.Height / 2);
        }
    }
}

/// <summary>Draws decals onto the skin of a car.</summary>
public static class DecalPainter
{
    public static readonly string[] Fonts = ["Nimbus Sans", "Nimbus Sans Narrow", "URW Gothic", "DejaVu Serif"];

    public static Texture Draw(CarModel car, IEnumerable<Decal> decals, int pixels = 2048, bool goesOn = true)
    {
        using var texture = new SKBitmap(pixels, pixels, SKColorType.Rgba8888, SKAlphaType.Premul);
        using var canvas = new SKCanvas(texture);
        canvas.Clear();
        canvas.Translate(0, pixels);
        canvas.Scale(pixels / PaintSheets.Side, -pixels / PaintSheets.Side); // metres, y upwards
        foreach (var decal in decals)
        {
            using var path = Outline(decal);
            using var ink = new SKPaint { Color = decal.Color, IsAntialias = true };
            Draw(canvas, path, ink, new(decal.Sheet, decal.Sheet, false, default, float.MaxValue));
            foreach (var way in car.PaintWays) // what reaches beyond a sheet goes on where the car does
                if (goesOn && way.From == decal.Sheet) Draw(canvas, path, ink, way);
        }
        canvas.Flush();
        return Texture.FromBitmap(texture, "livery");
    }

    static void Draw(SKCanvas canvas, SKPath path, SKPaint ink, PaintWay way)
    {
        var (low, high) = PaintSheets.Frame(way.To);
        var frame = new SKRect(low.X, low.Y, high.X, MathF.Min(high.Y, low.Y + way.Top));
        float turn = way.Turned ? -1 : 1;
        canvas.Save();
        canvas.ClipRect(frame);
        canvas.Concat(new SKMatrix(turn, 0, way.Step.X, 0, turn, way.Step.Y, 0, 0, 1));
        canvas.DrawPath(path, ink);
        canvas.Restore();
    }

    /// <summary>On the texture, in metres.</summary>
    public static SKPath Outline(Decal decal)
    {
        var path = decal.Text.Length > 0 ? Letters(decal) : new SKPath(ExampleShapes.All[decal.Shape]);
        path.Transform(SKMatrix.CreateScale(decal.Size.X / 100, -decal.Size.Y / 100));
        path.Transform(SKMatrix.CreateRotationDegrees(decal.Turn));
        path.Transform(SKMatrix.CreateTranslation(decal.Place.X, decal.Place.Y));
        return path;
    }

    static SKPath Letters(Decal decal)
    {
        var style = new SKFontStyle(decal.IsBold ? SKFontStyleWeight.Bold : SKFontStyleWeight.Normal, SKFontStyleWidth.Normal,
            decal.IsItalic ? SKFontStyleSlant.Italic : SKFontStyleSlant.Upright);
        using var font = new SKFont(SKTypeface.FromFamilyName(Fonts[decal.Font], style), 100);
        font.Size = 100 * 100 / font.Metrics.CapHeight;
        var path = font.GetTextPath(decal.Text, default(SKPoint));
        path.Transform(SKMatrix.CreateTranslation(-path.TightBounds.MidX, 50));
        return path;
    }
}
