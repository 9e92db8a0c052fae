using Kestrava.Engine.Objects;
using Kestrava.Game.Hud;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Characters;

public enum PlayerState { Walk, Driver, Passenger }

/// <summary>Whether the local player walks, drives or rides along. The screen over the road follows.</summary>
public sealed class PlayerVehicleStateManager : Component
{
    public PlayerState CurrentState { get; set; }

    public bool IsDriver => CurrentState == PlayerState.Driver;

    /// <summary>The player sits in a car. Call it again when the wheel changes hands.</summary>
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

    /// <summary>Brings the player's own screen back after something lay over it.</summary>
    public void RefreshGameplayUI() => ApplyState(CurrentState, force: true);
}
