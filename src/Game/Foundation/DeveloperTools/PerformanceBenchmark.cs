using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Foundation.DeveloperTools;

/// <summary>Shows two things in turn and compares what they cost a frame.</summary>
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
        public float Milliseconds;
        public int Frames;

        public float Average => Frames > 0 ? Milliseconds / Frames : 0;

        public string Describe(string name) =>
            FormattableString.Invariant($"<b>{name}</b>\n  FPS: {(Average > 0 ? 1000 / Average : 0):F1}  CPU: {Average:F2}ms\n  Samples: {Frames}");
    }

    protected override void Started() => StartBenchmark();

    public void StartBenchmark()
    {
        Log.Info($"[PerformanceBenchmark] StartBenchmark() - WarmupDuration={WarmupDuration}, testDuration={testDuration}, totalCycles={totalCycles}");
        (costA.Milliseconds, costA.Frames, costB.Milliseconds, costB.Frames) = (0, 0, 0, 0);
        (timer, currentCycle, testingA, isRunning, isWarmingUp) = (0, 0, true, true, true);
        objectA.SetActive(true);
        objectB.SetActive(true);
        ShowResults();
    }

    protected override void Frame()
    {
        if (!isRunning) return;
        if (!isWarmingUp) Count(testingA ? costA : costB);
        timer += Clock.UnscaledFrameTime;
        if (isWarmingUp && timer >= WarmupDuration)
        {
            (timer, isWarmingUp) = (0, false);
            ShowTested();
        }
        else if (!isWarmingUp && timer >= testDuration) NextTurn();
        ShowResults();
    }

    static void Count(Cost cost)
    {
        cost.Milliseconds += Clock.UnscaledFrameTime * 1000;
        cost.Frames++;
    }

    void NextTurn()
    {
        timer = 0;
        testingA = !testingA;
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
