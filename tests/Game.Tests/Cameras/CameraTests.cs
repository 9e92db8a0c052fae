/*
 * Runs the camera system in a simulated game and checks where the camera ends up.
 * UnifiedCameraSystem holds the active mode, asks it for a state and applies that to the camera,
 * with blending and shake; CameraManager chooses the mode for a car or a character. The
 * constructor begins a new game and builds one camera object with these parts, and the tests add
 * cars, walls or a drone to it. Time passes only through GameLoop.Step, mostly by way of Run, so
 * positions are read after a known number of frames.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Cameras;
using Kestrava.Game.Cameras.Drone;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Tests.Cameras;

public class CameraTests
{
    /// <summary>
    /// A mode without behaviour of its own: it returns the state that the test has set and counts
    /// its updates. A call with a delta of zero only asks for the state and is not counted.
    /// </summary>
    sealed class FixedMode(CameraUpdatePhase phase) : ICameraMode
    {
        public CameraState State = new(Vector3.Zero, Quaternion.Identity, 60);
        public int Steps;
        public CameraUpdatePhase UpdatePhase { get; set; } = phase;
        public void OnEnter() { }
        public void OnExit() { }

        public CameraState GetDesiredState(float deltaTime)
        {
            if (deltaTime > 0) Steps++;
            return State;
        }
    }

    readonly UnifiedCameraSystem host;
    readonly CameraManager manager;
    readonly VehicleCameraMode chase;

    public CameraTests()
    {
        GameLoop.Begin();
        var camera = BuildCamera();
        host = camera.Get<UnifiedCameraSystem>()!;
        manager = camera.Get<CameraManager>()!;
        chase = camera.Get<VehicleCameraMode>()!;
    }

    /// <summary>
    /// Puts the camera together by hand. The host needs its Camera, and the manager needs the host
    /// and both modes, so these references are set here while the object is being built.
    /// </summary>
    public static SceneObject BuildCamera() => Templates.Build(() =>
    {
        var made = new SceneObject("camera");
        var system = made.Add<UnifiedCameraSystem>();
        system.cam = made.Add<Camera>();
        var switcher = made.Add<CameraManager>();
        switcher.unifiedCameraSystem = system;
        switcher.vehicleCameraMode = made.Add<VehicleCameraMode>();
        switcher.staticCameraMode = made.Add<StaticCameraMode>();
        return made;
    });

    static void Run(float seconds)
    {
        // Rounding keeps a product slightly above a whole number from adding a frame.
        for (int i = 0; i < MathF.Round(seconds * 60); i++) GameLoop.Step(1f / 60);
    }

    [Fact]
    public void A_camera_mode_is_updated_only_in_its_own_phase()
    {
        var mode = new FixedMode(CameraUpdatePhase.FixedUpdate);
        host.SetMode(mode, 0);
        // One frame of 3/60 seconds holds three physics steps, so the mode counts 3. In the late
        // phase the same frame counts once, which makes 4. With manual updates the frame adds
        // nothing and only the direct call does, which makes 5.
        GameLoop.Step(3f / 60);
        Assert.Equal(3, mode.Steps);
        mode.UpdatePhase = CameraUpdatePhase.LateUpdate;
        GameLoop.Step(3f / 60);
        Assert.Equal(4, mode.Steps);
        host.useManualUpdate = true;
        GameLoop.Step(3f / 60);
        host.ManualUpdate(0.1f);
        Assert.Equal(5, mode.Steps);
    }

    [Fact]
    public void Camera_modes_blend_smoothly_across_a_shift_of_the_world_origin()
    {
        host.SetMode(new FixedMode(CameraUpdatePhase.LateUpdate), 0);
        var target = new FixedMode(CameraUpdatePhase.LateUpdate) { State = new(new(10, 0, 0), Quaternion.Identity, 40) };
        host.SetMode(target, 0.4f);
        // Half of the 0.4 seconds: X is midway between 0 and 10, and the field of view midway
        // between 60 and 40.
        Run(0.2f);
        Assert.Equal(5, host.Transform.Position.X, 1e-2f);
        Assert.Equal(50, host.cam.FieldOfView, 0.1f);
        // The mode's own state is moved by the test, as the host can only correct what it keeps
        // itself. The camera must be at 5 - 1000 = -995 at once, without waiting for a frame, and
        // must end the blend at 10 - 1000 = -990.
        target.State.position -= new Vector3(1000, 0, 0);
        host.OnWorldShifted(new(1000, 0, 0));
        Assert.Equal(-995, host.Transform.Position.X, 1e-2f);
        Run(0.2f);
        Assert.Equal(-990, host.Transform.Position.X, 1e-2f);
        Assert.False(host.IsTransitioning);
    }

    [Fact]
    public void The_strongest_camera_shake_wins_and_fades_out()
    {
        var mode = new FixedMode(CameraUpdatePhase.LateUpdate);
        host.SetMode(mode, 0);
        host.AddCrashShake(0.7f);
        // The weaker shake must neither replace the first nor add to it.
        host.AddCrashShake(0.4f);
        Assert.Equal(0.7f, host.crashShake.Intensity);
        Run(0.1f);
        Assert.NotEqual(Vector3.Zero, host.Transform.Position);
        Run(0.4f);
        // Exact zeros: the shake is an offset on top of the mode's position and may leave nothing
        // behind.
        Assert.Equal((0f, Vector3.Zero), (host.crashShake.Intensity, host.Transform.Position));
    }

    static VehicleManager Car(int views)
    {
        var car = new SceneObject("car"); // only the parts that cameras use
        var body = car.Add<Rigidbody>();
        // There is no ground under this car, so gravity would make it fall out of the
        // measurements.
        body.UsesGravity = false;
        car.Add<BoxCollider>().Size = new(1.8f, 1.4f, 4.5f);
        var vehicle = car.Add<VehicleManager>();
        (vehicle.vehicleRigidbody, vehicle.vehicleVisualChanger) = (body, car.Add<VehicleVisualChanger>());
        var holder = car.Add<VehicleCameraHolder>();
        // Each view is a child of the car and therefore moves with it. With no views, only the
        // chase camera is left.
        for (int i = 0; i < views; i++) holder.cameraReferences.Add(new SceneObject($"view {i}", car).Add<CameraReference>());
        return vehicle;
    }

    [Fact]
    public void Views_cycle_and_the_chosen_view_is_kept_in_a_new_car_that_has_it()
    {
        manager.SetCurrentVehicle(Car(3), isDriver: true);
        var seen = new List<int>();
        for (int i = 0; i < 4; i++)
        {
            manager.CycleCamera();
            seen.Add(manager.CurrentCameraIndex);
        }
        // The index -1 stands for the chase view, which follows the last fixed view in the cycle.
        Assert.Equal([0, 1, 2, -1], seen);
        // Three views have the indices 0 to 2, so 3 is out of range and the chase view stays.
        manager.SwitchToCamera(3);
        Assert.Equal(-1, manager.CurrentCameraIndex);
        manager.SwitchToCamera(2);
        manager.SetCurrentVehicle(Car(3), isDriver: true, preserveCameraIndex: true);
        Assert.Equal(2, manager.CurrentCameraIndex);
        // Index 2 does not exist in a car with two views, so keeping it is impossible and the
        // chase view takes over.
        manager.SetCurrentVehicle(Car(2), isDriver: true, preserveCameraIndex: true);
        Assert.Equal(-1, manager.CurrentCameraIndex);
        Assert.Same(chase, host.activeMode);
    }

    [Fact]
    public void The_right_stick_turns_a_fixed_view_which_returns_on_release()
    {
        manager.SetCurrentVehicle(Car(1), isDriver: true);
        manager.SwitchToCamera(0);
        Run(1);
        Devices.ReportPad(PadAxis.RightX, 1);
        Run(0.4f);
        // For a level view this is the sine of the turn, so the range is about 24 to 64 degrees.
        // The stick stays deflected until another value is reported.
        Assert.InRange(host.Transform.Forward.X, 0.4f, 0.9f);
        Devices.ReportPad(PadAxis.RightX, 0);
        Run(2);
        Assert.Equal(0, host.Transform.Forward.X, 0.01f);
    }

    [Fact]
    public void The_chase_view_stays_behind_the_car_and_widens_with_speed()
    {
        var car = Car(0);
        manager.SetCurrentVehicle(car, isDriver: true);
        // Distance and height come from the size of the car's collider, and are already set when
        // the manager has taken the car.
        Assert.Equal(7.0f, chase.distance, 0.02f); // a car of 1.4 by 4.5 metres
        Assert.Equal(2.67f, chase.height, 0.02f);
        Assert.Equal(55, host.cam.FieldOfView);

        car.vehicleRigidbody.Velocity = new(0, 0, 45);
        Run(3);
        Assert.Equal(75, host.cam.FieldOfView, 0.1f);
        // Taken relative to the moving car. It drives towards positive Z, so a camera behind it
        // has a negative Z here.
        var offset = host.Transform.Position - car.Transform.Position;
        Assert.InRange(offset.Z, -8.5f, -4);
        Assert.Equal(0, offset.X, 0.05f);
        Assert.True(Vector3.Dot(host.Transform.Forward, Vector3.UnitZ) > 0.9f);
    }

    /// <summary>A workshop moves the car in front of its door. A camera that glided there would show mostly wall.</summary>
    [Fact]
    public void The_workshop_camera_jumps_along_with_a_car_that_is_moved()
    {
        var car = Car(0);
        manager.SetCurrentVehicle(car, isDriver: true);
        var orbit = host.Object.Add<VehicleOrbitMode>();
        OrbitFramings.Prepare(orbit);
        orbit.SetTarget(car.Transform);
        host.SetMode(orbit);
        orbit.ApplyStateConfig(orbit.GetConfigForState(MenuState.Customize));
        Run(0.1f);

        // The car moves 13 metres and turns round. The notice comes after the move, when the new
        // pose can be read.
        car.Transform.SetPose(new(0, 0, 13), Maths.Euler(0, 180, 0));
        manager.NotifyVehicleTeleported(car);
        GameLoop.Step(1f / 60);
        // Taken one frame after the jump and compared with the offset a second later. A camera
        // that was still gliding would change its offset in that time.
        var seen = host.Transform.Position - car.Transform.Position;
        Run(1);
        Assert.Equal(0, Vector3.Distance(seen, host.Transform.Position - car.Transform.Position), 0.05f);
    }

    [Fact]
    public void The_camera_faces_the_new_direction_after_a_teleport_on_foot()
    {
        // A box 10 metres high with its centre at -5 has its top at height 0.
        new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(400, 10, 400), new(0, -5, 0)));
        RoomRunner.StartAlone("ann");
        CharacterTemplate.Register();
        var ann = CharacterTemplate.Spawn(1);
        manager.SetCharacterMode(ann.Transform, ann.localCharacterController, 0);
        Run(0.2f);
        Assert.True(TeleportManager.TeleportCharacterToPose(ann, new(5, 0, 0), Maths.Euler(0, 120, 0), default, 0));
        Run(0.2f);
        // Body and view are checked separately, since either of them could have kept the old
        // direction.
        Assert.Equal(120, Maths.ToEuler(ann.Transform.Rotation).Y, 1f);
        Assert.Equal(120, Maths.ToEuler(host.Transform.Rotation).Y, 1f);
        Assert.Same(ann.Transform, host.cam.Subject); // so that no branch hides the player
    }

    [Fact]
    public void The_chase_view_still_shows_the_road_with_a_wall_behind_the_car()
    {
        var car = Car(0);
        manager.SetCurrentVehicle(car, isDriver: true);
        var wall = new SceneObject("wall");
        // The wall's near side is 2.4 metres behind the car's middle and the car's tail 2.25,
        // which leaves a gap of 0.15 and no room for the camera at its normal height.
        wall.Transform.Position = car.Transform.Position - new Vector3(0, 0, 2.6f);
        wall.Add<BoxCollider>(box => box.Size = new(20, 12, 0.4f));
        Run(1);
        // The camera looks down by about 6 to 24 degrees: enough to see the car, but not so steep
        // that the road ahead is lost.
        Assert.InRange(host.Transform.Forward.Y, -0.4f, -0.1f);
    }

    [Fact]
    public void A_wall_behind_the_car_moves_the_camera_closer_but_a_tree_trunk_does_not()
    {
        var car = Car(0);
        manager.SetCurrentVehicle(car, isDriver: true);
        Run(1);
        float free = host.Transform.Position.Z;
        var wall = new SceneObject("wall");
        // The near side of the wall is at 4 - 0.2 = 3.8 metres, which is the farthest the camera
        // may be.
        wall.Transform.Position = car.Transform.Position - new Vector3(0, 0, 4);
        wall.Add<BoxCollider>(box => box.Size = new(20, 12, 0.4f));
        Run(0.5f);
        Assert.InRange(host.Transform.Position.Z - car.Transform.Position.Z, -3.8f, -2);
        wall.Destroy();
        Run(0.2f);
        // Behind the car Z is negative, so a greater Z is nearer. After 0.2 seconds the camera
        // must still be more than a metre short of its free place, and it gets there within the
        // next three.
        Assert.True(host.Transform.Position.Z > free + 1); // it does not jump back
        Run(3);
        Assert.Equal(free, host.Transform.Position.Z, 0.1f);

        var trunk = new SceneObject("trunk");
        trunk.Transform.Position = car.Transform.Position - new Vector3(0, 0, 4);
        // A single upright triangle, 0.4 metres wide and 5 high, with bark as its surface. It
        // stands where the wall stood, yet the camera must keep its full distance.
        Vector3[] corners = [new(-0.2f, 0, 0), new(0, 5, 0), new(0.2f, 0, 0)];
        trunk.Add<MeshCollider>(bark => bark.Mesh = new(corners, [0, 1, 2], [(byte)Surface.Bark]));
        Run(0.5f);
        Assert.Equal(free, host.Transform.Position.Z, 0.1f);
    }

    [Fact]
    public void The_chase_view_keeps_its_distance_when_the_car_hits_a_house()
    {
        var car = Car(0);
        manager.SetCurrentVehicle(car, isDriver: true);
        var house = new SceneObject("house");
        // The front of the house is at 130 - 10 = 120. With 2.25 metres from its middle to its
        // nose, the car touches it at 117.75.
        house.Transform.Position = new(0, 0, 130);
        house.Add<BoxCollider>(box => box.Size = new(20, 12, 20));
        car.vehicleRigidbody.Velocity = new(0, 0, 55);
        float closest = float.PositiveInfinity;
        // At 55 metres a second the car needs a little over 2 of these 3 seconds to arrive, and
        // the rest covers the stop. The smallest distance is kept over all frames, because a short
        // lurch towards the car would be gone by the end.
        for (int i = 0; i < 180; i++)
        {
            GameLoop.Step(1f / 60);
            closest = MathF.Min(closest, car.Transform.Position.Z - host.Transform.Position.Z);
            if (car.Transform.Position.Z > 117) car.vehicleRigidbody.Velocity = Vector3.Zero; // its nose is at the wall
        }
        Assert.InRange(closest, 4, 8);
    }

    [Fact]
    public void The_camera_tilt_in_a_slide_is_limited_by_its_setting()
    {
        var car = Car(0);
        manager.SetCurrentVehicle(car, isDriver: true);
        for (int i = 0; i < 180; i++)
        {
            // Set anew before each step, so that the slide stays the same: the car faces along Z
            // and moves about 31 degrees to the side of that.
            car.vehicleRigidbody.Velocity = new(12, 0, 20);
            GameLoop.Step(1f / 60);
        }
        // The Euler angle may come out as 358.8, which DeltaAngle turns into -1.2.
        Assert.Equal(-1.2f, Maths.DeltaAngle(0, Maths.ToEuler(host.Transform.Rotation).Z), 0.1f);
    }

    /// <summary>
    /// At 0.4 metres the camera is inside the car, so the circle is widened to 6. A start at 3
    /// metres is outside already and keeps its distance.
    /// </summary>
    [Theory]
    [InlineData(0.4f, 6), InlineData(3, 3)] // metres from the car's middle
    public void The_drone_circles_a_car_from_outside_even_if_started_from_a_seat(float before, float then)
    {
        var car = new SceneObject("car");
        host.Transform.Position = new(0, 1, -before);
        var drone = host.Object.Add<DroneCameraMode>();
        drone.Setup(car.Transform, host.Transform, host.cam);
        drone.SetViewMode(DroneCameraMode.DroneViewMode.LookAt);
        host.SetMode(drone, 0);
        Run(0.5f);
        // Measured from a point at the camera's own starting height, so a change of height would
        // show up as well.
        Assert.Equal(then, Vector3.Distance(host.Transform.Position, new(0, 1, 0)), 0.01f);
        Assert.True(host.Transform.Position.Z < 0); // it looks the same way
    }

    /// <summary>
    /// The camera starts at height 5. From outside the car the height of the last flight is
    /// applied, 5 - 3 = 2; from a seat it is dropped and the camera stays at 5.
    /// </summary>
    [Theory]
    [InlineData(0.4f, 5), InlineData(3, 2)] // metres from the car's middle; the last flight was three metres lower
    public void A_drone_started_from_a_seat_ignores_the_height_of_the_last_flight(float before, float height)
    {
        var car = new SceneObject("car");
        host.Transform.Position = new(0, 5, 5 - before);
        car.Transform.Position = new(0, 4, 5);
        var drone = host.Object.Add<DroneCameraMode>();
        drone.Setup(null, host.Transform, host.cam);
        // The first flight is driven by direct calls instead of the host: half a second of full
        // descent. The input then goes back to 0, so that only the remembered height can affect
        // the second flight.
        drone.SetHeightInput(-1);
        drone.GetDesiredState(0.5f);
        drone.SetHeightInput(0);
        drone.Setup(car.Transform, host.Transform, host.cam);
        // A delta of zero reads the state without letting the drone move on.
        Assert.Equal(height, drone.GetDesiredState(0).position.Y, 0.01f);
    }

    [Fact]
    public void A_drone_started_under_a_roof_stays_below_it_and_above_the_ground()
    {
        new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(400, 10, 400), new(0, -5, 0)));
        // The underside of the roof is at 2.2 - 0.05 = 2.15, just 0.15 above the camera, so a
        // start that lifted the drone would push it into the roof.
        new SceneObject("roof").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(6, 0.1f, 6), new(0, 2.2f, 0)));
        host.Transform.Position = new(0, 2, 0);
        var drone = host.Object.Add<DroneCameraMode>();
        drone.Setup(null, host.Transform, host.cam);
        host.SetMode(drone, 0);
        Run(0.5f);
        Assert.Equal(2, host.Transform.Position.Y, 0.01f);
        drone.SetHeightInput(-1);
        Run(1);
        // The descent ends at 0.3 metres above the ground, although the input still points down.
        Assert.Equal(0.3f, host.Transform.Position.Y, 0.02f);
    }

    [Fact]
    public void Height_that_a_slope_added_to_the_drone_is_reset_for_the_next_flight()
    {
        var hill = new SceneObject("hill");
        hill.Add<BoxCollider>(box => (box.Size, box.Centre) = (new(400, 10, 400), new(0, -5, 0)));
        var car = new SceneObject("car");
        car.Transform.Position = new(0, 0, 5);
        host.Transform.Position = new(0, 1, 0);
        var drone = host.Object.Add<DroneCameraMode>();
        drone.Setup(car.Transform, host.Transform, host.cam);
        drone.SetViewMode(DroneCameraMode.DroneViewMode.LookAt);
        car.Transform.Position = new(0, -4, 5); // into a hollow
        // Following the car down by 4 metres would put the camera at 1 - 4 = -3, below the ground
        // at 0. It is lifted to 0.3 instead, and this added height is what must not last.
        Assert.Equal(0.3f, drone.GetDesiredState(0).position.Y, 0.01f);

        // Without the ground nothing can lift the drone any more, so a height other than 4 would
        // come from the flight before.
        hill.Destroy();
        host.Transform.Position = new(0, 4, 0);
        drone.SetViewMode(DroneCameraMode.DroneViewMode.Free);
        drone.Setup(car.Transform, host.Transform, host.cam);
        Assert.Equal(4, drone.GetDesiredState(0).position.Y, 0.01f);
    }
}
