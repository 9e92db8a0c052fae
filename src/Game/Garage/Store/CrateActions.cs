using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Adverts;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Garage.Store;

/// <summary>The area below a crate: how close the guaranteed reward is, how many crates the player has, and every way to open one.</summary>
public sealed class CrateActions : Component
{
    /// <summary>
    /// Everything here that can change while it is shown, and the player's balance, which changes with every purchase. The remaining time is not included: it
    /// only changes its own text.
    /// </summary>
    readonly record struct State(
        CrateDefinition Crate, int Owned, bool IsFree, bool IsCooling, bool CanWatch, CurrencyAmount Price, int Balance,
        int Pity, (int Cars, int Level) Player, string? Obstacle);

    Area area = null!;
    Control rest = null!;
    Text? timeLeft;
    State? shown;

    /// <param name="rest">gets the focus after a purchase or a free crate, so that another press does not pay for anything</param>
    public static CrateActions New(Area parent, Control rest)
    {
        var area = parent.Column(10, "Actions");
        return area.Object.Add<CrateActions>(actions => (actions.area, actions.rest) = (area, rest));
    }

    /// <summary>Rebuilds the area only if something has changed, so that buttons stay in place while they are pressed. Returns whether it did.</summary>
    public bool Bind(CrateDefinition crate, StoreCasePanelManager store)
    {
        bool isCooling = CrateService.TryGetCooldownRemaining(crate, out var left);
        var price = CrateService.GetCurrentPrice(crate);
        var now = new State(crate, CrateService.GetOwnedCount(crate), CrateService.CanClaimFree(crate, out _), isCooling,
            CanWatch(crate, isCooling), price, CurrencyManager.GetBalance(price.type), CrateService.GetPityCount(crate),
            (UserDetails.Instance?.OwnedCarKeys.Count ?? 0, ItemLocks.GetPlayerLevel()),
            crate.focusSelectedCar && store.ResolveFocusCar(crate) is null ? "" : CrateService.CanPurchase(crate, out string reason) ? null : reason);
        bool hasChanged = now != shown;
        if (hasChanged) Fill(now, store);
        shown = now;
        if (timeLeft != null) timeLeft.Content = $"NEXT IN  <color=white>{FormatTime(left)}";
        return hasChanged;
    }

    void Fill(State now, StoreCasePanelManager store)
    {
        var crate = now.Crate;
        bool hadFocus = Focus.Current is var control && control != null && control.Object.FindInParents<CrateActions>() == this;
        area.Clear();
        if (crate.pityEnabled) area.Pity(crate, now.Pity);
        var line = area.Row();
        line.SizeDelta = new(0, 18);
        line.Text(now.Obstacle is { Length: > 0 } reason ? reason : $"YOU HAVE: {now.Owned}", Letters.Label, Ink.Soft).Area.Grow = 1;
        timeLeft = now.IsCooling && !now.CanWatch ? line.Text("", Letters.Label, Ink.Soft) : null;

        var buttons = area.Column(8); // one below the other, so that the price never moves to where something free was
        var next = rest;
        if (now.Owned > 0) Add((Button)(next = buttons.MainButton("OPEN NOW")), () => store.HandleOwnedOpen(crate));
        else if (now.IsFree) Add((Button)(next = buttons.MainButton("FREE OPEN")), () => store.HandleFreeOpen(crate));
        if (next != rest) next.IsChosen = true; // moving down from above leads here, not to the price
        if (now.CanWatch) Add(buttons.Button("WATCH AD", Icons.Watch), () => store.HandleAdOpen(crate));
        if (now.Obstacle is not null) Add(buttons.Button("NOT AVAILABLE"), null);
        else if (now.Price.amount > 0) Add(buttons.PriceButton(now.Price.ToFormattedString(), () => now.Price.CanAfford()), () => store.HandleBuy(crate));
        if (hadFocus) Focus.Set(next);

        static void Add(Button button, Action? pressed)
        {
            (button.Area.SizeDelta, button.IsInteractable) = (new(0, 46), pressed is not null);
            button.Clicked += pressed;
        }
    }

    public static bool CanWatch(CrateDefinition crate, bool isCooling) =>
        (isCooling || crate.adOnlyCooldown) && CrateService.CanAdOpen(crate) && AdsManager.IsRewardedAdAvailable;

    /// <summary>Hours can be more than 24.</summary>
    public static string FormatTime(TimeSpan left) => left.TotalSeconds < 1 ? "0:00:00" : $"{(int)left.TotalHours}:{left:mm\\:ss}";
}
