using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Road;

/// <summary>Water round a car: it is thrown up where the car drives in, then rushes along its sides for as long as it moves.</summary>
public sealed class WaterVoice(uint seed = 1) : Voice
{
    const float FastMetresPerSecond = 15;
    const float Yields = 0.3f; // hertz: after half a second the water moves along with the car

    Noise noise = new(seed);
    Wander gurgle = new(9, seed + 1);
    OnePole speed = new(8), along = new(Yields), deep = new(170), body = new(800), spray = new(6000), drops = new(1600);

    public float MetresPerSecond;
    public bool IsStill = true; // the car was not in it before

    public override void Render(Span<float> output)
    {
        if (IsStill) (IsStill, speed.Value, along.Value) = (false, 0, 0);
        foreach (ref float sample in output) sample = Next();
    }

    float Next()
    {
        float fast = speed.Low(Math.Min(MetresPerSecond / FastMetresPerSecond, 1.5f));
        float thrown = Math.Max(fast - along.Low(fast), 0), rushing = fast * Math.Max(0.2f, 0.6f + 0.3f * gurgle.Next());
        float water = noise.Next();
        return (1.2f * thrown + 0.3f * rushing) * deep.Low(water) + (0.55f * thrown + 0.35f * rushing) * body.Low(water)
            + (0.2f * thrown + 0.12f * rushing) * drops.High(spray.Low(water));
    }
}
