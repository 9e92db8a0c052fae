using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Realtime;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>
/// One session, from the seat in a room to its end. It lives as long as its object; every new session gets a new one. When the room's server ends or the
/// connection drops, the session continues in the next room of the same name, and only counts as lost if that fails.
/// </summary>
public sealed class SessionRunner : Component
{
    const int PatienceForSeat = 3, PatienceAtTheDoor = 10; // s
    const int PatienceForReturn = 15; // s; a busy machine takes 8 s to restart its server, and the player keeps driving meanwhile
    const double PatienceForOthers = 10; // s
    const double AsksEvery = 0.5; // s between two checks while the room is silent
    const double Suspicious = 0.7; // s of silence, from a room that normally sends several times a second
    const double Troubling = 2; // s of silence, after which the player is told that the connection is bad

    RoomService service = null!;
    StartGameArgs wish = null!;
    Connection? connection; // null in singleplayer
    SceneLoad? load;
    bool hasRoom; // also while waiting to be admitted
    bool isReturning, isAsking, hasServerEnded;

    /// <summary>The player is in the room, even if its world is still loading.</summary>
    public bool IsRunning { get; private set; }
    public bool IsAlone => wish.Mode == GameMode.Single;

    /// <summary>The room is not responding at the moment; the connection may recover.</summary>
    public bool IsCutOff => isReturning || connection is { Silence: > Troubling };

    public string SessionName => wish.SessionName;

    /// <summary>The room was lost unexpectedly. The argument says why the session could not continue.</summary>
    public event Action<ShutdownReason>? Lost;

    public static SessionRunner New(RoomService service, StartGameArgs wish)
    {
        var home = new SceneObject("Session");
        SceneLoader.KeepAlive(home);
        return home.Add<SessionRunner>(runner => (runner.service, runner.wish) = (service, wish));
    }

    // ---- the beginning

    /// <summary>Completes as soon as the player is in the room. The menu is still loaded at that point.</summary>
    public async Task<StartGameResult> StartGameAsync(string userId)
    {
        RoomRunner.ConnectionLost += LoseConnection;
        var result = IsAlone ? StartAlone(userId) : await EnterRoomAsync();
        if (this == null) return new(ShutdownReason.Error, "Shut down meanwhile");
        IsRunning = result.Ok;
        return result;
    }

    StartGameResult StartAlone(string userId)
    {
        hasRoom = true;
        RoomRunner.StartAlone(userId);
        RoomRunner.IsHeld = true;
        return StartGameResult.Success;
    }

    async Task<StartGameResult> EnterRoomAsync()
    {
        var seat = await FindSeatAsync(wish, Clock.SinceStart + PatienceForSeat);
        if (seat.Result.ShutdownReason == ShutdownReason.ServerGone && this != null && await service.IsServerThereAsync() && this != null)
            seat = await service.TakeSeatAsync(wish); // the first request may only have timed out because the network was down; it may be back now
        if (this == null) seat.Connection?.Leave();
        if (this == null || seat.Connection is not { } connection) return seat.Result;
        hasRoom = true;
        (this.connection, wish) = (connection, wish with { SessionName = seat.Room ?? wish.SessionName });
        RoomRunner.Join(connection, isHeld: true);
        await Until.So(() => RoomRunner.IsRunning || connection.IsLost || hasServerEnded || this == null, PatienceAtTheDoor);
        if (this == null || RoomRunner.IsRunning && !connection.IsLost) return seat.Result;
        return connection.Refusal switch
        {
            Refusal.TooMany => new(ShutdownReason.GameIsFull),
            Refusal.OtherEdition => new(ShutdownReason.OtherVersion),
            Refusal.NotAllowed => new(ShutdownReason.NotAuthenticated),
            _ => new(ShutdownReason.ServerGone),
        };
    }

    /// <summary>Loads the first scene in place of the menu and adds the others. False when one of them cannot be read.</summary>
    public async Task<bool> LoadAsync(string[] scenes)
    {
        for (int i = 0; i < scenes.Length; i++)
        {
            load = SceneLoader.Load(scenes[i], add: i > 0);
            await Until.So(() => load.IsDone, life: Lifetime);
            if (load.HasFailed) return false;
        }
        RoomRunner.IsHeld = false;
        await Task.Yield(); // the room's objects start to spawn in the next frame
        await Until.So(static () => !RoomRunner.IsFilling, PatienceForOthers, Lifetime); // otherwise the player could spawn inside a parked car
        return true;
    }

    // ---- trouble

    protected override void Frame()
    {
        if (connection is { Silence: > Suspicious } && !isAsking && !isReturning) _ = AskForServer(connection);
    }

    /// <summary>Notices at once when the server has ended. If it merely cannot be reached, the session waits until the connection times out.</summary>
    async Task AskForServer(Connection silent)
    {
        isAsking = true;
        bool hasEnded = await service.HasServerEndedAsync();
        if (hasEnded && connection == silent && silent.Silence > Suspicious)
        {
            hasServerEnded = true;
            LoseConnection();
        }
        else await Until.Passed(AsksEvery);
        isAsking = false;
    }

    void LoseConnection()
    {
        if (IsRunning && !isReturning) _ = ReturnOrEndAsync(); // while entering a room, EnterRoomAsync handles the loss itself
    }

    async Task ReturnOrEndAsync()
    {
        isReturning = true;
        DiagnoseWarning($"disconnected_from_server | reason=ConnectionLost server_ended={hasServerEnded} region={wish.Settings?.FixedRegion}");
        var result = await ReturnAsync();
        isReturning = hasServerEnded = false;
        if (result == ShutdownReason.Ok) Diagnose($"connected_to_server | region={wish.Settings?.FixedRegion}");
        else if (this != null)
        {
            Object.Destroy();
            Lost?.Invoke(result);
        }
    }

    /// <summary>
    /// Continues in the next room of the same name after the server has ended or crashed. All players meet there and keep driving where they are.
    /// </summary>
    async Task<ShutdownReason> ReturnAsync()
    {
        double end = Clock.SinceStart + PatienceForReturn;
        var search = FindSeatAsync(wish with { MayCreate = true }, end);
        if (!await IsInTime(() => search.IsCompleted) || this == null)
        {
            _ = GiveBackAsync(search);
            return ShutdownReason.ConnectionLost;
        }
        var seat = await search;
        if (seat.Connection is not { } next) return seat.Result.ShutdownReason;
        RoomRunner.GoOn(connection = next);
        bool isBack = await IsInTime(() => next.IsLost || !RoomRunner.IsBetweenRooms) && this != null && !next.IsLost;
        return isBack ? ShutdownReason.Ok : ShutdownReason.ConnectionLost;

        Task<bool> IsInTime(Func<bool> isDone) => Until.So(() => isDone() || this == null, end - Clock.SinceStart);
    }

    /// <summary>Retries while no server answers: our own network may be down for a moment, or the server is restarting.</summary>
    async Task<Seat> FindSeatAsync(StartGameArgs wish, double end)
    {
        while (true)
        {
            var seat = await service.TakeSeatAsync(wish, connection);
            if (seat.Result.ShutdownReason != ShutdownReason.ServerGone) return seat;
            await Until.Passed(AsksEvery);
            if (Clock.SinceStart > end || this == null) return seat;
        }
    }

    static async Task GiveBackAsync(Task<Seat> late) => (await late).Connection?.Leave();

    // ---- the end

    protected override void Destroyed()
    {
        IsRunning = false;
        load?.Cancel(); // otherwise the world would still replace the menu
        RoomRunner.ConnectionLost -= LoseConnection;
        if (hasRoom) RoomRunner.Leave();
        (hasRoom, connection) = (false, null);
    }
}
