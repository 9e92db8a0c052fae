/*
 * Compares 10,000 component hooks, called by the engine's step, with a loop of virtual calls that
 * does the same increment. Run fills both sides, measures them alternately and reports the
 * quotient, then the bytes that an idle frame allocates.
 */
using Kestrava.Engine;
using Kestrava.Engine.Objects;

namespace Kestrava.Benchmarks.Engine;

/// <summary>What the engine adds to 10,000 Frame hooks, against virtual calls over an array.</summary>
static class HookBenchmark
{
    const int Count = 10_000;

    abstract class Plain
    {
        public int Calls;
        public abstract void Frame();
    }

    sealed class PlainCounter : Plain
    {
        public override void Frame() => Calls++;
    }

    sealed class Counter : Component
    {
        public int Calls;
        protected override void Frame() => Calls++;
    }

    public static void Run()
    {
        GameLoop.Begin();
        var plain = new Plain[Count];
        for (int i = 0; i < Count; i++)
        {
            plain[i] = new PlainCounter();
            new SceneObject("counter").Add<Counter>();
        }
        // Lets the new components go through their first step before anything is timed.
        GameLoop.Step(0);
        // The lowest of five medians is kept, because disturbance from outside makes a round
        // slower.
        double loop = double.MaxValue, hooks = double.MaxValue;
        for (int round = 0; round < 5; round++) // in turn, so that other work on the machine hits both
        {
            loop = Math.Min(loop, Measure.Median(() => { foreach (var one in plain) one.Frame(); }));
            hooks = Math.Min(hooks, Measure.Median(() => GameLoop.Step(0)));
        }
        Measure.Tell($"frame with {Count} hooks, relative to a loop ({loop:0.0} µs)", hooks / loop, "", 3);
        Measure.Tell("allocated in a frame that creates no objects", Measure.Garbage(() => GameLoop.Step(1f / 60)), "bytes", 0);
    }
}
