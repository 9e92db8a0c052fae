/*
 * Two small drawings for the garage, each controlled by public fields that are read while drawing.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Garage;

/// <summary>Draws the car from above, with the wheels of the chosen axle in blue.</summary>
public sealed class AxleSign : Graphic, IContent
{
    /// <summary>
    /// IsBoth outweighs IsFront; if neither is set, the rear wheels are blue.
    /// </summary>
    public bool IsFront, IsBoth;

    public float NaturalWidth => 52;
    public float HeightAt(float width) => 92;

    protected override void Draw(Pen pen)
    {
        var body = SKRect.Create(9, 2, 34, 88);
        pen.Box(body, Ink.Light.WithAlpha(26), 12);
        pen.Outline(body, Ink.Light.WithAlpha(120), 12, 1.5f);
        pen.Box(SKRect.Create(14, 28, 24, 10), Ink.Light.WithAlpha(70), 4);
        pen.Box(SKRect.Create(15, 66, 22, 7), Ink.Light.WithAlpha(50), 3);
        // The wheels are drawn after the body and overlap its sides by 2 units.
        foreach (bool front in (ReadOnlySpan<bool>)[true, false])
            foreach (float x in (ReadOnlySpan<float>)[3, 41])
                pen.Box(SKRect.Create(x, front ? 12 : 62, 8, 18), IsBoth || front == IsFront ? Ink.Primary : Ink.Light.WithAlpha(150), 3);
    }
}

/// <summary>Marks the stock value on a slider.</summary>
public sealed class StockMark : Graphic
{
    /// <summary>
    /// From 0 at the left end of the slider to 1 at the right.
    /// </summary>
    public float Part;

    /// <summary>
    /// Keeps 6 units free at both ends: at a width of 112, a Part of 0.5 puts the middle of the
    /// mark at 56.
    /// </summary>
    protected override void Draw(Pen pen) =>
        pen.Box(SKRect.Create(6 + (pen.Width - 12) * Part - 1, pen.Height / 2 - 10, 2, 20), Ink.Light.WithAlpha(90), 1);
}
