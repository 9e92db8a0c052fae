/*
 * Brings a follower that has lost its route back onto one. Recover settles the reason, counts
 * metres driven without a new route place, then tries to project the car onto the existing route,
 * and searches if that fails. TryAutoRepath resolves a start, lets a gate compare it with the last
 * failed attempt, and searches through TryRecover; a failed search is remembered so that the gate
 * can hold back repeats. Searches write to _candidateRoute, which is exchanged with _route on
 * acceptance. Repath bypasses the gate. An eliminated maneuver is searched through the surviving
 * maneuvers first, then as an ordinary deviation.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.Following;

// recovery: a new route after the car has left the old one
public sealed partial class RouteFollower
{
    const float SamePlaceWhileStale = 0.05f;  // metres
    const int MostPmeSearches = 2;            // for one eliminated maneuver
    /// <summary>
    /// A new route may be as long as the larger of the two limits: with the destination 10 m away,
    /// max(4 * 10, 50) allows 50 m; at 30 m away it allows 120 m.
    /// </summary>
    const float MostDetour = 4, LeastNearTapLimit = 50;

    /// <summary>
    /// Some code reads this without checking _hasRecoveryAttempt, which works because
    /// ClearRecoveryAttempt resets both together and a default attempt has its flags false.
    /// </summary>
    RecoveryAttempt _recoveryAttempt;
    bool _hasRecoveryAttempt;
    /// <summary>
    /// While this is set, Recover does not try to project the car onto the old route and goes
    /// straight to the search.
    /// </summary>
    bool _bandMismatchPlaceInvalidated;       // the car is on a different road than the tracker remembers
    /// <summary>
    /// Reset at the start of each RepathFromResolvedStart and set when the search finds the current
    /// route again. RememberFailure copies it into the attempt.
    /// </summary>
    bool _lastRepathWasSemanticEqual;
    int _pmeEpisodeSearchCount;

    /// <summary>
    /// These describe the last installed route and are overwritten after logging, so that the log
    /// can show the time and distance since then.
    /// </summary>
    RepathReason _lastRepathReason;
    float _lastRepathTime, _lastRepathVisualDistance;

    // metres driven while the place on the route did not move
    float _routeLocationStaleTravelDistance;
    /// <summary>
    /// The last place that counted as new. It stays put during tiny movements, so slow creeping
    /// adds up against it instead of passing as unchanged forever.
    /// </summary>
    EdgeLocation _observedRouteLocation;
    bool _hasObservedRouteLocation, _staleFailsafeArmed;

    void ClearRecoveryAttempt() => (_recoveryAttempt, _hasRecoveryAttempt) = (default, false);

    void ForgetRecovery()
    {
        ClearRecoveryAttempt();
        _bandMismatchPlaceInvalidated = false;
    }

    // ---- requested by other components

    /// <summary>After a teleport the route is planned as for a new destination.</summary>
    public bool Repath(RepathReason reason)
    {
        // An explicit request drops the remembered failure and does not consult the gate. A search
        // that fails here is not remembered either.
        ForgetRecovery();
        if (reason == RepathReason.Teleport) return _hasDestination && SetDestination(_destination);
        return TryResolveRepathStarts(reason, out var source) && TryRecover(reason, source, out _);
    }

    // ---- every frame until there is a route again

    NavStatus Recover(Vector3 previousPosition, float deltaTime)
    {
        UpdateNeedsRepathMetrics(needsRepath: true, previousPosition, deltaTime);
        ClearReleasedBlockedIfPhysicallyDeparted();
        // The reason is narrowed step by step in a local; the status itself changes later, through
        // the search or Finish.
        var reason = _status.Reason;
        if (reason == RepathReason.PlannedManeuverEliminated) reason = ReviewEliminatedManeuver();
        // Must run before the staleness check below, so that this frame's metres are included.
        UpdateRouteLocationStaleness(previousPosition, recovering: true);
        // _staleFailsafeArmed means that the release has already run. It keeps the release from
        // repeating each frame while the distance stays above the limit, until the car is back on
        // a route.
        if (_routeLocationStaleTravelDistance >= MaximumRouteLocationStalenessMeters && !_staleFailsafeArmed) reason = ReleaseStaleIntersection(reason);
        else if (reason == RepathReason.PlannedManeuverEliminated) reason = ResolveOrdinaryRecoveryReason(reason);

        // Projecting onto the old route comes first, as it needs no search. The reason is resolved
        // again for the status because the attempt may just have used up the last search or
        // released the intersection.
        if (!(!_bandMismatchPlaceInvalidated && TryReanchorCurrentPose()) && !TryAutoRepath(reason))
            return Finish(NavStatus.Repath(ResolveOrdinaryRecoveryReason(reason)), deltaTime, justRepathed: false);
        EndNeedsRepathEpisode();
        _staleFailsafeArmed = false;
        return Finish(NavStatus.Following, deltaTime, justRepathed: true);
    }

    void ClearReleasedBlockedIfPhysicallyDeparted()
    {
        // A limit of 180 degrees lets the car's heading play no part: a car turned against the
        // traffic can still show that it has left the blocked intersection.
        if (_tracker.IsReleasedBlocked && TrySnapToRoad(180, out var road))
            _tracker.ClearBlockedIfDeparted(_network.edges[road.location.edgeId].intersectionId);
    }

    bool TrySnapToRoad(float headingLimit, out NavSnapResult road) =>
        NavQuery.TrySnapNearby(_network, _worldPosition, _heading, _network.endpointPreferenceRadius, maximumHeightDifference, headingLimit, out road,
            NavEdgeFlags.Road, NavEdgeFlags.Entry | NavEdgeFlags.Exit, NavEdgeFlags.Internal);

    RepathReason ReviewEliminatedManeuver()
    {
        // With the block released or both searches spent, the special treatment ends and the car
        // is handled as having simply left its route.
        if (_tracker.IsReleasedBlocked || _pmeEpisodeSearchCount >= MostPmeSearches) return RepathReason.Deviation;
        // If the tracker does not give up its latch, the reason stays and the search remains
        // limited to the surviving maneuvers.
        if (!_tracker.ReleasePmeLatchWithoutConfirmedOccupancy(_network, _worldPosition, _heading, maximumHeightDifference, _network.corridorExitMargin,
                OffRouteEvidenceMeters)) return RepathReason.PlannedManeuverEliminated;
        // The latch is gone, so the failure remembered under it must not hold back the ordinary
        // search, and a later elimination starts with its full number of searches.
        ClearRecoveryAttempt();
        _tracker.InvalidateRouteLocationForOrdinaryRecovery(_worldPosition);
        _pmeEpisodeSearchCount = 0;
        return RepathReason.Deviation;
    }

    /// <summary>The car has driven 30 metres without a new place on its route, so the tracker's intersection is outdated and is released.</summary>
    RepathReason ReleaseStaleIntersection(RepathReason reason)
    {
        // Set before anything else, so this runs once per stale stretch even if the following
        // search fails.
        _staleFailsafeArmed = true;
        if (_tracker.IsPmeActive || _tracker.IsLatched || reason == RepathReason.PlannedManeuverEliminated) _tracker.ReleasePmeBlocked();
        else _tracker.ClearIntersectionForOrdinaryRecovery();
        if (!_tracker.location.IsValid)
        {
            // An attempt recorded without a valid place would demand another seed edge or route
            // version, so it is dropped to let the next search through. An attempt recorded with a
            // valid place keeps its progress rule.
            if (!_hasRecoveryAttempt || _recoveryAttempt.unlocalized) ClearRecoveryAttempt();
            _tracker.InvalidateRouteLocationForOrdinaryRecovery(_worldPosition);
        }
        // These two reasons survive because FollowEndOfNewRoute treats them differently: they
        // never move the frozen destination.
        return reason is RepathReason.ReverseReset or RepathReason.TailEditFailed ? reason : RepathReason.Deviation;
    }

    /// <summary>
    /// A new valid place restarts the count at zero. An unchanged or invalid place adds the frame's
    /// driven distance, but only while recovering; outside recovery an invalid place clears the
    /// count and an unchanged one leaves it alone.
    /// </summary>
    void UpdateRouteLocationStaleness(Vector3 previousWorldPosition, bool recovering)
    {
        var place = _tracker.location.ToEdgeLocation();
        // The comparison is with the stored place, not with the previous frame: from s 10.00,
        // moving to 10.04 counts as unchanged, and moving on to 10.06 counts as new.
        bool isUnchanged = _hasObservedRouteLocation && place.edgeId == _observedRouteLocation.edgeId
            && MathF.Abs(place.s - _observedRouteLocation.s) <= SamePlaceWhileStale;
        if (place.IsValid && !isUnchanged) (_observedRouteLocation, _hasObservedRouteLocation, _routeLocationStaleTravelDistance) = (place, true, 0);
        else if (recovering)
        {
            float stale = _routeLocationStaleTravelDistance += Vector3.Distance(_worldPosition, previousWorldPosition);
            _metrics.maximumRouteLocationStalenessMeters = MathF.Max(_metrics.maximumRouteLocationStalenessMeters, stale);
            // Waiting for an eliminated maneuver, or after a rejected detour, does not count
            // towards this second maximum.
            if (_status.Reason != RepathReason.PlannedManeuverEliminated && !_recoveryAttempt.rejectedByNearTap)
                _metrics.needsRepathMaximumStaleMeters = MathF.Max(_metrics.needsRepathMaximumStaleMeters, stale);
        }
        else if (!place.IsValid) ResetRouteLocationStaleness();
    }

    void ResetRouteLocationStaleness() => (_routeLocationStaleTravelDistance, _hasObservedRouteLocation) = (0, false);

    // ---- back onto the existing route

    bool TryReanchorCurrentPose()
    {
        // With the planned maneuver gone the old route can't be driven, so returning to it would
        // be wrong even if the car stands on it.
        if (_tracker.IsPmeActive || _status.Reason == RepathReason.PlannedManeuverEliminated) return false;
        if (!_tracker.TryProjectOntoRetainedRoute(_network, _route, _worldPosition, maximumHeightDifference, completionTolerance, OffRouteEvidenceMeters,
                out int step, out var projection)) return false;
        // Read before the tracker is moved and handed back afterwards, so that the drawn line's
        // distance carries on over the jump.
        float visualDistance = VisualRouteDistance;
        if (!_tracker.TryApplyRetainedRouteProjection(_network, step, projection, _worldPosition, _network.corridorExitMargin)) return false;
        SetVisualRouteOrigin(visualDistance);
        ClearRecoveryAttempt();
        // The steps are the same, but the ribbon key and the follow hint are cached by version and
        // have to be worked out again.
        _version++;
        _staleFailsafeArmed = false;
        return true;
    }

    // ---- a new search, if it can succeed

    RepathReason ResolveOrdinaryRecoveryReason(RepathReason reason) =>
        reason == RepathReason.PlannedManeuverEliminated && (_tracker.IsReleasedBlocked || _pmeEpisodeSearchCount >= MostPmeSearches)
            ? RepathReason.Deviation : reason;

    /// <summary>
    /// Returns true only with a route in place. A false result may mean no start, a closed gate or
    /// a failed search, and only a search that really ran is remembered.
    /// </summary>
    bool TryAutoRepath(RepathReason reason)
    {
        reason = ResolveOrdinaryRecoveryReason(reason);
        // Resolving the starts fills _startCandidates, from which the seed below and the search
        // itself read, so it has to come first.
        if (!autoRepath || !TryResolveRepathStarts(reason, out var source)) return false;
        var seed = _startCandidates.items[0];
        InvalidatePlaceWhenOrdinarySeedBandDiffers(reason, seed);
        bool isAllowed = EvaluateAutoRepathGate(seed, out string gate);
        // A refusal is logged when its gate label changes, not on each frame that it lasts.
        if (isAllowed || gate != _recoveryAttempt.lastDeniedGate)
            NavLog.AutoRepathAttempt(isAllowed, reason, gate, seed.location, QuantizeRecoverySeedS(seed.location.s), _recoveryAttempt.deniedCount);
        if (!isAllowed)
        {
            _recoveryAttempt.deniedCount++;
            _recoveryAttempt.lastDeniedGate = gate;
            LogSuppressedAutoRepath(reason, seed, source);
            return false;
        }
        if (TryRecover(reason, source, out var result))
        {
            ForgetRecovery();
            return true;
        }
        // Failures before the search, such as a missing destination, leave no record, so the gate
        // does not block the next try.
        if (result.ranSearch) RememberFailure(result);
        return false;
    }

    void RememberFailure(in RecoverySearchResult result)
    {
        // Without a place on the route, the failure is tied to the seed itself: repeating the
        // search from the same edge on the same route version is refused.
        bool isUnlocalized = result.retryPolicy == RecoveryRetryPolicy.Identity && !_tracker.location.IsValid;
        // The new record starts with no denials and no suppression logged. Only the unlocalized
        // count is carried over, read from the old record before it is replaced.
        _recoveryAttempt = new()
        {
            directedRoadBandId = GetDirectedRoadBandId(result.seed.location.edgeId),
            worldPosition = _worldPosition,
            tangent = result.seed.tangent,
            unlocalized = isUnlocalized,
            burnedBySemanticEqual = _lastRepathWasSemanticEqual,
            retryPolicy = result.retryPolicy,
            seedEdgeId = result.seed.location.edgeId,
            seedSBucket = QuantizeRecoverySeedS(result.seed.location.s),
            routeRevision = _version,
            unlocalizedRecordCount = _recoveryAttempt.unlocalizedRecordCount + (isUnlocalized ? 1 : 0),
            rejectedByNearTap = result.rejectedByNearTap,
        };
        _hasRecoveryAttempt = true;
        if (isUnlocalized) NavLog.UnlocalizedRepathSeedRecorded(_recoveryAttempt);
    }

    /// <summary>If the car is on a different road than the tracker remembers, the remembered place is discarded.</summary>
    void InvalidatePlaceWhenOrdinarySeedBandDiffers(RepathReason reason, in NavSnapResult seed)
    {
        int seedBand = GetDirectedRoadBandId(seed.location.edgeId), band = GetDirectedRoadBandId(_tracker.location.edgeId);
        // Ids of zero or less mean that no band is known, which is no proof of a different road.
        // An eliminated maneuver keeps its place because its search starts from the tracker's
        // connector.
        if (reason == RepathReason.PlannedManeuverEliminated || seedBand <= 0 || band <= 0 || seedBand == band) return;
        _tracker.InvalidateRouteLocationForOrdinaryRecovery(_worldPosition);
        _bandMismatchPlaceInvalidated = true;
    }

    public bool ShouldAttemptAutoRepath(in NavSnapResult start) => EvaluateAutoRepathGate(start, out _);

    /// <summary>
    /// Decides whether a search could end differently from the last failed one. The label tells the
    /// log which rule decided; when both the edge and the version differ, the edge is named.
    /// </summary>
    bool EvaluateAutoRepathGate(in NavSnapResult start, out string gate)
    {
        gate = "no-attempt";
        if (!_hasRecoveryAttempt) return true;
        // Metres driven along the same edge do not reopen the gate here: the seed has to lie on
        // another edge, or the route has to have a new version.
        if (_recoveryAttempt.burnedBySemanticEqual || _recoveryAttempt.unlocalized)
        {
            bool isSameSeed = start.location.edgeId == _recoveryAttempt.seedEdgeId, isNewRoute = _version != _recoveryAttempt.routeRevision;
            gate = !isSameSeed ? "seed-edge" : isNewRoute ? "rev" : "unlocalized-same";
            return !isSameSeed || isNewRoute;
        }
        bool hasProgress = HasRecoveryProgress(GetDirectedRoadBandId(start.location.edgeId), _worldPosition, _recoveryAttempt.directedRoadBandId,
            _recoveryAttempt.worldPosition, _recoveryAttempt.tangent, _network.endpointPreferenceRadius);
        gate = hasProgress ? "progress" : "progress-same";
        return hasProgress;
    }

    /// <summary>
    /// Progress is a change between two known bands, or movement along the old tangent. With a
    /// threshold of 5 and a tangent along X, moving by (6, 0, 3) gives 6 and passes; moving by (0,
    /// 0, 20) gives 0 and does not.
    /// </summary>
    public static bool HasRecoveryProgress(int directedRoadBandId, Vector3 worldPosition, int previousDirectedRoadBandId, Vector3 previousWorldPosition,
        Vector3 previousTangent, float progressThreshold) =>
        directedRoadBandId != previousDirectedRoadBandId && directedRoadBandId >= 1 && previousDirectedRoadBandId >= 1
        || Vector3.Dot(worldPosition - previousWorldPosition, previousTangent) >= progressThreshold;

    /// <summary>
    /// Numbers stretches of an edge, each one radius long: with a radius of 5, s 12 falls in bucket
    /// 2. A radius near zero puts everything in bucket 0 and avoids the division.
    /// </summary>
    int QuantizeRecoverySeedS(float s) => _network.endpointPreferenceRadius <= 0.001f ? 0 : Maths.FloorToInt(s / _network.endpointPreferenceRadius);

    void LogSuppressedAutoRepath(RepathReason reason, in NavSnapResult recoveryStart, RecoveryStartSource source)
    {
        // The flag lives in the attempt, so the metric counts suppressed attempts rather than
        // frames, and a newly recorded failure is reported again.
        if (_recoveryAttempt.suppressionLogged) return;
        _recoveryAttempt.suppressionLogged = true;
        _metrics.recoverySuppressedCount++;
        if (_recoveryAttempt.unlocalized)
            NavLog.UnlocalizedRepathSuppressed(recoveryStart.location.edgeId, QuantizeRecoverySeedS(recoveryStart.location.s), _recoveryAttempt);
        if (_recoveryAttempt.unlocalized || !NavLog.LogsEnabled) return;
        // This snap serves the log alone, which is why it comes after the check for enabled logs.
        bool isPhysical = TrySnapToRoad(HeadingDifferenceGateDegrees, out var physical)
            && NavQuery.IsPhysicalRoadBandEdge(_network.edges[physical.location.edgeId]);
        NavLog.AutoRepathSuppressed(_network, reason, _tracker.location.ToEdgeLocation(), recoveryStart, physical, isPhysical, source, _worldPosition);
    }

    // ---- the search

    bool TryRecover(RepathReason reason, RecoveryStartSource source, out RecoverySearchResult result)
    {
        // On the second search the result is replaced, so the caller remembers the ordinary
        // failure. If that search can't begin, the first result stands.
        result = RunRecoverySearch(reason, source);
        if (result.recovered || reason != RepathReason.PlannedManeuverEliminated) return result.recovered;
        if (!TryBeginOrdinaryPmeRecovery(out source)) return false;
        result = RunRecoverySearch(RepathReason.Deviation, source);
        return result.recovered;
    }

    RecoverySearchResult RunRecoverySearch(RepathReason reason, RecoveryStartSource source)
    {
        // The seed goes into the result so that RememberFailure can record where the search
        // started.
        var seed = _startCandidates.items[0];
        bool isRecovered = RepathFromResolvedStart(reason, source, out bool ranSearch, out var retryPolicy, out bool rejectedByNearTap);
        return new(isRecovered, ranSearch, retryPolicy, seed, rejectedByNearTap);
    }

    /// <summary>No route leads through the other maneuvers: releases the intersection and searches as anywhere else.</summary>
    bool TryBeginOrdinaryPmeRecovery(out RecoveryStartSource source)
    {
        source = RecoveryStartSource.EndpointFallback;
        // The fallback takes one search from the same budget: normally the limited search raises
        // the count from 0 to 1 and this raises it to 2. If nothing is left, the intersection is
        // still released, but the search waits for a later frame.
        bool hasSearched = !TryBeginPmeEpisodeSearch();
        _tracker.ReleasePmeBlocked();
        _tracker.InvalidateRouteLocationForOrdinaryRecovery(_worldPosition);
        ClearRecoveryAttempt();
        // The starts must be resolved again, because the earlier one was the connector inside the
        // intersection, which the release has given up.
        if (!hasSearched && TryResolveRepathStarts(RepathReason.Deviation, out source)) return true;
        _status = NavStatus.Repath(RepathReason.Deviation);
        return false;
    }

    bool TryBeginPmeEpisodeSearch()
    {
        if (_pmeEpisodeSearchCount >= MostPmeSearches) return false;
        _pmeEpisodeSearchCount++;
        NavLog.PmeEpisodeSearchBound(_pmeEpisodeSearchCount, _tracker.episodeKey);
        return true;
    }

    /// <summary>
    /// Order matters here: preconditions, search, checks on the candidate, exchange, then
    /// installation in the tracker. Until the exchange, _route is untouched, so any rejection
    /// leaves the old route as it was.
    /// </summary>
    bool RepathFromResolvedStart(RepathReason reason, RecoveryStartSource startSource, out bool ranSearch, out RecoveryRetryPolicy retryPolicy,
        out bool rejectedByNearTap)
    {
        (ranSearch, retryPolicy, rejectedByNearTap) = (false, RecoveryRetryPolicy.Identity, false);
        _lastRepathWasSemanticEqual = false;
        bool isPme = reason == RepathReason.PlannedManeuverEliminated;
        if (!_hasDestination) return false;
        // A search through the surviving maneuvers makes sense only while the car occupies a
        // connector that still leads to one of them.
        if (isPme && !_tracker.TryGetSurvivingOccupiedConnectorLocation(_network, out _))
        {
            NavLog.PmeSeedAnomaly(_tracker);
            return false;
        }

        float visualDistance = VisualRouteDistance;
        // The frozen place stands in as the single end when there are no destination candidates.
        bool usesFrozen = _hasFrozenDestination && _destinationCandidates.count == 0;
        var (ends, endCount) = usesFrozen ? (_frozenDestinationCandidate, 1) : (_destinationCandidates.items, _destinationCandidates.count);
        // The budget is charged just before the search. Returning here leaves ranSearch false, so
        // a spent budget is not recorded as a failed search.
        if (isPme && (_tracker.IsReleasedBlocked || !TryBeginPmeEpisodeSearch())) return false;

        ranSearch = true;
        // An eliminated maneuver restricts the search to its ingress and the surviving maneuvers;
        // otherwise -1 and a mask with all bits set are passed.
        if (!NavQuery.TryFindRoute(_network, _startCandidates.items, _startCandidates.count, ends, endCount, _scratch, _candidateRoute,
                isPme ? _tracker.ingressIndex : -1, isPme ? _tracker.survivorMask : uint.MaxValue)) return Reject(reason);
        if (isPme && !_tracker.CanInstallPlannedRoute(_network, _candidateRoute))
        {
            NavLog.RepathInstallRejected(reason, _tracker.location.ToEdgeLocation(), _tracker.plannedManeuverIndex, _tracker.survivorMask);
            return Reject(reason);
        }

        var installed = ResolveInstalledStart(_candidateRoute);
        if (!isPme && !IsAcceptableOrdinaryRecoveryInstall(installed))
        {
            // Progress keeps RememberFailure from marking the attempt as unlocalized, so driving
            // on along the same edge can reopen the gate.
            retryPolicy = RecoveryRetryPolicy.Progress;
            NavLog.RecoveryStartRejected(_network, reason, installed);
            MaybeLogRecoveryCandidates(installed, accepted: false);
            return Reject(reason);
        }
        // Compared before the detour check, so finding the current route again leads to a
        // projection attempt and is not rejected for its length.
        if (RoutesAreSemanticallyEqual(_route, _candidateRoute)) return StayOnSameRoute(reason);
        if (!isPme && !IsHonestNearTapRemain(_candidateRoute.totalDistance))
        {
            (retryPolicy, rejectedByNearTap) = (RecoveryRetryPolicy.Progress, true);
            NavLog.NearTapLoopRejected(reason, _candidateRoute.totalDistance, TapHorizontalDistance());
            return Reject(reason);
        }

        (_route, _candidateRoute) = (_candidateRoute, _route);
        // _route is already the new route here, and the old one has become the buffer for the next
        // search.
        FollowEndOfNewRoute(reason, startSource, installed, ends, endCount);
        if (isPme) InstallThroughSurvivor(installed);
        else InstallFrom(installed);
        // Has to follow the installation, which sets the tracker's place on the new route, so that
        // the visual distance read before the exchange is kept.
        SetVisualRouteOrigin(visualDistance);
        if (_isMovingDestination) _movingDestinationLocation = FindDestinationLocation(_route.steps[_route.stepCount - 1]);
        _version++;
        _metrics.repathCount++;
        NavLog.Repath(_network, _version, reason, _lastRepathReason, (float)Clock.SinceStart - _lastRepathTime, visualDistance - _lastRepathVisualDistance,
            installed, _startCandidates.count, startSource, _destination);
        MaybeLogRecoveryCandidates(installed, accepted: true);
        (_lastRepathReason, _lastRepathTime, _lastRepathVisualDistance) = (reason, (float)Clock.SinceStart, visualDistance);
        (_status, _justRepathed) = (NavStatus.Following, true);
        return true;
    }

    /// <summary>
    /// Returns false so that callers can return it directly. It counts candidates refused after a
    /// search, as well as searches without a result.
    /// </summary>
    bool Reject(RepathReason reason)
    {
        _status = NavStatus.Repath(reason);
        _metrics.recoveryRejectedCount++;
        return false;
    }

    /// <summary>
    /// A new search can't help when it finds the same route, so the car has to be projected onto
    /// it. For an eliminated maneuver the status is left alone, since TryRecover goes on with the
    /// ordinary search.
    /// </summary>
    bool StayOnSameRoute(RepathReason reason)
    {
        _lastRepathWasSemanticEqual = true;
        _metrics.semanticEqualCount++;
        bool isBack = TryReanchorCurrentPose();
        if (isBack) _status = NavStatus.Following;
        else if (reason != RepathReason.PlannedManeuverEliminated) _status = NavStatus.Repath(reason);
        return isBack;
    }

    /// <summary>Keeps the destination's place on the network, unless the car is on a road that leads to another one of its candidates.</summary>
    void FollowEndOfNewRoute(RepathReason reason, RecoveryStartSource startSource, in NavSnapResult installed, NavSnapResult[] ends, int endCount)
    {
        var endpoint = FindDestinationEndpoint(_route, ends, endCount);
        // The first route decides the destination's place; later routes are compared with it.
        if (!_hasFrozenDestination)
        {
            SetFrozenDestination(endpoint);
            return;
        }
        bool startsFromRoad = reason is not (RepathReason.ReverseReset or RepathReason.TailEditFailed)
            && startSource == RecoveryStartSource.RoadOccupancy && IsSafeOnRouteRecoveryStart(installed);
        var frozen = _frozenDestinationCandidate[0].location;
        if (endpoint.location.edgeId == frozen.edgeId && MathF.Abs(endpoint.location.s - frozen.s) <= SamePlace) return;
        // The route may end at another candidate, but without a start on the road that is merely
        // logged and the frozen place stays.
        if (!startsFromRoad)
        {
            NavLog.DestinationRoutedToClusterMember(reason.ToString(), startSource.ToString(), frozen, endpoint.location);
            return;
        }
        NavLog.DestinationEndpointMigrated(reason.ToString(), startSource.ToString(), frozen, endpoint.location);
        SetFrozenDestination(endpoint);
        _lastDestMigrateBandId = 0;
    }

    void InstallFrom(in NavSnapResult installed)
    {
        // The watch is checked against the new start before it is cleared below.
        ObservePmeFalsePositiveHit(installed.location);
        _tracker.Initialize(_network, _route, installed, _worldPosition, _network.corridorExitMargin, clearPmeEpisode: false);
        ClearPmeFalsePositiveArm();
        ClearRibbonSticky();
    }

    void InstallThroughSurvivor(in NavSnapResult installed)
    {
        // Taken before the tracker accepts the new route, because the watch below needs the key of
        // the maneuver that was eliminated.
        var eliminated = _tracker.episodeKey;
        _tracker.OnRouteReplaced(_network, _route, installed.location.edgeId);
        // The car still has to reach the start if it is outside the corridor or further past it
        // lengthwise than the exit margin.
        bool isApproach = !IsInsideCorridor(installed) || RouteTracker.LongitudinalOverhang(installed, _worldPosition) > _network.corridorExitMargin;
        _tracker.ApplyPmeSurvivorInstall(_network, _route, installed, _worldPosition, _network.corridorExitMargin, isApproach);
        ArmPmeFalsePositiveWatch(eliminated.IntersectionId, eliminated.IngressIndex, eliminated.PlannedManeuverIndex);
        _pmeEpisodeSearchCount = 0;
    }

    /// <summary>True if both lead the same way. Only the start may have moved along with the car.</summary>
    public static bool RoutesAreSemanticallyEqual(NavRoute current, NavRoute candidate)
    {
        if (current.stepCount != candidate.stepCount) return false;
        for (int i = 0; i < current.stepCount; i++)
        {
            ref readonly var a = ref current.steps[i];
            ref readonly var b = ref candidate.steps[i];
            // The first step's enterS is left out: entering the same edge at 12 or at 30 still
            // gives equal routes. Lane offsets are not compared at all.
            if (a.edgeId != b.edgeId || !Maths.Approximately(a.exitS, b.exitS) || i > 0 && !Maths.Approximately(a.enterS, b.enterS)) return false;
        }
        return true;
    }

    /// <summary>False for a long detour to a destination that is close by.</summary>
    bool IsHonestNearTapRemain(float remain) => !_hasDestination || remain <= MathF.Max(MostDetour * TapHorizontalDistance(), LeastNearTapLimit);

    float TapHorizontalDistance() => RouteTracker.HorizontalDistance(_worldPosition, DestinationWorldPosition);
}
