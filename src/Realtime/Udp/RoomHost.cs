using System.Collections.Concurrent;
using System.Diagnostics;
using System.Security.Cryptography;
using System.Text;
using LiteNetLib;

namespace Kestrava.Realtime.Udp;

/// <summary>
/// Runs any number of rooms with one socket, on one thread. Hosts share nothing and need no locks, so a machine can run one on each free core. An exception in
/// a room ends only that room; its players reconnect and meet in a new one.
/// </summary>
public sealed class RoomHost : IDisposable
{
    const double Tick = 1.0 / Room.TicksPerSecond;
    const double MostDebt = 1; // seconds; after a longer stop, ticks are not caught up
    const long TicketMemory = 120_000; // ms; longer than any ticket is valid
    const double Late = 0.005; // seconds; players do not notice such a delay, but it shows that the machine is at its limit

    readonly EventBasedNetListener listener = new();
    readonly NetManager socket;
    readonly HostDoor door;
    readonly Vocabulary vocabulary;
    readonly byte[] signature;
    readonly Dictionary<string, long> usedTickets = []; // and until when they are remembered
    readonly Dictionary<string, Room> rooms = [];
    readonly ConcurrentDictionary<string, string> seats = []; // the room's name by user id
    readonly List<string> broken = [];
    readonly Thread thread;
    uint opened; // rooms so far
    volatile bool isStopping;

    /// <summary>What a ticket grants: the room, the user, and the key that encrypts their traffic.</summary>
    public sealed record Admission(string Room, string UserId, byte[] Key, string Name = "");

    sealed record Seat(string RoomName, string UserId, Room Room, int Player, UdpLink Link);

    /// <param name="read">reads a ticket; null when it is invalid or has expired. Called on the host's thread.</param>
    /// <param name="signature">the key that signs seats; another host with the same key recognises them when a room has failed</param>
    public RoomHost(int port, Vocabulary vocabulary, Func<string, Admission?> read, byte[] signature)
    {
        (this.vocabulary, this.signature, door) = (vocabulary, signature, new(read));
        listener.ConnectionRequestEvent += Admit;
        listener.NetworkReceiveEvent += Receive;
        listener.PeerDisconnectedEvent += (peer, _) => Leave(peer);
        socket = door.Socket = UdpSocket.New(listener, door);
        if (!socket.StartInManualMode(port)) throw new IOException($"UDP port {port} is taken, or closed to this user");
        thread = new(Run) { IsBackground = true, Name = $"rooms {Port}" };
        thread.Start();
    }

    public int Port => socket.LocalPort;

    /// <summary>How many players each room has.</summary>
    public IReadOnlyDictionary<string, int> Players { get; private set; } = new Dictionary<string, int>();

    /// <summary>How many ticks there were, and how many of them began late.</summary>
    public (long All, long Late) Ticks { get; private set; }

    /// <summary>Whether a room still has a seat for a user. Asked on the host's thread.</summary>
    public Func<string, string, bool> HasSeat { get; set; } = static (_, _) => true;

    /// <summary>With the user id. Raised on the host's thread.</summary>
    public event Action<string>? SeatTaken;

    /// <summary>With the user id and the room. Raised on the host's thread.</summary>
    public event Action<string, string>? SeatLeft;

    /// <summary>An exception has ended a room. Raised on the host's thread.</summary>
    public event Action<string, Exception>? RoomBroke;

    /// <summary>Where a player is, or null.</summary>
    public string? RoomOf(string userId) => seats.GetValueOrDefault(userId);

    public void Dispose()
    {
        isStopping = true;
        thread.Join();
    }

    // ---- joining and leaving

    void Admit(ConnectionRequest request)
    {
        if (!Knock.TryRead(request.Data.GetRemainingBytesSpan(), out uint edition, out var former) || door.Find(request.RemoteEndPoint) is not { } visitor
            || !usedTickets.TryAdd(visitor.Ticket, Environment.TickCount64 + TicketMemory))
        {
            Reject(request, Refusal.NotAllowed);
            return;
        }
        var admission = visitor.Admission;
        if (edition == vocabulary.Edition) Unseat(admission.UserId);
        var room = rooms.GetValueOrDefault(admission.Room)
            ?? new(vocabulary, beat: opened++, (user, number, slot) => Sign($"{admission.Room} {user} {number} {slot}"));
        if (room.WhyNot(admission.UserId, edition, former) is not Refusal.None and var refusal)
        {
            Reject(request, refusal);
            return;
        }
        if (!HasSeat(admission.Room, admission.UserId))
        {
            Reject(request, Refusal.TooMany);
            return;
        }
        rooms[admission.Room] = room;
        var link = new UdpLink { Far = request.Accept() };
        int player = 0;
        Guard(admission.Room, () => room.Join(link, admission.UserId, edition, out player, former, admission.Name));
        link.Far.Tag = new Seat(admission.Room, admission.UserId, room, player, link);
        seats[admission.UserId] = admission.Room;
        CountPlayers();
        SeatTaken?.Invoke(admission.UserId);
    }

    /// <summary>Removes an older connection of the same user: it broke without our noticing, or the user is playing twice.</summary>
    void Unseat(string userId)
    {
        foreach (var seated in socket)
            if (seated.Tag is Seat seat && seat.UserId == userId)
            {
                Leave(seated);
                seated.Disconnect();
            }
    }

    byte[] Sign(string text) => HMACSHA256.HashData(signature, Encoding.UTF8.GetBytes(text));

    static void Reject(ConnectionRequest request, Refusal why) => request.Reject([(byte)why]);

    void Leave(NetPeer peer)
    {
        if (peer.Tag is not Seat seat) return;
        peer.Tag = null;
        Guard(seat.RoomName, () => seat.Room.Leave(seat.Player));
        if (seat.Room.PlayerCount == 0 && rooms.GetValueOrDefault(seat.RoomName) == seat.Room) rooms.Remove(seat.RoomName);
        seats.TryRemove(seat.UserId, out _);
        CountPlayers();
        SeatLeft?.Invoke(seat.UserId, seat.RoomName);
    }

    void CountPlayers() => Players = rooms.ToDictionary(room => room.Key, room => room.Value.PlayerCount);

    // ---- messages from players

    void Receive(NetPeer peer, NetPacketReader reader, byte channel, DeliveryMethod method)
    {
        if (peer.Tag is not Seat seat) return;
        bool isOrdered = method == DeliveryMethod.ReliableOrdered;
        try
        {
            if (seat.Room.Receive(seat.Player, reader.GetRemainingBytesSpan(), isOrdered) == Refusal.TooMany) peer.Disconnect();
        }
        catch (Exception fault)
        {
            Break(seat.RoomName, fault);
        }
    }

    // ---- faults

    void Guard(string room, Action work)
    {
        try
        {
            work();
        }
        catch (Exception fault)
        {
            Break(room, fault);
        }
    }

    void Break(string room, Exception fault)
    {
        if (broken.Contains(room)) return;
        broken.Add(room);
        RoomBroke?.Invoke(room, fault);
    }

    void CloseBrokenRooms()
    {
        foreach (string name in broken)
        {
            rooms.Remove(name);
            foreach (var peer in socket)
                if (peer.Tag is Seat seat && seat.RoomName == name) peer.Disconnect();
        }
        broken.Clear();
    }

    // ---- the loop

    void Run()
    {
        FineSleep.Begin();
        var clock = Stopwatch.StartNew();
        double next = Tick, lastPump = 0;
        while (!isStopping)
        {
            socket.PollEvents();
            double now = clock.Elapsed.TotalSeconds;
            if (now < next)
            {
                Thread.Sleep(1);
                continue;
            }
            Ticks = (Ticks.All + 1, Ticks.Late + (now - next > Late ? 1 : 0));
            foreach (var (name, room) in rooms)
            {
                try
                {
                    room.Step();
                }
                catch (Exception fault)
                {
                    Break(name, fault);
                }
            }
            if (broken.Count > 0) CloseBrokenRooms();
            if (Ticks.All % (10 * Room.TicksPerSecond) == 0) Sweep();
            socket.ManualUpdate((float)(now - lastPump) * 1000);
            lastPump = now;
            next = now - next > MostDebt ? now + Tick : next + Tick;
        }
        socket.DisconnectAll();
        socket.Stop();
        door.Dispose();
    }

    void Sweep()
    {
        door.Sweep();
        foreach (var (ticket, until) in usedTickets)
            if (Environment.TickCount64 > until) usedTickets.Remove(ticket);
    }
}
