using Kestrava.Realtime;
using Kestrava.Realtime.Udp;

namespace Kestrava.Server.Rooms;

/// <summary>A room's language, whether it needs a code, and that code, which is neither shown nor stored.</summary>
sealed record RoomProperties(string? L, int? P, string? A = null);

/// <summary>The rooms of this server, the seats reserved in them, and who is in which.</summary>
sealed class RoomDirectory
{
    public const int MostSeats = 8;
    public const string Gone = "This room is no longer available. Please pick another room.";
    const int LongestName = 40, LongestCode = 8;
    const int Distrust = 300_000; // ms
    const int OnTheWay = 12_000; // ms; games try to join for 10 s, and until then the room exists even if it is empty

    readonly RoomHost host;
    readonly TimeProvider clock; // for its monotonic timestamps, which nobody can set
    readonly Lock counter = new();
    readonly Dictionary<string, OpenRoom> rooms = []; // by their key
    readonly Dictionary<string, Promised> promised = []; // by user
    readonly Dictionary<string, long> emptied = []; // rooms that everybody has left, and when
    readonly Dictionary<string, long> asked = []; // since when a player has been asking for seats without taking one

    public RoomDirectory(RoomHost host, TimeProvider? clock = null)
    {
        (this.host, this.clock) = (host, clock ?? TimeProvider.System);
        host.SeatTaken += user =>
        {
            lock (counter)
            {
                TakeBack(user);
                asked.Remove(user);
            }
            Changed?.Invoke(user, null);
        };
        host.SeatLeft += (user, key) => Changed?.Invoke(user, PlaceOf(key));
        host.HasSeat = HasSeat;
    }

    long Now => (long)clock.GetElapsedTime(0).TotalMilliseconds;

    /// <summary>A seat reserved for a player who is about to join.</summary>
    sealed record Promised(OpenRoom Room, long Until, bool IsKept);

    sealed record OpenRoom(string Key, string Version, string Region, string Name, int Seats, bool IsVisible, RoomProperties? Properties)
    {
        public readonly HashSet<string> Expected = []; // players with a reserved seat
        public long KeptUntil; // free seats are kept until then for the players who were in it when it failed
    }

    public sealed record Listed(string Name, int PlayerCount, int MaxPlayers, RoomProperties? Properties)
    {
        /// <summary>How well it suits a player who looks for company: their own language first, then the most players. Null when they cannot enter.</summary>
        public (bool IsSameLanguage, int Company)? Suits(Wish wish) =>
            Properties?.P != 1 && PlayerCount < MaxPlayers ? (Properties?.L == wish.Properties?.L, PlayerCount) : null;
    }

    /// <summary>A request for a seat. If the room does not exist, it is created, provided that the player may do so.</summary>
    /// <param name="SeeksCompany">any public room will do; the named one is created only if there is none</param>
    public sealed record Wish(string? AppVersion, string? Region, string? Name, bool MayCreate, bool IsVisible, int? Seats, RoomProperties? Properties,
        bool SeeksCompany = false);

    public readonly record struct Seat(string Key, string Room);

    /// <summary>The room in which a player is.</summary>
    public sealed record Place(string Name, string Region, bool IsPrivate);

    /// <summary>A player entered a room, or left the given one. Raised on the rooms' own thread.</summary>
    public event Action<string, Place?>? Changed;

    public Place? WhereIs(string user) => host.RoomOf(user) is { } key ? PlaceOf(key) : null;

    Place? PlaceOf(string key)
    {
        lock (counter) return rooms.TryGetValue(key, out var room) ? new(room.Name, room.Region, !room.IsVisible) : null;
    }

    /// <summary>Checked when a player joins: after the reservation has expired, the seat may be taken.</summary>
    bool HasSeat(string key, string user)
    {
        lock (counter) return !rooms.TryGetValue(key, out var room) || Count(room, except: user) < room.Seats;
    }

    public List<Listed> All(string? version, string? region)
    {
        lock (counter) return [.. Open(version, region).Select(Tell)];
    }

    IEnumerable<OpenRoom> Open(string? version, string? region) =>
        rooms.Values.Where(room => room.IsVisible && room.Version == version && room.Region == region && IsThere(room));

    /// <summary>Whether the lobby lists the room, so that its name is no secret.</summary>
    public bool IsListed(string key)
    {
        lock (counter) return Find(key) is { IsVisible: true };
    }

    public bool Has(string key)
    {
        lock (counter) return Find(key) is not null;
    }

    /// <summary>All rooms, for the other servers, which are informed every second. Unlisted rooms reveal no details.</summary>
    public List<(string Key, string Version, string Region, Listed? Told)> Told()
    {
        lock (counter)
        {
            ForgetWhatIsOver();
            return [.. rooms.Values.Select(room => (room.Key, room.Version, room.Region, room.IsVisible ? Tell(room) : null))];
        }
    }

    Listed Tell(OpenRoom room) => Describe(room, Taken(room));
    static Listed Describe(OpenRoom room, int players) => new(room.Name, players, room.Seats, room.Properties);

    /// <summary>How a new room will be listed once the player who asks for it has joined. Null when it is not to be listed.</summary>
    public static Listed? Foretell(Wish wish) => wish.IsVisible ? Describe(New(wish), players: 1) : null;

    static OpenRoom New(Wish wish) => new(KeyOf(wish), Code(wish.AppVersion), Code(wish.Region), Tidy(wish.Name),
        Math.Clamp(wish.Seats ?? MostSeats, 1, MostSeats), wish.IsVisible, Tidy(wish.Properties));

    public bool HasCompany(string user, Wish wish)
    {
        lock (counter) return FindCompany(wish, user) is not null;
    }

    /// <summary>Reserves a seat until the player joins.</summary>
    /// <param name="isBack">the room failed while the player was in it, and continues</param>
    public Seat Promise(string user, Wish wish, bool isBack = false)
    {
        string key = KeyOf(wish);
        lock (counter)
        {
            var room = (wish.SeeksCompany ? FindCompany(wish, user) : null) ?? Find(key);
            TakeBack(user);
            if (room is null)
            {
                if (!wish.MayCreate) throw new Refused(404, Gone);
                bool hasEmptied = rooms.ContainsKey(key) || emptied.ContainsKey(key);
                rooms[key] = room = New(wish);
                if (isBack && !hasEmptied) room.KeptUntil = Now + OnTheWay; // the server has failed, and others come back too
            }
            else if (wish.MayCreate && !isBack && wish.IsVisible != room.IsVisible)
                throw new Refused(409, "This name is taken."); // otherwise a private group and strangers would end up in the same room
            bool isFull = (isBack ? Count(room) : Taken(room)) >= room.Seats;
            if (isFull && host.RoomOf(user) != room.Key) throw new Refused(409, "This room is full. Please pick another room.");
            long now = Now;
            if (!asked.TryGetValue(user, out long since) || now - since > Distrust) asked[user] = since = now;
            promised[user] = new(room, now + OnTheWay, IsKept: now - since < OnTheWay); // a player who keeps asking but never joins blocks no seat
            room.Expected.Add(user);
            return new(room.Key, room.Name);
        }
    }

    OpenRoom? FindCompany(Wish wish, string user) => Open(wish.AppVersion, wish.Region)
        .Select(room => new { Room = room, Suits = Describe(room, Taken(room, except: user)).Suits(wish) })
        .Where(static one => one.Suits is not null).MaxBy(static one => one.Suits)?.Room;

    public static string KeyOf(Wish wish) => $"{Code(wish.AppVersion)}/{Code(wish.Region)}/{Uri.EscapeDataString(Spelling.Plain(Tidy(wish.Name)))}";

    OpenRoom? Find(string key) => rooms.GetValueOrDefault(key) is { } room && IsThere(room) ? room : null;

    /// <summary>Whether somebody is in the room or about to join.</summary>
    bool IsThere(OpenRoom room) => host.Players.GetValueOrDefault(room.Key) > 0 || room.Expected.Any(user => promised[user].Until >= Now);

    /// <summary>Occupied seats, as newcomers see them. A room that continues after a failure is full until all its players had time to come back.</summary>
    int Taken(OpenRoom room, string? except = null) => Now < room.KeptUntil ? room.Seats : Count(room, except);

    int Count(OpenRoom room, string? except = null) => host.Players.GetValueOrDefault(room.Key)
        + room.Expected.Count(user => user != except && promised[user] is { IsKept: true } seat && seat.Until >= Now && host.RoomOf(user) != room.Key);

    void TakeBack(string user)
    {
        if (promised.Remove(user, out var seat)) seat.Room.Expected.Remove(user);
    }

    void ForgetWhatIsOver()
    {
        long now = Now;
        foreach (var (user, since) in asked)
            if (now - since > Distrust) asked.Remove(user);
        foreach (var (user, seat) in promised)
            if (seat.Until < now) TakeBack(user);
        foreach (var (key, room) in rooms)
        {
            if (IsThere(room)) continue;
            rooms.Remove(key);
            emptied[key] = now;
        }
        foreach (var (key, since) in emptied)
            if (now - since > Distrust) emptied.Remove(key);
    }

    static string Code(string? code) => code is { Length: > 0 and <= LongestCode } && code.All(char.IsAsciiLetterOrDigit) ? code
        : throw new Refused(400, "Please update the game.");

    /// <summary>Without the code, because everybody who opens the lobby can read the rest.</summary>
    static RoomProperties? Tidy(RoomProperties? told) => told is null ? null : new(told.L is { Length: <= LongestCode } ? told.L : null, told.P);

    static string Tidy(string? name)
    {
        string tidy = string.Concat((name ?? "").EnumerateRunes().Where(Limits.IsSeen)).Trim();
        return tidy.Length is > 0 and <= LongestName ? tidy : throw new Refused(400, "This is no name for a room.");
    }
}
