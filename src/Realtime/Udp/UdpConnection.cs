using System.Diagnostics;
using System.Net;
using LiteNetLib;
using LiteNetLib.Utils;

namespace Kestrava.Realtime.Udp;

/// <summary>A player's connection to a room on a server.</summary>
public sealed class UdpConnection : Connection
{
    readonly NetManager socket;
    long lastPump = Stopwatch.GetTimestamp();
    bool isLost;

    /// <param name="ticket">from the server that keeps the accounts; it names the player and his room</param>
    public UdpConnection(Vocabulary vocabulary, IPEndPoint server, string ticket) : this(vocabulary, server, ticket, new()) { }

    UdpConnection(Vocabulary vocabulary, IPEndPoint server, string ticket, UdpLink link) : base(new(vocabulary, link))
    {
        var listener = new EventBasedNetListener();
        listener.PeerConnectedEvent += far => link.Far = far;
        listener.PeerDisconnectedEvent += (_, end) =>
        {
            isLost = true;
            if (end.Reason == DisconnectReason.ConnectionRejected && end.AdditionalData.TryGetByte(out byte reason)) Refusal = (Refusal)reason;
        };
        listener.NetworkReceiveEvent += (_, reader, _, method) =>
            Peer.Receive(reader.GetRemainingBytesSpan(), ordered: method == DeliveryMethod.ReliableOrdered);
        socket = UdpSocket.New(listener);
        isLost = !socket.StartInManualMode(0) || socket.Connect(server, NetDataWriter.FromBytes(Knock.Write(vocabulary.Edition, ticket), copy: false)) is null;
    }

    /// <summary>Why the room let nobody in; none when it never answered, or when the connection broke later.</summary>
    public Refusal Refusal { get; private set; }

    public override bool IsLost => isLost;

    /// <summary>Also knocks at the room's door, so it must be called before there is any answer.</summary>
    public override void Receive()
    {
        Pump();
        socket.PollEvents();
    }

    public override void Step()
    {
        Peer.Step();
        Pump(); // what this tick has to say leaves now, not with the next frame
    }

    void Pump()
    {
        long now = Stopwatch.GetTimestamp();
        socket.ManualUpdate((float)Stopwatch.GetElapsedTime(lastPump, now).TotalMilliseconds);
        lastPump = now;
    }

    protected override void Disconnect() => socket.Stop();
}
