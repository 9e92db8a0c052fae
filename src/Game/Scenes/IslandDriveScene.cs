/*
 * Builds the part of a drive that does not depend on the map. Build leaves the menu state, then
 * AddDriversView sets up the interface and one camera object, and last comes the spawner. The
 * camera parts are made bottom up, because the later ones are handed references to the earlier
 * ones. AddDrone gets the whole instruments canvas, so that the drone's screen can hide it in one
 * go.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras;
using Kestrava.Game.Cameras.Drone;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.World;

namespace Kestrava.Game.Scenes;

/// <summary>What every world needs, whatever its map: cameras that follow the car, instruments, and who brings the player in.</summary>
public static class IslandDriveScene
{
    public const string Name = "GameplayCore";

    public static void Build()
    {
        GameState.SetMenuState(false);
        AddDriversView();
        new SceneObject("Spawner").Add<GameSpawner>();
    }

    /// <summary>Cameras that follow the car, instruments, and pedals for fingers.</summary>
    public static void AddDriversView()
    {
        var screen = Canvas.New("Instruments").Area;
        DrivingReadout.New(screen).Object.Add<DriversReadings>();
        TouchControls.New(screen);
        NotificationPanel.New(screen);
        SkillReadout.New(screen);
        var eye = new SceneObject("cameras");
        var camera = eye.Add<Camera>();
        var system = eye.Add<UnifiedCameraSystem>(system => (system.cam, system.volumeEffects) = (camera, eye.Add<CameraVolumeEffects>()));
        var follow = eye.Add<VehicleCameraMode>();
        var fixedView = eye.Add<StaticCameraMode>();
        // The two modes and the system have to exist before this step, since the manager takes
        // them as ready references.
        eye.Add<CameraManager>(cameras =>
            (cameras.unifiedCameraSystem, cameras.vehicleCameraMode, cameras.staticCameraMode) = (system, follow, fixedView));
        eye.Add<TouchIgnoreDetector>();
        AddDrone(eye.Add<DroneCameraMode>(), screen.Object);
    }

    /// <summary>Photos are taken without instruments.</summary>
    static void AddDrone(DroneCameraMode camera, SceneObject instruments)
    {
        var canvas = Canvas.New("Drone");
        var drone = DroneScreen.New(canvas.Area, camera);
        drone.canvasElementsManager = new SceneObject("Screens over the road").Add<CanvasElementsManager>(screens =>
            (screens.droneModeManager, screens.droneUI, screens.gameObjectsToHideForDroneUI, screens.genericUI) =
                (drone, canvas.Object, [instruments], instruments));
        // Switched off only after the manager holds it, so the drone's screen starts hidden while
        // the instruments stay visible.
        canvas.Object.SetActive(false);
    }
}
