using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Road;

/// <summary>Wind around the car: a low buffeting that turns into a rush, 15 dB louder for twice the speed, and less than that for the fastest cars.</summary>
public sealed class WindVoice(uint seed = 1) : Voice
{
    const int Stride = 480; // samples between two tunings
    const float FastMetresPerSecond = 60;

    Noise noise = new(seed);
    Wander gusts = new(0.7f, seed + 1), buffets = new(9, seed + 2);
    OnePole speed = new(3), low = new(180), rush = new(900);
    Filter pillar = new(1400, 0.7f);
    int untilTuned;

    public float MetresPerSecond;

    public override void Render(Span<float> output)
    {
        foreach (ref float sample in output) sample = Next();
    }

    float Next()
    {
        float fast = Math.Min(speed.Low(MetresPerSecond) / FastMetresPerSecond, 1.5f) * (1 + 0.06f * gusts.Next());
        if (--untilTuned < 0)
        {
            untilTuned = Stride;
            rush.Tune(250 + 1100 * fast);
            pillar.Tune(700 + 1300 * fast, 0.7f);
        }
        float air = noise.Next();
        float buffet = 1 + 0.35f * buffets.Next();
        float loud = Wave.Press(MathF.Pow(Math.Max(fast, 0), 2.5f)); // limited, otherwise the fastest cars would be drowned out by it
        return loud * (0.5f * buffet * low.Low(air) + 0.2f * rush.Low(air) + 0.04f * pillar.Band(air));
    }
}
