using System.Numerics;

namespace Kestrava.Game.Navigation.Following;

/// <summary>Where a new search may start: on a road below the car, on a stub of one, near by, or on the car's way through an intersection.</summary>
public enum RecoveryStartSource { RoadOccupancy, StubOccupancy, EndpointFallback, PlannedManeuver, DirectedBandHeal }

/// <summary>What a failed search waits for before it is tried again: another road or route, or some metres of driving.</summary>
public enum RecoveryRetryPolicy { Identity, Progress }

/// <summary>The last search that found no way back; without it a car that stands beside its route would search in every frame.</summary>
public record struct RecoveryAttempt
{
    public int directedRoadBandId;
    public Vector3 worldPosition, tangent;
    public bool suppressionLogged;
    public bool unlocalized;              // the tracker did not know the car's place
    public bool burnedBySemanticEqual;    // it found the route that is there already
    public RecoveryRetryPolicy retryPolicy;
    public int seedEdgeId, seedSBucket, routeRevision, unlocalizedRecordCount, deniedCount;
    public string? lastDeniedGate;
    public bool rejectedByNearTap;        // a loop round the block to a destination close by
}

public readonly record struct RecoverySearchResult(bool recovered, bool ranSearch, RecoveryRetryPolicy retryPolicy, NavSnapResult seed, bool rejectedByNearTap);
