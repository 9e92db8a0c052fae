/*
 * Holds the data of one movement between two connectors: its mode, lane pairs, optional spline,
 * speed cap and penalty. It has no logic of its own.
 */
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare.Authoring;

public enum NavAuthoredMovementMode : byte { ReplaceGenerated, AddAlternative }

/// <summary>A path across an intersection that was drawn by hand.</summary>
public sealed class NavAuthoredMovement : Component
{
    public SceneObject? fromConnector, toConnector;
    public NavAuthoredMovementMode mode;
    public NavAuthoredLanePair[] lanePairs = [];
    public SplineContainer? path;
    public int alternativeOrdinal;
    public bool bidirectional;
    public float speedCapMetersPerSecond;
    public float fixedPenaltySeconds;
}
