using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare.Authoring;

/// <summary>Joins the end of this road to that of another. Where the number of lanes changes, it says which lane leads where.</summary>
public sealed class NavJoinOverride : Component
{
    public NavRoadEnd roadEnd;
    public SceneObject? target;
    public NavRoadEnd targetRoadEnd;
    public NavLaneSuccessorMapping[] laneSuccessors = [];
}

/// <param name="toLaneIndex">−1 when the lane ends at the join</param>
public record struct NavLaneSuccessorMapping(int fromLaneIndex, int toLaneIndex);
