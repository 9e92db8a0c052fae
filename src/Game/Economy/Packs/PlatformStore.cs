using Kestrava.Engine.Content;

namespace Kestrava.Game.Economy.Packs;

public sealed record StoreProduct(string Id, IapProductKind Kind, string LocalizedPrice, decimal Price, string IsoCurrencyCode);

public sealed record StoreOrder(string TransactionId, string ProductId, int Quantity = 1, string Receipt = "", string AppleJwsRepresentation = "");

/// <summary>
/// Stands in for the platform's store. The game is not connected to a real one yet, so nothing can be bought. Developers can open this one for testing: it
/// takes no money, keeps its orders across restarts like a real store, and can be told to refuse payments or keep them waiting.
/// </summary>
public sealed class PlatformStore
{
    public enum Mood { Sells, Refuses, Waits }

    const string PaidKey = "store.paid", WaitingKey = "store.waiting";

    static readonly decimal[] prices = [0.99m, 2.49m, 4.99m, 9.99m]; // euros, by the size of a pack

    /// <summary>Set only by developers, to test purchases.</summary>
    public static bool IsOpen { get; set; }

    public Mood Answers;

    public event Action? Connected, PurchasesFetched;
    public event Action<string>? Disconnected;
    public event Action<IReadOnlyList<StoreProduct>>? ProductsFetched;
    public event Action<StoreOrder>? PurchasePending, PurchaseConfirmed, PurchaseDeferred;
    public event Action<StoreOrder, string, string>? PurchaseFailed; // with the name of the reason, and what it means

    public void Connect() => Connected?.Invoke();
    public void Disconnect(string reason) => Disconnected?.Invoke(reason);

    public void FetchProducts(IEnumerable<IapPurchaseDefinition> wanted) => ProductsFetched?.Invoke(
        [.. wanted.Select(pack => (pack, price: prices[pack.ProductId[^1] - '1']))
            .Select(offer => new StoreProduct(
                offer.pack.ProductId, offer.pack.ProductType, FormattableString.Invariant($"€{offer.price}"), offer.price, "EUR"))]);

    public void Purchase(StoreProduct product)
    {
        var order = new StoreOrder(Guid.NewGuid().ToString("N"), product.Id);
        switch (Answers)
        {
            case Mood.Refuses:
                PurchaseFailed?.Invoke(order, "PaymentDeclined", "The payment was refused.");
                break;
            case Mood.Waits:
                Write(WaitingKey, [.. Read(WaitingKey), order]);
                PurchaseDeferred?.Invoke(order);
                break;
            default:
                Write(PaidKey, [.. Unconfirmed, order]);
                PurchasePending?.Invoke(order);
                break;
        }
    }

    /// <summary>Repeats all orders that were paid but not confirmed. Those that were waiting for their payment count as paid by now.</summary>
    public void FetchPurchases()
    {
        Write(PaidKey, [.. Unconfirmed, .. Read(WaitingKey)]);
        Write(WaitingKey, []);
        foreach (var order in Unconfirmed) PurchasePending?.Invoke(order);
        PurchasesFetched?.Invoke();
    }

    public void ConfirmPending(StoreOrder order)
    {
        Write(PaidKey, [.. Unconfirmed.Where(kept => kept.TransactionId != order.TransactionId)]);
        PurchaseConfirmed?.Invoke(order);
    }

    public static StoreOrder[] Unconfirmed => Read(PaidKey);

    static StoreOrder[] Read(string key) =>
        [.. Preferences.GetText(key).Split(';', StringSplitOptions.RemoveEmptyEntries)
            .Select(text => text.Split(',')).Select(parts => new StoreOrder(parts[0], parts[1]))];

    static void Write(string key, StoreOrder[] orders)
    {
        Preferences.SetText(key, string.Join(';', orders.Select(order => $"{order.TransactionId},{order.ProductId}")));
        Preferences.Flush();
    }
}
