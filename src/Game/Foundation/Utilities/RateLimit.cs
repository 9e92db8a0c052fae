using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Foundation.Utilities;

/// <summary>
/// Lets each player do something only so often. What he sends beyond that is nothing. He is known by his id: each time that he comes into a room, he has
/// another number there.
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

    /// <summary>He was welcome.</summary>
    public void Forget(PlayerRef player) => players.Remove(RoomRunner.UserIdOf(player));

    public void Clear() => players.Clear();
}
