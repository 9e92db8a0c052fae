/*
 * Runs a timed course whose gates must be passed in a fixed sequence. OnSessionStarted checks the
 * course and the car, lays the laps out as one sequence, copies the tuning and begins the run.
 * Each gate then reports to HandleCheckpointTriggered, and only the one that is due reaches
 * PassCheckpoint, which moves the shared index on, adds time and completes the run after the last
 * gate. LeaveCourse unregisters the gates, both before a new course is collected and at cleanup.
 */
using Kestrava.Game.Characters;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Offline;

/// <summary>Gates in a fixed order, lap by lap, against a clock. Each of them but the last adds some seconds.</summary>
public sealed class TimeTrialEventManager : OfflineEventManager, ICheckpointProgressProvider
{
    /// <summary>
    /// Two laps over gates A and B with finish F give a sequence of A B F A B F, but only A, B and
    /// F in checkpoints.
    /// </summary>
    readonly List<EventRaceCheckpoint> checkpoints = [], sequence = []; // each gate once; all of them in the order of passing

    float twoStarMinTimeRemaining, threeStarMinTimeRemaining; // s
    /// <summary>
    /// Index into sequence and also the number of gates passed; it equals the count once all are
    /// cleared.
    /// </summary>
    int nextCheckpointIndex;
    bool showOnlyNextCheckpoint;

    public bool logDebug;

    public event Action? onSessionStarted, onSessionEnded;
    event Action<int, int>? onCheckpointAdvanced;

    public override EventMode Mode => EventMode.TimeTrial;
    public float CheckpointBonusSeconds { get; private set; }
    public bool HasClearedAllCheckpoints => nextCheckpointIndex >= sequence.Count;

    /// <summary>The gate that is due; null after the last.</summary>
    public EventRaceCheckpoint? NextCheckpoint => HasClearedAllCheckpoints ? null : sequence[nextCheckpointIndex];

    public void RegisterCheckpointListener(Action<int, int>? listener) => onCheckpointAdvanced += listener;
    public void UnregisterCheckpointListener(Action<int, int>? listener) => onCheckpointAdvanced -= listener;

    // ---- the start

    protected internal override bool OnSessionStarted(EventSession session, EventRequestContext context)
    {
        // The checks that can refuse come before any gate is registered or tuning copied, so a
        // refused start leaves no course to undo.
        var group = session.Binding?.GroupRoot;
        if (group == null) return Refuse("Cannot start session: binding has no group root.");
        var definition = group.FindInChildren<TimeTrialDefinition>();
        if (definition == null) return Refuse("No TimeTrialDefinition found on the course; cannot start.");
        if (definition.finishCheckpoint == null) return Refuse("TimeTrialDefinition has no finish checkpoint assigned.");
        var car = ResolveVehicle(context);
        if (car == null) return Refuse("No vehicle available for the time trial.");
        vehicle = car;
        // Must come before the tuning, which hands the bonus seconds to the gates collected here.
        CollectCourseElements(definition);
        ApplyCourseTuning(definition);
        SetRuntimeGuidanceRoot(definition.runtimeGuidanceRoot, true);
        FollowCourse(definition.roadLineRenderer);
        ApplyUnlimitedNosState(context.UseUnlimitedNos);
        HoldSession(session);
        LogDebug($"Session started for '{session.EventKey}' with total checkpoints {sequence.Count} and time limit {timeLimitSeconds}.");
        // Set before the listeners are told, so that they read the full time.
        timeRemaining = timeLimitSeconds;
        onSessionStarted?.Invoke();
        onCheckpointAdvanced?.Invoke(nextCheckpointIndex = 0, sequence.Count);
        if (HasCountdownTimer) RaiseTimer();
        UpdateCheckpointVisuals();
        Begin(session, definition.startTransform);
        return true;
    }

    bool Refuse(string why)
    {
        GameLog.Warn($"[TimeTrialEventManager] {why}");
        return false;
    }

    void CollectCourseElements(TimeTrialDefinition definition)
    {
        // Drops the gates of an earlier course first, so that they no longer report to this run.
        LeaveCourse();
        for (int lap = 0; lap < definition.LapCount; lap++)
        {
            foreach (var gate in definition.orderedCheckpoints) AddSequenceCheckpoint(gate);
            AddSequenceCheckpoint(definition.finishCheckpoint);
        }
        // Goes through the list without repeats, so a gate used in every lap is registered once.
        foreach (var gate in checkpoints) gate.Register(HandleCheckpointTriggered);
    }

    void AddSequenceCheckpoint(EventRaceCheckpoint? checkpoint)
    {
        // A missing gate is left out with a warning, and the run becomes one step shorter.
        if (checkpoint == null)
        {
            GameLog.Warn($"[TimeTrialEventManager] Checkpoint at step {sequence.Count + 1} is not assigned in the TimeTrialDefinition.");
            return;
        }
        sequence.Add(checkpoint);
        if (!checkpoints.Contains(checkpoint)) checkpoints.Add(checkpoint);
    }

    void ApplyCourseTuning(TimeTrialDefinition definition)
    {
        // Negative settings count as 0; a bonus of 0 adds no time at the gates.
        timeLimitSeconds = MathF.Max(0, definition.timeLimitSeconds);
        CheckpointBonusSeconds = MathF.Max(0, definition.checkpointBonusSeconds);
        (twoStarMinTimeRemaining, threeStarMinTimeRemaining) = (definition.TwoStarMinTimeRemaining, definition.ThreeStarMinTimeRemaining);
        showOnlyNextCheckpoint = definition.showOnlyNextCheckpoint;
        foreach (var gate in checkpoints) gate.Populate(CheckpointBonusSeconds);
    }

    // ---- gates

    void HandleCheckpointTriggered(EventRaceCheckpoint checkpoint, CharacterManager? character, VehicleManager car)
    {
        if (!IsRunning) LogDebug("Checkpoint trigger ignored because session is not running or checkpoint is null.");
        else if (checkpoint != NextCheckpoint)
        {
            LogDebug($"Checkpoint triggered out of order. checkpoint='{checkpoint.Name}' at step {nextCheckpointIndex + 1}/{sequence.Count}.");
            // The index and the clock stay as they are, so the same gate remains due. The total
            // passed on counts the gates of the course, not the steps of all laps.
            checkpoint.TellOfMissed(NextCheckpoint!.Order, checkpoints.Count, car);
        }
        else PassCheckpoint();
    }

    void PassCheckpoint()
    {
        // Raised first, because the checks, the listeners and the visuals below all work from the
        // new position.
        nextCheckpointIndex++;
        LogDebug($"Checkpoint accepted. Progress {nextCheckpointIndex}/{sequence.Count}.");
        // The very last gate adds nothing, so the stars are judged by the time really left. Two
        // laps of three gates at 10 s bring five bonuses, 50 s in all; the finish of the first lap
        // counts among them.
        if (!HasClearedAllCheckpoints && HasCountdownTimer && CheckpointBonusSeconds > 0)
        {
            timeRemaining += CheckpointBonusSeconds;
            RaiseTimer();
        }
        onCheckpointAdvanced?.Invoke(nextCheckpointIndex, sequence.Count);
        UpdateCheckpointVisuals();
        if (HasClearedAllCheckpoints) CompleteRun();
    }

    void UpdateCheckpointVisuals()
    {
        // After the last gate none is due, so with showOnlyNextCheckpoint all of them are hidden
        // until LeaveCourse shows them again.
        foreach (var gate in checkpoints) gate.SetVisualsActive(!showOnlyNextCheckpoint || gate == NextCheckpoint);
    }

    // ---- the end

    void CompleteRun()
    {
        phase = RunPhase.Over;
        activeSession!.EarnedStars = CalculateEarnedStars(timeRemaining);
        LogDebug($"All checkpoints cleared ({nextCheckpointIndex}/{sequence.Count}). "
            + $"Stars awarded: {activeSession.EarnedStars}/3 (timeRemaining={timeRemaining:0.##}s).");
        CompleteSessionSuccessfully();
    }

    /// <summary>
    /// Limits are inclusive and tested from the top: with 15 and 30 s, 30 left gives 3 stars, 29.9
    /// gives 2 and 14.9 gives 1. Without a countdown the finish is worth 1.
    /// </summary>
    public int CalculateEarnedStars(float remaining) =>
        !HasCountdownTimer ? 1 : remaining >= threeStarMinTimeRemaining ? 3 : remaining >= twoStarMinTimeRemaining ? 2 : 1;

    protected override void CleanupSessionState()
    {
        // Told before the course is dropped, so that listeners can still read the progress.
        onSessionEnded?.Invoke();
        LeaveCourse();
    }

    void LeaveCourse()
    {
        foreach (var gate in checkpoints)
        {
            // AddSequenceCheckpoint lets no null in, so this is for gates that have ceased to
            // exist since.
            if (gate == null) continue;
            gate.Unregister(HandleCheckpointTriggered);
            gate.SetVisualsActive(true);
        }
        checkpoints.Clear();
        sequence.Clear();
        nextCheckpointIndex = 0;
    }

    void LogDebug(string line)
    {
        if (logDebug) GameLog.Info($"[TimeTrialEventManager] {line}");
    }
}
