using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>A turbo follows the exhaust with delay, hisses and whistles faintly, and sighs when the throttle shuts.</summary>
/// <param name="openness">where the sigh goes: 0 back into the air box, 1 into the open</param>
public sealed class Turbo(float openness, uint seed)
{
    const float SpoolUp = 0.45f, SpoolDown = 0.9f, SighSeconds = 0.28f;
    const float Muffled = 0.1f, Open = 0.22f; // of the sigh; it stays below the engine that has just been let go

    Noise noise = new(seed);
    Wander flutter = new(9 * EngineVoice.Stride, seed + 1);
    Filter rush = new(2400, 0.5f), valve = new(1800, 0.7f);
    readonly float loudness = float.Lerp(Muffled, Open, openness);
    float spool, sigh, phase, opening, whistleStep;

    /// <summary>Updates speed and tuning between samples, some thousand times a second.</summary>
    public void Follow(float revs, float burning, float pedal, float seconds)
    {
        float wanted = Math.Clamp(burning * (revs * 1.9f - 0.25f), 0.04f * revs, 1);
        spool += (wanted - spool) * seconds / (wanted > spool ? SpoolUp : SpoolDown);
        if (pedal > 0.4f) opening = spool;
        else if (pedal < 0.1f && opening > 0.3f) (sigh, opening) = (opening, 0);
        sigh *= 1 - seconds / (0.4f * SighSeconds);

        // The whistle is a narrow band of noise around a weak tone: blades, not an oscillator.
        float hertz = 900 + 3200 * spool + 900 * revs;
        whistleStep = hertz * (1 + 0.004f * flutter.Next()) * Rate.Seconds;
        rush.Tune(hertz, 0.22f);
        valve.Tune(900 + 3800 * sigh, 0.6f);
    }

    public float Next()
    {
        Wave.Turn(ref phase, whistleStep);
        float air = noise.Next();
        float whistle = 0.05f * Wave.Sine(phase) + 0.9f * rush.Band(air);
        float release = sigh < 1e-3f ? 0 : loudness * MathF.Sqrt(sigh) * sigh * valve.Band(air);
        return 0.035f * spool * spool * whistle + release;
    }
}
