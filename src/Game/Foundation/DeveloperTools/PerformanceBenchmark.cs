/*
 * Measures two objects against each other by showing them in alternate turns and averaging the
 * frame times of each. StartBenchmark clears the state and shows both for a warm-up that is not
 * counted. After that, Frame adds each frame to the Cost of the object under test, and NextTurn
 * swaps the two when the turn's time is up. The run stops after the set number of cycles, each
 * being one turn of A and one of B.
 */
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Foundation.DeveloperTools;

/// <summary>Compares what two objects cost per frame by showing them in turn.</summary>
public sealed class PerformanceBenchmark : Component
{
    const float WarmupDuration = 20; // seconds

    [Needed] public SceneObject objectA = null!, objectB = null!;
    public Text? resultText;
    public float testDuration = 5; // seconds for each turn
    public int totalCycles = 3;

    readonly Cost costA = new(), costB = new();
    float timer;
    int currentCycle;
    bool testingA, isRunning, isWarmingUp;

    sealed class Cost
    {
        float cpu, gpu; // ms
        int frames;

        public void Count()
        {
            // The whole unscaled frame time counts here, in milliseconds, and Describe derives the
            // FPS from its average.
            cpu += Clock.UnscaledFrameTime * 1000;
            gpu += FrameTiming.Gpu;
            frames++;
        }

        public void Reset() => (cpu, gpu, frames) = (0, 0, 0);

        public string Describe(string name)
        {
            // Before the first sample both averages are 0, which avoids a division by zero. 300
            // frames in 5000 ms give 16.67 ms a frame and 60.0 FPS.
            float frame = frames > 0 ? cpu / frames : 0, card = frames > 0 ? gpu / frames : 0;
            return FormattableString.Invariant(
                $"<b>{name}</b>\n  FPS: {(frame > 0 ? 1000 / frame : 0):F1}  CPU: {frame:F2}ms  GPU: {card:F2}ms\n  Samples: {frames}");
        }
    }

    protected override void Enabled() => FrameTiming.MeasuresGpu = true;
    protected override void Disabled() => FrameTiming.MeasuresGpu = false;
    protected override void Started() => StartBenchmark();

    public void StartBenchmark()
    {
        Log.Info($"[PerformanceBenchmark] StartBenchmark() - WarmupDuration={WarmupDuration}, testDuration={testDuration}, totalCycles={totalCycles}");
        costA.Reset();
        costB.Reset();
        (timer, currentCycle, testingA, isRunning, isWarmingUp) = (0, 0, true, true, true);
        Log.Info("[PerformanceBenchmark] Enter warmup phase. Enabling BOTH objects.");
        objectA.SetActive(true);
        objectB.SetActive(true);
        ShowResults();
    }

    protected override void Frame()
    {
        if (!isRunning) return;
        // Counts before NextTurn can flip testingA, so the frame that ends a turn still goes to
        // the object shown during it.
        if (!isWarmingUp) (testingA ? costA : costB).Count();
        timer += Clock.UnscaledFrameTime;
        if (isWarmingUp && timer >= WarmupDuration)
        {
            (timer, isWarmingUp) = (0, false);
            ShowTested();
        }
        else if (!isWarmingUp && timer >= testDuration) NextTurn();
        ShowResults();
    }

    void NextTurn()
    {
        timer = 0;
        testingA = !testingA;
        // The count rises only on the return to A. With 3 cycles, it reaches 1, 2 and 3 at the end
        // of the second, fourth and sixth turn, and the sixth stops the run.
        if (testingA && ++currentCycle >= totalCycles)
        {
            isRunning = false;
            Log.Info("[PerformanceBenchmark] Benchmark complete.");
        }
        ShowTested();
    }

    void ShowTested()
    {
        objectA.SetActive(testingA);
        objectB.SetActive(!testingA);
        Log.Info($"[PerformanceBenchmark] Switched object. Now testing {(testingA ? "A" : "B")} | cycle={currentCycle + 1}/{totalCycles}");
    }

    void ShowResults()
    {
        if (resultText == null) return;
        string tested = (testingA ? objectA : objectB).Name, status = !isRunning ? "BENCHMARK COMPLETE"
            : isWarmingUp ? FormattableString.Invariant($"WARMUP ({timer:F1}s / {WarmupDuration}s)")
            : FormattableString.Invariant($"Testing: {tested} ({timer:F1}s / {testDuration}s)\nCycle: {currentCycle + 1}/{totalCycles}");
        resultText.Content = $"{status}\n\n{costA.Describe(objectA.Name)}\n\n{costB.Describe(objectB.Name)}";
    }
}
