/*
 * Takes the drone camera through one long test, in a game that this process steps itself. Input
 * goes in as reported keys and as slider calls on the active drone manager, Wait lets game time
 * pass, and the checks read the shared camera, the car and the drone's controls. The stages build
 * on one another: the drone opens only once the car is on the road, and toggled keys, camera
 * positions and the car's speed carry over, so moving or removing a stage changes what later ones
 * start from.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.Characters;
using Kestrava.Game.Hud;
using Kestrava.Game.Menus.Settings;

namespace Kestrava.Play.Tests;

/// <summary>The camera leaves the car, flies as its screen says, and comes back.</summary>
[Collection(BlindGame.Alone)]
public sealed class DroneTests : WholeGame
{
    static UnifiedCameraSystem Eye => CameraManager.Instance!.unifiedCameraSystem!;
    static Vector3 Target => Car.Transform.Position + Vector3.UnitY;

    /// <summary>
    /// Keeps a key down for the given game time. The short wait after the release lets the game
    /// take it in before the caller measures or presses anything else.
    /// </summary>
    static void Hold(Key key, float seconds)
    {
        Devices.ReportKey(key, true);
        Wait(seconds);
        Devices.ReportKey(key, false);
        Wait(0.1f);
    }

    static void Wait(float seconds)
    {
        double end = Clock.UnscaledTime + seconds;
        Until(() => Clock.UnscaledTime >= end, "time to pass"); // alone in the room, time stands still for everything but the drone
    }

    static float Roll => Maths.ToEuler(Eye.Transform.Rotation).Z;

    /// <summary>How far from the middle of the picture a point appears.</summary>
    static float OffMiddle(Vector3 point) => Vector2.Distance(Eye.cam!.WorldToViewport(point) is var seen ? new(seen.X, seen.Y) : default, new(0.5f));

    [Fact]
    public void The_drone_flies_freely_holds_a_point_and_circles_the_car()
    {
        StartGame();
        DriveOut();
        Until(static () => CanvasElementsManager.Instance != null && Eye.cam != null, "the road");
        Wait(4);
        CameraManager.Instance!.SwitchToCamera(1);
        Until(static () => Car.vehicleVisualChanger.IsInteriorView, "the cockpit");
        // The cockpit was chosen first on purpose: opening the drone must switch the car to its
        // outside view, and closing it must bring the inside view back.
        CanvasElementsManager.Instance!.OpenDroneMode();
        Assert.False(Car.vehicleVisualChanger.IsInteriorView); // the engine sounds as it does outside
        CanvasElementsManager.Instance.CloseDroneMode();
        Assert.True(Car.vehicleVisualChanger.IsInteriorView);
        CameraManager.Instance.SwitchToCamera(-1);
        Wait(1);
        CanvasElementsManager.Instance.OpenDroneMode();
        Wait(0.5f);
        var drones = new List<DroneModeManager>();
        SceneLoader.FindAll(drones);
        // Single fails the test if no drone is active, and also if more than one is.
        var drone = drones.Single(static drone => drone.IsActive);

        // free, with the three sliders
        var from = Eye.Transform.Position;
        var car = Car.Transform.Position;
        Hold(Key.D, 1);
        // The lower bound catches a drone that ignores the key, the upper one a drone that shoots
        // away.
        Assert.InRange(Vector3.Distance(from, Eye.Transform.Position), 5, 12);
        Assert.True(Vector3.Distance(car, Car.Transform.Position) < 0.5f, "The car drove along");
        (float height, float width, float roll) = (Eye.Transform.Position.Y, Eye.cam!.FieldOfView, Roll);
        drone.HandleHeightSlider(1);
        drone.HandleZoomSlider(1);
        drone.HandleTiltSlider(1);
        Wait(0.2f);
        // The sliders return to 0 before the measurement, so that it is taken with nothing pushing
        // the camera.
        drone.HandleHeightSlider(0);
        drone.HandleZoomSlider(0);
        drone.HandleTiltSlider(0);
        Wait(0.1f);
        // A higher zoom value must narrow the field of view. The roll may change either way, so
        // only the size of the angle counts.
        Assert.True(Eye.Transform.Position.Y > height + 0.5f && Eye.cam.FieldOfView < width - 4 && MathF.Abs(Maths.DeltaAngle(roll, Roll)) > 8);
        Tap(Key.R);

        // the road stops it, and it rises again at once
        Hold(Key.Q, 3);
        // From here on height is the lowest point the drone reached, and the climb below is
        // measured from it.
        height = Eye.Transform.Position.Y;
        Assert.InRange(height - Car.Transform.Position.Y, -0.5f, 1);
        Hold(Key.E, 0.5f);
        Assert.True(Eye.Transform.Position.Y > height + 2);
        Tap(Key.R);

        // locked: it circles what stands in the middle of the picture
        var (origin, direction) = Eye.cam.ViewportToRay(new(0.5f));
        Tap(Key.L);
        Wait(0.1f);
        // The ray was taken before the lock, while the camera still stood at origin. If it hits
        // something 12 m away, point lies 12 m along it; if it hits nothing within 500 m, point
        // lies 50 m along it.
        float distance = Engine.Physics.PhysicsWorld.Raycast(origin, direction, 500, out var hit, Engine.Physics.Layers.All) ? hit.Distance : 50;
        var point = origin + direction * distance;
        Hold(Key.A, 0.5f);
        // Both halves are needed: a drone that never moved would also keep the point in the
        // middle. The picture is 1 wide and 1 high here, so 0.03 is three hundredths of it.
        Assert.True(OffMiddle(point) < 0.03f && Vector3.Distance(origin, Eye.Transform.Position) > 1, $"{OffMiddle(point)} from the middle");
        Tap(Key.L);

        // round the car, also with the controls hidden
        drone.SetModeLookAtCar();
        Tap(Key.H);
        from = Eye.Transform.Position;
        Hold(Key.A, 0.5f);
        Assert.True(OffMiddle(Target) < 0.1f && Vector3.Distance(from, Eye.Transform.Position) > 1);
        // With the controls hidden, the button that brings them back must be there, and after the
        // second press it must be gone again.
        Assert.Equal((0f, true), (drone.controls.Alpha, drone.reenableUIButton.IsActive));
        Tap(Key.H);
        Assert.Equal((1f, false), (drone.controls.Alpha, drone.reenableUIButton.IsActive));
        drone.HandleHeightSlider(1);
        Wait(0.3f);
        drone.HandleHeightSlider(0);
        Wait(0.1f);
        AssertPictureStays(Key.V);
        Tap(Key.H);

        CanvasElementsManager.Instance.HideGameplayUI(); // a screen covers it for a while
        CanvasElementsManager.Instance.RestoreGameplayUI();
        Tap(Key.Escape);
        Wait(0.5f);
        Assert.False(drone.IsActive);
        // The variable car still holds the place from before the first flight, so the metre is
        // counted from there.
        Hold(Key.W, 1.5f);
        Assert.True(Vector3.Distance(car, Car.Transform.Position) > 1, "The car no longer obeys");

        // the car is frozen while the drone looks for the best view, opened from the pause and from the phone
        foreach (bool isPaused in (bool[])[true, false])
        {
            if (isPaused) CanvasElementsManager.Instance.OpenSettingsPanel();
            if (isPaused) PausePage.OnPhotoModeClicked();
            else CanvasElementsManager.Instance.OpenDroneMode();
            (from, car) = (Eye.Transform.Position, Car.Transform.Position);
            Devices.ReportKey(Key.A, true);
            // Sixty fixed steps make exactly one second of game time, during which the drone must
            // move and the car must not.
            for (int frame = 0; frame < 60; frame++) GameLoop.Step(1 / 60f);
            Devices.ReportKey(Key.A, false);
            Assert.True(Vector3.Distance(from, Eye.Transform.Position) > 5, "The drone hangs too");
            // Compared without tolerance, because a frozen car may not creep at all.
            Assert.Equal(car, Car.Transform.Position);
            Tap(Key.Escape);
            Wait(0.5f);
            // No key is held any more, so this metre has to come from the speed the car kept while
            // it was frozen. The second round needs that speed as well.
            Assert.True(Vector3.Distance(car, Car.Transform.Position) > 1, "The car does not drive on");
        }

        // its owner takes the car back meanwhile
        CanvasElementsManager.Instance.OpenDroneMode();
        Wait(0.5f);
        Assert.True(drone.IsActive);
        CharacterManager.LocalInstance!.ExitVehicle();
        // Leaving the car must also close the drone, without Escape being pressed.
        Until(() => !drone.IsActive && !CharacterManager.LocalInstance.IsInVehicle, "the street");
        from = CharacterManager.LocalInstance.Position;
        Hold(Key.W, 1);
        Assert.True(Vector3.Distance(from, CharacterManager.LocalInstance.Position) > 1, "The player cannot walk");

        // without a car to look at
        CanvasElementsManager.Instance.OpenDroneMode();
        Wait(0.5f);
        AssertPictureStays(Key.V);
    }

    static void AssertPictureStays(Key key)
    {
        // Callers use this for a key that must not throw the camera elsewhere; a drift below 0.1 m
        // is allowed.
        var from = Eye.Transform.Position;
        Tap(key);
        Wait(0.3f);
        Assert.True(Vector3.Distance(from, Eye.Transform.Position) < 0.1f, $"With {key} it leapt from {from} to {Eye.Transform.Position}");
    }
}
