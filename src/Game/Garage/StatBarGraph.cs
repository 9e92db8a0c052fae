/*
 * Shows how a change affects one figure of the car. Show gets the percentage from Gain, writes
 * title, arrow and percentage into a panel, and hands the graph a ratio and two colours, which are
 * all that Draw needs.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using SkiaSharp;

namespace Kestrava.Game.Garage;

/// <summary>Two bars: the car's current value, and the one after a change.</summary>
public sealed class StatBarGraph : Graphic, IContent
{
    const float PreviewBarInflation = 1.3f; // so that small gains are seen
    const float MaxRelativeHeightMultiplier = 2.5f;
    const float BarWidth = 46, Gap = 12;

    float ratio = 1;
    SKColor was, willBe;

    public float NaturalWidth => 2 * BarWidth + Gap;
    public float HeightAt(float width) => 150;

    /// <summary>The change in per cent; a rise is a gain unless less is better.</summary>
    public static float Gain(float currentValue, float previewValue, bool isInverted) =>
        currentValue == 0 ? 0 : (isInverted ? currentValue - previewValue : previewValue - currentValue) / currentValue * 100;

    public static void Show(Area panel, string title, float currentValue, float previewValue, bool isInverted = false)
    {
        float gain = Gain(currentValue, previewValue, isInverted);
        var color = gain == 0 ? Ink.Light : gain > 0 ? Ink.Rising : Ink.Falling;
        panel.Text(title.ToUpperInvariant(), Letters.Micro, Ink.Soft);
        var row = panel.Row(18);
        row.Grow = 1;
        var words = row.Row(6);
        words.Grow = 1;
        if (gain != 0) words.Icon(gain > 0 ? Icons.Up : Icons.Down, 20, color);
        words.Text(gain == 0 ? "No change" : $"{gain:+0.0;-0.0}%", gain == 0 ? Letters.Body : Letters.Title, gain == 0 ? Ink.Soft : color);
        // For an inverted figure the fraction is turned over, so a ratio above 1 is a gain either
        // way: 1500 falling to 1200 gives 1.25. A current value of 0 has a gain of 0 and takes the
        // ratio 1, which avoids dividing by it.
        row.Child<StatBarGraph>("Bars", bars => (bars.ratio, bars.was, bars.willBe) =
            (gain == 0 ? 1 : isInverted ? currentValue / previewValue : previewValue / currentValue, Ink.Light, color));
    }

    protected override void Draw(Pen pen)
    {
        // Sized so that a bar at the largest ratio just fills the height: at 150, now is about
        // 46.2, and 46.2 × 2.5 × 1.3 is 150.
        float now = pen.Height / (MaxRelativeHeightMultiplier * PreviewBarInflation);
        float then = now * Math.Clamp(ratio, 0, MaxRelativeHeightMultiplier) * (ratio == 1 ? 1 : PreviewBarInflation);
        pen.Box(SKRect.Create(0, pen.Height - now, BarWidth, now), was, 6);
        pen.Box(SKRect.Create(BarWidth + Gap, pen.Height - then, BarWidth, then), willBe, 6);
    }
}
