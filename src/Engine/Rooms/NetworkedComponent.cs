using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Rooms;

/// <summary>
/// A component whose state and calls reach every peer of the room. It works the same in single-player.
/// <code>
/// public sealed partial class Door : NetworkedComponent
/// {
///     [Replicated(OnChanged = nameof(Swing))] public partial bool IsOpen { get; set; }
///     [Replicated, Characters(8)] public partial string OwnerId { get; set; }
///     [Replicated, Capacity(4)] public partial ReplicatedArray&lt;float&gt; Hinges { get; }
///
///     protected override void Spawned() { if (HasStateAuthority) OwnerId = "ann"; }
///
///     void Swing() { }                                       // on every peer, once in the frame that sees the change
///
///     [RemoteCall(Senders.Anyone, Receivers.StateAuthority)] // called as RPC_Knock(3)
///     void Knock(int times, CallInfo call) => IsOpen = times > 2 &amp;&amp; call.Sender != PlayerRef.None;
/// }
/// </code>
/// It belongs to the nearest <see cref="NetworkedObject"/> on its object or above. <see cref="RoomRunner.Spawn"/> brings a template into
/// the room.
/// </summary>
public abstract class NetworkedComponent : Component
{
    internal ComponentState? State;
    internal int TickSlot = -1;
    object? networkedObject; // kept after it is destroyed

    /// <summary>The nearest one on this object or above. A spawned object always has one.</summary>
    public NetworkedObject NetworkedObject => (NetworkedObject)(networkedObject ??= Object.FindInParents<NetworkedObject>()!);

    /// <summary>
    /// True from just before <see cref="Spawned"/> until after <see cref="Despawned"/>. Outside, replicated properties must not be touched.
    /// </summary>
    public bool HasSpawned { get; internal set; }

    /// <summary>Whether this peer has authority over the state. Writes by any other peer are ignored.</summary>
    public bool HasStateAuthority => HasSpawned && NetworkedObject.HasStateAuthority;

    /// <summary>Whether the object belongs to the local player.</summary>
    public bool HasInputAuthority => HasSpawned && NetworkedObject.HasInputAuthority;

    // ---- hooks, in execution order

    /// <summary>Called only on the peer that spawns the object, just before the room is told about it: state written here is part of the spawn.</summary>
    protected internal virtual void Announcing() { }

    /// <summary>Called on every peer, once the object is in the room and its state is available.</summary>
    protected internal virtual void Spawned() { }

    /// <summary>Called after every physics step, on every peer, while the component is active, enabled and started.</summary>
    protected internal virtual void NetworkTick() { }

    /// <summary>Called on every peer when another player has state authority, or nobody, and before the first state from the new holder.</summary>
    protected internal virtual void AuthorityChanged() { }

    /// <summary>Called when replicated properties have changed since the last rendered frame. Initial values do not count as changes.</summary>
    protected internal virtual void StateChanged(ReadOnlySpan<string> properties) { }

    /// <summary>Called when the object leaves the room. Its state, other components and remote calls still work.</summary>
    protected internal virtual void Despawned() { }

    /// <summary>
    /// For a component that is also used outside rooms: returns <see cref="CountOfWords"/> words of its own there, which its replicated properties then read
    /// and write. Null: they use the state in the room.
    /// </summary>
    protected virtual uint[]? OwnWords => null;

    protected int CountOfWords => NetworkedKind.Of(GetType()).Form.Words.Length;

    // ---- requests to objects over which another player has authority

    /// <summary>
    /// Sends a request now and repeats it twice a second, until the state shows that it was granted. A newer request with the same name replaces the older one.
    /// Whoever receives it must be able to handle it twice.
    /// </summary>
    /// <param name="patience">seconds; then, or when the object leaves the room, <paramref name="givenUp"/> is called</param>
    protected void Insist(string wish, Func<bool> isSo, Action ask, float patience = 20, Action? givenUp = null) =>
        Wishes.Add(this, wish, isSo, ask, patience, givenUp);

    protected void Withdraw(string wish) => Wishes.Remove(this, wish);
    protected bool Insists(string wish) => Wishes.IsOpen(this, wish);

    // ---- for generated code

    protected internal virtual void RunChangeHandler(string property) { }

    protected internal virtual void RunCall(uint key, ref CallReader arguments, CallInfo info) { }

    protected internal ReadOnlySpan<uint> ReadWords(string property, int first, int count) =>
        OwnWords is { } own ? own.AsSpan(first, count) : (State ?? throw NotSpawned(property)).Words.Slice(first, count);

    protected internal uint ReadWord(string property, int index) => ReadWords(property, index, 1)[0];
    protected internal void WriteWord(string property, int index, uint value) => WriteWords(property, index, [value]);

    protected internal void WriteWords(string property, int first, ReadOnlySpan<uint> words)
    {
        if (OwnWords is { } own)
        {
            words.CopyTo(own.AsSpan(first));
            return;
        }
        var state = State ?? throw NotSpawned(property);
        for (int i = 0; i < words.Length; i++) state.Write(first + i, words[i]);
    }

    /// <summary>Creates a new string only when the characters have changed.</summary>
    protected string ReadText(string property, int first, int characters, ref string? last)
    {
        var words = ReadWords(property, first, characters + 1);
        if (last is null || !ReplicatedText.IsSame(words, last)) last = ReplicatedText.Read(words);
        return last;
    }

    /// <summary>Sends a call to its receivers. True when this peer is one of them, and must run the call at once.</summary>
    protected bool SendCall(string name, uint key, CallWriter arguments, PlayerRef receiver = default) =>
        RemoteCalls.Send(this, HasSpawned ? State! : throw NotSpawned(name), key, arguments, receiver);

    InvalidOperationException NotSpawned(string member) =>
        new($"{GetType().Name}.{member} was used while its object is in no room");
}
