using System.Buffers.Binary;
using System.Numerics;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Compresses sounds to about half their size. Each sample is stored as its difference from a prediction; small differences take few bits, and the expected
/// number of bits adapts to the sound.
/// </summary>
public static class ClipFile
{
    public const string Extension = ".clip";

    internal const uint Mark = 0x5053_4B01; // identifies the format and its version
    internal const int HeaderBytes = 12; // mark, samples per channel, channels, bits left out, two unused bytes
    internal const int LongestRun = 20; // number of ones after which the value follows in full

    /// <param name="samples">with the channels interleaved</param>
    /// <param name="channels">1 or 2</param>
    /// <param name="leftOut">lowest bits of each sample that are rounded away, because inaudible hiss takes much space. With 0 nothing is lost</param>
    public static byte[] Pack(ReadOnlySpan<short> samples, int channels, int leftOut = 0)
    {
        int half = 1 << leftOut >> 1;
        var bits = new BitPacker(samples.Length * 2 + 64);
        Span<Trend> trends = stackalloc Trend[channels];
        int left = 0;
        for (int i = 0; i < samples.Length; i++)
        {
            int sample = Math.Min(samples[i] + half, short.MaxValue) >> leftOut;
            // the right channel is stored as its difference from the left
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

    /// <summary>Predicts the next sample of a channel, and measures how far off the predictions usually are.</summary>
    internal struct Trend
    {
        int last, before;
        int usual; // running average of the codes, times sixteen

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
}
