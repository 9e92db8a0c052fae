using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Nature;

/// <summary>Waves on a beach: each swells, breaks, and runs out in foam. Three are under way at any time, and none is like the last.</summary>
public sealed class SurfVoice(uint seed = 1) : Voice
{
    const int Stride = 64; // samples between two updates of the waves
    const float Breaks = 0.4f; // of a wave's life
    const float Shortest = 7, Longest = 13; // s

    struct Breaker
    {
        public float Age, Seconds, Size; // of its life, 0 to 1
    }

    readonly Breaker[] breakers =
    [
        new() { Seconds = 9, Size = 0.8f }, new() { Age = 0.35f, Seconds = 11, Size = 1 }, new() { Age = 0.7f, Seconds = 8, Size = 0.7f },
    ];
    Noise noise = new(seed);
    OnePole deep = new(150), body = new(650), foam = new(5500), bubbles = new(1500), swell = new(12), wash = new(12);
    float roar, hiss;
    int untilLook;

    public override void Render(Span<float> output)
    {
        foreach (ref float sample in output) sample = Next();
    }

    float Next()
    {
        if (--untilLook < 0) Watch();
        float water = noise.Next(), rising = swell.Low(roar), running = wash.Low(hiss);
        return (0.2f + rising) * (1.6f * deep.Low(water) + 0.7f * body.Low(water)) + (0.03f + 0.3f * running) * bubbles.High(foam.Low(water));
    }

    void Watch()
    {
        untilLook = Stride;
        (roar, hiss) = (0, 0);
        foreach (ref var wave in breakers.AsSpan())
        {
            wave.Age += Stride * Rate.Seconds / wave.Seconds;
            if (wave.Age >= 1) wave = new() { Seconds = noise.Between(Shortest, Longest), Size = noise.Between(0.5f, 1) };
            float since = wave.Age - Breaks;
            roar += wave.Size * (since < 0 ? MathF.Pow(wave.Age / Breaks, 3) : MathF.Exp(-9 * since));
            if (since > 0) hiss += wave.Size * Math.Min(25 * since, 1) * MathF.Exp(-6 * since);
        }
    }
}
