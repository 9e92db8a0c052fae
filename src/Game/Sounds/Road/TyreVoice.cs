using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Road;

/// <summary>All four tyres as one voice: they roll, and when they slip they squeal, scrub or throw stones.</summary>
public sealed class TyreVoice(uint seed = 1) : Voice
{
    const float FastMetresPerSecond = 55; // rolling noise is at full level here

    readonly Squeal[] squeals = [new(690, seed + 1), new(790, seed + 2), new(930, seed + 3)];
    readonly Body carcass = new((220, 0.35f, 0.35f), (520, 0.9f, 0.7f), (950, 0.7f, 1), (2300, 1.1f, 0.35f)); // road tyres peak near 1 kHz
    readonly Stones stones = new(seed + 4);
    Noise noise = new(seed);
    Wander patches = new(5, seed + 5), tufts = new(14, seed + 6);
    OnePole speed = new(4), slip = new(14), earth = new(160), blades = new(1300), scrub = new(1500);
    OnePole asphalt = new(8), gravel = new(8), grass = new(8); // so that a change of ground blends

    public float MetresPerSecond;
    public float Slip; // 0 to 1, as the game publishes it
    public float Load = 0.5f; // weight on the slipping tyres, 0 to 1
    public Ground Ground;

    public override void Render(Span<float> output)
    {
        foreach (ref float sample in output) sample = Next();
    }

    float Next()
    {
        float fast = speed.Low(MetresPerSecond) / FastMetresPerSecond;
        float sliding = slip.Low(Slip);
        float rolling = fast < 0.001f ? 0 : MathF.Pow(Math.Min(fast, 1.4f), 1.6f); // 10 dB for twice the speed
        float hard = asphalt.Low(Ground == Ground.Asphalt ? 1 : 0);
        float loose = gravel.Low(Ground == Ground.Gravel ? 1 : 0);
        float soft = grass.Low(Ground == Ground.Grass ? 1 : 0);
        float hiss = noise.Next();
        float uneven = 1 + 0.12f * patches.Next();
        float sound = 0;
        if (hard > 0.001f)
            sound += hard * ((rolling > 0 ? 0.55f * rolling * uneven * carcass.Ring(hiss) : 0) + Squealing(sliding, hiss));
        if (loose > 0.001f)
            sound += loose * (stones.Next(fast * 0.7f + sliding, sliding) + (0.9f * rolling + 1.4f * sliding) * uneven * earth.Low(hiss));
        if (soft > 0.001f)
            sound += soft * (rolling + 0.5f * sliding)
                * (1.3f * uneven * earth.Low(hiss) + 0.35f * (1 + 0.5f * tufts.Next()) * blades.Low(hiss));
        return 0.5f * sound;
    }

    float Squealing(float sliding, float hiss)
    {
        if (sliding < 0.01f) return 0;
        float sum = 0;
        foreach (var squeal in squeals) sum += squeal.Next(sliding, Load);
        float rubbing = 0.3f * sliding * sliding * scrub.Low(hiss);
        return 0.36f * sum * MathF.Sqrt(sliding) + rubbing;
    }
}
