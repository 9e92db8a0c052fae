using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Economy.Packs;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Scrolling;

namespace Kestrava.Game.Garage.Store;

/// <summary>One long page that is pulled sideways: cash, gold, gems, crates. The tabs above lead to its sections.</summary>
public sealed class StoreManager : Component
{
    const float Top = 138, PackWidth = 268, CrateWidth = 284, SectionGap = 34;
    const int Crates = 3; // the section behind the three currencies

    static int wantedSection;

    Choice tabs = null!;
    ScrollView page = null!;
    readonly List<Area> sections = [];
    Area crateSection = null!;

    public static StoreManager? Instance { get; private set; }

    public static void Build(Area screen)
    {
        screen.Child<Surface>("Ground", ground => (ground.Ground, ground.Radius) = (Ground.FullGlass, 0)).Area.Fill();
        var line = screen.Row().Band(1, 40, Surfaces.Margin + 2, Surfaces.Margin, 84);
        var tabs = line.Tabs(0, "Cash", "Gold", "Gem", "Crates");
        var window = screen.Child("Page").Fill(top: Top, bottom: 28);
        window.Object.Add<RaycastReceiver>();
        var content = window.Row(SectionGap, name: "Sections").Pillar(0);
        content.Pivot = new(0, 0.5f);
        (content.Object.Get<Row>()!.Padding, content.Object.Get<Row>()!.Across) = (new(Surfaces.Margin, 0), Across.Stretch);
        var page = window.Object.Add<ScrollView>(view => (view.Content, view.ScrollsAcross, view.ScrollsDown) = (content, true, false));
        screen.Object.Add<StoreManager>(store => (store.tabs, store.page) = (tabs, page));
    }

    protected override void Created()
    {
        Instance = this;
        for (var currency = CurrencyType.Cash; currency <= CurrencyType.Gem; currency++) sections.Add(AddPacks(currency));
        crateSection = page.Content.Row(Surfaces.CardGap, name: "Crates");
        crateSection.Object.Get<Row>()!.Across = Across.Stretch;
        sections.Add(crateSection);
        tabs.Changed += section => ScrollRectSmoothCenterer.Center(page, sections[section]);
    }

    /// <summary>Before it opens: the section where it begins.</summary>
    public static void OpenAt(CurrencyType currency) => wantedSection = Math.Min((int)currency, Crates);

    protected override void Enabled()
    {
        if (IapManager.Instance is IapManager shop && shop != null)
        {
            shop.OnPurchaseConfirmed += ShowBoughtPack;
            shop.OnPurchaseFailed += TellFailure;
            shop.OnPurchaseDeferred += TellWaiting;
        }
        FillCrates();
        StartRoutine(GoToWantedSection());
    }

    protected override void Disabled()
    {
        if (IapManager.Instance is not IapManager shop || shop == null) return;
        shop.OnPurchaseConfirmed -= ShowBoughtPack;
        shop.OnPurchaseFailed -= TellFailure;
        shop.OnPurchaseDeferred -= TellWaiting;
    }

    IEnumerator<Wait> GoToWantedSection()
    {
        yield return Wait.NextFrame;
        tabs.SetWithoutNotifying(wantedSection);
        ScrollRectSmoothCenterer.Center(page, sections[wantedSection], instant: true);
        wantedSection = 0;
    }

    // ---- packs of money

    static void ShowBoughtPack(IapPurchaseDefinition pack)
    {
        var currency = (CurrencyType)(int)pack.Kind;
        UnlockItemPanelHandler.Show(
            [new(Pictures.Sign(ItemIcons.Of(currency), ItemIcons.ColorOf(currency)), currency.ToString(), $"+{pack.Amount:N0}", StoreTier.A)]);
    }

    static void TellFailure(string product, string reason) => InfoToast.Show(InfoToast.ToastId.PurchaseFailed);
    static void TellWaiting(string product) => InfoToast.Show("Waiting for the payment.");

    /// <summary>Four packs of one currency in a square.</summary>
    Area AddPacks(CurrencyType currency)
    {
        var section = page.Content.Column(Surfaces.CardGap, "Packs");
        section.SizeDelta = new(2 * PackWidth + Surfaces.CardGap, 0);
        var packs = IapPurchaseDefinitions.Entries.Where(pack => (int)pack.Kind == (int)currency).ToArray();
        for (int i = 0; i < packs.Length; i += 2)
        {
            var row = section.Row(Surfaces.CardGap);
            (row.Grow, row.Object.Get<Row>()!.Across) = (1, Across.Stretch);
            for (int j = i; j < i + 2; j++) AddPack(row, currency, packs[j], size: j);
        }
        return section;
    }

    static void AddPack(Area row, CurrencyType currency, IapPurchaseDefinition pack, int size)
    {
        Func<int, SceneObject> pile = currency switch { CurrencyType.Cash => Treasure.Cash, CurrencyType.Gold => Treasure.Gold, _ => Treasure.Gems };
        var card = row.Pressable(pack.ProductId, PressGround.Card, 16);
        card.Area.SizeDelta = new(PackWidth, 0);
        card.Area.Child<MoneyLight>("Light", light => light.Currency = currency).Area.IgnoresLayout = true;
        card.Object.Children[^1].Get<Area>()!.Fill();
        var picture = card.Area.Child("Picture");
        picture.Grow = 1;
        picture.Thing($"{currency} {size}", () => pile(size), turn: 32, above: 24).Area.Fill(24, -8, 24, 2);
        card.Area.Text($"{CurrencyManager.GetCurrencyIcon(currency)} {pack.Amount:N0}", Letters.Title, align: 0.5f);
        card.Area.Child("Gap").SizeDelta = new(0, 2);
        var price = card.Area.Button(new PlatformStore().GetPrice(pack.ProductId));
        price.Area.SizeDelta = new(0, 40);
        price.Clicked += Buy;
        card.Clicked += Buy;

        void Buy()
        {
            if (IapManager.Instance != null) IapManager.Instance.Buy(pack.ProductId);
        }
    }

    // ---- crates

    void FillCrates()
    {
        crateSection.Clear();
        foreach (var crate in References.CrateDatabase!.crates) AddCrate(crate);
    }

    static Vector4 PaintOf(CrateDefinition crate) => crate.look switch
    {
        "Exotic" => CrateModel.Exotic,
        "Focused" => CrateModel.Focused,
        "Tuner" => CrateModel.Tuner,
        _ => CrateModel.Junkyard,
    };

    void AddCrate(CrateDefinition crate)
    {
        var card = crateSection.Panel(crate.displayName, Ground.Card, 18, 10);
        card.SizeDelta = new(CrateWidth, 0);
        var head = card.Row();
        var words = head.Column(4);
        (words.Grow, words.SizeDelta) = (1, new(10, 0));
        words.Text(crate.displayName, Letters.Title with { Size = 20 }).SmallestSize = 15;
        words.Text(crate.rewardDescription, Letters.Label, Ink.Soft).Wraps = true;
        head.IconButton(Icons.Info, 36).Clicked += () => CrateDetailsPanel.Show(crate);
        var tiers = card.Row(5);
        for (var letter = crate.maxTier; letter >= crate.minTier; letter--) tiers.TierLetter(letter, 20);
        var picture = card.Child("Picture");
        picture.Grow = 1;
        picture.Thing(crate.displayName, () => CrateModel.Build(PaintOf(crate)), turn: -28, above: 12).Area
            .Fill(-10, -8, -10, crate.focusSelectedCar ? 44 : -8);
        if (crate.focusSelectedCar) AddFocus(picture, crate);
        if (crate.pityEnabled) card.Pity(RewardResolver.TierFromValue(crate.pityValue), CrateService.GetPityCount(crate), crate.pityThreshold);
        AddWays(card, crate);
    }

    /// <summary>The car that a crate favours; arrows change it.</summary>
    void AddFocus(Area picture, CrateDefinition crate)
    {
        var cars = CrateService.GetFocusableCars();
        int now = cars.FindIndex(car => car.carId == CrateService.GetFocusCarModelId(crate));
        if (now < 0) return;
        var row = picture.Row(6).Band(0, 62);
        row.IconButton(Icons.Back, 32).Clicked += () => Turn(-1);
        row.Car(cars[now].carId, 120).Area.Grow = 1;
        row.IconButton(Icons.Next, 32).Clicked += () => Turn(1);

        void Turn(int step)
        {
            CrateService.SetFocusCar(crate, cars[(now + step + cars.Count) % cars.Count].carId);
            FillCrates();
        }
    }

    /// <summary>How many there are, when the next free one comes, and everything that can be pressed.</summary>
    void AddWays(Area card, CrateDefinition crate)
    {
        var state = card.Row();
        state.SizeDelta = new(0, 18);
        int owned = CrateService.GetOwnedCount(crate);
        state.Text($"YOU HAVE: {owned}", Letters.Label, Ink.Soft).Area.Grow = 1;
        if (CrateService.TryGetCooldownRemaining(crate, out var left))
            state.Text($"NEXT IN  <color=white>{(int)left.TotalHours}:{left:mm\\:ss}", Letters.Label, Ink.Soft);
        var buttons = card.Row(8);
        if (owned > 0) Add(buttons.MainButton("OPEN NOW"), () => Finish(crate, CrateService.TryOpen(crate, out var result, out string reason), result, reason));
        else if (CrateService.CanClaimFree(crate, out _))
            Add(buttons.MainButton("FREE OPEN"), () => Finish(crate, CrateService.TryClaimFree(crate, out var result, out string reason), result, reason));
        var price = CrateService.GetCurrentPrice(crate);
        if (price.amount > 0) Add(buttons.PriceButton(price.ToFormattedString(), price.CanAfford()), () => BuyAndOpen(crate, price));

        static void Add(Button button, Action pressed)
        {
            (button.Area.Grow, button.Area.SizeDelta) = (1, new(0, 46));
            button.Clicked += pressed;
        }
    }

    void BuyAndOpen(CrateDefinition crate, CurrencyAmount price)
    {
        if (price.CanAfford()) Finish(crate, CrateService.TryBuyOpen(crate, out var result, out string reason), result, reason);
        else StoreRouting.NotEnough(price.type);
    }

    void Finish(CrateDefinition crate, bool isOpen, CrateService.CrateOpenResult? result, string reason)
    {
        FillCrates();
        if (isOpen) CrateReveal.Show(result!);
        else InfoToast.Show(reason);
    }
}

/// <summary>A soft light in the colour of a currency.</summary>
public sealed class MoneyLight : Graphic
{
    public CurrencyType Currency;

    protected override void Draw(Pen pen)
    {
        pen.Canvas.Save();
        pen.Cut(pen.Bounds, Surfaces.Card);
        pen.Glow(pen.Width / 2, pen.Height * 0.42f, pen.Width * 0.55f, ItemIcons.ColorOf(Currency).WithAlpha(58), 0.75f);
        pen.Canvas.Restore();
    }
}
