using Kestrava.Engine.Objects;

namespace Kestrava.Game.Hud;

public enum PlayerState { Walk, Driver, Passenger }

/// <summary>Whether the local player walks, drives or rides along.</summary>
public sealed class PlayerVehicleStateManager : Component
{
    public PlayerState CurrentState { get; set; }
}
