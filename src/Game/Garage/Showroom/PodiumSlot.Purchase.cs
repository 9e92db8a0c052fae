/*
 * Sells the car on the podium and brings it to the buyer. HandleBuyClicked checks the money and
 * asks, and PurchaseAsync then waits for the ground, spends the price, has Mint create the owned
 * car and lets Deliver spawn it. An empty key means that no car is owned yet, and the error
 * handling depends on it.
 */
using Kestrava.Engine;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.Vehicles.OwnedCars;
using Kestrava.Game.World;

namespace Kestrava.Game.Garage.Showroom;

// Buying a car, from the tap on its price until the buyer sits in it. Nothing is paid before the ground there is loaded, and once the car is owned, no failure
// takes it away.
public sealed partial class PodiumSlot
{
    /// <summary>
    /// Held from the start of PurchaseAsync to its finally block, so that a second tap cannot pay
    /// twice.
    /// </summary>
    bool _purchaseInProgress;

    void HandleBuyClicked()
    {
        if (_purchaseInProgress || !offer.TryGetRegistryCar(out var car)) return;
        var price = offer.ResolvePrice(car);
        if (!price.CanAfford())
        {
            StoreRouting.NotEnough(price.type);
            return;
        }
        // Keeps the offer that the dialog shows, so the buyer gets that car even if the slot's
        // offer changes before the answer.
        var shown = offer;
        isAsking = true;
        ConfirmationDialog.Show("ARE YOU SURE YOU WANT TO BUY THIS CAR?", "BUY", "CANCEL", isWanted =>
        {
            isAsking = false;
            if (isWanted) _ = PurchaseAsync(shown);
        }, price, frame => frame.Car(car.carId, 340, owned: "offer", dress: shown.visual is { } looks ? CarDress.Of(looks, car.carId) : null));
    }

    /// <summary>
    /// Looks up the car and price again and tests the flag again, since time passes between the tap
    /// and the answer.
    /// </summary>
    public async Task PurchaseAsync(PodiumCarOffer captured)
    {
        if (_purchaseInProgress || !captured.TryGetRegistryCar(out var car)) return;
        var price = captured.ResolvePrice(car);
        _purchaseInProgress = true;
        bool isPaid = false;
        string key = "";
        try
        {
            var place = purchaseSpawn != null ? purchaseSpawn : Transform;
            MapLayoutData.GetWorldPose(place, out var position, out var rotation);
            var ground = References.WorldStartupCoordinator;
            // The order of this chain matters: a failed warm-up costs nothing, because spending
            // comes after it, and Deliver runs only with a key.
            if (ground != null && !await ground.WarmupAtPositionAsync(position, timeout: -1)) InfoToast.Show(InfoToast.ToastId.PurchaseFailed);
            else if (!(isPaid = price.TrySpend())) StoreRouting.NotEnough(price.type);
            else if ((key = Mint(captured, car, price)).Length > 0)
                await Deliver(key, OwnedCarSpawnService.ComputeSpawnPositionForWorld(key, position, rotation), rotation);
        }
        catch (Exception fault)
        {
            Log.Error($"[PodiumSlot] Purchase of '{car.carId}' broke off: {fault}");
            Log.Report(fault);
            // Money goes back only if it was spent and no key was returned. With a key the buyer
            // keeps the car and is told that it is in the garage.
            if (isPaid && key.Length == 0) CurrencyManager.RefundCurrency(price.type, price.amount);
            InfoToast.Show(key.Length > 0 ? OwnedCarSwitchCoordinator.InYourGarage : InfoToast.MessageFor(InfoToast.ToastId.PurchaseFailed));
        }
        finally
        {
            _purchaseInProgress = false;
        }
    }

    /// <summary>Called in the same frame as the payment, so that one save contains both.</summary>
    string Mint(PodiumCarOffer captured, CarScriptableData car, CurrencyAmount price)
    {
        string key = CarOwnershipManager.TryMintOwnedCarDocument(car, captured.visual, captured.visual is not null, captured.upgrades,
            captured.suspension is not null, captured.suspension ?? default);
        // No exception is thrown here, so the refund of the catch block would not happen. The
        // empty result also stops the delivery.
        if (key.Length == 0)
        {
            CurrencyManager.RefundCurrency(price.type, price.amount);
            InfoToast.Show(InfoToast.ToastId.ActionFailed);
            return "";
        }
        CarOwnershipManager.CompleteOwnedCarAcquisition(key, car);
        MarketplaceService.LogPurchase(key, "podium", price.amount, price.type);
        return key;
    }

    /// <summary>
    /// The car is already owned, so a failure here ends in a message and not in a refund.
    /// </summary>
    async Task Deliver(string key, System.Numerics.Vector3 worldPosition, System.Numerics.Quaternion rotation)
    {
        var podium = WorldOriginManager.WorldFromLocal(Transform.Position);
        // Armed before the spawn, so the sold podium restocks even if the delivery fails.
        if (restock > 0) ArmEmptyRestock();
        var car = await OwnedCarSpawnService.SpawnOwnedCarAsync(key, worldPosition, rotation, registerOwnedCarKey: true, spawnIntangible: true);
        var buyer = CharacterManager.LocalInstance;
        if (car == null || buyer == null || OwnedCarSwitchCoordinator.Instance == null)
        {
            InfoToast.Show(OwnedCarSwitchCoordinator.InYourGarage);
            return;
        }
        buyer.RPC_NotifyPodiumPurchaseDelivery(podium);
        var result = await OwnedCarSwitchCoordinator.Instance.EnforceSingleCarAfterPurchaseAsync(car);
        // The car can disappear during the await, so it is tested a second time.
        if (car == null)
        {
            InfoToast.Show(OwnedCarSwitchCoordinator.InYourGarage);
            return;
        }
        InfoToast.Show(result == OwnedCarSwitchResult.Busy ? "Car switch in progress." : InfoToast.MessageFor(InfoToast.ToastId.Purchased));
        // Ends the intangible state in which the car was spawned, now that the switch has been
        // dealt with.
        car.IsIntangible = false;
        IntangibilityUtility.RequestPhaseFor(car, 1, 0.15f);
        // Only results ordered before Busy let the buyer in. If nobody gets seated, the empty car
        // is allowed to be released.
        if (result < OwnedCarSwitchResult.Busy && buyer != null && TakeTheWheel(buyer, car)) return;
        car.AllowEmptyParkRelease();
    }

    /// <summary>The new car is first seen from the front.</summary>
    static bool TakeTheWheel(CharacterManager buyer, VehicleManager car)
    {
        // The yaw has to be set before entering. If entering fails it is cleared, or it would turn
        // the view at some later follow.
        var view = CameraManager.Instance;
        if (view != null) view.SetNextFollowOrbitYaw(180);
        bool isSeated = buyer.EnterVehicle(car, VehicleManager.DriverSeatIndex);
        if (!isSeated && view != null) view.ClearNextFollowOrbitYaw();
        return isSeated;
    }
}
