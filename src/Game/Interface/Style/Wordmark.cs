using Kestrava.Engine.Interface;
using SkiaSharp;

namespace Kestrava.Game.Interface.Style;

/// <summary>The game's name in wide capitals; the bars of its As are lane marks.</summary>
public sealed class Wordmark : Graphic, IContent
{
    const string Letters = "KESTR\u039BV\u039B"; // the As without their bars
    static readonly int[] openLetters = [5, 7];

    public float Size = 62;

    TextStyle Style => new(Size, Weight.Bold, 1.16f, Track: 0.05f);

    public float NaturalWidth => Pen.WidthOf(Letters, Style);
    public float HeightAt(float width) => Size;

    protected override void Draw(Pen pen)
    {
        float middle = pen.Height / 2;
        pen.Text(Letters, 0, middle, Style, Ink.Light);
        foreach (int letter in openLetters)
        {
            float x = Pen.WidthOf(Letters[..(letter + 1)], Style) - Pen.WidthOf("\u039B", Style) / 2;
            pen.Box(SKRect.Create(x - Size * 0.1f, middle + Size * 0.1f, Size * 0.2f, Size * 0.085f), Ink.Ember, 1.2f);
        }
    }
}
