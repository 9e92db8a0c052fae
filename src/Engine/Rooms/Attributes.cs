using Kestrava.Realtime;

namespace Kestrava.Engine.Rooms;

/// <summary>
/// A partial property whose value every peer of the room sees. The object's state authority writes it. Possible are numbers, flags,
/// enumerations, texts, players, networked objects, structs of these, <see cref="ReplicatedArray{T}"/> and <see
/// cref="ReplicatedDictionary{TKey, TValue}"/>. On a member of such a struct it tells only how wide the member travels.
/// </summary>
[AttributeUsage(AttributeTargets.Property | AttributeTargets.Field)]
public sealed class ReplicatedAttribute : Attribute
{
    /// <summary>Bits that a whole number, or a float in steps, needs on its way. Less is cheaper.</summary>
    public int Bits { get; set; }

    /// <summary>Smallest difference of a float that matters; it travels as a whole number of steps.</summary>
    public float Step { get; set; }

    /// <summary>Name of a method without arguments that runs on every peer, once in a rendered frame, when the value has changed.</summary>
    public string? OnChanged { get; set; }
}

/// <summary>Longest text that fits, in characters; the rest is cut off. Without it a text has 32.</summary>
[AttributeUsage(AttributeTargets.Property | AttributeTargets.Field)]
public sealed class CharactersAttribute(int most) : Attribute
{
    public int Most { get; } = most;
}

/// <summary>Entries of a replicated array or dictionary.</summary>
[AttributeUsage(AttributeTargets.Property)]
public sealed class CapacityAttribute(int entries) : Attribute
{
    public int Entries { get; } = entries;
}

/// <summary>
/// The method runs on other peers. The compiler adds its sender: <c>RPC_PlayHorn(...)</c> for a method <c>PlayHorn</c>, or
/// <c>Rpc_PlayHorn</c> when the method is static and so belongs to the whole room. A last parameter of type <see cref="CallInfo"/> tells
/// who sent it.
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class RemoteCallAttribute(Senders from, Receivers to) : Attribute
{
    public Senders From { get; } = from;
    public Receivers To { get; } = to;

    /// <summary>Number on the wire; without it, made of the names.</summary>
    public uint Key { get; set; }
}

/// <summary>Whoever holds such an object hands it over as soon as another player asks.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class GivesWayAttribute : Attribute;

/// <summary>
/// State that matters at every moment only to players marked by <see cref="NetworkedObject.SetAlwaysInterested"/>; others hear it less
/// often.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class DetailAttribute : Attribute;

/// <summary>Each such object costs every game in the room much time and memory, so the room takes in only a few of one player.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class CostlyAttribute : Attribute;

/// <summary>Who sent a remote call. The room vouches for it.</summary>
public readonly record struct CallInfo(PlayerRef Sender, bool IsLocal);
