using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Rooms;

/// <summary>
/// A component whose state and calls reach every peer of the room. It works the same for a player alone.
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
    object? networkedObject; // kept beyond its destruction

    /// <summary>The nearest one on this object or above. A spawned object always has one.</summary>
    public NetworkedObject NetworkedObject => (NetworkedObject)(networkedObject ??= Object.FindInParents<NetworkedObject>()!);

    /// <summary>
    /// True from just before <see cref="Spawned"/> until after <see cref="Despawned"/>. Outside, replicated properties must not be touched.
    /// </summary>
    public bool HasSpawned { get; internal set; }

    /// <summary>Whether this peer alone writes the state. A write by anybody else does not stick.</summary>
    public bool HasStateAuthority => HasSpawned && NetworkedObject.HasStateAuthority;

    /// <summary>Whether the object belongs to the local player.</summary>
    public bool HasInputAuthority => HasSpawned && NetworkedObject.HasInputAuthority;

    // ---- hooks, in execution order

    /// <summary>At the spawner alone, just before the room hears of the object: state written here is there from the start.</summary>
    protected internal virtual void Announcing() { }

    /// <summary>The object is in the room and its state in place, on every peer.</summary>
    protected internal virtual void Spawned() { }

    /// <summary>After every physics step, on every peer, while the component is active, enabled and started.</summary>
    protected internal virtual void NetworkTick() { }

    /// <summary>Somebody else holds the state authority now, or nobody. Every peer hears it before the new holder's first state.</summary>
    protected internal virtual void AuthorityChanged() { }

    /// <summary>Replicated properties changed since the last rendered frame. Initial values are no change.</summary>
    protected internal virtual void StateChanged(ReadOnlySpan<string> properties) { }

    /// <summary>The object leaves the room; its state, its neighbours and calls still work.</summary>
    protected internal virtual void Despawned() { }

    /// <summary>
    /// A component that also lives outside rooms returns words of its own there, <see cref="CountOfWords"/> of them: its replicated properties then
    /// read and write these. Null: what the room has.
    /// </summary>
    protected virtual uint[]? OwnWords => null;

    protected int CountOfWords => NetworkedKind.Of(GetType()).Form.Words.Length;

    // ---- what this player wants of an object that others hold

    /// <summary>
    /// Asks now, and twice a second again, until the state shows that it is so. A newer wish of the same name replaces the older. Whoever hears it
    /// must bear to hear it twice.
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

    /// <summary>A text is made anew only when its characters changed.</summary>
    protected string ReadText(string property, int first, int characters, ref string? last)
    {
        var words = ReadWords(property, first, characters + 1);
        if (last is null || !ReplicatedText.IsSame(words, last)) last = ReplicatedText.Read(words);
        return last;
    }

    /// <summary>Sends a call to its receivers; true when this peer is one of them, and so runs it at once.</summary>
    protected bool SendCall(string name, uint key, CallWriter arguments, PlayerRef receiver = default) =>
        RemoteCalls.Send(this, HasSpawned ? State! : throw NotSpawned(name), key, arguments, receiver);

    InvalidOperationException NotSpawned(string member) =>
        new($"{GetType().Name}.{member} was used while its object is in no room");
}
