using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>The gearbox: faint forwards, a rising song in reverse, whose teeth are cut straight.</summary>
sealed class GearWhine(uint seed)
{
    const float TeethAMetre = 55;
    const float Forwards = 0.008f, Backwards = 0.035f;

    Wander uneven = new(25, seed);
    float phase, level, step;

    /// <summary>Between samples.</summary>
    /// <param name="part">of the top speed</param>
    public void Follow(float metresPerSecond, float part, bool isReversing)
    {
        step = Math.Min(metresPerSecond * TeethAMetre, 6000) * Rate.Seconds;
        level += 0.01f * ((isReversing ? Backwards * Math.Min(metresPerSecond / 3, 1) : Forwards * Math.Min(part, 1)) - level);
    }

    public float Next()
    {
        Wave.Turn(ref phase, step);
        return level * (1 + 0.3f * uneven.Next()) * (Wave.Sine(phase) + 0.5f * Wave.Sine(2 * phase) + 0.3f * Wave.Sine(3 * phase));
    }
}
