using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>
/// Motor, gears and housing of one electric car. Every number shifts the tones against each other, so that no two cars sound the same.
/// </summary>
/// <param name="MotorTeeth">of the gear on the motor's shaft</param>
/// <param name="Reduction">turns of the shaft behind it for one of the motor</param>
/// <param name="CasingSize">1 is a family car's; larger ones ring lower</param>
public sealed record ElectricCharacter(
    string Name, float MostRpm, int PolePairs, int MotorTeeth, float Reduction, int WheelTeeth, float CasingSize)
{
    public static readonly ElectricCharacter
        One = new("electric", 15_500, 4, 21, 0.31f, 23, 1),
        Dot = new("dot", 13_000, 3, 17, 0.27f, 19, 0.8f),
        Arc = new("arc", 19_500, 5, 25, 0.36f, 29, 1.25f);

    public static readonly ElectricCharacter[] All = [One, Dot, Arc];

    public static ElectricCharacter Of(string carId) => Array.Find(All, drive => drive.Name == carId) ?? One;

    /// <summary>Which tones sound at which multiple of the motor's turns.</summary>
    internal (float Order, float Gain)[] Partials
    {
        get
        {
            float second = Reduction * WheelTeeth, magnets = 2 * PolePairs;
            return
            [
                (second, 0.5f), (2 * second, 0.45f), (MotorTeeth, 0.65f), (MotorTeeth - 1, 0.18f),
                (MotorTeeth + 1, 0.22f), (2 * MotorTeeth, 0.35f),
                (magnets, 0.4f), (3 * magnets, 0.7f), (6 * magnets, 0.45f), (9 * magnets, 0.2f), (10 * Reduction, 0.5f),
            ];
        }
    }
}

/// <summary>
/// An electric drive: many weak tones from magnets, gears and inverter, each on its own order of the motor,
/// shaken by the same casing. No single tone dominates, otherwise it would sound like a siren.
/// </summary>
public sealed class ElectricVoice : Voice
{
    const int Stride = 240; // samples between two updates of the tuning
    const float SwitchingHertz = 8600; // of the inverter
    const float Shrill = 2500; // hertz; tones above it get quieter, because the ear is most sensitive there and a steady one would get on the driver's nerves
    const float Recovering = 0.35f; // regenerative braking can be heard too
    const float Insulation = 0.4f; // the cabin of an electric car is very quiet

    readonly ElectricCharacter character;
    readonly (float Order, float Gain)[] partials;
    readonly float[] phases, levels;
    readonly Body casing;
    readonly Cabin cabin;
    Noise noise;
    Wander drift;
    OnePole speed = new(12), load = new(8), seat = new(5);
    Filter air = new(300, 0.3f), airAbove = new(600, 0.25f);
    float shaft, carrier, sideband;
    int untilTuned;

    public EngineControls Controls;
    public float Inside; // 0 beside the car, 1 in the driver's seat

    public ElectricVoice(ElectricCharacter character, uint seed = 1)
    {
        this.character = character;
        partials = character.Partials;
        (phases, levels) = (new float[partials.Length], new float[partials.Length]);
        (noise, drift) = (new(seed), new(6, seed + 1));
        (float Hertz, float Width, float Gain)[] modes = // a tone gets louder where it meets one of these
        [
            (190, 0.4f, 0.8f), (330, 0.2f, 1), (540, 0.16f, 1), (860, 0.13f, 0.9f), (1270, 0.12f, 0.9f),
            (1840, 0.12f, 0.7f), (2650, 0.13f, 0.6f), (3900, 0.16f, 0.5f), (5900, 0.3f, 0.3f),
        ];
        cabin = new(character.CasingSize);
        casing = new([.. modes.Select(mode => mode with { Hertz = mode.Hertz / character.CasingSize })]);
    }

    public override void Render(Span<float> output)
    {
        foreach (ref float sample in output) sample = Next();
    }

    float Next()
    {
        float rpm = speed.Low(Controls.Rpm);
        float turns = rpm / 60 * (1 + 0.0015f * drift.Next());
        float moving = Math.Clamp(rpm / 700, 0, 1);
        float torque = load.Low(Math.Max(Controls.Throttle, Controls.Throttle < 0.02f ? Recovering * moving : 0));
        if (--untilTuned < 0) Retune(turns);

        float wheel = 1 + 0.16f * Wave.Sine(shaft); // the two halves of a turn are never quite alike
        Wave.Turn(ref shaft, turns * Rate.Seconds);
        float tones = 0;
        for (int i = 0; i < partials.Length; i++)
        {
            Wave.Turn(ref phases[i], turns * partials[i].Order * Rate.Seconds);
            tones += levels[i] * Wave.Sine(phases[i]);
        }

        float breeze = noise.Next();
        float rush = 2.6f * air.Band(breeze) + 1.6f * airAbove.Band(breeze);
        float body = casing.Ring(0.5f * tones * wheel * (0.12f + torque) + rush * (0.6f + 1.9f * torque));
        float sound = moving * (0.6f + 0.7f * rpm / character.MostRpm) * body + Inverter(turns, torque);
        float inside = seat.Low(Inside);
        return 0.2f * (inside > 0.001f ? float.Lerp(sound, Insulation * cabin.Next(sound, 0, sound), inside) : sound);
    }

    /// <summary>Tones near the limit of hearing fade out, the others waver a little; the rushing air follows the gears.</summary>
    void Retune(float turns)
    {
        untilTuned = Stride;
        for (int i = 0; i < partials.Length; i++)
        {
            float hertz = turns * partials[i].Order, audible = Math.Clamp((17_000 - hertz) / 4000, 0, 1) / (1 + hertz * hertz / (Shrill * Shrill));
            levels[i] += 0.1f * (partials[i].Gain * audible * (1 + 0.45f * noise.Bell()) - levels[i]);
        }
        air.Tune(70 + 10 * character.Reduction * turns, 0.35f);
        airAbove.Tune(140 + character.Reduction * character.WheelTeeth * turns, 0.22f);
    }

    /// <summary>The switching transistors: faint lines beside 8.6 kHz that open like a fan with the speed.</summary>
    float Inverter(float turns, float torque)
    {
        Wave.Turn(ref carrier, SwitchingHertz * (1 + 0.01f * drift.Next()) * Rate.Seconds);
        Wave.Turn(ref sideband, 2 * character.PolePairs * turns * Rate.Seconds);
        return 0.012f * torque * Wave.Sine(carrier) * Wave.Sine(sideband);
    }
}
