using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>A figure with its unit written straight after it, "312KPH": the unit is small.</summary>
public sealed class Figure : Graphic, IContent
{
    const float UnitGap = 4;

    public string Content = "";
    public TextStyle Style = Letters.Title;
    public float Align;

    public Figure() => Color = Ink.Text;

    public float NaturalWidth
    {
        get
        {
            int unit = UnitStart();
            return Pen.WidthOf(Content[..unit], Style) + (unit < Content.Length ? UnitGap + Pen.WidthOf(Content[unit..], Letters.Micro) : 0);
        }
    }

    public float HeightAt(float width) => Style.Size * TextStyle.LineHeight;

    int UnitStart()
    {
        int unit = Content.Length;
        while (unit > 0 && char.IsLetter(Content[unit - 1])) unit--;
        return unit == 0 ? Content.Length : unit;
    }

    protected override void Draw(Pen pen)
    {
        int unit = UnitStart();
        float x = (pen.Width - NaturalWidth) * Align, middle = pen.Height / 2;
        x += pen.Text(Content[..unit], x, middle, Style, Color);
        if (unit < Content.Length)
            pen.Text(Content[unit..], x + UnitGap, middle + (Style.Size - Letters.Micro.Size) * TextStyle.Capitals / 2, Letters.Micro, Ink.Soft);
    }
}
