using Kestrava.Realtime;

namespace Kestrava.Engine.Rooms;

/// <summary>
/// A partial property whose value is replicated to every peer of the room. Only the peer with state authority can write it. Possible types are numbers, flags,
/// enumerations, texts, players, networked objects, structs of these, <see cref="ReplicatedArray{T}"/> and <see cref="ReplicatedDictionary{TKey, TValue}"/>. On
/// a member of such a struct, it only sets how many bits are sent.
/// </summary>
[AttributeUsage(AttributeTargets.Property | AttributeTargets.Field)]
public sealed class ReplicatedAttribute : Attribute
{
    /// <summary>Bits that are sent for a whole number, or for a float with a <see cref="Step"/>. Fewer are cheaper.</summary>
    public int Bits { get; set; }

    /// <summary>Smallest difference of a float that matters. The float is sent as a whole number of steps.</summary>
    public float Step { get; set; }

    /// <summary>Name of a method without arguments that runs on every peer, once in a rendered frame, when the value has changed.</summary>
    public string? OnChanged { get; set; }
}

/// <summary>Longest possible text, in characters; the rest is cut off. Without this attribute it is 32.</summary>
[AttributeUsage(AttributeTargets.Property | AttributeTargets.Field)]
public sealed class CharactersAttribute(int most) : Attribute
{
    public int Most { get; } = most;
}

/// <summary>The largest number of entries in a replicated array or dictionary.</summary>
[AttributeUsage(AttributeTargets.Property)]
public sealed class CapacityAttribute(int entries) : Attribute
{
    public int Entries { get; } = entries;
}

/// <summary>
/// The method is called on other peers. The compiler adds a method that sends the call: <c>RPC_PlayHorn(...)</c> for a method <c>PlayHorn</c>, or
/// <c>Rpc_PlayHorn</c> for a static one, which belongs to the whole room. A last parameter of type <see cref="CallInfo"/> tells who sent it.
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class RemoteCallAttribute(Senders from, Receivers to) : Attribute
{
    public Senders From { get; } = from;
    public Receivers To { get; } = to;

    /// <summary>Identifies the call on the network. By default, it is computed from the names of type and method.</summary>
    public uint Key { get; set; }
}

/// <summary>The player with authority over such an object hands it over as soon as another player asks.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class GivesWayAttribute : Attribute;

/// <summary>
/// State of which only players marked by <see cref="NetworkedObject.SetAlwaysInterested"/> get every change at once; others get updates less often.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class DetailAttribute : Attribute;

/// <summary>Each such object costs every game in the room much time and memory, so the room accepts only a few from each player.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class CostlyAttribute : Attribute;

/// <summary>Who sent a remote call, as verified by the room.</summary>
public readonly record struct CallInfo(PlayerRef Sender, bool IsLocal);
