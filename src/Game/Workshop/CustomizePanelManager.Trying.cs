using Kestrava.Game.Adverts;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Workshop.Colors;

namespace Kestrava.Game.Workshop;

// Previews: a tap puts an item on the car at once, then the player buys it, keeps it or undoes it.
public sealed partial class CustomizePanelManager
{
    const string AdvertPlace = "customization_item";

    PartList? shown;
    int[] equipped = []; // indices of the choices on the car as it is saved
    LookChange? pending;

    // ---- lists

    void ShowList(PartList list)
    {
        (shown, equipped) = (list, [.. list.Worn()]);
        partsManager.PopulateList(list.Choices.Count, index => Describe(list, index), index => Try(list, index), list.Headers);
        ShowEquipped(scrollIntoView: true);
    }

    ListItem Describe(PartList list, int index)
    {
        var choice = list.Choices[index];
        var item = choice.Store;
        bool isOnCar = equipped.Contains(index); // then using it in another place on the car is free
        int price = isOnCar ? 0 : PartExchange.GetDisplayPrice(item) + choice.Price;
        return new(choice.Title, choice.Photo != null ? choice.Photo : ItemPhoto.Of(item))
        {
            Tier = item is { hideTierInfo: false } ? item.tier : null,
            Price = price, Currency = item?.currency ?? CurrencyType.Cash,
            Lock = isOnCar ? ItemLockBadge.None : ItemLocks.ResolveLockBadge(choice.LockedBy ?? item), Level = (choice.LockedBy ?? item)?.requiredLevel ?? 0,
            IsOwned = price < 1, Count = InventoryService.GetCount(item),
            ForAdvert = item is { allowRewardedPurchase: true } && !list.IsNeverForAdvert && AdsManager.IsRewardedAdAvailable,
            IsHidden = !CarSpecificCosmeticIndex.IsForModel(item, carValuesManager!.carId) && item is not null && !isOnCar,
            Remove = choice.Remove, Sign = choice.Sign,
        };
    }

    void ShowEquipped(bool scrollIntoView)
    {
        var marked = shown!.Marked?.Invoke() ?? equipped;
        partsManager.UpdateEquippedItems(marked, scrollIntoView);
        partsManager.HighlightSelections(marked, scrollIntoView);
    }

    /// <summary>Undoes the previous preview first, because only the item in question can be kept. Free adjustments stay.</summary>
    void Try(PartList list, int index)
    {
        var repeat = pending?.Repeat;
        if (pending is not null && !list.AsksItself) RevertToEquipped(pending);
        repeat?.Invoke();
        partsManager.HighlightSelection(index, scrollIntoView: true);
        list.Preview(index);
        if (list.AsksItself) return;
        if (list.Worn().ToHashSet().SetEquals(equipped))
        {
            ShowEquipped(scrollIntoView: false);
            Propose(pending);
            return;
        }
        Propose(new()
        {
            Exchange = Reckon(list), About = list.Choices[index].FullName, IsPart = true, AsksAlways = repeat is not null,
            Kept = pending?.Kept, Reverted = pending?.Reverted ?? list.Reverted, Repeat = repeat,
        });
    }

    PartExchange Reckon(PartList list)
    {
        int[] worn = [.. list.Worn()];
        var exchange = new PartExchange();
        foreach (int added in worn.Except(equipped)) exchange.Take(list.Choices[added].Store);
        foreach (int removed in equipped.Except(worn)) exchange.Return(list.Choices[removed].Store);
        return exchange;
    }

    /// <summary>Adjustments made while a previewed part awaits an answer are kept or undone together with it.</summary>
    void HandleLookChanged(LookChange? change)
    {
        if (pending is not { IsPart: true } part)
        {
            Propose(change);
            return;
        }
        (part.Repeat, part.AsksAlways) = (change?.Repeat, change is { AsksAlways: true });
        if (change is not null) (part.Kept, part.Reverted) = (change.Kept, change.Reverted);
    }

    /// <summary>Another player may have taken the wheel since the workshop was opened.</summary>
    static bool CanCommitCurrentVehicle() => VehicleTuningAccess.CanOwnerTune(References.CurrentVehicle.VehicleManager);

    // ---- one question at a time

    void Propose(LookChange? change)
    {
        pending = change;
        var question = Confirmation;
        if (change is null)
        {
            question.Hide();
            return;
        }
        var (exchange, cost) = (change.Exchange, change.Exchange.Cost);
        if (exchange.Locked is { } locked)
        {
            var badge = ItemLocks.ResolveLockBadge(locked);
            string? source = badge == ItemLockBadge.CrateLocked ? ConfirmationPanelController.GetCrateSourceText(locked) : null;
            string? title = change.IsPart ? null
                : shown?.Choices.FirstOrDefault(choice => choice.Store == locked)?.Title; // leather has its own names for finishes
            question.ShowLocked(badge, locked.requiredLevel, () => RevertToEquipped(change), source, about: title ?? locked.displayName);
        }
        else if (cost.IsEmpty && !exchange.UsesUpAnItem && !change.AsksAlways) Keep(change, isAsked: false);
        else if (exchange.ForAdvert is not null && shown?.IsNeverForAdvert != true && AdsManager.IsRewardedAdAvailable)
            question.ShowRewarded(() => ShowRewardedItemAd(change), () => RevertToEquipped(change), change.About);
        else
            question.Show(() => Keep(change), change.Remove is null ? () => RevertToEquipped(change) : AskToRemove,
                cost.IsEmpty ? "" : cost.ToFormattedString(), change.About, () => CurrencyManager.HasEnough(cost),
                change.Duplicate is null ? null : () => KeepAndCopy(change), removes: change.Remove is not null);
    }

    /// <summary>Keeps the question open behind the advert, so that it is still there if the player closes the advert early.</summary>
    void ShowRewardedItemAd(LookChange change)
    {
        Propose(change);
        AdsManager.ShowRewardedAd(AdvertPlace, () =>
        {
            if (pending == change) Keep(change, isPaidByAdvert: true);
        }, () => RevertToEquipped(change));
    }

    /// <summary>
    /// Called when the store over the workshop closes. The preview is still on the car, and the player may now have the money or may have won the item.
    /// </summary>
    public void ComeBack()
    {
        if (!initialized) return;
        BeginVisitIfNeeded();
        partsManager.RefreshCounts();
        if (Object.FindInChildren<TexturePresetsUI>() is var patterns && patterns != null) patterns.RefreshLocks();
        if (pending is not null) Propose(pending);
    }

    /// <summary>A new level opens locks.</summary>
    void HearOfLevel(int before, int now) => ComeBack();

    /// <summary>Pays, takes the item from the inventory and saves the car, or reverts the change if that fails.</summary>
    bool Keep(LookChange change, bool isPaidByAdvert = false, bool isAsked = true)
    {
        var cost = change.Exchange.Cost;
        if (!isPaidByAdvert && !CurrencyManager.HasEnough(cost))
        {
            Confirmation.Hide();
            StoreRouting.NotEnough(cost);
            return false;
        }
        if (!CanCommitCurrentVehicle()
            || !change.Exchange.TryComplete(carValuesManager!.ownedCarKey, change.Commit ?? carValuesManager.CommitAppearanceFromLive, isPaidByAdvert))
        {
            RevertToEquipped(change);
            InfoToast.Show(InfoToast.ToastId.ActionFailed);
            return false;
        }
        pending = null;
        TakeAsSaved();
        Confirmation.Hide();
        change.Kept?.Invoke();
        equipped = [.. shown!.Worn()];
        partsManager.RefreshCounts();
        ShowEquipped(scrollIntoView: false);
        if (isAsked || change.IsPart) MarkCurrentCustomizeTabChanged(purchased: !cost.IsEmpty); // free changes kept without a question do not count
        InfoToast.Show(cost.IsEmpty ? InfoToast.ToastId.Equipped : InfoToast.ToastId.Purchased);
        return true;
    }

    void KeepAndCopy(LookChange change)
    {
        var putCopy = change.Duplicate!();
        if (Keep(change)) putCopy();
    }

    /// <summary>Asks first, because there is no refund and the selection may be a whole group.</summary>
    void AskToRemove()
    {
        if (pending is not { Remove: not null } change) return;
        Propose(change); // keeps the strip open behind the dialog
        ConfirmationDialog.Show("Remove from the car?", "Remove", "Cancel", isSure =>
        {
            if (isSure && pending == change) Remove(change);
        }, isLoss: true);
    }

    void Remove(LookChange change)
    {
        pending = null;
        Confirmation.Hide();
        if (CanCommitCurrentVehicle() && change.Remove!())
        {
            TakeAsSaved();
            MarkCurrentCustomizeTabChanged(purchased: false);
            return;
        }
        change.Reverted?.Invoke(); // not saved, so the item is still on the car
        InfoToast.Show(InfoToast.ToastId.ActionFailed);
    }

    void RevertToEquipped(LookChange change)
    {
        if (pending != change) return;
        pending = null;
        carValuesManager!.ApplyVisualData(initialVisualData, notify: true);
        change.Reverted?.Invoke();
        ShowEquipped(scrollIntoView: false);
    }

    /// <summary>Undoes previews when the player turns to something else, including a slider drag that has not been reported yet.</summary>
    void DropPreview()
    {
        if (pending is not null) RevertToEquipped(pending);
        else if (LocalSaveJsonSerializer.Serialize(carValuesManager!.CopyLiveVisual()) != LocalSaveJsonSerializer.Serialize(initialVisualData))
            carValuesManager.ApplyVisualData(initialVisualData, notify: true);
        Confirmation.Hide();
    }
}
