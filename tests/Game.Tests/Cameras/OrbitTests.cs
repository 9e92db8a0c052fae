/*
 * Drives the orbit camera through simulated frames and checks where it ends up: its angle round
 * the car, its height, its field of view and what it has in the picture. The constructor gives
 * each test a car at the origin and a camera settled in its default framing. A test then reports
 * input or asks for another framing, lets time pass with Run or GameLoop.Step, and reads the
 * result through Eye and Yaw, since the view changes over several frames.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Game.Cameras;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Tests.Cameras;

public class OrbitTests
{
    const float Frame = 1 / 60f;

    readonly Transform car;
    readonly VehicleOrbitMode orbit;

    /// <summary>
    /// The second of frames at the end lets the view settle, so that a test measures its own change
    /// and not the camera's arrival.
    /// </summary>
    public OrbitTests()
    {
        GameLoop.Begin();
        car = new SceneObject("car").Transform;
        orbit = OrbitFramings.BuildCamera();
        orbit.SetTarget(car);
        orbit.ResetToDefault();
        UnifiedCameraSystem.Instance!.SetMode(orbit, 0);
        Run(1);
    }

    static Transform Eye => UnifiedCameraSystem.Instance!.Transform;

    /// <summary>0 behind the car, 90 at its left side.</summary>
    float Yaw => Maths.Repeat(MathF.Atan2(-Eye.Position.X, -Eye.Position.Z) * Maths.Degrees, 360);

    /// <summary>
    /// Rounds to whole frames, because a product such as 1.4 * 60 may come out just beside 84 in
    /// floating point.
    /// </summary>
    static void Run(float seconds)
    {
        for (int i = 0; i < MathF.Round(seconds * 60); i++) GameLoop.Step(Frame);
    }

    [Fact]
    public void Dragging_turns_the_orbit_view_which_then_coasts_to_a_stop()
    {
        float before = Yaw;
        Devices.ReportMouse(MouseButton.Left, true);
        GameLoop.Step(Frame);
        for (int i = 0; i < 10; i++)
        {
            Devices.ReportMouse(new Vector2(400 + i * 20, 300), new(20, 0));
            GameLoop.Step(Frame);
        }
        Devices.ReportMouse(MouseButton.Left, false);
        float released = Yaw;
        Run(1.4f);
        float stopped = Yaw;
        Assert.InRange(Maths.DeltaAngle(before, released), 5, 40);
        // DeltaAngle is signed, so the coasting must go on in the direction of the drag.
        Assert.InRange(Maths.DeltaAngle(released, stopped), 10, 80);
        Run(0.05f);
        Assert.Equal(stopped, Yaw, 0.2f);
    }

    [Fact]
    public void A_key_held_since_driving_turns_the_view_only_after_it_was_released()
    {
        Devices.ReportKey(Key.A, true);
        GameLoop.Step(Frame);
        // The key is still down when the mode is set again, so this press belongs to the time
        // before and may move the view by one degree at most.
        UnifiedCameraSystem.Instance!.SetMode(orbit, 0);
        float arrived = Yaw;
        Run(0.3f);
        Assert.InRange(MathF.Abs(Maths.DeltaAngle(arrived, Yaw)), 0, 1);
        Devices.ReportKey(Key.A, false);
        Run(0.1f);
        Devices.ReportKey(Key.A, true);
        Run(0.3f);
        Devices.ReportKey(Key.A, false);
        Assert.InRange(MathF.Abs(Maths.DeltaAngle(arrived, Yaw)), 20, 120);
    }

    [Fact]
    public void The_camera_takes_the_shorter_way_round_to_a_new_framing()
    {
        orbit.ApplyStateConfig(new() { overrideRotation = true, rotationX = 350 });
        Run(1.2f);
        orbit.ApplyStateConfig(new() { overrideRotation = true, rotationX = 10 });
        // From 350 to 10 the short way is 20 degrees through 0, so the view stays within 10 of 0,
        // and 3 more are left for overshoot. The long way would pass 180 and fail.
        for (int i = 0; i < 60; i++)
        {
            GameLoop.Step(Frame);
            Assert.InRange(MathF.Abs(Maths.DeltaAngle(0, Yaw)), 0, 13);
        }
        Assert.Equal(10, Yaw, 1.5f);
    }

    [Theory]
    [InlineData(false, 248)]
    [InlineData(true, 112)]
    public void The_camera_avoids_parked_cars_by_changing_sides_or_looking_over_them(bool isParkedOnBothSides, float yaw)
    {
        // A lone car stands on the left, its box reaching from x -6 to -4 and 1.6 m high, so the
        // camera takes the mirrored angle on the right, 360 - 112 = 248. With both sides taken it
        // keeps 112 and has to rise above 2 m.
        foreach (float side in isParkedOnBothSides ? [-1f, 1] : (float[])[-1])
        {
            var parked = new SceneObject("parked");
            parked.Transform.Position = new(side * 5, 0.8f, 2);
            parked.Add<BoxCollider>(box => box.Size = new(2, 1.6f, 6));
        }
        orbit.ApplyStateConfig(orbit.GetConfigForState(MenuState.Suspension), isOutside: true);
        Run(1.5f);
        Assert.Equal(yaw, Yaw, 4f);
        Assert.Equal(isParkedOnBothSides, Eye.Position.Y > 2);
    }

    [Fact]
    public void Clearing_a_camera_focus_returns_smoothly_to_the_old_framing()
    {
        var point = new Vector3(-0.9f, 0.7f, 0.4f);
        var (before, far) = (orbit.targetOffset, orbit.distance);
        orbit.FocusOnPointWithDirection(point, -Vector3.UnitX, 2);
        Run(1.4f);
        Assert.Equal(2, Vector3.Distance(Eye.Position, point), 0.15f);
        Assert.True(Eye.Position.X < point.X - 1.5f);
        Assert.InRange(UnifiedCameraSystem.Instance!.cam.WorldToViewport(point).Y, 0.55f, 0.75f);

        orbit.FocusOnPoint(point + Vector3.UnitZ, 1.5f);
        Run(1);
        orbit.ClearFocus();
        // Limits the movement in each frame, so a jump back fails even if it ends in the right
        // place.
        for (int i = 0; i < 90; i++)
        {
            var last = Eye.Position;
            GameLoop.Step(Frame);
            Assert.InRange(Vector3.Distance(last, Eye.Position), 0, 0.25f);
        }
        Assert.Equal((before, far), (orbit.targetOffset, orbit.distance));

        orbit.FocusOnPoint(point, 2);
        Run(1);
        // No frame passes before the next focus, so the camera is still at the first point. The
        // framing to return to must remain the one from before both.
        orbit.ClearFocus();
        orbit.FocusOnPoint(point + Vector3.UnitZ, 2); // a copied decal: from one to the next at once
        Run(1);
        orbit.ClearFocus();
        Run(1);
        Assert.Equal((before, far), (orbit.targetOffset, orbit.distance));
    }

    [Fact]
    public void A_narrower_window_keeps_the_horizontal_field_of_view()
    {
        var eye = References.camera!;
        float before = HalfWidth();
        eye.Target = Texture.ForCamera(800, 800);
        Run(2);
        Assert.Equal(before, HalfWidth(), 0.01f);

        // Half the width seen at a distance of 1: the tangent gives half the height, and the
        // aspect turns that into width. A smaller aspect therefore needs a larger angle.
        float HalfWidth() => MathF.Tan(eye.FieldOfView / 2 * Maths.Radians) * eye.Aspect;
    }

    [Fact]
    public void Every_menu_screen_and_view_has_a_camera_framing()
    {
        foreach (var state in Enum.GetValues<MenuState>()) Assert.NotNull(orbit.GetConfigForState(state));
        // Interior and LicensePlate pass without an entry in this list; the other views need one.
        foreach (var view in Enum.GetValues<CustomizationViewType>())
            Assert.True(view is CustomizationViewType.Interior or CustomizationViewType.LicensePlate
                || orbit.customizationViews.Exists(config => config.viewType == view), view.ToString());
    }

    [Fact]
    public void The_rear_view_shows_the_whole_bumper_of_every_car()
    {
        var shown = car.Object.Add<VehicleManager>();
        shown.carManager = car.Object.Add<CarManager>();
        shown.carManager.carValuesManager = car.Object.Add<CarValuesManager>();
        References.SetCurrentVehicle(shown);
        foreach (var model in new GameContent().Cars.Cars)
        {
            // The id is set before the view is chosen, and the view is chosen anew for each car,
            // so that it is framed for this car's size.
            shown.carManager.carValuesManager.carId = model!.carId;
            orbit.SetCustomizationView(CustomizationViewType.Rear);
            Run(1);
            var (low, high) = (CarContent.Car(model.carId).Low, CarContent.Car(model.carId).High);
            // Both ends of the rear edge must lie within the picture's width, with 5 % kept free
            // at its left.
            foreach (float side in (float[])[low.X, high.X])
                Assert.InRange(UnifiedCameraSystem.Instance!.cam.WorldToViewport(new(side, 0.5f, low.Z)).X, 0.05f, 1);
        }
    }

    [Fact]
    public void Every_camera_focus_point_is_found_on_every_car()
    {
        foreach (var model in new GameContent().Cars.Cars)
        {
            var body = CarContent.Car(model!.carId);
            foreach (var anchor in Enum.GetValues<CameraFocusAnchor>()[1..])
            {
                if (anchor == CameraFocusAnchor.Exhaust && model.vehicleType == VehicleType.EV) continue;
                Assert.True(CarAnchors.TryFind(body, anchor, out var place), $"{anchor} of {body.Id}");
                // Clamp returns a point unchanged only if it lies inside the box, so this accepts
                // places up to 0.25 m outside the car's bounds.
                Assert.Equal(place, Vector3.Clamp(place, body.Low - new Vector3(0.25f), body.High + new Vector3(0.25f)));
            }
        }
    }
}
