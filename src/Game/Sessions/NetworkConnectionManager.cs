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
/// Takes the player from the menu into a drive, and back. Only one start can be underway at a time; returning to the menu cancels it at its next step.
/// </summary>
[OnlyOne]
public sealed partial class NetworkConnectionManager : Component
{
    /// <summary>State of the lobby connection. Offline: there is no connection, and the player has been told.</summary>
    public enum ConnectionState { Disconnected, Connecting, Connected, Offline }
    public enum SessionMode { None, Singleplayer, Multiplayer }

    const string SignedInElsewhere = "Signed in on another device. Press Play to reconnect.";
    internal const string ReturnsToMenu = "Connection lost. Returning to menu...", PlaysOffline = "Playing in offline mode.";
    const string Recovers = "Recovering connection, please wait...";
    const string NeedsInternet = "Internet connection is required. Offline singleplayer is unavailable.";
    const double StillAway = 6; // s; a connection that breaks this soon after the game returns from the background is blamed on that

    /// <summary>The scenes that make up the world. The first one replaces the menu.</summary>
    public string[] Scenes = ["GameplayCore", "Island world", "Island layout"];
    public int maxPlayersPerSession = 8;

    /// <summary>Finds and enters multiplayer rooms.</summary>
    public RoomService Rooms = new ServerRooms();

    /// <summary>The player's account on the server; null when no server is configured.</summary>
    public OnlineAccount? Account;

    Lobby lobby = null!;
    OnlineLine line = null!;
    MenuRecovery recovery = null!;
    CancellationTokenSource? start; // cancels the start that is underway
    double awayUntil;
    bool wasAway; // when the room last answered

    public static NetworkConnectionManager? Instance => Only<NetworkConnectionManager>.Living;

    /// <summary>The current session; null in the menu.</summary>
    public SessionRunner? Runner { get; private set; }

    // ---- starting to drive

    public void StartPlayNow() => _ = StartPlayNowAsync();

    /// <summary>The Play button: joins the shared world, or without a server opens the same world for this player alone.</summary>
    public Task StartPlayNowAsync() => SetOutAsync("quick_play", async stop =>
    {
        var online = line.EnsureOnlineStartupReadyAsync(isPatient: true); // login, notification channel and lobby
        _ = PlayNowTimer.Watch(line, online);
        bool isOnline = await online == OnlineStartupResult.Ready;
        return isOnline ? await FindCompanyAsync(stop) : await DriveAloneAsync(stop);
    });

    /// <summary>Common path of every start: enter a room, then load its world. If either fails, the player stays in the menu or is returned to it.</summary>
    async Task SetOutAsync(string playMode, Func<CancellationToken, Task<bool>> enterRoom)
    {
        GameAnalytics.LogPlayPressed(playMode);
        if (WhyNotNow is { } reason)
        {
            Say(reason);
            return;
        }
        recovery.StopTrying();
        LoadingScreenSingleton.Instance?.Show(); // a dead connection is only noticed after seconds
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
            Refuse("An error occurred. Please try again.");
        }
        catch (OperationCanceledException) { }
        if (own.IsCancellationRequested) return; // the player is already returning to the menu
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

    /// <summary>Requests a seat in a room and creates the session for it.</summary>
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
        if (result.ShutdownReason == ShutdownReason.ServerGone) lobby.Leave(); // the lobby has not noticed yet
        return result;
    }

    async Task<bool> DriveAloneAsync(CancellationToken stop)
    {
        stop.ThrowIfCancellationRequested();
        if (!line.EnterOfflineMode(NeedsInternet)) return false;
        if (line.IsTakenOver) Say(PlaysOffline); // the menu only said that the account is in use on another device
        await line.CloseChannelAsync();
        return (await TakeSeatAsync(new(GameMode.Single, "OfflineRoom"), stop)).Ok;
    }

    /// <summary>Loads the scenes and the ground, and spawns the player in their car.</summary>
    async Task<bool> ArriveAsync(CancellationToken stop)
    {
        string? trouble = await Arrival.ArriveAsync(Runner!, Scenes, stop);
        stop.ThrowIfCancellationRequested();
        if (trouble is not null) Refuse(trouble);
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

    /// <summary>The last return to the menu was caused by a lost room, not chosen by the player.</summary>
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
        if (reason == ShutdownReason.GameIsFull) Refuse(RoomIsFull); // another player took the free seat during the reconnect
        else if (reason == ShutdownReason.OtherVersion) Say(OtherVersion); // the server was updated during the session
        else Say(wasAway ? "Connection lost while the game was in the background." : ReturnsToMenu);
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

    /// <summary>In the menu, with no session and no transition underway.</summary>
    bool IsIdle => this != null && !IsStartingOperation && !IsMenuTransitionInProgress && Runner == null;

    internal void HandleAuthReady()
    {
        if (recovery.IsTrying) recovery.Wake();
        else if (IsIdle && !line.IsTakenOver) _ = WarmUpAsync();
    }

    /// <summary>
    /// Enters the lobby right after login, so that the room list is ready when the player opens it. The notification channel opens by itself.
    /// </summary>
    async Task WarmUpAsync()
    {
        if (!await lobby.EnterAsync() && lobby.State == ConnectionState.Disconnected) HandleTrouble();
    }

    /// <summary>Called when the login fails or the lobby connection is lost.</summary>
    void HandleTrouble()
    {
        if (IsIdle && !recovery.IsTrying) recovery.GetBackOnline(isDown: true);
    }

    /// <summary>Called when the player asks to reconnect now.</summary>
    public void RetryMenuConnection()
    {
        if (IsStartingOperation || Runner != null) return;
        Say(IsMenuTransitionInProgress ? Recovers : line.IsTakenOver ? SignedInElsewhere : "Reconnecting to server...");
        if (IsIdle) recovery.GetBackOnline();
    }

    /// <summary>Switches to another region's lobby. Null selects the nearest region.</summary>
    public async Task<bool> SwitchRegion(string? region)
    {
        if (!line.IsLoggedIn)
        {
            Refuse("Authentication required to switch region.");
            return false;
        }
        if (line.IsTakenOver)
        {
            Refuse(SignedInElsewhere);
            return false;
        }
        recovery.StopTrying(); // leaving the lobby makes its attempt fail, which would switch the menu to offline
        bool isThere = await lobby.SwitchAsync(region);
        if (IsIdle && lobby.State != ConnectionState.Connecting) recovery.GetBackOnline(); // restores a lobby if the switch failed, and whatever else is needed
        return isThere;
    }

    void HandleNetworkCoordinationSignal(NetworkCoordinationBus.SignalType type, string reason)
    {
        switch (type)
        {
            case NetworkCoordinationBus.SignalType.SessionReplacementDetected when !line.IsTakenOver:
                line.IsTakenOver = true;
                Refuse(SignedInElsewhere);
                _ = ReturnToMenu("kicked");
                break;
            case NetworkCoordinationBus.SignalType.RealtimeRecoveryRequired when IsMultiplayer: // without this channel the player would miss all server events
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
