using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Garage.Buildings;

/// <summary>A workshop that one drives into: the car stands in its middle while it is worked on, and before its door afterwards.</summary>
public sealed class Building : Component
{
    const float GhostSeconds = 3;
    const float MovedInside = 3; // metres from where a car stands that has only been put in its place

    [Needed] public Transform insideSpawnPoint = null!, outsideSpawnPoint = null!;

    public SceneObject? hologram; // would stand in the car
    public SceneObject? workLights; // for whoever judges paint at night

    /// <summary>The car still stands where it is worked on.</summary>
    public bool Holds(VehicleManager vehicle) => Vector3.Distance(vehicle.Transform.Position, insideSpawnPoint.Position) <= MovedInside;

    public void ShowHologram(bool isShown)
    {
        if (hologram != null) hologram.SetActive(isShown);
        if (workLights != null) workLights.SetActive(!isShown);
    }

    public void MoveVehicleInside(VehicleManager vehicle) => _ = MoveVehicle(vehicle, insideSpawnPoint);
    public void MoveVehicleOutside(VehicleManager vehicle) => _ = MoveVehicle(vehicle, outsideSpawnPoint);

    /// <summary>Another customer may stand before the door: nobody judges his paint through a friend's car. Inside there is no room beside him.</summary>
    async Task MoveVehicle(VehicleManager vehicle, Transform target)
    {
        MapLayoutData.GetWorldPose(target, out var position, out var rotation);
        if (await TeleportManager.TeleportVehicleToGroundedPoseWorldAsync(
            vehicle, position, rotation, MotionSync.TeleportMotionPolicy.Zero, GhostSeconds, lockXZ: true) && target == outsideSpawnPoint)
            TeleportManager.MakeWayIfTaken(vehicle);
    }
}
