/*
 * Edits a colour as hue, saturation and brightness: the slider holds the hue, the field holds the
 * other two, and Color combines them. A drag on the field or a move of the slider ends in
 * ColorPicker.Changed, while Set writes the values without raising it. HueLine and Swatch only
 * draw; their state comes from the slider or button they refer to.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>A colour that is edited with a field and a hue slider.</summary>
public sealed class ColorPicker : Component
{
    [Needed] public ColorField Field = null!;
    [Needed] public Slider Hue = null!; // in degrees

    public event Action<SKColor>? Changed;

    /// <summary>
    /// The field works in parts from 0 to 1, FromHsv in percent. The result is opaque, so an alpha
    /// given to Set is not kept.
    /// </summary>
    public SKColor Color => SKColor.FromHsv(Hue.Value, Field.Strength * 100, Field.Brightness * 100);

    public void Set(SKColor color)
    {
        color.ToHsv(out float hue, out float strength, out float brightness);
        (Field.Strength, Field.Brightness) = (strength / 100, brightness / 100);
        if (strength <= 0) return; // grey has no hue, so the last one stays
        Hue.SetWithoutNotifying(hue);
        Field.Hue = hue;
    }

    protected override void Created()
    {
        Field.Changed += () => Changed?.Invoke(Color);
        Hue.Changed += hue =>
        {
            // The field keeps its own copy of the hue for drawing, updated before listeners hear
            // of the change.
            Field.Hue = hue;
            Changed?.Invoke(Color);
        };
    }
}

/// <summary>Picks saturation, which grows to the right, and brightness, which grows upwards.</summary>
public sealed class ColorField : Graphic, IPointerDown, IPointerDrag
{
    const float Edge = 4; // units; a margin that counts as the extreme value, because pure colours and white are at the very edge

    [Needed] public FingerGrip Grip = null!;
    public float Hue, Strength, Brightness;
    /// <summary>
    /// Advances with each Towards call, so Draw calls it once per frame; a second call would double
    /// the speed.
    /// </summary>
    Glide focus;

    public event Action? Changed;

    public ColorField() => CatchesTouches = true;

    protected override void Created()
    {
        Grip.StaysInside = true;
        // The inverse of WithEdge in Take, so a grip that begins here reads back the same values.
        // With a length of 208, part 0 lies at 4 units and part 1 at 204.
        Grip.BeginsAt = () => new(WithoutEdge(Strength, Area.Width), WithoutEdge(Brightness, Area.Height));

        static float WithoutEdge(float part, float length) => (Edge + part * (length - 2 * Edge)) / length;
    }

    public void PointerDown(PointerEvent e) => Take(e);
    public void DragBegan(PointerEvent e) => Take(e);
    public void Dragged(PointerEvent e) => Take(e);
    public void DragEnded(PointerEvent e) { }

    void Take(PointerEvent e)
    {
        var part = Area.PartAt(e.Position);
        (Strength, Brightness) = (WithEdge(part.X, Area.Width), WithEdge(part.Y, Area.Height));
        // Raised for each press and drag step, even when the clamped values stay the same.
        Changed?.Invoke();

        // With a length of 208, 54 units give 0.25, and anything up to 4 gives 0. The length must
        // be more than two edges.
        static float WithEdge(float part, float length) => Maths.Clamp01((part * length - Edge) / (length - 2 * Edge));
    }

    protected override void Draw(Pen pen)
    {
        var box = pen.Bounds;
        pen.Box(box, SKColors.White, SKColor.FromHsv(Hue, 100, 100), new(0, 0), new(pen.Width, 0), Surfaces.Segment);
        // Black over the white-to-hue blend darkens it in proportion, which matches how brightness
        // scales a colour in HSV.
        pen.Box(box, SKColors.Black.WithAlpha(0), SKColors.Black, Surfaces.Segment);
        // Brightness grows upwards but canvas y grows downwards, hence the 1 minus.
        float x = pen.Width * Strength, y = pen.Height * (1 - Brightness);
        pen.Disc(x, y, Grip.IsHeld ? 13 : 10, Ink.Light);
        pen.Disc(x, y, Grip.IsHeld ? 9.5f : 7.5f, SKColor.FromHsv(Hue, Strength * 100, Brightness * 100));
        pen.FocusRing(box, Surfaces.Segment, focus.Towards(Grip.ShowsFocus && !Grip.IsHeld, Motion.Hover));
    }
}

/// <summary>A slider through all hues, from red back to red.</summary>
public sealed class HueLine : Graphic, IContent
{
    const int Steps = 6;

    [Needed] public Slider Slider = null!;
    Glide focus;

    public HueLine() => CatchesTouches = true;

    public float NaturalWidth => 160;
    public float HeightAt(float width) => 22;

    protected override void Draw(Pen pen)
    {
        // The strip spreads 360 degrees over its width, so the slider must range from 0 to 360 for
        // the knob to sit on its own colour: part 0.25 is 90 degrees.
        float middle = pen.Height / 2, step = pen.Width / Steps, at = pen.Width * Slider.Part;
        pen.Canvas.Save();
        pen.Cut(SKRect.Create(0, middle - 6, pen.Width, 12), 6);
        for (int i = 0; i < Steps; i++)
            pen.Box(SKRect.Create(i * step, middle - 6, step + 1, 12), HueOf(i * 60), HueOf(i * 60 + 60), new(i * step, 0), new(i * step + step, 0));
        // Ends the rounded cut before the knob, which is 22 units high and would be trimmed to the
        // strip's 12.
        pen.Canvas.Restore();
        var knob = SKRect.Create(at - 6, middle - 11, 12, 22);
        pen.Box(knob, Ink.Light, 4);
        pen.Box(SKRect.Inflate(knob, -2.5f, -2.5f), HueOf(Slider.Value), 2);
        pen.FocusRing(knob, 4, focus.Towards(Slider.ShowsFocus, Motion.Hover));
    }

    /// <summary>
    /// The last step asks for 360, which wraps to 0, so the strip ends in the red it began with.
    /// </summary>
    static SKColor HueOf(float degrees) => SKColor.FromHsv(degrees % 360, 85, 100);
}

/// <summary>A button for one colour.</summary>
public sealed class Swatch : Graphic
{
    [Needed] public Button Button = null!;
    public bool IsChosen;

    /// <summary>For the button that opens the picker.</summary>
    public Icon? Icon;
    Glide hover, focus;

    public Swatch() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        // Pressed counts as hovered, so the swatch keeps its size during a click. It grows up to
        // 1.5 units beyond its bounds on each side.
        float grown = 1.5f * hover.Towards(Button.State is ControlState.Hovered or ControlState.Pressed, Motion.Hover);
        var box = SKRect.Inflate(pen.Bounds, grown, grown);
        float radius = pen.Height * 0.26f;
        pen.Box(box, Color, radius);
        pen.Outline(box, Ink.Light.WithAlpha(46), radius, 1);
        if (Icon is not null) pen.Icon(Icon, box.MidX, box.MidY, pen.Height * 0.5f, Ink.On(Color));
        if (IsChosen) pen.Chosen(box);
        pen.FocusRing(box, radius, focus.Towards(Button.ShowsFocus, Motion.Hover));
    }
}
