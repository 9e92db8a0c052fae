using System.Numerics;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.Following;

/// <summary>The car's progress on its route.</summary>
public readonly record struct RouteProgressView(EdgeLocation location, int stepIndex, float remainingDistance, float remainingTime);

// the update in each frame, and the values that are displayed
public sealed partial class RouteFollower
{
    const float NearlyThere = 50;          // metres of route that may be left on arrival
    const float ShortestEpisode = 0.05f;   // seconds
    const float MostAstray = 60;           // metres driven away from the line
    const float MostBack = 20;             // metres driven back along it
    const float LastMetres = 5;            // metres; a car that leaves the road this close to the route's end has arrived at a destination beside the road
    const float Beside = 30;               // metres from the road to such a destination
    const float CloseBy = 200;             // metres; a driver who has just passed the destination turns round without help

    float _approachTravelSinceResolve;     // metres driven towards the route since its start was last looked for
    float _retainedRemainingDistance;      // shown while the car cannot be found
    float _astrayTravel;

    public bool HasRoute => _route.stepCount > 0;
    public EdgeLocation Location => HasRoute ? _tracker.location.ToEdgeLocation() : EdgeLocation.Invalid;

    // ---- guidance
    public bool ShowRouteContext => _status.IsFollowing && HasRoute;
    public bool ShowApproachGuidance => ShowRouteContext && _tracker.isApproachingRoute;
    public bool CanGuide => ShowRouteContext && !_tracker.isApproachingRoute && _tracker.associationState == RouteAssociationState.OnRoute
        && _tracker.hasGuidanceProjection;

    // ---- the tracker's view
    public bool IsApproachingRoute => _tracker.isApproachingRoute;
    public RouteAssociationState AssociationState => _tracker.associationState;
    public float SuspectTravelDistance => _tracker.suspectTravelDistance;
    public LocalizationFrame TrackerFrame => _tracker.frame;
    public int OccupiedConnectorIndex => _tracker.occupiedConnectorIndex;
    public PmeEpisodeState PmeEpisodeState => _tracker.episodeState;
    public PmeEpisodeKey PmeEpisodeKey => _tracker.episodeKey;
    public int PmeEpisodeSearchCount => _pmeEpisodeSearchCount;

    public int OccupiedManeuverIndex =>
        _tracker.IsLatched && _tracker.ingressIndex >= 0 && _tracker.occupiedConnectorIndex >= 0
            ? _network.intersectionConnectors[_tracker.occupiedConnectorIndex].maneuverId
                - _network.intersectionIngresses[_tracker.ingressIndex].firstManeuver
            : -1;

    /// <summary>Call this once a frame with the car's true world pose.</summary>
    public NavStatus Update(Vector3 worldPosition, Vector3 heading, Vector3 velocity, float deltaTime)
    {
        var previousPosition = _worldPosition;
        (_lastVelocity, _worldPosition, _heading, _hasPose) = (velocity, worldPosition, heading, true);
        if (!_hasDestination) return _status = default;
        if (HasReachedDestination(worldPosition) && RemainingDistance <= NearlyThere) return CompleteDestination(geoArrival: true, allowGeoArm: true);
        if (!HasRoute) return _status = NavStatus.Repath(RepathReason.MissingRoute);
        if (HasGoneAstray(previousPosition) && Repath(RepathReason.Teleport)) return _status;
        if (!_status.NeedsRepath) return Follow(previousPosition, deltaTime);
        return HasReachedDestination(worldPosition) ? CompleteDestination(geoArrival: true, allowGeoArm: false) : Recover(previousPosition, deltaTime);
    }

    NavStatus Follow(Vector3 previousPosition, float deltaTime)
    {
        var before = LookBefore();
        if (_tracker.isApproachingRoute && LeavesAreaByExits(previousPosition) && !LeavesAreaByExits(_worldPosition)) TryReresolveInstalledStart();

        float visualDistance = VisualRouteDistance, left = RemainingDistance;
        var tracked = _tracker.Update(_network, _route, _worldPosition, _lastVelocity,
            maximumHeightDifference, completionTolerance, _network.corridorExitMargin, OffRouteEvidenceMeters);
        _hasPublishedLocalizationFrame = true;
        WarnBesideCorridor();
        ObservePmeFalsePositiveArm();
        if (tracked == NavStatus.Repath(RepathReason.ReverseReset)) _metrics.escalationReverse++;

        MoveApproachStart(previousPosition, tracked.NeedsRepath);
        TryExtendRouteStartEnterS();
        UpdateNeedsRepathMetrics(tracked.NeedsRepath, previousPosition, deltaTime);
        UpdateRouteLocationStaleness(previousPosition, tracked.NeedsRepath);
        UpdateDriveAssociation(before, visualDistance);
        if (_tracker.routeChanged)
        {
            SetVisualRouteOrigin(VisualRouteDistance);
            _version++;
            ClearRibbonSticky();
        }
        UpdateRibbonStickiness();

        bool isRetargeted = tracked.IsFollowing && TryMigrateFrozenDestinationOnDirectedBand(force: false);
        UpdateLocalizationMetrics(previousPosition, tracked);
        if (isRetargeted) return Finish(_status, deltaTime, _justRepathed);
        if (HasReachedDestination(_worldPosition)) return CompleteDestination(geoArrival: true, allowGeoArm: true);
        bool hasTurnedOff = tracked.NeedsRepath && left <= LastMetres && TapHorizontalDistance() <= Beside;
        if (tracked.IsComplete || hasTurnedOff) return CompleteDestination(geoArrival: false, allowGeoArm: true);
        if (!tracked.NeedsRepath) return Finish(tracked, deltaTime, justRepathed: false);

        if (tracked.Reason == RepathReason.PlannedManeuverEliminated && _tracker.IsPmeActive) _pmeEpisodeSearchCount = 0;
        if (!TryAutoRepath(tracked.Reason)) return Finish(_status.NeedsRepath ? _status : tracked, deltaTime, justRepathed: false);
        EndNeedsRepathEpisode();
        return Finish(NavStatus.Following, deltaTime, justRepathed: true);
    }

    NavStatus Finish(NavStatus status, float deltaTime, bool justRepathed)
    {
        _status = status;
        UpdateMaximumFocusSeparation();
        UpdateVisualRouteSpeed(deltaTime);
        _justRepathed = justRepathed;
        return status;
    }

    /// <summary>True if the car has driven too far away from the line, or back along it: the route must begin here, whatever the tracker assumes.</summary>
    bool HasGoneAstray(Vector3 previousPosition)
    {
        bool hasTurnedBack = HasTurnedBack;
        bool isAstray = hasTurnedBack || (_tracker.isApproachingRoute ? HasDivergedFromApproach
            : !(_recoveryAttempt.rejectedByNearTap && TapHorizontalDistance() < CloseBy)
            && TrySampleVisualRouteDistance(VisualRouteDistance, out var line)
            && RouteTracker.HorizontalDistance(_worldPosition, line.worldPosition) > 2 * _network.endpointPreferenceRadius);
        _astrayTravel = isAstray ? _astrayTravel + Vector3.Distance(_worldPosition, previousPosition) : 0;
        if (_astrayTravel < (hasTurnedBack ? MostBack : MostAstray)) return false;
        _astrayTravel = 0;
        return true;
    }

    /// <summary>
    /// The car drives back along its route. If the route itself returns on the same road further on, the tracker mistakes this for reversing.
    /// </summary>
    bool HasTurnedBack =>
        _status.IsFollowing && !_tracker.isApproachingRoute && !_tracker.IsLatched && _tracker.location.IsValid
        && Vector3.Dot(_lastVelocity, _heading) > 0
        && Vector3.Dot(_heading, NavQuery.SampleTangent(_network, _tracker.location.ToEdgeLocation())) < -0.5f;

    bool HasDivergedFromApproach =>
        Vector3.Distance(_worldPosition, _tracker.approachWorldPosition) > _tracker.initialSnapDistance + _network.endpointPreferenceRadius;

    bool LeavesAreaByExits(Vector3 position) =>
        NavQuery.UseAreaExits(_network, position, _heading, maximumHeightDifference, HeadingDifferenceGateDegrees);

    /// <summary>While the car is on its way to the route, looks for a better place to join it.</summary>
    void MoveApproachStart(Vector3 previousPosition, bool needsRepath)
    {
        if (!_tracker.isApproachingRoute || _tracker.IsLatched || needsRepath)
        {
            _approachTravelSinceResolve = 0;
            return;
        }
        _approachTravelSinceResolve += Vector3.Distance(_worldPosition, previousPosition);
        bool hasDiverged = HasDivergedFromApproach;
        if (hasDiverged || _approachTravelSinceResolve >= _network.endpointPreferenceRadius) TryMigrateApproachStart(hasDiverged);
    }

    // ---- arrival

    float ArrivalRadius
    {
        get
        {
            var corridor = _hasFrozenDestination ? _frozenDestinationCandidate[0].corridor : default;
            return MathF.Max(minimumArrivalRadius, 2 * MathF.Max(MathF.Abs(corridor.X), MathF.Abs(corridor.Y)) + _network.corridorExitMargin);
        }
    }

    public bool HasReachedDestination(Vector3 worldPosition)
    {
        if (!_hasFrozenDestination) return false;
        var destination = DestinationWorldPosition;
        float radius = ArrivalRadius;
        return RouteTracker.HorizontalDistance(worldPosition, destination) <= radius
            && (MathF.Abs(worldPosition.Y - destination.Y) <= _network.verticalLayerSeparation
                || RouteTracker.HorizontalDistance(_frozenDestinationCandidate[0].worldPosition, destination) > radius); // a beach lies lower than its road
    }

    /// <summary>Ends the drive, unless the destination is only close in a straight line and still far away by road.</summary>
    public NavStatus CompleteDestination(bool geoArrival, bool allowGeoArm)
    {
        float remaining = RemainingDistance;
        if (geoArrival && allowGeoArm && remaining > MathF.Max(ArrivalRadius, NearlyThere)
            && (TryMigrateFrozenDestinationOnDirectedBand(force: true) || _tracker.IsLatched)) return _status;
        if (remaining > NearlyThere) _metrics.earlyCompleteRemainFail++;
        NavLog.DestinationCompleted(geoArrival ? "position" : "route", _worldPosition, DestinationWorldPosition, remaining,
            ArrivalRadius, _tracker, _route.totalDistance);
        NavLog.DriveSummary(_metrics);
        NavLog.DriveTripwires(VisualSpeedViolationCount, ShortNeedsRepathCount);
        DropDestination();
        return _status = new(RouteTrackerStatus.RouteCompleted);
    }

    // ---- how far, how long

    public RouteProgressView Progress => new(_tracker.location.ToEdgeLocation(), _tracker.routeStepIndex, RemainingDistance, CalculateRemainingTime());

    /// <summary>True while the tracker does not know where the car is: distances stand still instead of jumping.</summary>
    public bool ShouldFreezePresentation() =>
        !_tracker.location.IsValid || _hasPublishedLocalizationFrame && _tracker.frame.kind == LocalizationKind.None;

    public float RemainingDistance => CalculateRemainingDistance();

    public float CalculateRouteDistance()
    {
        if (!HasRoute || !_tracker.location.IsValid) return 0;
        ref readonly var step = ref _route.steps[_tracker.routeStepIndex];
        return step.cumulativeDistance + (_tracker.location.edgeId == step.edgeId ? MathF.Max(_tracker.location.s - step.enterS, 0) : 0);
    }

    public float CalculateRemainingDistance()
    {
        if (!HasRoute) return 0;
        if (!ShouldFreezePresentation()) _retainedRemainingDistance = MathF.Max(_route.totalDistance - CalculateRouteDistance(), 0);
        return _retainedRemainingDistance;
    }

    public float CalculateRemainingTime()
    {
        if (!HasRoute || !_tracker.location.IsValid) return 0;
        ref readonly var step = ref _route.steps[_tracker.routeStepIndex];
        float speed = _network.edges[step.edgeId].speedMetersPerSecond;
        float inStep = speed > 0 ? MathF.Max(_tracker.location.s - step.enterS, 0) / speed : 0;
        return MathF.Max(_route.totalTravelSeconds - step.cumulativeTravelSeconds - inStep, 0);
    }

    /// <summary>The line that a map shows, from the car to the destination, in even steps.</summary>
    public int CopyPresentationPolyline(Vector3[]? output)
    {
        if (output is not { Length: >= 2 } || !HasRoute) return 0;
        float start = _tracker.isApproachingRoute ? PresentationStartDistance : VisualRouteDistance, length = PresentationEndDistance - start;
        if (length <= 0.001f) return 0;
        for (int i = 0; i < output.Length; i++)
        {
            if (!TrySamplePresentationDistance(start + length * i / (output.Length - 1), out var sample)) return i;
            output[i] = sample.worldPosition;
        }
        return output.Length;
    }
}
