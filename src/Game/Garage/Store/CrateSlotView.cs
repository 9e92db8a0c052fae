using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Garage.Store;

/// <summary>The card of one crate: what is in it, and every way to open it.</summary>
public sealed class CrateSlotView : Component
{
    public const float Width = 284;

    CrateDefinition crate = null!;
    StoreCasePanelManager store = null!;
    Text description = null!;
    Area focus = null!, focusCar = null!;
    CrateActions actions = null!;
    CarScriptableData? shownCar;
    bool isDescribed, canCycle;

    public static CrateSlotView New(Area parent, CrateDefinition crate, StoreCasePanelManager store)
    {
        var card = parent.Panel(crate.displayName, Ground.Card, 18, 10);
        card.SizeDelta = new(Width, 0);
        var head = card.Row();
        var words = head.Column(4);
        (words.Grow, words.SizeDelta) = (1, new(10, 0));
        words.Text(crate.subtitle, Letters.Micro, Ink.Soft);
        words.Text(crate.displayName, Letters.Title with { Size = 20 }).SmallestSize = 15;
        var description = words.Text("", Letters.Label, Ink.Soft);
        description.Wraps = true;
        var details = head.IconButton(Icons.Info, 36);
        details.Clicked += () => store.ShowDetails(crate);
        var tiers = card.Row(5);
        for (var letter = crate.maxTier; letter >= crate.minTier; letter--) tiers.TierLetter(letter, 20);
        var picture = card.Child("Picture");
        picture.Grow = 1;
        picture.Thing(crate.displayName, () => CrateModel.Build(PaintOf(crate)), turn: -28, above: 12)
            .Area.Fill(-10, -8, -10, crate.focusSelectedCar ? 44 : -8);
        var focus = picture.Row(6).Band(0, 62);
        var actions = CrateActions.New(card, details);
        return card.Object.Add<CrateSlotView>(view =>
            (view.crate, view.store, view.description, view.focus, view.actions) = (crate, store, description, focus, actions));
    }

    public static Vector4 PaintOf(CrateDefinition crate) => crate.look switch
    {
        "Exotic" => CrateModel.Exotic,
        "Focused" => CrateModel.Focused,
        "Tuner" => CrateModel.Tuner,
        "Roadside" => CrateModel.Roadside,
        _ => CrateModel.Junkyard,
    };

    public void Bind()
    {
        var car = store.ResolveFocusCar(crate);
        bool hasOthers = CrateService.GetFocusableCars().Count > 1; // the player may have just won a second car from another crate
        if (car != shownCar || hasOthers != canCycle)
        {
            if (hasOthers != canCycle) shownCar = null;
            canCycle = hasOthers;
            if (car is null || shownCar is null) focus.Clear();
            if (car is not null) ShowFocus(car);
        }
        shownCar = car;
        isDescribed &= !actions.Bind(crate, store);
    }

    /// <summary>Writes the description one frame later, because opening the store takes long enough.</summary>
    protected override void Frame()
    {
        if (isDescribed) return;
        description.Content = CrateService.Describe(crate, store.Player);
        isDescribed = true;
    }

    /// <summary>Called when the store opens again: the car may have other looks and parts by now, or be sold.</summary>
    public void ForgetCar()
    {
        focus.Clear();
        (shownCar, isDescribed) = (null, false);
    }

    /// <summary>Shows the car that a crate is for. The arrows that change it are not rebuilt, so that fast presses are not lost.</summary>
    void ShowFocus(CarScriptableData car)
    {
        if (shownCar is null)
        {
            if (canCycle) focus.IconButton(Icons.Back, 32).Clicked += () => store.CycleFocus(crate, -1);
            focusCar = focus.Child("Car");
            (focusCar.SizeDelta, focusCar.Grow) = (new(0, 62), 1);
            if (canCycle) focus.IconButton(Icons.Next, 32).Clicked += () => store.CycleFocus(crate, 1);
        }
        focusCar.Clear();
        focusCar.OwnCar(car.carId, 120).Area.Fill();
    }
}

public static class CrateWidgets
{
    /// <summary>How close the guaranteed reward is.</summary>
    public static void Pity(this Area parent, CrateDefinition crate, int count)
    {
        var car = CrateService.FindCertainCar(crate);
        var tier = car ?? RewardResolver.TierFromValue(crate.pityValue);
        int threshold = Math.Max(crate.pityThreshold, 1);
        var pity = parent.Column(9, "Pity");
        var words = pity.Row();
        var color = Ink.Mix(ColorSheet.Instance.GetTierColor(tier), Ink.Light, 0.45f); // lighter, as purple words would be hard to read on a dark card
        string hex = $"{color.Red:X2}{color.Green:X2}{color.Blue:X2}";
        var title = words.Text($"GUARANTEED <color=#{hex}>{tier}-TIER {(car is null ? "REWARD" : "CAR")} <color=white>IN", Letters.Label);
        (title.SmallestSize, title.Area.Grow, title.Area.SizeDelta) = (9, 1, new(10, 0));
        words.Text($"{count}/{threshold}", Letters.LabelBold);
        pity.Lane(Math.Clamp(count / (float)threshold, 0, 1), color).Steps = threshold;
    }
}
