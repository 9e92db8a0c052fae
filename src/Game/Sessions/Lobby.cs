using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using static Kestrava.Game.Sessions.NetworkConnectionManager;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>
/// The room list of one region, refreshed regularly while the player is in the menu. There is only one visit at a time: entering again or leaving cancels the
/// one before, and any answer that still arrives for it is ignored.
/// </summary>
public sealed class Lobby(RoomService service, string version, Action<string> say)
{
    const double LooksEvery = 2; // s
    const int MostMissedLooks = 3;

    readonly RegionMemory lastRegion = new();
    Task<bool> entering = Task.FromResult(false);
    int visit;

    public ConnectionState State { get; private set; }

    /// <summary>The region of the last visit; stays set during a drive.</summary>
    public string? Region { get; private set; }
    public RoomList Rooms { get; } = new();

    /// <summary>Version and region, which players must have in common to meet.</summary>
    public AppSettings Settings => new(version, Region ?? "");

    public event Action<ConnectionState>? StateChanged;
    public event Action<string>? RegionReached;

    /// <summary>The remembered region was entered although another one is nearer.</summary>
    public event Action<string>? RegionKept;
    public event Action<IReadOnlyList<SessionInfo>>? RoomsChanged;

    /// <summary>The server has stopped answering.</summary>
    public event Action? Lost;

    /// <summary>True once the lobby is entered. Concurrent callers share one attempt. The region of the last session is tried first.</summary>
    public Task<bool> EnterAsync()
    {
        if (State == ConnectionState.Connected) return Task.FromResult(true);
        if (State == ConnectionState.Connecting) return entering;
        string? last = lastRegion.TryGetCachedRegionHint();
        return entering = VisitAsync(last, isRemembered: last is not null);
    }

    /// <summary>Enters another region's lobby. Null selects the nearest region.</summary>
    /// <param name="isForGood">false: the next visit returns to the previous region, unless <see cref="Stay"/> is called</param>
    public Task<bool> SwitchAsync(string? region, bool isForGood = true)
    {
        Leave();
        return entering = VisitAsync(region, isRemembered: false, isForGood);
    }

    /// <summary>Remembers the current region as the one to try first.</summary>
    public void Stay()
    {
        if (Region is not null) lastRegion.PersistRegionCacheIfChanged(Region);
    }

    public void Leave(ConnectionState state = ConnectionState.Disconnected)
    {
        visit++;
        SetRooms([]);
        SetState(state);
    }

    async Task<bool> VisitAsync(string? region, bool isRemembered, bool isForGood = true)
    {
        int own = ++visit;
        Region = null;
        SetState(ConnectionState.Connecting);
        Diagnose($"lobby_connect_start | region={region} attempt_id={own} from_cache={isRemembered}");
        try
        {
            string code = NormalizeInput(region).ToLowerInvariant();
            if (code == "") code = (await service.GetRegionsAsync()).FirstOrDefault("").ToLowerInvariant();
            var view = await service.LookAroundAsync(new(version, code));
            if (own != visit) return false;
            if (!view.Result.Ok)
            {
                DiagnoseWarning($"lobby_connect_done | status=failed region={code} shutdown_reason={view.Result.ShutdownReason} from_cache={isRemembered}");
                if (isRemembered) lastRegion.InvalidateInMemoryRegionHint();
                say("Cannot connect to the server. Please try again later.");
                return false;
            }
            Diagnose($"lobby_ready | region={code} from_cache={isRemembered}");
            Region = code == "" ? null : code;
            SetRooms(view.Sessions);
            SetState(ConnectionState.Connected);
            _ = KeepLookingAsync(own);
            if (Region is null) return true;
            RegionReached?.Invoke(Region);
            if (isForGood) Stay();
            if (isRemembered) _ = CompareAsync(code, own);
            return true;
        }
        finally
        {
            if (own == visit && State == ConnectionState.Connecting) SetState(ConnectionState.Disconnected);
        }
    }

    async Task CompareAsync(string region, int own)
    {
        string nearest = (await service.GetRegionsAsync()).FirstOrDefault(region);
        if (own == visit && !IsSame(region, nearest)) RegionKept?.Invoke(region);
    }

    async Task KeepLookingAsync(int own)
    {
        for (int missed = 0; missed < MostMissedLooks;)
        {
            await Until.Passed(LooksEvery);
            if (own != visit) return;
            if (GameState.IsInMenu) missed = await LookAgainAsync() ? 0 : missed + 1;
            if (own != visit) return;
        }
        Leave();
        Lost?.Invoke();
    }

    /// <summary>Refreshes the list now: the last one may be two seconds old.</summary>
    public async Task<bool> LookAgainAsync()
    {
        int own = visit;
        var view = await service.LookAroundAsync(Settings);
        if (own == visit && view.Result.Ok) SetRooms(view.Sessions);
        return view.Result.Ok;
    }

    void SetRooms(IReadOnlyList<SessionInfo> rooms)
    {
        Rooms.Take(rooms);
        RoomsChanged?.Invoke(Rooms.All);
    }

    void SetState(ConnectionState state)
    {
        if (state == State) return;
        State = state;
        StateChanged?.Invoke(state);
    }
}
