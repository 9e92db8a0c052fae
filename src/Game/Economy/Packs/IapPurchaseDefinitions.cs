/*
 * Keeps the catalogue twice, as an ordered list for display and as an index by product id, through
 * which fulfilment finds the rewards to pay for a purchase.
 */
namespace Kestrava.Game.Economy.Packs;

/// <summary>The packs of money for sale, in the order in which the store shows them. Their prices come from the platform's store.</summary>
public static class IapPurchaseDefinitions
{
    /// <summary>
    /// The last character of an id must be 1 to 4, because PlatformStore picks the price by it.
    /// Gold follows from the gem pack of the same size: 340 gems give (1360 + 25) / 50 * 50 = 1350
    /// in whole-number division.
    /// </summary>
    public static readonly IReadOnlyList<IapPurchaseDefinition> Entries =
    [
        CreateCurrencyProduct("gems.t1", RewardKind.Gem, "gem", 50),
        CreateCurrencyProduct("gems.t2", RewardKind.Gem, "gem", 150),
        CreateCurrencyProduct("gems.t3", RewardKind.Gem, "gem", 340),
        CreateCurrencyProduct("gems.t4", RewardKind.Gem, "gem", 750),
        CreateCurrencyProduct("gold.t1", RewardKind.Gold, "gold", GoldPackAmount(50)),
        CreateCurrencyProduct("gold.t2", RewardKind.Gold, "gold", GoldPackAmount(150)),
        CreateCurrencyProduct("gold.t3", RewardKind.Gold, "gold", GoldPackAmount(340)),
        CreateCurrencyProduct("gold.t4", RewardKind.Gold, "gold", GoldPackAmount(750)),
        CreateCurrencyProduct("cash.t1", RewardKind.Cash, "cash", 100_000),
        CreateCurrencyProduct("cash.t2", RewardKind.Cash, "cash", 300_000),
        CreateCurrencyProduct("cash.t3", RewardKind.Cash, "cash", 680_000),
        CreateCurrencyProduct("cash.t4", RewardKind.Cash, "cash", 1_500_000),
    ];

    /// <summary>
    /// Must stay below Entries, since static fields are initialised in textual order. Two entries
    /// with the same id would make ToDictionary throw and leave the class unusable.
    /// </summary>
    static readonly Dictionary<string, IapPurchaseDefinition> byId = Entries.ToDictionary(entry => entry.ProductId, StringComparer.Ordinal);

    /// <summary>
    /// A dictionary throws on a null key, hence the replacement of null.
    /// </summary>
    public static bool TryGet(string? productId, [System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out IapPurchaseDefinition? definition) =>
        byId.TryGetValue(productId ?? "", out definition);

    public static IReadOnlyList<IapGrantLine> GetOfferContents(string? productId) => TryGet(productId, out var definition) ? definition.Contents : [];

    /// <summary>Four gold for a gem, in round fifties.</summary>
    public static int GoldPackAmount(int gemAmount) => (gemAmount * 4 + 25) / 50 * 50;

    /// <summary>
    /// The amount goes in twice: Rewards is what the fulfilment handler pays, Contents is what an
    /// offer lists.
    /// </summary>
    static IapPurchaseDefinition CreateCurrencyProduct(string productId, RewardKind kind, string contentId, int amount) =>
        new(productId, IapProductKind.Consumable, [new() { kind = kind, amount = amount }], [new(contentId, amount)]);
}
