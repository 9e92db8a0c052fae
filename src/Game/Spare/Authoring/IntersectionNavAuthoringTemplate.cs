using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare.Authoring;

/// <summary>The settings that all intersections made from one template share.</summary>
public sealed class IntersectionNavAuthoringTemplate : Component
{
    public bool acceptAllSurfaceMaterials; // any visible surface may be a road if its shape fits
    public IntersectionTurnOverride[] turnOverrides = [];
}

public enum IntersectionTurnOverrideMode : byte { Inherit, ForceAllowed, ForceForbidden }

/// <param name="lanePairs">the exact lanes of a forced turn; if empty, they are found automatically</param>
public record struct IntersectionTurnOverride(SceneObject? fromConnector, SceneObject? toConnector, IntersectionTurnOverrideMode mode,
    NavAuthoredLanePair[] lanePairs);

public record struct NavAuthoredLanePair(int ingressLane, int egressLane);
