using Kestrava.Engine.Rooms;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;

namespace Kestrava.Game.Vehicles;

/// <summary>Who may do what to a car.</summary>
public static class VehicleTuningAccess
{
    /// <summary>
    /// Filling up, washing, changing the oil: for anyone who drives the car. Not while a sale is open, as the car may already belong to the buyer.
    /// </summary>
    public static bool CanDriverService(VehicleManager? vehicle) => ValuesOf(vehicle) is var values && values != null && !CarDeals.IsOpen(values.ownedCarKey)
        && (GameState.IsInMenu || IsDriven(vehicle!));

    /// <summary>Changing the car itself: only for its owner, while driving it. Not while a sale is open, as the buyer must get the car as agreed.</summary>
    public static bool CanOwnerTune(VehicleManager? vehicle)
    {
        var values = ValuesOf(vehicle);
        if (values != null && CarDeals.IsOpen(values.ownedCarKey))
        {
            InfoToast.Because("This car is being sold.");
            return false;
        }
        return values != null && values.CanEdit && values.IsLiveDriveReady && (GameState.IsInMenu || IsDriven(vehicle!));
    }

    /// <summary>True if a call came from the player at the wheel.</summary>
    public static bool IsDriverSource(VehicleManager? vehicle, PlayerRef source)
    {
        if (vehicle == null || !vehicle.HasSpawned || source.IsNone) return false;
        var driver = vehicle.DriverNetworkObject;
        return driver != null && driver.InputAuthority == source;
    }

    /// <summary>On the road, a car that is locked or for sale cannot be serviced or changed, not even by its owner.</summary>
    static CarValuesManager? ValuesOf(VehicleManager? vehicle) =>
        vehicle == null || !GameState.IsInMenu && (!vehicle.HasSpawned || vehicle.IsLocked || vehicle.IsForSale) ? null : vehicle.carManager.carValuesManager;

    static bool IsDriven(VehicleManager vehicle) => vehicle.isUsedByLocalPlayer && vehicle.HasRuntimeStateAuthority;
}
