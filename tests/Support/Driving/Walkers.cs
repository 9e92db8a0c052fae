using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Backend;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.OwnedCars;

namespace Kestrava.Tests.Driving;

/// <summary>Players on foot on a wide plain, each with an account, so that they can own cars.</summary>
public static class Walkers
{
    /// <summary>To be called in each game before it joins.</summary>
    public static void Prepare(bool areCarsSeen = true)
    {
        new SceneObject("account").Add<APIManager>();
        var content = new GameContent();
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = content.Cars);
        new SceneObject("catalogues").Add<GlobalReferencesInstaller>(installer => installer.content = content);
        CarTemplate.Register(content.Cars, areCarsSeen);
        CharacterTemplate.Register();
        new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(4000, 10, 4000), new(0, -5, 0)));
        new SceneObject("cars").Add<OwnedCarSwitchCoordinator>();
    }

    /// <summary>Lets a player join, and stand there.</summary>
    public static PeerWorld EnterOnFoot(this PeerTown town, string name, float x, Action prepare)
    {
        var peer = town.Enter(name, prepare);
        town.Run(0.3);
        peer.Do(static x =>
        {
            CharacterTemplate.Spawn(1).Transform.Position = new Vector3(x, 0, -4);
            CharacterManager.LocalInstance!.SetCharacterVisibleState(true);
        }, x);
        return peer;
    }

    /// <summary>Buys a car and puts the player at its wheel, beside where they stood.</summary>
    public static void BringCar()
    {
        CarRegistryHolder.Registry!.TryGetCarById("coupe", out var model);
        _ = BringAndSit(CarOwnershipManager.AcquireCar(model));

        static async Task BringAndSit(string key)
        {
            var person = CharacterManager.LocalInstance!;
            var car = await OwnedCarSpawnService.SpawnOwnedCarAsync(key, person.Transform.Position + new Vector3(0, 0.1f, 8), Quaternion.Identity,
                registerOwnedCarKey: true, reserveDriverSeat: true);
            person.Sit(car!);
        }
    }
}
