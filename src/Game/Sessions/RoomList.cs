using static Kestrava.Game.Sessions.Manager.NetworkConnectionManager;

namespace Kestrava.Game.Sessions;

/// <summary>The rooms of the lobby as it told them last, and those among them that anybody may enter.</summary>
sealed class RoomList
{
    readonly List<SessionInfo> _sortedJoinableSessions = [];
    List<SessionInfo> _cachedSessions = [];

    public IReadOnlyList<SessionInfo> All => _cachedSessions;

    /// <summary>Open rooms with a free seat, the fullest first.</summary>
    public IReadOnlyList<SessionInfo> Joinable => _sortedJoinableSessions;

    public void Take(IReadOnlyList<SessionInfo>? sessions)
    {
        _cachedSessions = [.. sessions ?? []];
        RebuildJoinableSessionCache();
    }

    public void Forget() => Take(null);
    public void ForgetJoinable() => _sortedJoinableSessions.Clear();

    public void RebuildJoinableSessionCache()
    {
        _sortedJoinableSessions.Clear();
        foreach (var session in _cachedSessions)
            if (session.Properties?.Private != 1 && session.PlayerCount < session.MaxPlayers) _sortedJoinableSessions.Add(session);
        _sortedJoinableSessions.Sort(static (a, b) => b.PlayerCount.CompareTo(a.PlayerCount));
    }

    /// <summary>The fullest that was not tried yet.</summary>
    public SessionInfo? FindAvailableRoom(string? language, bool requireLanguageMatch, HashSet<string> attempted) =>
        _sortedJoinableSessions.Find(room => !attempted.Contains(room.Name)
            && (!requireLanguageMatch || !string.IsNullOrEmpty(language) && IsSame(room.Properties?.Language, language)));

    public void RemoveJoinableSessionCandidate(string roomName) => _sortedJoinableSessions.RemoveAll(room => IsSame(room.Name, roomName));

    // ---- for the log

    /// <summary>A room that is not in the lobby's list is a private one, and its name is the code that opens it.</summary>
    public string Said(string roomName) => _cachedSessions.Exists(room => IsSame(room.Name, roomName)) ? roomName : Masked(roomName);

    public static string Masked(string code) => code.Length == 0 ? "" : $"{code[0]}***";
}
