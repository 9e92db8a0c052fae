/*
 * Measures how well the tracker follows the drive, mostly by comparing each frame with the one
 * before. Follow calls LookBefore ahead of the tracker's update and the other methods after it,
 * ending with UpdateLocalizationMetrics, which stores this frame's values for the next comparison.
 * Episodes of suspicion or of a needed route are opened, extended and closed as the tracker's
 * state changes. Some methods also write state used outside the statistics: UpdateDriveAssociation
 * sets the displayed route distance, and ForgetFrames clears values that steer the approach and
 * the astray check.
 */
using System.Numerics;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.Following;

// statistics about the drive; they do not influence it
public sealed partial class RouteFollower
{
    /// <summary>
    /// Sizes of the watch arrays below, also passed as limits to the methods that fill them.
    /// </summary>
    const int MostWatchedEdges = 16, MostWatchedBands = 8;

    RouteDriveMetrics _metrics;
    /// <summary>
    /// Longest suspect travel distance seen in the current episode; added to the metrics when the
    /// episode ends.
    /// </summary>
    float _suspectEpisodePeakMeters;
    /// <summary>
    /// Only an episode that began on the route can count as reassociated when it ends well.
    /// </summary>
    bool _suspectEpisodeBeganOnRoute;
    /// <summary>
    /// Metres and seconds of the current episode alone; the totals in the metrics run on across
    /// episodes.
    /// </summary>
    float _needsRepathEpisodeMeters, _needsRepathEpisodeSeconds;
    bool _wasNeedsRepath;

    // values of the previous frame
    float _previousRemainingDistance;
    /// <summary>
    /// Route versions and edge of the last frame. Comparisons are made only within one version,
    /// because a changed route may rightly change the edge and the remaining distance.
    /// </summary>
    int _previousRemainRouteRevision, _previousRouteVersionForEdgeFlip, _previousFrameEdgeId;
    bool _hasPreviousFrameEdge;

    // edges that only an eliminated maneuver uses: if the car drives on them, the maneuver was eliminated too early
    readonly int[] _pmeFpArmedEdges = new int[MostWatchedEdges], _pmeFpArmedBands = new int[MostWatchedBands];
    /// <summary>
    /// An intersection id of -1 means that nothing is watched. Array entries beyond the two counts
    /// are leftovers.
    /// </summary>
    int _pmeFpArmIntersectionId = -1, _pmeFpArmedCount, _pmeFpArmedBandCount;

    public RouteDriveMetrics DriveMetrics => _metrics;
    public int VisualSpeedViolationCount { get; private set; }
    public int ShortNeedsRepathCount { get; private set; }

    /// <summary>
    /// Also drops the frame history, so that the first frame of a new drive is not compared with
    /// the last one of the old.
    /// </summary>
    public void ResetDriveMetrics()
    {
        _metrics = default;
        // These two are not part of the metrics struct and need a reset of their own.
        VisualSpeedViolationCount = ShortNeedsRepathCount = 0;
        ForgetFrames();
    }

    /// <summary>
    /// Leaves the collected metrics alone and clears only what links one frame to the next. That
    /// includes the retained distances and the travel sums of the approach and astray checks, which
    /// start again from 0.
    /// </summary>
    void ForgetFrames()
    {
        ClearPmeFalsePositiveArm();
        ResetRouteLocationStaleness();
        (_needsRepathEpisodeMeters, _needsRepathEpisodeSeconds, _wasNeedsRepath, _staleFailsafeArmed) = (0, 0, false, false);
        (_retainedRemainingDistance, _retainedVisualRouteDistance, _hasPublishedLocalizationFrame, _previousRemainingDistance) = (0, 0, false, 0);
        // With -1 here, the next frame fails the version comparisons and only records its values.
        _previousRemainRouteRevision = _previousRouteVersionForEdgeFlip = _previousFrameEdgeId = -1;
        (_hasPreviousFrameEdge, _pmeEpisodeSearchCount, _approachTravelSinceResolve, _astrayTravel) = (false, 0, 0, 0);
        _lastApproachRefuseLoggedAccess = float.NegativeInfinity;
        ClearRibbonSticky();
    }

    // ---- while a new route is needed

    void UpdateNeedsRepathMetrics(bool needsRepath, Vector3 previousWorldPosition, float deltaTime)
    {
        if (!needsRepath)
        {
            // Only driving time counts, so a single moving frame of 0.016 s is a short episode,
            // and so is one spent at rest.
            if (_wasNeedsRepath && _needsRepathEpisodeSeconds < ShortestEpisode) ShortNeedsRepathCount++;
            (_wasNeedsRepath, _needsRepathEpisodeMeters, _needsRepathEpisodeSeconds) = (false, 0, 0);
            return;
        }
        if (!_wasNeedsRepath)
        {
            (_wasNeedsRepath, _needsRepathEpisodeMeters, _needsRepathEpisodeSeconds) = (true, 0, 0);
            _metrics.needsRepathEpisodeCount++;
        }
        // The limit is per frame: at 60 frames per second, 0.05 m is 3 m/s, and slower driving
        // adds metres but no seconds. A negative frame time counts as 0.
        float moved = Vector3.Distance(_worldPosition, previousWorldPosition), seconds = moved > 0.05f ? MathF.Max(deltaTime, 0) : 0; // time at rest is ignored
        _needsRepathEpisodeMeters += moved;
        _needsRepathEpisodeSeconds += seconds;
        _metrics.needsRepathTotalMeters += moved;
        _metrics.needsRepathTotalSeconds += seconds;
        // Raised in every frame rather than at the end, so an episode still running is already
        // included.
        _metrics.needsRepathMaximumMeters = MathF.Max(_metrics.needsRepathMaximumMeters, _needsRepathEpisodeMeters);
        _metrics.needsRepathMaximumSeconds = MathF.Max(_metrics.needsRepathMaximumSeconds, _needsRepathEpisodeSeconds);
    }

    /// <summary>
    /// Closes the episode in the frame in which a new route is found, without waiting for the next
    /// update. Clearing the flag keeps UpdateNeedsRepathMetrics from counting the same episode as
    /// short again.
    /// </summary>
    void EndNeedsRepathEpisode()
    {
        if (_wasNeedsRepath && _needsRepathEpisodeSeconds < ShortestEpisode) ShortNeedsRepathCount++;
        ResetRouteLocationStaleness();
        (_wasNeedsRepath, _needsRepathEpisodeMeters, _needsRepathEpisodeSeconds) = (false, 0, 0);
    }

    // ---- suspicion that the car has left its route

    /// <summary>The tracker's state before its update.</summary>
    readonly record struct TrackerBefore(RouteAssociationState Association, bool WasLatched, NavIntersectionManeuver? Maneuver);

    /// <summary>
    /// Call this before the tracker's update, which may release the latch. The maneuver is kept
    /// only while latched and is needed later to tell whether the car was still inside it.
    /// </summary>
    TrackerBefore LookBefore() =>
        new(_tracker.associationState, _tracker.IsLatched, _tracker.IsLatched && TryGetPlannedManeuver(out var planned) ? planned : null);

    /// <summary>
    /// Compares the association before and after the update: entering suspicion opens an episode,
    /// staying extends it, and leaving closes it as escalated or resolved.
    /// </summary>
    void UpdateDriveAssociation(in TrackerBefore before, float previousVisualDistance)
    {
        bool wasSuspect = before.Association == RouteAssociationState.Suspect;
        if (_tracker.associationState == RouteAssociationState.Suspect)
        {
            if (!wasSuspect)
            {
                (_suspectEpisodePeakMeters, _suspectEpisodeBeganOnRoute) = (0, before.Association == RouteAssociationState.OnRoute);
                _metrics.suspectEntryCount++;
                // Keeps the displayed distance from before the update, as the tracker's new place
                // is in doubt.
                _retainedVisualRouteDistance = previousVisualDistance;
            }
            _suspectEpisodePeakMeters = MathF.Max(_suspectEpisodePeakMeters, _tracker.suspectTravelDistance);
            return;
        }
        if (!wasSuspect) return;

        // Counts every episode that ends, escalated ones included, so it is also the right divisor
        // for the average length.
        _metrics.suspectResolvedCount++;
        if (_tracker.associationState == RouteAssociationState.OffRoute)
        {
            _metrics.suspectEscalatedCount++;
            // Must run before the peak is cleared below, because the classification logs it.
            CountEscalation(ClassifySuspectEscalation(before));
            if (IsFrameOnOtherEdgeThanItsStep()) _metrics.disagreementCount++;
        }
        else if (_suspectEpisodeBeganOnRoute) _metrics.suspectReassociatedCount++;
        _metrics.suspectLastResolvedMeters = _suspectEpisodePeakMeters;
        _metrics.suspectResolvedTotalMeters += _suspectEpisodePeakMeters;
        _metrics.suspectResolvedMaxMeters = MathF.Max(_metrics.suspectResolvedMaxMeters, _suspectEpisodePeakMeters);
        _suspectEpisodePeakMeters = 0;
        // The display goes on from the distance it had before the update, not from the tracker's
        // new place.
        SetVisualRouteOrigin(previousVisualDistance);
    }

    /// <summary>
    /// The step index may be negative or beyond the route, so it is checked before use. If step 3
    /// uses edge 12 and the frame reports edge 15, they disagree.
    /// </summary>
    bool IsFrameOnOtherEdgeThanItsStep()
    {
        var frame = _tracker.frame;
        return frame.HasAnswer && frame.routeStepIndex >= 0 && frame.routeStepIndex < _route.stepCount
            && _route.steps[frame.routeStepIndex].edgeId != frame.location.edgeId;
    }

    /// <summary>Classifies why the route was lost: the car really left it, or the tracker made a mistake.</summary>
    SuspectEscalation ClassifySuspectEscalation(in TrackerBefore before)
    {
        const float farBeside = 8, near = 15, sameWay = 25; // metres, metres, degrees
        // A negative distance means that no nearest place was found; the checks below rely on
        // this.
        NavLog.ProbeSuspectEscalationNearest(_network, _route, _tracker.routeStepIndex, _worldPosition, _heading, maximumHeightDifference,
            _network.corridorExitMargin, out float distance, out float pastBand, out float headingDelta, out var nearest);
        // Projects the car onto the retained route once more. A hit means that the route was still
        // within reach although the update lost it.
        bool isHit = _tracker.TryProjectOntoRetainedRoute(_network, _route, _worldPosition,
            maximumHeightDifference, completionTolerance, OffRouteEvidenceMeters, out _, out _);
        string refusal = isHit ? "retainedHitUpdateMiss" : "noRetainedHit";
        var bucket = Bucket(before);
        NavLog.SuspectEscalationBucket(_network, bucket, refusal, distance < 0 ? new() { location = EdgeLocation.Invalid } : nearest,
            distance, pastBand, headingDelta);
        NavLog.SuspectEscalationAttribution(_network, _route, _tracker.location.ToEdgeLocation(), _tracker.routeStepIndex, _suspectEpisodePeakMeters,
            _worldPosition, _heading, maximumHeightDifference, refusal);
        return bucket;

        // The first match wins, so the order matters: a reversed heading outranks a hit, and a hit
        // outranks every explanation by position.
        SuspectEscalation Bucket(in TrackerBefore before)
        {
            if (headingDelta >= RouteTracker.UnlatchedReverseHeadingDegrees) return SuspectEscalation.Reverse;
            if (isHit) return SuspectEscalation.WindowMiss;
            if (distance >= 0 && RouteTracker.IsEndpointClampSnap(_network, nearest)) return SuspectEscalation.EndpointClamp;
            // For a car that was latched and is less than 8 m past the band, the planned maneuver
            // decides. Still inside it, the loss is put down to the tracker; outside it, or with
            // no maneuver known, the car really left.
            if (pastBand < farBeside && before.WasLatched)
                return before.Maneuver is { } maneuver && RouteTracker.IsInsideManeuver(_network, maneuver, _worldPosition, maximumHeightDifference,
                    _network.corridorExitMargin, out _, out _, out _, out _) ? SuspectEscalation.InJunction : SuspectEscalation.InJunctionTruePositive;
            // Reached close to the band only if the car was not latched. At 10 m distance, 3 m
            // past the band and 20 degrees off, this is a soft shoulder; at 16 m it is Other.
            return headingDelta is >= 0 and < sameWay && distance is >= 0 and < near && pastBand < farBeside
                ? SuspectEscalation.SoftShoulder : SuspectEscalation.Other;
        }
    }

    /// <summary>
    /// Not the only source of the reverse count: Follow also raises it when the tracker reports a
    /// reverse reset.
    /// </summary>
    void CountEscalation(SuspectEscalation bucket)
    {
        switch (bucket)
        {
            case SuspectEscalation.Reverse: _metrics.escalationReverse++; break;
            case SuspectEscalation.WindowMiss: _metrics.escalationWindowMiss++; break;
            case SuspectEscalation.EndpointClamp: _metrics.escalationEndpointClamp++; break;
            case SuspectEscalation.InJunction: _metrics.escalationInJunction++; break;
            case SuspectEscalation.InJunctionTruePositive: _metrics.escalationInJunctionTruePositive++; break;
            case SuspectEscalation.SoftShoulder: _metrics.escalationSoftShoulder++; break;
            default: _metrics.escalationOther++; break;
        }
    }

    /// <summary>Warns if the tracker sees the car on its route although it is far beside the lanes.</summary>
    void WarnBesideCorridor()
    {
        var frame = _tracker.frame;
        if (frame.kind != LocalizationKind.RouteStep || frame.laterallyInsideCorridor || _tracker.isApproachingRoute) return;
        var corridor = NavQuery.SampleCorridor(_network, frame.location.ToEdgeLocation());
        // The wider side sets the limit for both: a corridor from -3 to 5 with a margin of 1 warns
        // beyond 6 m on either side.
        float halfWidth = MathF.Max(MathF.Abs(corridor.X), MathF.Abs(corridor.Y)), margin = _network.corridorExitMargin;
        if (MathF.Abs(frame.tRaw) > halfWidth + margin)
            NavLog.OnRouteCorridorViolation(frame.location.ToEdgeLocation() with { t = frame.tRaw }, halfWidth, margin);
    }

    // ---- a start far from the car, and the other candidates

    void MaybeLogRecoveryCandidates(in NavSnapResult selected, bool accepted)
    {
        // The searches below serve only the log, so they are skipped when the selection is not
        // worth it.
        if (!NavLog.IsWorthProbing(_network, selected)) return;
        var probes = new NavSnapResult[4];
        int count = 0;
        // The first start candidate gets a slot before the searches can fill the array; the others
        // take what is left at the end.
        if (_startCandidates.count > 0) TryAddRecoveryProbe(probes, ref count, _startCandidates.items[0]);
        foreach (var alternate in (ReadOnlySpan<NavEdgeFlags>)[NavEdgeFlags.None, NavEdgeFlags.Entry | NavEdgeFlags.Exit])
            if (NavQuery.TrySnapNearby(_network, _worldPosition, _heading, _network.endpointPreferenceRadius, maximumHeightDifference,
                    HeadingDifferenceGateDegrees, out var road, NavEdgeFlags.Road, alternate, NavEdgeFlags.Internal))
                TryAddRecoveryProbe(probes, ref count, road);
        for (int i = 1; i < _startCandidates.count; i++) TryAddRecoveryProbe(probes, ref count, _startCandidates.items[i]);
        NavLog.RecoveryCandidateProbe(_network, selected, accepted, _heading, probes.AsSpan(0, count));
    }

    /// <summary>
    /// Drops a candidate without notice if the array is full, its location is invalid or its edge
    /// is already listed, so each edge appears once.
    /// </summary>
    static void TryAddRecoveryProbe(NavSnapResult[] scratch, ref int count, in NavSnapResult candidate)
    {
        if (count == scratch.Length || !candidate.location.IsValid) return;
        for (int i = 0; i < count; i++)
            if (scratch[i].location.edgeId == candidate.location.edgeId) return;
        scratch[count++] = candidate;
    }

    // ---- every frame

    void UpdateLocalizationMetrics(Vector3 previousWorldPosition, NavStatus status)
    {
        // Runs after the route version has been updated for this frame; otherwise a changed route
        // would look like an edge flip or a jump in distance.
        var frame = _tracker.frame;
        if (frame.kind == LocalizationKind.RouteStep && IsFrameOnOtherEdgeThanItsStep()) _metrics.disagreementCount++;
        if (frame.kind == LocalizationKind.None) CountMissingAnswer();
        if (frame.HasAnswer)
        {
            // The limit is 0.5 m per frame, not a standstill: at 60 frames per second a car at 20
            // m/s moves 0.33 m and stays below it.
            if (_hasPreviousFrameEdge && !_justRepathed && frame.location.edgeId != _previousFrameEdgeId && _version == _previousRouteVersionForEdgeFlip
                && Vector3.Distance(_worldPosition, previousWorldPosition) < 0.5f) _metrics.edgeFlipsWhileStationary++;
            (_previousRouteVersionForEdgeFlip, _previousFrameEdgeId, _hasPreviousFrameEdge) = (_version, frame.location.edgeId, true);
        }
        // Reading this property also refreshes the retained distance, unless the presentation is
        // frozen.
        float remaining = RemainingDistance;
        // Growth of up to 1 m is tolerated: from 500 m, 500.8 passes and 501.5 is counted.
        if (!_justRepathed && _previousRemainRouteRevision == _version && status.IsFollowing && frame.HasAnswer && remaining > _previousRemainingDistance + 1)
            _metrics.remainNonMonotoneFrames++;
        (_previousRemainingDistance, _previousRemainRouteRevision) = (remaining, _version);
    }

    void CountMissingAnswer()
    {
        if (HasRoute)
        {
            // A retained distance above 0 means that the display still has a value to show while
            // the car cannot be found.
            if (_retainedRemainingDistance > 0) _metrics.frameNoneHandled++;
            else _metrics.frameNoneUnhandled++;
        }
        if (!_tracker.location.IsValid) return;
        // Sorted by the edge of the last valid location. An edge with several flags counts once,
        // in the order entry, exit, internal; the rest are road.
        var flags = _network.edges[_tracker.location.edgeId].flags;
        if ((flags & NavEdgeFlags.Entry) != 0) _metrics.frameNoneEntry++;
        else if ((flags & NavEdgeFlags.Exit) != 0) _metrics.frameNoneExit++;
        else if ((flags & NavEdgeFlags.Internal) != 0) _metrics.frameNoneInternal++;
        else _metrics.frameNoneRoad++;
    }

    void UpdateMaximumFocusSeparation()
    {
        // Compares only when both the car's place and the line are known. It reads _status, so
        // Finish must assign that first.
        if (!_tracker.location.IsValid || ShouldFreezePresentation() || _status.NeedsRepath
            || !TrySampleVisualRouteDistance(VisualRouteDistance, out var focus)) return;
        float separation = RouteTracker.HorizontalDistance(_worldPosition, focus.worldPosition);
        _metrics.maximumFocusSeparation = MathF.Max(_metrics.maximumFocusSeparation, separation);
        // A frame on the approach can raise both maxima, since the general one does not leave
        // approaches out.
        if (_tracker.isApproachingRoute) _metrics.maximumApproachFocusSeparation = MathF.Max(_metrics.maximumApproachFocusSeparation, separation);
    }

    // ---- was a maneuver given up too early?

    void ClearPmeFalsePositiveArm() => (_pmeFpArmIntersectionId, _pmeFpArmedCount, _pmeFpArmedBandCount) = (-1, 0, 0);

    /// <summary>
    /// Starts watching the edges and bands that belong to the eliminated maneuver alone. The old
    /// watch is cleared first, so even a call with invalid indices ends it.
    /// </summary>
    void ArmPmeFalsePositiveWatch(int intersectionId, int ingressIndex, int elimLocalManeuver)
    {
        ClearPmeFalsePositiveArm();
        if (intersectionId < 0 || elimLocalManeuver < 0 || ingressIndex < 0 || ingressIndex >= _network.intersectionIngresses.Length) return;
        var ingress = _network.intersectionIngresses[ingressIndex];
        _pmeFpArmedCount = RouteTracker.CollectPrivateElimWatchEdges(_network, ingress, elimLocalManeuver, _pmeFpArmedEdges, MostWatchedEdges);
        _pmeFpArmedBandCount = RouteTracker.CollectPrivateElimWatchBands(_network, ingress, elimLocalManeuver, _pmeFpArmedBands, MostWatchedBands);
        // The id is set last and only if there is something to watch, because it alone marks the
        // watch as active.
        if (_pmeFpArmedCount > 0 || _pmeFpArmedBandCount > 0) _pmeFpArmIntersectionId = intersectionId;
    }

    /// <summary>
    /// Once the car is latched to another intersection, the watch has lost its meaning and ends.
    /// </summary>
    void ObservePmeFalsePositiveArm()
    {
        if (_pmeFpArmIntersectionId < 0) return;
        if (_tracker.IsLatched && _tracker.intersectionId != _pmeFpArmIntersectionId) ClearPmeFalsePositiveArm();
        else if (_tracker.location.IsValid) ObservePmeFalsePositiveHit(_tracker.location.ToEdgeLocation());
    }

    /// <summary>
    /// A hit counts once and ends the watch, so one elimination adds at most 1. Reaching another
    /// road, entry or exit edge ends it without counting, and any other edge leaves it running.
    /// </summary>
    void ObservePmeFalsePositiveHit(EdgeLocation place)
    {
        const NavEdgeFlags onRoad = NavEdgeFlags.Road | NavEdgeFlags.Entry | NavEdgeFlags.Exit;
        if (_pmeFpArmIntersectionId < 0 || place.edgeId < 0 || place.edgeId >= _network.edges.Length) return;
        if (RouteTracker.HitsPrivateElimFalsePositive(_network, place.edgeId, _pmeFpArmedEdges, _pmeFpArmedCount, _pmeFpArmedBands, _pmeFpArmedBandCount))
        {
            _metrics.pmeFalsePositiveCount++;
            ClearPmeFalsePositiveArm();
        }
        else if (!IsSurvivorInternalKeepArm(place.edgeId) && (_network.edges[place.edgeId].flags & onRoad) != 0) ClearPmeFalsePositiveArm();
    }

    /// <summary>
    /// True while the car is latched to the watched intersection and drives on the internal
    /// connector of a maneuver that is still possible. Such an edge may also carry a road, entry or
    /// exit flag, which would otherwise end the watch too soon.
    /// </summary>
    bool IsSurvivorInternalKeepArm(int edgeId) =>
        _tracker.IsLatched && _tracker.intersectionId == _pmeFpArmIntersectionId && (_network.edges[edgeId].flags & NavEdgeFlags.Internal) != 0
        && _tracker.TryGetSurvivingOccupiedConnectorLocation(_network, out var place) && place.edgeId == edgeId;
}
