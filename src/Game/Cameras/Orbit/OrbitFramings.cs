using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Cameras.Orbit;

/// <summary>
/// Camera framings for each screen, made for a long lens that does not distort the car. Bars and lists fill the lower edge, so the
/// camera looks a little below the car.
/// </summary>
public static class OrbitFramings
{
    const float LensAngle = 38;                    // degrees
    const float Nearest = 3.4f, Farthest = 8.5f;   // metres at which cars of all sizes are seen well
    static readonly Vector3 middle = new(0, 0.62f, 0); // of a car

    /// <summary>The camera of a scene in which cars are only looked at.</summary>
    public static VehicleOrbitMode BuildCamera()
    {
        var eye = new SceneObject("cameras");
        var camera = eye.Add<Camera>(camera => (camera.FieldOfView, camera.LeastReach) = (LensAngle, 1)); // full detail at any setting
        eye.Add<UnifiedCameraSystem>(system => system.cam = camera);
        eye.Add<TouchIgnoreDetector>();
        return eye.Add<VehicleOrbitMode>(Prepare);
    }

    public static void Prepare(VehicleOrbitMode orbit)
    {
        (orbit.exteriorDefaultFov, orbit.minDistance, orbit.maxDistance, orbit.distance) = (LensAngle, Nearest, Farthest, 6.8f);
        (orbit.targetOffset, orbit.lookAtOffset) = (middle, new(0, -0.10f, 0));
        orbit.customTargetViewDistance = 1; // a plate then fits between the panels
        orbit.minVerticalAngle = 0; // the floor hides the car from below
        orbit.cameraStates.AddRange(
        [
            On(MenuState.Main, 142, 5, 6.8f, at: 0.525f),
            On(MenuState.Garage, 146, 6, 8.3f, 0.30f, at: 0.51f),
            On(MenuState.Tuning, 140, 7, 7.2f, 0.34f),
            On(MenuState.Upgrade, 146, 9, 7.8f, 0.38f),
            On(MenuState.Customize, 138, 6, 7.2f, 0.24f),
            On(MenuState.Suspension, 112, 3, 6.4f, 0.12f, at: 0.42f),
            On(MenuState.Maintenance, 150, 7, 6.8f, 0.12f),
            On(MenuState.Settings, 142, 5, 7.6f),
            On(MenuState.Play, 154, 5, 7.2f, at: 0.69f),
            On(MenuState.Store, 126, 5, 7.6f),
            On(MenuState.Profile, 160, 6, 7.2f, at: 0.69f),
            On(MenuState.EditProfile, 180, 3, 4.0f, -0.26f, at: 0.68f), // a person stands there
            On(MenuState.Progress, 150, 5, 8.3f, 0.52f, at: 0.56f),
            On(MenuState.Inventory, 136, 5, 7.6f),
            On(MenuState.Friends, 152, 5, 7.2f, at: 0.69f),
        ]);
        orbit.customizationViews.AddRange(
        [
            See(CustomizationViewType.Default, 142, 6, 5.8f),
            See(CustomizationViewType.DirectFront, 166, 5, 5.2f),
            See(CustomizationViewType.SideFront, 118, 5, 6.2f),
            See(CustomizationViewType.SideRear, 62, 5, 6.2f),
            See(CustomizationViewType.Rear, 35, 7, 5.6f, at: 0.58f),
            See(CustomizationViewType.CloseRear, 12, 9, 4.6f, at: 0.58f), // keeps the white licence plate clear of the balances
            See(CustomizationViewType.TopFront, 156, 26, 6.0f),
            See(CustomizationViewType.Wheel, 92, 2, 4.8f),
            See(CustomizationViewType.Top, 160, 50, 7.6f),
            See(CustomizationViewType.WheelRight, 268, 2, 4.8f),
        ]);
    }

    /// <param name="raised">metres by which the car stands above the middle of the picture</param>
    /// <param name="at">where it stands from the left edge of the picture to the right</param>
    static CameraStateConfig On(MenuState state, float yaw, float pitch, float distance, float raised = 0.10f, float at = 0.5f) => new()
    {
        menuState = state, targetOffset = middle, lookAtOffset = new(0, -raised, 0), overrideRotation = true, rotationX = yaw, rotationY = pitch,
        distance = distance, viewportX = at,
    };

    /// <summary>Shows the car beside the tools on the left and above the cards, close enough to judge a bumper.</summary>
    static CustomizationViewConfig See(CustomizationViewType view, float yaw, float pitch, float distance, float at = 0.62f) => new()
    {
        viewType = view, targetOffset = middle, lookAtOffset = new(0, -0.38f, 0), rotationX = yaw, rotationY = pitch, distance = distance,
        viewportX = at,
    };
}
