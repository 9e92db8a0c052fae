using System.Collections.Concurrent;
using Kestrava.Server.Data;
using Kestrava.Server.Notifications;
using Kestrava.Server.Rooms;

namespace Kestrava.Server.Social;

/// <summary>Profile and location of a player, as friends see them.</summary>
sealed record Whereabouts(string FriendId, string Username, int SelectedProfilePictureId,
    bool AppOnline, bool InRoom, string? GameId, string? Region, bool? IsPrivate);

sealed record RoomGuest(string UserId, string Username);
sealed record RoomDetails(string GameId, string Region, bool IsPrivate, int MaxPlayers, DateTime CreatedAt, List<RoomGuest> Players);

/// <summary>
/// Who is online, and in which room. Friends are told about every change. Each server keeps refreshing the entries of its players, so nobody stays online when
/// their server has died.
/// </summary>
sealed class Presence : Rounds
{
    static readonly TimeSpan beat = TimeSpan.FromSeconds(5), silence = TimeSpan.FromSeconds(50); // after which a server counts as dead
    static readonly TimeSpan departure = TimeSpan.FromSeconds(10); // by then, a player who follows a friend has left the old room, and everybody sees it
    const string FriendPresence = "friend_presence";
    const long Journeys = 7402; // lock for players who follow friends
    const int MostFarewells = 500; // per round, so that the rest of the round is not delayed

    readonly Database database;
    readonly Channels channels;
    readonly RoomDirectory rooms;
    readonly Settings settings;
    readonly ConcurrentDictionary<(string User, Func<string, Task> Deed), bool> undone = []; // failed updates, to be retried in the next round
    string? begun = Moment.Now; // null once the entries from this server's previous run are deleted
    long toldOnline;
    volatile bool hasNewcomer; // newcomers know the count from their login, and it may have changed since

    readonly SemaphoreSlim[] turns = [.. Enumerable.Range(0, 64).Select(static _ => new SemaphoreSlim(1))]; // keep the updates of each player in order

    public Presence(Database database, Channels channels, RoomDirectory rooms, Settings settings, ILogger<Presence> log) : base(beat, log)
    {
        (this.database, this.channels, this.rooms, this.settings) = (database, channels, rooms, settings);
        rooms.Changed += (user, left) => _ = TryUntilDone(user, _ => Move(user, left));
        channels.Moved += (user, friends) => _ = TryUntilDone(user, _ => Tell(friends, user), TellFriends);
    }

    public static string Alive => Moment.Ago(silence);

    /// <summary>
    /// Whether the player is online with a newer login. A game that reconnects by itself then gives way, because the player has moved on to another device.
    /// </summary>
    public async Task<bool> IsElsewhere(string token) => await database.Read(change => change.Number($"""
        SELECT count(*) FROM sessions JOIN presence ON presence.user_id = sessions.user_id
        WHERE token_hash = {Secrets.Hash(token)} AND presence.login > logged_in_at AND seen_at > {Alive}
        """)) > 0;

    /// <summary>Tells the player's current device about changes that another one, used before, still had to report.</summary>
    public async Task TellOtherDevice(Player player, string news)
    {
        if (await IsElsewhere(player.Token)) channels.Tell(new(player.Id, news, null));
    }

    public async Task Come(string user, string channel, string token)
    {
        await Change(user, () => $"""
            INSERT INTO presence (user_id, channel, machine, is_private, seen_at, login) SELECT {user}, {channel}, {settings.Machine}, 0, {Moment.Now},
                (SELECT logged_in_at FROM sessions WHERE token_hash = {Secrets.Hash(token)})
            WHERE {(channels.IsOpen(user, channel) ? 1 : 0)} = 1
            ON CONFLICT (user_id) DO UPDATE SET channel = excluded.channel, machine = excluded.machine, seen_at = excluded.seen_at, login = excluded.login
            """);
        hasNewcomer = true;
        if (rooms.WhereIs(user) is not null) await Move(user); // the channel was interrupted while the player drove on
    }

    /// <summary>Tells a player who just came online which friends are online. Otherwise friends who come at the same moment would miss each other.</summary>
    public async Task Introduce(string user)
    {
        foreach (var friend in await OfFriends(user))
            if (friend.AppOnline) channels.TellHere([user], FriendPresence, friend);
    }

    public Task Go(string user, string channel) => Change(user, () => $"DELETE FROM presence WHERE user_id = {user} AND channel = {channel}");

    /// <param name="later">what to do in the next round instead, if this fails</param>
    async Task TryUntilDone(string user, Func<string, Task> deed, Func<string, Task>? later = null)
    {
        try
        {
            await deed(user);
        }
        catch (Exception)
        {
            undone[(user, later ?? deed)] = true;
        }
    }

    /// <summary>
    /// Records that a player entered or left a room. Another server may report their next room before this one notices that they left, so leaving clears only
    /// the room that is given.
    /// </summary>
    Task Move(string user, RoomDirectory.Place? left = null) => Change(user, () =>
    {
        var place = rooms.WhereIs(user);
        FormattableString still = place is null && left is not null ? (FormattableString)$"AND room = {left.Name} AND region = {left.Region}" : $"";
        return $"""
            UPDATE presence SET room = {place?.Name}, region = {place?.Region}, is_private = {(place is { IsPrivate: true } ? 1 : 0)}, entered_at = {Moment.Now}
            WHERE user_id = {user} {still}
            """;
    });

    /// <summary>Who is in a room. For a private one, only the players inside may see this, even if another region has a public room of the same name.</summary>
    public Task<RoomDetails> Room(string asker, string name) => database.Read(async change =>
    {
        var guests = await change.All($"""
            SELECT users.id, name, region, is_private, entered_at FROM presence JOIN users ON users.id = user_id
            WHERE room = {name} AND seen_at > {Alive} ORDER BY entered_at
            """, row => new
            {
                Guest = new RoomGuest(row.GetString(0), row.GetString(1)), Region = row.GetString(2),
                IsPrivate = row.GetInt32(3) != 0, Since = row.GetTime(4),
            });
        var first = guests.Find(seated => seated.Guest.UserId == asker) ?? guests.Find(static seated => !seated.IsPrivate)
            ?? throw new Refused(404, "There is no such room.");
        guests.RemoveAll(seated => (seated.Region, seated.IsPrivate) != (first.Region, first.IsPrivate));
        return new RoomDetails(name, first.Region, first.IsPrivate, RoomDirectory.MostSeats, guests[0].Since,
            [.. guests.Select(static seated => seated.Guest)]);
    });

    public Task<List<Whereabouts>> OfFriends(string user) => database.Read(change => OfFriends(change, user));

    public static Task<List<Whereabouts>> OfFriends(Change change, string user) => change.All($"""
        SELECT users.id, name, picture, channel, room, region, is_private FROM friends
        JOIN users ON users.id = friend_id LEFT JOIN presence ON presence.user_id = friend_id AND seen_at > {Alive}
        WHERE friends.user_id = {user}
        """, Read);

    /// <summary>Only friends may see this.</summary>
    public async Task<Whereabouts> Of(string user, string asker) =>
        (await OfFriends(asker)).Find(friend => friend.FriendId == user) ?? throw new Refused(403, "Only friends can be followed.");

    /// <summary>
    /// Lets a player follow a friend into their room. Friends who follow each other at the same moment, two or more in a circle, would only swap rooms: so a
    /// player whom somebody is following stays, and nobody can follow a friend who is just leaving.
    /// </summary>
    public async Task SetOut(string user, string friend)
    {
        await Of(friend, user);
        string? reason = await database.Write(async change =>
        {
            await change.TakeTurn(Journeys);
            FormattableString underWay = $"""
                FROM journeys LEFT JOIN presence ON user_id = traveller
                WHERE begun_at > {Moment.Ago(departure)} AND (room IS NULL OR entered_at < begun_at) AND traveller <> {user}
                """;
            var followers = await change.All($"SELECT traveller {underWay} AND {user} IN (one, other)", row => row.GetString(0));
            if (followers.Count > 0) return followers.Contains(friend) ? "Your friend is on the way to you." : "Another friend is on the way to you.";
            if (await change.Number($"SELECT count(*) {underWay} AND traveller = {friend}") > 0) return "Your friend has left this room.";
            long guests = await change.Number($"""
                SELECT count(*) FROM presence AS guest JOIN presence AS host ON host.user_id = {friend}
                AND (guest.room, guest.region, guest.is_private) = (host.room, host.region, host.is_private)
                WHERE guest.seen_at > {Alive} AND guest.user_id <> {user}
                """);
            if (guests >= RoomDirectory.MostSeats) return "Your friend's room is full.";
            var (one, other) = string.CompareOrdinal(user, friend) < 0 ? (user, friend) : (friend, user);
            await change.Run($"DELETE FROM journeys WHERE traveller = {user} OR one = {one} AND other = {other}");
            await change.Run($"INSERT INTO journeys VALUES ({one}, {other}, {user}, {Moment.Now})");
            return null;
        });
        if (reason is not null) throw new Refused(409, reason);
    }

    /// <summary>Includes the player who asks, whose channel may not be open yet.</summary>
    public static async Task<long> CountOnline(Change change, string user) =>
        1 + await change.Number($"SELECT count(*) FROM presence WHERE seen_at > {Alive} AND user_id <> {user}");

    async Task Change(string user, Func<FormattableString> how)
    {
        if (await InTurn(user, () => database.Write(change => change.Run(how()))) > 0) await TellOfMove(user);
    }

    /// <summary>Tells friends where a player is now, with the current name and picture.</summary>
    public Task TellOfMove(string user) => TryUntilDone(user, TellFriends);

    /// <summary>Only friends who are online; the others ask for it when they come online.</summary>
    async Task TellFriends(string user)
    {
        var friends = await database.Read(change => change.All(
            $"SELECT friend_id FROM friends JOIN presence ON presence.user_id = friend_id WHERE friends.user_id = {user} AND seen_at > {Alive}",
            row => row.GetString(0)));
        if (friends.Count > 0) channels.TellOfMove(user, [.. friends]);
    }

    Task<bool> Tell(IReadOnlyCollection<string> friends, string user) => InTurn(user, () => database.Read(async change =>
    {
        channels.TellHere(friends, FriendPresence, await change.First($"""
            SELECT users.id, name, picture, channel, room, region, is_private
            FROM users LEFT JOIN presence ON presence.user_id = users.id WHERE users.id = {user}
            """, Read));
        return true;
    }));

    async Task<T> InTurn<T>(string user, Func<Task<T>> deed)
    {
        var turn = turns[(uint)user.GetHashCode() % turns.Length];
        await turn.WaitAsync();
        try
        {
            return await deed();
        }
        finally
        {
            turn.Release();
        }
    }

    static Whereabouts Read(System.Data.IDataRecord row)
    {
        bool isOnline = !row.IsDBNull(3), isInRoom = isOnline && !row.IsDBNull(4), isPrivate = isInRoom && row.GetInt64(6) != 0;
        return new(row.GetString(0), row.GetString(1), row.GetInt32(2), isOnline, isInRoom, row.GetText(4), row.GetText(5), isInRoom ? isPrivate : null);
    }

    protected override async Task Round()
    {
        await database.Write(async change =>
        {
            if (begun is not null) await change.Run($"DELETE FROM presence WHERE machine = {settings.Machine} AND seen_at < {begun}");
            await change.Run($"UPDATE presence SET seen_at = {Moment.Now} WHERE machine = {settings.Machine}");
        });
        begun = null; // only once: after the clock was set back, this would remove everybody in every round
        await SayWhoHasGone();
        await SayWhoIsHere();
        foreach (var (user, deed) in undone.Keys)
            if (undone.TryRemove((user, deed), out _)) await TryUntilDone(user, deed);
        if (hasNewcomer) (hasNewcomer, toldOnline) = (false, -1);
        long online = await database.Read(change => change.Number($"SELECT count(*) FROM presence WHERE seen_at > {Alive}"));
        if (online == toldOnline) return;
        channels.TellEverybodyHere("online_player_count", online);
        toldOnline = online;
    }

    /// <summary>Removes players whose server died, and those who left this one while the database could not be updated.</summary>
    async Task SayWhoHasGone()
    {
        var all = await database.Read(change => change.All(
            $"SELECT user_id, channel, machine FROM presence WHERE machine = {settings.Machine} OR seen_at < {Alive}",
            row => new { User = row.GetString(0), Channel = row.GetString(1), IsOurs = row.GetString(2) == settings.Machine }));
        var gone = all.Where(known => !known.IsOurs || !channels.IsOpen(known.User, known.Channel));
        foreach (var one in gone.Take(MostFarewells)) await Go(one.User, one.Channel);
    }

    /// <summary>
    /// Adds what is missing. Other servers may have removed the players of this one while it could not reach the database. A player's room is missing when
    /// their channel was reopened on another server, or when the server of their previous room reported late that they left; only the server that runs the
    /// current room knows better.
    /// </summary>
    async Task SayWhoIsHere()
    {
        var known = await database.Read(change => change.All($"SELECT user_id FROM presence WHERE machine = {settings.Machine}", row => row.GetString(0)));
        foreach (var (user, channel) in channels.Here.ExceptBy(known, static one => one.User).Take(MostFarewells))
            await Change(user, () => $"""
                INSERT INTO presence (user_id, channel, machine, is_private, seen_at, login)
                SELECT {user}, {channel.Id}, {settings.Machine}, 0, {Moment.Now}, {channel.Login} WHERE {(channels.IsOpen(user, channel.Id) ? 1 : 0)} = 1
                ON CONFLICT DO NOTHING
                """);
        var outside = await database.Read(change =>
            change.All($"SELECT user_id FROM presence WHERE room IS NULL AND seen_at > {Alive}", row => row.GetString(0)));
        foreach (string user in outside.Where(user => rooms.WhereIs(user) is not null).Take(MostFarewells)) await Move(user);
    }
}
