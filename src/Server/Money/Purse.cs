using Kestrava.Server.Accounts;
using Kestrava.Server.Data;
using Kestrava.Server.Notifications;
using Kestrava.Server.Social;

namespace Kestrava.Server.Money;

/// <summary>What a player owns, or a change to it.</summary>
sealed record Balance(long Cash, long Gold, long Gem, long Xp)
{
    public Balance With(Balance other, Func<long, long, long> join) =>
        new(join(Cash, other.Cash), join(Gold, other.Gold), join(Gem, other.Gem), join(Xp, other.Xp));
}

/// <summary>A player's balance after a change was booked.</summary>
/// <param name="Told">the change that was booked: an older copy of the player's saves may have sent a smaller one under the same key</param>
sealed record Booked(long Cash, long Gold, long Gem, long Xp, Balance? Told = null);

/// <summary>
/// The players' money. Transfers between players book both sides in one transaction. The money that an account starts with cannot be passed on, or creating
/// accounts would pay more than driving: only what was earned in the game or received from others can.
/// </summary>
sealed class Purse(Database database, Deeds deeds, Inbox inbox)
{
    // What a game may report as earned per hour since its account was created: six times what driving in circles pays. Unused hours add up, because offline
    // play is reported later. Only a manipulated game reports more.
    static readonly Balance hourly = new(Cash: 500_000, Gold: 3000, Gem: 2000, Xp: 500_000);
    static readonly Balance most = new(Cash: 20_000_000, Gold: 50_000, Gem: 20_000, Xp: 20_000_000);
    static readonly Balance nothing = new(0, 0, 0, 0);

    public Task<Balance> Show(string user) => database.Read(change => Read(change, user));
    public Task<long> ShowFreeCash(string user) => database.Read(change => change.Number($"SELECT free_cash FROM users WHERE id = {user}"));

    /// <summary>
    /// Takes over what a player had before this account existed, however much it is. Allowed only once, and before anything was earned online.
    /// </summary>
    /// <param name="claims">the one-time rewards that this money includes</param>
    public Task<Balance> Fund(Player player, long? cash, long? gold, long? gem, long? xp, List<string?> claims) => deeds.Once(player, async change =>
    {
        if (await change.Run($"UPDATE users SET is_funded = 1 WHERE id = {player.Id} AND is_funded = 0") == 0)
            throw new Refused(409, "This account has its money already.");
        await Claims.Keep(change, player.Id, claims);
        var now = await Read(change, player.Id);
        var gifts = (await change.First($"SELECT free_cash, free_gold, free_gem, 0 FROM users WHERE id = {player.Id}", ReadBalance))!; // received meanwhile
        var all = await Write(change, player.Id, new(cash + gifts.Cash ?? now.Cash, gold + gifts.Gold ?? now.Gold, gem + gifts.Gem ?? now.Gem, xp ?? now.Xp));
        long opening = Math.Max(all.Cash - gifts.Cash, AccountBook.OpeningCash); // part of it may already be spent on cars
        await change.Run($"UPDATE users SET opening_cash = {opening} WHERE id = {player.Id}");
        return all;
    }, isLong: claims.Count > Database.ManyRows);

    /// <summary>Records one-time rewards that were paid before the game reported them.</summary>
    public Task<bool> KeepClaims(Player player, List<string?> claims) => deeds.Once(player, async change =>
    {
        await Claims.Keep(change, player.Id, claims);
        return true;
    }, isLong: claims.Count > Database.ManyRows);

    /// <summary>
    /// Books what the game earned and spent. Earnings above the limit are cut off; an honest game never reaches it. Spending fails if another device of this
    /// player has already spent the money; this device then still owes it.
    /// </summary>
    /// <param name="claim">the reward behind the change, if it can be claimed only once</param>
    public Task<Booked> Change(Player player, Balance told, Claim? claim) => deeds.Once(player, async change =>
    {
        if (claim is not null) await Claims.Take(change, player.Id, claim);
        var account = (await change.First($"""
            UPDATE users SET is_funded = 1 WHERE id = {player.Id} RETURNING cash, gold, gem, xp, created_at
            """, ReadDated))!; // this also locks the player's row
        var room = await ReadAllowance(change, player.Id, account.Time);
        var news = told.With(room, Math.Min);
        var gain = news.With(nothing, Math.Max);
        var left = room.With(gain, static (had, taken) => had - taken);
        var now = account.Balance.With(news, static (had, more) => had + more);
        if (now is not { Cash: >= 0, Gold: >= 0, Gem: >= 0 }) throw new Refused(409, "This money has been spent already.");
        now = Fit(now);
        await change.Run($"""
            INSERT INTO allowances (user_id, told_at, cash, gold, gem, xp)
            VALUES ({player.Id}, {Moment.Now}, {left.Cash}, {left.Gold}, {left.Gem}, {left.Xp})
            ON CONFLICT (user_id) DO UPDATE SET told_at = excluded.told_at, cash = excluded.cash, gold = excluded.gold, gem = excluded.gem, xp = excluded.xp;
            UPDATE users SET cash = {now.Cash}, gold = {now.Gold}, gem = {now.Gem}, xp = {now.Xp},
                free_cash = free_cash + {gain.Cash}, free_gold = free_gold + {gain.Gold}, free_gem = free_gem + {gain.Gem} WHERE id = {player.Id}
            """);
        return new Booked(now.Cash, now.Gold, now.Gem, now.Xp, told);
    });

    sealed record Dated(Balance Balance, DateTime Time);

    static Dated ReadDated(System.Data.IDataRecord row) => new(ReadBalance(row), row.GetTime(4));

    /// <summary>What a game may still report as earned. An account starts with one hour's worth.</summary>
    static async Task<Balance> ReadAllowance(Change change, string user, DateTime begun)
    {
        var (left, since) = await change.First($"SELECT cash, gold, gem, xp, told_at FROM allowances WHERE user_id = {user}", ReadDated) ?? new(hourly, begun);
        double hours = Math.Max((Moment.Read(Moment.Now) - since).TotalHours, 0);
        return left.With(hourly, (had, more) => (long)(had + hours * more)).With(most, Math.Min);
    }

    public async Task Send(Player player, string receiver, long amount, string currencyType)
    {
        if (amount is <= 0 or > Limits.MostMoney || player.Id == Limits.Id(receiver)) throw new Refused(400, "This amount cannot be sent.");
        if (currencyType is not ("cash" or "gold" or "gem")) throw new Refused(400, "This is no currency.");
        var currency = new Change.Sql(currencyType);
        inbox.Deliver(await deeds.Once(player, async change =>
        {
            await inbox.Mind(change, player.Id, receiver);
            await Move(change, player.Id, receiver, amount, currency);
            string senderUsername = await FriendBook.NameOf(change, player.Id);
            return await Inbox.Put(change, receiver, "money_received", new { senderUsername, amount, currencyType }, player.Id);
        }));
    }

    /// <summary>Books both sides, always in the order of their ids, so that two transfers cannot deadlock.</summary>
    public static async Task Move(Change change, string from, string to, long amount, Change.Sql currency)
    {
        foreach (var (user, sum) in new[] { (from, -amount), (to, amount) }.OrderBy(side => side.Item1, StringComparer.Ordinal))
            await Book(change, user, sum, currency);
    }

    /// <summary>
    /// The money that an account starts with cannot leave it as a car either: the part of it that the seller has spent is taken from the price, and cannot be
    /// passed on.
    /// </summary>
    public static async Task PayForCar(Change change, string buyer, string seller, long price)
    {
        await Move(change, buyer, seller, price, new("cash"));
        long spent = await change.Number(
            $"SELECT opening_cash - CASE WHEN cash > free_cash THEN cash - free_cash ELSE 0 END FROM users WHERE id = {seller}");
        if (spent > 0) await change.Run($"UPDATE users SET free_cash = free_cash - {Math.Min(spent, price)} WHERE id = {seller}");
    }

    /// <summary>Books one side of a transfer: a negative sum for the player who pays, a positive one for the player who receives.</summary>
    public static async Task Book(Change change, string user, long sum, Change.Sql currency)
    {
        var free = new Change.Sql($"free_{currency.Text}");
        if (await change.Run($"""
            UPDATE users SET {currency} = {currency} + {sum}, {free} = {free} + {sum}
            WHERE id = {user} AND {currency} + {sum} BETWEEN 0 AND {Limits.MostMoney} AND {free} + {sum} >= 0
            """) == 1) return;
        if (sum > 0) throw new Refused(409, "This player cannot accept it.");
        bool isThere = await change.Number($"SELECT {currency} FROM users WHERE id = {user}") + sum >= 0;
        throw new Refused(409, isThere ? "Only money earned since your first time online can go to others." : "Not enough money.");
    }

    /// <summary>Pays a player who must not be refused; what exceeds the limit of a purse is lost.</summary>
    public static Task<int> Fill(Change change, string user, long sum, Change.Sql currency)
    {
        var free = new Change.Sql($"free_{currency.Text}");
        return change.Run($"""
            UPDATE users SET {free} = {free} + {sum},
                {currency} = CASE WHEN {currency} + {sum} > {Limits.MostMoney} THEN {Limits.MostMoney} ELSE {currency} + {sum} END
            WHERE id = {user}
            """);
    }

    public static async Task<Balance> Read(Change change, string user) => (await change.First($"SELECT cash, gold, gem, xp FROM users WHERE id = {user}",
        ReadBalance))!;

    static Balance ReadBalance(System.Data.IDataRecord row) => new(row.GetInt64(0), row.GetInt64(1), row.GetInt64(2), row.GetInt64(3));

    static async Task<Balance> Write(Change change, string user, Balance wanted)
    {
        var balance = Fit(wanted);
        await change.Run($"UPDATE users SET cash = {balance.Cash}, gold = {balance.Gold}, gem = {balance.Gem}, xp = {balance.Xp} WHERE id = {user}");
        return balance;
    }

    static Balance Fit(Balance wanted) => wanted.With(nothing, static (amount, least) => Math.Clamp(amount, least, Limits.MostMoney));
}
