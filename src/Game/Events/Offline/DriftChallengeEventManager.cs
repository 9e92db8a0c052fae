/*
 * Scores a drift run. OnSessionStarted finds the course definition and the car, hooks the drift
 * HUD, the bonus gates and the finish, and hands over to the base class with Begin. Callbacks then
 * drive the run: combos and gates change the score and inform the listeners, and the finish turns
 * the score into stars and ends the session. On closed courses Frame holds the finish back until
 * the car has been far enough away. LeaveCourse removes the hooks, both before a new start and in
 * CleanupSessionState.
 */
using System.Numerics;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Detectors;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Offline;

/// <summary>Points for drifting from the start to the finish: for whole combos, and for gates in bends that are passed while drifting.</summary>
public sealed class DriftChallengeEventManager : OfflineEventManager, IEventScoreProvider
{
    readonly List<EventTriggerObject> bonuses = [];

    EventRaceCheckpoint? finishCheckpoint;
    DriftDetector? driftDetector;
    DriftHud? driftHud;
    int currentScore, liveComboScore, scorePerTrigger; // the combo counts once it ends, or at the finish
    float awayFirst; // on a closed course: metres that the car must get away from the finish before it counts
    /// <summary>
    /// Stays true after awayFirst has dropped to 0, so the driving direction at the finish is still
    /// checked.
    /// </summary>
    bool isRound;

    event Action<int>? onScoreUpdated, BonusScoreAwarded;

    public override EventMode Mode => EventMode.DriftChallenge;
    public bool HasScore => HasActiveSession;
    /// <summary>
    /// With 500 banked and a live combo of 300 this reads 800, and still 800 once that combo ends
    /// with 300, as the points only move from one field to the other.
    /// </summary>
    public int CurrentScore => currentScore + liveComboScore;
    public int OneStarTarget { get; private set; }
    public int TwoStarTarget { get; private set; }
    public int ThreeStarTarget { get; private set; }

    public void RegisterScoreListener(Action<int>? listener) => onScoreUpdated += listener;
    public void UnregisterScoreListener(Action<int>? listener) => onScoreUpdated -= listener;
    public void RegisterBonusScoreListener(Action<int>? listener) => BonusScoreAwarded += listener;
    public void UnregisterBonusScoreListener(Action<int>? listener) => BonusScoreAwarded -= listener;

    // ---- the start

    protected internal override bool OnSessionStarted(EventSession session, EventRequestContext context)
    {
        var group = session.Binding?.GroupRoot;
        if (group == null) return Refuse("Cannot start session: binding has no group root.");
        var definition = group.FindInChildren<DriftChallengeDefinition>();
        if (definition == null) return Refuse("No DriftChallengeDefinition found on the course; cannot start.");
        if (definition.finishCheckpoint == null) return Refuse("DriftChallengeDefinition has no finish checkpoint assigned; cannot start.");
        var car = ResolveVehicle(context);
        if (car == null) return Refuse("No vehicle available for the drift challenge.");
        // Comes after the checks, so a refused start does not unhook anything. It drops the
        // handlers of a previous run, which could otherwise fire twice, and clears driftDetector,
        // so it has to run before the new one is set.
        LeaveCourse();
        vehicle = car;
        ApplyUnlimitedNosState(context.UseUnlimitedNos);
        driftDetector = car.carManager.driftDetector;
        InputManager.SetDriftMode(true);
        BindDriftCombo();
        SetRuntimeGuidanceRoot(definition.runtimeGuidanceRoot, true);
        FollowCourse(definition.roadLineRenderer);
        HoldSession(session);
        CollectCourseElements(definition);
        // Needs finishCheckpoint, which CollectCourseElements has just set; timeLimitSeconds below
        // comes from there too.
        awayFirst = HalfOfRound(definition.roadLineRenderer, finishCheckpoint!.Transform.Position);
        isRound = awayFirst > 0;
        finishCheckpoint.SetVisualsActive(!isRound); // a finish in front of the car at the start would only confuse
        timeRemaining = timeLimitSeconds;
        onScoreUpdated?.Invoke(CurrentScore);
        if (HasCountdownTimer) RaiseTimer();
        Begin(session, definition.startTransform);
        return true;
    }

    static bool Refuse(string why)
    {
        GameLog.Warn($"[DriftChallengeEventManager] {why}");
        return false;
    }

    void CollectCourseElements(DriftChallengeDefinition definition)
    {
        (timeLimitSeconds, scorePerTrigger) = (MathF.Max(0, definition.timeLimitSeconds), definition.ScorePerTrigger);
        (OneStarTarget, TwoStarTarget, ThreeStarTarget) = (definition.OneStarScore, definition.TwoStarScore, definition.ThreeStarScore);
        finishCheckpoint = definition.finishCheckpoint!;
        finishCheckpoint.Register(HandleCheckpointTriggered);
        foreach (var gate in definition.bonuses)
        {
            if (gate == null) continue;
            gate.ResetForSession();
            gate.Register(HandleBonusTriggered);
            bonuses.Add(gate);
        }
    }

    // ---- points

    void BindDriftCombo()
    {
        driftHud = CanvasElementsManager.Instance?.driftHud;
        // Without the HUD no combo points arrive, and gates alone can score.
        if (driftHud == null) return;
        driftHud.OnDriftPointsChanged += HandleComboPointsChanged;
        driftHud.OnDriftComboEnded += HandleComboEnded;
    }

    void HandleComboPointsChanged(int livePoints)
    {
        if (!IsRunning) return;
        // The live value replaces the previous one; adding it would count the same combo again at
        // each change.
        liveComboScore = Math.Max(0, livePoints);
        onScoreUpdated?.Invoke(CurrentScore);
    }

    void HandleComboEnded(int finalPoints, float totalDriftTime)
    {
        if (!IsRunning) return;
        currentScore += Math.Max(0, finalPoints);
        // Cleared before the listeners run, or CurrentScore would contain the combo twice.
        liveComboScore = 0;
        onScoreUpdated?.Invoke(CurrentScore);
    }

    /// <summary>A driver who passes it without drifting may come back and try again.</summary>
    bool HandleBonusTriggered(EventTriggerObject bonus, VehicleManager car)
    {
        if (!IsRunning || driftDetector == null || !driftDetector.IsDrifting) return false;
        currentScore += scorePerTrigger;
        BonusScoreAwarded?.Invoke(scorePerTrigger);
        onScoreUpdated?.Invoke(CurrentScore);
        return true;
    }

    // ---- the end

    /// <summary>
    /// A closed course ends where it begins. Rolling back and starting once more does not finish it, nor does passing in the opposite direction.
    /// </summary>
    bool IsTooEarly(VehicleManager car) =>
        isRound && (awayFirst > 0 || Vector3.Dot(car.vehicleRigidbody.Velocity, finishCheckpoint!.Transform.Forward) < 0);

    /// <summary>
    /// Gives 0 for an open course or a missing line, which turns the rules for rounds off.
    /// Otherwise it is half the straight distance, in world space, from the finish to the farthest
    /// course point: 600 m gives 300. A closed course needs at least one point, since Max throws on
    /// an empty sequence.
    /// </summary>
    static float HalfOfRound(CourseRoadLineRenderer? line, Vector3 finish) => line == null || line.CourseAsset is not { IsClosed: true } course ? 0
        : course.Points.Max(point => Vector3.Distance(line.Transform.TransformPoint(point.position), finish)) / 2;

    protected override void Frame()
    {
        // Happens once per run, because setting awayFirst to 0 closes this branch. The distance is
        // measured straight, not along the road.
        if (IsRunning && awayFirst > 0 && vehicle != null
            && Vector3.Distance(vehicle.Transform.Position, finishCheckpoint!.Transform.Position) > awayFirst)
        {
            awayFirst = 0;
            finishCheckpoint.SetVisualsActive(true);
        }
        base.Frame();
    }

    void HandleCheckpointTriggered(EventRaceCheckpoint checkpoint, CharacterManager? character, VehicleManager car)
    {
        if (!IsRunning || IsTooEarly(car)) return;
        phase = RunPhase.Over;
        // CurrentScore includes a combo that is still running, so a drift across the line counts.
        int stars = CalculateEarnedStars(CurrentScore);
        if (stars == 0)
        {
            GameLog.Warn($"[DriftChallengeEventManager] Finish line crossed with score {CurrentScore}/{OneStarTarget}.");
            FinishSession(EventEndReason.Aborted);
            return;
        }
        // Written before FinishSession, so the stars are already on the session when its end is
        // handled.
        activeSession!.EarnedStars = stars;
        FinishSession(EventEndReason.Completed);
    }

    /// <summary>
    /// Tested from the top, and reaching a target is enough: with targets of 1000, 1500 and 2000, a
    /// score of 1500 gives two stars.
    /// </summary>
    public int CalculateEarnedStars(int score) => score >= ThreeStarTarget ? 3 : score >= TwoStarTarget ? 2 : score >= OneStarTarget ? 1 : 0;

    protected override void CleanupSessionState()
    {
        InputManager.SetDriftMode(false);
        LeaveCourse();
    }

    void LeaveCourse()
    {
        // Also runs when no course is held, hence the null checks. Handlers must be removed before
        // the references are cleared, as these fields are the way back to the hooked objects.
        if (driftHud != null)
        {
            driftHud.OnDriftPointsChanged -= HandleComboPointsChanged;
            driftHud.OnDriftComboEnded -= HandleComboEnded;
        }
        foreach (var gate in bonuses)
        {
            if (gate == null) continue;
            gate.Unregister(HandleBonusTriggered);
            gate.ResetForSession();
        }
        bonuses.Clear();
        if (finishCheckpoint != null) finishCheckpoint.Unregister(HandleCheckpointTriggered);
        (finishCheckpoint, driftDetector, driftHud) = (null, null, null);
        (currentScore, liveComboScore) = (0, 0);
    }
}
