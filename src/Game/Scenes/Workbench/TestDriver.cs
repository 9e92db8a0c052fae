/*
 * Sets up what a drivable car needs without the rest of the game, then spawns one with a driver in
 * it. Started registers the catalogues and the car and character templates and opens a room for
 * one user; TakeCar relies on these, so they come first. Frame swaps the car on a key press by
 * destroying it and calling TakeCar again at the same spot.
 */
using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Cameras;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>Puts the player into a car when the scene starts. N changes to the next car.</summary>
public sealed class TestDriver : Component
{
    const string User = "driver";

    CarRegistry models = null!;
    int model;
    CarManager? car;

    protected override void Started()
    {
        var content = new GameContent();
        new SceneObject("catalogues").Add<GlobalReferencesInstaller>(holder => holder.content = content);
        models = content.Cars;
        new SceneObject("car models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        CarTemplate.Register(models);
        CharacterTemplate.Register();
        new SceneObject("people").Add<CharacterRegistryHolder>(holder => holder.characterRegistry = CharacterContent.Register());
        RoomRunner.StartAlone(User);
        model = models.FindCarIndexById("coupe");
        TakeCar(Vector3.Zero, Quaternion.Identity);
    }

    void TakeCar(Vector3 place, Quaternion rotation)
    {
        var spawned = RoomRunner.Spawn(CarTemplate.NameOf(models.Cars[model]!.carId), made =>
        {
            // The owner is the same user that the room was started with, so the car belongs to the
            // local player.
            made.Get<VehicleManager>()!.VehicleOwnerUserId = User;
            made.Transform.SetPose(place, rotation);
        });
        car = spawned.Get<CarManager>()!;
        car.carValuesManager.InitializeCar();
        car.vehicleManager.EnableLocalDriverMode();
        CameraManager.Instance!.SetCurrentVehicle(car.vehicleManager, isDriver: true, preserveCameraIndex: true);
        // People are numbered from 1, hence the + 1; the remainder lets more cars than people
        // share drivers.
        CharacterTemplate.Spawn(model % CharacterContent.Count + 1).Sit(car.vehicleManager); // goes with the car
    }

    protected override void Frame()
    {
        if (car == null || !Devices.WasPressed(Key.N)) return;
        // Read before the car is destroyed. Keeping the yaw alone sets the next car on its wheels
        // even if this one lay on its roof.
        var (place, upright) = (car.Transform.Position, Maths.Euler(0, Maths.ToEuler(car.Transform.Rotation).Y, 0));
        car.Object.Destroy();
        model = (model + 1) % models.Count;
        TakeCar(place, upright);
    }
}
