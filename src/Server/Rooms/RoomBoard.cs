using System.Text.Json;
using Kestrava.Server.Data;

namespace Kestrava.Server.Rooms;

/// <summary>
/// Machines that share a database pin up there which rooms they run, so that friends find each other wherever they log in. Who claims a name first
/// has the room; the claim of a machine that fell silent is free again.
/// </summary>
sealed class RoomBoard(Database database, RoomDirectory rooms, Settings settings) : BackgroundService
{
    static readonly TimeSpan beat = TimeSpan.FromSeconds(1), silence = TimeSpan.FromSeconds(5);

    static string Alive => Moment.Ago(silence);

    /// <summary>The rooms of all machines.</summary>
    public async Task<List<RoomDirectory.Listed>> All(string? version, string? region) =>
    [
        .. rooms.All(version, region),
        .. await database.Read(change => change.All($"""
            SELECT told FROM rooms WHERE version = {version} AND region = {region} AND told IS NOT NULL AND machine <> {settings.Machine} AND seen_at > {Alive}
            """, row => JsonSerializer.Deserialize<RoomDirectory.Listed>(row.GetString(0))!)),
    ];

    /// <summary>Where a room runs that is not ours. Null when it is, or from now on shall be.</summary>
    public Task<string?> FindElsewhere(string key, string ownAddress, bool mayCreate) => database.Write(async change =>
    {
        if (!rooms.Has(key) && mayCreate)
            await change.Run($"""
                INSERT INTO rooms (key, machine, address, seen_at) VALUES ({key}, {settings.Machine}, {ownAddress}, {Moment.Now})
                ON CONFLICT (key) DO UPDATE SET machine = excluded.machine, address = excluded.address, told = NULL, seen_at = excluded.seen_at
                WHERE rooms.seen_at < {Alive}
                """);
        return await change.Text($"SELECT address FROM rooms WHERE key = {key} AND machine <> {settings.Machine} AND seen_at > {Alive}");
    });

    protected override async Task ExecuteAsync(CancellationToken stopping)
    {
        using var timer = new PeriodicTimer(beat);
        while (await timer.WaitForNextTickAsync(stopping))
        {
            var own = rooms.Told();
            if (own.Count == 0) continue; // old rows grow silent by themselves
            await database.Write(async change =>
            {
                await change.Run($"DELETE FROM rooms WHERE seen_at < {Moment.Ago(10 * silence)}");
                foreach (var (key, version, region, told) in own)
                    await change.Run($"""
                        UPDATE rooms SET version = {version}, region = {region}, told = {(told is null ? null : JsonSerializer.Serialize(told))}, seen_at = {Moment.Now}
                        WHERE key = {key} AND machine = {settings.Machine}
                        """);
            });
        }
    }
}
