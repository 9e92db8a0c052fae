using Kestrava.Realtime;

namespace Kestrava.Engine.Rooms;

/// <summary>One component's share of a replicated object's words, and the values that its listeners know.</summary>
sealed class ComponentState(RoomPeer peer, Replica replica, int index, NetworkedKind kind)
{
    readonly int first = replica.Layout.FirstWord[index];
    readonly uint[] reported = new uint[kind.Form.Words.Length];

    public int Index => index;
    public Replica Replica => replica;
    public NetworkedKind Kind => kind;
    public ReadOnlySpan<uint> Words => replica.Words.AsSpan(first, reported.Length);

    public void Write(int word, uint value) => peer.Write(replica, first + word, value);

    /// <summary>Only later changes will be reported.</summary>
    public void TakeAsSeen() => Words.CopyTo(reported);

    /// <summary>Adds the names of the properties that have changed since the last report.</summary>
    public void CollectChanges(List<string> names)
    {
        var words = Words;
        if (words.SequenceEqual(reported)) return;
        foreach (var (name, start, count) in kind.Properties)
            if (!words.Slice(start, count).SequenceEqual(reported.AsSpan(start, count))) names.Add(name);
        TakeAsSeen();
    }
}
