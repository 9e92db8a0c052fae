/*
 * Logs what happens inside an intersection: its maneuvers and connectors, why a maneuver was ruled
 * out or kept, and how the car leaves. IntentEliminated compares two projections of the car, one
 * on the path it occupies and one on the maneuver in question. The leaving stage is described by
 * occupancy snapshots, and LatchedEgressOcc and EgressCommitOcc both send these through Format, so
 * their shared fields keep one order. Nothing is stored here; an earlier snapshot has to be
 * supplied by the caller.
 */
using System.Numerics;
using System.Text;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation;

// inside an intersection: which maneuvers are still possible, and how the car leaves it
public static partial class NavLog
{
    public static void IntersectionGeometry(NavNetwork network, int intersectionId, int ingressIndex, EdgeLocation location)
    {
        // An index outside its array ends the call silently, so callers may pass -1 when no
        // intersection or ingress is known.
        if (!LogsEnabled || !VerboseGeometryDiagnostics || intersectionId < 0 || intersectionId >= network.intersections.Length
            || ingressIndex < 0 || ingressIndex >= network.intersectionIngresses.Length) return;
        ref readonly var ingress = ref network.intersectionIngresses[ingressIndex];
        var list = new StringBuilder();
        // The printed maneuver number counts from the start of this ingress, while connector
        // numbers are positions in the network's own array. With firstManeuver 12, m=2 reads entry
        // 14 but is logged as maneuver=2.
        for (int m = 0; m < ingress.maneuverCount; m++)
        {
            ref readonly var maneuver = ref network.intersectionManeuvers[ingress.firstManeuver + m];
            list.Append(Piece($" maneuver={m}, divergence={maneuver.divergenceS:F1}"));
            // A maneuver's connectors lie next to each other in the array, so a start and a count
            // describe them. A count of zero prints the maneuver without connectors.
            for (int c = maneuver.firstConnector; c < maneuver.firstConnector + maneuver.connectorCount; c++)
            {
                list.Append($" connector={c}[");
                AppendConnectorEdges(network, network.intersectionConnectors[c], list);
                list.Append(']');
            }
        }
        Info($"Intersection geometry id={intersectionId}, ingress={ingress.ingressPortId}, location={location:t}:{list}");
    }

    /// <param name="canExclude">the car can no longer take this maneuver; false while it only drives on another one's path</param>
    /// <param name="competing">the car relative to the path that it is on</param>
    /// <param name="excluded">the car relative to the path of the maneuver in question</param>
    public static void IntentEliminated(int intersectionId, int maneuverIndex, bool canExclude, float lateral, int competingOccupied, int nearestOutside,
        float occupiedS, float divergenceS, float earliestDivergenceS, string reason, in NavSnapResult competing, in NavSnapResult excluded, Vector3 heading)
    {
        if (!LogsEnabled) return;
        // Places the car along the path by two limits. With earliest 12 and divergence 20,
        // occupiedS 8 is "pre", 15 is "shared" and 20 is "post"; a negative value means there is
        // no position.
        string phase = occupiedS < 0 ? "n/a" : occupiedS < earliestDivergenceS ? "pre" : occupiedS < divergenceS ? "shared" : "post", ways = "";
        // Without a valid competing path there is nothing to compare, so this whole group of
        // fields is left out.
        if (competing.location.IsValid)
        {
            // NaN marks a separation that cannot be measured because the excluded path has no
            // valid location; OrNone gets it to print.
            float apart = excluded.location.IsValid ? Vector3.Distance(competing.worldPosition, excluded.worldPosition) : float.NaN;
            ways = Piece($", competingD={competing.distance:F1}, competingCorridor=({competing.corridor.X:F1},{competing.corridor.Y:F1})"
                + $", elimInternalCorridor=({excluded.corridor.X:F1},{excluded.corridor.Y:F1}), separation={OrNone(apart, "F1")}"
                + $", canExclude={canExclude:yn}");
        }
        Info($"Intersection {intersectionId} {(canExclude ? "eliminated" : "held")} maneuver {maneuverIndex}, "
            + $"lateral={OrNone(lateral, "F2")}, competingOccupied={IdOrNone(competingOccupied)}, "
            + $"nearestOutside={IdOrNone(nearestOutside)}, occupiedS={occupiedS:F1}, divergenceS={divergenceS:F1}, "
            + $"earliest={earliestDivergenceS:F1}, phase={phase}, reason={reason}{ways}, "
            + $"competingHeadingDelta={Turn(competing)}, plannedHeadingDelta={Turn(excluded)}");

        // A negative difference means that no heading could be compared, and NaN fails the test
        // too, so both become "n/a". The snap is an argument because a local function cannot
        // capture an in parameter.
        string Turn(in NavSnapResult way) => HeadingDelta(heading, way.tangent) is >= 0 and var turn ? OrNone(turn, "F0") : "n/a";
        // Zero is a real ID here; negative numbers alone count as missing.
        static string IdOrNone(int id) => id < 0 ? "n/a" : id.ToString();
    }

    public static void ConnectorCommitted(int intersectionId, int connectorIndex) =>
        Info($"Intersection {intersectionId} committed connector {connectorIndex} at egress.");

    /// <summary>
    /// The world snap must have a valid edge, since its band is looked up by edgeId without a
    /// check.
    /// </summary>
    public static void LatchedWorldLeave(
        NavNetwork network, bool accepted, in NavSnapResult worldSnap, in NavSnapResult routeExplanation, string refuse, float holdTravel) =>
        Info($"Latched world leave accepted={accepted:yn}, edge={worldSnap.location.edgeId}, "
            + $"band={network.edges[worldSnap.location.edgeId].directedRoadBandId}, d={worldSnap.distance:F1}, "
            + $"routeD={routeExplanation.distance:F1}, refuse={refuse}, {FormatBestSnap(network, routeExplanation)}, hold={holdTravel:F1}.");

    public static void LatchedEgressOcc(int intersectionId, in RouteTracker.LatchedEgressOccSnapshot now) =>
        Info($"Latched egress occ ix={FormatOccId(intersectionId)}, {Format(now, "", ", ")}, inside={now.insideLeftover:yn}, "
            + $"found={FormatOccId(now.foundWithoutPrefer)}, loc={FormatOccId(now.locationEdge)}, next={FormatOccId(now.nextRouteEdge)}.");

    /// <summary>
    /// Prints the current snapshot beside the previous one, to show what changed before the commit.
    /// On a first snapshot, last is null and the line has "last=-" in its place.
    /// </summary>
    public static void EgressCommitOcc(int intersectionId, in RouteTracker.LatchedEgressOccSnapshot now,
        RouteTracker.LatchedEgressOccSnapshot? last, int departingEdge, string result)
    {
        if (!LogsEnabled) return;
        string before = last is not { } seen ? "last=-"
            : Piece($"{Format(seen, "last", " ")} lastInside={seen.insideLeftover:yn} lastFound={FormatOccId(seen.foundWithoutPrefer)} "
                + $"lastLoc={FormatOccId(seen.locationEdge)} lastNext={FormatOccId(seen.nextRouteEdge)}");
        Info($"Egress commit ix={FormatOccId(intersectionId)}, {Format(now, "", ", ")}, {before}, "
            + $"commitInside={now.insideLeftover:yn} commitFound={FormatOccId(now.foundWithoutPrefer)} "
            + $"commitLoc={FormatOccId(now.locationEdge)} commitNext={FormatOccId(now.nextRouteEdge)}, "
            + $"departing={FormatOccId(departingEdge)} onNext={departingEdge == now.nextRouteEdge:yn}, result={result}.");
    }

    /// <summary>
    /// Writes the fields that both egress logs share. The caller's separator goes before the
    /// planned pair, which is maneuver then index.
    /// </summary>
    static string Format(in RouteTracker.LatchedEgressOccSnapshot snapshot, string prefix, string between)
    {
        // Keeps names distinct when two snapshots share a line: "man" with the prefix "last"
        // becomes "lastMan", and an empty prefix leaves it as "man". The word must not be empty,
        // as its first letter is read.
        string Name(string word) => prefix.Length == 0 ? word : prefix + char.ToUpperInvariant(word[0]) + word[1..];
        return $"{Name("leftover")}={FormatOccId(snapshot.leftover)} {Name("man")}={FormatOccId(snapshot.leftoverMan)} "
            + $"{Name("road")}={FormatOccId(snapshot.leftoverRoad)}{between}"
            + $"{Name("planned")}={FormatOccId(snapshot.plannedMan)}/{FormatOccId(snapshot.plannedIndex)}";
    }
}
