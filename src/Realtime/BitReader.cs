namespace Kestrava.Realtime;

/// <summary>Reads what <see cref="BitWriter"/> wrote. Never throws: past the end it answers zeros and remembers that it failed.</summary>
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
        uint value = (uint)(pending & ((1ul << bits) - 1));
        pending >>= bits;
        pendingBits -= bits;
        return value;
    }

    public bool ReadBool() => Read(1) == 1;

    public uint ReadNumber()
    {
        uint value = 0;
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
        uint length = ReadNumber();
        if (Failed |= length > most || length > bytes.Length) return [];
        var data = new byte[length];
        for (int i = 0; i < data.Length; i++) data[i] = (byte)Read(8);
        return data;
    }

    public string ReadText(int mostBytes) => System.Text.Encoding.UTF8.GetString(ReadBytes(mostBytes));
}
