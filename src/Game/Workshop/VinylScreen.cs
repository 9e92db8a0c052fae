using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Liveries;
using Kestrava.Game.Scenes.Workbench.Screens;
using SkiaSharp;

namespace Kestrava.Game.Workshop;

/// <summary>The livery editor: shapes below, the layers of the car on the right, the one in hand on the left and on the car itself.</summary>
public static class VinylScreen
{
    static readonly SKColor glass = new(0xFF9AA8B8);

    /// <summary>A new decal, not yet paid.</summary>
    public static void BuildShop(Area screen)
    {
        Build(screen, 0, ExampleItems.Red, [.. ExampleLiveries.Tail, ExampleLiveries.Shark], 4);
        AddShop(screen, 0).Choose(2);
        AddStrip(screen).Show("<sprite=0> 350", "Shark", canDuplicate: true);
    }

    /// <summary>Words that are on the car already.</summary>
    public static void BuildText(Area screen)
    {
        Build(screen, 0, ExampleItems.Red, [.. ExampleLiveries.Tail, ExampleLiveries.Word], 4);
        AddShop(screen, 0).Choose(0);
        AddStrip(screen).Show("", canDuplicate: true, removes: true);
    }

    public static void BuildGroup(Area screen)
    {
        Build(screen, 0, ExampleItems.Red, [.. ExampleLiveries.Tail, .. ExampleLiveries.Number], 5, 4, 6, 7);
        AddShop(screen, 1);
        AddStrip(screen).Show("<sprite=0> 640", "4 decals", canDuplicate: true);
    }

    public static void BuildSaveGroup(Area screen)
    {
        BuildGroup(screen);
        Dialogs.Ask(screen.Child("Question").Fill(), "Are you sure you want to save this group?", "Save", "Cancel", _ => { });
    }

    /// <summary>Stickers on glass: seen from outside only.</summary>
    public static void BuildWindows(Area screen)
    {
        Build(screen, 1, glass, ExampleLiveries.Banner, 1);
        AddShop(screen, 0).Choose(0);
        AddStrip(screen).Show("<sprite=0> 120", "Text", canDuplicate: true);
    }

    // ---- parts

    /// <param name="target">0 the body, 1 the windows</param>
    /// <param name="chosen">the first one carries the handles, all of them are a group</param>
    static void Build(Area screen, int target, SKColor ground, Decal[] decals, params ReadOnlySpan<int> chosen)
    {
        screen.WorkshopFrame(8, hasCategories: false);
        var skin = WorkshopStage.Skin(target == 0 ? CarMaterial.Paint : CarMaterial.Window);
        var inHand = decals[chosen[0]];
        DecalHandles.New(screen, DecalHandles.FrameOf(inHand, skin), [.. chosen[1..].ToArray().Select(other => DecalHandles.FrameOf(decals[other], skin))]);
        var panel = screen.ToolPanel("Decal", 11);
        panel.Segments(target, "Body", "Windows");
        bool isGroup = chosen.Length > 1;
        DecalTools.New(panel, inHand.Color, ExampleLiveries.Kept).Show(inHand, isGroup);
        LayerList.New(screen).Show(ground, decals, chosen, isGroup, canSave: isGroup);
    }

    /// <param name="source">0 all shapes, 1 what the player has saved</param>
    public static ItemList AddShop(Area screen, int source)
    {
        screen.Tabs(source, "All", "Saved").Area.Hang(At.BottomLeft, x: Surfaces.Margin + 4, y: WorkshopWidgets.ListGap + WorkshopWidgets.CompactSize + 6);
        var list = screen.ItemList(hasCategories: false, WorkshopWidgets.CompactSize);
        list.Show(source == 0 ? ExampleItems.Shapes : ExampleItems.Groups, isCompact: true);
        return list;
    }

    public static ConfirmationStrip AddStrip(Area screen) => ConfirmationStrip.New(screen, WorkshopWidgets.ListGap + WorkshopWidgets.CompactSize + 14);
}
