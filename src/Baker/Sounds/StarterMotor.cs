/*
 * Adds a starter motor's click and gear whine onto a buffer that already holds the engine. Time
 * advances only with the samples handed to AddTo, so calls must follow one another without gaps.
 */
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Baker.Sounds;

/// <summary>A small motor whose gear bites into the flywheel and labours against every compression.</summary>
sealed class StarterMotor
{
    const float TeethHertz = 470, SolenoidSeconds = 0.02f, EndSeconds = 0.83f;

    readonly Body housing = new((480, 0.3f, 1), (960, 0.3f, 0.8f), (1900, 0.35f, 0.6f), (3300, 0.4f, 0.3f));
    Noise noise = new(61);
    float teeth, brushes, seconds;

    /// <param name="compressions">so far, of the engine that is being turned</param>
    public void AddTo(Span<float> output, double compressions)
    {
        // Set once per call, so short buffers are needed to follow a compression: a fraction of
        // 0.25 gives labour 1 and teeth 16% slower, 0.75 gives 0 and full speed.
        float labour = 0.5f + 0.5f * MathF.Sin(MathF.Tau * (float)(compressions % 1));
        float speed = TeethHertz * (1 - 0.16f * labour) * Rate.Seconds;
        foreach (ref float sample in output)
        {
            seconds += Rate.Seconds;
            float click = seconds < SolenoidSeconds ? 4 * noise.Next() * (1 - seconds / SolenoidSeconds) : 0;
            // Rises from 0.02 to 0.08 s and falls from 0.77 to 0.83 s, so the gear neither starts
            // nor ends with a jump.
            float turning = Math.Clamp((seconds - SolenoidSeconds) / 0.06f, 0, 1) * Math.Clamp((EndSeconds - seconds) / 0.06f, 0, 1);
            Wave.Turn(ref teeth, speed);
            Wave.Turn(ref brushes, 3.7f * speed);
            float mesh = 1 - 2 * teeth + 0.4f * Wave.Sine(brushes) + 0.9f * noise.Next();
            sample += 0.09f * housing.Ring(click + turning * (0.55f + 0.45f * labour) * mesh);
        }
    }
}
