using System.Numerics;

namespace Kestrava.Game.World;

public enum LayoutMarkerCategory { PlayerSpawn, TeleportDestination }

/// <summary>Where players appear. The pose is one of the world, whatever the scene's origin does.</summary>
/// <param name="StableKey">stays the same when the layout is built anew</param>
/// <param name="ReferenceId">names what the point was taken from</param>
public readonly record struct LayoutPoseMarker(string StableKey, LayoutMarkerCategory Category, Vector3 WorldPosition,
    Quaternion WorldRotation, string ReferenceId)
{
    public string StableKey { get; } = StableKey ?? "";
    public string ReferenceId { get; } = ReferenceId ?? "";
}

/// <summary>A named place to which players can travel at once.</summary>
public readonly record struct TeleportDestinationMarker(string DisplayName, string StableKey, Vector3 WorldPosition,
    Quaternion WorldRotation, string ReferenceId)
{
    public string DisplayName { get; } = DisplayName ?? "";
    public string StableKey { get; } = StableKey ?? "";
    public string ReferenceId { get; } = ReferenceId ?? "";
    public LayoutMarkerCategory Category => LayoutMarkerCategory.TeleportDestination;
}
