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
    const int MostRivals = 8;
    const int MostPots = 100; // of one player in an hour: each is kept and judged
    static readonly TimeSpan longestRace = TimeSpan.FromHours(1), memory = TimeSpan.FromDays(1);
    static readonly TimeSpan longestAbsence = TimeSpan.FromDays(365); // of a winner who closed his game behind the finish and has yet to hear of it
    static readonly TimeSpan patience = TimeSpan.FromSeconds(20); // with whoever is offline when the others have spoken
    static readonly TimeSpan start = TimeSpan.FromSeconds(15); // in which all say that they race: who says it later knows who will win
    static readonly Change.Sql cash = new("cash");
    static readonly Change.Sql wasSeen = new("""
        EXISTS (
            SELECT 1 FROM stakes AS other LEFT JOIN rivals AS seen ON seen.pot = other.pot AND seen.player = other.player
            WHERE other.pot = stakes.pot AND other.player <> stakes.player AND other.cash > 0
            AND (seen.ids IS NULL OR seen.ids LIKE '%' || stakes.player || '%'))
        """);

    /// <summary>The pots that still hold money of his.</summary>
    public async Task<string[]> ShowStakes(string user) =>
        [.. await database.Read(change => change.All($"SELECT pot FROM stakes WHERE player = {user} AND cash > 0", static row => row.GetString(0)))];

    /// <summary>For somebody who left before he could see it. A pot that went back to all has no winner.</summary>
    public async Task<bool> HasWon(string user, string pot) =>
        await database.Read(change => change.Number($"SELECT count(*) FROM pots WHERE id = {pot} AND winner = {user}")) > 0;

    /// <summary>What a player has in a pot from now on. He may take it back until he races; from then on it is the winner's.</summary>
    /// <param name="rivals">who races with him, as he sees it: only their word decides about his stake</param>
    public Task<bool> Stake(Player player, string pot, long amount, bool isRacing, string[]? rivals) => deeds.Once(player, async change =>
    {
        if (amount is < 0 or > Limits.MostMoney || rivals?.Length > MostRivals) throw new Refused(400, "This is no stake.");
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
            INSERT INTO stakes (pot, player, cash, entry, is_racing, races_since)
            VALUES ({pot}, {player.Id}, {amount}, {amount}, {(amount > 0 && (isRacing || hasBegun) ? 1 : 0)}, {(isRacing ? Moment.Now : null)})
            ON CONFLICT (pot, player) DO UPDATE SET cash = excluded.cash, is_racing = excluded.is_racing,
                races_since = coalesce(stakes.races_since, excluded.races_since)
            """);
        if (isRacing && rivals is not null)
            await change.Run($"""
                INSERT INTO rivals (pot, player, ids) VALUES ({pot}, {player.Id}, {string.Join(' ', rivals.Select(Limits.Id))}) ON CONFLICT DO NOTHING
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

    /// <param name="Entry">what he had to pay first, before anybody raised</param>
    /// <param name="Since">when he said that he races</param>
    /// <param name="Word">whom he names; null when he has left</param>
    /// <param name="Rivals">whom he saw on the grid; null when he told nothing of them</param>
    /// <param name="WasSeen">there by somebody else; otherwise nobody waits for his word</param>
    sealed record Racer(string Id, long Cash, long Entry, bool IsRacing, DateTime? Since, bool HasSpoken, string? Word, string[]? Rivals, bool WasSeen)
    {
        bool Saw(Racer other) => other == this || (Rivals is null || Rivals.Contains(other.Id)) && !((Since - other.Since)?.Duration() > start);

        /// <summary>Those with whom he raced, as all of them saw it: neither strangers nor his own friends beside the road decide about his stake.</summary>
        public List<Racer> FindJudges(List<Racer> all)
        {
            var rivals = all.FindAll(other => Saw(other) && other.Saw(this));
            return rivals.FindAll(one => rivals.TrueForAll(other => other.Saw(one)));
        }

        /// <summary>He risked as much himself, before the same judges.</summary>
        public bool CanTake(Racer loser, List<Racer> all) => IsRacing && Cash >= loser.Entry && FindJudges(all).Contains(loser);
    }

    /// <summary>Pays as soon as nobody can change the result any more. Returns whose money it moved.</summary>
    static async Task<string[]> Judge(Change change, string pot, bool isOver)
    {
        var racers = await change.All($"""
            SELECT stakes.player, cash, entry, is_racing, races_since, verdicts.player, verdicts.winner, ids, CASE WHEN {wasSeen} THEN 1 ELSE 0 END FROM stakes
            LEFT JOIN verdicts ON verdicts.pot = stakes.pot AND verdicts.player = stakes.player
            LEFT JOIN rivals ON rivals.pot = stakes.pot AND rivals.player = stakes.player
            WHERE stakes.pot = {pot} AND cash > 0
            """, row => new Racer(row.GetString(0), row.GetInt64(1), row.GetInt64(2), row.GetInt64(3) == 1, row.IsDBNull(4) ? null : row.GetTime(4),
                !row.IsDBNull(5), row.GetText(6), row.GetText(7)?.Split(' '), row.GetInt64(8) == 1));
        var heirs = racers.ToLookup(racer => FindHeir(racer, racers, isOver));
        return heirs.Contains(null) ? [] : await PayOut(change, pot,
            [.. heirs.Select(static shares => (shares.Key!, shares.Sum(static racer => racer.Cash), shares.Any(racer => racer.Id != shares.Key)))]);
    }

    /// <summary>
    /// Whom most of his judges name: a stranger, or ten, could put a coin into any pot and have a say. He himself when nobody has won, or the
    /// race never began for him, or for all that the others know; null while somebody's word may change it, also of those whose race is about to begin.
    /// </summary>
    static string? FindHeir(Racer racer, List<Racer> all, bool isOver)
    {
        if (!racer.IsRacing || racer is { WasSeen: false, HasSpoken: false }) return racer.Id;
        var those = racer.FindJudges(all);
        int silent = those.Count(static one => !one.HasSpoken);
        var votes = those.Where(static one => one.Word is not null).CountBy(static one => one.Word!).OrderByDescending(static vote => vote.Value).ToArray();
        int lead = votes switch { [] => 0, [var only] => only.Value, [var first, var second, ..] => first.Value - second.Value };
        if (silent > 0 && silent >= lead && !isOver) return null;
        return lead > 0 && those.Exists(one => one.Id == votes[0].Key && one.CanTake(racer, all)) ? votes[0].Key : racer.Id;
    }

    /// <summary>A full purse refuses nothing here: others wait for their share.</summary>
    static async Task<string[]> PayOut(Change change, string pot, (string Heir, long Sum, bool HasWon)[] shares)
    {
        string winner = shares.Where(static share => share.HasWon).OrderBy(static share => share.Sum).LastOrDefault().Heir ?? Nobody;
        if (await change.Run($"UPDATE pots SET winner = {winner} WHERE id = {pot} AND winner IS NULL") == 0) return [];
        foreach (var (heir, sum, _) in shares.OrderBy(static share => share.Heir, StringComparer.Ordinal)) await Purse.Fill(change, heir, sum, cash);
        await change.Run($"DELETE FROM stakes WHERE pot = {pot}");
        await change.Run($"DELETE FROM verdicts WHERE pot = {pot}");
        await change.Run($"DELETE FROM rivals WHERE pot = {pot}");
        return [.. shares.Select(static share => share.Heir)];
    }

    void Tell(string[] players)
    {
        foreach (string player in players) channels.Tell(new(player, "purse_changed", null));
    }

    /// <summary>
    /// Those who are silent have gone, or the race has been over for long. Whoever is online still races, and then the others have as good as spoken just
    /// now: a line that breaks for a moment takes nobody's victory. Unless he has logged in since the race began: his game has died, and he plays on elsewhere.
    /// </summary>
    protected override async Task Round()
    {
        Tell(await database.Write(async change =>
        {
            var moved = new List<string>();
            await change.Run($"""
                UPDATE verdicts SET said_at = {Moment.Now} WHERE pot IN (
                    SELECT pot FROM stakes JOIN presence ON user_id = player JOIN users ON id = player
                    WHERE stakes.cash > 0 AND is_racing = 1 AND seen_at > {Presence.Alive} AND (races_since IS NULL OR last_login_at <= races_since)
                    AND player NOT IN (SELECT player FROM verdicts WHERE pot = stakes.pot) AND {wasSeen})
                """);
            foreach (string pot in await change.All($"""
                SELECT id FROM pots WHERE winner IS NULL AND (opened_at < {Moment.Ago(longestRace)}
                OR id IN (SELECT pot FROM verdicts GROUP BY pot HAVING min(said_at) < {Moment.Ago(patience)}))
                """, row => row.GetString(0)))
            {
                await change.Hold(new("pots"), pot); // or whoever takes his stake back just now would get it twice
                moved.AddRange(await Judge(change, pot, isOver: true));
            }
            await change.Run($"""
                DELETE FROM pots WHERE winner = {Nobody} AND opened_at < {Moment.Ago(memory)};
                DELETE FROM pots WHERE opened_at < {Moment.Ago(longestAbsence)}
                """);
            return moved.ToArray();
        }));
    }
}
