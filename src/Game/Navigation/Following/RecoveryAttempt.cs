using System.Numerics;

namespace Kestrava.Game.Navigation.Following;

/// <summary>Where a new search starts: on the road below the car, on a stub of one, nearby, or on the car's path through an intersection.</summary>
public enum RecoveryStartSource { RoadOccupancy, StubOccupancy, EndpointFallback, PlannedManeuver, DirectedBandHeal }

/// <summary>What a failed search waits for before it is repeated: another road or route, or some metres of driving.</summary>
public enum RecoveryRetryPolicy { Identity, Progress }

/// <summary>The last search that failed. Without it, a car that stands beside its route would search in every frame.</summary>
public record struct RecoveryAttempt
{
    public int directedRoadBandId;
    public Vector3 worldPosition, tangent;
    public bool suppressionLogged;
    public bool unlocalized;              // the tracker did not know the car's place
    public bool burnedBySemanticEqual;    // it found the current route again
    public RecoveryRetryPolicy retryPolicy;
    public int seedEdgeId, seedSBucket, routeRevision, unlocalizedRecordCount, deniedCount;
    public string? lastDeniedGate;
    public bool rejectedByNearTap;        // the route was a long loop to a destination close by
}

public readonly record struct RecoverySearchResult(bool recovered, bool ranSearch, RecoveryRetryPolicy retryPolicy, NavSnapResult seed, bool rejectedByNearTap);
