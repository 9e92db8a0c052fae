/*
 * Checks that the time of day stays equal for the remaining players when the first one leaves and
 * another's game stands still.
 */
using Kestrava.Game.World.Daytime;
using Kestrava.Realtime;
using Kestrava.Tests;

namespace Kestrava.Game.Tests.World;

public sealed class DaytimeTests
{
    static void AddClock() => new SceneObject("clock").Add<NetworkTimeController>().startTimeOfDay = 23.9f;

    static float Hour() => NetworkTimeController.Instance!.CurrentTimeOfDay;

    /// <summary>The first player leaves, and another one's game is frozen for a while.</summary>
    [Fact]
    public void All_players_have_the_same_time_of_day()
    {
        using var town = new PeerTown(RoadQuality.Everyday);
        var (ann, bob, cid) = (town.Enter("ann", AddClock), town.Enter("bob", AddClock), town.Enter("cid", AddClock));
        town.Run(6);
        // Bob misses these 4 and has to make up for them.
        town.Run(4, without: bob);
        town.Vanish(ann);
        town.Run(2);
        // 6 + 4 + 2 = 12 at 0.025 hours each: 23.9 + 0.3 = 24.2, which wraps at midnight to 0.2.
        Assert.Equal(23.9f + 12 * 0.025f - 24, cid.Ask(Hour), 0.01);
        Assert.Equal(cid.Ask(Hour), bob.Ask(Hour), 0.01);
    }
}
