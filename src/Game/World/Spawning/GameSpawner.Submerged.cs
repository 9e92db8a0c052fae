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

// Brings players and cars that sank into the water back to land, onto the nearest road.
public sealed partial class GameSpawner
{
    const float CarGhostSeconds = 3, WalkerGhostSeconds = 0.5f, ToastSeconds = 3;
    const float RoadWithin = 1500; // m
    const float SwimsWithin = 800, ClimbsWithin = 7; // metres: a swimmer is brought to a road near the water, not onto the bridge above it

    bool _submergedRespawnInProgress;

    public static bool BringsToLand => Instance != null && Instance._submergedRespawnInProgress;

    /// <summary>The argument tells whether it succeeded.</summary>
    public event Action<bool>? OnSubmergedRespawnFinished;

    public void RespawnLocalPlayerFromSubmerged(CharacterManager? character, VehicleManager? vehicle) =>
        TryStartSubmergedRespawn(character, vehicle);

    /// <summary>Only for the local player and the car they drive, one respawn at a time. An empty car is brought to the player instead.</summary>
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

    /// <summary>For example a car that the player called, and that rolled into the sea before they got in.</summary>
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
        bool saysWhy = vehicle == null || EventStateController.WhyBusy is null or OnlineRaceEventManager.Waits; // otherwise the event shows its own result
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

    /// <summary>Finds a road on the shore or, for a car, also the bridge from which it fell. The teleport then looks for free space there.</summary>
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

    /// <summary>True if there is no land at the road's height on either side. A road along a cliff has land on one side.</summary>
    static bool IsBridge(Vector3 lane, Vector3 way)
    {
        const float Beside = 16, MostAbove = 40; // metres; beyond the edge of any bridge deck, and how far a slope may rise above the road there
        var right = Vector3.Cross(Vector3.UnitY, Maths.SafeNormalize(way with { Y = 0 }, Vector3.UnitZ)) * Beside;
        return !HasLand(lane + right) && !HasLand(lane - right);

        bool HasLand(Vector3 place) => GroundedPlacementUtility.TryProjectToGround(WorldOriginManager.LocalFromWorld(place), MostAbove, out var land)
            && WorldOriginManager.WorldFromLocal(land).Y > lane.Y - ClimbsWithin;
    }

    /// <summary>Finds a regular spawn point.</summary>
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
