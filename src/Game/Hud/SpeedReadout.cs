/*
 * Draws speed, gear, unit, a row of dashes for the revolutions and two levels, for energy and
 * heat, directly with the pen. The public fields are its only input, and Draw derives everything
 * from them anew each time it runs.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>The speed display for touch screens, where there is no room for the gauge. The digits lean with the pedal.</summary>
public sealed class SpeedReadout : Graphic
{
    public const float Width = 196, Height = 92;
    const int Dashes = 10;

    /// <summary>In <see cref="Unit"/>.</summary>
    public int Speed;
    public string Unit = "KPH", Gear = "N";

    /// <summary>All from 0 to 1. The last two tenths of the revolutions are red.</summary>
    public float Revolutions, Fuel = 1, Heat;
    public bool IsLow, IsHot, IsElectric;

    /// <summary>−1 when braking fully, 1 at full throttle.</summary>
    public float Pull;

    protected override void Draw(Pen pen)
    {
        // The lean moves in steps of 0.02 around 0.14: full throttle gives 0.24, full braking
        // 0.04. At a standstill the digits are upright whatever the pedal does.
        var style = Letters.Speed with { Size = 64, Lean = Speed == 0 ? 0 : 0.14f + MathF.Round(Pull * 5) * 0.02f };
        // The difference of the two widths is the advance from one digit to the next, free of any
        // extra that the measuring adds once per text.
        float digit = Pen.WidthOf("00", style) - Pen.WidthOf("0", style), left = 18;
        // Faint zeros fill up to three places, so the last digit keeps its position: 7 gets two,
        // 45 one and 120 none.
        int zeros = Speed > 99 ? 0 : Speed > 9 ? 1 : 2;
        if (zeros > 0) pen.Text(zeros == 1 ? "0" : "00", left, 30, style, Ink.Light.WithAlpha(90), shadow: true);
        pen.Text(Speed.ToString(), left + zeros * digit, 30, style, Ink.Text, shadow: true);
        float beside = left + 3 * digit + 16;
        pen.Box(SKRect.Create(beside, 7, 24, 24), Ink.Light, 5);
        pen.Text(Gear, beside + 12, 19, Letters.Lead with { Weight = Weight.Bold }, Ink.Dark, 0.5f);
        pen.Text(Unit, beside, 44, Letters.Micro, Ink.Text, shadow: true);

        float step = pen.Width / Dashes;
        for (int i = 0; i < Dashes; i++)
        {
            // A dash lights as soon as the revolutions enter its tenth: 0.45 lights five, 0 none.
            // The last two are red even when unlit, only fainter.
            bool isLit = Revolutions * Dashes > i, isRed = i >= Dashes - 2;
            var lit = isRed ? Ink.Error : Ink.Light;
            pen.Box(SKRect.Create(i * step, 63, step - 3, 6), isLit ? lit : (isRed ? Ink.Error : Ink.Night).WithAlpha(135), 1.5f);
        }
        DrawLevel(pen, 0, IsElectric ? Icons.Charge : Icons.Fuel, Fuel, IsLow);
        DrawLevel(pen, pen.Width / 2 + 4, Icons.Heat, Heat, IsHot);
    }

    /// <summary>
    /// Each level takes half the width: at 196 the first lane runs from 20 to 92, and the second,
    /// which starts at 102, from 122 to 194.
    /// </summary>
    static void DrawLevel(Pen pen, float x, Icon icon, float part, bool isCritical)
    {
        var ink = isCritical ? Ink.Falling : Ink.Light;
        pen.Icon(icon, x + 7, 83, 14, ink, shadow: true);
        pen.Lane(x + 20, 83, pen.Width / 2 - 26, part, ink, 3, 11, 3, Ink.Night.WithAlpha(140));
    }
}
