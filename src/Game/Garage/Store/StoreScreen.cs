/*
 * Builds the store page from fixed packs and crates, with a row of tabs that scrolls to its four
 * sections. BuildMoney, BuildCrates and BuildNotEnough differ in the section they open and all go
 * through Build, which adds the sections and ties them to the tabs by index. AddPacks and
 * AddCrates each fill one section and return it, so that Build can scroll to it. AddCrate and
 * AddWays draw from a ShownCrate alone and can be called for a crate outside this page. One number
 * stands for a currency throughout: its tab, its sprite and the colour of its MoneyLight.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Scrolling;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Scenes.Workbench.Screens;

namespace Kestrava.Game.Garage.Store;

/// <summary>A crate as the store shows it. What is empty is not there.</summary>
public sealed record ShownCrate(string Name, string Holds, StoreTier Least, StoreTier Best, Vector4 Paint, string Price,
    int Owned = 0, bool CanWatch = false, string NextIn = "", (StoreTier Tier, int Count, int Of)? Pity = null, string? FocusCar = null,
    bool IsFree = false, bool IsAvailable = true);

/// <summary>One long page that is pulled sideways: cash, gold, gems, crates. The tabs above lead to its sections.</summary>
public static class StoreScreen
{
    const float Top = 138, PackWidth = 268, CrateWidth = 284, SectionGap = 34;

    /// <summary>
    /// The sprite numbers in the prices are the same currency numbers that AddPack uses: 0 cash, 1
    /// gold, 2 gems. Least must not lie above Best, or the card shows no tier letters.
    /// </summary>
    static readonly ShownCrate[] crates =
    [
        new("Exotic crate", "Cars and rare parts", StoreTier.B, StoreTier.S, CrateModel.Exotic, "<sprite=2> 85", Owned: 3,
            Pity: (StoreTier.A, 7, 10)),
        new("Focused crate", "Only parts for this car", StoreTier.C, StoreTier.A, CrateModel.Focused, "<sprite=2> 40", FocusCar: "coupe"),
        new("Pro tuner crate", "Tokens for the best steps", StoreTier.D, StoreTier.B, CrateModel.Tuner, "<sprite=1> 120", CanWatch: true,
            Pity: (StoreTier.C, 2, 8)),
        new("Junkyard crate", "Paint, rims and some cash", StoreTier.F, StoreTier.C, CrateModel.Junkyard, "<sprite=0> 12,500",
            NextIn: "3:12:09"),
    ];

    public static void BuildMoney(Area screen) => Build(screen, 0);
    public static void BuildCrates(Area screen) => Build(screen, 3);

    /// <summary>Whoever presses a price that is too high ends here, at the currency that was missing.</summary>
    public static void BuildNotEnough(Area screen)
    {
        // Section 2 holds the gems, which the toast below names, so the two must change together.
        Build(screen, 2);
        Dialogs.AddToast(screen, "Not enough gems.", Icons.Warning).Hang(At.Top, y: 82);
    }

    /// <summary>
    /// The number in open picks both the lit tab and the first section in view. It has to be from 0
    /// to 3, because it also indexes the array of sections.
    /// </summary>
    static void Build(Area screen, int open)
    {
        screen.GlassFrame(ExampleCars.Wallet);
        screen.HeadTabs(MenuTab.Store);
        var line = screen.Row().Band(1, 40, Surfaces.Margin + 2, Surfaces.Margin, 84);
        var tabs = line.Tabs(open, "Cash", "Gold", "Gem", "Crates");
        line.Spring();
        line.KeyHint(Hint.Tabs, "Sections");

        var page = screen.Child("Page").Fill(top: Top, bottom: 28);
        page.Object.Add<RaycastReceiver>();
        var sections = page.Row(SectionGap, name: "Sections").Pillar(0);
        // With the pivot on the left edge, the row grows to the right as sections are added and
        // cash stays at the start.
        sections.Pivot = new(0, 0.5f);
        (sections.Object.Get<Row>()!.Padding, sections.Object.Get<Row>()!.Across) = (new(Surfaces.Margin, 0), Across.Stretch);
        var view = page.Object.Add<ScrollView>(view => (view.Content, view.ScrollsAcross, view.ScrollsDown) = (sections, true, false));
        // The elements are evaluated in order, and each call adds its section to the page. This
        // one order therefore sets the places on the page and the indexes, and it must match the
        // tab labels above.
        Area[] all =
        [
            AddPacks(sections, 0, Treasure.Cash, [("100,000", "€0.99"), ("300,000", "€2.49"), ("680,000", "€4.99"),
                ("1,500,000", "€9.99")]),
            AddPacks(sections, 1, Treasure.Gold, [("200", "€0.99"), ("600", "€2.49"), ("1,350", "€4.99"), ("3,000", "€9.99")]),
            AddPacks(sections, 2, Treasure.Gems, [("50", "€0.99"), ("150", "€2.49"), ("340", "€4.99"), ("750", "€9.99")]),
            AddCrates(sections),
        ];
        tabs.Changed += section => ScrollRectSmoothCenterer.Center(view, all[section]);
        // Cash stands at the start of the page, so opening at 0 needs no scrolling. The others
        // wait for OpensAt, since nothing has been laid out yet at this point.
        if (open > 0) screen.Object.Add<OpensAt>(start => (start.View, start.Section) = (view, all[open]));
    }

    /// <summary>Four packs of one currency in a square.</summary>
    static Area AddPacks(Area sections, int currency, Func<int, SceneObject> pile, (string Amount, string Price)[] packs)
    {
        var section = sections.Column(Surfaces.CardGap, "Packs");
        section.SizeDelta = new(2 * PackWidth + Surfaces.CardGap, 0);
        // Two packs go in a row, so four give the pairs 0, 1 and 2, 3. The number of packs must be
        // even, because the inner loop reads packs[i + 1] without a check.
        for (int i = 0; i < packs.Length; i += 2)
        {
            var row = section.Row(Surfaces.CardGap);
            (row.Grow, row.Object.Get<Row>()!.Across) = (1, Across.Stretch);
            for (int j = i; j < i + 2; j++) AddPack(row, currency, pile, j, packs[j].Amount, packs[j].Price).Clicked += () => { };
        }
        return section;
    }

    static Button AddPack(Area row, int currency, Func<int, SceneObject> pile, int size, string amount, string price)
    {
        var pack = row.Pressable(amount, PressGround.Card, 16);
        pack.Area.SizeDelta = new(PackWidth, 0);
        pack.Area.Child<MoneyLight>("Light", light => light.Currency = currency).Area.IgnoresLayout = true;
        // The last child is the light that was just added. Another child put in between would be
        // stretched over the card in its place.
        pack.Object.Children[^1].Get<Area>()!.Fill();
        var picture = pack.Area.Child("Picture");
        picture.Grow = 1;
        // The name is taken from the method behind the delegate, so Treasure.Gold with size 2
        // gives "Gold 2". Pass a named method here, as a lambda has no such name.
        picture.Thing($"{pile.Method.Name} {size}", () => pile(size), turn: 32, above: 24).Area.Fill(24, -8, 24, 2);
        pack.Area.Text($"<sprite={currency}> {amount}", Letters.Title, align: 0.5f);
        pack.Area.Child("Gap").SizeDelta = new(0, 2);
        pack.Area.Button(price).Area.SizeDelta = new(0, 40);
        return pack;
    }

    static Area AddCrates(Area sections)
    {
        var section = sections.Row(Surfaces.CardGap, name: "Crates");
        section.Object.Get<Row>()!.Across = Across.Stretch;
        foreach (var crate in crates) AddCrate(section, crate);
        return section;
    }

    /// <summary>Everything about one crate, and the ways to have it.</summary>
    public static void AddCrate(Area section, ShownCrate crate)
    {
        var card = section.Panel(crate.Name, Ground.Card, 18, 10);
        card.SizeDelta = new(CrateWidth, 0);
        var head = card.Row();
        // The words start from a width of 10 and grow into what the info button leaves, so a long
        // text wraps instead of pushing the button out.
        var words = head.Column(4);
        (words.Grow, words.SizeDelta) = (1, new(10, 0));
        words.Text(crate.Name, Letters.Title with { Size = 20 }).SmallestSize = 15;
        words.Text(crate.Holds, Letters.Label, Ink.Soft).Wraps = true;
        head.IconButton(Icons.Info, 36);

        var tiers = card.Row(5);
        // Runs downwards from the best tier, both ends included: the exotic crate starts at S and
        // stops after B.
        for (var letter = crate.Best; letter >= crate.Least; letter--) tiers.TierLetter(letter, 20);
        var picture = card.Child("Picture");
        picture.Grow = 1;
        var photo = picture.Thing(crate.Name, () => CrateModel.Build(crate.Paint), turn: -28, above: 12);
        // A crate with a car ends its photo 44 above the bottom instead of 8 below it. The car's
        // row is 62 high, so the two still overlap by 18.
        photo.Area.Fill(-10, -8, -10, crate.FocusCar is null ? -8 : 44);
        if (crate.FocusCar is { } car) AddFocus(picture, car);

        // This pattern doesn't match null, so a crate without these figures gets no such line.
        if (crate.Pity is var (tier, count, of)) card.Pity(tier, count, of);
        AddWays(card, crate);
    }

    /// <summary>How many there are, when the next free one comes, and everything that can be pressed.</summary>
    public static void AddWays(Area card, ShownCrate crate)
    {
        var state = card.Row();
        state.SizeDelta = new(0, 18);
        state.Text($"YOU HAVE: {crate.Owned}", Letters.Label, Ink.Soft).Area.Grow = 1;
        if (crate.NextIn.Length > 0) state.Text($"NEXT IN  <color=white>{crate.NextIn}", Letters.Label, Ink.Soft);
        var buttons = card.Row(8);
        // Owned crates come before a free one: with both, there is a single button and it says
        // "OPEN NOW". The exotic crate, with 3 owned, gets this button and its price.
        if (crate.Owned > 0 || crate.IsFree) Add(buttons.MainButton(crate.Owned > 0 ? "OPEN NOW" : "FREE OPEN"));
        if (crate.CanWatch) Add(buttons.Button("WATCH AD", Icons.Watch, ButtonKind.Paper));
        if (crate.IsAvailable) Add(buttons.PriceButton(crate.Price));
        else
        {
            // A crate that can't be bought keeps a dead button in the place of the price, while
            // those already owned can still be opened with the button before it.
            var none = buttons.Button("NOT AVAILABLE");
            none.IsInteractable = false;
            Add(none);
        }

        // Equal growth from a width of 0 makes the buttons share the row evenly, whatever their
        // labels and however many there are.
        static void Add(Button button) => (button.Area.Grow, button.Area.SizeDelta) = (1, new(0, 46));
    }

    /// <summary>The car that a crate favours; arrows change it.</summary>
    static void AddFocus(Area picture, string car)
    {
        var row = picture.Row(6).Band(0, 62);
        row.IconButton(Icons.Back, 32);
        var photo = row.Car(car, 120);
        photo.Area.Grow = 1;
        row.IconButton(Icons.Next, 32);
    }

    /// <summary>The first frame knows where the sections stand.</summary>
    sealed class OpensAt : Component
    {
        [Needed] public ScrollView View = null!;
        [Needed] public Area Section = null!;

        protected override void Started() => ScrollRectSmoothCenterer.Center(View, Section, instant: true);
    }
}

/// <summary>A soft light in the colour of a currency.</summary>
public sealed class MoneyLight : Graphic
{
    public int Currency;

    protected override void Draw(Pen pen)
    {
        // Every number but 0 and 1 gives the colour of gems, so a new currency needs its own case
        // here.
        var color = Currency switch { 0 => Ink.Cash, 1 => Ink.Gold, _ => Ink.Gem };
        // The cut below would otherwise stay on the canvas and clip whatever is drawn after this
        // light.
        pen.Canvas.Save();
        pen.Cut(pen.Bounds, Surfaces.Card);
        // The radius is more than half the width, so the glow reaches past both sides: on a pack
        // 268 wide it is 147.4 against 134. The cut to the card's rounded shape hides the rest.
        pen.Glow(pen.Width / 2, pen.Height * 0.42f, pen.Width * 0.55f, color.WithAlpha(58), 0.75f);
        pen.Canvas.Restore();
    }
}
