using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Road;

/// <summary>Stones that hit each other and the floor of the car: single ticks when slow, a roar when fast.</summary>
sealed class Stones(uint seed)
{
    const float MostASecond = 2600;

    readonly Body small = new((2600, 0.35f, 1), (4700, 0.35f, 0.8f)), large = new((620, 0.4f, 1), (1250, 0.35f, 0.8f));
    Noise noise = new(seed);
    float hit, knock;

    public float Next(float busy, float digging)
    {
        float perSample = busy * MostASecond * Rate.Seconds;
        if (noise.Chance() < perSample) hit = MathF.Pow(noise.Chance(), 3);
        if (noise.Chance() < perSample * 0.12f) knock = MathF.Pow(noise.Chance(), 3) * (0.6f + digging);
        hit *= 0.975f;
        knock *= 0.992f;
        float hiss = noise.Next();
        return 0.9f * small.Ring(hit * hiss) + 1.5f * large.Ring(knock * hiss);
    }
}
