using Kestrava.Engine.Objects;
using Kestrava.Realtime;

namespace Kestrava.Engine.Rooms;

/// <summary>
/// Makes an object known to the room, with one holder who alone writes its state. Inside a template further ones may stand below the first:
/// they come and go with it, but each has a state authority of its own.
/// </summary>
public sealed class NetworkedObject : Component
{
    int reportedVersion;

    /// <summary>
    /// Set for an object that stands in a scene: a name that is the same on every peer and used once. It belongs to the master client.
    /// </summary>
    public string? SceneKey;

    internal Replica? Replica;
    internal SpawnedGroup? Misfit; // stands in its place in the room, with other components
    internal NetworkedComponent[] Components = []; // as the room numbers them

    /// <summary>Whether the object is in a room.</summary>
    public bool IsValid => !IsGone && Replica is not null;

    /// <summary>0 while it is in no room.</summary>
    public uint NetworkId => Replica?.Id.Value ?? 0;

    public PlayerRef StateAuthority => new(Replica?.Holder ?? 0);

    /// <summary>The player to whom the object belongs, decided when it is spawned.</summary>
    public PlayerRef InputAuthority => new(Replica?.Group.InputAuthority ?? 0);

    public bool HasStateAuthority => Replica is not null && StateAuthority == RoomRunner.LocalPlayer;
    public bool HasInputAuthority => Replica is not null && InputAuthority == RoomRunner.LocalPlayer;

    /// <summary>The room has its state as it is here. While a line is broken, it lacks what this peer has written since.</summary>
    public bool IsTold => Replica is { } replica && RoomRunner.Peer!.HasTold(replica);

    /// <summary>
    /// Granted when nobody holds it, or when the holder gives way. <see cref="NetworkedComponent.AuthorityChanged"/> tells.
    /// </summary>
    public void RequestAuthority()
    {
        if (IsValid && !HasStateAuthority) RoomRunner.RequestAuthority(NetworkId);
    }

    /// <summary>Lets go: the state stays, and anybody may claim it. False when this peer did not hold it.</summary>
    public bool ReleaseAuthority()
    {
        if (!HasStateAuthority) return false;
        RoomRunner.Peer!.ReleaseAuthority(Replica!);
        return true;
    }

    /// <summary>Gives the object to somebody else; if he has left meanwhile, anybody may claim it. False when this peer did not hold it.</summary>
    public bool HandAuthorityTo(PlayerRef next)
    {
        if (!HasStateAuthority) return false;
        RoomRunner.Peer!.ReleaseAuthority(Replica!, next.Number);
        return true;
    }

    /// <summary>
    /// Such a player hears every change of a detailed object at once. The state authority decides it; a new one starts with nobody.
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

    // ---- joined to its replica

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
