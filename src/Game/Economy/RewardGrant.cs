using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Economy;

public enum RewardKind { Cash, Gold, Gem, Token, StoreItem, Car }

/// <summary>One thing that a player is given.</summary>
public record struct RewardGrant
{
    public RewardKind kind;
    public int amount;
    public StoreItem? storeItem;
    public CarScriptableData? car;
    public StoreTier rarity;
}
