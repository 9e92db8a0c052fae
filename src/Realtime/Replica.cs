using System.Numerics;

namespace Kestrava.Realtime;

/// <summary>One side's copy of a replicated object: its words, and when each of them last changed.</summary>
public sealed class Replica
{
    internal const int MostStreams = 16; // one for each player of a room

    internal readonly uint[] ChangedAt; // revision of the last change, 0 = never
    internal readonly uint[] Confirmed = new uint[MostStreams]; // newest revision that the other end of each stream has confirmed
    internal uint LastChange;
    internal ushort Interested; // one bit per stream, for players who get every change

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

    /// <summary>The player with authority, who alone may write; 0 = nobody.</summary>
    public int Holder { get; internal set; }

    /// <summary>The objects that were spawned together. They share a template and are removed together, but each has its own holder.</summary>
    public SpawnedGroup Group { get; internal set; } = null!;

    /// <summary>Grows with every change of a word.</summary>
    public int Version { get; private set; }

    internal void Set(int index, uint value, uint revision)
    {
        if (Words[index] == value) return; // words are resent until confirmed; only new values must be passed on
        Words[index] = value;
        ChangedAt[index] = LastChange = revision;
        Version++;
    }

    /// <summary>Marks all words as changed, so that everybody gets them again.</summary>
    internal void Renew(uint revision)
    {
        Array.Fill(ChangedAt, revision);
        LastChange = revision;
    }

    /// <summary>Writes the words that changed after a revision. A word right after the previous one costs a single extra bit.</summary>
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
        writer.Write((uint)ChangedAt.Length, Layout.IndexBits); // an index after the last word ends the list
    }

    /// <summary>Unchanged words between two changes are repeated when that takes fewer bits than the index of the next change.</summary>
    bool IsShorterThanAddress(int from, int to)
    {
        int bits = 0;
        for (int i = from; i < to && bits <= Layout.IndexBits; i++) bits += 1 + Layout.Words[i].Bits;
        return bits <= Layout.IndexBits;
    }

    /// <summary>The next word that changed after a revision. Most did not, so whole blocks are skipped at once.</summary>
    int NextChange(int from, uint since)
    {
        var limit = new Vector<uint>(since);
        while (from + Vector<uint>.Count <= ChangedAt.Length && !Vector.GreaterThanAny(new Vector<uint>(ChangedAt, from), limit))
            from += Vector<uint>.Count;
        while (from < ChangedAt.Length && ChangedAt[from] <= since) from++;
        return from;
    }
}

/// <summary>The objects of one spawn: the main one and those within its template, such as a car and its telemetry.</summary>
public sealed class SpawnedGroup
{
    internal const int MostParts = 8;

    public required uint Template { get; init; }
    public required int InputAuthority { get; init; } // the player it belongs to; 0 = nobody
    public required Replica[] Parts { get; init; }

    // known to the room only
    internal string? SpawnedBy; // user id
    internal int TakenAt = -1; // when somebody last took authority, as the room's age in ticks

    public Replica Root => Parts[0];
    public bool InScene => Root.Id.InScene;
}
