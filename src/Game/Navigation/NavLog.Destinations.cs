/*
 * Writes log lines about the two ends of a route: a tapped destination being set, refused, moved
 * or reached, and the start shifting while the car is still approaching it. Most methods take
 * finished results from the caller, format them in one expression and pass them to Info or Warn,
 * keeping no state here. The two candidate dumps loop over a span and collect a list first, so
 * they return early unless LogsEnabled and VerboseEndpointDiagnostics are both on.
 */
using System.Numerics;
using System.Text;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation;

// destinations, and how the two ends of a route are moved during the drive
public static partial class NavLog
{
    /// <summary>
    /// Puts the tap beside the endpoint it was resolved to, with snap as the horizontal gap between
    /// them. The layer value is simply the endpoint's height, worldPosition.Y.
    /// </summary>
    public static void DestinationSet(
        int version, RoutePointQuery query, in NavSnapResult endpoint, bool startHeadingCompatible, int candidateCount, NavRoute route) =>
        Info($"Destination set v={version}, tap=({query.x:F1},{query.z:F1}), "
            + $"endpoint={endpoint.location}, layer={endpoint.worldPosition.Y:F1}, "
            + $"snap={endpoint.horizontalDistance:F1}m, startHeadingCompatible={startHeadingCompatible}, "
            + $"candidates={candidateCount}, steps={route.stepCount}, distance={route.totalDistance:F1}m.");

    public static void DestinationRejected(RoutePointQuery query, int startCandidateCount, int destinationCandidateCount) =>
        Warn($"Destination rejected tap=({query.x:F1},{query.z:F1}), "
            + $"startCandidates={startCandidateCount}, destinationCandidates={destinationCandidateCount}.");

    /// <summary>
    /// Computes horiz here from pose and tap, while remain is the caller's value, so both can be
    /// compared with arrivalRadius. Step and edge are read from the tracker at the moment of the
    /// call.
    /// </summary>
    public static void DestinationCompleted(
        string criterion, Vector3 pose, Vector3 tap, float remain, float arrivalRadius, in RouteTracker tracker, float total) =>
        Info($"Destination completed criterion={criterion}, pose={Point(pose)}, tap={Point(tap)}, remain={remain:F1}, "
            + $"horiz={RouteTracker.HorizontalDistance(pose, tap):F1}, arrivalRadius={arrivalRadius:F1}, "
            + $"step={tracker.routeStepIndex}, edge={tracker.location.ToEdgeLocation()}, total={total:F1}.");

    /// <summary>
    /// Returns an optional field that carries its own leading comma, so callers place it directly
    /// after the reason. An empty source makes the field vanish, while "abc" gives ",
    /// startSource=abc". Null would throw, because Length is read.
    /// </summary>
    static string Source(string startSource) => startSource.Length == 0 ? "" : $", startSource={startSource}";

    public static void DestinationEndpointMigrated(string reason, string startSource, EdgeLocation previous, EdgeLocation next) =>
        Warn($"Destination endpoint migrated reason={reason}{Source(startSource)}, from={previous}, to={next}.");

    public static void DestinationRoutedToClusterMember(string reason, string startSource, EdgeLocation frozen, EdgeLocation routed) =>
        Warn($"Destination routed to cluster member reason={reason}{Source(startSource)}, from={frozen}, routed={routed}.");

    // ---- the route's start, while the car is on its way there

    public static void ApproachStartMigrated(EdgeLocation previous, EdgeLocation next) => Warn($"Approach start migrated from={previous}, to={next}.");

    public static void ApproachStartReresolved(EdgeLocation previous, EdgeLocation next, float previousAccess, float nextAccess) =>
        Warn($"Approach start re-resolved from={previous}, to={next}, access={previousAccess:F1}->{nextAccess:F1}.");

    public static void ApproachMigrateRejectedClamp(EdgeLocation selected) => Info($"Approach migrate rejected clamp to={selected}.");

    /// <summary>
    /// The counts are printed as given and are not checked against gathered.
    /// </summary>
    public static void ApproachStartReresolveRefused(EdgeLocation current, float accessMeters, int migrateCount, int gatheredCount, int endpointClampCount,
        int roadCount, int stubCount, int internalCount) =>
        Warn($"Approach start re-resolve refused from={current}, currentAccess={accessMeters:F1}m, "
            + $"migrateCount={migrateCount}, gathered={gatheredCount}, "
            + $"classes=EndpointClamp×{endpointClampCount}/Road×{roadCount}/stub×{stubCount}/Internal×{internalCount}.");

    // ---- all roads that a point may refer to

    public static void EndpointCandidates(NavNetwork network, RoutePointQuery query, ReadOnlySpan<NavSnapResult> candidates)
    {
        // Leaves before the loop, which would otherwise format text for each candidate even if
        // nobody reads it.
        if (!LogsEnabled || !VerboseEndpointDiagnostics) return;
        var list = new StringBuilder();
        // Each candidate needs a valid edge, because its edgeId indexes network.edges without a
        // check.
        foreach (ref readonly var candidate in candidates)
            list.Append(Piece($" [{candidate.location}, "
                + $"band={network.edges[candidate.location.edgeId].directedRoadBandId}, y={candidate.worldPosition.Y:F1}, "
                + $"horizontal={candidate.horizontalDistance:F1}, inside={candidate.laterallyInsideCorridor}]"));
        Info($"Endpoint candidates suppliedY={query.y.HasValue}, tap=({query.x:F1},{query.z:F1}), count={candidates.Length}:{list}");
    }

    /// <summary>
    /// Prints the reach from NavQuery.EndpointNearMissReach next to the snap distance, so a reader
    /// can compare the two for each candidate.
    /// </summary>
    public static void EndpointLayerSelection(NavNetwork network, RoutePointQuery query, EndpointLayerTier tier, ReadOnlySpan<NavSnapResult> candidates)
    {
        if (!LogsEnabled || !VerboseEndpointDiagnostics) return;
        var list = new StringBuilder();
        foreach (ref readonly var candidate in candidates)
            list.Append(Piece($" [{candidate.location.edgeId}, y={candidate.worldPosition.Y:F1}, snap={candidate.horizontalDistance:F1}, "
                + $"reach={NavQuery.EndpointNearMissReach(network, candidate):F1}, inside={candidate.laterallyInsideCorridor}]"));
        Info($"Endpoint layer tier={tier}, tap=({query.x:F1},{query.z:F1}), candidates={list}");
    }
}
