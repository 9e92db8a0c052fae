/*
 * Takes a player from looking at a new car to owning it. PreviewNewCar stores the model, puts it
 * on the stage and opens the question whose button leads to OnBuyCarClicked. That method goes to
 * OnPurchaseConfirmed, directly for the first car or through a dialog for later ones, where the
 * money is spent and the car acquired. Both read currentlyPreviewedCar, so a preview has to come
 * first.
 */
using Kestrava.Engine;
using Kestrava.Game.Analytics;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Garage;

// looking at new cars, and buying one
public sealed partial class CarsPanelManager
{
    /// <summary>
    /// A set, so looking at the same car twice counts once. Its size is reported with a purchase.
    /// </summary>
    readonly HashSet<string> browsedCarIds = [];
    /// <summary>
    /// Set by each preview and cleared after a successful purchase, so that a repeated confirmation
    /// does nothing.
    /// </summary>
    CarScriptableData? currentlyPreviewedCar;

    void PreviewNewCar(GarageCarUIData row, CarScriptableData model)
    {
        currentlyPreviewedCar = model;
        browsedCarIds.Add(model.carId);
        if (Stage != null) Stage.SpawnPreviewCarByIndex(CarRegistryHolder.FindCarIndexById(model.carId));
        ShowFigures(row);
        var badge = ResolveCarCardLockBadge(row, ItemLocks.GetPlayerLevel(), out int level);
        bool looksAtTheFirst = cars[0].CarId == row.CarId;
        // The timer starts only while the first car is chosen, and only for a locked car that is
        // not the first in the list. Any other preview sets it to -1.
        ftueIdleTimer = badge != ItemLockBadge.None && garageManager.IsInitialCarSelection && !looksAtTheFirst ? ftueIdleFallbackDelay : -1;
        var question = Confirmation;
        question.ShowCar(model.store?.GetPrice() ?? CurrencyAmount.None, OnBuyCarClicked, badge, level, model.store);
        question.SetPositionY(AboveCards + 50);
    }

    // ---- what keeps a car from being bought

    /// <summary>While the first car is chosen, cars that are too expensive are locked too, and show their price instead of a level.</summary>
    ItemLockBadge ResolveCarCardLockBadge(GarageCarUIData car, int playerLevel, out int requiredLevel)
    {
        requiredLevel = 0;
        if (car.OwnedCarKey.Length > 0 || !CarRegistryHolder.TryGetCarById(car.CarId, out var model)) return ItemLockBadge.None;
        var badge = model.store is null ? ItemLockBadge.None : ItemLocks.ResolveStoreLockBadge(model.store, playerLevel);
        // Without a store entry the comparison is null == false, which is false, so such a car
        // never counts as too dear. A car that is too dear but has no other lock becomes
        // LevelLocked with level 0, for which CardLine prints the price.
        bool isTooDear = garageManager.IsInitialCarSelection && model.store?.GetPrice().CanAfford() == false;
        if (!isTooDear) requiredLevel = model.store?.requiredLevel ?? 0; // a car that the player can afford shows the level it needs
        else if (badge == ItemLockBadge.None) badge = ItemLockBadge.LevelLocked;
        return badge;
    }

    // ---- buying

    void OnBuyCarClicked()
    {
        if (currentlyPreviewedCar is not { store: { } store } car)
        {
            Log.Error("No car is currently being previewed to buy.");
            return;
        }
        var price = store.GetPrice();
        // The first car is bought without a second question. Whether the money suffices is then
        // decided by TrySpend.
        if (garageManager.IsInitialCarSelection) OnPurchaseConfirmed(true);
        else if (price.CanAfford())
            ConfirmationDialog.Show("ARE YOU SURE YOU WANT TO BUY THIS CAR?", "BUY", "CANCEL", OnPurchaseConfirmed, price, frame => frame.Car(car.carId, 340));
        else StoreRouting.NotEnough(price.type);
    }

    void OnPurchaseConfirmed(bool confirmed)
    {
        if (!confirmed || currentlyPreviewedCar is not { store: { } store } car) return;
        // Checked before any money is spent, so a refusal here needs no refund.
        if (!CarDriveReady.IsReady(car.ToCarValuesData()))
        {
            GameLog.Error($"[CarsPanel] Purchase refused: stock '{car.carId}' is not drive-ready.");
            return;
        }
        var price = store.GetPrice();
        if (!price.TrySpend()) // the money may have been spent on another device
        {
            StoreRouting.NotEnough(price.type);
            return;
        }
        var previewed = References.CurrentVehicle.CarValuesManager;
        string key = CarOwnershipManager.AcquireCarInternal(car, previewed != null ? previewed.CopyLiveVisual() : null, acquirePreviewAppearance: false);
        if (key.Length == 0)
        {
            // The price was already taken above. An empty key means that no car was acquired, so
            // the same amount goes back in the same currency, and the preview stays open.
            CurrencyManager.RefundCurrency(price.type, price.amount);
            InfoToast.Show(InfoToast.ToastId.ActionFailed);
            return;
        }
        TellOfPurchase(car, price);
        currentlyPreviewedCar = null;
        Confirmation.Hide();
        // Puts the owned car on the stage, by its new key, in place of the preview.
        if (Stage != null) Stage.SpawnCarByOwnedKey(key);
        if (garageManager.IsInitialCarSelection) MenuTransitionManager.Instance!.GoToMainMenu();
        else NewCarMoment.Show(key, () => garageManager.EnterGarage(CarGarageManager.GarageState.Owned));
    }

    void TellOfPurchase(CarScriptableData car, CurrencyAmount price)
    {
        int total = UserDetails.Instance?.OwnedCarKeys.Count ?? 0;
        string source = garageManager.IsInitialCarSelection ? GameAnalytics.CarPurchaseSources.Ftue : GameAnalytics.CarPurchaseSources.Garage;
        // The total is read after the car was acquired, so one is taken off to give the number
        // owned before: 3 becomes 2. Max keeps it at 0 when there are no user details.
        GameAnalytics.LogCarPurchase(car.carId, price.type.ToString().ToLowerInvariant(), price.amount, source, Math.Max(total - 1, 0), browsedCarIds.Count, 0);
        AnalyticsContext.SyncTotalCarCount(total);
        garageManager.NoteCarPurchased();
    }
}
