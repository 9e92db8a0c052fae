using System.Numerics;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.Following;

/// <summary>
/// Manages one car's route to a destination: plans it, tracks the car on it, and repairs it after wrong turns. All positions are in world space, in metres;
/// nothing is allocated after construction.
/// </summary>
public sealed partial class RouteFollower
{
    public const float OffRouteEvidenceMeters = RouteTracker.OffRouteEvidenceMeters;
    public const float MaximumRouteLocationStalenessMeters = 30;
    public const float RecoveryStartEndBiasMeters = 0.01f;
    public const float HeadingDifferenceGateDegrees = 60;

    const float SamePlace = 0.01f; // metres along an edge

    // ---- settings
    public bool autoRepath;
    public float maximumHeightDifference = 5; // metres between the car and its road
    public float completionTolerance = 1;     // metres
    public float minimumArrivalRadius = 10;   // metres
    public int maximumEndpointRings = 8;      // how far to look for a road, in coarse cells

    // ---- the route; searches write into the second one, and installing swaps them
    readonly NavNetwork _network;
    NavRoute _route = new(), _candidateRoute = new();
    readonly RouteSearchScratch _scratch = new();
    readonly EndpointCandidates _startCandidates, _destinationCandidates, _destinationResolutionScratch;
    RouteTracker _tracker = RouteTracker.CreateUnlatched();

    // ---- destination
    RoutePointQuery _destination;
    readonly NavSnapResult[] _frozenDestinationCandidate = new NavSnapResult[1]; // where the route ends on the network
    EdgeLocation _movingDestinationLocation = EdgeLocation.Invalid;
    bool _hasDestination, _hasFrozenDestination, _isMovingDestination;
    int _lastDestMigrateBandId;

    // ---- the car
    Vector3 _worldPosition, _heading, _lastVelocity;
    bool _hasPose;

    NavStatus _status;
    int _version;
    bool _justRepathed;

    public RouteFollower(NavNetwork network, int endpointCandidateCapacity)
    {
        _network = network;
        int capacity = endpointCandidateCapacity >= 2 ? endpointCandidateCapacity : 1;
        _startCandidates = new(new NavSnapResult[capacity]);
        _destinationCandidates = new(new NavSnapResult[capacity]);
        _destinationResolutionScratch = new(new NavSnapResult[capacity]);
        _route.EnsureCapacity(network.edges.Length);
        _candidateRoute.EnsureCapacity(network.edges.Length);
        _scratch.EnsureCapacity(network.nodes.Length, network.edges.Length);
        ForgetFrames();
    }

    public NavNetwork Network => _network;
    public NavStatus Status => _status;
    public bool HasDestination => _hasDestination;
    public bool IsMovingDestination => _isMovingDestination;
    public bool JustRepathed => _justRepathed;
    public Vector3 WorldPosition => _worldPosition;

    /// <summary>Incremented with every change of the route, so that renderers know when to draw it again.</summary>
    public int Version => _version;
    public int RouteRevision => _version;

    /// <summary>The point that the player chose, at the height of the road that was found there.</summary>
    public Vector3 DestinationWorldPosition =>
        new(_destination.x, _hasFrozenDestination ? _frozenDestinationCandidate[0].worldPosition.Y : _destination.y ?? 0, _destination.z);

    /// <summary>A car has a heading; players on foot have none, because they can turn at any time.</summary>
    public bool HasHeading => _heading != default;

    public void SetPose(Vector3 worldPosition, Vector3 heading) => (_worldPosition, _heading, _hasPose) = (worldPosition, heading, true);

    // ---- a new destination

    public bool SetDestination(RoutePointQuery destination) =>
        _hasPose && SetDestination(RoutePointQuery.FromWorldPose(_worldPosition, _heading), destination);

    /// <summary>False if no route leads there; an existing route is then kept.</summary>
    public bool SetDestination(RoutePointQuery start, RoutePointQuery destination)
    {
        float visualDistance = VisualRouteDistance;
        bool headingCompatible = ResolveStartCandidates(start);
        ResolveDestinationCandidates(destination, _destinationResolutionScratch);
        if (!NavQuery.TryFindRoute(_network, _startCandidates.items, _startCandidates.count, _destinationResolutionScratch.items,
                _destinationResolutionScratch.count, _scratch, _candidateRoute))
        {
            NavLog.DestinationRejected(destination, _startCandidates.count, _destinationResolutionScratch.count);
            if (_route.stepCount == 0) RememberUnreachable(destination);
            return false;
        }
        var installed = ResolveInstalledStart(_candidateRoute);
        (_route, _candidateRoute) = (_candidateRoute, _route);
        CopyDestinationCandidates();
        _destination = destination;
        SetFrozenDestination(FindDestinationEndpoint(_route, _destinationCandidates.items, _destinationCandidates.count));
        (_hasDestination, _isMovingDestination, _movingDestinationLocation) = (true, false, EdgeLocation.Invalid);
        ForgetRecovery();
        ResetDriveMetrics();
        _lastDestMigrateBandId = 0;

        var position = new Vector3(start.x, start.y ?? installed.worldPosition.Y, start.z);
        _tracker.Initialize(_network, _route, installed, position, _network.corridorExitMargin, clearPmeEpisode: true);
        SetVisualRouteOrigin(visualDistance);
        (_lastRepathReason, _lastRepathTime, _lastRepathVisualDistance) = (RepathReason.None, 0, visualDistance);
        (_status, _justRepathed) = (NavStatus.Following, false);
        _version++;
        NavLog.DestinationSet(_version, destination, _frozenDestinationCandidate[0], headingCompatible, _destinationCandidates.count, _route);
        return true;
    }

    void RememberUnreachable(RoutePointQuery destination)
    {
        CopyDestinationCandidates();
        (_destination, _movingDestinationLocation) = (destination, EdgeLocation.Invalid);
        (_hasDestination, _hasFrozenDestination, _isMovingDestination, _lastDestMigrateBandId) = (true, false, false, 0);
        ForgetRecovery();
        _status = NavStatus.Repath(RepathReason.MissingRoute);
        _version++;
    }

    // ---- the end of a route

    public void Clear()
    {
        DropDestination();
        _pmeEpisodeSearchCount = 0;
        (_lastRepathReason, _lastRepathTime, _lastRepathVisualDistance) = (RepathReason.None, 0, 0);
        _status = default;
    }

    void DropDestination()
    {
        _route.Clear();
        (_destinationCandidates.count, _lastDestMigrateBandId, _movingDestinationLocation) = (0, 0, EdgeLocation.Invalid);
        _hasDestination = _hasFrozenDestination = _isMovingDestination = _staleFailsafeArmed = false;
        ForgetRecovery();
        _tracker = RouteTracker.CreateUnlatched();
        _hasVisualRouteDistance = _hasPublishedLocalizationFrame = false;
        _visualRouteOrigin = _visualRouteSpeed = _retainedRemainingDistance = _retainedVisualRouteDistance = 0;
        ClearRibbonSticky();
        _version++;
    }
}
