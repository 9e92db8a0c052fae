/*
 * Plays whole visits to service buildings in a running game and checks panels, prices, camera and
 * the way back to the road. Each test calls StartGame and then DriveOut, because Car and the map's
 * holograms are read only once a car is on the road. The car is not steered: Put sets it on a
 * hologram or away from it, and Until lets the game run until the expected state appears.
 * DriveInto joins these steps for tests that need to be inside a building, while the fuel test
 * watches its panel directly.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarValues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Buildings;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus;
using Kestrava.Game.Roadside;
using Kestrava.Game.World;

namespace Kestrava.Play.Tests;

/// <summary>A player drives from one service building to the next.</summary>
[Collection(BlindGame.Alone)]
public sealed class ServiceTests : WholeGame
{
    static GameBuildingEnterManager Buildings => GameBuildingEnterManager.Instance!;

    /// <summary>
    /// The tab has to match as well, so a search by type alone finds only holograms whose tab is
    /// Unassigned. First throws when the map has no such station.
    /// </summary>
    static TuningHologram Find(TuningHologramType type, MaintenanceTab tab = MaintenanceTab.Unassigned) =>
        MapRegistry.ActiveLayout!.Holograms.OfType<TuningHologram>().First(zone => zone.tuningType == type && zone.maintenanceTab == tab);

    /// <summary>
    /// Four seconds of game time pass before the car is moved, so a visit that has just ended
    /// cannot run into the next one. The car takes only the yaw of the station, and the method
    /// returns once the building manager reports it inside.
    /// </summary>
    static void DriveInto(TuningHologram station)
    {
        double start = Clock.Time;
        Until(() => Clock.Time > start + 4, "the car before the last door");
        MapLayoutData.GetWorldPose(station.Transform, out var place, out var rotation);
        Put(place, Engine.Numbers.Maths.ToEuler(rotation).Y);
        Until(() => Buildings.IsInsideBuilding, $"the panel of {station.Name}");
    }

    [Fact]
    public void The_fuel_panel_opens_for_drivers_but_not_on_foot()
    {
        StartGame();
        DriveOut();
        MapLayoutData.GetWorldPose(Find(TuningHologramType.Maintenance, MaintenanceTab.FuelStation).Transform, out var place, out _);
        // The first visit is made with the phone put away, the second with it shown. Driving off
        // in between makes the second visit a new entry.
        for (int visit = 0; visit < 2; visit++)
        {
            CanvasElementsManager.Instance!.SetPhoneUI(visit == 1); // players can drive with it in hand
            Put(place, 0);
            Until(IsOpen, "the panel");
            Put(place + new System.Numerics.Vector3(0, 0, -14), 0);
            Until(static () => !IsOpen(), "the road");
        }

        // ChangeLockState returns the new state: true is locked here, and the second call gives
        // false. The car is not moved after unlocking, so the panel has to open where it already
        // stands.
        Assert.True(Car.ChangeLockState());
        Put(place, 0);
        Until(static () => InfoToast.IsSeen, "why a locked car is not served");
        Assert.False(Car.ChangeLockState());
        Until(IsOpen, "the panel");
        CharacterManager.LocalInstance!.ExitVehicle();
        Until(static () => !IsOpen(), "the panel to close behind the driver");
        // The wait ends either when the panel opens again or after two seconds, and the assertion
        // below tells which it was. Without the time limit, the good case would wait in vain.
        double start = Clock.Time;
        Until(() => IsOpen() || Clock.Time > start + 2, "some steps on foot");
        Assert.False(IsOpen());

        // Before the panel exists, its instance is null, which counts as closed.
        static bool IsOpen() => MaintenancePanelManager.Instance is var panel && panel != null && panel.IsActiveAndEnabled;
    }

    [Fact]
    public void Every_service_building_can_be_entered_used_and_left()
    {
        StartGame();
        DriveOut();
        var car = Car.carManager;
        car.fuelSystem.RefuelFull();
        // Read after the car has been bought, so that the later difference of 200 is the price of
        // the wash alone.
        int cash = CurrencyManager.Cash;

        DriveInto(Find(TuningHologramType.Maintenance, MaintenanceTab.CarWash));
        double opened = Clock.Time;
        Until(() => Clock.Time > opened + 1, "the customer to read");
        // The dirt is added inside the building, just before washing, so the wash has a known 0.8
        // to bring down to 0.
        car.grimeAccumulation.SetGrime(0.8f);
        MaintenancePanelManager.Instance!.SelectTab(MaintenanceTab.CarWash);
        Press("Wash");
        Assert.Equal((0f, cash - 200), (car.carValuesManager.Grime01, CurrencyManager.Cash));
        Until(() => !Buildings.IsInsideBuilding && !TuningDetailsManager.Instance!.IsOpen, "the way out");

        // These two are left without any button: the car is simply put elsewhere, and the panel
        // has to notice.
        foreach (var station in (TuningHologram[])[Find(TuningHologramType.Maintenance, MaintenanceTab.Repair), Find(TuningHologramType.Suspension)])
        {
            DriveInto(station);
            MapLayoutData.GetWorldPose(station.Transform, out var inside, out var facing);
            // The offset is turned by the station's rotation, so the point lies 25 units along the
            // direction the station faces, whatever its heading on the map.
            var street = inside + System.Numerics.Vector3.Transform(new(0, 0, 25), facing);
            Put(street, 0);
            Until(static () => !Buildings.IsInsideBuilding && !TuningDetailsManager.Instance!.IsOpen, "the panel to close behind who is elsewhere");
            // Leaving by the back button puts the car before the door. Here it must stay where it
            // was put, so a second passes before its place is compared. Height is left out, since
            // Put grounds the car.
            double left = Clock.Time;
            Until(() => Clock.Time > left + 1, "a moment on the street");
            Assert.InRange(((WorldOriginManager.WorldFromLocal(Car.Transform.Position) - street) with { Y = 0 }).Length(), 0, 1);
        }

        // Chosen before the visits, so that each exit can be checked for bringing back the
        // interior view.
        CameraManager.Instance!.SwitchToCamera(1);
        foreach (var type in (TuningHologramType[])[TuningHologramType.Suspension, TuningHologramType.Upgrade, TuningHologramType.Customize])
        {
            DriveInto(Find(type));
            // The door is read while the building is still the current one, and compared with the
            // car's place after leaving.
            MapLayoutData.GetWorldPose(Buildings.currentBuilding!.outsideSpawnPoint, out var door, out _);
            Assert.True(TuningDetailsManager.Instance!.IsOpen);
            // Upgrade has one level more than the others. Its way back is store, then parts of the
            // category, then list, then road, which takes three steps back where the others take
            // two.
            if (type == TuningHologramType.Upgrade)
                PersistentReferenceHolder.Instance!.upgradePanel!.Get<UpgradePanelManager>()!.OnCategorySelected((int)UpgradePartType.Turbo);
            PersistentReferenceHolder.ConfirmationPanel.Hide(); // as after a yes
            StoreRouting.NotEnough(CurrencyType.Gold);
            CanvasElementsManager.Instance!.HandleGameplayBack(CanvasElementsManager.GameplayOverlay.Store);
            if (type == TuningHologramType.Upgrade)
            {
                Assert.True(PersistentReferenceHolder.ConfirmationPanel.IsShown, "The step that was too dear is not asked about again");
                CanvasElementsManager.Instance.HandleGameplayBack(CanvasElementsManager.GameplayOverlay.Suspension); // to the list of parts
            }
            Assert.True(TuningDetailsManager.Instance.IsOpen && PersistentMenuBackButton.IsOverRoad, $"No way back from {type} after the store");
            CanvasElementsManager.Instance!.HandleGameplayBack(CanvasElementsManager.GameplayOverlay.Suspension);
            Until(() => !Buildings.IsInsideBuilding && !TuningDetailsManager.Instance.IsOpen, "the way out");
            Assert.True(Car.vehicleVisualChanger.IsInteriorView, $"After {type} the cockpit sounds as if the camera were outside");
            Until(() => ((WorldOriginManager.WorldFromLocal(Car.Transform.Position) - door) with { Y = 0 }).Length() < 0.5f,
                $"the car right before the door of {type}");
        }
        Assert.True(Car.isUsedByLocalPlayer && References.CurrentVehicle.VehicleManager == Car);
        // A locked car is refused by the direct call too, not only at the hologram. It has to be
        // unlocked again before the panel can open below.
        Assert.True(Car.ChangeLockState());
        Assert.False(Buildings.EnterSuspension());

        Assert.False(Car.ChangeLockState());
        CanvasElementsManager.Instance!.OpenSuspensionPanel();
        Assert.True(Buildings.IsInsideBuilding);
        CharacterManager.LocalInstance!.ExitVehicle();
        Until(static () => !Buildings.IsInsideBuilding, "the panel to close behind the driver");
        Assert.True(CanvasElementsManager.Instance.ShowsRoad, "On foot no key opens the map or the menu any more");
    }

    [Fact]
    public void An_open_event_card_closes_when_the_car_enters_a_workshop()
    {
        StartGame();
        DriveOut();
        var screens = OfflineEventUIController.Instance!;
        var ring = MapRegistry.ActiveLayout!.Holograms.OfType<EventHologram>().Single(static ring => ring.EventKey == "Night Shift");
        // Takes the tuning hologram nearest to the ring, of whatever type. For shops at 55, 30 and
        // 80 units, MinBy gives the one at 30, which also meets the limit below.
        var (shop, away) = MapRegistry.ActiveLayout.Holograms.OfType<TuningHologram>()
            .Select(shop => (shop, (shop.Transform.Position - ring.Transform.Position).Length())).MinBy(static pair => pair.Item2);
        // A condition on the map rather than on the game: with a longer way, the card could close
        // because of the distance, and the test would prove nothing about the workshop.
        Assert.True(away < 40, "The card closes on the way already");
        MapLayoutData.GetWorldPose(ring.Transform, out var place, out _);
        Put(place, 0);
        Until(() => screens.entranceView.IsVisible, "the card");
        DriveInto(shop);
        Until(() => !screens.entranceView.IsVisible, "the card to close: Enter, pressed twice, would repair the car and start the event");
    }

    [Fact]
    public void A_player_whose_car_vanishes_in_the_workshop_store_can_return_to_the_road()
    {
        StartGame();
        DriveOut();
        Until(static () => !Focus.HasPanel, "the road to be seen");
        var road = CanvasElementsManager.Instance!;
        // Enters by a direct call with no hologram, so the car can stay where it came out.
        Assert.True(Buildings.EnterUpgrade(null, Car));
        StoreRouting.NotEnough(CurrencyType.Gold);
        // The car goes while the store lies over the workshop. The workshop must close by itself,
        // yet the store has to stay open with its back button, or the player would be stuck.
        RoomRunner.Despawn(Car.NetworkedObject);
        Until(static () => !Buildings.IsInsideBuilding, "the workshop to close");
        Assert.True(CanvasElementsManager.IsStorePanelVisible && PersistentMenuBackButton.IsOverRoad, "No way back from the store");
        Assert.False(road.genericUI!.IsActive, "What the player sees on the road lies under the store");
        double lost = Clock.Time;
        Until(() => Clock.Time > lost + 1, "time to read");
        Tap(Key.Escape);
        // All three must hold together: the road is shown, its display is active again, and the
        // back button is gone.
        Until(() => road.ShowsRoad && road.genericUI.IsActive && !PersistentMenuBackButton.IsOverRoad, "the road");
    }
}
