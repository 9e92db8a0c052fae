using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare.Authoring;

/// <summary>What every intersection that is made from one template shares.</summary>
public sealed class IntersectionNavAuthoringTemplate : Component
{
    public bool acceptAllSurfaceMaterials; // whatever is drawn may be a road, as long as its shape fits
    public IntersectionTurnOverride[] turnOverrides = [];
}

public enum IntersectionTurnOverrideMode : byte { Inherit, ForceAllowed, ForceForbidden }

/// <param name="lanePairs">the exact lanes of a turn that is forced; without any, they are found</param>
public record struct IntersectionTurnOverride(SceneObject? fromConnector, SceneObject? toConnector, IntersectionTurnOverrideMode mode,
    NavAuthoredLanePair[] lanePairs);

public record struct NavAuthoredLanePair(int ingressLane, int egressLane);
