using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>What the rest of the game can ask: the connection's state, and who is in the room. All of it is derived, none of it stored here.</summary>
public sealed partial class NetworkConnectionManager
{
    const float OrphanSweepIntervalSeconds = 10;

    readonly HashSet<string> refusals = [];
    double _nextOrphanSweepUnscaledTime;

    public ConnectionState State => lobby.State;
    public string? ConnectedRegionCode => lobby.Region;
    public bool IsLobbyReady => State == ConnectionState.Connected;
    public bool IsSessionReady => line.IsReady;

    public SessionMode CurrentSessionMode => Runner == null || !Runner.IsRunning ? SessionMode.None
        : Runner.IsAlone ? SessionMode.Singleplayer : SessionMode.Multiplayer;
    public bool IsSingleplayer => CurrentSessionMode == SessionMode.Singleplayer;
    public bool IsMultiplayer => CurrentSessionMode == SessionMode.Multiplayer;

    public bool IsStartingOperation => start is not null;
    public bool IsChangingRooms { get; private set; } // the player is only passing through the menu
    public bool IsGameStartupReservationActive => IsChangingRooms || IsStartingOperation || CurrentSessionMode != SessionMode.None;
    public bool IsMenuTransitionInProgress => recovery.IsReturning;
    public bool IsMenuRetryLoopActive => recovery.IsTrying;
    public bool ShouldShowPlayPanelConnecting => State == ConnectionState.Connecting || IsStartingOperation;

    static string UserId => UserDetails.Instance?.Account.UserId ?? "";

    public event Action<string>? OnConnectionError; // with a message for the player
    public event Action<ConnectionState>? OnConnectionStateChanged;
    public event Action? OnConnectionVisualStateChanged;
    public event Action<string>? OnConnectedToRegion;
    public event Action<IReadOnlyList<SessionInfo>>? SessionListUpdated;
    public event Action<int>? OnPlayerCountChanged;
    public event Action<PlayerRef>? OnPlayerJoinedRoom;
    public event Action<PlayerRef, string>? OnPlayerLeftRoom; // with the player's user id

    void Say(string message) => OnConnectionError?.Invoke(message);

    public void ReportConnectionError(string message)
    {
        if (string.IsNullOrEmpty(message)) return;
        Warn(message);
        Say(message);
    }

    /// <summary>Tells the player why something they tried in the menu failed.</summary>
    public void Refuse(string why)
    {
        refusals.Add(why);
        ReportConnectionError(why);
    }

    /// <summary>Refusals are outdated once the player drives: there they would seem to be about the current room.</summary>
    public bool IsRefusal(string notice) => refusals.Contains(notice);

    public List<SessionInfo> GetCachedSessions() => [.. lobby.Rooms.All];

    // ---- who is in the room

    public int PlayerCount => RoomRunner.Players.Count;

    /// <summary>The room is not responding at the moment; the connection may recover.</summary>
    public bool IsCutOff => Runner != null && Runner.IsCutOff;

    /// <summary>Check before anything that is sent only once: the room may end before it arrives. Tells a player who is cut off.</summary>
    public static bool IsHeard()
    {
        if (Instance == null || !Instance.IsCutOff) return true;
        InfoToast.Show("No connection");
        return false;
    }

    void HandlePlayerJoined(PlayerRef player)
    {
        OnPlayerJoinedRoom?.Invoke(player);
        OnPlayerCountChanged?.Invoke(PlayerCount);
        SweepOrphans();
    }

    void HandlePlayerLeft(PlayerRef player)
    {
        string userId = RoomRunner.UserIdOf(player);
        OnPlayerLeftRoom?.Invoke(player, userId);
        VehicleManager.OnRemoteUserLeft(userId);
        VehicleManager.OnRemotePlayerLeft_ClearSeats(player);
        SweepOrphans();
        OnPlayerCountChanged?.Invoke(PlayerCount);
    }

    protected override void Frame()
    {
        if (!IsCutOff) wasAway = Clock.SinceStart < awayUntil;
        if (Clock.UnscaledTime >= _nextOrphanSweepUnscaledTime) SweepOrphans();
    }

    /// <summary>Removes cars whose owners have left.</summary>
    void SweepOrphans()
    {
        if (VehicleManager.RunMasterClientOrphanSweep()) _nextOrphanSweepUnscaledTime = Clock.UnscaledTime + OrphanSweepIntervalSeconds;
    }
}
