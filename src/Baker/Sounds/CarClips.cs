using Kestrava.Engine.Sound.Signals;
using Kestrava.Game.Sounds.Road;

namespace Kestrava.Baker.Sounds;

/// <summary>The sounds of a car other than its engine: impacts, clicks, and loops that are played faster and louder as it speeds up.</summary>
static class CarClips
{
    /// <param name="level">0 is a touch at parking speed, 4 a hit at more than 20 m/s</param>
    public static float[] Impact(int level)
    {
        float force = (level + 1) / 5f;
        var clip = new Foley(0.35 + 0.4 * level, (uint)(90 + level));
        clip.Ring(0, 105 - 10 * level, 0.03f + 0.02f * level, 0.7f, -0.6f); // the body's mass
        clip.Burst(0, 110, 1.3f, 0.04f + 0.035f * level, 1.5f).Burst(0, 300 - 20 * level, 1.2f, 0.03f + 0.03f * level, 1.5f);
        clip.Burst(0.001, 1500, 1.4f, 0.012f + 0.02f * level, 0.5f + 0.3f * force);
        clip.Shower(0.004, 0.05f + 0.22f * force, 6 + 26 * level, 260, 2600, 0.022f, 0.75f * force); // panels fold
        if (level >= 2) clip.Shower(0.03, 0.5f * force, 18 * level, 1300, 5200, 0.012f, 0.35f * force); // plastic breaks
        if (level >= 3) clip.Shower(0.08, 1.1f * force, 34 * (level - 2), 3600, 9800, 0.045f, 0.16f * force); // glass falls
        return clip.Finish(0.42f + 0.09f * level, 0.8f + 0.5f * force);
    }

    /// <summary>A wheel drops into a hole or climbs a kerb.</summary>
    public static float[] Bump() => new Foley(0.35, 3)
        .Ring(0, 82, 0.035f, 0.6f, -0.5f).Burst(0, 120, 1.2f, 0.05f, 1.3f, 0.002f).Burst(0, 260, 1, 0.03f, 0.9f, 0.002f)
        .Burst(0.012, 900, 0.8f, 0.012f, 0.25f).Ring(0.02, 340, 0.02f, 0.12f).Finish(0.26f); // quiet, because rough ground causes many

    /// <summary>The latch opens, and the door comes off its seal.</summary>
    public static float[] DoorOpens() => new Foley(0.3, 6)
        .Burst(0, 1900, 0.5f, 0.004f, 0.8f).Ring(0, 640, 0.012f, 0.4f).Burst(0.035, 900, 0.7f, 0.01f, 0.6f).Ring(0.035, 210, 0.03f, 0.5f)
        .Burst(0.05, 2600, 1.2f, 0.05f, 0.06f, 0.02f).Finish(0.25f);

    /// <summary>The heavy door meets its rubber seal, and the latch closes.</summary>
    public static float[] DoorShuts() => new Foley(0.5, 7)
        .Ring(0, 88, 0.06f, 1, -0.4f).Burst(0, 150, 1, 0.05f, 1.2f, 0.002f).Ring(0.002, 265, 0.03f, 0.35f)
        .Burst(0.006, 1300, 0.8f, 0.007f, 0.45f).Burst(0.02, 2400, 0.5f, 0.004f, 0.2f).Finish(0.42f);

    public static float[] SignalOn() => new Foley(0.09, 4)
        .Burst(0, 3300, 0.35f, 0.0025f, 1).Ring(0, 2150, 0.006f, 0.5f).Ring(0, 880, 0.012f, 0.35f)
        .Burst(0.0042, 2700, 0.4f, 0.002f, 0.35f).Finish(0.2f);

    public static float[] SignalStop() => new Foley(0.09, 5)
        .Burst(0, 2300, 0.4f, 0.003f, 1).Ring(0, 1480, 0.007f, 0.5f).Ring(0, 640, 0.014f, 0.45f)
        .Burst(0.0055, 1900, 0.4f, 0.002f, 0.25f).Finish(0.18f);

    /// <summary>
    /// Two notes a third apart, each a diaphragm that strikes its stop: bright, nasal, slightly beating. It loops after a second.
    /// </summary>
    public static float[] Horn()
    {
        const int low = 403, high = 507; // hertz; whole numbers make the one-second loop seamless
        var disc = new Body((420, 1.2f, 0.5f), (1350, 0.5f, 0.7f), (2500, 0.35f, 1), (3700, 0.4f, 0.6f));
        float[] samples = new float[Rate.Hertz];
        for (int round = 0; round < 2; round++) // the second round overwrites the first, whose start would be audible in a loop
            for (int i = 0; i < samples.Length; i++)
                samples[i] = 0.22f * disc.Ring(Buzz(low * i * (double)Rate.Seconds) + 0.9f * Buzz(high * i * (double)Rate.Seconds));
        return samples;

        static float Buzz(double turns) => MathF.Tanh(4 * (Wave.Sine((float)(turns % 1)) - 0.35f)) + 0.4f;
    }

    /// <summary>Tyres at a brisk pace.</summary>
    public static float[] Rolling(Ground ground, float gain) => Loop.Of(new TyreVoice { MetresPerSecond = 30, Ground = ground }, 6, gain);

    public static float[] Nitro() => Loop.Of(new NitroVoice(), 4, 0.7f);

    /// <summary>Pads on discs: a soft rub with a groan below it, once for each turn of the wheel.</summary>
    public static float[] Brake()
    {
        const int turnsALoop = 24;
        var disc = new Body((1150, 0.5f, 1), (2100, 0.35f, 0.8f), (3900, 0.4f, 0.35f));
        var (groan, noise) = (new Filter(240, 0.5f), new Noise(12));
        return Loop.Of(4, i =>
        {
            float warped = 1 + 0.35f * Wave.Sine((float)(turnsALoop * (i / (4.0 * Rate.Hertz)) % 1)); // no disc is quite flat
            float rub = noise.Next();
            return 0.3f * warped * (disc.Ring(rub) + 0.8f * groan.Band(rub));
        });
    }
}
