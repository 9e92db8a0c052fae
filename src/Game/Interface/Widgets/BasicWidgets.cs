using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Scrolling;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>
/// Creates elements by describing what they contain; sizes, spacing and colours come from the style.
/// <code>
/// var canvas = Canvas.New("Garage");
/// var card = canvas.Area.Panel("Statistics").Hang(At.TopRight, 316, x: 32, y: 88);
/// card.Text("Tarn Coupé", Letters.Title);
/// card.Plate(618);
/// card.Lane(0.74f);
/// card.Button("Tuning", Icons.Wrench).Clicked += OpenTuning;
/// </code>
/// </summary>
public static class BasicWidgets
{
    // ---- containers

    /// <summary>A background with its content in a column. Place it with <c>Hang</c>, <c>Fill</c>, <c>Band</c> or <c>Pillar</c>.</summary>
    public static Area Panel(this Area parent, string name, Ground ground = Ground.Glass, float padding = Surfaces.PanelPadding, float gap = 12)
    {
        var panel = parent.Child(name);
        panel.Object.Add<Surface>(surface => (surface.Ground, surface.Radius) = (ground, Surface.RadiusOf(ground)));
        panel.Object.Add<Column>(column => (column.Padding, column.Gap) = (new(padding), gap));
        return panel;
    }

    public static Area Row(this Area parent, float gap = 12, float align = 0, string name = "Row")
    {
        var row = parent.Child(name);
        row.Object.Add<Row>(layout => (layout.Gap, layout.Align) = (gap, align));
        return row;
    }

    public static Area Column(this Area parent, float gap = 12, string name = "Column")
    {
        var column = parent.Child(name);
        column.Object.Add<Column>(layout => layout.Gap = gap);
        return column;
    }

    /// <summary>A scrolling list. Its elements belong in <see cref="ScrollView.Content"/>, a column.</summary>
    public static ScrollView List(this Area parent, float gap = 8, string name = "List")
    {
        var window = parent.Child(name);
        window.Object.Add<Clip>();
        window.Object.Add<RaycastReceiver>();
        var content = window.Column(gap, "Content").Band(1);
        return window.Object.Add<ScrollView>(view => view.Content = content);
    }

    /// <summary>A scrolling grid for hundreds of cards, which are created by <see cref="LongGrid.Fill"/>.</summary>
    public static LongGrid LongList(this Area parent, Action<Grid> prepare)
    {
        var window = parent.Child("List");
        window.Object.Add<Clip>();
        window.Object.Add<RaycastReceiver>();
        var content = window.Child("Content").Band(1);
        var cells = content.Object.Add(prepare);
        var view = window.Object.Add<ScrollView>(view => view.Content = content);
        return window.Object.Add<LongGrid>(cards => (cards.view, cards.cells) = (view, cells));
    }

    /// <summary>A row that scrolls sideways when it is too long.</summary>
    public static Area PulledRow(this Area parent, float height, float gap = 8)
    {
        var window = parent.Child("Pulled row");
        window.SizeDelta = new(0, height);
        window.Object.Add<Clip>();
        window.Object.Add<RaycastReceiver>();
        var content = window.Row(gap, name: "Content").Hang(At.BottomLeft, height: height);
        window.Object.Add<ScrollView>(view => (view.Content, view.ScrollsAcross, view.ScrollsDown) = (content, true, false));
        return content;
    }

    /// <summary>A row with a name on the left. Add a control, which appears on the right; the row lights up while it has the focus.</summary>
    public static Area Setting(this Area parent, string name)
    {
        var row = parent.Row(name: name);
        row.SizeDelta = new(0, 50);
        row.Object.Add<RowLight>();
        row.Text(name, color: Ink.Light.WithAlpha(235)).Area.Grow = 1;
        return row;
    }

    /// <summary>An empty element that takes the remaining space in a row or column.</summary>
    public static Area Spring(this Area parent)
    {
        var spring = parent.Child("Spring");
        spring.Grow = 1;
        return spring;
    }

    /// <summary>A thin line between groups.</summary>
    public static Image Line(this Area parent)
    {
        var line = parent.Child<Image>("Line");
        line.Color = Ink.Line;
        line.Area.SizeDelta = new(0, 1);
        return line;
    }

    // ---- words and signs

    public static Text Text(this Area parent, string content, TextStyle? style = null, SKColor? color = null, float align = 0)
    {
        var text = parent.Child<Text>("Text");
        (text.Content, text.Style, text.Color, text.Align) = (content, style ?? Letters.Body, color ?? Ink.Text, align);
        return text;
    }

    public static IconSign Icon(this Area parent, Icon icon, float size = 20, SKColor? color = null)
    {
        var sign = parent.Child<IconSign>("Icon");
        (sign.Icon, sign.Size, sign.Color) = (icon, size, color ?? Ink.Text);
        return sign;
    }

    public static LaneLine Lane(this Area parent, float part, SKColor? color = null)
    {
        var lane = parent.Child<LaneLine>("Lane");
        (lane.Part, lane.Color) = (part, color ?? Ink.Light);
        return lane;
    }

    public static ScorePlate Plate(this Area parent, int score, float height = 24, StoreTier? tier = null) =>
        parent.Child<ScorePlate>("Plate", plate => (plate.Score, plate.PlateHeight, plate.Tier) = (score, height, tier));

    public static Figure Figure(this Area parent, string content, TextStyle? style = null, float align = 0)
    {
        var figure = parent.Child<Figure>("Figure");
        (figure.Content, figure.Style, figure.Align) = (content, style ?? Letters.Title with { Wide = 1 }, align);
        return figure;
    }

    public static WordTag Tag(this Area parent, string content, SKColor? color = null)
    {
        var tag = parent.Child<WordTag>("Tag");
        (tag.Content, tag.Color) = (content, color ?? Ink.Accent);
        return tag;
    }

    public static Avatar Avatar(this Area parent, string player, bool isYou = false, float size = 44)
    {
        var avatar = parent.Child<Avatar>("Avatar");
        (avatar.PlayerName, avatar.IsYou, avatar.Size) = (player, isYou, size);
        return avatar;
    }

    public static KeyHint KeyHint(this Area parent, Hint hint, string does)
    {
        var keyHint = parent.Child<KeyHint>("Key hint");
        (keyHint.Hint, keyHint.Does) = (hint, does);
        return keyHint;
    }

    // ---- controls

    /// <summary>A secondary button; <see cref="MainButton"/> is the prominent one.</summary>
    public static Button Button(this Area parent, string label, Icon? icon = null, ButtonKind kind = ButtonKind.Quiet, Hint hint = default) =>
        Control<Button, ButtonLook>(parent, label.Length > 0 ? label : "Button", (button, look) =>
        {
            (look.Control, look.Label, look.Icon, look.Kind, look.Hint, button.IsFirst) = (button, label, icon, kind, hint, kind == ButtonKind.Main);
            button.Confirms = hint == Hint.Confirm;
            button.IsFinal = kind == ButtonKind.Danger;
            button.LeadsAway = icon == Icons.Back || icon == Icons.Close;
            ButtonTapSound.Add(button, kind == ButtonKind.Main ? ButtonTapSound.Confirm : icon == Icons.Back ? ButtonTapSound.Back : ButtonTapSound.Tap);
        });

    /// <summary>The button for the main action. A screen has one at most.</summary>
    public static Button MainButton(this Area parent, string label, Icon? icon = null, Hint hint = default) =>
        parent.Button(label, icon, ButtonKind.Main, hint);

    /// <summary>A square button with only an icon. Taps slightly beside it count too.</summary>
    public static Button IconButton(this Area parent, Icon icon, float size = 40, ButtonKind kind = ButtonKind.Quiet)
    {
        var button = parent.Button("", icon, kind);
        button.Area.SizeDelta = new(size);
        if (size < 48) button.Object.Add<ExpandedTapTarget>(target => (target.extraHorizontal, target.extraVertical) = (0, 0));
        return button;
    }

    /// <summary>A menu entry that leads to another screen.</summary>
    public static PlaceLook Place(this Area parent, string label, Icon icon, Action go, bool isHere = false)
    {
        PlaceLook made = null!;
        var button = Control<Button, PlaceLook>(parent, label, (button, look) =>
        {
            (look.Button, look.Label, look.Icon, look.IsHere, button.IsFirst) = (button, label, icon, isHere, isHere);
            made = look;
            ButtonTapSound.Add(button, ButtonTapSound.Tap);
        });
        button.Clicked += go;
        return made;
    }

    public static Toggle Toggle(this Area parent, bool isOn) =>
        Control<Toggle, ToggleLook>(parent, "Toggle", (toggle, look) =>
        {
            toggle.SetWithoutNotifying(isOn);
            look.Toggle = toggle;
            toggle.Object.Add<ExpandedTapTarget>(target => (target.extraHorizontal, target.extraVertical) = (0, 0));
        });

    public static Slider Slider(this Area parent, float minimum, float maximum, float value, Func<float, string>? format = null) =>
        Control<Slider, SliderLook>(parent, "Slider", (slider, look) =>
        {
            slider.SetRange(minimum, maximum);
            slider.SetWithoutNotifying(value);
            (slider.Before, slider.Behind) = (SliderLook.KnobHalf, SliderLook.KnobHalf + (format is null ? 0 : SliderLook.ValueRoom));
            (look.Slider, look.Format) = (slider, format);
        });

    /// <summary>A choice between a few options, side by side.</summary>
    public static Choice Segments(this Area parent, int chosen, params string[] options) =>
        Control<Choice, SegmentsLook>(parent, "Segments", (choice, look) =>
        {
            choice.SetOptions(options, chosen);
            look.Choice = choice;
        });

    public static Choice Tabs(this Area parent, int open, params string[] options) =>
        Control<Choice, TabsLook>(parent, "Tabs", (choice, look) =>
        {
            choice.SetOptions(options, open);
            choice.FollowsShoulders = true;
            look.Choice = choice;
        });

    /// <summary>A choice between many options, in a list that opens over everything else.</summary>
    public static Choice DropDown(this Area parent, int chosen, params string[] options) =>
        Control<Choice, DropDownLook>(parent, "Drop-down", (choice, look) =>
        {
            choice.SetOptions(options, chosen);
            choice.LiesOpen = false;
            look.Choice = choice;
        });

    public static InputField Field(this Area parent, string placeholder, string text = "", int longest = 0) =>
        Control<InputField, FieldLook>(parent, "Field", (field, look) =>
        {
            (field.Placeholder, field.LongestText, look.Field) = (placeholder, longest, field);
            field.SetWithoutNotifying(text);
        });

    /// <summary>Creates a control and its look on one new element, and sets their references before either of them starts.</summary>
    static TControl Control<TControl, TLook>(Area parent, string name, Action<TControl, TLook> prepare)
        where TControl : Control, new() where TLook : Graphic, new()
    {
        TControl control = null!;
        Templates.Build(() =>
        {
            var element = parent.Child(name).Object;
            control = element.Add<TControl>();
            prepare(control, element.Add<TLook>());
        });
        return control;
    }
}
