using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarValues;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.World;

/// <summary>Brings the local player into the world, in his chosen car.</summary>
public sealed class GameSpawner : Component
{
    const string FirstRoad = "Grand Tour"; // begins on the palm road by the sea
    const float GroundSearch = 60; // metres up and down from where the map says the ground is

    Task? _spawnLocalPlayerTask;

    public static GameSpawner? Instance { get; private set; }

    protected override void Created() => Instance = this;

    protected override void Destroyed()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>Whoever asks while the player is on his way waits for the same arrival.</summary>
    public Task SpawnLocalPlayerIfNeeded() => !IsEnabled ? Task.CompletedTask : _spawnLocalPlayerTask is { IsCompleted: false } underway ? underway : _spawnLocalPlayerTask = SpawnAsync();

    async Task SpawnAsync()
    {
        var grid = BakedWorld.Placements.Courses.First(course => course.Name == FirstRoad).Grid;
        var place = grid[(RoomRunner.LocalPlayer.Number - 1) % grid.Length];
        WorldOriginManager.Instance!.InitializeOrigin(place.Position);
        await References.WorldStartupCoordinator!.WarmupAtPositionAsync(place.Position, timeout: 0);
        if (this != null && RoomRunner.IsRunning) TakeTheWheel(SpawnChosenCar(place));
    }

    internal static VehicleManager SpawnChosenCar(PlacedPose place)
    {
        var details = UserDetails.Instance!;
        CarJsonHandler.TryParseOwnedCarKey(details.SelectedOwnedCarKey, out string model, out _);
        var standing = WorldOriginManager.LocalFromWorld(place.Position);
        var above = standing + new Vector3(0, GroundSearch, 0);
        if (PhysicsWorld.Raycast(above, -Vector3.UnitY, 2 * GroundSearch, out var hit, GroundedPlacementUtility.GroundMask)) standing = hit.Point;
        var spawned = RoomRunner.Spawn(CarTemplate.NameOf(model), car =>
        {
            car.Get<VehicleManager>()!.OwnerUserId = details.Account.UserId!;
            car.Transform.SetPose(standing, place.Rotation);
        });
        var vehicle = spawned.Get<VehicleManager>()!;
        var values = vehicle.carManager!.carValuesManager!;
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
        CharacterTemplate.BuildPlayer(Math.Clamp(details.SelectedCharacterModelId, 1, CharacterContent.Count),
            colors.Count == PersonSurface.Regions ? [.. colors.Select(color => new NetworkColor(color))] : null).Sit(vehicle);
    }
}
