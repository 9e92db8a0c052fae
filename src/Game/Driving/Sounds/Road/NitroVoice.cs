using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Driving.Sounds.Road;

/// <summary>Nitro: gas under pressure, with a roar that flutters below the hiss.</summary>
public sealed class NitroVoice(uint seed = 1) : Voice
{
    Noise noise = new(seed);
    Wander flutter = new(34, seed + 1);
    OnePole valve = new(9), roar = new(210);
    Filter jet = new(2600, 0.9f), edge = new(6200, 0.8f);

    public bool IsBurning = true; // the source plays it only while it does

    public override void Render(Span<float> output)
    {
        foreach (ref float sample in output) sample = Next();
    }

    float Next()
    {
        float open = valve.Low(IsBurning ? 1 : 0);
        float gas = noise.Next();
        float pulsing = 1 + 0.3f * flutter.Next();
        return open * (pulsing * (1.6f * roar.Low(gas) + 0.3f * jet.Band(gas)) + 0.13f * open * edge.Band(gas));
    }
}
