/*
 * Plays the whole game without a display to check that one car per player stands in the world and
 * that old ones are let go. One test goes back and forth between menu and road and watches the
 * cars through weak references. The other switches, parks and buys cars in one continuous story,
 * so each step needs the state the step before it left. The helpers start an asynchronous action
 * of the game, run the game with Until until it has completed, and then check its result.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using Kestrava.Engine;
using Kestrava.Game.Cameras;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Showroom;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Play.Tests;

/// <summary>Players with several cars have one of them in the world.</summary>
[Collection(BlindGame.Alone)]
public sealed class OwnCarsTests : WholeGame
{
    static CharacterManager Me => CharacterManager.LocalInstance!;
    static string KeyOf(VehicleManager car) => car.carManager.carValuesManager.ownedCarKey;
    static bool IsOnlyCar(string key) => VehicleManager.All.Count == 1 && KeyOf(VehicleManager.All[0]) == key;

    static Vector3 PlaceOf(VehicleManager car) => WorldOriginManager.WorldFromLocal(car.Transform.Position);

    /// <summary>
    /// The task advances only while the game runs, so Result is read after Until has seen it
    /// completed. Reading it earlier would block the thread that has to move the game on.
    /// </summary>
    static void Travel(Vector3 world)
    {
        var journey = TeleportManager.TeleportCurrentPlayerToWorldPoseAsync(world, Quaternion.Identity);
        Until(() => journey.IsCompleted, "a journey on foot");
        Assert.True(journey.Result);
    }

    /// <summary>
    /// The switch may complete while the old car is still in the world, so its end is awaited
    /// separately. Afterwards the new key must be the player's only spawned one.
    /// </summary>
    static void SwitchTo(string key)
    {
        var change = OwnedCarSwitchCoordinator.Instance!.SwitchToOwnedCarAsync(key);
        Until(() => change.IsCompleted, "another car");
        Assert.Equal(OwnedCarSwitchResult.Succeeded, change.Result);
        Until(() => IsOnlyCar(key), "the old car's end");
        // Entries without a key are empty places and do not count as cars.
        Assert.Equal([key], Me.SpawnedOwnedCarKeys.ToArray().Where(static key => key.Length > 0));
    }

    [MethodImpl(MethodImplOptions.NoInlining)] // otherwise its variables would keep the cars in memory
    static void Remember(List<WeakReference> cars) => cars.Add(new(References.CurrentVehicle.VehicleManager));

    [Fact]
    public void Cars_from_earlier_menu_and_road_visits_are_freed_from_memory()
    {
        StartGameAgain();
        var cars = new List<WeakReference>();
        // Each visit notes the menu's car and then the road's car, which makes six references
        // after three visits.
        for (int visit = 0; visit < 3; visit++)
        {
            Remember(cars);
            NetworkConnectionManager.Instance!.StartPlayNow();
            Until(static () => VehicleManager.UsedInstance != null && !LoadingScreenSingleton.Instance!.isVisible, "the road");
            Remember(cars);
            NetworkConnectionManager.Instance!.LeaveGameAndReturnToMenu();
            // The menu's car must be there before the next visit begins, because Remember reads it
            // at once.
            Until(static () => BlindGame.IsInMenu && !LoadingScreenSingleton.Instance!.isVisible
                && References.CurrentVehicle.VehicleManager != null, "the menu");
        }
        GC.Collect();
        // The first four references are the cars of the first two visits. Those of the last visit
        // are left out, as the game may still refer to them.
        Assert.Equal("gone gone gone gone", string.Join(' ', cars.Take(4).Select(static car => car.IsAlive ? "held" : "gone")));
    }

    [Fact]
    public void Switching_or_buying_a_car_replaces_the_previous_one_in_the_world()
    {
        StartGame();
        string first = DriveOut();
        CarRegistryHolder.TryGetCarById("coupe", out var coupe);
        string second = CarOwnershipManager.AcquireCar(coupe);

        CameraManager.Instance!.SwitchToCamera(1);
        SwitchTo(second);
        Until(() => VehicleManager.UsedInstance != null && Me.isDriver && KeyOf(Car) == second, "the wheel");
        Assert.Equal(1, CameraManager.Instance.CurrentCameraIndex); // the same view as in the first car
        Me.ExitVehicle();
        Until(() => !Me.IsInVehicle, "the street");
        SwitchTo(first);
        SwitchTo(first); // calls it to where the player stands
        var place = PlaceOf(VehicleManager.All[0]);
        Travel(new(2973, 27, 3176));
        // The ground under the parked car has to be unloaded first. Only then do the 120 frames
        // after waking its body show whether it stays where it was instead of falling.
        Until(() => !References.WorldChunkStreamingManager!.IsChunkLoadedWorld(place), "an empty place");
        VehicleManager.All[0].vehicleRigidbody.Wake(); // as when it is touched
        for (int frame = 0; frame < 120; frame++) GameLoop.Step(BlindGame.Frame);
        Assert.True(Vector3.Distance(place, PlaceOf(VehicleManager.All[0])) < 1, $"The parked car is at {PlaceOf(VehicleManager.All[0])}");
        // Brings the player back beside the car, three units away, so that the ground is loaded
        // again and the door is near.
        Travel(place + new Vector3(3, 1, 0));
        Assert.True(Me.EnterVehicle(VehicleManager.All[0], VehicleManager.DriverSeatIndex));
        Until(() => Me.isDriver, "the first car");

        // Exactly one slot must offer a car with vinyls; the last check compares their number with
        // that of the bought car.
        var podium = MapRegistry.ActiveLayout!.Holograms.OfType<PodiumShowroomZone>().Single()
            .slots.Single(static slot => slot.offer.visual!.vinyls is { Length: > 0 });
        Assert.True(podium.offer.TryGetRegistryCar(out var model));
        var price = podium.offer.ResolvePrice(model);
        CurrencyManager.AddCurrency(price.type, price.amount);
        int before = CurrencyManager.GetBalance(price.type), cars = UserDetails.Instance!.OwnedCarKeys.Count;
        int won = 0; // a new car may complete a goal, which pays
        // Subscribed after the price was handed out, so that gift is not counted as won. With 1000
        // before, a price of 300 and 50 won, the balance must be 750.
        CurrencyManager.OnCurrencyAdded += (type, amount, _) => won += type == price.type ? amount : 0;
        var purchase = podium.PurchaseAsync(podium.offer);
        Until(() => purchase.IsCompleted, "the new car");
        Assert.Equal((before - price.amount + won, cars + 1), (CurrencyManager.GetBalance(price.type), UserDetails.Instance.OwnedCarKeys.Count));
        string third = UserDetails.Instance.SelectedOwnedCarKey!;
        Until(() => IsOnlyCar(third) && Me.isDriver, "the wheel of the new car");
        var bought = Me.currentVehicle!.carManager.carValuesManager;
        // Two word characters, a hyphen, two digits, a word character and a digit, as in AB-12C3.
        Assert.Matches(@"^\w\w-\d\d\w\d$", bought.LicensePlateVinyls.Single()!.text);
        Assert.Equal(podium.offer.visual!.vinyls!.Length, bought.Vinyls!.Length);
    }
}
