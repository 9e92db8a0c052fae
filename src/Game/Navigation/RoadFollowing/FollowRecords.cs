using System.Numerics;

namespace Kestrava.Game.Navigation.RoadFollowing;

/// <summary>What the route plans at its next intersection; −1 where it has no particular plan.</summary>
public readonly record struct FollowDestHint(bool hasDestination, int nextIntersectionId, int plannedConnectorIndex, int plannedEntryEdgeId);

/// <summary>The line to hold. The weight is 1 while the car follows a road.</summary>
public readonly record struct NavRoadFollowTickResult(float weight, float desiredT, Vector3 occupiedTangent);

/// <summary>How a tick found its road: kept it, moved on to the next, kept it without following it (F2), found another one, or lost it.</summary>
public enum NavRoadFollowTickPath : byte { None, Keep, Step, F2, Acquire, Invalidate }

public enum FollowStepBranch : byte { None, FlowContinuation, UniqueEntry, Chosen, UniqueContainingConnector, DeadEndTurn }

/// <summary>Why a next edge was refused.</summary>
public enum FollowStepGate : byte
{
    None, NoSuccessor, NoProject, OutsideCorridor, EndpointClamp, EntryRange, ChosenUnavailable, ChosenUnreachable, ChosenAbandoned, ChosenUTurn,
    UTurnOnlyEntry, ConnectorUTurn,
}

public enum FollowHoldQualityReason : byte { None, ProjectMiss, FailedKeep, HoldDeviation }

/// <summary>The last attempt to move on to the next edge; for developers.</summary>
public record struct FollowStepDecision
{
    public bool evaluated, succeeded, hasCandidateProjection, allowChosenStep;
    public byte attemptedBranchMask;
    public FollowStepBranch branch;
    public FollowStepGate gate;
    public int currentEdgeId;
    public NavEdgeFlags currentFlags;
    public int chosen, candidateEdgeId;
    public NavEdgeFlags candidateFlags;
    public NavSnapResult candidate;
    public float heldT;
}

/// <summary>A moment in which the lane was not held well; for developers.</summary>
public record struct FollowHoldQualitySnapshot
{
    public bool valid, emit, snapAvailable, headingAvailable, feasibleAvailable;
    public FollowHoldQualityReason reason;
    public int previousEdgeId;
    public EdgeLocation location;
    public Vector2 corridor;
    public float accessDistance;
    public bool wasClamped;
    public float remainingAlongTravel;
    public Vector3 tangent;
    public float headingErrorDegrees, heldT, desiredT, rawError;
    public sbyte travelSign;
    public float lateralRate, feasibleLateralError, speed;
}
