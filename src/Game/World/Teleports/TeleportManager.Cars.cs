using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;

namespace Kestrava.Game.World.Teleports;

// Cars are placed on their wheels, where there is room for them.
public sealed partial class TeleportManager
{
    const int Attempts = 2;
    const float UsualSearchRadius = 10; // m

    static readonly List<Collider> s_vehicleColliderBoundsBuffer = new(16);

    readonly Dictionary<VehicleManager, int> _pendingGroundedTeleportRequests = [];
    int _nextGroundedTeleportRequestId = 1;

    /// <summary>As below, without waiting for the arrival; false if this peer has no authority over the car.</summary>
    public static bool RequestVehicleToGroundedPoseWorld(VehicleManager? vehicle, Vector3 desiredWorldXZ, Quaternion rotation,
        MotionSync.TeleportMotionPolicy motionPolicy = MotionSync.TeleportMotionPolicy.Zero, float intangibleSeconds = 3, bool lockXZ = true)
    {
        if (!HasVehicleStateAuthority(vehicle)) return false;
        _ = TeleportVehicleToGroundedPoseWorldAsync(vehicle, desiredWorldXZ, rotation, motionPolicy, intangibleSeconds, lockXZ);
        return true;
    }

    /// <param name="lockXZ">true: exactly there, even if something is in the way; false: at the nearest free spot</param>
    /// <param name="isWanted">checked again once the ground there has loaded; false cancels the teleport</param>
    /// <param name="toWorld">position of the player to whom the car is brought; it is placed on the same road</param>
    public static async Task<bool> TeleportVehicleToGroundedPoseWorldAsync(VehicleManager? vehicle, Vector3 desiredWorldXZ, Quaternion rotation,
        MotionSync.TeleportMotionPolicy motionPolicy, float intangibleSeconds, bool lockXZ, Vector3? toWorld = null,
        VehicleTeleportContext context = VehicleTeleportContext.Default, Func<bool>? isWanted = null)
    {
        if (!HasVehicleStateAuthority(vehicle)) return false;
        bool isDriven = vehicle!.isUsedByLocalPlayer;
        int request = Instance?.BeginGroundedWorldTeleport(vehicle) ?? 0;
        try
        {
            for (int attempt = 0; attempt < Attempts; attempt++)
            {
                if (!await WarmupDestinationAsync(desiredWorldXZ) || !IsStillWanted(vehicle, request, isDriven) || isWanted?.Invoke() == false) return false;
                if (TryPreAlignOriginForLocalTrackedVehicle(vehicle!, desiredWorldXZ) && !IsStillWanted(vehicle, request, isDriven)) return false;
                var destination = ResolveClearGroundedWorldPosition(vehicle!, desiredWorldXZ, rotation, SearchRadius, lockXZ, toWorld);
                if (!HasGroundAtWorldPosition(destination)) continue;
                bool isThere = TeleportVehicleWorld(vehicle, destination, rotation, motionPolicy, intangibleSeconds, context);
                if (isThere && !lockXZ) MakeWayIfTaken(vehicle!);
                return isThere;
            }
        }
        catch (Exception fault) when (fault is not OperationCanceledException)
        {
            GameLog.Fault(fault, $"[TeleportManager] Grounded world teleport failed for '{(vehicle != null ? vehicle.Object.Name : "<null>")}': {fault}");
        }
        catch (OperationCanceledException)
        {
            // the player left the world in the meantime
        }
        finally
        {
            if (request != 0 && Instance is { } manager && manager._pendingGroundedTeleportRequests.GetValueOrDefault(vehicle!) == request)
                manager._pendingGroundedTeleportRequests.Remove(vehicle!);
        }
        return false;
    }

    // ---- if a car is sent to several places, only the latest request counts

    /// <summary>True while the car waits for the ground at its destination to load.</summary>
    public static bool IsAboutToLeave(VehicleManager vehicle) =>
        Instance?._pendingGroundedTeleportRequests.ContainsKey(vehicle) == true;

    int BeginGroundedWorldTeleport(VehicleManager vehicle)
    {
        if (vehicle == CurrentCar) journeys++; // replaces the player's own journey, whose failure then needs no message
        return _pendingGroundedTeleportRequests[vehicle] = _nextGroundedTeleportRequestId++;
    }

    /// <param name="isDriven">whether the local player was driving at the start; if they get out, the car stays</param>
    static bool IsStillWanted(VehicleManager? vehicle, int request, bool isDriven)
    {
        if (!HasVehicleStateAuthority(vehicle) || isDriven && !vehicle!.isUsedByLocalPlayer) return false;
        return Instance is not { } live || request == 0
            || live._pendingGroundedTeleportRequests.TryGetValue(vehicle!, out int latest) && latest == request;
    }

    /// <summary>Moves the origin first, so that the search for ground and obstacles works with small, precise coordinates.</summary>
    static bool TryPreAlignOriginForLocalTrackedVehicle(VehicleManager vehicle, Vector3 world)
    {
        var origin = WorldOriginManager.Instance;
        if (CurrentCar != vehicle || origin == null || !References.HasBakedWorld) return false;
        float size = WorldOriginManager.CellSize;
        if ((Maths.FloorToInt(world.X / size), Maths.FloorToInt(world.Z / size)) == WorldOriginManager.CurrentCell) return false;
        origin.SnapOriginToWorldPosition(world);
        return true;
    }

    // ---- choosing the final position

    static float SearchRadius => Instance?.clearanceSearchRadius ?? UsualSearchRadius;

    static Vector3 ResolveClearGroundedWorldPosition(
        VehicleManager vehicle, Vector3 world, Quaternion rotation, float searchRadius, bool lockXZ, Vector3? toWorld = null)
    {
        var desired = WorldOriginManager.LocalFromWorld(world);
        GroundedPlacementUtility.TryProjectToGround(desired, 0, out var ground); // the wheels search for ground only over a short distance
        var place = ComputeGroundedLocalPosition(vehicle, ground, rotation);
        Vector3? person = toWorld is { } met ? WorldOriginManager.LocalFromWorld(met) : null;
        if (!lockXZ && GroundedPlacementUtility.TryGetColliderBounds(vehicle.Object, s_vehicleColliderBoundsBuffer, out var bounds))
        {
            if (TryFindClearGroundedVehiclePositionNear(vehicle, desired, rotation, bounds, searchRadius, person, out var clear)) place = clear;
            else if (person is { } here) place = ComputeGroundedLocalPosition(vehicle, here, rotation); // on a hillside only the player's ground is certain
        }
        return WorldOriginManager.WorldFromLocal(place);
    }

    /// <summary>Raises the car to the height at which its wheels touch the ground.</summary>
    static Vector3 ComputeGroundedLocalPosition(VehicleManager vehicle, Vector3 desired, Quaternion rotation)
    {
        var values = vehicle.carManager != null ? vehicle.carManager.carValuesManager : null;
        if (values == null || values.carScriptableData is not { spawnInfoBaked: true, bakedWheelAnchors.Count: > 0 } model) return desired;
        float front = CarDriveReady.GetDriveReadyRadiusOrDefault(values.FrontWheel, values.WheelRadius),
            rear = CarDriveReady.GetDriveReadyRadiusOrDefault(values.RearWheel, values.WheelRadius);
        return VehicleSpawnHeightUtility.ComputeSpawnPosition(model, values.SuspensionSettings, front, rear, desired, rotation);
    }

    /// <param name="person">the player to whom the car is brought; if the centre is taken, the search goes around them</param>
    static bool TryFindClearGroundedVehiclePositionNear(VehicleManager vehicle, Vector3 centre, Quaternion rotation, Engine.Drawing.Box bounds,
        float searchRadius, Vector3? person, out Vector3 clear)
    {
        GroundedPlacementUtility.GetProbeDimensions(bounds, out float radius, out _);
        GroundedPlacementUtility.TryProjectToGround(person ?? centre, 0, out var heart);
        if (FitsAt(centre, out clear)) return true;
        int rings = Maths.CeilToInt(searchRadius / radius);
        for (int ring = 1; ring <= rings; ring++)
        {
            float step = MathF.Tau / (6 * ring), start = ring % 2 == 1 ? step / 2 : 0;
            for (int i = 0; i < 6 * ring; i++)
            {
                var (sin, cos) = MathF.SinCos(start + i * step);
                if (FitsAt(heart + new Vector3(cos, 0, sin) * (radius * ring), out clear)) return true;
            }
        }
        return false;

        bool FitsAt(Vector3 candidate, out Vector3 place)
        {
            place = default;
            if (!GroundedPlacementUtility.TryProjectToGround(candidate, 0, out var ground) || !IsOnSameRoad(heart, ground)
                || !IsEven(vehicle.vehicleRigidbody, ground, rotation)) return false;
            place = ComputeGroundedLocalPosition(vehicle, ground, rotation);
            return GroundedPlacementUtility.FitsAt(vehicle.vehicleRigidbody, place, rotation, s_vehicleColliderBoundsBuffer);
        }
    }

    /// <summary>Rejects spots that are inside a building, on a roof, behind a rail, down a slope or in the sea.</summary>
    static bool IsOnSameRoad(Vector3 here, Vector3 there)
    {
        const float RailHeight = 0.6f, Step = 0.5f, Steepest = 0.2f; // m, m, m for each metre
        var way = there - here;
        float away = (way with { Y = 0 }).Length();
        return !(References.HasWaterLevel && there.Y < References.WaterLevelY) && MathF.Abs(way.Y) < Step + Steepest * away
            && (away < Step || !PhysicsWorld.Raycast(here + Vector3.UnitY * RailHeight, way, way.Length(), out _, GroundedPlacementUtility.GroundMask));
    }

    /// <summary>Accepts slopes, but not objects such as a parked car's bonnet or a table: opposite corners must average the height of the middle.</summary>
    static bool IsEven(Rigidbody body, Vector3 ground, Quaternion rotation)
    {
        const float Bump = 0.25f; // m
        return GroundedPlacementUtility.TryGetOwnBox(body, out _, out var half) && IsEvenAlong(half) && IsEvenAlong(half with { X = -half.X });

        bool IsEvenAlong(Vector3 corner)
        {
            var way = Vector3.Transform(corner with { Y = 0 }, rotation);
            return GroundedPlacementUtility.TryProjectToGround(ground + way, 0, out var one)
                && GroundedPlacementUtility.TryProjectToGround(ground - way, 0, out var other) && MathF.Abs((one.Y + other.Y) / 2 - ground.Y) < Bump;
        }
    }

    static bool HasGroundAtWorldPosition(Vector3 world) =>
        GroundedPlacementUtility.TryProjectToGround(WorldOriginManager.LocalFromWorld(world), 0, out _);
}
