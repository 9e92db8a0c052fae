using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;
using System.Text.Json;
using Kestrava.Server.Data;

namespace Kestrava.Server.Rooms;

/// <summary>
/// Servers that share a database list their rooms in it, so that friends find each other wherever they log in. The first server to claim a name runs the room;
/// when a server stops responding, its claims expire.
/// </summary>
sealed class RoomBoard(Database database, RoomDirectory rooms, Settings settings, ILogger<RoomBoard> log) : Rounds(beat: TimeSpan.FromSeconds(1), log)
{
    const int RowsAtOnce = 100; // otherwise thousands of rooms would take longer than one round
    const int SignOfLife = 8000, Hesitation = 3000; // ms; a room opens a moment after it was claimed
    const long Company = 7401; // lock for players who look for company

    static readonly TimeSpan silence = TimeSpan.FromSeconds(20), doorPatience = TimeSpan.FromSeconds(0.5);

    readonly ConcurrentDictionary<string, Pin> pinned = []; // what the database says about the rooms of this server
    long nextSign; // when all rows are written again, including those that were deleted while this machine was suspended
    string own = settings.Machine; // the address at which the last player reached this server

    sealed record Pin(RoomDirectory.Listed? Told, long At);

    static string Alive => Moment.Ago(silence);

    /// <summary>The rooms of all servers.</summary>
    public async Task<List<RoomDirectory.Listed>> All(string? version, string? region) =>
    [
        .. rooms.All(version, region),
        .. await database.Read(change => change.All($"""
            SELECT told FROM rooms WHERE version = {version} AND region = {region} AND told IS NOT NULL AND machine <> {settings.Machine} AND seen_at > {Alive}
            """, Read)),
    ];

    static RoomDirectory.Listed Read(System.Data.IDataRecord row) => JsonSerializer.Deserialize<RoomDirectory.Listed>(row.GetString(0))!;
    static string? Write(RoomDirectory.Listed? told) => told is null ? null : JsonSerializer.Serialize(told);

    /// <summary>The other servers, to which players can go when this one fails. Only those with a configured address are listed.</summary>
    public Task<List<string>> Neighbours(string own) => database.Read(change =>
        change.All($"SELECT address FROM machines WHERE seen_at > {Alive} AND address <> {own} ORDER BY address", row => row.GetString(0)));

    /// <summary>The address of the other server that runs a room. Null when it runs here, or should be created here.</summary>
    /// <param name="lost">the server on which a player just lost the room, or got no answer; if it does not respond, its claim is free at once</param>
    public async Task<string?> FindElsewhere(RoomDirectory.Wish wish, string ownAddress, string? lost = null)
    {
        own = ownAddress;
        string key = RoomDirectory.KeyOf(wish);
        string? holder = await database.Read(change => Holder(change, key));
        string? dead = holder is not null && holder == lost && !await Answers(holder) ? holder : null;
        return await database.Write(async change =>
        {
            if (wish.SeeksCompany)
            {
                await change.TakeTurn(Company); // otherwise friends who look for company at the same moment would each open a room
                if (await FindCompany(change, wish) is { } company) return company;
            }
            if (!rooms.Has(key) && wish.MayCreate)
            {
                var soon = RoomDirectory.Foretell(wish);
                if (await change.Run($"""
                    INSERT INTO rooms (key, machine, address, version, region, told, seen_at)
                    VALUES ({key}, {settings.Machine}, {ownAddress}, {wish.AppVersion}, {wish.Region}, {Write(soon)}, {Moment.Now})
                    ON CONFLICT (key) DO UPDATE SET machine = excluded.machine, address = excluded.address, seen_at = excluded.seen_at,
                        told = CASE WHEN {lost ?? ""} <> '' THEN rooms.told ELSE excluded.told END
                    WHERE rooms.seen_at < {Alive} OR rooms.address = {dead ?? ""}
                    """) > 0) pinned[key] = new(soon, Environment.TickCount64);
            }
            return await Holder(change, key);
        });
    }

    async Task<string?> FindCompany(Change change, RoomDirectory.Wish wish)
    {
        var open = await change.All($"""
            SELECT told, address FROM rooms
            WHERE version = {wish.AppVersion} AND region = {wish.Region} AND told IS NOT NULL AND machine <> {settings.Machine} AND seen_at > {Alive}
            """, row => new { Suits = Read(row).Suits(wish), Address = row.GetString(1) });
        return open.Where(static room => room.Suits is not null).MaxBy(static room => room.Suits)?.Address;
    }

    /// <summary>Whether such a room exists on any server.</summary>
    public async Task<bool> Has(string key) => rooms.Has(key) || await database.Read(change => Holder(change, key)) is not null;

    Task<string?> Holder(Change change, string key) =>
        change.Text($"SELECT address FROM rooms WHERE key = {key} AND machine <> {settings.Machine} AND seen_at > {Alive}");

    /// <summary>A room that continues after a failure keeps its properties, and stays unlisted if it was.</summary>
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
        long now = Environment.TickCount64;
        bool isSign = now >= nextSign;
        var told = rooms.Told();
        var news = told.Where(room => isSign || !pinned.TryGetValue(room.Key, out var pin) || pin.Told != room.Told).ToArray();
        var gone = pinned.Where(pin => pin.Value.At < now - Hesitation).Select(static pin => pin.Key).Except(told.Select(static room => room.Key)).ToArray();
        if (news.Length == 0 && gone.Length == 0 && (settings.Address is null || !isSign)) return; // old rows expire by themselves
        await database.Write(async change =>
        {
            if (isSign) await GiveSign(change);
            foreach (var some in gone.Chunk(RowsAtOnce))
                await change.Run($"""
                    UPDATE rooms SET seen_at = {Moment.Ago(silence)} WHERE machine = {settings.Machine}
                    AND key IN ({Change.List(some.Select(static key => (FormattableString)$"{key}"))})
                    """); // not deleted, so that players who lost the connection find the room as it was
            foreach (var some in news.Chunk(RowsAtOnce))
                await change.Run($"""
                    INSERT INTO rooms (key, machine, address, version, region, told, seen_at)
                    VALUES {Change.List(some.Select(room => (FormattableString)$"""
                        ({room.Key}, {settings.Machine}, {own}, {room.Version}, {room.Region}, {Write(room.Told)}, {Moment.Now})
                        """))}
                    ON CONFLICT (key) DO UPDATE SET version = excluded.version, region = excluded.region, told = excluded.told, seen_at = excluded.seen_at
                    WHERE rooms.machine = excluded.machine
                    """);
        });
        foreach (string key in gone) pinned.TryRemove(key, out _);
        foreach (var room in news) pinned[room.Key] = new(room.Told, now);
        if (isSign) nextSign = now + SignOfLife;
    }

    async Task GiveSign(Change change)
    {
        await change.Run($"DELETE FROM rooms WHERE seen_at < {Moment.Ago(3 * silence)}");
        if (settings.Address is { } address)
            await change.Run($"""
                INSERT INTO machines (address, seen_at) VALUES ({address}, {Moment.Now})
                ON CONFLICT (address) DO UPDATE SET seen_at = excluded.seen_at
                """);
    }
}
