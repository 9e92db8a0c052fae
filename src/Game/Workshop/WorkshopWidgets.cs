/*
 * Builds the small controls of the workshop's tabs and draws those with a look of their own. The
 * extension methods add a control to a parent area, wire its parts together and return the object
 * that the tab then listens to or changes. DrumLook keeps the chosen number in its Choice, which
 * drags and scrolling change, and on each draw moves its own shown position nearer to it.
 * SwitchLook likewise draws from its Button and its IsOn flag, with glides softening the changes.
 */
using System.Globalization;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Workshop.Panels;
using SkiaSharp;

namespace Kestrava.Game.Workshop;

/// <summary>Widgets shared by the workshop's tabs, written like those in <see cref="BasicWidgets"/>.</summary>
public static class WorkshopWidgets
{
    public const float ToolWidth = 292, ToolTop = 88, ListHeight = 130, ListGap = 16, CompactSize = 92, LayersWidth = 228;

    /// <summary>The panel on the left, with tools for the selected thing.</summary>
    public static Area ToolPanel(this Area screen, string name, float gap = 12)
    {
        var panel = screen.Panel(name, padding: 18, gap: gap).Hang(At.TopLeft, ToolWidth, x: Surfaces.Margin, y: ToolTop);
        panel.Object.Add<PanelMotion>();
        return panel;
    }

    /// <summary>The selected option between buttons for the previous and the next one. Wraps around at the ends.</summary>
    public static SelectionPanelController Stepper(this Area parent, params string[] options)
    {
        var row = parent.Row(8, name: "Stepper");
        row.SizeDelta = new(0, 34);
        var back = row.IconButton(Icons.Back, 34);
        var text = row.Text("", Letters.BodyBold, align: 0.5f);
        (text.Area.Grow, text.SmallestSize) = (1, 11);
        var next = row.IconButton(Icons.Next, 34);
        // The controller gets its text and buttons before SetOptions hands it the options,
        // starting at the first one.
        return row.Object.Add<SelectionPanelController>(stepper =>
        {
            (stepper.selectionText, stepper.previousButton, stepper.nextButton) = (text, back, next);
            stepper.SetOptions(options, 0);
        });
    }

    /// <summary>A numeric setting: its name, its value, and a slider with buttons for less and more.</summary>
    public static StepperSlider Adjust(this Area parent, string name, float minimum, float maximum, float value, string unit)
    {
        var column = parent.Column(6, name);
        var words = column.Row();
        words.Text(name, Letters.Label, Ink.Soft).Area.Grow = 1;
        // Writes the first figure here, before the slider has moved: 12.6 with the unit % reads
        // 13%. The stepper receives the same text and unit to keep it up to date.
        var figure = words.Text(value.ToString("F0", CultureInfo.InvariantCulture) + unit, Letters.BodyBold);
        var row = column.Row(10);
        var less = row.IconButton(Icons.Minus, 34);
        var slider = row.Slider(minimum, maximum, value);
        slider.Area.Grow = 1;
        var more = row.IconButton(Icons.Plus, 34);
        return row.Object.Add<StepperSlider>(stepper =>
            (stepper.slider, stepper.decrementButton, stepper.incrementButton, stepper.valueText, stepper.suffix) = (slider, less, more, figure, unit));
    }

    /// <summary>A drum of numbers, turned by dragging up and down.</summary>
    public static Choice Drum(this Area parent, string name, string unit, int chosen, params string[] options)
    {
        Choice choice = null!;
        // The variable is filled inside the callback and used right after it, so Build has to run
        // the callback before it returns. Choice is added before DrumLook, whose Created already
        // reaches into it.
        Templates.Build(() =>
        {
            var element = parent.Child(name).Object;
            choice = element.Add<Choice>();
            choice.SetOptions(options, chosen);
            choice.IsUpright = true;
            element.Add<DrumLook>(look => (look.Choice, look.Label, look.Unit) = (choice, name, unit));
        });
        (choice.Area.SizeDelta, choice.Area.Grow) = (new(0, DrumLook.DrumHeight), 1);
        return choice;
    }

    /// <summary>A toggle button, blue while it is on.</summary>
    public static SwitchLook Switch(this Area parent, string name, bool isOn)
    {
        SwitchLook look = null!;
        Templates.Build(() =>
        {
            var element = parent.Child(name).Object;
            var button = element.Add<Button>();
            look = element.Add<SwitchLook>(made => (made.Button, made.Label, made.IsOn) = (button, name, isOn));
        });
        (look.Area.SizeDelta, look.Area.Grow) = (new(0, 34), 1);
        return look;
    }
}

/// <summary>The chosen number in the middle, its neighbours fading above and below.</summary>
public sealed class DrumLook : Graphic, IPointerDrag, IPointerScroll
{
    public const float DrumHeight = 148;
    const float Step = 31;

    static readonly TextStyle unitStyle = Letters.Micro with { Track = 0 };

    [Needed] public Choice Choice = null!;
    public string Label = "", Unit = "";
    /// <summary>
    /// The drum's position in options, with fractions while it glides. NaN means not drawn yet.
    /// </summary>
    float shown = float.NaN, pulledFrom, turned;
    Glide focus;

    public DrumLook() => CatchesTouches = true;

    protected override void Created() => Choice.OptionAt = _ => Choice.Chosen; // a click alone changes nothing

    public void DragBegan(PointerEvent e) => pulledFrom = Choice.Chosen;
    /// <summary>
    /// Counts from where the drag began, not from the last event, so rounding errors do not add up.
    /// At scale 1, a Y grown by 62 is two steps of 31 and takes choice 5 to 3.
    /// </summary>
    public void Dragged(PointerEvent e) => Choice.Chosen = (int)MathF.Round(pulledFrom + (e.Position.Y - e.PressedAt.Y) * -1 / (Step * Display.Scale));
    public void DragEnded(PointerEvent e) { }

    /// <summary>Touchpads send many small fractions of a wheel notch, which add up here.</summary>
    public void Scrolled(PointerEvent e)
    {
        // A change of direction drops the leftover, so the drum answers at once. Three events of
        // 0.4 make 1.2: one notch, with 0.2 kept. A following -0.3 then replaces the 0.2 instead
        // of being reduced by it.
        turned = turned * e.Wheel < 0 ? e.Wheel : turned + e.Wheel;
        // The cast cuts towards zero, so both directions need a full notch.
        int notches = (int)turned;
        (Choice.Chosen, turned) = (Choice.Chosen - notches, turned - notches);
    }

    protected override void Draw(Pen pen)
    {
        // The first draw starts on the chosen number instead of gliding to it.
        if (!float.IsFinite(shown)) shown = Choice.Chosen;
        // Covers a share of the remaining gap each frame, about 0.27 at 60 frames a second. The
        // limit of 1 keeps a frame longer than 1/16 second from overshooting.
        shown += (Choice.Chosen - shown) * MathF.Min(1, Clock.UnscaledFrameTime * 16);
        float middle = 22 + (pen.Height - 22) / 2;
        pen.Text(Label, pen.Width / 2, 8, Letters.Label, Ink.Soft, 0.5f);
        var drum = new SKRect(0, 22, pen.Width, pen.Height);
        pen.Box(drum, Ink.Night.WithAlpha(90), Surfaces.Button);
        var chosen = SKRect.Create(0, middle - 18, pen.Width, 36);
        pen.Box(chosen, Ink.Light.WithAlpha(34), Surfaces.Segment);
        // The cut keeps numbers at the rim inside the rounded drum. It is undone before the focus
        // ring, which would otherwise be clipped as well.
        pen.Canvas.Save();
        pen.Cut(drum, Surfaces.Button);
        for (int i = 0; i < Choice.Options.Count; i++)
        {
            // Strength falls with distance: 1 in the middle, 0.38 one step away, 0 from about 1.6
            // steps on. The opacity below still keeps a floor of 0.12.
            float away = i - shown, near = Math.Clamp(1 - MathF.Abs(away) * 0.62f, 0, 1);
            // At the usual height the drum reaches 63 from its middle and 2.2 steps are 68, so a
            // number is dropped only once its centre is past the rim.
            if (MathF.Abs(away) > 2.2f) continue;
            var style = new TextStyle(14 + 7 * Math.Clamp(1 - MathF.Abs(away), 0, 1), Weight.Bold);
            // Number and unit are centred as a pair. In a width of 100 with 20 kept for the unit,
            // a number 30 wide is centred at 40 and ends at 55; the unit runs from 58 to 75,
            // leaving 25 on both sides.
            float beside = i == Choice.Chosen ? Pen.WidthOf(Unit, unitStyle) + 3 : 0, at = (pen.Width - beside) / 2, y = middle + away * Step;
            float width = pen.Text(Choice.Options[i], at, y, style, Ink.Light.WithAlpha(Surfaces.Part(0.12f + 0.88f * near)), 0.5f);
            if (beside > 0) pen.Text(Unit, at + width / 2 + 3, y + 4.5f, unitStyle, Ink.Soft);
        }
        pen.Canvas.Restore();
        pen.FocusRing(chosen, Surfaces.Segment, focus.Towards(Choice.ShowsFocus, Motion.Hover));
    }
}

public sealed class SwitchLook : Graphic
{
    [Needed] public Button Button = null!;
    public string Label = "";
    public Icon? Icon;
    /// <summary>
    /// Only read here: a press does not flip it, so whoever handles the button must set it.
    /// </summary>
    public bool IsOn;

    /// <summary>Colour of the icon while the switch is on.</summary>
    public SKColor OnInk = Ink.Light;
    Glide on, hover, focus;

    public SwitchLook() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        float over = hover.Towards(Button.State is ControlState.Hovered or ControlState.Pressed, Motion.Hover), blue = on.Towards(IsOn, Motion.Hover);
        pen.Box(pen.Bounds, Ink.Mix(Ink.Light.WithAlpha(Surfaces.Part(0.09f + 0.08f * over)), Ink.Primary, blue), Surfaces.Segment);
        pen.FocusRing(pen.Bounds, Surfaces.Segment, focus.Towards(Button.ShowsFocus, Motion.Hover));
        // ControlState.Off is the state of the button, not of the switch, and it wins: such a
        // button is drawn faint even while IsOn is true. The ink changes at once, while the
        // background glides.
        var ink = Button.State == ControlState.Off ? Ink.Faint : IsOn ? OnInk : Ink.Soft;
        if (Icon is not null) pen.Icon(Icon, pen.Width / 2, pen.Height / 2, 18, ink);
        else pen.Text(Label, pen.Width / 2, pen.Height / 2, Letters.LabelBold, ink, 0.5f);
    }
}

/// <summary>A light outline.</summary>
public sealed class RingLine : Graphic
{
    public float Radius = 10;

    /// <summary>
    /// Set in the constructor, so that a colour given afterwards replaces it.
    /// </summary>
    public RingLine() => Color = Ink.Light;

    protected override void Draw(Pen pen) => pen.Outline(pen.Bounds, Color, Radius, 2);
}
