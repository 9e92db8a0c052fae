namespace Kestrava.Game.Economy.Packs;

/// <summary>Used up, owned for ever, or paid month by month.</summary>
public enum IapProductKind { Consumable, NonConsumable, Subscription, Unknown }

/// <summary>A new payment, or an old entitlement that was found again.</summary>
public enum IapFulfillmentMode { Purchase, Restore }

/// <summary>One line of what a product contains: "gem" and how many.</summary>
public readonly record struct IapGrantLine(string Id, int Amount);

public sealed record IapPurchaseDefinition(
    string ProductId, IapProductKind ProductType, IReadOnlyList<RewardGrant> Rewards, IReadOnlyList<IapGrantLine> Contents);

/// <summary>A product as the game shows it. Until the platform's store has answered, it has no price and cannot be bought.</summary>
public readonly record struct IapProductOffer(
    string ProductId, IapProductKind ProductType, bool IsAvailable, string LocalizedPrice, string IsoCurrencyCode, IReadOnlyList<IapGrantLine> Contents)
{
    public bool HasContents => Contents is { Count: > 0 };
}

/// <summary>One purchase as the platform's store reported it.</summary>
public readonly record struct IapPurchaseResult(
    string ProductId, IapProductKind ProductType, int Quantity, string StoreName, string OrderId, string TransactionId, string Receipt,
    string AppleJwsRepresentation, string LocalizedPrice, decimal Price, string IsoCurrencyCode)
{
    public string ProductTypeName => $"{ProductType}";
    public bool IsRestorable => ProductType is IapProductKind.NonConsumable or IapProductKind.Subscription;
}
