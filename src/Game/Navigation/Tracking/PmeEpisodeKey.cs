namespace Kestrava.Game.Navigation.Tracking;

public enum PmeEpisodeState { Unlatched, Latched, PmeActive, ReleasedBlocked }

/// <summary>Identifies the maneuver that the car can no longer take, by its intersection and the road that leads into it.</summary>
public readonly record struct PmeEpisodeKey(int IntersectionId, int IngressIndex, int PlannedManeuverIndex)
{
    public bool IsValid => IntersectionId >= 0 && IngressIndex >= 0 && PlannedManeuverIndex >= 0;

    public override int GetHashCode() => unchecked(((IntersectionId * 397 ^ IngressIndex) * 397) ^ PlannedManeuverIndex);
}
