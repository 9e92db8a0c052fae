/*
 * Builds the card of the car on the stage and fills it again when the car changes or its values
 * change elsewhere. Refresh reads the car through MenuVehicleManager and hides the card while
 * there is none. Frame watches for the key that changes the car; ShowNextCar then puts the next
 * owned car on the stage and saves it as the selected one.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Menus.Main;

/// <summary>The name, score and condition of the car on the stage, and a round button that revs its engine.</summary>
public sealed class StageCarCard : Component
{
    /// <summary>
    /// The whole corner, with the rev button in it. The two key hints are passed in from outside
    /// and have to be switched separately.
    /// </summary>
    [Needed] public SceneObject Card = null!;
    [Needed] public Text CarName = null!, Energy = null!, Dirt = null!;
    [Needed] public ScorePlate Score = null!;
    [Needed] public IconSign EnergySign = null!;
    [Needed] public MenuEngineRevButton Rev = null!;
    [Needed] public KeyHint RevKey = null!, NextCar = null!;

    /// <param name="revKey">the hint for the key that revs the engine</param>
    /// <param name="nextCar">the hint for the key that changes the car</param>
    public static void Build(Area screen, KeyHint revKey, KeyHint nextCar)
    {
        var corner = screen.Row(24, name: "Car").Hang(At.BottomLeft, x: Surfaces.Margin, y: 56);
        var car = corner.Column(9);
        var name = car.Text("", Letters.Title);
        name.HasShadow = true;
        var state = car.Row(8);
        var score = state.Plate(0);
        var energySign = state.Icon(Icons.Fuel, 14, Ink.Soft);
        var energy = state.Text("", Letters.Label, Ink.Soft);
        state.Icon(Icons.Wash, 14, Ink.Soft);
        var dirt = state.Text("", Letters.Label, Ink.Soft);
        var rev = corner.Child<MenuEngineRevButton>("Rev");
        // The component sits on the screen and not on the card: if hiding the card disabled it, it
        // would no longer hear of the car that should bring the card back.
        screen.Object.Add<StageCarCard>(shown =>
        {
            (shown.Card, shown.CarName, shown.Energy, shown.Dirt, shown.Score) = (corner.Object, name, energy, dirt, score);
            (shown.EnergySign, shown.Rev, shown.RevKey, shown.NextCar) = (energySign, rev, revKey, nextCar);
        });
    }

    protected override void Enabled()
    {
        // Without a manager nothing is subscribed. Disabled still runs its removals, which do
        // nothing for a handler that was never added.
        if (MenuVehicleManager.Instance == null) return;
        MenuVehicleManager.Instance.CarChanged += Refresh;
        CarValuesManager.ChangedElsewhere += Refresh;
        Refresh();
    }

    protected override void Disabled()
    {
        MenuVehicleManager.Instance?.CarChanged -= Refresh;
        CarValuesManager.ChangedElsewhere -= Refresh;
    }

    void Refresh()
    {
        // Done before the early return, so the hint is right even while no car is on the stage.
        NextCar.Object.SetActive(GarageCarDataUtility.GetOwnedCarCount() > 1);
        var stage = MenuVehicleManager.Instance!;
        var values = stage.carManager == null ? null : stage.carManager.carValuesManager;
        Card.SetActive(values != null);
        if (values == null || stage.GetSpawnedCarScriptableData().Car is not { } model) return;
        CarName.Content = model.carName;
        // An empty key means there is no save to look up. Then, or if loading gives null, the
        // score comes from the model's own values.
        var saved = values.ownedCarKey.Length > 0 ? CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(values.ownedCarKey)) : null;
        Score.Score = GarageCarDataUtility.CalculateScore(saved ?? model.ToCarValuesData());
        // Uses the score set just above, so the order matters.
        Score.Tier = (StoreTier)GarageCarDataUtility.CalculateUpgradedTier(model, Score.Score);
        // A tank capacity of 0 marks an electric car, and testing it first also keeps the division
        // below from dividing by zero.
        bool hasEngine = values.FuelTankCapacity > 0;
        // 30 of 50 litres give 60%; the clamp holds the figure between 0 and 100.
        Energy.Content = hasEngine ? $"{Maths.RoundToInt(100 * Maths.Clamp01(values.CurrentFuelLiters / values.FuelTankCapacity))}%" : "Electric";
        EnergySign.Icon = hasEngine ? Icons.Fuel : Icons.Charge;
        Rev.Object.SetActive(hasEngine); // electric cars make no sound here
        RevKey.Object.SetActive(hasEngine);
        // Shows how clean the car is, not how dirty: grime of 0.18 gives 82%.
        Dirt.Content = $"{100 - Maths.RoundToInt(100 * Maths.Clamp01(values.Grime01))}%"; // the same figure as at the wash
    }

    protected override void Frame()
    {
        if (!Focus.Reaches(Object)) return;
        if (Devices.WasPressed(Key.Tab) || Devices.WasPressed(PadButton.North)) ShowNextCar();
    }

    /// <summary>Changes to the player's next car. The car on the stage is also the one selected for driving.</summary>
    static void ShowNextCar()
    {
        if (UserDetails.Instance is not { } details) return;
        var cars = GarageCarDataUtility.GetOwnedCarsData();
        if (cars.Count < 2) return;
        // After the last car comes the first: with three cars, index 2 gives 3 % 3 = 0. If the
        // selected key isn't found, FindIndex gives -1 and the first car is next.
        int next = (cars.FindIndex(car => car.OwnedCarKey == details.SelectedOwnedCarKey) + 1) % cars.Count;
        // The selection is saved only after the car could be spawned, so a failure leaves the old
        // choice in place.
        if (MenuVehicleManager.Instance!.SpawnCarByOwnedKey(cars[next].OwnedCarKey) == SpawnCarResult.Failed) return;
        details.SelectedOwnedCarKey = cars[next].OwnedCarKey;
        UserDetailsJsonHandler.SaveUserDetails(details);
    }
}
