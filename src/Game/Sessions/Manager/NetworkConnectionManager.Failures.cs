/*
 * Decides what follows when a runner shuts down, disconnects or fails to connect, and holds the
 * two ways of going on without it: offline mode and a fresh runner. The handlers ignore runners
 * other than the current one. HandleDisconnectedFromServer only notes the reason, which a later
 * shutdown uses in its log. HandleShutdown takes its decision from the state as it was, then
 * resets that state, and only then starts a recovery. The properties at the top keep these
 * handlers from cutting into a flow that is already leading to the menu.
 */
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.LiveConfig;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>
/// What the end of a runner means: nothing, when a flow asked for it; the way back to the menu, when the player was in a session; offline
/// mode, when he was on his way into the lobby. Whatever another flow already sees to is left to that flow.
/// </summary>
public sealed partial class NetworkConnectionManager
{
    /// <summary>
    /// Set on a disconnect, cleared on the next connection, so it tells a lost connection from
    /// other causes of a shutdown.
    /// </summary>
    string? _lastNetcodeDisconnectReason;
    DateTime? _lastNetcodeDisconnectUtc;

    bool WasOrWillBeInSession => IsStartingOperation || CurrentSessionMode != SessionMode.None;

    /// <summary>False while another flow has the matter in hand.</summary>
    bool AllowsNetcodeRealtimeFailureRecovery => !IsRecoveringToMenuOperation && !_sessionReplacementReclaimInProgress && !IsSessionReplacementKickActive
        && !_intentionalMenuReturnInProgress && !IsMenuRetryLoopActive;

    /// <summary>
    /// While a start request is running, its failure is left to that start, which would otherwise
    /// compete with a menu recovery.
    /// </summary>
    bool ShouldRecoverToMenuFromNetcodeFailure => AllowsNetcodeRealtimeFailureRecovery && WasOrWillBeInSession && !_startGameRequestInProgress;

    // ---- what the runner tells

    void HandleShutdown(SessionRunner runner, ShutdownReason reason)
    {
        if (runner != Runner) return; // an old one, long replaced
        // Both are taken before the reset below, which would wipe what they describe. A noted
        // disconnect outranks the reason given: Error after a disconnect is logged as
        // cloud_or_transport_disconnect, not as generic_netcode_error.
        string source = DescribeNetcodeFailureSource(reason, _startGameRequestInProgress), summary = BuildNetcodeLifecycleSummary(runner);
        DiagnoseWarning($"shutdown | reason={reason} source={source} {summary:raw} runner_running={runner.IsRunning}");
        Warn($"Netcode shutdown detected. Reason={reason}, Source={source}, "
            + $"Disconnect={GetLastNetcodeDisconnectReasonText()} ({GetLastNetcodeDisconnectAgeText()}), {Tail(runner)}");
        var (previousState, previousMode, wasStarting) = (State, CurrentSessionMode, IsStartingOperation);
        // Has to be settled before SetSessionMode(None): for a player in a running session the
        // mode is what makes this true, and after the reset the shutdown would pass for one in the
        // menu.
        bool recovers = reason != ShutdownReason.Ok && ShouldRecoverToMenuFromNetcodeFailure;
        DiagnoseWarning($"shutdown_recovery_decision | reason={reason} source={source} should_recover={recovers} "
            + $"previous_state={previousState} previous_session_mode={previousMode} was_starting={wasStarting}");

        ResetGameplaySceneFlowState();
        SetSessionMode(SessionMode.None);
        _playerUserIdCache.Clear();
        _listedRooms.ForgetJoinable();
        TellPlayerCount(0);
        _hasConsumedCurrentRunnerStart = _isConnected = false;
        ReevaluateSessionReady($"netcode_shutdown_{reason}");
        // Offline is kept, since a runner that ends there has taken no connection away.
        if (previousState != ConnectionState.Offline)
        {
            SetState(ConnectionState.Disconnected);
            // The player was on the way into the lobby. If offline play is not allowed, the call
            // returns false and the state stays Disconnected.
            if (reason != ShutdownReason.Ok && !recovers && previousState == ConnectionState.Connecting)
                EnterOfflineMode($"Connection shut down: {reason}", "Internet connection is required.");
        }
        // Only a missing scene brings a message of its own to the menu. A shutdown with Ok was
        // asked for and starts neither flow.
        if (recovers) RecoverToMenuFromRealtimeFailure($"Netcode shutdown: {reason}",
            reason == ShutdownReason.SceneMissing ? IslandFilesMessage : null);
        else if (reason != ShutdownReason.Ok) ReturnToLobby(previousState, reason);
    }

    /// <summary>The lobby was lost while the player stood in the menu: it comes back by itself.</summary>
    void ReturnToLobby(ConnectionState previous, ShutdownReason reason)
    {
        // The session mode is already None here, so the caller passes the earlier state, and
        // WasOrWillBeInSession now depends on a start being under way.
        if (previous == ConnectionState.Connected && !WasOrWillBeInSession && AllowsNetcodeRealtimeFailureRecovery)
            StartMenuRecoveryFlow(MenuRecoveryFlowKind.OfflineMenuRetry, "HandleShutdown", $"Lobby lost: {reason}");
    }

    /// <summary>
    /// Starts no recovery itself; that is left to the shutdown or connect failure handlers.
    /// </summary>
    void HandleDisconnectedFromServer(SessionRunner runner, string reason)
    {
        if (runner != Runner) return;
        (_lastNetcodeDisconnectReason, _lastNetcodeDisconnectUtc) = (reason, Clock.UtcNow);
        DiagnoseWarning($"disconnected_from_server | reason={reason} {BuildNetcodeLifecycleSummary(runner):raw}");
        Warn($"Netcode server disconnected. Reason={reason}, {Tail(runner)}");
    }

    void HandleConnectFailed(SessionRunner runner, string reason)
    {
        if (runner != Runner) return;
        DiagnoseError($"connect_failed | reason={reason} remote={runner.Region} {BuildNetcodeLifecycleSummary(runner):raw}");
        Warn($"Netcode connect failed. Reason={reason}, Remote={runner.Region}, {Tail(runner)}");
        // Without recovery nothing is changed here: state and mode stay as they are for the flow
        // that has the matter in hand.
        bool recovers = ShouldRecoverToMenuFromNetcodeFailure;
        DiagnoseWarning($"connect_failed_recovery_decision | reason={reason} should_recover={recovers} "
            + $"previous_session_mode={CurrentSessionMode} was_starting={IsStartingOperation}");
        if (recovers) RecoverToMenuFromRealtimeFailure($"Netcode connect failed: {reason}", null);
    }

    void HandleConnectedToServer(SessionRunner runner)
    {
        if (runner != Runner) return;
        (_lastNetcodeDisconnectReason, _lastNetcodeDisconnectUtc) = (null, null);
        Diagnose($"connected_to_server | session={GetNetcodeRunnerSessionName(runner)} region={ConnectedRegionCode}");
    }

    /// <summary>
    /// Shared by the shutdown and connect handlers, the check after waking and the API's recovery
    /// signal. The reason is for the log and the flow; menuMessage is for the player and may be
    /// null.
    /// </summary>
    void RecoverToMenuFromRealtimeFailure(string reason, string? menuMessage)
    {
        string disconnect = GetLastNetcodeDisconnectReasonText(), age = GetLastNetcodeDisconnectAgeText();
        DiagnoseWarning($"recover_to_menu_requested | reason={reason} state={State} "
            + $"active_operation={_activeOperation} last_disconnect={disconnect} last_disconnect_age={age}");
        Warn($"Starting menu recovery after Netcode failure. Reason={reason}, Disconnect={disconnect} ({age}), "
            + $"State={State}, SessionMode={CurrentSessionMode}, Operation={_activeOperation}.");
        StartMenuRecoveryFlow(MenuRecoveryFlowKind.NetcodeRealtimeFailure, "RecoverToMenuFromRealtimeFailure", reason,
            isImmediate: true, completionMessage: menuMessage);
    }

    // ---- without a connection

    /// <summary>False when the game may not be played offline.</summary>
    bool EnterOfflineMode(string reason, string blockedMessage)
    {
        // Checked before anything is touched, so after false the caller still has its former
        // state.
        if (LiveConfigService.GetOrDefault(GameConfigs.ForceInternet))
        {
            Warn($"Offline mode blocked by force_internet. Reason: {reason}");
            Say(blockedMessage);
            return false;
        }
        // The lobby attempt and those waiting for a session are ended first, so that nobody goes
        // on waiting for a connection once the state is Offline.
        CancelLobbyConnectionAttempt();
        CompleteAuthenticatedSessionWait(false);
        _isConnected = false;
        ReevaluateSessionReady("offline_mode");
        // A solo drive needs no connection and keeps its mode.
        if (!IsSingleplayer) SetSessionMode(SessionMode.None);
        // Calling again repeats the clean-up above but neither the message nor the state event.
        if (State == ConnectionState.Offline) return true;
        Info($"Entering offline mode. Reason: {reason}");
        SetState(ConnectionState.Offline);
        Say("Playing in offline mode.");
        return true;
    }

    /// <summary>After a start that failed: a new runner, as if nothing had been tried. A start that tries again keeps its turn.</summary>
    async Task ResetToCleanSlate(string reason, string? uiMessage, ActiveOperation preserveOperation)
    {
        StopIfOutrun();
        Warn($"Resetting to clean slate. Reason: {reason}");
        // Only in the menu scene: elsewhere the loading screen may still be covering a world that
        // is not ready.
        if (SceneLoader.Active.Name == menuSceneName)
        {
            HideLoadingScreen();
            GameState.IsInMenu = true;
        }
        // Set directly and not through SetState, so that the event can wait until mode, flags and
        // operation are reset too. It is then raised even if the state was Disconnected before.
        State = ConnectionState.Disconnected;
        SetSessionMode(SessionMode.None);
        _isConnected = false;
        ReevaluateSessionReady("reset_to_clean_slate");
        _hasConsumedCurrentRunnerStart = false;
        _activeOperation = preserveOperation;
        OnConnectionStateChanged?.Invoke(State);
        SayIfAny(uiMessage);
        // The old runner must be gone before CreateRunner makes its successor.
        await ShutdownAndDestroyRunnerAsync("ResetToCleanSlate");
        CreateRunner();
        // Set a second time, because the operation may have changed during the wait for the
        // shutdown. A start that tries again thus keeps its turn, and the login flow runs only
        // when no start is to go on.
        if (preserveOperation != ActiveOperation.None) _activeOperation = preserveOperation;
        else if (Account is { IsLoggedIn: true }) RunBackgroundTask(HandleAuthReadyAsync(), "ResetToCleanSlate"); // he may pick another room
    }

    // ---- for the log

    string DescribeNetcodeFailureSource(ShutdownReason reason, bool startRequested) => reason == ShutdownReason.Ok ? "intentional_or_clean_shutdown"
        : _lastNetcodeDisconnectReason is not null ? "cloud_or_transport_disconnect"
        : startRequested ? "start_game_failure"
        : reason == ShutdownReason.Error ? "generic_netcode_error" : "shutdown_reason_reported";

    /// <summary>As the log may hold it.</summary>
    string? GetNetcodeRunnerSessionName(SessionRunner? runner) => runner != null && runner.SessionName is { } name ? _listedRooms.Said(name) : null;

    /// <summary>
    /// A runner that is missing or has no region yet is logged with the region last connected to.
    /// </summary>
    string? GetNetcodeRunnerRegion(SessionRunner? runner) => runner != null && !string.IsNullOrEmpty(runner.Region) ? runner.Region : ConnectedRegionCode;

    string Tail(SessionRunner? runner) => $"Session={GetNetcodeRunnerSessionName(runner) ?? "none"}, Region={GetNetcodeRunnerRegion(runner) ?? "unknown"}, "
        + $"State={State}, SessionMode={CurrentSessionMode}, Operation={_activeOperation}, StartupPhase={CurrentStartupPhase}.";

    /// <summary>
    /// Put into other log lines as raw text, so it has to be key=value pairs itself; session name
    /// and region come from outside and pass through SanitizeValue.
    /// </summary>
    string BuildNetcodeLifecycleSummary(SessionRunner? runner) =>
        $"state={State} session_mode={CurrentSessionMode} active_operation={_activeOperation} startup_phase={CurrentStartupPhase} "
        + $"is_connected={Lower(_isConnected)} lobby_ready={Lower(IsLobbyReady)} realtime_ready={Lower(IsRealtimeReady)} session_ready={Lower(IsSessionReady)} "
        + $"menu_retry_active={Lower(IsMenuRetryLoopActive)} play_panel_busy={Lower(_playPanelStartupActive)} "
        + $"start_game_in_progress={Lower(_startGameRequestInProgress)} "
        + $"player_count={_playerCount} session={Backend.NetworkDiagnostics.SanitizeValue(GetNetcodeRunnerSessionName(runner) ?? "")} "
        + $"region={Backend.NetworkDiagnostics.SanitizeValue(GetNetcodeRunnerRegion(runner))} "
        + $"last_disconnect={GetLastNetcodeDisconnectReasonText()} last_disconnect_age={GetLastNetcodeDisconnectAgeText()}";
}
