using Kestrava.Engine.Scenes;
using Kestrava.Game.Analytics;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>
/// Back to a working menu when the connection fails, and from there back online, ever more patiently. Every recovery and every loop carries a
/// number; when a newer one has begun, older ones stop after their next wait and change nothing.
/// </summary>
public sealed partial class NetworkConnectionManager
{
    public enum MenuRecoveryFlowKind { SessionReplacement, NetcodeRealtimeFailure, OfflineMenuRetry }

    /// <summary>What one way back to the menu consists of.</summary>
    internal sealed record MenuRecoveryPlan(string Context, string OfflineReason, string? CompletionMessage,
        bool CompleteSessionReadyRecoveryAsFailed = false, bool StartReconnect = false, bool ImmediateFirstAttempt = false)
    {
        public bool SuspendApiRealtime { get; init; } = true;
        public bool ShowLoadingScreen { get; init; } = true;
        public bool EnterOfflineMode { get; init; } = true;

        /// <summary>No way back online by itself: the player must want it, or two machines would take the session from each other for ever.</summary>
        public static MenuRecoveryPlan ForSessionReplacement(string context) =>
            new(context, SignedInElsewhere, SignedInElsewhere, CompleteSessionReadyRecoveryAsFailed: true);

        public static MenuRecoveryPlan ForRealtimeFailure(string context, string reason, string? completionMessage) =>
            new(context, reason, completionMessage, StartReconnect: true, ImmediateFirstAttempt: true);
    }

    const string SignedInElsewhere = "Signed in on another device. Press Play to reconnect.";
    const int PassiveMenuRetryBurstAttempts = 5;
    const int PassiveMenuRetryInitialDelayMs = 2000, PassiveMenuRetryMaxDelayMs = 30000, PassiveMenuRetryCooldownMs = 300000;
    const int SceneLoadTimeoutMs = 30000;

    CancellationTokenSource? _menuRetryCts, _menuRetryDelayCts;
    Task<OnlineRestoreResult>? _menuRetryAttemptTask;
    int _menuRetryGeneration;
    bool _intentionalMenuReturnInProgress;

    // ---- the beginning of every recovery

    /// <param name="isImmediate">offline: the first attempt comes without a pause</param>
    void StartMenuRecoveryFlow(MenuRecoveryFlowKind kind, string entryName, string reason, bool isImmediate = false,
        string? reconnectContext = null, string? completionMessage = null)
    {
        if (!IsApplicationRunning) return;
        DiagnoseWarning($"menu_recovery_start | kind={kind} entry={entryName} reason={reason} active_operation={_activeOperation} state={State}");
        switch (kind)
        {
            case MenuRecoveryFlowKind.OfflineMenuRetry:
                int generation = BeginMenuRetryGeneration(isIntentional: false);
                EnterOfflineMode(reason, "Internet connection is required.");
                RunBackgroundTask(BeginMenuReconnectLoopAfterRealtimeSuspendAsync(reconnectContext ?? reason, generation, isImmediate), entryName);
                break;
            case MenuRecoveryFlowKind.NetcodeRealtimeFailure:
                StartStructuredMenuRecovery(entryName, marksKick: false, MenuRecoveryPlan.ForRealtimeFailure(entryName, reason, completionMessage), () =>
                {
                    Warn($"Realtime recovery triggered. Reason: {reason}");
                    if (completionMessage is null) Say("Connection lost. Returning to menu..."); // else it was something else
                });
                break;
            case MenuRecoveryFlowKind.SessionReplacement:
                StartStructuredMenuRecovery(entryName, marksKick: true, MenuRecoveryPlan.ForSessionReplacement(entryName),
                    static () => Warn("Session replaced by a newer client. Returning to menu without auto-retry."));
                break;
        }
    }

    void StartStructuredMenuRecovery(string entryName, bool marksKick, MenuRecoveryPlan plan, Action begin)
    {
        if (TryBeginMenuRecovery(entryName, marksKick, out int generation))
            RunBackgroundTask(RunStructuredMenuRecoveryAsync(generation, plan, begin), entryName);
    }

    bool TryBeginMenuRecovery(string context, bool marksKick, out int generation)
    {
        generation = 0;
        string? busy = marksKick && IsSessionReplacementKickActive ? "session replacement recovery is already active"
            : IsLeavingSessionOperation ? "leave-to-menu is already in progress"
            : IsRecoveringToMenuOperation ? "menu recovery is already in progress" : null;
        if (busy is not null)
        {
            Warn($"{context} ignored: {busy}.");
            return false;
        }
        generation = BeginMenuRetryGeneration(isIntentional: false);
        if (marksKick)
        {
            IsSessionReplacementKickActive = true;
            SyncSessionReplacementReconnectSuppression();
        }
        _activeOperation = ActiveOperation.RecoveringToMenu;
        return true;
    }

    // ---- the way back to the menu

    async Task RunStructuredMenuRecoveryAsync(int generation, MenuRecoveryPlan plan, Action? begin)
    {
        try
        {
            begin?.Invoke();
            await RunMenuRecoveryPipelineAsync(generation, plan);
        }
        finally
        {
            ExitActiveOperationIfCurrent(ActiveOperation.RecoveringToMenu);
        }
    }

    /// <summary>True when this recovery reached the menu.</summary>
    async Task<bool> RunMenuRecoveryPipelineAsync(int generation, MenuRecoveryPlan? plan)
    {
        if (plan is null) return false;
        if (plan.ShowLoadingScreen) ShowLoadingScreen();
        await PrepareForRealtimeRecoveryAsync(generation, plan.SuspendApiRealtime);
        if (!IsMenuRetryGenerationCurrent(generation)) return false;
        AnalyticsContext.QueueMenuEnterSource("kicked");
        if (!await TryLoadMenuAfterRecoveryAsync(generation, plan.Context) || !IsMenuRetryGenerationCurrent(generation))
        {
            AnalyticsContext.QueueMenuEnterSource("");
            return false;
        }
        EnsureRunnerCreated();
        if (plan.EnterOfflineMode) EnterOfflineMode(plan.OfflineReason, "Internet connection is required.");
        if (plan.CompleteSessionReadyRecoveryAsFailed) CompleteSessionReadyWait(false, $"{plan.Context}_returned_to_menu");
        SayIfAny(plan.CompletionMessage);
        if (plan.StartReconnect) BeginMenuReconnectLoop(plan.Context, generation, plan.ImmediateFirstAttempt);
        return true;
    }

    async Task PrepareForRealtimeRecoveryAsync(int generation, bool suspendApiRealtime)
    {
        CancelLobbyConnectionAttempt();
        ExitAnyStartOperationIfActive();
        DiagnoseWarning($"prepare_realtime_recovery | generation={generation} suspend_api_realtime={suspendApiRealtime} state={State}");
        _pendingOwnedVehicleDespawn.Forget();
        _pendingNonOwnedAuthorityRelease.Forget();
        if (suspendApiRealtime)
        {
            try
            {
                await SuspendApiRealtimeAsync();
            }
            catch (Exception fault)
            {
                Warn($"Failed to suspend API realtime during recovery: {fault.Message}");
            }
            if (!IsMenuRetryGenerationCurrent(generation)) return;
        }
        await ShutdownAndDestroyRunnerAsync("prepare_realtime_recovery");
        if (!IsMenuRetryGenerationCurrent(generation)) return;
        State = ConnectionState.Disconnected;
        SetSessionMode(SessionMode.None);
        _isConnected = _hasConsumedCurrentRunnerStart = false;
        _playerUserIdCache.Clear();
        _listedRooms.Forget();
        TellPlayerCount(0);
        OnConnectionStateChanged?.Invoke(State);
        SessionListUpdated?.Invoke(_listedRooms.All);
    }

    /// <summary>True when the menu is shown for this recovery.</summary>
    async Task<bool> TryLoadMenuAfterRecoveryAsync(int generation, string context)
    {
        GameState.IsInMenu = true;
        if (SceneLoader.Active.Name == menuSceneName)
        {
            HideLoadingScreen();
            return true;
        }
        MainMenuStartupGate.BeginWait();
        var load = SceneLoader.Load(menuSceneName);
        if (!await WaitForAsyncOperationAsync(load, () => IsMenuRetryGenerationCurrent(generation), SceneLoadTimeoutMs,
            $"Timed out loading menu scene '{menuSceneName}' during {context}.") || load.HasFailed)
        {
            if (!IsMenuRetryGenerationCurrent(generation)) return false;
            ReportConnectionError("Timed out returning to the menu.");
            HideLoadingScreen();
            return false;
        }
        bool isShown = await WaitUntilAsync(static () => MainMenuStartupGate.IsReady, () => IsMenuRetryGenerationCurrent(generation), SceneLoadTimeoutMs);
        if (!IsMenuRetryGenerationCurrent(generation)) return false;
        if (!isShown) Warn($"Timed out waiting for MainMenu presentation readiness during {context}.");
        CompleteLoadingScreen();
        return true;
    }

    // ---- generations

    int BeginMenuRetryGeneration(bool isIntentional)
    {
        CancelMenuRetryLoop();
        _intentionalMenuReturnInProgress = isIntentional;
        _menuRetryGeneration++;
        MarkSessionReadyRecoveryStarted(isIntentional ? "intentional_menu_return" : "menu_recovery");
        return _menuRetryGeneration;
    }

    bool IsMenuRetryGenerationCurrent(int generation, CancellationToken stop = default) =>
        this != null && generation == _menuRetryGeneration && !stop.IsCancellationRequested;

    // ---- from the menu back online

    void CancelMenuRetryLoop()
    {
        if (_menuRetryCts is not null || _menuRetryDelayCts is not null)
            Diagnose($"menu_retry_cancel | active={_menuRetryCts is not null} "
                + $"delay_active={_menuRetryDelayCts is not null} active_operation={_activeOperation}");
        Drop(ref _menuRetryDelayCts);
        Drop(ref _menuRetryCts);
        _intentionalMenuReturnInProgress = false;
    }

    static void Drop(ref CancellationTokenSource? source)
    {
        var old = source;
        source = null;
        old?.Cancel();
        old?.Dispose();
    }

    async Task BeginMenuReconnectLoopAfterRealtimeSuspendAsync(string context, int generation, bool isImmediate)
    {
        await SuspendApiRealtimeAsync();
        if (IsMenuRetryGenerationCurrent(generation)) BeginMenuReconnectLoop(context, generation, isImmediate);
    }

    void BeginMenuReconnectLoop(string context, int generation, bool isImmediate)
    {
        if (Account is null) return; // there is no server to come back to
        bool isIntentional = _intentionalMenuReturnInProgress;
        CancelMenuRetryLoop();
        _intentionalMenuReturnInProgress = isIntentional;
        _menuRetryCts = new();
        RunBackgroundTask(RunLoop(_menuRetryCts), "BeginMenuReconnectLoop");

        async Task RunLoop(CancellationTokenSource own)
        {
            try
            {
                await MenuReconnectLoopAsync(context, generation, isImmediate, own.Token);
            }
            finally
            {
                if (_menuRetryCts == own) // or later failures would take it for a loop that still runs
                {
                    Drop(ref _menuRetryCts);
                    _intentionalMenuReturnInProgress = false;
                }
            }
        }
    }

    async Task MenuReconnectLoopAsync(string context, int generation, bool skipsPause, CancellationToken stop)
    {
        int delay = PassiveMenuRetryInitialDelayMs, attempts = 0;
        while (IsMenuRetryGenerationCurrent(generation, stop))
        {
            if (!skipsPause && (!await WaitForMenuRetryDelayAsync(delay, stop) || !IsMenuRetryGenerationCurrent(generation, stop))) return;
            skipsPause = false;
            var result = await RunAttempt(context, attempts + 1, generation, stop);
            if (result != OnlineRestoreResult.Failed || !IsMenuRetryGenerationCurrent(generation, stop)) return;
            if (++attempts < PassiveMenuRetryBurstAttempts)
            {
                delay = Math.Min(delay * 2, PassiveMenuRetryMaxDelayMs);
                continue;
            }
            (delay, attempts) = (PassiveMenuRetryInitialDelayMs, 0);
            ReportConnectionError("Offline. Retrying again in a few minutes.");
            if (!await WaitForMenuRetryDelayAsync(PassiveMenuRetryCooldownMs, stop)) return;
        }
    }

    async Task<OnlineRestoreResult> RunAttempt(string context, int number, int generation, CancellationToken stop)
    {
        var attempt = TryRecoverMenuConnectivityAsync(generation, stop);
        _menuRetryAttemptTask = attempt;
        Diagnose($"menu_retry_attempt_start | context={context} attempt={number} generation={generation}");
        try
        {
            var result = await attempt;
            Diagnose($"menu_retry_attempt_done | context={context} attempt={number} generation={generation} result={result}");
            return result;
        }
        finally
        {
            if (_menuRetryAttemptTask == attempt) _menuRetryAttemptTask = null;
        }
    }

    /// <summary>Cancelling only the pause makes the next attempt come at once. False when the loop itself is to end.</summary>
    async Task<bool> WaitForMenuRetryDelayAsync(int delayMs, CancellationToken stop)
    {
        _menuRetryDelayCts?.Dispose();
        var own = _menuRetryDelayCts = CancellationTokenSource.CreateLinkedTokenSource(stop);
        await DelayAsync(delayMs, own.Token);
        if (_menuRetryDelayCts == own)
        {
            _menuRetryDelayCts = null;
            own.Dispose();
        }
        return !stop.IsCancellationRequested;
    }

    /// <summary>An attempt that failed leaves the notification channel closed, or it would try beside the loop.</summary>
    async Task<OnlineRestoreResult> TryRecoverMenuConnectivityAsync(int generation, CancellationToken stop)
    {
        if (IsSessionReplacementKickActive || !IsMenuRetryGenerationCurrent(generation, stop) || Account is null) return OnlineRestoreResult.Suppressed;
        bool isLoggedIn = await TryEnsureLoggedInForOnlineRestoreAsync(null);
        if (!IsMenuRetryGenerationCurrent(generation, stop)) return OnlineRestoreResult.Suppressed;
        var result = !isLoggedIn ? OnlineRestoreResult.Failed
            : await TryRestoreRealtimeAndLobbyAsync("menu retry", "MenuReconnectLoopAsync", false, false, null, generation, stop);
        if (result == OnlineRestoreResult.Failed) await SuspendApiRealtimeAsync();
        return result;
    }

    async Task SuspendApiRealtimeAsync()
    {
        if (Account is not { } account) return;
        account.IsReconnectAllowed = false;
        await account.SuspendRealtimeReconnectsAsync();
    }

    Task<OnlineRestoreResult>? GetCurrentMenuRetryAttemptTask() => _menuRetryAttemptTask is { IsCompleted: false } underway ? underway : null;

    void RequestImmediateMenuRecoveryForPlayNow()
    {
        if (CurrentSessionMode != SessionMode.None || IsRecoveringToMenuOperation || ShouldSuppressSessionReplacementReconnect) return;
        if (Account is { } account) account.IsReconnectAllowed = true;
        if (IsMenuRetryLoopActive) _menuRetryDelayCts?.Cancel();
        else if (State == ConnectionState.Offline)
            StartMenuRecoveryFlow(MenuRecoveryFlowKind.OfflineMenuRetry, "RequestImmediateMenuRecoveryForPlayNow",
                "Play Now requested immediate online recovery.", isImmediate: true, reconnectContext: "StartPlayNow");
    }

    /// <summary>The player wants to be online now.</summary>
    public void RetryMenuConnection()
    {
        if (!IsApplicationRunning || IsMultiplayer || IsRunnerRunning) return;
        Say(IsMenuTransitionInProgress ? "Recovering connection, please wait..." : IsSessionReplacementKickActive ? SignedInElsewhere : Reconnecting);
        if (IsMenuTransitionInProgress || IsSessionReplacementKickActive) return;
        StartMenuRecoveryFlow(MenuRecoveryFlowKind.OfflineMenuRetry, "RetryMenuConnection", "Manual retry requested.", isImmediate: true,
            reconnectContext: "RetryMenuConnection");
    }
}
