using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>Burble and pops: fuel left from full throttle burns in the hot pipes once the pedal is up.</summary>
public sealed class Afterfire(float eagerness, uint seed)
{
    const float DriesSeconds = 0.9f, MostASecond = 80;
    const float Bang = 1.3f; // of the largest pop; it may stand out from the engine at full throttle, but must not startle
    const float FlameSize = 0.8f; // smaller ones are heard but not seen

    readonly float boldest = Math.Min(0.2f + 3 * eagerness, 1); // a family car burbles, it does not bang

    Noise noise = new(seed);
    OnePole crack = new(3200), thump = new(420);
    float fuel, flame, heat;

    /// <summary>Pops with a visible flame so far.</summary>
    public int Flames { get; private set; }

    /// <summary>Called at every firing: decides whether leftover fuel burns now.</summary>
    public void Offer(float burning, float revs, float firingsASecond)
    {
        if (burning > 0.3f) heat = burning * revs;
        if (burning > 0.08f || revs < 0.3f) return;
        if (heat > 0) (fuel, heat) = (heat, 0);
        if (noise.Chance() > MostASecond / firingsASecond * eagerness * fuel) return;
        float size = boldest * noise.Chance();
        flame += 0.12f + Bang * size * size * size * size;
        if (size > FlameSize) Flames++;
    }

    public float Next()
    {
        fuel += Rate.Seconds / DriesSeconds * (Rate.Hush - fuel);
        flame += 0.0035f * (Rate.Hush - flame); // 6 ms
        return flame < 1e-4f ? 0 : flame * (0.9f * crack.Low(noise.Next()) + 3 * thump.Low(noise.Next()));
    }
}
