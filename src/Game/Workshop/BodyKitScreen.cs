/*
 * Fills a workshop screen with fixed example states of the body kit list. Both builders go through
 * AddKits for the frame and the list, then add the price strip; the Dress values carry the
 * matching part numbers.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Scenes.Workbench.Screens;

namespace Kestrava.Game.Workshop;

/// <summary>Bumpers, skirts and fenders in one list, each kind behind its heading.</summary>
public static class BodyKitScreen
{
    public static readonly Dress WithBumper = new() { FrontBumper = 2 }, WithSkirts = new() { SideSkirts = 2, FrontBumper = 2 };

    public static void Build(Area screen)
    {
        AddKits(screen, 2, 0);
        ConfirmationStrip.New(screen).Show("<sprite=0> 3,920", "Track");
    }

    /// <summary>The camera has gone round to the skirts.</summary>
    public static void BuildSkirts(Area screen)
    {
        AddKits(screen, 8, 2).View.Content.AnchoredPosition = new(-700, 0);
        ConfirmationStrip.New(screen).Show("<sprite=0> 3,920", "Track");
    }

    static ItemList AddKits(Area screen, int chosen, int frontBumper)
    {
        screen.WorkshopFrame(1);
        var list = screen.ItemList();
        // Each number is the row where a kind begins, so row 8 is 6 + 2, the side skirts numbered
        // 2 in WithSkirts.
        list.Show(ExampleItems.Kits(), false, (0, "Front Bumper"), (3, "Rear Bumper"), (6, "Side Skirts"), (9, "Fender"));
        list.MarkEquipped(frontBumper, 3, 6, 9);
        list.Choose(chosen);
        return list;
    }
}
