/*
 * Gives tests a component whose replicated properties cover numbers, an enum, strings, structs,
 * references and collections. Door's callbacks and two of its remote calls append text to Heard,
 * so a test can check both their order and their arguments. AskToOpen writes no text but changes
 * IsOpen, which is replicated in turn. Shout does the same for a call without an object, and its
 * list is static.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Realtime;

namespace Kestrava.Engine.Tests.Rooms;

public enum Wood : byte { Oak, Pine }

public record struct Hinge(Vector3 Place, byte Rust, bool IsOiled, Wood Wood);

public struct Visit
{
    [Characters(8)] public string Who;
    [Replicated(Bits = 4)] public int Times;
}

/// <summary>A networked component with one of everything.</summary>
public partial class Door : NetworkedComponent
{
    public readonly List<string> Heard = [];

    [Replicated(OnChanged = nameof(Swing))] public partial bool IsOpen { get; set; }
    [Replicated, Characters(8)] public partial string OwnerId { get; set; }
    [Replicated] public partial float Weight { get; set; }
    [Replicated(Step = 0.001f, Bits = 18)] public partial float Angle { get; set; }
    /// <summary>
    /// Five bits can tell 32 values apart, so an int outside that range does not fit.
    /// </summary>
    [Replicated(Bits = 5)] public partial int Gear { get; set; }
    [Replicated] public partial Wood Wood { get; set; }
    [Replicated] public partial double Age { get; internal set; }
    [Replicated] public partial Hinge Hinge { get; set; }
    [Replicated] public partial PlayerRef Guest { get; set; }
    [Replicated] public partial NetworkedObject? Key { get; set; }
    [Replicated, Capacity(4)] public partial ReplicatedArray<Hinge> Hinges { get; }
    [Replicated, Capacity(3)] public partial ReplicatedDictionary<PlayerRef, Visit> Visits { get; }

    protected override void Spawned() => Heard.Add("spawned");
    protected override void Despawned() => Heard.Add($"despawned with {OwnerId}");
    protected override void AuthorityChanged() => Heard.Add($"held by {NetworkedObject.StateAuthority}");
    protected override void StateChanged(ReadOnlySpan<string> properties) => Heard.Add($"changed {string.Join(" ", properties!)}");

    void Swing() => Heard.Add($"swings {IsOpen}");

    [RemoteCall(Senders.Anyone, Receivers.All)]
    void Knock(int key, string? call, Hinge info, CallInfo sender) => Heard.Add($"knock {key} {call} {info.Place.Y} {info.Wood} from {sender.Sender}");

    [RemoteCall(Senders.StateAuthority, Receivers.OnePlayer)]
    void Whisper(string word) => Heard.Add($"whisper {word}");

    /// <summary>
    /// Force must be above 1: asking with true and exactly 1 gives false. Such a weak request also
    /// closes a door that was open, since the result is assigned either way.
    /// </summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void AskToOpen(bool open, double force) => IsOpen = open && force > 1;
}

/// <summary>A call that belongs to no object.</summary>
public static partial class Shout
{
    public static readonly List<string> Heard = [];

    /// <summary>
    /// Field initializers run before this body, so Heard exists when its Clear is registered. The
    /// list object stays the same and is only emptied.
    /// </summary>
    static Shout() => Statics.ResetWith(Heard.Clear);

    [RemoteCall(Senders.Anyone, Receivers.All)]
    static void SendGlobal(string text, CallInfo call) => Heard.Add($"{call.Sender}: {text}");
}
