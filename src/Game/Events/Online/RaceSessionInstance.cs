using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

/// <summary>
/// One race of the room: who drives, when it starts, who was first. One peer holds it and decides; when he leaves, another driver takes it over as it is.
/// </summary>
public sealed partial class RaceSessionInstance : NetworkedComponent
{
    public const string Template = "race session";
    const int InviteCapacity = 32;
    const float HostStartsWithin = 1.5f; // s; the last second is read for so long

    [Needed] public RaceSessionBettingState bettingState = null!;

    [Replicated] public partial RaceSessionState SessionState { get; private set; }
    [Replicated] public partial EventMode Mode { get; private set; }
    [Replicated, Characters(RaceSessionTracker.TrackSlugCapacity)] public partial string TrackKey { get; private set; }

    /// <summary>Who stood on the grid.</summary>
    [Replicated] public partial int RaceParticipantCount { get; private set; }
    [Replicated, Capacity(RaceSessionTracker.MaxDrivers)] public partial ReplicatedArray<RaceParticipantSlot> ParticipantSlots { get; }
    [Replicated, Capacity(InviteCapacity)] public partial ReplicatedDictionary<PlayerRef, InviteRecord> PendingInvites { get; }

    /// <summary>The prize is decided. Nobody joins before.</summary>
    [Replicated] public partial bool BettingConfigured { get; private set; }

    // ---- ticks of the room's clock, the same for everybody; 0 for none
    [Replicated] public partial int TerminalStateTick { get; private set; }
    [Replicated] public partial int LobbyCountdownEndTick { get; private set; }
    [Replicated] public partial int RaceStartTick { get; private set; }
    [Replicated] public partial int RaceEndTick { get; private set; }

    // ---- the result; only entries below the count are of this race
    [Replicated, Capacity(RaceSessionTracker.MaxDrivers)] public partial ReplicatedArray<RaceResultEntry> FinalResults { get; }
    [Replicated] public partial int FinalResultCount { get; private set; }
    [Replicated, Capacity(RaceSessionTracker.MaxDrivers)] public partial ReplicatedArray<RaceOutcomeEntry> FinalOutcomes { get; }
    [Replicated] public partial int FinalOutcomeCount { get; private set; }

    /// <summary>Something of it is different, on every peer.</summary>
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

    /// <summary>Its creator says what the race is about. Only then others may join.</summary>
    /// <param name="pot">where the stakes are; empty for a race without any</param>
    public void ConfigureBetting(string pot, int baseFee, int increment)
    {
        if (!HasStateAuthority) return;
        bettingState.Configure(pot, baseFee, increment);
        BettingConfigured = true;
    }

    // ---- questions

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

    /// <summary>−1 when he drives not here.</summary>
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

    /// <summary>As many as there can be, whatever the one says who holds the race.</summary>
    static int Places(int told) => Math.Clamp(told, 0, RaceSessionTracker.MaxDrivers);

    public bool HasFinished(PlayerRef player) => FinalResults.ToArray().Take(FinalResultCount).Any(result => result.PlayerRef == player && result.HasFinished);

    /// <summary>None when nobody has won, or not yet.</summary>
    public PlayerRef Winner => FinalOutcomes.ToArray().Take(FinalOutcomeCount)
        .FirstOrDefault(static outcome => outcome.Result == RaceOutcomeResult.Win).PlayerRef;

    /// <summary>The time ran out before anybody saw the finish, or the last driver has left.</summary>
    public bool EndedWithoutWinner => (IsOver || ParticipantCount == 0 && FinalResultCount == 0) && Winner.IsNone;

    internal static int SecondsToTicks(float seconds) => (int)MathF.Ceiling(seconds / RoomRunner.TickLength);

    /// <summary>Until a tick, as everybody counts them; 0 when it has passed.</summary>
    public static float SecondsUntil(int tick) => Math.Max(0, tick - RoomRunner.CurrentTick) * RoomRunner.TickLength;

    /// <summary>Never more than it lasts, though this player's clock may be a little behind: he would read one second too many.</summary>
    public float SecondsToStart => Math.Min(SecondsUntil(RaceStartTick), preRaceCountdownSeconds);
    public float SecondsInLobby => Math.Min(SecondsUntil(LobbyCountdownEndTick), lobbyCountdownSeconds);

    /// <summary>The countdown has run out, and its host says nothing: his game may have died.</summary>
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

    /// <summary>The local player's car is home: whoever still races drives through it, until he races elsewhere himself.</summary>
    internal void PassThrough(VehicleManager? car)
    {
        if (home != null) IntangibilityUtility.RemoveIntangibilitySource(home, this);
        home = car;
        if (home != null) IntangibilityUtility.AddIntangibilitySource(home, this);
    }

    protected override void StateChanged(ReadOnlySpan<string> properties)
    {
        if (!takesPart && Own.Occupied && !Insists(Place)) // let in after he gave up
        {
            isRefused = false; // its host was only cut off for a while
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
