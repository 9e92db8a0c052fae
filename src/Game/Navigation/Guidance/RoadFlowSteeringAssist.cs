using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Navigation.RoadFollowing;

namespace Kestrava.Game.Navigation.Guidance;

/// <summary>Statistics: how long the assist has kept the car on its road.</summary>
public readonly record struct AssistDriveMetrics(int occupiedEdgeId, float heldT, int travelSign, int chosen, float secondsFollowing, float secondsZero);

/// <summary>
/// Keeps the local player's car in its lane while they hardly steer. It gives way as soon as they do, and whenever the car is not simply driving along:
/// with the handbrake, in drifts and jumps, in reverse and at walking pace.
/// </summary>
public sealed partial class RoadFlowSteeringAssist : Component
{
    public const float PoseJumpMeters = 30, PoseJumpSqrMeters = PoseJumpMeters * PoseJumpMeters;
    public const float DriverQuietSeconds = 1; // the assist stays off this long after the driver has steered
    public const float DriverOverride = 0.15f;

    [Needed] public CarController _carController = null!;
    [Needed] public CarManager _carManager = null!;

    RouteFollower? _routeFollower;
    NavRoadFollowState _follow = NavRoadFollowState.Create();
    RoadSteerHistory _steerHistory;
    float _secondsFollowing, _secondsZero, _driverQuiet;
    bool _wasDriverSteering, _hasFollowPose;
    Vector3 _lastFollowPose;

    /// <summary>1 while the assist steers.</summary>
    public float Authority { get; private set; }
    public RoadSteerCommand CurrentCommand { get; private set; } = new() { consumer = RoadSteerConsumer.Occupancy };
    public float LastTickWeight { get; private set; }
    public float LastDesiredT { get; private set; }

    // ---- for developers
    public EdgeLocation Occupied => _follow.occupied;
    public float HeldT => _follow.heldT;
    public int TravelSign => _follow.lastAcceptedTravelSign;
    public int Chosen => _follow.chosen;
    public bool LastPastEnd => _follow.debugPastEnd;
    public bool LastStepped => _follow.debugStepped;
    public float LastSnapHorizontalDistance => _follow.debugSnapHorizontalDistance;
    public bool LastWasClamped => _follow.debugWasClamped;
    public ref readonly FollowStepDecision LastStepDecision => ref _follow.debugStepDecision;
    public ref readonly FollowHoldQualitySnapshot LastHoldQuality => ref _follow.debugHoldQualityHud;
    public int DebugGatherCount => _follow.debugGatherCount;
    public int DebugAcquireEdgeId => _follow.debugAcquireEdgeId;

    public AssistDriveMetrics Metrics => new(
        _follow.occupied.edgeId, _follow.heldT, _follow.lastAcceptedTravelSign, _follow.chosen, _secondsFollowing, _secondsZero);

    (NavRoadFollowTickPath, int, RoadSteerConsumer) _lastLogged;

    public static string ConsumerLabel(RoadSteerConsumer consumer) => consumer == RoadSteerConsumer.None ? "none" : consumer.ToString().ToLowerInvariant();

    public void SetRouteFollower(RouteFollower? follower)
    {
        _routeFollower = follower;
        ResetAll();
    }

    public void ClearFollowState() => ResetAll();

    void ResetAll()
    {
        if (_secondsFollowing + _secondsZero > 0) NavLog.AssistSummary(Metrics);
        _follow.Reset();
        ResetSteerHistory(ref _steerHistory);
        (_driverQuiet, _hasFollowPose, _lastFollowPose, _wasDriverSteering) = (0, false, default, false);
        (Authority, _secondsFollowing, _secondsZero, LastTickWeight, LastDesiredT) = (0, 0, 0, 0, 0);
        CurrentCommand = new() { consumer = RoadSteerConsumer.Occupancy };
    }

    // ---- one physics step

    /// <summary>What to add to the driver's steering, as a share of the widest angle.</summary>
    public float GetSteerAssistInput(float driverInput, float speed, float forwardSpeed)
    {
        float dt = Clock.FixedStep;
        if (_routeFollower is null || References.CurrentVehicle.CarManager != _carManager)
        {
            Authority = 0;
            CurrentCommand = FinishWithZero(ref _steerHistory, RoadSteerConsumer.Occupancy, NavRoadFollowTickPath.None, 0, speed, dt);
            return CurrentCommand.applied;
        }
        var hint = PlayerRouteNavigation.IsInEvent ? new(false, -1, -1, -1) : PrepareDestHint(_routeFollower);
        Vector3 pose = _routeFollower.WorldPosition, heading = NavRoadFollow.Flatten(Transform.Forward);
        if (_hasFollowPose && IsPoseJump(_lastFollowPose, pose)) ResetAll();
        (_lastFollowPose, _hasFollowPose) = (pose, true);
        if (_routeFollower.JustRepathed) _follow.chosen = -1;

        bool isSteering = NavRoadFollow.IsDriverSteering(driverInput, DriverOverride), isRecent = isSteering || _driverQuiet - dt > 0;
        _driverQuiet = TickDriverQuiet(_driverQuiet, isSteering, dt);
        var tick = NavRoadFollow.Tick(_routeFollower.Network, pose, heading, _routeFollower.maximumHeightDifference, ref _follow, ref hint, !isSteering);
        (LastTickWeight, LastDesiredT) = (tick.weight, tick.desiredT);
        NavRoadFollow.CaptureHeldTOnRelease(ref _follow, _wasDriverSteering, isSteering);
        _wasDriverSteering = isSteering;

        bool isOnRoad = tick.weight > 0 && _follow.occupied.IsValid && !MayTurnOff(_routeFollower.Network, _follow, heading);
        float pathYaw = isOnRoad ? NavRoadFollow.OccupiedEdgePathYawDegrees(_routeFollower.Network, _follow.occupied, _follow.lastAcceptedTravelSign,
            LookaheadMeters(speed), tick.occupiedTangent) : 0;
        var drift = _carManager.driftDetector;
        var consumer = ClassifyConsumer(_carController.IsHandbrakeActive, speed < AssistOnSpeed, IsReversing(forwardSpeed),
            !_carManager.wheelsGrounded, drift != null && drift.PhysicsIsDrifting, isRecent, isOnRoad);
        bool isOpen = consumer == RoadSteerConsumer.None;
        CurrentCommand = ApplySteerFrame(ref _steerHistory, _follow.debugTickPath, isOpen, consumer, isOnRoad,
            isOnRoad ? _follow.occupied.edgeId : -1, _follow.lastAcceptedTravelSign, heading, tick.occupiedTangent, tick.desiredT,
            isOnRoad ? _follow.occupied.t : 0, speed, dt, pathYaw);
        Authority = IsLiveAssistPath(_follow.debugTickPath, isOpen, isOnRoad) ? 1 : 0;
        if (Authority > 0) _secondsFollowing += dt;
        else _secondsZero += dt;
        NavRoadFollow.CompleteHoldQuality(ref _follow, QualityEDot(_follow.debugHoldQuality, _steerHistory, 0, dt), speed);
        if (NavLog.LogsEnabled) LogNews(tick, speed);
        return CurrentCommand.applied;
    }

    /// <summary>
    /// Inside an intersection, the lane path under the car may be one that turns off: always if it belongs to the oncoming lanes, or ends in another direction
    /// than the car's without having been chosen, and also in an event, whose course is not known here. The driver then steers alone.
    /// </summary>
    public static bool MayTurnOff(NavNetwork network, in NavRoadFollowState follow, Vector3 heading) =>
        (network.edges[follow.occupied.edgeId].flags & NavEdgeFlags.Internal) != 0
        && (follow.lastAcceptedTravelSign < 0 || PlayerRouteNavigation.IsInEvent
            || follow.chosen < 0 && NavRoadFollow.TurnsOff(network, follow.occupied.edgeId, heading));

    /// <summary>Logs when the road, the way it was found or the control over the steering has changed.</summary>
    void LogNews(in NavRoadFollowTickResult tick, float speed)
    {
        if (_follow.debugHoldQuality is { valid: true, emit: true }) NavLog.FollowQuality(_follow.debugHoldQuality);
        var news = (_follow.debugTickPath, _follow.occupied.edgeId, CurrentCommand.consumer);
        if (news == _lastLogged) return;
        _lastLogged = news;
        NavRoadFollow.MeasurePreviewYaw(_routeFollower!.Network, _follow.occupied, _follow.lastAcceptedTravelSign, speed, _follow.chosen, tick.occupiedTangent,
            out float budgetEndYaw, out float firstChordYaw);
        NavLog.FollowOccupancy(_follow, CurrentCommand, tick.desiredT, tick.weight, Authority, speed, budgetEndYaw, firstChordYaw, _routeFollower);
        NavLog.FollowSteer(CurrentCommand);
    }

    /// <summary>A route that the car has not reached yet says nothing about the next turn.</summary>
    public static FollowDestHint PrepareDestHint(RouteFollower follower)
    {
        var hint = follower.BuildFollowDestHint();
        return follower.Status.NeedsRepath || follower.IsApproachingRoute ? hint with { hasDestination = false } : hint;
    }

    public static RoadSteerConsumer ClassifyConsumer(
        bool handbrake, bool slow, bool reversing, bool airborne, bool drifting, bool driverSteering, bool occupyOk) =>
        handbrake ? RoadSteerConsumer.Handbrake
        : slow ? RoadSteerConsumer.Speed
        : reversing ? RoadSteerConsumer.Reverse
        : airborne ? RoadSteerConsumer.Airborne
        : drifting ? RoadSteerConsumer.Drift
        : driverSteering ? RoadSteerConsumer.Driver
        : occupyOk ? RoadSteerConsumer.None : RoadSteerConsumer.Occupancy;

    public static bool IsReversing(float forwardSpeed) => forwardSpeed < 0;
    public static bool IsPoseJump(Vector3 from, Vector3 to) => Vector3.DistanceSquared(from, to) >= PoseJumpSqrMeters;
    public static float TickDriverQuiet(float remaining, bool driverSteering, float dt) => driverSteering ? DriverQuietSeconds : MathF.Max(remaining - dt, 0);
}
