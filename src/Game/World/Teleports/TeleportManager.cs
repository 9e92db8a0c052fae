using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.Vehicles.Sync;

namespace Kestrava.Game.World.Teleports;

/// <summary>Why a car was teleported.</summary>
public enum VehicleTeleportContext { Default, RolloverRecovery, MakesWay, TakesStart, HasSunk }

/// <summary>
/// Teleports cars and characters: loads the ground at the destination, looks for a free spot, and makes the arrival intangible for a
/// moment. Only the peer with authority over a car or character may move it.
/// </summary>
[OnlyOne(Second.TakesOver)]
public sealed partial class TeleportManager : Component
{
    const float GhostGrace = 0.15f;       // seconds without contact before an intangible body becomes solid again
    const float TravelGhostSeconds = 3;   // when players travel by their own choice

    public float clearanceSearchRadius = 10;                 // m
    public float groundedTeleportWarmupTimeoutSeconds = 5;

    /// <summary>Raised when the car or character is at its new position.</summary>
    public static event Action<VehicleManager, VehicleTeleportContext>? VehicleTeleported;

    public static TeleportManager? Instance => Only<TeleportManager>.Living;

    // ---- a car, to a pose

    public static bool HasVehicleStateAuthority(VehicleManager? vehicle) =>
        vehicle != null && !vehicle.IsKilling && vehicle.HasRuntimeStateAuthority;

    public static bool TeleportVehicle(VehicleManager? vehicle, Vector3 localPosition, Quaternion rotation,
        MotionSync.TeleportMotionPolicy motionPolicy = MotionSync.TeleportMotionPolicy.Zero, float intangibleSeconds = 0,
        VehicleTeleportContext context = VehicleTeleportContext.Default) =>
        TeleportVehicleWorld(vehicle, WorldOriginManager.WorldFromLocal(localPosition), rotation, motionPolicy, intangibleSeconds, context);

    public static bool TeleportVehicleWorld(VehicleManager? vehicle, Vector3 worldPosition, Quaternion rotation,
        MotionSync.TeleportMotionPolicy motionPolicy = MotionSync.TeleportMotionPolicy.Zero, float intangibleSeconds = 0,
        VehicleTeleportContext context = VehicleTeleportContext.Default)
    {
        if (!HasVehicleStateAuthority(vehicle)) return false;
        var motion = vehicle!.carManager != null ? vehicle.carManager.motionSync : null;
        if (motion == null)
        {
            GameLog.Warn("[TeleportManager] TeleportVehicle called without MotionSync component.");
            return false;
        }
        motion.Teleport(worldPosition, rotation, motionPolicy);
        if (motionPolicy == MotionSync.TeleportMotionPolicy.Zero) vehicle.carManager!.StandReady();
        CameraManager.Instance?.NotifyVehicleTeleported(vehicle);
        VehicleTeleported?.Invoke(vehicle, context);
        if (intangibleSeconds > 0) IntangibilityUtility.RequestPhaseFor(vehicle, intangibleSeconds, GhostGrace);
        return true;
    }

    // ---- the local player, by their own choice

    static VehicleManager? CurrentCar => References.CurrentVehicle.VehicleManager;

    public static bool CanTeleportCurrentPlayer() => IsOnFoot ? HasCharacterStateAuthority(LocalCharacter) : HasVehicleStateAuthority(CurrentCar);

    public static bool RequestCurrentPlayerToWorldPose(Vector3 targetWorldPos, Quaternion targetRotation)
    {
        if (!CanTeleportCurrentPlayer())
        {
            InfoToast.Show("Exit vehicle first.");
            return false;
        }
        _ = TellIfFailed(TeleportCurrentPlayerToWorldPoseAsync(targetWorldPos, targetRotation));
        return true;
    }

    static int journeys; // number of the player's latest journey

    /// <summary>Tells the player if their teleport fails, unless they have chosen another destination in the meantime.</summary>
    static async Task TellIfFailed(Task<bool> journey)
    {
        int latest = ++journeys;
        if (!await journey && latest == journeys) InfoToast.Show(InfoToast.ToastId.ActionFailed);
    }

    public static Task<bool> TeleportCurrentPlayerToWorldPoseAsync(Vector3 targetWorldPos, Quaternion targetRotation) => IsOnFoot
        ? TeleportCharacterToGroundedPoseWorldAsync(LocalCharacter, targetWorldPos, targetRotation, MotionSync.TeleportMotionPolicy.Zero, TravelGhostSeconds)
        : TeleportVehicleToGroundedPoseWorldAsync(
            CurrentCar, targetWorldPos, targetRotation, MotionSync.TeleportMotionPolicy.Zero, TravelGhostSeconds, lockXZ: false);

    public static bool CanTeleportCurrentPlayerToLayoutTransform(Transform? layoutTransform) =>
        layoutTransform is not null && CanTeleportCurrentPlayer();

    public static bool RequestCurrentPlayerToLayoutTransform(Transform? layoutTransform)
    {
        if (!CanTeleportCurrentPlayerToLayoutTransform(layoutTransform)) return false;
        _ = TeleportCurrentPlayerToLayoutTransformAsync(layoutTransform);
        return true;
    }

    public static Task<bool> TeleportCurrentPlayerToLayoutTransformAsync(Transform? layoutTransform)
    {
        if (layoutTransform is null) return Task.FromResult(false);
        MapLayoutData.GetWorldPose(layoutTransform, out var place, out var rotation);
        return TeleportCurrentPlayerToWorldPoseAsync(place, rotation);
    }

    // ---- the ground at the destination

    /// <summary>Returns false if the ground does not load in time, because the player would fall through.</summary>
    static Task<bool> WarmupDestinationAsync(Vector3 world)
    {
        var coordinator = References.WorldStartupCoordinator;
        float seconds = Instance?.groundedTeleportWarmupTimeoutSeconds ?? 5;
        return coordinator == null ? Task.FromResult(true) : coordinator.WarmupAtPositionAsync(world, seconds);
    }
}
