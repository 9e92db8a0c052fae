using System.Numerics;
using System.Runtime.InteropServices;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>The state that the game sets for an engine in every frame.</summary>
public record struct EngineControls(float Rpm, float Throttle, bool Shifting = false, bool Ignition = true);

/// <summary>
/// A combustion engine, firing by firing. Each cylinder empties into its own header at its own moment;
/// everything else (intake, valves, charger, afterfire) hangs on the same crankshaft.
/// </summary>
public sealed class EngineVoice : Voice
{
    public const int Stride = 16; // samples between two reads of the controls
    const float SoftFront = 0.4f, SharpFront = 0.16f; // a pulse's rise against its fall, at idle and at full load
    const float LoudTurbo = 1.6f;
    const float Low = 0.55f, High = 1.25f; // gain under load at the lowest revs and at the limit, so that an engine gets louder as it revs up
    const float CutSeconds = 0.055f, CutEvery = 0.11f; // the rev limiter cuts the fuel in this rhythm
    const float GearGoesIn = 0.14f; // seconds after the shift began
    const float MostRevs = 1.5f; // of the limit; other peers may send any value

    readonly EngineCharacter character;
    readonly Crankshaft crankshaft;
    readonly int[] places; // of the cylinders in the arrays below: the left exhaust side first
    readonly float[] habits; // each cylinder's lasting strength
    readonly Vector4[] opening, emptying, pressure, pulses; // three poles shape a pulse, gas makes it hiss
    readonly int onLeft;
    readonly ExhaustSystem leftExhaust;
    readonly ExhaustSystem? rightExhaust;
    readonly Intake intake;
    readonly Clatter clatter;
    readonly Afterfire afterfire;
    readonly Turbo? turbo;
    readonly Supercharger? supercharger;
    readonly GearWhine gears;
    readonly Cabin cabin;
    readonly float trim, idleLift, cabinLift, turboShare;

    Noise noise;
    OnePole hiss = new(2800), steadyFlow = new(20);
    OnePole speed = new(14 * Stride), load = new(18 * Stride), seat = new(5 * Stride), side = new(3 * Stride);
    (int Place, float Strength) rest; // the part of a firing that falls into the next sample
    float rpm, revs, burning, inside, behind; // as heard now; revs are the share of the limit
    float rise, fall; // of the pulses
    float quiet, strong; // how much the idling engine is lifted, and the gain of the working one
    float sinceLimit = 1; // seconds
    float untilGear; // seconds

    public EngineControls Controls;
    public float LimitRpm; // the car's own, when it is tuned
    public float MetresPerSecond, TopMetresPerSecond = 80;
    public bool IsReversing;
    public float Inside; // 0 beside the car, 1 in the driver's seat
    public float Behind = 0.5f; // 0 in front of the bonnet, where the intake is louder, 1 at the tail pipe

    public EngineVoice(EngineCharacter character, uint seed = 1)
    {
        this.character = character;
        LimitRpm = character.LimitRpm;
        cabin = new(character.CabinSize, character.Wool);
        trim = Decibels.ToGain(character.TrimDb);
        idleLift = Decibels.ToGain(character.IdleLiftDb) - 1;
        cabinLift = Decibels.ToGain(character.CabinLiftDb);
        turboShare = LoudTurbo / trim; // the trim amplifies a quiet exhaust, but must not amplify the turbo
        noise = new(seed);
        crankshaft = new(character.Layout, character.Restless, seed + 7);

        var cylinders = character.Layout.Cylinders;
        onLeft = cylinders.Count(cylinder => cylinder.Bank == 0);
        int onRight = cylinders.Length - onLeft, left = 0, right = onLeft;
        places = [.. cylinders.Select(cylinder => cylinder.Bank == 0 ? left++ : right++)];
        habits = [.. cylinders.Select(cylinder => character.Layout.Room(cylinder) * (1 + character.Unlike * noise.Bell()))];
        int fours = (cylinders.Length + 3) / 4;
        (opening, emptying, pressure, pulses) = (new Vector4[fours], new Vector4[fours], new Vector4[fours], new Vector4[fours]);

        leftExhaust = new(character.Exhaust, onLeft);
        var longer = character.Exhaust with { Middle = character.Exhaust.Middle + character.SecondBankLonger };
        if (onRight > 0) rightExhaust = new(longer, onRight);
        intake = new(character);
        clatter = new(character.Clatter, seed + 2);
        gears = new(seed + 5);
        afterfire = new(character.Pops, seed + 3);
        if (character.Charger == Charger.Turbo) turbo = new(Math.Min(2 * character.Pops, 1), seed + 4);
        if (character.Charger == Charger.Supercharger) supercharger = new(seed + 4);
    }

    /// <summary>Cycles of two turns since the start: lets a measurement follow the crank.</summary>
    public double Cycles => crankshaft.Cycles;

    /// <summary>Flames from the exhaust so far. The game polls this to show them and to tell other players.</summary>
    public int Flames => afterfire.Flames;

    public override void Render(Span<float> output)
    {
        for (int start = 0; start < output.Length; start += Stride)
        {
            var part = output.Slice(start, Math.Min(Stride, output.Length - start));
            float before = burning;
            ReadControls(part.Length * Rate.Seconds);
            float step = (burning - before) / part.Length;
            burning = before;
            foreach (ref float sample in part)
            {
                burning += step;
                sample = Next();
            }
        }
    }

    void ReadControls(float seconds)
    {
        rpm = speed.Low(Controls.Rpm);
        revs = Math.Clamp(rpm / LimitRpm, 0, MostRevs);
        burning = load.Low(PedalThatArrives(seconds));
        inside = seat.Low(Inside);
        behind = 2 * side.Low(Behind - 0.5f);
        gears.Follow(MetresPerSecond, MetresPerSecond / TopMetresPerSecond, IsReversing);
        if (!Controls.Shifting) untilGear = GearGoesIn;
        else if (untilGear > 0 && (untilGear -= seconds) <= 0) gears.Knock(1 - 0.25f * inside);
        turbo?.Follow(revs, burning, Controls.Shifting ? 0 : Controls.Throttle, seconds);

        // Valves open by the crank, gas leaves at its own speed: together the pulse shortens with the root of the speed.
        float length = character.PulseMs * 0.001f * Rate.Hertz * MathF.Sqrt(3000 / Math.Clamp(rpm, 500, 12_000));
        fall = 1 / length;
        rise = Math.Min(fall / float.Lerp(SoftFront, SharpFront, burning), 0.7f);
        quiet = (1 - burning) * Math.Max(0, 1 - revs);
        strong = float.Lerp(1, float.Lerp(Low, High, Math.Min(revs, 1)) * float.Lerp(1, cabinLift, inside), burning);
    }

    /// <summary>The throttle that reaches the cylinders, after limiter, gear change and ignition.</summary>
    float PedalThatArrives(float seconds)
    {
        sinceLimit += seconds;
        if (rpm > LimitRpm * 0.99f && sinceLimit > CutEvery) sinceLimit = 0;
        if (!Controls.Ignition || sinceLimit < CutSeconds) return 0;
        float cut = Math.Max(0, 0.15f - 0.4f * character.Pops); // sporty engines cut the fuel completely during a gear change, and pop
        return Controls.Shifting ? cut * Controls.Throttle : Controls.Throttle;
    }

    float Next()
    {
        if (crankshaft.Turn(rpm, out int cylinder, out float samplesAgo)) Fire(cylinder, samplesAgo);
        ShapePulses();

        var pushing = MemoryMarshal.Cast<Vector4, float>(pulses);
        float bang = afterfire.Next();
        float exhaust = leftExhaust.Next(pushing[..onLeft], bang);
        if (rightExhaust is not null) exhaust += character.SecondBank * rightExhaust.Next(pushing[onLeft..places.Length], 0.6f * bang);
        exhaust = steadyFlow.High(exhaust); // gas that merely flows makes no sound
        float breath = intake.Next(burning);
        float metal = clatter.Next();
        if (turbo is not null) metal += turboShare * turbo.Next();
        if (supercharger is not null) metal += supercharger.Next(rpm, burning);

        float heard = (1 + 0.25f * behind) * exhaust + (1 - 0.5f * behind) * (0.5f * breath + metal);
        if (inside > 0.001f) heard = float.Lerp(heard, cabin.Next(exhaust, breath, metal), inside);
        // the gearbox is added last, because it is equally loud behind a quiet exhaust
        return Wave.Press(heard * trim * strong * (1 + idleLift * quiet * quiet) + gears.Next());
    }

    void Fire(int cylinder, float samplesAgo)
    {
        float idling = Math.Clamp(1.6f - 0.5f * rpm / character.IdleRpm, 0, 1) * (1 - burning);
        float luck = 1 + character.Restless * (0.025f + character.Lumpy * idling) * noise.Bell();
        float strength = Push() * habits[cylinder] * luck * 2;
        MemoryMarshal.Cast<Vector4, float>(opening.AsSpan())[places[cylinder]] += strength * samplesAgo;
        rest = (places[cylinder], strength * (1 - samplesAgo));
        intake.Draw(habits[cylinder]);
        clatter.Strike(rpm, burning);
        afterfire.Offer(burning, revs, rpm / 60 * character.Layout.FiringOrder);
    }

    /// <summary>Pressure left in the cylinder when its exhaust valve opens; 1 at full throttle.</summary>
    float Push()
    {
        if (!Controls.Ignition) return 0.05f;
        bool isCoasting = burning < 0.03f && rpm > 1.6f * character.IdleRpm;
        if (!isCoasting) return 0.25f + 0.75f * MathF.Pow(burning, 0.8f);
        float braking = 0.2f + 0.2f * Math.Min(revs, 1); // otherwise road noise and music would drown out an engine at high revs
        return braking + (noise.Chance() < character.Pops ? 0.6f * noise.Chance() : 0); // burble: now and then a charge still burns
    }

    void ShapePulses()
    {
        float gas = 1 + character.Breath * (0.5f + burning) * hiss.Low(noise.Next());
        var hush = new Vector4(Rate.Hush);
        for (int i = 0; i < opening.Length; i++)
        {
            opening[i] += fall * (hush - opening[i]);
            emptying[i] += rise * (opening[i] - emptying[i]);
            pressure[i] += rise * (emptying[i] - pressure[i]);
            pulses[i] = gas * pressure[i];
        }
        if (rest.Strength == 0) return;
        MemoryMarshal.Cast<Vector4, float>(opening.AsSpan())[rest.Place] += rest.Strength;
        rest.Strength = 0;
    }
}
