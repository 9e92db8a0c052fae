/*
 * Selects new car 3 in the garage, visits the store and goes back, to check that the purchase
 * question is put away meanwhile and then returns for the same car.
 */
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Tests.Menus;

namespace Kestrava.Game.Tests.Garage;

/// <summary>Looking at new cars in the menu.</summary>
public sealed class ShowroomTests : WholeGame
{
    [Fact]
    public void Returning_from_the_store_offers_the_selected_new_car_again()
    {
        StartGameAsRichPlayer("hatch");
        var (menu, stage) = (MenuTransitionManager.Instance!, MenuVehicleManager.Instance!);
        var question = PersistentReferenceHolder.ConfirmationPanel;
        menu.GoGarage(showNewCarsPanel: true);
        menu.CarGarageManager!.carsPanelManager.OnNewCarSelected(3);
        menu.GoStore();
        Steps(2);
        Assert.False(question.IsShown);
        menu.GoBack();
        Steps(3);
        // A question for another car would be wrong too, so both values are compared together.
        Assert.Equal((true, 3), (question.IsShown, stage.vehicleIndex));
    }
}
