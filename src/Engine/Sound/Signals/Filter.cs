namespace Kestrava.Engine.Sound.Signals;

/// <summary>A two-pole filter that stays stable while its frequency changes. Its low-pass, band-pass and high-pass outputs are computed together.</summary>
public struct Filter
{
    float stiffness, damping, scale, first, second;

    public float Lowpass { get; private set; }
    public float Bandpass { get; private set; }
    public float Highpass { get; private set; }

    /// <param name="width">1 / Q: 1.4 is flat, 0.1 rings</param>
    public Filter(float hertz, float width) => Tune(hertz, width);

    public void Tune(float hertz, float width)
    {
        stiffness = StiffnessFor(hertz);
        damping = width;
        scale = 1 / (1 + stiffness * (stiffness + damping));
    }

    public void Feed(float input)
    {
        Highpass = (input + Rate.Hush - (stiffness + damping) * first - second) * scale;
        float step = stiffness * Highpass;
        Bandpass = step + first;
        first = Bandpass + step;
        step = stiffness * Bandpass;
        Lowpass = step + second;
        second = Lowpass + step;
    }

    public float Low(float input) { Feed(input); return Lowpass; }
    public float High(float input) { Feed(input); return Highpass; }

    /// <summary>Peak gain 1 at the centre, whatever the width.</summary>
    public float Band(float input) { Feed(input); return Bandpass * damping; }

    internal static float StiffnessFor(float hertz) => MathF.Tan(MathF.PI * Math.Clamp(hertz, 5, 0.45f * Rate.Hertz) * Rate.Seconds);
}
