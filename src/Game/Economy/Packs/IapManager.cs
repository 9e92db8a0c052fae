using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Economy.Packs;

/// <summary>
/// Sells packs for real money. A paid order is granted once and remembered in the player's document, and it is confirmed to the store only when that has been
/// saved. So no pack is lost or granted twice, even if the game is killed in between.
/// </summary>
[OnlyOne]
public sealed partial class IapManager : Component
{
    const string StoreName = "GooglePlay";
    const float RestoreTimeoutSeconds = 10, MaxTimeoutStepSeconds = 0.25f; // a long stall counts as one short step

    readonly Dictionary<string, StoreProduct> products = new(StringComparer.Ordinal);
    readonly HashSet<string> processing = new(StringComparer.Ordinal);
    bool isConnected, hasAskedForPurchases, isRestorePending;

    public static IapManager? Instance => Only<IapManager>.Living;

    public PlatformStore Store { get; } = new();

    /// <summary>The store is connected and has something to sell.</summary>
    public static bool IsReady { get; private set; }

    /// <summary>A purchase is on its way. Another one has to wait.</summary>
    public static bool IsPurchasing { get; private set; }

    /// <summary>What is wrong with the store; empty while it is ready.</summary>
    public static string FailureReason { get; private set; } = "";

    public static event Action? OnReady;
    public static event Action<string>? OnFailed;
    public static event Action<IapPurchaseResult>? OnPurchaseConfirmed, OnPurchaseDeferred;
    public static event Action<string, string>? OnPurchaseFailed; // product and reason
    public static event Action<bool, string>? OnRestoreCompleted;

    protected override void Created()
    {
        (IsReady, IsPurchasing, FailureReason) = (false, false, "");
        Store.Connected += HandleConnected;
        Store.Disconnected += HandleDisconnected;
        Store.ProductsFetched += HandleProducts;
        Store.PurchasePending += HandlePending;
        Store.PurchaseConfirmed += HandleConfirmed;
        Store.PurchaseFailed += HandleFailed;
        Store.PurchaseDeferred += HandleDeferred;
        Store.PurchasesFetched += HandlePurchases;
        GeneralSettingsRuntime.RestorePurchasesRequested += RestorePurchases;
    }

    protected override void Started()
    {
        if (PlatformStore.IsOpen) Store.Connect();
        else FailureReason = "No shop stands behind the packs yet.";
    }

    protected override void Destroyed()
    {
        GeneralSettingsRuntime.RestorePurchasesRequested -= RestorePurchases;
    }

    // ---- the store comes and goes

    void HandleConnected()
    {
        isConnected = true;
        if (products.Count == 0) Store.FetchProducts(IapPurchaseDefinitions.Entries);
        else TryBecomeReady();
    }

    void HandleProducts(IReadOnlyList<StoreProduct> fetched)
    {
        products.Clear();
        foreach (var product in fetched) products[product.Id] = product;
        if (products.Count == 0) Log.Warn("[IapManager] No IAP products were fetched from the store.");
        else TryBecomeReady();
    }

    void TryBecomeReady()
    {
        if (!isConnected || IsReady) return;
        TryFetchPurchasesOnce();
        (IsReady, FailureReason) = (true, "");
        OnReady?.Invoke();
    }

    /// <summary>The store then repeats orders that were paid but not confirmed when the game last ended.</summary>
    void TryFetchPurchasesOnce()
    {
        if (!hasAskedForPurchases) Store.FetchPurchases();
        hasAskedForPurchases = true;
    }

    void HandleDisconnected(string reason)
    {
        (isConnected, IsReady, FailureReason) = (false, false, $"IAP store disconnected: {reason}");
        Log.Warn($"[IapManager] {FailureReason}");
        OnFailed?.Invoke(FailureReason);
        StartRoutine(RequestStoreReconnect());
    }

    IEnumerator<Wait> RequestStoreReconnect()
    {
        yield return Wait.NextFrame;
        if (!isConnected) Store.Connect();
    }

    // ---- what it offers

    public bool CanBuy(string productId) => IsReady && !IsPurchasing && products.ContainsKey(productId);

    public bool TryGetOffer(string productId, out IapProductOffer offer)
    {
        offer = default;
        if (!IapPurchaseDefinitions.TryGet(productId, out var pack)) return false;
        var product = products.GetValueOrDefault(productId);
        offer = new(productId, pack.ProductType, product is not null && IsReady, product?.LocalizedPrice ?? "", product?.IsoCurrencyCode ?? "", pack.Contents);
        return true;
    }

    public string GetLocalizedPrice(string productId) => TryGetOffer(productId, out var offer) ? offer.LocalizedPrice : "";

    // ---- what was once bought for good

    public void RestorePurchases()
    {
        if (!IsReady) OnRestoreCompleted?.Invoke(false, "IAP is not ready.");
        else if (isRestorePending) OnRestoreCompleted?.Invoke(false, "Restore purchases is already running.");
        else
        {
            isRestorePending = true;
            StartRoutine(WatchRestore());
            Store.FetchPurchases();
        }
    }

    IEnumerator<Wait> WatchRestore()
    {
        for (float waited = 0; isRestorePending; waited += MathF.Min(Clock.UnscaledFrameTime, MaxTimeoutStepSeconds))
        {
            if (waited >= RestoreTimeoutSeconds) CompleteRestore(false, "Restore purchases timed out.");
            else yield return Wait.NextFrame;
        }
    }

    /// <summary>All packs are consumables, so there is nothing to restore.</summary>
    void HandlePurchases() => CompleteRestore(true, "");

    void CompleteRestore(bool isDone, string message)
    {
        if (!isRestorePending) return;
        isRestorePending = false;
        OnRestoreCompleted?.Invoke(isDone, message);
    }
}
