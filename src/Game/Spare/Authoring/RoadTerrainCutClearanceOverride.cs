using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare.Authoring;

/// <summary>How far the ground is cut away around this road, in metres. Below 0 the world's default applies.</summary>
public sealed class RoadTerrainCutClearanceOverride : Component
{
    public float roadTunnelClearanceMeters = -1, roadBridgeClearanceMeters = -1;
}
