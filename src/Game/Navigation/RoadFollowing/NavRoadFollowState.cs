namespace Kestrava.Game.Navigation.RoadFollowing;

/// <summary>The state of one car that follows a road.</summary>
public record struct NavRoadFollowState
{
    internal const int ScratchLength = 32;

    public EdgeLocation occupied;
    public float heldT;                       // metres beside the road's middle that the driver has chosen
    public bool heldTCaptured;
    public int chosen;                        // the lane path through the next intersection; −1 for none
    public sbyte lastAcceptedTravelSign;      // 1 along the edge, −1 against it, 0 undecided
    public bool lastHasDestination;

    // for developers
    public bool debugPastEnd, debugStepped;
    public float debugSnapHorizontalDistance;
    public bool debugWasClamped;
    public NavRoadFollowTickPath debugTickPath;
    public int debugGatherCount, debugAcquireEdgeId;
    public float debugHeadingDeltaDegrees;
    public EdgeLocation debugLost;
    public int debugLostChosen;
    public sbyte debugLostTravelSign;
    public FollowStepDecision debugStepDecision;
    public FollowHoldQualitySnapshot debugHoldQuality, debugHoldQualityHud;
    public int debugHoldQualityLatchEdgeId;
    public FollowHoldQualityReason debugHoldQualityLatchReason;

    public NavSnapResult[] gatherScratch;
    public int[] gatherEdgeIds;

    public static NavRoadFollowState Create() => New(new NavSnapResult[ScratchLength], new int[ScratchLength]);

    public void Reset() => this = New(gatherScratch, gatherEdgeIds);

    static NavRoadFollowState New(NavSnapResult[] scratch, int[] edgeIds) => new()
    {
        occupied = EdgeLocation.Invalid, debugLost = EdgeLocation.Invalid, chosen = -1, debugLostChosen = -1, debugAcquireEdgeId = -1,
        debugHoldQualityLatchEdgeId = -1, gatherScratch = scratch, gatherEdgeIds = edgeIds,
    };
}
