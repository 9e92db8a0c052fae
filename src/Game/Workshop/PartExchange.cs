using Kestrava.Game.Economy;

namespace Kestrava.Game.Workshop;

/// <summary>
/// The items that go onto a car and come off it. The price is computed anew each time, because an item may be won in a crate while it waits to be bought.
/// Money, inventory and the car's save change together or not at all.
/// </summary>
public sealed class PartExchange
{
    readonly List<StoreItem> taken = [];
    readonly List<StoreItem> returned = [];
    CurrencyCostBundle fees; // on top of the items' prices

    /// <summary>Each item with the number of identical ones before it.</summary>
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

    /// <summary>Changes to the inventory, except for what comes off the car.</summary>
    IEnumerable<(StoreItem Item, int Amount)> Backpack => Taken
        .Select(static one => (one.Item, (one.Item.ownership, IsNew: InventoryService.GetCount(one.Item) <= one.AlreadyTaken) switch
        {
            (OwnershipModel.ReusablePart or OwnershipModel.Consumable, IsNew: false) => -1,
            (OwnershipModel.Permanent or OwnershipModel.UpgradeToken or OwnershipModel.Car, IsNew: true) => 1,
            _ => 0,
        }));

    /// <summary>A consumable from the inventory will be used up.</summary>
    public bool UsesUpAnItem => Backpack.Any(static change => change is { Amount: < 0, Item.ownership: OwnershipModel.Consumable });

    /// <summary>Of the locked items, the one with the highest required level.</summary>
    public StoreItem? Locked => taken.Where(static item => ItemLocks.ResolveLockBadge(item) != ItemLockBadge.None).MaxBy(static item => item.requiredLevel);

    /// <summary>The item that an advert can pay for, which must be the only one.</summary>
    public StoreItem? ForAdvert => taken is [{ allowRewardedPurchase: true } only] && !Cost.IsEmpty ? only : null;

    /// <summary>Adds an item that goes onto the car, from the inventory or bought.</summary>
    public PartExchange Take(StoreItem? item)
    {
        if (item is not (null or { ownership: OwnershipModel.StockDefault })) taken.Add(item);
        return this;
    }

    /// <summary>Adds an item that comes off the car. Only reusable parts return to the inventory.</summary>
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

    /// <summary>The current price of putting an item on a car. Licensed items cost their fee each time.</summary>
    public static int GetDisplayPrice(StoreItem? item, int alreadyTaken = 0) => item switch
    {
        null or { ownership: OwnershipModel.StockDefault } => 0,
        { ownership: OwnershipModel.Licensed } => EconomyEquipFee.GetFee(item),
        _ => InventoryService.GetCount(item) > alreadyTaken ? 0 : item.price,
    };

    /// <param name="commit">writes the car's save; if it returns false, money and inventory do not change either</param>
    public bool TryComplete(string ownedCarKey, Func<bool> commit, bool isPaidByAdvert = false) =>
        (isPaidByAdvert || CurrencyManager.HasEnough(Cost)) && CarPurchase.TryComplete(ownedCarKey, () => Pay(isPaidByAdvert), commit);

    void Pay(bool isPaidByAdvert)
    {
        var backpack = Backpack.ToArray(); // computed before anything changes
        if (!isPaidByAdvert) CurrencyManager.TryRemoveCurrency(Cost);
        foreach (var item in returned) InventoryService.Add(item, 1);
        foreach (var (item, amount) in backpack)
        {
            if (amount > 0) InventoryService.Add(item, amount);
            else InventoryService.TryConsume(item, -amount);
        }
    }
}
