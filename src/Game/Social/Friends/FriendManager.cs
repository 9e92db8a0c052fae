/*
 * Holds friends and open requests in memory, replaces them with whole loads from the server, and
 * patches friends with live presence updates in between. Profile, reconnect and connection events
 * lead to RequestFriendDataRefresh, which skips the load if the last one is fresh and otherwise
 * hands LoadOrTellAsync to the loading rounds. Presence that arrives during a load is applied at
 * once and also stored, then replayed over the loaded data, because the response may be older.
 * Listeners hear of changes by user id, so the data has to be complete before AnnounceAll runs.
 */
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Sessions;
using static Kestrava.Game.Backend.APIManager;

namespace Kestrava.Game.Social.Friends;

/// <summary>
/// The local copy of the server's friend data: friends, where they are, and open requests. Screens read it and redraw with <see cref="OnFriendDataChanged"/>.
/// </summary>
[OnlyOne(Second.Rests)]
public sealed partial class FriendManager : Component
{
    const string Unknown = "Unknown";

    /// <summary>Several triggers coincide at the start; one load within this time serves them all.</summary>
    static readonly TimeSpan FriendBootstrapFreshWindow = TimeSpan.FromSeconds(3);

    readonly Dictionary<string, FriendRequestInfo> _sentRequests = new(StringComparer.Ordinal); // by receiver
    readonly Dictionary<string, FriendData> _friends = new(StringComparer.Ordinal);
    readonly List<FriendRequestInfo> _receivedRequests = [];
    readonly List<FriendPresence> newsWhileLoading = []; // presence updates that are newer than the data being loaded
    readonly Queue<string> newFriends = []; // still to be shown: several requests can be accepted at once
    readonly Rounds loading = new();
    bool isOutdated; // a friend was added since the last load, or updates may have been missed
    /// <summary>
    /// Stays default until a load succeeds and returns to default when the connection goes offline.
    /// HasLoaded and the freshness check both take default to mean that there is no load to rely
    /// on.
    /// </summary>
    DateTime _lastFriendBootstrapSuccessUtc; // network time

    public static FriendManager? Instance => Only<FriendManager>.Living;

    /// <summary>Raised with a user's id when their friendship, request or presence has changed.</summary>
    public static event Action<string>? OnFriendDataChanged;

    /// <summary>More changes of the same batch follow. Lists wait for the last one and redraw once.</summary>
    public static bool MoreFollow { get; private set; }

    // ---- life

    protected override void Started()
    {
        OnProfileReady += HandleProfileReady;
        OnRealtimeReconnected += HandleReconnected;
        OnFriendPresenceReceived += HearOfFriend;
        NetworkConnectionManager.Instance?.OnConnectionStateChanged += HandleConnectionStateChanged;
        ListenInRoom();
        WatchRoom();
        // The profile may have become ready before the subscription above, so the handler is
        // called by hand; otherwise the first load would wait for another trigger.
        if (IsProfileReady) HandleProfileReady();
    }

    /// <summary>
    /// Mirrors Started. A handler left on a static event would keep this component reachable and
    /// would still be called after its end.
    /// </summary>
    protected override void Destroyed()
    {
        OnProfileReady -= HandleProfileReady;
        OnRealtimeReconnected -= HandleReconnected;
        OnFriendPresenceReceived -= HearOfFriend;
        NetworkConnectionManager.Instance?.OnConnectionStateChanged -= HandleConnectionStateChanged;
        StopListeningInRoom();
        StopWatchingRoom();
    }

    void HandleProfileReady() => RequestFriendDataRefresh("profile_ready");
    /// <summary>
    /// Takes the way through LoadAnew, because with the plain request a load that finished a second
    /// before would still count as fresh and hide what was missed.
    /// </summary>
    void HandleReconnected() => LoadAnew("realtime_reconnected");

    /// <summary>
    /// Connected passes through both statements: it asks for a load and also announces the friends,
    /// so that rows redraw before the response is there. Offline skips the second announcement
    /// because ForgetWhereabouts makes its own.
    /// </summary>
    void HandleConnectionStateChanged(NetworkConnectionManager.ConnectionState state)
    {
        if (state == NetworkConnectionManager.ConnectionState.Connected) RequestFriendDataRefresh("lobby_connected");
        if (state == NetworkConnectionManager.ConnectionState.Offline) ForgetWhereabouts();
        else AnnounceAll(_friends.Keys); // presence is only shown while connected
    }

    static FriendManager() => Statics.ResetWith(static () => OnFriendDataChanged = null);

    // ---- queries

    public FriendStatus GetFriendStatus(string? userId) =>
        string.IsNullOrEmpty(userId) ? FriendStatus.None
        : _friends.ContainsKey(userId) ? FriendStatus.Friend
        : _sentRequests.ContainsKey(userId) ? FriendStatus.Pending
        : GetReceivedRequestInfo(userId) is not null ? FriendStatus.Incoming
        : FriendStatus.None;

    /// <summary>
    /// The list is new, so a caller can walk it while a load refills the dictionary. The FriendData
    /// objects in it are the kept ones: presence updates change them in place, and the next load
    /// replaces them with new objects.
    /// </summary>
    public List<FriendData> GetAllFriends() => [.. _friends.Values];
    public List<FriendRequestInfo> GetReceivedRequests() => [.. _receivedRequests];
    public List<FriendRequestInfo> GetSentRequests() => [.. _sentRequests.Values];

    public string? GetSentRequestId(string? otherUserId) =>
        !string.IsNullOrEmpty(otherUserId) && _sentRequests.TryGetValue(otherUserId, out var request) ? request.RequestId : null;

    /// <summary>
    /// Received requests stay in a list in the order they were stored, so this searches from the
    /// front, and the first match wins if a user appears twice.
    /// </summary>
    public FriendRequestInfo? GetReceivedRequestInfo(string? otherUserId) =>
        string.IsNullOrEmpty(otherUserId) ? null : _receivedRequests.Find(request => request.OtherUserId == otherUserId);

    /// <summary>
    /// MoreFollow has to be set before the event is raised, since listeners read it during the
    /// call. A single change passes false and is therefore drawn at once.
    /// </summary>
    static void Announce(string userId, bool moreFollow = false)
    {
        MoreFollow = moreFollow;
        OnFriendDataChanged?.Invoke(userId);
    }

    // ---- loading

    public bool HasLoaded => _lastFriendBootstrapSuccessUtc != default;

    /// <summary>
    /// With the window of 3 seconds, a request 2.9 seconds after a successful load is skipped, and
    /// one after exactly 3 seconds loads again. A set isOutdated overrides the window.
    /// </summary>
    bool IsFriendBootstrapFresh =>
        !isOutdated && _lastFriendBootstrapSuccessUtc != default && NetworkUtcNow - _lastFriendBootstrapSuccessUtc < FriendBootstrapFreshWindow;

    /// <summary>
    /// Forces a new load. The server only sends changes, so a new friend's presence, or anything missed while disconnected, has to be fetched.
    /// </summary>
    void LoadAnew(string reason)
    {
        // Set before the request, which would otherwise be dropped by the freshness check.
        isOutdated = true;
        RequestFriendDataRefresh(reason);
    }

    /// <summary>Called after a change: a load that is underway may not include it yet, so another one follows.</summary>
    public void DoubtLoading()
    {
        if (loading.IsRunning) LoadAnew("news_while_loading");
    }

    /// <summary>Called when a friend list is opened.</summary>
    public void RefreshFriends() => RequestFriendDataRefresh("list_opened");

    void RequestFriendDataRefresh(string reason)
    {
        if (APIManager.Instance == null || !ShouldRunBackgroundOnlineTasks) return;
        if (IsFriendBootstrapFresh)
        {
            Diagnose($"refresh_skip | reason={reason} status=fresh");
            return;
        }
        // Read before Ask, which can change this state. If another round is already queued, it
        // serves this request too and nothing more is logged.
        if (!loading.IsAskedAgain) Diagnose($"{(loading.IsRunning ? "refresh_queue" : "refresh_start")} | reason={reason}");
        _ = loading.Ask(LoadOrTellAsync);
    }

    /// <summary>
    /// The task that runs this is discarded, so exceptions have to be caught and logged here or
    /// they would go unnoticed.
    /// </summary>
    async Task LoadOrTellAsync()
    {
        try
        {
            await LoadFriendDataAsync();
        }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"[FriendManager] Friend bootstrap refresh failed unexpectedly: {fault}");
        }
    }

    async Task LoadFriendDataAsync()
    {
        // Checked again because a queued round starts later than it was asked for. If two triggers
        // coincide, the second round finds the first one's result fresh and ends here without a
        // request.
        if (APIManager.Instance == null || !ShouldRunBackgroundOnlineTasks || IsFriendBootstrapFresh) return;
        GameLog.Info("[FriendManager] Loading friend data...");
        newsWhileLoading.Clear();
        // Reset before the await, not after it: if LoadAnew sets the flag while the response is
        // under way, it stays set and the follow-up round really loads.
        isOutdated = false;
        var response = await APIManager.Instance.GetFriendsBootstrapAsync();
        // After a failure, the earlier friends, requests and success time stay as they were, and
        // nothing is announced.
        if (!response.IsSuccess)
        {
            GameLog.Warn($"[FriendManager] Failed to load friend bootstrap data: {response.Error}");
            return;
        }
        // Has to be read before the next call, which clears the collections.
        var before = KnownUserIds(); // removed friends are announced too
        ApplyFriendLoadResponses(response.Data!);
        // Needs the friends in place, since it goes through them and not through the entries.
        ApplyFriendPresenceSnapshot(response.Data!.Presence!);
        _lastFriendBootstrapSuccessUtc = NetworkUtcNow;
        // Replayed after the snapshot, which would otherwise overwrite them. Updates about users
        // who are no longer friends are dropped inside.
        foreach (var news in newsWhileLoading) ApplyFriendPresence(news);
        AnnounceAll([.. before, .. KnownUserIds()]);
        if (loading.IsAskedAgain) Diagnose($"refresh_rerun | reason=queued_follow_up");
    }

    void ApplyFriendLoadResponses(FriendsBootstrapResponse all)
    {
        // Clearing means that each friend becomes a new object made from id, name and picture
        // only, so the presence snapshot has to follow before anything is announced.
        _friends.Clear();
        foreach (var friend in all.Friends!) SetFriendData(friend.FriendId, friend.Username, friend.SelectedProfilePictureId);
        GameLog.Info($"[FriendManager] Loaded {_friends.Count} friends.");
        KeepSentRequests(all.SentRequests!);
        GameLog.Info($"[FriendManager] Loaded {_sentRequests.Count} sent requests.");
        KeepReceivedRequests(all.ReceivedRequests!);
        GameLog.Info($"[FriendManager] Loaded {_receivedRequests.Count} received requests.");
    }

    /// <summary>
    /// Requests without a user id are left out, as they could not serve as a key. Of two requests
    /// to the same user, the later one in the list is kept.
    /// </summary>
    void KeepSentRequests(List<FriendRequestInfo> requests)
    {
        _sentRequests.Clear();
        foreach (var request in requests)
            if (!string.IsNullOrEmpty(request.OtherUserId)) _sentRequests[request.OtherUserId] = request;
    }

    void KeepReceivedRequests(List<FriendRequestInfo> requests)
    {
        _receivedRequests.Clear();
        _receivedRequests.AddRange(requests);
    }

    string[] KnownUserIds() => [.. _friends.Keys, .. RequestedUserIds()];
    /// <summary>
    /// Received requests may lack a user id, unlike the sent ones, so an empty id can be among
    /// those announced.
    /// </summary>
    string[] RequestedUserIds() => [.. _sentRequests.Keys, .. _receivedRequests.Select(request => request.OtherUserId ?? "")];

    /// <summary>
    /// Copies the ids first, because a listener could change the dictionary whose keys are being
    /// walked. If a, b and b, c are passed, then a, b and c are announced, with MoreFollow true,
    /// true and false. Without ids nothing is raised.
    /// </summary>
    static void AnnounceAll(IEnumerable<string> userIds)
    {
        string[] all = [.. userIds.Distinct()];
        for (int i = 0; i < all.Length; i++) Announce(all[i], moreFollow: i < all.Length - 1);
    }

    /// <summary>Reloads sent and received requests.</summary>
    public async Task RefreshRequestsAsync()
    {
        if (APIManager.Instance == null || !ShouldRunBackgroundOnlineTasks) return;
        // Both requests are started before the first await, so they run side by side.
        var (sending, receiving) = (APIManager.Instance.GetSentFriendRequestsAsync(), APIManager.Instance.GetReceivedFriendRequestsAsync());
        var (sent, received) = (await sending, await receiving);
        // One success is enough to go on; the direction that failed keeps its earlier requests.
        if (!sent.IsSuccess && !received.IsSuccess)
        {
            GameLog.Warn("[FriendManager] Failed to refresh friend requests from the server.");
            return;
        }
        // Taken before the lists are replaced, so that users whose request has disappeared are
        // announced as well.
        var affected = RequestedUserIds();
        if (sent.IsSuccess) KeepSentRequests(sent.Data!);
        if (received.IsSuccess) KeepReceivedRequests(received.Data!);
        AnnounceAll([.. affected, .. RequestedUserIds()]);
    }

    /// <summary>Adds or updates a friend. Missing values leave the known ones unchanged.</summary>
    void SetFriendData(string? userId, string? username, int? selectedProfilePictureId = null)
    {
        if (string.IsNullOrEmpty(userId)) return;
        if (!_friends.TryGetValue(userId, out var friend))
        {
            _friends[userId] = new(userId, username, selectedProfilePictureId ?? 0);
            return;
        }
        if (!string.IsNullOrEmpty(username)) friend.Username = username;
        friend.SelectedProfilePictureId = selectedProfilePictureId ?? friend.SelectedProfilePictureId;
    }

    // ---- presence

    void ApplyFriendPresenceSnapshot(List<FriendPresence> presence)
    {
        var seen = presence.Where(entry => !string.IsNullOrEmpty(entry?.FriendId)).ToLookup(entry => entry.FriendId!);
        foreach (var friend in _friends.Values)
        {
            // A friend the server does not mention becomes offline and roomless. The picture is
            // passed along because ApplyPresenceToFriend takes it over unconditionally, while a
            // missing name leaves the known one.
            if (!seen.Contains(friend.UserId))
                ApplyPresenceToFriend(friend, new() { SelectedProfilePictureId = friend.SelectedProfilePictureId });
            foreach (var entry in seen[friend.UserId]) ApplyPresenceToFriend(friend, entry);
        }
        GameLog.Info($"[FriendManager] Loaded {presence.Count} friend presence entries.");
    }

    void HearOfFriend(FriendPresence presence)
    {
        if (loading.IsRunning) newsWhileLoading.Add(presence);
        ApplyFriendPresence(presence);
    }

    public void ApplyFriendPresence(FriendPresence? presence)
    {
        if (string.IsNullOrEmpty(presence?.FriendId) || !_friends.TryGetValue(presence.FriendId, out var friend)) return;
        if (ApplyPresenceToFriend(friend, presence)) Announce(friend.UserId);
    }

    /// <summary>True when anything has changed. A room without a name counts as none.</summary>
    static bool ApplyPresenceToFriend(FriendData friend, FriendPresence presence)
    {
        // Tuples compare by value, so a repeated identical update returns false and causes no
        // redraw. A new field that should trigger one has to be added to both tuples.
        var before = (friend.Username, friend.SelectedProfilePictureId, friend.AppOnline, friend.InRoom, friend.GameId, friend.Region, friend.IsPrivate);
        bool isInRoom = presence.InRoom && !string.IsNullOrEmpty(presence.GameId);
        friend.Username = presence.Username ?? friend.Username;
        (friend.SelectedProfilePictureId, friend.AppOnline, friend.InRoom) = (presence.SelectedProfilePictureId, presence.AppOnline, isInRoom);
        (friend.GameId, friend.Region, friend.IsPrivate) = isInRoom ? (presence.GameId, presence.Region, presence.IsPrivate) : (null, null, null);
        return before != (friend.Username, friend.SelectedProfilePictureId, friend.AppOnline, friend.InRoom, friend.GameId, friend.Region, friend.IsPrivate);
    }

    /// <summary>Clears all presence, since nobody can be joined without a server.</summary>
    void ForgetWhereabouts()
    {
        // Without this time the next connection loads again even within the fresh window, and
        // HasLoaded turns false. Friends and requests themselves are kept.
        _lastFriendBootstrapSuccessUtc = default;
        ApplyFriendPresenceSnapshot([]);
        AnnounceAll([.. _friends.Keys]);
    }

    static void Diagnose(string line)
    {
        if (NetworkDiagnostics.Enabled) GameLog.Info($"[FriendManager] {line}");
    }
}
