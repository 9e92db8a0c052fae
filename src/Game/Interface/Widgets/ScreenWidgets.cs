using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>Widgets that many screens share, used like those in <see cref="BasicWidgets"/>.</summary>
public static class ScreenWidgets
{
    public const float SheetWidth = 464;

    // ---- the frame of a screen

    /// <summary>The head of every screen except the main menu, at the top left: a back button that names its destination, and the screen's title.</summary>
    public static Button Head(this Area screen, string title, string back = "Menu")
    {
        var head = screen.Row(18, name: "Head").Hang(At.TopLeft, x: Surfaces.Margin, y: 28);
        var button = head.Button(back, Icons.Back, ButtonKind.Veil);
        button.Area.SizeDelta = new(0, 40);
        head.Text(title, Letters.Title).HasShadow = true;
        return button;
    }

    /// <summary>A sheet of full glass over the left side; the world, with the car, stays visible beside it. Returns the sheet's column.</summary>
    public static Area SideSheet(this Area screen, float top = 56)
    {
        var sheet = screen.Child("Sheet").Pillar(0, SheetWidth);
        sheet.Object.Add<Surface>(surface => (surface.Ground, surface.Radius) = (Ground.FullGlass, 0));
        sheet.Child<Image>("Edge", edge => edge.Color = Ink.Line).Area.Pillar(1, 1);
        return sheet.Column(16).Fill(Surfaces.Margin, top, Surfaces.Margin, Surfaces.Margin);
    }

    /// <summary>Full glass over everything, for reading and choosing. Returns the area in its middle.</summary>
    public static Area FullPage(this Area screen, float width = 1104, float top = 96)
    {
        screen.Child<Surface>("Ground", surface => (surface.Ground, surface.Radius) = (Ground.FullGlass, 0)).Area.Fill();
        return screen.Child("Page").Pillar(0.5f, width, top, Surfaces.Margin);
    }

    /// <summary>A panel on top of a picture or a map. Glass would not work there, because it shows only the world and no other interface.</summary>
    public static Area VeilPanel(this Area parent, string name, float padding = 14, float gap = 12)
    {
        var panel = parent.Child(name);
        panel.Object.Add<VeilGround>();
        panel.Object.Add<Column>(column => (column.Padding, column.Gap) = (new(padding), gap));
        return panel;
    }

    /// <summary>The key hints at the bottom of a screen. They are hidden while the player uses touch.</summary>
    public static Area Hints(this Area screen, params (Hint Hint, string Does)[] hints)
    {
        var row = screen.Row(20, name: "Hints").Hang(At.BottomLeft, x: Surfaces.Margin, y: 22);
        foreach (var (hint, does) in hints) row.KeyHint(hint, does);
        return row;
    }

    // ---- buttons that hold more than a label

    /// <summary>A button that holds whatever is added to its area, in a column.</summary>
    public static Button Pressable(this Area parent, string name, PressGround ground = PressGround.Glass, float padding = 12, bool isChosen = false)
    {
        Button button = null!;
        Templates.Build(() =>
        {
            var element = parent.Child(name).Object;
            button = element.Add<Button>();
            button.IsFirst = button.IsChosen = isChosen;
            ButtonTapSound.Add(button, ButtonTapSound.Tap);
            element.Add<PressLook>(look => (look.Control, look.Ground) = (button, ground));
            element.Add<Column>(column => (column.Padding, column.Gap) = (new(padding), 6));
        });
        return button;
    }

    /// <summary>Marks the chosen one of several buttons. The focus of keyboard and pad starts there.</summary>
    public static void SetChosen(this Button pressable, bool isChosen) => pressable.IsFirst = pressable.IsChosen = isChosen;

    /// <summary>Arranges the content of a button side by side.</summary>
    public static Button AsRow(this Button pressable, float gap = 12)
    {
        var padding = pressable.Get<Column>()!.Padding;
        pressable.Get<Column>()!.Destroy();
        pressable.Object.Add<Row>(row => (row.Padding, row.Gap) = (new(padding.Left, padding.Top), gap));
        return pressable;
    }

    /// <summary>Switches between the categories of a screen: a bar along the lower edge, with icons and words.</summary>
    public static Choice CategoryBar(this Area screen, int open, params (Icon Icon, string Name)[] categories)
    {
        Choice choice = null!;
        Templates.Build(() =>
        {
            var element = screen.Child("Categories").Band(0, CategoryBarLook.BarHeight).Object;
            choice = element.Add<Choice>();
            choice.SetOptions([.. categories.Select(category => category.Name)], open);
            choice.FollowsShoulders = true;
            element.Add<CategoryBarLook>(look => (look.Choice, look.Icons) = (choice, [.. categories.Select(category => category.Icon)]));
        });
        return choice;
    }

    public static Swatch Swatch(this Area parent, SKColor color, bool isChosen, float size = 34)
    {
        Swatch swatch = null!;
        Templates.Build(() =>
        {
            var element = parent.Child("Swatch").Object;
            var button = element.Add<Button>();
            ButtonTapSound.Add(button, ButtonTapSound.Tap);
            swatch = element.Add<Swatch>(look => (look.Button, look.Color, look.IsChosen) = (button, color, isChosen));
        });
        swatch.Area.SizeDelta = new(size);
        return swatch;
    }

    /// <summary>Picks any colour: saturation and brightness on a field, the hue on a slider below it.</summary>
    public static ColorPicker ColorPicker(this Area parent, SKColor color, float fieldHeight = 116)
    {
        ColorPicker picker = null!;
        Templates.Build(() =>
        {
            var column = parent.Column(14, "Colour picker");
            var field = column.Child("Field").Object;
            var grip = field.Add<FingerGrip>();
            var hue = column.Child("Hue").Object;
            var line = hue.Add<Slider>(slider => (slider.Maximum, slider.KeyStep) = (359.9f, 6));
            hue.Add<HueLine>(look => look.Slider = line);
            picker = column.Object.Add<ColorPicker>(made => (made.Field, made.Hue) = (field.Add<ColorField>(look => look.Grip = grip), line));
            picker.Field.Area.SizeDelta = new(0, fieldHeight);
            picker.Set(color);
        });
        return picker;
    }

    // ---- signs

    /// <summary>Stands for a place or an event, like a road sign: an icon on a coloured background.</summary>
    public static Signboard Signboard(this Area parent, Icon icon, SKColor color, float size = 44) =>
        parent.Child<Signboard>("Sign", sign => (sign.Icon, sign.Color, sign.Size) = (icon, color, size));

    /// <summary>A named value, with a line that shows its share of the maximum.</summary>
    public static Area Measure(this Area parent, Icon icon, string name, string figure, float part, SKColor? color = null)
    {
        var measure = parent.Column(8, name);
        var words = measure.Row(9);
        words.Icon(icon, 16, Ink.Soft);
        words.Text(name, Letters.Label).Area.Grow = 1;
        words.Figure(figure, Letters.BodyBold);
        measure.Lane(part, color);
        return measure;
    }

    /// <summary>A reward: its icon, the amount, and what it is.</summary>
    public static Area Reward(this Area parent, Icon icon, SKColor color, string amount, string what)
    {
        var plate = parent.Panel("Reward", Ground.Card, 14);
        plate.Grow = 1;
        var row = plate.Row(11);
        row.Icon(icon, 24, color);
        var words = row.Column(2);
        words.Text(amount, Letters.Lead);
        words.Text(what, Letters.Label, Ink.Soft);
        return plate;
    }

    /// <summary>The stars won, out of three.</summary>
    public static StarRow Stars(this Area parent, int won, float size = 18) =>
        parent.Child<StarRow>("Stars", stars => (stars.Won, stars.Size) = (won, size));

    /// <summary>Shown in place of an empty list. Add the button that helps.</summary>
    public static Area Nothing(this Area parent, Icon icon, string text)
    {
        var middle = parent.Column(14, "Nothing");
        middle.Icon(icon, 40, Ink.Faint);
        var words = middle.Text(text, Letters.Body, Ink.Soft, 0.5f);
        words.Wraps = true;
        return middle;
    }

    /// <summary>Shows that something is in progress and may take any time: lights run along a line of dashes.</summary>
    public static RunningLane Running(this Area parent) => parent.Child<RunningLane>("Running");

    /// <summary>A price, red while the player cannot afford it. The button beside it stays enabled, and tells the reason.</summary>
    public static Text Price(this Area parent, string price, Func<bool>? canPay = null, TextStyle? style = null)
    {
        var text = parent.Text(price, style ?? Letters.BodyBold);
        if (canPay is not null) text.Object.Add<PriceColor>(color => (color.Price, color.CanPay) = (text, canPay));
        return text;
    }

    /// <summary>Updates the colour every frame, because the player's money may change.</summary>
    sealed class PriceColor : Component
    {
        [Needed] public Text Price = null!;
        [Needed] public Func<bool> CanPay = null!;

        protected override void Enabled() => Frame();
        protected override void Frame() => Price.Color = CanPay() ? Ink.Text : Ink.Falling;
    }
}
