using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>What many screens have in common, written like the widgets in <see cref="BasicWidgets"/>.</summary>
public static class ScreenWidgets
{
    public const float SheetWidth = 464;

    // ---- the frame of a screen

    /// <summary>Top left on every screen but the main menu: the way back, named after where it leads, and the name of this place.</summary>
    public static Button Head(this Area screen, string title, string back = "Menu")
    {
        var head = screen.Row(18, name: "Head").Hang(At.TopLeft, x: Surfaces.Margin, y: 28);
        var button = head.Button(back, Icons.Back, ButtonKind.Veil);
        button.Area.SizeDelta = new(0, 40);
        head.Text(title, Letters.Title).HasShadow = true;
        return button;
    }

    /// <summary>A sheet of full glass over the left side; the world, with the car, goes on beside it. Returns its column.</summary>
    public static Area SideSheet(this Area screen, float top = 56)
    {
        var sheet = screen.Child("Sheet").Pillar(0, SheetWidth);
        sheet.Object.Add<Surface>(surface => (surface.Ground, surface.Radius) = (Ground.FullGlass, 0));
        sheet.Child<Image>("Edge", edge => edge.Color = Ink.Line).Area.Pillar(1, 1);
        return sheet.Column(16).Fill(Surfaces.Margin, top, Surfaces.Margin, Surfaces.Margin);
    }

    /// <summary>Full glass over everything, for reading and choosing. Returns the column in its middle.</summary>
    public static Area FullPage(this Area screen, float width = 1104, float top = 96)
    {
        screen.Child<Surface>("Ground", surface => (surface.Ground, surface.Radius) = (Ground.FullGlass, 0)).Area.Fill();
        return screen.Child("Page").Pillar(0.5f, width, top, Surfaces.Margin);
    }

    /// <summary>A panel on a picture or a map. Glass shows only the world, not what else the interface has drawn.</summary>
    public static Area VeilPanel(this Area parent, string name, float padding = 14, float gap = 12)
    {
        var panel = parent.Child(name);
        panel.Object.Add<VeilGround>();
        panel.Object.Add<Column>(column => (column.Padding, column.Gap) = (new(padding), gap));
        return panel;
    }

    /// <summary>Below a screen: which keys do what. Gone while fingers play.</summary>
    public static Area Hints(this Area screen, params (Hint Hint, string Does)[] hints)
    {
        var row = screen.Row(20, name: "Hints").Hang(At.BottomLeft, x: Surfaces.Margin, y: 22);
        foreach (var (hint, does) in hints) row.KeyHint(hint, does);
        return row;
    }

    // ---- things to press that hold more than a label

    /// <summary>A button that holds whatever is added to its area, one below the other.</summary>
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

    /// <summary>Rings the one among its neighbours. Keys and pad begin there.</summary>
    public static void SetChosen(this Button pressable, bool isChosen) => pressable.IsFirst = pressable.IsChosen = isChosen;

    /// <summary>What it holds stands side by side instead.</summary>
    public static Button AsRow(this Button pressable, float gap = 12)
    {
        var padding = pressable.Get<Column>()!.Padding;
        pressable.Get<Column>()!.Destroy();
        pressable.Object.Add<Row>(row => (row.Padding, row.Gap) = (new(padding.Left, padding.Top), gap));
        return pressable;
    }

    /// <summary>Where one of a screen's rooms is chosen: a bar along the lower edge, with icons and words.</summary>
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

    /// <summary>Any colour: strength and brightness on a field, the hue on a line below it.</summary>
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

    /// <summary>What a place or an event is, like a road sign: an icon on its own colour.</summary>
    public static Signboard Signboard(this Area parent, Icon icon, SKColor color, float size = 44) =>
        parent.Child<Signboard>("Sign", sign => (sign.Icon, sign.Color, sign.Size) = (icon, color, size));

    /// <summary>A measure with a name, a figure and how much of the most it is.</summary>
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

    /// <summary>Something that was won: its icon, how much, and what it is.</summary>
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

    /// <summary>Stars that are won, of three.</summary>
    public static StarRow Stars(this Area parent, int won, float size = 18) =>
        parent.Child<StarRow>("Stars", stars => (stars.Won, stars.Size) = (won, size));

    /// <summary>What stands where a list is empty. Add the button that helps.</summary>
    public static Area Nothing(this Area parent, Icon icon, string text)
    {
        var middle = parent.Column(14, "Nothing");
        middle.Icon(icon, 40, Ink.Faint);
        var words = middle.Text(text, Letters.Body, Ink.Soft, 0.5f);
        words.Wraps = true;
        return middle;
    }

    /// <summary>Something goes on whose end nobody knows: lights run along a lane line.</summary>
    public static RunningLane Running(this Area parent) => parent.Child<RunningLane>("Running");

    /// <summary>An amount is red as long as the player cannot pay it; the button beside it stays and says why.</summary>
    public static Text Price(this Area parent, string price, Func<bool>? canPay = null, TextStyle? style = null)
    {
        var text = parent.Text(price, style ?? Letters.BodyBold);
        if (canPay is not null) text.Object.Add<PriceColor>(color => (color.Price, color.CanPay) = (text, canPay));
        return text;
    }

    /// <summary>Money may come, or go, while he looks at it.</summary>
    sealed class PriceColor : Component
    {
        [Needed] public Text Price = null!;
        [Needed] public Func<bool> CanPay = null!;

        protected override void Enabled() => Frame();
        protected override void Frame() => Price.Color = CanPay() ? Ink.Text : Ink.Falling;
    }
}
