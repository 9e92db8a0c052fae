/*
 * Limits the search for the car to a stretch of the route, measured in route metres around a
 * remembered centre. SizeMetricWindow repairs the centre, works out how far to look ahead and
 * back, and turns that into a range of steps; TryScanMetricWindow projects the car on those steps
 * and keeps the nearest hit that the window can explain. An accepted place replants the centre and
 * clears the collected travel, while a miss adds to that travel and so widens the next window.
 * WorldSnapBeatsRouteExplanation then tests whether a road off the route fits better.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation.Tracking;

// The car must be near its last place, so only route steps within a window around it are searched. The window grows while the car is not found.
public partial struct RouteTracker
{
    /// <summary>
    /// Metres. Distances closer than this count as equal, and the window's limits are widened by it
    /// against rounding.
    /// </summary>
    const float InteriorTieEpsilon = 0.001f;
    const float LeastBaseRadius = 15;      // metres
    const float RivalGain = 1;             // metres by which another road must lie nearer
    const float LongestInteriorOverhang = 0.5f;

    /// <summary>
    /// The centre is a step, a place on it and the edge it had when planted; the edge shows later
    /// whether the step still means the same road.
    /// </summary>
    int _windowCentreStep;
    float _windowCentreS;
    int _windowCentreEdgeId;
    bool _windowCentreValid;
    float _signedTravelForward;            // metres driven along the route while the car was not found on it
    /// <summary>
    /// Metres driven backwards. Above 0 it opens the window behind the centre, which is otherwise
    /// closed.
    /// </summary>
    float _reverseTravelObserved;

    /// <summary>The steps to look at, and this frame's travel along the road.</summary>
    public readonly record struct MetricWindow(float center, float forward, float backward, int firstStep, int lastStep, float alongThis, float revThis);

    public static float MetricWindowBaseRadius(NavNetwork network) => MathF.Max(network.endpointPreferenceRadius, LeastBaseRadius);

    /// <summary>
    /// Must run before lastWorldPosition moves on, because the travel of this frame is measured
    /// from it. With a radius of 20, a centre at 100 m, 2 m driven now and 25 m collected earlier,
    /// the window reaches from 100 to 125 m.
    /// </summary>
    public MetricWindow SizeMetricWindow(NavRoute route, NavNetwork network, Vector3 worldPosition, float offRouteEvidenceMeters)
    {
        // The guard comes first: it may leave no centre at all, and the fallback then plants one.
        GuardWindowCentre(route);
        if (!_windowCentreValid) PlantWindowCentreFallback(route);

        float along = TravelAlongRoad(network, worldPosition), alongThis = MathF.Max(along, 0), revThis = MathF.Max(-along, 0);
        float radius = MetricWindowBaseRadius(network), reversed = MathF.Max(revThis, _reverseTravelObserved);
        float forward = MathF.Max(radius, MathF.Max(alongThis, MathF.Min(_signedTravelForward, offRouteEvidenceMeters)));
        // Without observed reversing nothing behind the centre is searched, so a small error can't
        // pull the car back to an earlier part of the route.
        float backward = reversed > 0 ? MathF.Min(radius, reversed) : 0;
        // The guard replants from routeStepIndex, which may itself lie past the end of a shorter
        // route. Metres then count from 0.
        bool hasCentre = _windowCentreValid && _windowCentreStep < route.stepCount;
        float center = hasCentre ? RouteMetres(route, _windowCentreStep, _windowCentreS) : 0;

        int first = _windowCentreValid ? _windowCentreStep : 0, last = first;
        for (int i = 0; i < route.stepCount; i++)
        {
            ref readonly var step = ref route.steps[i];
            // A step whose exitS lies before its enterS counts as a point, not as a negative
            // length.
            float end = step.cumulativeDistance + MathF.Max(step.exitS - step.enterS, 0);
            if (end < center - backward || step.cumulativeDistance > center + forward) continue;
            (first, last) = (Math.Min(first, i), Math.Max(last, i));
        }
        first = Math.Clamp(first, 0, route.stepCount - 1);
        last = Math.Clamp(last, first, route.stepCount - 1);
        // While latched, the range ends with the latched span, whatever the metres say, and begins
        // no later than the entry step. The scan still checks the metres of most hits.
        if (IsLatched)
        {
            last = Math.Min(GetLatchedSpanLastStep(route, network), route.stepCount - 1);
            first = Math.Min(first, routeEntryStep >= 0 ? Math.Min(routeEntryStep, last) : last);
        }
        return new(center, forward, backward, first, last, alongThis, revThis);
    }

    /// <summary>
    /// Signed: with tangent (0, 0, 1) a move of (0.5, 0, -2) gives -2, which the caller counts as 2
    /// m of reversing.
    /// </summary>
    readonly float TravelAlongRoad(NavNetwork network, Vector3 worldPosition)
    {
        if (!_windowCentreValid) return 0;
        var tangent = NavQuery.SampleTangent(network, new(_windowCentreEdgeId, _windowCentreS, 0, 0));
        return tangent.LengthSquared() > LeastTangentSquared ? Vector3.Dot(tangent, worldPosition - lastWorldPosition) : 0;
    }

    /// <summary>Called when the car was not found, to search further next time.</summary>
    void WidenNextWindow(in MetricWindow window, float offRouteEvidenceMeters)
    {
        if (isApproachingRoute || !location.IsValid) return;
        // The cap equals the distance that proves the car off the route: 28 m plus 5 m with a
        // limit of 30 stays at 30.
        _signedTravelForward = MathF.Min(_signedTravelForward + window.alongThis, offRouteEvidenceMeters);
        _reverseTravelObserved += window.revThis;
    }

    public readonly bool TryScanMetricWindow(NavNetwork network, NavRoute route, Vector3 worldPosition, float maximumHeightDifference,
        float completionTolerance, in MetricWindow window, out int bestStep, out NavSnapResult best)
    {
        (bestStep, best) = (-1, default);
        float nearest = float.PositiveInfinity;
        for (int i = window.firstStep; i <= window.lastStep; i++)
        {
            ref readonly var step = ref route.steps[i];
            ref readonly var edge = ref network.edges[step.edgeId];
            if (!ProjectOn(network, step.edgeId, worldPosition, maximumHeightDifference, out var candidate)) continue;
            // With enterS 10, exitS 50 and a tolerance of 2, hits from 8 to 52 count. The first
            // step is open back to the edge's start and the last one on to its end, so a car just
            // outside the route there is still found.
            float from = i == 0 ? 0 : step.enterS - completionTolerance, to = i == route.stepCount - 1 ? edge.length : step.exitS + completionTolerance;
            if (candidate.location.s < from || candidate.location.s > to) continue;
            if (!AssociationHitExplains(network, edge, route, i, candidate, window, completionTolerance)) continue;

            bool isNearer = candidate.distance <= nearest - InteriorTieEpsilon;
            bool isTie = !isNearer && candidate.distance < nearest + InteriorTieEpsilon;
            // At a joint both steps give almost the same distance. The later one wins if the best
            // hit already lies at its step's exit, which moves the car on. The first hit is nearer
            // than infinity, so bestStep is never -1 here.
            if (!isNearer && !(isTie && best.location.s >= route.steps[bestStep].exitS - completionTolerance)) continue;
            (bestStep, best, nearest) = (i, candidate, candidate.distance);
        }
        return bestStep >= 0;
    }

    static bool ProjectOn(NavNetwork network, int edgeId, Vector3 worldPosition, float maximumHeightDifference, out NavSnapResult snap) =>
        NavQuery.TryProjectOnEdge(network, edgeId, 0, int.MaxValue, worldPosition, default, maximumHeightDifference, 180, out snap);

    public static bool AssociationHitExplains(NavNetwork network, in NavEdge edge, NavRoute route, int stepIndex, in NavSnapResult candidate,
        in MetricWindow window, float completionTolerance)
    {
        bool isClamped = IsEndpointClampSnap(network, candidate);
        // Beyond the end of an entry or exit edge the window is not asked. Other clamped hits must
        // fit it and overhang by no more than half a metre.
        if (isClamped && (edge.flags & (NavEdgeFlags.Entry | NavEdgeFlags.Exit)) != 0) return true;
        return IsInteriorExplanation(route, stepIndex, candidate.location.s, window, completionTolerance)
            && (!isClamped || candidate.longitudinalOverhang <= LongestInteriorOverhang);
    }

    public static bool IsInteriorExplanation(NavRoute route, int stepIndex, float s, in MetricWindow window, float completionTolerance)
    {
        // The tolerance applies behind the centre only when the window is closed there: centre
        // 100, forward 15, backward 0 and tolerance 2 accept 98 to 115 m; with backward 5 it is 95
        // to 115.
        float metres = RouteMetres(route, stepIndex, s), slack = window.backward <= 0 ? completionTolerance : 0;
        return metres + InteriorTieEpsilon >= window.center - window.backward - slack && metres - InteriorTieEpsilon <= window.center + window.forward;
    }

    /// <summary>True if another road, which is not on the route, is clearly nearer and leads in the car's direction.</summary>
    public static bool WorldSnapBeatsRouteExplanation(NavNetwork network, NavRoute route, Vector3 worldPosition, Vector3 velocity,
        in NavSnapResult routeExplanation, float maximumHeightDifference, out NavSnapResult worldSnap)
    {
        var heading = velocity.LengthSquared() > LeastSpeedSquared ? Maths.SafeNormalize(velocity) : routeExplanation.tangent;
        if (!NavQuery.TrySnapNearby(network, worldPosition, heading, MetricWindowBaseRadius(network), maximumHeightDifference,
                WorldAssociationHeadingGateDegrees, out worldSnap) || IsEndpointClampSnap(network, worldSnap)) return false;
        int world = worldSnap.location.edgeId, own = routeExplanation.location.edgeId;
        // The rival must be nearer by more than a metre: against 4 m on the route, 3 m is not
        // enough and 2.9 m is.
        if (world == own || worldSnap.distance + RivalGain >= routeExplanation.distance || IsEdgeOnRoute(route, world)) return false;
        // An edge in the same band as the car's own is no rival. An id of 0 or less means no band,
        // so such an edge counts as one.
        int band = network.edges[world].directedRoadBandId;
        return band <= 0 || band != network.edges[own].directedRoadBandId;
    }

    // ---- the centre of the window

    public void PlantWindowCentreFromPlace()
    {
        // Call it after routeStepIndex and location are set. It also clears the collected travel,
        // which brings the window back to its base size.
        if (location.IsValid)
            (_windowCentreStep, _windowCentreS, _windowCentreEdgeId, _windowCentreValid) = (routeStepIndex, location.s, location.edgeId, true);
        else UnplantWindowCentre();
        (_signedTravelForward, _reverseTravelObserved) = (0, 0);
    }

    public void UnplantWindowCentre()
    {
        (_windowCentreStep, _windowCentreS, _windowCentreEdgeId, _windowCentreValid) = (0, 0, -1, false);
        (_signedTravelForward, _reverseTravelObserved) = (0, 0);
    }

    /// <summary>After a change of the route, the old centre may be on another road.</summary>
    void GuardWindowCentre(NavRoute route)
    {
        if (_windowCentreValid && (_windowCentreStep >= route.stepCount || route.steps[_windowCentreStep].edgeId != _windowCentreEdgeId))
            PlantWindowCentreFromPlace();
    }

    void PlantWindowCentreFallback(NavRoute route)
    {
        if (location.IsValid) PlantWindowCentreFromPlace();
        else if (route.stepCount > 0)
        {
            // With no valid place, the beginning of the last known step is the best guess. The
            // collected travel is kept.
            int step = Math.Clamp(routeStepIndex, 0, route.stepCount - 1);
            (_windowCentreStep, _windowCentreS, _windowCentreEdgeId, _windowCentreValid) = (step, route.steps[step].enterS, route.steps[step].edgeId, true);
        }
    }
}
