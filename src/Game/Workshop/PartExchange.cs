using Kestrava.Game.Economy;

namespace Kestrava.Game.Workshop;

/// <summary>
/// What comes onto a car and what comes off it, with its price. Wallet, backpack and the car's save change together, or none of them does.
/// </summary>
public sealed class PartExchange
{
    readonly List<StoreItem> taken = [];
    readonly List<StoreItem> returned = [];
    readonly List<(StoreItem Item, int Amount)> backpack = []; // how it changes besides
    CurrencyCostBundle cost;

    public CurrencyCostBundle Cost => cost;

    /// <summary>Something of the backpack is gone for good.</summary>
    public bool UsesUpAnItem { get; private set; }

    /// <summary>The first thing that the player may not have yet.</summary>
    public StoreItem? Locked => taken.Find(static item => ItemLocks.ResolveLockBadge(item) != ItemLockBadge.None);

    /// <summary>What an advert can pay for: one thing alone.</summary>
    public StoreItem? ForAdvert => taken is [{ allowRewardedPurchase: true } only] && !cost.IsEmpty ? only : null;

    /// <summary>Comes onto the car: out of the backpack, or bought.</summary>
    public PartExchange Take(StoreItem? item)
    {
        if (item is null or { ownership: OwnershipModel.StockDefault }) return this;
        int alreadyTaken = taken.Count(other => other == item);
        taken.Add(item);
        cost.Add(item.ownership == OwnershipModel.Licensed ? CurrencyType.Cash : item.currency, GetDisplayPrice(item, alreadyTaken));
        bool isNew = InventoryService.GetCount(item) <= alreadyTaken;
        switch (item.ownership)
        {
            case OwnershipModel.ReusablePart or OwnershipModel.Consumable when !isNew:
                backpack.Add((item, -1));
                UsesUpAnItem |= item.ownership == OwnershipModel.Consumable;
                break;
            case OwnershipModel.Permanent or OwnershipModel.UpgradeToken or OwnershipModel.Car when isNew:
                backpack.Add((item, 1));
                break;
        }
        return this;
    }

    /// <summary>Comes off the car. Only parts can be used again.</summary>
    public PartExchange Return(StoreItem? item)
    {
        if (item is { ownership: OwnershipModel.ReusablePart }) returned.Add(item);
        return this;
    }

    public PartExchange Charge(CurrencyType currency, int amount)
    {
        cost.Add(currency, amount);
        return this;
    }

    /// <summary>What it takes to put a thing on a car now. Licensed ones cost their fee each time.</summary>
    public static int GetDisplayPrice(StoreItem? item, int alreadyTaken = 0) => item switch
    {
        null or { ownership: OwnershipModel.StockDefault } => 0,
        { ownership: OwnershipModel.Licensed } => EconomyEquipFee.GetFee(item),
        _ => InventoryService.GetCount(item) > alreadyTaken ? 0 : item.price,
    };

    /// <param name="commit">writes the car's save; false leaves wallet and backpack as they were too</param>
    public bool TryComplete(string ownedCarKey, Func<bool> commit, bool isPaidByAdvert = false) =>
        (isPaidByAdvert || CurrencyManager.HasEnough(cost)) && backpack.TrueForAll(static change => InventoryService.Has(change.Item, -change.Amount))
        && CarPurchase.TryComplete(ownedCarKey, () => Pay(isPaidByAdvert), commit);

    void Pay(bool isPaidByAdvert)
    {
        if (!isPaidByAdvert) CurrencyManager.TryRemoveCurrency(cost);
        foreach (var item in returned) InventoryService.Add(item, 1);
        foreach (var (item, amount) in backpack)
        {
            if (amount > 0) InventoryService.Add(item, amount);
            else InventoryService.TryConsume(item, -amount);
        }
    }
}
