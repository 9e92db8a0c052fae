using System.Numerics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Progression;
using Kestrava.Game.Vehicles.Sync;
using static Kestrava.Game.Events.Online.RaceSessionInstance;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

// The end of a race: ranking, rewards and stakes.
public abstract partial class OnlineRaceEventManager
{
    /// <summary>How a race went for the local player.</summary>
    /// <param name="Placement">0 if the player was not placed</param>
    /// <param name="HasLeft">the player chose to leave; otherwise the race ended for them for another reason</param>
    public readonly record struct OnlineRaceOutcome(RaceOutcomeResult Result, int Placement, int TotalParticipants, Reward Reward, bool HasLeft = false)
    {
        /// <summary>The time limit passed before anyone finished, or all drivers left.</summary>
        public bool HasNoWinner { get; init; }

        /// <summary>Someone else had already won when the player left, so the stake is lost.</summary>
        public bool HasLostPot { get; init; }

        /// <summary>The time limit passed after others had finished: the player is placed last and earns nothing.</summary>
        public bool IsTooLate { get; init; }

        /// <summary>In races decided by points: those of the player and of the best rival, highest first.</summary>
        public (string Name, int Points)[]? Points { get; init; }

        /// <summary>The car sank, and the player was brought back to land.</summary>
        public bool HasSunk { get; init; }

        /// <summary>Why a borrowed car was taken back, which ended the race for the player.</summary>
        public string? WhyCarIsGone { get; init; }

        /// <summary>The player's own cash that is refunded if nobody wins.</summary>
        public int ReturnedStake { get; init; }

        /// <summary>The pot from which the server may still have to pay the player.</summary>
        public string? Pot { get; init; }

        /// <summary>The race may have a winner, but this player's game does not know the ranking.</summary>
        public bool IsOpen => Placement == 0 && !HasNoWinner;
        public bool HasBrokenOff => IsOpen && !HasLeft && !HasSunk;
    }

    const float FastestCar = 150, NearTheLine = 150; // m/s; m
    const float HearsTheRestWithin = 2; // s for missed messages to arrive after an interrupted connection

    /// <summary>Whether the first to finish wins. If points decide, a later finisher may still be better.</summary>
    protected virtual bool IsWonAtTheLine => true;

    readonly List<RaceResultEntry> _resultBuffer = new(RaceSessionTracker.MaxDrivers);

    // ---- for all racers, on the peer with authority over the race

    /// <summary>The best of those who have finished.</summary>
    protected abstract RaceResultEntry FindBest(List<RaceResultEntry> results);

    /// <summary>Places everyone who has finished since the last call. Drivers who did not finish are placed last.</summary>
    protected internal virtual void PublishFinalOutcomesIfAuthority(RaceSessionInstance session)
    {
        if (!session.HasStateAuthority) return;
        CollectResults(session, haveFinished: true);
        while (_resultBuffer.Count > 0)
        {
            var best = FindBest(_resultBuffer);
            _resultBuffer.Remove(best);
            session.SetFinalOutcome(best.PlayerRef, session.FinalOutcomeCount + 1);
        }
        CollectResults(session, haveFinished: false);
        foreach (var result in _resultBuffer) session.SetFinalOutcome(result.PlayerRef, Math.Max(session.RaceParticipantCount, 2));
    }

    /// <summary>Collects the results without a place, including those of drivers who have left since they finished.</summary>
    void CollectResults(RaceSessionInstance session, bool haveFinished)
    {
        _resultBuffer.Clear();
        for (int i = 0; i < session.FinalResultCount; i++)
            if (session.FinalResults[i] is { PlayerRef.IsNone: false } result && result.HasFinished == haveFinished
                && !session.TryGetFinalOutcome(result.PlayerRef, out _)) _resultBuffer.Add(result);
    }

    /// <summary>
    /// Each peer times its own player, so the reported time is checked: it must lie after the start, be no faster than any car, and the car must be no
    /// further from the line than it can have driven since.
    /// </summary>
    internal bool CanHaveFinished(RaceSessionInstance session, PlayerRef player, float finishTime)
    {
        float now = RaceTime(session);
        if (now < 0 || RaceSessionTracker.FindBinding(session.Mode, session.TrackKey) is not { } binding) return false;
        if (EnsureManifest(binding).Checkpoints is not [.., var line]) return true;
        var driver = CharacterManager.FindByPlayerRef(player);
        if (driver == null) return false;
        var place = (driver.currentVehicle is var car && car != null ? car.Transform : driver.Transform).Position;
        return finishTime >= FindLeastDistance(session) / FastestCar
            && Vector3.Distance(place, line.Transform.Position) <= NearTheLine + FastestCar * MathF.Max(now - finishTime, 0);
    }

    /// <summary>Metres in straight lines from gate to gate, over all laps.</summary>
    protected static float FindLeastDistance(RaceSessionInstance session)
    {
        if (RaceSessionTracker.FindBinding(session.Mode, session.TrackKey) is not { } binding) return 0;
        var course = EnsureManifest(binding);
        if (course.Checkpoints is not [var first, ..] gates) return 0;
        float lap = 0, toFirst = binding.DefaultStartPoints
            .Select(start => Vector3.Distance(start.Transform.Position, first.Transform.Position)).DefaultIfEmpty().Min();
        for (int i = 1; i < gates.Length; i++) lap += Vector3.Distance(gates[i - 1].Transform.Position, gates[i].Transform.Position);
        return toFirst + lap * course.Laps;
    }

    /// <summary>Time limit in seconds; drivers who have not finished by then have lost. Calculated again whenever someone finishes.</summary>
    /// <param name="firstFinish">s; null while nobody has finished</param>
    protected internal abstract float GetRaceDuration(RaceSessionInstance session, float? firstFinish);

    // ---- for the local player, however the race ended

    void CleanupContext(SessionContext context)
    {
        IsLocalExitButtonAvailable = IsFinishHeard = HasCountdown = false;
        InfoToast.Withdraw(Waits);
        if (context.Car != null) context.Car.SetRaceStagingHold(false);
        MotionSync.ShowsPresent = false;
        if (context.HasBegun) OnSessionDetached(context);
        if (context.Line != null) context.Line.Object.SetActive(false);
        progress = null;
        if (context.HasBegun) FinalizeOutcome(context);
        SettleStake(context);
        if (context.IsHere) context.NetworkSession.RequestSetParticipantState(RaceParticipantState.LeftRace); // frees the player for the next race
        bool isKnown = context.Outcome.Result != RaceOutcomeResult.Unknown;
        if (!context.HasBegun && !context.IsLeaving && context.IsRacing) InfoToast.Show("Race is on"); // it started without this player
        if (context.EventSession is { IsCompleted: false }) CompleteSession(context.EventSession, isKnown ? EventEndReason.Completed : EventEndReason.Aborted);
        if (Context == context) Context = null;
        if (Screens == null) return;
        if (isKnown) Screens.SetFinalResult(context.Binding, context.Outcome, context.UsedPot);
        else Screens.HideLobby(context.Binding);
    }

    void FinalizeOutcome(SessionContext context)
    {
        context.Outcome = DetermineOutcome(context);
        if (context.UsedPot && context.Outcome.Result == RaceOutcomeResult.Win)
            context.Stake.TakePot(RoomRunner.UserIdOf(RoomRunner.LocalPlayer), context.Outcome.Reward.Cash);
        else if (!context.Outcome.Reward.IsEmpty) context.Outcome.Reward.Apply();
        var kind = context.Binding.Mode switch
        {
            EventMode.OnlineDragRace => SkillStatType.DragWins,
            EventMode.OnlineDriftRace => SkillStatType.DriftRaceWins,
            _ => SkillStatType.SpeedRaceWins,
        };
        if (context.Outcome.Result == RaceOutcomeResult.Win) StatisticsTracker.AddRaceWin(kind, context.UsedPot);
        else if (context is { UsedPot: true, HasFinished: true, Outcome.IsOpen: true }) context.Stake.AwaitEnd(kind);
    }

    bool HasNoWinner(SessionContext context) =>
        context.NetworkSession.EndedWithoutWinner || context.NetworkSession.Winner.IsNone && IsOverdue(context);

    /// <summary>The winner takes the pot. In a race without one, each place has its reward, provided the driver finished.</summary>
    OnlineRaceOutcome DetermineOutcome(SessionContext context)
    {
        var unplaced = new OnlineRaceOutcome(RaceOutcomeResult.Loss, 0, 0, LeastReward(context), context.HasLeft)
        {
            HasSunk = context.HasSunk, WhyCarIsGone = context.WhyCarIsGone,
        };
        if (!context.IsHere) return unplaced with { HasLostPot = context.Stake.HasSpoken };
        string? pot = context.UsedPot ? context.Stake.Pot : null;
        if (HasNoWinner(context)) return unplaced with { HasNoWinner = true, ReturnedStake = context.Stake.Total, Pot = pot };
        if (!context.NetworkSession.NetworkedObject.IsTold || !context.NetworkSession.TryGetFinalOutcome(RoomRunner.LocalPlayer, out var place))
            return unplaced with { HasLostPot = !context.NetworkSession.Winner.IsNone };
        var reward = !context.UsedPot
            ? context.HasFinished ? context.Definition.ResolvePlacementReward(place.Placement) : default
            : place.Result == RaceOutcomeResult.Win ? new Reward(context.NetworkSession.bettingState.TotalPot, 0, 0, 0) : default;
        return new(place.Result, place.Placement, place.TotalParticipants, reward)
        {
            IsTooLate = !context.HasFinished, Pot = place.Result == RaceOutcomeResult.Win ? pot : null, Points = FindPoints(context),
        };
    }

    protected virtual (string Name, int Points)[]? FindPoints(SessionContext context) => null;

    /// <summary>
    /// For a player who finished, but left or lost the connection before the ranking was known: nobody who finishes is placed worse than last.
    /// </summary>
    static Reward LeastReward(SessionContext context) =>
        context is { HasFinished: true, UsedPot: false } ? context.Definition.ResolvePlacementReward(context.Drivers) : default;

    /// <summary>
    /// The peer with authority could publish any result, so each peer checks for itself whether a driver can have been at the line. It does so at once, as
    /// finishers may travel elsewhere while others still race.
    /// </summary>
    void JudgeFinishes(SessionContext context)
    {
        var session = context.NetworkSession;
        if (RoomRunner.IsCutOff) context.CutOffUntil = RaceTime(session);
        context.IsLast = context.JudgedResults >= session.FinalResultCount
            && !session.HasPendingRacersBut(context.HasFinished ? default : RoomRunner.LocalPlayer);
        if (!session.NetworkedObject.IsTold) return;
        for (; context.JudgedResults < Math.Min(session.FinalResultCount, RaceSessionTracker.MaxDrivers); context.JudgedResults++)
        {
            var result = session.FinalResults[context.JudgedResults];
            bool wasThere = result.HasFinished && (WasMissed(context, result) || CanHaveFinished(session, result.PlayerRef, result.FinishTime));
            if (result.HasFinished && !wasThere && LooksAgain(context)) return;
            if (wasThere) context.SeenAtTheLine.Add(result);
        }
    }

    /// <summary>A car whose connection broke near the finish is still shown where it was last heard of, so its result is checked again for a moment.</summary>
    static bool LooksAgain(SessionContext context)
    {
        if (context.Doubted != context.JudgedResults)
            (context.Doubted, context.DoubtedUntil) = (context.JudgedResults, Clock.UnscaledTime + HearsTheRestWithin);
        return Clock.UnscaledTime < context.DoubtedUntil;
    }

    /// <summary>In a race for a pot every result must be checked first: one still in doubt may be the winner's.</summary>
    bool HasJudgedAll(SessionContext context)
    {
        JudgeFinishes(context);
        return !context.UsedPot || context.JudgedResults >= Math.Min(context.NetworkSession.FinalResultCount, RaceSessionTracker.MaxDrivers);
    }

    /// <summary>The driver finished while this player's connection was down and has left since, so their position can no longer be checked.</summary>
    static bool WasMissed(SessionContext context, RaceResultEntry result) => !RoomRunner.IsHere(result.PlayerRef)
        && result.FinishTime < context.CutOffUntil && RaceTime(context.NetworkSession) < context.CutOffUntil + HearsTheRestWithin;

    /// <summary>Tells the server who won, so that it pays the pot to them.</summary>
    void NameWinner(SessionContext context)
    {
        if (context.Stake.HasSpoken || !context.IsHere) return;
        var winner = context.NetworkSession.Winner;
        if (winner.IsNone || !context.NetworkSession.NetworkedObject.IsTold) return;
        context.Stake.NameWinner(context.SeenAtTheLine.Exists(seen => seen.PlayerRef == winner) ? context.Racers.GetValueOrDefault(winner).UserId ?? "" : "");
    }

    /// <summary>
    /// A player who leaves before the ranking is known still names the first finisher they saw. The others may have lost the connection, or may never
    /// finish.
    /// </summary>
    void NameFirst(SessionContext context)
    {
        if (context.SeenAtTheLine.Count == 0 || !IsWonAtTheLine && !context.IsLast) return;
        if (context.Racers.GetValueOrDefault(FindBest(context.SeenAtTheLine).PlayerRef).UserId is { Length: > 0 } first) context.Stake.NameWinner(first);
    }

    /// <summary>Money is in the pot or in the wallet, never in both and never in neither.</summary>
    void SettleStake(SessionContext context)
    {
        if (context.HasBegun && !context.IsHere)
        {
            NameFirst(context);
            context.Stake.LeaveToServer();
        }
        else if (context.HasBegun && !HasNoWinner(context))
        {
            if (HasJudgedAll(context))
            {
                NameWinner(context);
                NameFirst(context);
            }
            context.Stake.LeaveInPot();
        }
        else context.Stake.GiveBackAll();
    }
}
