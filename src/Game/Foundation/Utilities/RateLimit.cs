using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Foundation.Utilities;

/// <summary>Lets each player of the room do something only so often. What he sends beyond that is nothing.</summary>
public sealed class RateLimit(int most, float seconds)
{
    readonly Dictionary<PlayerRef, (double Since, int Count)> players = [];

    public bool Allows(PlayerRef player)
    {
        double now = Clock.UnscaledTime;
        var (since, count) = players.GetValueOrDefault(player, (now, 0));
        if (Math.Abs(now - since) >= seconds) (since, count) = (now, 0);
        players[player] = (since, count + 1);
        return count < most;
    }
}
