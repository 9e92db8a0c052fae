/*
 * Turns Amount into a fluctuating force that sets both the loudness and the rate of random snags,
 * which excite the resonances of the sheet.
 */
using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Road;

/// <summary>Bodywork along a wall: sheet metal that sticks and slips, over a grinding bed.</summary>
public sealed class ScrapeVoice(uint seed = 1) : Voice
{
    const float SnagsASecond = 260;

    readonly Body sheet = new(
        (310, 0.12f, 0.8f), (545, 0.08f, 0.7f), (1170, 0.05f, 0.8f), (1890, 0.04f, 0.6f), (2750, 0.04f, 0.6f), (4330, 0.05f, 0.4f));
    Noise noise = new(seed);
    Wander contact = new(18, seed + 1), pressure = new(3, seed + 2);
    OnePole amount = new(15), grind = new(700);
    float snag;

    public float Amount; // 0 to 1, as the game publishes it

    public override void Render(Span<float> output)
    {
        foreach (ref float sample in output) sample = Next();
    }

    float Next()
    {
        // The floor of 0.15 keeps the fluctuation from silencing a scrape that is still going on.
        float force = amount.Low(Amount) * Math.Max(0.15f, 0.7f + 0.3f * contact.Next() + 0.2f * pressure.Next());
        // A chance per sample, so the rate follows the force and the intervals stay irregular.
        if (noise.Chance() < SnagsASecond * force * Rate.Seconds) snag = 1 + 2 * noise.Chance();
        // Each snag fades to half in about 69 samples.
        snag = 0.99f * snag + Rate.Hush;
        float rub = noise.Next();
        return 0.5f * force * (sheet.Ring(rub * (0.5f + snag)) + 0.5f * grind.Low(rub));
    }
}
