namespace Kestrava.Realtime;

/// <summary>A player's connection to a room, local or on a server. It has no threads: the game calls <see cref="Receive"/> and <see cref="Step"/>.</summary>
public abstract class Connection(RoomPeer peer)
{
    public RoomPeer Peer { get; } = peer;
    public abstract bool IsLost { get; }

    /// <summary>Why the room refused the player. None when it never answered, or when the connection broke later.</summary>
    public virtual Refusal Refusal => Refusal.None;

    /// <summary>Seconds since the last packet from the room, which sends several per second.</summary>
    public virtual double Silence => 0;

    /// <summary>Passes everything that has arrived on to <see cref="Peer"/>.</summary>
    public abstract void Receive();

    /// <summary>One tick.</summary>
    public abstract void Step();

    /// <summary>Closes this connection only; the player continues with another one.</summary>
    public void Abandon() => Disconnect();

    public void Leave()
    {
        Peer.Close();
        Disconnect();
    }

    protected abstract void Disconnect();
}
