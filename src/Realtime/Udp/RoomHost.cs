using System.Diagnostics;
using LiteNetLib;
using LiteNetLib.Utils;

namespace Kestrava.Realtime.Udp;

/// <summary>
/// Any number of rooms behind one socket, on one thread. Hosts share nothing, so nothing is locked: a machine can run one for each core that it
/// has to spare.
/// </summary>
public sealed class RoomHost : IDisposable
{
    const double Tick = 1.0 / Room.TicksPerSecond;
    const double MostDebt = 1; // seconds; after a longer stop, ticks are not caught up

    readonly EventBasedNetListener listener = new();
    readonly NetManager socket;
    readonly Vocabulary vocabulary;
    readonly Func<string, Admission?> check;
    readonly Dictionary<string, Room> rooms = [];
    readonly Thread thread;
    volatile bool isStopping;

    /// <summary>Which room a ticket opens, and for whom.</summary>
    public sealed record Admission(string Room, string UserId);

    sealed record Seat(string RoomName, string UserId, Room Room, int Player);

    /// <param name="check">reads a ticket; null when it is not good (any more). Called on the host's thread.</param>
    public RoomHost(int port, Vocabulary vocabulary, Func<string, Admission?> check)
    {
        (this.vocabulary, this.check) = (vocabulary, check);
        listener.ConnectionRequestEvent += Admit;
        listener.NetworkReceiveEvent += Receive;
        listener.PeerDisconnectedEvent += (peer, _) => Leave(peer);
        socket = UdpSocket.New(listener);
        if (!socket.StartInManualMode(port)) throw new IOException($"UDP port {port} is taken");
        thread = new(Run) { IsBackground = true, Name = $"rooms {Port}" };
        thread.Start();
    }

    public int Port => socket.LocalPort;

    /// <summary>How many players each room has.</summary>
    public IReadOnlyDictionary<string, int> Players { get; private set; } = new Dictionary<string, int>();

    public void Dispose()
    {
        isStopping = true;
        thread.Join();
    }

    void Admit(ConnectionRequest request)
    {
        if (!Knock.TryRead(request.Data.GetRemainingBytesSpan(), out uint edition, out string ticket) || check(ticket) is not { } admission)
        {
            Reject(request, Refusal.NotAllowed);
            return;
        }
        if (edition != vocabulary.Edition)
        {
            Reject(request, Refusal.OtherEdition);
            return;
        }
        foreach (var seated in socket) // his last connection broke and we have not noticed yet, or he plays twice
            if (seated.Tag is Seat seat && seat.UserId == admission.UserId)
            {
                Leave(seated);
                seated.Disconnect();
            }
        if (!rooms.TryGetValue(admission.Room, out var room)) rooms.Add(admission.Room, room = new(vocabulary));
        if (room.PlayerCount == Room.MostPlayers)
        {
            Reject(request, Refusal.TooMany);
            return;
        }
        var peer = request.Accept();
        room.Join(new UdpLink { Far = peer }, admission.UserId, edition, out int player);
        peer.Tag = new Seat(admission.Room, admission.UserId, room, player);
        CountPlayers();
    }

    static void Reject(ConnectionRequest request, Refusal why) => request.Reject([(byte)why]);

    static void Receive(NetPeer peer, NetPacketReader reader, byte channel, DeliveryMethod method)
    {
        if (peer.Tag is Seat seat
            && seat.Room.Receive(seat.Player, reader.GetRemainingBytesSpan(), ordered: method == DeliveryMethod.ReliableOrdered) == Refusal.TooMany)
            peer.Disconnect();
    }

    void Leave(NetPeer peer)
    {
        if (peer.Tag is not Seat seat) return;
        peer.Tag = null;
        seat.Room.Leave(seat.Player);
        if (seat.Room.PlayerCount == 0) rooms.Remove(seat.RoomName);
        CountPlayers();
    }

    void CountPlayers() => Players = rooms.ToDictionary(room => room.Key, room => room.Value.PlayerCount);

    void Run()
    {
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
            foreach (var room in rooms.Values) room.Step();
            socket.ManualUpdate((float)(now - lastPump) * 1000);
            lastPump = now;
            next = now - next > MostDebt ? now + Tick : next + Tick;
        }
        socket.DisconnectAll();
        socket.Stop();
    }
}
