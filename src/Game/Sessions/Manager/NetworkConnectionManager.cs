/*
 * Holds the state that the networking flows share, and governs the life of the component and of
 * its runner. Created subscribes to login and vehicle events, Started makes the first runner and
 * acts on a login that came earlier, and Destroyed takes both down again. CreateRunner ties a new
 * runner's events to the handlers and resets what belonged to the previous one; a running runner
 * has to be shut down before it can be replaced. Flows claim _activeOperation, and the properties
 * derive from it, from State and from Runner what is ready or underway.
 */
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>
/// Brings the player into rooms, and back to a working menu whatever happens. It owns the one runner of the game and admits one long flow at
/// a time. Flows live through many waits, so each looks after every wait whether it is still the one that counts.
/// </summary>
[OnlyOne]
public sealed partial class NetworkConnectionManager : Component
{
    public enum ConnectionState { Disconnected, Connecting, Connected, Offline }
    public enum SessionMode { None, Singleplayer, Multiplayer }
    public enum ActiveOperation { None, StartingSession, StartingSingleplayer, RecoveringToMenu, LeavingSession }
    public enum StartupPhase { None, WaitingForAuth, EnsuringSessionReady, WaitingForRecovery, StartingGameplay }

    /// <summary>A map is two scenes: what is seen, and what stands there.</summary>
    public sealed record MapEntry(string visualSceneName = "", string layoutSceneName = "");

    const string NetworkVersionEnvKey = "NET_VERSION";

    /// <summary>
    /// Made by whichever comes first, Created or a caller of WaitUntilInitializedAsync, so code can
    /// wait for the manager before it exists. That is also why it is static.
    /// </summary>
    static Signal<bool>? _instanceReadyTcs;

    public string gameplayCoreSceneName = "GameplayCore";
    public List<MapEntry?> mapEntries = [];
    /// <summary>
    /// Not checked when it is set; TryGetSelectedMapScenes refuses a value outside mapEntries when
    /// the scenes are put together.
    /// </summary>
    public int selectedMapEntryIndex;
    public int maxPlayersPerSession = 8;
    public string menuSceneName = "MainMenu";
    public bool allowSingleplayer = true;

    /// <summary>Finds rooms with others.</summary>
    public RoomService Rooms = null!;

    /// <summary>The player's account at the server, or none.</summary>
    public OnlineAccount? Account;

    bool _isConnected;
    string _appVersion = "";
    ActiveOperation _activeOperation;
    /// <summary>
    /// _hasConsumedCurrentRunnerStart stays true after a successful start and blocks another one on
    /// the same runner, until CreateRunner or ShutdownAndDestroyRunnerAsync clears it.
    /// </summary>
    bool _hasConsumedCurrentRunnerStart, _playPanelStartupActive, _startGameRequestInProgress;

    public static NetworkConnectionManager? Instance => Only<NetworkConnectionManager>.Living;

    public SessionRunner? Runner { get; private set; }
    public ConnectionState State { get; private set; }
    public string? ConnectedRegionCode { get; private set; }
    public SessionMode CurrentSessionMode { get; private set; }
    public StartupPhase CurrentStartupPhase { get; private set; }

    public event Action<int>? OnPlayerCountChanged;
    public event Action<string>? OnConnectionError; // for the player to read
    public event Action<IReadOnlyList<SessionInfo>>? SessionListUpdated;
    public event Action<string>? OnConnectedToRegion;
    public event Action<ConnectionState>? OnConnectionStateChanged;
    public event Action? OnConnectionVisualStateChanged;
    public event Action<PlayerRef>? OnPlayerJoinedRoom;
    public event Action<PlayerRef, string>? OnPlayerLeftRoom; // with his user id, as far as it is known

    public bool IsSingleplayer => CurrentSessionMode == SessionMode.Singleplayer;
    public bool IsMultiplayer => CurrentSessionMode == SessionMode.Multiplayer;
    public bool IsConnected => _isConnected;
    public bool IsLobbyReady => _isConnected && State == ConnectionState.Connected;
    /// <summary>
    /// False during a session replacement kick, even with lobby and realtime channel up, unless the
    /// session is being reclaimed.
    /// </summary>
    public bool IsSessionReady => !ShouldSuppressSessionReplacementReconnect && IsLobbyReady && IsRealtimeReady;
    public int PlayerCount => _playerCount;
    /// <summary>
    /// A start shows as connecting even while State stays Connected, because the panel flag counts
    /// by itself.
    /// </summary>
    public bool ShouldShowPlayPanelConnecting => State == ConnectionState.Connecting || _playPanelStartupActive;
    public bool IsStartingOperation => _activeOperation is ActiveOperation.StartingSession or ActiveOperation.StartingSingleplayer;
    /// <summary>
    /// Stays true when a successful start ends its operation, since the consumed flag then carries
    /// it. After a failed start it falls back to false.
    /// </summary>
    public bool IsGameStartupReservationActive => IsStartingOperation || _hasConsumedCurrentRunnerStart;
    public bool IsRecoveringToMenuOperation => _activeOperation == ActiveOperation.RecoveringToMenu;
    public bool IsStructuredMenuRecoveryActive => IsRecoveringToMenuOperation;
    public bool IsLeavingSessionOperation => _activeOperation == ActiveOperation.LeavingSession;
    public bool IsMenuTransitionInProgress => IsRecoveringToMenuOperation || IsLeavingSessionOperation;
    public bool IsMenuRetryLoopActive => _menuRetryCts is not null;
    public bool ShouldSuppressSessionReplacementReconnect => IsSessionReplacementKickActive && !_sessionReplacementReclaimInProgress;

    bool HasRunner => Runner != null;
    bool IsRunnerRunning => Runner != null && Runner.IsRunning;
    bool IsRealtimeReady => Account is { IsRealtimeReady: true };

    /// <summary>The version that players must share to meet.</summary>
    public static string BuildNetcodeAppVersion() => EnvReader.Get(NetworkVersionEnvKey, "") is { Length: > 0 } version ? version
        : throw new InvalidOperationException("Missing required Netcode app version. Set NET_VERSION in Resources/editor_config.txt.");

    // ---- life

    /// <summary>The island, and rooms on the game's server.</summary>
    internal static void Prepare(NetworkConnectionManager manager)
    {
        manager.mapEntries = [new("Island world", "Island layout")];
        manager.Rooms = new ServerRooms();
    }

    protected override void Created()
    {
        // An account assigned beforehand is kept. Without a server address none is made, and
        // Account may stay null.
        if (APIManager.ServerAddress is not null) Account ??= new ServerAccount(APIManager.Instance!);
        (_instanceReadyTcs ??= new()).TrySetResult(true);
        // Throws when NET_VERSION is missing or empty, and then none of the subscriptions below
        // are made.
        _appVersion = BuildNetcodeAppVersion();
        Info($"Netcode version config. AppVersion={_appVersion}");
        SubscribeNetworkCoordinationSignals();
        APIManager.OnAuthReady += HandleAuthReady;
        APIManager.OnLoginFailure += HandleFailedLogin;
        VehicleManager.OwnedVehicleDespawned += NotifyOwnedVehicleDespawned;
        VehicleManager.NonOwnedVehicleAuthorityReleased += NotifyNonOwnedVehicleAuthorityReleased;
    }

    protected override void Started()
    {
        // Comes first, so that a runner exists before either login handler is called below.
        CreateRunner();
        // The login may have ended before Created subscribed, and an event already raised does not
        // reach a later subscriber, so its handler is called directly.
        if (Account is { IsLoggedIn: true })
        {
            Info("Authenticated API session already exists. Initiating lobby warmup.");
            HandleAuthReady();
        }
        else if (Account is { IsOfflineFallback: true }) HandleFailedLogin();
        else Info("Waiting for an authenticated API session before automatic lobby warmup...");
    }

    protected override void Destroyed()
    {
        UnsubscribeNetworkCoordinationSignals();
        // These events are static: without the removal they would keep the destroyed component
        // alive and go on calling it.
        APIManager.OnAuthReady -= HandleAuthReady;
        APIManager.OnLoginFailure -= HandleFailedLogin;
        VehicleManager.OwnedVehicleDespawned -= NotifyOwnedVehicleDespawned;
        VehicleManager.NonOwnedVehicleAuthorityReleased -= NotifyNonOwnedVehicleAuthorityReleased;
        CancelLobbyConnectionAttempt();
        CancelMenuRetryLoop();
        // Whoever still waits is released by cancellation instead of waiting for a manager that is
        // gone. The Try forms do nothing when a wait has already ended.
        _authReadyTcs?.TrySetCanceled();
        _sessionReadyTcs?.TrySetCanceled();
        _instanceReadyTcs?.TrySetCanceled();
        // Has to come before DestroyRunnerObject, which clears Runner and would leave nothing to
        // shut down.
        ShutdownRunnerWithoutAwait();
        DestroyRunnerObject();
        // Cleared only after the cancellation above has reached its waiters. The next caller then
        // gets a fresh signal, which the next manager completes.
        _instanceReadyTcs = null;
    }

    static NetworkConnectionManager() => Statics.ResetWith(static () => _instanceReadyTcs = null);

    public static Task WaitUntilInitializedAsync() => Instance != null ? Task.CompletedTask : (_instanceReadyTcs ??= new()).Task;

    // ---- the runner

    void CreateRunner()
    {
        (_lastNetcodeDisconnectReason, _lastNetcodeDisconnectUtc) = (null, null);
        // Replacing a running runner would drop the only reference to a live session, so the old
        // one stays and the caller has to shut it down first.
        if (IsRunnerRunning)
        {
            Warn("CreateRunner called while the previous runner is still running. Ignoring create request until shutdown completes.");
            return;
        }
        DestroyRunnerObject();
        // An unknown user is passed on as an empty id.
        var runner = Runner = SessionRunner.New(Rooms, UserDetails.Instance?.Account.UserId ?? "");
        runner.SessionListUpdated += HandleSessionList;
        runner.SceneLoadStarted += HandleSceneLoadStarted;
        runner.SceneLoadDone += HandleSceneLoadDone;
        runner.PlayerJoined += HandlePlayerJoined;
        runner.PlayerLeft += HandlePlayerLeft;
        runner.Connected += HandleConnectedToServer;
        runner.DisconnectedFromServer += HandleDisconnectedFromServer;
        runner.ConnectFailed += HandleConnectFailed;
        runner.HasShutDown += HandleShutdown;
        ResetGameplaySceneFlowState();
        if (!IsStartingOperation) _activeOperation = ActiveOperation.None; // a start that renews its runner is still underway
        _hasConsumedCurrentRunnerStart = false;
        // None does not complete a wait for a ready session; SetSessionMode does that only for a
        // real mode.
        SetSessionMode(SessionMode.None);
        ReevaluateSessionReady("runner_created");
        Info("New Netcode runner instance created.");
    }

    void EnsureRunnerCreated()
    {
        // A runner that has not started yet is kept as well; only a missing or shut down one is
        // replaced.
        if (Runner != null && !Runner.IsShutdown) return;
        Info("Runner is not available or has been shut down. Creating a new one.");
        CreateRunner();
    }

    void ShutdownRunnerWithoutAwait()
    {
        // Destroyed is synchronous, so the shutdown is only set going here and not awaited.
        if (Runner != null && Runner.IsRunning) _ = Runner.ShutdownAsync();
    }

    async Task ShutdownAndDestroyRunnerAsync(string reason)
    {
        // Asks for IsShutdown and not for IsRunning, so a runner that never started is shut down
        // too.
        if (Runner != null && !Runner.IsShutdown)
        {
            try
            {
                await Runner.ShutdownAsync();
            }
            catch (Exception fault)
            {
                Warn($"Failed to shut down Netcode runner during {reason}: {fault.Message}");
            }
        }
        // Also reached after a failed shutdown: with the reference gone, EnsureRunnerCreated makes
        // a new runner instead of keeping the broken one.
        ClearRunnerReferences();
        ResetGameplaySceneFlowState();
        _hasConsumedCurrentRunnerStart = false;
    }

    void DestroyRunnerObject()
    {
        // Kept in a local variable, because the next call sets Runner to null.
        var old = Runner;
        ClearRunnerReferences(); // first: what an old runner says on its way out is nobody's business
        if (old != null) old.Object.Destroy();
    }

    void ClearRunnerReferences() => Runner = null;

    // ---- what is underway

    void ExitActiveOperationIfCurrent(ActiveOperation expected)
    {
        // A flow can end after another has taken over. If a start finishes while RecoveringToMenu
        // is set, the values differ and the recovery keeps its claim.
        if (_activeOperation == expected) _activeOperation = ActiveOperation.None;
    }

    void ExitAnyStartOperationIfActive()
    {
        // Recovering and leaving are not touched. Ending a start here reopens the gate while its
        // flow may still be waiting; the number given out by TryBeginStartFlow later tells the old
        // flow from its successor.
        if (!IsStartingOperation) return;
        DiagnoseWarning($"start_flow_superseded | previous_operation={_activeOperation} reason=exit_any_start_operation");
        _activeOperation = ActiveOperation.None;
    }

    void SetStartupPhase(StartupPhase phase) => CurrentStartupPhase = phase;

    void SetSessionMode(SessionMode mode)
    {
        if (mode != CurrentSessionMode) Diagnose($"session_mode_set | previous={CurrentSessionMode} next={mode} active_operation={_activeOperation}");
        CurrentSessionMode = mode;
        // Stands outside the comparison above, so setting the same mode again completes the wait
        // too.
        if (mode != SessionMode.None) CompleteSessionReadyWait(recovered: false, $"session_mode_{mode}");
    }

    void SetState(ConnectionState state)
    {
        // Stored before the event, so listeners that read State see the new value. The event is
        // raised on every call, even when the state is unchanged.
        State = state;
        OnConnectionStateChanged?.Invoke(state);
    }

    void ResetGameplaySceneFlowState()
    {
        // These flags count for one runner only, so they are cleared both when a runner is made
        // and when it is shut down.
        _localSpawnFlowStarted = _localPlayerReadyNotified = false;
        _lastLoadingHandoffLogReason = null;
    }
}
