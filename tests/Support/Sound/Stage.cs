using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;
using Kestrava.Game.Sounds.Engines;

namespace Kestrava.Tests.Sound;

/// <summary>Lets the game play a sound, through its own sources and mixer, and keeps what would have been heard.</summary>
public static class Stage
{
    const int LimiterSamples = 72; // the mixer looks this far ahead

    /// <summary>A voice whose parameters the game updates sixty times a second.</summary>
    public static float[] Play<T>(T voice, double seconds, Action<T, float> speak) where T : Voice => Listen(seconds, 1f / 60, source =>
    {
        source.Voice = voice;
        source.Play();
    }, time => speak(voice, time));

    public static float[] Play(AudioClip clip) => Listen(clip.Seconds, 1f / 60, source => source.PlayOneShot(clip), null);

    /// <summary>An engine in a script, with the crank angle of every sample in cycles of two turns.</summary>
    public static (float[] Samples, double[] Cycles) Run(EngineVoice engine, double seconds, Func<float, EngineControls> script)
    {
        const float step = 0.001f;
        var marks = new List<double> { 0 };
        float[] samples = Listen(seconds, step, source =>
        {
            source.Voice = engine;
            source.Play();
        }, time =>
        {
            if (time > 0) marks.Add(engine.Cycles);
            if ((int)(time * 60) != (int)((time - step) * 60)) engine.Controls = script(time);
        });
        marks.Add(engine.Cycles);

        double[] cycles = new double[samples.Length];
        for (int i = 0; i < cycles.Length; i++)
        {
            double mark = Math.Max(i - LimiterSamples, 0) / (step * Rate.Hertz);
            int whole = Math.Min((int)mark, marks.Count - 2);
            cycles[i] = double.Lerp(marks[whole], marks[whole + 1], mark - whole);
        }
        return (samples, cycles);
    }

    static float[] Listen(double seconds, float step, Action<AudioSource> begin, Action<float>? eachFrame)
    {
        GameLoop.Begin();
        var tape = Audio.Recording = new();
        var source = new SceneObject("stage").Add<AudioSource>();
        begin(source);
        for (int frame = 0; frame < seconds / step; frame++)
        {
            eachFrame?.Invoke(frame * step);
            GameLoop.Step(step);
        }
        return tape.Left;
    }
}
