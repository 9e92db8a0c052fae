/*
 * A ring of recent samples: Push overwrites the oldest, and both Read methods count back from the
 * newest, which is 0 samples ago.
 */
namespace Kestrava.Engine.Sound.Signals;

/// <summary>A delay line that can be read at any point, also between samples.</summary>
public sealed class Delay(double seconds)
{
    readonly float[] samples = new float[Rate.Samples(seconds) + 4];
    int now;

    public void Push(float input)
    {
        if (++now == samples.Length) now = 0;
        samples[now] = input;
    }

    public float Read(int samplesAgo)
    {
        // Wraps only once, so samplesAgo must be from 0 to below the ring's length.
        int at = now - samplesAgo;
        return samples[at < 0 ? at + samples.Length : at];
    }

    public float Read(double samplesAgo)
    {
        int whole = (int)samplesAgo;
        float part = (float)(samplesAgo - whole);
        int at = now - whole;
        if (at < 0) at += samples.Length;
        int before = at == 0 ? samples.Length - 1 : at - 1;
        // For 10.25, three quarters of sample 10 and one quarter of the older sample 11.
        return samples[at] + part * (samples[before] - samples[at]);
    }

    public void Clear() => Array.Clear(samples);
}
