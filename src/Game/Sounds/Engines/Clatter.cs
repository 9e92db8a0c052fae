using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>Valves, injectors, pistons and chains: small blows on a block that rings between 0.7 and 6 kHz.</summary>
public sealed class Clatter(float level, uint seed)
{
    readonly Body block = new((740, 0.25f, 0.7f), (1650, 0.2f, 1), (3100, 0.18f, 0.7f), (5600, 0.25f, 0.4f));
    Noise noise = new(seed);
    float blow, whirr;

    public void Strike(float rpm, float burning)
    {
        float force = 0.6f + rpm / 9000 + 0.2f * burning;
        blow = MathF.Max(blow, force * noise.Between(0.3f, 1));
        whirr = 0.025f * rpm / 5000;
    }

    public float Next()
    {
        blow += 0.015f * (Rate.Hush - blow); // gone after 3 ms
        whirr += 0.0002f * (Rate.Hush - whirr);
        return 0.12f * level * block.Ring(noise.Next() * (blow + whirr));
    }
}
