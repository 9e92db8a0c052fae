/*
 * Lays out the player's inventory as a scrolling grid of item cards, or as a message when the
 * chosen tab holds nothing. Build and BuildEmpty are the two ways in, and both begin with
 * AddFrame, which puts the wallet, the menu tabs and the filter line on the screen. Build then
 * reads the fixed list in Items once and hands each entry to AddItem, which makes its card. The
 * class keeps no state of its own, so the result lives in the objects under the given area.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Scenes.Workbench.Screens;
using Surface = Kestrava.Game.Interface.Widgets.Surface;

namespace Kestrava.Game.Garage.Store;

/// <summary>Something in the inventory. <paramref name="For"/> names its car, or is empty when it fits all; without a photo it has an
/// icon.</summary>
public sealed record ShownItem(string Name, StoreTier Tier, int Count, string For = "", Texture? Photo = null, Icon? Icon = null);

/// <summary>Everything that the player owns besides money and cars in use.</summary>
public static class InventoryScreen
{
    const float CardHeight = 162;

    /// <summary>
    /// Each read runs this whole expression again, photos included, so take it into a local before
    /// looping or comparing. An entry needs a photo or an icon; with neither, its card falls back
    /// to a crate.
    /// </summary>
    static ShownItem[] Items =>
    [
        new("Kestrel 8", StoreTier.S, 4, Photo: PartPhoto.Rim(8)),
        new("Wide front", StoreTier.A, 1, "Sarrano Lira", PartPhoto.Kit(new(), PartName.FrontBumper, 2)),
        new("Swan neck", StoreTier.A, 1, Photo: PartPhoto.Shared("spoiler_4", 150)),
        new("Wide rear", StoreTier.B, 1, "Sarrano Lira", PartPhoto.Kit(new(), PartName.RearBumper, 2)),
        new("Turbo token", StoreTier.B, 7, Icon: Icons.Token), new("Carbon disc", StoreTier.B, 2, Photo: PartPhoto.Disc(3)),
        new("Six pots", StoreTier.C, 2, Photo: PartPhoto.Shared("caliper_4", 60)), new("Fern 5", StoreTier.C, 8, Photo: PartPhoto.Rim(5)),
        new("Twin pipe", StoreTier.C, 1, Photo: PartPhoto.Shared("exhaust_004", 20)),
        new("Pearl finish", StoreTier.D, 3, Icon: Icons.Finish),
        new("Arrow 2", StoreTier.D, 4, Photo: PartPhoto.Rim(2)), new("Brake token", StoreTier.D, 12, Icon: Icons.Token),
        new("Towbar", StoreTier.E, 1, Photo: PartPhoto.Shared("towbar_1", 150)), new("Steel 0", StoreTier.F, 8, Photo: PartPhoto.Rim(0)),
        new("Harbour lines", StoreTier.E, 2, Icon: Icons.Vinyl), new("Wave", StoreTier.E, 1, Icon: Icons.Players),
        new("Blue neon", StoreTier.D, 1, Icon: Icons.Headlight),
        new("Ducktail", StoreTier.C, 1, Photo: PartPhoto.Shared("spoiler_1", 150)),
        new("Kestrel 9", StoreTier.D, 4, Photo: PartPhoto.Rim(9)), new("Spoke 11", StoreTier.D, 4, Photo: PartPhoto.Rim(11)),
        new("Vented disc", StoreTier.E, 2, Photo: PartPhoto.Disc(2)),
        new("Two pots", StoreTier.E, 2, Photo: PartPhoto.Shared("caliper_1", 60)),
        new("Arrow 1", StoreTier.E, 4, Photo: PartPhoto.Rim(1)), new("Steel 4", StoreTier.F, 4, Photo: PartPhoto.Rim(4)),
    ];

    public static void Build(Area screen)
    {
        AddFrame(screen, tab: 0, onlyNotUsed: false);
        // Starts 6 outside the usual margin, and the grid's padding of 6 brings the cards back
        // onto it. That strip lies inside the clip, so a light that reaches just past a card still
        // has room.
        var list = screen.Child("List").Fill(Surfaces.Margin - 6, 138, Surfaces.Margin - 6);
        list.Object.Add<Clip>();
        list.Object.Add<RaycastReceiver>();
        var content = list.Child("Items").Band(1);
        content.Object.Add<Grid>(grid =>
        {
            (grid.CellWidth, grid.CellHeight) = (CarWidgets.CardWidth, CardHeight);
            (grid.Gap, grid.Padding) = (Surfaces.CardGap, new(6, 6, 6, 28));
        });
        list.Object.Add<ScrollView>(view => view.Content = content);
        var items = Items;
        // Records compare by value, so an entry equal to the first would be marked as well. The
        // names here all differ, which leaves just Kestrel 8 chosen.
        foreach (var item in items) AddItem(content, item, isChosen: item == items[0]);
    }

    public static void BuildEmpty(Area screen)
    {
        // Tab 7 is Emotes, counted from 0 in the labels of AddFrame, and the message below speaks
        // of emotes. Change them together.
        AddFrame(screen, tab: 7, onlyNotUsed: true);
        var nothing = screen.Nothing(Icons.Crate, "Nothing here yet. Crates and events bring emotes.").Hang(At.Middle, 320, y: -20);
        nothing.Button("Store", Icons.Store).Area.SizeDelta = new(0, 44);
    }

    static void AddFrame(Area screen, int tab, bool onlyNotUsed)
    {
        screen.GlassFrame(ExampleCars.Wallet);
        screen.HeadTabs(MenuTab.Inventory);
        var line = screen.Row(18).Band(1, 40, Surfaces.Margin + 2, Surfaces.Margin, 88);
        line.Tabs(tab, "All", "Cars", "Body", "Wheels", "Lights", "Paints", "Accessories", "Emotes", "Tokens");
        line.Spring();
        line.Text("Not used", Letters.Label, Ink.Soft);
        line.Toggle(onlyNotUsed);
        line.DropDown(1, "Category", "Tier", "Name", "Count").Area.SizeDelta = new(150, 36);
    }

    static void AddItem(Area grid, ShownItem item, bool isChosen)
    {
        var card = grid.Pressable(item.Name, PressGround.Card, 12, isChosen);
        // Tier F gets no light, as with Steel 0, though its letter is still shown in the head row.
        if (item.Tier != StoreTier.F) card.Area.TierLight(item.Tier, 0.42f, 0.42f);
        var picture = card.Area.Child("Picture").Band(1, 92, 26, 26, 14);
        // The card stacks its children, so without this the picture would take a place above the
        // head row and push the texts down.
        picture.IgnoresLayout = true;
        if (item.Photo != null) picture.Child<Image>("Photo", photo => (photo.Texture, photo.KeepsAspect) = (item.Photo, true)).Area.Fill();
        else picture.Icon(item.Icon ?? Icons.Crate, 46).Area.Fill();
        var head = card.Area.Row();
        head.SizeDelta = new(0, 22);
        head.TierLetter(item.Tier);
        head.Spring();
        head.Text($"{item.Count}", Letters.Lead);
        card.Area.Spring();
        card.Area.Text(item.Name, Letters.LabelBold).Cuts = true;
        // The length decides, so an item that fits all needs an empty string, not null: Wide front
        // reads "For Sarrano Lira", Kestrel 8 reads "Global".
        card.Area.Text(item.For.Length > 0 ? $"For {item.For}" : "Global", Letters.Label, Ink.Soft).Cuts = true;
    }
}
