using Kestrava.Engine.Rooms;
using Kestrava.Realtime;

namespace Kestrava.Game.Events.Online;

// How wishes reach whoever holds the race, also while it changes hands.
public sealed partial class RaceSessionInstance
{
    const int PendingRequests = 8;
    const float InviteCooldownSeconds = 3;

    readonly List<RaceRequest> pendingRequests = [];
    readonly Dictionary<PlayerRef, int> inviteCooldowns = []; // until which tick; kept where the race is held
    int nextAuthorityRequest;

    bool IsHeld => RoomRunner.IsHere(NetworkedObject.StateAuthority);

    public void RequestJoinLobby() => Request(new() { Wish = RaceWish.Join, Player = RoomRunner.LocalPlayer });
    public void RequestLeave() => Request(new() { Wish = RaceWish.Leave, Player = RoomRunner.LocalPlayer });
    public void RequestSetParticipantReady(bool isReady) =>
        Request(new() { Wish = isReady ? RaceWish.Ready : RaceWish.NotReady, Player = RoomRunner.LocalPlayer });
    public void RequestSetFinish(float finishTime, int score) =>
        Request(new() { Wish = RaceWish.Finish, Player = RoomRunner.LocalPlayer, FinishTime = finishTime, Score = score });
    public void RequestInvitePlayer(PlayerRef player) => Request(new() { Wish = RaceWish.Invite, Player = player });
    public void RequestAcceptInvite() => Request(new() { Wish = RaceWish.Accept, Player = RoomRunner.LocalPlayer });
    public void RequestDeclineInvite() => Request(new() { Wish = RaceWish.Decline, Player = RoomRunner.LocalPlayer });

    void Request(RaceRequest request)
    {
        if (!HasSpawned) return;
        if (HasStateAuthority) Apply(request, RoomRunner.LocalPlayer);
        else if (IsHeld && pendingRequests.Count == 0) RPC_Receive(request);
        else Remember(request);
    }

    /// <summary>The same wish of the same player replaces the older one.</summary>
    void Remember(RaceRequest request)
    {
        int index = pendingRequests.FindIndex(old => old.Wish == request.Wish && old.Player == request.Player);
        if (index >= 0) pendingRequests.RemoveAt(index);
        else if (pendingRequests.Count == PendingRequests) pendingRequests.RemoveAt(PendingRequests - 1);
        pendingRequests.Add(request);
    }

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void Receive(RaceRequest request, CallInfo call) => Apply(request, call.Sender);

    // ---- who holds it

    /// <summary>The first driver who is still here takes over from somebody who is not.</summary>
    void KeepAuthority()
    {
        if (!HasStateAuthority && !IsHeld && RoomRunner.CurrentTick >= nextAuthorityRequest && Successor() == RoomRunner.LocalPlayer)
        {
            nextAuthorityRequest = RoomRunner.CurrentTick + TicksOf(0.5f);
            NetworkedObject.RequestAuthority();
        }
        if (pendingRequests.Count == 0 || !HasStateAuthority && !IsHeld) return;
        foreach (var request in pendingRequests.ToArray())
            if (HasStateAuthority) Apply(request, RoomRunner.LocalPlayer);
            else RPC_Receive(request);
        pendingRequests.Clear();
    }

    PlayerRef Successor()
    {
        for (int i = 0; i < MaxDrivers; i++)
            if (RoomRunner.IsHere(ParticipantSlots[i].PlayerRef)) return ParticipantSlots[i].PlayerRef;
        return RoomRunner.Master;
    }

    protected override void AuthorityChanged()
    {
        if (!HasStateAuthority) return;
        for (int i = 0; i < MaxDrivers; i++)
            if (ParticipantSlots[i].PlayerRef is { IsNone: false } player && !RoomRunner.IsHere(player)) RemoveParticipant(player, isCutOff: true);
    }

    void HandlePlayerLeft(PlayerRef player)
    {
        if (!HasStateAuthority) return;
        RemoveParticipant(player, isCutOff: true);
        PendingInvites.Remove(player);
    }

    // ---- what becomes of a wish; nobody speaks for somebody else

    void Apply(RaceRequest request, PlayerRef sender)
    {
        if (!HasStateAuthority || request.Wish != RaceWish.Invite && request.Player != sender) return;
        int slot = FindSlot(request.Player);
        switch (request.Wish)
        {
            case RaceWish.Join: Join(request.Player); break;
            case RaceWish.Leave: RemoveParticipant(request.Player); break;
            case RaceWish.Ready or RaceWish.NotReady when slot >= 0 && SessionState == RaceSessionState.Waiting:
                ParticipantSlots[slot] = ParticipantSlots[slot] with { IsReady = request.Wish == RaceWish.Ready };
                break;
            case RaceWish.Ready when slot >= 0 && SessionState == RaceSessionState.Active:
                ParticipantSlots[slot] = ParticipantSlots[slot] with { IsRacing = true };
                break;
            case RaceWish.Finish when slot >= 0 && SessionState == RaceSessionState.Active && !ParticipantSlots[slot].HasFinished && request.FinishTime > 0:
                ParticipantSlots[slot] = ParticipantSlots[slot] with
                {
                    HasFinished = true, FinishTime = request.FinishTime, Score = request.Score, FinishTick = RoomRunner.CurrentTick,
                };
                break;
            case RaceWish.Invite when FindSlot(sender) >= 0: Invite(request.Player); break;
            case RaceWish.Accept:
                if (PendingInvites.Remove(request.Player)) Join(request.Player);
                break;
            case RaceWish.Decline:
                if (PendingInvites.Remove(request.Player)) CoolDown(request.Player);
                break;
        }
    }

    void Join(PlayerRef player)
    {
        var tracker = RaceSessionTracker.Instance;
        if (SessionState != RaceSessionState.Waiting || !BettingConfigured || FindSlot(player) >= 0) return;
        if (tracker != null && tracker.IsBusyElsewhere(player, this)) return;
        for (int i = 0; i < MaxDrivers; i++)
        {
            if (!ParticipantSlots[i].PlayerRef.IsNone) continue;
            ParticipantSlots[i] = new() { PlayerRef = player };
            PendingInvites.Remove(player);
            bettingState.InitializePlayerBet(player);
            KeepCountdownOpen(minCountdownAfterJoinSeconds);
            return;
        }
    }

    void Invite(PlayerRef player)
    {
        var tracker = RaceSessionTracker.Instance;
        bool isFree = RoomRunner.IsHere(player) && FindSlot(player) < 0 && !PendingInvites.ContainsKey(player)
            && (tracker == null || !tracker.IsBusyElsewhere(player, this)) && inviteCooldowns.GetValueOrDefault(player) <= RoomRunner.CurrentTick;
        if (isFree && SessionState == RaceSessionState.Waiting) PendingInvites.Set(player, new() { ExpiryTick = RoomRunner.CurrentTick + TicksOf(inviteLifetimeSeconds) });
    }

    void CoolDown(PlayerRef player) => inviteCooldowns[player] = RoomRunner.CurrentTick + TicksOf(InviteCooldownSeconds);

    /// <summary>Before the start he takes his money with him; whoever leaves a race leaves it to the others.</summary>
    void RemoveParticipant(PlayerRef player, bool isCutOff = false)
    {
        int slot = FindSlot(player);
        if (slot < 0) return;
        if (SessionState == RaceSessionState.Waiting || isCutOff && !ParticipantSlots[slot].IsRacing) bettingState.RemovePlayerBet(player);
        ParticipantSlots[slot] = default;
    }
}
