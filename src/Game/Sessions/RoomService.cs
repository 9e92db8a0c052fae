using Kestrava.Realtime;

namespace Kestrava.Game.Sessions;

/// <summary>Finds multiplayer rooms. Every request ends within about ten seconds, and reports failure by its result, never by an exception.</summary>
public abstract class RoomService
{
    /// <summary>The region codes, nearest first; empty when the server does not answer.</summary>
    public abstract Task<IReadOnlyList<string>> GetRegionsAsync();

    /// <summary>All visible rooms of a region, as they are now.</summary>
    public abstract Task<LobbyView> LookAroundAsync(AppSettings settings);

    /// <summary>Requests a seat in a room, creating the room if the arguments allow it.</summary>
    /// <param name="lost">
    /// the connection to a room that ended during play: the player continues in its successor of the same name, with everything they have authority over
    /// </param>
    public abstract Task<Seat> TakeSeatAsync(StartGameArgs args, Connection? lost = null);

    /// <summary>Whether a server can be reached now. Answers within a second or two.</summary>
    public abstract Task<bool> IsServerThereAsync();

    /// <summary>
    /// True when the room's machine answers that no server is running, or is silent while other servers answer. If our own network is down, the question stays
    /// open and the seat is kept.
    /// </summary>
    public abstract Task<bool> HasServerEndedAsync();
}

public sealed record LobbyView(StartGameResult Result, IReadOnlyList<SessionInfo> Sessions);

/// <summary>The connection to the room, which has not admitted us yet, or the reason why there is none.</summary>
/// <param name="Room">the room's name, if it is not the requested one</param>
public sealed record Seat(StartGameResult Result, Connection? Connection = null, string Region = "", string? Room = null);
