using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Garage.Market;

public enum TagKind
{
    /// <summary>A car that can be bought: paper, and a tap asks.</summary>
    Price,
    /// <summary>The player's own car with its price: nothing happens on a tap.</summary>
    Listed,
    /// <summary>A player. Held for a moment, it opens who that is.</summary>
    Name,
}

/// <summary>How a tag looks: paper with a price, glass with a name.</summary>
public sealed class WorldTag : Graphic
{
    public const float TagHeight = 92;
    const float Box = 68, Side = 24, Edge = 6, Ring = 48; // units

    static readonly SKPath drop = SKPath.ParseSvgPathData("M-12 0L12 0 0 14z"); // points at the car
    static readonly TextStyle letters = new(38, Weight.Bold, 1.04f);

    public TagKind Kind;
    public string Text = "";
    public float Held;

    public static float WidthOf(string text, TagKind kind, float held) =>
        TextWidth(text) + 2 * (Side + Edge) + (kind == TagKind.Price || kind == TagKind.Listed ? 54 : held > 0 ? Ring : 0);

    static float TextWidth(string text) => Pen.WidthOf(text, letters);

    protected override void Draw(Pen pen)
    {
        var box = SKRect.Create(Edge, Edge, pen.Width - 2 * Edge, Box);
        bool isPaper = Kind == TagKind.Price;
        var ink = isPaper ? Ink.Dark : Ink.Text;
        float x = box.Left + Side, middle = box.MidY;
        if (Kind != TagKind.Name)
        {
            pen.Canvas.Save();
            pen.Canvas.Translate(pen.Width / 2, box.Bottom - 0.5f);
            pen.Path(drop, isPaper ? Ink.Light : Ink.Night.WithAlpha(210));
            pen.Canvas.Restore();
        }
        pen.Box(box, isPaper ? Ink.Light : Ink.Night.WithAlpha(210), Kind == TagKind.Name ? Box / 2 : 14);
        if (Kind != TagKind.Name)
        {
            pen.Icon(Icons.Cash, x + 20, middle, 42, isPaper ? new(0xFF2FA80F) : Ink.Cash);
            x += 54;
        }
        else if (Held > 0)
        {
            pen.Arc(x + 10, middle, 15, 0, 360, Ink.Light.WithAlpha(70), 6);
            pen.Arc(x + 10, middle, 15, 0, 360 * Held, Ink.Light, 6);
            x += Ring;
        }
        pen.Text(Text, x, middle, letters, ink);
    }
}
