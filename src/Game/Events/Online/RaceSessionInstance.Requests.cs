using Kestrava.Engine.Rooms;
using Kestrava.Realtime;

namespace Kestrava.Game.Events.Online;

// How wishes reach whoever holds the race, also while it changes hands.
public sealed partial class RaceSessionInstance
{
    const int PendingRpcCapacity = 8;
    const float AsksAgainAfter = 0.5f; // s

    readonly List<PendingRpcRequest> _pendingRpcRequests = [];
    int nextAuthorityRequest;

    public void RequestJoinLobby() => Request(new() { Type = PendingRpcType.JoinLobby });
    public void RequestSetParticipantReady(bool isReady) => Request(new() { Type = PendingRpcType.SetParticipantReady, ParticipantReady = isReady });
    public void RequestSetParticipantState(RaceParticipantState state) => Request(new() { Type = PendingRpcType.SetParticipantState, ParticipantState = state });
    public void RequestSetFinishTime(float finishTime) => Request(new() { Type = PendingRpcType.SetFinishTime, FinishTime = finishTime });
    public void RequestSetFinishScore(float finishTime, int score) =>
        Request(new() { Type = PendingRpcType.SetFinishScore, FinishTime = finishTime, Score = score });
    public void RequestInvitePlayer(PlayerRef player) => Request(new() { Type = PendingRpcType.InvitePlayer, PlayerRef = player });
    public void RequestAcceptInvite() => Request(new() { Type = PendingRpcType.AcceptInvite });
    public void RequestDeclineInvite() => Request(new() { Type = PendingRpcType.DeclineInvite });

    void Request(PendingRpcRequest request)
    {
        if (!HasSpawned) return;
        if (HasStateAuthority) Apply(request, RoomRunner.LocalPlayer);
        else SendRpcOrEnqueue(request);
    }

    void SendRpcOrEnqueue(PendingRpcRequest request)
    {
        if (HasValidRemoteAuthority && _pendingRpcRequests.Count == 0) RPC_Receive(request);
        else EnqueueOrUpdatePendingRpc(request);
    }

    /// <summary>The same wish about the same player replaces the older one.</summary>
    void EnqueueOrUpdatePendingRpc(PendingRpcRequest request)
    {
        int index = _pendingRpcRequests.FindIndex(old => old.Type == request.Type && old.PlayerRef == request.PlayerRef);
        if (index >= 0) _pendingRpcRequests.RemoveAt(index);
        else if (_pendingRpcRequests.Count == PendingRpcCapacity) _pendingRpcRequests.RemoveAt(PendingRpcCapacity - 1);
        _pendingRpcRequests.Add(request);
    }

    void FlushPendingRpcRequestsIfPossible()
    {
        if (_pendingRpcRequests.Count == 0 || !HasStateAuthority && !HasValidRemoteAuthority) return;
        foreach (var request in _pendingRpcRequests.ToArray())
            if (HasStateAuthority) Apply(request, RoomRunner.LocalPlayer);
            else RPC_Receive(request);
        _pendingRpcRequests.Clear();
    }

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void Receive(PendingRpcRequest request, CallInfo call) => Apply(request, call.Sender);

    /// <summary>Everybody speaks for himself; only an invitation is about somebody else.</summary>
    void Apply(PendingRpcRequest request, PlayerRef sender)
    {
        if (!HasStateAuthority) return;
        switch (request.Type)
        {
            case PendingRpcType.JoinLobby: JoinLobby(sender); break;
            case PendingRpcType.SetParticipantReady: ApplyParticipantReady(sender, request.ParticipantReady); break;
            case PendingRpcType.SetParticipantState: ApplyParticipantState(sender, request.ParticipantState); break;
            case PendingRpcType.SetFinishTime: UpdateFinishScore(sender, request.FinishTime, 0); break;
            case PendingRpcType.SetFinishScore: UpdateFinishScore(sender, request.FinishTime, request.Score); break;
            case PendingRpcType.InvitePlayer when FindSlot(sender) >= 0: TryAddInvite(request.PlayerRef); break;
            case PendingRpcType.AcceptInvite: AcceptInvite(sender); break;
            case PendingRpcType.DeclineInvite: DeclineInvite(sender); break;
        }
    }

    // ---- who holds it

    bool HasValidRemoteAuthority => RoomRunner.IsHere(NetworkedObject.StateAuthority);

    /// <summary>The first driver who is still here takes over from somebody who is not.</summary>
    void MaybeRequestStateAuthority()
    {
        if (HasStateAuthority || HasValidRemoteAuthority || RoomRunner.CurrentTick < nextAuthorityRequest) return;
        if (DetermineAuthorityCandidate() != RoomRunner.LocalPlayer) return;
        nextAuthorityRequest = RoomRunner.CurrentTick + SecondsToTicks(AsksAgainAfter);
        NetworkedObject.RequestAuthority();
    }

    PlayerRef DetermineAuthorityCandidate()
    {
        foreach (var driver in ParticipantSlots)
            if (RoomRunner.IsHere(driver.PlayerRef)) return driver.PlayerRef;
        return RoomRunner.Master;
    }

    /// <summary>Whoever leaves a race leaves it to those who drive on.</summary>
    bool TryRelinquishAuthorityToNextParticipant()
    {
        var next = DetermineAuthorityCandidate();
        return !IsOver && ParticipantCount > 0 && next != RoomRunner.LocalPlayer && NetworkedObject.HandAuthorityTo(next);
    }

    protected override void AuthorityChanged()
    {
        if (!HasStateAuthority) return;
        settledFrom = RoomRunner.CurrentTick + SecondsToTicks(PlaceSettlesAfter);
        foreach (var driver in ParticipantSlots)
            if (driver.Occupied && !RoomRunner.IsHere(driver.PlayerRef)) CleanupDisconnectedPlayer(driver.PlayerRef);
    }

    void CleanupDisconnectedPlayer(PlayerRef player)
    {
        if (!HasStateAuthority) return;
        RemoveParticipantFully(player, isCutOff: true);
        PendingInvites.Remove(player);
    }
}
