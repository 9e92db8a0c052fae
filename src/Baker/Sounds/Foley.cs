using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Baker.Sounds;

/// <summary>A short sound built from rings (things that are struck) and bursts (things that rub, break or breathe).</summary>
sealed class Foley(double seconds, uint seed = 1)
{
    Noise noise = new(seed);

    public float[] Samples { get; } = new float[Rate.Samples(seconds)];

    /// <summary>Adds any other wave, given as a function of the seconds since the start.</summary>
    public Foley Draw(Func<float, float> wave)
    {
        for (int i = 0; i < Samples.Length; i++) Samples[i] += wave(i * Rate.Seconds);
        return this;
    }

    /// <summary>A decaying tone. The glide bends its pitch, in octaves, while it decays.</summary>
    public Foley Ring(double at, float hertz, float decay, float gain, float glide = 0)
    {
        var (phase, level) = (0f, gain);
        float fade = MathF.Exp(-Rate.Seconds / decay);
        float attack = 0f;
        for (int i = Rate.Samples(at); i < Samples.Length && level > 1e-4f * gain; i++)
        {
            attack += 0.04f * (1 - attack); // half a millisecond; a sudden start would click
            Samples[i] += level * attack * Wave.Sine(phase);
            Wave.Turn(ref phase, hertz * MathF.Pow(2, glide * (1 - level / gain)) * Rate.Seconds);
            level *= fade;
        }
        return this;
    }

    /// <summary>Filtered noise that rises within the attack and then decays, in seconds.</summary>
    public Foley Burst(double at, float hertz, float width, float decay, float gain, float attack = 0.0005f)
    {
        var filter = new Filter(hertz, width);
        for (int i = Rate.Samples(at); i < Samples.Length; i++)
        {
            float t = (i - Rate.Samples(at)) * Rate.Seconds;
            float level = (1 - MathF.Exp(-t / attack)) * MathF.Exp(-t / decay);
            if (t > decay && level < 1e-4f) break;
            Samples[i] += gain * level * 2.5f * filter.Band(noise.Next());
        }
        return this;
    }

    /// <summary>Many small blows at random moments, dense at first: crumpling, gravel, glass.</summary>
    public Foley Shower(double at, float seconds, int blows, float lowHertz, float highHertz, float decay, float gain)
    {
        for (int blow = 0; blow < blows; blow++)
        {
            float when = noise.Chance() * noise.Chance() * seconds;
            float size = noise.Chance() * noise.Chance();
            float hertz = lowHertz * MathF.Pow(highHertz / lowHertz, noise.Chance());
            Ring(at + when, hertz, decay * noise.Between(0.4f, 1.4f), gain * size);
        }
        return this;
    }

    /// <summary>Softly limits loud parts, sets the peak, and fades the end out to avoid a click.</summary>
    public float[] Finish(float peak, float drive = 1)
    {
        for (int i = 0; i < Samples.Length; i++) Samples[i] = MathF.Tanh(drive * Samples[i]);
        float loudest = Samples.Max(MathF.Abs);
        int closing = Math.Min(Samples.Length, Rate.Samples(0.01));
        for (int i = 0; i < Samples.Length; i++)
            Samples[i] *= peak / loudest * Math.Min(1, (Samples.Length - 1 - i) / (float)closing);
        return Samples;
    }
}
