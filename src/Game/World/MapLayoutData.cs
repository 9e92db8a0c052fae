/*
 * Keeps the lists of a map layout and holds its scene in line with the floating origin. Enabling
 * collects the scene's roots, subscribes to origin shifts, moves the scene to the current origin
 * and only then registers with MapRegistry. Each shift compares the current origin with the one
 * last applied and moves the roots by the difference. Marker poses are stored in world coordinates
 * and need no such move.
 */
using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Roadside;
using Kestrava.Game.Roadside.Finds;
using Kestrava.Game.Roadside.Traps;
using Kestrava.Game.Roadside.Zones;

namespace Kestrava.Game.World;

/// <summary>
/// Everything in the world besides the streamed land: spawn points, travel destinations, gifts, traps and services. It lives in a scene of its
/// own, and moves that scene when the origin shifts.
/// </summary>
public sealed class MapLayoutData : Component, IWorldShiftListener
{
    /// <summary>
    /// A squared length, so differences shorter than 0.00001 count as no shift.
    /// </summary>
    const float SamePlaceSquared = 1e-10f;

    readonly List<Transform> _shiftRoots = new(32);
    /// <summary>
    /// The origin that the root positions currently match. It starts at zero and survives
    /// disabling, so enabling again moves the scene only by what changed in between.
    /// </summary>
    Vector3 _lastAppliedOriginWorld;

    public Transform? NormalObjectsRoot, EventObjectsRoot;
    public readonly List<EventSceneRegistry.Binding> Bindings = [];
    public readonly List<GiftObject> Gifts = [];
    public readonly List<SpeedTrapObject> SpeedTraps = [];
    public readonly List<JumpTrapObject> JumpTraps = [];
    public readonly List<HologramObject> Holograms = [];
    public readonly List<TuningHologram> FuelStations = [];
    public readonly List<LayoutPoseMarker> PlayerSpawnMarkers = [];
    public readonly List<TeleportDestinationMarker> TeleportDestinationMarkers = [];

    /// <summary>True once its scene has been moved to fit the current origin.</summary>
    public bool IsReadyForMapRegistry { get; private set; }

    protected override void Enabled()
    {
        IsReadyForMapRegistry = false;
        FindRoots();
        WorldOriginManager.Subscribe(this);
        // The argument does not matter, because the move is worked out from the origins. It must
        // come before registration, so that the registry receives a scene already in place.
        OnWorldShifted(default);
        IsReadyForMapRegistry = true;
        MapRegistry.RegisterLayoutInstance(this);
    }

    protected override void Disabled()
    {
        MapRegistry.UnregisterLayoutInstance(this);
        WorldOriginManager.Unsubscribe(this);
        IsReadyForMapRegistry = false;
        _shiftRoots.Clear();
    }

    void FindRoots()
    {
        _shiftRoots.Clear();
        // Roots added to the scene later are not in this list, and so do not move, until it is
        // filled again.
        foreach (var root in Object.Scene.Roots) _shiftRoots.Add(root.Transform);
    }

    /// <summary>Moves the whole scene to fit the current origin, which also catches up on shifts that it missed.</summary>
    public void OnWorldShifted(Vector3 delta)
    {
        // If the origin is at 500 and 250 was applied last, 250 is missing: a root at world
        // position 600 goes from 350 to 100. A second call with the same origin finds nothing
        // missing and moves nothing.
        var missing = WorldOriginManager.OriginWorld - _lastAppliedOriginWorld;
        if (missing.LengthSquared() < SamePlaceSquared) return;
        if (Object.Scene.Roots.Count == 0)
        {
            GameLog.Warn($"[MapLayoutData][SpawnTrace] ApplyShiftDelta frame={Clock.Frame} delta={missing:F3} -> "
                + $"scene '{Object.Scene.Name}' not valid (likely unloading). "
                + $"Skipped, _lastAppliedOriginWorld kept at {_lastAppliedOriginWorld:F3} so the next OnWorldShifted replays this delta.");
            return;
        }
        if (_shiftRoots.Count == 0) FindRoots();
        foreach (var root in _shiftRoots)
            if (root.Object != null) root.Position -= missing;
        // Advanced only after the roots have moved; otherwise a skipped move would be lost.
        _lastAppliedOriginWorld += missing;
    }

    // ---- queries

    public static void GetWorldPose(Transform transform, out Vector3 worldPosition, out Quaternion worldRotation) =>
        (worldPosition, worldRotation) = (WorldOriginManager.WorldFromLocal(transform.Position), transform.Rotation);

    /// <summary>
    /// A marker already holds world coordinates, so adding the origin as for a Transform would
    /// count it twice.
    /// </summary>
    public static void GetWorldPose(LayoutPoseMarker marker, out Vector3 worldPosition, out Quaternion worldRotation) =>
        (worldPosition, worldRotation) = (marker.WorldPosition, marker.WorldRotation);

    public static void GetWorldPose(TeleportDestinationMarker marker, out Vector3 worldPosition, out Quaternion worldRotation) =>
        (worldPosition, worldRotation) = (marker.WorldPosition, marker.WorldRotation);
}
