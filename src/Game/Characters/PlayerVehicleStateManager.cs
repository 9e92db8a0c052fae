using Kestrava.Engine.Objects;
using Kestrava.Game.Hud;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Characters;

public enum PlayerState { Walk, Driver, Passenger }

/// <summary>Whether the local player walks, drives or rides along. The driving screen is switched accordingly.</summary>
public sealed class PlayerVehicleStateManager : Component
{
    public PlayerState CurrentState { get; set; }

    public bool IsDriver => CurrentState == PlayerState.Driver;

    /// <summary>Called when the player sits down in a car, and again when the driver changes.</summary>
    public void EnterVehicle(VehicleManager vehicle, bool isDriver)
    {
        ApplyState(isDriver ? PlayerState.Driver : PlayerState.Passenger, force: false);
        CanvasElementsManager.Instance?.SetCurrentVehicle(vehicle);
    }

    public void ExitVehicle()
    {
        ApplyState(PlayerState.Walk, force: false);
        CanvasElementsManager.Instance?.SetCurrentVehicle(null);
    }

    public void ApplyState(PlayerState newState, bool force)
    {
        if (!force && newState == CurrentState) return;
        CurrentState = newState;
        var canvas = CanvasElementsManager.Instance;
        if (canvas == null) return;
        if (newState == PlayerState.Walk) canvas.ShowCharacterUI();
        else if (newState == PlayerState.Driver) canvas.ShowVehicleUIForDriver();
        else canvas.ShowVehicleUIForPassenger();
    }

    /// <summary>Shows the controls for the current state again after another screen has hidden them.</summary>
    public void RefreshGameplayUI() => ApplyState(CurrentState, force: true);
}
