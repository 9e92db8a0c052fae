/*
 * Adds up sines locked to fixed multiples of the crank speed, one sample a call, and scales the
 * sum with load and revs.
 */
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>Two rotors geared to the crank: a whine of lobes and gears that rises with the engine.</summary>
public sealed class Supercharger(uint seed)
{
    static readonly (float Order, float Gain)[] meshes = [(7.8f, 0.5f), (15.6f, 0.6f), (23.4f, 0.35f), (11.05f, 0.2f)];

    readonly float[] phases = new float[meshes.Length];
    Wander uneven = new(40, seed);
    OnePole shell = new(2600);

    public float Next(float rpm, float burning)
    {
        // Crank turns in one sample: at 6000 rpm the crank turns 100 times a second, so order 7.8
        // sounds at 780 Hz.
        float turn = rpm / 60 * Rate.Seconds;
        float play = 1 + 0.3f * uneven.Next();
        float sum = 0;
        for (int i = 0; i < meshes.Length; i++)
        {
            Wave.Turn(ref phases[i], turn * meshes[i].Order);
            sum += meshes[i].Gain * Wave.Sine(phases[i]);
        }
        return shell.Low(sum) * play * (0.003f + 0.013f * burning) * Math.Clamp(rpm / 4000, 0, 1.3f);
    }
}
