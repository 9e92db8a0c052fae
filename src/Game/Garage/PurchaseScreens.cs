using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Scenes.Workbench.Screens;

namespace Kestrava.Game.Garage;

/// <summary>
/// A new car, from the question to the garage. The lamps go out while the money is counted, the car wakes up in the dark, and then the
/// stage is its own.
/// </summary>
public static class PurchaseScreens
{
    static readonly ShownCar bought = ExampleCars.LiraGT;
    static readonly ShownWallet after = ExampleCars.Wallet with { Cash = ExampleCars.Wallet.Cash - bought.Price };

    /// <summary>What everybody begins with. Nothing leads away from here, and what is too expensive shows its price.</summary>
    public static void BuildFirst(Area screen)
    {
        const int Cash = 40_000;
        screen.Object.Add<FocusPanel>();
        screen.Child<Shade>().Area.Band(1, 190);
        screen.Child<Shade>(prepare: shade => (shade.From, shade.Strength) = (At.Bottom, 0.85f)).Area.Band(0, 330);
        var title = screen.Column(8).Hang(At.TopLeft, x: Surfaces.Margin, y: 34);
        title.Text("Choose your first car", Letters.Headline).HasShadow = true;
        title.Text($"You have <sprite=0> {Cash:N0}", Letters.Lead, Ink.Soft).HasShadow = true;
        screen.Statistics(ExampleCars.Pip);
        GarageScreen.AskToBuy(screen, ExampleCars.Pip);
        var cards = screen.Strip().Content;
        foreach (var car in ExampleCars.Catalogue)
            cards.CarCard(car with { Level = 0 }, car.Price <= Cash ? CardState.Buy : CardState.LevelLocked, car == ExampleCars.Pip);
    }

    public static void BuildQuestion(Area screen)
    {
        GarageScreen.BuildNew(screen);
        string price = $"<sprite=0> {bought.Price:N0}";
        var dialog = Dialogs.Ask(screen, "ARE YOU SURE YOU WANT TO BUY THIS CAR?", "BUY", "CANCEL", _ => { }, bought.Id, price);
        if (dialog.Object.FindChild("Product") is not SceneObject product) return;
        Area.Of(product).TierLight(bought.Tier, 0.85f);
        product.Children[^1].SiblingIndex = 0;
        var plate = Area.Of(product).Plate(bought.Tier, bought.Score, 22).Area.Hang(At.TopLeft, x: 12, y: 12);
        plate.IgnoresLayout = true;
    }

    /// <summary>Dark, but for the new car's eyes and the money that goes.</summary>
    public static void BuildPaid(Area screen)
    {
        screen.Wallet(after.Cash, after.Gold, after.Gems);
        var spent = screen.Text($"−{bought.Price:N0}", Letters.Title.Running(), Ink.Falling);
        spent.HasShadow = true;
        spent.Area.Hang(At.TopRight, x: 254, y: 72);
    }

    /// <summary>The lamps are on again, and the stage belongs to the car.</summary>
    public static void BuildYours(Area screen)
    {
        screen.Celebrate(bought, () => { });
        Dialogs.AddToast(screen, "Purchased.");
    }

    public static void BuildInGarage(Area screen)
    {
        screen.CarFrame(after, MenuTab.Garage);
        GarageScreen.AddLists(screen, 0, ExampleCars.Owned.Length + 1);
        screen.Statistics(bought).Button("Tuning", Icons.Wrench);
        var cards = screen.Strip().Content;
        cards.CarCard(bought, CardState.Equipped, isChosen: true, isNew: true);
        foreach (var car in ExampleCars.Owned) cards.CarCard(car, CardState.Equip);
    }
}
