using System.Globalization;
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Garage;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus.Progress;
using SkiaSharp;

namespace Kestrava.Game.Workshop;

public enum ItemLockBadge { None, LevelLocked, CrateLocked, SequentialLocked }

/// <summary>One thing of a list, with everything that its card says about it.</summary>
public sealed record ListItem(string Name, Texture? Photo = null)
{
    /// <summary>Drawn rather than photographed: decals, plates, paint.</summary>
    public SKImage? Picture;

    public StoreTier? Tier;
    public int Price;
    public CurrencyType Currency;
    public ItemLockBadge Lock;
    public int Level;

    /// <summary>In the backpack, or free.</summary>
    public bool IsOwned;

    /// <summary>How many lie in the backpack.</summary>
    public int Count;

    /// <summary>An advert pays for it.</summary>
    public bool ForAdvert;
    public bool CanPay = true;
}

/// <summary>What the workshop's tabs have in common, written like the widgets in <see cref="Building"/>.</summary>
public static class WorkshopWidgets
{
    public const float ToolWidth = 292, ToolTop = 88, ListHeight = 130, ListGap = 16, CompactSize = 92, LayersWidth = 228;

    static readonly (Icon, string)[] tabs =
    [
        (Icons.Paint, "Paint"), (Icons.BodyKit, "Body kit"), (Icons.Wheel, "Wheels"), (Icons.Brakes, "Brakes"), (Icons.Plate, "Plate"),
        (Icons.Parts, "Parts"), (Icons.Headlight, "Lights"), (Icons.Spoiler, "Spoiler"), (Icons.Vinyl, "Vinyls"),
    ];

    // ---- the frame

    /// <summary>Darker edges, the way back, the wallet and the categories. Only the first tab leads out; the others lead to it.</summary>
    public static (Button Back, Choice? Categories) WorkshopFrame(this Area screen, int tab, bool hasCategories = true, long cash = 1_284_500)
    {
        screen.Object.Add<FocusPanel>();
        screen.Child<Shade>(prepare: above => above.Strength = 0.66f).Area.Band(1, 120);
        var below = screen.Child<Shade>();
        (below.From, below.Strength) = (At.Bottom, 0.8f);
        below.Area.Band(0, 300);
        screen.Wallet(cash, 320, 85);
        var categories = hasCategories ? screen.CategoryBar(tab, tabs) : null;
        return (tab == 0 ? screen.Head("Customize", "Tuning") : screen.Head(tabs[tab].Item2, "Customize"), categories);
    }

    /// <summary>On the left: what changes the chosen thing.</summary>
    public static Area ToolPanel(this Area screen, string name, float gap = 12)
    {
        var panel = screen.Panel(name, padding: 18, gap: gap).Hang(At.TopLeft, ToolWidth, x: Surfaces.Margin, y: ToolTop);
        panel.Object.Add<PanelMotion>();
        return panel;
    }

    // ---- lists

    /// <summary>The cards along the lower edge. They are pulled sideways and run out at the screen's edges.</summary>
    public static ItemList ItemList(this Area screen, bool hasCategories = true, float height = ListHeight)
    {
        var window = screen.Child("Items").Band(0, height + 12, y: (hasCategories ? CategoryBarLook.BarHeight : 0) + ListGap - 6);
        window.Object.Add<RaycastReceiver>();
        var content = window.Row(Surfaces.CardGap, name: "Cards").Hang(At.BottomLeft, height: height + 12);
        content.Object.Get<Row>()!.Padding = new(Surfaces.Margin, 6);
        var view = window.Object.Add<ScrollView>(view => (view.Content, view.ScrollsAcross, view.ScrollsDown) = (content, true, false));
        return window.Object.Add<ItemList>(list => (list.View, list.CardHeight) = (view, height));
    }

    /// <summary>The same with its content: which item is on the car, and which one is looked at.</summary>
    public static ItemList ItemList(this Area screen, IReadOnlyList<ListItem> items, int equipped, int chosen)
    {
        var list = screen.ItemList();
        list.Show(items);
        list.MarkEquipped(equipped);
        list.Choose(chosen);
        return list;
    }

    /// <summary>A step back, what is chosen, a step on. It runs in a circle.</summary>
    public static Stepper Stepper(this Area parent, int chosen, params string[] options)
    {
        var row = parent.Row(8, name: "Stepper");
        row.SizeDelta = new(0, 34);
        var back = row.IconButton(Icons.Back, 34);
        var text = row.Text("", Letters.BodyBold, align: 0.5f);
        (text.Area.Grow, text.SmallestSize) = (1, 11);
        var next = row.IconButton(Icons.Next, 34);
        return row.Object.Add<Stepper>(stepper =>
        {
            (stepper.Label, stepper.Back, stepper.Next) = (text, back, next);
            stepper.SetOptions(options, chosen);
        });
    }

    /// <summary>A measure that is set: its name, its value, and a slider between less and more.</summary>
    public static StepperSlider Adjust(this Area parent, string name, float minimum, float maximum, float value, string unit)
    {
        var column = parent.Column(6, name);
        var words = column.Row();
        words.Text(name, Letters.Label, Ink.Soft).Area.Grow = 1;
        var figure = words.Text(value.ToString("F0", CultureInfo.InvariantCulture) + unit, Letters.BodyBold);
        var row = column.Row(10);
        var less = row.IconButton(Icons.Minus, 34);
        var slider = row.Slider(minimum, maximum, value);
        slider.Area.Grow = 1;
        var more = row.IconButton(Icons.Plus, 34);
        return row.Object.Add<StepperSlider>(stepper =>
            (stepper.slider, stepper.decrementButton, stepper.incrementButton, stepper.valueText, stepper.suffix) = (slider, less, more, figure, unit));
    }

    /// <summary>Numbers on a drum that is pulled up and down.</summary>
    public static Choice Drum(this Area parent, string name, string unit, int chosen, params string[] options)
    {
        Choice choice = null!;
        Templates.Build(() =>
        {
            var element = parent.Child(name).Object;
            choice = element.Add<Choice>();
            choice.SetOptions(options, chosen);
            element.Add<DrumLook>(look => (look.Choice, look.Label, look.Unit) = (choice, name, unit));
        });
        (choice.Area.SizeDelta, choice.Area.Grow) = (new(0, DrumLook.DrumHeight), 1);
        return choice;
    }

    /// <summary>One of several that can be on together: blue while it is on.</summary>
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

    /// <summary>The colours that the player has kept, and the way to keep the present one. A tap takes a colour, a hold of a second removes it.</summary>
    public static Area SavedColors(this Area parent, SKColor present, SKColor[] saved, Action<int>? pick = null, Action? keep = null, Action<int>? remove = null)
    {
        const int Slots = 8;
        var head = parent.Row();
        head.SizeDelta = new(0, 24);
        head.Text("My colors", Letters.Label, Ink.Soft).Area.Grow = 1;
        var code = head.Field("", $"#{present.Red:X2}{present.Green:X2}{present.Blue:X2}", 7);
        (code.Style, code.Padding, code.Area.SizeDelta) = (Letters.Label, new(10, 0), new(82, 24));
        var table = parent.Child("Saved");
        table.Object.Add<Grid>(grid => (grid.Columns, grid.CellHeight, grid.Gap) = (Slots, 25, 8));
        for (int i = 0; i < saved.Length; i++)
        {
            int index = i;
            var swatch = table.Swatch(saved[i], false, 25);
            var hold = swatch.Object.Add<HeldSwatch>(held => held.Button = swatch.Button);
            hold.Tapped += () => pick?.Invoke(index);
            hold.Removed += () => remove?.Invoke(index);
            if (saved[i] == present) swatch.Area.Child<RingLine>().Area.Fill(-4, -4, -4, -4);
        }
        if (saved.Length < Slots) table.IconButton(Icons.Plus, 25).Clicked += () => keep?.Invoke();
        return table;
    }

    /// <summary>Things side by side that are pulled when there are too many.</summary>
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

    /// <summary>A square of a pattern. Below it stands what it needs: nothing, a price, a level, a crate.</summary>
    public static TextureTile TextureTile(this Area parent, SKImage? picture, string need, bool isChosen = false, bool isEquipped = false)
    {
        const float Side = 46, Line = 18;
        TextureTile tile = null!;
        Templates.Build(() =>
        {
            var element = parent.Child("Texture").Object;
            var button = element.Add<Button>();
            tile = element.Add<TextureTile>(look => (look.Button, look.Picture, look.IsChosen) = (button, picture, isChosen));
        });
        tile.Area.SizeDelta = new(Side, Side + Line);
        if (isEquipped) tile.Area.Icon(Icons.Check, 13, Ink.Rising).Area.Band(0, Line - 4);
        else tile.Area.Text(need, Letters.Micro with { Track = 0 }, Ink.Soft, 0.5f).Area.Band(0, Line - 4);
        return tile;
    }
}

/// <summary>
/// The one list of the workshop: cards with headings between them, what is chosen and what is on the car. Cards are made once and filled again.
/// </summary>
public sealed class ItemList : Component
{
    const float CardWidth = 141.5f; // eight fill 1280 units

    [Needed] public ScrollView View = null!;
    public float CardHeight = WorkshopWidgets.ListHeight;

    readonly List<ItemCard> cards = [];
    readonly List<Text> headings = [];

    public event Action<int>? Pressed;

    /// <param name="isCompact">no names, so that more fit</param>
    public void Show(IReadOnlyList<ListItem> items, bool isCompact = false, params ReadOnlySpan<(int Before, string Title)> titles)
    {
        while (cards.Count < items.Count) AddCard(cards.Count);
        while (headings.Count < titles.Length) AddHeading();
        for (int i = 0; i < cards.Count; i++)
        {
            cards[i].Object.SetActive(i < items.Count);
            if (i >= items.Count) continue;
            cards[i].Area.SizeDelta = new(isCompact ? CardHeight : CardWidth, CardHeight);
            cards[i].Show(items[i], isCompact);
        }
        for (int i = headings.Count - 1; i >= 0; i--) // from the last, so that earlier cards keep their places
        {
            var heading = headings[i].Object.Parent!;
            heading.SetActive(i < titles.Length);
            heading.SiblingIndex = View.Content.Object.Children.Count - 1;
            if (i >= titles.Length) continue;
            headings[i].Content = titles[i].Title;
            heading.SiblingIndex = cards[titles[i].Before].Object.SiblingIndex;
        }
    }

    void AddHeading()
    {
        var heading = View.Content.Column(8, "Heading");
        heading.SizeDelta = new(74, CardHeight);
        heading.Object.Get<Column>()!.Padding = new(6, 0, 0, 12);
        heading.Object.Get<Column>()!.Across = Across.Start;
        heading.Object.Get<Column>()!.Align = 1;
        var title = heading.Text("", Letters.LabelBold);
        (title.Wraps, title.HasShadow) = (true, true);
        heading.Child<Image>("Mark", mark => (mark.Color, mark.Radius) = (Ink.Light, 1)).Area.SizeDelta = new(28, 3);
        headings.Add(title);
    }

    void AddCard(int index) => Templates.Build(() =>
    {
        var element = View.Content.Child("Item").Object;
        var button = element.Add<Button>();
        button.Clicked += () => Pressed?.Invoke(index);
        var ground = element.Add<PressLook>(look => look.Control = button);
        var area = Area.Of(element);
        var (photo, label, cover) = (area.Child<Image>("Photo"), area.Text("", Letters.LabelBold, align: 0.5f), area.Child<CardCover>("Cover"));
        cards.Add(element.Add<ItemCard>(card => (card.Ground, card.Photo, card.Label, card.Cover) = (ground, photo, label, cover)));
    });

    /// <summary>On the car now; a list of kits has one for each place.</summary>
    public void MarkEquipped(params ReadOnlySpan<int> indices)
    {
        for (int i = 0; i < cards.Count; i++) cards[i].IsEquipped = indices.Contains(i);
    }

    public void Choose(params ReadOnlySpan<int> indices)
    {
        for (int i = 0; i < cards.Count; i++) cards[i].Ground.IsChosen = indices.Contains(i);
    }
}

/// <summary>A thing to put on the car: what it looks like, and in the last line what a press does.</summary>
public sealed class ItemCard : Graphic
{
    [Needed] public PressLook Ground = null!;
    [Needed] public Image Photo = null!;
    [Needed] public Text Label = null!;
    [Needed] public CardCover Cover = null!;
    public bool IsEquipped;

    ListItem item = new("");
    bool isCompact;
    string price = "";

    float Below => isCompact ? 26 : 50; // units under the picture

    public void Show(ListItem shown, bool asCompact)
    {
        (item, isCompact, IsEquipped, Ground.IsChosen) = (shown, asCompact, false, false);
        price = item.Price.ToString("N0", CultureInfo.InvariantCulture);
        bool isLocked = item.Lock != ItemLockBadge.None;
        (Photo.Texture, Photo.Picture, Photo.KeepsAspect) = (item.Photo, item.Picture, true);
        Photo.Object.SetActive(item.Photo != null || item.Picture is not null);
        Photo.Color = isLocked ? new SKColor(0xFF8A90A4).WithAlpha(110) : SKColors.White;
        float sides = isCompact ? 16 : 8;
        Photo.Area.Fill(sides, isCompact ? 12 : 8, sides, Below);
        Cover.Area.Fill(bottom: Below);
        Cover.Show(item);
        (Label.Content, Label.Color, Label.Cuts) = (item.Name, isLocked ? Ink.Soft : Ink.Text, true);
        Label.Area.Band(0, 18, 7, 7, 29);
        Label.Object.SetActive(!isCompact);
    }

    protected override void Draw(Pen pen)
    {
        if (item.Photo == null && item.Picture is null) pen.Icon(Icons.Close, pen.Width / 2, (pen.Height - Below) / 2 + 4, 26, Ink.Light.WithAlpha(70));
        float y = pen.Height - (isCompact ? 14 : 18);
        if (IsEquipped) Line(pen, y, isCompact ? "" : "Equipped", Ink.Rising, Icons.Check, Ink.Rising);
        else if (item.Lock == ItemLockBadge.CrateLocked) Line(pen, y, "Crate", Ink.Soft);
        else if (item.Lock == ItemLockBadge.SequentialLocked) return;
        else if (item.IsOwned || item.Price < 1) Line(pen, y, "Equip", Ink.Soft);
        else
        {
            var (icon, color) = item.Currency switch { CurrencyType.Gold => (Icons.Gold, Ink.Gold), CurrencyType.Gem => (Icons.Gem, Ink.Gem), _ => (Icons.Cash, Ink.Cash) };
            var ink = !item.CanPay ? Ink.Falling : item.Lock != ItemLockBadge.None || item.ForAdvert ? Ink.Soft : Ink.Text;
            Line(pen, y, price, ink, icon, color, item.ForAdvert);
        }
    }

    static void Line(Pen pen, float y, string text, SKColor ink, Icon? icon = null, SKColor iconInk = default, bool forAdvert = false)
    {
        const float IconRoom = 20, TagRoom = 30;
        float width = Pen.WidthOf(text, Letters.LabelBold), x = (pen.Width - width - (icon is null ? 0 : IconRoom) - (forAdvert ? TagRoom : 0)) / 2;
        if (icon is not null)
        {
            pen.Icon(icon, x + 7.5f, y, 15, iconInk);
            x += IconRoom;
        }
        pen.Text(text, x, y, Letters.LabelBold, ink);
        if (!forAdvert) return;
        pen.Box(SKRect.Create(x - 1, y - 0.75f, width + 2, 1.5f), ink, 0.75f);
        pen.Box(SKRect.Create(x + width + 7, y - 8.5f, 24, 17), Ink.Success, Surfaces.Tag);
        pen.Icon(Icons.Watch, x + width + 19, y, 13, Ink.Dark);
    }
}

/// <summary>Over the picture of a card: how good the thing is, how many there are, and what stands before it.</summary>
public sealed class CardCover : Graphic
{
    const float Inset = 9, TagHeight = 19;

    StoreTier? tier;
    string count = "", reason = "";
    Icon? barrier;

    public void Show(ListItem item)
    {
        (tier, count) = (item.Tier, item.Count > 0 ? $"x{item.Count}" : "");
        barrier = item.Lock switch { ItemLockBadge.None => null, ItemLockBadge.CrateLocked => Icons.Crate, _ => Icons.Lock };
        reason = item.Lock == ItemLockBadge.LevelLocked ? $"LVL {item.Level}" : "";
    }

    protected override void Draw(Pen pen)
    {
        if (tier is { } letter)
        {
            var color = ColorSheet.Instance.GetTierColor(letter);
            pen.Box(SKRect.Create(Inset, Inset, TagHeight, TagHeight), color, Surfaces.Tag);
            pen.Text(letter.ToString(), Inset + TagHeight / 2, Inset + TagHeight / 2, Letters.Micro with { Weight = Weight.Bold, Track = 0 }, Ink.On(color), 0.5f);
        }
        if (count.Length > 0)
        {
            float width = Pen.WidthOf(count, Letters.Micro) + 11, left = pen.Width - Inset - width;
            pen.Box(SKRect.Create(left, Inset, width, TagHeight), Ink.Steel, Surfaces.Tag);
            pen.Text(count, left + width / 2, Inset + TagHeight / 2, Letters.Micro, Ink.Text, 0.5f);
        }
        if (barrier is null) return;
        float x = pen.Width / 2, y = pen.Height / 2 + 4;
        pen.Icon(barrier, x, reason.Length > 0 ? y - 9 : y, reason.Length > 0 ? 20 : 25, Ink.Text, shadow: true);
        if (reason.Length > 0) pen.Text(reason, x, y + 13, Letters.LabelBold, Ink.Text, 0.5f, shadow: true);
    }
}

/// <summary>Cycles through a few names with two buttons.</summary>
public sealed class Stepper : Component
{
    [Needed] public Text Label = null!;
    [Needed] public Button Back = null!, Next = null!;

    string[] options = [];

    public int Chosen { get; private set; }
    public event Action<int, string>? Changed;

    protected override void Created()
    {
        Back.Clicked += () => Step(-1);
        Next.Clicked += () => Step(1);
    }

    public void SetOptions(string[] names, int chosen)
    {
        options = names;
        Show(Math.Clamp(chosen, 0, names.Length - 1));
    }

    void Step(int by)
    {
        if (options.Length < 2) return;
        Show((Chosen + by + options.Length) % options.Length);
        Changed?.Invoke(Chosen, options[Chosen]);
    }

    void Show(int index) => Label.Content = options[Chosen = index];
}

/// <summary>Grows while it is held, and is removed after a second.</summary>
public sealed class HeldSwatch : Component
{
    const float Enough = 1, Growth = 0.4f; // seconds, part of its size

    [Needed] public Button Button = null!;
    float held;

    public event Action? Tapped, Removed;

    protected override void Created() => Button.Clicked += () =>
    {
        if (held < Enough) Tapped?.Invoke();
    };

    protected override void Frame()
    {
        bool isHeld = Button.State == ControlState.Pressed, wasEnough = held >= Enough;
        held = isHeld ? held + Clock.UnscaledFrameTime : 0;
        Transform.LocalScale = new(1 + (held < Enough ? Growth * held : 0));
        if (held >= Enough && !wasEnough) Removed?.Invoke();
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
    float shown = float.NaN, pulledFrom;
    Glide focus;

    public DrumLook() => CatchesTouches = true;

    protected override void Created() => Choice.OptionAt = _ => Choice.Chosen; // a click alone changes nothing

    public void DragBegan(PointerEvent e) => pulledFrom = Choice.Chosen;
    public void Dragged(PointerEvent e) => Choice.Chosen = (int)MathF.Round(pulledFrom + (e.Position.Y - e.PressedAt.Y) * -1 / (Step * Display.Scale));
    public void DragEnded(PointerEvent e) { }
    public void Scrolled(PointerEvent e) => Choice.Chosen -= Math.Sign(e.Wheel);

    protected override void Draw(Pen pen)
    {
        if (!float.IsFinite(shown) || Motion.IsReduced) shown = Choice.Chosen;
        shown += (Choice.Chosen - shown) * MathF.Min(1, Clock.UnscaledFrameTime * 16);
        float middle = 22 + (pen.Height - 22) / 2;
        pen.Text(Label, pen.Width / 2, 8, Letters.Label, Ink.Soft, 0.5f);
        var drum = new SKRect(0, 22, pen.Width, pen.Height);
        pen.Box(drum, Ink.Night.WithAlpha(90), Surfaces.Button);
        var chosen = SKRect.Create(0, middle - 18, pen.Width, 36);
        pen.Box(chosen, Ink.Light.WithAlpha(34), Surfaces.Segment);
        pen.Canvas.Save();
        pen.Cut(drum, Surfaces.Button);
        for (int i = 0; i < Choice.Options.Count; i++)
        {
            float away = i - shown, near = Math.Clamp(1 - MathF.Abs(away) * 0.62f, 0, 1);
            if (MathF.Abs(away) > 2.2f) continue;
            var style = new TextStyle(14 + 7 * Math.Clamp(1 - MathF.Abs(away), 0, 1), Weight.Bold);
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
    public bool IsOn;

    /// <summary>Of the icon while it is on.</summary>
    public SKColor OnInk = Ink.Light;
    Glide on, hover, focus;

    public SwitchLook() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        float over = hover.Towards(Button.State is ControlState.Hovered or ControlState.Pressed, Motion.Hover), blue = on.Towards(IsOn, Motion.Hover);
        pen.Box(pen.Bounds, Ink.Mix(Ink.Light.WithAlpha(Surfaces.Part(0.09f + 0.08f * over)), Ink.Primary, blue), Surfaces.Segment);
        pen.FocusRing(pen.Bounds, Surfaces.Segment, focus.Towards(Button.ShowsFocus, Motion.Hover));
        var ink = Button.State == ControlState.Off ? Ink.Faint : IsOn ? OnInk : Ink.Soft;
        if (Icon is not null) pen.Icon(Icon, pen.Width / 2, pen.Height / 2, 18, ink);
        else pen.Text(Label, pen.Width / 2, pen.Height / 2, Letters.LabelBold, ink, 0.5f);
    }
}

/// <summary>A light line round something.</summary>
public sealed class RingLine : Graphic
{
    public float Radius = 10;

    public RingLine() => Color = Ink.Light;

    protected override void Draw(Pen pen) => pen.Outline(pen.Bounds, Color, Radius, 2);
}

/// <summary>One pattern of the paint shop.</summary>
public sealed class TextureTile : Graphic
{
    [Needed] public Button Button = null!;
    public SKImage? Picture;
    public bool IsChosen;
    Glide hover, focus;

    public TextureTile() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        var box = SKRect.Create(pen.Width, pen.Width);
        if (Picture is null)
        {
            pen.Box(box, Ink.Light.WithAlpha(24), Surfaces.Segment);
            pen.Icon(Icons.Close, box.MidX, box.MidY, 16, Ink.Faint);
        }
        else
        {
            pen.Canvas.Save();
            pen.Cut(box, Surfaces.Segment);
            pen.Picture(Picture, SKRect.Create(Picture.Width, Picture.Height), box, SKColors.White);
            pen.Canvas.Restore();
        }
        float over = hover.Towards(Button.State is ControlState.Hovered or ControlState.Pressed, Motion.Hover);
        if (over > 0) pen.Box(box, Ink.Light.WithAlpha(Surfaces.Part(0.12f * over)), Surfaces.Segment);
        if (IsChosen) pen.Outline(box, Ink.Light, Surfaces.Segment, 2.5f);
        pen.FocusRing(box, Surfaces.Segment, focus.Towards(Button.ShowsFocus && !IsChosen, Motion.Hover));
    }
}
