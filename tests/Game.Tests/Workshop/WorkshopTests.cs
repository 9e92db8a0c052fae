using Kestrava.Engine.Interface;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Liveries;
using Kestrava.Game.Menus;
using Kestrava.Game.Saves;
using Kestrava.Game.Tests.Menus;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Tests.Workshop;

/// <summary>What a player does with his car in the menu's workshop.</summary>
public sealed class WorkshopTests : WholeGame
{
    static CarValuesManager Car => References.CurrentVehicle.CarValuesManager!;
    static MenuTransitionManager Menu => MenuTransitionManager.Instance!;
    static CustomizePanelManager Workshop => PersistentReferenceHolder.Instance!.customizePanel!.Get<CustomizePanelManager>()!;
    static ConfirmationPanelController Question => PersistentReferenceHolder.ConfirmationPanel;

    public WorkshopTests() => StartGameAsRichPlayer("hatch");

    static void Open(string tab)
    {
        if (Menu.CurrentState != MenuState.Customize) Menu.GoCustomize();
        var tabs = Workshop.Object.Children.Select(static child => child.Get<Choice>()).Single(static choice => choice != null && choice.Options.Contains("Wheels"))!;
        tabs.Chosen = tabs.Options.ToList().IndexOf(tab);
        Steps(2);
    }

    static void Tap(string item)
    {
        var cards = new List<ItemCard>();
        Workshop.Object.FindInChildren(cards);
        cards.First(card => card.Object.IsActive && card.Label.Content == item).Get<Button>()!.Press();
    }

    static void Answer(string label)
    {
        var buttons = new List<ButtonLook>();
        Question.Object.FindInChildren(buttons);
        buttons.First(button => button.Object.IsActive && button.Label == label).Get<Button>()!.Press();
    }

    static (int Cash, int Star, int Cover) Belongings => (CurrencyManager.Cash, InventoryService.GetCount(Rim(3)), InventoryService.GetCount(Rim(0)));
    static StoreItem? Rim(int id) => References.RimDatabase!.GetRimByNetId(id)!.store;

    [Fact]
    public void A_rim_is_seen_at_once_bought_and_there_after_a_restart()
    {
        int cash = CurrencyManager.Cash, first = Car.FrontWheel.rimId;
        Open("Wheels");
        Tap("Star");
        Assert.Equal((3, 3, cash), (Car.FrontWheel.rimId, Car.RearWheel.rimId, CurrencyManager.Cash));
        Answer("Buy");
        Assert.Equal((cash - 5200, 0, 1), (CurrencyManager.Cash, InventoryService.GetCount(Rim(3)), InventoryService.GetCount(Rim(first))));
        Tap("Aero");
        Menu.GoBack(); // out of the tab, with a rim that is not paid
        Assert.Equal(3, Car.FrontWheel.rimId);

        Restart();
        Until(() => Car != null && Car.ownedCarKey.Length > 0, "the car");
        Assert.Equal((3, 3, cash - 5200), (Car.FrontWheel.rimId, Car.RearWheel.rimId, CurrencyManager.Cash));
    }

    [Fact]
    public void A_decal_is_paid_once_and_lies_on_the_car_after_a_restart()
    {
        int cash = CurrencyManager.Cash;
        Open("Vinyls");
        Tap("Shark");
        Steps(2);
        Tap("Fox"); // takes its place
        Steps(2);
        Assert.Empty(Car.Vinyls);
        Answer("Buy");
        Steps(2);
        Assert.Equal((1, cash - 350), (Car.Vinyls.Length, CurrencyManager.Cash));
        Tap("Star");
        Menu.GoBack(); // without paying

        Restart();
        Until(() => Car != null && Car.ownedCarKey.Length > 0, "the car");
        Assert.Equal("Fox", VinylSceneController.Vinyls!.GetVinylByNetId(Assert.Single(Car.Vinyls)!.netId)!.store!.displayName);
        Until(() => References.CurrentVehicle.CarManager!.carPaintManager.OverlayTexture != null, "the picture on the car");
    }
}
