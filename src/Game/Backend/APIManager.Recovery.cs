using Kestrava.Engine.Input;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Backend;

/// <summary>
/// Keeps the notification channel alive, and reconnects it with growing pauses. When that fails for too long, the session manager takes over.
/// </summary>
public sealed partial class APIManager
{
    const int WebSocketHeartbeatSilenceSeconds = 30; // without any message
    const int WebSocketHeartbeatCheckIntervalSeconds = 5;
    const int SpareTokenLife = 1800; // seconds; renewed so early that the token is still valid after a while without the server
    const int MaxWebSocketReconnectAttempts = 10, WebSocketReconnectMaxDelaySeconds = 60;
    const string Heartbeat = """{"type":"heartbeat","data":null}""";

    bool _realtimeReconnectAllowed = true;
    CancellationTokenSource? reconnecting;

    /// <summary>False while the session manager is repairing a broken session.</summary>
    public static bool IsRealtimeReconnectAllowed => Instance?._realtimeReconnectAllowed == true;
    public void SetRealtimeReconnectAllowed(bool allowed) => _realtimeReconnectAllowed = allowed;

    bool IsReconnectEpisodeActive => reconnecting is not null;

    // ---- heartbeats

    async Task SendHeartbeatsAsync(NotificationSocket socket)
    {
        while (_websocket == socket)
        {
            if (Clock.SinceStart - socket.LastActivity >= WebSocketHeartbeatSilenceSeconds) await ProbeAsync(socket);
            if (!HasAuthTokenLifetime(SpareTokenLife)) RunApiBackgroundTask(RefreshTokenAsync(tokenOnly: true), "Token renewal");
            if (IsProfileWaiting) await SyncAuthoritativeLocalProfileToServerIfNeededAsync();
            await WaitAsync(WebSocketHeartbeatCheckIntervalSeconds * 1000, socket.Life);
        }
    }

    /// <summary>True when a heartbeat can be sent. Otherwise the channel is closed and reconnected.</summary>
    async Task<bool> ProbeAsync(NotificationSocket socket)
    {
        if (_websocket != socket || !socket.IsReady) return false;
        if (socket.IsSending) return true;
        try
        {
            await socket.SendAsync(Heartbeat);
            return true;
        }
        catch (Exception fault)
        {
            RealtimeLogWarning($"heartbeat_send_failed | error={fault.Message}");
            if (_websocket != socket) return false;
            await DisconnectWebSocket();
            RaiseCoordinationSignal(NetworkCoordinationBus.SignalType.RealtimeUnavailable, "realtime_unavailable");
            ScheduleWebSocketReconnectIfNeeded("heartbeat send failure");
            return false;
        }
    }

    // ---- reconnecting

    void ScheduleWebSocketReconnectIfNeeded(string reason)
    {
        if (!IsRunning || !HasSession || !_realtimeReconnectAllowed || IsReconnectEpisodeActive) return;
        reconnecting = CancellationTokenSource.CreateLinkedTokenSource(Lifetime);
        RunApiBackgroundTask(ReconnectAsync(reason, reconnecting.Token), nameof(ReconnectAsync));
    }

    async Task ReconnectAsync(string reason, CancellationToken stop)
    {
        RealtimeLogInfo($"reconnect_start | reason={reason}");
        int pause = FirstPause;
        for (int attempt = 1; attempt <= MaxWebSocketReconnectAttempts; attempt++)
        {
            await WaitAsync(ApplySmallRetryJitterMs(pause), stop);
            pause = Math.Min(2 * pause, WebSocketReconnectMaxDelaySeconds * 1000);
            if (!_realtimeReconnectAllowed) break;
            RealtimeLogInfo($"reconnect_attempt | reason={reason} attempt={attempt} max_attempts={MaxWebSocketReconnectAttempts}");
            await EnsureWebSocketConnectedAsync("reconnect loop", ownedByReconnectEpisode: true);
            stop.ThrowIfCancellationRequested(); // cancelled when the channel is open
        }
        StopReconnectEpisode("given up");
        if (_realtimeReconnectAllowed)
            RaiseCoordinationSignal(NetworkCoordinationBus.SignalType.RealtimeRecoveryRequired, "WebSocket reconnection failed after max attempts.");
    }

    void StopReconnectEpisode(string reason)
    {
        if (reconnecting is not { } episode) return;
        RealtimeLogInfo($"reconnect_stop | reason={reason}");
        reconnecting = null;
        episode.Cancel();
    }

    // ---- for the session manager

    public async Task SuspendRealtimeReconnectsAsync()
    {
        StopReconnectEpisode("suspend_realtime");
        await DisconnectWebSocket();
    }

    /// <summary>Opens the channel. If it seems to be open already, tests it first.</summary>
    public async Task<RealtimeConnectAttemptResult> EnsureRealtimeConnectedForMenuRetryAsync(string reason)
    {
        bool wasReady = IsRealtimeReady;
        var result = await EnsureWebSocketConnectedAsync(reason);
        if (result == RealtimeConnectAttemptResult.Connected && wasReady && !await ProbeAsync(_websocket!)) result = RealtimeConnectAttemptResult.ConnectFailed;
        return result == RealtimeConnectAttemptResult.ConnectFailed ? await EnsureWebSocketConnectedAsync(reason, forceReconnect: true) : result;
    }

    // ---- the player comes back

    protected override void Frame()
    {
        if (Devices.GotFocus) CheckConnection();
    }

    /// <summary>
    /// Players may have mended their network in another window, so this checks at once whether the connection works, instead of waiting for the next attempt.
    /// </summary>
    void CheckConnection()
    {
        if (!IsRunning || Instance != this) return;
        if (!_realtimeReconnectAllowed) RaiseCoordinationSignal(NetworkCoordinationBus.SignalType.WakeMenuRetryRequested, "app_resume");
        else if (HasSession && _webSocketConnectTask is null) RunApiBackgroundTask(EnsureRealtimeConnectedForMenuRetryAsync("app resume"), "Resume");
    }
}
