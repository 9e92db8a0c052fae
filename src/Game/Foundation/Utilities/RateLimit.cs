using Kestrava.Engine.Time;

namespace Kestrava.Game.Foundation.Utilities;

/// <summary>Lets each player do something only so often. What he sends beyond that is nothing.</summary>
/// <typeparam name="TPlayer">how he is known: in the room, or by his id</typeparam>
public sealed class RateLimit<TPlayer>(int most, float seconds) where TPlayer : notnull
{
    readonly Dictionary<TPlayer, (double Since, int Count)> players = [];

    public bool Allows(TPlayer player)
    {
        double now = Clock.UnscaledTime;
        var (since, count) = players.GetValueOrDefault(player, (now, 0));
        if (Math.Abs(now - since) >= seconds) (since, count) = (now, 0);
        players[player] = (since, count + 1);
        return count < most;
    }

    public void Clear() => players.Clear();
}
