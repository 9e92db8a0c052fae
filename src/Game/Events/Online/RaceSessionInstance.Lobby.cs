using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

// Who may come into the race, decided by the peer that holds it.
public sealed partial class RaceSessionInstance
{
    const float InviteCooldownSeconds = 3;

    readonly Dictionary<PlayerRef, int> _inviteCooldowns = []; // until which tick
    readonly HashSet<PlayerRef> hasCome = []; // also if he has left since

    public float inviteLifetimeSeconds = 5;

    void JoinLobby(PlayerRef player)
    {
        int slot = FindEmptySlot();
        if (SessionState != RaceSessionState.Waiting || !BettingConfigured || slot < 0 || FindSlot(player) >= 0 || !IsPlayerVehicleReady(player)) return;
        ParticipantSlots[slot] = new() { PlayerRef = player };
        PendingInvites.Remove(player);
        bettingState.InitializePlayerBet(player);
        if (hasCome.Add(player)) KeepCountdownOpen(minCountdownAfterJoinSeconds); // or one could hold up the others for ever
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

    /// <summary>He sits at the wheel: who walks or rides along is not asked either.</summary>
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
            if (RoomRunner.IsCutOff) Invite(player); // he may hear of it only when the line is back
            else if (invite.Expiry <= RoomRunner.CurrentTick) old.Add(player);
        foreach (var player in old) DeclineInvite(player);
    }

    // ---- out again

    bool isRefused; // its host does not let this player in, or does not start

    /// <summary>Or he hears not even that this player leaves, since his game has died. For him it is gone, so he can open another on the same course.</summary>
    internal bool IsGivenUp => !HasStateAuthority && (isRefused || IsLeftUnheard);

    bool IsLeftUnheard => !takesPart && SessionState == RaceSessionState.Waiting && Own.Occupied
        && RoomRunner.CurrentTick > leftAt + SecondsToTicks(LeavesWithin);

    internal void GiveUp() => isRefused = SessionState == RaceSessionState.Waiting && FindEmptySlot() >= 0;

    /// <summary>Who has not begun to race takes his money with him; whoever leaves a race leaves it to the others.</summary>
    void RemoveParticipantFully(PlayerRef player)
    {
        if (!TryGetParticipant(player, out var driver)) return;
        if (driver.State == RaceParticipantState.Waiting) bettingState.RemovePlayerBet(player);
        ParticipantSlots[FindSlot(player)] = default;
    }
}
