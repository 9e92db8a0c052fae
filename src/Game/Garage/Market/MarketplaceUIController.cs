using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Economy;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Garage.Market;

/// <summary>Asks the driver whether he sells or buys a car, and tells him what came of it.</summary>
[OnlyOne]
public sealed class MarketplaceUIController : Component
{
    VehicleManager? _activeBuyVehicle;
    Action<bool>? _activeBuyResult;
    (int Price, string Listing) shownOffer;
    Notification? asked;

    public static MarketplaceUIController? Instance => Only<MarketplaceUIController>.Living;

    protected override void Created()
    {
        VehicleManager.ListedCarTaken += Delist;
        VehicleManager.BoughtByLocalPlayer += HandleBought;
        VehicleManager.PurchaseRefused += HandleRefused;
        VehicleManager.OnVehicleRegistered += HangPriceTag;
        foreach (var car in VehicleManager.All) HangPriceTag(car.NetworkedObject, car);
    }

    protected override void Destroyed()
    {
        VehicleManager.ListedCarTaken -= Delist;
        VehicleManager.BoughtByLocalPlayer -= HandleBought;
        VehicleManager.PurchaseRefused -= HandleRefused;
        VehicleManager.OnVehicleRegistered -= HangPriceTag;
    }

    static void HangPriceTag(NetworkedObject networked, VehicleManager car)
    {
        if (car.Get<CarPriceTag>() == null) car.Object.Add<CarPriceTag>(tag => tag.Vehicle = car);
    }

    static void Delist(VehicleManager car) => _ = MarketplaceService.TryDelistAsync(car);

    static void HandleBought(VehicleManager car, int priceCash)
    {
        InfoToast.Show(InfoToast.ToastId.Purchased);
        MarketplaceService.LogPurchase(car.carManager.carValuesManager.ownedCarKey, "player_sell", priceCash);
        OwnedCarSwitchCoordinator.Instance?.RequestEnforceSingleCarAfterPurchase(car);
    }

    static void HandleRefused(VehicleManager car) => InfoToast.Show(InfoToast.ToastId.PurchaseFailed);

    // ---- selling

    public void ShowSellPrompt(VehicleManager vehicle, string title, CurrencyAmount price, Action<bool> answered) => Ask(title, price, answered);

    void Ask(string question, CurrencyAmount price, Action<bool> answered)
    {
        if (NotificationPanel.Instance is not NotificationPanel panel || panel == null) return;
        asked = panel.Show(NotificationType.NotificationYesNoTime1, question, price.ToFormattedString(), NotificationIcon.Money, showDeclineButton: true,
            onAccept: () => answered(true), onDecline: () => answered(false));
    }

    // ---- buying: the question holds for the car and the price that it names

    public void ShowBuyPrompt(VehicleManager vehicle, CurrencyAmount price, Action<bool> answered)
    {
        ClearBuyPrompt();
        (_activeBuyVehicle, _activeBuyResult, shownOffer) = (vehicle, answered, (price.amount, vehicle.SaleListingId));
        vehicle.OnSaleStateChanged += HandleSaleState;
        Ask("Buy this car?", price, isWanted => CloseBuyPrompt(isWanted && IsOfferAsShown()));
    }

    bool IsOfferAsShown()
    {
        bool isSame = _activeBuyVehicle != null && _activeBuyVehicle.IsForSale
            && shownOffer == (_activeBuyVehicle.SalePriceCash, _activeBuyVehicle.SaleListingId);
        if (!isSame) Log.Warn("[MarketplaceUI] Buy confirm ignored: vehicle is no longer for sale.");
        return isSame;
    }

    void HandleSaleState(VehicleManager vehicle)
    {
        if (vehicle.IsForSale) return;
        HideNotice();
        CloseBuyPrompt(false);
    }

    void CloseBuyPrompt(bool isWanted)
    {
        var answered = _activeBuyResult;
        ClearBuyPrompt();
        answered?.Invoke(isWanted);
    }

    void ClearBuyPrompt()
    {
        if (_activeBuyVehicle != null) _activeBuyVehicle.OnSaleStateChanged -= HandleSaleState;
        (_activeBuyVehicle, _activeBuyResult) = (null, null);
    }

    /// <summary>Without an answer.</summary>
    public void HidePrompt()
    {
        HideNotice();
        ClearBuyPrompt();
    }

    void HideNotice() => NotificationPanel.Instance?.TakeBack(asked);
}
