/*
 * Checks which places a signpost names at the end of a link, and with which turn and distance.
 * Each test lays out a few roads on the map, lets RoadNetwork cut them into links where they meet,
 * picks the link a driver comes along and asks Signposts.At for its lines.
 */
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;

namespace Kestrava.Game.Tests.World;

public class SignpostTests
{
    /// <summary>Two roads cross west of the town: one leads there, the other from the docks up the hill.</summary>
    [Fact]
    public void A_signpost_shows_the_nearest_place_for_each_road_ahead()
    {
        var roads = new RoadNetwork([Straight("East", new(1000, 1205), Vector2.UnitX, 3500), Straight("North", new(2000, 500), Vector2.UnitY, 2500)]);
        var signposts = new Signposts(roads, []);
        // The stretch from the dead end at x = 1000 to the crossing at x = 2000. Turns count from
        // its direction: 0 is straight on, negative is left and positive is right.
        var coming = roads.Links.Single(static link => link.Road.Name == "East" && link.From.Arms.Count == 1 && link.To.Arms.Count == 4);
        string[] names = [.. Signposts.Names];

        Assert.Equal([("Port Corvessa", 0, 1), ("Weavers Hill", -2, 1), ("Iron Quay", 2, 1)],
            signposts.At(coming, toEnd: true).Select(line => (names[line.Place], line.Turn, line.Kilometres)));
    }

    /// <summary>Two roads cross the one to the town, and the second leads to the docks.</summary>
    [Fact]
    public void A_place_behind_a_later_turn_without_a_signpost_is_not_shown()
    {
        var roads = new RoadNetwork([Straight("East", new(1000, 1205), Vector2.UnitX, 3500),
            Straight("Lane", new(1500, 1005), Vector2.UnitY, 400), Straight("North", new(2000, 500), Vector2.UnitY, 2500)]);
        // Sorted from west to east: the first link ends at the Lane, the second at the road to the
        // docks.
        var east = roads.Links.Where(static link => link.Road.Name == "East").OrderBy(static link => link.Points[0].X).ToArray();
        int docks = Signposts.Names.ToList().IndexOf("Iron Quay");
        bool AreNamed(params (Link, bool)[] posts) => new Signposts(roads, posts).At(east[0], toEnd: true).Any(line => line.Place == docks);

        Assert.False(AreNamed());
        // With a signpost at the end of the second link, drivers are told where to turn, so the
        // first may already name the docks.
        Assert.True(AreNamed((east[1], true)));
    }

    [Fact]
    public void A_signpost_at_a_motorways_end_does_not_point_back_along_it()
    {
        Vector2 west = new(1000, 1205), east = new(2200, 1205);
        // The carriageways share both ends but bow 20 metres to opposite sides, so they stay
        // separate roads.
        var roads = new RoadNetwork([Straight("Town", east, Vector2.UnitX, 500), Straight("Shore", west, -Vector2.UnitX, 400),
            Carriageway("Eastbound", west, east), Carriageway("Westbound", east, west)]);
        var signposts = new Signposts(roads, []);
        Direction[] AtEndOf(string road) => signposts.At(roads.Links.Single(link => link.Road.Name == road), toEnd: true);

        Assert.NotEmpty(AtEndOf("Eastbound"));
        // Only the short Shore road lies beyond, and the places could be reached only by turning
        // back.
        Assert.Empty(AtEndOf("Westbound"));
    }

    [Fact]
    public void An_exit_that_bends_only_slightly_still_gets_its_own_arrow()
    {
        var fork = new Vector2(1400, 1205);
        var roads = new RoadNetwork([Straight("East", new(1000, 1205), Vector2.UnitX, 3500),
            Straight("Exit", fork, Vector2.Normalize(new(1, 0.3f)), 1000)]);
        var coming = roads.Links.Single(static link => link.Road.Name == "East" && link.From.Arms.Count == 1 && link.To.Arms.Count == 3);

        // The exit leaves at about 17 degrees, which must count as a slight left and not as
        // straight on.
        Assert.Equal([0, -1], new Signposts(roads, []).At(coming, toEnd: true).Select(static line => line.Turn).Distinct());
    }

    /// <summary>It bows to the right of the straight line.</summary>
    static Road Carriageway(string name, Vector2 from, Vector2 to) => new()
    {
        Name = name, Class = RoadClass.Motorway,
        Line = [.. Enumerable.Range(0, 301).Select(i => Vector2.Lerp(from, to, i / 300f)
            + new Vector2(0, MathF.Sign(from.X - to.X) * 20 * MathF.Sin(i / 300f * MathF.PI)))],
    };

    /// <summary>
    /// Puts a point every 4 metres, so way must have length 1 for the road to get its length: 3500
    /// metres take 876 points.
    /// </summary>
    static Road Straight(string name, Vector2 from, Vector2 way, int length) =>
        new() { Name = name, Class = RoadClass.Main, Line = [.. Enumerable.Range(0, length / 4 + 1).Select(i => from + way * i * 4)] };
}
