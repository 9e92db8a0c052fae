namespace Kestrava.Realtime;

/// <summary>
/// The way to the other side. Ordered messages arrive once, in order: the transport cuts long ones into safe datagrams, up to 64.
/// State packets may be lost, late or doubled.
/// </summary>
public abstract class Link
{
    public const int SafePacket = 1180; // bytes; with all headers below 1,280, which every road carries in one piece

    public abstract void SendOrdered(ReadOnlySpan<byte> message);
    public abstract void SendState(ReadOnlySpan<byte> packet);
}
