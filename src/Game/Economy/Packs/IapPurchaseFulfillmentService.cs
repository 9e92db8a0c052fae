using Kestrava.Engine;

namespace Kestrava.Game.Economy.Packs;

/// <summary>Delivers the contents of the products that it knows.</summary>
public interface IIapProductFulfillmentHandler
{
    bool CanFulfill(IapPurchaseResult purchase);

    /// <summary>Must complete synchronously. True when the player has received what they paid for.</summary>
    Task<bool> FulfillAsync(IapPurchaseResult purchase, IapFulfillmentMode mode);
}

/// <summary>Delivers paid products. The first handler that knows a product gets it; a product without a handler stays unconfirmed in the store.</summary>
public sealed class IapPurchaseFulfillmentService
{
    public static readonly IapPurchaseFulfillmentService Instance = new();

    readonly List<IIapProductFulfillmentHandler> handlers = [IapRewardFulfillmentHandler.Instance];

    public void RegisterHandler(IIapProductFulfillmentHandler? handler)
    {
        if (handler is not null && !handlers.Contains(handler)) handlers.Add(handler);
    }

    public Task<bool> FulfillAsync(IapPurchaseResult purchase, IapFulfillmentMode mode = IapFulfillmentMode.Purchase)
    {
        if (handlers.Find(handler => handler.CanFulfill(purchase)) is { } owner) return owner.FulfillAsync(purchase, mode);
        Log.Warn($"[IapManager] No fulfillment handler found for '{purchase.ProductId}' ({purchase.ProductTypeName}).");
        return Task.FromResult(false);
    }
}

/// <summary>Packs of money go into the wallet.</summary>
public sealed class IapRewardFulfillmentHandler : IIapProductFulfillmentHandler
{
    public static readonly IapRewardFulfillmentHandler Instance = new();

    public bool CanFulfill(IapPurchaseResult purchase) =>
        IapPurchaseDefinitions.TryGet(purchase.ProductId, out var pack) && pack is { ProductType: IapProductKind.Consumable, Rewards.Count: > 0 };

    public Task<bool> FulfillAsync(IapPurchaseResult purchase, IapFulfillmentMode mode)
    {
        if (mode == IapFulfillmentMode.Restore || !IapPurchaseDefinitions.TryGet(purchase.ProductId, out var pack)) return Task.FromResult(false);
        int quantity = Math.Max(purchase.Quantity, 1);
        bool isDelivered = false;
        foreach (var reward in pack.Rewards) isDelivered |= RewardService.Grant(ScaleReward(reward, quantity)).granted;
        return Task.FromResult(isDelivered);
    }

    public static RewardGrant ScaleReward(RewardGrant reward, int quantity) => reward with { amount = Math.Max(reward.amount, 1) * quantity };
}
