/*
 * Draws a labelled grid and up to two curves over it, Now first and Then on top. At turns a value
 * into a point in the box, and DrawPiece draws the straight line between two neighbouring points.
 * Highest must lie above Lowest, since heights are shares of that range.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>Curves over a grid: dashes for what the car has now, a full line for what is looked at, green where it is better and red where
/// it is worse.</summary>
public sealed class Chart : Graphic, IContent
{
    const float Left = 34, Bottom = 22, Top = 26; // room for the words
    const int Rows = 4;

    public string Title = "", Low = "", High = "";
    public float Lowest, Highest = 100, Height = 200;

    /// <summary>Values from left to right, evenly spaced.</summary>
    public float[] Now = [], Then = [];

    public float NaturalWidth => 240;
    public float HeightAt(float width) => Height;

    protected override void Draw(Pen pen)
    {
        var box = new SKRect(Left, Top, pen.Width, pen.Height - Bottom);
        pen.Text(Title, 0, 7, Letters.Micro, Ink.Soft);
        for (int i = 0; i <= Rows; i++)
        {
            float y = box.Bottom - box.Height * i / Rows;
            pen.Box(SKRect.Create(box.Left, y, box.Width, 1), Ink.Light.WithAlpha((byte)(i == 0 ? 70 : 22)));
            // Labels every second line: a range of 0 to 100 shows 0, 50 and 100.
            if (i % 2 == 0) pen.Text($"{Lowest + (Highest - Lowest) * i / Rows:0}", 0, y, Letters.Micro, Ink.Soft);
        }
        pen.Text(Low, box.Left, pen.Height - 7, Letters.Micro, Ink.Soft);
        pen.Text(High, box.Right, pen.Height - 7, Letters.Micro, Ink.Soft, 1);
        DrawNow(pen, box);
        DrawThen(pen, box);
    }

    SKPoint At(SKRect box, float[] values, int i)
    {
        float up = Math.Clamp((values[i] - Lowest) / (Highest - Lowest), 0, 1);
        // Each curve spans the full width by its own length, so the two compare point by point
        // only with equal lengths. The callers start at index 1, so a single value draws nothing
        // and never divides by zero.
        return new(box.Left + box.Width * i / (values.Length - 1), box.Bottom - box.Height * up);
    }

    void DrawNow(Pen pen, SKRect box)
    {
        bool isAlone = Then.Length == 0;
        var color = isAlone ? Ink.Light : Ink.Light.WithAlpha(170);
        // Beside Then, only odd pieces are drawn: 0 to 1, 2 to 3, which makes the dashes.
        for (int i = 1; i < Now.Length; i++)
            if (isAlone || i % 2 == 1) DrawPiece(pen, At(box, Now, i - 1), At(box, Now, i), color, 2);
    }

    void DrawThen(Pen pen, SKRect box)
    {
        for (int i = 1; i < Then.Length; i++)
        {
            // The right end of a piece decides its colour. Past the end of Now its last value
            // counts, so Now needs at least one. Over a range of 100, differences below 0.4 count
            // as equal.
            float gain = Then[i] - Now[Math.Min(i, Now.Length - 1)], same = (Highest - Lowest) * 0.004f;
            var color = MathF.Abs(gain) < same ? Ink.Light : gain > 0 ? Ink.Rising : Ink.Falling;
            DrawPiece(pen, At(box, Then, i - 1), At(box, Then, i), color, 3);
        }
    }

    static void DrawPiece(Pen pen, SKPoint from, SKPoint to, SKColor color, float width)
    {
        pen.Canvas.Save();
        pen.Canvas.Translate(from.X, from.Y);
        pen.Canvas.RotateRadians(MathF.Atan2(to.Y - from.Y, to.X - from.X));
        // Sticks out by a quarter of the width at both ends, so neighbouring pieces overlap at
        // bends.
        pen.Box(SKRect.Create(-width / 4, -width / 2, SKPoint.Distance(from, to) + width / 2, width), color, width / 2);
        pen.Canvas.Restore();
    }
}
