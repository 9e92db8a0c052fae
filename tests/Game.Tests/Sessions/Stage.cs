/*
 * Runs a real NetworkConnectionManager against a scripted server and account, on a clock that
 * tests move by hand. A test sets fields on Rooms and Account, calls Open to load the menu and
 * create Manager, then advances with Run or RunUntil. Each frame moves the clock, then the game
 * loop, then the rooms. The constructor replaces static state such as Clock.Source and
 * UserDetails.Instance, and registers the scenes that Open and Manager refer to by name.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Tests.Saves;
using Kestrava.Game.World;
using Kestrava.Game.World.Spawning;
using Kestrava.Realtime;
using Connect = Kestrava.Game.Backend.APIManager.RealtimeConnectAttemptResult;

namespace Kestrava.Game.Tests.Sessions;

/// <summary>
/// A real session manager between bare scenes. The server and the player's account follow a script, and time passes only in <see cref="Run"/>.
/// </summary>
public abstract class Stage : SaveFolder
{
    const float Frame = 0.05f;

    protected readonly List<string> Told = []; // to the player
    protected readonly ScriptedRooms Rooms = new();
    protected readonly ScriptedAccount Account = new();
    protected NetworkConnectionManager Manager = null!;
    readonly TestClock clock = new();

    /// <summary>
    /// Timestamps and their frequency both count TimeSpan ticks, so elapsed time computed from them
    /// equals Passed. Overriding only one would scale it wrongly wherever the base frequency
    /// differs.
    /// </summary>
    sealed class TestClock : TimeProvider
    {
        public TimeSpan Passed;
        public override DateTimeOffset GetUtcNow() => DateTimeOffset.UnixEpoch.AddYears(60) + Passed;
        public override long GetTimestamp() => Passed.Ticks;
        public override long TimestampFrequency => TimeSpan.TicksPerSecond;
    }

    protected Stage()
    {
        Clock.Source = clock;
        UserDetails.Instance = new() { Account = new() { UserId = "ann", Username = "Ann" } };
        SceneLoader.Register("MainMenu", static () =>
        {
            GameState.IsInMenu = true;
            MainMenuStartupGate.NotifyReady();
        });
        // The spawner is added but disabled, so the component is present in the scene without
        // being enabled.
        SceneLoader.Register("GameplayCore", static () =>
        {
            GameState.IsInMenu = false;
            new SceneObject("spawner").Add<GameSpawner>().IsEnabled = false;
        });
        SceneLoader.Register("Land", static () => new SceneObject("registry").Add<MapRegistry>());
        SceneLoader.Register("Layout", static () => new SceneObject("layout").Add<MapLayoutData>());
    }

    /// <summary>
    /// Must run before Manager or IsCalm is used, since Manager is null until then. With isOnline
    /// false the manager gets a null account instead of the scripted one.
    /// </summary>
    protected void Open(bool isOnline = true)
    {
        SceneLoader.Load("MainMenu");
        Run(0.1);
        var home = new SceneObject("sessions");
        // Manager lives on this object and has to remain while scenes are swapped around it.
        SceneLoader.KeepAlive(home);
        Manager = home.Add<NetworkConnectionManager>(manager =>
            (manager.Rooms, manager.Account, manager.Scenes) = (Rooms, isOnline ? Account : null, ["GameplayCore", "Land", "Layout"]));
        Manager.OnConnectionError += Told.Add;
        home.Add<LanguageRegionManager>();
        Run(0.5);
    }

    /// <summary>
    /// A partial frame counts as a whole one: 0.1 seconds takes two steps, 0.12 takes three. A
    /// remainder below 1e-6 is treated as rounding error and adds no step.
    /// </summary>
    protected void Run(double seconds)
    {
        for (double left = seconds; left > 1e-6; left -= Frame)
        {
            clock.Passed += TimeSpan.FromSeconds(Frame);
            GameLoop.Step(Frame);
            // Rooms step last, so they run after the game has acted in the same frame.
            Rooms.Step();
        }
    }

    /// <summary>Runs until the condition holds, and returns how many seconds it took.</summary>
    protected double RunUntil(Func<bool> isSo, double most = 30)
    {
        // The condition is tested before the limit, so one that already holds returns 0 without a
        // frame, and one that comes true exactly at the limit still passes.
        var start = clock.Passed;
        while (!isSo())
        {
            Assert.True((clock.Passed - start).TotalSeconds < most, $"Waited in vain; the player read: {string.Join(" | ", Told)}");
            Run(Frame);
        }
        return (clock.Passed - start).TotalSeconds;
    }

    protected bool IsInMenu => SceneLoader.Active.Name == "MainMenu" && GameState.IsInMenu;
    /// <summary>
    /// The scene name is checked first, so asking this in the menu never touches Manager.
    /// </summary>
    protected bool IsInWorld => SceneLoader.Active.Name == "GameplayCore" && Manager.Runner != null && Manager.Runner.IsRunning;

    /// <summary>Nothing is in progress, and Play would work.</summary>
    protected bool IsCalm => !Manager.IsStartingOperation && !Manager.IsMenuTransitionInProgress && !Manager.ShouldShowPlayPanelConnecting;
}

/// <summary>A game server that follows a script: which rooms it lists, and how each request for a seat ends.</summary>
public sealed class ScriptedRooms : RoomService
{
    readonly Dictionary<string, LocalRoom> open = [];
    readonly List<LocalConnection> taken = [];

    public List<SessionInfo> Listed = [];
    public readonly List<string> SeatsAsked = [];
    public readonly List<string> LobbiesEntered = []; // by region
    /// <summary>
    /// Keyed by room name. Each request that gets this far uses up one entry, and once the queue is
    /// empty requests go on to the later checks.
    /// </summary>
    public Dictionary<string, Queue<StartGameResult>> Refusals = [];
    public readonly HashSet<string> Closed = []; // until somebody opens them again
    public bool IsDown, IsOutOfReach; // out of reach means that the game cannot tell whether a server runs
    /// <summary>
    /// Compared with the total number of requests so far, so 2 loses the first two; setting it to 1
    /// after three requests loses none.
    /// </summary>
    public int LostWishes; // requests for a seat that are lost with the connection
    public Signal? LobbyAnswersAfter;
    public StartGameArgs? LastWish;

    public override Task<IReadOnlyList<string>> GetRegionsAsync() => Task.FromResult<IReadOnlyList<string>>(IsDown ? [] : ["eu", "jp"]);

    public override async Task<LobbyView> LookAroundAsync(AppSettings settings)
    {
        // Recorded before the wait, so a test can see the lobby was entered while the answer is
        // held back. IsDown is read after it, so the server can go down meanwhile.
        LobbiesEntered.Add(settings.FixedRegion);
        if (LobbyAnswersAfter is { } late) await late.Task;
        return IsDown ? new(new(ShutdownReason.ServerGone), []) : new(StartGameResult.Success, Listed);
    }

    /// <summary>
    /// The checks run in order: lost request, unreachable server, scripted refusal, closed room. A
    /// refusal therefore stays queued while the server is down.
    /// </summary>
    public override async Task<Seat> TakeSeatAsync(StartGameArgs args, Connection? lost = null)
    {
        SeatsAsked.Add(args.SessionName);
        LastWish = args;
        if (SeatsAsked.Count <= LostWishes)
        {
            await Until.Passed(8); // as long as the game waits for an answer
            return new(new(ShutdownReason.ServerGone));
        }
        if (IsDown || IsOutOfReach) return new(new(ShutdownReason.ServerGone));
        if (Refusals.TryGetValue(args.SessionName, out var refusals) && refusals.TryDequeue(out var refusal)) return new(refusal);
        // Only requests that may not create the room are turned away; one that may gets in, and
        // the name stays in the set.
        if (!args.MayCreate && Closed.Contains(args.SessionName)) return new(new(ShutdownReason.GameNotFound));
        var connection = Open(args.SessionName).Join("ann", lost?.Peer);
        taken.Add(connection);
        return new(StartGameResult.Success, connection, args.Settings!.FixedRegion);
    }

    /// <summary>
    /// Returns the existing room of that name or creates it, so a test can open a room before the
    /// game asks for a seat.
    /// </summary>
    public LocalRoom Open(string name)
    {
        if (!open.TryGetValue(name, out var room)) open.Add(name, room = new(NetworkedKind.Vocabulary));
        return room;
    }

    public override Task<bool> IsServerThereAsync() => Task.FromResult(!IsDown && !IsOutOfReach);

    public override Task<bool> HasServerEndedAsync() => Task.FromResult(IsDown);

    public void Step()
    {
        foreach (var room in open.Values) room.Step();
    }

    /// <summary>Every player loses the connection to their room.</summary>
    public void CutAll()
    {
        // Forgetting the rooms as well means the next seat under the same name is in a new room,
        // not the one just cut.
        foreach (var seat in taken) seat.Cut();
        taken.Clear();
        open.Clear();
    }
}

/// <summary>The player's account at the server, with a notification channel that opens or not.</summary>
public sealed class ScriptedAccount : OnlineAccount
{
    public bool IsIn = true, CanConnect = true, IsOpen, HasRunOut;
    public int Attempts;
    public string? Refused;

    public override bool IsLoggedIn => IsIn;
    public override string? Refusal => Refused;
    public override bool IsRealtimeReady => IsOpen;
    /// <summary>
    /// When logged out, exactly one of this and IsOfflineFallback is true, depending on HasRunOut;
    /// when logged in, both are false.
    /// </summary>
    public override bool HasTokenRunOut => !IsIn && HasRunOut;
    public override bool IsOfflineFallback => !IsIn && !HasRunOut;
    public override bool IsReconnectAllowed { set { } }

    /// <summary>
    /// Stores the outcome, so a failed attempt also logs the player out.
    /// </summary>
    public override Task<bool> LogInAgainAsync(CancellationToken patience) => Task.FromResult(IsIn = CanConnect);

    /// <summary>
    /// Counts failed attempts too, and depends on CanConnect alone, not on IsIn.
    /// </summary>
    public override Task<Connect> EnsureRealtimeConnectedForMenuRetryAsync(string reason)
    {
        Attempts++;
        IsOpen = CanConnect;
        return Task.FromResult(CanConnect ? Connect.Connected : Connect.ConnectFailed);
    }

    public override Task SuspendRealtimeReconnectsAsync()
    {
        IsOpen = false;
        return Task.CompletedTask;
    }

    public override Task EnsureProfileReadyAfterRealtimeReconnectAsync() => Task.CompletedTask;
}
