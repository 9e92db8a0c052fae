using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Game.Analytics;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy.Packs;

/// <summary>
/// Sells packs of money. A paid order is granted once and remembered in the player's document; the store hears of it only when that is on the disk.
/// So a game that is killed anywhere in between neither loses a pack nor pays it twice.
/// </summary>
public sealed class IapManager : Component
{
    public static IapManager? Instance { get; private set; }

    public PlatformStore Store { get; set; } = new();

    /// <summary>A purchase is on its way. Another one has to wait.</summary>
    public bool IsPurchasing { get; private set; }

    public event Action<IapPurchaseDefinition>? OnPurchaseConfirmed;
    public event Action<string, string>? OnPurchaseFailed; // product and reason
    public event Action<string>? OnPurchaseDeferred;

    protected override void Created()
    {
        Instance = this;
        Store.Paid += HandlePaid;
        Store.Failed += Fail;
        Store.Deferred += HandleDeferred;
    }

    protected override void Started() => Store.RepeatUnconfirmed();

    public string GetLocalizedPrice(string productId) => Store.GetPrice(productId);
    public bool CanBuy(string productId) => !IsPurchasing && IapPurchaseDefinitions.Find(productId) is not null;

    public void Buy(string productId)
    {
        if (IapPurchaseDefinitions.Find(productId) is null) Fail(productId, $"Unknown product id '{productId}'.");
        if (!CanBuy(productId)) return;
        IsPurchasing = true;
        GameAnalytics.LogIapPurchaseStarted(productId, "Consumable", StoreName);
        Store.Purchase(productId);
    }

    const string StoreName = "Local";

    void HandleDeferred(string productId)
    {
        IsPurchasing = false;
        GameAnalytics.LogIapPurchaseDeferred(productId, "Consumable", StoreName);
        OnPurchaseDeferred?.Invoke(productId);
    }

    void HandlePaid(PaidOrder order)
    {
        if (IapPurchaseDefinitions.Find(order.ProductId) is not { } pack || UserDetails.Instance is not { } details)
        {
            Fail(order.ProductId, "Purchase was not fulfilled."); // it stays with the store
            return;
        }
        bool isNew = (details.FulfilledOrders ??= new(StringComparer.Ordinal)).Add(order.OrderId);
        if (isNew) RewardService.Grant(new() { kind = pack.Kind, amount = pack.Amount * Math.Max(order.Quantity, 1) });
        IsPurchasing = false;
        Confirm(order);
        if (!isNew) return;
        GameAnalytics.LogIapPurchaseSucceeded(pack.ProductId, "Consumable", StoreName, order.OrderId, Store.GetPrice(pack.ProductId), 0, order.Quantity, "");
        OnPurchaseConfirmed?.Invoke(pack);
    }

    /// <summary>Written first, then confirmed; once confirmed, it need not be remembered.</summary>
    void Confirm(PaidOrder order)
    {
        if (!UserDetailsJsonHandler.SaveUserDetailsSync(UserDetails.Instance!)) return; // the store repeats it at the next start
        Store.Confirm(order);
        UserDetails.Instance!.FulfilledOrders.Remove(order.OrderId);
    }

    void Fail(string productId, string reason)
    {
        IsPurchasing = false;
        GameAnalytics.LogIapPurchaseFailed(productId, "Consumable", StoreName, reason);
        Log.Warn($"[IapManager] Purchase failed for '{productId}': {reason}");
        OnPurchaseFailed?.Invoke(productId, reason);
    }
}
