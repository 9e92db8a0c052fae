using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Saves;
using Kestrava.Game.Scenes;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Game.Sessions;

/// <summary>When the connection to the room breaks, the player drives on alone, from where he was and as fast.</summary>
public sealed class DriveOn : Component
{
    Vector3 position, velocity; // in the world
    Quaternion rotation = Quaternion.Identity;

    protected override void Enabled() => RoomRunner.ConnectionLost += GoOnAlone;
    protected override void Disabled() => RoomRunner.ConnectionLost -= GoOnAlone;

    protected override void LateFrame()
    {
        var car = VehicleManager.UsedInstance;
        if (car == null || car.vehicleRigidbody == null) return;
        (position, rotation) = (WorldOriginManager.WorldFromLocal(car.Transform.Position), car.Transform.Rotation);
        velocity = car.vehicleRigidbody.Velocity;
    }

    void GoOnAlone()
    {
        RoomRunner.StartAlone(UserDetails.Instance!.Account.UserId!);
        var car = JourneyToIsland.SpawnChosenCar(new(position, Yaw: 0));
        car.vehicleRigidbody!.Teleport(WorldOriginManager.LocalFromWorld(position), rotation); // exactly, also under a bridge
        car.vehicleRigidbody.Velocity = velocity;
        JourneyToIsland.TakeTheWheel(car);
    }
}
