namespace Kestrava.Engine.Sound.Signals;

/// <summary>Small fast random numbers. The same seed gives the same sound, so that results can be compared.</summary>
public struct Noise(uint seed)
{
    uint state = seed * 2654435761u | 1;

    /// <summary>White noise, -1 to 1.</summary>
    public float Next()
    {
        state ^= state << 13;
        state ^= state >> 17;
        state ^= state << 5;
        return (int)state * (1f / 2147483648f);
    }

    /// <summary>0 to 1.</summary>
    public float Chance() => 0.5f + 0.5f * Next();
    public float Between(float low, float high) => low + (high - low) * Chance();

    /// <summary>Roughly normal, deviation 1: how cylinders, drummers and gravel differ.</summary>
    public float Bell() => Next() + Next() + Next();
}

/// <summary>A value that wanders slowly around 0 (deviation about 1): no machine and no hand holds still.</summary>
public struct Wander(float hertz, uint seed)
{
    Noise noise = new(seed);
    OnePole slow = new(hertz), slower = new(hertz);
    readonly float gain = 1.4f / MathF.Sqrt(hertz * Rate.Seconds);

    public float Next() => gain * slower.Low(slow.Low(noise.Next()));
}
