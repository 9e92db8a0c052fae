/*
 * Logs the outcome of searches for a new route and the decisions to allow, deny or suppress one.
 * Most methods format the values they receive; the candidate probe does more, listing the possible
 * starts when the selected one is far from the car or on an exit edge. IsWorthProbing makes that
 * choice and is public, so a caller can ask it before gathering candidates. RecoveryCandidateProbe
 * asks it again, then has Label sort each candidate relative to the selected start.
 */
using System.Numerics;
using System.Text;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation;

// new routes: accepted or rejected, and why a search was not started
public static partial class NavLog
{
    /// <summary>
    /// The comparison is strict, so a start exactly 10 metres away does not count as far.
    /// </summary>
    const float FarStart = 10; // metres

    /// <summary>
    /// The start needs a valid edge, because flags and band are looked up by its edgeId. Here snap
    /// is start.distance, whereas RecoveryStartRejected prints horizontalDistance under the same
    /// name, so the two numbers should not be compared directly.
    /// </summary>
    public static void Repath(NavNetwork network, int version, RepathReason reason, RepathReason previousReason, float secondsSinceLast,
        float visualDistanceSinceLast, in NavSnapResult start, int startCandidateCount, RecoveryStartSource startSource, RoutePointQuery destination) =>
        Info($"Repath v={version}, reason={reason}, previous={previousReason}, dt={secondsSinceLast:F1}s, "
            + $"visualDelta={visualDistanceSinceLast:F1}m, start={start.location:t}, "
            + $"corridor=({start.corridor.X:F1},{start.corridor.Y:F1}), inside={start.laterallyInsideCorridor}, "
            + $"startCandidates={startCandidateCount}, source={startSource}, flags={network.edges[start.location.edgeId].flags}, "
            + $"rawBand={network.edges[start.location.edgeId].directedRoadBandId}, snap={start.distance:F1}m, "
            + $"destination=({destination.x:F1},{destination.z:F1}).");

    /// <summary>
    /// The mask is written as eight hexadecimal digits to keep its bits readable: 5 becomes
    /// 0x00000005.
    /// </summary>
    public static void RepathInstallRejected(RepathReason reason, EdgeLocation currentLocation, int plannedManeuver, uint survivorMask) =>
        Warn($"Repath candidate rejected reason={reason}, location={currentLocation}, planned={plannedManeuver}, survivors=0x{survivorMask:X8}.");

    public static void RecoveryStartRejected(NavNetwork network, RepathReason reason, in NavSnapResult start) =>
        Warn($"Recovery start rejected reason={reason}, start={start.location:t}, flags={network.edges[start.location.edgeId].flags}, "
            + $"rawBand={network.edges[start.location.edgeId].directedRoadBandId}, snap={start.horizontalDistance:F1}m.");

    public static void NearTapLoopRejected(RepathReason reason, float remain, float tapHoriz) =>
        Warn($"Near-tap loop rejected reason={reason}, remain={remain:F1}, horiz={tapHoriz:F1}.");

    // ---- whether to search at all

    public static void AutoRepathAttempt(bool isAllowed, RepathReason reason, string gate, EdgeLocation seed, int seedSBucket, int occurrenceCount)
    {
        if (!LogsEnabled) return;
        // An invalid seed is shown as "-". The count appears from the second occurrence on, so its
        // absence means fewer than two.
        string place = seed.IsValid ? Piece($"{seed:t}") : "-", count = occurrenceCount >= 2 ? $", count={occurrenceCount}" : "";
        Info($"Auto-repath {(isAllowed ? "allow" : "deny")} reason={reason}, gate={gate}, seed={place}, seedSBucket={seedSBucket}{count}.");
    }

    public static void AutoRepathSuppressed(NavNetwork network, RepathReason reason, EdgeLocation route, in NavSnapResult recoverySeed,
        in NavSnapResult physical, bool isPhysical, RecoveryStartSource source, Vector3 worldPosition)
    {
        if (!LogsEnabled) return;
        // The recovery seed must be valid even when there is no physical road, since its edge is
        // read unconditionally.
        ref readonly var edge = ref network.edges[recoverySeed.location.edgeId];
        // The physical snap has meaning only if isPhysical is set. Otherwise the road is "none"
        // and the snap distance below is -1, which cannot be mistaken for a real distance.
        string road = isPhysical ? Piece($"{physical.location:t}") : "none";
        Info($"Repath suppressed reason={reason}, route={route:t}, seed={recoverySeed.location:t}, source={source}, "
            + $"seedFlags={edge.flags}, seedBand={edge.directedRoadBandId}, physical={road}, "
            + $"pose=({worldPosition.X:F1},{worldPosition.Z:F1}), snap={(isPhysical ? physical.horizontalDistance : -1):F1}m.");
    }

    public static void UnlocalizedRepathSeedRecorded(in RecoveryAttempt attempt) =>
        Info($"Unlocalized repath seed recorded edge={attempt.seedEdgeId}, sBucket={attempt.seedSBucket}, "
            + $"routeRev={attempt.routeRevision}, count={attempt.unlocalizedRecordCount}.");

    /// <summary>
    /// Prints both seeds as edge/bucket, so that a reader can see at once whether they match.
    /// </summary>
    public static void UnlocalizedRepathSuppressed(int seedEdgeId, int seedSBucket, in RecoveryAttempt previous) =>
        Info($"Unlocalized repath suppressed seed={seedEdgeId}/{seedSBucket}, "
            + $"previous={previous.seedEdgeId}/{previous.seedSBucket}, routeRev={previous.routeRevision}.");

    public static void PmeSeedAnomaly(in RouteTracker tracker) =>
        Warn($"PME seed anomaly intersection={tracker.intersectionId}, ingress={tracker.ingressIndex}, "
            + $"planned={tracker.plannedManeuverIndex}, survivors=0x{tracker.survivorMask:X8}, "
            + $"route={tracker.location.ToEdgeLocation()}, occupied={tracker.occupiedConnectorLocation.ToEdgeLocation()}.");

    /// <summary>
    /// The 2 is fixed text. This method neither checks nor limits searchCount, so a different limit
    /// in the search must be repeated here.
    /// </summary>
    public static void PmeEpisodeSearchBound(int searchCount, PmeEpisodeKey key) =>
        Info($"PME episode search count={searchCount}/2 key=({key.IntersectionId},{key.IngressIndex},{key.PlannedManeuverIndex}).");

    // ---- a start far from the car, and what else there was

    public static bool IsWorthProbing(NavNetwork network, in NavSnapResult selected) => LogsEnabled
        && (selected.horizontalDistance > FarStart || (network.edges[selected.location.edgeId].flags & NavEdgeFlags.Exit) != 0);

    public static void RecoveryCandidateProbe(
        NavNetwork network, in NavSnapResult selected, bool isAccepted, Vector3 heading, ReadOnlySpan<NavSnapResult> candidates)
    {
        // IsWorthProbing also covers LogsEnabled, so no separate check is needed. It reads the
        // selected edge, which must therefore be valid whenever logging is on and there are
        // candidates.
        if (candidates.Length == 0 || !IsWorthProbing(network, selected)) return;
        var list = new StringBuilder();
        foreach (ref readonly var candidate in candidates)
        {
            // An invalid location has no edge to look up. Skipped candidates leave no trace, so
            // there may be fewer entries than candidates.
            if (!candidate.location.IsValid) continue;
            ref readonly var edge = ref network.edges[candidate.location.edgeId];
            // Looks at the text so far and not at the loop position, so a skipped first candidate
            // does not leave a separator at the front.
            if (list.Length > 0) list.Append(" | ");
            list.Append(Piece($"{candidate.location:t} snap={candidate.horizontalDistance:F1} flags={edge.flags} "
                + $"band={edge.directedRoadBandId}{OrNothing(HeadingDelta(heading, candidate.tangent), " h=")} "
                + $"{Label(edge, candidate, selected, isAccepted)}"));
        }
        ref readonly var chosen = ref network.edges[selected.location.edgeId];
        Warn($"Recovery candidates {(isAccepted ? "accepted" : "rejected")} selected={selected.location:t} "
            + $"snap={selected.horizontalDistance:F1}m flags={chosen.flags} "
            + $"band={chosen.directedRoadBandId} inside={selected.laterallyInsideCorridor} entries={list}");
    }

    /// <summary>
    /// The order of the tests decides the label: the selected start is recognised first, so it is
    /// called "selected" even on an edge without any physical flag.
    /// </summary>
    static string Label(in NavEdge edge, in NavSnapResult candidate, in NavSnapResult selected, bool isAccepted)
    {
        const NavEdgeFlags physical = NavEdgeFlags.Road | NavEdgeFlags.Stitch | NavEdgeFlags.Entry | NavEdgeFlags.Exit;
        const float samePlace = 0.05f, onRoad = 0.001f; // metres
        // Positions on one edge are compared with a tolerance because they are floats: 12.30 and
        // 12.34 are the same place, 12.30 and 12.40 are not.
        if (candidate.location.edgeId == selected.location.edgeId && MathF.Abs(candidate.location.s - selected.location.s) <= samePlace)
            return isAccepted ? "selected" : "selected-rejected";
        if ((edge.flags & physical) == 0) return "non-physical";
        bool isBeside = candidate.horizontalDistance > onRoad;
        // The two flags must disagree for a seed label. Outside the corridor and off the road is
        // "approach-seed", inside and on it is "on-route-seed". A candidate inside the corridor
        // but 1 metre away is "other", as is one outside with no distance.
        return candidate.laterallyInsideCorridor != isBeside ? isBeside ? "approach-seed" : "on-route-seed" : "other";
    }
}
