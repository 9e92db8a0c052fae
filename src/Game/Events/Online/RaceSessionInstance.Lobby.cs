using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

// Joining, invitations and leaving, decided by the peer with authority over the race.
public sealed partial class RaceSessionInstance
{
    const float InviteCooldownSeconds = 3;

    readonly Dictionary<PlayerRef, int> _inviteCooldowns = []; // ticks at which they end
    readonly HashSet<PlayerRef> hasCome = []; // including players who have left since

    public float inviteLifetimeSeconds = 5;

    void JoinLobby(PlayerRef player)
    {
        int slot = FindEmptySlot();
        if (SessionState != RaceSessionState.Waiting || !BettingConfigured || slot < 0 || FindSlot(player) >= 0 || !IsPlayerVehicleReady(player)) return;
        ParticipantSlots[slot] = new() { PlayerRef = player };
        PendingInvites.Remove(player);
        bettingState.InitializePlayerBet(player);
        if (hasCome.Add(player)) KeepCountdownOpen(minCountdownAfterJoinSeconds); // only once for each player, who could otherwise delay the start for ever
    }

    int FindEmptySlot()
    {
        for (int i = 0; i < ParticipantSlots.Length; i++)
            if (!ParticipantSlots[i].Occupied) return i;
        return -1;
    }

    internal bool CanBeAsked(PlayerRef player)
    {
        var tracker = RaceSessionTracker.Instance;
        return IsPlayerVehicleReady(player) && !CharacterManager.FindByPlayerRef(player)!.IsInOwnEvent
            && (tracker == null || tracker.CanReceiveInvite(player, this));
    }

    /// <summary>The player is at the wheel: those on foot and passengers are not invited either.</summary>
    static bool IsPlayerVehicleReady(PlayerRef player)
    {
        var person = CharacterManager.FindByPlayerRef(player);
        return person != null && person.isDriver;
    }

    void ApplyParticipantReady(PlayerRef player, bool isReady)
    {
        int slot = FindSlot(player);
        if (slot >= 0 && SessionState == RaceSessionState.Waiting) ParticipantSlots[slot] = ParticipantSlots[slot] with { IsReady = isReady };
    }

    // ---- invitations

    void TryAddInvite(PlayerRef player)
    {
        if (SessionState != RaceSessionState.Waiting || !RoomRunner.IsHere(player) || FindSlot(player) >= 0 || PendingInvites.ContainsKey(player)) return;
        if (_inviteCooldowns.GetValueOrDefault(player) > RoomRunner.CurrentTick || !CanBeAsked(player)) return;
        Invite(player);
    }

    void Invite(PlayerRef player) => PendingInvites.Set(player, new() { Expiry = RoomRunner.CurrentTick + SecondsToTicks(inviteLifetimeSeconds) });

    void DeclineInvite(PlayerRef player)
    {
        if (PendingInvites.Remove(player)) StartInviteCooldown(player);
    }

    void StartInviteCooldown(PlayerRef player) => _inviteCooldowns[player] = RoomRunner.CurrentTick + SecondsToTicks(InviteCooldownSeconds);

    void CleanupExpiredInvites()
    {
        if (PendingInvites.Count == 0) return;
        var old = new List<PlayerRef>();
        foreach (var (player, invite) in PendingInvites)
            if (RoomRunner.IsCutOff) Invite(player); // renewed: it may reach the player only once this peer is connected again
            else if (invite.Expiry <= RoomRunner.CurrentTick) old.Add(player);
        foreach (var player in old) DeclineInvite(player);
    }

    // ---- leaving

    bool isRefused; // the host does not admit this player, or does not start the race

    /// <summary>
    /// Also true if the host does not even react when this player leaves, because its game has crashed. The race then no longer counts for this player, who
    /// can open another one on the same course.
    /// </summary>
    internal bool IsGivenUp => !HasStateAuthority && (isRefused || IsLeftUnheard);

    bool IsLeftUnheard => !takesPart && SessionState == RaceSessionState.Waiting && Own.Occupied
        && RoomRunner.CurrentTick > leftAt + SecondsToTicks(LeavesWithin);

    internal void GiveUp() => isRefused = SessionState == RaceSessionState.Waiting && FindEmptySlot() >= 0;

    /// <summary>Drivers who leave before they have started to race take their stake with them; later it stays in the pot.</summary>
    void RemoveParticipantFully(PlayerRef player)
    {
        if (!TryGetParticipant(player, out var driver)) return;
        if (driver.State == RaceParticipantState.Waiting) bettingState.RemovePlayerBet(player);
        ParticipantSlots[FindSlot(player)] = default;
    }
}
