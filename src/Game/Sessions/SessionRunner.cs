using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Realtime;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>
/// One session, from the seat in a room to its end. It lasts as long as its object; whoever wants another session makes another one. When the room's
/// server ends or the line is cut, it goes on in the next room of that name, and only when that fails it is lost.
/// </summary>
public sealed class SessionRunner : Component
{
    const int PatienceForSeat = 3, PatienceAtTheDoor = 10; // s
    const int PatienceForReturn = 15; // s; a busy machine needs 8 to start its server, and the player drives on meanwhile
    const double PatienceForOthers = 10; // s
    const double AsksEvery = 0.5; // s, while nothing is heard
    const double Suspicious = 0.7; // s without a word of a room that speaks several times a second
    const double Troubling = 2; // s; then the player is told why nobody moves

    RoomService service = null!;
    StartGameArgs wish = null!;
    Connection? connection; // to a room on a server
    SceneLoad? load;
    bool hasRoom; // also while we wait at its door
    bool isReturning, isAsking, hasServerEnded;

    /// <summary>The player is in the room, even if its world is still loading.</summary>
    public bool IsRunning { get; private set; }
    public bool IsAlone => wish.Mode == GameMode.Single;

    /// <summary>Nothing is heard of the room; it may come back.</summary>
    public bool IsCutOff => isReturning || connection is { Silence: > Troubling };

    public string SessionName => wish.SessionName;

    /// <summary>The room is gone, and nobody has asked for that. Says why there was no way back.</summary>
    public event Action<ShutdownReason>? Lost;

    public static SessionRunner New(RoomService service, StartGameArgs wish)
    {
        var home = new SceneObject("Session");
        SceneLoader.KeepAlive(home);
        return home.Add<SessionRunner>(runner => (runner.service, runner.wish) = (service, wish));
    }

    // ---- the beginning

    /// <summary>Ends as soon as the player is in the room. Nothing of the menu has gone yet.</summary>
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
            seat = await service.TakeSeatAsync(wish); // a wish that went out with the line outlasts the patience, and the line may be back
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

    /// <summary>The first scene replaces the menu, the others join it. False when one of them cannot be read.</summary>
    public async Task<bool> LoadAsync(string[] scenes)
    {
        for (int i = 0; i < scenes.Length; i++)
        {
            load = SceneLoader.Load(scenes[i], add: i > 0);
            await Until.So(() => load.IsDone, life: Lifetime);
            if (load.HasFailed) return false;
        }
        RoomRunner.IsHeld = false;
        await Task.Yield(); // what stands in the room begins to come in the next frame
        await Until.So(static () => !RoomRunner.IsFilling, PatienceForOthers, Lifetime); // or he would be put into a parked car
        return true;
    }

    // ---- trouble

    protected override void Frame()
    {
        if (connection is { Silence: > Suspicious } && !isAsking && !isReturning) _ = AskForServer(connection);
    }

    /// <summary>A server that has ended is noticed at once; one that cannot be heard has until the connection breaks.</summary>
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
        if (IsRunning && !isReturning) _ = ReturnOrEndAsync(); // whoever waits at the door sees it himself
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

    /// <summary>A room ends with its machine, or by a fault. Its players meet in the next one of its name and drive on where they are.</summary>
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

    /// <summary>Where nobody can be heard, our own line may be out for a moment, or the server starts again.</summary>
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
        load?.Cancel(); // or the world would still replace the menu
        RoomRunner.ConnectionLost -= LoseConnection;
        if (hasRoom) RoomRunner.Leave();
        (hasRoom, connection) = (false, null);
    }
}
