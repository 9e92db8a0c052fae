using System.Buffers.Binary;

namespace Kestrava.Realtime;

/// <summary>Packs numbers of any width into bytes, lowest bit first. Reused for every packet, so that sending leaves no garbage.</summary>
public sealed class BitWriter
{
    const int Spill = 8; // spare bytes, so that one more number fits before the buffer grows

    byte[] bytes;
    ulong pending;
    int pendingBits;
    int flushed;

    public BitWriter(int capacity = 256) => bytes = new byte[capacity + Spill];

    /// <summary>The position of a writer, to undo what was written since.</summary>
    public readonly record struct Mark(ulong Pending, int PendingBits, int Flushed);

    public int Length => flushed + (pendingBits + 7) / 8;

    public void Clear() => (pending, pendingBits, flushed) = (0, 0, 0);
    public Mark Remember() => new(pending, pendingBits, flushed);
    public void Rewind(Mark mark) => (pending, pendingBits, flushed) = (mark.Pending, mark.PendingBits, mark.Flushed);

    public void Write(uint value, int bits)
    {
        if (bits < 32) value &= (1u << bits) - 1;
        pending |= (ulong)value << pendingBits;
        pendingBits += bits;
        if (pendingBits < 32) return;
        if (flushed + Spill > bytes.Length) Array.Resize(ref bytes, bytes.Length * 2);
        BinaryPrimitives.WriteUInt32LittleEndian(bytes.AsSpan(flushed), (uint)pending);
        flushed += 4;
        pending >>= 32;
        pendingBits -= 32;
    }

    public void Write(bool value) => Write(value ? 1u : 0, 1);

    /// <summary>Writes small numbers in fewer bytes: groups of seven bits, each with a flag for another group.</summary>
    public void WriteNumber(uint value)
    {
        for (; value > 127; value >>= 7) Write(value & 127 | 128, 8);
        Write(value, 8);
    }

    public void WriteBytes(ReadOnlySpan<byte> data)
    {
        WriteNumber((uint)data.Length);
        foreach (byte one in data) Write(one, 8);
    }

    public void WriteText(string text) => WriteBytes(System.Text.Encoding.UTF8.GetBytes(text));

    /// <summary>Everything written so far; valid until the next write.</summary>
    public ReadOnlySpan<byte> Finish()
    {
        if (flushed + Spill > bytes.Length) Array.Resize(ref bytes, bytes.Length * 2);
        BinaryPrimitives.WriteUInt32LittleEndian(bytes.AsSpan(flushed), (uint)pending);
        return bytes.AsSpan(0, Length);
    }
}
