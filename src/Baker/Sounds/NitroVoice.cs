/*
 * Makes the nitro sound sample by sample by filtering one stream of noise; the generators and
 * filters keep their state between calls of Render, so consecutive buffers join without a seam.
 */
using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Baker.Sounds;

/// <summary>Nitro: gas under pressure, with a roar that flutters below the hiss.</summary>
sealed class NitroVoice(uint seed = 1) : Voice
{
    Noise noise = new(seed);
    Wander flutter = new(34, seed + 1);
    OnePole roar = new(210);
    Filter jet = new(2600, 0.9f), edge = new(6200, 0.8f);

    public override void Render(Span<float> output)
    {
        foreach (ref float sample in output) sample = Next();
    }

    float Next()
    {
        float gas = noise.Next();
        float pulsing = 1 + 0.3f * flutter.Next();
        // The edge band stays outside the pulsing, so the top of the hiss holds steady while roar
        // and jet flutter.
        return pulsing * (1.6f * roar.Low(gas) + 0.3f * jet.Band(gas)) + 0.13f * edge.Band(gas);
    }
}
