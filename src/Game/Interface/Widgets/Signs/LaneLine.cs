using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>Progress as a line of dashes. Ember marks the player's own progress, green what is done.</summary>
public sealed class LaneLine : Graphic, IContent
{
    public float Part;
    public float Thickness = 4, Dash = 14, Gap = 4;
    public int Steps; // one dash for each step; 0: as many as fit
    public SKColor? Empty;

    public LaneLine() => Color = Ink.Light;

    public float NaturalWidth => 120;
    public float HeightAt(float width) => Thickness;

    protected override void Draw(Pen pen)
    {
        float dash = Steps > 0 ? (pen.Width + Gap) / Steps - Gap : Dash;
        pen.Lane(0, pen.Height / 2, pen.Width, Part, Color, Thickness, dash, Gap, Empty);
    }
}
