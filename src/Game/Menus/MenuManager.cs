using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Menus;

/// <summary>A scene with this component is the menu. The camera orbits the object on the stage.</summary>
public sealed class MenuManager : Component
{
    public Transform? cameraTarget;

    protected override void Created() => GameState.IsInMenu = true;

    protected override void Started()
    {
        if (cameraTarget != null && VehicleOrbitMode.Instance != null) VehicleOrbitMode.Instance.SetTarget(cameraTarget);
    }
}
