/*
 * Carries the local player's friend actions to the server and applies the results to _friends,
 * _sentRequests and _receivedRequests. An action awaits the server, changes these stores on
 * success and then calls Announce; a refusal goes to HandleApiFailure, which may drop outdated
 * entries or load everything again. What others do arrives as reports from the server or as room
 * events hooked in ListenInRoom, and ends in the same stores. One change can come by several
 * routes, and stores can change during an await, so the code looks entries up again afterwards and
 * copes with repeats.
 */
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Saves;
using static Kestrava.Game.Backend.APIManager;

namespace Kestrava.Game.Social.Friends;

// Sends, answers and cancels requests, and removes friends. The server decides; its result is stored here, and a player in the same room is told at once.
public sealed partial class FriendManager
{
    internal static readonly TimeSpan LateAnswer = TimeSpan.FromSeconds(6);

    static string LocalUserId => UserDetails.Instance?.Account.UserId ?? "";

    // ---- what the player does

    /// <summary>The action of the button for users who are not friends: sends a request, cancels it, or accepts theirs.</summary>
    public Task ToggleFriendRequest(string? userId) => GetFriendStatus(userId) switch
    {
        FriendStatus.None when !string.IsNullOrEmpty(userId) => SendFriendRequest(userId),
        FriendStatus.Pending => CancelFriendRequest(userId!),
        FriendStatus.Incoming when GetReceivedRequestInfo(userId)?.RequestId is { } request => AcceptFriendRequest(request),
        _ => Task.CompletedTask,
    };

    async Task SendFriendRequest(string userId)
    {
        // An Incoming status passes this check: a request sent to someone who has already asked is
        // a mutual one.
        if (GetFriendStatus(userId) is FriendStatus.Pending or FriendStatus.Friend)
        {
            GameLog.Warn($"[FriendManager] Not sending duplicate request to {userId}.");
            return;
        }
        if (APIManager.Instance == null) return;
        var response = await APIManager.Instance.SendFriendRequestAsync(userId);
        if (!response.IsSuccess)
        {
            HandleApiFailure($"sending friend request to {userId}", response, userId);
            return;
        }
        // The status is read again because the friendship may have been stored during the await. A
        // friend must not be listed under sent requests as well.
        if (GetFriendStatus(userId) != FriendStatus.Friend) // mutual requests make friends at once
            _sentRequests[userId] = new() { RequestId = response.Data?.RequestId, OtherUserId = userId };
        GameLog.Info($"[FriendManager] Sent friend request to {userId}");
        // The var pattern matches null too, so the real test is the != null after it. No character
        // is found when the user is not in this room.
        if (CharacterManager.FindByUserId(userId) is var other && other != null)
        {
            other.RPC_ReceiveFriendRequestNotification();
            // Unlike the message before it, this one names the sender, which
            // OnReceivedFriendRequestSent needs to spot mutual requests.
            other.RPC_FriendRequestSent(LocalUserId);
        }
        Announce(userId);
    }

    async Task CancelFriendRequest(string userId)
    {
        // Without a stored request there is nothing to cancel, and the server is not asked.
        // Withdrawing uses the same server call as declining.
        if (APIManager.Instance == null || !_sentRequests.TryGetValue(userId, out var request)) return;
        var response = await APIManager.Instance.RejectFriendRequestAsync(request.RequestId ?? "");
        if (!response.IsSuccess)
        {
            HandleApiFailure($"cancelling friend request to {userId}", response, userId);
            return;
        }
        _sentRequests.Remove(userId);
        GameLog.Info($"[FriendManager] Canceled friend request to {userId}");
        Announce(userId);
    }

    public async Task AcceptFriendRequest(string requestId)
    {
        if (APIManager.Instance == null) return;
        var response = await APIManager.Instance.AcceptFriendRequestAsync(requestId);
        if (!response.IsSuccess)
        {
            HandleApiFailure($"accepting friend request {requestId}", response, FindUserIdByRequestId(requestId));
            return;
        }
        // Searched after the await, since the server's own report may have removed the request and
        // added the friend by then. In that case nothing is found and Befriend is not called
        // twice.
        if (_receivedRequests.Find(held => held.RequestId == requestId) is { OtherUserId: { } friend } request)
        {
            // Removed before Befriend, whose Announce makes listeners read the stores: they should
            // not find the user as both friend and requester.
            _receivedRequests.Remove(request);
            Befriend(friend, request.OtherUsername, request.SelectedProfilePictureId);
        }
        GameLog.Info("[FriendManager] Friend request accepted");
    }

    /// <summary>Declines a request, or withdraws one of the player's own.</summary>
    public async Task RejectFriendRequest(string requestId)
    {
        if (APIManager.Instance == null) return;
        var response = await APIManager.Instance.RejectFriendRequestAsync(requestId);
        // Has to come before the removal below, after which the request id no longer leads to a
        // user.
        string? userId = FindUserIdByRequestId(requestId);
        if (!response.IsSuccess)
        {
            HandleApiFailure($"rejecting friend request {requestId}", response, userId);
            return;
        }
        // If no received request had this id, it belongs to one the player has sent, and those are
        // stored by user id.
        if (_receivedRequests.RemoveAll(request => request.RequestId == requestId) == 0 && userId is not null) _sentRequests.Remove(userId);
        GameLog.Info("[FriendManager] Friend request rejected");
        if (!string.IsNullOrEmpty(userId)) Announce(userId);
    }

    public async Task RemoveFriend(string friendId)
    {
        if (APIManager.Instance == null) return;
        var response = await APIManager.Instance.RemoveFriendAsync(friendId);
        if (!response.IsSuccess)
        {
            HandleApiFailure($"removing friend {friendId}", response, friendId);
            return;
        }
        _friends.Remove(friendId);
        Announce(friendId);
        GameLog.Info("[FriendManager] Friend removed");
        // The other player is told only after the server has agreed, and only when their character
        // is in this room.
        if (CharacterManager.FindByUserId(friendId) is var other && other != null) other.RPC_FriendRemoved(LocalUserId);
    }

    // ---- when the server refuses

    void HandleApiFailure(string action, IApiResponse? response, string? relatedUserId)
    {
        // With no response there is no status to act on, so the stores stay as they are and the
        // player sees no message.
        if (response is null)
        {
            GameLog.Error($"[FriendManager] {action} failed with no response.");
            return;
        }
        GameLog.Error($"[FriendManager] {action} failed. Status={response.StatusCode}, Error={response.Error}");
        InfoToast.Show(response.Reason);
        switch (response.StatusCode)
        {
            case 400 or 404 or 410: // our local state is outdated
                // For example, a 404 on cancelling means that the server no longer has the
                // request, so the local entry goes too. If nothing was stored for the user, there
                // is nothing to announce.
                if (string.IsNullOrEmpty(relatedUserId) || !ClearLocalStateForUser(relatedUserId)) break;
                GameLog.Warn($"[FriendManager] Cleared stale state for {relatedUserId} after '{action}'.");
                Announce(relatedUserId);
                break;
            case 401:
                GameLog.Warn($"[FriendManager] Unauthorized while {action}. User may be logged out.");
                break;
            case 409:
                GameLog.Warn($"[FriendManager] Conflict while {action}. Refreshing full friend data.");
                if (ShouldRunBackgroundOnlineTasks) LoadAnew("conflict_refresh");
                else _ = RefreshReceivedRequests(); // it may have been answered on another device
                // Runs after either kind of refresh. The button then stops showing a pending
                // request that the server has just disputed.
                if (relatedUserId is not null && _sentRequests.Remove(relatedUserId)) Announce(relatedUserId);
                break;
            case 0 or >= 500: // the request may have succeeded although no answer arrived
                GameLog.Warn($"[FriendManager] Server error while {action}. Refreshing friend data.");
                LoadAnew("server_error_refresh");
                _ = LookAgain();
                break;
        }
    }

    /// <summary>
    /// Loads once more after a while: when a connection recovers, a request may still reach the server seconds after we have stopped waiting.
    /// </summary>
    async Task LookAgain()
    {
        await Task.Delay(LateAnswer, Clock.Source);
        // The manager may be gone after the delay. A plain reference to this is never null, so the
        // test relies on the != operator of the component type.
        if (this != null) LoadAnew("late_answer");
    }

    /// <summary>
    /// Received requests are searched first, then sent ones. An empty id returns null at once;
    /// otherwise a null id would match a sent request that was stored without one.
    /// </summary>
    string? FindUserIdByRequestId(string? requestId) => string.IsNullOrEmpty(requestId) ? null
        : _receivedRequests.Find(request => request.RequestId == requestId)?.OtherUserId
            ?? _sentRequests.Values.FirstOrDefault(request => request.RequestId == requestId)?.OtherUserId;

    /// <summary>
    /// The single | runs all three removals. With || the first success would skip the others and
    /// leave the user in another store.
    /// </summary>
    bool ClearLocalStateForUser(string userId) =>
        _sentRequests.Remove(userId) | _friends.Remove(userId) | _receivedRequests.RemoveAll(request => request.OtherUserId == userId) > 0;

    // ---- what others did, as reported by the server

    public void AddOrUpdateReceivedRequest(string? requestId, string? otherUserId, string? otherUsername)
    {
        if (string.IsNullOrEmpty(requestId) || string.IsNullOrEmpty(otherUserId)) return;
        // A known request id only refreshes the user and name, without asking the player again. A
        // second request from the same user under another id is dropped, which keeps one request
        // per user.
        if (_receivedRequests.Find(request => request.RequestId == requestId) is { } known)
            (known.OtherUserId, known.OtherUsername) = (otherUserId, otherUsername);
        else if (GetReceivedRequestInfo(otherUserId) is not null) return;
        else
        {
            var request = new FriendRequestInfo { RequestId = requestId, OtherUserId = otherUserId, OtherUsername = otherUsername };
            // Added before the notification is shown, because the notification's isWaiting looks
            // for the request in this list.
            _receivedRequests.Add(request);
            ShowIncomingFriendRequestNotification(request);
        }
        Announce(otherUserId);
    }

    /// <summary>The sender has withdrawn the request.</summary>
    public void RemoveReceivedRequest(string? requestId, string? otherUserId)
    {
        // The request is removed even when no user id came with the report; there is then just
        // nobody to announce.
        bool hasChanged = _receivedRequests.RemoveAll(request => request.RequestId == requestId) > 0;
        if (string.IsNullOrEmpty(otherUserId)) return;
        if (_friends.Remove(otherUserId) | _sentRequests.Remove(otherUserId) | hasChanged) Announce(otherUserId);
    }

    public void OnFriendRequestAccepted(string? requestId, string? otherUserId, string? otherUsername)
    {
        if (string.IsNullOrEmpty(otherUserId)) return;
        // Clears the requests first, so that listeners called by Befriend see the user as a friend
        // and no longer as pending.
        ForgetRequests(requestId, otherUserId);
        Befriend(otherUserId, otherUsername);
    }

    /// <summary>Adds a friend confirmed by the server, and tells the player. This runs for both the sender and the receiver of the request.</summary>
    void Befriend(string userId, string? username, int? selectedProfilePictureId = null)
    {
        // Must be read before SetFriendData stores the user. A repeated report of the same
        // friendship then updates the data without a second message.
        bool isNew = !_friends.ContainsKey(userId);
        SetFriendData(userId, username, selectedProfilePictureId);
        Announce(userId);
        LoadAnew("new_friend");
        if (!isNew) return;
        newFriends.Enqueue(NameOf(username));
        // A count of 1 means that the queue was empty and no routine was showing names. If two
        // friends arrive together, the first starts the routine and the second just joins the
        // queue, which relies on ShowAll to work through it.
        if (newFriends.Count == 1) StartRoutine(InfoToast.ShowAll(newFriends, static name => $"You and {name} are friends now", sign: Icons.Check));
    }

    public void OnFriendRequestRejected(string? requestId, string? otherUserId)
    {
        if (string.IsNullOrEmpty(otherUserId)) return;
        // The single | makes sure that the friend entry is removed even when a request was found.
        if (ForgetRequests(requestId, otherUserId) | _friends.Remove(otherUserId)) Announce(otherUserId);
    }

    public void OnFriendRemoved(string? otherUserId)
    {
        // Reached from the server's report and from the room event. Whichever comes second finds
        // nothing left to clear and announces nothing.
        if (!string.IsNullOrEmpty(otherUserId) && ClearLocalStateForUser(otherUserId)) Announce(otherUserId);
    }

    /// <summary>
    /// Matches either id, so a report without a request id still clears what is held for the user.
    /// </summary>
    bool ForgetRequests(string? requestId, string userId) =>
        _sentRequests.Remove(userId) | _receivedRequests.RemoveAll(request => request.RequestId == requestId || request.OtherUserId == userId) > 0;

    // ---- what players in the same room tell each other directly

    void ListenInRoom()
    {
        // These events belong to the class and not to an instance, so each += here needs its -= in
        // StopListeningInRoom. Otherwise they would go on calling a manager that has stopped.
        CharacterManager.OnFriendRequestNotification += NotifyNewFriendRequest;
        CharacterManager.OnFriendRequestReceived += OnReceivedFriendRequestSent;
        CharacterManager.OnBecameFriendsWith += BelieveFriend;
        CharacterManager.OnFriendRemovedBy += OnFriendRemoved;
    }

    void StopListeningInRoom()
    {
        CharacterManager.OnFriendRequestNotification -= NotifyNewFriendRequest;
        CharacterManager.OnFriendRequestReceived -= OnReceivedFriendRequestSent;
        CharacterManager.OnBecameFriendsWith -= BelieveFriend;
        CharacterManager.OnFriendRemovedBy -= OnFriendRemoved;
    }

    /// <summary>Another peer's claim of a new friendship only counts if this player has sent them a request.</summary>
    void BelieveFriend(string userId)
    {
        // OnBecameFriends makes no check of its own, so the room event is hooked to this method
        // instead.
        if (GetFriendStatus(userId) == FriendStatus.Pending) OnBecameFriends(userId);
    }

    public void NotifyNewFriendRequest()
    {
        GameLog.Info("[FriendManager] Received friend request notification");
        _ = RefreshReceivedRequests();
    }

    async Task RefreshReceivedRequests()
    {
        if (APIManager.Instance == null) return;
        // Taken before the await, to tell later which requests are new. If A is known, B arrives
        // by server report during the wait and the answer holds A, B and C, then only C is shown
        // below.
        var known = _receivedRequests.Select(request => request.RequestId).ToHashSet();
        var response = await APIManager.Instance.GetReceivedFriendRequestsAsync();
        if (!response.IsSuccess)
        {
            GameLog.Error($"[FriendManager] Failed to refresh received friend requests: {response.Error}");
            return;
        }
        var before = _receivedRequests.ToArray();
        KeepReceivedRequests(response.Data!);
        // Covers users from both the old and the new list, so that those whose request has
        // vanished are refreshed too.
        AnnounceAll(before.Concat(_receivedRequests).Select(request => request.OtherUserId ?? ""));
        known.UnionWith(before.Select(request => request.RequestId)); // the server's notification may have arrived first
        if (_receivedRequests.Find(request => !known.Contains(request.RequestId)) is { } added) ShowIncomingFriendRequestNotification(added);
    }

    public void OnReceivedFriendRequestSent(string senderUserId)
    {
        GameLog.Info($"[FriendManager] Received notification that {senderUserId} sent us a friend request");
        if (GetFriendStatus(senderUserId) is not (FriendStatus.Pending or FriendStatus.Friend)) return; // the server may have confirmed the friendship first
        GameLog.Info($"[FriendManager] Mutual friend requests detected with {senderUserId} - becoming friends instantly!");
        // The sender's own request to this player is still pending on their side, which is what
        // lets this message pass their BelieveFriend.
        if (CharacterManager.FindByUserId(senderUserId) is var sender && sender != null) sender.RPC_BecameFriends(LocalUserId);
        OnBecameFriends(senderUserId);
    }

    /// <summary>
    /// Outside this room, the friend's name comes with the next load. The player is only told once the server confirms it, since a peer's claim may be false.
    /// </summary>
    public void OnBecameFriends(string friendUserId)
    {
        GameLog.Info($"[FriendManager] Became friends with {friendUserId}!");
        _sentRequests.Remove(friendUserId);
        // The nickname can be read only from a character in this room; otherwise Unknown stands in
        // until the load started below brings the name.
        SetFriendData(friendUserId, CharacterManager.FindByUserId(friendUserId) is var friend && friend != null ? friend.Nickname : Unknown);
        Announce(friendUserId);
        LoadAnew("new_friend");
    }

    static string NameOf(string? username) => string.IsNullOrWhiteSpace(username) ? "Someone" : PlayerText.HarmlessName(username);

    void ShowIncomingFriendRequestNotification(FriendRequestInfo? request)
    {
        // A request without an id could be neither accepted nor declined, so the player is not
        // asked.
        if (request?.RequestId is not { } id) return;
        // The handlers keep the id and not the request object. Once the request has left the list,
        // by an answer or a withdrawal, isWaiting returns false.
        InboxPanel.Ask(request.OtherUserId, $"{NameOf(request.OtherUsername)} sent you a friend request", "Accept friend request?",
            onAccept: () => _ = AcceptFriendRequest(id), onDecline: () => _ = RejectFriendRequest(id),
            isWaiting: () => _receivedRequests.Exists(held => held.RequestId == id));
    }
}
