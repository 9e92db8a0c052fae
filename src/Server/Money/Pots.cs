using Kestrava.Server.Data;
using Kestrava.Server.Notifications;
using Kestrava.Server.Social;

namespace Kestrava.Server.Money;

/// <summary>
/// Stakes of races. They are nobody's until those who raced have said who has won: one alone could name himself. Who has gone is not waited for, so it does
/// not matter who of them is cut off, and when.
/// </summary>
sealed class Pots(Database database, Deeds deeds, Channels channels, ILogger<Pots> log) : Rounds(beat: TimeSpan.FromSeconds(5), log)
{
    const string Nobody = "";
    const int MostPots = 100; // of one player in an hour: each is kept and judged
    static readonly TimeSpan longestRace = TimeSpan.FromHours(1), memory = TimeSpan.FromDays(1);
    static readonly TimeSpan patience = TimeSpan.FromSeconds(20); // with whoever is offline when the others have spoken
    static readonly Change.Sql cash = new("cash");

    /// <summary>What a player has in a pot from now on. He may take it back until he races; from then on it is the winner's.</summary>
    public Task<bool> Stake(Player player, string pot, long amount, bool isRacing) => deeds.Once(player, async change =>
    {
        if (amount is < 0 or > Limits.MostMoney) throw new Refused(400, "This is no stake.");
        await change.Run($"INSERT INTO pots (id, opened_at) VALUES ({Limits.Id(pot)}, {Moment.Now}) ON CONFLICT DO NOTHING");
        if (await change.Run($"""
            UPDATE pots SET opened_at = CASE WHEN EXISTS (SELECT 1 FROM stakes WHERE pot = {pot} AND is_racing = 1) THEN opened_at ELSE {Moment.Now} END
            WHERE id = {pot} AND winner IS NULL
            """) == 0) throw new Refused(409, "This race is over.");
        long before = await change.Number($"SELECT cash FROM stakes WHERE pot = {pot} AND player = {player.Id}");
        bool hasBegun = await change.Number($"SELECT is_racing FROM stakes WHERE pot = {pot} AND player = {player.Id}") == 1;
        if (amount < before && hasBegun) throw new Refused(409, "This race has begun.");
        await Purse.Book(change, player.Id, before - amount, cash);
        await change.Run($"""
            INSERT INTO stakes (pot, player, cash, is_racing) VALUES ({pot}, {player.Id}, {amount}, {(amount > 0 && (isRacing || hasBegun) ? 1 : 0)})
            ON CONFLICT (pot, player) DO UPDATE SET cash = excluded.cash, is_racing = excluded.is_racing
            """);
        if (await change.Number($"SELECT count(*) FROM stakes WHERE player = {player.Id}") > MostPots)
            throw new Refused(409, "You have a stake in too many races.");
        return true;
    });

    /// <param name="winner">empty when there is none; null from somebody who left before he could see it</param>
    public async Task End(Player player, string pot, string? winner) => Tell(await deeds.Once(player, async change =>
    {
        if (winner is { Length: > 0 }) Limits.Id(winner);
        await change.Hold(new("pots"), Limits.Id(pot)); // of two who speak at once, each would wait for the other's word
        if (await change.Number($"SELECT cash FROM stakes WHERE pot = {pot} AND player = {player.Id} AND is_racing = 1") == 0) return [];
        await change.Run($"INSERT INTO verdicts (pot, player, winner, said_at) VALUES ({pot}, {player.Id}, {winner}, {Moment.Now}) ON CONFLICT DO NOTHING");
        return await Judge(change, pot, isOver: false);
    }));

    sealed record Votes(string Winner, long Count);

    /// <summary>
    /// Whom most of them name has won, as soon as nobody can change that any more, also of those whose race is about to begin. Returns whose money it moved.
    /// </summary>
    static async Task<string[]> Judge(Change change, string pot, bool isOver)
    {
        long silent = await change.Number($"""
            SELECT count(*) FROM stakes WHERE pot = {pot} AND cash > 0 AND player NOT IN (SELECT player FROM verdicts WHERE pot = {pot})
            """);
        var votes = await change.All($"""
            SELECT winner, count(*) FROM verdicts WHERE pot = {pot} AND winner IS NOT NULL GROUP BY winner ORDER BY count(*) DESC LIMIT 2
            """, row => new Votes(row.GetString(0), row.GetInt64(1)));
        long lead = votes switch { [] => 0, [var only] => only.Count, [var first, var second, ..] => first.Count - second.Count };
        return silent > 0 && silent >= lead && !isOver ? [] : await PayOut(change, pot, lead > 0 ? votes[0].Winner : Nobody);
    }

    /// <summary>
    /// The winner gets what was raced for. All else goes back to whose it was, and so does everything when nobody has won. A full purse refuses nothing here:
    /// others wait for their share.
    /// </summary>
    static async Task<string[]> PayOut(Change change, string pot, string winner)
    {
        if (await change.Run($"UPDATE pots SET winner = {winner} WHERE id = {pot} AND winner IS NULL") == 0) return [];
        bool hasWinner = await change.Number($"SELECT count(*) FROM stakes WHERE pot = {pot} AND player = {winner} AND is_racing = 1") > 0;
        var shares = await change.All($"""
            SELECT CASE WHEN {(hasWinner ? 1 : 0)} * is_racing = 1 THEN {winner} ELSE player END AS heir, CAST(sum(cash) AS bigint)
            FROM stakes WHERE pot = {pot} GROUP BY heir ORDER BY heir
            """, row => (Heir: row.GetString(0), Sum: row.GetInt64(1)));
        foreach (var (heir, sum) in shares) await Purse.Fill(change, heir, sum, cash);
        await change.Run($"DELETE FROM stakes WHERE pot = {pot}");
        await change.Run($"DELETE FROM verdicts WHERE pot = {pot}");
        return [.. shares.Select(static share => share.Heir)];
    }

    void Tell(string[] players)
    {
        foreach (string player in players) channels.Tell(new(player, "purse_changed", null));
    }

    /// <summary>
    /// Those who are silent have gone, or the race has been over for long. Whoever is online still races, and then the others have as good as spoken just
    /// now: a line that breaks for a moment takes nobody's victory.
    /// </summary>
    protected override async Task Round()
    {
        Tell(await database.Write(async change =>
        {
            var moved = new List<string>();
            await change.Run($"""
                UPDATE verdicts SET said_at = {Moment.Now} WHERE pot IN (
                    SELECT pot FROM stakes JOIN presence ON user_id = player WHERE cash > 0 AND seen_at > {Presence.Alive}
                    AND player NOT IN (SELECT player FROM verdicts WHERE pot = stakes.pot))
                """);
            foreach (string pot in await change.All($"""
                SELECT id FROM pots WHERE winner IS NULL AND (opened_at < {Moment.Ago(longestRace)}
                OR id IN (SELECT pot FROM verdicts GROUP BY pot HAVING min(said_at) < {Moment.Ago(patience)}))
                """, row => row.GetString(0)))
                moved.AddRange(await Judge(change, pot, isOver: true));
            await change.Run($"DELETE FROM pots WHERE opened_at < {Moment.Ago(memory)}");
            return moved.ToArray();
        }));
    }
}
