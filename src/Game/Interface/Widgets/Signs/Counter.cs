using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>A number that changes every frame. It is drawn from prepared digits, so that counting creates no garbage.</summary>
public sealed class Counter : Graphic, IContent
{
    const float Gap = 7;

    static readonly string[] digits = [.. Enumerable.Range(0, 10).Select(digit => digit.ToString())];

    public int Value;

    /// <summary>How many digits of the value are decimals.</summary>
    public int Decimals;

    public string Before = "", Unit = "";
    public TextStyle Style = Letters.Title, UnitStyle = Letters.Lead;
    public Icon? Icon;
    public bool HasShadow;

    /// <summary>0 begins at the left, 0.5 is in the middle, 1 ends at the right.</summary>
    public float Align;

    public float NaturalWidth => Write(null, 0);
    public float HeightAt(float width) => Style.Size * 1.1f;

    protected override void Draw(Pen pen) => Write(pen, (pen.Width - NaturalWidth) * Align);

    /// <summary>Draws the number and returns its width. Without a pen it only measures.</summary>
    float Write(Pen? pen, float left)
    {
        float digit = Pen.WidthOf("00", Style) - Pen.WidthOf("0", Style), x = left;
        bool isReadLeftwards = Wording.RunsLeft && Wording.Of(Unit) != Unit; // the number, then the unit on its left
        if (isReadLeftwards)
        {
            PutUnit();
            x += Gap;
        }
        if (Before.Length > 0) Put(Before, Style, Pen.WidthOf(Before, Style));
        int count = Decimals + 1, unit = 1;
        for (long more = (long)MathF.Pow(10, count); Math.Abs((long)Value) >= more; more *= 10) count++;
        for (int i = 1; i < count; i++) unit *= 10;
        for (int place = count - 1; place >= 0; place--, unit /= 10)
        {
            Put(digits[Math.Abs(Value / unit % 10)], Style, digit);
            int whole = place - Decimals;
            if (place == Decimals && Decimals > 0) Put(Wording.Numbers.NumberDecimalSeparator, Style, digit / 2);
            else if (whole >= 3 && (whole - 3) % Wording.HigherGroup == 0) Put(Wording.Numbers.NumberGroupSeparator, Style, digit / 2);
        }
        if (!isReadLeftwards && Unit.Length > 0)
        {
            x += 2;
            PutUnit();
        }
        if (Icon is not null)
        {
            x += Gap;
            if (pen is not null) pen.Icon(Icon, x + Style.Size / 2, pen.Height / 2, Style.Size, Color, shadow: HasShadow);
            x += Style.Size;
        }
        return x - left;

        void PutUnit()
        {
            float middle = (Style.Size - UnitStyle.Size) * TextStyle.Capitals / 2;
            if (pen is not null) pen.Text(Unit, x, pen.Height / 2 + middle, UnitStyle, Color, shadow: HasShadow);
            x += Pen.WidthOf(Unit, UnitStyle);
        }

        void Put(string text, TextStyle style, float width)
        {
            if (pen is not null) pen.Text(text, x, pen.Height / 2, style, Color, shadow: HasShadow);
            x += width;
        }
    }
}
