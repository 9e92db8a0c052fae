/*
 * Keeps the WebSocket on which the server pushes events, and turns its messages into events,
 * ledger settlements, car syncs and coordination signals. EnsureRealtimeReadyAsync leads to the
 * internal connect, which numbers and opens a socket, starts ListenAsync and then waits until
 * HandleMessage has seen auth_ok. The field _websocket names the socket in force, and code
 * resuming after an await compares its own socket with it and stops on a mismatch. A deliberate
 * disconnect clears the field first and so stays quiet, while an unexpected end goes through
 * HandleCloseAsync, which chooses between reconnecting, renewing the token and following the other
 * device.
 */
using System.Text.Json;
using Kestrava.Engine;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Backend;

/// <summary>
/// The notification channel: while the player is logged in, one connection stays open on which the server reports what happens elsewhere. There is at most one;
/// messages from an older one are ignored.
/// </summary>
public sealed partial class APIManager
{
    const string WebSocketNetworkArea = "WS";
    /// <summary>
    /// 1008 is the WebSocket standard's code for a policy violation and is handled like 4001, by
    /// renewing the token. Codes from 4000 up are free for applications, so both sides must agree
    /// on 4001 and 4002.
    /// </summary>
    const int InvalidTokenCloseCode = 4001, PolicyCloseCode = 1008, SessionReplacedCloseCode = 4002;
    const int OtherDevicePause = 10_000; // milliseconds between checks, since a game without a channel gets no notifications
    const int PausesUntilCars = 3;       // the other device uploads a bought car a little later than its price

    NotificationSocket? _websocket;
    Task<bool>? _webSocketConnectTask;
    bool _webSocketConnectTaskIsForceReconnect;
    /// <summary>
    /// Raised by one for each connection attempt, so the first socket has number 1. The number also
    /// tells whether a newer attempt has begun since.
    /// </summary>
    int socketCount;

    /// <summary>
    /// ReconnectSuppressed means that no attempt was made because none is wanted now. ConnectFailed
    /// also covers a missing session.
    /// </summary>
    public enum RealtimeConnectAttemptResult { Connected, ConnectFailed, ReconnectSuppressed }

    public static event Action<UserNotification>? OnNotificationReceived;
    public static event Action<FriendPresence>? OnFriendPresenceReceived;
    /// <summary>The channel is open again after an interruption, during which something may have been missed.</summary>
    public static event Action? OnRealtimeReconnected;

    public static bool IsRealtimeReady => Instance != null && Instance._websocket is { IsReady: true };

    // ---- opening

    public Task<RealtimeConnectAttemptResult> EnsureRealtimeReadyAsync(string reason) => EnsureWebSocketConnectedAsync(reason);

    /// <summary>Opens the channel unless it is open. Concurrent callers share one attempt; a forced one always makes a new connection.</summary>
    async Task<RealtimeConnectAttemptResult> EnsureWebSocketConnectedAsync(string reason, bool forceReconnect = false, bool ownedByReconnectEpisode = false)
    {
        // Loops because the state may have changed during the wait for another caller's attempt:
        // the obstacles and the running task are both checked again before a new attempt starts.
        while (true)
        {
            // The pattern matches only if FindObstacle returned a value; null means that nothing
            // stands in the way.
            if (FindObstacle() is var (result, obstacle))
            {
                RealtimeLogWarning($"connect_skip | reason={obstacle} requested_reason={reason}");
                return result;
            }
            if (_webSocketConnectTask is not { } running) break;
            // A forced caller that meets an ordinary attempt waits for it to end and then makes
            // its own. If the running attempt is itself forced, its result is shared, since it
            // already brings a new connection.
            bool mustReplace = forceReconnect && !_webSocketConnectTaskIsForceReconnect;
            bool isConnected = await running;
            if (!mustReplace) return isConnected ? RealtimeConnectAttemptResult.Connected : RealtimeConnectAttemptResult.ConnectFailed;
        }
        var attempt = EnsureWebSocketConnectedInternalAsync(reason, forceReconnect, ownedByReconnectEpisode);
        (_webSocketConnectTask, _webSocketConnectTaskIsForceReconnect) = (attempt, forceReconnect);
        try
        {
            return await attempt ? RealtimeConnectAttemptResult.Connected : RealtimeConnectAttemptResult.ConnectFailed;
        }
        finally
        {
            // Cleared only by its own attempt, so that a newer one stored meanwhile stays visible
            // to later callers.
            if (_webSocketConnectTask == attempt) _webSocketConnectTask = null;
        }
    }

    (RealtimeConnectAttemptResult, string)? FindObstacle() =>
        !IsRunning ? (RealtimeConnectAttemptResult.ReconnectSuppressed, "not_playing")
        : !_realtimeReconnectAllowed ? (RealtimeConnectAttemptResult.ReconnectSuppressed, "reconnect_suppressed")
        : NetworkCoordinationBus.ShouldSuppressSessionReplacementReconnect ? (RealtimeConnectAttemptResult.ReconnectSuppressed, "session_replaced")
        : !HasSession ? (RealtimeConnectAttemptResult.ConnectFailed, "not_logged_in")
        : null;

    async Task<bool> EnsureWebSocketConnectedInternalAsync(string reason, bool forceReconnect, bool ownedByReconnectEpisode)
    {
        // While the reconnect loop is active, only its own attempts pass freely. A forced attempt
        // from elsewhere ends the loop first, so that the two do not replace each other's sockets.
        if (IsReconnectEpisodeActive && !ownedByReconnectEpisode)
        {
            if (!forceReconnect) return false; // the reconnect loop is trying already
            StopReconnectEpisode("ensure_force_reconnect");
        }
        if (!forceReconnect && _websocket is { IsReady: true }) return true;
        await DisconnectWebSocket();
        if (ownedByReconnectEpisode && neighbours.Length > 0) await FindServerAsync();
        string? token = await GetAuthTokenForRealtimeAsync();
        if (token is null) ScheduleWebSocketReconnectIfNeeded("no token"); // it has expired, and the server cannot be reached to renew it
        if (!IsRunning || token is null) return false;

        // Stored before it is opened, so that a disconnect or another attempt during the awaits
        // below shows up as a mismatch with the field.
        var socket = _websocket = new(++socketCount);
        RealtimeLogInfo(
            $"connect_start | reason={reason} force_reconnect={forceReconnect} owned_by_episode={ownedByReconnectEpisode} debug_socket_id={socket.Number}");
        try
        {
            await socket.OpenAsync(new($"{ApiHttpBaseUrlToWebSocketBaseUrl(BaseAddress)}/ws/notifications?token={Escape(token)}"));
        }
        catch (Exception fault)
        {
            RealtimeLogError($"connect_fail | debug_socket_id={socket.Number} context={reason} error={fault.Message}");
            return await GiveUpAsync(socket, "connect failure");
        }
        if (_websocket != socket) return false;
        // Listening must start before the wait below, because auth_ok arrives as an ordinary
        // message and only ListenAsync reads it.
        RunApiBackgroundTask(ListenAsync(socket), nameof(ListenAsync));
        return await socket.WaitForAuthenticationAsync() || await GiveUpAsync(socket, "auth confirmation timeout");
    }

    /// <summary>
    /// Always returns false, so that callers can return its result directly. If the socket closed
    /// before authentication, HandleCloseAsync may have cleared the field already; the check then
    /// prevents a second reconnect from being scheduled.
    /// </summary>
    async Task<bool> GiveUpAsync(NotificationSocket socket, string reason)
    {
        if (_websocket != socket) return false; // it was closed or replaced meanwhile
        await DisconnectWebSocket();
        ScheduleWebSocketReconnectIfNeeded(reason);
        return false;
    }

    internal static string ApiHttpBaseUrlToWebSocketBaseUrl(string address) =>
        address.StartsWith("http", StringComparison.OrdinalIgnoreCase) ? string.Concat("ws", address.AsSpan(4)) : address;

    /// <summary>Closes the channel without raising a signal, and without reconnecting.</summary>
    Task DisconnectWebSocket()
    {
        if (_websocket is not { } socket) return Task.CompletedTask;
        // Must come before the closing: ListenAsync then finds a mismatch when its receive ends
        // and skips HandleCloseAsync, which would signal and reconnect.
        _websocket = null;
        RealtimeLogInfo($"disconnect_request | debug_socket_id={socket.Number} socket_state={socket.State}");
        return socket.CloseAsync();
    }

    // ---- listening

    async Task ListenAsync(NotificationSocket socket)
    {
        while (await socket.ReceiveAsync() is { } message)
        {
            if (_websocket != socket) return;
            // The catch is inside the loop, so a malformed message or a failing event handler
            // costs only that message and the channel goes on.
            try
            {
                HandleMessage(socket, message);
            }
            catch (Exception fault)
            {
                Log.Report(fault);
                RealtimeLogError($"message_processing_failed | error={fault.Message}");
            }
        }
        if (_websocket == socket && IsRunning) await HandleCloseAsync(socket);
    }

    void HandleMessage(NotificationSocket socket, string text)
    {
        // The document is disposed on return, so elements such as data must not be kept; handlers
        // get deserialized objects instead.
        using var message = JsonDocument.Parse(text);
        // Without a "data" property, data is left with the kind Undefined, which the object checks
        // below reject.
        message.RootElement.TryGetProperty("data", out var data);
        string? type = message.RootElement.TryGetProperty("type", out var name) ? name.GetString() : null;
        switch (type)
        {
            case null or "" or "heartbeat":
                break;
            case "auth_ok":
                HandleWebSocketAuthenticated(socket);
                break;
            case "notification":
                // Without a subscriber it must not reach Book, which would record it as applied.
                // Book returns an empty list for a repeated one, so the loop then does nothing.
                // Handlers should apply it synchronously, since Book has already started the task
                // that saves and confirms it.
                if (data.ValueKind != JsonValueKind.Object || OnNotificationReceived is null) break; // the server will send it again
                foreach (var notification in Book([data.Deserialize<UserNotification>(json)!])) OnNotificationReceived(notification);
                break;
            case "friend_presence":
                if (data.ValueKind == JsonValueKind.Object) OnFriendPresenceReceived?.Invoke(data.Deserialize<FriendPresence>(json)!);
                break;
            case "car_sold" or "purse_changed":
                HearOtherDevices(); // a reward claimed on the other device is still offered here
                _ = Ledger.Settle();
                break;
            case "cars_changed":
                RunApiBackgroundTask(SyncCarsFromServerToLocalAsync(), nameof(SyncCarsFromServerToLocalAsync));
                break;
            case "online_player_count":
                // A number that does not fit an int is skipped. Data that is missing or not a
                // number throws, which ListenAsync reports, and the count stays as it was.
                if (data.TryGetInt32(out int online)) SetOnlinePlayerCount(online);
                break;
            case "session_replaced":
                HandleSessionReplacementMessage(socket);
                break;
            default:
                RealtimeLogWarning($"message_unknown_type | type={type} debug_socket_id={socket.Number}");
                break;
        }
    }

    void HandleWebSocketAuthenticated(NotificationSocket socket)
    {
        // A repeated auth_ok must not start a second heartbeat loop or raise the signals again.
        if (socket.IsReady) return;
        socket.Authenticate();
        startupTimes.Mark("realtime_ready");
        RealtimeLogInfo($"realtime_ready | debug_socket_id={socket.Number}");
        RunApiBackgroundTask(SendHeartbeatsAsync(socket), nameof(SendHeartbeatsAsync));
        RaiseCoordinationSignal(NetworkCoordinationBus.SignalType.RealtimeReady, "realtime_ready");
        StopReconnectEpisode("auth_ok");
        // Counts attempts, not successes: if socket 1 never authenticated, socket 2 is still
        // treated as a return and the catch-up runs.
        bool isBack = socket.Number > 1;
        TryStartNetworkTimeSync(isDoubtful: isBack);
        if (!isBack) return;
        OnRealtimeReconnected?.Invoke();
        if (!IsGuest) RunApiBackgroundTask(CatchUpAfterSilenceAsync(), nameof(CatchUpAfterSilenceAsync));
    }

    /// <summary>The account has logged in on another device. The session manager decides whether to take it back.</summary>
    void HandleSessionReplacementMessage(NotificationSocket socket)
    {
        // Both the message and the close code 4002 lead here. The mark lets only the first of them
        // start the following loop and raise the signal.
        if (socket.WasReplaced) return;
        socket.WasReplaced = true;
        RealtimeLogWarning($"session_replaced | debug_socket_id={socket.Number}");
        RunApiBackgroundTask(FollowOtherDeviceAsync(socket), nameof(FollowOtherDeviceAsync));
        RaiseCoordinationSignal(NetworkCoordinationBus.SignalType.SessionReplacementDetected, "session_replaced");
        // After a close the field is already null and the socket disposed, so there is nothing
        // left to disconnect.
        if (_websocket == socket) RunApiBackgroundTask(DisconnectWebSocket(), nameof(DisconnectWebSocket));
    }

    /// <summary>
    /// Follows the balance while the account is in use on another device. The player may come back to this menu, and must not be shown money that is already
    /// spent.
    /// </summary>
    async Task FollowOtherDeviceAsync(NotificationSocket replaced)
    {
        var purse = CurrencyManager.Wallet;
        int pauses = 0; // since the balance last changed
        // Ends once the session is gone or a newer socket has been numbered, even if that one has
        // yet to connect.
        do
        {
            HearOtherDevices(); // cars and parts won there do not change the balance
            await Ledger.Settle();
            pauses = CurrencyManager.Wallet == purse ? pauses + 1 : 0;
            purse = CurrencyManager.Wallet;
            // Equality makes this happen once per quiet spell. If a check sees a new balance,
            // pauses is 0; the next three unchanged checks make it 3, so the cars are fetched
            // about 30 seconds later. Further checks count on to 4 and 5 without fetching, until
            // the balance changes again.
            if (pauses == PausesUntilCars) await SyncCarsFromServerToLocalAsync();
            await WaitAsync(OtherDevicePause, Lifetime);
        }
        while (HasSession && replaced.Number == socketCount); // also with an expired token, e.g. after the machine has slept
    }

    async Task HandleCloseAsync(NotificationSocket socket)
    {
        // The code and the ready state are read before the socket is disposed below.
        int code = socket.CloseCode;
        bool wasReady = socket.HasBeenReady, isReplaced = code == SessionReplacedCloseCode, isTokenRefused = code is InvalidTokenCloseCode or PolicyCloseCode;
        RealtimeLogInfo($"disconnect | reason=close_code_{code} debug_socket_id={socket.Number}");
        _websocket = null;
        socket.Dispose();
        if (isReplaced)
        {
            HandleSessionReplacementMessage(socket);
            return;
        }
        if (!isTokenRefused)
        {
            // A socket that never became ready raised no RealtimeReady, so its loss is not
            // signalled, but a reconnect is still scheduled.
            if (wasReady) RaiseCoordinationSignal(NetworkCoordinationBus.SignalType.RealtimeUnavailable, "realtime_unavailable");
            ScheduleWebSocketReconnectIfNeeded("socket close");
            return;
        }
        RealtimeLogWarning($"token_invalid | debug_socket_id={socket.Number} action=refresh");
        // Retrying with the refused token would only be refused again, so it is renewed first. The
        // recovery signal is raised only if that fails.
        if (await RefreshTokenAsync(tokenOnly: false)) return;
        RaiseCoordinationSignal(NetworkCoordinationBus.SignalType.RealtimeRecoveryRequired, "WebSocket token refresh failed.");
    }

    void RaiseCoordinationSignal(NetworkCoordinationBus.SignalType signal, string reason)
    {
        // Signals are dropped once the game is no longer running, so that a late close or message
        // does not set off recovery.
        if (IsRunning) NetworkCoordinationBus.RaiseSignal(signal, reason);
    }

    static void RealtimeLogInfo(NetworkLine line) => NetworkDiagnostics.LogInfo(WebSocketNetworkArea, ScriptName, line);
    static void RealtimeLogWarning(NetworkLine line) => NetworkDiagnostics.LogWarning(WebSocketNetworkArea, ScriptName, line);
    static void RealtimeLogError(NetworkLine line) => NetworkDiagnostics.LogError(WebSocketNetworkArea, ScriptName, line);
}
