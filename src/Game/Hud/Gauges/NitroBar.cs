/*
 * Draws the rest of the nitro as a column of dashes above an icon, from Part alone, which the
 * owner sets.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Hud.Gauges;

/// <summary>What is left in the nitro bottle: dashes that fill from below.</summary>
public sealed class NitroBar : Graphic
{
    public const float Width = 18, Height = 140;

    const int Dashes = 8;
    const float IconRoom = 26;

    /// <summary>0 to 1.</summary>
    public float Part = 1;

    protected override void Draw(Pen pen)
    {
        // At the full height of 140, bottom is 114 and a step 14.25, of which 3 are gap.
        float x = pen.Width / 2, bottom = pen.Height - IconRoom, step = bottom / Dashes;
        for (int i = 0; i < Dashes; i++)
        {
            var dash = SKRect.Create(x - 4, bottom - (i + 1) * step, 8, step - 3);
            pen.Box(dash, Ink.Night.WithAlpha(130), 2);
            // With Part at 0.55 this is 4.4 − i: four full dashes, a fifth lit to 0.4, the rest
            // dark.
            float lit = Math.Clamp(Part * Dashes - i, 0, 1);
            if (lit > 0) pen.Box(new(dash.Left, dash.Bottom - dash.Height * lit, dash.Right, dash.Bottom), Ink.Gem, 2);
        }
        pen.Icon(Icons.Nitro, x, bottom + 13, 18, Ink.Light, shadow: true);
    }
}
