/*
 * Owns the player's RouteFollower and decides which pose feeds it: that of the current car, or
 * that of the player on foot. Enabled subscribes to changes of car, network and teleports, then
 * calls the first two handlers itself for the present state; BindAgent and InstallNetwork each
 * check what the other provides, so either may come first. Frame updates the follower and copies
 * its status into _status. BindConsumers passes the follower on, and must run again whenever the
 * car, the follower or _rests changes.
 */
using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Navigation.RoadFollowing;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.Navigation.Tracking;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Navigation.Guidance;

/// <summary>Navigation for the local player: keeps the route of the car they drive, and passes it to the line, the arrow and the steering assist.</summary>
[OnlyOne(Second.TakesOver)]
public sealed class PlayerRouteNavigation : Component
{
    const int EndpointCandidateCapacity = 16; // at a junction its many short paths are nearest, and both directions of the road must still fit
    const float Stroll = 30; // metres on foot after which the route is planned again

    public NavRoadLineRenderer? _ribbon;
    public GuidanceArrowRenderer? _arrow;
    public float _minimumArrivalRadius = 10; // metres

    RouteFollower? _follower;
    /// <summary>
    /// The network of the last InstallNetwork call, kept even if it is unusable and no follower was
    /// made for it.
    /// </summary>
    NavNetwork? _installedNetwork;
    VehicleManager? _agentVehicle;
    Rigidbody? _agentRigidbody;
    RoadFlowSteeringAssist? _steeringAssist;
    /// <summary>
    /// Copy of the follower's status, renewed after calls that can change it. It stays readable
    /// during an event, when Follower is null.
    /// </summary>
    NavStatus _status;
    /// <summary>
    /// The event state that the consumers were last bound for. Frame compares it with IsInEvent to
    /// notice a start or an end.
    /// </summary>
    bool _rests;

    public static PlayerRouteNavigation? Instance => Only<PlayerRouteNavigation>.Living;

    /// <summary>Null during an event, which shows its own course. The player's route continues afterwards.</summary>
    public RouteFollower? Follower => IsInEvent ? null : _follower;
    public NavStatus Status => _status;
    public int RouteVersion => _follower?.Version ?? -1;

    static bool EnableSteeringAssist => Read(GameConfigs.EnableSteeringAssist);
    static bool EnableAutoIntersectionTurns => Read(GameConfigs.EnableAutoIntersectionTurns);
    /// <summary>
    /// Until the startup load has finished, the entry's own default applies.
    /// </summary>
    static bool Read(GameConfigEntry<bool> entry) => LiveConfigService.HasCompletedStartupLoad ? LiveConfigService.GetBool(entry.Key) : entry.DefaultValue;

    internal static bool IsInEvent => EventStateController.Instance?.HasActiveSession == true;
    bool HasAgent => _agentVehicle != null;

    /// <summary>Metres to the destination: to the road and along it, or in a straight line for players on foot.</summary>
    public float RemainingDistance => _follower is null ? 0
        : FindWalker() is { } place ? RouteTracker.HorizontalDistance(place, _follower.DestinationWorldPosition) : _follower.RemainingDistance + _follower.WayToRoad;

    // ---- where to

    public bool SetDestination(RoutePointQuery destination) => Ask(destination, static (follower, query) => follower.SetDestination(query));
    public bool SetDestination(Vector3 trueWorldPosition) => SetDestination(RoutePointQuery.FromWorldPosition(trueWorldPosition));
    public bool SetMovingDestination(RoutePointQuery destination) => Ask(destination, static (follower, query) => follower.SetMovingDestination(query));
    public bool SetMovingDestination(Vector3 trueWorldPosition) => SetMovingDestination(RoutePointQuery.FromWorldPosition(trueWorldPosition));
    public bool UpdateMovingDestination(RoutePointQuery destination) => Ask(destination, static (follower, query) => follower.UpdateMovingDestination(query));
    public bool UpdateMovingDestination(Vector3 trueWorldPosition) => UpdateMovingDestination(RoutePointQuery.FromWorldPosition(trueWorldPosition));

    /// <summary>A point in scene space, as a map provides it. Its height is ignored.</summary>
    public bool SetDestinationFromLocalXZ(Vector3 localPosition)
    {
        var world = WorldOriginManager.WorldFromLocal(localPosition);
        return SetDestination(new RoutePointQuery(world.X, world.Z));
    }

    /// <summary>
    /// The order receives the follower and the query as arguments, so the static lambdas capture
    /// nothing. The status is copied even after a refusal, because an unreachable destination can
    /// change it too.
    /// </summary>
    bool Ask(RoutePointQuery destination, Func<RouteFollower, RoutePointQuery, bool> order)
    {
        if (_follower is null) return false;
        bool isAccepted = order(_follower, destination);
        _status = _follower.Status;
        return isAccepted;
    }

    public bool Repath()
    {
        // Does nothing unless the last known status asks for a new route; its reason is passed on.
        if (_follower is null || !_status.NeedsRepath) return false;
        bool isFound = _follower.Repath(_status.Reason);
        _status = _follower.Status;
        return isFound;
    }

    public void Clear()
    {
        if (_follower is null) return;
        _follower.Clear();
        _status = _follower.Status;
    }

    // ---- life

    protected override void Enabled()
    {
        NavRoadFollow.EnableAutoIntersectionTurns = EnableAutoIntersectionTurns;
        References.OnCurrentVehicleChanged += BindAgent;
        References.OnNavNetworkChanged += InstallNetwork;
        TeleportManager.VehicleTeleported += HandleVehicleTeleported;
        // The events only report later changes, so the present car and network are fetched here.
        BindAgent(References.CurrentVehicle.VehicleManager);
        InstallNetwork(References.NavNetwork);
    }

    protected override void Disabled()
    {
        References.OnCurrentVehicleChanged -= BindAgent;
        References.OnNavNetworkChanged -= InstallNetwork;
        TeleportManager.VehicleTeleported -= HandleVehicleTeleported;
        // Takes the follower from all consumers while the car's assist is still known; BindAgent
        // then forgets the car.
        InstallNetwork(null);
        BindAgent(null);
    }

    protected override void Frame()
    {
        // Read again on each frame, so that a changed setting takes effect while driving.
        NavRoadFollow.EnableAutoIntersectionTurns = EnableAutoIntersectionTurns;
        // Comes first, so that the rest of the frame already uses the new event state.
        if (_rests != IsInEvent) RestOrGoOn();
        if (_follower is null) return;
        if (FindWalker() is { } place) LeadWalker(place);
        if (!HasAgent) return;
        if (_rests)
        {
            TakePose(); // the steering assist needs no route, but the current pose of the car
            return;
        }
        var velocity = _agentRigidbody != null ? _agentRigidbody.Velocity : Vector3.Zero;
        var agent = _agentVehicle!.Transform;
        _status = _follower.Update(WorldOriginManager.WorldFromLocal(agent.Position), agent.Forward, velocity, Clock.FrameTime);
        // After Update, so that the line gets the distance of this frame and not of the last.
        if (_ribbon != null) _ribbon.OnRouteProgress(_follower.VisualRouteDistance, _follower.VisualRouteSpeed, _follower.Version);
    }

    /// <summary>On foot, the route begins where the player is, not at the car they left, and in any direction.</summary>
    void LeadWalker(Vector3 place)
    {
        // Arrival on foot is checked here because Frame calls Update only with a car.
        if (_follower!.HasRoute && _follower.HasReachedDestination(place)) Clear();
        // A heading means that the last pose came from a car, so the first frame on foot plans at
        // once. After that, 29 m from the last planned position still waits and 30 m plans again.
        if (!_follower.HasHeading && RouteTracker.HorizontalDistance(place, _follower.WorldPosition) < Stroll) return;
        _follower.SetPose(place, heading: default);
        RepathFromCurrentPose();
    }

    Vector3? FindWalker() => !HasAgent && WorldTrackedTargetResolver.TryGetLocalGameplayTarget(out var player) ? player.WorldPosition : null;

    void RestOrGoOn()
    {
        // Must be set before BindConsumers, which reads it.
        _rests = IsInEvent;
        if (!_rests && _follower != null && HasAgent)
        {
            // The car may have left the route during the event, so it is planned again from where
            // the car is now.
            TakePose();
            RepathFromCurrentPose();
        }
        BindConsumers(HasAgent ? _follower : null);
    }

    // ---- which car, which roads

    void BindAgent(VehicleManager? vehicle)
    {
        // Done before the field is overwritten, otherwise the previous car's assist would keep the
        // follower.
        if (_steeringAssist != null) _steeringAssist.SetRouteFollower(null);
        // Compared before the field changes. The same car reported twice keeps its route, but
        // leaving and entering it again counts as another car, because the field was null in
        // between.
        bool isOther = vehicle != _agentVehicle;
        var car = vehicle != null ? vehicle.carManager : null;
        // A vehicle without a CarManager is treated like no vehicle.
        if (car == null)
        {
            (_agentVehicle, _agentRigidbody, _steeringAssist) = (null, null, null);
            BindConsumers(null);
            return;
        }
        (_agentVehicle, _agentRigidbody, _steeringAssist) = (vehicle, car.carRigidbody, car.roadFlowSteeringAssist);
        if (_follower != null)
        {
            TakePose();
            if (isOther) RepathFromCurrentPose();
        }
        BindConsumers(_follower);
    }

    public void InstallNetwork(NavNetwork? network)
    {
        // The same network again keeps the follower, and with it the destination and route. A
        // different one starts with a new follower that has neither.
        if (network != null && ReferenceEquals(network, _installedNetwork) && _follower != null) return;
        _installedNetwork = network;
        _follower = network is { IsUsable: true }
            ? new(network, EndpointCandidateCapacity) { autoRepath = true, minimumArrivalRadius = _minimumArrivalRadius } : null;
        // A follower without a pose refuses SetDestination.
        if (_follower != null && HasAgent) TakePose();
        _status = _follower?.Status ?? default;
        BindConsumers(HasAgent ? _follower : null);
    }

    void BindConsumers(RouteFollower? follower)
    {
        // Comes before the next line on purpose: the assist keeps the follower during an event,
        // while the line and the arrow lose it. Its setting is read only here, so a change reaches
        // the assist with the next binding.
        if (_steeringAssist != null) _steeringAssist.SetRouteFollower(EnableSteeringAssist ? follower : null);
        if (_rests) follower = null;
        if (_ribbon != null) _ribbon.SetRouteFollower(follower);
        if (_arrow != null) _arrow.SetRouteFollower(follower);
    }

    void HandleVehicleTeleported(VehicleManager vehicle, VehicleTeleportContext context)
    {
        // Teleports of other vehicles do not concern this route.
        if (!HasAgent || vehicle != _agentVehicle || _follower is null) return;
        TakePose();
        if (_steeringAssist != null) _steeringAssist.ClearFollowState();
        RepathFromCurrentPose();
    }

    /// <summary>
    /// Needs both a follower and a car. The scene position is converted, because the follower works
    /// in world space.
    /// </summary>
    void TakePose() => _follower!.SetPose(WorldOriginManager.WorldFromLocal(_agentVehicle!.Transform.Position), _agentVehicle.Transform.Forward);

    void RepathFromCurrentPose()
    {
        if (!_follower!.HasDestination) return;
        // Also used after a change of car, on foot and after an event, so this reason does not
        // prove that a teleport took place.
        _follower.Repath(RepathReason.Teleport);
        _status = _follower.Status;
    }
}
