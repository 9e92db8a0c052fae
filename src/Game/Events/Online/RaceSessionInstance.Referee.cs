using Kestrava.Engine.Rooms;
using Kestrava.Game.Events.Frame;

namespace Kestrava.Game.Events.Online;

// What the peer decides who holds the race: start, places, end.
public sealed partial class RaceSessionInstance
{
    const float PlaceSettlesAfter = 0.5f; // s in which an earlier finish may still be on its way
    const float SameTime = 0.01f;         // s
    const int CleanupDelayTicks = 180;    // everybody has read the result by then

    public int minimumParticipantsToStart = 2;
    public float lobbyCountdownSeconds = 10, minCountdownAfterJoinSeconds = 5, minCountdownAfterBetSeconds = 3, preRaceCountdownSeconds = 3;
    public float inviteLifetimeSeconds = 5;
    public float unclaimedSeconds = 10; // whoever asked for the race has gone

    int unclaimedUntil; // or nobody could ever race here again

    void Referee()
    {
        switch (SessionState)
        {
            case RaceSessionState.Waiting: WatchLobby(); break;
            case RaceSessionState.Active: WatchRace(); break;
            default:
                if (RoomRunner.CurrentTick - TerminalStateTick >= CleanupDelayTicks) RoomRunner.Despawn(NetworkedObject);
                break;
        }
    }

    // ---- the lobby

    void WatchLobby()
    {
        DropOldInvites();
        int ready = 0, drivers = 0;
        for (int i = 0; i < MaxDrivers; i++)
        {
            if (ParticipantSlots[i].PlayerRef.IsNone) continue;
            drivers++;
            if (ParticipantSlots[i].IsReady) ready++;
        }
        if (drivers == 0 && PendingInvites.Count == 0 && (BettingConfigured || RoomRunner.CurrentTick >= unclaimedUntil)) RoomRunner.Despawn(NetworkedObject);
        else if (ready < Math.Max(minimumParticipantsToStart, 1)) LobbyCountdownEndTick = 0;
        else if (LobbyCountdownEndTick == 0) LobbyCountdownEndTick = RoomRunner.CurrentTick + TicksOf(lobbyCountdownSeconds);
        else if (RoomRunner.CurrentTick >= LobbyCountdownEndTick) StartRace();
    }

    void DropOldInvites()
    {
        if (PendingInvites.Count == 0) return;
        var old = new List<PlayerRef>();
        foreach (var (player, invite) in PendingInvites)
            if (invite.ExpiryTick <= RoomRunner.CurrentTick) old.Add(player);
        foreach (var player in old)
        {
            PendingInvites.Remove(player);
            CoolDown(player);
        }
    }

    /// <summary>Whoever came or raised last has a moment to look at it.</summary>
    internal void KeepCountdownOpen(float seconds)
    {
        if (LobbyCountdownEndTick > 0) LobbyCountdownEndTick = Math.Max(LobbyCountdownEndTick, RoomRunner.CurrentTick + TicksOf(seconds));
    }

    void StartRace()
    {
        for (int i = 0; i < MaxDrivers; i++)
            if (!ParticipantSlots[i].PlayerRef.IsNone && !ParticipantSlots[i].IsReady) RemoveParticipant(ParticipantSlots[i].PlayerRef);
        RaceParticipantCount = ParticipantCount;
        LobbyCountdownEndTick = 0;
        RaceStartTick = RoomRunner.CurrentTick + TicksOf(preRaceCountdownSeconds);
        RaceEndTick = RaceDurationTicks > 0 ? RaceStartTick + RaceDurationTicks : 0;
        SessionState = RaceSessionState.Active;
    }

    // ---- the race

    void WatchRace()
    {
        int drivers = 0, finished = 0;
        for (int i = 0; i < MaxDrivers; i++)
        {
            if (ParticipantSlots[i].PlayerRef.IsNone) continue;
            drivers++;
            if (ParticipantSlots[i].HasFinished) finished++;
        }
        bool isTimeOver = RaceEndTick > 0 && RoomRunner.CurrentTick >= RaceEndTick, isOver = finished == drivers || isTimeOver;
        if (drivers == 0 && FinalOutcomeCount == 0) End(RaceSessionState.Aborted);
        else if (Mode != EventMode.OnlineDriftRace) SettleFinishes();
        else if (isOver && HasSettled()) SettleScores();
        if (SessionState == RaceSessionState.Active && isOver && HasSettled() && CountUnplaced(mustHaveFinished: true) == 0)
        {
            PlaceRest();
            End(RaceSessionState.Completed);
        }
    }

    /// <summary>No finish is on its way any more.</summary>
    bool HasSettled()
    {
        for (int i = 0; i < MaxDrivers; i++)
            if (ParticipantSlots[i].HasFinished && RoomRunner.CurrentTick - ParticipantSlots[i].FinishTick < TicksOf(PlaceSettlesAfter)) return false;
        return true;
    }

    int CountUnplaced(bool mustHaveFinished)
    {
        int count = 0;
        for (int i = 0; i < MaxDrivers; i++)
            if (IsUnplaced(i) && (!mustHaveFinished || ParticipantSlots[i].HasFinished)) count++;
        return count;
    }

    bool IsUnplaced(int slot) => !ParticipantSlots[slot].PlayerRef.IsNone && !TryGetFinalOutcome(ParticipantSlots[slot].PlayerRef, out _);

    /// <summary>The fastest of those who are not placed yet; within a hundredth of a second the one who came into the room first.</summary>
    void SettleFinishes()
    {
        while (true)
        {
            float fastest = float.PositiveInfinity;
            bool isDue = false;
            for (int i = 0; i < MaxDrivers; i++)
            {
                if (!IsUnplaced(i) || !ParticipantSlots[i].HasFinished) continue;
                isDue |= RoomRunner.CurrentTick - ParticipantSlots[i].FinishTick >= TicksOf(PlaceSettlesAfter);
                fastest = MathF.Min(fastest, ParticipantSlots[i].FinishTime);
            }
            if (!isDue) return;
            int next = -1;
            for (int i = 0; i < MaxDrivers; i++)
                if (IsUnplaced(i) && ParticipantSlots[i].HasFinished && ParticipantSlots[i].FinishTime <= fastest + SameTime
                    && (next < 0 || ParticipantSlots[i].PlayerRef.Number < ParticipantSlots[next].PlayerRef.Number)) next = i;
            Place(ParticipantSlots[next], FinalOutcomeCount + 1);
        }
    }

    /// <summary>The most points first; equal points by time, and then by who came into the room first.</summary>
    void SettleScores()
    {
        var finished = ParticipantSlots.ToArray().Where(static slot => !slot.PlayerRef.IsNone && slot.HasFinished)
            .OrderByDescending(static slot => slot.Score).ThenBy(static slot => slot.FinishTime).ThenBy(static slot => slot.PlayerRef.Number);
        foreach (var slot in finished)
            if (!TryGetFinalOutcome(slot.PlayerRef, out _)) Place(slot, FinalOutcomeCount + 1);
    }

    /// <summary>Whoever has not finished is last.</summary>
    void PlaceRest()
    {
        for (int i = 0; i < MaxDrivers; i++)
            if (IsUnplaced(i)) Place(ParticipantSlots[i], Math.Max(RaceParticipantCount, 2));
    }

    void Place(RaceParticipantSlot driver, int placement)
    {
        if (placement == 1) CountOnlyWhoRaced();
        FinalOutcomes[FinalOutcomeCount] = new()
        {
            PlayerRef = driver.PlayerRef, Result = placement == 1 ? RaceOutcomeResult.Win : RaceOutcomeResult.Loss, Placement = placement,
            TotalParticipants = RaceParticipantCount, FinishTime = driver.FinishTime,
        };
        FinalOutcomeCount++;
    }

    /// <summary>The room has not missed everybody yet whose game was ended in the lobby.</summary>
    void CountOnlyWhoRaced()
    {
        for (int i = 0; i < MaxDrivers; i++)
            if (!ParticipantSlots[i].PlayerRef.IsNone && !ParticipantSlots[i].IsRacing) bettingState.RemovePlayerBet(ParticipantSlots[i].PlayerRef);
    }

    void End(RaceSessionState state)
    {
        TerminalStateTick = RoomRunner.CurrentTick;
        SessionState = state;
    }
}
