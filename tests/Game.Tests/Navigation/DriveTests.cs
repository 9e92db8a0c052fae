/*
 * Simulates cars and walkers on the baked road network of the island, and on a small made-up town,
 * to check route following, repathing, the drawn line, the steering assist, arrival and the
 * navigation log. Most tests go through the edges or junctions of the network, sample a pose from
 * an edge, feed it to a route follower or to the assist frame by frame, and compare the outcome
 * with a limit in metres or seconds. Cases that don't fit a test are skipped, so several tests
 * also count those that remain and fail if there are too few.
 */
using System.Text.RegularExpressions;
using Kestrava.Engine.Content;
using Kestrava.Game.Foundation;
using Kestrava.Game.Navigation;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Navigation.Guidance;
using Kestrava.Game.Navigation.RoadFollowing;
using Kestrava.Tests.Navigation;
using Xunit.Abstractions;

namespace Kestrava.Game.Tests.Navigation;

public sealed class DriveTests(ITestOutputHelper output)
{
    static NavNetwork Island()
    {
        using var file = PackedFile.Open(Path.Combine(Storage.BakedFolder, "island", "network"));
        return NavNetwork.Read(file);
    }

    [Fact]
    public void A_driver_who_lets_go_of_the_wheel_now_and_then_still_arrives()
    {
        // The switch is static and would outlast this test, so it is turned off again after the
        // run.
        NavRoadFollow.EnableAutoIntersectionTurns = true;
        var drives = RouteDrives.Run(Island(), count: 60, seed: 2, dreaming: true);
        NavRoadFollow.EnableAutoIntersectionTurns = false;
        foreach (var drive in drives)
            output.WriteLine($"{drive.Length:F0} m, arrived {drive.HasArrived}, hands off {drive.HandsOffSeconds:F0} s, "
                + $"{drive.WorstHandsOff:F1} m, {drive.Metrics.repathCount} new routes\n{drive.Verdict}");
        // Two of the 60 drives may fail. The report is written first, so it is there when the
        // assertion fails.
        Assert.True(drives.Count(drive => drive.HasArrived) >= 58, $"{drives.Count(drive => drive.HasArrived)} of 60 arrived");
    }

    [Fact]
    public void Following_the_route_line_leads_to_any_destination_on_the_island()
    {
        var drives = RouteDrives.Run(Island(), count: 200, seed: 1);
        foreach (var drive in drives.Where(drive => !drive.HasArrived || !drive.IsClean))
            output.WriteLine($"{drive.Length:F0} m, arrived {drive.HasArrived}\n{drive.Verdict}\n{drive.Metrics}\n");
        Assert.Equal(200, drives.Length);
        Assert.True(drives.Count(drive => drive.HasArrived) >= 198, $"{drives.Count(drive => drive.HasArrived)} of 200 arrived");
        // A drive that did not arrive is already counted above, so the line is judged only for
        // those that did.
        Assert.All(drives.Where(drive => drive.HasArrived), drive => Assert.True(drive.IsClean, drive.Verdict));
    }

    /// <summary>A driver who ignores the line, goes wherever the road leads, and keeps to its left side.</summary>
    [Fact]
    public void A_driver_who_ignores_the_route_soon_gets_a_new_one_from_their_position()
    {
        const float speed = 15, step = 1 / 30f, farFromLine = 30, longest = 250; // the last two in metres
        var network = Island();
        // A fixed seed makes the trips the same in each run, so a failure can be repeated.
        var dice = new Random(5);
        int[] roads = [.. Enumerable.Range(0, network.edges.Length).Where(edge => (network.edges[edge].flags & NavEdgeFlags.Road) != 0)];
        for (int trip = 0; trip < 80; trip++)
        {
            var follower = new RouteFollower(network, 16) { autoRepath = true };
            int edge = roads[dice.Next(roads.Length)];
            var goal = NavQuery.SamplePosition(network, new(roads[dice.Next(roads.Length)], 0, 0, 0));
            float alone = 0;
            // The finished edge's length is added before the next edge is chosen. The last edge is
            // driven to its end, so a trip can exceed 3000 m.
            for (float driven = 0; driven < 3000; driven += network.edges[edge].length, edge = Next(edge))
                for (float s = 0; s < network.edges[edge].length; s += speed * step)
                {
                    var road = NavQuery.SampleFrame(network, new(edge, s, -5.5f, 0));
                    // True at the start of a trip and again whenever the follower has dropped its
                    // destination, for example on arrival. The pose comes first, because the route
                    // is planned from it.
                    if (!follower.HasDestination)
                    {
                        follower.SetPose(road.worldPosition, road.tangent);
                        Assert.True(follower.SetDestination(new RoutePointQuery(goal.X, goal.Z)));
                    }
                    follower.Update(road.worldPosition, road.tangent, road.tangent * speed, step);
                    // Having no route counts as being led. With a route, the line must be found at
                    // the car's progress and lie within 30 m of it.
                    bool isLed = !follower.HasRoute || follower.TrySampleVisualRouteDistance(follower.VisualRouteDistance, out var line)
                        && Vector3.Distance(line.worldPosition, road.worldPosition) < farFromLine;
                    // Each frame adds 0.5 m, and a single frame with a line nearby sets the sum
                    // back to 0. The test fails after 250 m in a row without one.
                    alone = isLed ? 0 : alone + speed * step;
                    Assert.True(alone < longest, $"trip {trip}: no line at {road.worldPosition:0} on the way to {goal:0}, {follower.Status}");
                }
        }

        // Draws a random way out of the edge's end node and draws again if it is a U-turn. A node
        // with only one way out gives that one, even if it is a U-turn, so a dead end doesn't stop
        // the trip.
        int Next(int edge)
        {
            var node = network.nodes[network.edges[edge].toNode];
            int next = network.outgoingEdges[node.firstOutgoing + dice.Next(node.outgoingCount)];
            return node.outgoingCount > 1 && (network.edges[next].flags & NavEdgeFlags.UTurn) != 0 ? Next(edge) : next;
        }
    }

    [Fact]
    public void A_driver_who_takes_a_wrong_turn_gets_a_new_route_on_the_next_road()
    {
        const float speed = 12, step = 1 / 30f, soon = 30; // m/s, s, metres
        var network = Island();
        int wrong = 0;
        foreach (var connector in network.intersectionConnectors)
        {
            // The edges that lead through the junction, in driving order. The follower is never
            // told which connector the car takes.
            int[] path = network.intersectionConnectorEdges[connector.firstEdge..(connector.firstEdge + connector.edgeCount)];
            if (network.edges[path[0]].directedRoadBandId == network.edges[path[^1]].directedRoadBandId) continue; // round a loop, back to the same junction
            int road = network.outgoingEdges[network.nodes[network.edges[path[^1]].toNode].firstOutgoing];
            var follower = new RouteFollower(network, 16) { autoRepath = true };
            var car = NavQuery.SampleFrame(network, new(path[0], 0, 0, 0));
            follower.SetPose(car.worldPosition, car.tangent);
            // Short routes are skipped, so the destination is still far off when the car leaves
            // the junction.
            if (!follower.SetDestination(new RoutePointQuery(3810, 4753)) || follower.RemainingDistance < 1000) continue;
            // A version that differs after the drive means that the route was replaced, which is
            // how wrong turns are counted below.
            int planned = follower.Version;
            foreach (int edge in path) Drive(edge, network.edges[edge].length);
            Drive(road, soon);
            // Holds for right and wrong turns alike: 30 m behind the junction, the line must be
            // within 10 m of the car.
            Assert.True(follower.TrySampleVisualRouteDistance(follower.VisualRouteDistance, out var line)
                && Vector3.Distance(line.worldPosition, car.worldPosition) < 10, $"the line is at {line.worldPosition:0}, the car at {car.worldPosition:0}");
            if (follower.Version != planned) wrong++;

            // Moves the shared car variable along the edge, 0.4 m a frame, so the check after the
            // drive sees its last position.
            void Drive(int edge, float metres)
            {
                for (float s = 0; s < metres; s += speed * step)
                {
                    car = NavQuery.SampleFrame(network, new(edge, s, 0, 0));
                    follower.Update(car.worldPosition, car.tangent, car.tangent * speed, step);
                }
            }
        }
        // Without enough wrong turns, the distance check would say nothing about repathing.
        Assert.True(wrong > 100, $"only {wrong} wrong turns");
    }

    [Fact]
    public void A_route_that_starts_inside_a_junction_has_an_unbroken_line()
    {
        const float step = 4, furthest = 2 * step; // metres
        var network = Island();
        var follower = new RouteFollower(network, 8);
        int lines = 0;
        for (int edge = 0; edge < network.edges.Length; edge += 5)
        {
            if ((network.edges[edge].flags & NavEdgeFlags.Internal) == 0) continue;
            var start = NavQuery.SampleFrame(network, new(edge, network.edges[edge].length / 2, 0, 0));
            // The follower is used again for each start, so the last route has to go before the
            // new pose is given.
            follower.Clear();
            follower.Update(start.worldPosition, start.tangent, start.tangent, 1 / 60f);
            if (!follower.SetDestination(new RoutePointQuery(3810, 4753))) continue;
            follower.Update(start.worldPosition, start.tangent, start.tangent, 1 / 60f);
            Vector3? last = null;
            // Walks the line from the car's place on it to the end of its road part, without the
            // stretch that leaves the road for the destination.
            for (float along = follower.PresentationFocusDistance; along < follower.PresentationRoadEndDistance; along += step)
            {
                Assert.True(follower.TrySamplePresentationDistance(along, out var next));
                // The first point is compared with itself. After that, 4 m along the line must
                // move the point by less than 8 m, which allows for bends and small sideways
                // shifts but not for a leap.
                Assert.True(Vector3.Distance(last ?? next.worldPosition, next.worldPosition) < furthest,
                    $"from edge {edge} it leaps from {last:0} to {next.worldPosition:0}");
                last = next.worldPosition;
            }
            lines++;
        }
        Assert.True(lines > 100, $"only {lines} lines");
    }

    [Fact]
    public void The_line_leads_into_and_out_of_a_car_park_through_its_gate()
    {
        const float halfGate = 4, step = 0.5f; // metres
        var network = Island();
        foreach (var area in network.destinationAreas)
        {
            var corners = network.destinationAreaVertices.AsSpan(area.firstVertex, area.vertexCount).ToArray();
            var door = network.destinationAreaPortals[area.firstExit].location;
            var road = Flat(NavQuery.SamplePosition(network, door));
            // The middle of the side nearest to the exit's place on the road. The remainder joins
            // the last corner to the first, so the closing side is considered too.
            var gate = corners.Select((corner, i) => (corner + corners[(i + 1) % corners.Length]) / 2).MinBy(side => Vector2.Distance(side, road));
            // A fifth of the way from the corner nearest the road to the centre of the bounds, so
            // the car stands near a corner and the line has to find the gate from there.
            var bay = Vector2.Lerp(corners.MinBy(corner => Vector2.Distance(corner, road)), Flat(area.worldBounds.center), 0.2f);
            Vector3 car = new(bay.X, area.surfaceHeight, bay.Y), far = new(3810, 0, 4753);

            var follower = new RouteFollower(network, 16);
            follower.SetPose(car, new(gate.X - road.X, 0, gate.Y - road.Y)); // parked with its back to the road
            Assert.True(follower.SetDestination(new RoutePointQuery(far.X, far.Z)));
            // On the way out, the part before the road is checked; on the way in, below, the part
            // after it.
            CheckLine(follower.PresentationStartDistance, follower.PresentationRoadStartDistance);
            // The way in starts at the beginning of edge 0, with the car pointing along it.
            follower.SetPose(NavQuery.SamplePosition(network, new(0, 0, 0, 0)), NavQuery.SampleTangent(network, new(0, 0, 0, 0)));
            Assert.True(follower.SetDestination(new RoutePointQuery(bay.X, bay.Y)));
            CheckLine(follower.PresentationRoadEndDistance, follower.PresentationEndDistance);

            // Follows the line in steps of half a metre. Wherever it changes between inside and
            // outside, it must be within 4 m of the middle of the gate. The first point has
            // nothing to compare with, and the last assertion rejects an empty stretch.
            void CheckLine(float from, float to)
            {
                bool? wasInside = null;
                for (float at = from; at < to; at += step)
                {
                    Assert.True(follower.TrySamplePresentationDistance(at, out var point));
                    bool isInside = NavQuery.ContainsPoint(corners, 0, corners.Length, Flat(point.worldPosition));
                    if (isInside != wasInside && wasInside != null) Assert.InRange(Vector2.Distance(Flat(point.worldPosition), gate), 0, halfGate);
                    wasInside = isInside;
                }
                Assert.NotNull(wasInside);
            }
        }

        // Areas and gates are compared on the ground plane, so the height is dropped and z becomes
        // the second coordinate.
        static Vector2 Flat(Vector3 place) => new(place.X, place.Z);
    }

    [Fact]
    public void A_driver_past_the_destination_keeps_the_short_route_back()
    {
        const float past = 80; // metres
        var network = Island();
        var follower = new RouteFollower(network, 16) { autoRepath = true };
        int ways = 0;
        for (int edge = 0; edge < network.edges.Length; edge++)
        {
            // Edges under 160 m are left out. On one of 160 m, the car stands at 140 and the goal
            // at 60, both well inside the edge.
            if ((network.edges[edge].flags & NavEdgeFlags.Road) == 0 || network.edges[edge].length < 2 * past) continue;
            var car = NavQuery.SampleFrame(network, new(edge, network.edges[edge].length - 20, 0, 0));
            var goal = NavQuery.SamplePosition(network, new(edge, network.edges[edge].length - 20 - past, 0, 0));
            follower.Clear();
            follower.SetPose(car.worldPosition, car.tangent);
            if (!follower.SetDestination(new RoutePointQuery(goal.X, goal.Z))) continue;
            // The time of the route as first planned, for a car that has just passed the goal.
            float told = follower.CalculateRemainingTime();
            // The car stands still, so nothing but a needless new route could make the time grow.
            for (int frame = 0; frame < 3; frame++) follower.Update(car.worldPosition, car.tangent, Vector3.Zero, 1 / 60f);
            Assert.True(follower.CalculateRemainingTime() < told + 1, $"{told:0} s became {follower.CalculateRemainingTime():0} s at {car.worldPosition:0}");
            ways++;
        }
        Assert.True(ways > 50, $"only {ways} ways");
    }

    [Fact]
    public void Turning_back_at_the_end_of_a_road_takes_no_circuit_and_no_motorway()
    {
        const float width = 12, longest = 1000; // metres
        var network = Island();
        var follower = new RouteFollower(network, 16);
        for (int edge = 0; edge < network.edges.Length; edge++)
        {
            if ((network.edges[edge].flags & NavEdgeFlags.Road) == 0) continue;
            var car = NavQuery.SampleFrame(network, new(edge, network.edges[edge].length - 1, 0, 0));
            // Looks for a road beside the car that runs the opposite way.
            if (!NavQuery.TrySnapNearby(network, car.worldPosition, -car.tangent, width, 2, 30, out var back, NavEdgeFlags.Road)) continue; // one-way
            // The goal is the far end of the opposite road, so the car has to turn round to reach
            // it.
            var goal = NavQuery.SamplePosition(network, back.location with { s = network.edges[back.location.edgeId].length });
            follower.SetPose(car.worldPosition, car.tangent);
            Assert.True(follower.SetDestination(new RoutePointQuery(goal.X, goal.Z)));
            // A route by way of a long circuit or the motorway would be longer than this limit.
            Assert.True(follower.RemainingDistance < longest, $"{follower.RemainingDistance:0} m at {car.worldPosition:0}");
        }
    }

    [Fact]
    public void A_walking_player_is_led_straight_back_to_a_destination_behind_them()
    {
        const float past = 60, detour = 20; // metres
        var network = Island();
        var follower = new RouteFollower(network, 16);
        List<Vector3> wrong = [];
        int ways = 0;
        for (int edge = 0; edge < network.edges.Length; edge++)
        {
            float middle = network.edges[edge].length / 2;
            // Edges under 240 m are left out, so the goal, 60 m behind the middle, stays clear of
            // the junction at the start.
            if ((network.edges[edge].flags & NavEdgeFlags.Road) == 0 || middle < 2 * past) continue;
            var here = NavQuery.SampleFrame(network, new(edge, middle, 0, 0));
            if (!NavQuery.TrySnapNearby(network, here.worldPosition, -here.tangent, 10, 2, 30, out _, NavEdgeFlags.Road)) continue; // one-way
            var goal = NavQuery.SamplePosition(network, new(edge, middle - past, 0, 0));
            // A zero heading gives no direction of travel, so the route may start either way along
            // the road.
            follower.SetPose(here.worldPosition, heading: default);
            Assert.True(follower.SetDestination(new RoutePointQuery(goal.X, goal.Z)));
            // Up to 80 m is accepted for a goal 60 m away. Places are collected rather than failed
            // at once, so the message can give their number and the first nine.
            if (follower.RemainingDistance > past + detour) wrong.Add(here.worldPosition);
            ways++;
        }
        Assert.True(ways > 50, $"only {ways} ways");
        Assert.True(wrong.Count == 0, $"{wrong.Count} of {ways}: {string.Join(", ", wrong.Take(9))}");
    }

    [Fact]
    public void A_driver_who_turns_round_early_gets_a_route_from_the_new_direction()
    {
        const float back = 60, speed = 10, step = 1 / 30f; // metres, m/s, s
        var network = Island();
        // The first follower lives through the drive with its old route and has to replace it by
        // itself. The second is asked afresh where the car ends up, and its answer is the
        // yardstick.
        RouteFollower follower = new(network, 16) { autoRepath = true }, asked = new(network, 16);
        int ways = 0;
        for (int edge = 0; edge < network.edges.Length; edge++)
        {
            float from = network.edges[edge].length - 40;
            // With the car 40 m before the end, the edge must be at least 220 m long. The goal,
            // 150 m behind the car, is then at least 30 m from the edge's start.
            if ((network.edges[edge].flags & NavEdgeFlags.Road) == 0 || from < 3 * back) continue;
            var car = NavQuery.SampleFrame(network, new(edge, from, 0, 0));
            var goal = NavQuery.SamplePosition(network, new(edge, from - 2.5f * back, 0, 0));
            follower.Clear();
            follower.SetPose(car.worldPosition, car.tangent);
            if (!follower.SetDestination(new RoutePointQuery(goal.X, goal.Z))) continue;
            for (float driven = 0; driven < back; driven += speed * step)
            {
                // The position along the edge falls as the car drives back, so the heading and
                // velocity are the negated tangent.
                car = NavQuery.SampleFrame(network, new(edge, from - driven, -5.5f, 0)); // on the other lane
                follower.Update(car.worldPosition, -car.tangent, -car.tangent * speed, step);
            }
            asked.SetPose(car.worldPosition, -car.tangent);
            Assert.True(asked.SetDestination(new RoutePointQuery(goal.X, goal.Z)));
            // The follower may lag behind the fresh route by up to 60 m, the distance driven back.
            Assert.True(follower.RemainingDistance < asked.RemainingDistance + back,
                $"{follower.RemainingDistance:0} m instead of {asked.RemainingDistance:0} m at {car.worldPosition:0}");
            ways++;
        }
        Assert.True(ways > 50, $"only {ways} ways");
    }

    /// <summary>After a jump or a reset, the steering assist has to find the road again. Otherwise it pulls the car across it.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)] // a car that comes too far to the middle of the road leaves its lane, too
    public void A_car_that_drives_along_its_road_is_never_taken_for_one_that_turns_round(bool isReset)
    {
        const float every = 2, widest = 3; // metres
        var network = Island();
        var state = NavRoadFollowState.Create();
        // A hint without a destination, so the assist has only the road and the car's pose to go
        // by.
        FollowDestHint nowhere = new(false, -1, -1, -1);
        for (int edge = 0; edge < network.edges.Length; edge++)
        {
            if ((network.edges[edge].flags & NavEdgeFlags.Road) == 0) continue;
            state.Reset();
            for (float s = 2; s < network.edges[edge].length; s += every)
            {
                // With resets, the car swings up to 1 m to both sides. Without them it drifts to
                // one side, 1 m for every 10 m driven, and stays at 3 m from s = 30 on.
                float beside = isReset ? MathF.Sin(s) : -MathF.Min(s / 10, widest);
                var road = NavQuery.SampleFrame(network, new(edge, s, beside, 0));
                // Clears the state before each tick, so the road must be found from a single pose.
                // In the other case the state carries over from tick to tick.
                if (isReset) state.Reset();
                NavRoadFollow.Tick(network, road.worldPosition, road.tangent, 5, ref state, ref nowhere, allowChosenStep: true);
                // An edge that is held must not be a U-turn. Holding none is accepted only for the
                // drifting car, which may have left its lane.
                bool isOnRoad = state.occupied.IsValid ? (network.edges[state.occupied.edgeId].flags & NavEdgeFlags.UTurn) == 0 : !isReset;
                Assert.True(isOnRoad, $"at {road.worldPosition:0}");
            }
        }
    }

    /// <summary>The paths of cars that turn off begin in the same place.</summary>
    [Fact]
    public void A_car_that_crosses_a_junction_is_only_held_on_the_way_straight_across()
    {
        const float every = 2, straight = 0.97f; // metres, cosine
        var network = Island();
        var state = NavRoadFollowState.Create();
        FollowDestHint nowhere = new(false, -1, -1, -1);
        int held = 0, wrong = 0;
        foreach (var ingress in network.intersectionIngresses)
        {
            if (ingress.throughManeuverIndex < 0) continue;
            var connector = network.intersectionConnectors[network.intersectionManeuvers[ingress.firstManeuver + ingress.throughManeuverIndex].firstConnector];
            // The second edge of the connector is the one that is driven here.
            int way = network.intersectionConnectorEdges[connector.firstEdge + 1];
            float length = network.edges[way].length;
            // A cosine below 0.97 means that the edge's two ends differ by more than about 14
            // degrees, too much to count as straight.
            if (Vector3.Dot(NavQuery.SampleTangent(network, new(way, 0, 0, 0)), NavQuery.SampleTangent(network, new(way, length, 0, 0))) < straight) continue;
            for (float s = 0; s < length; s += every)
            {
                // Swings the car up to 1 m to both sides, so the choice is tested off the centre
                // line too.
                var car = NavQuery.SampleFrame(network, new(way, s, MathF.Sin(s), 0));
                state.Reset();
                var tick = NavRoadFollow.Tick(network, car.worldPosition, car.tangent, 5, ref state, ref nowhere, allowChosenStep: true);
                // Counts only ticks in which the assist steers, holds an edge inside the junction
                // and sees no chance that the driver is turning off.
                if (tick.weight == 0 || (network.edges[state.occupied.edgeId].flags & NavEdgeFlags.Internal) == 0
                    || RoadFlowSteeringAssist.MayTurnOff(network, state, car.tangent)) continue;
                held++;
                // Paths that begin together are told apart by the node they lead to, so another
                // edge to the same node counts as right.
                if (network.edges[state.occupied.edgeId].toNode != network.edges[way].toNode) wrong++;
            }
        }
        output.WriteLine($"{wrong} of {held}");
        // One in twenty may be wrong, rounded down: of 199 held ticks, 9.
        Assert.InRange(wrong, 0, held / 20); // some junctions have two ways ahead
    }

    /// <summary>The driver steers through the junction and lets go on the road behind it.</summary>
    [Fact]
    public void A_car_that_was_steered_round_a_corner_is_held_on_its_new_road()
    {
        const float every = 0.5f, soon = 8, corner = 0.7f; // metres, cosine
        var network = Island();
        var state = NavRoadFollowState.Create();
        FollowDestHint nowhere = new(false, -1, -1, -1);
        int corners = 0;
        foreach (var connector in network.intersectionConnectors)
        {
            int[] path = network.intersectionConnectorEdges[connector.firstEdge..(connector.firstEdge + connector.edgeCount)];
            // The first road that ends where the connector begins; the next line finds the first
            // that starts where it ends. Both give -1 if there is none.
            int before = Array.FindIndex(network.edges, edge => edge.toNode == network.edges[path[0]].fromNode && (edge.flags & NavEdgeFlags.Road) != 0);
            int after = Array.FindIndex(network.edges, edge => edge.fromNode == network.edges[path[^1]].toNode && (edge.flags & NavEdgeFlags.Road) != 0);
            // Needs 16 m of road behind the junction, 8 steered and 8 not, and a turn of more than
            // about 45 degrees.
            if (before < 0 || after < 0 || Length(after) < 2 * soon || Vector3.Dot(Way(path[0], 0), Way(path[^1], Length(path[^1]))) > corner) continue;
            corners++;
            state.Reset();
            // The last 8 m before the junction are driven hands off, so the state already holds a
            // road when the turn begins. A shorter road is driven from its start.
            Drive(before, MathF.Max(Length(before) - soon, 0), Length(before), isSteered: false);
            foreach (int edge in path) Drive(edge, 0, Length(edge), isSteered: true);
            Drive(after, 0, soon, isSteered: true);
            // The driver lets go 8 m into the new road, and by 16 m the assist must hold that road
            // rather than one it knew before the corner.
            Drive(after, soon, 2 * soon, isSteered: false);
            Assert.Equal(after, state.occupied.edgeId);
        }
        Assert.True(corners > 100, $"only {corners} corners");

        float Length(int edge) => network.edges[edge].length;
        Vector3 Way(int edge, float s) => NavQuery.SampleTangent(network, new(edge, s, 0, 0));

        // Ticks the assist every half metre with the state shared by all stretches, so what it
        // held before the corner is carried round it. While the driver steers, the assist may not
        // take a chosen step.
        void Drive(int edge, float from, float to, bool isSteered)
        {
            for (float s = from; s < to; s += every)
            {
                var car = NavQuery.SampleFrame(network, new(edge, s, 0, 0));
                NavRoadFollow.Tick(network, car.worldPosition, car.tangent, 5, ref state, ref nowhere, allowChosenStep: !isSteered);
            }
        }
    }

    [Fact]
    public void The_navigation_log_tells_why_a_route_has_changed()
    {
        List<string> lines = [];
        // Keeps the navigation lines without their prefix. The lock guards the list if lines are
        // written from several threads.
        void Listen(LogLevel level, string line)
        {
            lock (lines)
                if (line.StartsWith("[Road Navigation] ", StringComparison.Ordinal)) lines.Add(line["[Road Navigation] ".Length..]);
        }
        bool wereOpen = BuildLoggingRuntime.LogsEnabled;
        Log.Written += Listen;
        try
        {
            TurnLeftInsteadOfNorth();
            // The same drive must log nothing until both switches are on, which shows that the
            // lines found later come from them.
            Assert.Empty(lines);
            BuildLoggingRuntime.LogsEnabled = NavLog.EnableLogs = true;
            TurnLeftInsteadOfNorth();
        }
        finally
        {
            // The switches and the event are static, so they are put back even if an assertion
            // fails.
            BuildLoggingRuntime.LogsEnabled = wereOpen;
            NavLog.EnableLogs = false;
            Log.Written -= Listen;
        }
        foreach (string line in lines) output.WriteLine(line);
        // The pattern fixes the reason and the form of the fields but not their values, since the
        // version, times and edges depend on the drive.
        Assert.Contains(lines, line => Regex.IsMatch(line,
            @"^Repath v=\d+, reason=Deviation, previous=\w+, dt=-?[\d.]+s, .*start=\d+@[\d.]+/t-?[\d.]+, .*source=\w+"));
        Assert.Contains(lines, line => Regex.IsMatch(line,
            @"^Intersection \d+ eliminated maneuver \d+, .*, phase=post, reason=diverged, .*canExclude=y"));
    }

    [Theory]
    [InlineData(0, 0, true)]
    [InlineData(0, -9, false)] // below the bridge that is the goal
    [InlineData(130, -9, true)] // on a beach below the road
    public void Arrival_is_detected_at_the_destination_but_not_below_its_bridge(float east, float height, bool hasArrived)
    {
        var follower = new RouteFollower(SmallTown.Network, 8);
        follower.SetPose(new(0, 0, 20), Vector3.UnitZ);
        Assert.True(follower.SetDestination(new RoutePointQuery(east, 160)));
        // The position asked about has the destination's own x and z, so only the height can make
        // the difference: 9 m down is refused at the bridge and accepted at the beach.
        Assert.Equal(hasArrived, follower.HasReachedDestination(new(east, height, 160)));
    }

    /// <summary>
    /// Drives a fixed path that leaves the route: the destination lies straight on at z = 220, but
    /// the car turns off at z = 110 and follows z = 120 to the west. The follower has to notice
    /// this and plan again, which gives the log its lines.
    /// </summary>
    static void TurnLeftInsteadOfNorth()
    {
        const float step = 1 / 30f, speed = 8;
        var follower = new RouteFollower(SmallTown.Network, 8) { autoRepath = true };
        Vector3[] path = [new(0, 0, 60), new(0, 0, 110), new(-10, 0, 120), new(-120, 0, 120)];
        follower.SetPose(path[0], Vector3.UnitZ);
        Assert.True(follower.SetDestination(new RoutePointQuery(0, 220, 0)));
        for (int i = 1; i < path.Length; i++)
        {
            var forward = Vector3.Normalize(path[i] - path[i - 1]);
            // Each leg keeps one heading, so the car turns by 45 degrees at the second and third
            // points. A leg stops short of its end point, which the next leg starts from.
            for (float part = 0; part < Vector3.Distance(path[i - 1], path[i]); part += speed * step)
                follower.Update(path[i - 1] + forward * part, forward, forward * speed, step);
        }
    }
}
