using static Kestrava.Game.Sessions.NetworkConnectionManager;

namespace Kestrava.Game.Sessions;

/// <summary>The latest room list of the lobby, and those rooms in it that anybody may join.</summary>
public sealed class RoomList
{
    List<SessionInfo> _cachedSessions = [], _sortedJoinableSessions = [];

    public IReadOnlyList<SessionInfo> All => _cachedSessions;

    /// <summary>Open rooms with a free seat, the fullest first.</summary>
    public IReadOnlyList<SessionInfo> Joinable => _sortedJoinableSessions;

    public void Take(IReadOnlyList<SessionInfo> sessions)
    {
        _cachedSessions = [.. sessions];
        _sortedJoinableSessions = [.. sessions.Where(static room => room.Properties?.Private != 1 && room.PlayerCount < room.MaxPlayers)
            .OrderByDescending(static room => room.PlayerCount)];
    }

    /// <summary>The fullest room not tried yet, preferring rooms in the given language.</summary>
    public SessionInfo? FindAvailableRoom(string? language, HashSet<string> attempted)
    {
        var untried = _sortedJoinableSessions.FindAll(room => !attempted.Contains(room.Name));
        return untried.Find(room => Speaks(room, language)) ?? untried.FirstOrDefault();
    }

    public static bool Speaks(SessionInfo room, string? language) => !string.IsNullOrEmpty(language) && IsSame(room.Properties?.Language, language);

    // ---- for the log

    /// <summary>The room's name for the log. A room missing from the lobby's list is private, and its name is the pass code, so it is masked.</summary>
    public string Said(string roomName) => _cachedSessions.Exists(room => IsSame(room.Name, roomName)) ? roomName : Masked(roomName);

    public static string Masked(string code) => code.Length == 0 ? "" : $"{code[0]}***";
}
