using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>Manages the player's progress while the game runs: levels, achievements, and saving everything when the game is left.</summary>
[ExecutionOrder(-50)] // progress is loaded before anything shows it
[OnlyOne(Second.GoesAlone, "[ProgressionManager] Duplicate instance detected. Destroying the new one.")]
public sealed partial class ProgressionManager : Component
{
    public ProgressionDatabase? database;
    public ProgressPanelRefreshWindowDefinition[] progressPanelRefreshWindows = ProgressPanelRefreshClock.DefaultDurations;

    bool _isInitialized;

    public static ProgressionManager? Instance => Only<ProgressionManager>.Living;
    public static event Action<ProgressionManager>? OnReady;
    public static event Action? OnProgressionChanged;

    public ProgressionSaveData? Data => ProgressionSaveData.Instance;
    public PlayerStatistics? Statistics => Data?.Statistics;
    public ProgressionDatabase? Database => database;
    public bool IsRuntimeReady => _isInitialized && database is not null && Data is not null;

    protected override void Created()
    {
        APIManager.OnNetworkTimeReady += HandleNetworkTime;
        ProgressPanelRefreshClock.InitializeWindows(progressPanelRefreshWindows);
        ProgressionJsonHandler.GetData();
        StatisticsTracker.EnsureSessionBaseline();
        MarkAllSkillStatsDirty(); // for targets reached just before the game last ended
        _isInitialized = true;
        if (database is null) GameLog.Error("[ProgressionManager] No ProgressionDatabase assigned; progression tasks will be unavailable.");
        else OnReady?.Invoke(this);
    }

    protected override void Destroyed() => APIManager.OnNetworkTimeReady -= HandleNetworkTime;

    void HandleNetworkTime()
    {
        if (!IsRuntimeReady) return;
        ProgressPanelRefreshClock.InitializeWindows(progressPanelRefreshWindows);
        OfflineClock.Keep();
        OnProgressionChanged?.Invoke();
    }

    // ---- saving

    const double LongestUnsaved = 60; // seconds on the road; the most that a power cut can cost

    double lastSave;
    bool wasOnRoad;

    public void Save() => ProgressionJsonHandler.Save();

    /// <summary>Also saves once on return to the menu: nothing else there would save the end of the drive until the game is left.</summary>
    void SaveNowAndThen()
    {
        bool isDue = GameState.IsInMenu ? wasOnRoad : Clock.SinceStart >= lastSave + LongestUnsaved;
        wasOnRoad = !GameState.IsInMenu;
        if (!isDue) return;
        lastSave = Clock.SinceStart;
        Save();
    }

    protected override void Paused(bool paused)
    {
        if (paused) KeepAll();
    }

    protected override void Quitting() => KeepAll();

    static void KeepAll()
    {
        OfflineClock.Keep();
        ProgressionJsonHandler.SaveSync();
    }

    // ---- the tasks of the day

    public void ReportQuickAction(QuickActionType action)
    {
        DailyTasksManager.Instance?.ReportQuickAction(action);
    }

    public void EvaluateSkillTasks()
    {
        DailyTasksManager.Instance?.EvaluateSkillTasks();
    }
}
