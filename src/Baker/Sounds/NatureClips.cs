using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Baker.Sounds;

/// <summary>Sounds outside the car: steps, birds, crickets. Each exists in several variants, told apart by a number.</summary>
static class NatureClips
{
    // ---- a heel, and a moment later the ball of the foot

    public static float[] StepOnStone(uint which) => new Foley(0.22, 100 + which)
        .Ring(0, 118 + 9 * which, 0.014f, 0.6f).Burst(0, 380 + 40 * which, 1.1f, 0.011f, 0.9f, 0.001f).Burst(0.003, 2300, 1.2f, 0.006f, 0.25f)
        .Burst(0.055 + 0.004 * which, 1500, 1.3f, 0.022f, 0.13f, 0.006f).Finish(0.4f);

    public static float[] StepOnGravel(uint which) => new Foley(0.3, 110 + which)
        .Burst(0, 240, 1.1f, 0.02f, 0.5f, 0.002f).Shower(0, 0.1f, 26, 1300, 6800, 0.005f, 0.7f).Shower(0.07, 0.13f, 22, 1500, 7500, 0.005f, 0.55f)
        .Burst(0, 3200, 1.4f, 0.05f, 0.12f, 0.006f).Finish(0.4f);

    public static float[] StepOnGrass(uint which) => new Foley(0.3, 120 + which)
        .Burst(0, 160, 1.2f, 0.025f, 0.8f, 0.003f).Burst(0, 900 + 60 * which, 1.5f, 0.04f, 0.3f, 0.008f)
        .Burst(0.05, 3400, 1.5f, 0.045f, 0.2f, 0.012f).Finish(0.3f);

    /// <summary>A short motif of whistled notes, two to four times in a row, as songbirds do.</summary>
    public static float[] Bird(uint which)
    {
        var chance = new Noise(200 + which * 31);
        float hertz = chance.Between(2400, 4200), tempo = chance.Between(0.07f, 0.15f);
        var motif = new (float From, float To, float Seconds)[2 + (int)(2.99f * chance.Chance())];
        foreach (ref var note in motif.AsSpan())
            note = (hertz * chance.Between(0.8f, 1.25f), hertz * chance.Between(0.75f, 1.35f), tempo * chance.Between(0.5f, 1.2f));
        int repeats = 2 + (int)(2.99f * chance.Chance());
        var song = new Foley(0.2 + repeats * (motif.Sum(static note => note.Seconds + 0.03f) + 0.06f));
        float at = 0;
        for (int round = 0; round < repeats; round++, at += 0.06f)
            foreach (var (from, to, seconds) in motif)
            {
                Whistle(song, at, from, to, seconds, 1 - 0.1f * round);
                at += seconds + 0.03f;
            }
        return song.Finish(0.5f);
    }

    /// <summary>Four strokes of the wings to a chirp, and two chirps a second for a while.</summary>
    public static float[] Cricket(uint which)
    {
        const float lasts = 5, fades = 0.8f; // s
        float hertz = 4100 + 260 * which, every = 0.42f + 0.05f * which;
        var song = new Foley(lasts);
        for (float at = 0; at < lasts - 0.2f; at += every)
        {
            float loudness = Math.Min(1, Math.Min(at + 0.1f, lasts - at) / fades);
            for (int stroke = 0; stroke < 4; stroke++)
                Whistle(song, at + 0.026f * stroke, hertz * 1.01f, hertz * 0.985f, 0.018f, loudness * (0.6f + 0.13f * stroke));
        }
        return song.Finish(0.5f);
    }

    /// <summary>A tone that glides, and swells and fades within its time.</summary>
    static void Whistle(Foley song, float at, float fromHertz, float toHertz, float seconds, float gain)
    {
        float phase = 0;
        int start = Rate.Samples(at), length = Rate.Samples(seconds);
        for (int i = 0; i < length && start + i < song.Samples.Length; i++)
        {
            float part = (float)i / length, arch = MathF.Sin(MathF.PI * part);
            Wave.Turn(ref phase, float.Lerp(fromHertz, toHertz, part) * Rate.Seconds);
            song.Samples[start + i] += gain * arch * arch * (Wave.Sine(phase) + 0.08f * Wave.Sine(2 * phase));
        }
    }
}
