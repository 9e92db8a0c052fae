namespace Kestrava.Engine.Sound.Signals;

/// <summary>A one-pole filter, the cheapest way to remove treble from a sound or to smooth a value.</summary>
public struct OnePole(float hertz)
{
    float speed = SpeedFor(hertz);
    public float Value;

    public float Low(float input) => Value += speed * (input - Value + Rate.Hush);
    public float High(float input) => input - Low(input);
    public void Tune(float hertz) => speed = SpeedFor(hertz);

    static float SpeedFor(float hertz) => 1 - MathF.Exp(-MathF.Tau * hertz * Rate.Seconds);
}
