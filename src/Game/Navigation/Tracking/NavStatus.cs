/*
 * Tells whether a route is followed, finished or in need of a new plan, as an immutable value
 * whose reason is None unless Repath or a caller of the constructor supplies one.
 */
namespace Kestrava.Game.Navigation.Tracking;

public enum RouteTrackerStatus { Inactive, Following, RouteCompleted, NeedsRepath }

public enum RepathReason
{
    None, MissingRoute, Deviation, AllManeuversEliminated, ReverseReset, PlannedManeuverEliminated, Teleport, MovingDestinationLost, TailEditFailed,
}

/// <summary>The status of a route, and the reason if it must be planned again.</summary>
public readonly record struct NavStatus(RouteTrackerStatus Value, RepathReason Reason = RepathReason.None)
{
    /// <summary>
    /// Wider than IsFollowing: a completed route and one that needs a repath are active too.
    /// </summary>
    public bool IsActive => Value != RouteTrackerStatus.Inactive;
    public bool IsFollowing => Value == RouteTrackerStatus.Following;
    public bool IsComplete => Value == RouteTrackerStatus.RouteCompleted;
    public bool NeedsRepath => Value == RouteTrackerStatus.NeedsRepath;

    internal static NavStatus Following => new(RouteTrackerStatus.Following);
    internal static NavStatus Repath(RepathReason reason) => new(RouteTrackerStatus.NeedsRepath, reason);
}
