using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>The gearbox: a faint whine forwards, a rising one in reverse, where the teeth are cut straight, and a knock when a gear goes in.</summary>
sealed class GearWhine(uint seed)
{
    const float TeethAMetre = 55;
    const float Forwards = 0.008f, Backwards = 0.035f, Knocking = 4;

    readonly Body housing = new((165, 0.3f, 1), (410, 0.25f, 0.8f), (1350, 0.25f, 0.3f));
    Wander uneven = new(25, seed);
    Noise noise = new(seed + 1);
    float phase, level, step, knock;

    public void Knock(float force) => knock = force;

    /// <summary>Called between samples.</summary>
    /// <param name="part">of the top speed</param>
    public void Follow(float metresPerSecond, float part, bool isReversing)
    {
        step = Math.Min(metresPerSecond * TeethAMetre, 6000) * Rate.Seconds;
        level += 0.01f * ((isReversing ? Backwards * Math.Min(metresPerSecond / 3, 1) : Forwards * Math.Min(part, 1)) - level);
    }

    public float Next()
    {
        Wave.Turn(ref phase, step);
        knock += 0.004f * (Rate.Hush - knock); // gone after 10 ms, but the housing rings on
        return Knocking * housing.Ring(knock * noise.Next())
            + level * (1 + 0.3f * uneven.Next()) * (Wave.Sine(phase) + 0.5f * Wave.Sine(2 * phase) + 0.3f * Wave.Sine(3 * phase));
    }
}
