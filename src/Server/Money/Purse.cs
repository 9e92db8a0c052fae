using Kestrava.Server.Data;
using Kestrava.Server.Notifications;
using Kestrava.Server.Social;

namespace Kestrava.Server.Money;

sealed record Balance(long Cash, long Gold, long Gem, long Xp);

/// <summary>
/// What players have. Between players money only moves: both sides are booked in one transaction. What an account began with stays in it, or new accounts
/// would be worth more than driving: only what was earned on the road, or came from others, is free to go on.
/// </summary>
sealed class Purse(Database database, Deeds deeds, Inbox inbox)
{
    // What a game may add in an hour. Nobody drives in so much; whoever sends more is no game of ours.
    const long MostCash = 20_000_000, MostGold = 50_000, MostGems = 20_000, MostXp = 2_000_000;
    static readonly TimeSpan hour = TimeSpan.FromHours(1);

    public Task<Balance> Show(string user) => database.Read(change => Read(change, user));

    /// <summary>What a player had before he had this account. Once, and before anything was earned.</summary>
    public Task<Balance> Fund(Player player, long? cash, long? gold, long? gem, long? xp) => deeds.Once(player, async change =>
    {
        if (await change.Run($"UPDATE users SET is_funded = 1 WHERE id = {player.Id} AND is_funded = 0") == 0)
            throw new Refused(409, "This account has its money already.");
        var now = await Read(change, player.Id);
        var wish = new Balance(Cap(cash ?? now.Cash, MostCash), Cap(gold ?? now.Gold, MostGold), Cap(gem ?? now.Gem, MostGems), Cap(xp ?? now.Xp, MostXp));
        return await Write(change, player.Id, wish);
    });

    /// <summary>
    /// What the game earned and spent on the road. An honest one never passes a limit here; the others get no more than it. Money that another machine of
    /// this player has spent already cannot be spent again: this one still owes it.
    /// </summary>
    public Task<Balance> Change(Player player, long cash, long gold, long gem, long xp) => deeds.Once(player, async change =>
    {
        await change.Run($"UPDATE users SET is_funded = 1 WHERE id = {player.Id}"); // and nobody else changes this player meanwhile
        var earned = await change.First($"""
            SELECT CAST(coalesce(sum(cash), 0) AS bigint), CAST(coalesce(sum(gold), 0) AS bigint),
                CAST(coalesce(sum(gem), 0) AS bigint), CAST(coalesce(sum(xp), 0) AS bigint)
            FROM earnings WHERE user_id = {player.Id} AND earned_at > {Moment.Ago(hour)}
            """, ReadBalance);
        (cash, gold, gem, xp) = (Math.Min(cash, MostCash - earned!.Cash), Math.Min(gold, MostGold - earned.Gold),
            Math.Min(gem, MostGems - earned.Gem), Math.Min(xp, MostXp - earned.Xp));
        var gain = new Balance(Math.Max(0, cash), Math.Max(0, gold), Math.Max(0, gem), Math.Max(0, xp));
        await change.Run($"""
            INSERT INTO earnings (user_id, earned_at, cash, gold, gem, xp) VALUES ({player.Id}, {Moment.Now}, {gain.Cash}, {gain.Gold}, {gain.Gem}, {gain.Xp})
            """);
        await change.Run($"DELETE FROM earnings WHERE user_id = {player.Id} AND earned_at < {Moment.Ago(hour)}");
        await change.Run($"""
            UPDATE users SET free_cash = free_cash + {gain.Cash}, free_gold = free_gold + {gain.Gold}, free_gem = free_gem + {gain.Gem} WHERE id = {player.Id}
            """);
        var now = await Read(change, player.Id);
        if (now.Cash + cash < 0 || now.Gold + gold < 0 || now.Gem + gem < 0) throw new Refused(409, "This money has been spent already.");
        return await Write(change, player.Id, new(Cap(now.Cash + cash), Cap(now.Gold + gold), Cap(now.Gem + gem), Cap(now.Xp + xp)));
    });

    public async Task Send(Player player, string receiver, long amount, string currencyType)
    {
        if (amount is <= 0 or > Limits.MostMoney || player.Id == Limits.Id(receiver)) throw new Refused(400, "This amount cannot be sent.");
        var currency = new Change.Sql(currencyType switch { "cash" => "cash", "gold" => "gold", "gem" => "gem", _ => throw new Refused(400, "This is no currency.") });
        inbox.Deliver(await deeds.Once(player, async change =>
        {
            await inbox.Mind(change, player.Id, receiver);
            await Move(change, player.Id, receiver, amount, currency);
            string senderUsername = await FriendBook.NameOf(change, player.Id);
            return await Inbox.Put(change, receiver, "money_received", new { senderUsername, amount, currencyType });
        }));
    }

    /// <summary>Both sides of the book, always in the order of their ids, so that two transfers never wait for each other in a ring.</summary>
    public static async Task Move(Change change, string from, string to, long amount, Change.Sql currency)
    {
        foreach (var (user, sum) in new[] { (from, -amount), (to, amount) }.OrderBy(side => side.Item1, StringComparer.Ordinal))
            await Book(change, user, sum, currency);
    }

    /// <summary>One side: what a player gives to others, or gets from them.</summary>
    public static async Task Book(Change change, string user, long sum, Change.Sql currency)
    {
        var free = new Change.Sql($"free_{currency.Text}");
        if (await change.Run($"""
            UPDATE users SET {currency} = {currency} + {sum}, {free} = {free} + {sum}
            WHERE id = {user} AND {currency} + {sum} BETWEEN 0 AND {Limits.MostMoney} AND {free} + {sum} >= 0
            """) == 1) return;
        if (sum > 0) throw new Refused(409, "This player cannot take it.");
        bool isThere = await change.Number($"SELECT {currency} FROM users WHERE id = {user}") + sum >= 0;
        throw new Refused(409, isThere ? "Only money that you earned can go to others." : "Not enough money.");
    }

    public static async Task<Balance> Read(Change change, string user) => (await change.First($"SELECT cash, gold, gem, xp FROM users WHERE id = {user}",
        ReadBalance))!;

    static Balance ReadBalance(System.Data.IDataRecord row) => new(row.GetInt64(0), row.GetInt64(1), row.GetInt64(2), row.GetInt64(3));

    static async Task<Balance> Write(Change change, string user, Balance balance)
    {
        await change.Run($"UPDATE users SET cash = {balance.Cash}, gold = {balance.Gold}, gem = {balance.Gem}, xp = {balance.Xp} WHERE id = {user}");
        return balance;
    }

    static long Cap(long amount, long most = Limits.MostMoney) => Math.Clamp(amount, 0, most);
}
