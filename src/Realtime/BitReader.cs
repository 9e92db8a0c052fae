/*
 * Takes numbers from a byte span, lowest bit first, through a 64-bit buffer that Read refills byte
 * by byte. All other reading methods end in Read and share its position. Failed stays set once
 * raised; check it after reading, since a zero can also be real data.
 */
namespace Kestrava.Realtime;

/// <summary>Reads what <see cref="BitWriter"/> wrote. Never throws: past the end it returns zeros and sets <see cref="Failed"/>.</summary>
public ref struct BitReader(ReadOnlySpan<byte> bytes)
{
    readonly ReadOnlySpan<byte> bytes = bytes;
    ulong pending;
    int pendingBits;
    int next;

    public bool Failed { get; private set; }

    public uint Read(int bits)
    {
        while (pendingBits < bits)
        {
            if (next == bytes.Length)
            {
                Failed = true;
                return 0;
            }
            pending |= (ulong)bytes[next++] << pendingBits;
            pendingBits += 8;
        }
        // The mask is 64 bits wide because shifting a 32-bit one by 32 would not move it.
        uint value = (uint)(pending & ((1ul << bits) - 1));
        pending >>= bits;
        pendingBits -= bits;
        return value;
    }

    public bool ReadBool() => Read(1) == 1;

    public uint ReadNumber()
    {
        uint value = 0;
        // Five groups of seven bits cover 32 bits. The bytes 172 and 2 give 44 + 2 * 128 = 300.
        for (int shift = 0; shift < 35; shift += 7)
        {
            uint group = Read(8);
            value |= (group & 127) << shift;
            if (group < 128) return value;
        }
        Failed = true;
        return 0;
    }

    public byte[] ReadBytes(int most)
    {
        byte[] data = new byte[ReadLength(most)];
        Fill(data);
        return data;
    }

    /// <summary>Reads into the caller's buffer and returns the part that was filled.</summary>
    public Span<byte> ReadBytes(Span<byte> buffer)
    {
        var data = buffer[..ReadLength(buffer.Length)];
        Fill(data);
        return data;
    }

    int ReadLength(int most)
    {
        uint length = ReadNumber();
        // Checked before anything is allocated or sliced; an earlier failure also gives length 0.
        return (Failed |= length > most || length > bytes.Length) ? 0 : (int)length;
    }

    void Fill(Span<byte> data)
    {
        for (int i = 0; i < data.Length; i++) data[i] = (byte)Read(8);
    }

    public string ReadText(int mostBytes) => System.Text.Encoding.UTF8.GetString(ReadBytes(mostBytes));
}
