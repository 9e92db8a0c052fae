using LiteNetLib;
using LiteNetLib.Layers;

namespace Kestrava.Realtime.Udp;

/// <summary>What both ends of a UDP connection have in common.</summary>
static class UdpSocket
{
    /// <summary>
    /// Both sides keep the connection for this long, and messages arrive late: a cable that is unplugged for ten seconds costs only ten seconds.
    /// </summary>
    const int SilenceBeforeGone = 15_000; // ms
    public const int KnockPause = 100; // ms
    const int MostKnocks = 100; // so a game tries for ten seconds
    const int Header = 1; // bytes that the transport puts before a state packet
    const int MostFragments = 64; // of one long message; without a limit a single sender could fill the memory

    /// <summary>Creates a socket without threads of its own: the caller must update it.</summary>
    /// <param name="door">filters out datagrams from strangers</param>
    public static NetManager New(EventBasedNetListener listener, PacketLayerBase door)
    {
        NetDebug.Logger = new Silence();
        return new(listener, door)
        {
            UseNativeSockets = true,
            AutoRecycle = true,
            DisconnectTimeout = SilenceBeforeGone,
            MaxFragmentsCount = MostFragments,
            MtuOverride = Link.SafePacket + Header, // by default, it refuses the largest packets of a full room
            ReconnectDelay = KnockPause,
            MaxConnectAttempts = MostKnocks,
        };
    }

    /// <summary>Without this, strangers could fill the disk with a log line for every bad datagram.</summary>
    sealed class Silence : INetLogger
    {
        public void WriteNet(NetLogLevel level, string text, params object[] arguments) { }
    }
}
