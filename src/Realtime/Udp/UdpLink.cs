using LiteNetLib;

namespace Kestrava.Realtime.Udp;

/// <summary>The way to the other side of a UDP connection.</summary>
sealed class UdpLink : Link
{
    // A lost message delays all later ones, so it is resent as soon as its confirmation is late: after one round trip plus the ticks at both ends.
    const float Journeys = 1.1f, AtBothEnds = 50; // ms

    /// <summary>Null until the room has let the player in.</summary>
    public NetPeer? Far
    {
        get;
        set
        {
            field = value;
            if (value is not null) (value.ResendRttMultiplier, value.ResendFixedDelay) = (Journeys, AtBothEnds);
        }
    }

    public override void SendOrdered(ReadOnlySpan<byte> message) => Far?.Send(message, DeliveryMethod.ReliableOrdered);
    public override void SendState(ReadOnlySpan<byte> packet) => Far?.Send(packet, DeliveryMethod.Unreliable);
}
