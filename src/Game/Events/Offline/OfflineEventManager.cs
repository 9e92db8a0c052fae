using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World;
using Kestrava.Game.World.Spawning;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Events.Offline;

/// <summary>Clock, gates and points count only in the running phase.</summary>
public enum RunPhase { Staged, Running, Over }

/// <summary>
/// Runs all offline events: the car is held and placed at the start, a countdown of three seconds follows, and then the run lasts until the player reaches
/// the goal, runs out of time, leaves, or teleports elsewhere.
/// </summary>
public abstract class OfflineEventManager : EventManagerBase, IEventTimerProvider, IEventCountdownProvider, IEventExitRequestHandler
{
    const float StagedGhostSeconds = 3;

    protected EventSession? activeSession;
    protected VehicleManager? vehicle;
    protected CourseProgressTracker? courseProgress;
    protected float timeLimitSeconds, timeRemaining; // s; without a limit there is no clock
    protected RunPhase phase;
    NitroSystem? eventNitroSystem;
    SceneObject? runtimeGuidanceRoot;
    Routine? preRaceCountdownRoutine;
    int startSequenceId; // tells a staging task that a newer one has replaced it
    string? whyCarIsGone;

    public int preRaceCountdownSeconds = 3;
    public string displayFormat = "{0:0.0}s";
    public bool teleportPlayerToStart = true;

    event Action<float>? onTimerUpdated, onPreRaceCountdownUpdated;
    event Action? TimeExpired, CountdownFinished;

    public bool HasActiveSession => activeSession is { IsCompleted: false };
    public EventSceneRegistry.Binding? ActiveBinding => activeSession?.Binding;
    protected bool IsRunning => phase == RunPhase.Running;
    public bool IsTimerRunning => IsRunning && HasCountdownTimer;

    /// <summary>Why a run failed, for the player.</summary>
    public string WhyLost => whyCarIsGone ?? (phase == RunPhase.Staged
        ? vehicle == null || !vehicle.isUsedByLocalPlayer ? "Take the wheel first." : "The drive could not start. Please try again."
        : HasCountdownTimer && timeRemaining <= 0 ? "Time ran out before the finish." : "Too few points.");

    // ---- for the screens

    public bool HasCountdownTimer => timeLimitSeconds > 0;
    public float TimeRemaining => timeRemaining;
    public string DisplayFormat => displayFormat;
    public bool HasCountdown { get; private set; }
    public float CountdownRemaining { get; private set; }

    public void RegisterTimerListener(Action<float>? listener) => onTimerUpdated += listener;
    public void UnregisterTimerListener(Action<float>? listener) => onTimerUpdated -= listener;
    public void RegisterTimerExpiredListener(Action? listener) => TimeExpired += listener;
    public void UnregisterTimerExpiredListener(Action? listener) => TimeExpired -= listener;
    public void RegisterCountdownListener(Action<float>? listener) => onPreRaceCountdownUpdated += listener;
    public void UnregisterCountdownListener(Action<float>? listener) => onPreRaceCountdownUpdated -= listener;
    public void RegisterCountdownFinishedListener(Action? listener) => CountdownFinished += listener;
    public void UnregisterCountdownFinishedListener(Action? listener) => CountdownFinished -= listener;

    protected void RaiseTimer() => onTimerUpdated?.Invoke(timeRemaining);

    // ---- what each kind of event adds

    /// <summary>Releases the course after the run has ended.</summary>
    protected abstract void CleanupSessionState();

    // ---- the start

    public static VehicleManager? ResolveVehicle(EventRequestContext context)
    {
        if (context.Vehicle != null) return context.Vehicle;
        if (context.Character != null && context.Character.currentVehicle != null) return context.Character.currentVehicle;
        return CharacterManager.LocalInstance != null ? CharacterManager.LocalInstance.currentVehicle : null;
    }

    /// <summary>Also ends unlimited nitro that is left from an earlier run.</summary>
    protected void ApplyUnlimitedNosState(bool useUnlimitedNos)
    {
        eventNitroSystem = vehicle != null && vehicle.carManager != null ? vehicle.carManager.nitroSystem : null;
        if (eventNitroSystem != null) eventNitroSystem.SetUnlimitedNosForEvent(useUnlimitedNos);
    }

    void ClearUnlimitedNosState()
    {
        if (eventNitroSystem != null) eventNitroSystem.SetUnlimitedNosForEvent(false);
        eventNitroSystem = null;
    }

    protected void SetRuntimeGuidanceRoot(SceneObject? guidanceRoot, bool isActive)
    {
        runtimeGuidanceRoot = guidanceRoot;
        if (guidanceRoot != null) guidanceRoot.SetActive(isActive);
    }

    protected void FollowCourse(CourseRoadLineRenderer? line) =>
        courseProgress = line != null && line.CourseAsset is not null ? new(line, line.Transform) : null;

    /// <summary>Makes the session the active one, and holds the car for the start.</summary>
    protected void HoldSession(EventSession session)
    {
        startSequenceId++;
        CourseSite.ShowStart(session.Binding, isOpen: false);
        if (teleportPlayerToStart) HoldCar(true);
        (activeSession, phase) = (session, RunPhase.Staged);
    }

    protected void Begin(EventSession session, Transform? startTransform)
    {
        if (teleportPlayerToStart) _ = StageAtStartThenBeginCountdownAsync(session, startTransform, session.Binding!, startSequenceId);
        else BeginPreRaceCountdown(session);
    }

    async Task StageAtStartThenBeginCountdownAsync(EventSession sessionAtStart, Transform? startTransform, EventSceneRegistry.Binding binding, int startId)
    {
        bool staged = false;
        try
        {
            if (TryFindStart(startTransform, binding, out var place, out var rotation))
                staged = await TeleportManager.TeleportVehicleToGroundedPoseWorldAsync(
                    vehicle, place, rotation, MotionSync.TeleportMotionPolicy.Zero, StagedGhostSeconds, lockXZ: false);
            else GameLog.Warn($"[{GetType().Name}] No start point available for staged start.");
        }
        catch (Exception fault) when (fault is not OperationCanceledException)
        {
            GameLog.Fault(fault, $"[{GetType().Name}] Failed while staging vehicle at start: {fault}");
        }
        if (activeSession != sessionAtStart || sessionAtStart.IsCompleted || startSequenceId != startId) return;
        if (staged) BeginPreRaceCountdown(sessionAtStart);
        else FinishSession(EventEndReason.Aborted);
    }

    static bool TryFindStart(Transform? startTransform, EventSceneRegistry.Binding binding, out Vector3 place, out Quaternion rotation)
    {
        if (startTransform is null || startTransform.Object == null) return binding.TryGetStartWorldPoseForIndex(0, out place, out rotation);
        MapLayoutData.GetWorldPose(startTransform, out place, out rotation);
        return true;
    }

    // ---- 3, 2, 1

    protected void BeginPreRaceCountdown(EventSession session)
    {
        StopPreRaceCountdown();
        if (vehicle == null)
        {
            phase = RunPhase.Running;
            return;
        }
        HoldCar(true);
        vehicle.carManager.carValuesManager.FillNitro(); // every attempt starts with the same amount
        if (preRaceCountdownSeconds > 0)
        {
            (HasCountdown, CountdownRemaining) = (true, preRaceCountdownSeconds);
            onPreRaceCountdownUpdated?.Invoke(preRaceCountdownSeconds);
            preRaceCountdownRoutine = StartRoutine(PreRaceCountdownRoutine(session));
        }
        else Go();
    }

    void StopPreRaceCountdown()
    {
        StopRoutine(preRaceCountdownRoutine);
        preRaceCountdownRoutine = null;
        (HasCountdown, CountdownRemaining) = (false, 0);
    }

    /// <summary>Counts real time, so that nothing can stall it.</summary>
    IEnumerator<Wait> PreRaceCountdownRoutine(EventSession sessionAtStart)
    {
        float remaining = preRaceCountdownSeconds;
        int lastShown = preRaceCountdownSeconds;
        while (remaining > 0)
        {
            CountdownRemaining = remaining = MathF.Max(0, remaining - Clock.UnscaledFrameTime);
            int shown = Maths.CeilToInt(remaining);
            if (shown != lastShown)
            {
                lastShown = shown;
                onPreRaceCountdownUpdated?.Invoke(remaining);
            }
            yield return Wait.NextFrame;
        }
        if (lastShown != 0) onPreRaceCountdownUpdated?.Invoke(0);
        CountdownFinished?.Invoke();
        (preRaceCountdownRoutine, HasCountdown) = (null, false);
        if (activeSession == sessionAtStart && !sessionAtStart.IsCompleted) Go();
    }

    void Go()
    {
        CourseSite.ShowStart(activeSession?.Binding, isOpen: true);
        HoldCar(false);
        phase = RunPhase.Running;
    }

    void HoldCar(bool isHeld)
    {
        if (vehicle != null) vehicle.SetRaceStagingHold(isHeld);
    }

    // ---- while it runs

    protected override void Frame()
    {
        if (!IsRunning || activeSession is null) return;
        if (courseProgress is not null && vehicle != null && courseProgress.Track(vehicle.Transform.Position, vehicle.vehicleRigidbody.Velocity))
            EventRaceCheckpoint.TellOfStraying();
        if (!HasCountdownTimer) return;
        timeRemaining = MathF.Max(0, timeRemaining - Clock.FrameTime);
        RaiseTimer();
        if (timeRemaining <= 0) HandleTimeExpired();
    }

    void HandleTimeExpired()
    {
        if (!IsRunning) return;
        phase = RunPhase.Over;
        TimeExpired?.Invoke();
        FinishSession(EventEndReason.Aborted);
    }

    /// <summary>Putting the car back on its wheels is allowed during a run; travelling elsewhere ends it.</summary>
    void HandleVehicleTeleported(VehicleManager teleportedVehicle, VehicleTeleportContext context)
    {
        if (!(IsRunning || HasCountdown) || teleportedVehicle != vehicle) return;
        bool hasSunk = context == VehicleTeleportContext.HasSunk || GameSpawner.BringsToLand;
        if (hasSunk) whyCarIsGone = "The car sank.";
        if (hasSunk) FinishSession(EventEndReason.Aborted);
        else if (context == VehicleTeleportContext.Default) LeaveForElsewhere();
        whyCarIsGone = null;
    }

    /// <summary>Travelling on foot ends the run as well, unless the player was only brought ashore and can return to the car.</summary>
    void HandleCharacterTeleported(CharacterManager person)
    {
        if ((IsRunning || HasCountdown) && person == CharacterManager.LocalInstance && !GameSpawner.BringsToLand) LeaveForElsewhere();
    }

    /// <summary>Ends the run and closes its result, which would hold the car where the player has just arrived, and offer a retry back at the start.</summary>
    void LeaveForElsewhere()
    {
        FinishSession(EventEndReason.Cancelled);
        OfflineEventUIController.Instance?.LeaveResult();
    }

    /// <summary>A run belongs to the car that began it. The player may get out and return to it, but not take another one.</summary>
    void HandleCurrentVehicle(VehicleManager? current)
    {
        if (current != null && current != vehicle) FinishSession(EventEndReason.Cancelled);
    }

    /// <summary>
    /// Players who send their own car away have left the run. It can also disappear because the connection broke, or because its owner took it back.
    /// </summary>
    void HandleVehicleGone(VehicleManager gone)
    {
        if (gone != vehicle) return;
        whyCarIsGone = !gone.IsOwnedByLocalPlayer ? gone.WhyTakenBack : gone.IsSentAway ? null : "You lost the connection.";
        bool wasBrokenOff = whyCarIsGone is not null && gone.HasRuntimeStateAuthority // a player who leaves by choice has already released a friend's car
            && NetworkConnectionManager.Instance is { CurrentSessionMode: NetworkConnectionManager.SessionMode.None };
        FinishSession(whyCarIsGone is null ? EventEndReason.Cancelled : EventEndReason.Aborted);
        if (wasBrokenOff) NetworkConnectionManager.Instance!.ReportConnectionError("Your run was interrupted and does not count."); // read in the menu
        whyCarIsGone = null;
    }

    // ---- the end

    public void RequestExit() => FinishSession(EventEndReason.Cancelled);
    public void CancelActiveSession() => FinishSession(EventEndReason.Cancelled);
    public void AbortActiveSession() => FinishSession(EventEndReason.Aborted);
    public void CompleteSessionSuccessfully() => FinishSession(EventEndReason.Completed);

    public void FinishSession(EventEndReason reason)
    {
        if (!HasActiveSession) return;
        StopPreRaceCountdown();
        startSequenceId++;
        HoldCar(false);
        ClearUnlimitedNosState();
        if (CompleteSession(activeSession, reason)) LetGo();
    }

    void LetGo()
    {
        phase = RunPhase.Staged;
        SetRuntimeGuidanceRoot(runtimeGuidanceRoot, false);
        runtimeGuidanceRoot = null;
        CleanupSessionState();
        (courseProgress, vehicle, activeSession, timeRemaining) = (null, null, null, 0);
    }

    protected override void Enabled()
    {
        TeleportManager.VehicleTeleported += HandleVehicleTeleported;
        TeleportManager.CharacterTeleported += HandleCharacterTeleported;
        References.OnCurrentVehicleChanged += HandleCurrentVehicle;
        VehicleManager.OnVehicleDespawned += HandleVehicleGone;
    }

    protected override void Disabled()
    {
        VehicleManager.OnVehicleDespawned -= HandleVehicleGone;
        References.OnCurrentVehicleChanged -= HandleCurrentVehicle;
        TeleportManager.CharacterTeleported -= HandleCharacterTeleported;
        TeleportManager.VehicleTeleported -= HandleVehicleTeleported;
        FinishSession(EventEndReason.Cancelled);
    }
}
