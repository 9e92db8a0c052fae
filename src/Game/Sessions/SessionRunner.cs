using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Sessions.Manager;
using Kestrava.Realtime;

namespace Kestrava.Game.Sessions;

/// <summary>
/// Runs one session, from the lobby's list of rooms to the end in one of them. It starts once; whoever wants another session makes another
/// runner. All that it tells arrives on the main thread, between frames.
/// </summary>
public sealed class SessionRunner : Component
{
    const int LobbyLooksEvery = 2000; // ms
    const int MostMissedLooks = 3;
    const int PatienceAtTheDoor = 10_000; // ms
    const int PatienceForReturn = 5000, PatienceWithSilence = 10_000; // ms; a server that has ended is replaced at once or not at all, a silent one may wake up
    const int AsksEvery = 500; // ms, while nothing is heard
    const double Suspicious = 0.7; // s without a word of a room that speaks several times a second
    const double Troubling = 2; // s; then the player is told why nobody moves

    public RoomService Service = null!;
    public string LocalUserId = "";

    Signal? ending;
    bool hasRoom; // also while we wait at its door
    Connection? connection; // to a room on a server
    StartGameArgs? wish; // that led there
    bool isReturning;
    SceneLoad? load;
    bool isAsking, hasServerEnded;
    (AuthValues Auth, AppSettings Settings) lobby;
    int looks; // a new look into the lobby, or a start, ends the last one

    public bool IsInLobby { get; private set; }

    /// <summary>A session runs; being in the lobby is none.</summary>
    public bool IsRunning { get; private set; }
    public bool IsShutdown { get; private set; }

    /// <summary>Nothing is heard of the room; it may come back.</summary>
    public bool IsCutOff => isReturning || connection is { Silence: > Troubling };

    public string? SessionName { get; private set; }

    /// <summary>What friends must know to come into the private room that this player has opened; null in any other.</summary>
    public string? CodeForFriends => wish?.Properties?.PassCode;
    public string? Region { get; private set; }

    public event Action<SessionRunner, IReadOnlyList<SessionInfo>>? SessionListUpdated;
    public event Action<SessionRunner>? SceneLoadStarted, SceneLoadDone;
    public event Action<SessionRunner>? Connected; // to the room's server
    public event Action<SessionRunner, string>? DisconnectedFromServer, ConnectFailed;
    public event Action<SessionRunner, PlayerRef>? PlayerJoined, PlayerLeft;
    public event Action<SessionRunner, ShutdownReason>? HasShutDown;

    public static SessionRunner New(RoomService service, string localUserId)
    {
        var home = new SceneObject("Session");
        SceneLoader.KeepAlive(home);
        return home.Add<SessionRunner>(runner => (runner.Service, runner.LocalUserId) = (service, localUserId));
    }

    // ---- the lobby

    /// <summary>The first list has been told when this succeeds: whoever looks for company right after it finds all rooms.</summary>
    public async Task<StartGameResult> JoinSessionLobbyAsync(AuthValues auth, AppSettings settings)
    {
        int own = ++looks;
        lobby = (auth, settings);
        var view = await Service.LookAroundAsync(auth, settings);
        if (IsShutdown || own != looks) return new(ShutdownReason.Error, "Superseded");
        if (!view.Result.Ok) return view.Result;
        IsInLobby = true;
        Region = settings.FixedRegion;
        SessionListUpdated?.Invoke(this, view.Sessions);
        _ = KeepLookingAsync(own, auth, settings);
        return view.Result;
    }

    async Task KeepLookingAsync(int own, AuthValues auth, AppSettings settings)
    {
        for (int missed = 0; missed < MostMissedLooks;)
        {
            await NetworkConnectionManager.DelayAsync(LobbyLooksEvery);
            if (own != looks) return;
            var view = await Service.LookAroundAsync(auth, settings);
            if (own != looks) return;
            missed = view.Result.Ok ? 0 : missed + 1;
            if (view.Result.Ok) SessionListUpdated?.Invoke(this, view.Sessions);
        }
        DisconnectedFromServer?.Invoke(this, "LobbyGone");
        End(ShutdownReason.ServerGone);
    }

    /// <summary>Tells the list as it is now: the last one may be two seconds old.</summary>
    public async Task LookAgainAsync()
    {
        if (!IsInLobby) return;
        int own = looks;
        var view = await Service.LookAroundAsync(lobby.Auth, lobby.Settings);
        if (own == looks && view.Result.Ok) SessionListUpdated?.Invoke(this, view.Sessions);
    }

    void LeaveLobby()
    {
        looks++;
        IsInLobby = false;
    }

    // ---- a session

    /// <summary>Ends as soon as the player is in the room. Its scenes load afterwards, so a failed start leaves the menu standing.</summary>
    public async Task<StartGameResult> StartGameAsync(StartGameArgs args)
    {
        if (IsShutdown || IsRunning) return new(ShutdownReason.Error, "This runner has been used");
        LeaveLobby();
        RoomRunner.PlayerJoined += TellJoined;
        RoomRunner.PlayerLeft += TellLeft;
        RoomRunner.ConnectionLost += LoseConnection;
        var result = args.Mode == GameMode.Single ? StartAlone() : await EnterRoomAsync(args);
        if (IsShutdown) return new(ShutdownReason.Error, "Shut down meanwhile");
        if (!result.Ok)
        {
            LeaveRoom();
            return result;
        }
        IsRunning = true;
        SessionName = wish?.SessionName ?? args.SessionName;
        StartRoutine(LoadScenes(args.Scenes));
        return result;
    }

    StartGameResult StartAlone()
    {
        hasRoom = true;
        RoomRunner.StartAlone(LocalUserId);
        RoomRunner.IsHeld = true;
        return StartGameResult.Success;
    }

    async Task<StartGameResult> EnterRoomAsync(StartGameArgs args)
    {
        var seat = await Service.TakeSeatAsync(args);
        if (IsShutdown) seat.Connection?.Leave();
        if (IsShutdown || seat.Connection is not { } connection) return seat.Result;
        hasRoom = true;
        (this.connection, wish) = (connection, args with { SessionName = seat.Room ?? args.SessionName });
        RoomRunner.Join(connection, isHeld: true);
        await NetworkConnectionManager.WaitUntilAsync(() => RoomRunner.IsRunning || connection.IsLost || hasServerEnded, () => !IsShutdown, PatienceAtTheDoor);
        if (IsShutdown) return seat.Result;
        if (RoomRunner.IsRunning && !connection.IsLost)
        {
            Region = seat.Region;
            Connected?.Invoke(this);
            return seat.Result;
        }
        ConnectFailed?.Invoke(this, $"{connection.Refusal}");
        return connection.Refusal switch
        {
            Refusal.TooMany => new(ShutdownReason.GameIsFull),
            Refusal.OtherEdition => new(ShutdownReason.OtherVersion, "Please update the game"),
            Refusal.NotAllowed => new(ShutdownReason.NotAuthenticated),
            _ => new(ShutdownReason.ServerGone),
        };
    }

    IEnumerator<Wait> LoadScenes(IReadOnlyList<SessionScene> scenes)
    {
        yield return Wait.NextFrame; // whoever started hears of his success first
        SceneLoadStarted?.Invoke(this);
        foreach (var scene in scenes)
        {
            load = SceneLoader.Load(scene.Name, scene.IsAdded);
            yield return Wait.Until(() => load.IsDone);
            if (!load.HasFailed) continue;
            End(ShutdownReason.SceneMissing);
            yield break;
        }
        RoomRunner.IsHeld = false;
        yield return Wait.NextFrame; // what stands in the room is there now
        SceneLoadDone?.Invoke(this);
    }

    void TellJoined(PlayerRef player) => PlayerJoined?.Invoke(this, player);
    void TellLeft(PlayerRef player) => PlayerLeft?.Invoke(this, player);

    void LoseConnection()
    {
        if (!IsRunning || isReturning) return; // whoever waits at the door sees it himself
        DisconnectedFromServer?.Invoke(this, "ConnectionLost");
        _ = ReturnOrEndAsync();
    }

    async Task ReturnOrEndAsync()
    {
        isReturning = true;
        bool isBack = await ReturnAsync();
        isReturning = hasServerEnded = false;
        if (isBack) Connected?.Invoke(this);
        else End(ShutdownReason.ConnectionLost);
    }

    /// <summary>A room ends with its machine, or by a fault. Its players meet in the next one of its name and drive on where they are.</summary>
    async Task<bool> ReturnAsync()
    {
        double start = Clock.SinceStart;
        int patience = hasServerEnded ? PatienceForReturn : PatienceWithSilence;
        var search = Service.TakeSeatAsync(wish! with { MayCreate = true }, connection);
        if (!await IsInTime(() => search.IsCompleted) || IsShutdown)
        {
            _ = GiveBackAsync(search);
            return false;
        }
        if ((await search).Connection is not { } next) return false;
        RoomRunner.GoOn(connection = next);
        return await IsInTime(() => next.IsLost || !RoomRunner.IsBetweenRooms) && !next.IsLost;

        Task<bool> IsInTime(Func<bool> isDone) =>
            NetworkConnectionManager.WaitUntilAsync(isDone, () => !IsShutdown, patience - (int)((Clock.SinceStart - start) * 1000));
    }

    static async Task GiveBackAsync(Task<Seat> late) => (await late).Connection?.Leave();

    protected override void Frame()
    {
        if (connection is { Silence: > Suspicious } && !isAsking && !isReturning) _ = AskForServer(connection);
    }

    /// <summary>A server that has ended is noticed at once; one that cannot be heard has until the connection breaks.</summary>
    async Task AskForServer(Connection silent)
    {
        isAsking = true;
        bool hasEnded = await Service.HasServerEndedAsync();
        if (hasEnded && connection == silent && silent.Silence > Suspicious)
        {
            hasServerEnded = true;
            LoseConnection();
        }
        else await NetworkConnectionManager.DelayAsync(AsksEvery);
        isAsking = false;
    }

    // ---- the end

    /// <summary>Ends the session and the runner's object with it. Asking again waits for the same end.</summary>
    public Task ShutdownAsync(ShutdownReason reason = ShutdownReason.Ok)
    {
        End(reason);
        return ending!.Task;
    }

    void End(ShutdownReason reason)
    {
        if (IsShutdown) return;
        ending = new();
        LeaveLobby();
        (IsShutdown, IsRunning) = (true, false);
        load?.Cancel(); // or the world would still replace the menu
        LeaveRoom();
        HasShutDown?.Invoke(this, reason);
        Object.Destroy();
        ending.SetResult();
    }

    void LeaveRoom()
    {
        RoomRunner.PlayerJoined -= TellJoined;
        RoomRunner.PlayerLeft -= TellLeft;
        RoomRunner.ConnectionLost -= LoseConnection;
        if (hasRoom) RoomRunner.Leave();
        (hasRoom, connection) = (false, null);
    }

    protected override void Destroyed() => End(ShutdownReason.Ok);
}
