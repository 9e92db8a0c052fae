using Kestrava.Game.Economy;

namespace Kestrava.Game.Workshop;

/// <summary>
/// What comes onto a car and what comes off it, with its price as things are now: what waits to be bought may be won in a crate meanwhile. Wallet, backpack
/// and the car's save change together, or none of them does.
/// </summary>
public sealed class PartExchange
{
    readonly List<StoreItem> taken = [];
    readonly List<StoreItem> returned = [];
    CurrencyCostBundle fees; // besides the things

    /// <summary>Each with how many of its kind come before it.</summary>
    IEnumerable<(StoreItem Item, int AlreadyTaken)> Taken => taken.Select((item, index) => (item, taken.Take(index).Count(other => other == item)));

    public CurrencyCostBundle Cost
    {
        get
        {
            var cost = fees;
            foreach (var (item, alreadyTaken) in Taken)
                cost.Add(item.ownership == OwnershipModel.Licensed ? CurrencyType.Cash : item.currency, GetDisplayPrice(item, alreadyTaken));
            return cost;
        }
    }

    /// <summary>How the backpack changes, besides what comes off the car.</summary>
    IEnumerable<(StoreItem Item, int Amount)> Backpack => Taken
        .Select(static one => (one.Item, (one.Item.ownership, IsNew: InventoryService.GetCount(one.Item) <= one.AlreadyTaken) switch
        {
            (OwnershipModel.ReusablePart or OwnershipModel.Consumable, IsNew: false) => -1,
            (OwnershipModel.Permanent or OwnershipModel.UpgradeToken or OwnershipModel.Car, IsNew: true) => 1,
            _ => 0,
        }));

    /// <summary>Something of the backpack is gone for good.</summary>
    public bool UsesUpAnItem => Backpack.Any(static change => change is { Amount: < 0, Item.ownership: OwnershipModel.Consumable });

    /// <summary>The thing for which the player must wait longest.</summary>
    public StoreItem? Locked => taken.Where(static item => ItemLocks.ResolveLockBadge(item) != ItemLockBadge.None).MaxBy(static item => item.requiredLevel);

    /// <summary>What an advert can pay for: one thing alone.</summary>
    public StoreItem? ForAdvert => taken is [{ allowRewardedPurchase: true } only] && !Cost.IsEmpty ? only : null;

    /// <summary>Comes onto the car: out of the backpack, or bought.</summary>
    public PartExchange Take(StoreItem? item)
    {
        if (item is not (null or { ownership: OwnershipModel.StockDefault })) taken.Add(item);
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
        fees.Add(currency, amount);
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
        (isPaidByAdvert || CurrencyManager.HasEnough(Cost)) && CarPurchase.TryComplete(ownedCarKey, () => Pay(isPaidByAdvert), commit);

    void Pay(bool isPaidByAdvert)
    {
        var backpack = Backpack.ToArray(); // as it is before anything changes
        if (!isPaidByAdvert) CurrencyManager.TryRemoveCurrency(Cost);
        foreach (var item in returned) InventoryService.Add(item, 1);
        foreach (var (item, amount) in backpack)
        {
            if (amount > 0) InventoryService.Add(item, amount);
            else InventoryService.TryConsume(item, -amount);
        }
    }
}
