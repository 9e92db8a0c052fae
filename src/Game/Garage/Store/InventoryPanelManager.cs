using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Garage.Store;

/// <summary>Everything that the player owns besides money.</summary>
public sealed class InventoryPanelManager : Component
{
    const float CardHeight = 162;

    static readonly (string Name, StoreCategory[] Categories)[] tabs =
    [
        ("All", []),
        ("Cars", [StoreCategory.Car]),
        ("Body", [StoreCategory.BodyKit, StoreCategory.Spoiler, StoreCategory.CarPart]),
        ("Wheels", [StoreCategory.Rim, StoreCategory.BrakeDisc, StoreCategory.BrakeCaliper]),
        ("Lights", [StoreCategory.StrobeLight, StoreCategory.Lightbar, StoreCategory.Neon]),
        ("Paints", [StoreCategory.PaintTexture, StoreCategory.PaintFinish, StoreCategory.Vinyl]),
        ("Accessories", [StoreCategory.Flag, StoreCategory.LicensePlate]),
        ("Emotes", [StoreCategory.Emote]),
        ("Tokens", [StoreCategory.Upgrade]),
    ];

    static readonly string[] orders = ["Category", "Tier", "Name", "Count"];

    Choice tab = null!, order = null!;
    Area grid = null!, nothing = null!;

    public static void Build(Area screen)
    {
        screen.Child<Surface>("Ground", ground => (ground.Ground, ground.Radius) = (Ground.FullGlass, 0)).Area.Fill();
        var line = screen.Row(18).Band(1, 40, Surfaces.Margin + 2, Surfaces.Margin, 88);
        var tab = line.Tabs(0, [.. tabs.Select(tab => tab.Name)]);
        line.Spring();
        var order = line.DropDown(1, orders);
        order.Area.SizeDelta = new(150, 36);
        var list = screen.Child("List").Fill(Surfaces.Margin - 6, 138, Surfaces.Margin - 6);
        list.Object.Add<Clip>();
        list.Object.Add<RaycastReceiver>();
        var grid = list.Child("Items").Band(1);
        grid.Object.Add<Grid>(cells =>
        {
            (cells.CellWidth, cells.CellHeight) = (CarWidgets.CardWidth, CardHeight);
            (cells.Gap, cells.Padding) = (Surfaces.CardGap, new(6, 6, 6, 28));
        });
        list.Object.Add<ScrollView>(view => view.Content = grid);
        var nothing = screen.Nothing(Icons.Crate, "Nothing here yet. Crates bring more.").Hang(At.Middle, 320, y: -20);
        screen.Object.Add<InventoryPanelManager>(made =>
        {
            (made.tab, made.order, made.grid, made.nothing) = (tab, order, grid, nothing);
            tab.Changed += _ => made.Show();
            order.Changed += _ => made.Show();
        });
    }

    protected override void Enabled() => Show();

    void Show()
    {
        grid.Clear();
        var wanted = tabs[tab.Chosen].Categories;
        var items = (UserDetails.Instance?.Inventory.ItemCounts ?? [])
            .Select(entry => (Item: References.StoreItemDatabase?.GetById(entry.Key), Count: entry.Value))
            .Where(entry => entry.Item is not null && (wanted.Length == 0 || wanted.Contains(entry.Item.category)))
            .Select(entry => (Item: entry.Item!, entry.Count));
        var sorted = order.Chosen switch
        {
            1 => items.OrderByDescending(entry => entry.Item.tier),
            2 => items.OrderBy(entry => entry.Item.displayName, StringComparer.CurrentCulture),
            3 => items.OrderByDescending(entry => entry.Count),
            _ => items.OrderBy(entry => entry.Item.category),
        };
        foreach (var (item, count) in sorted.ThenBy(entry => entry.Item.displayName, StringComparer.CurrentCulture)) AddItem(item, count);
        nothing.Object.SetActive(grid.Object.Children.Count == 0);
    }

    void AddItem(StoreItem item, int count)
    {
        var card = grid.Pressable(item.displayName, PressGround.Card);
        if (item.tier != StoreTier.F) card.Area.TierLight(item.tier, 0.42f, 0.42f);
        var picture = card.Area.Child("Picture").Band(1, 92, 26, 26, 14);
        picture.IgnoresLayout = true;
        if (item.category == StoreCategory.Car) picture.Car(item.id[(item.id.IndexOf('/') + 1)..], 150).Area.Fill();
        else picture.Icon(ItemIcons.Of(item), 46).Area.Fill();
        var head = card.Area.Row();
        head.SizeDelta = new(0, 22);
        head.TierLetter(item.tier);
        head.Spring();
        head.Text($"{count}", Letters.Lead);
        card.Area.Spring();
        card.Area.Text(item.displayName, Letters.LabelBold).Cuts = true;
        bool isForOne = CarSpecificCosmeticIndex.TryGetOwningCar(item, out string? carId) && CarRegistryHolder.TryGetCarById(carId, out _);
        string owner = isForOne && CarRegistryHolder.TryGetCarById(carId, out var car) ? $"For {car.carName}" : StoreItemTitleUtility.GetTitle(item);
        card.Area.Text(owner, Letters.Label, Ink.Soft).Cuts = true;
    }
}
