/*
 * Draws a bar of equally wide options and slides a highlight to the one its Choice reports as
 * chosen. Choice owns the options and the selection; this class reads them on every draw and keeps
 * only the animation state. NaturalWidth is based on the widest label, and Draw shrinks labels
 * when the bar ends up narrower.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Looks;

/// <summary>A few options side by side in one bar; the chosen one is blue.</summary>
public sealed class SegmentsLook : Graphic, IContent
{
    [Needed] public Choice Choice = null!;

    /// <summary>The chosen option no longer fully applies. Pressing it again restores it.</summary>
    public bool IsFaint;

    /// <summary>
    /// Position of the highlight, counted in options: 1.5 lies halfway between the second and the
    /// third. NaN until the first draw, which then places it without sliding.
    /// </summary>
    float shown = float.NaN;
    Glide focus;

    public SegmentsLook() => CatchesTouches = true;

    public float NaturalWidth
    {
        get
        {
            float widest = 0;
            foreach (string option in Choice.Options) widest = MathF.Max(widest, Pen.WidthOf(option, Letters.LabelBold));
            return (widest + 28) * Choice.Options.Count;
        }
    }

    public float HeightAt(float width) => 34;

    protected override void Draw(Pen pen)
    {
        int count = Choice.Options.Count;
        if (count == 0) return;
        pen.Box(pen.Bounds, Ink.Light.WithAlpha(22), Surfaces.Segment);
        float width = pen.Width / count;
        if (!float.IsFinite(shown)) shown = Choice.Chosen;
        // Covers a share of the remaining distance, 22 % in a frame of 0.01 s. The cap of 1 keeps
        // a long frame from overshooting.
        shown += (Choice.Chosen - shown) * MathF.Min(1, Engine.Time.Clock.UnscaledFrameTime * 22);
        var chosen = SKRect.Create(shown * width + 3, 3, width - 6, pen.Height - 6);
        pen.Box(chosen, IsFaint || Choice.State == ControlState.Off ? Ink.Light.WithAlpha(40) : Ink.Primary, 6);
        pen.FocusRing(chosen, 6, focus.Towards(Choice.ShowsFocus, Motion.Hover));
        for (int i = 0; i < count; i++)
        {
            var style = Letters.LabelBold;
            float room = width - 18, needed = Pen.WidthOf(Choice.Options[i], style);
            if (needed > room) style = style with { Size = MathF.Max(9, style.Size * room / needed) };
            pen.Text(Choice.Options[i], (i + 0.5f) * width, pen.Height / 2, style, i == Choice.Chosen ? Ink.Light : Ink.Soft, 0.5f);
        }
    }
}
