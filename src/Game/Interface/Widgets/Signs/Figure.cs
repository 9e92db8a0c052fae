using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>A number with its unit, written as one text such as "312KPH". The unit is drawn small.</summary>
public sealed class Figure : Graphic, IContent
{
    const float UnitGap = 4;

    public string Content = "";
    public TextStyle Style = Letters.Title;
    public float Align;

    /// <summary>Above 0 the value has improved, below 0 it is worse. An arrow shows this to players who cannot tell green from red.</summary>
    public int Gain;

    float ArrowRoom => Gain == 0 ? 0 : Style.Size * 0.8f;

    public Figure() => Color = Ink.Text;

    public float NaturalWidth
    {
        get
        {
            var (_, figure, unit) = FigureParts.Of(Content);
            return ArrowRoom + Pen.WidthOf(figure, Style) + (unit.Length > 0 ? UnitGap + Pen.WidthOf(unit, Letters.Micro) : 0);
        }
    }

    public float HeightAt(float width) => Style.Size * TextStyle.LineHeight;

    protected override void Draw(Pen pen)
    {
        var (_, figure, unit) = FigureParts.Of(Content);
        float x = (pen.Width - NaturalWidth) * Align, middle = pen.Height / 2;
        if (Gain != 0) pen.Icon(Gain > 0 ? Icons.Up : Icons.Down, x + ArrowRoom * 0.4f, middle, ArrowRoom * 0.8f, Color);
        var (way, align) = Wording.Way;
        x += Wording.RunsLeft ? NaturalWidth : ArrowRoom;
        x += way * (pen.Text(figure, x, middle, Style, Color, align) + UnitGap);
        if (unit.Length > 0)
            pen.Text(unit, x, middle + (Style.Size - Letters.Micro.Size) * TextStyle.Capitals / 2, Letters.Micro, Ink.Soft, align);
    }
}
