/*
 * Draws a switch, a slider, a segmented choice, tabs and a text field, each from the live state of
 * a control that must be assigned first. NaturalWidth and HeightAt give the size wanted, and Draw
 * reads the control again each time, so a changed value needs no call here. What lasts between
 * draws is the progress of animations and the slider's cached text. TabsLook also hands its
 * control a function that turns a position into a tab, because its tabs differ in width.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Menus.Style;
using SkiaSharp;

namespace Kestrava.Game.Menus.Widgets;

/// <summary>A switch: green with a check when it is on.</summary>
public sealed class ToggleLook : Graphic, IContent
{
    [Needed] public Toggle Toggle = null!;
    Glide on, focus;

    public ToggleLook() => CatchesTouches = true;

    public float NaturalWidth => 44;
    public float HeightAt(float width) => 24;

    protected override void Draw(Pen pen)
    {
        // The switch keeps its 44 by 24 size at the right edge, however wide the area is.
        var box = SKRect.Create(pen.Width - 44, pen.Height / 2 - 12, 44, 24);
        // The knob's centre runs from 12 to 32 within the box, so it stays 12 from either end.
        float way = on.Towards(Toggle.IsOn, Motion.Hover), knob = box.Left + 12 + 20 * way;
        bool isOff = Toggle.State == ControlState.Off;
        pen.Box(box, Ink.Mix(Ink.Light.WithAlpha(40), isOff ? Ink.Success.WithAlpha(90) : Ink.Success, way), 12);
        pen.Disc(knob, box.MidY, 8.5f, Ink.Mix(isOff ? Ink.Faint : Ink.Light, Ink.Dark, way));
        if (way > 0.5f) pen.Icon(Icons.Check, knob, box.MidY, 10, Ink.Success);
        pen.FocusRing(box, 12, focus.Towards(Toggle.ShowsFocus, Motion.Hover));
    }
}

/// <summary>A line with a knob, and the value in words behind it when there is a format.</summary>
public sealed class SliderLook : Graphic, IContent
{
    const float KnobHalf = 6, ValueRoom = 64;

    [Needed] public Slider Slider = null!;

    /// <summary>Writes the value; none for a line alone.</summary>
    public Func<float, string>? Format;
    Glide hover, focus;
    string text = "";
    /// <summary>
    /// NaN differs from every number, so the first draw always writes the text.
    /// </summary>
    float textFor = float.NaN;

    public SliderLook() => CatchesTouches = true;

    public float NaturalWidth => 160;
    public float HeightAt(float width) => 34;

    protected override void Draw(Pen pen)
    {
        // The knob's centre stays half a knob inside the line at both ends. In a width of 224 with
        // a format, end is 160, and a Part of 0.5 puts the knob at 6 + 148 * 0.5 = 80.
        float middle = pen.Height / 2, end = pen.Width - (Format is null ? 0 : ValueRoom), at = KnobHalf + (end - 2 * KnobHalf) * Slider.Part;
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
        // Format runs only when the value differs from the one last written, which saves building
        // a string in each draw.
        if (textFor != Slider.Value) text = Format(textFor = Slider.Value);
        pen.Text(text, pen.Width, middle, Letters.LabelBold, Ink.Text, 1);
    }
}

/// <summary>One of a few in one trough; the chosen one is blue.</summary>
public sealed class SegmentsLook : Graphic, IContent
{
    [Needed] public Choice Choice = null!;
    /// <summary>
    /// The place of the blue box, counted in options: 1.5 is halfway between the second and the
    /// third. NaN means not drawn yet.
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
            // All segments are equally wide, so the longest word sets the width of each.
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
        // The first draw and reduced motion put the box straight on the chosen option, without a
        // slide.
        if (!float.IsFinite(shown) || Motion.IsReduced) shown = Choice.Chosen;
        // Each draw covers a share of the way that is left, about 0.37 at 60 frames a second. The
        // limit of 1 keeps a frame longer than 1/22 s from overshooting.
        shown += (Choice.Chosen - shown) * MathF.Min(1, Engine.Time.Clock.UnscaledFrameTime * 22);
        var chosen = SKRect.Create(shown * width + 3, 3, width - 6, pen.Height - 6);
        pen.Box(chosen, Choice.State == ControlState.Off ? Ink.Light.WithAlpha(40) : Ink.Primary, 6);
        pen.FocusRing(chosen, 6, focus.Towards(Choice.ShowsFocus, Motion.Hover));
        for (int i = 0; i < count; i++)
        {
            var style = Letters.LabelBold;
            float room = width - 8, needed = Pen.WidthOf(Choice.Options[i], style);
            // A word that is too wide shrinks in proportion: with room for 80 and a need of 100,
            // the size becomes 0.8 of itself, but not less than 9.
            if (needed > room) style = style with { Size = MathF.Max(9, style.Size * room / needed) };
            pen.Text(Choice.Options[i], (i + 0.5f) * width, pen.Height / 2, style, i == Choice.Chosen ? Ink.Light : Ink.Soft, 0.5f);
        }
    }
}

/// <summary>Tabs are words; a lane mark lies under the open one.</summary>
public sealed class TabsLook : Graphic, IContent
{
    const float Gap = 28;

    [Needed] public Choice Choice = null!;
    public TextStyle Style = Letters.BodyBold;
    Glide focus;

    public TabsLook() => CatchesTouches = true;

    public float NaturalWidth
    {
        get
        {
            // Starting at minus one gap leaves gaps only between the words; without options the
            // sum is -28, which becomes 0 below.
            float width = -Gap;
            foreach (string option in Choice.Options) width += Pen.WidthOf(option, Style) + Gap;
            return MathF.Max(0, width);
        }
    }

    public float HeightAt(float width) => Style.Size * 2.6f;

    protected override void Created() => Choice.OptionAt = TabAt;

    /// <summary>
    /// Finds the tab at a part of the width, by the same widths and gaps that Draw uses; the two
    /// must change together.
    /// </summary>
    int TabAt(float part)
    {
        // Half a gap is added so that the border between two tabs lies in the middle of their gap.
        // After a first word 60 wide, it falls at 60 + 14 = 74.
        float left = part * Area.Width + Gap / 2;
        for (int i = 0; i < Choice.Options.Count; i++)
        {
            left -= Pen.WidthOf(Choice.Options[i], Style) + Gap;
            if (left < 0) return i;
        }
        // Beyond the last tab the choice stays as it is.
        return Choice.Chosen;
    }

    protected override void Draw(Pen pen)
    {
        float x = 0, middle = pen.Height / 2;
        for (int i = 0; i < Choice.Options.Count; i++)
        {
            bool isOpen = i == Choice.Chosen;
            float width = pen.Text(Choice.Options[i], x, middle, Style, isOpen ? Ink.Text : Ink.Light.WithAlpha(140));
            if (isOpen)
            {
                pen.Box(SKRect.Create(x, middle + Style.Size * 0.95f, MathF.Min(width, 28), 3), Ink.Light, 1);
                // Only the open tab moves the focus glide on, so it advances once in a draw.
                pen.FocusRing(SKRect.Create(x - 4, middle - Style.Size * 0.7f, width + 8, Style.Size * 1.4f), 4, focus.Towards(Choice.ShowsFocus, Motion.Hover));
            }
            x += width + Gap;
        }
    }
}

/// <summary>A field to write in.</summary>
public sealed class FieldLook : Graphic, IContent
{
    [Needed] public InputField Field = null!;
    Glide writing, focus;

    public FieldLook() => CatchesTouches = true;

    public float NaturalWidth => 240;
    public float HeightAt(float width) => 44;

    protected override void Draw(Pen pen)
    {
        float active = writing.Towards(Field.IsWriting, Motion.Hover);
        pen.Box(pen.Bounds, Ink.Light.WithAlpha((byte)(22 + 14 * active)), Surfaces.Button);
        pen.Outline(pen.Bounds, Ink.Light.WithAlpha((byte)(28 + 150 * active)), Surfaces.Button, 1);
        // While the player writes, the brighter outline marks the field, so the ring gives way.
        pen.FocusRing(pen.Bounds, Surfaces.Button, focus.Towards(Field.ShowsFocus && !Field.IsWriting, Motion.Hover));
        Field.DrawText(pen, Field.State == ControlState.Off ? Ink.Faint : Ink.Text, Ink.Faint, Ink.Primary);
    }
}
