using System.Text.Json;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

// Compares the device with the book. What the player earned, spent and received is reported, and what the server changed is applied here.
public static partial class Ledger
{
    // ---- money

    static APIManager.ChangeCurrencyRequest ToRequest(Balances change) => new(change.Cash, change.Gold, change.Gem, change.Xp);

    /// <summary>
    /// Reports what was earned and spent, but never a loss larger than the known balance: money that was spent on two devices stays a debt in the wallet until
    /// the player has earned it again.
    /// </summary>
    static void ReportEarnings(AccountBook book, bool goesOn = true)
    {
        var expected = Expected(book);
        var news = (CurrencyManager.Wallet - expected).AtMost(expected);
        if (news == default) return;
        GameLog.Info($"[CurrencyManager] Pushing currency: Cash={news.Cash}, Gold={news.Gold}, Gem={news.Gem}, Xp={news.Xp}");
        book.Wishes.Add(new(book.TakeReportKey(), Wish.EarnedPath, Write(ToRequest(news)), news) { GoesOn = goesOn });
    }

    /// <summary>
    /// Reports income and spending separately instead of their sum: earned money may go to other players, no matter what was bought before or after.
    /// </summary>
    /// <param name="cash">about to be earned or, below 0, spent</param>
    internal static void KeepApart(int cash)
    {
        if (!CanSend || Math.Sign(Unheard.Cash) != -Math.Sign(cash)) return;
        ReportEarnings(Book!);
        _ = Settle();
    }

    /// <summary>
    /// The server books each key once. If a copy of these saves has used the key for another amount, the difference goes into the next report.
    /// </summary>
    static void KeepRest(AccountBook book, Wish wish, string answer)
    {
        if (JsonSerializer.Deserialize<Booked>(answer, APIManager.json)?.Told is not { } told || told == wish.Change) return;
        book.Told += told - wish.Change;
        _ = Settle();
    }

    sealed record Booked(Balances? Told);

    /// <summary>Applies changes to the wallet that the server made without this device knowing.</summary>
    static void Hear(AccountBook book, Balances now)
    {
        var news = now - book.Told;
        if (news == default) return;
        GameLog.Info($"[CurrencyManager] The server has {now}, which is {news} more than this device knew.");
        book.Told = now;
        bool hadDebt = CurrencyManager.Wallet.HasDebt();
        CurrencyManager.Follow(news);
        if (!hadDebt && CurrencyManager.Wallet.HasDebt()) Overdrawn?.Invoke();
    }

    // ---- parts and crates

    /// <summary>Parts and crates are synchronised like money: the server keeps the counts, and this device reports how its own differ.</summary>
    static bool ReportThings(AccountBook book)
    {
        if (book.Things is null) return false;
        var expected = new Dictionary<string, int>(book.Things, StringComparer.Ordinal);
        foreach (var wish in book.Wishes)
            if (wish.Kind == WishKind.Things) Add(expected, wish.Things!);
        var news = Backpack.Compare(Backpack.Now, expected);
        if (news.Count == 0) return false;
        string body = JsonSerializer.Serialize(news), told = $"{RandomNameGenerator.ComputeStableHash(body):x}"; // a copy of these saves may hold other parts
        book.Wishes.Add(new($"{book.Device}.{book.NextReport}.{told}", Wish.ThingsPath, body, default, news));
        return true;
    }

    static void Add(Dictionary<string, int> things, Dictionary<string, int> more)
    {
        foreach (var (thing, by) in more) things[thing] = things.GetValueOrDefault(thing) + by;
    }

    /// <summary>For devices that played before the server counted parts, the highest count of each wins; a sum would double the parts known to both.</summary>
    static void HearThings(AccountBook book, Dictionary<string, int> now)
    {
        bool isFirst = book.Things is null;
        var news = Backpack.Compare(now, book.Things ?? Backpack.Now);
        if (news.Count == 0 && !isFirst) return;
        book.Things = now;
        Backpack.Follow(isFirst ? news.Where(static thing => thing.Value > 0).ToDictionary() : news);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        if (isFirst) _ = Settle(); // it does not know yet what only this device has
    }
}
