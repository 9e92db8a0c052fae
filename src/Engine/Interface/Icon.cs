using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>A sign of one colour on a grid of 24 units: solid parts, lines with round ends, or both. Holes come from the even-odd rule.</summary>
public sealed class Icon(string solid, string lines)
{
    public const float Grid = 24, LineWidth = 1.9f;

    readonly SKPath? solidPath = Parse(solid), linePath = Parse(lines);

    internal void Draw(SKCanvas canvas, float x, float y, float size, SKPaint fill, SKPaint line, SKColor color)
    {
        canvas.Save();
        canvas.Translate(x - size / 2, y - size / 2);
        canvas.Scale(size / Grid);
        if (solidPath is not null)
        {
            fill.Color = color;
            canvas.DrawPath(solidPath, fill);
        }
        if (linePath is not null)
        {
            line.Color = color;
            line.StrokeWidth = LineWidth + fill.StrokeWidth;
            (line.StrokeCap, line.StrokeJoin) = (SKStrokeCap.Round, SKStrokeJoin.Round);
            canvas.DrawPath(linePath, line);
            (line.StrokeCap, line.StrokeJoin) = (SKStrokeCap.Butt, SKStrokeJoin.Miter);
        }
        canvas.Restore();
    }

    static SKPath? Parse(string data)
    {
        if (data.Length == 0) return null;
        var path = SKPath.ParseSvgPathData(data) ?? throw new FormatException($"An icon's path cannot be read: {data}");
        path.FillType = SKPathFillType.EvenOdd;
        return path;
    }
}

/// <summary>An icon inside a text, <c>&lt;sprite=n&gt;</c>. Without a colour it takes that of the text.</summary>
public readonly record struct TextIcon(Icon Icon, SKColor? Color = null);
