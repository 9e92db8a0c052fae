using Kestrava.Engine;
using Kestrava.Game.Analytics;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy.Packs;

// Handles an order from the press of the button until it is confirmed to the store.
public sealed partial class IapManager
{
    public void Buy(string productId)
    {
        if (!IapPurchaseDefinitions.TryGet(productId, out var pack)) FailPurchase(productId, $"Unknown product id '{productId}'.");
        else if (IsPurchasing) return;
        else if (!CanBuy(productId)) FailPurchase(productId, "Product is not ready for purchase.");
        else
        {
            IsPurchasing = true;
            GameAnalytics.LogIapPurchaseStarted(productId, $"{pack.ProductType}", StoreName);
            Store.Purchase(products[productId]);
        }
    }

    void HandlePending(StoreOrder order)
    {
        string key = GetOrderKey(order);
        if (UserDetails.Instance is not { } details || !processing.Add(key)) return; // the store repeats it at the next start
        IsPurchasing = true;
        var purchase = CreatePurchaseResult(order);
        var fulfilled = details.FulfilledOrders ??= new(StringComparer.Ordinal);
        bool isNew = fulfilled.Add(key); // added before the money, so that no save contains the one without the other
        if (isNew && !TryFulfill(purchase, out string reason))
        {
            fulfilled.Remove(key);
            processing.Remove(key);
            FailPurchase(order.ProductId, reason);
            return;
        }
        bool isSaved = UserDetailsJsonHandler.SaveUserDetailsSync(details);
        processing.Remove(key);
        if (isNew) NotifyPurchaseSettled(purchase);
        IsPurchasing = false;
        if (isSaved) Store.ConfirmPending(order);
    }

    /// <summary>An exception must not count as a delivery: the order stays unconfirmed, and the store repeats it.</summary>
    static bool TryFulfill(IapPurchaseResult purchase, out string reason)
    {
        reason = "Purchase was not fulfilled.";
        try
        {
            return IapPurchaseFulfillmentService.Instance.FulfillAsync(purchase).Result;
        }
        catch (Exception fault)
        {
            Log.Report(fault);
            reason = $"Purchase processing failed unexpectedly: {fault.GetBaseException().Message}";
            return false;
        }
    }

    static void NotifyPurchaseSettled(IapPurchaseResult purchase)
    {
        IsPurchasing = false; // listeners may start the next purchase
        GameAnalytics.LogIapPurchaseSucceeded(purchase.ProductId, purchase.ProductTypeName, StoreName, purchase.TransactionId,
            purchase.LocalizedPrice, purchase.Price, purchase.Quantity, purchase.IsoCurrencyCode);
        OnPurchaseConfirmed?.Invoke(purchase);
    }

    /// <summary>The store does not repeat a confirmed order, so it need not be remembered any longer.</summary>
    static void HandleConfirmed(StoreOrder order)
    {
        if (UserDetails.Instance is { } details && details.FulfilledOrders.Remove(GetOrderKey(order))) UserDetailsJsonHandler.SaveUserDetails(details);
    }

    static void HandleFailed(StoreOrder order, string reason, string details) => FailPurchase(order.ProductId, $"{reason}: {details}");

    /// <summary>Called when the payment needs approval first, for example by a parent. Nothing else can be bought until the order comes back.</summary>
    void HandleDeferred(StoreOrder order)
    {
        var purchase = CreatePurchaseResult(order);
        GameAnalytics.LogIapPurchaseDeferred(purchase.ProductId, purchase.ProductTypeName, StoreName);
        OnPurchaseDeferred?.Invoke(purchase);
    }

    static void FailPurchase(string productId, string reason)
    {
        IsPurchasing = false;
        if (IapPurchaseDefinitions.TryGet(productId, out var pack)) GameAnalytics.LogIapPurchaseFailed(productId, $"{pack.ProductType}", StoreName, reason);
        Log.Warn($"[IapManager] Purchase failed for '{productId}': {reason}");
        OnPurchaseFailed?.Invoke(productId, reason);
    }

    IapPurchaseResult CreatePurchaseResult(StoreOrder order)
    {
        var product = products.GetValueOrDefault(order.ProductId);
        var kind = IapPurchaseDefinitions.TryGet(order.ProductId, out var pack) ? pack.ProductType : product?.Kind ?? IapProductKind.Unknown;
        return new(order.ProductId, kind, Math.Max(order.Quantity, 1), StoreName, GetOrderKey(order), order.TransactionId, order.Receipt,
            order.AppleJwsRepresentation, product?.LocalizedPrice ?? "", product?.Price ?? 0, product?.IsoCurrencyCode ?? "");
    }

    // ---- an order without a transaction id is identified by its receipts

    static string GetOrderKey(StoreOrder order) => order.TransactionId.Length > 0 ? order.TransactionId
        : $"{order.ProductId}:{StableHash(order.Receipt)}:{StableHash(order.AppleJwsRepresentation)}";

    public static string StableHash(string? text)
    {
        if (string.IsNullOrEmpty(text)) return "0";
        uint hash = 2166136261;
        foreach (char letter in text) hash = (hash ^ letter) * 16777619;
        return hash.ToString("x8", System.Globalization.CultureInfo.InvariantCulture);
    }

    static IapManager() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        (IsReady, IsPurchasing, FailureReason) = (false, false, "");
        (OnReady, OnFailed, OnPurchaseConfirmed, OnPurchaseDeferred, OnPurchaseFailed, OnRestoreCompleted) = (null, null, null, null, null, null);
    }
}
