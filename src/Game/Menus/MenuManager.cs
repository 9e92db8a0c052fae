using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Menus;

/// <summary>While it stands in a scene the game is in the menu, and the camera circles what stands on the stage.</summary>
public sealed class MenuManager : Component
{
    public Transform? cameraTarget;

    protected override void Created() => GameState.IsInMenu = true;

    protected override void Started()
    {
        if (cameraTarget != null && VehicleOrbitMode.Instance != null) VehicleOrbitMode.Instance.SetTarget(cameraTarget);
    }
}
