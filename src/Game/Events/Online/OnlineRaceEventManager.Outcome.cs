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

// The end of a race: who was how good, and what it is worth.
public abstract partial class OnlineRaceEventManager
{
    /// <summary>How a race went for the local player.</summary>
    /// <param name="Placement">0 without one</param>
    /// <param name="HasLeft">by his own wish; otherwise the race left him</param>
    public readonly record struct OnlineRaceOutcome(RaceOutcomeResult Result, int Placement, int TotalParticipants, Reward Reward, bool HasLeft = false)
    {
        /// <summary>The time ran out before anybody saw the finish, or he was the last to leave.</summary>
        public bool HasNoWinner { get; init; }

        /// <summary>Somebody was home before he left: the pot is gone.</summary>
        public bool HasLostPot { get; init; }

        /// <summary>Others were home, and the time for the rest ran out before he was: his place is the last and earns nothing.</summary>
        public bool IsTooLate { get; init; }

        /// <summary>Where points decide: his own and the best of the others, most first.</summary>
        public (string Name, int Points)[]? Points { get; init; }

        /// <summary>The sea took his car, and he was brought back to land.</summary>
        public bool HasSunk { get; init; }

        /// <summary>A borrowed one, without which the race was over for him.</summary>
        public string? WhyCarIsGone { get; init; }

        /// <summary>Cash of his own that he has back then.</summary>
        public int ReturnedStake { get; init; }

        /// <summary>From which the server may still have to pay him.</summary>
        public string? Pot { get; init; }

        /// <summary>Others know who has won, or nobody will.</summary>
        public bool IsOpen => Placement == 0 && !HasNoWinner;
        public bool HasBrokenOff => IsOpen && !HasLeft && !HasSunk;
    }

    const float FastestCar = 150, NearTheLine = 150; // m/s; m
    const float HearsTheRestWithin = 2; // s, whose line was broken

    /// <summary>Otherwise whoever comes in later may still be better.</summary>
    protected virtual bool IsWonAtTheLine => true;

    readonly List<RaceResultEntry> _resultBuffer = new(RaceSessionTracker.MaxDrivers);

    // ---- for everybody, on the peer that holds the race

    /// <summary>Among those who have finished.</summary>
    protected abstract RaceResultEntry FindBest(List<RaceResultEntry> results);

    /// <summary>Gives a place to whoever has come in since the last time. Whoever did not finish is last.</summary>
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

    /// <summary>Of those who have no place yet. Whoever has finished may have gone since.</summary>
    void CollectResults(RaceSessionInstance session, bool haveFinished)
    {
        _resultBuffer.Clear();
        for (int i = 0; i < session.FinalResultCount; i++)
            if (session.FinalResults[i] is { PlayerRef.IsNone: false } result && result.HasFinished == haveFinished
                && !session.TryGetFinalOutcome(result.PlayerRef, out _)) _resultBuffer.Add(result);
    }

    /// <summary>
    /// Everybody times himself, so his word is measured: after the start, no faster than any car, and no further from the line
    /// than he can be since.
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

    /// <summary>Metres straight from gate to gate, all laps.</summary>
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

    /// <summary>s; whoever is not home by then has lost. Asked again when somebody has finished.</summary>
    /// <param name="firstFinish">s; null while nobody is home</param>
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
        if (context.IsHere) context.NetworkSession.RequestSetParticipantState(RaceParticipantState.LeftRace); // free for the next race
        bool isKnown = context.Outcome.Result != RaceOutcomeResult.Unknown;
        if (!context.HasBegun && !context.IsLeaving && context.IsRacing) InfoToast.Show("Race is on"); // without him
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

    /// <summary>The winner takes the pot; without one, each place has its reward, for whoever came to the finish.</summary>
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

    /// <summary>The room, his line or he himself has gone before the places were known, but nobody who has come to the finish is worse than last.</summary>
    static Reward LeastReward(SessionContext context) =>
        context is { HasFinished: true, UsedPot: false } ? context.Definition.ResolvePlacementReward(context.Drivers) : default;

    /// <summary>
    /// Whoever holds the race may say anything, so each looks whether a driver can have been at the line: at once, for he may travel while others still drive.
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

    /// <summary>Whose line was broken over the finish is still shown where it broke for a moment.</summary>
    static bool LooksAgain(SessionContext context)
    {
        if (context.Doubted != context.JudgedResults)
            (context.Doubted, context.DoubtedUntil) = (context.JudgedResults, Clock.UnscaledTime + HearsTheRestWithin);
        return Clock.UnscaledTime < context.DoubtedUntil;
    }

    /// <summary>Whoever is still looked at may have won the pot.</summary>
    bool HasJudgedAll(SessionContext context)
    {
        JudgeFinishes(context);
        return !context.UsedPot || context.JudgedResults >= Math.Min(context.NetworkSession.FinalResultCount, RaceSessionTracker.MaxDrivers);
    }

    /// <summary>He came in while this player's line was broken, and has left since: nobody can look any more where he was.</summary>
    static bool WasMissed(SessionContext context, RaceResultEntry result) => !RoomRunner.IsHere(result.PlayerRef)
        && result.FinishTime < context.CutOffUntil && RaceTime(context.NetworkSession) < context.CutOffUntil + HearsTheRestWithin;

    /// <summary>So that the winner gets the pot.</summary>
    void NameWinner(SessionContext context)
    {
        if (context.Stake.HasSpoken || !context.IsHere) return;
        var winner = context.NetworkSession.Winner;
        if (winner.IsNone || !context.NetworkSession.NetworkedObject.IsTold) return;
        context.Stake.NameWinner(context.SeenAtTheLine.Exists(seen => seen.PlayerRef == winner) ? context.Racers.GetValueOrDefault(winner).UserId ?? "" : "");
    }

    /// <summary>Whoever goes before the places are known has seen who was first. The others may have a broken line, or never come home.</summary>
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
