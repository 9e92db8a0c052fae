/*
 * Shows one crate on a page that Build creates once, hidden, and that Show fills anew for each
 * crate. Every change of view goes through SetState, whether it comes from a method or from the
 * player pressing a segment: it switches the page, selects the segment, refills the list and binds
 * the buttons. Show has to come before the other views, because they need its crate and store.
 * While the page is open, RefreshInformation keeps it current.
 */
using System.Globalization;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Garage.Store;

/// <summary>One crate on a page of its own: what it is, and what it may hold for this player, the likeliest first.</summary>
public sealed class CrateDetailsPanel : Component
{
    /// <summary>
    /// The order matters: a segment's index is its state minus 1, so Hidden must stay first. It is
    /// also the default, which fits a page that starts inactive.
    /// </summary>
    public enum PanelState { Hidden, Information, DropChance }

    const float Side = 460, Top = 96, Bottom = 28;

    Area page = null!, words = null!, list = null!;
    Choice sheets = null!;
    CrateActions actions = null!;
    StoreCasePanelManager store = null!;

    /// <summary>
    /// Null while the page is hidden; the other states rely on it being set.
    /// </summary>
    public CrateDefinition? CurrentCrate { get; private set; }
    public PanelState CurrentState { get; private set; }
    public bool IsVisible => CurrentState != PanelState.Hidden;

    public static CrateDetailsPanel Build(Area screen)
    {
        var page = screen.Child("Crate").Fill();
        page.Object.Add<FocusPanel>(static panel => panel.IsOpen = true);
        var words = page.Child("Words").Fill(Surfaces.Margin, Top, Side + 2 * Surfaces.Margin, Bottom);
        var panel = page.Panel("Panel", Ground.Card, 18, 12).Pillar(1, Side, Top, Bottom, Surfaces.Margin);
        var sheets = panel.Segments(0, "Information", "Drop chances");
        var window = panel.List(4);
        Area.Of(window).Grow = 1;
        var actions = CrateActions.New(panel, sheets);
        page.Object.SetActive(false);
        // The component sits on the screen's object, not on the page's, so switching the page off
        // does not switch this off with it.
        return screen.Object.Add<CrateDetailsPanel>(details =>
        {
            (details.page, details.words, details.list, details.sheets, details.actions) = (page, words, window.Content, sheets, actions);
            // Segment 0 becomes Information and segment 1 DropChance.
            sheets.Changed += sheet => details.SetState((PanelState)(sheet + 1));
        });
    }

    public void Show(CrateDefinition crate, StoreCasePanelManager store)
    {
        (CurrentCrate, this.store) = (crate, store);
        // The page is reused, so the model and name of the previous crate have to go first.
        words.Clear();
        words.Thing($"{crate.displayName} large", () => CrateModel.Build(CrateSlotView.PaintOf(crate)), turn: -28, above: 12).Area.Fill(0, 40, 0, 40);
        words.Column().Band(0, 40).Text(crate.displayName, Letters.Title, align: 0.5f);
        ShowInformation();
    }

    public void ShowInformation() => SetState(PanelState.Information);
    public void ShowDropChancePanel() => SetState(PanelState.DropChance);

    public void Hide()
    {
        // Clearing the crate first is possible because SetState returns early for Hidden, before
        // anything reads it. It also makes RefreshInformation do nothing until the next Show.
        CurrentCrate = null;
        SetState(PanelState.Hidden);
    }

    void SetState(PanelState state)
    {
        CurrentState = state;
        page.Object.SetActive(IsVisible);
        if (!IsVisible) return;
        // Must not notify, because Changed leads back into this method.
        sheets.SetWithoutNotifying((int)state - 1);
        FillList();
        actions.Bind(CurrentCrate!, store);
    }

    /// <summary>Called regularly, because times run down, and after each opening, because some things can be won only once.</summary>
    public void RefreshInformation()
    {
        // Bind returns true only if something other than the remaining time has changed, so a
        // running countdown does not rebuild the list.
        if (CurrentCrate is { } crate && actions.Bind(crate, store)) FillList();
    }

    void FillList()
    {
        list.Clear();
        var chances = CrateService.GetDropChanceViews(CurrentCrate!);
        bool isInformation = CurrentState == PanelState.Information;
        // Without any chances both sheets give the reason, as the drop chances would otherwise be
        // blank.
        if (isInformation || chances.Length == 0)
        {
            string content = chances.Length > 0 ? CrateService.Describe(CurrentCrate!, CrateUserState.Read(null)) : WhyEmpty(CurrentCrate!);
            list.Text(content, Letters.Body).Wraps = true;
        }
        if (isInformation) AddFacts(CurrentCrate!);
        else
            foreach (var line in chances) AddChance(line);
    }

    /// <summary>A crate for a car that has everything cannot be bought, but the player may already own one.</summary>
    static string WhyEmpty(CrateDefinition crate) =>
        CrateService.CanPurchase(crate, out string reason) || CrateService.GetOwnedCount(crate) > 0 ? CrateService.HasAll : reason;

    void AddFacts(CrateDefinition crate)
    {
        if (store.ResolveFocusCar(crate) is { } car) AddFact("Car", car.carName);
        AddFact("Tiers", $"{crate.maxTier} – {crate.minTier}");
        AddFact("Things inside", $"about {References.RewardConfig!.ExpectedCount(crate.generosity):0}");
        if (crate.freeClaim) AddFact("Free again after", CrateActions.FormatTime(TimeSpan.FromMinutes(crate.cooldownMinutes)));
        if (crate.cashBuyPriceRises)
            AddFact("Price increase per purchase", new Economy.CurrencyAmount(crate.cashBuyPriceIncrease, crate.priceCurrency).ToFormattedString());
        if (crate.pityEnabled) AddFact("Top-tier item guaranteed after", $"{crate.pityThreshold}");
    }

    void AddFact(string name, string value)
    {
        var row = list.Row();
        row.SizeDelta = new(0, 40);
        row.Text(name, Letters.Body, Ink.Soft).Area.Grow = 1;
        row.Text(value, Letters.BodyBold);
    }

    void AddChance(CrateRollEngine.CrateDropChanceView line)
    {
        var row = list.Row(12);
        row.SizeDelta = new(0, 40);
        row.TierLetter(line.rarity, 24);
        row.Icon(line.icon, 22, Ink.Soft);
        // The pattern also covers a reward without a store item, which gets no note.
        string right = line.reward.storeItem is { requiresPreOwnership: true } ? $"  <color=#F5F7FA80>{ItemRow.RightToBuy}" : "";
        var text = row.Text(line.text + right, Letters.BodyBold);
        (text.Cuts, text.Area.Grow) = (true, 1);
        row.Text(FormatDropChance(line.chancePercent), Letters.BodyBold);
    }

    /// <summary>The smaller the chance, the more digits it needs.</summary>
    public static string FormatDropChance(float chancePercent)
    {
        // The # drops trailing zeros, so 14 is "14%" and 3.25 is "3.25%". Below 1 there are up to
        // three decimals: 0.625 stays "0.625%".
        string format = chancePercent >= 10 ? "0.#" : chancePercent >= 1 ? "0.##" : "0.###";
        return chancePercent.ToString(format, CultureInfo.InvariantCulture) + "%";
    }
}
