/*
 * Lays out the spoiler page with example items: the frame, the list, and a strip that offers a
 * wing through ShowRewarded, with fixed texts.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Scenes.Workbench.Screens;

namespace Kestrava.Game.Workshop;

/// <summary>No spoiler, the car's own, and the wings.</summary>
public static class SpoilerScreen
{
    public static readonly Dress Previewed = new() { Spoiler = 4 };

    public static void Build(Area screen)
    {
        screen.WorkshopFrame(7);
        screen.ItemList(ExampleItems.Spoilers, 1, 6);
        ConfirmationStrip.New(screen).ShowRewarded("Double wing", "<sprite=0> 9,200");
    }
}
