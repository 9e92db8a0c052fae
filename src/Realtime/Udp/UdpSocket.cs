using LiteNetLib;
using LiteNetLib.Layers;

namespace Kestrava.Realtime.Udp;

/// <summary>What both ends of a UDP connection have in common.</summary>
static class UdpSocket
{
    /// <summary>A cable that is out for ten seconds costs ten seconds: until then both sides keep the seat, and what was said arrives late.</summary>
    const int SilenceBeforeGone = 15_000; // ms
    public const int KnockPause = 100; // ms
    const int MostKnocks = 100; // so a player knocks for ten seconds
    const int Header = 1; // bytes that the transport puts before a state packet
    const int MostFragments = 64; // of one long message; without a limit a single sender could fill the memory

    /// <summary>A socket without threads of its own: whoever has it lets time pass.</summary>
    /// <param name="door">keeps strangers from it</param>
    public static NetManager New(EventBasedNetListener listener, PacketLayerBase door)
    {
        NetDebug.Logger = new Silence();
        return new(listener, door)
        {
            UseNativeSockets = true,
            AutoRecycle = true,
            DisconnectTimeout = SilenceBeforeGone,
            MaxFragmentsCount = MostFragments,
            MtuOverride = Link.SafePacket + Header, // left alone, it refuses the largest packets of a full room
            ReconnectDelay = KnockPause,
            MaxConnectAttempts = MostKnocks,
        };
    }

    /// <summary>Otherwise a stranger could fill the disk, with a line for every bad datagram.</summary>
    sealed class Silence : INetLogger
    {
        public void WriteNet(NetLogLevel level, string text, params object[] arguments) { }
    }
}
