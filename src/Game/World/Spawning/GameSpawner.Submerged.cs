using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Characters;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Navigation;
using Kestrava.Game.Progression;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.World.Spawning;

// Whoever sinks is brought back to land, onto the nearest road.
public sealed partial class GameSpawner
{
    const float CarGhostSeconds = 3, WalkerGhostSeconds = 0.5f, ToastSeconds = 3;
    const float RoadWithin = 1500; // m
    const float SwimsWithin = 800, ClimbsWithin = 7; // m; to a road by the water, not onto the bridge over it

    bool _submergedRespawnInProgress;

    public static bool BringsToLand => Instance != null && Instance._submergedRespawnInProgress;

    /// <summary>With whether it succeeded.</summary>
    public event Action<bool>? OnSubmergedRespawnFinished;

    public void RespawnLocalPlayerFromSubmerged(CharacterManager? character, VehicleManager? vehicle) =>
        TryStartSubmergedRespawn(character, vehicle);

    /// <summary>Only for the local player and a car that he drives; one at a time. An empty car just comes to him.</summary>
    public bool TryStartSubmergedRespawn(CharacterManager? character, VehicleManager? vehicle)
    {
        if (vehicle != null && vehicle.PassengerCount == 0)
        {
            FetchEmptyCar(vehicle);
            return false;
        }
        if (_submergedRespawnInProgress || !TryResolveSubmergedRespawnTargets(ref character, ref vehicle)) return false;
        _submergedRespawnInProgress = true;
        _ = BringToLand(character, vehicle);
        return true;
    }

    /// <summary>One that was called, say, and rolled into the sea before he sat in it.</summary>
    static void FetchEmptyCar(VehicleManager vehicle)
    {
        if (!WorldTrackedTargetResolver.TryGetLocalGameplayTarget(out var player)) return;
        var upright = Maths.Euler(0, Maths.ToEuler(vehicle.Transform.Rotation).Y, 0);
        _ = TeleportManager.TeleportVehicleToGroundedPoseWorldAsync(vehicle, player.WorldPosition, upright, MotionSync.TeleportMotionPolicy.Zero,
            CarGhostSeconds, lockXZ: false, context: VehicleTeleportContext.HasSunk);
    }

    static bool TryResolveSubmergedRespawnTargets(ref CharacterManager? character, ref VehicleManager? vehicle)
    {
        if (character == null) character = CharacterManager.LocalInstance;
        if (character == null || character != CharacterManager.LocalInstance) return false;
        if (vehicle == null && character.IsInVehicle) vehicle = character.currentVehicle;
        return vehicle == null || character.IsInVehicle && character.currentVehicle == vehicle && vehicle.HasRuntimeStateAuthority;
    }

    async Task BringToLand(CharacterManager? character, VehicleManager? vehicle)
    {
        bool succeeded = false;
        bool saysWhy = vehicle == null || EventStateController.WhyBusy is null or OnlineRaceEventManager.Waits; // else an event's result does
        try
        {
            var placement = await FindRoadAsync(vehicle != null ? vehicle.Transform : character!.Transform, swims: vehicle == null);
            if (!placement.IsValid) placement = await PrepareSpawnPlacementAsync();
            if (placement.IsValid && TryResolveSubmergedRespawnTargets(ref character, ref vehicle))
            {
                succeeded = vehicle != null
                    ? await TeleportManager.TeleportVehicleToGroundedPoseWorldAsync(vehicle, placement.PositionWorld, placement.Rotation,
                        MotionSync.TeleportMotionPolicy.Zero, CarGhostSeconds, lockXZ: false)
                    : await TeleportManager.TeleportCharacterToGroundedPoseWorldAsync(character, placement.PositionWorld, placement.Rotation,
                        MotionSync.TeleportMotionPolicy.Zero, WalkerGhostSeconds);
                if (succeeded && vehicle == null) ActivateOnFootCamera(character!);
            }
        }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"[GameSpawner] Submerged respawn failed: {fault}");
        }
        if (succeeded) StatisticsTracker.AddOceanFall();
        if (succeeded && saysWhy) InfoToast.Show(vehicle != null ? "The car sank." : "You swam ashore.", ToastSeconds);
        _submergedRespawnInProgress = false;
        OnSubmergedRespawnFinished?.Invoke(succeeded);
    }

    /// <summary>Ashore, or for a car also on the bridge from which it fell; the journey itself looks for room there.</summary>
    static async Task<SpawnPlacement> FindRoadAsync(Transform lost, bool swims)
    {
        var (from, forward) = (WorldOriginManager.WorldFromLocal(lost.Position), lost.Forward with { Y = 0 });
        if (!NavQuery.TryFindLane(References.NavNetwork, from, forward, RoadWithin, out var lane, out var way)) return default;
        bool hasGround = await HasGroundAsync(lane);
        if (swims && IsBridge(lane, way) && NavQuery.TryFindLane(References.NavNetwork, from, forward, SwimsWithin, out var shore, out var along, ClimbsWithin))
            (lane, way, hasGround) = (shore, along, await HasGroundAsync(shore));
        return hasGround ? new(lane, Maths.LookRotation(Maths.SafeNormalize(way with { Y = 0 }, Vector3.UnitZ))) : default;
    }

    static async Task<bool> HasGroundAsync(Vector3 lane) =>
        await WarmSpawnChunkAsync(lane) && GroundedPlacementUtility.TryProjectToGround(WorldOriginManager.LocalFromWorld(lane), 0, out _);

    /// <summary>On neither side is there land at its height. A road along a cliff has some on one side.</summary>
    static bool IsBridge(Vector3 lane, Vector3 way)
    {
        const float Beside = 16, MostAbove = 40; // m; to where no deck reaches, and how much higher a slope may be there
        var right = Vector3.Cross(Vector3.UnitY, Maths.SafeNormalize(way with { Y = 0 }, Vector3.UnitZ)) * Beside;
        return !HasLand(lane + right) && !HasLand(lane - right);

        bool HasLand(Vector3 place) => GroundedPlacementUtility.TryProjectToGround(WorldOriginManager.LocalFromWorld(place), MostAbove, out var land)
            && WorldOriginManager.WorldFromLocal(land).Y > lane.Y - ClimbsWithin;
    }

    /// <summary>Where players arrive.</summary>
    public async Task<SpawnPlacement> PrepareSpawnPlacementAsync()
    {
        if (!TryPrepareSpawnPlacementAttempt(out var attempt))
        {
            GameLog.Warn("[GameSpawner] Could not respawn submerged player because no spawn point is available.");
            return default;
        }
        var placement = await ResolveSpawnPlacementAsync(attempt);
        if (!placement.IsValid) GameLog.Warn("[GameSpawner] Could not resolve a submerged respawn placement.");
        return placement;
    }
}
