using System.Buffers.Binary;
using System.Text;

namespace Kestrava.Engine.Rooms;

/// <summary>The arguments of a remote call: words of four bytes; texts as their length and UTF-8, padded to whole words.</summary>
public sealed class CallWriter
{
    static readonly CallWriter shared = new();

    byte[] bytes = new byte[256];
    int length;

    internal ReadOnlySpan<byte> Bytes => bytes.AsSpan(0, length);

    public static CallWriter Begin()
    {
        shared.length = 0;
        return shared;
    }

    public void Write(uint word) => BinaryPrimitives.WriteUInt32LittleEndian(Take(4), word);

    public void Write(string? text)
    {
        text ??= "";
        int count = Encoding.UTF8.GetByteCount(text);
        Write((uint)count);
        var space = Take((count + 3) / 4 * 4);
        space.Clear();
        Encoding.UTF8.GetBytes(text, space);
    }

    Span<byte> Take(int count)
    {
        while (length + count > bytes.Length) Array.Resize(ref bytes, bytes.Length * 2);
        length += count;
        return bytes.AsSpan(length - count, count);
    }
}

/// <summary>Reads arguments that another player sent. Never throws; a call whose reading failed is not run.</summary>
public ref struct CallReader(ReadOnlySpan<byte> arguments)
{
    ReadOnlySpan<byte> rest = arguments;

    public bool Failed { get; private set; }

    public uint Word()
    {
        var word = Take(4);
        return Failed ? 0 : BinaryPrimitives.ReadUInt32LittleEndian(word);
    }

    /// <summary>Fails for NaN and infinity: a single such position would spread to everything that is computed from it.</summary>
    public float Float()
    {
        float value = BitConverter.UInt32BitsToSingle(Word());
        Failed |= !float.IsFinite(value);
        return value;
    }

    public string Text()
    {
        uint count = Word();
        if (count > rest.Length) Failed = true;
        return Failed ? "" : Encoding.UTF8.GetString(Take(((int)count + 3) / 4 * 4)[..(Failed ? 0 : (int)count)]);
    }

    ReadOnlySpan<byte> Take(int count)
    {
        if (Failed |= count > rest.Length) return default;
        var taken = rest[..count];
        rest = rest[count..];
        return taken;
    }
}
