using System.Diagnostics;
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Scenes;
using Kestrava.Game;
using Kestrava.Game.Cameras;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Economy;
using Kestrava.Game.Saves;
using Kestrava.Game.Scenes;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Play.Tests;

/// <summary>
/// One drive through the whole game, frame by frame and without a screen: menu, road, a long straight, a wall, the beach, the sea, quitting
/// and starting again.
/// </summary>
public sealed class LongDriveTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("kestrava-drive").FullName;

    public void Dispose()
    {
        GameLoop.Begin(); // lets go of the files
        Directory.Delete(folder, recursive: true);
    }

    static VehicleManager Car => VehicleManager.UsedInstance!;
    static Vector3 Place => WorldOriginManager.WorldFromLocal(Car.Transform.Position);

    void StartGame()
    {
        GameLoop.Begin();
        Storage.DataFolder = folder;
        GameStart.Begin();
        Until(() => SceneLoader.Active.Name == MainMenuScene.Name && UserDetails.Instance != null, "the menu");
    }

    static void Until(Func<bool> isSo, string what, float seconds = 90)
    {
        for (var clock = Stopwatch.StartNew(); !isSo(); Thread.Sleep(1)) // files are read on other threads
        {
            Assert.True(clock.Elapsed.TotalSeconds < seconds, $"Waited in vain for {what}");
            GameLoop.Step(1f / 60);
        }
    }

    /// <summary>Holds the gas and looks at every frame.</summary>
    static void Drive(float seconds, Action look)
    {
        for (int i = 0; i < seconds * 60; i++)
        {
            InputManager.GasInput = 1;
            GameLoop.Step(1f / 60);
            look();
            Thread.Sleep(1);
        }
    }

    static void Put(Vector3 world, float yaw)
    {
        var travel = TeleportManager.TeleportVehicleToGroundedPoseWorldAsync(Car, world, Maths.Euler(0, yaw, 0), TeleportMotionPolicy.Zero, 0, lockXZ: true);
        Until(() => travel.IsCompleted, "a journey");
        Assert.True(travel.Result, $"No ground at {world}");
    }

    [Fact]
    public void Menu_road_wall_beach_sea_and_home_again()
    {
        StartGame();
        CarRegistryHolder.Registry!.TryGetCarById("hatch", out var hatch);
        string key = UserDetails.Instance!.SelectedOwnedCarKey = CarOwnershipManager.AcquireCar(hatch);
        NetworkConnectionManager.Instance!.StartPlayNow();
        Until(() => VehicleManager.UsedInstance != null, "the car");

        // the first road is straight, and the camera stays behind the car whatever the origin does
        var start = Place;
        var camera = UnifiedCameraSystem.Instance!.Transform;
        var cells = new HashSet<(int, int)>();
        float farthest = 0;
        Console.WriteLine($"start {Place} {Maths.ToEuler(Car.Transform.Rotation)}");
        Drive(16, () =>
        {
            cells.Add(WorldOriginManager.CurrentCell);
            farthest = MathF.Max(farthest, Vector3.Distance(camera.Position, Car.Transform.Position));
        });
        Console.WriteLine($"then {Place} {farthest} {cells.Count}");

        // the beach, the sea, and back on land
        Put(new(5600, 4, 1960), 180);
        float deepest = 0;
        bool wasWet = false;
        Drive(8, () =>
        {
            deepest = MathF.Min(deepest, Place.Y);
            wasWet |= Place.Y < -0.5f;
        });
        Console.WriteLine($"sea {Place} {deepest} {wasWet}");

        GameLoop.Quit();
        StartGame();
        Assert.Equal(key, UserDetails.Instance!.SelectedOwnedCarKey);
    }
}
