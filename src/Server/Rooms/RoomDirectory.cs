using Kestrava.Realtime.Udp;

namespace Kestrava.Server.Rooms;

/// <summary>What a room tells of itself: its language, whether only a code opens it, and that code, which nobody is told or keeps.</summary>
sealed record RoomProperties(string? L, int? P, string? A = null);

/// <summary>Which rooms there are, where their next players sit, and who is in which.</summary>
sealed class RoomDirectory
{
    public const int MostSeats = 8;
    const int LongestName = 40, LongestCode = 8;
    const int Distrust = 300_000; // ms
    const int OnTheWay = 12_000; // ms; a player knocks for ten; until then his room is there, even without anybody

    readonly RoomHost host;
    readonly TimeProvider clock; // its timestamps are set by nobody
    readonly Lock counter = new();
    readonly Dictionary<string, OpenRoom> rooms = []; // by their key
    readonly List<Promised> promised = [];
    readonly Dictionary<string, long> asked = []; // since when somebody asks for seats without coming

    public RoomDirectory(RoomHost host, TimeProvider? clock = null)
    {
        (this.host, this.clock) = (host, clock ?? TimeProvider.System);
        host.SeatTaken += user =>
        {
            lock (counter)
            {
                promised.RemoveAll(seat => seat.User == user);
                asked.Remove(user);
            }
            Changed?.Invoke(user);
        };
        host.SeatLeft += user => Changed?.Invoke(user);
    }

    long Now => (long)clock.GetElapsedTime(0).TotalMilliseconds;

    /// <summary>A seat for somebody on his way.</summary>
    sealed record Promised(string Room, string User, long Until, bool IsKept);

    sealed record OpenRoom(string Key, string Version, string Region, string Name, int Seats, bool IsVisible, RoomProperties? Properties);

    public sealed record Listed(string Name, int PlayerCount, int MaxPlayers, RoomProperties? Properties);

    /// <summary>A wish for a seat. A room that is not there is made, if the player may.</summary>
    /// <param name="SeeksCompany">any room that everybody may enter will do; the named one is made only if there is none</param>
    public sealed record Wish(string? AppVersion, string? Region, string? Name, bool MayCreate, bool IsVisible, int? Seats, RoomProperties? Properties,
        bool SeeksCompany = false);

    public readonly record struct Seat(string Key, string Room);

    /// <summary>Where a player is.</summary>
    public sealed record Place(string Name, string Region, bool IsPrivate);

    /// <summary>A player came into a room or left one. Raised on the rooms' own thread.</summary>
    public event Action<string>? Changed;

    public Place? WhereIs(string user)
    {
        if (host.RoomOf(user) is not { } key) return null;
        lock (counter) return rooms.TryGetValue(key, out var room) ? new(room.Name, room.Region, !room.IsVisible) : null;
    }

    public List<Listed> All(string? version, string? region)
    {
        lock (counter)
        {
            ForgetEmptyRooms();
            return [.. rooms.Values.Where(room => room.IsVisible && room.Version == version && room.Region == region)
                .Select(Tell)];
        }
    }

    /// <summary>Whether a look into the lobby shows it: everybody may know its name.</summary>
    public bool IsListed(string key)
    {
        lock (counter) return rooms.TryGetValue(key, out var room) && room.IsVisible;
    }

    public bool Has(string key)
    {
        lock (counter) return rooms.ContainsKey(key);
    }

    /// <summary>All rooms, for the machines beside this one. Those that are not to be listed tell nothing of themselves.</summary>
    public List<(string Key, string Version, string Region, Listed? Told)> Told()
    {
        lock (counter)
        {
            ForgetEmptyRooms();
            return [.. rooms.Values.Select(room => (room.Key, room.Version, room.Region, room.IsVisible ? Tell(room) : null))];
        }
    }

    Listed Tell(OpenRoom room) => new(room.Name, Taken(room.Key), room.Seats, room.Properties);

    /// <summary>Keeps a seat for the player until he comes.</summary>
    public Seat Promise(string user, Wish wish)
    {
        var (version, region, name) = (Code(wish.AppVersion), Code(wish.Region), Tidy(wish.Name));
        string key = KeyOf(wish);
        lock (counter)
        {
            ForgetEmptyRooms();
            promised.RemoveAll(seat => seat.User == user);
            var room = wish.SeeksCompany ? FindCompany(wish) : null;
            if (room is not null) key = room.Key;
            else if (!rooms.TryGetValue(key, out room))
            {
                if (!wish.MayCreate) throw new Refused(404, "This room is no longer available. Please pick another room.");
                rooms.Add(key, room = new(key, version, region, name, Math.Clamp(wish.Seats ?? MostSeats, 1, MostSeats), wish.IsVisible, Tidy(wish.Properties)));
            }
            if (Taken(key) >= room.Seats && host.RoomOf(user) != key) throw new Refused(409, "This room is full. Please pick another room.");
            long now = Now;
            asked.TryAdd(user, now);
            promised.Add(new(key, user, now + OnTheWay, IsKept: now - asked[user] < OnTheWay)); // who only ever asks keeps nobody out
            return new(key, room.Name);
        }
    }

    OpenRoom? FindCompany(Wish wish) => rooms.Values
        .Where(room => room.IsVisible && room.Properties?.P != 1 && room.Version == wish.AppVersion && room.Region == wish.Region && Taken(room.Key) < room.Seats)
        .MaxBy(room => (room.Properties?.L == wish.Properties?.L, Taken(room.Key)));

    public static string KeyOf(Wish wish) => $"{Code(wish.AppVersion)}/{Code(wish.Region)}/{Uri.EscapeDataString(Tidy(wish.Name).ToLowerInvariant())}";

    void ForgetEmptyRooms()
    {
        long now = Now;
        foreach (string user in asked.Keys.Where(user => now - asked[user] > Distrust).ToList()) asked.Remove(user);
        promised.RemoveAll(seat => seat.Until < now);
        foreach (string key in rooms.Keys.Where(key => host.Players.GetValueOrDefault(key) == 0 && !promised.Exists(seat => seat.Room == key)).ToList())
            rooms.Remove(key);
    }

    int Taken(string key) => host.Players.GetValueOrDefault(key) + promised.Count(seat => seat.IsKept && seat.Room == key && host.RoomOf(seat.User) != key);

    static string Code(string? code) => code is { Length: > 0 and <= LongestCode } && code.All(char.IsAsciiLetterOrDigit) ? code
        : throw new Refused(400, "Please update the game.");

    /// <summary>Everybody who looks into the lobby reads them.</summary>
    static RoomProperties? Tidy(RoomProperties? told) => told is null ? null : new(told.L is { Length: <= LongestCode } ? told.L : null, told.P);

    static string Tidy(string? name)
    {
        string tidy = string.Concat((name ?? "").EnumerateRunes().Where(Limits.IsSeen)).Trim();
        return tidy.Length is > 0 and <= LongestName ? tidy : throw new Refused(400, "This is no name for a room.");
    }
}
