/*
 * Mirrors the source map onto the car's navigation screen while the camera is inside. Each frame
 * either removes the copy, refreshes it, or builds it once a vehicle with such a screen is found.
 * A new copy therefore receives its first values a frame after it is built.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks.Dashboard;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Hud.Map;

/// <summary>Shows the small map on the car's navigation screen in the interior view.</summary>
public sealed class CarMap : Component
{
    const float High = 150; // units
    const float PaintsEvery = 0.15f; // s

    [Needed] public IslandMap source = null!;

    IslandMap? map;

    protected override void Frame()
    {
        var cameras = CameraManager.Instance;
        if (cameras == null || !cameras.IsInside) Remove();
        else if (map != null) Copy(map);
        else if (References.CurrentVehicle.CarManager is var car && car != null
            && car.Object.FindInChildren<NavigationScreen>() is var screen && screen != null) map = Build(screen);
    }

    protected override void Disabled() => Remove();

    void Remove()
    {
        // The parent is the canvas made in Build, so destroying it takes the map along.
        if (map != null) map.Object.Parent!.Destroy();
        map = null;
    }

    static IslandMap Build(NavigationScreen screen)
    {
        var canvas = new SceneObject("map", screen.Object).Add<WorldCanvas>(canvas =>
        {
            // The scale below divides this width by the screen's width, so the canvas spans the
            // screen exactly.
            canvas.Size = new(High * DriversDials.MapShape, High);
            (canvas.UnitsPerMetre, canvas.PaintsEvery, canvas.Shines) = (canvas.Size.X / screen.Width, PaintsEvery, true);
        });
        var map = canvas.Area.Child<IslandMap>("Map");
        map.Area.Fill();
        map.PinSize = 20;
        return map;
    }

    void Copy(IslandMap shown)
    {
        (shown.Centre, shown.Zoom, shown.Up, shown.You, shown.Heading) = (source.Centre, source.Zoom, source.Up, source.You, source.Heading);
        (shown.Pins, shown.Destination) = (source.Pins, source.Destination);
        // Assigned only when the source holds a different route object, not at every frame like
        // the rest.
        if (!ReferenceEquals(shown.Route, source.Route)) shown.Route = source.Route;
    }
}
