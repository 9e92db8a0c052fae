/*
 * Converts between two scales: route distance, which is 0 where the installed route begins, and
 * visual distance, which is route distance plus _visualRouteOrigin. SetDestination reads
 * VisualRouteDistance before it swaps the routes and passes that value to SetVisualRouteOrigin
 * once the tracker is set up, so the origin absorbs the difference. UpdateVisualRouteSpeed anchors
 * again in the same way when RibbonPathKey changes, then derives the speed. The sampling methods
 * turn a distance on either scale into a place on an edge and its lane.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation.Following;

// The line on the road must not jump when its route is replaced. Drawing therefore uses a distance of its own, which continues across every change.
public sealed partial class RouteFollower
{
    float _visualRouteOrigin;                 // visual distance of the route's start
    float _visualRouteSpeed;                  // metres per second
    /// <summary>
    /// The first is the distance at the previous speed update; the second is what the property
    /// returns while the presentation is frozen.
    /// </summary>
    float _lastVisualRouteDistance, _retainedVisualRouteDistance;
    bool _hasVisualRouteDistance;
    bool _hasPublishedLocalizationFrame;      // the tracker has located the car since the last change
    long _visualAnchoredPathKey;

    public float VisualRouteSpeed => _visualRouteSpeed;
    public float VisualRouteStartDistance => _visualRouteOrigin;
    public float VisualRouteEndDistance => _visualRouteOrigin + _route.totalDistance;
    /// <summary>
    /// Visual distance of s = 0 on the first edge, as far back as TrySampleBeforeRouteStart can
    /// reach. With an origin of 100 and enterS 12 it is 88.
    /// </summary>
    public float RibbonRouteStartDistance => HasRoute ? _visualRouteOrigin - _route.steps[0].enterS : _visualRouteOrigin;

    /// <summary>The car's visual distance.</summary>
    public float VisualRouteDistance
    {
        get
        {
            if (!HasRoute) return _visualRouteOrigin;
            // Reading has a side effect: it renews the retained value, which later reads return
            // while frozen.
            if (!ShouldFreezePresentation()) _retainedVisualRouteDistance = _visualRouteOrigin + CalculateVisualRouteDistance();
            return _retainedVisualRouteDistance;
        }
    }

    float CalculateVisualRouteDistance()
    {
        if (!HasRoute || !_tracker.location.IsValid || ShouldFreezePresentation()) return 0;
        ref readonly var step = ref _route.steps[_tracker.routeStepIndex];
        // With cumulativeDistance 120, enterS 5 and s 18 the result is 133. If the car is on
        // another edge than its step, the start of the step counts.
        return step.cumulativeDistance + (_tracker.location.edgeId == step.edgeId ? _tracker.location.s - step.enterS : 0);
    }

    /// <summary>Shifts the route so that the car keeps its visual distance.</summary>
    void SetVisualRouteOrigin(float visualDistance)
    {
        _hasPublishedLocalizationFrame = false;
        // Needs the new route and tracker in place. For a visual distance of 250 and a car 30 m
        // into the route, the origin becomes 220.
        _visualRouteOrigin = visualDistance - CalculateVisualRouteDistance();
        _lastVisualRouteDistance = _retainedVisualRouteDistance = visualDistance;
        if (HasRoute && _tracker.location.IsValid) _retainedRemainingDistance = MathF.Max(_route.totalDistance - CalculateRouteDistance(), 0);
        (_visualRouteSpeed, _hasVisualRouteDistance) = (0, true);
        _visualAnchoredPathKey = RibbonPathKey;
    }

    void UpdateVisualRouteSpeed(float deltaTime)
    {
        long key = RibbonPathKey;
        // Anchoring also resets the last distance, so the speed calculated below is about 0 in
        // this frame instead of a spike.
        if (_hasVisualRouteDistance && key != _visualAnchoredPathKey && _tracker.location.IsValid && !ShouldFreezePresentation())
            SetVisualRouteOrigin(VisualRouteDistance);
        _visualAnchoredPathKey = key;
        float distance = VisualRouteDistance;
        // The first call only records a distance, and a frame without elapsed time keeps the old
        // speed.
        if (_hasVisualRouteDistance && deltaTime > 0) _visualRouteSpeed = (distance - _lastVisualRouteDistance) / deltaTime;
        (_lastVisualRouteDistance, _hasVisualRouteDistance) = (distance, true);
    }

    // ---- the road at a distance

    NavSnapResult SampleSnap(EdgeLocation place)
    {
        var frame = NavQuery.SampleFrame(_network, place);
        return new()
        {
            location = place, worldPosition = frame.worldPosition, tangent = frame.tangent, surfaceUp = frame.surfaceUp, corridor = frame.corridor,
            laterallyInsideCorridor = true, isReliable = true,
        };
    }

    /// <summary>The centre of the lane; a lane change is a smooth curve.</summary>
    static float SampleLaneT(in NavRouteStep step, float s)
    {
        if (step.exitT == step.enterT || s <= step.lateralTransitionStartS) return step.enterT;
        float length = step.exitS - step.lateralTransitionStartS;
        // Without room for a curve the lane changes at once, which also avoids a division by zero.
        if (length <= 0) return step.exitT;
        float u = Math.Clamp((s - step.lateralTransitionStartS) / length, 0, 1);
        return step.enterT + (step.exitT - step.enterT) * Maths.SmoothStep(u);
    }

    /// <summary>
    /// Binary search for the first step that ends at or after the distance. With steps of 50 m and
    /// 30 m, 50 gives index 0 and 60 gives 1; anything beyond the end gives the last step.
    /// </summary>
    int FindRouteStep(float routeDistance)
    {
        int low = 0, high = Math.Max(_route.stepCount - 1, 0);
        while (low < high)
        {
            int middle = (low + high) / 2;
            ref readonly var step = ref _route.steps[middle];
            if (routeDistance > step.cumulativeDistance + MathF.Max(step.exitS - step.enterS, 0)) low = middle + 1;
            else high = middle;
        }
        return low;
    }

    public bool TrySampleRouteDistance(float routeDistance, out NavSnapResult sample)
    {
        sample = default;
        if (!HasRoute) return false;
        float distance = Math.Clamp(routeDistance, 0, _route.totalDistance);
        int index = FindRouteStep(distance);
        ref readonly var step = ref _route.steps[index];
        float s = MathF.Min(step.enterS + MathF.Max(distance - step.cumulativeDistance, 0), step.exitS);
        // The tracker's segment hint belongs to its own step, so other steps start from 0.
        sample = SampleSnap(new(step.edgeId, s, SampleLaneT(step, s), index == _tracker.routeStepIndex ? _tracker.location.segmentHint : 0));
        return true;
    }

    /// <summary>
    /// Takes a negative distance: −5 with enterS 12 gives s = 7. Below s = 0 the edge has no more
    /// road, so it fails.
    /// </summary>
    bool TrySampleBeforeRouteStart(float routeDistance, out NavSnapResult sample)
    {
        sample = default;
        if (!HasRoute) return false;
        ref readonly var first = ref _route.steps[0];
        float s = first.enterS + routeDistance;
        if (s < 0) return false;
        sample = SampleSnap(new(first.edgeId, s, SampleLaneT(first, s), 0));
        return true;
    }

    public bool TrySampleVisualRouteDistance(float visualRouteDistance, out NavSnapResult sample)
    {
        float distance = visualRouteDistance - _visualRouteOrigin;
        if (distance < 0) return TrySampleBeforeRouteStart(distance, out sample);
        return TrySampleOccupiedIntersectionDistance(distance, out sample) || TrySampleRouteDistance(distance, out sample);
    }

    public bool GuidanceSample(float lookaheadMeters, out NavSnapResult sample) =>
        TrySampleRouteDistance(CalculateRouteDistance() + MathF.Max(lookaheadMeters, 0), out sample);

    /// <summary>The rest of the route as points, with the route's end as the last one.</summary>
    public int CopyRoutePolyline(Vector3[]? output, float spacingMeters)
    {
        if (output is not { Length: > 0 } || !HasRoute) return 0;
        float start = CalculateRouteDistance(), remaining = RemainingDistance;
        int count = 0;
        if (remaining > 0)
        {
            float spacing = spacingMeters > 0 ? spacingMeters : remaining;
            // One place stays free for the end. With 95 m left, a spacing of 10 and ample room,
            // ten points from 0 to 90 precede it; an array of 4 gets 0, 10, 20 and the end.
            int points = (int)MathF.Min(output.Length - 1, MathF.Ceiling(remaining / spacing));
            for (; count < points && TrySampleRouteDistance(start + spacing * count, out var sample); count++) output[count] = sample.worldPosition;
        }
        if (count < output.Length && TrySampleRouteDistance(start + MathF.Max(remaining, 0), out var end)) output[count++] = end.worldPosition;
        return count;
    }
}
