namespace Kestrava.Realtime;

/// <summary>A player's connection to a room, wherever that runs. No threads: the game asks for what arrived and lets time pass.</summary>
public abstract class Connection(RoomPeer peer)
{
    public RoomPeer Peer { get; } = peer;
    public abstract bool IsLost { get; }

    /// <summary>Why the room let nobody in; none when it never answered, or when the connection broke later.</summary>
    public virtual Refusal Refusal => Refusal.None;

    /// <summary>Seconds since the other side was last heard. A room speaks several times a second.</summary>
    public virtual double Silence => 0;

    /// <summary>Hands over everything that has arrived.</summary>
    public abstract void Receive();

    /// <summary>One tick.</summary>
    public abstract void Step();

    /// <summary>Gives up this way alone. The player goes on by another one.</summary>
    public void Abandon() => Disconnect();

    public void Leave()
    {
        Peer.Close();
        Disconnect();
    }

    protected abstract void Disconnect();
}
