using System.Collections.Concurrent;
using System.Diagnostics;
using System.Security.Cryptography;
using System.Text;
using LiteNetLib;

namespace Kestrava.Realtime.Udp;

/// <summary>
/// Any number of rooms behind one socket, on one thread. Hosts share nothing, so nothing is locked: a machine can run one for each core that it
/// has to spare. A fault in one room ends that room alone; its players knock again and meet in a new one.
/// </summary>
public sealed class RoomHost : IDisposable
{
    const double Tick = 1.0 / Room.TicksPerSecond;
    const double MostDebt = 1; // seconds; after a longer stop, ticks are not caught up
    const long TicketMemory = 120_000; // ms; no ticket is good for so long
    const double Late = 0.005; // seconds; more is felt by nobody yet, but the machine has no room left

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

    /// <summary>Which room a ticket opens, for whom, and the key to what is said there.</summary>
    public sealed record Admission(string Room, string UserId, byte[] Key, string Name = "");

    sealed record Seat(string RoomName, string UserId, Room Room, int Player, UdpLink Link);

    /// <param name="read">reads a ticket; null when it is not good (any more). Called on the host's thread.</param>
    /// <param name="signature">for the seats of rooms that end; the next host that has it knows them again</param>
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

    /// <summary>A fault has ended a room. Raised on the host's thread.</summary>
    public event Action<string, Exception>? RoomBroke;

    /// <summary>Where a player is, or null.</summary>
    public string? RoomOf(string userId) => seats.GetValueOrDefault(userId);

    public void Dispose()
    {
        isStopping = true;
        thread.Join();
    }

    // ---- coming and going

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

    /// <summary>His last connection broke and we have not noticed yet, or he plays twice.</summary>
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

    // ---- what players say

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

    // ---- the beat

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
