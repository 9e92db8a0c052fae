using Kestrava.Engine.Time;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>
/// The way into the lobby, where the rooms are listed. One attempt runs at a time and everybody shares it; who wants another region supersedes
/// it. A superseded attempt changes nothing any more, however late it ends.
/// </summary>
public sealed partial class NetworkConnectionManager
{
    const string ChinaRegion = "cn", Reconnecting = "Reconnecting to server...";

    /// <summary>Names the servers for players in China, who cannot reach the usual one.</summary>
    public static string? ChinaNameServer { get; set; }

    readonly RegionMemory _lastRegion = new();
    Task<bool>? _lobbyConnectionTask;
    CancellationTokenSource? _lobbyConnectionCts;
    int _lobbyConnectionAttemptId;

    // ---- who we are, and where to

    async Task<AuthValues?> TryBuildNetcodeAuthValuesAsync(string context, string? userError)
    {
        string? token = Account is { } account ? await account.GetAuthTokenForRealtimeAsync() : null;
        if (!string.IsNullOrEmpty(token)) return new(token);
        Fail($"{context} called without a valid auth token.");
        if (!string.IsNullOrEmpty(userError)) Say(userError);
        return null;
    }

    AppSettings BuildCustomAppSettings(string? region)
    {
        var settings = new AppSettings { AppVersion = _appVersion };
        ApplyFixedRegion(settings, region);
        return settings;
    }

    static void ApplyFixedRegion(AppSettings settings, string? region)
    {
        string code = NormalizeNetcodeRegion(region);
        if (code == "") return;
        settings.FixedRegion = code;
        if (code == ChinaRegion) settings.NameServer = ChinaNameServer;
    }

    AppSettings BuildOnlineStartGameAppSettings(out string requestedRegion)
    {
        var settings = BuildCustomAppSettings(GetCurrentNetcodeRegion());
        requestedRegion = settings.FixedRegion;
        return settings;
    }

    string GetCurrentNetcodeRegion() => NormalizeNetcodeRegion(ConnectedRegionCode) is { Length: > 0 } connected ? connected
        : NormalizeNetcodeRegion(HasRunner ? Runner!.Region : null);

    internal static string NormalizeNetcodeRegion(string? region) => NormalizeInput(region).ToLowerInvariant();

    async Task<string?> ResolveBestRegionAsync()
    {
        Diagnose($"region_resolve_start");
        double start = Clock.SinceStart;
        string? best = null;
        try
        {
            best = await Rooms.GetRegionsAsync() is [var nearest, ..] ? nearest.ToLowerInvariant() : null;
        }
        catch (Exception fault)
        {
            Warn($"Failed to resolve best region: {fault}");
        }
        Diagnose($"region_resolve_done | elapsed={MsSince(start)}ms region={best}");
        return string.IsNullOrEmpty(best) ? null : best;
    }

    static int MsSince(double start) => (int)((Clock.SinceStart - start) * 1000);

    // ---- one attempt

    bool IsLobbyConnectionAttemptCurrent(int attempt) => attempt == _lobbyConnectionAttemptId;

    void CancelLobbyConnectionAttempt()
    {
        _lobbyConnectionAttemptId++;
        _lobbyConnectionCts?.Cancel();
        if (_lobbyConnectionTask is not null) return; // whoever runs it clears up
        _lobbyConnectionCts?.Dispose();
        _lobbyConnectionCts = null;
    }

    async Task<bool> ConnectToLobbyAsync(int attempt, string? region, bool isFromCache, CancellationToken stop)
    {
        stop.ThrowIfCancellationRequested();
        EnsureRunnerCreated();
        var runner = Runner!;
        double start = Clock.SinceStart;
        Diagnose($"lobby_connect_start | region={region} attempt_id={attempt} from_cache={isFromCache}");
        SetState(ConnectionState.Connecting);
        var settings = BuildCustomAppSettings(region);
        var nearest = settings.FixedRegion == "" ? ResolveBestRegionAsync() : Task.FromResult<string?>(null);
        var identity = TryBuildNetcodeAuthValuesAsync("ConnectToLobbyAsync", "Authentication token not found.");
        await Task.WhenAll(nearest, identity);
        stop.ThrowIfCancellationRequested();
        if (await identity is not { } auth)
        {
            SetState(ConnectionState.Disconnected);
            return false;
        }
        ApplyFixedRegion(settings, await nearest);

        var result = await runner.JoinSessionLobbyAsync(auth, settings);
        if (await CleanupSupersededLobbyAttemptAsync(attempt, runner, result.Ok)) return false;
        stop.ThrowIfCancellationRequested();
        if (result.Ok) TakeLobby(settings.FixedRegion, isFromCache, MsSince(start));
        else LoseLobby(settings.FixedRegion, isFromCache, MsSince(start), result);
        return result.Ok;
    }

    void TakeLobby(string region, bool isFromCache, int elapsed)
    {
        _isConnected = true;
        _playNowTimer.MarkPlayNowLobbyReady();
        SetState(ConnectionState.Connected);
        ConnectedRegionCode = region == "" ? null : region;
        if (region == "") DiagnoseWarning($"lobby_ready | elapsed={elapsed}ms region=unknown");
        else
        {
            Diagnose($"lobby_ready | elapsed={elapsed}ms region={region} from_cache={isFromCache}");
            OnConnectedToRegion?.Invoke(region);
            _lastRegion.PersistRegionCacheIfChanged(region);
        }
        ReevaluateSessionReady("lobby_ready");
    }

    void LoseLobby(string region, bool isFromCache, int elapsed, StartGameResult result)
    {
        DiagnoseError($"lobby_connect_done | status=failed elapsed={elapsed}ms region={region} "
            + $"shutdown_reason={result.ShutdownReason} from_cache={isFromCache}");
        _isConnected = false;
        SetState(ConnectionState.Disconnected);
        ReevaluateSessionReady("lobby_connect_failed");
        Say($"Failed to connect: {result.ShutdownReason}");
        Fail($"Failed to connect to Netcode Cloud. {BuildStartGameFailureDetails(result)}");
        ConnectedRegionCode = null;
        if (isFromCache) _lastRegion.InvalidateInMemoryRegionHint();
    }

    /// <summary>True when a newer attempt counts now. What this one has reached is given up.</summary>
    async Task<bool> CleanupSupersededLobbyAttemptAsync(int attempt, SessionRunner runner, bool hasJoined)
    {
        if (IsLobbyConnectionAttemptCurrent(attempt)) return false;
        if (!hasJoined || runner == null || runner.IsShutdown) return true;
        if (runner == Runner) await ShutdownAndDestroyRunnerAsync("superseded_lobby_attempt");
        else await runner.ShutdownAsync();
        if (!IsLobbyConnectionAttemptCurrent(attempt)) EnsureRunnerCreated();
        return true;
    }

    // ---- one at a time

    async Task<bool> ConnectToLobbySingleFlightAsync(string context, string? region, bool isFromCache, bool showReconnect, bool showConnecting,
        string? notLoggedIn, bool supersede)
    {
        if (Account is not { IsLoggedIn: true })
        {
            Warn($"{context} cannot connect because no authenticated API session is available.");
            if (!string.IsNullOrEmpty(notLoggedIn)) Say(notLoggedIn);
            return false;
        }
        if (supersede && _lobbyConnectionTask is not null)
        {
            var old = _lobbyConnectionCts;
            CancelLobbyConnectionAttempt();
            (_lobbyConnectionTask, _lobbyConnectionCts) = (null, null);
            old?.Dispose();
        }
        if (_lobbyConnectionTask is { } running)
        {
            if (State == ConnectionState.Connecting && showConnecting) Say("Connecting to server, please wait...");
            return await ResultOrFalse(running);
        }
        if (showReconnect && State != ConnectionState.Connected) Say(Reconnecting);
        _lobbyConnectionCts?.Dispose();
        var source = _lobbyConnectionCts = new();
        var own = _lobbyConnectionTask = ConnectToLobbyAsync(++_lobbyConnectionAttemptId, region, isFromCache, source.Token);
        try
        {
            return await ResultOrFalse(own);
        }
        finally
        {
            if (_lobbyConnectionTask == own)
            {
                if (own.IsFaulted && State == ConnectionState.Connecting) SetState(ConnectionState.Disconnected); // or the menu would wait for ever
                (_lobbyConnectionTask, _lobbyConnectionCts) = (null, null);
                source.Dispose();
            }
        }
    }

    static async Task<bool> ResultOrFalse(Task<bool> attempt)
    {
        try
        {
            return await attempt;
        }
        catch (OperationCanceledException)
        {
            return false;
        }
    }

    async Task<bool> EnsureLobbyConnectedAsync(string? context, bool showReconnect, bool showConnecting, string? notLoggedIn)
    {
        if (IsLobbyReady) return true;
        string? region = _lastRegion.TryGetCachedRegionHint();
        return await ConnectToLobbySingleFlightAsync(
            context ?? "", region, !string.IsNullOrEmpty(region), showReconnect, showConnecting, notLoggedIn, supersede: false);
    }

    /// <summary>Leaves the lobby and enters another region's. None: the nearest.</summary>
    public async Task<bool> SwitchRegion(string? region)
    {
        if (Account is not { IsLoggedIn: true })
        {
            Say("Authentication required to switch region.");
            return false;
        }
        ConnectedRegionCode = null;
        _isConnected = false;
        SetState(ConnectionState.Disconnected);
        ReevaluateSessionReady("switch_region");
        _listedRooms.Forget();
        SessionListUpdated?.Invoke(_listedRooms.All);
        CancelLobbyConnectionAttempt();
        await ShutdownAndDestroyRunnerAsync("SwitchRegion");
        if (await ConnectToLobbySingleFlightAsync("SwitchRegion", region, isFromCache: false, showReconnect: false, showConnecting: false,
            notLoggedIn: null, supersede: true)) return true;
        EnsureRunnerCreated();
        ReevaluateSessionReady("switch_region_failed");
        RunBackgroundTask(HandleAuthReadyAsync(), "SwitchRegion"); // back to where rooms can be seen
        return false;
    }

    // ---- as soon as somebody is logged in

    bool ShouldSuppressAutomaticMenuConnection() => _activeOperation != ActiveOperation.None || _hasConsumedCurrentRunnerStart
        || IsSessionReplacementKickActive || IsSingleplayer || IsRunnerRunning;

    internal void HandleAuthReady()
    {
        CompleteAuthenticatedSessionWait(true);
        if (ShouldSuppressAutomaticMenuConnection())
            Info("Authenticated API session became available while an explicit or offline game flow is active. Skipping automatic lobby warmup.");
        else if (!IsMenuRetryLoopActive || State == ConnectionState.Disconnected) RunBackgroundTask(HandleAuthReadyAsync(), "HandleAuthReady");
    }

    async Task HandleAuthReadyAsync()
    {
        if (this == null || ShouldSuppressAutomaticMenuConnection()) return;
        if (IsLobbyReady)
        {
            Info("HandleAuthReady called while the lobby is already connected.");
            return;
        }
        Info("Authenticated API session ready. Warming up lobby connection...");
        if (await EnsureLobbyConnectedAsync("HandleAuthReady", showReconnect: false, showConnecting: false, notLoggedIn: null)) return;
        if (ShouldEscalateAutomaticLobbyWarmupFailure())
            StartMenuRecoveryFlow(MenuRecoveryFlowKind.OfflineMenuRetry, "HandleAuthReadyAsync", "Could not connect to Netcode lobby.");
        else Info("Ignoring stale automatic lobby warmup failure because a newer recovery/startup path already owns connectivity.");
    }

    bool ShouldEscalateAutomaticLobbyWarmupFailure() => this != null && !IsSessionReady && CurrentSessionMode == SessionMode.None && !IsMenuRetryLoopActive
        && !ShouldSuppressAutomaticMenuConnection() && State != ConnectionState.Connected;

    internal void HandleFailedLogin()
    {
        CompleteAuthenticatedSessionWait(false);
        ReevaluateSessionReady("login_failed");
        TryResolveSessionReadyWaitFromCurrentState(_sessionReadyTcs, "login_failed");
        if (Account is null) return; // there is no server to come back to
        if (IsSessionReplacementKickActive) Info("Ignoring login failure because this client was displaced by a newer session.");
        else if (IsSingleplayer || IsStartingOperation && State == ConnectionState.Offline)
            Info("Ignoring login failure because offline singleplayer is already starting or active.");
        else if (IsMenuTransitionInProgress) Info("Ignoring login failure because the way to the menu ends with attempts of its own.");
        else StartMenuRecoveryFlow(MenuRecoveryFlowKind.OfflineMenuRetry, "HandleFailedLogin", "API login failed.");
    }
}
