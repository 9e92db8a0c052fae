namespace Kestrava.Game.Sounds.Engines;

public enum Charger { None, Turbo, Supercharger }

/// <summary>Everything that makes one engine sound like itself and no other.</summary>
/// <param name="Name">the id of the car model</param>
public sealed record EngineCharacter(string Name, EngineLayout Layout, ExhaustPlan Exhaust)
{
    public float IdleRpm { get; init; } = 800;
    public float LimitRpm { get; init; } = 6500;
    public float PulseMs { get; init; } = 0.45f; // how long a cylinder takes to empty at 3,000 rpm
    public float Breath { get; init; } = 0.5f; // hiss of the gas inside each pulse
    public float Unlike { get; init; } = 0.06f; // lasting differences between the cylinders
    public float Lumpy { get; init; } = 0.08f; // differences from cycle to cycle at idle
    public float SecondBank { get; init; } = 0.75f; // loudness of the right exhaust side against the left
    public float SecondBankLonger { get; init; } = 0.3f; // metres
    public float Restless { get; init; } = 1; // 0 turns off all randomness, which only a measurement needs
    public float Intake { get; init; } = 0.5f;
    public (float Hertz, float Width, float Gain)[] IntakeModes { get; init; } = [(95, 0.5f, 1), (280, 0.3f, 0.8f), (640, 0.35f, 0.35f)];
    public float Clatter { get; init; } = 0.5f; // valves, chains, injectors
    public Charger Charger { get; init; }
    public float Pops { get; init; } = 0.2f; // how readily unburnt fuel burns in the pipes
    public float CabinSize { get; init; } = 1; // 1 is a saloon's
    public float Wool { get; init; } = 0.5f; // sound insulation of the cabin: 0 bare metal, 1 a luxury car
    public float CabinLiftDb { get; init; } // sports cars have less insulation
    public float TrimDb { get; init; } // measured, so that all engines are equally loud at full throttle ...
    public float IdleLiftDb { get; init; } = 7; // ... and at idle; the real difference of 35 dB would be too much for a game
}
