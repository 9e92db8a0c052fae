/*
 * Runs the way from the menu to the wheel as one routine that waits between its steps. Begin makes
 * an object that outlives the scene change, and Created starts Travel on it. Travel loads two
 * scenes, sets the world origin, warms up the ground, enters the room and only then spawns the car
 * and seats the player. Each step uses what the one before has made ready, so their order matters.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarValues;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Game.Scenes;

/// <summary>
/// From the menu onto the island: the world loads behind the loading screen, and the player sits in the chosen car, alone or in a room with
/// others.
/// </summary>
public sealed class JourneyToIsland : Component
{
    const string FirstRoad = "Grand Tour"; // begins on the palm road by the sea
    const float GroundSearch = 60; // metres up and down from where the map says the ground is

    public static void Begin()
    {
        var journey = new SceneObject("Journey");
        // The first load below replaces the current scene; without this the routine would vanish
        // along with its object.
        SceneLoader.KeepAlive(journey);
        journey.Add<JourneyToIsland>();
    }

    protected override void Created() => StartRoutine(Travel());

    IEnumerator<Wait> Travel()
    {
        var loadingScreen = LoadingScreenSingleton.Instance!;
        loadingScreen.Show();
        yield return Wait.NextFrame;
        var load = SceneLoader.Load(IslandDriveScene.Name);
        yield return Wait.Until(() => load.IsDone);
        // Added to the scene just loaded instead of replacing it, so both stay.
        var services = SceneLoader.Load(IslandLayoutScene.Name, add: true);
        yield return Wait.Until(() => services.IsDone);
        loadingScreen.SetProgress(0.5f);

        var grid = BakedWorld.Placements.Courses.First(course => course.Name == FirstRoad).Grid;
        // The origin must be set before the warmup and before SpawnChosenCar, which converts map
        // positions to local ones with it.
        WorldOriginManager.Instance!.InitializeOrigin(grid[0].Position);
        var ground = References.WorldStartupCoordinator!.WarmupAtPositionAsync(grid[0].Position, timeout: 0);
        yield return Wait.Until(() => ground.IsCompleted);

        var room = APIManager.Instance!.EnterRoomAsync();
        yield return Wait.Until(() => room.IsCompleted);
        // The room is entered first because the player's number picks the place on the grid.
        // Numbers start at 1: with 6 places, player 1 gets index 0, player 6 index 5, and player 7
        // index 0 again.
        TakeTheWheel(SpawnChosenCar(grid[(RoomRunner.LocalPlayer.Number - 1) % grid.Length]));
        new SceneObject("Drive on").Add<DriveOn>();
        yield return Wait.NextFrame;
        loadingScreen.Complete();
        Object.Destroy();
    }

    internal static VehicleManager SpawnChosenCar(PlacedPose place)
    {
        var details = UserDetails.Instance!;
        CarJsonHandler.TryParseOwnedCarKey(details.SelectedOwnedCarKey, out string model, out _);
        var standing = WorldOriginManager.LocalFromWorld(place.Position);
        var above = standing + new Vector3(0, GroundSearch, 0);
        // The ray starts 60 m above the mapped place and is 120 m long, so it ends 60 m below it.
        // If it hits nothing, the car stands at the mapped height.
        if (PhysicsWorld.Raycast(above, -Vector3.UnitY, 2 * GroundSearch, out var hit, GroundedPlacementUtility.GroundMask)) standing = hit.Point;
        var spawned = RoomRunner.Spawn(CarTemplate.NameOf(model), car =>
        {
            car.Get<VehicleManager>()!.OwnerUserId = details.Account.UserId!;
            car.Transform.SetPose(standing, place.Rotation);
        });
        var vehicle = spawned.Get<VehicleManager>()!;
        var values = vehicle.carManager!.carValuesManager!;
        // The key has to be set before InitializeCar runs.
        values.ownedCarKey = details.SelectedOwnedCarKey!;
        values.InitializeCar();
        return vehicle;
    }

    internal static void TakeTheWheel(VehicleManager vehicle)
    {
        References.SetOwnedVehicle(vehicle);
        References.SetCurrentVehicle(vehicle);
        vehicle.EnableLocalDriverMode();
        CameraManager.Instance!.SetCurrentVehicle(vehicle, isDriver: true);
        var details = UserDetails.Instance!;
        var colors = details.SelectedCharacterRegionColors;
        // The model number is held between 1 and the count, so 0 becomes 1. Colours are passed on
        // only if there is exactly one for each region; otherwise the character gets null.
        CharacterTemplate.BuildPlayer(Math.Clamp(details.SelectedCharacterModelId, 1, CharacterContent.Count),
            colors.Count == PersonSurface.Regions ? [.. colors.Select(color => new NetworkColor(color))] : null).Sit(vehicle);
    }
}
