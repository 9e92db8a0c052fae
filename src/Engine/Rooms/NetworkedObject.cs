using Kestrava.Engine.Objects;
using Kestrava.Realtime;

namespace Kestrava.Engine.Rooms;

/// <summary>
/// Makes an object part of the room. Only the player with state authority can write its state. In a template, further ones may be below the first: they are
/// spawned and removed with it, but each has its own state authority.
/// </summary>
public sealed class NetworkedObject : Component
{
    int reportedVersion;

    /// <summary>For an object of a scene: a unique name that is the same on every peer. The object belongs to the master client.</summary>
    public string? SceneKey;

    internal Replica? Replica;
    internal SpawnedGroup? Misfit; // the room's object with the same name, if its components differ
    internal NetworkedComponent[] Components = []; // in the room's order

    /// <summary>Whether the object is in a room.</summary>
    public bool IsValid => !IsGone && Replica is not null;

    /// <summary>0 while it is in no room.</summary>
    public uint NetworkId => Replica?.Id.Value ?? 0;

    public PlayerRef StateAuthority => new(Replica?.Holder ?? 0);

    /// <summary>The player to whom the object belongs, decided when it is spawned.</summary>
    public PlayerRef InputAuthority => new(Replica?.Group.InputAuthority ?? 0);

    public bool HasStateAuthority => Replica is not null && StateAuthority == RoomRunner.LocalPlayer;
    public bool HasInputAuthority => Replica is not null && InputAuthority == RoomRunner.LocalPlayer;

    /// <summary>Whether the room has confirmed everything that this peer has written to the object. It cannot do so while the connection is broken.</summary>
    public bool IsTold => Replica is { } replica && RoomRunner.Peer!.HasTold(replica);

    /// <summary>
    /// Asks for state authority, which is granted when nobody has it, or when the holder gives way. Then <see cref="NetworkedComponent.AuthorityChanged"/> is
    /// called.
    /// </summary>
    public void RequestAuthority()
    {
        if (IsValid && !HasStateAuthority) RoomRunner.RequestAuthority(NetworkId);
    }

    /// <summary>Gives up state authority: the state stays, and anybody may claim it. False when this peer did not have authority.</summary>
    public bool ReleaseAuthority()
    {
        if (!HasStateAuthority) return false;
        RoomRunner.Peer!.ReleaseAuthority(Replica!);
        return true;
    }

    /// <summary>
    /// Gives state authority to another player. If they have left already, anybody may claim it. False when this peer did not have authority.
    /// </summary>
    public bool HandAuthorityTo(PlayerRef next)
    {
        if (!HasStateAuthority) return false;
        RoomRunner.Peer!.ReleaseAuthority(Replica!, next.Number);
        return true;
    }

    /// <summary>
    /// Sets whether a player gets every change of a detailed object at once. Only the state authority can do this; when that changes, nobody is marked any
    /// more.
    /// </summary>
    public void SetAlwaysInterested(PlayerRef player, bool isInterested)
    {
        if (HasStateAuthority) RoomRunner.Peer!.SetInterest(Replica!, player.Number, isInterested);
    }

    protected internal override void Created()
    {
        if (SceneKey is not null) RoomRunner.AddSceneObject(this);
    }

    protected internal override void Destroyed() => RoomRunner.ForgetDestroyed(this);

    // ---- connection to the replica

    internal void Attach(RoomPeer peer, Replica replica, NetworkedComponent[] components)
    {
        Replica = replica;
        Components = components;
        for (int i = 0; i < components.Length; i++)
            components[i].State = new(peer, replica, i, NetworkedKind.Of(components[i].GetType()));
    }

    internal void TakeStateAsSeen()
    {
        reportedVersion = Replica!.Version;
        foreach (var component in Components) component.State!.TakeAsSeen();
    }

    internal void Detach()
    {
        foreach (var component in Components) (component.HasSpawned, component.State) = (false, null);
        Replica = null;
    }

    internal void ReportChanges(List<string> names)
    {
        if (Replica is null || Replica.Version == reportedVersion) return;
        reportedVersion = Replica.Version;
        foreach (var component in Components)
        {
            if (component.State is not { } state) return; // a listener took the object out of the room
            names.Clear();
            state.CollectChanges(names);
            if (names.Count > 0) Tell(component, names);
        }
    }

    static void Tell(NetworkedComponent component, List<string> names)
    {
        var changed = System.Runtime.InteropServices.CollectionsMarshal.AsSpan(names);
        try
        {
            foreach (string name in changed) component.RunChangeHandler(name);
            component.StateChanged(changed);
        }
        catch (Exception fault)
        {
            Log.Fault(component, fault);
        }
    }
}
