using System.Numerics;

namespace Kestrava.Game.Navigation;

// Positions are metres of the world. On a directed edge, s counts metres from its start, and t metres to the driver's right of its centre line.
// A corridor is the least and the greatest t that can be driven; lane 0 is the rightmost. A range is the first entry and the count in another array.

[Flags]
public enum NavEdgeFlags
{
    None = 0,
    Road = 1,
    FlowContinuation = 2,     // traffic flows on through the node
    Stitch = 4,               // joins two road ends
    Intersection = 8,         // uses the constant corridor
    AuthoredTurnaround = 16,
    DeadEndTurn = 32,
    SplineForward = 64,
    SplineReverse = 128,
    Entry = 256,              // from the road into the intersection
    Exit = 512,               // out of it again
    Internal = 1024,          // between the two
    UTurn = 2048,
    RoundaboutLoop = 4096,
    NonRoutable = 8192,
    AuthoredMovement = 16384,
}

/// <summary>A box along the axes: its middle, and half its size.</summary>
public record struct NavBounds(Vector3 center, Vector3 extents);

public record struct NavNode(Vector3 worldPosition, int firstOutgoing, int outgoingCount);

/// <summary>One direction of travel along a stretch of road, or a path through an intersection.</summary>
/// <param name="fixedPenaltySeconds">added when a route enters from another edge</param>
/// <param name="intersectionId">−1 for none</param>
/// <param name="directedRoadBandId">the same for all edges along one direction of one road; 0 for none</param>
public record struct NavEdge(int fromNode, int toNode, int firstSample, int sampleCount, Vector2 constantCorridor, float length, int laneCount,
    float speedMetersPerSecond, float fixedPenaltySeconds, NavEdgeFlags flags, int intersectionId, int directedRoadBandId);

/// <summary>A point of an edge's centre line.</summary>
public record struct NavSample(Vector3 worldPosition, float s, uint packedSurfaceUp, Vector2 corridor)
{
    public Vector3 surfaceUp
    {
        readonly get => NavNormalEncoding.Unpack(packedSurfaceUp);
        set => packedSurfaceUp = NavNormalEncoding.Pack(value);
    }
}

/// <summary>A lane that continues on another edge; it ends at the join if the second lane is negative.</summary>
public record struct NavLaneSuccessor(int fromEdgeId, int fromLaneIndex, int toEdgeId, int toLaneIndex);

public record struct NavGridCell(long key, int firstSegment, int segmentCount);

public record struct NavIntersectionDescriptor(int firstIngress, int ingressCount);

/// <summary>One road that leads into an intersection.</summary>
/// <param name="throughManeuverIndex">counted from the first maneuver; −1 when no way leads straight on</param>
public record struct NavIntersectionIngress(int ingressPortId, int laneCount, int firstManeuver, int maneuverCount, int throughManeuverIndex);

/// <summary>One way through an intersection, from one road to another.</summary>
/// <param name="divergenceS">metres that it shares with the other ways from the same road</param>
public record struct NavIntersectionManeuver(int firstConnector, int connectorCount, int egressPortId, float divergenceS,
    Vector2 membershipInterval0, Vector2 membershipInterval1)
{
    public readonly bool HasMembershipInterval0 => membershipInterval0.X <= membershipInterval0.Y;
    public readonly bool HasSecondInterval => membershipInterval1.X <= membershipInterval1.Y;
}

/// <summary>A path from lane to lane: its edges in driving order, and the lanes as bits.</summary>
public record struct NavIntersectionConnector(int firstEdge, int edgeCount, uint ingressLaneMask, uint egressLaneMask, int egressLaneCount, int maneuverId);

/// <summary>A place off the road where routes may end, such as a car park.</summary>
public record struct NavDestinationAreaData(NavBounds worldBounds, float surfaceHeight, int firstVertex, int vertexCount,
    int firstEntrance, int entranceCount, int firstExit, int exitCount);

public record struct NavDestinationAreaPortal(EdgeLocation location, Vector3 worldPosition);

/// <param name="segmentHint">the segment that probably holds s</param>
public record struct EdgeLocation(int edgeId, float s, float t, int segmentHint)
{
    public static readonly EdgeLocation Invalid = new(-1, 0, 0, -1);

    public readonly bool IsValid => edgeId >= 0;
}
