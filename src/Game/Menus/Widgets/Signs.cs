/*
 * Draws small signs that only show something: an icon, a progress line, a score plate, a figure
 * with its unit, a word tag, a key hint, a lock cover and a player's picture. Their owner sets the
 * public fields, and Draw reads them afresh, keeping nothing from one draw to the next. Where
 * words set the width, NaturalWidth measures with the same text style and spacing that Draw uses,
 * so a change to one must be made in the other, or the words no longer fit.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Menus.Style;
using SkiaSharp;

namespace Kestrava.Game.Menus.Widgets;

/// <summary>One icon.</summary>
public sealed class IconSign : Graphic, IContent
{
    public Icon Icon = Icons.Info;
    public float Size = 20;
    public bool HasShadow;

    public IconSign() => Color = Ink.Text;

    public float NaturalWidth => Size;
    public float HeightAt(float width) => Size;
    protected override void Draw(Pen pen) => pen.Icon(Icon, pen.Width / 2, pen.Height / 2, Size, Color, HasShadow);
}

/// <summary>Progress as a lane line. Ember is the player's own, green is done.</summary>
public sealed class LaneLine : Graphic, IContent
{
    public float Part;
    public float Thickness = 4, Dash = 14, Gap = 4;
    public SKColor? Empty;

    public LaneLine() => Color = Ink.Light;

    public float NaturalWidth => 120;
    public float HeightAt(float width) => Thickness;
    protected override void Draw(Pen pen) => pen.Lane(0, pen.Height / 2, pen.Width, Part, Color, Thickness, Dash, Gap, Empty);
}

/// <summary>A car's score as a number plate: the band carries the tier.</summary>
public sealed class ScorePlate : Graphic, IContent
{
    public int Score;
    public float PlateHeight = 24;

    /// <summary>
    /// Letters, band and margins are all shares of PlateHeight, so the plate scales as a whole. A
    /// height of 24 gives letters of 13.92 and a band of 22.08.
    /// </summary>
    TextStyle Style => new(PlateHeight * 0.58f, Weight.Bold, 1.02f, Track: 0.02f);
    float Band => PlateHeight * 0.92f;

    /// <summary>
    /// The 0.6 is the room on both sides of the number: Draw uses 0.28 before it, and 0.32 is left
    /// behind it.
    /// </summary>
    public float NaturalWidth => Band + Pen.WidthOf(Score.ToString(), Style) + PlateHeight * 0.6f;
    public float HeightAt(float width) => PlateHeight;

    protected override void Draw(Pen pen)
    {
        var (tier, color) = TierCalculator.CalculateTier(Score);
        float radius = PlateHeight * 0.2f, middle = pen.Height / 2;
        var plate = SKRect.Create(0, middle - PlateHeight / 2, NaturalWidth, PlateHeight);
        pen.Box(plate, Ink.Light, radius);
        pen.Canvas.Save();
        // The band has square corners, so it is cut to the plate's round ones. The canvas is
        // restored before the texts, which need no cut.
        pen.Cut(plate, radius);
        pen.Box(SKRect.Create(0, plate.Top, Band, PlateHeight), color);
        pen.Canvas.Restore();
        pen.Text(tier, Band / 2, middle, Style, Ink.On(color), 0.5f);
        pen.Text(Score.ToString(), Band + PlateHeight * 0.28f, middle, Style, Ink.Dark);
    }
}

/// <summary>A figure with its unit written straight after it, "312KPH": the unit is small.</summary>
public sealed class Figure : Graphic, IContent
{
    const float UnitGap = 4;

    public string Content = "";
    public TextStyle Style = Letters.Title;
    /// <summary>
    /// The share of the spare width that goes to the left of the figure: 0 is left, 0.5 centred, 1
    /// right.
    /// </summary>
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

    /// <summary>
    /// Gives the index at which the letters at the end begin: 3 for "312KPH", and the full length
    /// when the last character is no letter.
    /// </summary>
    int UnitStart()
    {
        int unit = Content.Length;
        while (unit > 0 && char.IsLetter(Content[unit - 1])) unit--;
        // Text made of letters alone, such as "MAX", is the content itself and not a unit, so it
        // is drawn whole in the large style.
        return unit == 0 ? Content.Length : unit;
    }

    protected override void Draw(Pen pen)
    {
        int unit = UnitStart();
        float x = (pen.Width - NaturalWidth) * Align, middle = pen.Height / 2;
        x += pen.Text(Content[..unit], x, middle, Style, Color);
        // Both texts are centred on the line they are given, so the small one moves down by half
        // the difference in capital height to stand on the same base.
        if (unit < Content.Length)
            pen.Text(Content[unit..], x + UnitGap, middle + (Style.Size - Letters.Micro.Size) * TextStyle.Capitals / 2, Letters.Micro, Ink.Soft);
    }
}

/// <summary>A small word on a colour: NEW, OWNED, HOST.</summary>
public sealed class WordTag : Graphic, IContent
{
    public string Content = "";

    public WordTag() => Color = Ink.Accent;

    /// <summary>
    /// The 12 is 6 on each side, matching the place where Draw starts the word.
    /// </summary>
    public float NaturalWidth => Pen.WidthOf(Content, Letters.Micro) + 12;
    public float HeightAt(float width) => 17;

    protected override void Draw(Pen pen)
    {
        pen.Box(SKRect.Create(0, pen.Height / 2 - 8.5f, NaturalWidth, 17), Color, Surfaces.Tag);
        pen.Text(Content, 6, pen.Height / 2, Letters.Micro, Ink.On(Color));
    }
}

/// <summary>What a key does: "ESC Back". Gone while fingers play.</summary>
public sealed class KeyHint : Graphic, IContent
{
    public Hint Hint;
    public string Does = "";

    /// <summary>
    /// Without a key to show, the hint takes no width and Draw leaves at once.
    /// </summary>
    public float NaturalWidth => Hint.Text.Length == 0 ? 0 : Surfaces.KeyWidth(Hint.Text) + 7 + Pen.WidthOf(Does, Letters.Label);
    public float HeightAt(float width) => 20;

    protected override void Draw(Pen pen)
    {
        if (Hint.Text.Length == 0) return;
        float width = pen.Key(Hint.Text, 0, pen.Height / 2, Ink.Light.WithAlpha(215));
        pen.Text(Does, width + 7, pen.Height / 2, Letters.Label, Ink.Light.WithAlpha(215), shadow: true);
    }
}

/// <summary>Over a thing that cannot be had yet: dimmed, with the reason in words.</summary>
public sealed class LockCover : Graphic
{
    public string Reason = "";
    public Icon Icon = Icons.Lock;
    public float Radius = Surfaces.Card;

    protected override void Draw(Pen pen)
    {
        pen.Box(pen.Bounds, Ink.Dark.WithAlpha(178), Radius);
        // Icon and reason are centred as one group, with 20 for the icon and its gap. In a width
        // of 200, a reason 100 wide gives left = 40 and words from 60 to 160.
        float left = (pen.Width - Pen.WidthOf(Reason, Letters.LabelBold) - 20) / 2, middle = pen.Height / 2;
        pen.Icon(Icon, left + 7, middle, 15, Ink.Text);
        pen.Text(Reason, left + 20, middle, Letters.LabelBold, Ink.Text);
    }
}

/// <summary>A player's picture: a helmet in colours of his own, until there is a better one.</summary>
public sealed class Avatar : Graphic, IContent
{
    /// <summary>
    /// Draw picks from both arrays by a remainder of 8, so each needs at least eight colours, and a
    /// new order changes how players look.
    /// </summary>
    static readonly SKColor[] shells = [new(0xFFF2F4F8), new(0xFFFFB02E), new(0xFF33C6A4), new(0xFFF0546A), new(0xFF8F7BFF), new(0xFF5BB8FF), new(0xFF20242F), new(0xFFB8E34B)];
    static readonly SKColor[] grounds = [new(0xFF2B5CE9), new(0xFF23407F), new(0xFF0E5A55), new(0xFF5A1F43), new(0xFF33267A), new(0xFF164A78), new(0xFF8A5A2B), new(0xFF3E5A1C)];
    /// <summary>
    /// The paths are shared by all avatars and laid out on a square of 40 units, which Draw scales
    /// to Size.
    /// </summary>
    static readonly SKPath helmet = SKPath.ParseSvgPathData("M20 7c8.4 0 13 5.2 13 13.5 0 6.5-1.5 12-4 14.5H11c-2.5-2.5-4-8-4-14.5C7 12.2 11.6 7 20 7z");
    static readonly SKPath stripe = SKPath.ParseSvgPathData("M17.6 7.1L22.4 7.1 23 16 17 16z");
    static readonly SKPath visor = SKPath.ParseSvgPathData("M9 17.5c6-2.2 16-2.2 22 0 1 0 1.5 7.6-.5 8.6-6 2-15 2-21 0-2-1-1.5-8.6-.5-8.6z");
    static readonly SKPath shine = SKPath.ParseSvgPathData("M12 18.6c3-.9 6-1.2 9-1.2l-4 8.8c-2 0-4.2-.3-6-.8-1.2-.8-.8-6.4 1-6.8z");

    /// <summary>The colours follow the name, so a player looks the same to everybody.</summary>
    public string PlayerName = "";
    public bool IsYou;
    public float Size = 44;

    public float NaturalWidth => Size;
    public float HeightAt(float width) => Size;

    protected override void Draw(Pen pen)
    {
        uint seed = 17;
        // Counts the letters and their order. The built-in string hash would not do, as .NET
        // varies it from one run to the next. "A" gives 17 * 31 + 65 = 592, hence shell 0 and
        // ground (1776 + 74) % 8 = 2.
        foreach (char letter in PlayerName) seed = seed * 31 + letter;
        var (shell, ground) = (shells[seed % 8], grounds[(seed * 3 + seed / 8) % 8]);
        var box = SKRect.Create((pen.Width - Size) / 2, (pen.Height - Size) / 2, Size, Size);
        pen.Canvas.Save();
        pen.Cut(box, Size * 0.24f);
        pen.Box(box, ground);
        pen.Canvas.Translate(box.Left, box.Top);
        // The move comes before the scaling because the box is in unscaled units. A Size of 44
        // scales by 1.1.
        pen.Canvas.Scale(Size / 40);
        // The shoulders reach down to 47, beyond the square of 40, and the cut trims them at the
        // picture's edge.
        pen.Box(SKRect.Create(6, 33, 28, 14), Ink.Mix(shell, Ink.Dark, 0.45f), 8);
        pen.Path(helmet, shell);
        pen.Path(stripe, Ink.Mix(ground, Ink.Light, 0.35f));
        pen.Path(visor, new(0xFF12162B));
        pen.Path(shine, Ink.Light.WithAlpha(60));
        pen.Canvas.Restore();
        // Drawn after the restore, since the ring lies 2 outside the box, where the cut would hide
        // it and the scale would distort it.
        if (IsYou) pen.Outline(SKRect.Inflate(box, 2, 2), Ink.Ember, Size * 0.24f + 2, 2);
    }
}
