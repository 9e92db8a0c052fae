using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Garage.Store;

/// <summary>The card of one crate: what is in it, how near the certain good thing is, and every way to open it.</summary>
public sealed class CrateSlotView : Component
{
    public const float Width = 284;

    /// <summary>All that changes on a card while one looks at it. The time that is left changes its text alone.</summary>
    readonly record struct State(int Owned, bool IsFree, bool IsCooling, bool CanWatch, CurrencyAmount Price, bool CanAfford, int Pity, CarScriptableData? Car);

    CrateDefinition crate = null!;
    StoreCasePanelManager store = null!;
    Area focus = null!, below = null!;
    Button details = null!;
    Text? timeLeft;
    State? shown;

    public static CrateSlotView New(Area parent, CrateDefinition crate, StoreCasePanelManager store)
    {
        var card = parent.Panel(crate.displayName, Ground.Card, 18, 10);
        card.SizeDelta = new(Width, 0);
        var head = card.Row();
        var words = head.Column(4);
        (words.Grow, words.SizeDelta) = (1, new(10, 0));
        words.Text(crate.displayName, Letters.Title with { Size = 20 }).SmallestSize = 15;
        words.Text(crate.rewardDescription, Letters.Label, Ink.Soft).Wraps = true;
        var details = head.IconButton(Icons.Info, 36);
        details.Clicked += () => store.ShowDetails(crate);
        var tiers = card.Row(5);
        for (var letter = crate.maxTier; letter >= crate.minTier; letter--) tiers.TierLetter(letter, 20);
        var picture = card.Child("Picture");
        picture.Grow = 1;
        picture.Thing(crate.displayName, () => CrateModel.Build(PaintOf(crate)), turn: -28, above: 12).Area.Fill(-10, -8, -10, crate.focusSelectedCar ? 44 : -8);
        var focus = picture.Row(6).Band(0, 62);
        var below = card.Column(10, "State");
        return card.Object.Add<CrateSlotView>(view => (view.crate, view.store, view.focus, view.below, view.details) = (crate, store, focus, below, details));
    }

    public static Vector4 PaintOf(CrateDefinition crate) => crate.look switch
    {
        "Exotic" => CrateModel.Exotic,
        "Focused" => CrateModel.Focused,
        "Tuner" => CrateModel.Tuner,
        _ => CrateModel.Junkyard,
    };

    /// <summary>Builds anew only what has changed, so that a button stays under the finger.</summary>
    public void Bind()
    {
        bool isCooling = CrateService.TryGetCooldownRemaining(crate, out var left);
        var price = CrateService.GetCurrentPrice(crate);
        var now = new State(CrateService.GetOwnedCount(crate), CrateService.CanClaimFree(crate, out _), isCooling,
            crate.adOpenEnabled && (isCooling || crate.adOnlyCooldown) && CrateService.CanAdOpen(crate), price, price.CanAfford(),
            CrateService.GetPityCount(crate), store.ResolveFocusCar(crate));
        if (now != shown) Fill(now);
        shown = now;
        if (timeLeft != null) timeLeft.Content = $"NEXT IN  <color=white>{FormatTime(left)}";
    }

    void Fill(State now)
    {
        focus.Clear();
        if (now.Car is { } car) AddFocus(car);
        bool hadFocus = Focus.Current is var control && control != null && control.Object.FindInParents<CrateSlotView>() == this;
        below.Clear();
        if (crate.pityEnabled) below.Pity(crate, now.Pity);
        var line = below.Row();
        line.SizeDelta = new(0, 18);
        line.Text($"YOU HAVE: {now.Owned}", Letters.Label, Ink.Soft).Area.Grow = 1;
        timeLeft = now.IsCooling && !now.CanWatch ? line.Text("", Letters.Label, Ink.Soft) : null;

        var buttons = below.Row(8);
        Control next = details; // whoever presses the key once more pays for nothing and uses up no free crate
        if (now.Owned > 0) Add((Button)(next = buttons.MainButton("OPEN NOW")), () => store.HandleOwnedOpen(crate));
        else if (now.IsFree) Add(buttons.MainButton("FREE OPEN"), () => store.HandleFreeOpen(crate));
        if (now.CanWatch) Add(buttons.Button("WATCH AD", Icons.Watch), () => store.HandleAdOpen(crate));
        if (crate.focusSelectedCar && now.Car is null) Add(buttons.Button("NOT AVAILABLE"), null);
        else if (now.Price.amount > 0) Add(buttons.PriceButton(now.Price.ToFormattedString(), now.CanAfford), () => store.HandleBuy(crate));
        if (hadFocus) Focus.Set(next);

        static void Add(Button button, Action? pressed)
        {
            (button.Area.Grow, button.Area.SizeDelta, button.IsInteractable) = (1, new(0, 46), pressed is not null);
            button.Clicked += pressed;
        }
    }

    /// <summary>The car that a crate favours. Arrows change it.</summary>
    void AddFocus(CarScriptableData car)
    {
        bool canCycle = CrateService.GetFocusableCars().Count > 1;
        if (canCycle) focus.IconButton(Icons.Back, 32).Clicked += () => store.CycleFocus(crate, -1);
        focus.Car(car.carId, 120).Area.Grow = 1;
        if (canCycle) focus.IconButton(Icons.Next, 32).Clicked += () => store.CycleFocus(crate, 1);
    }

    /// <summary>Hours are not cut at a day.</summary>
    public static string FormatTime(TimeSpan left) => left.TotalSeconds < 1 ? "0:00:00" : $"{(int)left.TotalHours}:{left:mm\\:ss}";
}

public static class CrateWidgets
{
    /// <summary>How near the certain good reward is.</summary>
    public static void Pity(this Area parent, CrateDefinition crate, int count)
    {
        var tier = RewardResolver.TierFromValue(crate.pityValue);
        int threshold = Math.Max(crate.pityThreshold, 1);
        var pity = parent.Column(9, "Pity");
        var words = pity.Row();
        var color = Ink.Mix(ColorSheet.Instance.GetTierColor(tier), Ink.Light, 0.25f);
        string hex = $"{color.Red:X2}{color.Green:X2}{color.Blue:X2}";
        var title = words.Text($"GUARANTEED <color=#{hex}>{tier}-TIER CAR <color=white>IN", Letters.Label);
        (title.SmallestSize, title.Area.Grow, title.Area.SizeDelta) = (9, 1, new(10, 0));
        words.Text($"{count}/{threshold}", Letters.LabelBold);
        pity.Lane(Math.Clamp(count / (float)threshold, 0, 1), color).Dash = 24;
    }
}
