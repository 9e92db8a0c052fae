/*
 * Draws a word on a plate that is as wide as the text plus 6 units on each side; the plate starts
 * at the left edge and does not stretch with a wider area.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>A small word on a colour: NEW, OWNED, HOST.</summary>
public sealed class WordTag : Graphic, IContent
{
    public string Content = "";

    public WordTag() => Color = Ink.Accent;

    public float NaturalWidth => Pen.WidthOf(Content, Letters.Micro) + 12;
    public float HeightAt(float width) => 17;

    protected override void Draw(Pen pen)
    {
        pen.Box(SKRect.Create(0, pen.Height / 2 - 8.5f, NaturalWidth, 17), Color, Surfaces.Tag);
        pen.Text(Content, 6, pen.Height / 2, Letters.Micro, Ink.On(Color));
    }
}
