/*
 * Reports how well the car was tracked along its route, from single incidents to the totals of a
 * whole drive. For a car that has lost its route, the code projects its position onto the
 * remaining steps, either to log a verdict per step or to return the nearest hit to the caller. At
 * the end of a drive, DriveSummary prints the raw counters and then the PASS or FAIL lines from
 * FormatDriveVerdict. The one piece of shared state is the last edge that was reported for a
 * corridor violation.
 */
using System.Numerics;
using System.Text;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation;

// how well a drive was tracked, and what went wrong
public static partial class NavLog
{
    /// <summary>
    /// Starts at int.MinValue, which is no index into the edges, so the first violation is
    /// reported. Being static, it keeps its value from one drive to the next unless it is set
    /// again.
    /// </summary>
    static int _onRouteCorridorViolationEdge = int.MinValue;

    /// <summary>Logged once for every edge, because a car beside its lane stays there for a while.</summary>
    public static void OnRouteCorridorViolation(EdgeLocation location, float halfWidth, float margin)
    {
        // Compares with the last reported edge alone: violations on edges 7, 7, 9, 7 give three
        // lines, since 9 has replaced 7 by the time the car returns.
        if (location.edgeId == _onRouteCorridorViolationEdge) return;
        _onRouteCorridorViolationEdge = location.edgeId;
        Warn($"OnRoute |t|>{halfWidth + margin:F1} edge={location.edgeId} t={location.t:F1}.");
    }

    public static void UnlatchedReverseCheck(int lastRoadEdgeId, float headingDeltaDegrees, bool fired, int explanationEdgeId) =>
        Info($"Unlatched reverse lastRoad={lastRoadEdgeId}, angle={headingDeltaDegrees:F1}, fired={fired:yn}, best={explanationEdgeId}.");

    public static void RibbonBuildFailure(NavRibbonBuildFailure reason) => Warn($"Ribbon rebuild failed reason={reason}.");

    public static void HudDump(string report) => Info(report);

    // ---- a car that has lost its route

    public static void SuspectEscalationBucket(NavNetwork network, SuspectEscalation bucket, string assocRefuse, in NavSnapResult evidence,
        float nearestDistance, float nearestPastBand, float nearestHeadingDelta)
    {
        if (!LogsEnabled) return;
        // The kind must be known first, as an invalid location is kept away from ClampKindLabel
        // and gets "n/a" instead.
        string kind = EscalationClass(network, evidence.location), clamp = kind == "invalid" ? "n/a" : RouteTracker.ClampKindLabel(network, evidence);
        Warn($"Suspect escalation bucket={bucket}, assocRefuse={assocRefuse}, edge={evidence.location} class={kind} "
            + $"clampKind={clamp}, d={nearestDistance:F1}, pastBand={nearestPastBand:F1}, headingDelta={nearestHeadingDelta:F0}.");
    }

    /// <summary>
    /// Names the edge by the first matching flag in a fixed order. An edge with both Internal and
    /// Road is therefore "Internal", and Road is reported when none of the other three is set.
    /// </summary>
    static string EscalationClass(NavNetwork network, EdgeLocation place)
    {
        // Must come before the lookup, because an invalid place has no usable edgeId for
        // network.edges.
        if (!place.IsValid) return "invalid";
        var flags = network.edges[place.edgeId].flags;
        foreach (var kind in (ReadOnlySpan<NavEdgeFlags>)[NavEdgeFlags.Internal, NavEdgeFlags.Entry, NavEdgeFlags.Exit, NavEdgeFlags.Road])
            if ((flags & kind) != 0) return kind.ToString();
        // Reached when none of the four flags is set; the raw flags then show what the edge is.
        return flags.ToString();
    }

    /// <summary>Logs all remaining steps of the route, and why the car was not found on each.</summary>
    public static void SuspectEscalationAttribution(NavNetwork network, NavRoute route, EdgeLocation lastValidLocation, int routeStepIndex,
        float suspectTravelMeters, Vector3 worldPosition, Vector3 heading, float maximumHeightDifference, string associationRefuseReason)
    {
        if (!LogsEnabled) return;
        var steps = new StringBuilder();
        // An index of -1 means not found yet. The nearest step is the one with the closest
        // projection, whereas the selected step is the one on the last valid edge, and they can
        // differ.
        int nearest = -1, selected = -1;
        string nearestVerdict = "none";
        NavSnapResult nearestSnap = default;
        // A negative step index starts the search at step 0, and steps already driven are left
        // out.
        for (int i = Math.Max(routeStepIndex, 0); i < route.stepCount; i++)
        {
            int edge = route.steps[i].edgeId;
            // Takes the earliest remaining step on that edge, which matters if the route uses the
            // edge twice. It runs before the projection, so the selected step may be one that is
            // then listed as a miss.
            if (selected < 0 && lastValidLocation.IsValid && edge == lastValidLocation.edgeId) selected = i;
            if (steps.Length > 0) steps.Append(" | ");
            // The car's heading is not passed to the projection; it is compared with the tangent
            // afterwards, and the result is printed.
            if (!NavQuery.TryProjectOnEdge(network, edge, 0, int.MaxValue, worldPosition, default, maximumHeightDifference, 180, out var snap))
            {
                steps.Append($"{i}:{edge}=miss/refuse=projectMiss");
                continue;
            }
            string verdict = StepVerdict(network, route, i, snap);
            string inside = snap.laterallyInsideCorridor ? "in" : "out", turn = OrNothing(HeadingDelta(heading, snap.tangent), "/h");
            steps.Append(Piece($"{i}:{edge}=d{snap.distance:F1}/s{snap.location.s:F1}/t{snap.location.t:F1}/{inside}/clamp={snap.wasClamped}"
                + $"/refuse={verdict}{turn}/pastBand={RouteProbe.PastBand(snap):F1}"));
            // The strict comparison keeps the earlier step when two are equally far away.
            if (nearest < 0 || snap.distance < nearestSnap.distance) (nearest, nearestSnap, nearestVerdict) = (i, snap, verdict);
        }
        // Falls back to the nearest step when the last valid edge is not among the remaining ones.
        // If nothing could be projected either, selStep is -1.
        if (selected < 0) selected = nearest;
        string other = nearest >= 0 && nearest != selected ? $" nearestStep={nearest}" : "";
        string refusal = associationRefuseReason.Length > 0 ? $" assocRefuse={associationRefuseReason}" : "";
        // The values d, pastBand, headingDelta and nearestVerdict belong to the nearest step, even
        // if selStep names another one. With selected 4 and nearest 6, the line says selStep=4
        // nearestStep=6 and the distance is that of step 6. Without any hit, d is -1 and pastBand
        // is 0.
        Warn($"Suspect escalation attribution last={lastValidLocation:t} step={routeStepIndex} travel={suspectTravelMeters:F1}m "
            + $"pose=({worldPosition.X:F1},{worldPosition.Z:F1}) steps={steps} selStep={selected}{other} "
            + $"d={(nearest < 0 ? -1 : nearestSnap.distance):F1} pastBand={(nearest < 0 ? 0 : RouteProbe.PastBand(nearestSnap)):F1} "
            + $"headingDelta={HeadingDelta(heading, nearestSnap.tangent):F0} nearestVerdict={nearestVerdict}{refusal}");
    }

    /// <summary>
    /// Tests the range along the edge before the corridor, so the first reason wins. For a step
    /// from 10 to 50, s=5 is "beforeEnterS" and s=60 is "pastExitS". On the last step no exit check
    /// applies, so s=60 goes on to the corridor test.
    /// </summary>
    static string StepVerdict(NavNetwork network, NavRoute route, int step, in NavSnapResult snap) =>
        snap.location.s < route.steps[step].enterS ? "beforeEnterS"
        : snap.location.s > route.steps[step].exitS && step < route.stepCount - 1 ? "pastExitS"
        : RouteTracker.IsInsideCorridor(snap, network.corridorExitMargin) ? "retainedHit" : "outsideCorridor";

    /// <summary>The part of the route that is nearest to a car that has lost it. Distance and heading difference are −1 if they are unknown.</summary>
    public static void ProbeSuspectEscalationNearest(NavNetwork network, NavRoute? route, int routeStepIndex, Vector3 worldPosition, Vector3 heading,
        float maximumHeightDifference, float corridorExitMargin, out float nearestDistance, out float nearestPastBand, out float nearestHeadingDelta,
        out NavSnapResult nearest)
    {
        (nearestDistance, nearestPastBand, nearestHeadingDelta, nearest) = (float.PositiveInfinity, 0, -1, default);
        // A null route ends the loop before stepCount is read, which leaves the defaults in place.
        // There is no LogsEnabled check, because the caller gets the results through the out
        // parameters.
        for (int i = Math.Max(routeStepIndex, 0); route is not null && i < route.stepCount; i++)
        {
            // Skips misses and hits that are not strictly closer, so the earlier step wins a tie.
            // The infinite starting distance lets the first finite hit through.
            if (!NavQuery.TryProjectOnEdge(network, route.steps[i].edgeId, 0, int.MaxValue, worldPosition, default, maximumHeightDifference, 180, out var snap)
                || snap.distance >= nearestDistance) continue;
            (nearestDistance, nearestPastBand, nearest) = (snap.distance, RouteProbe.PastBand(snap), snap);
            // Taken from the same hit as the distance, so that the four results describe one
            // place.
            nearestHeadingDelta = HeadingDelta(heading, snap.tangent);
        }
        // Infinity serves the comparison inside the loop and must not leave the method; callers
        // test for -1.
        if (float.IsInfinity(nearestDistance)) nearestDistance = -1;
    }

    // ---- the whole drive

    public static void DriveTripwires(int visualSpeedViolations, int shortNeedsRepath) =>
        Info($"Drive tripwires visualSpdViolations={visualSpeedViolations}, shortNeedsRepath={shortNeedsRepath}.");

    /// <summary>
    /// Values joined by slashes belong together: needsRepath is episodes, metres and seconds, so
    /// 2/35.0m/4.5s means two episodes of 35 metres and 4.5 seconds in total. The frameNone pair is
    /// handled, then unhandled.
    /// </summary>
    public static void DriveSummary(in RouteDriveMetrics m)
    {
        if (!LogsEnabled) return;
        Info($"Drive summary repaths={m.repathCount}, semanticEqual={m.semanticEqualCount}"
            + $", suspectEntries={m.suspectEntryCount}, suspectResolved={m.suspectResolvedCount}"
            + $", suspectReassociated={m.suspectReassociatedCount}, suspectEscalated={m.suspectEscalatedCount}"
            + $", suspectAvg={m.AverageSuspectResolvedMeters:F1}m, suspectMax={m.suspectResolvedMaxMeters:F1}m"
            + $", rejected={m.recoveryRejectedCount}, suppressed={m.recoverySuppressedCount}"
            + $", needsRepath={m.needsRepathEpisodeCount}/{m.needsRepathTotalMeters:F1}m/{m.needsRepathTotalSeconds:F1}s"
            + $", staleMax={m.maximumRouteLocationStalenessMeters:F1}m, staleEpisodeMax={m.needsRepathMaximumStaleMeters:F1}m"
            + $", focusMax={m.maximumFocusSeparation:F1}m (approach={m.maximumApproachFocusSeparation:F1}m)"
            + $", ribbonFail={m.ribbonBuildFailures}, ribbonMiss={m.ribbonMapMisses}, ribbonClamp={m.ribbonLatticeClamped}"
            + $", disagreement={m.disagreementCount}, edgeFlipsStationary={m.edgeFlipsWhileStationary}, remainNonMonotone={m.remainNonMonotoneFrames}"
            + $", escSoft={m.escalationSoftShoulder}, escJunction={m.escalationInJunction}"
            + $", escJunctionTruePositive={m.escalationInJunctionTruePositive}, escClamp={m.escalationEndpointClamp}"
            + $", escWindowMiss={m.escalationWindowMiss}, escOther={m.escalationOther}, escReverse={m.escalationReverse}"
            + $", pmeFalsePositive={m.pmeFalsePositiveCount}, frameNone={m.frameNoneHandled}/{m.frameNoneUnhandled}"
            + $" (E={m.frameNoneEntry}/X={m.frameNoneExit}/I={m.frameNoneInternal}/R={m.frameNoneRoad})"
            + $", earlyCompleteRemainFail={m.earlyCompleteRemainFail}, ribbonCorridorChanges={m.ribbonCorridorChanges}.");
        Info($"Drive verdict\n{FormatDriveVerdict(m)}");
    }

    /// <summary>Seven questions, each with PASS or FAIL.</summary>
    public static string FormatDriveVerdict(in RouteDriveMetrics m)
    {
        // Lists more counters than are judged. True positives, reverse and softShoulder are
        // printed for information, so a drive with three reverse escalations and no junction,
        // clamp, windowMiss or other still passes.
        string ways = $"junction={m.escalationInJunction} escJunctionTruePositive={m.escalationInJunctionTruePositive} "
            + $"clamp={m.escalationEndpointClamp} windowMiss={m.escalationWindowMiss} other={m.escalationOther} "
            + $"reverse={m.escalationReverse} softShoulder={m.escalationSoftShoulder}";
        // The limits differ in kind: three reassociations pass and four fail, one corridor change
        // passes and two fail, and exactly 30 metres of staleness passes. The unrounded value is
        // compared, so 30.04 prints as 30.0 and yet fails.
        return string.Join('\n',
            Line($"completion: earlyRemainFail={m.earlyCompleteRemainFail}", m.earlyCompleteRemainFail == 0),
            Line($"disagreement: {m.disagreementCount}", m.disagreementCount == 0),
            Line($"suspectReassociatedWithoutRepath: {m.suspectReassociatedCount}", m.suspectReassociatedCount < 4),
            Line($"escalations: {ways}", m.escalationInJunction + m.escalationEndpointClamp + m.escalationWindowMiss + m.escalationOther == 0),
            Line($"ribbonCorridorChangesPerJunction: max={m.ribbonCorridorChanges}", m.ribbonCorridorChanges < 2),
            Line($"frameNone: handled={m.frameNoneHandled} unhandled={m.frameNoneUnhandled}", m.frameNoneUnhandled == 0),
            Line($"staleEpisodeMax: {m.needsRepathMaximumStaleMeters:F1} (driveStaleMax={m.maximumRouteLocationStalenessMeters:F1})",
                m.needsRepathMaximumStaleMeters <= 30));

        // Takes a FormattableString so that the numbers are not formatted until Invariant does it.
        // With a plain string parameter they would follow the current culture and could show a
        // decimal comma.
        static string Line(FormattableString what, bool isGood) => $"{FormattableString.Invariant(what)} {(isGood ? "PASS" : "FAIL")}";
    }
}
