using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

/// <summary>
/// One race in the room: its drivers, start and ranking. One peer has authority and decides; when it leaves, another driver's peer takes over the race as
/// it is.
/// </summary>
public sealed partial class RaceSessionInstance : NetworkedComponent
{
    public const string Template = "race session";
    const int InviteCapacity = 32;
    const float HostStartsWithin = 1.5f; // s for the host's start to arrive after the countdown; the lobby shows "1" until then

    [Needed] public RaceSessionBettingState bettingState = null!;

    [Replicated] public partial RaceSessionState SessionState { get; private set; }
    [Replicated] public partial EventMode Mode { get; private set; }
    [Replicated, Characters(RaceSessionTracker.TrackSlugCapacity)] public partial string TrackKey { get; private set; }

    /// <summary>Number of drivers on the grid at the start.</summary>
    [Replicated] public partial int RaceParticipantCount { get; private set; }
    [Replicated, Capacity(RaceSessionTracker.MaxDrivers)] public partial ReplicatedArray<RaceParticipantSlot> ParticipantSlots { get; }
    [Replicated, Capacity(InviteCapacity)] public partial ReplicatedDictionary<PlayerRef, InviteRecord> PendingInvites { get; }

    /// <summary>The prize mode is set. Nobody can join before.</summary>
    [Replicated] public partial bool BettingConfigured { get; private set; }

    // ---- ticks of the room's clock, the same for everybody; 0 for none
    [Replicated] public partial int TerminalStateTick { get; private set; }
    [Replicated] public partial int LobbyCountdownEndTick { get; private set; }
    [Replicated] public partial int RaceStartTick { get; private set; }
    [Replicated] public partial int RaceEndTick { get; private set; }

    // ---- the result; entries beyond the count are not valid
    [Replicated, Capacity(RaceSessionTracker.MaxDrivers)] public partial ReplicatedArray<RaceResultEntry> FinalResults { get; }
    [Replicated] public partial int FinalResultCount { get; private set; }
    [Replicated, Capacity(RaceSessionTracker.MaxDrivers)] public partial ReplicatedArray<RaceOutcomeEntry> FinalOutcomes { get; }
    [Replicated] public partial int FinalOutcomeCount { get; private set; }

    /// <summary>The replicated state has changed. Raised on every peer.</summary>
    public event Action? Changed;

    public event Action<PlayerRef>? InviteRemoved;
    public event Action<PlayerRef, InviteRecord>? InviteUpdated;

    readonly HashSet<PlayerRef> knownInvites = [];
    VehicleManager? home;

    public static SceneObject Build()
    {
        var session = new SceneObject(Template);
        session.Add<NetworkedObject>();
        var pot = session.Add<RaceSessionBettingState>();
        session.Add<RaceSessionInstance>(race => race.bettingState = pot);
        return session;
    }

    public bool BettingEnabled => bettingState.IsPotOpen;
    public bool IsOver => SessionState is RaceSessionState.Completed or RaceSessionState.Aborted || IsForgotten || IsGivenUp;

    internal void Configure(EventMode mode, string trackKey) => (Mode, TrackKey) = (mode, RaceSessionTracker.NormalizeTrackKey(trackKey));

    /// <summary>Called by the race's creator to set the prize mode. Others can join only after that.</summary>
    /// <param name="pot">id of the pot that holds the stakes; empty for a race without stakes</param>
    public void ConfigureBetting(string pot, int baseFee, int increment)
    {
        if (!HasStateAuthority) return;
        bettingState.Configure(pot, baseFee, increment);
        BettingConfigured = true;
    }

    // ---- queries

    public int ParticipantCount
    {
        get
        {
            int count = 0;
            foreach (var driver in ParticipantSlots)
                if (driver.Occupied) count++;
            return count;
        }
    }

    public bool TryGetParticipant(PlayerRef player, out RaceParticipantSlot participant)
    {
        int slot = FindSlot(player);
        participant = slot < 0 ? default : ParticipantSlots[slot];
        return slot >= 0;
    }

    public IEnumerable<RaceParticipantSlot> GetParticipantSnapshot() => ParticipantSlots.ToArray().Where(static driver => driver.Occupied);

    /// <summary>−1 if the player is not in this race.</summary>
    public int FindSlot(PlayerRef player)
    {
        if (player.IsNone) return -1;
        for (int i = 0; i < ParticipantSlots.Length; i++)
            if (ParticipantSlots[i].PlayerRef == player) return i;
        return -1;
    }

    public bool TryGetFinalOutcome(PlayerRef player, out RaceOutcomeEntry outcome)
    {
        outcome = default;
        for (int i = 0; i < Places(FinalOutcomeCount) && !player.IsNone; i++)
            if (FinalOutcomes[i].PlayerRef == player)
            {
                outcome = FinalOutcomes[i];
                return true;
            }
        return false;
    }

    /// <summary>Limits a replicated count, since the peer with authority could write anything.</summary>
    static int Places(int told) => Math.Clamp(told, 0, RaceSessionTracker.MaxDrivers);

    public bool HasFinished(PlayerRef player) => FinalResults.ToArray().Take(FinalResultCount).Any(result => result.PlayerRef == player && result.HasFinished);

    /// <summary>None when nobody has won, or not yet.</summary>
    public PlayerRef Winner => FinalOutcomes.ToArray().Take(FinalOutcomeCount)
        .FirstOrDefault(static outcome => outcome.Result == RaceOutcomeResult.Win).PlayerRef;

    /// <summary>The time limit passed before anyone finished, or all drivers have left.</summary>
    public bool EndedWithoutWinner => (IsOver || ParticipantCount == 0 && FinalResultCount == 0) && Winner.IsNone;

    internal static int SecondsToTicks(float seconds) => (int)MathF.Ceiling(seconds / RoomRunner.TickLength);

    /// <summary>Seconds until a tick of the room's clock; 0 once it has passed.</summary>
    public static float SecondsUntil(int tick) => Math.Max(0, tick - RoomRunner.CurrentTick) * RoomRunner.TickLength;

    /// <summary>Never more than the countdown's length: with the local clock slightly behind, it would start one second too high.</summary>
    public float SecondsToStart => Math.Min(SecondsUntil(RaceStartTick), preRaceCountdownSeconds);
    public float SecondsInLobby => Math.Min(SecondsUntil(LobbyCountdownEndTick), lobbyCountdownSeconds);

    /// <summary>The countdown has run out, but the host has not started the race: its game may have crashed.</summary>
    public bool IsStartOverdue => SessionState == RaceSessionState.Waiting && LobbyCountdownEndTick > 0
        && RoomRunner.CurrentTick > LobbyCountdownEndTick + SecondsToTicks(HostStartsWithin);

    // ---- life

    protected override void Spawned()
    {
        RoomRunner.PlayerLeft += CleanupDisconnectedPlayer;
        waitedUntil = RoomRunner.CurrentTick;
        unclaimedUntil = waitedUntil + SecondsToTicks(unclaimedSeconds);
        RaceSessionTracker.Instance?.RegisterSessionInstance(this);
        TellInvites();
    }

    protected override void Despawned()
    {
        RoomRunner.PlayerLeft -= CleanupDisconnectedPlayer;
        Changed?.Invoke(); // the last moment to read the result
        RaceSessionTracker.Instance?.UnregisterSessionInstance(this);
        PassThrough(null);
    }

    /// <summary>The local player's car has finished: drivers still racing pass through it until the player joins another race.</summary>
    internal void PassThrough(VehicleManager? car)
    {
        if (home != null) IntangibilityUtility.RemoveIntangibilitySource(home, this);
        home = car;
        if (home != null) IntangibilityUtility.AddIntangibilitySource(home, this);
    }

    protected override void StateChanged(ReadOnlySpan<string> properties)
    {
        if (!takesPart && Own.Occupied && !Insists(Place)) // admitted after the player had given up
        {
            isRefused = false; // the host had only lost the connection for a while
            RequestSetParticipantState(RaceParticipantState.LeftRace);
        }
        TellInvites();
        Changed?.Invoke();
    }

    void TellInvites()
    {
        foreach (var player in knownInvites.ToArray())
            if (!PendingInvites.ContainsKey(player) && knownInvites.Remove(player)) InviteRemoved?.Invoke(player);
        foreach (var (player, invite) in PendingInvites)
            if (knownInvites.Add(player)) InviteUpdated?.Invoke(player, invite);
    }

    protected override void Frame()
    {
        if (!HasSpawned || !RoomRunner.IsRunning) return;
        if (SessionState == RaceSessionState.Waiting && ParticipantCount < minimumParticipantsToStart) waitedUntil = RoomRunner.CurrentTick;
        if (home != null && (IsOver || RaceSessionTracker.Instance?.CanReceiveInvite(RoomRunner.LocalPlayer, this) == false)) PassThrough(null);
        MaybeRequestStateAuthority();
        if (HasStateAuthority) Referee();
    }
}
