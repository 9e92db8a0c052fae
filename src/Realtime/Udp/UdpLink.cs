using LiteNetLib;

namespace Kestrava.Realtime.Udp;

/// <summary>The way to the other side of a UDP connection.</summary>
sealed class UdpLink : Link
{
    /// <summary>Null until the room has let the player in.</summary>
    public NetPeer? Far { get; set; }

    public override void SendOrdered(ReadOnlySpan<byte> message) => Far?.Send(message, DeliveryMethod.ReliableOrdered);
    public override void SendState(ReadOnlySpan<byte> packet) => Far?.Send(packet, DeliveryMethod.Unreliable);
}
