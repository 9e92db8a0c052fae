/*
 * Drives a simulated car along a navigation route in fixed steps and records what a test can judge
 * afterwards. RouteDrives.Run picks random pairs of places, and RouteDriver.Drive sets a car down
 * at one, asks the follower for a route to the other and runs the loop to its end before
 * returning. In each step the follower is updated with the current pose, the line is built, and
 * then either Steer or DriftAlong moves the car. Position, yaw and speed are the state both share,
 * so just one of them may complete a step.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Navigation;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Navigation.Guidance;
using Kestrava.Game.Navigation.RoadFollowing;
using Kestrava.Game.Navigation.RoadLines;

namespace Kestrava.Tests.Navigation;

/// <summary>
/// Drives to a destination like a player who follows the line on the road: a little late, never quite in the middle, slower in bends. It also asks
/// everything of the route that the game asks in a frame.
/// </summary>
public sealed class RouteDriver
{
    const float Step = 1 / 30f;
    const float Acceleration = 4, SidewaysGrip = 5;          // m/s²
    const float TightestTurn = 5.5f;                         // metres
    /// <summary>
    /// The aim swings half a metre to one side and back to the other, one full wave in 70 m of
    /// route.
    /// </summary>
    const float SwayMetres = 0.5f, SwayLength = 70;
    const float PatienceSeconds = 40;                        // beyond twice the planned time
    const float DreamEvery = 30, DreamSeconds = 9;           // how often a dreaming driver lets go of the wheel, and for how long
    const float Wheelbase = 2.6f, WidestSteering = 28;       // metres, degrees

    readonly RouteFollower follower;
    readonly bool dreams;
    /// <summary>
    /// Kept from step to step, also between two spells without hands, since each tick continues
    /// from the last one.
    /// </summary>
    NavRoadFollowState road = NavRoadFollowState.Create();
    /// <summary>
    /// Allocated once and refilled in every step. Each driver has its own, because drives run in
    /// parallel.
    /// </summary>
    readonly NavRibbonProbe[] probes = new NavRibbonProbe[NavRibbonWindowBuilder.MaxProbeCount];
    readonly NavRibbonProbe[] lattice = new NavRibbonProbe[NavRibbonWindowBuilder.MaxLatticeCount];
    Vector3 position;
    float yaw, speed;                                        // radians, m/s

    public readonly List<Vector3> Planned = [], Path = [];
    /// <summary>
    /// Stays false when the time runs out first.
    /// </summary>
    public bool HasArrived { get; private set; }
    public float Length { get; private set; }                // metres of the first route
    public RouteDriveMetrics Metrics => follower.DriveMetrics;
    public string Verdict => NavLog.FormatDriveVerdict(Metrics);
    /// <summary>
    /// Rests on the wording of the verdict, so the formatter has to keep the word FAIL.
    /// </summary>
    public bool IsClean => !Verdict.Contains("FAIL");

    /// <summary>How far beside its lane the car came while the wheel was released, and for how many seconds that was measured.</summary>
    public float WorstHandsOff { get; private set; }
    public float HandsOffSeconds { get; private set; }

    RouteDriver(NavNetwork network, bool dreams) => (follower, this.dreams) = (new(network, 8) { autoRepath = true }, dreams);

    /// <summary>Null when no route leads there. A driver who dreams lets go of the wheel now and then, and follows the road anywhere.</summary>
    public static RouteDriver? Drive(NavNetwork network, EdgeLocation from, Vector3 to, bool dreams = false)
    {
        var driver = new RouteDriver(network, dreams);
        var start = NavQuery.SampleFrame(network, from);
        (driver.position, driver.yaw) = (start.worldPosition, MathF.Atan2(start.tangent.X, start.tangent.Z));
        driver.follower.SetPose(driver.position, start.tangent);
        if (!driver.follower.SetDestination(new RoutePointQuery(to.X, to.Z, to.Y))) return null;
        driver.Run();
        return driver;
    }

    void Run()
    {
        // Read before the first update, while the whole route is still ahead.
        Length = follower.RemainingDistance;
        for (float ahead = 0; ahead < Length && follower.TrySamplePresentationDistance(follower.VisualRouteDistance + ahead, out var place); ahead += 4)
            Planned.Add(place.worldPosition);
        // For a planned minute this allows 2 × 60 + 40 = 160 s, or 400 s for a dreamer, who may
        // stray and need new routes.
        float most = (dreams ? 6 : 2) * follower.Progress.remainingTime + PatienceSeconds;
        for (float time = 0; time < most; time += Step)
        {
            var forward = new Vector3(MathF.Sin(yaw), 0, MathF.Cos(yaw));
            var status = follower.Update(position, forward, forward * speed, Step);
            if (Path.Count == 0 || Vector3.Distance(Path[^1], position) > 4) Path.Add(position);
            if (status.IsComplete)
            {
                HasArrived = true;
                return;
            }
            DrawLine();
            // With these values the wheel is held for 21 s and released for 9, so at 25 s the car
            // drifts. Where DriftAlong finds no road it has not moved the car, and Steer takes the
            // step instead.
            if (!dreams || time % DreamEvery < DreamEvery - DreamSeconds || !DriftAlong(forward)) Steer(status.IsFollowing);
        }
    }

    void DrawLine()
    {
        float here = follower.VisualRouteDistance;
        NavRibbonWindowBuilder.Build(follower.TrySampleVisualRouteDistance, here, here, follower.RibbonRouteStartDistance,
            follower.VisualRouteEndDistance, 0.5f, 70, 12, probes, out _, lattice, out _, out var failure);
        // A failure within the last 5 m, or without a route, does not count.
        if (failure != NavRibbonBuildFailure.None && follower.HasRoute && follower.RemainingDistance > 5) follower.ReportRibbonBuildFailure((uint)failure);
    }

    /// <summary>Hands off the wheel: only the road assistance steers. False where there is no road.</summary>
    bool DriftAlong(Vector3 forward)
    {
        // Made anew in each step, so nothing written to it is carried over, unlike the road state.
        FollowDestHint nowhere = new(false, -1, -1, -1);
        var network = follower.Network;
        var tick = NavRoadFollow.Tick(network, position, forward, 5, ref road, ref nowhere, allowChosenStep: true);
        if (tick.weight <= 0) return false;
        sbyte sign = road.lastAcceptedTravelSign;
        float ahead = RoadFlowSteeringAssist.LookaheadMeters(speed);
        float bend = NavRoadFollow.OccupiedEdgePathYawDegrees(network, road.occupied, sign, ahead, tick.occupiedTangent);
        var command = RoadFlowSteeringAssist.ComposeRoadSteer(sign, forward, tick.occupiedTangent, tick.desiredT, road.occupied.t, speed, bend);
        speed = Maths.MoveTowards(speed, 14, Acceleration * Step);
        // Turns like a car on two axles: a command of 1 at 14 m/s gives 14 × tan 28° / 2.6, about
        // 2.9 rad/s.
        yaw += speed * Step * MathF.Tan(command.applied * WidestSteering * Maths.Radians) / Wheelbase;
        position += new Vector3(MathF.Sin(yaw), 0, MathF.Cos(yaw)) * speed * Step;
        // Only the height is drawn to the road. Sideways the car stays where the assistance took
        // it, or the measurement below would mean nothing.
        position.Y += (NavQuery.SamplePosition(network, road.occupied).Y - position.Y) * 0.3f;
        HandsOffSeconds += Step;
        WorstHandsOff = MathF.Max(WorstHandsOff, MathF.Abs(tick.desiredT - road.occupied.t));
        return true;
    }

    void Steer(bool isLed)
    {
        // Without a lead the car keeps its heading and tends to 6 m/s. The aim lies 0.6 s ahead,
        // so 12 m at 20 m/s.
        float here = follower.VisualRouteDistance, ahead = Math.Clamp(speed * 0.6f, 5, 18), limit = 6, wanted = yaw;
        if (isLed && follower.TrySamplePresentationDistance(here + ahead, out var aim))
        {
            var sideways = Vector3.Cross(Vector3.UnitY, aim.tangent) * SwayMetres * MathF.Sin(here / SwayLength * MathF.Tau);
            var way = aim.worldPosition + sideways - position;
            wanted = MathF.Atan2(way.X, way.Z);
            limit = SafeSpeed(here);
            // Closes the share of the height gap that this step covers of the way to the aim: at
            // 12 m/s 0.4 of 7.2 m, so 1/18.
            position.Y += (aim.worldPosition.Y - position.Y) * Math.Clamp(speed * Step / ahead, 0, 1);
        }
        speed = Maths.MoveTowards(speed, limit, Acceleration * Step * (limit < speed ? 2 : 1));
        // Yaw is never wrapped, so the difference has to be taken the short way round.
        float turn = Maths.DeltaAngle(yaw * Maths.Degrees, wanted * Maths.Degrees) * Maths.Radians;
        // The cap keeps the turning circle at 5.5 m or wider: at 11 m/s at most 2 rad/s, and none
        // at a standstill.
        yaw += Math.Clamp(turn * 4 * Step, -speed * Step / TightestTurn, speed * Step / TightestTurn);
        position += new Vector3(MathF.Sin(yaw), 0, MathF.Cos(yaw)) * speed * Step;
    }

    /// <summary>As fast as the sharpest bend ahead allows.</summary>
    float SafeSpeed(float here)
    {
        float limit = 25;
        if (!follower.TrySamplePresentationDistance(here, out var before)) return limit;
        for (float ahead = 6; ahead <= 48; ahead += 6)
        {
            if (!follower.TrySamplePresentationDistance(here + ahead, out var sample)) break;
            float bend = Maths.Angle(before.tangent, sample.tangent) * Maths.Radians / 6;
            // Speed the bend allows, plus what can be braked off before it. A turn of 0.3 rad in 6
            // m is 0.05 per metre: 12.2 m/s when 6 m away, 22 m/s at 48 m. Bends below the
            // threshold would allow over 70 m/s, so skipping them changes nothing.
            if (bend > 1e-3f) limit = MathF.Min(limit, MathF.Sqrt(SidewaysGrip / bend + 2 * Acceleration * ahead));
            before = sample;
        }
        // Never zero, as a standing car could neither turn nor get out of the bend.
        return MathF.Max(limit, 4);
    }
}

/// <summary>Many drives between random places.</summary>
public static class RouteDrives
{
    public static RouteDriver[] Run(NavNetwork network, int count, int seed, bool dreaming = false)
    {
        var dice = new Random(seed);
        var roads = Enumerable.Range(0, network.edges.Length)
            .Where(edge => (network.edges[edge].flags & NavEdgeFlags.Road) != 0 && network.edges[edge].length > 20).ToArray();
        // Drawn completely before the parallel part, as Random must not be shared between threads
        // and the seed has to give the same places. Twice as many as asked for, because some
        // drives are dropped.
        var wishes = Enumerable.Range(0, 2 * count).Select(_ => (From: Place(), To: Place())).ToArray();
        // Keeping the order makes Take choose by wish and not by which drive ends first. Wishes
        // without a route or with 200 m or less fall out, so fewer than count may come back.
        return wishes.AsParallel().AsOrdered().Select(wish => RouteDriver.Drive(network, wish.From, NavQuery.SamplePosition(network, wish.To), dreaming))
            .OfType<RouteDriver>().Where(driver => driver.Length > 200).Take(count).ToArray();

        EdgeLocation Place()
        {
            int edge = roads[dice.Next(roads.Length)];
            // Keeps a tenth of the road free at both ends: 10 to 90 m on a road of 100 m.
            return new(edge, network.edges[edge].length * (0.1f + 0.8f * dice.NextSingle()), 0, 0);
        }
    }
}
