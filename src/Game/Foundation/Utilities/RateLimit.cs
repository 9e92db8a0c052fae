using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Foundation.Utilities;

/// <summary>
/// Limits how often each player may do something; anything beyond the limit is ignored. Players are identified by their user id, because their number
/// changes each time they join a room.
/// </summary>
public sealed class RateLimit(int most, float seconds)
{
    readonly Dictionary<string, (double Since, int Count)> players = new(StringComparer.Ordinal);

    public bool Allows(PlayerRef player) => Allows(RoomRunner.UserIdOf(player));

    public bool Allows(string userId)
    {
        double now = Clock.UnscaledTime;
        var (since, count) = players.GetValueOrDefault(userId, (now, 0));
        if (Math.Abs(now - since) >= seconds) (since, count) = (now, 0);
        players[userId] = (since, count + 1);
        return count < most;
    }

    /// <summary>Resets the count of a player, for example after their request was accepted.</summary>
    public void Forget(PlayerRef player) => players.Remove(RoomRunner.UserIdOf(player));

    public void Clear() => players.Clear();
}
