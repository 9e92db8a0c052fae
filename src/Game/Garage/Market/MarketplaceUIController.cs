using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Garage.Market;

/// <summary>Asks players whether they want to sell or buy a car, and tells them the result.</summary>
[OnlyOne]
public sealed class MarketplaceUIController : Component
{
    Notification? selling, buying; // both questions can be open at the same time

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

    static void HandleRefused(VehicleManager car, string reason)
    {
        if (reason.Length == 0) InfoToast.Show(InfoToast.ToastId.PurchaseFailed);
        else // the player may be doing something else by now, so the message also says what it is about
            InfoToast.Show(reason == CarDeals.Refusal ? $"Purchase failed.\n{reason}" : reason, sign: Icons.Warning);
    }

    // ---- selling

    public void ShowSellPrompt(string title, CurrencyAmount price, Action<bool> answered, Func<bool> isOpen) =>
        Ask(ref selling, title, price, answered, isOpen);

    static void Ask(ref Notification? asked, string question, CurrencyAmount price, Action<bool> answered, Func<bool> isOpen)
    {
        if (NotificationPanel.Instance is not NotificationPanel panel || panel == null) return;
        panel.TakeBack(asked);
        asked = panel.Show(NotificationType.NotificationYesNoTime1, question, price.ToFormattedString(), NotificationIcon.Money, showDeclineButton: true,
            onAccept: () => answered(true), onDecline: () => answered(false), isOpen: isOpen);
    }

    // ---- buying

    static bool IsInEvent => EventStateController.Instance?.HasActiveSession == true; // a purchase replaces the present car and would end the event

    /// <summary>The question disappears when the car is no longer for sale or its price changes.</summary>
    public void ShowBuyPrompt(VehicleManager vehicle, CurrencyAmount price, Action<bool> answered)
    {
        if (EventStateController.WhyBusy is { } reason)
        {
            InfoToast.Show(reason);
            return;
        }
        string listing = vehicle.SaleListingId;
        Ask(ref buying, "Buy this car?", price, isWanted => answered(isWanted && IsAsShown()), () => IsAsShown() && !TagController.HasTurnedAway);

        bool IsAsShown() => !IsInEvent && vehicle != null && vehicle.IsForSale && (vehicle.SalePriceCash, vehicle.SaleListingId) == (price.amount, listing);
    }
}
