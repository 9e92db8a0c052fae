using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Baker.Sounds;

/// <summary>Makes seamless loops: the sound after the end is crossfaded into the beginning.</summary>
static class Loop
{
    const float BlendSeconds = 0.5f, SettlingSeconds = 1.5f;

    public static float[] Of(Voice voice, double seconds, float gain)
    {
        float[] samples = new float[Rate.Samples(SettlingSeconds + seconds + BlendSeconds)];
        voice.Render(samples);
        for (int i = 0; i < samples.Length; i++) samples[i] = Wave.Press(gain * samples[i]);
        return Close(samples.AsSpan(Rate.Samples(SettlingSeconds)), Rate.Samples(seconds));
    }

    /// <param name="sound">returns the sample with this number</param>
    public static float[] Of(double seconds, Func<int, float> sound)
    {
        float[] samples = new float[Rate.Samples(seconds + BlendSeconds)];
        for (int i = 0; i < samples.Length; i++) samples[i] = sound(i);
        return Close(samples, Rate.Samples(seconds));
    }

    static float[] Close(ReadOnlySpan<float> samples, int length)
    {
        float[] loop = samples[..length].ToArray();
        int blend = samples.Length - length;
        for (int i = 0; i < blend; i++)
        {
            float part = (float)i / blend;
            loop[i] = MathF.Sqrt(part) * loop[i] + MathF.Sqrt(1 - part) * samples[length + i]; // equal-power crossfade, because the two parts are unrelated
        }
        return loop;
    }
}
