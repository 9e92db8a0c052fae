using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Baker.Sounds.Music;

/// <summary>The drum kit. The force of a hit changes the timbre of a drum as well as its loudness.</summary>
static class Drums
{
    static readonly float[] plates = [2050, 3078, 3690, 4105, 5437, 8001]; // hertz of the cymbals' thin metal

    public static float[] Kick(float force) => Skin(0.42, 47, 150 + 90 * force, 0.022f, 0.16f, force)
        .Burst(0, 2600, 1, 0.004f, 0.22f * force * force).Finish(0.85f * force, 1.4f);

    /// <summary>A felt beater: no click, more air.</summary>
    public static float[] SoftKick(float force) => Skin(0.4, 52, 95, 0.03f, 0.13f, force).Finish(0.7f * force, 1.1f);

    public static float[] Snare(float force) => Skin(0.34, 182, 250, 0.014f, 0.07f, 0.8f * force)
        .Ring(0, 331, 0.045f, 0.3f * force).Burst(0, 4200, 1.7f, 0.075f + 0.05f * force, 0.75f * force, 0.001f)
        .Burst(0.002, 1900, 1.2f, 0.05f, 0.35f * force).Finish(0.6f * force, 1.3f);

    /// <summary>Four hands that clap not quite together.</summary>
    public static float[] Clap(float force) => new Foley(0.34, Own(force))
        .Burst(0, 1350, 0.8f, 0.006f, 0.8f).Burst(0.011, 1500, 0.8f, 0.006f, 0.8f).Burst(0.021, 1250, 0.8f, 0.007f, 0.9f)
        .Burst(0.031, 1400, 0.9f, 0.085f, 0.7f).Finish(0.4f * force);

    public static float[] Hat(float force) => Metal(0.09, 0.018f + 0.014f * force, force);
    public static float[] OpenHat(float force) => Metal(0.42, 0.13f, force);
    public static float[] Shaker(float force) => new Foley(0.12, Own(force))
        .Burst(0, 6800, 0.9f, 0.022f, 1, 0.012f + 0.01f * (1 - force)).Finish(0.2f * force);

    public static float[] Rim(float force) => new Foley(0.12, 15)
        .Ring(0, 1720, 0.014f, 0.8f).Ring(0, 465, 0.02f, 0.7f).Burst(0, 3200, 0.8f, 0.004f, 0.5f).Finish(0.35f * force);

    public static float[] Tom(float hertz, float force) => Skin(0.5, hertz, 1.6f * hertz, 0.03f, 0.14f, force)
        .Burst(0, 900, 1.2f, 0.02f, 0.25f).Finish(0.6f * force);

    public static float[] Crash(float force) => new Foley(3, 16)
        .Burst(0, 5200, 1.8f, 0.75f, 0.8f, 0.003f).Burst(0, 9500, 1.2f, 0.4f, 0.5f).Burst(0, 2300, 1, 0.25f, 0.3f)
        .Shower(0, 0.05f, 40, 2100, 9000, 0.6f, 0.08f).Finish(0.32f * force);

    /// <summary>Noise that opens over its whole length and announces a new section.</summary>
    public static float[] Riser(double seconds)
    {
        var (noise, filter) = (new Noise(17), new Filter(300, 0.6f));
        return new Foley(seconds).Draw(t =>
        {
            float part = t / (float)seconds;
            filter.Tune(300 * MathF.Pow(22, part), 0.6f);
            return part * part * filter.Band(noise.Next());
        }).Finish(0.3f);
    }

    /// <summary>A struck skin: its pitch starts high and quickly settles on its note.</summary>
    static Foley Skin(double seconds, float hertz, float tight, float settles, float decay, float force)
    {
        float phase = 0;
        return new Foley(seconds, Own(force)).Draw(t =>
        {
            Wave.Turn(ref phase, (hertz + (tight - hertz) * MathF.Exp(-t / settles)) * Rate.Seconds);
            return force * MathF.Exp(-t / decay) * Math.Min(1, t / 0.001f) * Wave.Sine(phase);
        });
    }

    static float[] Metal(double seconds, float decay, float force)
    {
        var (noise, thin) = (new Noise(Own(force)), new Filter(7200, 1.1f));
        return new Foley(seconds).Draw(t =>
        {
            float ring = 0;
            foreach (float plate in plates) ring += Wave.Sine(plate * t + 0.25f * Wave.Sine(plate * 1.34f * t));
            return thin.High(0.12f * ring + 0.45f * noise.Next()) * MathF.Exp(-t / decay) * Math.Min(1, t / 0.0008f);
        }).Finish(0.24f * force);
    }

    /// <summary>A seed for the noise of a stroke. No two strokes have exactly the same force, so none sounds like a copy of another.</summary>
    static uint Own(float force) => (uint)(1e6f * force);
}
