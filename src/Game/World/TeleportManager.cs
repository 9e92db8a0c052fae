using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Game.Cameras;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.World;

/// <summary>What becomes of a car's motion when it is put elsewhere.</summary>
public enum TeleportMotionPolicy { Keep, Zero }

/// <summary>Why a car was put elsewhere.</summary>
public enum VehicleTeleportContext { Default, RolloverRecovery }

/// <summary>Puts cars elsewhere. Only the peer that simulates a car may.</summary>
public static class TeleportManager
{
    const float GroundLift = 0.1f; // m
    const float GroundSearch = 60; // m up and down

    /// <summary>The car stands at its new place.</summary>
    public static event Action<VehicleManager, VehicleTeleportContext>? VehicleTeleported;

    public static bool TeleportVehicle(VehicleManager? vehicle, Vector3 localPosition, Quaternion rotation,
        TeleportMotionPolicy motionPolicy = TeleportMotionPolicy.Zero, VehicleTeleportContext context = VehicleTeleportContext.Default)
    {
        if (vehicle == null || vehicle.IsKilling || !vehicle.HasRuntimeStateAuthority || vehicle.vehicleRigidbody == null) return false;
        var body = vehicle.vehicleRigidbody;
        body.Teleport(localPosition, rotation);
        if (motionPolicy == TeleportMotionPolicy.Zero) body.Velocity = body.AngularVelocity = Vector3.Zero;
        if (vehicle.carManager!.motionSync is var motion && motion != null) motion.Jump();
        if (CameraManager.Instance != null) CameraManager.Instance.NotifyVehicleTeleported(vehicle);
        VehicleTeleported?.Invoke(vehicle, context);
        return true;
    }

    /// <summary>The local player travels with the car that he drives. False when he may not.</summary>
    public static bool RequestCurrentPlayerToWorldPose(Vector3 targetWorldPos, Quaternion targetRotation) =>
        RequestVehicleToGroundedPoseWorld(References.CurrentVehicle.VehicleManager, targetWorldPos, targetRotation);

    /// <summary>Loads the ground there first, if need be. False when this peer may not move the car.</summary>
    public static bool RequestVehicleToGroundedPoseWorld(VehicleManager? vehicle, Vector3 desiredWorldXZ, Quaternion rotation)
    {
        if (vehicle == null || !vehicle.HasRuntimeStateAuthority) return false;
        _ = BringToGround(vehicle, desiredWorldXZ, rotation);
        return true;
    }

    static async Task BringToGround(VehicleManager vehicle, Vector3 world, Quaternion rotation)
    {
        var coordinator = References.WorldStartupCoordinator;
        if (coordinator != null)
        {
            var origin = WorldOriginManager.Instance;
            if (origin != null) origin.SnapOriginToWorldPosition(world);
            await coordinator.WarmupAtPositionAsync(world, timeout: 0);
        }
        if (vehicle == null) return;
        var place = WorldOriginManager.LocalFromWorld(world);
        if (PhysicsWorld.Raycast(place + Vector3.UnitY * GroundSearch, -Vector3.UnitY, 2 * GroundSearch, out var hit,
            GroundedPlacementUtility.GroundMask))
            place = hit.Point + Vector3.UnitY * GroundLift;
        TeleportVehicle(vehicle, place, Maths.Euler(0, Maths.ToEuler(rotation).Y, 0));
    }
}
