using System.Numerics;

namespace Kestrava.Realtime;

/// <summary>One side's copy of a replicated object: its words, and when each of them last changed.</summary>
public sealed class Replica
{
    internal const int MostStreams = 16; // one for each player of a room

    internal readonly uint[] ChangedAt; // revision of the last change, 0 = never
    internal readonly uint[] Confirmed = new uint[MostStreams]; // revision that each stream's far end is known to have
    internal uint LastChange;
    internal ushort Interested; // a bit for each stream

    internal Replica(ObjectId id, Layout layout, int holder)
    {
        Id = id;
        Layout = layout;
        Holder = holder;
        Words = new uint[layout.Words.Length];
        ChangedAt = new uint[layout.Words.Length];
    }

    public ObjectId Id { get; }
    public Layout Layout { get; }
    public uint[] Words { get; }

    /// <summary>The player who alone may write; 0 = nobody.</summary>
    public int Holder { get; internal set; }

    /// <summary>The objects that were spawned together; they share a template and go together, but each has a holder of its own.</summary>
    public SpawnedGroup Group { get; internal set; } = null!;

    /// <summary>Grows with every change of a word.</summary>
    public int Version { get; private set; }

    internal void Set(int index, uint value, uint revision)
    {
        if (Words[index] == value) return; // words are repeated until confirmed; only a new value is a change that others must hear of
        Words[index] = value;
        ChangedAt[index] = LastChange = revision;
        Version++;
    }

    /// <summary>Everybody hears all of it again, changed or not.</summary>
    internal void Renew(uint revision)
    {
        Array.Fill(ChangedAt, revision);
        LastChange = revision;
    }

    /// <summary>Writes the words that changed after a revision. A word next to the last one costs a single bit of address.</summary>
    internal void WriteChanges(BitWriter writer, uint since)
    {
        int expected = 0;
        for (int i = NextChange(0, since); i < ChangedAt.Length; i = NextChange(i + 1, since))
        {
            for (bool repeats = IsShorterThanAddress(expected, i); repeats && expected < i; expected++)
            {
                writer.Write(false);
                writer.Write(Words[expected], Layout.Words[expected].Bits);
            }
            writer.Write(i != expected);
            if (i != expected) writer.Write((uint)i, Layout.IndexBits);
            writer.Write(Words[i], Layout.Words[i].Bits);
            expected = i + 1;
        }
        writer.Write(true);
        writer.Write((uint)ChangedAt.Length, Layout.IndexBits); // an address behind the last word ends the list
    }

    /// <summary>A few unchanged bits between two changes are repeated: saying where the next change lies would take more.</summary>
    bool IsShorterThanAddress(int from, int to)
    {
        int bits = 0;
        for (int i = from; i < to && bits <= Layout.IndexBits; i++) bits += 1 + Layout.Words[i].Bits;
        return bits <= Layout.IndexBits;
    }

    /// <summary>The next word that changed after a revision. Most did not, so whole blocks are passed over at once.</summary>
    int NextChange(int from, uint since)
    {
        var limit = new Vector<uint>(since);
        while (from + Vector<uint>.Count <= ChangedAt.Length && !Vector.GreaterThanAny(new Vector<uint>(ChangedAt, from), limit))
            from += Vector<uint>.Count;
        while (from < ChangedAt.Length && ChangedAt[from] <= since) from++;
        return from;
    }
}

/// <summary>What one spawn brought: an object and the further objects inside its template, such as a car and its telemetry.</summary>
public sealed class SpawnedGroup
{
    internal const int MostParts = 8;

    public required uint Template { get; init; }
    public required int InputAuthority { get; init; } // the player it belongs to; 0 = nobody
    public required Replica[] Parts { get; init; }

    // known to the room only
    internal string? SpawnedBy; // the user
    internal int TakenAt = -1; // when somebody last took hold of it, by the room's age

    public Replica Root => Parts[0];
    public bool InScene => Root.Id.InScene;
}
