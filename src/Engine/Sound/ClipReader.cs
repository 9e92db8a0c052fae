using System.Buffers.Binary;
using System.Numerics;
using static Kestrava.Engine.Sound.ClipFile;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Decodes a sound file piece by piece. Throws <see cref="InvalidDataException"/> for everything that was not written by <see cref="Pack"/>. The file is
/// closed between two reads.
/// </summary>
public sealed class ClipReader
{
    readonly string path;
    readonly byte[] bytes = new byte[1 << 15];
    long place; // position in the file, after the buffered bytes
    int next, end; // positions in the buffered bytes
    ulong waiting; // the next bits
    int count;
    readonly Trend[] trends;
    readonly int leftOut;

    public int Channels => trends.Length;
    public int Length { get; } // samples of one channel

    public ClipReader(string path)
    {
        this.path = path;
        long size = ReadOn();
        if (end < HeaderBytes || BinaryPrimitives.ReadUInt32LittleEndian(bytes) != Mark) throw new InvalidDataException("This is no sound of ours");
        (Length, int channels, leftOut) = (BinaryPrimitives.ReadInt32LittleEndian(bytes.AsSpan(4)), bytes[8], bytes[9]);
        if (channels is not (1 or 2) || leftOut > 15 || Length < 0 || (long)Length * channels > size * 8) // a sample takes at least a bit
            throw new InvalidDataException("Its head is damaged");
        trends = new Trend[channels];
        next = HeaderBytes;
    }

    public short[] ReadAll()
    {
        short[] samples = new short[Length * Channels];
        Read(samples);
        return samples;
    }

    /// <summary>Reads the next samples, with the channels interleaved.</summary>
    public void Read(Span<short> samples)
    {
        int left = 0;
        for (int i = 0; i < samples.Length; i++)
        {
            int channel = i % trends.Length;
            ref var trend = ref trends[channel];
            int few = trend.Bits;
            int run = ReadRun();
            uint code = run < LongestRun ? (uint)run << few | ReadBits(few) : ReadBits(24);
            int sample = trend.Expected + ((int)(code >> 1) ^ -(int)(code & 1));
            trend.Learn(sample, code);
            if (channel == 0) left = sample;
            else sample += left;
            samples[i] = (short)(sample << leftOut);
        }
    }

    int ReadRun()
    {
        Fill();
        int run = Math.Min(BitOperations.TrailingZeroCount(~waiting), LongestRun);
        Take(run < LongestRun ? run + 1 : run);
        return run;
    }

    uint ReadBits(int bits)
    {
        Fill();
        uint value = (uint)(waiting & (1ul << bits) - 1);
        Take(bits);
        return value;
    }

    void Fill()
    {
        while (count <= 56)
        {
            if (next == end) ReadOn();
            if (end == 0) return;
            waiting |= (ulong)bytes[next++] << count;
            count += 8;
        }
    }

    void Take(int bits)
    {
        if (bits > count) throw new InvalidDataException("Its end is missing");
        waiting >>= bits;
        count -= bits;
    }

    /// <summary>Reads the next bytes and returns the length of the whole file.</summary>
    long ReadOn()
    {
        using var file = File.OpenHandle(path);
        (next, end) = (0, RandomAccess.Read(file, bytes, place));
        place += end;
        return RandomAccess.GetLength(file);
    }
}
