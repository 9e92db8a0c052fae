/*
 * Checks how positions are matched to the roads of the small town, from the projection onto one
 * known edge up to the choice of roads for a point on the map. The tests share one static network,
 * which they only read. Distances to a road count from the border of its corridor, not from its
 * middle line, and height and heading decide between roads that cross. The last test covers the
 * car park, whose entrance and exit stand in for the nearest road.
 */
using Kestrava.Game.Navigation;

namespace Kestrava.Game.Tests.Navigation;

public class PlaceTests
{
    static readonly NavNetwork Town = SmallTown.Network;
    static readonly Vector3 East = Vector3.UnitX;

    /// <summary>
    /// The southern road runs along z with a corridor from -4 to 4. At x = -5 the lateral offset t
    /// stays -5 and the distance is 1, measured from the border. At z = 103 the position along the
    /// road is clamped to 100, and the 3 metres left over become both overhang and distance.
    /// </summary>
    [Theory]
    [InlineData(2, 50, 50, 2, 0, true, 0)]
    [InlineData(0, 0, 0, 0, 0, true, 0)]
    [InlineData(-5, 50, 50, -5, 1, false, 0)]  // beside the road
    [InlineData(0, 103, 100, 0, 3, true, 3)]   // beyond its end
    public void A_position_is_projected_onto_a_road_edge(float x, float z, float s, float t, float away, bool isInside, float overhang)
    {
        Assert.True(NavQuery.TryProjectOnEdge(Town, (int)Way.South, 0, 99, new(x, 1, z), default, 2, 180, out var place));
        Assert.Equal(new EdgeLocation((int)Way.South, s, t, 0), place.location);
        Assert.Equal((away, 1, isInside, overhang > 0), (place.horizontalDistance, place.verticalDelta, place.laterallyInsideCorridor, place.wasClamped));
        Assert.Equal(overhang, place.longitudinalOverhang, 4);

        var measured = NavQuery.MeasurePoseOnLocation(Town, place.location, new(x, 1, z), 2);
        Assert.Equal(overhang, measured.longitudinalOverhang, 4);
        // Measuring from a known location must give the same place as the search did, except that
        // reliability now depends on the reach of 2 metres. The overhang is taken over from the
        // measurement because record equality is exact, and it was compared with a tolerance
        // above.
        Assert.Equal(place with { isReliable = away <= 2, longitudinalOverhang = measured.longitudinalOverhang }, measured);
        // The same point at height 3 exceeds the vertical limit of 2, although it matches
        // horizontally.
        Assert.False(NavQuery.TryProjectOnEdge(Town, (int)Way.South, 0, 99, new(x, 3, z), default, 2, 180, out _));
    }

    [Fact]
    public void Cars_snap_to_the_road_that_they_drive_on()
    {
        // The bridge crosses at height 8. A car at height 0 gets the road below and one at height
        // 7 the bridge. Heading east at height 0 also gives the bridge, since the road below runs
        // at a right angle to that.
        Assert.Equal(Way.North, Snap(new(1, 0, 200), default, 15));
        Assert.Equal(Way.Bridge, Snap(new(1, 7, 200), default, 15));
        Assert.Equal(Way.Bridge, Snap(new(1, 0, 200), East, 15));
        // The car still stands on the southern road, but the required flag excludes that one, so
        // the entry that begins a metre ahead is taken.
        Assert.Equal(Way.Entry, Snap(new(0, 0, 99), default, 15, NavEdgeFlags.Entry));
        Assert.Null(Snap(new(1, 0, 200), default, 0));
        // 30 metres to the side is 26 metres from the corridor's border and beyond the reach of
        // 15.
        Assert.Null(Snap(new(-30, 0, 50), default, 15));

        static Way? Snap(Vector3 position, Vector3 heading, float reach, NavEdgeFlags required = NavEdgeFlags.None) =>
            NavQuery.TrySnapNearby(Town, position, heading, reach, 20, 60, out var place, required) ? (Way)place.location.edgeId : null;
    }

    [Fact]
    public void Every_road_at_a_cars_position_is_found_once()
    {
        var places = new NavSnapResult[4];
        int[] edges = new int[4];
        // Height 4 is 4 metres from both the road and the bridge, so a limit of 5 admits both and
        // a limit of 3 neither. The order of the results is not promised, hence the sorting.
        Assert.Equal(2, NavQuery.GatherContaining(Town, new(1, 4, 200), default, 15, 5, places, edges));
        Assert.Equal([(int)Way.North, (int)Way.Bridge], edges.Take(2).Order());
        // The shorter of the two arrays limits the count: there is room for four places but for
        // one edge id.
        Assert.Equal(1, NavQuery.GatherContaining(Town, new(1, 4, 200), default, 15, 5, places, new int[1]));
        Assert.Equal(0, NavQuery.GatherContaining(Town, new(1, 4, 200), default, 15, 3, places, edges));
    }

    /// <summary>
    /// Without a height the upper road wins. At (-200, 121) the detour comes first: it is 80 metres
    /// away sideways, less 2 for half its corridor, while the western road ends 80 metres away. A
    /// point that is far from everything gets the network's fallback sample, which is the first one
    /// of the southern road.
    /// </summary>
    [Theory]
    [InlineData(1, 200, null, null, true, "Bridge")] // a tap on the map means what lies on top
    [InlineData(1, 200, 1f, null, true, "North")]
    [InlineData(1, 200, 1f, 90f, true, "North")]     // the only road, though the car stands across it
    [InlineData(0, 105, null, null, true, "South")]
    [InlineData(0, 105, null, null, false, "Entry")] // of the same road, and nearer
    [InlineData(-120, 121, null, null, true, "West, Detour")]
    [InlineData(-120, 121, null, -90f, true, "West")]
    [InlineData(-200, 121, null, null, true, "Detour, West")] // too far for the fine grid
    [InlineData(9000, 9000, null, null, true, "South")]       // too far for any
    public void A_point_on_the_map_resolves_to_the_nearest_suitable_roads(float x, float z, float? y, float? heading, bool preferRoad, string expected)
    {
        var found = new EndpointCandidates(new NavSnapResult[6]);
        NavQuery.ResolveEndpoint(Town, new(x, z, y, heading), 1, found, preferRoad);
        var candidates = found.items.Take(found.count).ToList();
        Assert.Equal(expected, string.Join(", ", candidates.Select(candidate => (Way)candidate.location.edgeId)));
        Assert.All(candidates, candidate => Assert.Equal(candidate.horizontalDistance <= 15, candidate.isReliable));
    }

    [Fact]
    public void Routes_enter_and_leave_a_car_park_by_its_entrance()
    {
        // The map point (40, 40) lies in the triangle of the car park, and its portal joins the
        // southern road at 40. The distance is 40 - 4 = 36, and not the 30 metres to the door at x
        // = 10.
        var found = new EndpointCandidates(new NavSnapResult[4]);
        Assert.Equal(1, NavQuery.ResolveAreaPortals(Town, new(40, 40), useExits: false, found, out bool isArea));
        Assert.True(isArea);
        Assert.Equal((40, 36), (found.items[0].location.s, found.items[0].horizontalDistance)); // from the edge of the road
        Assert.Equal(0, NavQuery.ResolveAreaPortals(Town, new(0, 50), useExits: false, found, out isArea)); // in its box, but not in the triangle
        Assert.Equal(0, NavQuery.ResolveAreaPortals(Town, new(40, 30, 5), useExits: false, found, out _));  // on a roof
        Assert.False(isArea);
        // The place along the road need not match the portal exactly: 40.2 still finds the one at
        // 40.
        Assert.True(NavQuery.TryGetAreaPortalWorld(Town, 0, true, (int)Way.South, 40.2f, out var door));
        Assert.Equal(new(10, 0, 40), door);

        // Exits are used from within the area unless the car already drives along a road. The
        // point (0, 21) lies in both the triangle and the road's corridor, so the heading decides
        // there. The last point is outside the area.
        Assert.True(NavQuery.UseAreaExits(Town, new(40, 0, 30), East, 4, 60));
        Assert.False(NavQuery.UseAreaExits(Town, new(0, 0, 21), Vector3.UnitZ, 4, 60)); // already on the road
        Assert.True(NavQuery.UseAreaExits(Town, new(0, 0, 21), East, 4, 60));           // it only crosses it
        Assert.False(NavQuery.UseAreaExits(Town, new(-40, 0, 30), East, 4, 60));
    }
}
