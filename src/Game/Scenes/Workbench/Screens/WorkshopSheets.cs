/*
 * Builds three sheets that set the states of a workshop widget next to one another, so that a
 * change to the widget can be judged at one glance. The methods start with AddPage, which gives
 * them a titled page, and then fill it from a table or through a local function that places one
 * example. The examples use the same widgets as the workshop but made-up names and prices, so no
 * shop or player data is needed. They are independent of each other and can be built in any order.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Workshop;
using SkiaSharp;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>Every state of a card and of the confirmation strip, side by side.</summary>
public static class WorkshopSheets
{
    /// <summary>
    /// Twelve states in six columns make two rows. A state is a caption, an item and two flags:
    /// chosen in the list, and equipped on the car.
    /// </summary>
    public static void BuildCards(Area screen)
    {
        var page = AddPage(screen, "A card of the list");
        // The base item for most states. The with expressions below copy it, so a state changes
        // just what it is about and star itself stays as it is.
        var star = new ListItem("Star", PartPhoto.Rim(3)) { Tier = StoreTier.B, Price = 5200 };
        (string, ListItem, bool, bool)[] states =
        [
            ("For sale", star, false, false),
            ("Previewed on the car", star, true, false),
            ("Too expensive", star with { CanPay = false }, false, false),
            ("An advert pays", star with { ForAdvert = true }, false, false),
            ("In the backpack", star with { IsOwned = true, Count = 2 }, false, false),
            ("On the car", star with { IsOwned = true }, true, true),
            ("Needs a level", star with { Lock = ItemLockBadge.LevelLocked, Level = 16 }, false, false),
            ("Only in crates", star with { Lock = ItemLockBadge.CrateLocked }, false, false),
            ("After an earlier one", star with { Lock = ItemLockBadge.SequentialLocked }, false, false),
            ("Free", new("No Spoiler") { IsOwned = true }, false, false),
            ("For gems", star with { Price = 85, Currency = CurrencyType.Gem }, false, false),
            ("Long names", new("Sechskolben-Bremssattel", PartPhoto.Shared("caliper_3", -66, 4)) { Tier = StoreTier.A, Price = 7600 }, false, false),
        ];
        var table = page.Child("Cards").Band(1, y: 120);
        table.Object.Add<Grid>(grid => (grid.Columns, grid.CellHeight, grid.Gap) = (6, 176, 44));
        foreach (var (name, item, isChosen, isEquipped) in states)
        {
            var cell = table.Column(12, name);
            cell.Text(name, Letters.Label, Ink.Soft, 0.5f);
            var list = cell.Row(align: 0.5f);
            // The list object carries both the ItemList and the ScrollView that the ItemList works
            // with, and the view scrolls that same object's content.
            var cards = list.Object.Add<ItemList>(cards => cards.View = list.Object.Add<ScrollView>(view => view.Content = list));
            // Show has to come before Choose and MarkEquipped: both take an index, and index 0 is
            // the single card that Show has just made.
            cards.Show([item]);
            if (isChosen) cards.Choose(0);
            if (isEquipped) cards.MarkEquipped(0);
        }
    }

    public static void BuildColors(Area screen)
    {
        var page = AddPage(screen, "The color picker");
        SKColor teal = new(0xFF0C8C7E), pink = new(0xFFE0457B);
        // Four saved colors leave places free, eight fill the row, so the two arrays show the
        // picker with and without room for another.
        SKColor[] some = [teal, ExampleItems.Red, new(0xFFF3F1EA), new(0xFF16181F)], all = [.. some, new(0xFFE0A21A), new(0xFF2B5CE9), new(0xFF7A4DFF), pink];
        var row = page.Row(24).Band(1, y: 90);
        row.Object.Get<Row>()!.Across = Across.Start;
        Add("The plus keeps the present color", teal, some);
        Add("All eight places taken", pink, all);
        // Add returns the area with the saved colors. Children[4] is its fifth child, so this
        // needs a list long enough to have one; the full list is used for that.
        var held = Add("Held for a second: removed", teal, all).Object.Children[4];
        // The held state is imitated by hand, with a larger scale and a bin icon filling the
        // swatch, because nobody presses anything on the sheet.
        held.Transform.LocalScale = new(1.36f);
        Area.Of(held).Icon(Icons.Delete, 14, Ink.Dark).Area.Fill();
        // Add hands back the saved colors, so the way goes up to their parent to put the opacity
        // slider into the same panel, below them.
        Add("Windows: with opacity", new(0xFF2A1C4E), some).Object.Parent!.Get<Area>()!.Setting("Opacity").Slider(0, 100, 80, part => $"{part:F0}%").Area.SizeDelta = new(150, 34);

        // Builds one captioned picker and returns the area of its saved colors, which lets the
        // caller change that example further. Growing by 1 gives the columns equal shares of the
        // row.
        Area Add(string name, SKColor color, SKColor[] saved)
        {
            var column = row.Column(14, name);
            column.Grow = 1;
            // The caption wraps within a fixed height of 36, so the pickers start level whether
            // their captions take one line or two.
            var words = column.Text(name, Letters.Label, Ink.Soft);
            (words.Wraps, words.Area.SizeDelta) = (true, new(0, 36));
            var panel = column.Panel("Picker", Ground.Card, 16, 11);
            panel.ColorPicker(color, 150);
            return panel.SavedColors(color, saved);
        }
    }

    public static void BuildConfirmations(Area screen)
    {
        var page = AddPage(screen, "The confirmation strip");
        // Counts the strips placed so far. The local Show captures it, so the order of the calls
        // below is the order on the page.
        int shown = 0;
        Show("Buy", strip => strip.Show("<sprite=0> 5,200", "Star"));
        Show("A decal: buy two", strip => strip.Show("<sprite=0> 350", "Shark", canDuplicate: true));
        Show("Several currencies", strip => strip.Show("<sprite=0> 12,000  <sprite=2> 40", "Pearl, Camouflage"));
        Show("Too expensive", strip => strip.Show("<sprite=0> 60,000", "Chrome", canPay: false));
        Show("Free, to keep", strip => strip.Show(""));
        Show("A decal on the car", strip => strip.Show("", canDuplicate: true, removes: true));
        Show("An advert pays", strip => strip.ShowRewarded("Double wing", "<sprite=0> 9,200"));
        Show("Needs a level", strip => strip.ShowLevelLocked("LEVEL 12", "Twenty"));
        Show("Only in crates", strip => strip.ShowCrateLocked("EXOTIC CRATE", "Fork"));
        Show("Earlier one first", strip => strip.ShowSequentialLocked("Turbo 2", "Turbo 3"));
        Show("Tokens", strip => strip.ShowToken(PartPhoto.Shared("exhaust_003"), "Exhaust", "7", "3"));
        Show("Uses up an item", strip => strip.Show("Use 1 Camouflage? It will be consumed.", approve: "Use"));
        Show("A car", strip => strip.ShowCar("<sprite=0> 420,000"));
        Show("Car without level", strip => strip.ShowCar("<sprite=0> 420,000", canBuy: false));

        void Show(string name, Action<ConfirmationStrip> show)
        {
            const int Columns = 2;
            // The number is split into row and column before it is raised. The third strip has
            // number 2, which gives row 1, column 0, so x = 0 and y = 70 + 82 = 152. The
            // fourteenth lands in row 6 at y = 562.
            var (row, column) = Math.DivRem(shown++, Columns);
            float x = column * 560, y = 70 + row * 82;
            page.Text(name, Letters.Label, Ink.Soft).Area.Hang(At.TopLeft, 140, x: x, y: y + 20);
            var strip = ConfirmationStrip.New(page, 0);
            // The strip starts 150 to the right of its caption, which has 140, and is placed
            // before its content is shown.
            Area.Of(strip).Hang(At.TopLeft, 0, 60, x + 150, y);
            show(strip);
        }
    }

    /// <summary>
    /// The title hangs in the top left corner and takes no part in a layout, so callers start their
    /// own content lower down, at 70, 90 or 120.
    /// </summary>
    static Area AddPage(Area screen, string title)
    {
        var page = screen.FullPage(1104, 44);
        page.Text(title, Letters.Title).Area.Hang(At.TopLeft);
        return page;
    }
}
