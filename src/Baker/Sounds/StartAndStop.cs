using Kestrava.Engine.Sound.Signals;
using Kestrava.Game.Sounds;
using Kestrava.Game.Sounds.Engines;

namespace Kestrava.Baker.Sounds;

/// <summary>Clips of engines that are started and switched off: these need the engine speed more often than the game provides it.</summary>
static class StartAndStop
{
    const int Step = Rate.Hertz / 200; // samples between two updates of the engine
    const float CrankingSeconds = 0.75f, CrankingRpm = 230, RunDownSeconds = 0.75f;
    const float LastChargesSeconds = 0.12f; // after switching off, while the last mixture burns
    const float HandOverSeconds = 0.6f; // crossfade from the recording to the running engine

    /// <summary>Starter, first firings, a flare above idle, idle.</summary>
    public static float[] Start(EngineCharacter engine, float inside)
    {
        var (voice, starter) = (new EngineVoice(engine) { Inside = inside }, new StarterMotor());
        return Record(1.6, HandOverSeconds, (part, seconds) =>
        {
            voice.Controls = Starting(seconds, engine.IdleRpm);
            voice.Render(part);
            if (seconds < CrankingSeconds + 0.08f) starter.AddTo(part, voice.Cycles * 2 * engine.Layout.FiringOrder);
        });
    }

    /// <summary>The flywheel carries the engine over its last compressions.</summary>
    public static float[] Stop(EngineCharacter engine, float inside)
    {
        var voice = new EngineVoice(engine) { Inside = inside, Controls = new(engine.IdleRpm, 0) };
        voice.Render(new float[Rate.Hertz / 2]); // it was running before
        return Record(1.3, 0.05, (part, seconds) =>
        {
            float shaking = 1 + 0.12f * MathF.Sin(38 * seconds);
            voice.Controls = new(engine.IdleRpm * MathF.Max(0, 1 - seconds / RunDownSeconds) * shaking, 0, Ignition: seconds < LastChargesSeconds);
            voice.Render(part);
        });
    }

    static EngineControls Starting(float seconds, float idleRpm)
    {
        if (seconds < CrankingSeconds) return new(CrankingRpm * Math.Min(1, seconds / 0.12f), 0, Ignition: false);
        float alight = seconds - CrankingSeconds;
        float flare = 0.75f * idleRpm * MathF.Exp(-MathF.Max(0, alight - 0.3f) / 0.28f);
        return new(CrankingRpm + (idleRpm + flare - CrankingRpm) * (1 - MathF.Exp(-alight / 0.1f)), 0.55f * MathF.Exp(-alight / 0.22f));
    }

    static float[] Record(double seconds, double closingSeconds, Action<Span<float>, float> play)
    {
        float[] samples = new float[Rate.Samples(seconds)];
        for (int i = 0; i < samples.Length; i += Step) play(samples.AsSpan(i, Math.Min(Step, samples.Length - i)), i * Rate.Seconds);
        for (int i = 0; i < samples.Length; i++) samples[i] = Wave.Press(EngineSynthesiser.Loudness * samples[i]);
        for (int i = 0; i < Step; i++) samples[i] *= (float)i / Step;
        int closing = Rate.Samples(closingSeconds);
        for (int i = 0; i < closing; i++) samples[^(i + 1)] *= (float)i / closing;
        return samples;
    }
}
