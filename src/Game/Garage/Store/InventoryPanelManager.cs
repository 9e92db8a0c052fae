/*
 * Lists the player's cars, parts and paints as a grid of cards that can be filtered by tab and by
 * use, and sorted. RefreshData gathers the entries from the user details and from the save of each
 * owned car; Render only filters, sorts and shows what was gathered. Opening the panel, or a
 * change in the owned cars, runs both steps. A new tab, order or filter needs just the second,
 * through RenderAnew, which also scrolls back to the start.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Scrolling;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Garage.Store;

/// <summary>Everything that the player owns besides money.</summary>
public sealed class InventoryPanelManager : Component
{
    const float CardHeight = 162;

    /// <summary>
    /// The drop-down lists these names by value and SortEntries casts the chosen index back, so the
    /// values must run from 0 without gaps.
    /// </summary>
    enum InventorySort { Category, Tier, Name, Count }

    /// <summary>
    /// An empty list of categories stands for everything, and both Build and MatchesTab rely on
    /// that.
    /// </summary>
    static readonly (string Name, StoreCategory[] Categories)[] tabs =
    [
        ("All", []),
        ("Cars", [StoreCategory.Car]),
        ("Body", [StoreCategory.BodyKit, StoreCategory.Spoiler, StoreCategory.CarPart]),
        ("Wheels", [StoreCategory.Rim, StoreCategory.BrakeDisc, StoreCategory.BrakeCaliper]),
        ("Lights", [StoreCategory.StrobeLight, StoreCategory.Lightbar, StoreCategory.Neon]),
        ("Paints", [StoreCategory.PaintTexture, StoreCategory.PaintFinish, StoreCategory.Vinyl]),
        ("Accessories", [StoreCategory.Flag, StoreCategory.LicensePlate, StoreCategory.Unknown]),
        ("Emotes", [StoreCategory.Emote]),
        ("Tokens", [StoreCategory.Upgrade]),
    ];

    /// <summary>One kind of item: how many are spare, and how many are on cars.</summary>
    sealed class OwnedEntry(StoreItem item)
    {
        public readonly StoreItem item = item;
        public int spareCount, equippedCount;
        public int Total => spareCount + equippedCount;
        /// <summary>
        /// One fitted piece is enough: with 3 spare and 1 on a car the total is 4, and the filter
        /// for unused items hides the entry.
        /// </summary>
        public bool IsEquipped => equippedCount > 0;
    }

    /// <summary>
    /// Keyed by the item's id, so spare and fitted pieces of one item meet in one entry.
    /// </summary>
    readonly Dictionary<string, OwnedEntry> entries = new(StringComparer.Ordinal);
    /// <summary>
    /// A copy of the keys from the last RefreshData, against which HearOfTrade compares.
    /// </summary>
    string[] listedKeys = []; // of the player's cars
    (string Name, StoreCategory[] Categories)[] filled = null!; // tabs
    Choice tab = null!, order = null!;
    Toggle onlyNotUsed = null!;
    Area nothing = null!;
    LongGrid cards = null!;

    public static void Build(Area screen)
    {
        screen.Child<Surface>("Ground", ground => (ground.Ground, ground.Radius) = (Ground.FullGlass, 0)).Area.Fill();
        var line = screen.Row(18).Band(1, 40, Surfaces.Margin + 2, Surfaces.Margin, 88);
        (string Name, StoreCategory[] Categories)[] filled = [.. tabs.Where(static tab => tab.Categories.Length == 0 || tab.Categories.Any(IsInGame))];
        // The chosen tab is an index into the filled tabs, not into the full list, so the names
        // here and the array kept by the component must stay the same.
        var tab = line.Tabs(0, [.. filled.Select(static tab => tab.Name)]);
        line.Spring();
        line.Text("Not used", Letters.Label, Ink.Soft);
        var onlyNotUsed = line.Toggle(false);
        var order = line.DropDown(0, Enum.GetNames<InventorySort>());
        order.Area.SizeDelta = new(150, 36);
        var cards = screen.LongList(static cells =>
        {
            (cells.CellWidth, cells.CellHeight) = (CarWidgets.CardWidth, CardHeight);
            (cells.Gap, cells.Padding) = (Surfaces.CardGap, new(6, 6, 6, 28));
        });
        // The crates start at 144 and are 62 high, so they end at 206 and the list can begin at
        // 212. The 6 units taken off the margin are given back by the padding of the cells.
        Area.Of(cards).Fill(Surfaces.Margin - 6, 150 + CrateWidget.Height, Surfaces.Margin - 6);
        // above the cards, because the store, which the crates open, has prices at the bottom
        CrateWidget.Build(screen).Band(1, CrateWidget.Height, Surfaces.Margin, Surfaces.Margin, 144);
        var nothing = screen.Nothing(Icons.Crate, "").Hang(At.Middle, 320, y: -20);
        screen.Object.Add<InventoryPanelManager>(made =>
        {
            (made.filled, made.tab, made.order, made.onlyNotUsed) = (filled, tab, order, onlyNotUsed);
            (made.cards, made.nothing) = (cards, nothing);
            tab.Changed += _ => made.RenderAnew();
            order.Changed += _ => made.RenderAnew();
            onlyNotUsed.Changed += _ => made.RenderAnew();
        });
    }

    protected override void Enabled()
    {
        // Changes made while the panel was closed were not heard, so the data is gathered anew
        // each time it opens.
        UserDetailsJsonHandler.OnUserDetailsChanged += HearOfTrade;
        RefreshData();
        Render();
    }

    protected override void Disabled() => UserDetailsJsonHandler.OnUserDetailsChanged -= HearOfTrade;

    /// <summary>Refreshes the list if a car was bought or sold while it is open.</summary>
    void HearOfTrade()
    {
        // Goes on only when the sets differ. Without user details the comparison gives null, which
        // is also not false, and the method returns. A change that leaves the owned cars alone
        // does not refresh the open list.
        if (UserDetails.Instance?.OwnedCarKeys.SetEquals(listedKeys) != false) return;
        RefreshData();
        RenderAnew();
    }

    // ---- what there is

    void RefreshData()
    {
        // Cleared before the check, so without user details the list is empty and does not keep
        // old entries.
        entries.Clear();
        if (UserDetailsJsonHandler.GetUserDetails() is not { } user) return;
        listedKeys = [.. user.OwnedCarKeys];
        // Counts are added up because an item can come more than once: two cars of one model
        // arrive as 1 and 1 and give 2.
        foreach (var (item, count) in FindSpare(user)) EntryOf(item).spareCount += count;
        // This reads a save for each car, which is why it happens here and not each time the list
        // is sorted or filtered.
        foreach (string key in user.OwnedCarKeys)
            foreach (var item in FindFitted(key)) EntryOf(item).equippedCount++;
    }

    /// <summary>
    /// Everything that is on no car, and the cars themselves. Cars are counted by their keys, because the item counts still include sold ones.
    /// </summary>
    public static IEnumerable<(StoreItem Item, int Count)> FindSpare(UserDetails user)
    {
        // Skips items with a count of 0 and ids that the database does not know.
        foreach (var (id, count) in user.Inventory.ItemCounts)
            if (count > 0 && References.StoreItemDatabase?.GetById(id) is { category: not StoreCategory.Car } item) yield return (item, count);
        foreach (string key in user.OwnedCarKeys)
            if (CarJsonHandler.FindModel(key)?.store is { } car) yield return (car, 1);
    }

    /// <summary>The parts and paints on a car, for which its save is read.</summary>
    public static List<StoreItem> FindFitted(string ownedCarKey)
    {
        var fitted = new List<StoreItem>();
        // A car whose save or looks cannot be loaded counts as having nothing fitted.
        if (CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(ownedCarKey))?.visual is not { } visual) return fitted;
        var model = CarJsonHandler.FindModel(ownedCarKey);
        // Only the exhaust that the electric model itself names is left out; a different one in
        // the save still counts. For other cars this is null and excludes nothing.
        var unseen = model is { vehicleType: VehicleType.EV } && visual.exhaustId == model.exhaustId // an electric car's save still names an exhaust
            ? References.CarPartsDatabase?.GetPartByNetIdAndType(model.exhaustId, CarPartType.Exhaust)?.store : null;
        InstalledCosmeticParts.VisitWithPaints(visual, model, item =>
        {
            // Only reusable parts with an id are counted. The list keeps duplicates, so an item
            // visited twice raises the equipped count by 2.
            if (item is { id.Length: > 0, ownership: OwnershipModel.ReusablePart } && item != unseen) fitted.Add(item);
        });
        return fitted;
    }

    /// <summary>
    /// The assignment stores the new entry and returns it, so the caller can change its counts
    /// directly.
    /// </summary>
    OwnedEntry EntryOf(StoreItem item) => entries.TryGetValue(item.id, out var known) ? known : entries[item.id] = new(item);

    // ---- what is shown of it

    void RenderAnew()
    {
        // A new selection may be much shorter, and the old scroll position would mean nothing in
        // it.
        cards.Get<ScrollView>()!.Rewind();
        Render();
    }

    void Render()
    {
        // Kept apart from the filter for unused items, because the text for an empty list must
        // tell whether the tab has no items or the filter hid them.
        var ofTab = entries.Values.Where(entry => MatchesTab(tab.Chosen, entry.item));
        // Made an array so that the callback below finds each card's item by index without
        // filtering and sorting again.
        OwnedEntry[] shown = [.. SortEntries(ofTab.Where(entry => !(onlyNotUsed.IsOn && entry.IsEquipped)))];
        cards.Fill(shown.Length, (grid, index) => AddItem(grid, shown[index].item, shown[index].Total));
        nothing.Object.SetActive(shown.Length == 0);
        // With three kinds of rims, all on cars, and the filter on, nothing is shown but the tab
        // has items, so the first text is chosen.
        nothing.Object.FindInChildren<Text>()!.Content = ofTab.Any() ? "Everything here is on your cars." : "Nothing here yet. Crates bring more.";
    }

    bool MatchesTab(int tab, StoreItem item) => filled[tab].Categories is var wanted && (wanted.Length == 0 || wanted.Contains(item.category));

    /// <summary>Leaves out tabs for which the game has no items.</summary>
    static bool IsInGame(StoreCategory category) =>
        category == StoreCategory.Car || References.StoreItemDatabase?.GetByCategory(category).Any() != false;

    /// <summary>
    /// Each order sets the main key, and the display name at the end settles ties. Name uses the
    /// same key for all entries, so that last step alone decides. By category, the better tier
    /// comes first, and then items for a certain car before those without one, since false sorts
    /// before true.
    /// </summary>
    IEnumerable<OwnedEntry> SortEntries(IEnumerable<OwnedEntry> shown)
    {
        var sorted = (InventorySort)order.Chosen switch
        {
            InventorySort.Tier => shown.OrderByDescending(static entry => entry.item.tier),
            InventorySort.Name => shown.OrderBy(static entry => 0),
            InventorySort.Count => shown.OrderByDescending(static entry => entry.Total),
            _ => shown.OrderBy(static entry => CategoryOrder(entry.item.category)).ThenByDescending(static entry => entry.item.tier)
                .ThenBy(static entry => CompatibleCarName(entry.item) is null)
                .ThenBy(static entry => CompatibleCarName(entry.item), StringComparer.OrdinalIgnoreCase),
        };
        return sorted.ThenBy(static entry => Wording.Of(entry.item.displayName), StringComparer.Create(Wording.Culture, ignoreCase: true)); // in their language
    }

    /// <summary>
    /// The place in this array is the sort key, so moving a category here moves its cards in the
    /// list.
    /// </summary>
    static readonly StoreCategory[] categoryOrder =
    [
        StoreCategory.Car, StoreCategory.BodyKit, StoreCategory.Spoiler, StoreCategory.Rim, StoreCategory.Upgrade, StoreCategory.BrakeDisc,
        StoreCategory.BrakeCaliper, StoreCategory.CarPart, StoreCategory.Neon, StoreCategory.StrobeLight, StoreCategory.Lightbar,
        StoreCategory.PaintFinish, StoreCategory.PaintTexture, StoreCategory.Vinyl, StoreCategory.Flag, StoreCategory.LicensePlate, StoreCategory.Emote,
    ];

    /// <summary>Categories that are missing in this list come last.</summary>
    static int CategoryOrder(StoreCategory category) => Array.IndexOf(categoryOrder, category) is >= 0 and var place ? place : int.MaxValue;

    /// <summary>
    /// Null means that no owning car was found for the item. Sorting puts such items after the
    /// others of their category and tier, and the card calls them Global.
    /// </summary>
    internal static string? CompatibleCarName(StoreItem item) => item.category == StoreCategory.Car ? item.displayName
        : CarSpecificCosmeticIndex.TryGetOwningCar(item, out string? id) && CarRegistryHolder.TryGetCarById(id, out var car) ? car.carName : null;

    static void AddItem(Area grid, StoreItem item, int count)
    {
        var card = grid.Pressable(item.displayName, PressGround.Card);
        // Tier F gets no light, though its letter still appears below unless the tier is hidden.
        if (item is { hideTierInfo: false, tier: not StoreTier.F }) card.Area.TierLight(item.tier, 0.42f, 0.42f);
        var picture = card.Area.Child("Picture").Band(1, 92, 26, 26, 14);
        picture.IgnoresLayout = true;
        // Takes what follows the first slash: "car/lira" gives "lira". Without a slash IndexOf
        // returns -1, the range starts at 0, and the whole id is used.
        if (item.category == StoreCategory.Car) picture.OwnCar(item.id[(item.id.IndexOf('/') + 1)..], 150).Area.Fill();
        else if (ItemPhoto.Of(item) is var photo && photo != null)
            picture.Child<Image>("Photo", image => (image.Texture, image.KeepsAspect) = (photo, true)).Area.Fill(0, 10, 0, 8);
        else picture.Icon(ItemIcons.Of(item), 46).Area.Fill();
        var head = card.Area.Row();
        head.SizeDelta = new(0, 22);
        if (!item.hideTierInfo) head.TierLetter(item.tier);
        head.Spring();
        head.Text($"{count:N0}", Letters.Lead);
        card.Area.Spring();
        card.Area.Text(item.displayName, Letters.LabelBold).Cuts = true;
        if (item.category is StoreCategory.Car or StoreCategory.Emote) return; // these belong to no particular car
        card.Area.Text(CompatibleCarName(item) is { } car ? $"For {car}" : "Global", Letters.Label, Ink.Soft).Cuts = true;
    }
}
