using Kestrava.Engine.Rooms;
using Kestrava.Realtime;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

// Requests to the peer with authority over the race, repeated until they take effect, even if it has just left.
public sealed partial class RaceSessionInstance
{
    /// <summary>Seconds; after that the player no longer joins and is not charged.</summary>
    public const float JoinTimeoutSeconds = 8;

    const float Patience = 60; // s; a crashed game keeps its seat, and with it the authority over the race, for 15 s
    const float InvitesFor = InviteCooldownSeconds + 1.5f; // s; long enough to ask again a player whose last invitation has just expired
    internal const float LeavesWithin = 1; // s to wait for an answer: the peer with authority may have crashed, which the room notices much later
    const float HeirWaits = 1; // s for each driver ahead in the list
    const string Place = "place";

    bool takesPart; // what the local player wants, whether or not the race knows it yet
    int leftAt, orphanedSince; // ticks

    internal bool HasHeardFinish => Own.HasFinished && NetworkedObject.IsTold;
    RaceParticipantSlot Own => TryGetParticipant(RoomRunner.LocalPlayer, out var driver) ? driver : default;

    public void RequestJoinLobby()
    {
        takesPart = true;
        Wish(Place, new() { Type = PendingRpcType.JoinLobby }, () => Own.Occupied, JoinTimeoutSeconds);
    }

    public void RequestSetParticipantReady(bool isReady) =>
        Wish("ready", new() { Type = PendingRpcType.SetParticipantReady, ParticipantReady = isReady }, () => !Own.Occupied || Own.IsReady == isReady);

    /// <summary>
    /// Reports that the player is driving or has left. A game that crashes in the lobby reports neither; its stake is refunded at the next start.
    /// </summary>
    public void RequestSetParticipantState(RaceParticipantState state)
    {
        bool leaves = state == RaceParticipantState.LeftRace;
        if (leaves && takesPart) (takesPart, leftAt) = (false, RoomRunner.CurrentTick);
        Wish(leaves ? Place : "drive", new() { Type = PendingRpcType.SetParticipantState, ParticipantState = state },
            () => !Own.Occupied || Own.State >= state);
    }

    public void RequestSetFinishTime(float finishTime) => RequestSetFinishScore(finishTime, 0);
    public void RequestSetFinishScore(float finishTime, int score) =>
        Wish("finish", new() { Type = PendingRpcType.SetFinishScore, FinishTime = finishTime, Score = score },
            () => IsOver || Own is not { Occupied: true, HasFinished: false });

    public void RequestInvitePlayer(PlayerRef player) => Wish($"invite {player}", new() { Type = PendingRpcType.InvitePlayer, PlayerRef = player },
        () => PendingInvites.ContainsKey(player) || FindSlot(player) >= 0, InvitesFor);

    public void RequestDeclineInvite() => Wish("decline", new() { Type = PendingRpcType.DeclineInvite },
        () => !PendingInvites.ContainsKey(RoomRunner.LocalPlayer));

    void Wish(string name, PendingRpcRequest request, Func<bool> isSo, float patience = Patience) => Insist(name, isSo, () => RPC_Receive(request), patience);

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void Receive(PendingRpcRequest request, CallInfo call) => Apply(request, call.Sender);

    /// <summary>Players send requests only for themselves; only an invitation names another player.</summary>
    void Apply(PendingRpcRequest request, PlayerRef sender)
    {
        if (!HasStateAuthority) return;
        switch (request.Type)
        {
            case PendingRpcType.JoinLobby: JoinLobby(sender); break;
            case PendingRpcType.SetParticipantReady: ApplyParticipantReady(sender, request.ParticipantReady); break;
            case PendingRpcType.SetParticipantState: ApplyParticipantState(sender, request.ParticipantState); break;
            case PendingRpcType.SetFinishScore: UpdateFinishScore(sender, request.FinishTime, request.Score); break;
            case PendingRpcType.InvitePlayer when FindSlot(sender) >= 0: TryAddInvite(request.PlayerRef); break;
            case PendingRpcType.DeclineInvite: DeclineInvite(sender); break;
        }
    }

    // ---- authority

    /// <summary>
    /// When the peer with authority has left, one of the drivers takes over. Each waits for those ahead in the list, then assumes that they have crashed
    /// too, which the room may not have noticed yet.
    /// </summary>
    void MaybeRequestStateAuthority()
    {
        if (RoomRunner.IsHere(NetworkedObject.StateAuthority)) orphanedSince = RoomRunner.CurrentTick;
        else if (RoomRunner.CurrentTick >= orphanedSince + SecondsToTicks(HeirWaits * Heirs().TakeWhile(static heir => heir != RoomRunner.LocalPlayer).Count()))
        {
            orphanedSince = RoomRunner.CurrentTick;
            NetworkedObject.RequestAuthority();
        }
    }

    IEnumerable<PlayerRef> Heirs() => GetParticipantSnapshot().Select(static driver => driver.PlayerRef).Where(RoomRunner.IsHere);

    /// <summary>In a lobby the host must be one of the drivers. A running race keeps its authority, since the next driver may have crashed unnoticed.</summary>
    void HandLobbyOn()
    {
        if (SessionState == RaceSessionState.Waiting && Heirs().FirstOrDefault() is { IsNone: false } next) NetworkedObject.HandAuthorityTo(next);
    }

    protected override void AuthorityChanged()
    {
        if (!HasStateAuthority) return;
        ListenFirst();
        (FinalResultCount, FinalOutcomeCount) = (Places(FinalResultCount), Places(FinalOutcomeCount));
        foreach (var driver in ParticipantSlots)
            if (driver.Occupied && !RoomRunner.IsHere(driver.PlayerRef)) CleanupDisconnectedPlayer(driver.PlayerRef);
    }

    void CleanupDisconnectedPlayer(PlayerRef player)
    {
        if (!HasStateAuthority) return;
        RemoveParticipantFully(player);
        PendingInvites.Remove(player);
    }
}
