using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Road;

/// <summary>
/// One tyre's squeal: the tread sticks, tears off and sticks again, at irregular intervals.
/// The tearing excites the tread's own resonances, so that pitch and colour move apart.
/// </summary>
sealed class Squeal(float hertz, uint seed)
{
    readonly Body tread = new((780, 0.35f, 0.65f), (1250, 0.3f, 0.9f), (2100, 0.3f, 1), (3300, 0.4f, 0.8f), (5200, 0.5f, 0.4f));
    Noise noise = new(seed);
    Wander grip = new(7, seed + 1), shudder = new(38, seed + 2);
    OnePole soft = new(6000);
    float stretch, turn = 1;

    public float Next(float sliding, float load)
    {
        // Heavier tyres squeal lower, faster slip higher.
        float wavering = grip.Next(), shaking = shudder.Next();
        float pitch = hertz * (1.12f - 0.25f * load + 0.12f * sliding) * (1 + 0.035f * wavering + 0.006f * shaking);
        if (Wave.Turn(ref stretch, pitch * turn * Rate.Seconds)) turn = 1 + (0.006f + 0.02f * sliding) * noise.Bell();
        float tear = MathF.Exp(-6 * stretch) - 0.17f; // let go at once, pulled back slowly
        float holding = Math.Max(0, 0.75f + 0.35f * shaking + 0.3f * wavering);
        return holding * tread.Ring(soft.Low(tear + (0.1f + 0.15f * sliding) * noise.Next()));
    }
}
