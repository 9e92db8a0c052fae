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

// Asking, answering and parting. The server decides; what it agreed to is written down here, and a player in the same room hears of it at once.
public sealed partial class FriendManager
{
    internal static readonly TimeSpan LateAnswer = TimeSpan.FromSeconds(6);

    static string LocalUserId => UserDetails.Instance?.Account.UserId ?? "";

    // ---- what the player does

    /// <summary>The one button for everybody who is no friend: it asks, withdraws, or says yes.</summary>
    public Task ToggleFriendRequest(string? userId) => GetFriendStatus(userId) switch
    {
        FriendStatus.None when !string.IsNullOrEmpty(userId) => SendFriendRequest(userId),
        FriendStatus.Pending => CancelFriendRequest(userId!),
        FriendStatus.Incoming when GetReceivedRequestInfo(userId)?.RequestId is { } request => AcceptFriendRequest(request),
        _ => Task.CompletedTask,
    };

    async Task SendFriendRequest(string userId)
    {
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
        if (GetFriendStatus(userId) != FriendStatus.Friend) // two who asked each other are friends already
            _sentRequests[userId] = new() { RequestId = response.Data?.RequestId, OtherUserId = userId };
        GameLog.Info($"[FriendManager] Sent friend request to {userId}");
        if (CharacterManager.FindByUserId(userId) is var other && other != null)
        {
            other.RPC_ReceiveFriendRequestNotification();
            other.RPC_FriendRequestSent(LocalUserId);
        }
        Announce(userId);
    }

    async Task CancelFriendRequest(string userId)
    {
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
        if (_receivedRequests.Find(held => held.RequestId == requestId) is { OtherUserId: { } friend } request)
        {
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
        string? userId = FindUserIdByRequestId(requestId);
        if (!response.IsSuccess)
        {
            HandleApiFailure($"rejecting friend request {requestId}", response, userId);
            return;
        }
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
        if (CharacterManager.FindByUserId(friendId) is var other && other != null) other.RPC_FriendRemoved(LocalUserId);
    }

    // ---- when the server refuses

    void HandleApiFailure(string action, IApiResponse? response, string? relatedUserId)
    {
        if (response is null)
        {
            GameLog.Error($"[FriendManager] {action} failed with no response.");
            return;
        }
        GameLog.Error($"[FriendManager] {action} failed. Status={response.StatusCode}, Error={response.Error}");
        InfoToast.Show(response.Reason);
        switch (response.StatusCode)
        {
            case 400 or 404 or 410: // what we believed is long over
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
                else _ = RefreshReceivedRequests(); // it was answered on the other device
                if (relatedUserId is not null && _sentRequests.Remove(relatedUserId)) Announce(relatedUserId);
                break;
            case 0 or >= 500: // it may have come about although no answer came
                GameLog.Warn($"[FriendManager] Server error while {action}. Refreshing friend data.");
                LoadAnew("server_error_refresh");
                _ = LookAgain();
                break;
        }
    }

    /// <summary>A line that is back delivers what was sent over it, some seconds after nobody waits for the answer any more.</summary>
    async Task LookAgain()
    {
        await Task.Delay(LateAnswer, Clock.Source);
        if (this != null) LoadAnew("late_answer");
    }

    string? FindUserIdByRequestId(string? requestId) => string.IsNullOrEmpty(requestId) ? null
        : _receivedRequests.Find(request => request.RequestId == requestId)?.OtherUserId
            ?? _sentRequests.Values.FirstOrDefault(request => request.RequestId == requestId)?.OtherUserId;

    bool ClearLocalStateForUser(string userId) =>
        _sentRequests.Remove(userId) | _friends.Remove(userId) | _receivedRequests.RemoveAll(request => request.OtherUserId == userId) > 0;

    // ---- what others did, as the server tells it

    public void AddOrUpdateReceivedRequest(string? requestId, string? otherUserId, string? otherUsername)
    {
        if (string.IsNullOrEmpty(requestId) || string.IsNullOrEmpty(otherUserId)) return;
        if (_receivedRequests.Find(request => request.RequestId == requestId) is { } known)
            (known.OtherUserId, known.OtherUsername) = (otherUserId, otherUsername);
        else if (GetReceivedRequestInfo(otherUserId) is not null) return;
        else
        {
            var request = new FriendRequestInfo { RequestId = requestId, OtherUserId = otherUserId, OtherUsername = otherUsername };
            _receivedRequests.Add(request);
            ShowIncomingFriendRequestNotification(request);
        }
        Announce(otherUserId);
    }

    /// <summary>He has withdrawn it.</summary>
    public void RemoveReceivedRequest(string? requestId, string? otherUserId)
    {
        bool hasChanged = _receivedRequests.RemoveAll(request => request.RequestId == requestId) > 0;
        if (string.IsNullOrEmpty(otherUserId)) return;
        if (_friends.Remove(otherUserId) | _sentRequests.Remove(otherUserId) | hasChanged) Announce(otherUserId);
    }

    public void OnFriendRequestAccepted(string? requestId, string? otherUserId, string? otherUsername)
    {
        if (string.IsNullOrEmpty(otherUserId)) return;
        ForgetRequests(requestId, otherUserId);
        Befriend(otherUserId, otherUsername);
    }

    /// <summary>The server says so. Both are told, he who asked and he who said yes.</summary>
    void Befriend(string userId, string? username, int? selectedProfilePictureId = null)
    {
        bool isNew = !_friends.ContainsKey(userId);
        SetFriendData(userId, username, selectedProfilePictureId);
        Announce(userId);
        LoadAnew("new_friend");
        if (!isNew) return;
        newFriends.Enqueue(NameOf(username));
        if (newFriends.Count == 1) StartRoutine(InfoToast.ShowAll(newFriends, static name => $"You and {name} are friends now", sign: Icons.Check));
    }

    public void OnFriendRequestRejected(string? requestId, string? otherUserId)
    {
        if (string.IsNullOrEmpty(otherUserId)) return;
        if (ForgetRequests(requestId, otherUserId) | _friends.Remove(otherUserId)) Announce(otherUserId);
    }

    public void OnFriendRemoved(string? otherUserId)
    {
        if (!string.IsNullOrEmpty(otherUserId) && ClearLocalStateForUser(otherUserId)) Announce(otherUserId);
    }

    bool ForgetRequests(string? requestId, string userId) =>
        _sentRequests.Remove(userId) | _receivedRequests.RemoveAll(request => request.RequestId == requestId || request.OtherUserId == userId) > 0;

    // ---- what players in the same room tell each other at once

    void ListenInRoom()
    {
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

    /// <summary>Nobody makes himself a friend, not even by asking: this player must have asked him too.</summary>
    void BelieveFriend(string userId)
    {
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
        var known = _receivedRequests.Select(request => request.RequestId).ToHashSet();
        var response = await APIManager.Instance.GetReceivedFriendRequestsAsync();
        if (!response.IsSuccess)
        {
            GameLog.Error($"[FriendManager] Failed to refresh received friend requests: {response.Error}");
            return;
        }
        var before = _receivedRequests.ToArray();
        KeepReceivedRequests(response.Data!);
        AnnounceAll(before.Concat(_receivedRequests).Select(request => request.OtherUserId ?? ""));
        known.UnionWith(before.Select(request => request.RequestId)); // the server's own message may have been faster
        if (_receivedRequests.Find(request => !known.Contains(request.RequestId)) is { } added) ShowIncomingFriendRequestNotification(added);
    }

    public void OnReceivedFriendRequestSent(string senderUserId)
    {
        GameLog.Info($"[FriendManager] Received notification that {senderUserId} sent us a friend request");
        if (GetFriendStatus(senderUserId) is not (FriendStatus.Pending or FriendStatus.Friend)) return; // the server's yes may have been faster
        GameLog.Info($"[FriendManager] Mutual friend requests detected with {senderUserId} - becoming friends instantly!");
        if (CharacterManager.FindByUserId(senderUserId) is var sender && sender != null) sender.RPC_BecameFriends(LocalUserId);
        OnBecameFriends(senderUserId);
    }

    /// <summary>His name comes with the next load, unless he stands in the same room. Only the server's word is told to the player: his may be a lie.</summary>
    public void OnBecameFriends(string friendUserId)
    {
        GameLog.Info($"[FriendManager] Became friends with {friendUserId}!");
        _sentRequests.Remove(friendUserId);
        SetFriendData(friendUserId, CharacterManager.FindByUserId(friendUserId) is var friend && friend != null ? friend.Nickname : Unknown);
        Announce(friendUserId);
        LoadAnew("new_friend");
    }

    static string NameOf(string? username) => string.IsNullOrWhiteSpace(username) ? "Someone" : PlayerText.HarmlessName(username);

    void ShowIncomingFriendRequestNotification(FriendRequestInfo? request)
    {
        if (request?.RequestId is not { } id) return;
        InboxPanel.Ask(request.OtherUserId, $"{NameOf(request.OtherUsername)} sent you a friend request", "Accept friend request?",
            onAccept: () => _ = AcceptFriendRequest(id), onDecline: () => _ = RejectFriendRequest(id),
            isWaiting: () => _receivedRequests.Exists(held => held.RequestId == id));
    }
}
