using Kestrava.Engine.Rooms;
using Kestrava.Realtime;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

// How wishes reach whoever holds the race, also when he has just gone.
public sealed partial class RaceSessionInstance
{
    /// <summary>s; then nobody pays for it any more.</summary>
    public const float JoinTimeoutSeconds = 8;

    const float Patience = 60; // s; a dead game keeps its seat, and so the race, for a quarter of a minute
    const float InvitesFor = InviteCooldownSeconds + 1.5f; // s; whoever has just not answered is asked as soon as he may be
    internal const float LeavesWithin = 1; // s; whoever holds the race may have died, and is missed only much later
    const float HeirWaits = 1; // s, for each one before him
    const string Place = "place";

    bool takesPart; // as this player wishes it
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

    /// <summary>That he drives, or has left. A game that was killed in the lobby says neither, and finds its stake again.</summary>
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

    /// <summary>Everybody speaks for himself; only an invitation is about somebody else.</summary>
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

    // ---- who holds it

    /// <summary>
    /// When its holder has gone, a driver takes over. Each waits for those before him, since the first may have died as well, and the room has not missed
    /// him yet.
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

    /// <summary>A lobby has its host among its drivers. A race stays with whoever has it, since the next in the list may have died on the road.</summary>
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
