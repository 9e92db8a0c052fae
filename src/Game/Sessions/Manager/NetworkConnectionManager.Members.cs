using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>Which rooms there are, and who is in ours.</summary>
public sealed partial class NetworkConnectionManager
{
    const float OrphanSweepIntervalSeconds = 10, OrphanSweepCollectFailRetrySeconds = 1;
    const int LongestUserId = 8; // as many letters as a car shows of its owner's id

    readonly Dictionary<PlayerRef, string> _playerUserIdCache = [];
    readonly RoomList _listedRooms = new();
    int _playerCount;
    double _nextOrphanSweepUnscaledTime;

    // ---- the lobby

    void HandleSessionList(SessionRunner runner, IReadOnlyList<SessionInfo>? sessions)
    {
        if (runner != Runner) return;
        _listedRooms.Take(sessions);
        SessionListUpdated?.Invoke(_listedRooms.All);
    }

    public void RequestSessionList()
    {
        if (_isConnected && _listedRooms.All.Count > 0) SessionListUpdated?.Invoke(_listedRooms.All);
    }

    public List<SessionInfo> GetCachedSessions() => [.. _listedRooms.All];

    // ---- the room

    static int CountActivePlayers() => RoomRunner.Players.Count;

    void HandlePlayerJoined(SessionRunner runner, PlayerRef player)
    {
        if (runner != Runner) return;
        OnPlayerJoinedRoom?.Invoke(player);
        TellPlayerCount(CountActivePlayers());
        CachePlayerUserId(player, RoomRunner.UserIdOf(player));
        TryRunMasterClientOrphanSweep();
    }

    void HandlePlayerLeft(SessionRunner runner, PlayerRef player)
    {
        if (runner != Runner) return;
        string userId = TryGetCachedPlayerUserId(player, out string known) ? known : "";
        OnPlayerLeftRoom?.Invoke(player, userId);
        if (userId != "") VehicleManager.OnRemoteUserLeft(userId);
        VehicleManager.OnRemotePlayerLeft_ClearSeats(player);
        TryRunMasterClientOrphanSweep();
        _playerUserIdCache.Remove(player);
        TellPlayerCount(CountActivePlayers());
    }

    void TellPlayerCount(int count)
    {
        _playerCount = count;
        OnPlayerCountChanged?.Invoke(count);
    }

    public void CachePlayerUserId(PlayerRef player, string? userId)
    {
        if (!player.IsNone && userId is { Length: > 0 and <= LongestUserId }) _playerUserIdCache[player] = userId;
    }

    public bool TryGetCachedPlayerUserId(PlayerRef player, out string userId) => _playerUserIdCache.TryGetValue(player, out userId!);

    // ---- cars whose owners are gone

    void TryRunMasterClientOrphanSweep()
    {
        if (!IsRunnerRunning || !RoomRunner.IsMaster) return;
        bool knowsEverybody = VehicleManager.RunMasterClientOrphanSweep();
        _nextOrphanSweepUnscaledTime = Clock.UnscaledTime + (knowsEverybody ? OrphanSweepIntervalSeconds : OrphanSweepCollectFailRetrySeconds);
    }

    protected override void Frame()
    {
        if (Clock.UnscaledTime >= _nextOrphanSweepUnscaledTime) TryRunMasterClientOrphanSweep();
    }
}
