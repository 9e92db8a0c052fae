using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Tests.Sound;

/// <summary>Loudness as broadcasters measure it: K-weighted, in blocks of 0.4 s, quiet blocks left out.</summary>
public static class Loudness
{
    public static float Of(params float[][] channels)
    {
        float[][] weighted = [.. channels.Select(Weigh)];
        int block = Rate.Samples(0.4);
        var powers = new List<double>();
        for (int start = 0; start == 0 || start + block <= channels[0].Length; start += block / 4)
            powers.Add(weighted.Sum(channel => MeanSquare(channel.AsSpan(start, Math.Min(block, channel.Length - start)))));
        var loud = powers.Where(power => Units(power) > -70).ToList();
        if (loud.Count == 0) return -70;
        float gate = Units(loud.Average()) - 10;
        return Units(loud.Where(power => Units(power) > gate).Average());
    }

    static float Units(double power) => (float)(-0.691 + 10 * Math.Log10(power + 1e-12));

    public static double MeanSquare(ReadOnlySpan<float> samples)
    {
        double sum = 0;
        foreach (float sample in samples) sum += sample * sample;
        return sum / samples.Length;
    }

    /// <summary>Peak against average, in decibels: 3 is a sine, 10 to 18 a lively machine.</summary>
    public static float Crest(float[] samples) => Decibels.FromGain(samples.Max(MathF.Abs) / Math.Sqrt(MeanSquare(samples) + 1e-20));

    /// <summary>The head lifts the treble by 4 dB from 1.7 kHz, the ear drops the bass below 38 Hz: the curve of the standard.</summary>
    static float[] Weigh(float[] samples)
    {
        var (head, ear) = (new Filter(1682, 1.414f), new Filter(38.1f, 2));
        return [.. samples.Select(sample =>
        {
            head.Feed(sample);
            return ear.High(1.585f * head.Highpass + 1.259f * 1.414f * head.Bandpass + head.Lowpass);
        })];
    }
}
