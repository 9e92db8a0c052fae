using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Analytics;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Packs;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Scrolling;
using Kestrava.Game.Menus;

namespace Kestrava.Game.Garage.Store;

/// <summary>
/// The store: one long page that scrolls sideways, with cash, gold, gems and crates. The tabs above lead to its sections. Whenever something in the game is too
/// expensive for the player, the section that helps is opened.
/// </summary>
public sealed class StoreManager : Component, IMenuInternalBackHandler, IMenuVisit
{
    public enum StoreCategoryId { Cash, Gold, Gem, Crates }

    const float Top = 138, SectionGap = 34;

    static StoreCategoryId? pendingCategory;

    readonly List<string> offersTapped = [], offersBought = [];
    Choice tabs = null!;
    ScrollView storeScrollRect = null!;
    IapOffersPanel iapOffersPanel = null!;
    StoreCasePanelManager casePanelManager = null!;
    readonly ScreenVisit visit = new();

    /// <summary>The store that is open, or null.</summary>
    public static StoreManager? Active { get; private set; }

    public static void Build(Area screen)
    {
        screen.Child<Surface>("Ground", ground => (ground.Ground, ground.Radius) = (Ground.FullGlass, 0)).Area.Fill();
        var root = screen.Child("Shelves").Fill();
        var line = root.Row().Band(1, 40, Surfaces.Margin + 2, Surfaces.Margin, 84);
        var tabs = line.Tabs(0, Enum.GetNames<StoreCategoryId>());
        var window = root.Child("Page").Fill(top: Top, bottom: 28);
        window.Object.Add<RaycastReceiver>();
        var content = window.Row(SectionGap, name: "Sections").Pillar(0);
        content.Pivot = new(0, 0.5f);
        (content.Object.Get<Row>()!.Padding, content.Object.Get<Row>()!.Across) = (new(Surfaces.Margin, 0), Across.Stretch);
        var storeScrollRect = window.Object.Add<ScrollView>(view => (view.Content, view.ScrollsAcross, view.ScrollsDown) = (content, true, false));
        var iapOffersPanel = IapOffersPanel.Build(content);
        var casePanelManager = StoreCasePanelManager.Build(content, root.Object, screen);
        screen.Object.Add<StoreManager>(store =>
        {
            (store.tabs, store.storeScrollRect, store.iapOffersPanel, store.casePanelManager) = (tabs, storeScrollRect, iapOffersPanel, casePanelManager);
            tabs.Changed += Lead;
            tabs.ClickedAgain += () => Lead(tabs.Chosen); // the page may have been scrolled since
            iapOffersPanel.OfferTapped += product => Note(store.offersTapped, product);
            iapOffersPanel.OfferBought += product => Note(store.offersBought, product);

            void Lead(int section)
            {
                store.SelectCategory((StoreCategoryId)section, animate: true);
                Focus.Set(tabs); // otherwise the next press would buy the pack that had the focus, which is out of view by now
            }
        });
    }

    static void Note(List<string> products, string product)
    {
        if (!products.Contains(product)) products.Add(product);
    }

    // ---- ways in

    public static StoreCategoryId CategoryForCurrency(CurrencyType currency) => currency switch
    {
        CurrencyType.Gold => StoreCategoryId.Gold,
        CurrencyType.Gem => StoreCategoryId.Gem,
        CurrencyType.Token => StoreCategoryId.Crates,
        _ => StoreCategoryId.Cash,
    };

    public static void OpenForCurrency(CurrencyType currency) => OpenCategory(CategoryForCurrency(currency));
    public static void OpenCrates() => OpenCategory(StoreCategoryId.Crates);

    /// <summary>Opens the store from anywhere, in the menu and on the road.</summary>
    public static void OpenCategory(StoreCategoryId category)
    {
        if (Active != null)
        {
            Active.ShowStoreRoot(category, animate: true);
            return;
        }
        pendingCategory = category;
        if (MenuTransitionManager.Instance != null) MenuTransitionManager.Instance.GoStore();
        else CanvasElementsManager.Instance?.OpenStorePanel();
    }

    // ---- open and closed

    protected override void Enabled()
    {
        Active = this;
        if (!visit.IsOn) BeginVisit();
        StartRoutine(ShowFirstSection());
    }

    IEnumerator<Wait> ShowFirstSection()
    {
        var category = pendingCategory ?? (PlatformStore.IsOpen ? StoreCategoryId.Cash : StoreCategoryId.Crates);
        pendingCategory = null;
        ShowStoreRoot(category, animate: false);
        yield return Wait.EndOfFrame;
        SelectCategory(category, animate: false); // its place is known once it has been laid out
    }

    protected override void Disabled()
    {
        if (Active == this) Active = null;
        EndVisitIfActive();
    }

    void ShowStoreRoot(StoreCategoryId category, bool animate)
    {
        casePanelManager.ShowStoreScreen();
        SelectCategory(category, animate);
        RefreshBackButton();
    }

    void SelectCategory(StoreCategoryId category, bool animate)
    {
        tabs.SetWithoutNotifying((int)category);
        var section = category == StoreCategoryId.Crates ? casePanelManager.Section : iapOffersPanel.SectionOf((CurrencyType)(int)category);
        ScrollRectSmoothCenterer.Center(storeScrollRect, section, instant: !animate);
        if (category != StoreCategoryId.Crates) Focus.Set(tabs); // the main buttons belong to the crates, which may be out of view
    }

    // ---- back: first out of a crate

    public bool HasInternalBack => casePanelManager.HasInternalBack;
    public string InternalBackLabel => "Store";

    public bool HandleBackButton()
    {
        if (!casePanelManager.HandleBackButton()) return false;
        RefreshBackButton();
        return true;
    }

    public static void RefreshBackButton()
    {
        MenuTransitionManager.Instance?.RefreshBackButtonState();
    }

    // ---- what the player did here

    void BeginVisit()
    {
        visit.Begin();
        offersTapped.Clear();
        offersBought.Clear();
        casePanelManager.ResetAnalyticsCounters();
    }

    public void EndVisitIfActive()
    {
        if (!visit.TryEnd(out int seconds)) return;
        GameAnalytics.LogShopVisit(offersTapped, offersBought, Count(0, 0), Count(0, 1), Count(0, 2), Count(1, 0), Count(1, 1), Count(1, 2),
            Count(2, 0), Count(2, 1), Count(2, 2), Count(3, 0), Count(3, 1), Count(3, 2), seconds);
    }

    int Count(int tier, int action) => casePanelManager.GetCrateCounter(tier, action);

    static StoreManager() => Statics.ResetWith(static () => (pendingCategory, Active) = (null, null));
}
