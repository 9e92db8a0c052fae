/*
 * Decides whether a tier of the open part is owned, locked or for sale, and carries out buying and
 * equipping. Approve takes one of three routes: equip, pay with tokens, or pay the price in its
 * currency. Each route relies on Fit, which changes currentCarUpgradesData, has it written to the
 * save and puts the old data back on failure. After success the step cards are rebuilt and a tier
 * is selected again. The methods work on selectedUpgrade, so a part has to be open.
 */
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Garage;

// prices, locks, and buying a tier: either it is paid for and written into the car's save, or nothing changes
public sealed partial class UpgradePanelManager
{
    /// <summary>
    /// A tier without a store item, or a null entry, counts as owned without any purchase.
    /// </summary>
    bool IsTierOwned(int tier) => selectedUpgrade!.tiers[tier]?.store is null || currentCarUpgradesData.HasPurchasedTier(selectedUpgrade.partType, tier);

    /// <summary>
    /// Looks only at the tier directly below: with 0 and 1 owned and 2 not, 2 can be bought and 3
    /// is locked. Tier 0 is never locked by order.
    /// </summary>
    bool IsTierLocked(int tier) => selectedUpgrade!.isSequential && tier >= 1 && !IsTierOwned(tier - 1);

    /// <summary>Finds the price, which depends on the car's tier. True without a price if the upgrade tier is free.</summary>
    bool TryResolveUpgradeEconomy(UpgradeDefinition.TierInfo? info, out UpgradeDefinition.CarTierEconomy? economy)
    {
        economy = null;
        if (info?.store is null) return true;
        if (Values!.carScriptableData?.store is not { } car)
        {
            Log.Error("[UpgradePanelManager] Cannot resolve upgrade economy: current car has no StoreItem tier.");
            return false;
        }
        if (info.TryGetEconomy(car.tier, out economy)) return true;
        Log.Error($"[UpgradePanelManager] Missing {car.tier} car-tier economy for "
            + $"{selectedUpgrade?.upgradeName ?? "unknown upgrade"} / {info.store.displayName}.");
        return false;
    }

    /// <summary>
    /// Ownership comes first, then the crate lock, then the level, so the first reason that applies
    /// is the one shown. A store item without a price for this car's tier also gives CrateLocked.
    /// With a required level of 12, a player at 11 gets LevelLocked and one at 12 gets None.
    /// </summary>
    static ItemLockBadge ResolveStoreLockBadge(StoreItem? store, UpgradeDefinition.CarTierEconomy? economy, bool hasEconomy, bool isOwned)
    {
        if (isOwned || store is null) return ItemLockBadge.None;
        bool isToBeFound = store is { scope: StoreScope.Global, requiresPreOwnership: true }
            || store.acquisition == StoreAcquisition.Crate && economy is { price: 0 };
        if (!hasEconomy || isToBeFound && !InventoryService.IsPreOwned(store)) return ItemLockBadge.CrateLocked;
        return EconomyDebugOptions.DisableLevelLocks || ItemLocks.GetPlayerLevel() >= (economy?.requiredLevel ?? 0)
            ? ItemLockBadge.None : ItemLockBadge.LevelLocked;
    }

    void Approve(int tier)
    {
        // The cast turns a negative index into a huge number, so one comparison rejects both -1
        // and an index past the end.
        if (selectedUpgrade is null || (uint)tier >= (uint)selectedUpgrade.tiers.Count) return;
        if (IsTierOwned(tier)) EquipUpgrade(tier);
        else if (TryResolveUpgradeEconomy(selectedUpgrade.tiers[tier], out var economy) && economy is { currency: CurrencyType.Token, price: > 0 })
            ApplyUpgradeWithToken(tier, selectedUpgrade.partToken, economy.price);
        else BuyUpgrade(tier);
    }

    /// <summary>
    /// Needs an open part and an index within its tiers, which Approve checks beforehand. Payment
    /// and fitting go to TryComplete as two callbacks, and FinishPurchase runs only if it returns
    /// true.
    /// </summary>
    public void BuyUpgrade(int tierIndex)
    {
        if (!CanModifyCurrentVehicle() || !TryResolveUpgradeEconomy(selectedUpgrade!.tiers[tierIndex], out var economy)) return;
        // A free tier becomes 0 Cash and takes the same route as a paid one; only the toast
        // differs.
        var price = new CurrencyAmount(economy?.price ?? 0, economy?.currency ?? CurrencyType.Cash);
        if (!price.CanAfford()) StoreRouting.NotEnough(price.type);
        else if (CarPurchase.TryComplete(Values!.ownedCarKey, () => price.TrySpend(), () => Fit(tierIndex)))
            FinishPurchase(tierIndex, price.amount >= 1 ? InfoToast.ToastId.Purchased : InfoToast.ToastId.Equipped);
    }

    public void ApplyUpgradeWithToken(int tierIndex, StoreItem? token, int tokensNeeded)
    {
        if (!CanModifyCurrentVehicle() || token is null || tokensNeeded <= 0) return;
        if (!InventoryService.Has(token, tokensNeeded)) StoreRouting.NotEnough(CurrencyType.Token);
        else if (CarPurchase.TryComplete(Values!.ownedCarKey, () => InventoryService.TryConsume(token, tokensNeeded), () => Fit(tierIndex)))
            FinishPurchase(tierIndex, InfoToast.ToastId.Purchased);
    }

    public void EquipUpgrade(int tierIndex)
    {
        if (!CanModifyCurrentVehicle() || !Fit(tierIndex)) return;
        MarkSelectedUpgradeChanged(purchased: false);
        InfoToast.Show(InfoToast.ToastId.Equipped);
        SetupUpgradesForCategory();
        OnTierSelected(tierIndex);
    }

    void FinishPurchase(int tier, InfoToast.ToastId toast)
    {
        MarkSelectedUpgradeChanged(purchased: true);
        InfoToast.Show(toast);
        // Has to be read before the rebuild, which empties steps and would make the test fail.
        bool isOnStep = Focus.Current is Button here && steps.Contains(here);
        SetupUpgradesForCategory();
        // If tiers 0 to 2 are owned after this purchase, a sequential part moves on to 3. With
        // nothing left to buy, FirstUnboughtTier gives -1 and the bought tier stays shown.
        int shown = selectedUpgrade!.isSequential && FirstUnboughtTier() is > 0 and var next ? next : tier; // without an order, the next could be a lower tier
        if (isOnStep) Focus.Set(steps[shown]); // the next press buys what is shown
        OnTierSelected(shown);
    }

    /// <summary>
    /// Writes the tier into the car's save and applies it to the live car. If that fails, everything stays as it was, with a message to the player.
    /// </summary>
    bool Fit(int tier)
    {
        // Copied before both changes, so putting it back undoes the purchase entry and the
        // equipped tier together.
        var before = currentCarUpgradesData.Clone();
        currentCarUpgradesData.AddPurchasedTier(selectedUpgrade!.partType, tier, Random.Shared.NextInt64());
        currentCarUpgradesData.SetEquippedTier(selectedUpgrade.partType, tier);
        if (ApplyUpgradesAndPatchDocument()) return true;
        currentCarUpgradesData = before;
        InfoToast.Show(InfoToast.ToastId.ActionFailed);
        return false;
    }

    bool ApplyUpgradesAndPatchDocument()
    {
        var values = Values!;
        if (values.carScriptableData is not { } car) return false;
        // Performance is worked out on fresh values and then copied into the document's own,
        // whereas previews start from the saved values.
        var upgraded = Database.ApplyUpgradesToCar(new(), currentCarUpgradesData, car);
        CarValuesData? written = null;
        bool isWritten = CarJsonHandler.TryPatchDocument(values.ownedCarKey, document =>
        {
            document.upgrades = currentCarUpgradesData.Clone();
            UpgradeDatabase.CopyUpgradePerformance(document.carValues, upgraded);
            document.NoteChosenBuild();
            written = document.carValues;
        }, createIfMissing: false);
        // The patch callback has set written by the time the patch reports success; the live car
        // takes over the values only then.
        if (isWritten) values.ApplyUpgradeDocument(written!);
        else Log.Error($"[UpgradePanelManager] Cannot apply upgrades: document patch failed for {values.ownedCarKey}");
        return isWritten;
    }
}
