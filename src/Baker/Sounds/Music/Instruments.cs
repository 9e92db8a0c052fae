using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Baker.Sounds.Music;

/// <summary>Every instrument is a function from a note to its sound; force is how hard it is played, 0 to 1.</summary>
static class Instruments
{
    /// <summary>A hammer on a tine beside a pickup: bell at first, then a round tone; harder is brighter, not only louder.</summary>
    public static float[] ElectricPiano(float key, double seconds, float force)
    {
        float hertz = Pitch.Hertz(key);
        float decay = 3.2f * MathF.Pow(2, (60 - key) / 18);
        return Play(seconds, 0.14f, t =>
        {
            float bark = (0.25f + 1.5f * force * force) * MathF.Exp(-t / 0.5f) * MathF.Pow(2, (60 - key) / 24);
            float tine = 0.1f * force * MathF.Exp(-t / 0.09f) * t.Sin(7 * hertz);
            float tone = t.Sin(hertz, bark * t.Sin(hertz) / MathF.Tau) + 0.35f * t.Sin(1.0012f * hertz, tine);
            return force * 0.5f * tone * MathF.Exp(-t / decay) * Math.Min(1, t / 0.002f);
        });
    }

    /// <summary>A plucked string: a burst runs around a delay as long as one period and loses its treble on the way.</summary>
    public static float[] Guitar(float key, double seconds, float force)
    {
        float hertz = Pitch.Hertz(key);
        float dulling = Math.Clamp(0.5f * MathF.Pow(2, (45 - key) / 12), 0.06f, 0.5f); // samples; less for short strings, which would fade too soon
        float period = Rate.Hertz / hertz - dulling;
        int whole = (int)(period - 0.5f);
        float pass = (1 - (period - whole)) / (1 + period - whole); // all-pass filter: delays by a fraction of a sample without dulling
        float kept = MathF.Pow(0.001f, 1 / (hertz * 5)); // 5 s until silence
        var loop = new Delay(period * Rate.Seconds + 0.001);
        var wood = new Body((105, 0.3f, 0.25f), (210, 0.3f, 0.25f), (480, 0.4f, 0.2f));
        float[] pluck = Finger((int)period + 1, (int)(0.19f * period), 700 + 1700 * force, (uint)(1000 * (key + force)));
        var (n, last, before, tuned) = (0, 0f, 0f, 0f);
        return Play(seconds, 0.09f, _ =>
        {
            float back = loop.Read(whole - 1);
            (tuned, before) = (pass * (back - tuned) + before, back);
            float value = kept * (tuned + dulling * (last - tuned)) + (n < pluck.Length ? pluck[n++] : 0);
            last = tuned;
            loop.Push(value);
            return 1.3f * force * (value + wood.Ring(value));
        });
    }

    /// <summary>One period of noise, and a little later the same inverted; the delay stands for the place where the string is plucked.</summary>
    static float[] Finger(int period, int place, float softness, uint seed)
    {
        var (noise, skin) = (new Noise(seed), new OnePole(softness));
        float[] burst = new float[period];
        for (int i = 0; i < period; i++) burst[i] = skin.Low(noise.Next());
        float mean = burst.Average();
        float[] pluck = new float[period + place];
        for (int i = 0; i < period; i++)
        {
            pluck[i] += burst[i] - mean;
            pluck[i + place] -= 0.8f * (burst[i] - mean);
        }
        return pluck;
    }

    /// <summary>Several slightly detuned saws behind a filter that opens slowly.</summary>
    public static Instrument Pad(float brightness = 1, float attack = 0.5f) => (key, seconds, force) =>
    {
        float hertz = Pitch.Hertz(key);
        var saws = ((float[])[-0.07f, 0, 0.08f]).Select(detune => new Saw(Pitch.Hertz(key + detune), key * 0.37f + detune * 5)).ToArray();
        var (first, second) = (new Filter(500, 1.3f), new Filter(500, 0.9f));
        return Play(seconds, 0.9f, t =>
        {
            float open = 1 - MathF.Exp(-t / attack);
            if (t.IsForTuning)
            {
                float cutoff = brightness * (350 + 900 * open * force) + 0.7f * hertz;
                first.Tune(cutoff, 1.3f);
                second.Tune(cutoff, 0.9f);
            }
            return 0.22f * force * open * second.Low(first.Low(saws[0].Next() + saws[1].Next() + saws[2].Next()));
        });
    };

    /// <summary>A short electronic note: the filter falls with the tone.</summary>
    public static Instrument Pluck(float brightness = 1) => (key, seconds, force) =>
    {
        float hertz = Pitch.Hertz(key);
        var (saw, twin) = (new Saw(Pitch.Hertz(key + 0.04f), 0.1f), new Saw(Pitch.Hertz(key - 0.05f), 0.6f));
        var filter = new Filter(1000, 0.7f);
        return Play(seconds, 0.08f, t =>
        {
            if (t.IsForTuning) filter.Tune(hertz * 1.2f + brightness * 5200 * force * MathF.Exp(-t / 0.07f), 0.75f);
            return 0.4f * force * filter.Low(saw.Next() + twin.Next()) * MathF.Exp(-t / 0.28f) * Math.Min(1, t / 0.002f);
        });
    };

    /// <summary>A plucked bass through an amplifier: the sine carries, the overtones make the note audible on small speakers.</summary>
    public static float[] Bass(float key, double seconds, float force)
    {
        float hertz = Pitch.Hertz(key);
        return Play(seconds, 0.06f, t =>
        {
            float wave = t.Sin(hertz) + 0.35f * MathF.Exp(-t / 0.35f) * t.Sin(2 * hertz) + 0.16f * MathF.Exp(-t / 0.14f) * t.Sin(3 * hertz);
            float finger = 0.15f * force * MathF.Exp(-t / 0.012f) * t.Sin(9.1f * hertz);
            return 0.62f * MathF.Tanh(1.3f * (wave + finger)) * force * MathF.Exp(-t / 1.6f) * Math.Min(1, t / 0.006f);
        });
    }

    /// <summary>The electronic bass: two saws under a snapping filter, and a sine below that no filter touches.</summary>
    public static Instrument DrivenBass(float brightness = 1) => (key, seconds, force) =>
    {
        float hertz = Pitch.Hertz(key);
        var (saw, twin) = (new Saw(hertz, 0), new Saw(Pitch.Hertz(key + 0.09f), 0.5f));
        var filter = new Filter(300, 0.6f);
        return Play(seconds, 0.03f, t =>
        {
            if (t.IsForTuning) filter.Tune(140 + brightness * (500 + 1500 * force) * MathF.Exp(-t / 0.11f), 0.55f);
            float growl = MathF.Tanh(1.8f * filter.Low(saw.Next() + 0.7f * twin.Next()));
            return force * (0.42f * growl + 0.4f * t.Sin(hertz)) * Math.Min(1, t / 0.003f) * MathF.Exp(-t / 1.2f);
        });
    };

    /// <summary>A singing line: slides in from the note before, vibrato only once the note has settled.</summary>
    public static float[] Lead(float key, double seconds, float force, float from)
    {
        float hertz = Pitch.Hertz(key), step = 0;
        var (phase, octave) = (0f, 0f);
        var (filter, breath) = (new Filter(1500, 0.9f), new Noise((uint)key));
        return Play(seconds, 0.18f, t =>
        {
            if (t.IsForTuning)
            {
                float vibrato = 0.16f * Math.Clamp((t - 0.25f) / 0.5f, 0, 1) * t.Sin(5.3f);
                step = Pitch.Hertz(key + (from - key) * MathF.Exp(-t / 0.028f) + vibrato) * Rate.Seconds;
                filter.Tune(hertz * 1.5f + 2600 * force * (0.6f + 0.4f * MathF.Exp(-t / 0.3f)), 0.9f);
            }
            Wave.Turn(ref phase, step);
            Wave.Turn(ref octave, step * 1.003f);
            float wave = Saw.Shape(phase, step) - 0.6f * Saw.Shape((octave + 0.5f) % 1, step);
            float shape = (1 - MathF.Exp(-t / 0.018f)) * (0.75f + 0.25f * MathF.Exp(-t / 0.25f));
            return 0.34f * force * shape * filter.Low(wave + 0.02f * breath.Next());
        });
    }

    /// <summary>Struck metal with a long glow: four partials of a bar, the high ones soon gone.</summary>
    public static float[] Vibraphone(float key, double seconds, float force)
    {
        float hertz = Pitch.Hertz(key);
        return Play(seconds, 0.5f, t =>
        {
            float tone = MathF.Exp(-t / 1.9f) * t.Sin(hertz);
            tone += force * (0.3f * MathF.Exp(-t / 0.35f) * t.Sin(4 * hertz) + 0.1f * MathF.Exp(-t / 0.05f) * t.Sin(10.2f * hertz));
            return 0.5f * force * tone * (1 + 0.18f * t.Sin(4.6f)) * Math.Min(1, t / 0.0015f);
        });
    }

    /// <summary>Holds a note for its time, then fades it out over the release. The sound is a function of the seconds since the start.</summary>
    static float[] Play(double seconds, float release, Func<Moment, float> sound)
    {
        int held = Rate.Samples(seconds);
        float[] samples = new float[held + Rate.Samples(release * 4)];
        for (int i = 0; i < samples.Length; i++)
        {
            samples[i] = sound(new(i));
            if (i >= held) samples[i] *= MathF.Exp((held - i) * Rate.Seconds / release) * Math.Min(1, (samples.Length - i) / 200f);
        }
        return samples;
    }
}

/// <summary>A moment within a note, in seconds. Long notes compute their phase from whole samples, because rounded seconds would hiss.</summary>
readonly record struct Moment(int Sample)
{
    public static implicit operator float(Moment moment) => moment.Sample * Rate.Seconds;

    /// <summary>Gliding filters and pitches are updated three thousand times a second, which sounds the same as for every sample.</summary>
    public bool IsForTuning => Sample % 16 == 0;

    /// <summary>A sine of this frequency; the push moves its phase, in turns.</summary>
    public float Sin(float hertz, float push = 0)
    {
        double turns = (double)hertz * Sample / Rate.Hertz;
        return MathF.Sin(MathF.Tau * ((float)(turns - Math.Floor(turns)) + push));
    }
}

/// <summary>A saw wave whose corner is rounded over two samples to avoid aliasing.</summary>
sealed class Saw(float hertz, float phase)
{
    readonly float step = hertz * Rate.Seconds;
    float phase = phase - MathF.Floor(phase);

    public float Next()
    {
        Wave.Turn(ref phase, step);
        return Shape(phase, step);
    }

    public static float Shape(float phase, float step)
    {
        float saw = 2 * phase - 1;
        if (phase < step) return saw + Corner(phase / step - 1);
        if (phase > 1 - step) return saw - Corner((phase - 1) / step + 1);
        return saw;

        static float Corner(float x) => x * x;
    }
}
