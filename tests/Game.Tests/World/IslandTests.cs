/*
 * Generates the whole island once and checks its roads, ground, signs, routes and traps, partly by
 * driving simulated cars over it. xUnit hands the same MadeIsland to every test, so the tests
 * share one world and must leave it unchanged. Many tests collect the places at fault and expect
 * none, so that a failure names them, and several also require a minimum number of tried places.
 * The driving tests use the baked ground, and Check first makes sure that it belongs to the
 * generated world.
 */
using System.Diagnostics;
using Kestrava.Baker.World;
using Kestrava.Baker.World.Driving;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Meshes;
using Kestrava.Baker.World.Placing;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Navigation;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Roadside;
using Kestrava.Game.Roadside.Traps;
using Kestrava.Game.World;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.World;

/// <summary>The whole island, generated once for these tests.</summary>
public sealed class MadeIsland
{
    public readonly GeneratedWorld World = GeneratedWorld.Make();
}

public class IslandTests(MadeIsland made) : IClassFixture<MadeIsland>
{
    readonly GeneratedWorld world = made.World;

    [Fact]
    public void The_road_network_passes_all_navigation_checks()
    {
        Assert.Empty(new NavCheck(world.Network, world.Island.Roads).Faults);
        Assert.True(world.Network.IsUsable);
    }

    [Fact]
    public void No_junction_lies_below_the_terrain()
    {
        // Samples the terrain halfway between the heart of a junction and each corner of its
        // outline, where land could rise through the surface without showing at the edge.
        var buried = world.Island.Junctions.SelectMany(junction => junction.Outline
            .Select(corner => Vector2.Lerp(junction.Heart, corner, 0.5f))
            .Where(p => world.Island.Land.At(p) > junction.HeightOf(p))
            .Select(p => $"{junction.Mouths[0].Link.Road.Name} at {p}"));
        Assert.Empty(buried);
    }

    [Fact]
    public void A_car_that_leaves_a_pavement_can_get_back_onto_it()
    {
        // A drop of cliff or more is not counted as a ditch, step is the highest edge that a car
        // is expected to climb, and beyond is how far past the pavement the ground is measured.
        const float cliff = 1.2f, step = 0.25f, beyond = 2; // metres
        var (island, streets) = (world.Island, new Streets(world.Island));
        var cover = new GroundCover(island, streets);
        // Tests both sides of every road point. A place is a ditch if the top of the kerb is more
        // than 0.25 above the ground cover there, so 0.2 passes and 0.3 fails. Only roads on the
        // ground with a pavement and land beyond it count, and surroundings of building lots and
        // junctions are left out.
        var ditches = island.Roads.Links.SelectMany(link => Enumerable.Range(0, link.Points.Length).SelectMany(i => Beside(link, i * link.Spacing)))
            .Where(p => streets.At(p) is { Span: Span.Ground, Walk: > 0, Beyond: > 1 } road && road.Height - island.Land.At(p) < cliff
                && road.Height + Streets.Kerb - cover.Level(p) > step
                && !island.Ground.Lots.Any(lot => Vector2.Distance(lot.Centre, p) < 64)
                && !island.Junctions.Any(junction => Vector2.Distance(junction.Node.Position, p) < 90));
        Assert.Empty(ditches);

        IEnumerable<Vector2> Beside(Link link, float s)
        {
            // Goes sideways from the middle of the road: a half width of 4 and a pavement of 2
            // would give places 4 + 2 + 2 = 8 away, one on each side.
            var (point, along) = Alignment.At(link.Points, s);
            float away = link.Road.HalfWidth + streets.Walk(link, s) + beyond;
            return [point + Geometry.Right(along) * away, point - Geometry.Right(along) * away];
        }
    }

    /// <summary>Headlights would otherwise end a few metres ahead of a car that drives uphill.</summary>
    [Fact]
    public void The_normals_of_asphalt_match_the_slope_of_the_road()
    {
        var chunks = new Chunks();
        // Lays a flat strip of asphalt, from 1 left to 1 right of the middle, along every road, so
        // that its corners show the true slope.
        foreach (var link in world.Island.Roads.Links)
            foreach (var piece in new Ribbon(link).Pieces(chunks, Detail.Near, 0, link.Length, 4)) piece.Strip(Surface.Asphalt, new(-1, 0), new(1, 0));
        // Each piece of a strip has four vertices of its own, so groups of four are the separate
        // quads.
        var strips = chunks.All.SelectMany(chunk => chunk[Detail.Near].Vertices.Chunk(4)).ToArray();
        // Some quad must really be steep, or the next check would prove little: 0.995 is a slope
        // of nearly 6 degrees, a climb of about 10 percent.
        Assert.Contains(strips, strip => Lies(strip).Y < 0.995f);
        // Allows less than 4 degrees between the stored normal and the real one.
        Assert.DoesNotContain(strips, strip => Vector3.Dot(Lies(strip), strip[0].Normal) < 0.998f);

        // The cross product of the two diagonals is the normal of the quad, even if its four
        // corners do not lie quite in one plane. The order of the corners makes it point upwards.
        static Vector3 Lies(Vertex[] strip) =>
            Vector3.Normalize(Vector3.Cross(strip[2].Position - strip[0].Position, strip[1].Position - strip[3].Position));
    }

    [Fact]
    public void A_place_on_a_signpost_stays_on_all_later_ones_until_it_is_reached()
    {
        var signs = world.Placements.Props.OfType<DirectionSign>().ToArray();
        // A signpost is known by its road and the direction in which one passes it, as the two
        // directions show different places.
        var signposts = new Signposts(world.Island.Roads, signs.Select(static sign => (sign.Link, sign.ToEnd)));
        // Follows each line of each sign to the next signpost on the way to that place, which must
        // name it again. If Next finds no further signpost, the place is not counted as lost.
        var lost = signs.SelectMany(sign => signposts.At(sign.Link, sign.ToEnd).Select(line => (sign, line.Place)))
            .Where(way => signposts.Next(way.sign.Link, way.sign.ToEnd, way.Place) is (var from, var toEnd)
                && !signposts.At(from, toEnd).Any(line => line.Place == way.Place))
            .Select(way => $"{Signposts.Names.ElementAt(way.Place)} after {way.sign.Pose.Position}");
        Assert.Empty(lost);
        // Also fails if the signs are nearly empty, which would satisfy the check above without
        // helping anybody.
        Assert.InRange(signs.Average(sign => signposts.At(sign.Link, sign.ToEnd).Length), 2.5, Signposts.Lines);
    }

    [Fact]
    public void Routes_between_all_places_are_found_without_allocations()
    {
        var network = world.Network;
        // The fixed seed gives the same places in every run, so a failure can be repeated.
        var random = new Random(7);
        // A single random factor from -1 to 1 scales the extents, so the places lie along a
        // diagonal of the world's bounds.
        var places = Enumerable.Range(0, 101).Select(_ => network.worldBounds.center + network.worldBounds.extents
            * (2 * random.NextSingle() - 1))
            .Select(place => new RoutePointQuery(place.X, place.Z)).ToArray();
        // Scratch memory, route and candidates are reused by all searches; creating them anew for
        // each search would itself be an allocation.
        var (scratch, route) = (new RouteSearchScratch(), new NavRoute());
        EndpointCandidates start = new(new NavSnapResult[8]), end = new(new NavSnapResult[8]);
        for (int i = 0; i + 1 < places.Length; i++)
        {
            // Tries every neighbouring pair in both directions, since one-way roads can make the
            // two routes differ: 101 places give 200 searches.
            Drive(places[i], places[i + 1]);
            Drive(places[i + 1], places[i]);
        }

        foreach (var place in places) Find(places[0], place); // the longest route has its room
        // The measured searches are exactly those just made, so buffers that grow on demand have
        // already reached their size, and any further byte is a real allocation of the search.
        long before = GC.GetAllocatedBytesForCurrentThread();
        foreach (var place in places) Find(places[0], place);
        Assert.Equal(before, GC.GetAllocatedBytesForCurrentThread());

        // Finds up to 8 candidates for each end, then lets the search choose among them. It
        // overwrites the shared route, so a result must be examined before the next call.
        bool Find(RoutePointQuery from, RoutePointQuery to) => NavQuery.TryFindRoute(network,
            start.items, NavQuery.ResolveEndpoint(network, from, 8, start, true), end.items,
            NavQuery.ResolveEndpoint(network, to, 8, end, true), scratch, route);

        void Drive(RoutePointQuery from, RoutePointQuery to)
        {
            Assert.True(Find(from, to));
            for (int i = 0; i < route.stepCount; i++)
            {
                var step = route.steps[i];
                var edge = network.edges[step.edgeId];
                // Each edge has to begin at the node where the one before it ended, or the route
                // would jump.
                if (i > 0) Assert.Equal(network.edges[route.steps[i - 1].edgeId].toNode, edge.fromNode);
                // Paths across junctions are not roads, so only their connection is checked.
                if ((edge.flags & NavEdgeFlags.Road) == 0) continue;
                int lane = NavQuery.NearestLaneIndex(network, step.edgeId, edge.laneCount, step.exitT);
                // A route must leave a road in the middle of a lane, not between two of them.
                Assert.Equal(NavQuery.LaneCenterT(network, step.edgeId, edge.laneCount, lane), step.exitT, 3);
            }
        }
    }

    /// <summary>Players must not be sent on a detour of kilometres to a place that they have just passed.</summary>
    [Fact]
    public void The_route_to_a_place_just_passed_has_no_long_detour()
    {
        const float past = 20, longest = 1000, otherLane = 5; // metres
        const int committed = 2;                              // ends of roads: West Link's at the motorway, Paddock Road's at the circuit
        var network = world.Network;
        var (scratch, route, goals, car) = (new RouteSearchScratch(), new NavRoute(), new EndpointCandidates(new NavSnapResult[8]), new NavSnapResult[1]);
        var ways = new List<(float Metres, Vector3 To)>();
        for (int edge = 0; edge < network.edges.Length; edge++)
        {
            // The car stands 1 before the end of the edge and the place lies 20 behind it: on an
            // edge of 100, at 99 and 79. Edges too short for this are skipped.
            float end = network.edges[edge].length - 1;
            if ((network.edges[edge].flags & NavEdgeFlags.Road) == 0 || end < past) continue;
            car[0].location = new(edge, end, 0, 0);
            var goal = NavQuery.SampleFrame(network, new(edge, end - past, 0, 0));
            // The place is looked up by its position alone, as if chosen on the map, so the
            // opposite lane can be found as a candidate too.
            NavQuery.ResolveEndpoint(network, RoutePointQuery.FromWorldPosition(goal.worldPosition), 8, goals, true);
            // The road is two-way here if a candidate within 5 runs almost the opposite way, by
            // more than about 154 degrees. On a one-way road a long way round cannot be avoided,
            // so those are skipped.
            bool isTwoWay = goals.items.Take(goals.count).Any(other => other.horizontalDistance < otherLane && Vector3.Dot(other.tangent, goal.tangent) < -0.9f);
            if (!isTwoWay) continue;
            Assert.True(NavQuery.TryFindRoute(network, car, 1, goals.items, goals.count, scratch, route));
            ways.Add((route.totalDistance, goal.worldPosition));
        }
        // Without enough tried ways, the check below would say nothing about the island.
        Assert.True(ways.Count > 500, $"only {ways.Count} ways");
        var far = ways.Where(static way => way.Metres > longest).ToArray();
        Assert.True(far.Length <= committed, string.Join(", ", far));
    }

    [Fact]
    public void A_destination_beside_a_road_is_reached_from_either_lane()
    {
        const float along = 10, reach = 30; // metres
        const float beside = 18;            // the nearer lane still counts as close by, the other one no longer
        var network = world.Network;
        var follower = new RouteFollower(network, 16);
        var wrong = new List<Vector3>();
        int tried = 0;
        // Masking with both flags and comparing with one selects U-turns that are not at a dead
        // end; an edge with both flags is left out.
        foreach (var turn in network.edges.Where(static edge => (edge.flags & (NavEdgeFlags.UTurn | NavEdgeFlags.DeadEndTurn)) == NavEdgeFlags.UTurn))
        {
            // The road edge that starts where the U-turn ends, which is the lane leading back.
            int other = Array.FindIndex(network.edges, edge => edge.fromNode == turn.toNode && (edge.flags & NavEdgeFlags.Road) != 0);
            if (other < 0 || network.edges[other].length < 2 * along) continue;
            var start = NavQuery.SampleFrame(network, new(other, 0, 0, 0));
            var passes = NavQuery.SampleFrame(network, new(other, along, 0, 0));
            // For a lane along +Z the cross product is +X, so the place lies 18 towards -X, nearer
            // to the opposite lane than to this one.
            var goal = passes.worldPosition - beside * Vector3.Normalize(Vector3.Cross(Vector3.UnitY, passes.tangent)); // on the far side
            var query = new RoutePointQuery(goal.X, goal.Z);
            // Leaves out places with a destination area of their own, as well as those whose
            // nearest road is not the lane that leads to this U-turn.
            if (NavQuery.TryFindContainingDestinationArea(network, query, out _)
                || !NavQuery.TrySnapNearby(network, goal, -passes.tangent, reach, reach, 180, out var near, NavEdgeFlags.Road)
                || network.edges[near.location.edgeId].toNode != turn.fromNode) continue; // another road is nearer
            tried++;
            follower.SetPose(start.worldPosition, start.tangent);
            Assert.True(follower.SetDestination(query));
            // The place is only 10 ahead. More than 20 left to drive means that the route turns
            // round to reach the nearer lane.
            if (follower.RemainingDistance > 2 * along) wrong.Add(goal);
        }
        Assert.True(tried > 200, $"only {tried} places");
        // The division drops the remainder, so 249 tried places allow 4 wrong ones.
        Assert.True(wrong.Count <= tried / 50, $"{wrong.Count} of {tried}: {string.Join(", ", wrong.Take(9))}"); // a few lie at corners and under bridges
    }

    /// <summary>Players who choose a mountain as their goal want to look down from it.</summary>
    [Fact]
    public void No_named_place_on_the_map_has_its_destination_in_a_tunnel()
    {
        const float cover = 8; // metres
        var goals = new EndpointCandidates(new NavSnapResult[16]);
        foreach (var name in MapPlaces.Names)
        {
            NavQuery.ResolveEndpoint(world.Network, new(name.Goal.X, name.Goal.Y), 8, goals, true);
            Assert.True(goals.count > 0, name.Name);
            // The first candidate is taken as the destination.
            var end = goals.items[0].worldPosition;
            // The network uses world coordinates and the terrain those of the plan, hence the
            // origin is subtracted. A road at height 30 counts as being in a tunnel if the land
            // above is at 38 or higher.
            Assert.True(world.Island.Land.At(new Vector2(end.X, end.Z) - Plan.Origin) < end.Y + cover, $"{name.Name} ends at {end}");
        }
    }

    /// <summary>The path of a U-turn leads across the road, so it must not decide the direction of the car.</summary>
    [Fact]
    public void A_car_put_back_onto_a_road_faces_along_it()
    {
        var network = world.Network;
        int tried = 0;
        var across = new List<Vector3>();
        foreach (var turn in network.edges.Where(static edge => (edge.flags & NavEdgeFlags.UTurn) != 0))
        {
            // Takes the middle of the turn and the direction to the next sample, which points
            // across the road. This needs at least three samples in a turn, or the second index
            // would run past it.
            var lost = network.samples[turn.firstSample + turn.sampleCount / 2].worldPosition;
            var heading = network.samples[turn.firstSample + turn.sampleCount / 2 + 1].worldPosition - lost;
            Assert.True(NavQuery.TryFindLane(network, lost, heading, 200, out var lane, out var way));
            tried++;
            // The direction given back must be within 15 degrees of a road edge close to the new
            // place. Entries and exits do not count as roads here, since they may cross the lanes.
            if (!NavQuery.TrySnapNearby(network, lane, way, 2, 2, 15, out _, NavEdgeFlags.Road, NavEdgeFlags.Entry | NavEdgeFlags.Exit)) across.Add(lane);
        }
        Assert.True(tried > 200, $"only {tried} places");
        Assert.Empty(across);
    }

    [Fact]
    public void Arrival_points_event_courses_and_traps_are_placed_validly() =>
        Assert.Empty(PlacementCheck.Faults(world.Island, world.Network, world.Placements));

    [Fact]
    public void Every_lane_can_be_driven_without_a_hole_a_step_or_an_obstacle() => Check(check => check.Drive(world.Network));

    [Fact]
    public void Roadworks_are_the_only_movable_props_in_a_lane()
    {
        // Only kinds outside this list are reported when they stand in a lane.
        string[] roadworks = ["cone", "barrier", "drum"];
        var all = RoadsidePlaces.All;
        Assert.Empty(all.Places.Where(thing => !roadworks.Contains(all.Kinds[thing.Kind]) && IsInLane(thing.Position))
            .Select(thing => $"{all.Kinds[thing.Kind]} at {thing.Position}"));
    }

    [Fact]
    public void No_trap_has_its_sign_in_a_lane()
    {
        const float post = 0.95f; // metres from the middle of the sign
        GameLoop.Begin();
        // The road network is set before the zones are added, so that it is there while they are
        // built.
        References.SetWorldBakeRuntimeReferences(new() { navNetwork = world.Network });
        var layout = new SceneObject("layout").Add<MapLayoutData>();
        // A copy of the placements without gifts is used, because only traps are examined here.
        RoadsideZones.Add(layout, world.Placements.ToWorld() with { Gifts = [] }, layout.Object);
        TrapObject[] traps = [.. layout.SpeedTraps, .. layout.JumpTraps];
        Assert.True(traps.Length > 12, $"only {traps.Length} traps");
        // The posts stand to either side of the middle of the sign, so each offset is turned into
        // a world position through the sign's parent. The middle itself may well hang over a lane.
        Assert.Empty(traps.Where(trap => Piece.Sides.Any(side => IsInLane(trap.ui!.Canvas.Object.Parent!.Transform.TransformPoint(new(side * post, 0, 0)))))
            .Select(static trap => $"{trap.Name} at {trap.ui!.Canvas.Transform.Position}"));
    }

    /// <summary>Whether a place lies in a lane, or on the path from one lane to another across a junction.</summary>
    bool IsInLane(Vector3 place) => NavQuery.TrySnapNearby(world.Network, place, default, maximumDistance: 8, maximumHeightDifference: 1,
        maximumHeadingDifferenceDegrees: 180, out var lane, excludedFlags: NavEdgeFlags.UTurn) && lane is { laterallyInsideCorridor: true, wasClamped: false };

    [Fact]
    public void Every_road_has_ground_beside_it_or_a_barrier_above_a_cliff() => Check(check => check.Stray(world.Island));

    /// <summary>The car slides along the wall and the guard that follows. The end of a guard that stood further in would stop it dead.</summary>
    [Fact]
    public void A_car_that_scrapes_a_tunnel_wall_is_not_stopped_at_the_exit()
    {
        const float speed = 20, within = 16; // m/s, metres
        // Roads use the coordinates of the plan, the baked ground those of the world; adding this
        // leads from the first to the second.
        var origin = new Vector3(Plan.Origin.X, 0, Plan.Origin.Y);
        var (mouths, held) = (0, new List<string>());
        // Walks along every road in both directions. An exit is where the previous point on the
        // way lies in a tunnel and this one does not; for way -1 the previous point is the one at
        // the larger distance.
        foreach (var road in world.Island.Roads.Links.Select(static link => new Ribbon(link)))
            for (float s = within; s < road.Link.Length - within; s += road.Link.Spacing)
                foreach (int way in (int[])[-1, 1])
                    if (road.SpanAt(s - way * road.Link.Spacing) == Span.Tunnel && road.SpanAt(s) != Span.Tunnel)
                        foreach (int side in Piece.Sides) SlideOut(road, s, way, side);
        // Every side of an exit is a slide of its own, so this counts slides and not tunnels.
        Assert.True(mouths > 20, $"{mouths}");
        Assert.Empty(held);

        void SlideOut(Ribbon road, float mouth, int way, int side)
        {
            // The car starts 16 before the exit. Everything is shifted so that the exit is at
            // zero, which keeps the simulation near the origin.
            var (start, zero) = (road[mouth - way * within], road[mouth].Middle);
            float wall = side * (road.Link.Road.HalfWidth + TunnelMesher.Front);
            // One metre in from the wall, and slightly above the road so that the car does not
            // start inside it.
            var place = start.At(wall - side, 0.15f) - zero;
            var drive = new TestDrive("hatch", layGround: () => BakedGround.Lay(zero + origin, [zero + origin], 60), start: place);
            drive.Body.Teleport(place, Maths.LookRotation(start.Along * way));
            drive.Body.Velocity = start.Along * way * speed;
            // At 20 m/s, 1.6 seconds cover up to 32 metres: 16 in the tunnel and as many beside
            // the guard behind it.
            float worst = WorstBlow(drive, 1.6f, () =>
            {
                float driven = Vector3.Distance(drive.Last.Position, place);
                // Aims at the point of the wall 8 metres ahead of the car. After 0 metres driven
                // that is 8 before the exit, after 16 it is 8 beyond it.
                var ahead = road[mouth + way * (driven - within + 8)].At(wall, 0) - zero - drive.Last.Position; // into the wall
                // Steers in proportion to how far the aim lies to the side, with full lock from
                // about 24 degrees, which keeps the car pressed against the wall.
                return new(Gas: 0.4f, Steer: Math.Clamp(Vector3.Dot(drive.Body.Right, Vector3.Normalize(ahead)) * 2.5f, -1, 1));
            });
            mouths++;
            // Scraping takes speed away little by little, whereas losing more than a third of it,
            // about 6.7 m/s, in a single step means that the car hit an end.
            if (worst > speed / 3) held.Add($"{road.Link.Road.Name} at {zero + origin}, way {way}, side {side}");
        }
    }

    /// <summary>The pavement of a village ends where a bridge begins, and with it whatever stands on it.</summary>
    [Fact]
    public void A_car_half_on_a_pavement_is_not_stopped_where_a_bridge_begins()
    {
        const float speed = 15, within = 12, across = 0.3f; // m/s, metres
        var origin = new Vector3(Plan.Origin.X, 0, Plan.Origin.Y);
        var streets = new Streets(world.Island);
        var (bridges, held) = (0, new List<string>());
        // Looks in both directions for points where ground turns into a bridge and the pavement is
        // narrower 8 metres after the point than 8 metres before it.
        foreach (var road in world.Island.Roads.Links.Select(static link => new Ribbon(link)))
            for (float s = within; s < road.Link.Length - within; s += road.Link.Spacing)
                foreach (int way in (int[])[-1, 1])
                    if (road.SpanAt(s - way * road.Link.Spacing) == Span.Ground && road.SpanAt(s) == Span.Bridge
                        && streets.Walk(road.Link, s - way * 8) > streets.Walk(road.Link, s + way * 8))
                        foreach (int side in Piece.Sides) DriveOn(road, s, way, side);
        Assert.True(bridges >= 8, $"{bridges}");
        Assert.Empty(held);

        void DriveOn(Ribbon road, float end, int way, int side)
        {
            var (start, zero) = (road[end - way * within], road[end].Middle);
            // The middle of the car is 0.3 beyond the edge of the road, so the wheels of one side
            // roll on the pavement.
            var place = start.At(side * (road.Link.Road.HalfWidth + across), 0.2f) - zero;
            var drive = new TestDrive("hatch", layGround: () => BakedGround.Lay(zero + origin, [zero + origin], 60), start: place);
            drive.Body.Teleport(place, Maths.LookRotation(start.Along * way));
            drive.Body.Velocity = start.Along * way * speed;
            bridges++;
            // Without a driver the car simply rolls on: 1.3 seconds at 15 m/s are up to 19.5
            // metres, of which 12 lie before the bridge.
            if (WorstBlow(drive, 1.3f) > speed / 3) held.Add($"{road.Link.Road.Name} at {zero + origin}, way {way}, side {side}");
        }
    }

    /// <summary>The largest loss of speed in one step.</summary>
    static float WorstBlow(TestDrive drive, float seconds, Func<Pedals>? driver = null)
    {
        float before = drive.Body.Velocity.Length(), worst = 0;
        // The stop condition serves only to watch each step, and returns false so that the run
        // lasts its full time. Speeds of 20, 19.5, 12 and 11.8 give 7.5; gains in speed are
        // ignored, so the result is at least 0.
        drive.Run(seconds, driver, until: () =>
        {
            (worst, before) = (MathF.Max(worst, before - drive.Last.Speed), drive.Last.Speed);
            return false;
        });
        return worst;
    }

    void Check(Action<DriveCheck> drive)
    {
        Assert.Equal(world.Fingerprint, BakedGround.Manifest.bakeId); // otherwise the content is older than the code
        var check = new DriveCheck();
        // The infinite distance brings in the solids of the whole island, whatever the starting
        // point is.
        foreach (var (corner, solid) in BakedGround.Near([default], float.PositiveInfinity)) check.Add(corner, solid);
        drive(check);
        Assert.Empty(check.Faults);
    }

    /// <summary>Otherwise players would drive on different islands.</summary>
    [Fact]
    public void The_generated_island_does_not_depend_on_the_number_of_cores()
    {
        // The generator runs again in a process of its own, because .NET reads the number of
        // processors when it starts and this process already has its world.
        var start = new ProcessStartInfo("dotnet",
            [typeof(GeneratedWorld).Assembly.Location, "fingerprint"]) { RedirectStandardOutput = true };
        start.Environment["DOTNET_PROCESSOR_COUNT"] = "1";
        using var alone = Process.Start(start)!;
        // The fingerprint is compared as eight lower-case hexadecimal digits, the form in which
        // the other process has to print it; Trim removes the line end.
        Assert.Equal($"{world.Fingerprint:x8}", alone.StandardOutput.ReadToEnd().Trim());
    }
}
