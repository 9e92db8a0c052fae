using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

// Runs on the peer that has authority over the race: start, ranking and end.
public sealed partial class RaceSessionInstance
{
    const float PlaceSettlesAfter = 0.5f; // s; an earlier finish may still be on its way
    const float WaitsForSilent = 16; // s for drivers whose connection is down; by then the room has removed them
    const float Halt = 0.5f; // s; a longer gap between two frames means this game was suspended
    const float ListensFor = 1.5f; // s; by then the others have repeated what the previous authority, or this peer while cut off, did not receive

    public int minimumParticipantsToStart = 2;
    public float lobbyCountdownSeconds = 10, minCountdownAfterJoinSeconds = 5, minCountdownAfterBetSeconds = 3, preRaceCountdownSeconds = 3;
    public float unclaimedSeconds = 10; // then a race whose creator has left before opening it is removed
    public float forgottenAfterSeconds = 24 * 60; // from the second driver on; the slowest race takes 20 minutes
    public int cleanupDelayTicks = 35 * 60; // drivers who lost the connection at the finish can still read the result; the next race does not wait for this

    int unclaimedUntil; // otherwise an abandoned lobby would block this event for ever
    int settledFrom, refereedAt; // ticks
    int waitedUntil; // tick, as seen by this peer: the replicated ones cannot be trusted

    void Referee()
    {
        bool stoodStill = RoomRunner.CurrentTick > refereedAt + SecondsToTicks(Halt); // queued messages are processed before the cars have moved on
        if (RoomRunner.IsCutOff || refereedAt > 0 && stoodStill) ListenFirst();
        refereedAt = RoomRunner.CurrentTick;
        CleanupExpiredInvites();
        if (IsOver ? HasReachedTerminalDelay : IsDeserted) RoomRunner.Despawn(NetworkedObject);
        else if (SessionState == RaceSessionState.Waiting) MaybeStartRace();
        else if (SessionState == RaceSessionState.Active) WatchRace();
    }

    void ListenFirst() => settledFrom = RoomRunner.CurrentTick + SecondsToTicks(ListensFor);

    /// <summary>The peer with authority neither starts nor ends the race, so the others stop waiting for it.</summary>
    bool IsForgotten => RoomRunner.CurrentTick > waitedUntil + SecondsToTicks(forgottenAfterSeconds);

    bool HasReachedTerminalDelay => RoomRunner.CurrentTick - TerminalStateTick >= cleanupDelayTicks;

    /// <summary>An empty lobby, about to be removed.</summary>
    internal bool IsDeserted => SessionState == RaceSessionState.Waiting && ParticipantCount == 0 && PendingInvites.Count == 0
        && (BettingConfigured || RoomRunner.CurrentTick >= unclaimedUntil);

    // ---- the start

    void MaybeStartRace()
    {
        if (CountRaceParticipants() < Math.Max(minimumParticipantsToStart, 1)) LobbyCountdownEndTick = 0;
        else if (LobbyCountdownEndTick == 0) LobbyCountdownEndTick = RoomRunner.CurrentTick + SecondsToTicks(lobbyCountdownSeconds);
        else if (HasSilentRacer && RoomRunner.CurrentTick < LobbyCountdownEndTick + SecondsToTicks(WaitsForSilent)) return; // the silent one would start late
        else if (RoomRunner.CurrentTick >= Math.Max(LobbyCountdownEndTick, settledFrom)) StartRace(); // news of a racer who just left may still be on its way
    }

    int CountRaceParticipants()
    {
        int count = 0;
        foreach (var driver in ParticipantSlots)
            if (driver.Occupied && driver.IsReady) count++;
        return count;
    }

    /// <summary>Gives everyone time to react after a player joins or the bet is raised.</summary>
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

    /// <summary>Called by a racer's own game when it starts driving or leaves.</summary>
    void ApplyParticipantState(PlayerRef player, RaceParticipantState state)
    {
        int slot = FindSlot(player);
        if (slot < 0) return;
        if (state == RaceParticipantState.LeftRace)
        {
            RemoveParticipantFully(player);
            if (SessionState == RaceSessionState.Waiting && ParticipantCount == 0) PendingInvites.Clear(); // the lobby is empty, so its invitations are void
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
        if (finishTime > (RaceEndTick - RaceStartTick) * RoomRunner.TickLength) return; // too late, though no peer was there to end the race
        ParticipantSlots[FindSlot(player)] = driver with { State = RaceParticipantState.Results, HasFinished = true, FinishTime = finishTime };
        AddFinalResult(player, finishTime, score, hasFinished: true);
        SetEnd();
        settledFrom = Math.Max(settledFrom, RoomRunner.CurrentTick + SecondsToTicks(PlaceSettlesAfter)); // a longer wait may already be set
    }

    void AddFinalResult(PlayerRef player, float finishTime, int score, bool hasFinished)
    {
        if (FinalResultCount == FinalResults.Length) return; // the previous authority may have replicated any count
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

    /// <summary>Allows for a finish at the last moment that is still on its way.</summary>
    internal bool IsTimeUp => RoomRunner.CurrentTick >= RaceEndTick + SecondsToTicks(PlaceSettlesAfter);

    /// <summary>Somebody has not finished yet.</summary>
    internal bool HasPendingRacers => HasPendingRacersBut(default);

    internal bool HasPendingRacersBut(PlayerRef one)
    {
        foreach (var driver in ParticipantSlots)
            if (driver.Occupied && !driver.HasFinished && driver.PlayerRef != one) return true;
        return false;
    }

    /// <summary>Latest tick at which a finish that is still unheard could change the ranking.</summary>
    int LastMoment => IsTimeUp ? RaceEndTick
        : RaceStartTick + SecondsToTicks(FinalResults.ToArray().Take(FinalResultCount).DefaultIfEmpty().Max(static result => result.FinishTime));

    /// <summary>A racer's connection is down: they may have finished without anyone hearing of it.</summary>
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

    /// <summary>Adds an entry for each driver who has not finished.</summary>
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

    /// <summary>Removes the stakes of drivers whose game ended in the lobby, and whom the room has not dropped yet.</summary>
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
