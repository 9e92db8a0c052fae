using Kestrava.Server.Data;

namespace Kestrava.Server.Money;

/// <summary>
/// Stakes of races. They are nobody's until one of those who staked says who has won; what is said first holds for all. So it does not matter who of them
/// is cut off, and when.
/// </summary>
sealed class Pots(Database database, Deeds deeds, ILogger<Pots> log) : Rounds(beat: TimeSpan.FromMinutes(5), log)
{
    const string Nobody = "";
    static readonly TimeSpan longestRace = TimeSpan.FromHours(1), memory = TimeSpan.FromDays(1);
    static readonly Change.Sql cash = new("cash");

    /// <summary>What a player has in a pot from now on. He may take it back until he races; from then on it is the winner's.</summary>
    public Task<bool> Stake(Player player, string pot, long amount, bool isRacing) => deeds.Once(player, async change =>
    {
        if (amount is < 0 or > Limits.MostMoney) throw new Refused(400, "This is no stake.");
        await change.Run($"INSERT INTO pots (id, opened_at) VALUES ({Limits.Id(pot)}, {Moment.Now}) ON CONFLICT DO NOTHING");
        if (await change.Run($"UPDATE pots SET opened_at = {Moment.Now} WHERE id = {pot} AND winner IS NULL") == 0) throw new Refused(409, "This race is over.");
        long before = await change.Number($"SELECT cash FROM stakes WHERE pot = {pot} AND player = {player.Id}");
        if (amount < before && await change.Number($"SELECT is_racing FROM stakes WHERE pot = {pot} AND player = {player.Id}") == 1)
            throw new Refused(409, "This race has begun.");
        await Purse.Book(change, player.Id, before - amount, cash);
        await change.Run($"""
            INSERT INTO stakes (pot, player, cash, is_racing) VALUES ({pot}, {player.Id}, {amount}, {(isRacing ? 1 : 0)})
            ON CONFLICT (pot, player) DO UPDATE SET cash = excluded.cash, is_racing = excluded.is_racing
            """);
        return true;
    });

    /// <summary>The winner gets what was raced for. All else goes back to whose it was, and so does everything when nobody has won.</summary>
    public Task<bool> End(Player player, string pot, string? winner) => deeds.Once(player, async change =>
    {
        if (await change.Text($"SELECT player FROM stakes WHERE pot = {Limits.Id(pot)} AND player = {player.Id} AND cash > 0") is not null)
            await PayOut(change, pot, winner ?? Nobody);
        return true;
    });

    static async Task PayOut(Change change, string pot, string winner)
    {
        if (await change.Run($"UPDATE pots SET winner = {winner} WHERE id = {pot} AND winner IS NULL") == 0) return;
        bool hasWinner = await change.Number($"SELECT count(*) FROM stakes WHERE pot = {pot} AND player = {winner} AND is_racing = 1") > 0;
        foreach (var (player, sum) in await change.All($"""
            SELECT CASE WHEN {(hasWinner ? 1 : 0)} * is_racing = 1 THEN {winner} ELSE player END AS heir, CAST(sum(cash) AS bigint)
            FROM stakes WHERE pot = {pot} GROUP BY heir ORDER BY heir
            """, row => (row.GetString(0), row.GetInt64(1))))
            await Purse.Book(change, player, sum, cash);
        await change.Run($"DELETE FROM stakes WHERE pot = {pot}");
    }

    /// <summary>Everybody has gone, and nobody said a word.</summary>
    protected override Task Round() => database.Write(async change =>
    {
        foreach (string pot in await change.All($"SELECT id FROM pots WHERE winner IS NULL AND opened_at < {Moment.Ago(longestRace)}", row => row.GetString(0)))
            await PayOut(change, pot, Nobody);
        await change.Run($"DELETE FROM pots WHERE opened_at < {Moment.Ago(memory)}");
    });
}
