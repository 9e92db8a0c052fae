using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Foundation;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;
using Kestrava.Tests;

namespace Kestrava.Play.Tests;

/// <summary>The whole game with a new player, for tests that drive.</summary>
public abstract class WholeGame : IDisposable
{
    protected readonly string folder = Directory.CreateTempSubdirectory("kestrava-drive").FullName;

    public void Dispose()
    {
        GC.SuppressFinalize(this);
        GameLoop.Begin(); // releases the files
        Folders.Remove(folder);
    }

    protected static VehicleManager Car => VehicleManager.UsedInstance!;
    protected static Vector3 Place => WorldOriginManager.WorldFromLocal(Car.Transform.Position);

    protected void StartGame() => BlindGame.Start(folder);

    /// <summary>Starts the game up to the menu, for a player who already has a name and a car.</summary>
    protected void StartGameAgain(Action<UserDetails>? prepare = null)
    {
        StartGame();
        var player = UserDetails.Instance!;
        player.IntroFlowStep = IntroFlowStep.Complete;
        BlindGame.BuyCar();
        prepare?.Invoke(player);
        UserDetailsJsonHandler.SaveUserDetails(player);
        GameLoop.Quit();
        StartGame();
        Until(static () => LoadingScreenSingleton.Instance is { isVisible: false } && References.CurrentVehicle.CarManager != null, "the menu's car");
    }

    protected static void Until(Func<bool> isSo, string what, float seconds = 90) => BlindGame.Until(isSo, what, seconds);

    /// <summary>Buys a car and drives out. Returns the key of the car.</summary>
    protected static string DriveOut()
    {
        string key = BlindGame.BuyCar();
        NetworkConnectionManager.Instance!.StartPlayNow();
        Until(() => VehicleManager.UsedInstance != null, "the car");
        return key;
    }

    /// <summary>The one button of that name that can be used.</summary>
    protected static void Press(string name)
    {
        var buttons = new List<Button>();
        SceneLoader.FindAll(buttons);
        buttons.Single(button => button.Name == name && button.IsUsable).Press();
    }

    protected static void Tap(Key key)
    {
        Devices.ReportKey(key, true);
        GameLoop.Step(1 / 60f);
        Devices.ReportKey(key, false);
        GameLoop.Step(1 / 60f);
    }

    /// <summary>Puts the car somewhere. The game's time runs faster than the land is loaded, so a journey that timed out is repeated.</summary>
    protected static void Put(Vector3 world, float yaw)
    {
        bool hasArrived = false;
        for (int asked = 0; !hasArrived && asked < 3; asked++)
        {
            var travel = TeleportManager.TeleportVehicleToGroundedPoseWorldAsync(Car, world, Maths.Euler(0, yaw, 0),
                MotionSync.TeleportMotionPolicy.Zero, 0, lockXZ: true);
            Until(() => travel.IsCompleted, "a journey");
            hasArrived = travel.Result;
        }
        Assert.True(hasArrived, $"No ground at {world}");
    }
}
