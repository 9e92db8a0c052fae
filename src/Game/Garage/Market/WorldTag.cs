using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Garage.Market;

/// <summary>How a price looks: paper on a car that can be bought, glass on the player's own.</summary>
public sealed class WorldTag : Graphic
{
    public const float TagHeight = 92;
    const float Box = 68, Side = 24, Edge = 6, Sign = 54; // units

    static readonly SKPath drop = SKPath.ParseSvgPathData("M-12 0L12 0 0 14z"); // points at the car
    static readonly TextStyle letters = new(38, Weight.Bold, 1.04f);

    /// <summary>A tap asks whether one wants the car.</summary>
    public bool Asks;
    public string Text = "";

    public static float WidthOf(string text) => Pen.WidthOf(text, letters) + 2 * (Side + Edge) + Sign;

    protected override void Draw(Pen pen)
    {
        var box = SKRect.Create(Edge, Edge, pen.Width - 2 * Edge, Box);
        var ground = Asks ? Ink.Light : Ink.Night.WithAlpha(210);
        float x = box.Left + Side, middle = box.MidY;
        pen.Canvas.Save();
        pen.Canvas.Translate(pen.Width / 2, box.Bottom - 0.5f);
        pen.Path(drop, ground);
        pen.Canvas.Restore();
        pen.Box(box, ground, 14);
        pen.Icon(Icons.Cash, x + 20, middle, 42, Asks ? new(0xFF2FA80F) : Ink.Cash);
        pen.Text(Text, x + Sign, middle, letters, Asks ? Ink.Dark : Ink.Text);
    }
}
