/*
 * Runs a small driving scene around one local car. Build puts together the driver object, the
 * camera and the instruments; Started prepares the car catalogue, the spawn template and a room,
 * and its routine waits for the ground before TakeCar spawns the car. After that, Frame turns key
 * presses into calls on the car and copies its state to the instruments. Place, Yaw and CarId
 * describe the next car to spawn, so TakeNextCar rewrites them before it calls TakeCar again.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Catalogues;
using Kestrava.Game.Hud;
using Kestrava.Game.Menus.Style;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Game.Scenes;

/// <summary>
/// Seats the player in a car as soon as the scene stands: for trying out cars and roads. Besides the driving keys: C view, F drift mode, K cruise
/// control, I ignition, L lights, R back on the wheels, N the next car.
/// </summary>
public sealed class FirstDrive : Component
{
    public string CarId = "coupe";
    public Vector3 Place; // in the world
    /// <summary>
    /// Degrees about the vertical axis.
    /// </summary>
    public float Yaw;

    [Needed] public CameraManager Views = null!;
    [Needed] public DrivingReadout Readout = null!;

    /// <summary>
    /// Set in Started, before the routine that leads to the first car; TakeNextCar steps through
    /// it.
    /// </summary>
    CarRegistry models = null!;
    /// <summary>
    /// Null until the ground is ready and TakeCar has run; Frame does nothing until then.
    /// </summary>
    CarManager? car;

    /// <summary>Camera, instruments and input, as the world scene has them.</summary>
    public static FirstDrive Build(Vector3 place, float yaw)
    {
        var driver = new SceneObject("driver");
        driver.Add<InputManager>();
        // The fields below are filled after Add, so they have to be set before Started runs: its
        // routine reads Place and Yaw.
        var drive = driver.Add<FirstDrive>();
        (drive.Place, drive.Yaw) = (place, yaw);
        drive.Views = BuildCamera();
        drive.Readout = DrivingReadout.New(Canvas.New("Instruments").Area);
        return drive;
    }

    /// <summary>
    /// All camera parts sit on one object, and the manager gets its references by hand, because
    /// nothing else here connects them.
    /// </summary>
    static CameraManager BuildCamera()
    {
        var eye = new SceneObject("camera");
        var system = eye.Add<UnifiedCameraSystem>();
        system.cam = eye.Add<Camera>();
        var views = eye.Add<CameraManager>();
        views.unifiedCameraSystem = system;
        views.vehicleCameraMode = eye.Add<VehicleCameraMode>();
        views.staticCameraMode = eye.Add<StaticCameraMode>();
        eye.Add<TouchIgnoreDetector>();
        return views;
    }

    protected override void Started()
    {
        GameState.IsInMenu = false;
        models = new GameContent().Cars;
        new SceneObject("car models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        // Has to come before TakeCar, which spawns by the name of a registered template.
        CarTemplate.Register(models);
        // The spawn needs a local player as owner, so a room is started if none is running yet.
        if (!RoomRunner.IsRunning) RoomRunner.StartAlone("driver");
        StartRoutine(Begin());
    }

    /// <summary>
    /// Without a world coordinator there is no ground to wait for, and the car is taken at once.
    /// </summary>
    IEnumerator<Wait> Begin()
    {
        var world = Engine.Scenes.SceneLoader.FindFirst<WorldStartupCoordinator>();
        if (world != null)
        {
            var origin = WorldOriginManager.Instance;
            // The origin moves before the warm-up starts, so that the ground is prepared with the
            // origin already at Place.
            if (origin != null) origin.SnapOriginToWorldPosition(Place);
            var ground = world.WarmupAtPositionAsync(Place, 30);
            // A task that failed also counts as completed, so the car is spawned then too.
            yield return Wait.Until(() => ground.IsCompleted);
        }
        TakeCar();
    }

    void TakeCar()
    {
        // Starts 0.3 above Place, so that the car drops onto its wheels instead of starting in the
        // ground.
        var spawned = WorldSpawn.SpawnWorld(CarTemplate.NameOf(CarId), Place + new Vector3(0, 0.3f, 0), Maths.Euler(0, Yaw, 0),
            RoomRunner.LocalPlayer, made => made.Get<VehicleManager>()!.OwnerUserId = "driver");
        car = spawned.Get<CarManager>()!;
        car.carValuesManager!.InitializeCar();
        car.vehicleManager!.EnableLocalDriverMode();
        Views.SetCurrentVehicle(car.vehicleManager, isDriver: true, preserveCameraIndex: true);
    }

    void TakeNextCar()
    {
        // TakeCar overwrites the field, so the old car is held here. Its local position is turned
        // back into a world position, as the origin may have moved, and only its heading is kept:
        // the next car stands upright.
        var old = car!;
        (Place, Yaw) = (WorldOriginManager.WorldFromLocal(old.Transform.Position), Maths.ToEuler(old.Transform.Rotation).Y);
        // Wraps around: with 3 cars, index 2 gives (2 + 1) % 3 = 0, the first car.
        CarId = models.Cars[(models.FindCarIndexById(CarId) + 1) % models.Count]!.carId;
        old.vehicleManager!.DisableLocalDriverMode();
        // Goes before the new car is spawned in the same place.
        old.Object.Destroy();
        TakeCar();
    }

    // ---- keys that belong to buttons on the screen

    protected override void Frame()
    {
        if (car == null) return;
        if (Devices.WasPressed(Key.C) || Devices.WasPressed(PadButton.North)) Views.CycleCamera();
        if (Devices.WasPressed(Key.F) || Devices.WasPressed(PadButton.West)) car.driftController!.ToggleDriftMode();
        if (Devices.WasPressed(Key.K)) car.carController!.ToggleCruiseControl();
        if (Devices.WasPressed(Key.I)) car.ToggleIgnitionState();
        if (Devices.WasPressed(Key.L)) car.ChangeHeadlightState();
        if (Devices.WasPressed(Key.R) || Devices.WasPressed(PadButton.Back)) SetOnWheels();
        if (Devices.WasPressed(Key.N)) TakeNextCar();
        // Reads the field anew, because N may have replaced the car within this frame.
        if (car != null) ShowInstruments(car);
    }

    /// <summary>
    /// Lifts the car by 1 and keeps only its heading, which removes roll and pitch. Both velocities
    /// are cleared, or it would go on sliding and spinning after the move.
    /// </summary>
    void SetOnWheels()
    {
        var body = car!.carRigidbody!;
        body.Teleport(body.Position + Vector3.UnitY, Maths.Euler(0, Maths.ToEuler(body.Rotation).Y, 0));
        body.Velocity = body.AngularVelocity = Vector3.Zero;
    }

    void ShowInstruments(CarManager shown)
    {
        var gauge = Readout.Gauge;
        var telemetry = shown.carInternalState!;
        // From m/s to km/h: 20 m/s shows as 72.
        gauge.Speed = telemetry.Speed * 3.6f;
        gauge.Revolutions = telemetry.RPM;
        gauge.Gear = telemetry.CurrentGear;
        gauge.IsElectric = shown.engineCalculator is EVTorqueCalculator;
        gauge.MostRevolutions = shown.engineCalculator!.maxRPM;
        // The red zone is the top 7 percent: with a maximum of 7000 it begins at 6510.
        gauge.RedFrom = gauge.MostRevolutions * 0.93f;
        // The lever shows just the first letter of the mode's name.
        Readout.Lever.Chosen = shown.GetCurrentTransmissionMode().ToString()[..1];
        Readout.Lamps[Icons.Ignition] = Lamp(shown.IsIgnitionOn);
        Readout.Lamps[Icons.Headlight] = Lamp(shown.Headlight);
        Readout.Lamps[Icons.Drift] = Lamp(shown.driftController!.IsDriftModeEnabled);
        Readout.Lamps[Icons.Cruise] = Lamp(shown.carController!.IsCruiseControlActive);

        static LampState Lamp(bool isOn) => isOn ? LampState.On : LampState.Off;
    }
}
