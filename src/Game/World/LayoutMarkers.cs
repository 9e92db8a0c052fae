using System.Numerics;

namespace Kestrava.Game.World;

public enum LayoutMarkerCategory { PlayerSpawn, TeleportDestination }

/// <summary>A spawn point or travel destination. The pose is in world coordinates, unaffected by shifts of the scene's origin.</summary>
/// <param name="StableKey">stays the same when the layout is rebuilt</param>
/// <param name="ReferenceId">names the object that the marker was made from</param>
public readonly record struct LayoutPoseMarker(string StableKey, LayoutMarkerCategory Category, Vector3 WorldPosition,
    Quaternion WorldRotation, string ReferenceId)
{
    public string StableKey { get; } = StableKey ?? "";
    public string ReferenceId { get; } = ReferenceId ?? "";
}

/// <summary>A named destination for fast travel.</summary>
public readonly record struct TeleportDestinationMarker(string DisplayName, string StableKey, Vector3 WorldPosition,
    Quaternion WorldRotation, string ReferenceId)
{
    public string DisplayName { get; } = DisplayName ?? "";
    public string StableKey { get; } = StableKey ?? "";
    public string ReferenceId { get; } = ReferenceId ?? "";
    public LayoutMarkerCategory Category => LayoutMarkerCategory.TeleportDestination;
}
