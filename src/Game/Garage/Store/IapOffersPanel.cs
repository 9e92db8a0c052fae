/*
 * Shows packs of money in one section for each currency and sells them through IapManager. Build
 * makes the sections, which must be in the list before Created fills them with cards. While the
 * panel is enabled it listens to IapManager, and each of those events leads to RefreshOffers,
 * which sets the price labels and decides what can be pressed. A confirmed purchase also shows the
 * reward.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Packs;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Garage.Store;

/// <summary>The store's sections with packs of money, four for each currency.</summary>
public sealed class IapOffersPanel : Component
{
    const float PackWidth = 268;

    /// <summary>One pack in its section.</summary>
    sealed record IapOfferSlotView(string ProductId, Button Card, Button Price);

    readonly List<Area> sections = [];
    readonly List<IapOfferSlotView> slots = [];

    public event Action<string>? OfferTapped, OfferBought;

    public static IapOffersPanel Build(Area page)
    {
        var sections = new List<Area>();
        for (var currency = CurrencyType.Cash; currency <= CurrencyType.Gem; currency++)
        {
            var section = page.Column(Surfaces.CardGap, $"{currency}");
            section.SizeDelta = new(2 * PackWidth + Surfaces.CardGap, 0);
            sections.Add(section);
        }
        return page.Object.Add<IapOffersPanel>(panel => panel.sections.AddRange(sections));
    }

    /// <summary>
    /// The sections were added in the order of the enum, so this index holds only while Cash is 0
    /// and the values up to Gem have no gaps.
    /// </summary>
    public Area SectionOf(CurrencyType currency) => sections[(int)currency];

    protected override void Created()
    {
        for (var currency = CurrencyType.Cash; currency <= CurrencyType.Gem; currency++)
        {
            // The first reward alone decides the section, so each pack needs at least one, and
            // RewardKind must number the currencies as CurrencyType does.
            var packs = IapPurchaseDefinitions.Entries.Where(pack => (int)pack.Rewards[0].kind == (int)currency).ToArray();
            for (int i = 0; i < packs.Length; i += 2)
            {
                var row = SectionOf(currency).Row(Surfaces.CardGap);
                (row.Grow, row.Object.Get<Row>()!.Across) = (1, Across.Stretch);
                // Two cards share a row: four packs give the rows 0, 1 and 2, 3. Both places are
                // read, so each currency needs an even number of packs.
                for (int size = i; size < i + 2; size++) AddPack(row, currency, packs[size], size);
            }
        }
    }

    void AddPack(Area row, CurrencyType currency, IapPurchaseDefinition pack, int size)
    {
        // The size is the pack's place within its currency, counted from 0, so the order of the
        // entries decides which pile a card shows.
        Func<int, SceneObject> pile = currency switch { CurrencyType.Cash => Treasure.Cash, CurrencyType.Gold => Treasure.Gold, _ => Treasure.Gems };
        var card = row.Pressable(pack.ProductId, PressGround.Card, 16);
        card.Area.SizeDelta = new(PackWidth, 0);
        var light = card.Area.Child<MoneyLight>("Light", light => light.Currency = currency).Area;
        // Outside the layout the light can fill the whole card instead of taking a place in its
        // column.
        light.IgnoresLayout = true;
        light.Fill();
        var picture = card.Area.Child("Picture");
        picture.Grow = 1;
        picture.Thing($"{currency} {size}", () => pile(size), turn: 32, above: 24).Area.Fill(24, -8, 24, 2);
        card.Area.Text($"{CurrencyManager.GetCurrencyIcon(currency)} {pack.Rewards[0].amount:N0}", Letters.Title, align: 0.5f);
        card.Area.Child("Gap").SizeDelta = new(0, 2);
        // The label is a blank until RefreshOffers writes the price.
        var price = card.Area.Button(" ");
        price.Area.SizeDelta = new(0, 40);
        price.Clicked += () => Buy(pack.ProductId);
        card.Clicked += () => Buy(pack.ProductId);
        slots.Add(new(pack.ProductId, card, price));
    }

    protected override void Enabled()
    {
        // These events belong to the class and not to one shop, so each handler added here must be
        // removed in Disabled, or a closed panel would go on reacting.
        IapManager.OnReady += RefreshOffers;
        IapManager.OnFailed += HandleStoreFailure;
        IapManager.OnPurchaseConfirmed += HandleBought;
        IapManager.OnPurchaseFailed += HandleRefused;
        IapManager.OnPurchaseDeferred += HandleWaiting;
        // Catches up on whatever changed while the panel was not listening.
        RefreshOffers();
    }

    protected override void Disabled()
    {
        IapManager.OnReady -= RefreshOffers;
        IapManager.OnFailed -= HandleStoreFailure;
        IapManager.OnPurchaseConfirmed -= HandleBought;
        IapManager.OnPurchaseFailed -= HandleRefused;
        IapManager.OnPurchaseDeferred -= HandleWaiting;
    }

    public void RefreshOffers()
    {
        var shop = IapManager.Instance;
        foreach (var slot in slots)
        {
            // The offer is read again for the label, even when there is no shop and TryGetOffer
            // was not called, so it needs a value first.
            IapProductOffer offer = default;
            // A purchase in progress blocks every pack, not just the one being bought.
            bool canBuy = shop != null && shop.TryGetOffer(slot.ProductId, out offer) && offer.IsAvailable && !IapManager.IsPurchasing;
            slot.Price.Get<ButtonLook>()!.Label = PlatformStore.IsOpen ? offer.LocalizedPrice ?? "" : "Not for sale yet";
            slot.Price.IsInteractable = slot.Card.IsInteractable = canBuy;
        }
    }

    void Buy(string productId)
    {
        // Leaves before OfferTapped, so a tap is not reported when there is no shop to buy from.
        if (IapManager.Instance == null) return;
        OfferTapped?.Invoke(productId);
        IapManager.Instance.Buy(productId);
        RefreshOffers();
    }

    void HandleStoreFailure(string reason) => RefreshOffers();

    void HandleBought(IapPurchaseResult purchase)
    {
        RefreshOffers();
        // A product that is not among the definitions still refreshes the cards, but raises no
        // OfferBought and shows no reward.
        if (!IapPurchaseDefinitions.TryGet(purchase.ProductId, out var pack)) return;
        OfferBought?.Invoke(purchase.ProductId);
        var currency = (CurrencyType)(int)pack.Rewards[0].kind;
        // A quantity of 0 counts as 1: a pack of 500 shows 500 for a quantity of 0 or 1, and 1,000
        // for 2. The amount is used for the panel's text.
        int amount = pack.Rewards[0].amount * Math.Max(purchase.Quantity, 1);
        var picture = Pictures.Sign(ItemIcons.Of(currency), ItemIcons.ColorOf(currency));
        UnlockItemPanelHandler.Show([new(picture, $"{currency}", RewardTextFormatter.CurrencyGain(currency, amount), StoreTier.A)]);
    }

    void HandleRefused(string productId, string reason)
    {
        RefreshOffers();
        InfoToast.Show(InfoToast.ToastId.PurchaseFailed);
    }

    void HandleWaiting(IapPurchaseResult purchase)
    {
        RefreshOffers();
        InfoToast.Show("Waiting for the payment.");
    }
}

/// <summary>A soft light in the colour of a currency.</summary>
public sealed class MoneyLight : Graphic
{
    public CurrencyType Currency;

    protected override void Draw(Pen pen)
    {
        // Save and Restore enclose the cut, so that it does not clip what is drawn afterwards.
        pen.Canvas.Save();
        pen.Cut(pen.Bounds, Surfaces.Card);
        pen.Glow(pen.Width / 2, pen.Height * 0.42f, pen.Width * 0.55f, ItemIcons.ColorOf(Currency).WithAlpha(58), 0.75f);
        pen.Canvas.Restore();
    }
}
