using Kestrava.Realtime.Udp;

namespace Kestrava.Server.Rooms;

/// <summary>Which rooms there are, and where the next player finds company.</summary>
sealed class RoomDirectory(RoomHost host)
{
    const int Seats = 8, LongestName = 32;
    static readonly TimeSpan onTheWay = TimeSpan.FromSeconds(2); // until a player whom we sent to a room is surely counted there

    readonly List<(string Room, DateTime Until)> promised = [];

    public sealed record Listed(string Name, int Players, int Seats);

    public IEnumerable<Listed> All() => host.Players.OrderBy(room => room.Key, StringComparer.Ordinal).Select(room => new Listed(room.Key, room.Value, Seats));

    /// <summary>A seat in the named room, or in the fullest one that has any left.</summary>
    public string Find(string? name)
    {
        if (name is not null && (name.Length is 0 or > LongestName || !name.All(char.IsAsciiLetterOrDigit))) throw new Refused(400, "This is no name for a room.");
        lock (promised)
        {
            promised.RemoveAll(seat => seat.Until < DateTime.UtcNow);
            if (name is not null && Taken(name) >= Seats) throw new Refused(409, "This room is full. Please pick another room.");
            string room = name ?? host.Players.Keys.Union(promised.Select(seat => seat.Room)).Where(room => Taken(room) < Seats).MaxBy(Taken) ?? Secrets.NewId();
            promised.Add((room, DateTime.UtcNow + onTheWay));
            return room;
        }
    }

    int Taken(string room) => host.Players.GetValueOrDefault(room) + promised.Count(seat => seat.Room == room);
}
