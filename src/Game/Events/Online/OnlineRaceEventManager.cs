using Kestrava.Engine.Numbers;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World.Teleports;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

/// <summary>
/// The local player's part in races of one kind: into the lobby, onto the grid, through the gates, and home with the money. Who is ready, who was first and
/// what the pot holds decides the race's own referee, see <see cref="RaceSessionInstance"/>.
/// </summary>
public abstract partial class OnlineRaceEventManager : EventManagerBase, IEventCountdownProvider, IEventExitRequestHandler
{
    const float StagesAgainAfter = 1; // s
    const float StagedGhostSeconds = 5; // beyond the countdown, though renewed only in the lobby: a latecomer shoves nobody off the grid
    internal const string NoLongerOpen = "This race is no longer open."; // begun, full, or its host has gone
    internal const string NotOpened = "The race could not be opened. Please try again.";
    const float StartGhostSeconds = 5, GhostGrace = 0.15f; // s; whoever stands on the grid and does not race blocks nobody
    const float StartsWithin = 1; // s beyond the countdown
    const float HeirJudgesWithin = 30; // s; the room has missed him by then
    const float PlacedWithin = 1; // s; it takes longer only when somebody's line is broken, or his points count
    internal const string Waits = "Waiting for the other drivers"; // until the start, or the result

    /// <summary>s, as a guest: no countdown takes so long, whoever comes and raises.</summary>
    public float longestLobbySeconds = 180;

    /// <summary>Everything that this player has to do with one race.</summary>
    protected sealed class SessionContext(EventSceneRegistry.Binding binding, RaceSessionInstance session)
    {
        public readonly EventSceneRegistry.Binding Binding = binding;
        public readonly RaceSessionInstance NetworkSession = session;
        public readonly RaceStake Stake = new();
        public EventSession? EventSession;
        public VehicleManager? Car;
        public CourseRoadLineRenderer? Line;
        public bool HasSunk, HasLostCar, HasBegun, HasFinished, UsedPot;
        public string? WhyCarIsGone; // a borrowed one
        public double? LeavesSince; // s
        public double BeganAt; // s, as this player saw it: whoever holds the race may write any time
        public float OwnTime; // s from there to the finish
        public OnlineRaceOutcome Outcome;
        public readonly Dictionary<PlayerRef, (string UserId, string Name)> Racers = []; // they may leave before the places are known
        public readonly List<RaceResultEntry> SeenAtTheLine = [];
        public bool IsLast; // nobody else drives any more, and all others have been looked at
        public int JudgedResults, Drivers; // who stood on the grid
        public int Doubted = -1; // the result that is looked at again
        public double DoubtedUntil;
        public float CutOffUntil; // s since the start

        public IOnlineRaceDefinition Definition { get; } = ResolveDefinition(binding);
        public int EntryFee => Stake.Pot.Length > 0 ? Definition.BaseEntryFee : 0;
        public bool IsHere => NetworkSession != null && NetworkSession.HasSpawned;
        public bool IsLeaving => LeavesSince is not null;
        public bool HasLeft => IsLeaving && !HasLostCar; // by his own wish
        public bool IsLocalParticipant => IsHere && NetworkSession.FindSlot(RoomRunner.LocalPlayer) >= 0
            && !(Clock.UnscaledTime > LeavesSince + RaceSessionInstance.LeavesWithin);
        public bool IsRacing => IsHere && NetworkSession.SessionState == RaceSessionState.Active;
    }

    CourseProgressTracker? progress;

    event Action<float>? CountdownUpdated;
    event Action? CountdownFinished;

    protected SessionContext? Context { get; private set; }
    public RaceSessionInstance? Session => Context?.NetworkSession;

    /// <summary>The player takes part in a race of this kind, or is on his way in or out.</summary>
    public bool IsBusy => Context is not null;

    /// <summary>Whoever drives may leave by the instruments. In the lobby its own button does it; who has finished would only lose his place.</summary>
    public static bool IsLocalExitButtonAvailable { get; private set; }

    /// <summary>Until then the room believes only a driver who is still near the line.</summary>
    public static bool IsFinishHeard { get; private set; }

    static OnlineEventUIController? Screens => OnlineEventUIController.Instance;
    protected static float RaceTime(RaceSessionInstance session) => (RoomRunner.CurrentTick - session.RaceStartTick) * RoomRunner.TickLength;

    public static bool TryResolveManager(EventMode mode, out OnlineRaceEventManager manager)
    {
        manager = TryGet(mode, out var found) ? (found as OnlineRaceEventManager)! : null!;
        return manager != null;
    }

    public static IOnlineRaceDefinition ResolveDefinition(EventSceneRegistry.Binding binding) => binding.GroupRoot!.Get<IOnlineRaceDefinition>()!;

    /// <summary>One for each place on the grid.</summary>
    public static int GetMaxParticipants(EventSceneRegistry.Binding binding) =>
        binding.DefaultStartPoints.Count is > 0 and < RaceSessionTracker.MaxDrivers and var places ? places : RaceSessionTracker.MaxDrivers;

    // ---- what the countdown tells the screens

    public bool HasCountdown { get; private set; }
    public float CountdownRemaining { get; private set; }
    public void RegisterCountdownListener(Action<float>? listener) => CountdownUpdated += listener;
    public void UnregisterCountdownListener(Action<float>? listener) => CountdownUpdated -= listener;
    public void RegisterCountdownFinishedListener(Action? listener) => CountdownFinished += listener;
    public void UnregisterCountdownFinishedListener(Action? listener) => CountdownFinished -= listener;

    // ---- what each kind of race adds

    protected abstract void OnSessionAttached(SessionContext context, EventCourseManifest course);
    protected abstract void OnSessionDetached(SessionContext context);
    protected virtual void OnRaceBegan(SessionContext context) { }

    /// <summary>In the order of driving, lap by lap.</summary>
    static EventCourseManifest EnsureManifest(EventSceneRegistry.Binding binding)
    {
        var group = binding.GroupRoot!;
        if (group.Get<CourseSite>() is var site && site != null) site.Lay();
        var course = group.Get<EventCourseManifest>() is var known && known != null ? known : group.Add<EventCourseManifest>();
        course.EnsureCachedElements();
        return course;
    }

    // ---- the whole race, as this player lives it

    IEnumerator<Wait> TakePart(SessionContext context)
    {
        var session = context.NetworkSession;
        try
        {
            bool isHisOwn = !session.BettingConfigured;
            double paidAt = Clock.UnscaledTime;
            var payment = context.Stake.TryPay(context.EntryFee);
            while (!payment.IsCompleted && context.IsHere) yield return Wait.NextFrame;
            if (!context.IsHere) // no race waits for long until a server answers
            {
                if (!context.IsLeaving) InfoToast.Show(isHisOwn ? NotOpened : NoLongerOpen, OnlineEventUIController.ReadFor);
                yield break;
            }
            if (!session.BettingConfigured) // if he can't come in himself, it is gone at once
                session.ConfigureBetting(context.Stake.Pot, context.EntryFee, context.Definition.BetIncrement);
            if (!payment.Result || context.IsLeaving) yield break;
            if (Clock.UnscaledTime - paidAt > RaceSessionInstance.JoinTimeoutSeconds) // he does something else by now, and has his entry back
            {
                InfoToast.Show(isHisOwn ? NotOpened : NetworkConnectionManager.CannotJoin, OnlineEventUIController.ReadFor);
                yield break;
            }
            session.RequestJoinLobby();
            double asked = Clock.UnscaledTime;
            while (!context.IsLocalParticipant)
            {
                if (context.IsLeaving || context.IsRacing) yield break; // it began while he asked
                if (RoomRunner.IsCutOff) asked = Clock.UnscaledTime; // nobody has heard him yet
                if (!context.IsHere || Clock.UnscaledTime - asked > RaceSessionInstance.JoinTimeoutSeconds)
                {
                    GiveUp(context);
                    yield break;
                }
                yield return Wait.NextFrame;
            }
            ShowLobby(context);
            var staging = StartLocalParticipantStaging(context);
            double nextLook = 0, cameAt = Clock.UnscaledTime;
            while (context.IsLocalParticipant && session.SessionState == RaceSessionState.Waiting)
            {
                if (!session.HasStateAuthority && Clock.UnscaledTime - cameAt > longestLobbySeconds)
                {
                    GiveUp(context);
                    yield break;
                }
                if (staging.IsCompleted && Clock.UnscaledTime >= nextLook)
                {
                    nextLook = Clock.UnscaledTime + StagesAgainAfter;
                    bool isOnGrid = staging.Result && context.Car != null && context.Car == VehicleManager.UsedInstance; // he may change cars meanwhile
                    if (staging.Result && context.Car == null && VehicleManager.UsedInstance == null) RequestExit(); // its owner has taken it back
                    session.RequestSetParticipantReady(isOnGrid);
                    if (isOnGrid) IntangibilityUtility.RequestPhaseFor(context.Car!, StagedGhostSeconds, GhostGrace);
                    else staging = StartLocalParticipantStaging(context);
                }
                context.Stake.Follow(BetOf(context));
                yield return Wait.NextFrame;
            }
            if (!context.IsLocalParticipant && !context.IsLeaving && !context.IsRacing && RoomRunner.IsRunning)
                InfoToast.Show("You lost the connection."); // so the room missed him
            bool hasCar = context.Car != null && context.Car == VehicleManager.UsedInstance; // its owner may just have taken it back
            if (!context.IsLocalParticipant || context.IsLeaving || !hasCar) yield break; // with his money
            foreach (var driver in session.GetParticipantSnapshot())
                context.Racers[driver.PlayerRef] = (RoomRunner.UserIdOf(driver.PlayerRef), RoomRunner.NameOf(driver.PlayerRef, "Somebody"));
            if (context.IsRacing)
                context.Stake.Follow(BetOf(context), isClosed: true,
                    [.. context.Racers.Values.Select(static racer => racer.UserId).Where(static user => user.Length > 0)]);

            BeginRace(context);
            for (int shown = int.MaxValue; context.IsLocalParticipant && SecondsToStart(context) is > 0 and var left;)
            {
                CountdownRemaining = left;
                if (Maths.CeilToInt(left) != shown)
                {
                    shown = Maths.CeilToInt(left);
                    CountdownUpdated?.Invoke(left);
                }
                yield return Wait.NextFrame;
            }
            if (!context.IsLocalParticipant) yield break;
            Go(context);
            while (context.IsLocalParticipant && !(IsDecided(context) && HasJudgedAll(context)))
            {
                if (context.HasFinished && SecondsIn(context) > context.OwnTime + PlacedWithin && !InfoToast.IsSeen)
                    InfoToast.Show(Waits, GetRaceDuration(session, context.OwnTime)); // once more, if something else was said meanwhile
                JudgeFinishes(context);
                IsFinishHeard = session.HasHeardFinish;
                if (session.FinalOutcomeCount > 0 && context.UsedPot && HasJudgedAll(context)) NameWinner(context);
                yield return Wait.NextFrame;
            }
        }
        finally
        {
            CleanupContext(context);
        }
    }

    static void GiveUp(SessionContext context)
    {
        if (context.IsHere) context.NetworkSession.GiveUp();
        InfoToast.Show(NoLongerOpen, OnlineEventUIController.ReadFor);
    }

    static float SecondsToStart(SessionContext context) =>
        MathF.Min(context.NetworkSession.SecondsToStart, context.NetworkSession.preRaceCountdownSeconds + StartsWithin - SecondsIn(context));

    static float SecondsIn(SessionContext context) => (float)(Clock.UnscaledTime - context.BeganAt);

    /// <summary>He has finished, the last one should be home as well, and still nobody says who has won.</summary>
    bool IsOverdue(SessionContext context) =>
        context.HasFinished && SecondsIn(context) > GetRaceDuration(context.NetworkSession, context.OwnTime) + HeirJudgesWithin;

    /// <summary>A result counts as soon as the room has it, also for whoever gives out the places: others do so when his line has broken.</summary>
    bool IsDecided(SessionContext context)
    {
        var session = context.NetworkSession;
        return session.NetworkedObject.IsTold
            && (session.IsOver || session.TryGetFinalOutcome(RoomRunner.LocalPlayer, out _) || IsOverdue(context));
    }

    static int BetOf(SessionContext context) => context.NetworkSession.bettingState.GetPlayerBet(RoomRunner.LocalPlayer);

    void ShowLobby(SessionContext context)
    {
        if (EventStateController.Instance is { } events) events.SetLobbyVisibility(context.EventSession, true);
        if (Screens != null) Screens.ApplyTrackedSession(context.Binding, context.NetworkSession);
    }

    /// <summary>Onto the player's own place of the grid, where the car is held until the start.</summary>
    static async Task<bool> StartLocalParticipantStaging(SessionContext context)
    {
        if (context.Car != null) context.Car.SetRaceStagingHold(false);
        context.Car = VehicleManager.UsedInstance;
        if (context.Car == null) return false;
        context.Car.SetRaceStagingHold(true);
        int slot = context.NetworkSession.FindSlot(RoomRunner.LocalPlayer);
        if (!context.Binding.TryGetStartWorldPoseForIndex(slot, out var place, out var rotation)) return false;
        return await TeleportManager.TeleportVehicleToGroundedPoseWorldAsync(context.Car, place, rotation, MotionSync.TeleportMotionPolicy.Zero,
            StagedGhostSeconds, lockXZ: true, context: VehicleTeleportContext.TakesStart,
            isWanted: () => context.IsLocalParticipant && !context.IsLeaving);
    }

    void BeginRace(SessionContext context)
    {
        context.BeganAt = Clock.UnscaledTime;
        if (context.Car != null) context.Car.carManager.carValuesManager.FillNitro();
        (context.HasBegun, context.UsedPot, context.Drivers) = (true, context.NetworkSession.BettingEnabled, context.NetworkSession.RaceParticipantCount);
        context.NetworkSession.RequestSetParticipantState(RaceParticipantState.Active);
        (HasCountdown, CountdownRemaining, IsLocalExitButtonAvailable) = (true, 0, true); // before the screens ask: no time runs yet
        if (EventStateController.Instance is { } events)
        {
            events.ActivateScene(context.EventSession);
            events.NotifySessionActivated(context.EventSession);
        }
        MotionSync.ShowsPresent = true; // a finish is decided by bumpers
        OnSessionAttached(context, EnsureManifest(context.Binding));
        CourseSite.ShowStart(context.Binding, isOpen: false);
        ShowLine(context);
        if (Screens != null) Screens.HideAll();
    }

    void ShowLine(SessionContext context)
    {
        context.Line = context.Binding.GroupRoot!.FindInChildren<CourseRoadLineRenderer>();
        if (context.Line == null) return;
        context.Line.Object.SetActive(true);
        progress = new(context.Line, context.Line.Transform);
    }

    protected override void Frame()
    {
        if (Context is { HasBegun: true, HasFinished: false, IsLeaving: false, IsHere: true } context && context.Car == null)
        {
            context.HasLostCar = true; // taken back by its owner, or over by somebody else while the line was broken
            RequestExit(); // or the others would wait for him
        }
        if (progress is not null && Context is { Car: var car, HasFinished: var isHome, IsLeaving: false } && car != null
            && progress.Track(car.Transform.Position, car.vehicleRigidbody.Velocity) && !isHome) EventRaceCheckpoint.TellOfStraying();
    }

    void Go(SessionContext context)
    {
        (HasCountdown, CountdownRemaining) = (false, 0);
        CountdownUpdated?.Invoke(0);
        CountdownFinished?.Invoke();
        CourseSite.ShowStart(context.Binding, isOpen: true);
        if (context.Car != null)
        {
            context.Car.SetRaceStagingHold(false);
            IntangibilityUtility.RequestPhaseFor(context.Car, StartGhostSeconds, GhostGrace);
        }
        OnRaceBegan(context);
    }

    /// <summary>From here on nothing that the player does changes his place, and his car bars nobody the way to the line.</summary>
    protected static void CrossFinishLine(SessionContext context)
    {
        (context.HasFinished, context.OwnTime, IsLocalExitButtonAvailable) = (true, SecondsIn(context), false);
        context.NetworkSession.PassThrough(context.Car);
    }
}
