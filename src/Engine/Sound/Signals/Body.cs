/*
 * Feeds each input sample to a bank of resonators and sums their outputs. The constructor packs
 * the tones four to a vector and fixes their coefficients; Ring carries First and Second from one
 * call to the next, so it needs one call per sample, in order.
 */
using System.Numerics;

namespace Kestrava.Engine.Sound.Signals;

/// <summary>A set of resonances, which give anything that is struck or shaken its typical sound.</summary>
public sealed class Body
{
    /// <summary>Four band-pass filters, computed together as vectors.</summary>
    struct FourModes
    {
        public Vector4 Stiffness, Drag, Scale, Gain, First, Second;
    }

    readonly FourModes[] modes;

    /// <param name="tones">Width is 1 / Q</param>
    public Body(params (float Hertz, float Width, float Gain)[] tones)
    {
        // Rounds up: five tones take two groups, whose three spare lanes keep zero gain and stay
        // silent.
        modes = new FourModes[(tones.Length + 3) / 4];
        for (int i = 0; i < tones.Length; i++)
        {
            var (hertz, width, gain) = tones[i];
            ref var four = ref modes[i / 4];
            float stiffness = Filter.StiffnessFor(hertz);
            four.Stiffness[i % 4] = stiffness;
            four.Drag[i % 4] = stiffness + width;
            four.Scale[i % 4] = 1 / (1 + stiffness * (stiffness + width));
            // A band-pass output peaks at 1 / width, so this makes the peak equal to gain.
            four.Gain[i % 4] = gain * width;
        }
    }

    public float Ring(float input)
    {
        var blow = new Vector4(input + Rate.Hush);
        float sum = 0;
        foreach (ref var four in modes.AsSpan())
        {
            var step = four.Stiffness * (blow - four.Drag * four.First - four.Second) * four.Scale;
            var band = step + four.First;
            four.First = band + step;
            four.Second += 2 * four.Stiffness * band;
            sum += Vector4.Dot(four.Gain, band);
        }
        return sum;
    }
}
