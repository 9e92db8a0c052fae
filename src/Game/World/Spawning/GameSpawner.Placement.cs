using System.Numerics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.World.Spawning;

// Chooses a spawn position: first the exact spawn points, then a free spot beside one of them, then any of them.
public sealed partial class GameSpawner
{
    /// <param name="PositionWorld">on the ground</param>
    public readonly record struct SpawnPlacement(bool IsValid, Vector3 PositionWorld, Quaternion Rotation)
    {
        public SpawnPlacement(Vector3 positionWorld, Quaternion rotation) : this(true, positionWorld, rotation) { }
    }

    /// <param name="Order">the order in which the points are tried</param>
    public readonly record struct SpawnPlacementAttempt(IReadOnlyList<LayoutPoseMarker>? SpawnPoints, int[]? Order, Vector3 FirstSpawnWorld)
    {
        public bool IsValid => SpawnPoints is not null && Order is { Length: > 0 };
    }

    const float Together = 200; // metres; spawn points this close to the first one form the main group
    const float CarLength = 5; // metres

    readonly List<int> _spawnOrderBuildBuffer = new(32);

    /// <summary>Chooses a position at once, using only ground that is already loaded.</summary>
    public bool TryResolveRespawnPlacementNow(out Vector3 positionWorld, out Quaternion rotation)
    {
        var placement = TryPrepareSpawnPlacementAttempt(out var attempt) ? ResolveSpawnPlacementInLoadedPhysics(attempt) : default;
        (positionWorld, rotation) = placement.IsValid ? (placement.PositionWorld, placement.Rotation) : (Vector3.Zero, Quaternion.Identity);
        return placement.IsValid;
    }

    /// <summary>Also sets the world's origin to the first point if it has none yet.</summary>
    public bool TryPrepareSpawnPlacementAttempt(out SpawnPlacementAttempt attempt)
    {
        attempt = default;
        var layout = MapRegistry.ActiveLayout;
        if (layout == null || !TryBuildSpawnOrder(layout.PlayerSpawnMarkers, _spawnOrderBuildBuffer)) return false;
        var points = layout.PlayerSpawnMarkers;
        MapLayoutData.GetWorldPose(points[_spawnOrderBuildBuffer[0]], out var first, out _);
        attempt = new(points, [.. _spawnOrderBuildBuffer], first);
        var origin = WorldOriginManager.Instance;
        if (References.HasBakedWorld && origin != null && !origin.IsOriginInitialized) origin.InitializeOrigin(first);
        return true;
    }

    bool TryBuildSpawnOrder(List<LayoutPoseMarker> spawnPoints, List<int> order)
    {
        order.Clear();
        // players who join together do not see each other yet, so each starts at a different point
        int before = RoomRunner.Players.Count(static player => player.Number < RoomRunner.LocalPlayer.Number);
        int together = spawnPoints.TakeWhile(point => Vector3.Distance(point.WorldPosition, spawnPoints[0].WorldPosition) < Together).Count();
        // points outside the main group are tried last
        for (int i = 0; i < spawnPoints.Count; i++) order.Add(i < together ? (i + before) % together : i);
        if (randomizeSpawnOrder) Random.Shared.Shuffle(System.Runtime.InteropServices.CollectionsMarshal.AsSpan(order));
        return order.Count > 0;
    }

    public async Task<SpawnPlacement> ResolveSpawnPlacementAsync(SpawnPlacementAttempt attempt)
    {
        if (!attempt.IsValid) return default;
        var warmed = new List<int>(attempt.Order!.Length);
        foreach (int i in attempt.Order)
        {
            MapLayoutData.GetWorldPose(attempt.SpawnPoints![i], out var point, out var rotation);
            if (!await WarmSpawnChunkAsync(point)) continue;
            warmed.Add(i);
            if (TryUseExactSpawnPoint(point, rotation, out var placement)) return placement;
        }
        return ResolveBeside(attempt, warmed);
    }

    public SpawnPlacement ResolveSpawnPlacementInLoadedPhysics(SpawnPlacementAttempt attempt)
    {
        if (!attempt.IsValid) return default;
        foreach (int i in attempt.Order!)
        {
            MapLayoutData.GetWorldPose(attempt.SpawnPoints![i], out var point, out var rotation);
            if (TryUseExactSpawnPoint(point, rotation, out var placement)) return placement;
        }
        return ResolveBeside(attempt, attempt.Order);
    }

    static Task<bool> WarmSpawnChunkAsync(Vector3 pointWorld) =>
        References.WorldStartupCoordinator is var coordinator && coordinator != null
            ? coordinator.WarmupAtPositionAsync(pointWorld, timeout: -1) : Task.FromResult(true);

    bool TryUseExactSpawnPoint(Vector3 pointWorld, Quaternion rotation, out SpawnPlacement placement)
    {
        bool isFree = GroundedPlacementUtility.TryProjectToGround(WorldOriginManager.LocalFromWorld(pointWorld), vehicleSpawnRadius, out var grounded)
            && GroundedPlacementUtility.IsAreaClear(grounded, vehicleSpawnRadius, vehicleSpawnHeight)
            && !VehicleManager.All.Any(car => !car.IsOwnedByLocalPlayer // its colliders may still be loading
                && Vector3.Distance(car.Transform.Position, grounded) < CarLength);
        placement = isFree ? new(WorldOriginManager.WorldFromLocal(grounded), rotation) : default;
        return isFree;
    }

    SpawnPlacement ResolveBeside(SpawnPlacementAttempt attempt, IReadOnlyList<int> candidates)
    {
        foreach (int i in candidates)
        {
            MapLayoutData.GetWorldPose(attempt.SpawnPoints![i], out var point, out var rotation);
            if (GroundedPlacementUtility.TryFindClearPositionNear(WorldOriginManager.LocalFromWorld(point), vehicleSpawnRadius, vehicleSpawnHeight,
                null, spawnSearchRadius, out var clear, includeCenter: false))
                return new(WorldOriginManager.WorldFromLocal(clear), rotation);
        }
        return candidates.Count == 0 ? default : ResolveFallbackSpawnPlacement(attempt, candidates);
    }

    /// <summary>When every point is blocked, a spawn in somebody's way is better than none.</summary>
    SpawnPlacement ResolveFallbackSpawnPlacement(SpawnPlacementAttempt attempt, IReadOnlyList<int> candidates)
    {
        MapLayoutData.GetWorldPose(attempt.SpawnPoints![candidates[Random.Shared.Next(candidates.Count)]], out var point, out var rotation);
        return GroundedPlacementUtility.TryProjectToGround(WorldOriginManager.LocalFromWorld(point), vehicleSpawnRadius, out var grounded)
            ? new(WorldOriginManager.WorldFromLocal(grounded), rotation) : default;
    }
}
