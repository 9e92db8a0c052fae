/*
 * Opens a sell question when the local player's own car enters the hologram, and lists the car in
 * the room if the answer is yes. The field _activeVehicle ties it together: it is set just before
 * the question is shown, and the question counts as open only while it still holds that car.
 * Leaving, despawning and disabling all clear it through Leave, which closes the question.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Game.CarValues;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Garage.Market;

/// <summary>Asks players who stop here in their own car whether they want to sell it.</summary>
public sealed class CarSellHologram : HologramObject
{
    public string promptTitle = "Sell this car?";

    const string Tag = "[Marketplace][SellHologram]";
    const float OfferReach = 8; // metres

    VehicleManager? _activeVehicle; // the one that is being asked about

    protected override void Enabled() => VehicleManager.OnVehicleDespawned += Leave;

    protected override void Disabled()
    {
        base.Disabled();
        VehicleManager.OnVehicleDespawned -= Leave;
        // Without this the question would stay open with no hologram behind it.
        if (_activeVehicle != null) Leave(_activeVehicle);
    }

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        base.OnHologramEnter(character, vehicle);
        var prompts = MarketplaceUIController.Instance;
        // A second car is ignored while the first one is still being asked about.
        if (vehicle == null || prompts == null || _activeVehicle != null || !vehicle.IsOwnedByLocalPlayer) return;
        if (!GarageCarDataUtility.HasAtLeastTwoOwnedCars())
        {
            if (HasOffer) return; // the player has come to look at that one
            Log.Warn($"{Tag} Sell blocked: player only has one owned car.");
            InfoToast.Show("You cannot sell your only car.");
            return;
        }
        if (NetworkConnectionManager.Instance?.IsSingleplayer == true)
        {
            InfoToast.Show("Nobody is here to buy your car.");
            return;
        }
        _activeVehicle = vehicle;
        // The price is worked out once, so the car is listed for exactly what the question showed.
        var salePrice = MarketplaceService.GetFairPrice(vehicle);
        GameLog.Info($"{Tag} Entered. vehicle='{vehicle.Name}', price={salePrice.amount}");
        prompts.ShowSellPrompt(promptTitle, salePrice, isWanted =>
        {
            _activeVehicle = null;
            GameLog.Info(isWanted ? $"{Tag} Accepted sell for vehicle='{vehicle.Name}'" : $"{Tag} Declined/timeout.");
            // The answer can come after the car has gone, hence the second null check.
            if (isWanted && vehicle != null) MarketplaceService.TryListCurrentOwnedVehicleForLobbySale(vehicle, salePrice);
        }, isOpen: () => _activeVehicle != null && _activeVehicle == vehicle);
    }

    /// <summary>
    /// Counts a car for sale at 7.9 metres, but not one at exactly 8.
    /// </summary>
    bool HasOffer => VehicleManager.All.Any(car => car.IsForSale && Vector3.Distance(car.Transform.Position, Transform.Position) < OfferReach);

    public override void OnHologramExit(CharacterManager? character, VehicleManager? vehicle)
    {
        base.OnHologramExit(character, vehicle);
        if (vehicle != null) Leave(vehicle);
    }

    void Leave(VehicleManager vehicle)
    {
        // The comparison matters: another car that leaves or despawns must not close the question
        // about this one.
        if (_activeVehicle == vehicle) _activeVehicle = null;
    }
}
