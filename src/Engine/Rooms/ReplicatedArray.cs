namespace Kestrava.Engine.Rooms;

/// <summary>Converts a value to words and back. The compiler creates one for each type that replicated arrays and dictionaries contain.</summary>
public abstract class WordCodec<T>(int count)
{
    public int Count => count;
    public abstract T Read(ReadOnlySpan<uint> words);
    public abstract void Write(Span<uint> words, T value);
}

/// <summary>A fixed number of values that every peer sees. Read an entry, change it and write it back.</summary>
public sealed class ReplicatedArray<T>(NetworkedComponent owner, string name, int first, int length, WordCodec<T> codec)
{
    public int Length => length;

    public T this[int index]
    {
        get => codec.Read(owner.ReadWords(name, FirstOf(index), codec.Count));
        set
        {
            Span<uint> words = stackalloc uint[codec.Count];
            codec.Write(words, value);
            owner.WriteWords(name, FirstOf(index), words);
        }
    }

    public void Clear()
    {
        for (int i = 0; i < length * codec.Count; i++) owner.WriteWord(name, first + i, 0);
    }

    public T[] ToArray()
    {
        var values = new T[length];
        for (int i = 0; i < length; i++) values[i] = this[i];
        return values;
    }

    public Enumerator GetEnumerator() => new(this);

    int FirstOf(int index)
    {
        ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)index, (uint)length, nameof(index));
        return first + index * codec.Count;
    }

    public struct Enumerator(ReplicatedArray<T> array)
    {
        int index = -1;
        public readonly T Current => array[index];
        public bool MoveNext() => ++index < array.Length;
    }
}
