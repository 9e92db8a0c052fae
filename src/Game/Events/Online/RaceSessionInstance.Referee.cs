using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

// What the peer decides who holds the race: start, places, end.
public sealed partial class RaceSessionInstance
{
    const float PlaceSettlesAfter = 0.5f; // s in which an earlier finish may still be on its way
    const float WaitsForSilent = 16; // s; the room has missed them by then
    const float Halt = 0.5f; // s; no ordinary frame takes so long
    const float ListensFor = 1.5f; // s; what the last holder did not hear, or this one while he was cut off, is said again by then

    public int minimumParticipantsToStart = 2;
    public float lobbyCountdownSeconds = 10, minCountdownAfterJoinSeconds = 5, minCountdownAfterBetSeconds = 3, preRaceCountdownSeconds = 3;
    public float unclaimedSeconds = 10; // whoever asked for the race has gone
    public float forgottenAfterSeconds = 24 * 60; // from the second driver on; the last one to finish has 20 minutes
    public int cleanupDelayTicks = 35 * 60; // also whose line broke at the finish has read the result by then; nobody else waits for that

    int unclaimedUntil; // or nobody could ever race here again
    int settledFrom, refereedAt; // ticks
    int waitedUntil; // tick, as this peer saw it: whoever holds the race may write any

    void Referee()
    {
        bool stoodStill = RoomRunner.CurrentTick > refereedAt + SecondsToTicks(Halt); // what came meanwhile is heard before the cars are where they are
        if (RoomRunner.IsCutOff || refereedAt > 0 && stoodStill) ListenFirst();
        refereedAt = RoomRunner.CurrentTick;
        CleanupExpiredInvites();
        if (IsOver ? HasReachedTerminalDelay : IsDeserted) RoomRunner.Despawn(NetworkedObject);
        else if (SessionState == RaceSessionState.Waiting) MaybeStartRace();
        else if (SessionState == RaceSessionState.Active) WatchRace();
    }

    void ListenFirst() => settledFrom = RoomRunner.CurrentTick + SecondsToTicks(ListensFor);

    /// <summary>Whoever holds it does not start or end it: nobody else waits for that.</summary>
    bool IsForgotten => RoomRunner.CurrentTick > waitedUntil + SecondsToTicks(forgottenAfterSeconds);

    bool HasReachedTerminalDelay => RoomRunner.CurrentTick - TerminalStateTick >= cleanupDelayTicks;

    /// <summary>It is about to go.</summary>
    internal bool IsDeserted => SessionState == RaceSessionState.Waiting && ParticipantCount == 0 && PendingInvites.Count == 0
        && (BettingConfigured || RoomRunner.CurrentTick >= unclaimedUntil);

    // ---- the start

    void MaybeStartRace()
    {
        if (CountRaceParticipants() < Math.Max(minimumParticipantsToStart, 1)) LobbyCountdownEndTick = 0;
        else if (LobbyCountdownEndTick == 0) LobbyCountdownEndTick = RoomRunner.CurrentTick + SecondsToTicks(lobbyCountdownSeconds);
        else if (HasSilentRacer && RoomRunner.CurrentTick < LobbyCountdownEndTick + SecondsToTicks(WaitsForSilent)) return; // he would start behind the others
        else if (RoomRunner.CurrentTick >= Math.Max(LobbyCountdownEndTick, settledFrom)) StartRace(); // not with somebody who has left meanwhile
    }

    int CountRaceParticipants()
    {
        int count = 0;
        foreach (var driver in ParticipantSlots)
            if (driver.Occupied && driver.IsReady) count++;
        return count;
    }

    /// <summary>Whoever came or raised last has a moment to look at it.</summary>
    internal void KeepCountdownOpen(float seconds)
    {
        if (LobbyCountdownEndTick > 0) LobbyCountdownEndTick = Math.Max(LobbyCountdownEndTick, RoomRunner.CurrentTick + SecondsToTicks(seconds));
    }

    void StartRace()
    {
        foreach (var driver in ParticipantSlots)
            if (driver.Occupied && !driver.IsReady) RemoveParticipantFully(driver.PlayerRef);
        (RaceParticipantCount, LobbyCountdownEndTick) = (ParticipantCount, 0);
        RaceStartTick = RoomRunner.CurrentTick + SecondsToTicks(preRaceCountdownSeconds);
        SetEnd();
        SessionState = RaceSessionState.Active;
    }

    void SetEnd()
    {
        float? firstFinish = FinalResultCount > 0 ? FinalResults[0].FinishTime : null;
        if (OnlineRaceEventManager.TryResolveManager(Mode, out var manager))
            RaceEndTick = RaceStartTick + SecondsToTicks(manager.GetRaceDuration(this, firstFinish));
    }

    // ---- the race

    /// <summary>His own game tells that he drives, or that he has left.</summary>
    void ApplyParticipantState(PlayerRef player, RaceParticipantState state)
    {
        int slot = FindSlot(player);
        if (slot < 0) return;
        if (state == RaceParticipantState.LeftRace)
        {
            RemoveParticipantFully(player);
            if (SessionState == RaceSessionState.Waiting && ParticipantCount == 0) PendingInvites.Clear(); // nobody is there to be joined
            if (player == RoomRunner.LocalPlayer) HandLobbyOn();
        }
        else if (state == RaceParticipantState.Active && SessionState == RaceSessionState.Active
            && ParticipantSlots[slot].State == RaceParticipantState.Waiting)
        {
            ParticipantSlots[slot] = ParticipantSlots[slot] with { State = state };
        }
    }

    void UpdateFinishScore(PlayerRef player, float finishTime, int score)
    {
        if (SessionState != RaceSessionState.Active || !TryGetParticipant(player, out var driver) || driver.HasFinished || finishTime <= 0) return;
        if (OnlineRaceEventManager.TryResolveManager(Mode, out var manager) && !manager.CanHaveFinished(this, player, finishTime)) return;
        if (finishTime > (RaceEndTick - RaceStartTick) * RoomRunner.TickLength) return; // the time was up, though nobody was here to say so
        ParticipantSlots[FindSlot(player)] = driver with { State = RaceParticipantState.Results, HasFinished = true, FinishTime = finishTime };
        AddFinalResult(player, finishTime, score, hasFinished: true);
        SetEnd();
        settledFrom = Math.Max(settledFrom, RoomRunner.CurrentTick + SecondsToTicks(PlaceSettlesAfter)); // he may still be listening for longer
    }

    void AddFinalResult(PlayerRef player, float finishTime, int score, bool hasFinished)
    {
        if (FinalResultCount == FinalResults.Length) return; // whoever held the race before wrote what he liked
        FinalResults[FinalResultCount] = new() { PlayerRef = player, FinishTime = finishTime, Score = score, HasFinished = hasFinished };
        FinalResultCount++;
    }

    void WatchRace()
    {
        if (ParticipantCount == 0 && FinalResultCount == 0) End(RaceSessionState.Aborted);
        if (HasSilentRacer && RoomRunner.CurrentTick < LastMoment + SecondsToTicks(WaitsForSilent)) ListenFirst();
        if (SessionState != RaceSessionState.Active || RoomRunner.CurrentTick < settledFrom) return;
        bool isOver = !HasPendingRacers || IsTimeUp;
        if (isOver) CaptureRemainingResults();
        if (OnlineRaceEventManager.TryResolveManager(Mode, out var manager)) manager.PublishFinalOutcomesIfAuthority(this);
        if (isOver) End(RaceSessionState.Completed);
    }

    /// <summary>Also for whoever came in at the last moment, and whose word was still on its way.</summary>
    internal bool IsTimeUp => RoomRunner.CurrentTick >= RaceEndTick + SecondsToTicks(PlaceSettlesAfter);

    /// <summary>Somebody has not finished yet.</summary>
    internal bool HasPendingRacers => HasPendingRacersBut(default);

    internal bool HasPendingRacersBut(PlayerRef one)
    {
        foreach (var driver in ParticipantSlots)
            if (driver.Occupied && !driver.HasFinished && driver.PlayerRef != one) return true;
        return false;
    }

    /// <summary>Until which somebody may have finished before the others, or in time at all.</summary>
    int LastMoment => IsTimeUp ? RaceEndTick
        : RaceStartTick + SecondsToTicks(FinalResults.ToArray().Take(FinalResultCount).DefaultIfEmpty().Max(static result => result.FinishTime));

    /// <summary>Somebody's line is broken: if he has finished, nobody could hear it.</summary>
    bool HasSilentRacer
    {
        get
        {
            foreach (var driver in ParticipantSlots)
                if (driver.Occupied && !driver.HasFinished && CharacterManager.FindByPlayerRef(driver.PlayerRef) is var person && person != null
                    && person.currentVehicle is var car && car != null && car.carManager.motionSync.IsSilent) return true;
            return false;
        }
    }

    /// <summary>Also of those who never saw the finish.</summary>
    void CaptureRemainingResults()
    {
        foreach (var driver in ParticipantSlots)
            if (driver.Occupied && !driver.HasFinished) AddFinalResult(driver.PlayerRef, 0, 0, hasFinished: false);
    }

    internal void SetFinalOutcome(PlayerRef player, int placement)
    {
        if (FinalOutcomeCount == FinalOutcomes.Length) return;
        if (placement == 1) CountOnlyWhoRaced();
        var result = placement == 1 ? RaceOutcomeResult.Win : RaceOutcomeResult.Loss;
        FinalOutcomes[FinalOutcomeCount] = new() { PlayerRef = player, Result = result, Placement = placement, TotalParticipants = RaceParticipantCount };
        FinalOutcomeCount++;
        int slot = FindSlot(player);
        if (slot >= 0) ParticipantSlots[slot] = ParticipantSlots[slot] with { State = RaceParticipantState.Completed };
    }

    /// <summary>The room has not missed everybody yet whose game was ended in the lobby.</summary>
    void CountOnlyWhoRaced()
    {
        foreach (var driver in ParticipantSlots)
            if (driver.Occupied && driver.State == RaceParticipantState.Waiting) bettingState.RemovePlayerBet(driver.PlayerRef);
    }

    void End(RaceSessionState state)
    {
        TerminalStateTick = RoomRunner.CurrentTick;
        SessionState = state;
    }
}
