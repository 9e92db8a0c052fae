/*
 * Brings the online session back when Play Now finds it not ready, and returns false when that did
 * not work. WaitForSessionReadyRecoveryAsync goes through the steps in order: an attempt of its
 * own, a short wait for realtime, the attempt that the menu loop is already running, and a last
 * attempt once that loop is cancelled. One attempt is login, then realtime, then lobby, and it
 * succeeds only if IsSessionReady holds at its end. The signal in _sessionReadyTcs connects the
 * waiting code with whatever reports the session ready.
 */
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>Play Now does not give up at the first trouble: it tries to bring the connection back, a known number of times.</summary>
public sealed partial class NetworkConnectionManager
{
    /// <summary>
    /// Suppressed means that the attempt was broken off, by a newer generation or by a suppressed
    /// realtime reconnect. Failed means that it did not reach a ready session, a missing account
    /// included.
    /// </summary>
    public enum OnlineRestoreResult { Connected, Failed, Suppressed }

    const int PlayNowRecoveryAttemptTimeoutMs = 12000, PlayNowRealtimeCatchupTimeoutMs = 3000;

    /// <summary>How often one recovery may try.</summary>
    internal sealed class PlayNowRecoveryBudget(int maxRestoreAttempts, int maxRealtimeCatchupWaits)
    {
        /// <summary>
        /// A counter rises only when a try is granted, because &amp;&amp; stops before the
        /// increment at the limit. With a limit of 2 the calls give true, true, false, and the
        /// counter stays at 2.
        /// </summary>
        int restoreAttemptsUsed, realtimeCatchupWaitsUsed;

        public bool TryConsumeRestoreAttempt() => restoreAttemptsUsed < maxRestoreAttempts && ++restoreAttemptsUsed > 0;
        public bool TryConsumeRealtimeCatchupWait() => realtimeCatchupWaitsUsed < maxRealtimeCatchupWaits && ++realtimeCatchupWaitsUsed > 0;
    }

    async Task<bool> WaitForSessionReadyRecoveryAsync()
    {
        if (IsSessionReady) return true;
        RequestImmediateMenuRecoveryForPlayNow();
        if (IsSessionReady) return true;
        // The wait is installed before recovery is requested again and the state is then read once
        // more, so that a session which becomes ready in between is not missed.
        var wait = new Signal<bool>();
        InstallSessionReadyWait(wait, "play_now_recovery");
        try
        {
            RequestImmediateMenuRecoveryForPlayNow();
            TryResolveSessionReadyWaitFromCurrentState(wait, "play_now_recovery");
            // Two restore attempts and one realtime wait for the whole call. If the menu loop is
            // active, the first attempt is skipped and just one of the two is used.
            var budget = new PlayNowRecoveryBudget(2, 1);
            if (!IsMenuRetryLoopActive && CanAttemptSessionRecovery(GetStartupSnapshot()) && budget.TryConsumeRestoreAttempt())
            {
                Diagnose($"play_now_recovery_step | action=restore_with_lobby_ready");
                if (await TryRecoverSessionReadyForPlayNowOnceAsync() || await TryWaitForPlayNowRealtimeCatchupAsync(wait, budget)) return true;
            }
            if (await WaitForExistingAttempt() || IsSessionReady) return true;
            CancelMenuRetryLoop(); // from here on Play Now tries alone
            if (budget.TryConsumeRestoreAttempt() && await TryRecoverSessionReadyForPlayNowOnceAsync()) return true;
            if (await TryWaitForPlayNowRealtimeCatchupAsync(wait, budget)) return true;
            DiagnoseWarning($"play_now_recovery_step | action=fall_back_offline");
            return false;
        }
        finally
        {
            // Another wait may have been installed meanwhile, and clearing that one would cut off
            // its owner.
            if (_sessionReadyTcs == wait) _sessionReadyTcs = null;
        }
    }

    async Task<bool> WaitForExistingAttempt()
    {
        if (GetCurrentMenuRetryAttemptTask() is not { } attempt) return false;
        Diagnose($"play_now_recovery_step | action=wait_existing_attempt");
        if (!await WaitForTaskWithTimeoutAsync(attempt, PlayNowRecoveryAttemptTimeoutMs,
            $"Play Now timed out waiting for the current recovery attempt after {PlayNowRecoveryAttemptTimeoutMs}ms."))
        {
            DiagnoseWarning($"play_now_recovery_step | action=wait_existing_attempt_timeout timeout_ms={PlayNowRecoveryAttemptTimeoutMs}");
            return false;
        }
        var result = await attempt;
        Diagnose($"play_now_recovery_step | action=wait_existing_attempt_done result={result} session_ready={IsSessionReady}");
        // The state can change between the end of the attempt and this point, so its result alone
        // is not enough.
        return result == OnlineRestoreResult.Connected && IsSessionReady;
    }

    async Task<bool> TryRecoverSessionReadyForPlayNowOnceAsync()
    {
        Diagnose($"play_now_recovery_step | action=start_one_more_attempt");
        if (!await TryEnsureLoggedInForOnlineRestoreAsync("play_now_recovery_step | action=one_more_attempt_login_failed")) return false;
        // Without a generation IsCurrent is true throughout, so a newer menu recovery does not
        // stop this attempt; a suppressed realtime reconnect still can.
        var result = await TryRestoreRealtimeAndLobbyAsync("play now retry", "StartPlayNow", false, false, null, generation: null, default);
        Diagnose($"play_now_recovery_step | action=one_more_attempt_done result={result} session_ready={IsSessionReady}");
        return result == OnlineRestoreResult.Connected && IsSessionReady;
    }

    /// <summary>Gives the notification channel a short while to come back by itself.</summary>
    async Task<bool> TryWaitForPlayNowRealtimeCatchupAsync(Signal<bool> wait, PlayNowRecoveryBudget? budget)
    {
        // The budget is asked last, so that a call with no catch-up pending does not spend the one
        // wait.
        if (budget is null || !GetStartupSnapshot().IsRealtimeCatchupPending || !budget.TryConsumeRealtimeCatchupWait()) return false;
        Diagnose($"play_now_recovery_step | action=wait_realtime_catchup timeout_ms={PlayNowRealtimeCatchupTimeoutMs}");
        return await WaitForTaskWithTimeoutAsync(wait.Task, PlayNowRealtimeCatchupTimeoutMs,
            $"Play Now timed out waiting for realtime catch-up after {PlayNowRealtimeCatchupTimeoutMs}ms.") && await wait.Task;
    }

    // ---- one attempt

    async Task<bool> TryEnsureLoggedInForOnlineRestoreAsync(string? failureLine)
    {
        if (Account is not { } account) return false;
        if (account.IsLoggedIn || await account.LogInAgainAsync()) return true;
        if (!string.IsNullOrEmpty(failureLine)) DiagnoseWarning(failureLine);
        return false;
    }

    /// <param name="generation">of the recovery that it belongs to; a newer one makes this attempt stop</param>
    async Task<OnlineRestoreResult> TryRestoreRealtimeAndLobbyAsync(string realtimeContext, string? lobbyContext, bool showReconnect, bool showConnecting,
        string? notLoggedIn, int? generation, CancellationToken stop)
    {
        // Asked again after each long await, because a newer generation may have taken over while
        // this attempt was waiting.
        bool IsCurrent() => generation is not { } own || IsMenuRetryGenerationCurrent(own, stop);

        if (Account is not { } account) return OnlineRestoreResult.Failed;
        if (!IsCurrent()) return OnlineRestoreResult.Suppressed;
        account.IsReconnectAllowed = true;
        var realtime = await account.EnsureRealtimeConnectedForMenuRetryAsync(realtimeContext);
        if (!IsCurrent()) return OnlineRestoreResult.Suppressed;
        if (realtime == APIManager.RealtimeConnectAttemptResult.ReconnectSuppressed)
        {
            TryResolveSessionReadyWaitFromCurrentState(_sessionReadyTcs, "realtime_reconnect_suppressed");
            return OnlineRestoreResult.Suppressed;
        }
        if (realtime != APIManager.RealtimeConnectAttemptResult.Connected) return OnlineRestoreResult.Failed;
        // Runs beside the lobby step, which therefore does not wait for the profile.
        RunBackgroundTask(account.EnsureProfileReadyAfterRealtimeReconnectAsync(), "EnsureProfileReadyAfterRealtimeReconnectAsync");
        bool isInLobby = await EnsureLobbyConnectedAsync(lobbyContext, showReconnect, showConnecting, notLoggedIn);
        if (!IsCurrent()) return OnlineRestoreResult.Suppressed;
        return isInLobby && IsSessionReady ? OnlineRestoreResult.Connected : OnlineRestoreResult.Failed;
    }
}
