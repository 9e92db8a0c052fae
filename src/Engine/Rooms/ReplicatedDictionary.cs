/*
 * Keeps a small dictionary in a flat range of the owner's replicated words. The first word is the
 * number of entries, followed by one slot per entry of the capacity, key words before value words.
 * Used slots are always packed from 0 in the order of adding, so lookups scan them linearly, Set
 * appends at the end and Remove closes the gap.
 */
namespace Kestrava.Engine.Rooms;

/// <summary>A dictionary of fixed capacity that every peer sees, in the order of adding. Meant for a handful of entries.</summary>
public sealed class ReplicatedDictionary<TKey, TValue>(
    NetworkedComponent owner, string name, int first, int capacity, WordCodec<TKey> keys, WordCodec<TValue> values) where TKey : notnull
{
    public int Capacity => capacity;
    /// <summary>
    /// Limits the stored number to the capacity, so that no slot outside the range is read: a
    /// stored 9 with capacity 4 counts as 4. Comparing as uint keeps huge values from turning
    /// negative.
    /// </summary>
    public int Count => (int)Math.Min(owner.ReadWord(name, first), (uint)capacity);

    int EntryLength => keys.Count + values.Count;

    public TValue this[TKey key]
    {
        get => TryGetValue(key, out var value) ? value : throw new KeyNotFoundException($"{name} has no entry {key}");
        set
        {
            if (!Set(key, value)) throw new InvalidOperationException($"{name} is full with {capacity} entries");
        }
    }

    public bool ContainsKey(TKey key) => IndexOf(key) >= 0;

    public bool TryGetValue(TKey key, [System.Diagnostics.CodeAnalysis.MaybeNullWhen(false)] out TValue value)
    {
        int index = IndexOf(key);
        value = index < 0 ? default : ValueAt(index);
        return index >= 0;
    }

    /// <summary>Adds or replaces; false when there is no room for one more.</summary>
    public bool Set(TKey key, TValue value)
    {
        int index = IndexOf(key), count = Count;
        // A full dictionary still accepts a new value for a key that it already has.
        if (index < 0 && count == capacity) return false;
        Span<uint> words = stackalloc uint[EntryLength];
        keys.Write(words, key);
        values.Write(words[keys.Count..], value);
        owner.WriteWords(name, FirstOf(index < 0 ? count : index), words);
        if (index < 0) owner.WriteWord(name, first, (uint)count + 1);
        return true;
    }

    public bool Remove(TKey key)
    {
        int index = IndexOf(key), last = Count - 1;
        if (index < 0) return false;
        // Moves later entries down one slot, lowest first, so each is read before it is
        // overwritten. Removing index 1 of 4 copies slots 2 and 3 to 1 and 2, then clears slot 3
        // and stores 3.
        for (; index < last; index++) owner.WriteWords(name, FirstOf(index), owner.ReadWords(name, FirstOf(index + 1), EntryLength));
        owner.WriteWords(name, FirstOf(last), stackalloc uint[EntryLength]);
        owner.WriteWord(name, first, (uint)last);
        return true;
    }

    public void Clear()
    {
        // The bound is inclusive because of the count word: 4 entries of 3 words take 13 words.
        for (int i = 0; i <= capacity * EntryLength; i++) owner.WriteWord(name, first + i, 0);
    }

    public Enumerator GetEnumerator() => new(this);

    int IndexOf(TKey key)
    {
        int count = Count;
        for (int i = 0; i < count; i++)
            if (EqualityComparer<TKey>.Default.Equals(KeyAt(i), key)) return i;
        return -1;
    }

    TKey KeyAt(int index) => keys.Read(owner.ReadWords(name, FirstOf(index), keys.Count));
    TValue ValueAt(int index) => values.Read(owner.ReadWords(name, FirstOf(index) + keys.Count, values.Count));
    /// <summary>
    /// The 1 skips the count word: with first 10 and 3 words per entry, index 2 starts at 17.
    /// </summary>
    int FirstOf(int index) => first + 1 + index * EntryLength;

    public struct Enumerator(ReplicatedDictionary<TKey, TValue> dictionary)
    {
        int index = -1;
        public readonly KeyValuePair<TKey, TValue> Current => new(dictionary.KeyAt(index), dictionary.ValueAt(index));
        /// <summary>
        /// Count is read anew at each step, so removing the current entry while enumerating skips
        /// the one that moves into its slot.
        /// </summary>
        public bool MoveNext() => ++index < dictionary.Count;
    }
}
