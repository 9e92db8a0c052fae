using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Garage.Buildings;

/// <summary>A workshop for cars to drive into. The car stands inside while it is worked on, and in front of the door afterwards.</summary>
public sealed class Building : Component
{
    const float GhostSeconds = 3;
    const float MovedInside = 3; // metres; a car within this distance has not been driven away

    [Needed] public Transform insideSpawnPoint = null!, outsideSpawnPoint = null!;

    public SceneObject? hologram; // hidden during a visit, because it would overlap the car
    public SceneObject? workLights; // for judging paint at night

    /// <summary>Whether the car is still where it is worked on.</summary>
    public bool Holds(VehicleManager vehicle) => Vector3.Distance(vehicle.Transform.Position, insideSpawnPoint.Position) <= MovedInside;

    public void ShowHologram(bool isShown)
    {
        if (hologram != null) hologram.SetActive(isShown);
        if (workLights != null) workLights.SetActive(!isShown);
    }

    public void MoveVehicleInside(VehicleManager vehicle) => _ = MoveVehicle(vehicle, insideSpawnPoint);
    public void MoveVehicleOutside(VehicleManager vehicle) => _ = MoveVehicle(vehicle, outsideSpawnPoint);

    /// <summary>
    /// In front of the door, a car makes way if another customer's is already there, so that they do not overlap. Inside there is no room for that.
    /// </summary>
    async Task MoveVehicle(VehicleManager vehicle, Transform target)
    {
        MapLayoutData.GetWorldPose(target, out var position, out var rotation);
        if (await TeleportManager.TeleportVehicleToGroundedPoseWorldAsync(
            vehicle, position, rotation, MotionSync.TeleportMotionPolicy.Zero, GhostSeconds, lockXZ: true) && target == outsideSpawnPoint)
            TeleportManager.MakeWayIfTaken(vehicle);
    }
}
