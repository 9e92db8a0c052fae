/*
 * Brings a start from the login to a usable session and tells how far it came.
 * EnsureOnlineStartupReadyAsync follows a plan: login, reclaiming a session that was taken over,
 * then the notification channel and the lobby together, and for some plans a wait for recovery.
 * Two signals, one for the login and one for the session, join a waiting start to the code that
 * reports changes of state. A signal is answered once, and its field is cleared only while it
 * still holds that same signal. ReevaluateSessionReady has to be called after a change, as it
 * compares readiness with the last answer it told.
 */
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>
/// Whether the player can enter a room now: he is logged in, the notification channel is open, the lobby joined. It brings up what is missing,
/// and every wait has an end.
/// </summary>
public sealed partial class NetworkConnectionManager
{
    /// <summary>
    /// The outcome of a whole startup. StartupFailureReason below is only what a snapshot shows,
    /// and EnsureOnlineStartupReadyAsync turns it into one of these.
    /// </summary>
    public enum OnlineStartupResult { Ready, SessionUnavailable, SessionReclaimFailed, RealtimeUnavailable, LobbyUnavailable }
    public enum StartupFailureReason { None, SessionUnavailable, SessionReclaimFailed, RealtimeUnavailable, LobbyUnavailable }

    /// <summary>How a start behaves while it waits.</summary>
    public sealed record OnlineStartupPlan(string? Context = null, bool WaitForAuthenticatedSession = false, bool AllowSessionReadyRecoveryWait = false,
        bool AllowSessionReplacementReclaim = true, bool ShowReconnectMessage = true, bool ShowConnectingMessage = true,
        string? NotLoggedInMessage = null, string? SessionReclaimFailureMessage = null)
    {
        /// <summary>
        /// Waits for the login and for recovery, and carries no messages of its own: SayIfAny stays
        /// silent for this plan, and the caller deals with the failure by the result.
        /// </summary>
        public static OnlineStartupPlan ForPlayNow(string context) => new(context, WaitForAuthenticatedSession: true, AllowSessionReadyRecoveryWait: true);

        /// <summary>
        /// Does not wait for a login or for recovery: a player who is not logged in reads the
        /// message at once, and one failed attempt ends the startup.
        /// </summary>
        public static OnlineStartupPlan ForInteractiveMultiplayer(string context, string notLoggedInMessage, string sessionReclaimFailureMessage) =>
            new(context, NotLoggedInMessage: notLoggedInMessage, SessionReclaimFailureMessage: sessionReclaimFailureMessage);
    }

    /// <summary>Everything that readiness depends on, at one moment.</summary>
    public readonly record struct StartupSnapshot(bool HasAuthenticatedSession, bool IsRealtimeReady, bool IsLobbyReady, bool IsSessionReady,
        bool HasMenuRetryLoop, bool RealtimeReconnectAllowed, bool IsOfflineFallback, ConnectionState State, SessionMode CurrentSessionMode)
    {
        /// <summary>The lobby is there, and the notification channel comes back by itself.</summary>
        public bool IsRealtimeCatchupPending => IsLobbyReady && !IsRealtimeReady && RealtimeReconnectAllowed;
    }

    const int PlayNowAuthSessionWaitTimeoutMs = 15000;

    /// <summary>
    /// Null while nobody waits. The waiting side holds its own reference, so clearing the field
    /// does not take the answer from it.
    /// </summary>
    Signal<bool>? _authReadyTcs, _sessionReadyTcs;
    /// <summary>
    /// The first is the last answer that ReevaluateSessionReady told, not the present state; the
    /// second is true only while ReclaimSessionAsync runs.
    /// </summary>
    bool _sessionReadySignaled, _sessionReplacementReclaimInProgress;
    /// <summary>
    /// Serves only the elapsed time in the log. It is null until a recovery is marked as started,
    /// and again once a wait is resolved.
    /// </summary>
    DateTime? _sessionReadyRecoveryStartedUtc;

    /// <summary>
    /// Gathers the values once, so that a decision with several conditions works on one set.
    /// Without an Account it shows no login, no allowed reconnect and offline fallback.
    /// </summary>
    StartupSnapshot GetStartupSnapshot() => new(Account is { IsLoggedIn: true }, IsRealtimeReady, IsLobbyReady, IsSessionReady, IsMenuRetryLoopActive,
        Account is { IsReconnectAllowed: true }, IsOfflineFallback, State, CurrentSessionMode);

    bool IsOfflineFallback => Account is null or { IsOfflineFallback: true };

    /// <summary>
    /// Says whether waiting may help: the state is Offline, a retry loop runs, or only the
    /// notification channel is missing. If the lobby is missing with neither of the first two, the
    /// answer is false and the startup fails without a further wait.
    /// </summary>
    internal static bool CanAttemptSessionRecovery(StartupSnapshot now) =>
        now.State == ConnectionState.Offline || now.HasMenuRetryLoop || now is { IsLobbyReady: true, IsRealtimeReady: false };

    /// <summary>
    /// The first arm that fits wins, so a missing login hides everything else. If both channel and
    /// lobby are missing, the lobby is named; RealtimeUnavailable needs a lobby that is ready.
    /// </summary>
    internal static StartupFailureReason ClassifyStartupFailure(StartupSnapshot now) => now switch
    {
        { HasAuthenticatedSession: false } => StartupFailureReason.SessionUnavailable,
        { IsRealtimeReady: true, IsLobbyReady: true } => StartupFailureReason.None,
        { IsRealtimeReady: false, IsLobbyReady: true } => StartupFailureReason.RealtimeUnavailable,
        _ => StartupFailureReason.LobbyUnavailable,
    };

    // ---- bringing everything up

    async Task<OnlineStartupResult> EnsureOnlineStartupReadyAsync(OnlineStartupPlan? plan)
    {
        if (plan is null) return Exit(plan, "null_plan", OnlineStartupResult.LobbyUnavailable);
        if (plan.WaitForAuthenticatedSession)
        {
            SetStartupPhase(StartupPhase.WaitingForAuth);
            if (!await WaitForAuthenticatedSessionAsync()) return Exit(plan, "auth_wait_failed", OnlineStartupResult.SessionUnavailable);
        }
        else if (Account is not { IsLoggedIn: true })
        {
            SayIfAny(plan.NotLoggedInMessage);
            return Exit(plan, "not_logged_in", OnlineStartupResult.SessionUnavailable);
        }
        // Comes after the login check and before the normal bring-up. The reclaim restores channel
        // and lobby itself, so its result is final, and the recovery wait below is not used.
        if (plan.AllowSessionReplacementReclaim && IsSessionReplacementKickActive) return await ReclaimSessionAsync(plan);

        SetStartupPhase(StartupPhase.EnsuringSessionReady);
        if (await EnsureSessionReadyAsync(plan)) return Exit(plan, "session_ready_now", OnlineStartupResult.Ready);
        // Looks at a fresh snapshot, because the attempt above may have changed the state or left
        // a retry loop running.
        bool mayRecover = plan.AllowSessionReadyRecoveryWait && CanAttemptSessionRecovery(GetStartupSnapshot());
        if (mayRecover)
        {
            SetStartupPhase(StartupPhase.WaitingForRecovery);
            if (await WaitForSessionReadyRecoveryAsync()) return Exit(plan, "session_ready_recovered", OnlineStartupResult.Ready);
        }
        // Only a missing notification channel keeps its own result. The rest becomes
        // LobbyUnavailable, even a login that was lost during the attempt, which the
        // classification calls SessionUnavailable.
        var result = ClassifyStartupFailure(GetStartupSnapshot()) == StartupFailureReason.RealtimeUnavailable
            ? OnlineStartupResult.RealtimeUnavailable : OnlineStartupResult.LobbyUnavailable;
        // Called for its log line alone, and the returned value is dropped. This line tells
        // whether recovery was tried, the next one what was missing at the end.
        Exit(plan, mayRecover ? "session_ready_recovery_failed" : "session_ready_recovery_skipped", result,
            $" state={State} menu_retry_active={Lower(IsMenuRetryLoopActive)} session_ready={Lower(IsSessionReady)}");
        return Exit(plan, "lobby_unavailable", result,
            $" lobby_ready={Lower(IsLobbyReady)} realtime_ready={Lower(IsRealtimeReady)} session_ready={Lower(IsSessionReady)}");
    }

    static string Lower(bool value) => value ? "true" : "false";

    /// <summary>
    /// Hands the result back unchanged, so a return can log its branch in the same statement. The
    /// text in more follows the context directly and must therefore begin with a space.
    /// </summary>
    static OnlineStartupResult Exit(OnlineStartupPlan? plan, string branch, OnlineStartupResult result, string more = "")
    {
        if (result == OnlineStartupResult.Ready) Diagnose($"play_now_startup_exit | branch={branch} result={result} context={plan?.Context}{more:raw}");
        else DiagnoseWarning($"play_now_startup_exit | branch={branch} result={result} context={plan?.Context}{more:raw}");
        return result;
    }

    void SayIfAny(string? message)
    {
        if (!string.IsNullOrEmpty(message)) Say(message);
    }

    /// <summary>Another machine took the account's session over. The player presses Play here, so he wants it back.</summary>
    async Task<OnlineStartupResult> ReclaimSessionAsync(OnlineStartupPlan plan)
    {
        SetStartupPhase(StartupPhase.WaitingForRecovery);
        if (Account is null)
        {
            SayIfAny(plan.SessionReclaimFailureMessage);
            return Exit(plan, "session_reclaim_missing_api", OnlineStartupResult.SessionReclaimFailed);
        }
        // The flag is set before the sync call and cleared before the one in the finally block, so
        // each sync comes after the change. The finally block also covers an exception in the
        // restore.
        _sessionReplacementReclaimInProgress = true;
        SyncSessionReplacementReconnectSuppression();
        try
        {
            var restored = await TryRestoreRealtimeAndLobbyAsync("session reclaim", plan.Context, plan.ShowReconnectMessage, plan.ShowConnectingMessage,
                plan.NotLoggedInMessage, generation: null, default);
            // Only Connected lifts the kick. After any other result this method leaves it in
            // place, and the player reads the plan's message.
            if (restored == OnlineRestoreResult.Connected)
            {
                ClearSessionReplacementKick();
                return Exit(plan, "session_reclaim_ready", OnlineStartupResult.Ready);
            }
            SayIfAny(plan.SessionReclaimFailureMessage);
            return Exit(plan, "session_reclaim_failed", OnlineStartupResult.SessionReclaimFailed, $" restore_result={restored}");
        }
        finally
        {
            _sessionReplacementReclaimInProgress = false;
            SyncSessionReplacementReconnectSuppression();
        }
    }

    /// <summary>The notification channel and the lobby, side by side.</summary>
    async Task<bool> EnsureSessionReadyAsync(OnlineStartupPlan? plan)
    {
        if (plan is null || Account is not { } account) return false;
        Diagnose($"session_ready_ensure_start | context={plan.Context} lobby_ready={IsLobbyReady} realtime_ready={IsRealtimeReady}");
        if (IsSessionReady)
        {
            Diagnose($"session_ready_ensure_done | context={plan.Context} result=already_ready lobby_ready={IsLobbyReady} realtime_ready={IsRealtimeReady}");
            return true;
        }
        // Reconnecting is allowed again only while no session mode is active; during a session the
        // setting is left as it is.
        if (CurrentSessionMode == SessionMode.None) account.IsReconnectAllowed = true;
        // Both attempts are started before either is awaited, so 3 and 5 seconds of work take
        // about 5 and not 8. A part that is ready already is replaced by a finished task.
        var realtime = account.IsRealtimeReady ? Task.FromResult(APIManager.RealtimeConnectAttemptResult.Connected)
            : account.EnsureRealtimeConnectedForMenuRetryAsync(plan.Context ?? "");
        var lobby = IsLobbyReady ? Task.FromResult(true)
            : EnsureLobbyConnectedAsync(plan.Context, plan.ShowReconnectMessage, plan.ShowConnectingMessage, plan.NotLoggedInMessage);
        Diagnose($"session_ready_ensure_wait | context={plan.Context} phase=realtime lobby_task_completed={lobby.IsCompleted}");
        var realtimeResult = await realtime;
        if (realtimeResult == APIManager.RealtimeConnectAttemptResult.Connected) _playNowTimer.MarkPlayNowRealtimeReady();
        Diagnose($"session_ready_ensure_wait | context={plan.Context} phase=realtime_done realtime_result={realtimeResult} realtime_ready={IsRealtimeReady}");
        // Awaited even when the channel has failed, so the lobby attempt has finished before the
        // caller judges the state.
        bool isInLobby = await lobby;
        Diagnose($"session_ready_ensure_wait | context={plan.Context} phase=lobby_done lobby_connected={isInLobby} state={State}");
        // The two results may be old by now: the channel can drop while the lobby is still
        // connecting. IsSessionReady is therefore read again, and all three must hold.
        bool isReady = realtimeResult == APIManager.RealtimeConnectAttemptResult.Connected && isInLobby && IsSessionReady;
        string result = isReady ? "ready" : "not_ready";
        Diagnose($"session_ready_ensure_done | context={plan.Context} result={result} "
            + $"realtime_result={realtimeResult} lobby_connected={isInLobby} session_ready={IsSessionReady}");
        return isReady;
    }

    /// <summary>For rooms that the player picks himself: he reads why it did not work, and nothing else happens.</summary>
    async Task<bool> TryPrepareInteractiveOnlineStartupAsync(OnlineStartupPlan plan, string lobbyUnavailable)
    {
        var result = await EnsureOnlineStartupReadyAsync(plan);
        // The other two failures have had their message from the plan during the startup. Saying
        // this one as well would give the player two.
        if (result is OnlineStartupResult.RealtimeUnavailable or OnlineStartupResult.LobbyUnavailable) SayIfAny(lobbyUnavailable);
        return result == OnlineStartupResult.Ready;
    }

    // ---- waiting for the login

    async Task<bool> WaitForAuthenticatedSessionAsync()
    {
        if (Account is { IsLoggedIn: true }) return true;
        // In offline fallback, which includes a missing Account, the answer is no at once instead
        // of after the time limit.
        if (IsOfflineFallback) return false;
        // Kept in a local as well, since CompleteAuthenticatedSessionWait may clear the field
        // before this method looks at the answer.
        var wait = _authReadyTcs = new();
        try
        {
            // When the state is Offline the signal is answered with false here, so the wait below
            // ends without using its 15 seconds.
            if (State == ConnectionState.Offline) wait.TrySetResult(false);
            Say("Connecting to online services...");
            // Two questions: did the signal come in time, and was its answer yes. A timeout makes
            // the first false, and the signal is then not awaited again, which could last without
            // end.
            return await WaitForTaskWithTimeoutAsync(wait.Task, PlayNowAuthSessionWaitTimeoutMs,
                $"Play Now timed out waiting for an authenticated API session after {PlayNowAuthSessionWaitTimeoutMs}ms.") && await wait.Task;
        }
        catch (OperationCanceledException)
        {
            // A cancelled wait counts as no login, so the startup ends with SessionUnavailable and
            // not with an exception.
            return false;
        }
        finally
        {
            // A later start may have put its own signal here, and that one must stay.
            if (_authReadyTcs == wait) _authReadyTcs = null;
        }
    }

    /// <summary>
    /// Ends the login wait with either answer. With nobody waiting, a success still marks the timer
    /// and the rest does nothing.
    /// </summary>
    void CompleteAuthenticatedSessionWait(bool isReady)
    {
        if (isReady) _playNowTimer.MarkPlayNowAuthReady();
        var wait = _authReadyTcs;
        wait?.TrySetResult(isReady);
        if (_authReadyTcs == wait) _authReadyTcs = null;
    }

    // ---- waiting until the session is ready

    void InstallSessionReadyWait(Signal<bool> wait, string reason)
    {
        // From here on ReevaluateSessionReady and CompleteSessionReadyWait can end this wait.
        // Installing does not look at the present state;
        // TryResolveSessionReadyWaitFromCurrentState does.
        _sessionReadyTcs = wait;
        Diagnose($"session_ready_wait_install | reason={reason} state={State} realtime_ready={IsRealtimeReady} lobby_ready={IsLobbyReady}");
    }

    /// <summary>
    /// Answers a wait from what is true now. The return value says that this call ended the wait,
    /// not that the session is ready: a wait ended with false returns true as well.
    /// </summary>
    bool TryResolveSessionReadyWaitFromCurrentState(Signal<bool>? wait, string reason)
    {
        if (wait is null) return false;
        var now = GetStartupSnapshot();
        // Affects only the log. A signal that is not in the field can still be resolved below.
        bool isInstalled = wait == _sessionReadyTcs;
        if (isInstalled)
            Diagnose($"session_ready_wait_check | reason={reason} state={State} session_mode={CurrentSessionMode} "
                + $"realtime_ready={now.IsRealtimeReady} lobby_ready={now.IsLobbyReady}");
        // The order counts: a replaced session fails the wait even if channel and lobby look
        // ready, and readiness is asked before an active session mode fails it.
        if (IsSessionReplacementKickActive) return ResolveSessionReadyWait(wait, false, $"{reason}_session_replaced");
        if (now.IsSessionReady) return ResolveSessionReadyWait(wait, true, $"{reason}_already_ready");
        if (CurrentSessionMode != SessionMode.None) return ResolveSessionReadyWait(wait, false, $"{reason}_session_started");
        // Offline fallback ends the wait only when no retry loop runs. With a loop the wait stays
        // open, as the loop may still bring the session back.
        if (now.IsOfflineFallback && !now.HasMenuRetryLoop) return ResolveSessionReadyWait(wait, false, $"{reason}_offline_fallback");
        if (isInstalled)
            Diagnose($"session_ready_wait_pending | reason={reason} state={State} realtime_ready={now.IsRealtimeReady} "
                + $"lobby_ready={now.IsLobbyReady} menu_retry_active={now.HasMenuRetryLoop}");
        return false;
    }

    /// <summary>True when this call ended the wait.</summary>
    bool ResolveSessionReadyWait(Signal<bool>? wait, bool recovered, string reason)
    {
        // Only the first answer to a signal gets through. A later call returns false and leaves
        // the log, the field and the start time alone.
        if (wait is null || !wait.TrySetResult(recovered)) return false;
        // Must be read before the start time is cleared below. With no start time the helper gives
        // -1, which is written as "unknown"; 1200 becomes "1200ms".
        string result = recovered ? "ready" : "failed", elapsed = GetSessionReadyRecoveryElapsedMs() is >= 0 and var ms ? $"{ms}ms" : "unknown";
        Diagnose($"session_ready_wait_resolved | result={result} reason={reason} elapsed={elapsed}");
        if (_sessionReadyTcs == wait) _sessionReadyTcs = null;
        _sessionReadyRecoveryStartedUtc = null;
        return true;
    }

    void CompleteSessionReadyWait(bool recovered, string reason)
    {
        // The timer is marked even if nobody waits, or if the wait was answered before.
        if (recovered) _playNowTimer.MarkPlayNowSessionReady();
        ResolveSessionReadyWait(_sessionReadyTcs, recovered, reason);
    }

    /// <summary>Somebody changed what readiness depends on. Only a new answer is told.</summary>
    void ReevaluateSessionReady(string reason)
    {
        // Stands before the comparison, so the timer sees partial progress too, such as a lobby
        // that joined while the channel is still missing.
        _playNowTimer.CapturePlayNowTimingMilestones(GetStartupSnapshot());
        bool isReady = IsSessionReady;
        // No answer is repeated: not ready twice in a row ends here. For the same reason a wait
        // installed while the session was already told as ready gets nothing from this method and
        // needs the check of the current state.
        if (isReady == _sessionReadySignaled) return;
        _sessionReadySignaled = isReady;
        if (isReady)
        {
            Diagnose($"session_ready | reason={reason} state={State} session_mode={CurrentSessionMode} last_disconnect={GetLastNetcodeDisconnectReasonText()}");
            _playNowTimer.MarkPlayNowSessionReady();
            ResolveSessionReadyWait(_sessionReadyTcs, true, reason);
            return;
        }
        // Losing readiness is only logged. An open wait is not failed by it, since the session may
        // still come back.
        Diagnose($"session_not_ready | reason={reason} state={State} session_mode={CurrentSessionMode} "
            + $"last_disconnect={GetLastNetcodeDisconnectReasonText()} last_disconnect_age={GetLastNetcodeDisconnectAgeText()}");
        LogSessionReadyRecoveryPath(reason);
    }

    // ---- for the log

    void MarkSessionReadyRecoveryStarted(string reason)
    {
        _sessionReadyRecoveryStartedUtc = Clock.UtcNow;
        Diagnose($"session_ready_recovery_start | reason={reason} state={State} session_mode={CurrentSessionMode} "
            + $"last_disconnect={GetLastNetcodeDisconnectReasonText()} last_disconnect_age={GetLastNetcodeDisconnectAgeText()}");
    }

    /// <summary>
    /// Gives -1 when no recovery was marked. A clock that was set back can also make it negative,
    /// so callers take any negative value as unknown.
    /// </summary>
    long GetSessionReadyRecoveryElapsedMs() => _sessionReadyRecoveryStartedUtc is { } start ? (long)(Clock.UtcNow - start).TotalMilliseconds : -1;

    /// <summary>
    /// Names what has to happen next, and the first arm that fits wins, so the order is the
    /// priority. Logged in and in the lobby, with the channel down, no retry loop and reconnect
    /// allowed, it gives "wait_for_realtime"; with reconnect not allowed it falls to the last arm.
    /// </summary>
    internal string DescribeSessionReadyRecoveryPath() => (IsSessionReplacementKickActive, IsRecoveringToMenuOperation, GetStartupSnapshot()) switch
    {
        (true, _, _) => "session_replacement_menu_recovery",
        (_, true, _) => "structured_menu_recovery",
        (_, _, { CurrentSessionMode: not SessionMode.None }) => "active_session_flow",
        (_, _, { IsSessionReady: true }) => "already_ready",
        (_, _, { State: ConnectionState.Offline } or { HasMenuRetryLoop: true }) => "menu_retry_recovery",
        (_, _, { HasAuthenticatedSession: false, IsOfflineFallback: true }) => "offline_fallback",
        (_, _, { HasAuthenticatedSession: false }) => "wait_for_authenticated_token",
        (_, _, { IsRealtimeReady: true, IsLobbyReady: true }) => "already_ready",
        (_, _, { IsRealtimeReady: true }) => "wait_for_lobby",
        (_, _, { RealtimeReconnectAllowed: true }) => "wait_for_realtime",
        _ => "wait_for_recovery_to_reenable_realtime",
    };

    void LogSessionReadyRecoveryPath(string reason)
    {
        // Leaves before the snapshot and the texts are made when diagnostics are off.
        if (!NetworkDiagnostics.Enabled) return;
        bool isWaiting = _sessionReadyTcs is not null;
        Diagnose($"session_ready_recovery_path | reason={reason} next={DescribeSessionReadyRecoveryPath()} "
            + $"wait_installed={isWaiting} last_disconnect={GetLastNetcodeDisconnectReasonText()} "
            + $"last_disconnect_age={GetLastNetcodeDisconnectAgeText()} state={State} session_mode={CurrentSessionMode}");
    }

    string GetLastNetcodeDisconnectReasonText() => _lastNetcodeDisconnectReason ?? "none";

    /// <summary>
    /// Gives an age only if both reason and time are known and the time is not in the future, so
    /// the log never shows a negative age.
    /// </summary>
    string GetLastNetcodeDisconnectAgeText() =>
        _lastNetcodeDisconnectReason is not null && _lastNetcodeDisconnectUtc is { } when && Clock.UtcNow >= when
            ? $"{(long)(Clock.UtcNow - when).TotalMilliseconds}ms" : "unknown";
}
