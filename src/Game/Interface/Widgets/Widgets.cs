using System.Globalization;
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>What many screens have in common, written like the widgets in <see cref="Building"/>.</summary>
public static class ScreenWidgets
{
    // ---- the frame of a screen

    /// <summary>Top left on every screen but the main menu: the way back, named after where it leads, and the name of this place.</summary>
    public static Button Head(this Area screen, string title, string back = "Menu")
    {
        var head = screen.Row(18, name: "Head").Hang(At.TopLeft, x: Surfaces.Margin, y: 28);
        var button = head.Button(back, Icons.Back);
        button.Area.SizeDelta = new(0, 40);
        head.Text(title, Letters.Title).HasShadow = true;
        return button;
    }

    /// <summary>The same on the four screens that lead to each other: their names stand side by side, the open one is the title.</summary>
    public static Choice HeadTabs(this Area screen, MenuTab open, Action? back = null)
    {
        var head = screen.Row(18, name: "Head").Hang(At.TopLeft, x: Surfaces.Margin, y: 28);
        var button = head.Button("Menu", Icons.Back);
        button.Area.SizeDelta = new(0, 40);
        if (back is not null) button.Clicked += back;
        var tabs = head.Tabs((int)open, Enum.GetNames<MenuTab>());
        tabs.FollowsShoulders = false; // those belong to the tabs within a screen
        tabs.Get<TabsLook>()!.Style = Letters.Title;
        tabs.Area.SizeDelta = new(0, 40);
        return tabs;
    }

    /// <summary>Top right: what the player owns. Pressing an amount leads to where more is sold. The texts are for whoever counts them up.</summary>
    public static (Text Cash, Text Gold, Text Gems) Wallet(this Area screen, long cash, long gold, long gems,
        float right = Surfaces.Margin, Action? buy = null)
    {
        var row = screen.Row(2, name: "Wallet").Hang(At.TopRight, x: right - 10, y: 28);
        return (Balance(0, cash), Balance(1, gold), Balance(2, gems));

        Text Balance(int currency, long amount)
        {
            var balance = row.Pressable("Balance", PressGround.None, 10).AsRow(9);
            balance.Area.SizeDelta = new(0, 40);
            if (buy is not null) balance.Clicked += buy;
            var text = balance.Area.Text($"<sprite={currency}> {amount:N0}", Letters.BodyBold);
            text.HasShadow = true;
            balance.Area.Icon(Icons.Plus, 11, Ink.Faint);
            return text;
        }
    }

    /// <summary>A sheet of full glass over the left side; the world, with the car, goes on beside it. Returns its column.</summary>
    public static Area SideSheet(this Area screen, float width = 464, float top = 56)
    {
        var sheet = screen.Child("Sheet").Pillar(0, width);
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
            button.IsFirst = isChosen;
            ButtonTapSound.Add(button, ButtonTapSound.Tap);
            element.Add<PressLook>(look => (look.Control, look.Ground, look.IsChosen) = (button, ground, isChosen));
            element.Add<Column>(column => (column.Padding, column.Gap) = (new(padding), 6));
        });
        return button;
    }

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
        var column = parent.Column(14, "Colour picker");
        var field = column.Child<ColorField>("Field");
        field.Area.SizeDelta = new(0, fieldHeight);
        var hue = column.Child<HueLine>("Hue");
        return column.Object.Add<ColorPicker>(picker =>
        {
            (picker.Field, picker.Hue) = (field, hue);
            picker.Set(color);
        });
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

    /// <summary>An amount that the player cannot pay is red; the button beside it stays and says why.</summary>
    public static Text Price(this Area parent, string price, bool canPay = true, TextStyle? style = null) =>
        parent.Text(price, style ?? Letters.BodyBold, canPay ? null : Ink.Falling);
}

public enum MenuTab { Garage, Tuning, Store, Inventory }

public enum PressGround
{
    /// <summary>On the world.</summary>
    Glass,
    /// <summary>On a panel or on full glass.</summary>
    Card,
    /// <summary>On a picture or a map, which glass would not show.</summary>
    Veil,
    /// <summary>Nothing until it is touched.</summary>
    None,
}

/// <summary>Dark enough for text on any picture.</summary>
public sealed class VeilGround : Graphic
{
    public VeilGround() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        pen.Box(pen.Bounds, Ink.Night.WithAlpha(228), Surfaces.Panel);
        pen.Edge(pen.Bounds, Surfaces.Panel);
    }
}

/// <summary>The ground of a <see cref="ScreenWidgets.Pressable"/>.</summary>
public sealed class PressLook : Graphic
{
    [Needed] public Control Control = null!;
    public PressGround Ground;
    public float Radius = Surfaces.Card;

    /// <summary>It is the one among its neighbours.</summary>
    public bool IsChosen;
    Glide hover, chosen, focus;

    public PressLook() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        var box = pen.Bounds;
        float over = hover.Towards(Control.State is ControlState.Hovered or ControlState.Pressed, Motion.Hover);
        float on = chosen.Towards(IsChosen, Motion.Hover);
        if (Ground == PressGround.Glass) pen.Glass(box, Radius, 0.62f, Ink.Mix(Ink.Dark, Ink.Steel, on));
        else if (Ground == PressGround.Veil)
        {
            pen.Box(box, Ink.Mix(Ink.Night, Ink.Steel, on).WithAlpha(228), Radius);
            pen.Edge(box, Radius);
        }
        else if (on > 0) pen.Box(box, Ink.Steel.WithAlpha(Surfaces.Part(on)), Radius);
        float light = (Ground == PressGround.Card ? 0.09f * (1 - on) : 0) + 0.07f * over;
        if (light > 0) pen.Box(box, Ink.Light.WithAlpha(Surfaces.Part(light)), Radius);
        if (on > 0) pen.Outline(box, Ink.Light.WithAlpha(Surfaces.Part(on)), Radius, 2);
        pen.FocusRing(box, Radius, focus.Towards(Control.ShowsFocus && !IsChosen, Motion.Hover));
    }
}

/// <summary>Icons and words in equal parts of a bar; a lane mark lies over the open one.</summary>
public sealed class CategoryBarLook : Graphic
{
    public const float BarHeight = 58;

    [Needed] public Choice Choice = null!;
    public Icon[] Icons = [];
    Glide focus;

    public CategoryBarLook() => CatchesTouches = true;

    float Step => (Area.Width - 2 * Surfaces.Margin) / MathF.Max(1, Choice.Options.Count);

    protected override void Created() => Choice.OptionAt = part => (int)((part * Area.Width - Surfaces.Margin) / Step);

    protected override void Draw(Pen pen)
    {
        pen.Glass(pen.Bounds, 0, 0.78f, edge: false);
        pen.Box(new(0, 0, pen.Width, 1), Ink.Line);
        float middle = pen.Height / 2;
        var style = Letters.BodyBold;
        foreach (string name in Choice.Options) style = Step < Pen.WidthOf(name, style) + 44 ? Letters.LabelBold : style;
        for (int i = 0; i < Choice.Options.Count; i++)
        {
            bool isOpen = i == Choice.Chosen;
            float centre = Surfaces.Margin + (i + 0.5f) * Step, left = centre - (Pen.WidthOf(Choice.Options[i], style) + 28) / 2;
            var ink = isOpen ? Ink.Text : Ink.Light.WithAlpha(150);
            pen.Icon(Icons[i], left + 10, middle, 20, ink);
            pen.Text(Choice.Options[i], left + 28, middle, style, ink);
            if (!isOpen) continue;
            pen.Box(SKRect.Create(centre - 22, -1, 44, 3), Ink.Light, 1);
            var place = SKRect.Create(centre - Step / 2 + 10, 10, Step - 20, pen.Height - 20);
            pen.FocusRing(place, Surfaces.Segment, focus.Towards(Choice.ShowsFocus, Motion.Hover));
        }
    }
}

/// <summary>An icon on its own colour, with the inner border of a road sign when it is large.</summary>
public sealed class Signboard : Graphic, IContent
{
    const float BorderFrom = 56;

    public Icon Icon = Icons.Info;
    public float Size = 44;

    /// <summary>Counts what waits there.</summary>
    public int Badge;

    public Signboard() => Color = Ink.Primary;

    public float NaturalWidth => Size;
    public float HeightAt(float width) => Size;

    protected override void Draw(Pen pen)
    {
        var box = SKRect.Create((pen.Width - Size) / 2, (pen.Height - Size) / 2, Size, Size);
        var ink = Ink.On(Color);
        pen.Box(box, Color, Size * 0.25f);
        if (Size >= BorderFrom) pen.Outline(SKRect.Inflate(box, -Size * 0.06f, -Size * 0.06f), ink.WithAlpha(210), Size * 0.19f, Size * 0.025f);
        pen.Icon(Icon, box.MidX, box.MidY, Size * (Size >= BorderFrom ? 0.5f : 0.57f), ink);
        if (Badge > 0) pen.Badge(box.Right - 3, box.Top + 3, Badge);
    }
}

public sealed class StarRow : Graphic, IContent
{
    const int All = 3;

    public int Won;
    public float Size = 18;

    public float NaturalWidth => All * Size * 1.22f - Size * 0.22f;
    public float HeightAt(float width) => Size;

    protected override void Draw(Pen pen)
    {
        for (int i = 0; i < All; i++)
            pen.Icon(Icons.Star, Size * (0.5f + i * 1.22f), pen.Height / 2, Size, i < Won ? Ink.Gold : Ink.Light.WithAlpha(60));
    }
}

/// <summary>Three dashes light up one after the other, again and again.</summary>
public sealed class RunningLane : Graphic, IContent
{
    const float Dash = 22, Gap = 7, Thickness = 5, Speed = 9; // units; dashes a second

    public float NaturalWidth => 7 * (Dash + Gap) - Gap;
    public float HeightAt(float width) => Thickness;

    protected override void Draw(Pen pen)
    {
        int count = Math.Max(1, (int)((pen.Width + Gap) / (Dash + Gap)));
        float left = (pen.Width - count * (Dash + Gap) + Gap) / 2, head = (float)(Clock.UnscaledTime * Speed % (count + 4));
        for (int i = 0; i < count; i++)
        {
            float behind = head - i, light = behind is >= 0 and < 4 ? 1 - behind / 4 : 0;
            var dash = SKRect.Create(left + i * (Dash + Gap), (pen.Height - Thickness) / 2, Dash, Thickness);
            pen.Box(dash, Ink.Light.WithAlpha(Surfaces.Part(0.18f + 0.82f * light)), 1.5f);
        }
    }
}

/// <summary>One colour to choose.</summary>
public sealed class Swatch : Graphic
{
    [Needed] public Button Button = null!;
    public bool IsChosen;

    /// <summary>For the one that opens the picker.</summary>
    public Icon? Icon;
    Glide hover, focus;

    public Swatch() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        float grown = 1.5f * hover.Towards(Button.State is ControlState.Hovered or ControlState.Pressed, Motion.Hover);
        var box = SKRect.Inflate(pen.Bounds, grown, grown);
        float radius = pen.Height * 0.26f;
        pen.Box(box, Color, radius);
        pen.Outline(box, Ink.Light.WithAlpha(46), radius, 1);
        if (IsChosen) pen.Outline(SKRect.Inflate(box, 4, 4), Ink.Light, radius + 4, 2);
        if (IsChosen || Icon is not null) pen.Icon(Icon ?? Icons.Check, box.MidX, box.MidY, pen.Height * 0.5f, Ink.On(Color));
        pen.FocusRing(box, radius, focus.Towards(Button.ShowsFocus && !IsChosen, Motion.Hover));
    }
}

/// <summary>Holds a colour that a field and a hue line change together.</summary>
public sealed class ColorPicker : Component
{
    [Needed] public ColorField Field = null!;
    [Needed] public HueLine Hue = null!;

    public event Action<SKColor>? Changed;

    public SKColor Color => SKColor.FromHsv(Hue.Degrees, Field.Strength * 100, Field.Brightness * 100);

    public void Set(SKColor color)
    {
        color.ToHsv(out float hue, out float strength, out float brightness);
        (Field.Strength, Field.Brightness) = (strength / 100, brightness / 100);
        if (strength > 0) Field.Hue = Hue.Degrees = hue; // grey has none, so the last one stays
    }

    protected override void Created()
    {
        Field.Changed += () => Changed?.Invoke(Color);
        Hue.Changed += () =>
        {
            Field.Hue = Hue.Degrees;
            Changed?.Invoke(Color);
        };
    }
}

/// <summary>Strength grows to the right, brightness upwards.</summary>
public sealed class ColorField : Graphic, IPointerDown, IPointerDrag
{
    public float Hue, Strength, Brightness;

    public event Action? Changed;

    public ColorField() => CatchesTouches = true;

    public void PointerDown(PointerEvent e) => Take(e);
    public void DragBegan(PointerEvent e) => Take(e);
    public void Dragged(PointerEvent e) => Take(e);
    public void DragEnded(PointerEvent e) { }

    void Take(PointerEvent e)
    {
        var part = Area.PartAt(e.Position);
        (Strength, Brightness) = (Maths.Clamp01(part.X), Maths.Clamp01(part.Y));
        Changed?.Invoke();
    }

    protected override void Draw(Pen pen)
    {
        var box = pen.Bounds;
        pen.Box(box, SKColors.White, SKColor.FromHsv(Hue, 100, 100), new(0, 0), new(pen.Width, 0), Surfaces.Segment);
        pen.Box(box, SKColors.Black.WithAlpha(0), SKColors.Black, Surfaces.Segment);
        float x = pen.Width * Strength, y = pen.Height * (1 - Brightness);
        pen.Disc(x, y, 10, Ink.Light);
        pen.Disc(x, y, 7.5f, SKColor.FromHsv(Hue, Strength * 100, Brightness * 100));
    }
}

public sealed class HueLine : Graphic, IContent, IPointerDown, IPointerDrag
{
    const int Steps = 6;

    public float Degrees;

    public event Action? Changed;

    public HueLine() => CatchesTouches = true;

    public float NaturalWidth => 160;
    public float HeightAt(float width) => 22;

    public void PointerDown(PointerEvent e) => Take(e);
    public void DragBegan(PointerEvent e) => Take(e);
    public void Dragged(PointerEvent e) => Take(e);
    public void DragEnded(PointerEvent e) { }

    void Take(PointerEvent e)
    {
        Degrees = Maths.Clamp01(Area.PartAt(e.Position).X) * 359.9f;
        Changed?.Invoke();
    }

    protected override void Draw(Pen pen)
    {
        float middle = pen.Height / 2, step = pen.Width / Steps, at = pen.Width * Degrees / 360;
        pen.Canvas.Save();
        pen.Cut(SKRect.Create(0, middle - 6, pen.Width, 12), 6);
        for (int i = 0; i < Steps; i++)
            pen.Box(SKRect.Create(i * step, middle - 6, step + 1, 12), HueOf(i * 60), HueOf(i * 60 + 60), new(i * step, 0), new(i * step + step, 0));
        pen.Canvas.Restore();
        pen.Box(SKRect.Create(at - 6, middle - 11, 12, 22), Ink.Light, 4);
        pen.Box(SKRect.Create(at - 3.5f, middle - 8.5f, 7, 17), HueOf(Degrees), 2);
    }

    static SKColor HueOf(float degrees) => SKColor.FromHsv(degrees % 360, 85, 100);
}
