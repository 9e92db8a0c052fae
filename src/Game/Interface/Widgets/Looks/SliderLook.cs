/*
 * Draws a slider's line, its filled part, the knob and optionally the value as text. The Slider
 * supplies the value, the knob's position and the room behind the line, and is only read here. The
 * state kept between draws is the two fades, for hover and focus, and the last formatted text.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Looks;

/// <summary>A line with a knob and, if there is a format, the value as text behind it.</summary>
public sealed class SliderLook : Graphic, IContent
{
    public const float KnobHalf = 6, ValueRoom = 64;

    [Needed] public Slider Slider = null!;

    /// <summary>Formats the value; null shows the line alone.</summary>
    public Func<float, string>? Format;
    Glide hover, focus;
    string text = "";
    /// <summary>
    /// The value that the text was made for. NaN is unequal to every number, so the first draw with
    /// a format fills the text.
    /// </summary>
    float textFor = float.NaN;

    public SliderLook() => CatchesTouches = true;

    public float NaturalWidth => 160;
    public float HeightAt(float width) => 34;

    protected override void Draw(Pen pen)
    {
        // The line runs half a knob further than Behind alone would leave it: a width of 200 with
        // Behind at 70 ends it at 136.
        float middle = pen.Height / 2, end = pen.Width - Slider.Behind + KnobHalf, at = Slider.KnobAt;
        var color = Slider.State == ControlState.Off ? Ink.Faint : Ink.Light;
        pen.Box(SKRect.Create(0, middle - 2, end, 4), Ink.Light.WithAlpha(44), 2);
        pen.Box(SKRect.Create(0, middle - 2, at, 4), color, 2);
        var knob = SKRect.Create(at - KnobHalf, middle - 11, 2 * KnobHalf, 22);
        float over = hover.Towards(Slider.State is ControlState.Hovered or ControlState.Pressed, Motion.Hover);
        if (over > 0) pen.Box(SKRect.Inflate(knob, 6, 6), Ink.Light.WithAlpha((byte)(30 * over)), 10);
        pen.Box(knob, color, 4);
        pen.Box(SKRect.Create(at - 0.75f, middle - 4.5f, 1.5f, 9), Ink.Dark.WithAlpha(130), 0.75f);
        pen.FocusRing(knob, 4, focus.Towards(Slider.ShowsFocus, Motion.Hover));
        if (Format is null) return;
        // Formats only when the value has changed, which spares building a string on every draw.
        if (textFor != Slider.Value) text = Format(textFor = Slider.Value);
        pen.Text(text, pen.Width, middle, Letters.LabelBold, Ink.Text, 1);
    }
}
