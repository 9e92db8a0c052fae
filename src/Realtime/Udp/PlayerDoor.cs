using System.Net;
using LiteNetLib.Layers;

namespace Kestrava.Realtime.Udp;

/// <summary>The player's counterpart of <see cref="HostDoor"/>: only datagrams from the player's own room reach the transport.</summary>
sealed class PlayerDoor(string ticket, byte[] key) : PacketLayerBase(Seal.Extra), IDisposable
{
    readonly Seal own = new(key, isFromPlayer: true), theirs = new(key, isFromPlayer: false);
    ulong word; // from the room, to be sent back
    bool isKnown;

    /// <summary>The room has answered, and waits for the next attempt to connect.</summary>
    public bool IsAsked { get; set; }

    public override void ProcessInboundPacket(ref IPEndPoint from, ref byte[] data, ref int length)
    {
        if (Seal.NumberOf(data.AsSpan(0, length)) > 0) isKnown |= theirs.TryOpen(data, ref length);
        else
        {
            if (Introduction.TryReadAnswer(data.AsSpan(0, length), key, out ulong told) && told != word) (word, IsAsked) = (told, true);
            length = 0;
        }
    }

    public override void ProcessOutBoundPacket(ref IPEndPoint to, ref byte[] data, ref int start, ref int length)
    {
        if (isKnown)
        {
            own.Close(data.AsSpan(start), ref length);
            return;
        }
        data = Introduction.Write(data.AsSpan(start, length), ticket, word, key);
        (start, length) = (0, data.Length);
    }

    public void Dispose()
    {
        own.Dispose();
        theirs.Dispose();
    }
}
