using System.Net;
using System.Net.Sockets;
using System.Text.Json;
using Kestrava.Server.Data;

namespace Kestrava.Server.Rooms;

/// <summary>
/// Machines that share a database pin up there which rooms they run, so that friends find each other wherever they log in. Who claims a name first
/// has the room; the claim of a machine that fell silent is free again.
/// </summary>
sealed class RoomBoard(Database database, RoomDirectory rooms, Settings settings, ILogger<RoomBoard> log) : Rounds(beat: TimeSpan.FromSeconds(1), log)
{
    const int RowsAtOnce = 100; // or thousands of rooms would take longer than a beat

    static readonly TimeSpan silence = TimeSpan.FromSeconds(5), doorPatience = TimeSpan.FromSeconds(0.5);

    string own = settings.Machine; // where players reach this machine, as the last of them did

    static string Alive => Moment.Ago(silence);

    /// <summary>The rooms of all machines.</summary>
    public async Task<List<RoomDirectory.Listed>> All(string? version, string? region) =>
    [
        .. rooms.All(version, region),
        .. await database.Read(change => change.All($"""
            SELECT told FROM rooms WHERE version = {version} AND region = {region} AND told IS NOT NULL AND machine <> {settings.Machine} AND seen_at > {Alive}
            """, Read)),
    ];

    static RoomDirectory.Listed Read(System.Data.IDataRecord row) => JsonSerializer.Deserialize<RoomDirectory.Listed>(row.GetString(0))!;

    /// <summary>The machines beside this one, for players whose own one ends. Only those that were told their address can be found.</summary>
    public Task<List<string>> Neighbours(string own) => database.Read(change =>
        change.All($"SELECT address FROM machines WHERE seen_at > {Alive} AND address <> {own} ORDER BY address", row => row.GetString(0)));

    /// <summary>Where a room runs that is not ours. Null when it is, or from now on shall be.</summary>
    /// <param name="lost">where a player has just lost the room; it is free at once when nobody answers there</param>
    public async Task<string?> FindElsewhere(string key, string ownAddress, bool mayCreate, string? lost = null)
    {
        own = ownAddress;
        string? holder = await database.Read(change => Holder(change, key));
        string? dead = holder is not null && holder == lost && !await Answers(holder) ? holder : null;
        return await database.Write(async change =>
        {
            if (!rooms.Has(key) && mayCreate)
                await change.Run($"""
                    INSERT INTO rooms (key, machine, address, seen_at) VALUES ({key}, {settings.Machine}, {ownAddress}, {Moment.Now})
                    ON CONFLICT (key) DO UPDATE SET machine = excluded.machine, address = excluded.address, seen_at = excluded.seen_at,
                        told = CASE WHEN {lost ?? ""} <> '' THEN rooms.told END
                    WHERE rooms.seen_at < {Alive} OR rooms.address = {dead ?? ""}
                    """);
            return await Holder(change, key);
        });
    }

    Task<string?> Holder(Change change, string key) =>
        change.Text($"SELECT address FROM rooms WHERE key = {key} AND machine <> {settings.Machine} AND seen_at > {Alive}");

    /// <summary>A room that goes on after its end is what it was: one that was not listed will not be.</summary>
    public async Task<RoomDirectory.Wish> Remember(string key, RoomDirectory.Wish wish)
    {
        var was = await database.Read(change => change.First($"SELECT told FROM rooms WHERE key = {key} AND told IS NOT NULL", Read));
        return wish with { IsVisible = was is not null, Seats = was?.MaxPlayers ?? wish.Seats, Properties = was?.Properties };
    }

    static async Task<bool> Answers(string address)
    {
        using var patience = new CancellationTokenSource(doorPatience);
        using var door = new TcpClient();
        try
        {
            await door.ConnectAsync(IPEndPoint.Parse(address), patience.Token);
            return true;
        }
        catch (Exception closed) when (closed is SocketException or OperationCanceledException)
        {
            return false;
        }
    }

    protected override async Task Round()
    {
        await Moment.Follow(database);
        var told = rooms.Told();
        if (told.Count == 0 && settings.Address is null) return; // old rows grow silent by themselves
        await database.Write(async change =>
        {
            await change.Run($"DELETE FROM rooms WHERE seen_at < {Moment.Ago(10 * silence)}");
            if (settings.Address is { } address)
                await change.Run($"""
                    INSERT INTO machines (address, seen_at) VALUES ({address}, {Moment.Now})
                    ON CONFLICT (address) DO UPDATE SET seen_at = excluded.seen_at
                    """);
            foreach (var some in told.Chunk(RowsAtOnce)) // also when this machine has slept, and its rows were thrown away as those of a dead one
                await change.Run($"""
                    INSERT INTO rooms (key, machine, address, version, region, told, seen_at)
                    VALUES {Change.List(some.Select(room => (FormattableString)$"""
                        ({room.Key}, {settings.Machine}, {own}, {room.Version}, {room.Region},
                        {(room.Told is null ? null : JsonSerializer.Serialize(room.Told))}, {Moment.Now})
                        """))}
                    ON CONFLICT (key) DO UPDATE SET version = excluded.version, region = excluded.region, told = excluded.told, seen_at = excluded.seen_at
                    WHERE rooms.machine = excluded.machine
                    """);
        });
    }
}
