/*
 * Puts the line to the road, the route and the line to the destination on one distance scale, on
 * which callers can sample positions. The entry line lies before the road's start distance and the
 * exit line after its end distance. Lengths and positions are worked out on demand from the
 * tracker, the route and the car's position, and no result is stored here. The length and sampling
 * methods must choose the same gate and apply the same test to it, or the lines would not meet the
 * road.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.Following;

// Off the road, the displayed route is a straight line: from the car to the start of the route, and from its end to the destination. In a car park
// it leads through the gate.
public sealed partial class RouteFollower
{
    /// <summary>
    /// A gate closer than this to the road end of the line, measured horizontally, is ignored.
    /// </summary>
    const float SamePoint = 0.05f;   // metres
    const float NoLength = 0.001f;

    /// <summary>
    /// During the approach the road begins at the current visual distance; afterwards it begins at
    /// the fixed origin.
    /// </summary>
    public float PresentationRoadStartDistance => _tracker.isApproachingRoute ? VisualRouteDistance : _visualRouteOrigin;
    public float PresentationRoadEndDistance => VisualRouteEndDistance;
    /// <summary>
    /// With the road starting at 100 and an entry line of 30 m, the presentation starts at 70.
    /// </summary>
    public float PresentationStartDistance => PresentationRoadStartDistance - GetPresentationEntryLength();
    public float WayToRoad => HasRoute ? GetPresentationEntryLength() : 0;
    public float PresentationEndDistance => PresentationRoadEndDistance + GetPresentationExitLength();
    /// <summary>
    /// During the approach the focus is the car's end of the entry line, because the car is not on
    /// the road yet.
    /// </summary>
    public float PresentationFocusDistance => _tracker.isApproachingRoute ? PresentationStartDistance : VisualRouteDistance;

    public RouteApproachView Approach => new(_tracker.isApproachingRoute, StartApproachAimWorldPosition());

    public RouteIntersectionView Intersection => new(_tracker.intersectionId,
        _tracker.ingressIndex >= 0 ? _network.intersectionIngresses[_tracker.ingressIndex].ingressPortId : -1,
        _tracker.survivorMask, _tracker.plannedManeuverIndex);

    /// <summary>
    /// Aims at the gate until the car is within SamePoint of it, then at the approach point.
    /// </summary>
    Vector3 StartApproachAimWorldPosition()
    {
        var aim = _tracker.approachWorldPosition;
        return TryGetStartApproachVia(aim, out var via) && Vector3.Distance(via, _worldPosition) > SamePoint ? via : aim;
    }

    /// <summary>
    /// Finds the exit gate of the area around the car, chosen for the route's first point. The via
    /// point can be filled even when the result is false, as when the gate lies at the start
    /// itself, so use it only on true.
    /// </summary>
    bool TryGetStartApproachVia(Vector3 startSnap, out Vector3 via)
    {
        via = default;
        if (!_tracker.isApproachingRoute || !HasRoute || !LeavesAreaByExits(_worldPosition)) return false;
        return NavQuery.TryFindContainingDestinationArea(_network, RoutePointQuery.FromWorldPosition(_worldPosition), out int area)
            && NavQuery.TryGetAreaPortalWorld(_network, area, useExits: true, _route.steps[0].edgeId, _route.steps[0].enterS, out via)
            && RouteTracker.HorizontalDistance(via, startSnap) >= SamePoint;
    }

    /// <summary>
    /// Counterpart at the other end: the area is looked up from the destination, not from the car,
    /// and its entrances are used.
    /// </summary>
    bool TryGetDestApproachVia(Vector3 endSnap, out Vector3 via)
    {
        via = default;
        if (!HasRoute || !NavQuery.TryFindContainingDestinationArea(_network, _destination, out int area)) return false;
        ref readonly var last = ref _route.steps[_route.stepCount - 1];
        return NavQuery.TryGetAreaPortalWorld(_network, area, useExits: false, last.edgeId, last.exitS, out via)
            && RouteTracker.HorizontalDistance(via, endSnap) >= SamePoint;
    }

    float GetPresentationEntryLength()
    {
        if (!_tracker.isApproachingRoute || !TrySampleVisualRouteDistance(VisualRouteDistance, out var start)) return 0;
        // Passing the start itself as via means that there is no gate, and the length is that of
        // the straight line.
        return PresentationChordLength(_worldPosition, start.worldPosition,
            TryGetStartApproachVia(start.worldPosition, out var via) ? via : start.worldPosition);
    }

    /// <summary>
    /// Does not depend on the approach: the exit line exists as long as the route does.
    /// </summary>
    float GetPresentationExitLength()
    {
        if (!HasRoute || !TrySampleVisualRouteDistance(VisualRouteEndDistance, out var end)) return 0;
        var destination = DestinationWorldPosition;
        return PresentationChordLength(end.worldPosition, destination, TryGetDestApproachVia(end.worldPosition, out var via) ? via : destination);
    }

    /// <summary>
    /// With a gate, the two legs are added: 30 m to the gate and 40 m onwards make 70.
    /// </summary>
    static float PresentationChordLength(Vector3 from, Vector3 to, Vector3 via) =>
        RouteTracker.HorizontalDistance(via, to) < SamePoint ? Vector3.Distance(from, to) : Vector3.Distance(from, via) + Vector3.Distance(via, to);

    /// <summary>
    /// Uses the same gate test as the length above. With 30 m to the gate, 45 m along lies 15 m
    /// behind it.
    /// </summary>
    static Vector3 SamplePresentationChord(float along, Vector3 from, Vector3 to, Vector3 via)
    {
        if (RouteTracker.HorizontalDistance(via, to) < SamePoint) return Along(from, to, along);
        float toVia = Vector3.Distance(from, via);
        return along <= toVia ? Along(from, via, along) : Along(via, to, along - toVia);
    }

    static Vector3 Along(Vector3 from, Vector3 to, float metres)
    {
        float length = Vector3.Distance(from, to);
        // Two points that nearly coincide would mean a division by about zero. The clamp keeps
        // positions outside the line at its ends.
        return length <= NoLength ? to : from + (to - from) * Math.Clamp(metres / length, 0, 1);
    }

    public bool TrySamplePresentationDistance(float presentationDistance, out NavSnapResult sample)
    {
        sample = default;
        if (!HasRoute) return false;
        float roadStart = PresentationRoadStartDistance, roadEnd = PresentationRoadEndDistance, entry = GetPresentationEntryLength();
        if (entry > NoLength && presentationDistance < roadStart)
        {
            // The sample at the road's start supplies the other fields; PlaceOnChord then changes
            // just the position and the tangent.
            if (!TrySampleVisualRouteDistance(roadStart, out sample)) return false;
            var start = sample.worldPosition;
            var via = TryGetStartApproachVia(start, out var gate) ? gate : start;
            // Converts to metres from the car: with the road at 100, an entry of 30 and a distance
            // of 85, this is 15.
            PlaceOnChord(ref sample, _worldPosition, SamplePresentationChord(presentationDistance - (roadStart - entry), _worldPosition, start, via));
            return true;
        }
        if (presentationDistance <= roadEnd) return TrySampleVisualRouteDistance(presentationDistance, out sample);
        if (!TrySampleVisualRouteDistance(roadEnd, out sample)) return false;
        // Without an exit line, distances past the end keep the sample at the road's end.
        if (GetPresentationExitLength() > NoLength)
        {
            var (end, destination) = (sample.worldPosition, DestinationWorldPosition);
            var via = TryGetDestApproachVia(end, out var gate) ? gate : destination;
            PlaceOnChord(ref sample, end, SamplePresentationChord(presentationDistance - roadEnd, end, destination, via));
        }
        return true;
    }

    static void PlaceOnChord(ref NavSnapResult sample, Vector3 from, Vector3 position)
    {
        var way = position - from;
        sample.worldPosition = position;
        // The limit is squared, so it means 1 cm. Closer to the line's beginning the direction
        // would be unreliable, and the road's tangent stays.
        if (way.LengthSquared() > 1e-4f) sample.tangent = Maths.SafeNormalize(way);
    }
}
