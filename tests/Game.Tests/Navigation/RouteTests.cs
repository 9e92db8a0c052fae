/*
 * Checks the route search in the small town: which edges and lanes a route takes, its length and
 * its time. Find passes start and end candidates to the search, which fills the route object, and
 * Steps turns the result into text that can be compared. The scratch memory and the route are
 * reused by the searches within a test, so nothing may remain from an earlier search. Lane pairing
 * is tested by itself at the end.
 */
using System.Globalization;
using Kestrava.Game.Navigation;

namespace Kestrava.Game.Tests.Navigation;

public class RouteTests
{
    static readonly NavNetwork Town = SmallTown.Network;
    readonly RouteSearchScratch scratch = new();
    readonly NavRoute route = new();

    static NavSnapResult At(Way way, float s, float t = 0, float away = 0) => new() { location = new((int)way, s, t, 0), horizontalDistance = away };

    /// <summary>
    /// An ingress of -1 means no restriction. Otherwise each bit of permitted allows one manoeuvre
    /// of that ingress: bit 0 is straight on and bit 1 the left turn.
    /// </summary>
    bool Find(NavSnapResult[] starts, NavSnapResult[] ends, int ingress = -1, uint permitted = 0) =>
        NavQuery.TryFindRoute(Town, starts, starts.Length, ends, ends.Length, scratch, route, ingress, permitted);

    /// <summary>Each edge with the lane at its start and end, and where the car begins to change lanes.</summary>
    string Steps => string.Join(", ", route.steps.Take(route.stepCount).Select(step => step.enterT == step.exitT
        ? string.Create(CultureInfo.InvariantCulture, $"{(Way)step.edgeId} {step.enterT}")
        : string.Create(CultureInfo.InvariantCulture, $"{(Way)step.edgeId} {step.enterT} to {step.exitT} from {step.lateralTransitionStartS}")));

    /// <summary>
    /// Lanes of a wide road lie at 2 (right) and -2 (left), that of a narrow road at 0. The left
    /// turn needs the left lane, and the change begins 40 metres before the end of the road, at 60,
    /// or at once if the car starts later. Its time is 80 / 20 + 10 / 20 + 20 / 5 + 2 seconds of
    /// penalty + 10 / 10 + 50 / 10 = 16.5. A goal behind the car on its own road leads once round
    /// the ring.
    /// </summary>
    [Theory]
    [InlineData(Way.South, 20, 2, Way.South, 80, 60, 3, "South 2")]
    [InlineData(Way.South, 20, 2, Way.North, 60, 180, 10, "South 2, Entry 2, RightLane 0, NorthExit 2, North 2")]
    [InlineData(Way.South, 20, 2, Way.West, 50, 170, 16.5, "South 2 to -2 from 60, Entry -2, LeftTurn 0, WestExit 0, West 0")]
    [InlineData(Way.South, 75, 2, Way.West, 50, 115, 13.75, "South 2 to -2 from 75, Entry -2, LeftTurn 0, WestExit 0, West 0")]
    [InlineData(Way.South, 80, 2, Way.South, 20, 620, 32, "South 2, Entry 2, RightLane 0, NorthExit 2, North 2, Ring 0, South 2")]
    [InlineData(Way.Entry, 4, 1.5, Way.North, 60, 96, 5.8, "Entry 1.5 to 2 from 4, RightLane 0, NorthExit 2, North 2")]
    [InlineData(Way.LeftLane, 5, 0, Way.North, 60, 85, 5, "LeftLane 0, NorthExit -2, North -2")]
    [InlineData(Way.South, 20, -2, Way.Entry, 5, 85, 4.25, "South -2, Entry -2")]
    public void Routes_take_the_quickest_way_in_the_right_lanes(Way start, float s, float t, Way end, float endS, float metres, float seconds, string steps)
    {
        Assert.True(Find([At(start, s, t)], [At(end, endS)]));
        Assert.Equal(steps, Steps);
        Assert.Equal((metres, seconds), (route.totalDistance, route.totalTravelSeconds), Close);
    }

    /// <summary>
    /// Times are sums of rounded quotients, so exact equality would be too strict.
    /// </summary>
    static bool Close((float, float) a, (float, float) b) => MathF.Abs(a.Item1 - b.Item1) < 1e-3f && MathF.Abs(a.Item2 - b.Item2) < 1e-3f;

    [Fact]
    public void A_car_forced_to_turn_left_gets_a_detour()
    {
        // With the left turn as the only permitted manoeuvre, the northern road is reached through
        // the west and the detour, which joins it in the left lane.
        Assert.True(Find([At(Way.South, 20, -2)], [At(Way.North, 60)], ingress: 0, permitted: 0b10));
        Assert.Equal("South -2, Entry -2, LeftTurn 0, WestExit 0, West 0, Detour 0, North -2", Steps);
        // The west can be reached only by the left turn, which is forbidden here. A failed search
        // must also empty the route of the search before it.
        Assert.False(Find([At(Way.South, 20)], [At(Way.West, 60)], ingress: 0, permitted: 0b01));
        Assert.Equal((0, 0), (route.stepCount, route.totalDistance));
        Assert.True(Find([At(Way.South, 20)], [At(Way.West, 60)])); // the restriction does not affect the next search
    }

    [Fact]
    public void The_way_to_the_road_costs_time_and_the_nearest_start_wins_a_tie()
    {
        NavSnapResult[] goal = [At(Way.North, 60)];
        Assert.True(Find([At(Way.South, 20), At(Way.South, 80, away: 10)], goal)); // half a second to reach the road saves three seconds on it
        Assert.Equal(80, route.steps[0].enterS);
        // Now the way to the road takes 80 / 20 = 4 seconds and saves 3, so the start farther back
        // wins.
        Assert.True(Find([At(Way.South, 20), At(Way.South, 80, away: 80)], goal));
        Assert.Equal(20, route.steps[0].enterS);
        Assert.True(Find([At(Way.South, 40, away: 20), At(Way.South, 20), At(Way.South, 20, t: 2)], goal)); // all three take equally long
        // The start at 40 needs a second to reach the road and saves a second on it, so it ties
        // with the other two and loses for being away from the road. Of those two the first one
        // listed wins: its offset 0 lies between the lanes and leads to -2, while the third start
        // would have given 2.
        Assert.Equal((20, -2), (route.steps[0].enterS, route.steps[0].enterT));
    }

    [Fact]
    public void No_route_is_found_to_unreachable_or_invalid_places()
    {
        Assert.False(Find([At(Way.South, 100)], [At(Way.Entry, 0)])); // the same point
        Assert.False(Find([At(Way.South, 20)], [At(Way.Bridge, 20)]));
        // The road is 100 metres long, so 101 and -1 lie outside it. Such starts are dropped and
        // not clamped, which here leaves none.
        Assert.False(Find([At(Way.South, 101), At(Way.South, -1), default(NavSnapResult) with { location = EdgeLocation.Invalid }], [At(Way.North, 20)]));
        Assert.False(NavQuery.TryFindRoute(null, [At(Way.South, 20)], 1, [At(Way.North, 20)], 1, scratch, route));
    }

    /// <summary>
    /// There are as many pairs as the side with more lanes has, and the other side is spread over
    /// them. For three lanes into two, the middle one lands at 1 * 1 / 2 = 0.5, which rounds to 0.
    /// If one side has no lane, there are no pairs.
    /// </summary>
    [Theory]
    [InlineData(0b111, 3, 0b11, 2, "0-0 1-0 2-1")] // halves are rounded to the even lane
    [InlineData(0b1010, 4, 0b1, 1, "1-0 3-0")]
    [InlineData(0b1010, 2, 0b11, 2, "1-0 1-1")]    // lanes that the road does not have don't count
    [InlineData(0b11, 2, 0, 2, "")]
    public void Lanes_of_two_roads_are_paired_evenly(uint ingress, int ingressLanes, uint egress, int egressLanes, string pairs)
    {
        var found = new List<string>();
        for (int i = 0; NavLanePlanner.TryGetLanePair(ingress, ingressLanes, egress, egressLanes, i, out int laneIn, out int laneOut); i++)
            found.Add($"{laneIn}-{laneOut}");
        Assert.Equal(pairs, string.Join(' ', found));
    }
}
