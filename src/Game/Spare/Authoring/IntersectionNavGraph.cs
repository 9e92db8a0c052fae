using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare.Authoring;

public enum IntersectionLayoutKind { Auto, Through, T, Plus, Y, GradeSeparatedThrough, Unknown, ConnectorFlow }

public enum IntersectionTurnPolicy { Unclassified, Forbidden, Allowed }

/// <summary>The generated paths across one intersection.</summary>
public sealed class IntersectionNavGraph : Component
{
    public SplineContainer? navSplines;
    public IntersectionLayoutKind layout;
    public string generatedGeometryKey = "";
    public IntersectionNavPort[] ports = [];
    public IntersectionNavNode[] nodes = [];
    public IntersectionNavEdge[] edges = [];
    public IntersectionTurnPolicy[] turnPolicies = []; // a row for every incoming port
    public IntersectionMovementReason[] movementReasons = [];
    public string[] authoredMovementErrors = [];

    public int GetTurnPolicyIndex(int incomingPort, int outgoingPort) => incomingPort * ports.Length + outgoingPort;
}

/// <summary>Where a road meets the intersection. The nodes are indices.</summary>
/// <param name="overrideThroughMovement">going straight on leads to <paramref name="throughEgressPort"/>, regardless of the angles</param>
public record struct IntersectionNavPort(SceneObject? connector, int incomingLaneCount, int outgoingLaneCount, int incomingNode, int outgoingNode,
    int branchNode, int mergeNode, bool overrideThroughMovement, int throughEgressPort);

public enum IntersectionNavNodeRole { Boundary, Merge, Branch, Junction }

public record struct IntersectionNavNode(Vector3 localPosition, IntersectionNavNodeRole role);

[Flags]
public enum IntersectionNavEdgeFlags
{
    None = 0,
    Entry = 1,
    Exit = 2,
    Internal = 4,
    RoundaboutLoop = 8,
    UTurn = 16,
    AuthoredMovement = 32,
    SurfaceDerived = 64,
}

public enum IntersectionNavEdgeRole : byte { None, Stub, Transition, ConnectorPath }

/// <param name="overrideLaneMasks">the two masks replace what the lanes permit by default</param>
public record struct IntersectionNavEdge(string guid, int splineIndex, int fromNode, int toNode, float corridorHalfWidth, float speedMetersPerSecond,
    float fixedPenaltySeconds, IntersectionNavEdgeFlags flags, IntersectionNavEdgeRole role, bool overrideLaneMasks, uint ingressLaneMask,
    uint egressLaneMask, IntersectionNavLaneContext laneContext, int alternativeOrdinal);

public enum IntersectionNavLaneContextKind : byte { Unresolved, Single, Band }

public record struct IntersectionNavLaneContext(IntersectionNavLaneContextKind kind, int ingressLane, int egressLane, int firstLane, int laneCount,
    float laneWidth);

public enum IntersectionMovementOutcome : byte
{
    Generated, Authored, DirectionIncompatible, SurfaceBlocked, ForbiddenByOverride, AllowedButMissing, FitFailed, ExplicitUTurnRequired,
}

/// <summary>Why there is a way from one port to another, or why not.</summary>
public record struct IntersectionMovementReason(int ingressPort, int egressPort, IntersectionMovementOutcome outcome, int connectorCount, string reason);
