/*
 * Measures how long a game frame takes while 32 sources circle around one listener: eight engine
 * voices and 24 loops of the same second of noise. Run builds the scene, steps 600 frames and
 * reports the median as a share of the frame time.
 */
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;
using Kestrava.Game.Sounds.Engines;

namespace Kestrava.Benchmarks.Sound;

/// <summary>Eight cars of a full room and 24 other sounds around them, all moving.</summary>
static class MixBenchmark
{
    const float FrameTime = 1f / 60;

    public static void Run()
    {
        GameLoop.Begin();
        Audio.Recording = new();
        new SceneObject("ears").Add<AudioListener>();
        var sources = new List<AudioSource>();
        for (int i = 0; i < 8; i++)
        {
            var engine = new EngineVoice(EngineRange.All[i], (uint)i + 1) { Controls = new(4000, 0.8f) };
            sources.Add(Place(source => source.Voice = engine));
        }
        var noise = new Noise(3);
        var clip = new AudioClip("loop", [.. Enumerable.Range(0, Rate.Hertz).Select(_ => (short)(2000 * noise.Next()))]);
        for (int i = 0; i < 24; i++) sources.Add(Place(source => (source.Clip, source.Loops, source.Pitch) = (clip, true, 0.9f)));

        double[] costs = new double[600]; // ms
        for (int frame = 0; frame < costs.Length; frame++)
        {
            foreach (var (i, source) in sources.Index())
            {
                // Source i runs i radians ahead on a circle of radius 20, at 12 units a second.
                // Moving happens before the clock is read, so it is not measured.
                var (sine, cosine) = MathF.SinCos(frame * 0.01f + i);
                source.Transform.Position = new(20 * sine, 0, 20 * cosine);
            }
            double start = Measure.Worked;
            GameLoop.Step(FrameTime);
            costs[frame] = Measure.Worked - start;
        }
        Array.Sort(costs);
        // The median ignores single disturbed frames; 1 ms of work in a frame of 1/60 s is a load
        // of 6 %.
        Measure.Tell("load of one core by 8 engines and 24 other sounds", costs[costs.Length / 2] / 1000 / FrameTime * 100, "%", 10);

        static AudioSource Place(Action<AudioSource> prepare)
        {
            var source = new SceneObject("source").Add<AudioSource>();
            source.SpatialBlend = 1;
            prepare(source);
            source.Play();
            return source;
        }
    }
}
