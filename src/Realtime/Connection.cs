namespace Kestrava.Realtime;

/// <summary>A player's connection to a room, wherever that runs. No threads: the game asks for what arrived and lets time pass.</summary>
public abstract class Connection(RoomPeer peer)
{
    public RoomPeer Peer { get; } = peer;
    public abstract bool IsLost { get; }

    /// <summary>Hands over everything that has arrived.</summary>
    public abstract void Receive();

    /// <summary>One tick.</summary>
    public abstract void Step();

    public void Leave()
    {
        Peer.Close();
        Disconnect();
    }

    protected abstract void Disconnect();
}
