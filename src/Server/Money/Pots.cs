using Kestrava.Server.Data;
using Kestrava.Server.Notifications;
using Kestrava.Server.Social;

namespace Kestrava.Server.Money;

/// <summary>
/// Holds the stakes of races until the racers have reported who won; a single one could just name themselves. Racers who are gone are not waited for, so it
/// does not matter who loses the connection, or when.
/// </summary>
sealed class Pots(Database database, Deeds deeds, Channels channels, ILogger<Pots> log) : Rounds(beat: TimeSpan.FromSeconds(5), log)
{
    const string Nobody = "";
    const int MostRivals = 8;
    const int MostPots = 100; // per player and hour: each one is stored and judged
    static readonly TimeSpan longestRace = TimeSpan.FromHours(1), memory = TimeSpan.FromDays(1);
    static readonly TimeSpan longestAbsence = TimeSpan.FromDays(365); // of a winner who quit after the finish and has not heard of the prize yet
    static readonly TimeSpan patience = TimeSpan.FromSeconds(20); // how long to wait for offline racers once the others have reported
    static readonly TimeSpan start = TimeSpan.FromSeconds(15); // in which all racers report their start: a later one could already know who wins
    static readonly Change.Sql cash = new("cash");
    static readonly Change.Sql wasSeen = new("""
        EXISTS (
            SELECT 1 FROM stakes AS other LEFT JOIN rivals AS seen ON seen.pot = other.pot AND seen.player = other.player
            WHERE other.pot = stakes.pot AND other.player <> stakes.player AND other.cash > 0
            AND (seen.ids IS NULL OR seen.ids LIKE '%' || stakes.player || '%'))
        """);

    /// <summary>The pots that still hold money of this player.</summary>
    public async Task<string[]> ShowStakes(string user) =>
        [.. await database.Read(change => change.All($"SELECT pot FROM stakes WHERE player = {user} AND cash > 0", static row => row.GetString(0)))];

    /// <summary>For players who left before they saw the result. A pot that was paid back to everyone has no winner.</summary>
    public async Task<bool> HasWon(string user, string pot) =>
        await database.Read(change => change.Number($"SELECT count(*) FROM pots WHERE id = {pot} AND winner = {user}")) > 0;

    /// <summary>Sets a player's stake in a pot. They can take it back until they start to race; from then on it goes to the winner.</summary>
    /// <param name="rivals">the other racers, as this player's game sees them: only their reports decide about this stake</param>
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

    /// <param name="winner">empty when nobody won; null when the player left before the result</param>
    public async Task End(Player player, string pot, string? winner) => Tell(await deeds.Once(player, async change =>
    {
        if (winner is { Length: > 0 }) Limits.Id(winner);
        await change.Hold(new("pots"), Limits.Id(pot)); // otherwise two simultaneous reports would each wait for the other one
        if (await change.Number($"SELECT cash FROM stakes WHERE pot = {pot} AND player = {player.Id} AND is_racing = 1") == 0) return [];
        await change.Run($"INSERT INTO verdicts (pot, player, winner, said_at) VALUES ({pot}, {player.Id}, {winner}, {Moment.Now}) ON CONFLICT DO NOTHING");
        return await Judge(change, pot, isOver: false);
    }));

    /// <param name="Entry">the first stake, before anybody raised</param>
    /// <param name="Since">when the game reported that this racer started</param>
    /// <param name="Word">the winner that this racer reported; null when they left before the result</param>
    /// <param name="Rivals">the other racers seen on the grid; null when the game did not report them</param>
    /// <param name="WasSeen">whether somebody else saw this racer on the grid; if not, nobody waits for their report</param>
    sealed record Racer(string Id, long Cash, long Entry, bool IsRacing, DateTime? Since, bool HasSpoken, string? Word, string[]? Rivals, bool WasSeen)
    {
        bool Saw(Racer other) => other == this || (Rivals is null || Rivals.Contains(other.Id)) && !((Since - other.Since)?.Duration() > start);

        /// <summary>
        /// The racers who decide about this stake: only those who all saw each other in the race, so neither strangers nor friends beside the road have a say.
        /// </summary>
        public List<Racer> FindJudges(List<Racer> all)
        {
            var rivals = all.FindAll(other => Saw(other) && other.Saw(this));
            return rivals.FindAll(one => rivals.TrueForAll(other => other.Saw(one)));
        }

        /// <summary>
        /// Whether this racer may win the loser's stake: only when they have staked at least as much as the loser did first, in the same race.
        /// </summary>
        public bool CanTake(Racer loser, List<Racer> all) => IsRacing && Cash >= loser.Entry && FindJudges(all).Contains(loser);
    }

    /// <summary>Pays out as soon as no further report can change the result. Returns the players whose money changed.</summary>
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
    /// Who gets this racer's stake: the winner that most of the judges named. Only judges count, or strangers could buy a say in any pot with a small stake. It
    /// goes back to the racer when nobody won, when they never started, or when nobody saw them race. Null while a missing report could change this, also that
    /// of a racer who is about to start.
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

    /// <summary>Shares that do not fit into a full purse are cut off instead of refused, because the other players wait for theirs.</summary>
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
    /// Decides races in which some never reported: they are gone, or the race has taken too long. As long as a missing racer is online, they count as still
    /// racing and the wait starts again, so a short loss of connection costs nobody the victory. The exception is a racer who has logged in again since the
    /// start: their game has crashed, and they are playing on elsewhere.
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
                await change.Hold(new("pots"), pot); // otherwise a player who withdraws a stake right now would get it twice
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
