using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>New rims, from the first look to the way out.</summary>
public static class PurchaseFlow
{
    public static readonly Dress Before = new(), After = new() { Rim = 3 };

    public static void BuildList(Area screen) => AddRims(screen, isBought: false, chosen: 2);

    public static void BuildPreview(Area screen)
    {
        AddRims(screen, isBought: false, chosen: 0);
        ConfirmationStrip.New(screen).Show("<sprite=0> 5,200", "Star");
    }

    /// <summary>The old rims are in the backpack now.</summary>
    public static void BuildBought(Area screen)
    {
        AddRims(screen, isBought: true, chosen: 0);
        Dialogs.AddToast(screen, "Purchased.");
    }

    static void AddRims(Area screen, bool isBought, int chosen)
    {
        screen.WorkshopFrame(2, cash: isBought ? 1_279_300 : 1_284_500);
        WheelsScreen.AddTools(screen, 0);
        screen.ItemList(ExampleItems.Rims(isBought), isBought ? 0 : 2, chosen);
    }

    /// <summary>Back on the first tab, with the whole car.</summary>
    public static void BuildDone(Area screen) => PaintScreen.BuildUntouched(screen, 1_279_300);
}
