using System.Numerics;

namespace Kestrava.Game.Navigation;

// car parks and other places off the road: routes lead to their entrances and begin at their exits
public static partial class NavQuery
{
    /// <summary>Metres along the edge within which a location counts as a portal's.</summary>
    public const float DestinationAreaPortalMatchS = 0.25f;

    /// <summary>The line to a route's end only leads through a portal that is at least this many metres away.</summary>
    public const float DestinationAreaPortalCollapseMeters = 0.05f;

    const float LeastNearbyStart = 5; // metres

    public static bool TryFindContainingDestinationArea(NavNetwork? network, RoutePointQuery query, out int areaIndex)
    {
        var point = new Vector2(query.x, query.z);
        for (areaIndex = 0; areaIndex < network?.destinationAreas.Length; areaIndex++)
        {
            ref readonly var area = ref network.destinationAreas[areaIndex];
            if (ContainsXZ(area.worldBounds, point) && ContainsPoint(network.destinationAreaVertices, area.firstVertex, area.vertexCount, point)
                && MathF.Abs(area.surfaceHeight - (query.y ?? area.surfaceHeight)) <= network.verticalLayerSeparation) return true;
        }
        areaIndex = -1;
        return false;
    }

    /// <summary>Whether a box holds a point, as seen from above.</summary>
    public static bool ContainsXZ(NavBounds bounds, Vector2 point) =>
        point.X >= bounds.center.X - bounds.extents.X && point.X <= bounds.center.X + bounds.extents.X
        && point.Y >= bounds.center.Z - bounds.extents.Z && point.Y <= bounds.center.Z + bounds.extents.Z;

    /// <summary>Whether a polygon contains a point: a line from the point to the right crosses its edges an odd number of times.</summary>
    public static bool ContainsPoint(Vector2[] vertices, int first, int count, Vector2 point)
    {
        bool isInside = false;
        for (int i = 0; i < count; i++)
        {
            Vector2 a = vertices[first + i], b = vertices[first + (i + count - 1) % count];
            if (a.Y > point.Y != b.Y > point.Y && point.X < a.X + (b.X - a.X) * (point.Y - a.Y) / (b.Y - a.Y)) isInside = !isInside;
        }
        return isInside;
    }

    /// <summary>Fills the output with the entrances or exits of the area that contains the point. Returns their number.</summary>
    /// <param name="areaMatched">there is such an area, and it has entrances or exits</param>
    public static int ResolveAreaPortals(NavNetwork? network, RoutePointQuery query, bool useExits, EndpointCandidates output, out bool areaMatched)
    {
        (output.count, areaMatched) = (0, false);
        if (network is not { IsUsable: true } || !TryFindContainingDestinationArea(network, query, out int areaIndex)) return 0;
        var portals = Portals(network, areaIndex, useExits);
        areaMatched = portals.Length > 0;
        output.count = Math.Min(portals.Length, output.items.Length);
        var position = new Vector3(query.x, query.y ?? network.destinationAreas[areaIndex].surfaceHeight, query.z);
        for (int i = 0; i < output.count; i++)
            output.items[i] = MeasurePoseOnLocation(network, portals[i].location, position, network.endpointPreferenceRadius);
        return output.count;
    }

    static ReadOnlySpan<NavDestinationAreaPortal> Portals(NavNetwork network, int areaIndex, bool useExits)
    {
        ref readonly var area = ref network.destinationAreas[areaIndex];
        return useExits ? network.destinationAreaPortals.AsSpan(area.firstExit, area.exitCount)
            : network.destinationAreaPortals.AsSpan(area.firstEntrance, area.entranceCount);
    }

    /// <summary>The position of the portal that is connected to the network at this place.</summary>
    public static bool TryGetAreaPortalWorld(NavNetwork? network, int areaIndex, bool useExits, int edgeId, float s, out Vector3 world)
    {
        world = default;
        if (network == null || areaIndex < 0 || areaIndex >= network.destinationAreas.Length) return false;
        foreach (ref readonly var portal in Portals(network, areaIndex, useExits))
        {
            if (portal.location.edgeId != edgeId || MathF.Abs(portal.location.s - s) >= DestinationAreaPortalMatchS) continue;
            world = portal.worldPosition;
            return true;
        }
        return false;
    }

    // ---- out of an area, or straight onto the road

    /// <summary>Whether a car in an area leaves by its exits. It does not when it stands on a road that passes through.</summary>
    public static bool UseAreaExits(NavNetwork? network, Vector3 worldPosition, Vector3 heading, float maximumHeightDifference, float headingDifferenceDegrees)
    {
        if (network is not { IsUsable: true }) return false;
        if (!TryFindContainingDestinationArea(network, RoutePointQuery.FromWorldPosition(worldPosition), out int areaIndex)) return false;
        return network.destinationAreas[areaIndex].exitCount > 0
            && !(TryGetOrdinaryNearbyStart(network, worldPosition, heading, maximumHeightDifference, headingDifferenceDegrees, out var nearby)
                && IsOrdinaryOnRouteStart(network, nearby));
    }

    /// <summary>The nearest open road that leads the same way, or else the nearest stub of one at an intersection.</summary>
    public static bool TryGetOrdinaryNearbyStart(NavNetwork? network, Vector3 worldPosition, Vector3 heading, float maximumHeightDifference,
        float headingDifferenceDegrees, out NavSnapResult nearby)
    {
        return TrySnap(NavEdgeFlags.Road, NavEdgeFlags.None, out nearby) || TrySnap(NavEdgeFlags.Entry, NavEdgeFlags.Exit, out nearby);

        bool TrySnap(NavEdgeFlags required, NavEdgeFlags alternate, out NavSnapResult snap) =>
            TrySnapNearby(network, worldPosition, heading, MathF.Max(network?.endpointPreferenceRadius ?? 0, LeastNearbyStart), maximumHeightDifference,
                headingDifferenceDegrees, out snap, required, alternate, NavEdgeFlags.Internal) && network!.edges[snap.location.edgeId].directedRoadBandId > 0;
    }

    /// <summary>The car is on the road, or hardly beside it.</summary>
    public static bool IsOrdinaryOnRouteStart(NavNetwork network, in NavSnapResult snap) =>
        IsPhysicalRoadBandEdge(network.edges[snap.location.edgeId])
        && snap.location.t >= snap.corridor.X - network.corridorExitMargin && snap.location.t <= snap.corridor.Y + network.corridorExitMargin;
}
