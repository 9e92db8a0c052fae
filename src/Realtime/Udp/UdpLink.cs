using LiteNetLib;

namespace Kestrava.Realtime.Udp;

/// <summary>The way to the other side of a UDP connection. With a key, nobody between the two can read or write what is said.</summary>
sealed class UdpLink(byte[]? key, bool isPlayer) : Link, IDisposable
{
    readonly Seal? own = key is null ? null : new(key, isPlayer), theirs = key is null ? null : new(key, !isPlayer);

    /// <summary>Null until the room has let the player in.</summary>
    public NetPeer? Far { get; set; }

    public override void SendOrdered(ReadOnlySpan<byte> message) => Send(message, DeliveryMethod.ReliableOrdered);
    public override void SendState(ReadOnlySpan<byte> packet) => Send(packet, DeliveryMethod.Unreliable);

    void Send(ReadOnlySpan<byte> plain, DeliveryMethod method)
    {
        if (Far is { } far)
            far.Send(own is null ? plain : own.Close(plain, method == DeliveryMethod.ReliableOrdered), method);
    }

    /// <summary>What the other side said; false when it was somebody else.</summary>
    public bool TryOpen(ReadOnlySpan<byte> bytes, bool isOrdered, out ReadOnlySpan<byte> plain)
    {
        plain = bytes;
        return theirs is null || theirs.TryOpen(bytes, isOrdered, out plain);
    }

    public void Dispose()
    {
        own?.Dispose();
        theirs?.Dispose();
    }
}
