namespace Kestrava.Engine.Sound.Signals;

/// <summary>The cheapest way to make a sound duller, or a value slower.</summary>
public struct OnePole(float hertz)
{
    float speed = SpeedFor(hertz);
    public float Value;

    public float Low(float input) => Value += speed * (input - Value + Rate.Hush);
    public float High(float input) => input - Low(input);
    public void Tune(float hertz) => speed = SpeedFor(hertz);

    static float SpeedFor(float hertz) => 1 - MathF.Exp(-MathF.Tau * hertz * Rate.Seconds);
}
