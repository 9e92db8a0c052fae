using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Adverts;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Garage.Store;

/// <summary>The crates section of the store, and the page of each crate.</summary>
public sealed class StoreCasePanelManager : Component
{
    public const int DetailAction = 0, BuyAction = 1, OpenAction = 2;
    const string AdPlacement = "crate_ad_open";
    const double RefreshInterval = 1; // seconds; the times run down

    readonly int[,] counters = new int[4, 3]; // by the crate's analytics tier and the kind of action
    readonly List<CrateSlotView> slots = [];
    SceneObject storeContentRoot = null!;
    CrateDetailsPanel caseContent = null!;
    double nextRefresh;

    public Area Section { get; private set; } = null!;

    public static StoreCasePanelManager Build(Area page, SceneObject storeRoot, Area screen)
    {
        var section = page.Row(Surfaces.CardGap, name: "Crates");
        section.Object.Get<Row>()!.Across = Across.Stretch;
        var details = CrateDetailsPanel.Build(screen);
        return screen.Object.Add<StoreCasePanelManager>(store => (store.Section, store.storeContentRoot, store.caseContent) = (section, storeRoot, details));
    }

    CrateUserState? player;

    /// <summary>What the crates need to know about the player. Cached, so that the save of the selected car is read once for all of them.</summary>
    internal CrateUserState Player => player ??= CrateUserState.Read(null);

    protected override void Enabled()
    {
        foreach (var slot in slots) slot.ForgetCar();
        RefreshOffers();
    }

    protected override void Disabled() => AdsManager.CancelRewardedWaitIfAny(AdPlacement);

    protected override void Frame()
    {
        if (Clock.UnscaledTime >= nextRefresh) RefreshOffers();
    }

    public void RefreshOffers()
    {
        nextRefresh = Clock.UnscaledTime + RefreshInterval;
        player = null;
        if (slots.Count == 0)
            foreach (var crate in References.CrateDatabase?.crates ?? []) slots.Add(CrateSlotView.New(Section, crate, this));
        foreach (var slot in slots) slot.Bind();
        caseContent.RefreshInformation();
    }

    // ---- having and opening

    public void HandleBuy(CrateDefinition crate)
    {
        CrateService.CrateOpenResult? opened = null;
        string reason;
        var price = CrateService.GetCurrentPrice(crate);
        bool isDone = crate.focusSelectedCar ? CrateService.TryBuyOpenForCar(crate, CrateService.GetFocusCarModelId(crate), out opened, out reason)
            : crate.freeClaim ? CrateService.TryBuyOpen(crate, out opened, out reason)
            : CrateService.TryPurchase(crate, out reason); // added to the crates that wait to be opened
        if (!isDone && !price.CanAfford())
        {
            StoreRouting.NotEnough(price.type);
            reason = "";
        }
        Finish(crate, isDone, opened, reason, BuyAction);
    }

    public void HandleFreeOpen(CrateDefinition crate) => Finish(crate, CrateService.TryClaimFree(crate, out var opened, out string reason), opened, reason);
    public void HandleOwnedOpen(CrateDefinition crate) => Finish(crate, CrateService.TryOpen(crate, out var opened, out string reason), opened, reason);

    public void HandleAdOpen(CrateDefinition crate) => AdsManager.ShowRewardedAd(AdPlacement,
        () => Finish(crate, CrateService.TryAdOpen(crate, out var opened, out string reason), opened, reason), RefreshOffers);

    void Finish(CrateDefinition crate, bool isDone, CrateService.CrateOpenResult? opened, string reason, int action = OpenAction)
    {
        if (isDone) IncrementCrateCounter(crate, action);
        else if (reason.Length > 0) InfoToast.Show(reason);
        RefreshOffers(); // first, so that the focus returns to this crate
        if (isDone && opened is not null) CrateReveal.Show(crate, opened);
    }

    // ---- the car that a crate is for

    /// <summary>If the player no longer owns the chosen car, the first one that they do own replaces it.</summary>
    public CarScriptableData? ResolveFocusCar(CrateDefinition crate)
    {
        if (!crate.focusSelectedCar) return null;
        var cars = CrateService.GetFocusableCars();
        string? chosen = CrateService.GetFocusCarModelId(crate);
        var car = cars.Find(car => car.carId == chosen) ?? cars.FirstOrDefault();
        if (car is not null && car.carId != chosen) CrateService.SetFocusCar(crate, car.carId);
        return car;
    }

    public void CycleFocus(CrateDefinition crate, int direction)
    {
        var cars = CrateService.GetFocusableCars();
        if (cars.Count < 2) return;
        string? chosen = CrateService.GetFocusCarModelId(crate);
        int now = Math.Max(cars.FindIndex(car => car.carId == chosen), 0);
        CrateService.SetFocusCar(crate, cars[(now + direction + cars.Count) % cars.Count].carId);
        RefreshOffers();
    }

    // ---- the page of one crate

    public bool HasInternalBack => caseContent.IsVisible;

    public void ShowDetails(CrateDefinition crate)
    {
        caseContent.Show(crate, this); // first, so that the focus returns to this crate
        storeContentRoot.SetActive(false);
        IncrementCrateCounter(crate, DetailAction);
        StoreManager.RefreshBackButton();
    }

    public void CloseCase()
    {
        ShowStoreScreen();
        StoreManager.RefreshBackButton();
    }

    public void ShowStoreScreen()
    {
        storeContentRoot.SetActive(true);
        caseContent.Hide();
    }

    public bool HandleBackButton()
    {
        if (!caseContent.IsVisible) return false;
        CloseCase();
        return true;
    }

    // ---- counted for one visit

    void IncrementCrateCounter(CrateDefinition crate, int action)
    {
        if (crate.analyticsTier is >= 1 and <= 4) counters[crate.analyticsTier - 1, action]++;
    }

    public int GetCrateCounter(int tierIndex, int actionIndex) =>
        tierIndex is >= 0 and < 4 && actionIndex is >= 0 and < 3 ? counters[tierIndex, actionIndex] : 0;

    public void ResetAnalyticsCounters() => Array.Clear(counters);
}
