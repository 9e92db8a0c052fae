/*
 * Lays out the garage from the fixed data in ExampleCars and attaches no click handlers. Each of
 * the three Build methods sets the frame, the tabs through AddLists, the figures of one chosen car
 * and a strip of cards. The lists with cars to buy also show a price through AskToBuy. The number
 * passed to AddLists must match the position of the open list among its tabs.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Scenes.Workbench.Screens;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Garage;

/// <summary>The chosen car on its stage, its figures, and three lists: the player's cars, all models, and what other players
/// sell.</summary>
public static class GarageScreen
{
    const int Level = 27;
    static readonly long cash = ExampleCars.Wallet.Cash;

    public static void BuildOwned(Area screen)
    {
        screen.CarFrame(ExampleCars.Wallet, MenuTab.Garage);
        AddLists(screen, 0);
        screen.Statistics(ExampleCars.Lira).Button("Tuning", Icons.Wrench);
        var cards = screen.Strip().Content;
        foreach (var car in ExampleCars.Owned)
            cards.CarCard(car, car == ExampleCars.Lira ? CardState.Equipped : CardState.Equip, car == ExampleCars.Lira);
    }

    public static void BuildNew(Area screen)
    {
        screen.CarFrame(ExampleCars.Wallet, "", "Garage"); // the open list is the title
        AddLists(screen, 1);
        var chosen = ExampleCars.LiraGT;
        screen.Statistics(chosen);
        AskToBuy(screen, chosen);
        var strip = screen.Strip();
        foreach (var car in ExampleCars.Catalogue.Reverse())
            strip.Content.CarCard(car, StateOf(car), car == chosen, car.Price <= cash);
    }

    /// <summary>What other players sell in this room, with whom it belongs to.</summary>
    public static void BuildForSale(Area screen)
    {
        screen.CarFrame(ExampleCars.Wallet, "", "Garage");
        AddLists(screen, 2);
        // The first sale is the chosen one here, so the array must not be empty.
        screen.Statistics(sales[0].Car, sales[0].Seller);
        AskToBuy(screen, sales[0].Car);
        var cards = screen.Strip().Content;
        foreach (var (car, seller) in sales) cards.CarCard(car, CardState.Buy, car == sales[0].Car, car.Price <= cash, seller: seller);
    }

    /// <summary>
    /// These are altered copies, so the chosen card is found by comparing with sales[0].Car and not
    /// with ExampleCars.Brisa.
    /// </summary>
    static readonly (ShownCar Car, string Seller)[] sales =
    [
        (ExampleCars.Brisa with { Price = 64_000 }, "Jonas"), (ExampleCars.Bruto with { Price = 48_500, Score = 312 }, "tvora_k"),
        (ExampleCars.Arc with { Price = 1_450_000, Score = 702 }, "Ada Lind"),
    ];

    /// <summary>
    /// The crate is tested first and wins over the level. A car of level 27 can be bought, one of
    /// level 28 is locked.
    /// </summary>
    static CardState StateOf(ShownCar car) =>
        car == ExampleCars.MarelV ? CardState.Crate : car.Level > Level ? CardState.LevelLocked : CardState.Buy;

    /// <summary>What a car costs, between its figures and the lists.</summary>
    public static ConfirmationStrip AskToBuy(Area screen, ShownCar car)
    {
        // The row of lists begins 6 above the cards and is 40 high, so 56 leaves a gap of 10 over
        // it.
        var strip = ConfirmationStrip.New(screen, CarWidgets.StripBottom + CarWidgets.CardHeight + 56);
        strip.ShowCar($"<sprite=0> {car.Price:N0}");
        return strip;
    }

    public static void AddLists(Area screen, int open, int owned = 6)
    {
        var row = screen.Row().Band(0, 40, Surfaces.Margin + 2, Surfaces.Margin, CarWidgets.StripBottom + CarWidgets.CardHeight + 6);
        // The counts are only captions: the 3 is fixed text that has to change together with the
        // entries in sales.
        row.Tabs(open, $"My cars  {owned}", $"New cars  {ExampleCars.Catalogue.Length}", "For sale  3");
        row.Spring();
        row.KeyHint(Hint.Tabs, "Lists");
    }
}
