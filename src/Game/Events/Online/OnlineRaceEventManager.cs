using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.Progression;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Events.Online;

/// <summary>How a race went for the local player.</summary>
public readonly record struct OnlineRaceOutcome(RaceOutcomeResult Result, int Placement, int TotalParticipants, Reward Reward);

/// <summary>
/// The local player's part in races of one kind: into the lobby, onto the grid, through the gates, and home with the money. Who is ready, who was first and
/// what the pot holds decides the race's own referee, see <see cref="RaceSessionInstance"/>.
/// </summary>
public abstract partial class OnlineRaceEventManager : EventManagerBase, IEventCountdownProvider, IEventExitRequestHandler
{
    const float JoinTimeoutSeconds = 8, RetryAfterSeconds = 1, StagedGhostSeconds = 3;

    /// <summary>Everything that this player has to do with one race.</summary>
    protected sealed class Part(EventSceneRegistry.Binding binding, RaceSessionInstance session)
    {
        public readonly EventSceneRegistry.Binding Binding = binding;
        public readonly RaceSessionInstance Session = session;
        public readonly RaceStake Stake = new();
        public EventSession? EventSession;
        public VehicleManager? Car;
        public CourseRoadLineRenderer? Line;
        public bool IsLeaving, HasBegun, UsedPot;
        public double NextWord; // to the referee
        public OnlineRaceOutcome Outcome;

        public OnlineRaceDefinition Definition { get; } = DefinitionOf(binding);
        public bool IsHere => Session != null && Session.HasSpawned;
        public bool IsDriver => IsHere && Session.FindSlot(RoomRunner.LocalPlayer) >= 0;
        public bool IsRacing => IsHere && Session.SessionState == RaceSessionState.Active;
    }

    CourseProgressTracker? progress;

    event Action<float>? CountdownUpdated;
    event Action? CountdownFinished;

    protected Part? Mine { get; private set; }
    public RaceSessionInstance? Session => Mine?.Session;
    public RaceStake? Stake => Mine?.Stake;

    /// <summary>Whoever drives may leave by the instruments; in the lobby its own button does it.</summary>
    public static bool IsLocalExitButtonAvailable { get; private set; }

    static OnlineEventUIController? Screens => OnlineEventUIController.Instance;
    protected static float RaceTime(RaceSessionInstance session) => (RoomRunner.CurrentTick - session.RaceStartTick) * RoomRunner.TickLength;

    public static bool TryResolveManager(EventMode mode, out OnlineRaceEventManager manager)
    {
        manager = TryGet(mode, out var found) ? (found as OnlineRaceEventManager)! : null!;
        return manager != null;
    }

    public static OnlineRaceDefinition DefinitionOf(EventSceneRegistry.Binding binding) => binding.GroupRoot!.Get<OnlineRaceDefinition>()!;

    // ---- what the countdown tells the screens

    public bool HasCountdown { get; private set; }
    public float CountdownRemaining { get; private set; }
    public void RegisterCountdownListener(Action<float>? listener) => CountdownUpdated += listener;
    public void UnregisterCountdownListener(Action<float>? listener) => CountdownUpdated -= listener;
    public void RegisterCountdownFinishedListener(Action? listener) => CountdownFinished += listener;
    public void UnregisterCountdownFinishedListener(Action? listener) => CountdownFinished -= listener;

    // ---- what each kind of race adds

    protected abstract void TakeCourse(Part part, EventCourseManifest course);
    protected abstract void LeaveCourse(Part part);
    protected virtual void OnRaceBegan(Part part) { }

    /// <summary>In the order of driving, lap by lap.</summary>
    protected static EventCourseManifest ManifestOf(EventSceneRegistry.Binding binding)
    {
        var group = binding.GroupRoot!;
        if (group.Get<CourseSite>() is var site && site != null) site.Lay();
        var course = group.Get<EventCourseManifest>() is var known && known != null ? known : group.Add<EventCourseManifest>();
        course.EnsureCachedElements();
        return course;
    }

    // ---- the whole race, as this player lives it

    IEnumerator<Wait> TakePart(Part part)
    {
        try
        {
            double asked = Clock.UnscaledTime;
            while (!part.IsDriver)
            {
                if (!part.IsHere || part.IsLeaving || Clock.UnscaledTime - asked > JoinTimeoutSeconds) yield break;
                yield return Wait.NextFrame;
            }
            ShowLobby(part);
            var staging = StageAsync(part);
            while (part.IsDriver && part.Session.SessionState == RaceSessionState.Waiting)
            {
                if (staging.IsCompleted && Clock.UnscaledTime >= part.NextWord)
                {
                    part.NextWord = Clock.UnscaledTime + RetryAfterSeconds;
                    bool isOnGrid = staging.Result && part.Car != null && part.Car == VehicleManager.UsedInstance; // he may change cars meanwhile
                    if (isOnGrid != OwnSlot(part).IsReady) part.Session.RequestSetParticipantReady(isOnGrid);
                    if (!isOnGrid) staging = StageAsync(part);
                }
                part.Stake.Follow(BetOf(part));
                yield return Wait.NextFrame;
            }
            if (part.IsRacing) part.Stake.Follow(BetOf(part), isClosed: true);
            if (!part.IsDriver) yield break;

            BeginRace(part);
            for (int shown = int.MaxValue; RaceSessionInstance.SecondsUntil(part.Session.RaceStartTick) is > 0 and var left;)
            {
                if (!part.IsDriver) yield break;
                TellReferee(part);
                CountdownRemaining = left;
                if (Maths.CeilToInt(left) != shown)
                {
                    shown = Maths.CeilToInt(left);
                    CountdownUpdated?.Invoke(left);
                }
                yield return Wait.NextFrame;
            }
            Go(part);
            while (part.IsDriver && !part.Session.TryGetFinalOutcome(RoomRunner.LocalPlayer, out _))
            {
                TellReferee(part);
                yield return Wait.NextFrame;
            }
        }
        finally
        {
            Finish(part);
        }
    }

    /// <summary>That he takes part. A game that was killed in the lobby cannot, and finds its stake again.</summary>
    static void TellReferee(Part part)
    {
        if (Clock.UnscaledTime < part.NextWord || OwnSlot(part).IsRacing) return;
        part.NextWord = Clock.UnscaledTime + RetryAfterSeconds;
        part.Session.RequestSetParticipantReady(true);
    }

    static int BetOf(Part part) => part.Session.bettingState.GetPlayerBet(RoomRunner.LocalPlayer);

    static RaceParticipantSlot OwnSlot(Part part) => part.Session.ParticipantSlots[part.Session.FindSlot(RoomRunner.LocalPlayer)];

    void ShowLobby(Part part)
    {
        var events = EventStateController.Instance;
        if (part.EventSession is null && events != null && events.TryBeginSession(this, part.Binding, out var session)) part.EventSession = session;
        if (events != null) events.SetLobbyVisibility(part.EventSession, true);
        if (Screens != null) Screens.ShowLobby(part.Binding, part.Session);
    }

    /// <summary>Onto the player's own place of the grid, where the car is held until the start.</summary>
    static async Task<bool> StageAsync(Part part)
    {
        if (part.Car != null) part.Car.SetRaceStagingHold(false);
        part.Car = VehicleManager.UsedInstance;
        if (part.Car == null) return false;
        part.Car.SetRaceStagingHold(true);
        int slot = part.Session.FindSlot(RoomRunner.LocalPlayer);
        if (!part.Binding.TryGetStartWorldPoseForIndex(slot, out var place, out var rotation)) return false;
        return await TeleportManager.TeleportVehicleToGroundedPoseWorldAsync(part.Car, place, rotation, TeleportMotionPolicy.Zero, StagedGhostSeconds, lockXZ: true);
    }

    void BeginRace(Part part)
    {
        (part.HasBegun, part.UsedPot, part.NextWord) = (true, part.Session.BettingEnabled, 0);
        if (EventStateController.Instance is var events && events != null)
        {
            events.ActivateScene(part.EventSession);
            events.NotifySessionActivated(part.EventSession);
        }
        MotionSync.ShowsPresent = true; // a finish is decided by bumpers
        TakeCourse(part, ManifestOf(part.Binding));
        CourseSite.ShowStart(part.Binding, isOpen: false);
        ShowLine(part);
        if (Screens != null) Screens.HideAll();
        (HasCountdown, IsLocalExitButtonAvailable) = (true, true);
    }

    void ShowLine(Part part)
    {
        part.Line = part.Binding.GroupRoot!.FindInChildren<CourseRoadLineRenderer>();
        if (part.Line == null) return;
        part.Line.Object.SetActive(true);
        progress = new(part.Line, part.Line.Transform);
    }

    protected override void Frame()
    {
        if (progress is not null && Mine is { Car: var car } && car != null) progress.Track(car.Transform.Position, car.vehicleRigidbody.Velocity);
    }

    void Go(Part part)
    {
        (HasCountdown, CountdownRemaining) = (false, 0);
        CountdownUpdated?.Invoke(0);
        CountdownFinished?.Invoke();
        CourseSite.ShowStart(part.Binding, isOpen: true);
        if (part.Car != null) part.Car.SetRaceStagingHold(false);
        OnRaceBegan(part);
    }

    // ---- the end, however it came

    void Finish(Part part)
    {
        IsLocalExitButtonAvailable = HasCountdown = false;
        if (part.Car != null) part.Car.SetRaceStagingHold(false);
        MotionSync.ShowsPresent = false;
        if (part.HasBegun) LeaveCourse(part);
        if (part.Line != null) part.Line.Object.SetActive(false);
        progress = null;
        SettleOutcome(part);
        SettleStake(part);
        if (part.IsDriver) part.Session.RequestLeave(); // free for the next race
        if (part.EventSession is { IsCompleted: false })
            CompleteSession(part.EventSession, part.Outcome.Result != RaceOutcomeResult.Unknown ? EventEndReason.Completed : EventEndReason.Aborted);
        if (Mine == part) Mine = null;
        if (Screens == null) return;
        if (part.Outcome.Result != RaceOutcomeResult.Unknown) Screens.SetFinalResult(part.Binding, part.Outcome, part.UsedPot);
        else Screens.HideLobby(part.Binding);
    }

    /// <summary>The winner takes the pot; without one, each place has its reward.</summary>
    static void SettleOutcome(Part part)
    {
        if (!part.HasBegun) return;
        if (!part.IsHere || !part.Session.TryGetFinalOutcome(RoomRunner.LocalPlayer, out var result))
        {
            part.Outcome = new(RaceOutcomeResult.Loss, 0, 0, default); // he left, or the race did
            return;
        }
        var reward = !part.UsedPot ? part.Definition.ResolvePlacementReward(result.Placement)
            : result.Result == RaceOutcomeResult.Win ? new Reward(part.Session.bettingState.TotalPot, 0, 0, 0) : default;
        part.Outcome = new(result.Result, result.Placement, result.TotalParticipants, reward);
        if (!reward.IsEmpty) reward.Apply();
        if (result.Result != RaceOutcomeResult.Win) return;
        StatisticsTracker.AddOnlineRaceWin();
        if (part.UsedPot) StatisticsTracker.AddBetWon();
        if (part.Session.Mode == EventMode.OnlineDragRace) StatisticsTracker.AddDragWin();
        else if (part.Session.Mode == EventMode.OnlineDriftRace) StatisticsTracker.AddDriftRaceWin();
        else StatisticsTracker.AddSpeedRaceWin();
    }

    /// <summary>Money is in the pot or in the wallet, never in both and never in neither.</summary>
    static void SettleStake(Part part)
    {
        bool isInPot = part.HasBegun || part.IsRacing && BetOf(part) > 0;
        if (isInPot && !part.IsHere) part.Stake.LeaveToServer();
        else if (isInPot && !part.Session.EndedWithoutWinner) part.Stake.LeaveInPot();
        else part.Stake.GiveBackAll();
    }
}
