/*
 * Assembles the parts of a world that do not depend on its map. Build sets the game state and
 * session statistics, then creates the driver's view, the services and the navigation.
 * AddDriversView returns the CanvasElementsManager that the event services need, and can also be
 * called alone where only cameras and screens are wanted. No state is kept here: components are
 * linked by assigning their fields, so a component has to exist before another can refer to it.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Analytics;
using Kestrava.Game.Cameras;
using Kestrava.Game.Cameras.Drone;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.Events;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Buildings;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Hud;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Phone;
using Kestrava.Game.Navigation.Guidance;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.Progression;
using Kestrava.Game.Roadside;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Saves;
using Kestrava.Game.Social.Room;
using Kestrava.Game.World.Spawning;

namespace Kestrava.Game.Scenes;

/// <summary>What every world needs, whatever its map: cameras that follow the car, the HUD, and the services that bring in the player.</summary>
public static class GameplayCoreScene
{
    public const string Name = "GameplayCore";
    /// <summary>
    /// Given to both the gameplay screen and the phone, so a change moves the two together.
    /// </summary>
    const int OverInstruments = 20;

    public static void Build()
    {
        GameState.SetMenuState(false);
        // Without loaded user details the key is null, and the lookup has to cope with that.
        GameAnalytics.LogGameEntered(GameAnalytics.GetOwnedCarModelId(UserDetails.Instance?.SelectedOwnedCarKey));
        StatisticsTracker.ResetCurrentSessionStats();
        // Despite its name, this is the manager of the screens; it is kept for the event services
        // at the end.
        var road = AddDriversView();
        new SceneObject("Spawner").Add<GameSpawner>();
        new SceneObject("Own cars").Add<OwnedCarSwitchCoordinator>();
        new SceneObject("Buildings").Add<GameBuildingEnterManager>();
        new SceneObject("Market").Add<MarketplaceUIController>();
        new SceneObject("Zones").Add<HologramManager>();
        AddNavigation();
        EventServices.Add(road);
    }

    /// <summary>The way to a destination: a line on the road, and an arrow ahead.</summary>
    static void AddNavigation()
    {
        var navigation = new SceneObject("Navigation") { Layer = Layers.Marker };
        // Built from the inside out: the line goes into the ribbon, and the ribbon and the arrow's
        // guide go into the route navigation, which is therefore added last.
        var line = navigation.Add<RoadLineRenderer>(line => line._materialTemplate = RoadLineLook.ForRoute());
        var ribbon = navigation.Add<NavRoadLineRenderer>(ribbon => ribbon._lineRenderer = line);
        var arrow = RoadsideThings.Show("arrow", new SceneObject("Guidance", navigation), prepare: looks => looks.CastsShadows = false);
        // The layer is set on the arrow itself as well, although its parent belongs to the
        // navigation object.
        arrow.Layer = Layers.Marker;
        var guide = navigation.Add<GuidanceArrowRenderer>(guide => guide._arrow = arrow.Transform);
        // Joins both displays in one host, so that the line and the arrow serve the same route.
        navigation.Add<PlayerRouteNavigation>(host => (host._ribbon, host._arrow) = (ribbon, guide));
        NavDebugHud.New(Canvas.New("Navigation for developers").Area);
    }

    /// <summary>Cameras that follow the car, the HUD, and pedals for touch screens.</summary>
    public static CanvasElementsManager AddDriversView()
    {
        var screen = Canvas.New("Instruments").Area;
        // Created before the cameras, because the room company, the phone and the drone all attach
        // to it.
        var screens = GameplayScreen.New(screen, OverInstruments);
        RoomCompany.Build(screens);
        var eye = new SceneObject("cameras");
        var camera = eye.Add<Camera>();
        // The effects component is added to the same object inside this callback, so the camera
        // system has both references once the callback ends.
        var system = eye.Add<UnifiedCameraSystem>(system => (system.cam, system.volumeEffects) = (camera, eye.Add<CameraVolumeEffects>()));
        var follow = eye.Add<VehicleCameraMode>(view => (view.screenFill, view.heightScale) = (0.27f, 0.95f)); // high enough to show the road over the roof
        var fixedView = eye.Add<StaticCameraMode>();
        // Takes the three parts made above; a further view for the manager has to be added before
        // this call.
        eye.Add<CameraManager>(cameras =>
            (cameras.unifiedCameraSystem, cameras.vehicleCameraMode, cameras.staticCameraMode) = (system, follow, fixedView));
        eye.Add<VehicleOrbitMode>(OrbitFramings.Prepare); // for the screens that change the car
        eye.Add<TouchIgnoreDetector>();
        screens.phoneUI = MenuPanel.Build("Phone", OverInstruments, PhoneManager.Build);
        // Comes last, since it fills in fields on the finished screens.
        AddDrone(eye.Add<DroneCameraMode>(), screens);
        return screens;
    }

    /// <summary>
    /// Links both ways: the drone screen knows the manager, and the manager knows the drone screen
    /// and the canvas object that shows or hides it.
    /// </summary>
    static void AddDrone(DroneCameraMode camera, CanvasElementsManager screens)
    {
        var canvas = Canvas.New("Drone");
        var drone = DroneScreen.New(canvas.Area, camera);
        drone.canvasElementsManager = screens;
        (screens.droneModeManager, screens.droneUI) = (drone, canvas.Object);
        // Switched off only after everything is linked, so the drone's controls stay hidden until
        // something activates this object, which the manager holds as droneUI.
        canvas.Object.SetActive(false);
    }
}
