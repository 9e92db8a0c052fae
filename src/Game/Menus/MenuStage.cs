/*
 * Chooses the player's car, builds it on the menu stage and fills in its name, tier and figures.
 * Created switches the game to the menu state and connects the drive button. Started chooses the
 * car, passes it to Show, and then reports to the startup gate.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus;

/// <summary>
/// Shows the car that the player has chosen, and drives off in it. Who has none yet finds the first car of the game here.
/// </summary>
public sealed class MenuStage : Component
{
    [Needed] public WordTag Tier = null!;
    [Needed] public Text Maker = null!, Model = null!, Figures = null!;
    [Needed] public Button Drive = null!;

    protected override void Created()
    {
        GameState.SetMenuState(true);
        Drive.Clicked += () => NetworkConnectionManager.Instance!.StartPlayNow();
    }

    protected override void Started()
    {
        if (ChooseCar() is { } car) Show(car);
        // Reached even if no car was found, so the gate does not depend on there being one to
        // show.
        MainMenuStartupGate.NotifyReady();
    }

    static CarScriptableData? ChooseCar()
    {
        // Must run before the key is read below. With a car selected, or no entry 0 in the
        // registry, nothing is registered.
        if (!CarJsonHandler.HasSelectedCar() && CarRegistryHolder.GetCarData(0) is { } first)
            CarJsonHandler.RegisterOwnedCarKey(CarOwnershipManager.WriteMintedDocument(first, first.ToCarValuesData(), null), setSelected: true);
        CarJsonHandler.TryParseOwnedCarKey(UserDetails.Instance?.SelectedOwnedCarKey, out string model, out _);
        // An id that the registry does not know gives null, and the stage then stays empty.
        return CarRegistryHolder.TryGetCarById(model, out var car) ? car : null;
    }

    void Show(CarScriptableData car)
    {
        LookAt(ShowCar.Build(car.carId).Transform);
        var values = car.ToCarValuesData();
        var stats = CarCalculationUtility.CalculateAllStats(values, returnTorqueCurve: false);
        // Splits at the first space only: "Aster GT 500" gives "Aster" and "GT 500". A name of one
        // word appears in both labels.
        string[] words = car.carName.Split(' ', 2);
        (Maker.Content, Model.Content) = (words[0], words[^1]);
        // A car without store data counts as tier F.
        Tier.Content = $"Tier {car.store?.tier ?? StoreTier.F}";
        Figures.Content = $"""
            {stats.hp:0} hp    {stats.topSpeed:0} km/h    {stats.acceleration:0.0} s to 100 km/h
            Score {GarageCarDataUtility.CalculateScore(values)}    Braking {stats.braking:0}    Handling {stats.handling:0}
            """;
    }

    static void LookAt(Transform car)
    {
        var orbit = VehicleOrbitMode.Instance!;
        orbit.SetTarget(car);
        orbit.ResetToDefault();
        // Comes last, when the orbit already has its target and default view.
        UnifiedCameraSystem.Instance!.SetMode(orbit, 0);
    }
}
