using System.Diagnostics;
using System.Net;
using LiteNetLib;
using LiteNetLib.Utils;

namespace Kestrava.Realtime.Udp;

/// <summary>A player's connection to a room on a server.</summary>
public sealed class UdpConnection : Connection
{
    readonly NetManager socket;
    readonly UdpLink link;
    readonly PlayerDoor door;
    readonly long firstKnock = Stopwatch.GetTimestamp();
    long lastPump = Stopwatch.GetTimestamp();
    bool isLost;
    Refusal refusal;

    /// <param name="ticket">from the server with the accounts; it names the player and the room</param>
    /// <param name="key">comes with the ticket and encrypts the traffic</param>
    /// <param name="from">the player's side of a room that is gone, to continue here with all its objects</param>
    public UdpConnection(Vocabulary vocabulary, IPEndPoint server, string ticket, byte[] key, RoomPeer? from = null)
        : this(vocabulary, server, new PlayerDoor(ticket, key), new UdpLink(), from) { }

    UdpConnection(Vocabulary vocabulary, IPEndPoint server, PlayerDoor door, UdpLink link, RoomPeer? from) : base(from ?? new(vocabulary, link))
    {
        from?.MoveTo(link);
        (this.link, this.door) = (link, door);
        var listener = new EventBasedNetListener();
        listener.PeerConnectedEvent += far => link.Far = far;
        listener.PeerDisconnectedEvent += (_, end) =>
        {
            isLost = true;
            if (end.Reason == DisconnectReason.ConnectionRejected && end.AdditionalData.TryGetByte(out byte reason)) refusal = (Refusal)reason;
        };
        listener.NetworkReceiveEvent += (_, reader, _, method) => Peer.Receive(reader.GetRemainingBytesSpan(), method == DeliveryMethod.ReliableOrdered);
        socket = UdpSocket.New(listener, door);
        var knock = NetDataWriter.FromBytes(Knock.Write(vocabulary.Edition, from?.Seat ?? default), copy: false);
        isLost = !socket.StartInManualMode(0) || socket.Connect(server, knock) is null;
    }

    public override Refusal Refusal => refusal;
    public override bool IsLost => isLost;
    public override double Silence => link.Far is { } far ? far.TimeSinceLastPacket / 1000 : Stopwatch.GetElapsedTime(firstKnock).TotalSeconds;

    /// <summary>Also sends the requests to connect, so it must be called before there is any answer.</summary>
    public override void Receive()
    {
        Pump();
        socket.PollEvents();
    }

    public override void Step()
    {
        Peer.Step();
        Pump(); // sends the data of this tick now, not with the next frame
    }

    void Pump()
    {
        long now = Stopwatch.GetTimestamp();
        float passed = (float)Stopwatch.GetElapsedTime(lastPump, now).TotalMilliseconds;
        socket.ManualUpdate(door.IsAsked ? passed + UdpSocket.KnockPause : passed); // the next request to connect is due at once
        (door.IsAsked, lastPump) = (false, now);
    }

    protected override void Disconnect()
    {
        socket.Stop();
        door.Dispose();
    }
}
