/*
 * Ties the tracker to one intersection and one road into it, then narrows the maneuvers that
 * remain. UpdateIntersectionLatch latches on an entry edge and TryReconstructIntersectionLatch on
 * an internal edge; both end in EnterLatched, which sets the shared fields. While latched,
 * UpdateIntersectionIntent compares the distance driven with the points where paths separate and
 * hands the smaller mask to ApplySurvivorMask, which decides whether a new route is needed.
 * EndLatch resets the fields, so whatever needs them must run before it.
 */
using System.Numerics;

namespace Kestrava.Game.Navigation.Tracking;

// Inside an intersection: keeps track of the maneuvers that the car can still take. Each road into it has up to 32 maneuvers, stored as bits.
public partial struct RouteTracker
{
    public int intersectionId;             // −1 on the open road
    /// <summary>
    /// Index into network.intersectionIngresses as a whole, not a position within the intersection.
    /// </summary>
    public int ingressIndex;               // the road by which the car entered
    /// <summary>
    /// The value of routeStepIndex when the latch began. Searches for the planned maneuver and for
    /// the road after the intersection start here.
    /// </summary>
    public int routeEntryStep;
    /// <summary>
    /// Bit m stands for the maneuver at ingress.firstManeuver + m, so the mask has a meaning only
    /// together with ingressIndex.
    /// </summary>
    public uint survivorMask;              // the maneuvers that are still possible
    /// <summary>
    /// Counted from ingress.firstManeuver, like the bits of survivorMask. A connector's maneuverId
    /// counts over the whole network, so add firstManeuver before comparing the two.
    /// </summary>
    public int plannedManeuverIndex;       // the route's maneuver; −1 if it is ambiguous
    public int occupiedConnectorIndex;     // the lane path that the car was last found on
    public RouteLocation occupiedConnectorLocation;
    /// <summary>
    /// Compared with directedRoadBandId to recognise the road of entry. With a value of 0 or less,
    /// TryLatchedWorldLeave never releases the intersection.
    /// </summary>
    int _latchedIngressBandId;
    float _latchedNoneHoldTravel;          // metres without a connector below the car

    /// <summary>
    /// An ambiguous plan counts as viable, so it cannot trigger a new route by itself. The test for
    /// a negative index also keeps it out of the shift.
    /// </summary>
    public readonly bool IsPlannedManeuverViable => plannedManeuverIndex < 0 || (survivorMask >> plannedManeuverIndex & 1) != 0;

    /// <summary>
    /// Three maneuvers give (1 &lt;&lt; 3) - 1 = 0b111. A count of 32 needs its own case, because
    /// C# uses only the low five bits of the shift count: 1u &lt;&lt; 32 is 1, and the mask would
    /// come out empty.
    /// </summary>
    static uint FullMask(in NavIntersectionIngress ingress) => ingress.maneuverCount >= 32 ? uint.MaxValue : (1u << ingress.maneuverCount) - 1;

    readonly bool HasIngress(NavNetwork network) => ingressIndex >= 0 && ingressIndex < network.intersectionIngresses.Length;

    /// <summary>
    /// Indexes go back to −1 because 0 is a valid index. The episode state is left alone here;
    /// EndLatch deals with it.
    /// </summary>
    public void ClearIntersection()
    {
        intersectionId = ingressIndex = routeEntryStep = plannedManeuverIndex = occupiedConnectorIndex = -1;
        (survivorMask, occupiedConnectorLocation) = (0, RouteLocation.Invalid);
        (_latchedIngressBandId, _latchedNoneHoldTravel) = (0, 0);
        ForgetLeaving();
        frame.occupiedConnectorIndex = -1;
    }

    /// <summary>The car has left the intersection. A blocked maneuver stays blocked.</summary>
    void EndLatch()
    {
        ClearIntersection();
        // Other episode states outlive the latch. UpdateIntersectionLatch clears a released,
        // blocked episode once the location no longer belongs to its intersection.
        if (episodeState is PmeEpisodeState.Latched or PmeEpisodeState.PmeActive) ClearPmeEpisode();
    }

    // ---- entering

    public void UpdateIntersectionLatch(NavNetwork network, NavRoute route)
    {
        int here = IntersectionOf(network, location);
        if (IsReleasedBlocked && here != episodeKey.IntersectionId) ClearPmeEpisode();
        if (IsLatched)
        {
            // The latch is not ended here. The location is only noted, and
            // ApplyPendingEgressCommit later uses it together with the latch fields, which must
            // still be set by then.
            if (here != intersectionId && routeStepIndex >= routeEntryStep) (_pendingEgressCommit, _pendingEgressLocation) = (true, location);
            return;
        }
        if (!Has(network, location.ToEdgeLocation(), NavEdgeFlags.Entry) || here < 0 || here >= network.intersections.Length) return;
        var intersection = network.intersections[here];
        for (int i = intersection.firstIngress; i < intersection.firstIngress + intersection.ingressCount; i++)
        {
            var ingress = network.intersectionIngresses[i];
            for (int m = ingress.firstManeuver; m < ingress.firstManeuver + ingress.maneuverCount; m++)
            {
                int connector = FindConnectorContainingEdge(network, network.intersectionManeuvers[m], m, location.edgeId, -1);
                if (connector < 0) continue;
                int planned = FindPlannedManeuverForIngress(network, route, here, i, routeStepIndex);
                // The arguments depend on the ingress and not on m, so a block concerns the
                // ingress with its planned maneuver. The search goes on, and another ingress that
                // shares the edge can still latch.
                if (IsReleasedBlockedFor(here, i, planned)) continue;
                EnterLatched(network, here, i, ingress, planned, connector, location);
                return;
            }
        }
    }

    /// <summary>For a car that is already inside an intersection. A path that two roads share does not tell where the car came from.</summary>
    public void TryReconstructIntersectionLatch(NavNetwork network, NavRoute route)
    {
        int here = IntersectionOf(network, location), found = -1, from = -1;
        if (!Has(network, location.ToEdgeLocation(), NavEdgeFlags.Internal) || here < 0 || here >= network.intersections.Length) return;
        var intersection = network.intersections[here];
        for (int i = intersection.firstIngress; i < intersection.firstIngress + intersection.ingressCount; i++)
        {
            var ingress = network.intersectionIngresses[i];
            for (int m = ingress.firstManeuver; m < ingress.firstManeuver + ingress.maneuverCount; m++)
            {
                int connector = FindConnectorContainingEdge(network, network.intersectionManeuvers[m], m, location.edgeId, -1);
                if (connector < 0) continue;
                // A second ingress with the same edge ends the search without a latch. Several
                // maneuvers of one ingress are no conflict: if maneuvers 4 and 5 of ingress 2 both
                // contain the edge, the connector of 5 is kept.
                if (from >= 0 && from != i) return;
                (found, from) = (connector, i);
            }
        }
        if (found < 0) return;
        int planned = FindPlannedManeuverForIngress(network, route, here, from, routeStepIndex);
        if (!IsReleasedBlockedFor(here, from, planned))
            EnterLatched(network, here, from, network.intersectionIngresses[from], planned, found, location);
    }

    /// <summary>
    /// Starts with all maneuvers of the ingress possible. The current routeStepIndex becomes
    /// routeEntryStep, so the caller must have brought it up to date first.
    /// </summary>
    public void EnterLatched(NavNetwork network, int latchedIntersectionId, int latchedIngressIndex, in NavIntersectionIngress ingress,
        int latchedPlannedManeuver, int connectorIndex, RouteLocation connectorLocation)
    {
        (intersectionId, ingressIndex, plannedManeuverIndex) = (latchedIntersectionId, latchedIngressIndex, latchedPlannedManeuver);
        (occupiedConnectorIndex, occupiedConnectorLocation) = (connectorIndex, connectorLocation);
        (routeEntryStep, survivorMask) = (routeStepIndex, FullMask(ingress));
        (episodeState, episodeKey) = (PmeEpisodeState.Latched, default);
        (_lastLatchPresenceWorldPosition, _unconfirmedLatchTravelDistance, _latchedNoneHoldTravel) = (lastWorldPosition, 0, 0);
        _latchedIngressBandId = ResolveLatchedIngressBandId(network, connectorIndex);
        ForgetLeaving();
        NavLog.IntersectionGeometry(network, intersectionId, ingressIndex, connectorLocation.ToEdgeLocation());
    }

    // ---- the route's maneuver

    public readonly int FindPlannedManeuver(NavNetwork network, NavRoute route) => FindPlannedManeuver(network, route, routeEntryStep);

    /// <summary>
    /// Gives −1 when the tracker is not latched, otherwise an index that fits survivorMask.
    /// </summary>
    public readonly int FindPlannedManeuver(NavNetwork network, NavRoute route, int entryStep) =>
        IsLatched && HasIngress(network) ? FindPlannedManeuverForIngress(network, route, intersectionId, ingressIndex, entryStep) : -1;

    /// <summary>The first edge of the route that only one maneuver uses identifies the maneuver.</summary>
    public static int FindPlannedManeuverForIngress(NavNetwork network, NavRoute route, int latchedIntersectionId, int latchedIngressIndex, int entryStep)
    {
        if (latchedIntersectionId < 0 || latchedIngressIndex < 0) return -1;
        var ingress = network.intersectionIngresses[latchedIngressIndex];
        for (int step = Math.Max(entryStep, 0); step < route.stepCount; step++)
        {
            int edge = route.steps[step].edgeId;
            // Beyond the intersection no edge can tell the maneuvers apart, so the plan stays
            // ambiguous. This also happens at once if the entry step itself lies outside.
            if (network.edges[edge].intersectionId != latchedIntersectionId) return -1;
            uint mask = 0;
            for (int m = 0; m < ingress.maneuverCount; m++)
                if (FindConnectorContainingEdge(network, network.intersectionManeuvers[ingress.firstManeuver + m], ingress.firstManeuver + m, edge, -1) >= 0)
                    mask |= 1u << m;
            // If the first edge lies on maneuvers 0 and 2, the mask is 0b101 and the search goes
            // on. If the next lies only on 2, the mask is 0b100 and the result is 2.
            if (BitOperations.PopCount(mask) == 1) return LowestSetBit(mask);
        }
        return -1;
    }

    // ---- which maneuvers are left

    public NavStatus UpdateIntersectionIntent(
        NavNetwork network, Vector3 worldPosition, float maximumHeightDifference, float margin, bool allowTrackedMaskClears)
    {
        // Reads the ingress without a check, so the caller must have made sure of HasIngress.
        var ingress = network.intersectionIngresses[ingressIndex];
        if (TryGetTrackedConnector(network, ingress, out int tracked, out uint trackedMask))
        {
            TryAssignTrackedLeftover(network, tracked);
            // Before the first separation all paths still coincide, so position says nothing about
            // the choice and no bit may fall.
            if (allowTrackedMaskClears && TryConnectorChainArclength(network, tracked, location, out float driven)
                && driven >= EarliestDivergence(network, ingress))
            {
                uint next = 0;
                // A maneuver stays if it belongs to the tracked path or separates only further
                // ahead. With 12 m driven, separations at 8, 10 and 20 m and a tracked mask of
                // 0b001, next is 0b101: maneuver 1 is out, maneuver 2 is still open.
                for (int m = 0; m < ingress.maneuverCount; m++)
                    if ((trackedMask >> m & 1) != 0 || network.intersectionManeuvers[ingress.firstManeuver + m].divergenceS > driven) next |= 1u << m;
                // The AND keeps eliminated maneuvers from coming back when the tracked path
                // changes.
                var status = ApplySurvivorMask(network, ingress, survivorMask & next);
                if (status.NeedsRepath) return status;
            }
        }
        TryOccupyLatchedLeftover(network, worldPosition, maximumHeightDifference, margin);
        return NavStatus.Following;
    }

    /// <summary>Metres from the intersection's start to the point where the first two paths separate.</summary>
    static float EarliestDivergence(NavNetwork network, in NavIntersectionIngress ingress)
    {
        // Without maneuvers the result stays infinite, and no distance driven can reach it.
        float earliest = float.PositiveInfinity;
        for (int m = 0; m < ingress.maneuverCount; m++)
            earliest = MathF.Min(earliest, network.intersectionManeuvers[ingress.firstManeuver + m].divergenceS);
        return earliest;
    }

    /// <summary>
    /// Stores the mask and derives the status from it. With planned maneuver 1, a mask of 0b101
    /// lacks bit 1, so the tracker goes off route and asks for a new one. An empty mask releases
    /// the intersection, except on a roundabout loop, where all maneuvers open again.
    /// </summary>
    public NavStatus ApplySurvivorMask(NavNetwork network, in NavIntersectionIngress ingress, uint nextMask)
    {
        // Must come first, since IsPlannedManeuverViable reads the field.
        survivorMask = nextMask;
        if (nextMask != 0)
        {
            if (IsPlannedManeuverViable) return NavStatus.Following;
            EnterPmeActive();
            MarkOffRoute();
            return NavStatus.Repath(RepathReason.PlannedManeuverEliminated);
        }
        if (Has(network, location.ToEdgeLocation(), NavEdgeFlags.RoundaboutLoop))
        {
            survivorMask = FullMask(ingress); // the car goes round once more
            return NavStatus.Following;
        }
        ReleasePmeOpen();
        return NavStatus.Repath(RepathReason.AllManeuversEliminated);
    }

    /// <summary>Logs which maneuvers the last frame has eliminated, or that the car is on another one than planned.</summary>
    /// <param name="after">this tracker, one update later</param>
    readonly void LogIntent(NavNetwork network, in RouteTracker after, Vector3 velocity, float maximumHeightDifference, float margin)
    {
        var ingress = network.intersectionIngresses[ingressIndex];
        // Bits set before the update and clear after it: 0b111 before and 0b101 after give 0b010.
        uint closed = survivorMask & ~after.survivorMask;
        bool isElsewhere = after.occupiedConnectorIndex != occupiedConnectorIndex && !after.LeftoverManeuverIsPlanned(network);
        if (closed == 0 && !isElsewhere || !TryGetTrackedConnector(network, ingress, out int tracked, out _)) return;
        TryConnectorChainArclength(network, tracked, location, out float driven);
        ProjectOn(network, location.edgeId, lastWorldPosition, maximumHeightDifference, out var competing);
        for (int m = 0; m < ingress.maneuverCount; m++)
        {
            bool isClosed = (closed >> m & 1) != 0;
            // When the car is merely on another connector, the planned maneuver is the one to log;
            // the others are logged only if their bit fell.
            if (!isClosed && !(isElsewhere && m == plannedManeuverIndex)) continue;
            var maneuver = network.intersectionManeuvers[ingress.firstManeuver + m];
            IsInsideManeuver(network, maneuver, lastWorldPosition, maximumHeightDifference, margin, out float lateral, out _, out _, out int nearest);
            NavSnapResult way = new() { location = EdgeLocation.Invalid };
            if (nearest >= 0 && TryConnectorInternalLocation(network, nearest, out var inside))
                ProjectOn(network, inside.edgeId, lastWorldPosition, maximumHeightDifference, out way);
            NavLog.IntentEliminated(intersectionId, m, isClosed, lateral, tracked, nearest, driven, maneuver.divergenceS, EarliestDivergence(network, ingress),
                isClosed ? "diverged" : "other-connector", competing, way, velocity);
        }
    }

    public readonly bool TryGetOccupiedConnectorArclength(NavNetwork network, out float arclength) =>
        TryConnectorChainArclength(network, occupiedConnectorIndex, occupiedConnectorLocation, out arclength);

    /// <summary>
    /// An arc length that cannot be measured counts as not past the divergence.
    /// </summary>
    public readonly bool IsPhysicallyPlausiblyPastDivergence(NavNetwork network, float earliestDivergence) =>
        TryGetOccupiedConnectorArclength(network, out float driven) && driven >= earliestDivergence;
}
