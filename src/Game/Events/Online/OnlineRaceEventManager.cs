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
/// The local player's side of one kind of online race: lobby, starting grid, checkpoints and reward. Who is ready, the ranking and the pot are decided by
/// the peer with authority over the race, see <see cref="RaceSessionInstance"/>.
/// </summary>
public abstract partial class OnlineRaceEventManager : EventManagerBase, IEventCountdownProvider, IEventExitRequestHandler
{
    const float StagesAgainAfter = 1; // s
    const float StagedGhostSeconds = 5; // outlasts the countdown, though renewed only in the lobby: a late car cannot push others off the grid
    internal const string NoLongerOpen = "This race is no longer open."; // already started, full, or its host has left
    internal const string NotOpened = "The race could not be opened. Please try again.";
    const float StartGhostSeconds = 5, GhostGrace = 0.15f; // s; cars on the grid that do not take part cannot block the racers
    const float StartsWithin = 1; // s; longest delay of the start beyond the countdown's own length
    const float HeirJudgesWithin = 30; // s for another peer to take over and publish the result; by then the room has dropped a crashed host
    const float PlacedWithin = 1; // s until a finisher is placed; longer only if someone's connection is down, or if points decide
    internal const string Waits = "Waiting for the other drivers"; // until the start, or the result

    /// <summary>Seconds after which a guest leaves a lobby that never starts. No countdown takes this long, however many players join or raise.</summary>
    public float longestLobbySeconds = 180;

    /// <summary>The local player's state in one race.</summary>
    protected sealed class SessionContext(EventSceneRegistry.Binding binding, RaceSessionInstance session)
    {
        public readonly EventSceneRegistry.Binding Binding = binding;
        public readonly RaceSessionInstance NetworkSession = session;
        public readonly RaceStake Stake = new();
        public EventSession? EventSession;
        public VehicleManager? Car;
        public CourseRoadLineRenderer? Line;
        public bool HasSunk, HasLostCar, HasBegun, HasFinished, UsedPot;
        public string? WhyCarIsGone; // set when its owner takes back a borrowed car
        public double? LeavesSince; // s
        public double BeganAt; // s by the local clock: the replicated start tick cannot be trusted
        public float OwnTime; // s from BeganAt to the finish
        public OnlineRaceOutcome Outcome;
        public readonly Dictionary<PlayerRef, (string UserId, string Name)> Racers = []; // kept here, as racers may leave before the ranking is known
        public readonly List<RaceResultEntry> SeenAtTheLine = [];
        public bool IsLast; // nobody else is still racing, and all other results have been checked
        public int JudgedResults, Drivers; // results checked so far; drivers on the grid
        public int Doubted = -1; // index of the result that is being checked again
        public double DoubtedUntil;
        public float CutOffUntil; // s since the start

        public IOnlineRaceDefinition Definition { get; } = ResolveDefinition(binding);
        public int EntryFee => Stake.Pot.Length > 0 ? Definition.BaseEntryFee : 0;
        public bool IsHere => NetworkSession != null && NetworkSession.HasSpawned;
        public bool IsLeaving => LeavesSince is not null;
        public bool HasLeft => IsLeaving && !HasLostCar; // by the player's own choice
        public bool IsLocalParticipant => IsHere && NetworkSession.FindSlot(RoomRunner.LocalPlayer) >= 0
            && !(Clock.UnscaledTime > LeavesSince + RaceSessionInstance.LeavesWithin);
        public bool IsRacing => IsHere && NetworkSession.SessionState == RaceSessionState.Active;
    }

    CourseProgressTracker? progress;

    event Action<float>? CountdownUpdated;
    event Action? CountdownFinished;

    protected SessionContext? Context { get; private set; }
    public RaceSessionInstance? Session => Context?.NetworkSession;

    /// <summary>True while the player takes part in a race of this kind, or is entering or leaving one.</summary>
    public bool IsBusy => Context is not null;

    /// <summary>Only while driving: the lobby has its own button, and leaving after the finish would only forfeit the player's place.</summary>
    public static bool IsLocalExitButtonAvailable { get; private set; }

    /// <summary>The player's finish has been recorded. Until then it is accepted only while their car is still near the line.</summary>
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

    // ---- the countdown, for the screens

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

    /// <summary>The course's checkpoints, in driving order.</summary>
    static EventCourseManifest EnsureManifest(EventSceneRegistry.Binding binding)
    {
        var group = binding.GroupRoot!;
        if (group.Get<CourseSite>() is var site && site != null) site.Lay();
        var course = group.Get<EventCourseManifest>() is var known && known != null ? known : group.Add<EventCourseManifest>();
        course.EnsureCachedElements();
        return course;
    }

    // ---- the whole race, from the local player's side

    IEnumerator<Wait> TakePart(SessionContext context)
    {
        var session = context.NetworkSession;
        try
        {
            bool isHisOwn = !session.BettingConfigured;
            double paidAt = Clock.UnscaledTime;
            var payment = context.Stake.TryPay(context.EntryFee);
            while (!payment.IsCompleted && context.IsHere) yield return Wait.NextFrame;
            if (!context.IsHere) // the race was removed while the payment was still being confirmed
            {
                if (!context.IsLeaving) InfoToast.Show(isHisOwn ? NotOpened : NoLongerOpen, OnlineEventUIController.ReadFor);
                yield break;
            }
            if (!session.BettingConfigured) // also if the payment failed: an open lobby without drivers is removed at once
                session.ConfigureBetting(context.Stake.Pot, context.EntryFee, context.Definition.BetIncrement);
            if (!payment.Result || context.IsLeaving) yield break;
            if (Clock.UnscaledTime - paidAt > RaceSessionInstance.JoinTimeoutSeconds) // too late to pull the player into a lobby; the fee is refunded
            {
                InfoToast.Show(isHisOwn ? NotOpened : NetworkConnectionManager.CannotJoin, OnlineEventUIController.ReadFor);
                yield break;
            }
            session.RequestJoinLobby();
            double asked = Clock.UnscaledTime;
            while (!context.IsLocalParticipant)
            {
                if (context.IsLeaving || context.IsRacing) yield break; // the race started before the request was answered
                if (RoomRunner.IsCutOff) asked = Clock.UnscaledTime; // the request cannot have arrived yet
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
                    bool isOnGrid = staging.Result && context.Car != null && context.Car == VehicleManager.UsedInstance; // the player may have changed cars
                    if (staging.Result && context.Car == null && VehicleManager.UsedInstance == null) RequestExit(); // its owner has taken back a borrowed car
                    session.RequestSetParticipantReady(isOnGrid);
                    if (isOnGrid) IntangibilityUtility.RequestPhaseFor(context.Car!, StagedGhostSeconds, GhostGrace);
                    else staging = StartLocalParticipantStaging(context);
                }
                context.Stake.Follow(BetOf(context));
                yield return Wait.NextFrame;
            }
            if (!context.IsLocalParticipant && !context.IsLeaving && !context.IsRacing && RoomRunner.IsRunning)
                InfoToast.Show("You lost the connection."); // long enough for the room to remove this player
            bool hasCar = context.Car != null && context.Car == VehicleManager.UsedInstance; // its owner may just have taken it back
            if (!context.IsLocalParticipant || context.IsLeaving || !hasCar) yield break; // the stake is refunded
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
                    InfoToast.Show(Waits, GetRaceDuration(session, context.OwnTime)); // shown again if another message has replaced it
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

    /// <summary>The player has finished, the time limit for all others has passed, and still no result has been published.</summary>
    bool IsOverdue(SessionContext context) =>
        context.HasFinished && SecondsIn(context) > GetRaceDuration(context.NetworkSession, context.OwnTime) + HeirJudgesWithin;

    /// <summary>
    /// A result counts only once the room has received it, even on the peer that decides the ranking: if that peer is cut off, another one decides instead.
    /// </summary>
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

    /// <summary>Moves the player's car to its place on the grid and holds it there until the start.</summary>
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
        (HasCountdown, CountdownRemaining, IsLocalExitButtonAvailable) = (true, 0, true); // set before the screens read them: no race time is running yet
        if (EventStateController.Instance is { } events)
        {
            events.ActivateScene(context.EventSession);
            events.NotifySessionActivated(context.EventSession);
        }
        MotionSync.ShowsPresent = true; // centimetres may decide the finish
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
            context.HasLostCar = true; // taken back by its owner, or taken over by another player while the connection was down
            RequestExit(); // otherwise the other racers would wait for this player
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

    /// <summary>From here on nothing the player does changes their result, and drivers still racing pass through their car.</summary>
    protected static void CrossFinishLine(SessionContext context)
    {
        (context.HasFinished, context.OwnTime, IsLocalExitButtonAvailable) = (true, SecondsIn(context), false);
        context.NetworkSession.PassThrough(context.Car);
    }
}
