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

/// <summary>What both ends of a UDP connection have in common.</summary>
static class UdpSocket
{
    const int SilenceBeforeGone = 5000; // ms
    const int MostFragments = 64; // of one long message; without a limit a single sender could fill the memory

    /// <summary>A socket without threads of its own: whoever has it lets time pass.</summary>
    public static NetManager New(EventBasedNetListener listener)
    {
        NetDebug.Logger = new Silence();
        return new(listener) { UseNativeSockets = true, AutoRecycle = true, DisconnectTimeout = SilenceBeforeGone, MaxFragmentsCount = MostFragments };
    }

    /// <summary>Otherwise a stranger could fill the disk, with a line for every bad datagram.</summary>
    sealed class Silence : INetLogger
    {
        public void WriteNet(NetLogLevel level, string text, params object[] arguments) { }
    }
}
