using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;

namespace Kestrava.Game.World.Teleports;

// Cars are set down on their wheels, where there is room for them.
public sealed partial class TeleportManager
{
    const int Attempts = 2;
    const float UsualSearchRadius = 10, UsualProbeRadius = 0.5f; // m

    static readonly List<Collider> s_vehicleColliderBoundsBuffer = new(16);

    readonly Dictionary<VehicleManager, int> _pendingGroundedTeleportRequests = [];
    int _nextGroundedTeleportRequestId = 1;

    /// <summary>The same without waiting for the arrival; false when this peer may not move the car.</summary>
    public static bool RequestVehicleToGroundedPoseWorld(VehicleManager? vehicle, Vector3 desiredWorldXZ, Quaternion rotation,
        MotionSync.TeleportMotionPolicy motionPolicy = MotionSync.TeleportMotionPolicy.Zero, float intangibleSeconds = 3, bool lockXZ = true)
    {
        if (!HasVehicleStateAuthority(vehicle)) return false;
        _ = TeleportVehicleToGroundedPoseWorldAsync(vehicle, desiredWorldXZ, rotation, motionPolicy, intangibleSeconds, lockXZ);
        return true;
    }

    /// <param name="lockXZ">exactly there, whoever stands in the way; otherwise at the nearest free spot</param>
    public static async Task<bool> TeleportVehicleToGroundedPoseWorldAsync(VehicleManager? vehicle, Vector3 desiredWorldXZ, Quaternion rotation,
        MotionSync.TeleportMotionPolicy motionPolicy, float intangibleSeconds, bool lockXZ)
    {
        if (!HasVehicleStateAuthority(vehicle)) return false;
        bool isDriven = vehicle!.isUsedByLocalPlayer;
        int request = Instance is var live && live != null ? live.BeginGroundedWorldTeleport(vehicle) : 0;
        try
        {
            for (int attempt = 0; attempt < Attempts; attempt++)
            {
                if (!await WarmupDestinationAsync(desiredWorldXZ) || !IsStillWanted(vehicle, request, isDriven)) return false;
                if (TryPreAlignOriginForLocalTrackedVehicle(vehicle!, desiredWorldXZ) && !IsStillWanted(vehicle, request, isDriven)) return false;
                var destination = ResolveClearGroundedWorldPosition(vehicle!, desiredWorldXZ, rotation, SearchRadius, lockXZ);
                if (!HasGroundAtWorldPosition(vehicle!, destination)) continue;
                bool isThere = TeleportVehicleWorld(vehicle, destination, rotation, motionPolicy, intangibleSeconds);
                if (isThere && !lockXZ) MakeWayIfTaken(vehicle!);
                return isThere;
            }
        }
        catch (Exception fault) when (fault is not OperationCanceledException)
        {
            GameLog.Error($"[TeleportManager] Grounded world teleport failed for '{(vehicle != null ? vehicle.Object.Name : "<null>")}': {fault}");
        }
        catch (OperationCanceledException)
        {
            // the world was left meanwhile
        }
        finally
        {
            if (request != 0 && Instance is var manager && manager != null && manager._pendingGroundedTeleportRequests.GetValueOrDefault(vehicle!) == request)
                manager._pendingGroundedTeleportRequests.Remove(vehicle!);
        }
        return false;
    }

    // ---- of several journeys of one car only the last one counts

    int BeginGroundedWorldTeleport(VehicleManager vehicle) => _pendingGroundedTeleportRequests[vehicle] = _nextGroundedTeleportRequestId++;

    /// <param name="isDriven">when it set out; nobody's car leaves without him</param>
    static bool IsStillWanted(VehicleManager? vehicle, int request, bool isDriven)
    {
        if (!HasVehicleStateAuthority(vehicle) || isDriven && !vehicle!.isUsedByLocalPlayer) return false;
        return Instance is var live && live == null || request == 0
            || live._pendingGroundedTeleportRequests.TryGetValue(vehicle!, out int latest) && latest == request;
    }

    /// <summary>The origin moves first, so that ground and obstacles are looked for with small numbers.</summary>
    static bool TryPreAlignOriginForLocalTrackedVehicle(VehicleManager vehicle, Vector3 world)
    {
        var origin = WorldOriginManager.Instance;
        if (CurrentCar != vehicle || origin == null || !References.HasBakedWorld) return false;
        float size = WorldOriginManager.CellSize;
        if ((Maths.FloorToInt(world.X / size), Maths.FloorToInt(world.Z / size)) == WorldOriginManager.CurrentCell) return false;
        origin.SnapOriginToWorldPosition(world);
        return true;
    }

    // ---- where it will stand

    static float SearchRadius => Instance is var live && live != null ? live.clearanceSearchRadius : UsualSearchRadius;

    static Vector3 ResolveClearGroundedWorldPosition(VehicleManager vehicle, Vector3 world, Quaternion rotation, float searchRadius, bool lockXZ)
    {
        var desired = WorldOriginManager.LocalFromWorld(world);
        var place = ComputeGroundedLocalPosition(vehicle, desired, rotation);
        if (!lockXZ && GroundedPlacementUtility.TryGetColliderBounds(vehicle.Object, s_vehicleColliderBoundsBuffer, out var bounds)
            && TryFindClearGroundedVehiclePositionNear(vehicle, desired, rotation, bounds, searchRadius, out var clear)) place = clear;
        return WorldOriginManager.WorldFromLocal(place);
    }

    /// <summary>As high as its wheels want it.</summary>
    static Vector3 ComputeGroundedLocalPosition(VehicleManager vehicle, Vector3 desired, Quaternion rotation)
    {
        var values = vehicle.carManager != null ? vehicle.carManager.carValuesManager : null;
        if (values == null || values.carScriptableData is not { spawnInfoBaked: true, bakedWheelAnchors.Count: > 0 } model) return desired;
        float front = CarDriveReady.GetDriveReadyRadiusOrDefault(values.FrontWheel, values.WheelRadius),
            rear = CarDriveReady.GetDriveReadyRadiusOrDefault(values.RearWheel, values.WheelRadius);
        return VehicleSpawnHeightUtility.ComputeSpawnPosition(model, values.SuspensionSettings, front, rear, desired, rotation);
    }

    static bool TryFindClearGroundedVehiclePositionNear(VehicleManager vehicle, Vector3 centre, Quaternion rotation, Engine.Drawing.Box bounds,
        float searchRadius, out Vector3 clear)
    {
        GroundedPlacementUtility.GetProbeDimensions(bounds, out float radius, out float height);
        clear = default;
        if (!GroundedPlacementUtility.TryProjectToGround(centre, radius, out var ground)) ground = centre;
        clear = ComputeGroundedLocalPosition(vehicle, ground, rotation);
        if (GroundedPlacementUtility.FitsAt(vehicle.vehicleRigidbody, clear, rotation, s_vehicleColliderBoundsBuffer)) return true;
        int rings = Maths.CeilToInt(searchRadius / radius);
        for (int ring = 1; ring <= rings; ring++)
        {
            float step = MathF.Tau / (6 * ring), start = ring % 2 == 1 ? step / 2 : 0;
            for (int i = 0; i < 6 * ring; i++)
            {
                var (sin, cos) = MathF.SinCos(start + i * step);
                if (IsClear(centre + new Vector3(cos, 0, sin) * (radius * ring), out clear)) return true;
            }
        }
        return false;

        bool IsClear(Vector3 candidate, out Vector3 place)
        {
            place = default;
            if (!GroundedPlacementUtility.TryProjectToGround(candidate, radius, out var grounded)) return false;
            var standing = ComputeGroundedLocalPosition(vehicle, grounded, rotation);
            if (!GroundedPlacementUtility.IsAreaClear(standing, radius, height, s_vehicleColliderBoundsBuffer)) return false;
            place = standing;
            return true;
        }
    }

    static bool HasGroundAtWorldPosition(VehicleManager vehicle, Vector3 world)
    {
        float radius = UsualProbeRadius;
        if (GroundedPlacementUtility.TryGetColliderBounds(vehicle.Object, s_vehicleColliderBoundsBuffer, out var bounds))
            GroundedPlacementUtility.GetProbeDimensions(bounds, out radius, out _);
        return GroundedPlacementUtility.TryProjectToGround(WorldOriginManager.LocalFromWorld(world), radius, out _);
    }
}
