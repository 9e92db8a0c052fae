using System.Buffers.Binary;
using System.Numerics;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Sounds in about half the room. What is stored is by how much each sample differs from the way the last ones were going; small numbers
/// take few bits, and how many "few" is follows the music.
/// </summary>
public static class ClipFile
{
    public const string Extension = ".clip";

    const uint Mark = 0x5053_4B01; // and the version
    const int HeaderBytes = 12; // mark, samples of one channel, channels, bits left out, two free bytes
    const int LongestRun = 20; // ones before a number that is written out instead

    /// <param name="samples">of all channels in turns</param>
    /// <param name="channels">1 or 2</param>
    /// <param name="leftOut">lowest bits of each sample that are rounded away: hiss that nobody hears is dear. With 0 nothing is lost</param>
    public static byte[] Pack(ReadOnlySpan<short> samples, int channels, int leftOut = 0)
    {
        int half = 1 << leftOut >> 1;
        var bits = new BitPacker(samples.Length * 2 + 64);
        Span<Trend> trends = stackalloc Trend[channels];
        int left = 0;
        for (int i = 0; i < samples.Length; i++)
        {
            int sample = Math.Min(samples[i] + half, short.MaxValue) >> leftOut;
            // the right side is told by its distance from the left
            if (i % channels == 0) left = sample;
            else sample -= left;
            ref var trend = ref trends[i % channels];
            int surprise = sample - trend.Expected;
            uint code = (uint)(surprise << 1 ^ surprise >> 31); // 0, -1, 1, -2, 2 ...
            int few = trend.Bits;
            uint run = code >> few;
            if (run < LongestRun)
            {
                bits.Write((1u << (int)run) - 1, (int)run + 1);
                bits.Write(code & (1u << few) - 1, few);
            }
            else
            {
                bits.Write((1u << LongestRun) - 1, LongestRun);
                bits.Write(code, 24);
            }
            trend.Learn(sample, code);
        }
        byte[] packed = bits.Finish(HeaderBytes);
        BinaryPrimitives.WriteUInt32LittleEndian(packed, Mark);
        BinaryPrimitives.WriteInt32LittleEndian(packed.AsSpan(4), samples.Length / channels);
        (packed[8], packed[9]) = ((byte)channels, (byte)leftOut);
        return packed;
    }

    /// <summary>Refuses with <see cref="InvalidDataException"/> whatever was not written by <see cref="Pack"/>.</summary>
    public static (short[] Samples, int Channels) Unpack(ReadOnlySpan<byte> packed)
    {
        if (packed.Length < HeaderBytes || BinaryPrimitives.ReadUInt32LittleEndian(packed) != Mark)
            throw new InvalidDataException("This is no sound of ours");
        int length = BinaryPrimitives.ReadInt32LittleEndian(packed[4..]), channels = packed[8], leftOut = packed[9];
        if (channels is not (1 or 2) || leftOut > 15 || length < 0 || (long)length * channels > packed.Length * 8L) // a sample takes at least a bit
            throw new InvalidDataException("Its head is damaged");

        short[] samples = new short[length * channels];
        var bits = new BitReader(packed[HeaderBytes..]);
        Span<Trend> trends = stackalloc Trend[channels];
        int left = 0;
        for (int i = 0; i < samples.Length; i++)
        {
            ref var trend = ref trends[i % channels];
            int few = trend.Bits;
            int run = bits.ReadRun(LongestRun);
            uint code = run < LongestRun ? (uint)run << few | bits.Read(few) : bits.Read(24);
            int sample = trend.Expected + ((int)(code >> 1) ^ -(int)(code & 1));
            trend.Learn(sample, code);
            if (i % channels == 0) left = sample;
            else sample += left;
            samples[i] = (short)(sample << leftOut);
        }
        return (samples, channels);
    }

    /// <summary>Where one channel seems to be going, and how far off that usually is.</summary>
    struct Trend
    {
        int last, before;
        int usual; // sixteenfold average of the codes

        public readonly int Expected => 2 * last - before;
        public readonly int Bits => Math.Min(31 - BitOperations.LeadingZeroCount((uint)(usual / 16) | 1), 18);

        public void Learn(int sample, uint code)
        {
            (before, last) = (last, sample);
            usual += (int)code - usual / 16;
        }
    }

    sealed class BitPacker(int room)
    {
        byte[] bytes = new byte[room];
        int length;
        ulong waiting;
        int count;

        public void Write(uint value, int bits)
        {
            waiting |= (ulong)value << count;
            count += bits;
            while (count >= 8)
            {
                if (length == bytes.Length) Array.Resize(ref bytes, 2 * length);
                bytes[length++] = (byte)waiting;
                waiting >>= 8;
                count -= 8;
            }
        }

        public byte[] Finish(int header)
        {
            Write(0, 7);
            byte[] all = new byte[header + length];
            bytes.AsSpan(0, length).CopyTo(all.AsSpan(header));
            return all;
        }
    }

    ref struct BitReader(ReadOnlySpan<byte> bytes)
    {
        readonly ReadOnlySpan<byte> bytes = bytes;
        int next;
        ulong waiting;
        int count;

        public int ReadRun(int longest)
        {
            Fill();
            int run = Math.Min(BitOperations.TrailingZeroCount(~waiting), longest);
            Take(run < longest ? run + 1 : run);
            return run;
        }

        public uint Read(int bits)
        {
            Fill();
            uint value = (uint)(waiting & (1ul << bits) - 1);
            Take(bits);
            return value;
        }

        void Fill()
        {
            while (count <= 56 && next < bytes.Length)
            {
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
    }
}
