/*
 * Runs the upgrade screen for the current car, switching between a list of parts and the steps of
 * one part in the same strip. Enabled loads the car's save through ShowCar, a click on a part
 * leads to OnCategorySelected, and a click on a step to OnTierSelected, which previews the tier
 * and asks whether to get it. The page is told by selectedUpgrade: null means the list of parts.
 * Previews are computed on copies, so currentCarUpgradesData changes only on loading and when a
 * tier is fitted. A visit record collects what was browsed and changed, and is logged when the
 * screen closes.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Analytics;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Scrolling;
using Kestrava.Game.Menus;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Garage;

/// <summary>The upgrade screen: first all parts, then the tiers of one. The figures beside the car show what a tier would change.</summary>
public sealed partial class UpgradePanelManager : Component, IMenuInternalBackHandler, IMenuVisit
{
    /// <summary>
    /// AboveStrip is the height just over the cards where the confirmation sits; the title stands
    /// 14 above it.
    /// </summary>
    const float Height = 128, AboveStrip = CarWidgets.StripBottom + Height + 14;

    CarStatisticsUI statistics = null!;
    ScrollView strip = null!;
    Text title = null!;

    UpgradeDefinition? selectedUpgrade;
    UpgradesData currentCarUpgradesData = new();
    CarValuesData? saved; // the values in the car's save, including its own rims and tyres
    /// <summary>
    /// Index into steps, or -1 while no tier has been selected.
    /// </summary>
    int currentlySelectedTier = -1;
    (UpgradeDefinition? Part, int Step) left; // what was open when the screen closed
    CarCalculationUtility.CarCalculatedStats weakest, strongest; // with the first and the last step of the part
    /// <summary>
    /// The index in this list is the tier number. Steps that do not suit the car are hidden but
    /// kept in the list, or every later index would shift.
    /// </summary>
    readonly List<Button> steps = [];

    public static void Build(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 150);
        screen.Child<Shade>(prepare: shade => (shade.From, shade.Strength) = (At.Bottom, 0.85f)).Area.Band(0, 330);
        var statistics = CarStatisticsUI.Build(screen);
        var title = screen.Text("", Letters.Title);
        title.HasShadow = true;
        title.Area.Hang(At.BottomLeft, x: Surfaces.Margin, y: AboveStrip + 14);
        var strip = screen.Strip(Height);
        screen.Object.Add<UpgradePanelManager>(made =>
            (made.statistics, made.strip, made.title) = (statistics, strip, title));
    }

    /// <summary>
    /// Looked up anew on each use, so it follows a change of the current vehicle and can be null
    /// when there is none.
    /// </summary>
    static CarValuesManager? Values => References.CurrentVehicle.CarValuesManager;
    static CarScriptableData? CarModel => Values != null ? Values.carScriptableData : null;
    static ConfirmationPanelController Confirmation => PersistentReferenceHolder.ConfirmationPanel;
    static UpgradeDatabase Database => References.UpgradeDatabase!;

    /// <summary>
    /// The check comes first, so a car that may not be changed closes the screen before a visit
    /// begins or an event is subscribed.
    /// </summary>
    protected override void Enabled()
    {
        if (!CanModifyCurrentVehicle())
        {
            Object.SetActive(false);
            return;
        }
        BeginVisit();
        CarValuesManager.ChosenElsewhere += ShowCar;
        ProgressionManager.OnLevelUp += HearOfLevel;
        ShowCar();
    }

    /// <summary>
    /// A new level can lift level locks, so the steps are built again and the same tier is
    /// reselected, which also renews the question. The list of parts shows no locks and needs
    /// nothing.
    /// </summary>
    void HearOfLevel(int before, int now)
    {
        if (selectedUpgrade is null) return;
        SetupUpgradesForCategory();
        OnTierSelected(currentlySelectedTier, isInstant: true);
    }

    /// <summary>
    /// Loading comes first because the part cards draw their lanes from the equipped tiers.
    /// </summary>
    void ShowCar()
    {
        LoadCurrentUpgrades();
        ShowCategoriesPanel();
    }

    protected override void Disabled()
    {
        CarValuesManager.ChosenElsewhere -= ShowCar;
        ProgressionManager.OnLevelUp -= HearOfLevel;
        EndVisitIfActive();
        Confirmation.Hide();
        // Kept for ComeBack, because opening the screen again goes through ShowCategoriesPanel,
        // which clears both values.
        left = (selectedUpgrade, currentlySelectedTier);
    }

    /// <summary>
    /// Needs a car with a key for its save and the right to tune it. A refusal also shows the
    /// failure toast, so callers just return without a message of their own.
    /// </summary>
    static bool CanModifyCurrentVehicle()
    {
        bool may = Values is CarValuesManager values && values != null && !string.IsNullOrEmpty(values.ownedCarKey)
            && VehicleTuningAccess.CanOwnerTune(References.CurrentVehicle.VehicleManager);
        if (!may) InfoToast.Show(InfoToast.ToastId.ActionFailed);
        return may;
    }

    void LoadCurrentUpgrades()
    {
        // Without a document or upgrades in it the car counts as having none, and without saved
        // values With falls back to those of the car model.
        var document = CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(Values!.ownedCarKey));
        currentCarUpgradesData = document?.upgrades ?? new();
        saved = document?.carValues;
    }

    // ---- all parts

    public void ShowCategoriesPanel()
    {
        // Remembered before it is cleared, so that the part just left can be marked and scrolled
        // to in the new list.
        var last = selectedUpgrade;
        selectedUpgrade = null;
        currentlySelectedTier = -1;
        Confirmation.Hide();
        title.Content = "";
        strip.Content.Clear();
        steps.Clear();
        Area? here = null;
        var upgrades = Database.allUpgrades;
        for (int i = 0; i < upgrades.Count; i++)
        {
            // Each handler needs its own copy, since the loop variable i is shared and would have
            // its final value by the time of a click. The index refers to allUpgrades, not to the
            // cards, because unsuitable parts are skipped.
            int index = i;
            if (upgrades[i] is not { } upgrade || CarModel is { } model && !upgrade.Suits(model.vehicleType)) continue;
            var card = AddPart(upgrade);
            // Without a previous part, the first card added is marked. Counting the children finds
            // it even if the first entries of allUpgrades were skipped, which i == 0 would not.
            card.IsFirst = last is null ? strip.Content.Object.Children.Count == 1 : upgrade == last;
            card.Clicked += () => OnCategorySelected(index);
            if (card.IsFirst) here = card.Area;
        }
        ScrollRectSmoothCenterer.Center(strip, here, instant: true); // keeps the part in view from which the player comes back
        statistics.SetPanelActive(true, true);
        if (CarModel is { } car) statistics.DisplayCarStats(With(currentCarUpgradesData, car), car);
        TellPageChanged();
    }

    Button AddPart(UpgradeDefinition upgrade)
    {
        var card = strip.Content.Pressable(upgrade.upgradeName, padding: 14);
        card.Area.SizeDelta = new(136, Height);
        card.Get<Column>()!.Gap = 8;
        var head = card.Area.Row();
        head.SizeDelta = new(0, 44);
        head.Icon(ItemIcons.Of(upgrade.partType), 32).Area.SizeDelta = new(32, 0);
        var name = card.Area.Text(upgrade.upgradeName, Letters.LabelBold);
        (name.SmallestSize, name.Area.SizeDelta) = (11, new(0, 18));
        // Tier 0 fills nothing, so five tiers make four dashes: each is 104 / 4 - 4 = 22 wide, and
        // tier 2 fills 2 / 4 of the lane. The minimum of 1 avoids dividing by zero for a part with
        // a single tier.
        int last = Math.Max(upgrade.tiers.Count - 1, 1);
        var lane = card.Area.Lane(currentCarUpgradesData.GetEquippedTier(upgrade.partType) / (float)last);
        (lane.Dash, lane.Gap, lane.Thickness) = (104f / last - 4, 4, 5);
        return card;
    }

    // ---- the steps of one part

    int EquippedTier => selectedUpgrade is null ? -1 : currentCarUpgradesData.GetEquippedTier(selectedUpgrade.partType);

    public void OnCategorySelected(int categoryIndex)
    {
        if ((uint)categoryIndex >= (uint)Database.allUpgrades.Count)
        {
            GameLog.Warn($"[UpgradePanelManager] Invalid category index: {categoryIndex}");
            return;
        }
        // The order from here matters: the curve limits are computed from selectedUpgrade, and
        // selecting a tier needs both those limits and the finished steps.
        selectedUpgrade = Database.allUpgrades[categoryIndex]!;
        _visit.Browsed.Add(TabName);
        CacheEngineCurveMax();
        SetupUpgradesForCategory();
        int next = EquippedTier + 1;
        // Opens the next step if it is still to be bought: with tier 1 equipped and 2 not owned,
        // it shows 2. If 2 is owned already, or the part has no order, it shows the equipped tier.
        bool leadsOn = selectedUpgrade.isSequential && next < selectedUpgrade.tiers.Count && !IsTierOwned(next);
        OnTierSelected(leadsOn ? next : EquippedTier, isInstant: true);
        TellPageChanged();
    }

    /// <summary>
    /// Replaces all buttons, which loses the mark on the chosen one. Callers have to select a tier
    /// afterwards.
    /// </summary>
    void SetupUpgradesForCategory()
    {
        strip.Content.Clear();
        steps.Clear();
        for (int i = 0; i < selectedUpgrade!.tiers.Count; i++)
        {
            int tier = i;
            var button = AddStep(strip.Content, Describe(i), ItemIcons.Of(selectedUpgrade.partType));
            button.Clicked += () => OnTierSelected(tier);
            // An owned tier stays visible even if it would not be offered for this car.
            button.Object.SetActive(IsTierOwned(tier) || IsForThisCar(tier));
            steps.Add(button);
        }
    }

    bool IsForThisCar(int tier) => CarModel is { } car && selectedUpgrade!.HasStepFor(car, tier);

    /// <summary>
    /// The cases go from equipped over owned, crate and level to the price, and the first that fits
    /// decides the card. An order lock does not replace the price but is passed along with it.
    /// </summary>
    ShownStep Describe(int tier)
    {
        var info = selectedUpgrade!.tiers[tier];
        string name = info?.name ?? "";
        // Without a store item the tier's number serves as its rarity, capped at S so that a long
        // list of tiers does not run past it.
        var rarity = info?.store?.tier ?? (StoreTier)Math.Min(tier, (int)StoreTier.S);
        if (tier == EquippedTier) return new(name, rarity, CarCardActionState.Equipped);
        if (IsTierOwned(tier)) return new(name, rarity, CarCardActionState.Equip);
        bool hasEconomy = TryResolveUpgradeEconomy(info, out var economy);
        var badge = ResolveStoreLockBadge(info?.store, economy, hasEconomy, isOwned: false);
        if (badge == ItemLockBadge.CrateLocked) return new(name, rarity, CarCardActionState.Crate);
        if (badge == ItemLockBadge.LevelLocked) return new(name, rarity, CarCardActionState.LevelLocked, Level: economy?.requiredLevel ?? 0);
        bool isForTokens = economy?.currency == CurrencyType.Token;
        // The count is capped at the price: 20 tokens for a price of 17 read "17 of 17", and 12
        // read "12 of 17".
        string price = isForTokens
            ? $"{Math.Min(InventoryService.GetCount(selectedUpgrade.partToken), economy!.price)} of {economy.price}" : PriceText(economy);
        return new(name, rarity, CarCardActionState.Buy, price, ComesAfterAnother: IsTierLocked(tier), IsForTokens: isForTokens);
    }

    static string PriceText(UpgradeDefinition.CarTierEconomy? economy) =>
        economy is { price: > 0 } ? new CurrencyAmount(economy.price, economy.currency).ToFormattedString() : "";

    /// <summary>
    /// The order lock wins over the token sign, so a token step that must wait shows the lock, with
    /// its price in a softer colour.
    /// </summary>
    public static Button AddStep(Area cards, ShownStep step, Icon icon)
    {
        var card = cards.Pressable(step.Name, padding: 14);
        card.Area.SizeDelta = new(CarWidgets.CardWidth, Height);
        card.Area.TierLight(step.Tier, 0.5f, 0.3f);
        var head = card.Area.Row();
        head.SizeDelta = new(0, 46);
        head.Icon(icon, 36, step.State == CarCardActionState.Crate || step.ComesAfterAnother ? Ink.Faint : null);
        head.Spring();
        head.TierLetter(step.Tier);
        card.Area.Text(step.Name, Letters.BodyBold).Cuts = true;
        if (step.ComesAfterAnother || step.IsForTokens)
        {
            var line = card.Area.Row(6);
            if (step.ComesAfterAnother) line.Icon(Icons.Lock, 12, Ink.Falling);
            else line.Icon(Icons.Token, 15, Ink.Soft);
            line.Text(step.Price, Letters.LabelBold, step.ComesAfterAnother ? Ink.Soft : null);
        }
        else card.Area.CardLine(step.State, step.Price, step.Level);
        return card;
    }

    /// <summary>Shows what a tier would change, and how to get it.</summary>
    public void OnTierSelected(int tierIndex) => OnTierSelected(tierIndex, isInstant: false);

    /// <summary>
    /// Ends quietly if no part is open or the index is outside the steps, including -1. That lets
    /// GoBack, ComeBack and AskAgain pass on a tier without checking it.
    /// </summary>
    void OnTierSelected(int tier, bool isInstant)
    {
        if (selectedUpgrade is null || (uint)tier >= (uint)steps.Count) return;
        SelectTier(tier, isInstant);
        Ask(tier);
    }

    void SelectTier(int tier, bool isInstant)
    {
        // Guarded because the earlier selection is -1 when a part has just been opened from the
        // list.
        if ((uint)currentlySelectedTier < (uint)steps.Count) steps[currentlySelectedTier].SetChosen(false);
        currentlySelectedTier = tier;
        steps[tier].SetChosen(true);
        if (steps[tier].Object.IsActive) ScrollRectSmoothCenterer.Center(strip, steps[tier].Area, isInstant);
        PreviewUpgrade(tier);
    }

    /// <summary>
    /// Takes the old question away first, so the equipped tier ends with none. Otherwise a lock
    /// badge comes before the order lock, that before equipping an owned tier, and payment with
    /// tokens or money comes last.
    /// </summary>
    void Ask(int tier)
    {
        var question = Confirmation;
        question.Hide();
        if (tier == EquippedTier) return;
        var info = selectedUpgrade!.tiers[tier];
        string name = Describe(tier).Name;
        bool isOwned = IsTierOwned(tier), hasEconomy = TryResolveUpgradeEconomy(info, out var economy);
        var badge = ResolveStoreLockBadge(info?.store, economy, hasEconomy, isOwned);
        string? crates = badge == ItemLockBadge.CrateLocked ? ConfirmationPanelController.GetCrateSourceText(info?.store) : null;
        if (badge != ItemLockBadge.None) question.ShowLocked(badge, economy?.requiredLevel ?? 0, GoBack, crates, about: name);
        else if (!isOwned && IsTierLocked(tier))
            question.ShowLocked(ItemLockBadge.SequentialLocked, 0, GoBack, Describe(FirstUnboughtTier()).Name, TrySelectNextAvailableTier, "First comes");
        else if (isOwned) question.Show(GetIt, GoBack, about: name, approve: "Equip");
        else if (economy is { currency: CurrencyType.Token, price: > 0 } && selectedUpgrade.partToken is { } token)
            question.ShowToken(null, token.displayName, InventoryService.GetCount(token), economy.price, GetIt, GoBack);
        else question.Show(GetIt, GoBack, PriceText(economy), name,
            () => economy is null || CurrencyManager.HasEnough(economy.currency, economy.price));
        question.SetPositionY(AboveStrip);

        void GetIt() => Approve(tier);
        // Turning the question down selects the equipped tier again, which also hides the
        // question.
        void GoBack() => OnTierSelected(EquippedTier);
    }

    /// <summary>
    /// Starts at 1, so tier 0 is never returned, and passes over steps this car is not offered. The
    /// result is -1 if nothing is left, which callers test with "&gt; 0".
    /// </summary>
    int FirstUnboughtTier()
    {
        for (int i = 1; i < selectedUpgrade!.tiers.Count; i++)
            if (!IsTierOwned(i) && IsForThisCar(i)) return i;
        return -1;
    }

    public void TrySelectNextAvailableTier()
    {
        if (selectedUpgrade is not null && FirstUnboughtTier() is > 0 and var next) OnTierSelected(next);
    }

    void PreviewUpgrade(int tier)
    {
        title.Content = Describe(tier).Name;
        if (CarModel is not { } car) return;
        // The tier is set on a clone; set on the field itself, a mere preview would be written to
        // the save with the next purchase.
        var changed = currentCarUpgradesData.Clone();
        changed.SetEquippedTier(selectedUpgrade!.partType, tier);
        CarValuesData now = With(currentCarUpgradesData, car), then = With(changed, car);
        statistics.DisplayCarStatsWithUpgrade(now, then, car, weakest, strongest);
        statistics.ShowPart(selectedUpgrade, tier, EquippedTier, now, then);
    }

    /// <summary>Fixes the axes of the curves for all tiers: the first one gives the least, the last one the most.</summary>
    void CacheEngineCurveMax()
    {
        // With five tiers the limits come from tiers 0 and 4, the other parts staying as equipped.
        // They stay the same while the player moves between steps, so the curves remain
        // comparable.
        if (CarModel is not { } car) return;
        (weakest, strongest) = (AtStep(0), AtStep(selectedUpgrade!.tiers.Count - 1));

        CarCalculationUtility.CarCalculatedStats AtStep(int tier)
        {
            var upgrades = currentCarUpgradesData.Clone();
            upgrades.SetEquippedTier(selectedUpgrade!.partType, tier);
            return CarCalculationUtility.CalculateAllStats(With(upgrades, car), returnTorqueCurve: true);
        }
    }

    /// <summary>
    /// Starts from a clone of the saved values, so that saved can serve as the base for the next
    /// calculation too.
    /// </summary>
    CarValuesData With(UpgradesData upgrades, CarScriptableData car) => Database.ApplyUpgradesToCar(saved?.Clone() ?? car.ToCarValuesData(), upgrades, car);

    // ---- the way back

    public bool HasInternalBack => selectedUpgrade is not null;
    public string InternalBackLabel => "Categories";

    /// <summary>
    /// Goes back one level inside the screen, from steps to parts. False means the list of parts
    /// was already open and nothing was done.
    /// </summary>
    public bool HandleBackButton()
    {
        if (!HasInternalBack) return false;
        ShowCategoriesPanel();
        return true;
    }

    /// <summary>Called on return from the store: opens the tier again that was too expensive.</summary>
    public void ComeBack()
    {
        if (left.Part is null || !Object.IsActive) return;
        // OnCategorySelected chooses a step by its own rule, so the remembered one has to be
        // selected after it.
        var (part, step) = left;
        OnCategorySelected(Database.allUpgrades.IndexOf(part));
        OnTierSelected(step, isInstant: true);
    }

    /// <summary>Called when the store that covered this screen has closed.</summary>
    public void AskAgain() => OnTierSelected(currentlySelectedTier);

    static void TellPageChanged()
    {
        MenuTransitionManager.Instance?.RefreshBackButtonState();
    }

    // ---- what the player did here

    TabVisit _visit = new();

    string TabName => GameAnalytics.NormalizeToken(selectedUpgrade?.upgradeName);
    public bool HasSavedChangesDuringVisit => _visit.Changed.Count > 0;

    void BeginVisit()
    {
        _visit = new();
        _visit.Begin();
    }

    /// <summary>
    /// Takes the name from the open part, so it must run while selectedUpgrade is still set.
    /// </summary>
    void MarkSelectedUpgradeChanged(bool purchased) => _visit.NoteChange(TabName, purchased);

    public void EndVisitIfActive()
    {
        // Logs only if TryEnd returns true, with the seconds it gives out.
        if (_visit.TryEnd(out int seconds)) GameAnalytics.LogUpgradeVisit(_visit.Browsed, _visit.Changed, _visit.Purchased, seconds);
    }
}

/// <summary>One tier of an upgrade as its card shows it, with its price or the reason why it is not available.</summary>
public sealed record ShownStep(string Name, StoreTier Tier, CarCardActionState State, string Price = "", int Level = 0,
    bool ComesAfterAnother = false, bool IsForTokens = false);
