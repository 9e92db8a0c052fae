namespace Kestrava.Engine.Sound.Signals;

/// <summary>The game's sample rate, and common conversions.</summary>
public static class Rate
{
    public const int Hertz = 48_000;
    public const float Seconds = 1f / Hertz; // length of one sample
    public const float Hush = 1e-18f; // added to filters so that silence does not fade to denormal numbers, which are slow

    public static int Samples(double seconds) => (int)Math.Round(seconds * Hertz);
}

public static class Decibels
{
    public const float Silence = -80;

    public static float ToGain(float decibels) => decibels <= Silence ? 0 : MathF.Pow(10, decibels / 20);
    public static float FromGain(double gain) => (float)(20 * Math.Log10(Math.Max(gain, 1e-9)));
}
