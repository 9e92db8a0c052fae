/*
 * Holds the counters, sums and maxima that RouteFollower gathers in its _metrics field, and names
 * the causes into which a lost route is sorted. The fields are mutable, so the follower adds to
 * them in place, while a reader of DriveMetrics gets a copy. Each cause has its own counter here,
 * so a new one needs a counter and a case in CountEscalation.
 */
namespace Kestrava.Game.Navigation.Following;

/// <summary>Why the tracker decided that a car has left its route.</summary>
public enum SuspectEscalation { Reverse, WindowMiss, EndpointClamp, InJunction, InJunctionTruePositive, SoftShoulder, Other }

/// <summary>Statistics about how well one drive to a destination was tracked; for diagnostics only. Distances in metres, times in seconds.</summary>
public record struct RouteDriveMetrics(
    int repathCount, int semanticEqualCount,
    int suspectEntryCount, int suspectResolvedCount, int suspectReassociatedCount, int suspectEscalatedCount,
    float suspectResolvedTotalMeters, float suspectResolvedMaxMeters, float suspectLastResolvedMeters,
    float maximumFocusSeparation, float maximumApproachFocusSeparation, float maximumRouteLocationStalenessMeters,
    float needsRepathTotalMeters, float needsRepathMaximumMeters, float needsRepathTotalSeconds, float needsRepathMaximumSeconds,
    float needsRepathMaximumStaleMeters, int needsRepathEpisodeCount, int recoveryRejectedCount, int recoverySuppressedCount,
    int ribbonBuildFailures, int ribbonMapMisses, int ribbonLatticeClamped,
    int disagreementCount, int edgeFlipsWhileStationary, int remainNonMonotoneFrames,
    int escalationSoftShoulder, int escalationInJunction, int escalationInJunctionTruePositive, int escalationEndpointClamp,
    int escalationWindowMiss, int escalationOther, int escalationReverse, int pmeFalsePositiveCount,
    int frameNoneHandled, int frameNoneUnhandled, int frameNoneEntry, int frameNoneExit, int frameNoneInternal, int frameNoneRoad,
    int earlyCompleteRemainFail, int ribbonCorridorChanges)
{
    /// <summary>
    /// Averages over episodes, not frames: three episodes that peaked at 2, 4 and 6 m give 12 / 3 =
    /// 4. The test avoids the NaN of 0 / 0.
    /// </summary>
    public readonly float AverageSuspectResolvedMeters => suspectResolvedCount < 1 ? 0 : suspectResolvedTotalMeters / suspectResolvedCount;
}
