namespace Kestrava.Game.Economy.Packs;

/// <summary>A pack of money that is sold for real money.</summary>
public sealed record IapPurchaseDefinition(string ProductId, RewardKind Kind, int Amount);

/// <summary>The packs of the store, in the order of their shelves. Their prices belong to the platform's store.</summary>
public static class IapPurchaseDefinitions
{
    public static readonly IReadOnlyList<IapPurchaseDefinition> Entries =
    [
        new("gems.t1", RewardKind.Gem, 50), new("gems.t2", RewardKind.Gem, 150), new("gems.t3", RewardKind.Gem, 340), new("gems.t4", RewardKind.Gem, 750),
        new("gold.t1", RewardKind.Gold, GoldPackAmount(50)), new("gold.t2", RewardKind.Gold, GoldPackAmount(150)),
        new("gold.t3", RewardKind.Gold, GoldPackAmount(340)), new("gold.t4", RewardKind.Gold, GoldPackAmount(750)),
        new("cash.t1", RewardKind.Cash, 100000), new("cash.t2", RewardKind.Cash, 300000),
        new("cash.t3", RewardKind.Cash, 680000), new("cash.t4", RewardKind.Cash, 1500000),
    ];

    public static IapPurchaseDefinition? Find(string? productId) => Entries.FirstOrDefault(entry => entry.ProductId == productId);

    /// <summary>Four gold for a gem, in round fifties.</summary>
    public static int GoldPackAmount(int gemAmount) => (gemAmount * 4 + 25) / 50 * 50;
}
