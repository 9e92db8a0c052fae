using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Showroom;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Play.Tests;

/// <summary>Whoever has several cars has one of them in the world.</summary>
[Collection(BlindGame.Alone)]
public sealed class OwnCarsTests : WholeGame
{
    static CharacterManager Me => CharacterManager.LocalInstance!;
    static string KeyOf(VehicleManager car) => car.carManager.carValuesManager.ownedCarKey;
    static bool IsOnlyCar(string key) => VehicleManager.All.Count == 1 && KeyOf(VehicleManager.All[0]) == key;

    static void SwitchTo(string key)
    {
        var change = OwnedCarSwitchCoordinator.Instance!.SwitchToOwnedCarAsync(key);
        Until(() => change.IsCompleted, "another car");
        Assert.Equal(OwnedCarSwitchResult.Succeeded, change.Result);
        Until(() => IsOnlyCar(key), "the old car's end");
    }

    [Fact]
    public void AnotherCarTakesThePlaceOfTheFirstAtTheWheelOnFootAndInTheShowroom()
    {
        StartGame();
        string first = DriveOut();
        CarRegistryHolder.TryGetCarById("coupe", out var coupe);
        string second = CarOwnershipManager.AcquireCar(coupe);

        SwitchTo(second);
        Until(() => VehicleManager.UsedInstance != null && Me.isDriver && KeyOf(Car) == second, "the wheel");
        Me.ExitVehicle();
        Until(() => !Me.IsInVehicle, "the street");
        SwitchTo(first);
        Assert.True(Me.EnterVehicle(VehicleManager.All[0], VehicleManager.DriverSeatIndex));
        Until(() => Me.isDriver, "the first car");

        var podium = MapRegistry.ActiveLayout!.Holograms.OfType<PodiumShowroomZone>().Single().slots[0];
        Assert.True(podium.offer.TryGetRegistryCar(out var model));
        var price = podium.offer.ResolvePrice(model);
        CurrencyManager.AddCurrency(price.type, price.amount);
        int before = CurrencyManager.GetBalance(price.type), cars = UserDetails.Instance!.OwnedCarKeys.Count;
        int won = 0; // a new car may be somebody's goal
        CurrencyManager.OnCurrencyAdded += (type, amount, _) => won += type == price.type ? amount : 0;
        var purchase = podium.PurchaseAsync(podium.offer);
        Until(() => purchase.IsCompleted, "the new car");
        Assert.Equal((before - price.amount + won, cars + 1), (CurrencyManager.GetBalance(price.type), UserDetails.Instance.OwnedCarKeys.Count));
        string third = UserDetails.Instance.SelectedOwnedCarKey!;
        Until(() => IsOnlyCar(third) && Me.isDriver, "the wheel of the new car");
    }
}
