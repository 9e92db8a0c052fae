using System.Diagnostics.CodeAnalysis;
using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Vehicles.OwnedCars;

/// <summary>Spawns one of the player's own cars in the room: standing on its wheels, with its saved values, and owned by the player from the start.</summary>
public static class OwnedCarSpawnService
{
    const string Tag = "[OwnedCarSpawnService]";

    /// <summary>Loads the car's looks in advance. False if there is no such car.</summary>
    public static async Task<bool> PreloadOwnedCarAsync(string ownedCarKey)
    {
        if (!TryResolveModelData(ownedCarKey, out var model)) return false;
        if (Assets.Exists(model.carId)) await Worker.Run(() => DrivenCar.Prepare(model.carId));
        return true;
    }

    /// <param name="owner">the driver if a seat is reserved; by default the local player's character</param>
    /// <param name="spawnIntangible">the car is intangible at first, and this peer keeps it until it is released</param>
    /// <param name="replaces">the car whose occupants get the same seats in the new one from the start</param>
    /// <returns>null if it could not be spawned</returns>
    public static async Task<VehicleManager?> SpawnOwnedCarAsync(
        string ownedCarKey, Vector3 worldPosition, Quaternion rotation, CharacterManager? owner = null, bool registerOwnedCarKey = false,
        bool reserveDriverSeat = false, bool spawnIntangible = false, VehicleManager? replaces = null, CancellationToken cancellation = default)
    {
        if (!RoomRunner.IsRunning)
        {
            GameLog.Warn($"{Tag} SpawnOwnedCarAsync called without a running room.");
            return null;
        }
        if (!await PreloadOwnedCarAsync(ownedCarKey) || cancellation.IsCancellationRequested || !RoomRunner.IsRunning) return null;
        string ownerId = RoomRunner.UserIdOf(RoomRunner.LocalPlayer);
        if (ownerId.Length > VehicleManager.LongestOwnerId)
        {
            GameLog.Error($"{Tag} The local user's id is {ownerId.Length} characters long; a car holds {VehicleManager.LongestOwnerId}.");
            return null;
        }
        if (owner == null) owner = CharacterManager.LocalInstance;
        TryResolveModelData(ownedCarKey, out var model);
        var vehicle = WorldSpawn.SpawnWorld(CarTemplate.NameOf(model!.carId), worldPosition, rotation, RoomRunner.LocalPlayer, Prepare).Get<VehicleManager>()!;
        vehicle.InitializeVehicle();
        vehicle.carManager.carRolloverRecovery.NotifySpawnPlacementApplied();
        if (registerOwnedCarKey && owner != null) owner.RegisterSpawnedOwnedCarKey(ownedCarKey);
        if (replaces == null) TeleportManager.MakeWayIfTaken(vehicle);
        return vehicle;

        void Prepare(NetworkedObject spawned)
        {
            var car = spawned.Get<VehicleManager>()!;
            car.InitializeOwnedCarForSpawn(ownerId, ownedCarKey);
            if (spawnIntangible)
            {
                car.IsIntangible = true;
                car.SuppressEmptyParkRelease();
            }
            if (reserveDriverSeat && owner != null) car.ArmPendingDriverForOwnedSpawn(owner);
            if (replaces == null) return;
            foreach (var (seat, person) in replaces.GetSeatOccupants()) car.ForceAssignOccupantForSwitch(person, seat);
        }
    }

    public static bool TryResolveModelData(string? ownedCarKey, [NotNullWhen(true)] out CarScriptableData? model)
    {
        model = null;
        if (CarJsonHandler.TryParseOwnedCarKey(ownedCarKey, out string modelId, out _) && CarRegistryHolder.TryGetCarById(modelId, out model)) return true;
        GameLog.Warn($"{Tag} No car model for ownedCarKey '{ownedCarKey}'");
        return false;
    }

    /// <summary>Puts the car on the ground below a place of the scene, with the wheels and springs that it has now.</summary>
    public static Vector3 ComputeSpawnPositionFor(string ownedCarKey, Vector3 desired, Quaternion rotation)
    {
        if (!TryResolveModelData(ownedCarKey, out var model) || CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(ownedCarKey)) is not { } saved)
            return VehicleSpawnHeightUtility.ComputeSpawnPosition(model, desired, rotation);
        float front = CarDriveReady.GetDriveReadyRadiusOrDefault(saved.visual?.frontWheel ?? default, saved.wheelRadius);
        float rear = CarDriveReady.GetDriveReadyRadiusOrDefault(saved.visual?.rearWheel ?? default, saved.wheelRadius);
        return VehicleSpawnHeightUtility.ComputeSpawnPosition(model, saved.suspensionSettings, front, rear, desired, rotation);
    }

    public static Vector3 ComputeSpawnPositionForWorld(string ownedCarKey, Vector3 desiredWorld, Quaternion rotation) =>
        WorldOriginManager.WorldFromLocal(ComputeSpawnPositionFor(ownedCarKey, WorldOriginManager.LocalFromWorld(desiredWorld), rotation));
}
