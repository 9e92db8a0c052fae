using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>Three tasks for half a day: what they are, how far the player is, and what they pay.</summary>
[ExecutionOrder(-50)]
[OnlyOne(Second.GoesAlone, "[DailyTasksManager] Duplicate instance detected. Destroying the new one.")]
public sealed partial class DailyTasksManager : Component
{
    const float ShortestInterval = 0.1f; // seconds

    /// <summary>If null, that of the <see cref="ProgressionManager"/> is used.</summary>
    public ProgressionDatabase? database;

    /// <summary>Makes the first task a one-time action, as long as there is one that the player has never done.</summary>
    public bool enableQuickTasks;

    public float evaluateIntervalSeconds = 0.5f;

    float _evaluateTimer;
    bool _isInitialized, _readyInvoked;

    public static DailyTasksManager? Instance => Only<DailyTasksManager>.Living;

    /// <summary>Raised once, when there are tasks.</summary>
    public static event Action<DailyTasksManager>? OnReady;

    /// <summary>Raised when screens that show tasks should refresh all of them.</summary>
    public event Action? OnChanged;

    public event Action? OnTasksRefreshed;

    public bool IsRuntimeReady => _isInitialized && database is not null && Data is not null;
    public ProgressionSaveData? Data => ProgressionSaveData.Instance;
    public PlayerStatistics? Statistics => Data?.Statistics;

    protected override void Created()
    {
        APIManager.OnNetworkTimeReady += HandleNetworkTime;
        ProgressionManager.OnReady += HandleProgressionReady;
        ProgressionJsonHandler.GetData();
        FindDatabase();
        _isInitialized = true;
        if (database is null) GameLog.Warn("[DailyTasksManager] No ProgressionDatabase assigned yet; waiting for ProgressionManager.");
        else Begin();
    }

    protected override void Destroyed()
    {
        APIManager.OnNetworkTimeReady -= HandleNetworkTime;
        ProgressionManager.OnReady -= HandleProgressionReady;
    }

    void FindDatabase()
    {
        if (ProgressionManager.Instance != null) database ??= ProgressionManager.Instance.Database;
    }

    void HandleProgressionReady(ProgressionManager manager)
    {
        if (!manager.IsRuntimeReady) return;
        FindDatabase();
        if (IsRuntimeReady) Begin();
    }

    void Begin()
    {
        if (_readyInvoked) return;
        _readyInvoked = true;
        PutPaidClaimsRight();
        RefreshTasksIfNeeded();
        CaptureProgress();
        MarkAllSkillStatsDirty(); // for targets reached just before the game last ended
        OnReady?.Invoke(this);
    }

    void HandleNetworkTime()
    {
        if (!IsRuntimeReady) return;
        string? end = ProgressPanelRefreshClock.WithinReach(Data!.RefreshAtUtc, ProgressPanelRefreshWindowId.DailyTasks);
        if (end != Data.RefreshAtUtc)
        {
            Data.RefreshAtUtc = end;
            Save();
        }
        RefreshTasksIfNeeded();
        OnChanged?.Invoke();
    }

    protected override void Frame()
    {
        if (!IsRuntimeReady) return;
        _evaluateTimer += Clock.UnscaledFrameTime;
        if (_evaluateTimer < MathF.Max(evaluateIntervalSeconds, ShortestInterval)) return;
        _evaluateTimer = 0;
        Evaluate(forceAllStats: false);
    }

    static void Save() => ProgressionJsonHandler.Save();

    static DailyTasksManager() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        OnReady = null;
        OnQuickTaskCompleted = null;
        OnSkillTaskCompleted = null;
    }
}
