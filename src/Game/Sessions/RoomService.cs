using Kestrava.Realtime;

namespace Kestrava.Game.Sessions;

/// <summary>
/// Where rooms with other players are found. Every wish ends by itself after some ten seconds, with a result and never with an exception.
/// </summary>
public abstract class RoomService
{
    /// <summary>The codes of the regions, the best first; none when nobody answers.</summary>
    public abstract Task<IReadOnlyList<string>> GetRegionsAsync();

    /// <summary>All rooms of a region that can be seen, as they are now.</summary>
    public abstract Task<LobbyView> LookAroundAsync(AppSettings settings);

    /// <summary>A seat in a room, which may be made for it.</summary>
    /// <param name="lost">the connection to a room that has ended under the player: he goes on in the next one of its name, with all he holds</param>
    public abstract Task<Seat> TakeSeatAsync(StartGameArgs args, Connection? lost = null);

    /// <summary>Whether a server can be reached now. Known within a second or two.</summary>
    public abstract Task<bool> IsServerThereAsync();

    /// <summary>
    /// True when the room's machine answers that no server runs there, or is silent while others answer. A cable that is out leaves the question open, and
    /// the seat is kept.
    /// </summary>
    public abstract Task<bool> HasServerEndedAsync();
}

public sealed record LobbyView(StartGameResult Result, IReadOnlyList<SessionInfo> Sessions);

/// <summary>The connection to the room, which has not let us in yet; or why there is none.</summary>
/// <param name="Room">its name, where it is not the one that was wished for</param>
public sealed record Seat(StartGameResult Result, Connection? Connection = null, string Region = "", string? Room = null);
