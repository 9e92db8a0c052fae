using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Hud;

// the car in which the player sits
public sealed partial class CanvasElementsManager
{
    public VehicleManager? currentVehicle { get; private set; }

    /// <summary>The instruments read this car from now on. Nothing: the player walks.</summary>
    public void SetCurrentVehicle(VehicleManager? vehicle) => currentVehicle = vehicle;

    public void ShowFor(PlayerState state)
    {
        Switch(characterUI, state == PlayerState.Walk);
        Switch(vehicleUI, state != PlayerState.Walk);
    }
}
