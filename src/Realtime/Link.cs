namespace Kestrava.Realtime;

/// <summary>
/// Sends to the other side. Ordered messages arrive exactly once and in order; the transport splits long ones into up to 64 datagrams. State packets may be
/// lost, late or duplicated.
/// </summary>
public abstract class Link
{
    public const int SafePacket = 1180; // bytes; with all headers below 1,280, which every network carries unfragmented

    public abstract void SendOrdered(ReadOnlySpan<byte> message);
    public abstract void SendState(ReadOnlySpan<byte> packet);
}
