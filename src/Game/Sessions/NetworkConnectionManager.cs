using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Analytics;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>
/// Takes the player from the menu onto the road, and back. One start is underway at a time; the way back to the menu ends it at its next step.
/// </summary>
[OnlyOne]
public sealed partial class NetworkConnectionManager : Component
{
    /// <summary>Of the lobby. Offline: the player knows that there is no connection.</summary>
    public enum ConnectionState { Disconnected, Connecting, Connected, Offline }
    public enum SessionMode { None, Singleplayer, Multiplayer }

    const string SignedInElsewhere = "Signed in on another device. Press Play to reconnect.";
    internal const string OnHisWayBack = "Connection lost. Returning to menu...", PlaysOffline = "Playing in offline mode.";
    const string Recovers = "Recovering connection, please wait...";
    const string NeedsInternet = "Internet connection is required. Offline singleplayer is unavailable.";
    const double StillAway = 6; // s after the window has come back, in which a loss is blamed on its absence

    /// <summary>What the world consists of. The first scene replaces the menu.</summary>
    public string[] Scenes = ["GameplayCore", "Island world", "Island layout"];
    public int maxPlayersPerSession = 8;

    /// <summary>Finds rooms with others.</summary>
    public RoomService Rooms = new ServerRooms();

    /// <summary>The player's account at the server, or none.</summary>
    public OnlineAccount? Account;

    Lobby lobby = null!;
    OnlineLine line = null!;
    MenuRecovery recovery = null!;
    CancellationTokenSource? start; // of the start that is underway
    double awayUntil;

    public static NetworkConnectionManager? Instance => Only<NetworkConnectionManager>.Living;

    /// <summary>The session; null in the menu.</summary>
    public SessionRunner? Runner { get; private set; }

    // ---- from Drive to the road

    public void StartPlayNow() => _ = StartPlayNowAsync();

    /// <summary>One button into the shared world, or without a server into the same world for one.</summary>
    public Task StartPlayNowAsync() => SetOutAsync("quick_play", async stop =>
    {
        var online = line.EnsureOnlineStartupReadyAsync(isPatient: true); // the login, the notification channel, the lobby
        _ = PlayNowTimer.Watch(line, online);
        bool isOnline = await online == OnlineStartupResult.Ready;
        return isOnline ? await FindCompanyAsync(stop) : await DriveAloneAsync(stop);
    });

    /// <summary>Every way onto the road: into a room, then into its world. Whoever does not arrive stays in the menu, or comes back to it.</summary>
    async Task SetOutAsync(string playMode, Func<CancellationToken, Task<bool>> enterRoom)
    {
        GameAnalytics.LogPlayPressed(playMode);
        if (WhyNotNow is { } reason)
        {
            Say(reason);
            return;
        }
        recovery.StopTrying();
        LoadingScreenSingleton.Instance?.Show(); // a dead line takes seconds to tell
        var own = start = new();
        OnConnectionVisualStateChanged?.Invoke();
        bool hasArrived = false;
        try
        {
            hasArrived = await enterRoom(own.Token) && await ArriveAsync(own.Token);
        }
        catch (Exception fault) when (!own.IsCancellationRequested)
        {
            Engine.Log.Error($"The start failed: {fault}");
            Engine.Log.Report(fault);
            Say("An error occurred. Please try again.");
        }
        catch (OperationCanceledException) { }
        if (own.IsCancellationRequested) return; // he is on his way back
        EndStart();
        if (hasArrived) LoadingScreenSingleton.Instance?.Complete();
        else if (Runner != null) LeaveGameAndReturnToMenu();
        else
        {
            LoadingScreenSingleton.Instance?.Hide();
            recovery.GetBackOnline();
        }
    }

    string? WhyNotNow => IsStartingOperation ? "Starting game, please wait..."
        : IsMenuTransitionInProgress ? HasLostRoom ? Recovers : "Returning to menu, please wait..."
        : Runner != null ? "Already in a game session." : null;

    /// <summary>A seat in a room.</summary>
    async Task<StartGameResult> TakeSeatAsync(StartGameArgs wish, CancellationToken stop)
    {
        stop.ThrowIfCancellationRequested();
        var session = Runner = SessionRunner.New(Rooms, wish);
        session.Lost += HandleLostSession;
        var result = await session.StartGameAsync(UserId);
        stop.ThrowIfCancellationRequested();
        Diagnose($"start_game_done | session={lobby.Rooms.Said(session.SessionName)} region={wish.Settings?.FixedRegion} "
            + $"shutdown_reason={result.ShutdownReason}");
        if (!result.Ok) EndSession();
        if (result.ShutdownReason == ShutdownReason.ServerGone) lobby.Leave(); // it does not know yet
        return result;
    }

    async Task<bool> DriveAloneAsync(CancellationToken stop)
    {
        stop.ThrowIfCancellationRequested();
        if (!line.EnterOfflineMode(NeedsInternet)) return false;
        if (line.IsTakenOver) Say(PlaysOffline); // in the menu he only read that he plays elsewhere
        await line.CloseChannelAsync();
        return (await TakeSeatAsync(new(GameMode.Single, "OfflineRoom"), stop)).Ok;
    }

    /// <summary>The scenes, the ground, the player in his car.</summary>
    async Task<bool> ArriveAsync(CancellationToken stop)
    {
        string? trouble = await Arrival.ArriveAsync(Runner!, Scenes, stop);
        stop.ThrowIfCancellationRequested();
        if (trouble is not null) ReportConnectionError(trouble);
        return trouble is null;
    }

    void EndStart()
    {
        start?.Cancel();
        start = null;
        OnConnectionVisualStateChanged?.Invoke();
    }

    // ---- back to the menu

    public void LeaveGameAndReturnToMenu() => _ = LeaveGameAndReturnToMenuAsync();

    public Task LeaveGameAndReturnToMenuAsync() => ReturnToMenu("return_from_game", () => DepartingVehicles.SettleAsync(UserId));

    /// <summary>He came to the menu, or is on his way there, without a wish of his own.</summary>
    public bool HasLostRoom { get; private set; }

    Task ReturnToMenu(string source, Func<Task>? farewell = null)
    {
        if (!IsMenuTransitionInProgress) HasLostRoom = farewell is null;
        EndStart();
        return recovery.ReturnToMenuAsync(source, farewell);
    }

    void HandleLostSession(ShutdownReason reason)
    {
        if (IsMenuTransitionInProgress) return;
        Say(reason switch
        {
            ShutdownReason.OtherVersion => OtherVersion, // the server was updated under him
            ShutdownReason.GameIsFull => RoomIsFull, // somebody has taken his place meanwhile
            _ => Clock.SinceStart < awayUntil ? "Connection lost while the game was in the background." : OnHisWayBack,
        });
        _ = ReturnToMenu("kicked");
    }

    void EndSession()
    {
        if (Runner != null) Runner.Object.Destroy();
        Runner = null;
        OnPlayerCountChanged?.Invoke(0);
    }

    protected override void Paused(bool paused) => awayUntil = paused ? double.PositiveInfinity : Clock.SinceStart + StillAway;

    // ---- in the menu

    /// <summary>Nobody drives, nor is on the way.</summary>
    bool IsIdle => this != null && !IsStartingOperation && !IsMenuTransitionInProgress && Runner == null;

    internal void HandleAuthReady()
    {
        if (recovery.IsTrying) recovery.Wake();
        else if (IsIdle && !line.IsTakenOver) _ = WarmUpAsync();
    }

    /// <summary>Whoever has just logged in finds the rooms there when he looks for them. The notification channel opens by itself.</summary>
    async Task WarmUpAsync()
    {
        if (!await lobby.EnterAsync() && lobby.State == ConnectionState.Disconnected) HandleTrouble();
    }

    /// <summary>The login has failed, or the lobby is gone.</summary>
    void HandleTrouble()
    {
        if (IsIdle && !recovery.IsTrying) recovery.GetBackOnline(isDown: true);
    }

    /// <summary>The player wants to be online now.</summary>
    public void RetryMenuConnection()
    {
        if (IsStartingOperation || Runner != null) return;
        Say(IsMenuTransitionInProgress ? Recovers : line.IsTakenOver ? SignedInElsewhere : "Reconnecting to server...");
        if (IsIdle) recovery.GetBackOnline();
    }

    /// <summary>Leaves the lobby and enters another region's. None: the nearest.</summary>
    public async Task<bool> SwitchRegion(string? region)
    {
        if (!line.IsLoggedIn)
        {
            Say("Authentication required to switch region.");
            return false;
        }
        if (line.IsTakenOver)
        {
            Say(SignedInElsewhere);
            return false;
        }
        recovery.StopTrying(); // its attempt fails by this, and would take the menu offline
        bool isThere = await lobby.SwitchAsync(region);
        if (IsIdle && lobby.State != ConnectionState.Connecting) recovery.GetBackOnline(); // to where rooms can be seen, and with all that is missing
        return isThere;
    }

    void HandleNetworkCoordinationSignal(NetworkCoordinationBus.SignalType type, string reason)
    {
        switch (type)
        {
            case NetworkCoordinationBus.SignalType.SessionReplacementDetected when !line.IsTakenOver:
                line.IsTakenOver = true;
                Say(SignedInElsewhere);
                _ = ReturnToMenu("kicked");
                break;
            case NetworkCoordinationBus.SignalType.RealtimeRecoveryRequired when IsMultiplayer: // who tells him now what happens?
                HandleLostSession(ShutdownReason.ConnectionLost);
                break;
            case NetworkCoordinationBus.SignalType.RealtimeRecoveryRequired when IsIdle && !recovery.IsTrying:
                recovery.GetBackOnline();
                break;
            case NetworkCoordinationBus.SignalType.WakeMenuRetryRequested:
                recovery.Wake();
                break;
        }
    }

    // ---- life

    protected override void Created()
    {
        string version = EnvReader.Get("NET_VERSION", "") is { Length: > 0 } told ? told
            : throw new InvalidOperationException("Missing required Netcode app version. Set NET_VERSION in Resources/editor_config.txt.");
        if (APIManager.ServerAddress is not null) Account ??= new ServerAccount(APIManager.Instance!);
        lobby = new(Rooms, version, Say);
        line = new(Account, lobby, Say);
        recovery = new(line, LeaveRoomAndLobby, Say);
        lobby.Lost += HandleTrouble;
        lobby.StateChanged += state => OnConnectionStateChanged?.Invoke(state);
        lobby.RegionReached += region => OnConnectedToRegion?.Invoke(region);
        lobby.RegionKept += static region => LanguageRegionManager.Instance?.Follow(region);
        lobby.RoomsChanged += rooms => SessionListUpdated?.Invoke(rooms);
        APIManager.OnAuthReady += HandleAuthReady;
        APIManager.OnLoginFailure += HandleTrouble;
        NetworkCoordinationBus.SignalRaised += HandleNetworkCoordinationSignal;
        RoomRunner.PlayerJoined += HandlePlayerJoined;
        RoomRunner.PlayerLeft += HandlePlayerLeft;
    }

    protected override void Started()
    {
        if (line.IsLoggedIn) HandleAuthReady();
        else if (Account is { IsOfflineFallback: true }) HandleTrouble();
    }

    protected override void Destroyed()
    {
        APIManager.OnAuthReady -= HandleAuthReady;
        APIManager.OnLoginFailure -= HandleTrouble;
        NetworkCoordinationBus.SignalRaised -= HandleNetworkCoordinationSignal;
        RoomRunner.PlayerJoined -= HandlePlayerJoined;
        RoomRunner.PlayerLeft -= HandlePlayerLeft;
        start?.Cancel();
        recovery.StopTrying();
        LeaveRoomAndLobby();
        line.IsTakenOver = false;
    }

    void LeaveRoomAndLobby()
    {
        EndSession();
        lobby.Leave();
    }
}
