using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;

namespace Kestrava.Game.Tests.World;

public class SignpostTests
{
    /// <summary>Two roads cross west of the town: one leads there, the other from the docks up the hill.</summary>
    [Fact]
    public void Each_road_ahead_is_named_with_the_nearest_place_that_it_leads_to()
    {
        var roads = new RoadNetwork([Straight("East", new(1000, 1205), Vector2.UnitX, 3500), Straight("North", new(2000, 500), Vector2.UnitY, 2500)]);
        var signposts = new Signposts(roads);
        var coming = roads.Links.Single(static link => link.Road.Name == "East" && link.From.Arms.Count == 1 && link.To.Arms.Count == 4);
        string[] names = [.. Signposts.Names];

        Assert.Equal([("Port Corvessa", 0, 1), ("Weavers Hill", -2, 1), ("Iron Quay", 2, 1)],
            signposts.At(coming, toEnd: true).Select(line => (names[line.Place], line.Turn, line.Kilometres)));
    }

    static Road Straight(string name, Vector2 from, Vector2 way, int length) =>
        new() { Name = name, Class = RoadClass.Main, Line = [.. Enumerable.Range(0, length / 4 + 1).Select(i => from + way * i * 4)] };
}
