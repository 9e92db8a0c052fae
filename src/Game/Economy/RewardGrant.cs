using Kestrava.Engine.Interface;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Economy;

public enum RewardKind { Cash, Gold, Gem, Token, StoreItem, Car }

/// <summary>One thing that a player is given.</summary>
public record struct RewardGrant
{
    public RewardKind kind;
    public int amount; // of money or items; a car is one
    public StoreItem? storeItem;
    public CarScriptableData? car;
    public StoreTier rarity;

    /// <summary>What this player actually gets: a car that they already own is replaced by gems.</summary>
    public readonly RewardGrant Due => kind == RewardKind.Car && CarOwnershipManager.IsCarModelOwned(car?.carId)
        ? new() { kind = RewardKind.Gem, amount = EconomyRewardResolver.GemsForSecondCar } : this;

    public readonly StoreItem? ResolveStoreItem() => kind == RewardKind.Car ? car?.store : storeItem;
}

/// <summary>A line of the screen that shows what was won.</summary>
public sealed record RewardEntry(StoreItem? item, int count, Icon? icon, string title, string amount, StoreTier tier);
