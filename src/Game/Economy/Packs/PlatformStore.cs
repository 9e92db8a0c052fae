using Kestrava.Engine.Content;

namespace Kestrava.Game.Economy.Packs;

/// <summary>An order that is paid. The store repeats it, also after a restart, until it is confirmed.</summary>
public sealed record PaidOrder(string OrderId, string ProductId, int Quantity = 1);

/// <summary>
/// What sells for real money. This one stands in where the platform has none: it takes no money, keeps its orders in a file like a real one
/// does, and can refuse, wait and repeat when it is told to.
/// </summary>
public sealed class PlatformStore
{
    public enum Mood { Sells, Refuses, Waits }

    const string OrdersKey = "store.unconfirmed";

    static readonly Dictionary<string, string> prices = new()
    {
        ["t1"] = "€0.99", ["t2"] = "€2.49", ["t3"] = "€4.99", ["t4"] = "€9.99",
    };

    public Mood Answers;

    public event Action<PaidOrder>? Paid;
    public event Action<string, string>? Failed; // product and reason
    public event Action<string>? Deferred;

    /// <summary>Empty for what is not sold.</summary>
    public string GetPrice(string productId) => IapPurchaseDefinitions.Find(productId) is null ? "" : prices.GetValueOrDefault(productId[^2..], "");

    public void Purchase(string productId)
    {
        if (Answers == Mood.Refuses)
        {
            Failed?.Invoke(productId, "The payment was refused.");
            return;
        }
        var order = new PaidOrder(Guid.NewGuid().ToString("N"), productId);
        Keep([.. Unconfirmed, order]);
        if (Answers == Mood.Waits) Deferred?.Invoke(productId);
        else Paid?.Invoke(order);
    }

    /// <summary>After a start, and whenever somebody asks: everything that nobody has confirmed.</summary>
    public void RepeatUnconfirmed()
    {
        foreach (var order in Unconfirmed) Paid?.Invoke(order);
    }

    public void Confirm(PaidOrder order) => Keep([.. Unconfirmed.Where(kept => kept.OrderId != order.OrderId)]);

    public PaidOrder[] Unconfirmed =>
    [
        .. Preferences.GetText(OrdersKey).Split(';', StringSplitOptions.RemoveEmptyEntries)
            .Select(text => text.Split(',')).Select(parts => new PaidOrder(parts[0], parts[1])),
    ];

    static void Keep(PaidOrder[] orders)
    {
        Preferences.SetText(OrdersKey, string.Join(';', orders.Select(order => $"{order.OrderId},{order.ProductId}")));
        Preferences.Flush();
    }
}
