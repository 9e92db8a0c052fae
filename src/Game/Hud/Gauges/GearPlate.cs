using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Hud.Gauges;

/// <summary>Shows the selected gear on a plate, and the other positions of the lever above it.</summary>
public sealed class GearPlate : Graphic
{
    public const float Size = 34, WithOthers = 82;

    static readonly string[] places = ["D", "N", "R"];

    /// <summary>D, N or R; M for manual shifting.</summary>
    public string Chosen = "D";

    protected override void Draw(Pen pen)
    {
        var plate = SKRect.Create((pen.Width - Size) / 2, pen.Height - Size, Size, Size);
        pen.FloatingShadow(plate, Size * 0.24f, 10, 3);
        pen.Box(plate, Ink.Light, Size * 0.24f);
        pen.Text(Chosen, plate.MidX, plate.MidY, Letters.Lead with { Size = Size * 0.56f, Weight = Weight.Bold }, Ink.Dark, 0.5f);
        float y = plate.Top - 14;
        foreach (string place in places)
        {
            if (place == Chosen) continue;
            pen.Text(place, plate.MidX, y, Letters.LabelBold, Ink.Light.WithAlpha(y > plate.Top - 20 ? (byte)235 : (byte)190), 0.5f, shadow: true);
            y -= 20;
        }
    }
}
