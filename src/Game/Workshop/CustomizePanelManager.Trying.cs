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

// A tap puts a thing on the car. Then it is locked, for sale, or the player's already, and he keeps it or not.
public sealed partial class CustomizePanelManager
{
    const string AdvertPlace = "customization_item";

    PartList? shown;
    int[] equipped = []; // the choices that the saved car wears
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
        bool isOnCar = equipped.Contains(index); // then it comes to another of its places for nothing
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

    /// <summary>What was tried before goes back first: only what is asked about can be kept.</summary>
    void Try(PartList list, int index)
    {
        if (pending is not null && !list.AsksItself) RevertToEquipped(pending);
        partsManager.HighlightSelection(index, scrollIntoView: true);
        list.Preview(index);
        if (list.AsksItself) return;
        if (list.Worn().ToHashSet().SetEquals(equipped))
        {
            ShowEquipped(scrollIntoView: false);
            Propose(null);
            return;
        }
        Propose(new()
        {
            Exchange = Reckon(list), About = list.Choices[index].FullName, IsPart = true, Reverted = list.Reverted,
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

    /// <summary>What is adjusted while a part waits to be bought is kept with it, or goes back with it.</summary>
    void HandleLookChanged(LookChange? change)
    {
        if (pending is not { IsPart: true } part) Propose(change);
        else if (change is not null) (part.Kept, part.Reverted) = (change.Kept, change.Reverted);
    }

    /// <summary>Somebody else may have taken the wheel meanwhile.</summary>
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
                : shown?.Choices.FirstOrDefault(choice => choice.Store == locked)?.Title; // leather calls its finishes otherwise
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

    /// <summary>The question stands behind the advert: whoever closes that early is asked again.</summary>
    void ShowRewardedItemAd(LookChange change)
    {
        Propose(change);
        AdsManager.ShowRewardedAd(AdvertPlace, () =>
        {
            if (pending == change) Keep(change, isPaidByAdvert: true);
        }, () => RevertToEquipped(change));
    }

    /// <summary>From the store, which lay over the workshop: what was too dear is still on the car, and may have been won meanwhile.</summary>
    public void ComeBack()
    {
        if (!initialized) return;
        BeginVisitIfNeeded();
        partsManager.RefreshCounts();
        if (Object.FindInChildren<TexturePresetsUI>() is var patterns && patterns != null) patterns.RefreshLocks();
        if (pending is not null) Propose(pending);
    }

    /// <summary>Locks have opened, and "Buy" may come up where he was about to undo.</summary>
    void HearOfLevel(int before, int now)
    {
        ComeBack();
        Confirmation.ShieldUnread();
    }

    /// <summary>Paid, out of the backpack, and written into the car's save; or all as it was.</summary>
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
        if (isAsked || change.IsPart) MarkCurrentCustomizeTabChanged(purchased: !cost.IsEmpty); // colours are free to play with
        InfoToast.Show(cost.IsEmpty ? InfoToast.ToastId.Equipped : InfoToast.ToastId.Purchased);
        return true;
    }

    void KeepAndCopy(LookChange change)
    {
        var putCopy = change.Duplicate!();
        if (Keep(change)) putCopy();
    }

    /// <summary>Money does not come back, and one tap may mean a whole group.</summary>
    void AskToRemove()
    {
        if (pending is not { Remove: not null } change) return;
        Propose(change); // it stays in hand
        ConfirmationDialog.Show("Remove from the car?", "Remove", "Cancel", isSure =>
        {
            if (isSure && pending == change) Remove(change);
        });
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
        change.Reverted?.Invoke(); // it is still on the car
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

    /// <summary>The player turns to something else, perhaps in the middle of a pull, of which nobody has been told yet.</summary>
    void DropPreview()
    {
        if (pending is not null) RevertToEquipped(pending);
        else if (LocalSaveJsonSerializer.Serialize(carValuesManager!.CopyLiveVisual()) != LocalSaveJsonSerializer.Serialize(initialVisualData))
            carValuesManager.ApplyVisualData(initialVisualData, notify: true);
        Confirmation.Hide();
    }
}
