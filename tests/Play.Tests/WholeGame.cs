using System.Diagnostics;
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Scenes;
using Kestrava.Game;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Saves;
using Kestrava.Game.Scenes;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Play.Tests;

/// <summary>The whole game frame by frame, without a screen, with a player of its own.</summary>
public abstract class WholeGame : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("kestrava-drive").FullName;

    public void Dispose()
    {
        GC.SuppressFinalize(this);
        GameLoop.Begin(); // lets go of the files
        Directory.Delete(folder, recursive: true);
    }

    protected static VehicleManager Car => VehicleManager.UsedInstance!;
    protected static Vector3 Place => WorldOriginManager.WorldFromLocal(Car.Transform.Position);

    protected void StartGame()
    {
        GameLoop.Begin();
        Storage.DataFolder = folder;
        GameStart.Begin();
        Until(() => SceneLoader.Active.Name == MainMenuScene.Name && UserDetails.Instance != null, "the menu");
    }

    protected static void Until(Func<bool> isSo, string what, float seconds = 90)
    {
        for (var clock = Stopwatch.StartNew(); !isSo(); Thread.Sleep(1)) // files are read on other threads
        {
            Assert.True(clock.Elapsed.TotalSeconds < seconds, $"Waited in vain for {what}");
            GameLoop.Step(1f / 60);
        }
    }

    /// <summary>Buys a car and plays; the answer is the key of the car.</summary>
    protected static string DriveOut(string carId)
    {
        CarRegistryHolder.Registry!.TryGetCarById(carId, out var model);
        string key = UserDetails.Instance!.SelectedOwnedCarKey = CarOwnershipManager.AcquireCar(model);
        NetworkConnectionManager.Instance!.StartPlayNow();
        Until(() => VehicleManager.UsedInstance != null, "the car");
        return key;
    }

    protected static void Put(Vector3 world, float yaw)
    {
        var travel = TeleportManager.TeleportVehicleToGroundedPoseWorldAsync(Car, world, Maths.Euler(0, yaw, 0), TeleportMotionPolicy.Zero, 0, lockXZ: true);
        Until(() => travel.IsCompleted, "a journey");
        Assert.True(travel.Result, $"No ground at {world}");
    }
}
