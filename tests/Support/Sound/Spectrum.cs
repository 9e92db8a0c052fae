/*
 * Turns sound samples into power per frequency bin and sums or compares those bins by frequency.
 * Power windows one block and passes it to Transform, which works in place; Average repeats that
 * along a longer sound, and Thirds condenses the average into bands. Between and Strongest take a
 * finished power array and find their bins through its length, so it must be whole, not a slice.
 */
using System.Numerics;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Tests.Sound;

/// <summary>Fourier transforms and what can be read from them.</summary>
public static class Spectrum
{
    /// <summary>Power of each bin; a full-scale sine gives 1 in its bin. The length must be a power of two.</summary>
    public static double[] Power(ReadOnlySpan<float> samples)
    {
        int length = samples.Length;
        var values = new Complex[length];
        // The window fades both ends to zero, which limits leakage but spreads a sine centred on a
        // bin into its neighbours: powers 0.25, 1, 0.25.
        for (int i = 0; i < length; i++) values[i] = samples[i] * (0.5 - 0.5 * Math.Cos(Math.Tau * i / length));
        Transform(values);
        double[] power = new double[length / 2];
        // The window halves a sine's peak from length / 2 to length / 4, hence the factor 4.
        for (int i = 0; i < power.Length; i++) power[i] = Math.Pow(4 * values[i].Magnitude / length, 2);
        return power;
    }

    /// <summary>Average power over a whole sound, in half-overlapping windows.</summary>
    public static double[] Average(ReadOnlySpan<float> samples, int window = 8192)
    {
        double[] sum = new double[window / 2];
        int count = 0;
        for (int start = 0; start + window <= samples.Length; start += window / 2, count++)
        {
            double[] power = Power(samples.Slice(start, window));
            for (int i = 0; i < sum.Length; i++) sum[i] += power[i];
        }
        // A sound shorter than one window yields zeros, not a division by zero.
        for (int i = 0; i < sum.Length; i++) sum[i] /= Math.Max(count, 1);
        return sum;
    }

    /// <summary>Decibels in bands of a third of an octave, from 25 Hz to 16 kHz.</summary>
    public static float[] Thirds(ReadOnlySpan<float> samples)
    {
        double[] power = Average(samples, 16384);
        // Bands -16 to 12; the factors are 2^(-1/6) and 2^(1/6), so neighbouring bands meet.
        return [.. Enumerable.Range(-16, 29).Select(band => 1000 * Math.Pow(2, band / 3.0))
            .Select(centre => 10 * MathF.Log10((float)Between(power, centre * 0.891, centre * 1.122) + 1e-12f))];
    }

    public static double Between(double[] power, double low, double high) => power[Bin(power, low)..(Bin(power, high) + 1)].Sum();
    public static double Strongest(double[] power, double low, double high) => power[Bin(power, low)..(Bin(power, high) + 1)].Max();
    /// <summary>
    /// The array holds half the transform's length, hence the 2. Bin 0, the constant offset, is
    /// left out.
    /// </summary>
    static int Bin(double[] power, double hertz) => Math.Clamp((int)Math.Round(hertz / Rate.Hertz * 2 * power.Length), 1, power.Length - 1);

    static void Transform(Complex[] values)
    {
        int length = values.Length;
        for (int i = 1, j = 0; i < length; i++)
        {
            int bit = length >> 1;
            // Adds one to j with its bits mirrored: for length 8, j runs 4, 2, 6, 1, 5, 3, 7.
            for (; (j & bit) != 0; bit >>= 1) j ^= bit;
            j ^= bit;
            // Swaps each pair just once; a second swap would undo it.
            if (i < j) (values[i], values[j]) = (values[j], values[i]);
        }
        for (int size = 2; size <= length; size <<= 1)
        {
            var turn = Complex.FromPolarCoordinates(1, -Math.Tau / size);
            for (int start = 0; start < length; start += size)
            {
                var w = Complex.One;
                for (int k = start; k < start + size / 2; k++, w *= turn)
                {
                    var odd = values[k + size / 2] * w;
                    (values[k], values[k + size / 2]) = (values[k] + odd, values[k] - odd);
                }
            }
        }
    }
}
