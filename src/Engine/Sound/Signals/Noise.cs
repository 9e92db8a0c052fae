namespace Kestrava.Engine.Sound.Signals;

/// <summary>A small, fast random number generator. The same seed gives the same sound, so that results can be compared.</summary>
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

    /// <summary>Roughly normally distributed with deviation 1, for natural variation.</summary>
    public float Bell() => Next() + Next() + Next();
}

/// <summary>A value that drifts slowly around 0 (deviation about 1), as no machine runs perfectly evenly.</summary>
public struct Wander(float hertz, uint seed)
{
    Noise noise = new(seed);
    OnePole slow = new(hertz), slower = new(hertz);
    readonly float gain = 1.4f / MathF.Sqrt(hertz * Rate.Seconds);

    public float Next() => gain * slower.Low(slow.Low(noise.Next()));
}
