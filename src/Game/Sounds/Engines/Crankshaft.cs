using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>Turns with the engine's rpm and tells which cylinder fires, to a fraction of a sample.</summary>
public sealed class Crankshaft(EngineLayout layout, float restless, uint seed)
{
    const float SlowestRpm = 30; // below this nothing turns
    const float Flutter = 0.004f; // of the speed; no engine keeps its rpm exactly
    const float LateSpark = 0.0005f; // of a cycle; combustion never starts exactly on time

    Noise noise = new(seed);
    Wander unsteady = new(3, seed + 1);
    double nextFiring;
    double cycleStart;
    int next;

    /// <summary>Cycles of two turns since the start.</summary>
    public double Cycles { get; private set; }

    /// <summary>True in the sample in which a cylinder fires.</summary>
    public bool Turn(float rpm, out int cylinder, out float samplesAgo)
    {
        (cylinder, samplesAgo) = (next, 0);
        if (rpm < SlowestRpm) return false;
        float step = rpm * (1 + restless * Flutter * unsteady.Next()) / 120 * Rate.Seconds;
        Cycles += step;
        if (Cycles < nextFiring) return false;
        samplesAgo = (float)Math.Min((Cycles - nextFiring) / step, 1);
        Await((next + 1) % layout.Cylinders.Length, rpm);
        return true;
    }

    void Await(int cylinder, float rpm)
    {
        if (cylinder == 0) cycleStart++;
        next = cylinder;
        float late = restless * LateSpark * (1 + 1500 / (rpm + 300)) * noise.Bell();
        nextFiring = Math.Max(Cycles, cycleStart + layout.Cylinders[cylinder].FiresAt + late);
    }
}
