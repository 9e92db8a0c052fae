using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Garage.Market;

/// <summary>Draws a price tag: light on a car that can be bought, dark on the player's own.</summary>
public sealed class WorldTag : Graphic
{
    public const float TagHeight = 92;
    const float Box = 68, Side = 24, Edge = 6, Sign = 54, Cap = 42; // units

    static readonly SKPath drop = SKPath.ParseSvgPathData("M-12 0L12 0 0 14z"); // points at the car
    static readonly TextStyle letters = new(38, Weight.Bold, 1.04f), keyLetters = new(25, Weight.Bold);

    /// <summary>Whether a tap asks about buying the car.</summary>
    public bool Asks;
    public string Text = "";

    /// <summary>The key that does the same as a tap; empty for none.</summary>
    public string Key = "";

    public float WantedWidth => Pen.WidthOf(Text, letters) + 2 * (Side + Edge) + Sign + (Key.Length > 0 ? KeyWidth + Side : 0);

    float KeyWidth => MathF.Max(Cap, Pen.WidthOf(Key, keyLetters) + 20);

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
        if (Key.Length == 0) return;
        var cap = SKRect.Create(box.Right - Side - KeyWidth, middle - Cap / 2, KeyWidth, Cap);
        pen.Box(cap, Ink.Dark, 9);
        pen.Text(Key, cap.MidX, middle, keyLetters, Ink.Light, 0.5f);
    }
}
