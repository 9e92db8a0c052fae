using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Foundation;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation;

/// <summary>What navigation writes for developers who ask for it. Closed, it costs nothing: no text is composed.</summary>
public static class NavLog
{
    const string Head = "[Road Navigation] ";

    public static bool EnableLogs { get; set; }

    public static bool LogsEnabled => EnableLogs && BuildLoggingRuntime.LogsEnabled;

    public static void Info(string message)
    {
        if (LogsEnabled) GameLog.Info(message);
    }

    public static void Warn(string message)
    {
        if (LogsEnabled) GameLog.Warn(message);
    }

    static string Place(EdgeLocation place) => FormattableString.Invariant($"{place.edgeId}@{place.s:F1}");
    static string PlaceT(EdgeLocation place) => FormattableString.Invariant($"{place.edgeId}@{place.s:F1}/t{place.t:F1}");
    static string Point(Vector3 point) => FormattableString.Invariant($"({point.X:F1},{point.Y:F1},{point.Z:F1})");
    static char Yes(bool value) => value ? 'y' : 'n';

    public static string FormatOccId(int id) => id < 0 ? "-" : id.ToString();

    // ---- destinations

    public static void DestinationSet(int version, RoutePointQuery query, in NavSnapResult endpoint, bool startHeadingCompatible, int candidateCount, NavRoute route)
    {
        if (LogsEnabled) Info(FormattableString.Invariant($"{Head}Destination set v={version}, tap=({query.x:F1},{query.z:F1}), endpoint={Place(endpoint.location)}, layer={endpoint.worldPosition.Y:F1}, snap={endpoint.horizontalDistance:F1}m, startHeadingCompatible={startHeadingCompatible}, candidates={candidateCount}, steps={route.stepCount}, distance={route.totalDistance:F1}m."));
    }

    public static void DestinationRejected(RoutePointQuery query, int startCandidateCount, int destinationCandidateCount)
    {
        if (LogsEnabled) Warn(FormattableString.Invariant($"{Head}Destination rejected tap=({query.x:F1},{query.z:F1}), startCandidates={startCandidateCount}, destinationCandidates={destinationCandidateCount}."));
    }

    public static void DestinationCompleted(string criterion, Vector3 pose, Vector3 tap, float remain, float arrivalRadius, in RouteTracker tracker, float total)
    {
        if (LogsEnabled) Info(FormattableString.Invariant($"{Head}Destination completed criterion={criterion}, pose={Point(pose)}, tap={Point(tap)}, remain={remain:F1}, horiz={RouteTracker.HorizontalDistance(pose, tap):F1}, arrivalRadius={arrivalRadius:F1}, step={tracker.routeStepIndex}, edge={Place(tracker.location.ToEdgeLocation())}, total={total:F1}."));
    }

    public static void DestinationEndpointMigrated(EdgeLocation previous, EdgeLocation next)
    {
        if (LogsEnabled) Warn($"{Head}Destination endpoint migrated reason=band, from={Place(previous)}, to={Place(next)}.");
    }

    public static void ApproachStartMigrated(in NavRouteStep previous, EdgeLocation next)
    {
        if (LogsEnabled) Warn($"{Head}Approach start migrated from={Place(new(previous.edgeId, previous.enterS, 0, 0))}, to={Place(next)}.");
    }

    // ---- new routes

    public static void Repath(NavNetwork network, int version, RepathReason reason, RepathReason previousReason, float secondsSinceLast,
        float visualDistanceSinceLast, in NavSnapResult start, int startCandidateCount, RecoveryStartSource startSource, RoutePointQuery destination)
    {
        if (!LogsEnabled) return;
        var edge = network.edges[start.location.edgeId];
        Info(FormattableString.Invariant($"{Head}Repath v={version}, reason={reason}, previous={previousReason}, dt={secondsSinceLast:F1}s, visualDelta={visualDistanceSinceLast:F1}m, start={PlaceT(start.location)}, corridor=({start.corridor.X:F1},{start.corridor.Y:F1}), inside={start.laterallyInsideCorridor}, startCandidates={startCandidateCount}, source={startSource}, flags={edge.flags}, rawBand={edge.directedRoadBandId}, snap={start.distance:F1}m, destination=({destination.x:F1},{destination.z:F1})."));
    }

    public static void RecoveryStartRejected(NavNetwork network, RepathReason reason, in NavSnapResult start)
    {
        if (!LogsEnabled) return;
        var edge = network.edges[start.location.edgeId];
        Warn(FormattableString.Invariant($"{Head}Recovery start rejected reason={reason}, start={PlaceT(start.location)}, flags={edge.flags}, rawBand={edge.directedRoadBandId}, snap={start.horizontalDistance:F1}m."));
    }

    public static void NearTapLoopRejected(RepathReason reason, float remain, float tapHoriz)
    {
        if (LogsEnabled) Warn(FormattableString.Invariant($"{Head}Near-tap loop rejected reason={reason}, remain={remain:F1}, horiz={tapHoriz:F1}."));
    }

    public static void AutoRepathSuppressed(NavNetwork network, RepathReason reason, RouteLocation route, in NavSnapResult recoverySeed, in NavSnapResult physical,
        bool isPhysical, RecoveryStartSource source, Vector3 worldPosition)
    {
        if (!LogsEnabled) return;
        var edge = network.edges[recoverySeed.location.edgeId];
        string road = isPhysical ? PlaceT(physical.location) : "none";
        Info(FormattableString.Invariant($"{Head}Repath suppressed reason={reason}, route={PlaceT(route.ToEdgeLocation())}, seed={PlaceT(recoverySeed.location)}, source={source}, seedFlags={edge.flags}, seedBand={edge.directedRoadBandId}, physical={road}, pose=({worldPosition.X:F1},{worldPosition.Z:F1}), snap={(isPhysical ? physical.horizontalDistance : -1):F1}m."));
    }

    // ---- intersections

    public static void LatchedWorldLeave(NavNetwork network, bool accepted, in NavSnapResult worldSnap, in NavSnapResult routeExplanation, string refuse, float holdTravel)
    {
        if (LogsEnabled) Info(FormattableString.Invariant($"{Head}Latched world leave accepted={Yes(accepted)}, edge={worldSnap.location.edgeId}, band={network.edges[worldSnap.location.edgeId].directedRoadBandId}, d={worldSnap.distance:F1}, routeD={routeExplanation.distance:F1}, refuse={refuse}, {FormatBestSnap(network, routeExplanation)}, hold={holdTravel:F1}."));
    }

    public static string FormatBestSnap(NavNetwork network, in NavSnapResult snap) => !snap.isReliable || !snap.location.IsValid ? "best=-"
        : FormattableString.Invariant($"best={PlaceT(snap.location)} corridor=({snap.corridor.X:F1},{snap.corridor.Y:F1}) inside={Yes(RouteTracker.IsInsideCorridor(snap, network.corridorExitMargin))}");

    public static void LatchedEgressOcc(int intersectionId, in RouteTracker.LatchedEgressOccSnapshot now)
    {
        if (LogsEnabled) Info($"{Head}Latched egress occ ix={FormatOccId(intersectionId)}, {Format(now, "", ", ")}, inside={Yes(now.insideLeftover)}, found={FormatOccId(now.foundWithoutPrefer)}, loc={FormatOccId(now.locationEdge)}, next={FormatOccId(now.nextRouteEdge)}.");
    }

    public static void EgressCommitOcc(int intersectionId, in RouteTracker.LatchedEgressOccSnapshot now, RouteTracker.LatchedEgressOccSnapshot? last, int departingEdge,
        string result)
    {
        if (!LogsEnabled) return;
        string before = last is { } seen ? $"{Format(seen, "last", " ")} lastInside={Yes(seen.insideLeftover)} lastFound={FormatOccId(seen.foundWithoutPrefer)} lastLoc={FormatOccId(seen.locationEdge)} lastNext={FormatOccId(seen.nextRouteEdge)}" : "last=-";
        Info($"{Head}Egress commit ix={FormatOccId(intersectionId)}, {Format(now, "", ", ")}, {before}, commitInside={Yes(now.insideLeftover)} commitFound={FormatOccId(now.foundWithoutPrefer)} commitLoc={FormatOccId(now.locationEdge)} commitNext={FormatOccId(now.nextRouteEdge)}, departing={FormatOccId(departingEdge)} onNext={Yes(departingEdge == now.nextRouteEdge)}, result={result}.");
    }

    static string Format(in RouteTracker.LatchedEgressOccSnapshot snapshot, string prefix, string between)
    {
        string Name(string word) => prefix.Length == 0 ? word : prefix + char.ToUpperInvariant(word[0]) + word[1..];
        return $"{Name("leftover")}={FormatOccId(snapshot.leftover)} {Name("man")}={FormatOccId(snapshot.leftoverMan)} {Name("road")}={FormatOccId(snapshot.leftoverRoad)}{between}{Name("planned")}={FormatOccId(snapshot.plannedMan)}/{FormatOccId(snapshot.plannedIndex)}";
    }

    // ---- a whole drive

    public static void DriveSummary(in RouteDriveMetrics m)
    {
        if (!LogsEnabled) return;
        Info(FormattableString.Invariant($"{Head}Drive summary repaths={m.repathCount}, semanticEqual={m.semanticEqualCount}, suspectEntries={m.suspectEntryCount}, suspectResolved={m.suspectResolvedCount}, suspectReassociated={m.suspectReassociatedCount}, suspectEscalated={m.suspectEscalatedCount}, suspectAvg={m.AverageSuspectResolvedMeters:F1}m, suspectMax={m.suspectResolvedMaxMeters:F1}m, rejected={m.recoveryRejectedCount}, suppressed={m.recoverySuppressedCount}, needsRepath={m.needsRepathEpisodeCount}/{m.needsRepathTotalMeters:F1}m/{m.needsRepathTotalSeconds:F1}s, staleMax={m.maximumRouteLocationStalenessMeters:F1}m, staleEpisodeMax={m.needsRepathMaximumStaleMeters:F1}m, focusMax={m.maximumFocusSeparation:F1}m (approach={m.maximumApproachFocusSeparation:F1}m), ribbonFail={m.ribbonBuildFailures}, ribbonMiss={m.ribbonMapMisses}, ribbonClamp={m.ribbonLatticeClamped}, disagreement={m.disagreementCount}, edgeFlipsStationary={m.edgeFlipsWhileStationary}, remainNonMonotone={m.remainNonMonotoneFrames}, escSoft={m.escalationSoftShoulder}, escJunction={m.escalationInJunction}, escJunctionTruePositive={m.escalationInJunctionTruePositive}, escClamp={m.escalationEndpointClamp}, escWindowMiss={m.escalationWindowMiss}, escOther={m.escalationOther}, escReverse={m.escalationReverse}, pmeFalsePositive={m.pmeFalsePositiveCount}, frameNone={m.frameNoneHandled}/{m.frameNoneUnhandled} (E={m.frameNoneEntry}/X={m.frameNoneExit}/I={m.frameNoneInternal}/R={m.frameNoneRoad}), earlyCompleteRemainFail={m.earlyCompleteRemainFail}, ribbonCorridorChanges={m.ribbonCorridorChanges}."));
        Info($"{Head}Drive verdict\n{FormatDriveVerdict(m)}");
    }

    /// <summary>Seven questions, each with PASS or FAIL.</summary>
    public static string FormatDriveVerdict(in RouteDriveMetrics m)
    {
        return string.Join('\n',
            Line($"completion: earlyRemainFail={m.earlyCompleteRemainFail}", m.earlyCompleteRemainFail == 0),
            Line($"disagreement: {m.disagreementCount}", m.disagreementCount == 0),
            Line($"suspectReassociatedWithoutRepath: {m.suspectReassociatedCount}", m.suspectReassociatedCount < 4),
            Line($"escalations: junction={m.escalationInJunction} escJunctionTruePositive={m.escalationInJunctionTruePositive} clamp={m.escalationEndpointClamp} windowMiss={m.escalationWindowMiss} other={m.escalationOther} reverse={m.escalationReverse} softShoulder={m.escalationSoftShoulder}",
                m.escalationInJunction + m.escalationEndpointClamp + m.escalationWindowMiss + m.escalationOther == 0),
            Line($"ribbonCorridorChangesPerJunction: max={m.ribbonCorridorChanges}", m.ribbonCorridorChanges < 2),
            Line($"frameNone: handled={m.frameNoneHandled} unhandled={m.frameNoneUnhandled}", m.frameNoneUnhandled == 0),
            Line($"staleEpisodeMax: {m.needsRepathMaximumStaleMeters:F1} (driveStaleMax={m.maximumRouteLocationStalenessMeters:F1})", m.needsRepathMaximumStaleMeters <= 30));

        static string Line(FormattableString what, bool isGood) => $"{FormattableString.Invariant(what)} {(isGood ? "PASS" : "FAIL")}";
    }

    /// <summary>The part of the route that lies nearest to a car that has lost it. Distance and turn are −1 when nobody knows.</summary>
    public static void ProbeSuspectEscalationNearest(NavNetwork network, NavRoute? route, int routeStepIndex, Vector3 worldPosition, Vector3 heading,
        float maximumHeightDifference, float corridorExitMargin, out float nearestDistance, out float nearestPastBand, out float nearestHeadingDelta,
        out NavSnapResult nearest)
    {
        (nearestDistance, nearestPastBand, nearestHeadingDelta, nearest) = (float.PositiveInfinity, 0, -1, default);
        for (int i = Math.Max(routeStepIndex, 0); route is not null && i < route.stepCount; i++)
        {
            if (!NavQuery.TryProjectOnEdge(network, route.steps[i].edgeId, 0, int.MaxValue, worldPosition, default, maximumHeightDifference, 180, out var snap)
                || snap.distance >= nearestDistance) continue;
            (nearestDistance, nearestPastBand, nearest) = (snap.distance, RouteProbe.PastBand(snap), snap);
            nearestHeadingDelta = heading.LengthSquared() <= 1e-4f || snap.tangent.LengthSquared() <= 1e-4f ? -1 : Maths.Angle(heading, snap.tangent);
        }
        if (float.IsInfinity(nearestDistance)) nearestDistance = -1;
    }
}
