using Kestrava.Engine.Sound.Signals;
using Kestrava.Game.Sounds.Engines;
using Kestrava.Tests.Sound;

namespace Kestrava.Benchmarks.Sound;

/// <summary>The qualities of an engine's sound as numbers, for every engine of the game.</summary>
static class EngineTable
{
    const string Head =
        "engine        full  idle  crest  tilt  lines/hiss  rough  hole  half orders  nearest voice      folded back  click";

    /// <summary>All engines should be equally loud, so that the nearest one is the loudest.</summary>
    const float FullLoudness = -20, IdleLoudness = -32;

    static readonly float[] colourSpeeds = [0.3f, 0.55f, 0.85f]; // of the highest

    public static void Write(TextWriter report)
    {
        report.WriteLine(Head);
        var colours = EngineRange.All.ToDictionary(engine => engine, Colour);
        foreach (var engine in EngineRange.All)
        {
            float rpm = 0.55f * engine.LimitRpm;
            var (sweep, turns) = Stage.Run(new(engine), 9, time => Sweep(engine, time));
            float full = Loudness.Of(sweep[Rate.Hertz..]), idle = Loudness.Of(Steady(engine, engine.IdleRpm, 0).Samples);
            float hole = Enumerable.Range(0, 30).Select(i => Orders.At(sweep, turns, (int)(Rate.Hertz * (1.6 + i * 0.235)), 25))
                .Min(orders => orders[(int)(2 * engine.Layout.FiringOrder)] - orders.Max()); // how weak the main pitch gets against the loudest order
            var (samples, cycles) = Steady(engine, rpm, 1);
            float tilt = Tilt(Spectrum.Thirds(samples), engine.Layout.FiringOrder * rpm / 60, 8000);
            float clarity = Orders.Clarity(samples, cycles, samples.Length / 2, (int)(300 / rpm * 120), (int)(1000 / rpm * 120));
            var near = EngineRange.All.Where(other => other != engine).MinBy(other => Distance(colours[engine], colours[other]))!;
            report.WriteLine($"{engine.Name,-12}{full,6:0.0}{idle,6:0.0}{Loudness.Crest(samples),7:0.0}{tilt,6:0.0}{clarity,12:0}"
                + $"{Roughness(samples),7:0.00}"
                + $"{hole,6:0}{HalfOrders(engine, samples, cycles),13:0}{Distance(colours[engine], colours[near]),7:0.0} {near.Name,-13}"
                + $"{FoldedBack(engine),11:0}{Click(engine),7:0.0}{Advice(engine, full, idle)}");
        }
    }

    /// <summary>From idle to the limiter at full throttle, lifted, and back to idle: 14 seconds.</summary>
    public static EngineControls Sweep(EngineCharacter engine, float time)
    {
        float idle = engine.IdleRpm, limit = engine.LimitRpm;
        return time < 1 ? new(idle, 0) : time < 9 ? new(idle + (limit - idle) * (time - 1) / 8, 1)
            : time < 10 ? new(limit, 1) : new(MathF.Max(idle, limit - (limit - idle) * (time - 10) / 3), 0);
    }

    static string Advice(EngineCharacter engine, float full, float idle)
    {
        float trim = engine.TrimDb + FullLoudness - full, lift = engine.IdleLiftDb + (IdleLoudness - idle) - (FullLoudness - full);
        bool isRight = MathF.Max(MathF.Abs(full - FullLoudness), MathF.Abs(idle - IdleLoudness)) < 0.2f;
        return isRight ? "" : $"   set TrimDb = {trim:0.0}, IdleLiftDb = {lift:0.0}";
    }

    static (float[] Samples, double[] Cycles) Steady(EngineCharacter engine, float rpm, float pedal)
    {
        var (samples, cycles) = Stage.Run(new(engine), 6, _ => new(rpm, pedal));
        return (samples[Rate.Hertz..], cycles[Rate.Hertz..]);
    }

    /// <summary>Decibels an octave, fitted through third-octave bands between two frequencies.</summary>
    static float Tilt(float[] thirds, double low, double high)
    {
        // A pulse train's lines are equally spaced in hertz: bands widen, so their slope is 3 dB flatter than the lines'.
        var points = thirds.Select((level, band) => (X: (band - 16) / 3.0, Y: level - (band - 16.0)))
            .Where(point => 1000 * Math.Pow(2, point.X) is var hertz && hertz >= low && hertz <= high).ToArray();
        double x = points.Average(point => point.X), y = points.Average(point => point.Y);
        return (float)(points.Sum(point => (point.X - x) * (point.Y - y)) / points.Sum(point => (point.X - x) * (point.X - x)));
    }

    /// <summary>
    /// Strongest half order (0.5, 1.5 ... 7.5) against the strongest whole one. Engines in line with even firing have almost none.
    /// </summary>
    static float HalfOrders(EngineCharacter engine, float[] samples, double[] cycles)
    {
        float[] orders = Orders.At(samples, cycles, samples.Length / 2, 17);
        int firing = (int)(2 * engine.Layout.FiringOrder);
        return Enumerable.Range(1, 16).Where(i => i % 2 == 1 && i % firing != 0).Max(i => orders[i]) - orders.Skip(1).Max();
    }

    /// <summary>How deep the sound between 300 Hz and 3 kHz flutters, 20 to 150 times a second, against its average.</summary>
    static double Roughness(float[] samples)
    {
        var (band, fast, slow) = (new Filter(950, 2.5f), new OnePole(150), new OnePole(20));
        float[] envelope = [.. samples.Select(sample => fast.Low(MathF.Abs(band.Band(sample))))];
        return Math.Sqrt(Loudness.MeanSquare(envelope.Select(level => slow.High(level)).ToArray())) / envelope.Average();
    }

    /// <summary>Loudness by order and by third of an octave at three speeds: what makes one engine unlike another.</summary>
    static float[] Colour(EngineCharacter engine) => [.. colourSpeeds.SelectMany(part =>
    {
        var (samples, cycles) = Steady(engine, part * engine.LimitRpm, 1);
        float[] orders = Orders.At(samples, cycles, samples.Length / 2, 17)[1..], thirds = Spectrum.Thirds(samples)[4..27];
        return Relative(orders).Concat(Relative(thirds));

        static IEnumerable<float> Relative(float[] levels) => levels.Select(level => Math.Max(level - levels.Max(), -40));
    })];

    static double Distance(float[] one, float[] other) => Math.Sqrt(one.Zip(other, (a, b) => (a - b) * (a - b)).Average());

    /// <summary>With all randomness switched off, everything between the orders from 1 to 4 kHz is aliasing.</summary>
    static float FoldedBack(EngineCharacter engine)
    {
        var still = engine with { Restless = 0, Breath = 0, Clatter = 0, Intake = 0, Charger = Charger.None };
        float rpm = 0.97f * engine.LimitRpm;
        var (samples, cycles) = Steady(still, rpm, 1);
        return -Orders.Clarity(samples, cycles, samples.Length / 2, (int)(1000 / rpm * 120), (int)(4000 / rpm * 120));
    }

    /// <summary>
    /// Pedal and revolutions jump within one frame: sharpest corner then, against the sharpest at full throttle. Above 1 it could be
    /// heard.
    /// </summary>
    static float Click(EngineCharacter engine)
    {
        EngineControls slow = new(1.3f * engine.IdleRpm, 0), fast = new(0.8f * engine.LimitRpm, 1);
        float[] jumping = Stage.Run(new(engine), 3, time => time < 1.5f ? slow : fast).Samples;
        return Corner(jumping.AsSpan(71_000, 4000)) / Corner(Steady(engine, 0.8f * engine.LimitRpm, 1).Samples);

        static float Corner(ReadOnlySpan<float> samples)
        {
            float sharpest = 0;
            for (int i = 2; i < samples.Length; i++)
                sharpest = MathF.Max(sharpest, MathF.Abs(samples[i] - 2 * samples[i - 1] + samples[i - 2]));
            return sharpest;
        }
    }
}
