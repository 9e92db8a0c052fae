using Kestrava.Server.Data;

namespace Kestrava.Server.Money;

/// <summary>
/// Parts and crates that players own, counted across all devices of an account. What they are is up to the game; each device reports only how its counts
/// changed.
/// </summary>
sealed class Backpacks(Database database, Deeds deeds)
{
    const int MostKinds = 5000, LongestName = 100; // the game has a few hundred

    public async Task<Dictionary<string, long>> Show(string user) =>
        (await database.Read(change => change.All($"SELECT name, count FROM things WHERE player = {user} AND count <> 0", Read)))
            .ToDictionary(StringComparer.Ordinal);

    static KeyValuePair<string, long> Read(System.Data.IDataRecord row) => new(row.GetString(0), row.GetInt64(1));

    public Task<bool> Change(Player player, Dictionary<string, int>? by) => deeds.Once(player, async change =>
    {
        await change.Hold(new("users"), player.Id);
        if (by is not { Count: <= MostKinds }) throw new Refused(400, "These are too many things.");
        foreach (var (name, more) in by)
            await change.Run($"""
                INSERT INTO things (player, name, count) VALUES ({player.Id}, {Limits.Text(name, LongestName, "The name of a thing")}, {(long)more})
                ON CONFLICT (player, name) DO UPDATE SET count = things.count + excluded.count
                """);
        if (await change.Number($"SELECT count(*) FROM things WHERE player = {player.Id}") > MostKinds) throw new Refused(400, "These are too many things.");
        return true;
    }, isLong: by?.Count > Database.ManyRows);
}
